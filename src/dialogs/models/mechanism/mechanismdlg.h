#pragma once

#include "dialogs/models/modeldialog.h"
#include "platform/options.h"

// The production mechanisms, and the models of energy loss, charge states and masses. The mechanisms change at once, so
// that the dialogs of their settings see them; all else waits for OK.
class TMechanismDlg : public ModelDialog<> {
public:
    enum {
        Tabs = 16665, ReactionLine = 16948,
        // + the code of the mechanism
        MainMechanism = 7100, MechanismSettings = 7111,
        // + 0 to 5: the codes 0 to 4, and two-body reactions
        FurtherMechanism = 12781, MechanismSketch = 12791,

        EvaporationOptions = 16784, EnergyLoss = 16775, EnergyStraggling = 20010, GaussianShape = 7133, MoyalShape,
        Integration = 20020, Interpolation, StragglingSlope = 20002, StragglingFreeMember,
        AngularStraggling = 20009,

        ChargeModel = 16771, ChargeOptimization = 20479, ChargeSuppression = 3380, ChargeAtAllPoints = 20471,
        ChargeEnergyLimit = 20477, ChargeEnergyHelp, LeonWidth = 16778, LeonFactor = 16781, LeonPower = 19767,
        LeonHelp = 16783, Equilibrium = 16800, NonEquilibrium, GlobalBoundary = 16806, GlobalLowestZ = 16824,
        EquilibriumThickness = 3382, ElectronsAfterReaction = 16834,

        OnlyFormula = 20051, DatabaseAndFormula, MassDatabase = 20055, MassFormula, MassFile = 18341, BrowseMassFile,
        ElectronBinding = 20065, BrowseIsomerFile = 20060, IsomerFile, BrowseUserDatabase = 7140, UserDatabase
    };

    explicit TMechanismDlg(Host host);
    ~TMechanismDlg() override;

private:
    QList<Row> ReactionPage();
    QList<Row> EnergyLossPage();
    QList<Row> ChargeStatePage();
    QList<Row> DatabasePage();

    void Recalculate() override;
    bool IsChanged() const override { return true; }
    void CmReaction(int code);
    void CmSettings(int code);
    void UpdateAdditionalMechanisms();
    void ApplyAdditionalMechanisms();
    void Browse(std::string& file, const std::string& directory, const char* filter,
                std::string (*findFault)(const std::string&));
    void StoreOptions();
    void StoreDatabases();
    void Finish(int result);

    const int firstMechanism;
    int abrasionFissionRegion = 0;    // for which the one radio button stands
    OptionRecord draft;
    int massMethod, massDatabase, massFormula;
    std::string massFile, isomerFile, userDatabase;    // as Paths() keeps them
};
