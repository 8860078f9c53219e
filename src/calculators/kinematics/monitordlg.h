#pragma once

#include "calculators/kinematics/partnersdialog.h"
#include "reactions/kinematics/monitor.h"

// The kinematics calculator. Modeless: it holds copies of beam, target and settings, and every change of a cell
// computes all anew. Its layout is in monitorlayout.cpp.
class TMonitorDlg : public PartnersDialog {
public:
    enum {
        HeavyIon = 7995, Neutron, Gamma,
        Breakup = 7301, Scattering, TwoBody,
        Mott = 7989, SpinText = 7990, WholeSpin, HalfSpin, MottHelp, Sketch = 8902,
        IntensityButton = 7331, ThicknessButton = 7332, Intensity = 7341, Thickness = 7342,
        OptimumQ = 9614, OptimumQHelp, ApplyOptimumQ, CmEnergy = 7984,
        Entrance = 9631, Middle, Exit, PlotAfterReaction = 9636, PlotAtDetectors,
        DistanceC = 8931, WidthC, HeightC, DistanceD = 8935, WidthD, HeightD,
        SearchUp = 7954, SearchDown,
        LabAngleC = 8940, LabAngleD, CmAngleC, CmAngleD, GiveLabC = 7964, GiveLabD, GiveCmC, GiveCmD,
        LabTitleD = 7987, CmTitleD = 7986,
        RateC = 8981, RateD = 8991, DetectorEnergyC = 8982, DetectorEnergyD = 8992,
        LabWidthC = 8983, LabWidthD = 8993, MaxAngleC = 8984, MaxAngleD = 8994, CmWidthC = 8960, CmWidthD,
        GivenCrossSection = 8969, LabCrossSectionC, LabCrossSectionD, CmCrossSectionC, CmCrossSectionD,
        LabEnergyC = 8950, LabEnergyD, CmEnergyC, CmEnergyD,
        LabSolidAngleC = 7900, LabSolidAngleD, CmSolidAngleC, CmSolidAngleD,
        KinematicsPlots = 7980, RutherfordPlot = 7981, FragmentPlot = 7985, ThreeBody = 7390,
        InBeamNote = 7910, BeyondMaximumNote, NoReactionNote, NegativeQNote = 7956, GammaZeroNote = 7988,
        ThresholdNote = 9613
    };
    explicit TMonitorDlg(Host host);
    void accept() override { CmKinematicsPlots(); }    // Enter

private:
    // By MonitorSettings::Angle.
    static constexpr int AngleCells[] = {CmAngleC, CmAngleD, LabAngleC, LabAngleD};
    static constexpr int AngleRadios[] = {GiveCmC, GiveCmD, GiveLabC, GiveLabD};
    static constexpr int Notes[] = {NoReactionNote, BeyondMaximumNote, InBeamNote, NegativeQNote, GammaZeroNote,
                                    ThresholdNote};

    void ArrangeControls();
    QWidget* ReactionsBox();
    QWidget* BeamBox();
    QWidget* SetupBox();
    QWidget* TableBox();
    QLineEdit* NarrowEdit(int id, const char* characters);

    void TakeExperiment();
    void BindControls();
    void BindCell(int id, double& value, double highest = HUGE_VAL);
    void Change(const std::function<void()>& change);    // by the user

    void ApplyReactionKind();
    void ApplyParticleKind();
    void ShowParticleKind();
    void ApplyAngleMode();
    void SetExcitation(int partner, double excitation_MeV, const char* format = "%.2f");
    void DeriveResidual(ReactionPartners::Emitted emitted = ReactionPartners::Emitted::Anything);
    bool HasMalformedCell() const;

    void Calculate();
    void ShowReaction();
    void ShowTable();
    void ShowMonitor(int product);
    void ShowButtonsAndNotes();

    Host Outside() { return {parentWidget(), user, commands}; }    // plots outlive the calculator
    void CmKinematicsPlots();
    void CmRutherfordPlot();
    void CmFragmentPlot();

    MonitorInput input;
    MonitorSettings& settings = input.settings;
    std::optional<MonitorTable> table;    // none while a cell is malformed or a mass unknown
    std::map<int, double> cellLimits;     // the largest number of each cell; none is negative
    std::optional<Celement> madeFragment; // the setting fragment, where fission or a two-body reaction makes it
};
