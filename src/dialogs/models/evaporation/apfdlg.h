#pragma once

#include "dialogs/models/modeldialog.h"
#include "platform/options.h"
#include "windows/choosers/cnsdlg.h"

struct Plot;

// The settings of the evaporation. The full variant also shows how the prefragment of a nucleus is found; the nucleus
// is only looked at.
class TApfDlg : public ModelDialog<TCNSDlg> {
public:
    enum Variant { Full, EvaporationOnly };
    enum {
        Points = 1640, FileVersion = 11425, ParentDaughterFile, ReferenceFile, Ablation, Unbound, Tunnelling = 11431,
        BarrierCorrection = 11433, Automatic = 11450, Manual, AutoSettings = 11453,
        StateDensity = 12181,    // + its model
        BarrierFactor = 11233, OddEven, OddEvenFission, BarrierSettings, AvoidShortLived, Protected, Debugging,
        BarrierModelName = 11420, BreakupDiffuseness, BreakupTemperature,    // + 0 to 2
        Kramers = 11860, Beta, StepFunction, ParticleSpectrum = 11651, MeanParticleEnergy,
        Channel = 26173,    // + DecayChannel
        LevelDensityPlot = 11640, DecayWidthPlot,

        Collision = 534, CrossSection = 11400, Excitation, ProgramMode = 11470, Modify = 11436,
        // + the method of the search
        SearchMethod = 11402, LastPrefragment = 11404, PreviousPrefragment = 11406, PrefragmentMass = 11408,
        PrefragmentExcitationEnergy = 11410, Probability = 11412, CorrectedProbability = 11416
    };

    TApfDlg(Host host, Celement& nucleus, Variant variant, ChartButton chart = ChartButton::None);
    void accept() override;

private:
    QWidget* PrefragmentBox();
    QWidget* ModeBox();
    QWidget* ChannelBox();
    QWidget* FissionBox();
    QWidget* BreakupBox();
    QWidget* CalculationBox();

    void Recalculate() override;
    void OnNucleusValid() override { RefreshPrefragmentPanel(); }
    void Apply() override {}
    void RefreshPrefragmentPanel();
    void ShowBarrierCorrection();
    void ApplyProtectedMode();
    void CheckNecessaryChannels();
    void CmPlot(Plot (*make)(const Celement&));

    const Variant variant;
    EvaporationSettings& settings;
    double partnersMass;    // for which the dialog of the automatic mode shows its barrier correction
};
