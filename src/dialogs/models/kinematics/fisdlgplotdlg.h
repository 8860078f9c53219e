/*
 * Declares the dialog that prepares a Monte Carlo fragment plot. It works on the caller's settings
 * and reaction by reference and keeps its own copy of the request. The Update methods refresh the
 * shown results from the state of the controls.
 */
#pragma once

#include "reactions/kinematics/fragmentpair.h"
#include "reactions/kinematics/fragmentplot.h"
#include "ui/dialog.h"

// The settings of the Monte Carlo plot of a fragment. The reaction keeps the excitations and the final fragments that
// were shown last, also after Cancel.
class TFisDlgPlotDlg : public Dialog {
public:
    enum {
        Title = 10661, ProjectileText = 10605, TargetText = 10606, NameC = 10607, NameD = 10694,
        ExcitationC = 10691, ExcitationD = 10692, QValue = 10677,
        FinalC = 10608, FinalD = 10664, NucleonsC = 19631, NucleonsD = 19632,
        SystematicTke = 10690, CalculatedTke = 10663, TkePlot = 10693,
        // The twelve kinds take ids 10610 to 10621, below the next one used, 10631.
        PlotKinds = 10610,    // + MonteCarloFissionSettings::Quantities
        Ellipse = 10631, Rectangle = 10632,
        AcceptanceX = 10641, AcceptanceY, VarianceX, VarianceY, EnergySpread, Straggling, BeamAngleX, BeamAngleY,
        SettingEnergy, EnergyAcceptance,
        ThinTarget = 10671, ThickTarget, LossNote, StragglingText, StragglingUnit, StragglingWarning,
        FromSystematics = 10681, FromCalculator, FinalFragment = 10695, ExcitedFragment = 10696,
        EmissionEnergy = 10698, EmissionAngle = 10699, IsotropicPicture = 7394, UserPicture = 7395
    };
    // The settings and the reaction must outlive the dialog, which holds only references to them.
    TFisDlgPlotDlg(Host host, MonteCarloFissionSettings& settings, ReactionCinematique& reaction,
                   const FragmentPlotRequest& request);

private:
    QWidget* ReactionBox();
    QWidget* FinalsBox();
    QWidget* PlotsBox();
    QWidget* AcceptanceBox();
    QWidget* ThicknessBox();
    QWidget* EmittanceBox();
    QLineEdit* SettingCell(int id, double& value);

    void UpdateExcitation();
    void UpdateFragmentChoice();
    void UpdateBroadening();
    bool IsThick() const { return IsChecked(ThickTarget) && IsChecked(FinalFragment); }

    MonteCarloFissionSettings& settings;
    ReactionCinematique& reaction;
    const FragmentPlotRequest request;
    // The excitations on opening, kept because the reaction's own are overwritten.
    const PairExcitation given;
    // The dialog's own choice, copied to the settings only for a breakup.
    int excitationSource;
    // The result shown last, which is also the one stored.
    EmissionBroadening broadening;
};
