#pragma once

#include "utilities/analyzer/analyzer.h"
#include "utilities/tooldialog.h"

// "Brho(Erho) Analyzer": nine rays of the primary beam behind a bend. It changes nothing of the experiment.
class TBeamAnalyzer : public ToolDialog {
public:
    enum {
        FieldChoice = 18801, FieldCell = 18805,    // + AnalyzerSetup::Field
        ChooseProjectile = 18810, Name = 18811, ChooseEnergy = 18812, Energy = 18813, ChooseMomentum = 18814,
        MomentumSpread = 18815, ErhoSpread = 18816, ChoosePosition = 18817, PositionSpread = 18818,
        PlotRays = 18820, Calculate = 18821, RadiusWarning = 18825,
        BrhoDispersion = 18840, BeamBrho = 18841, BeamErho = 18842, Kind = 18843, ErhoDispersion = 18844,
        Radius = 18850, DrawnWidth = 18851, Angle = 18852, ShiftGroup = 18860, UseDrift = 18861, DriftLength = 18862
    };
    static constexpr int ShiftCell(int momentum, int position) { return 18833 + 3 * momentum - position; }

    explicit TBeamAnalyzer(Host host);

private:
    QWidget* BeamBox();
    QWidget* BendBox();
    QWidget* ShiftBox();
    void CmBeam();
    void ShowBeam();
    void RecalcFields();
    void ShowResults();

    AnalyzerSetup setup = AnalyzerSetup::FromExperiment();
    double typedRadius_m = setup.radius_m;
    std::optional<AnalyzerResults> results;
    const Act changed = [this] {
        results.reset();
        RecalcFields();
        ShowResults();
    };
};
