#pragma once

#include "dialogs/models/modeldialog.h"
#include "platform/options.h"
#include "reactions/fusion/deexcitationchannels.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

// The fusion model, with what it makes of the beam on the main element of the target.
class TMechanismFusionDlg : public ModelDialog<> {
public:
    enum {
        ReactionLine = 3890, EvaporationSettingsButton = 16784, FissionProperties = 3385, FissionBarrierButton = 3870,
        Classical = 18321, QuantumMechanical, BarrierCurvature, FormationProbability = 3474,
        Vanishing = 3874, Barfit, FisRot, Bass = 3881, WoodsSaxon, WellDepth, WellRadius, WellDiffuseness, LDiffuseness,
        LVanishing = 3895, LGrazing, LCritical, LInteraction, LDirect = 3855,
        Report = 3893, PartialWavePlot = 3892, BarrierPlot = 3899, ProbabilityPlot = 3887, PotentialPlot, PotentialMap,
        BassPlot = 3891, ReactionCharacteristics = 3871, FusionInformation, FusionSite = 3862, ChannelSite,
        TransmissionHelp = 3865, PartialWaveHelp = 3856, Warning = 12683
    };

    TMechanismFusionDlg(Host host, FusionMode mode);

private:
    QList<Row> ModelRows();
    QList<Row> ResultRows();
    QList<Row> ButtonRows();

    void Recalculate() override;
    void FollowChild(bool accepted);
    const DeexcitationChannels* GetChannels();    // null when the user stopped their calculation
    void ShowReport();

    const FusionMode mode;
    ReactionNew reaction;
    const VanishingL vanishingL;
    std::optional<DeexcitationChannels> channels;
    FusionOptions channelOptions;    // with which they were made
};
