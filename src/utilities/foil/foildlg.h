/*
 * Declares the stripper foil dialog and the small one that finds a sigma from an area. The first
 * owns the whole input as a FoilSetup and caches the results derived from it; its columns are
 * built once, and from then on Recalculate keeps cells and results in step with the setup. The
 * second works on a copy and hands its numbers back through references.
 */
#pragma once

#include "utilities/foil/foilmodel.h"
#include "utilities/tooldialog.h"

// Lifetime and temperature of a stripper foil. It starts with copies of the beam and the target of the experiment.
class TFoilLifeTimeDlg : public ToolDialog {
public:
    // Each radio group takes its id plus the number of the choice, so the gaps must hold all
    // choices: Structure uses 120 to 123, PlotMode 135 to 139.
    enum {
        Beam = 100,
        Energy,
        Intensity,
        Foil,
        Thickness,
        BeamName,
        EnergyText,
        IntensityText,
        FoilName,
        ThicknessText,
        Structure = 120,
        Shape = 125,
        CapacityMode = 130,
        PlotMode = 135,  // + the choice
        PulseGroup = 150,
        PulseLength,
        PulseRate,
        RotationGroup,
        RotationRadius,
        RotationRate,
        ReducedGroup,
        ReducedLength,
        ReducedRate,
        RadiusFromArea,
        SpotWidthLabel,
        SpotWidth,
        SpotHeightLabel,
        SpotHeight,
        AreaLabel,
        Area,
        LostPower,
        BeamPower,
        Current,
        Flux,
        OnRatio,
        InitialTemperature,
        Epsilon,
        DisplacementEnergy,
        K1,
        K1Hint,
        K2,
        UseK1Function,
        K1Document,
        K1Function,
        K10,
        K11,
        Capacity,
        CapacityTable,
        Alpha1,
        RiseTime,
        PlateauTime,
        FallTime,
        Range,
        TemperatureNote,
        PlotPulsed,
        DisplacementRate,
        Temperature,
        DamageSeconds,
        DamageHours,
        PlotDamage,
        Alpha2,
        PowerFactor,
        SublimationSeconds,
        SublimationHours,
        PlotStationary,
        FileName,
        Open,
        Save,
        DocFolder,
        Articles
    };
    explicit TFoilLifeTimeDlg(Host host);

private:
    QLayout* BeamColumn();
    QLayout* MaterialColumn();
    QLayout* ResultColumn();
    // The cell writes straight into the value, which therefore has to live as long as the dialog,
    // as the members of the setup do.
    QLineEdit* Setting(int id, double& value, const char* format = "%.3g", const char* characters = Real,
                       Act limit = {});
    QPushButton* PageButton(int id, const char* text, const char* page);

    void Recalculate();
    void ShowSpot();
    void ShowResults();

    void CmRadiusFromArea();
    SettingsFile GetFile();
    void CmOpen();
    void CmSave();
    void CmPlotPulsedSublimation();

    FoilSetup setup;
    // A short name for the settings inside the setup, not a copy, so a file loaded into the setup
    // is seen here at once.
    FoilSettings& s = setup.settings;
    // Empty while a number is unusable or there is no beam on the foil; test it before use outside
    // the plot buttons.
    std::optional<FoilResults> results;
};

// The sigma of a round Gaussian spot from the area that holds a share of it. Both change on OK only.
class TFluxSigmaDlg : public ToolDialog {
public:
    enum { Area = 100, Percent, Sigma };
    TFluxSigmaDlg(Host host, double& sigma_mm, double& percent);

private:
    double share_percent;
};
