#pragma once

#include "numerics/distribution/distribution.h"
#include "plots/choice/plotcsdlg.h"

// Plots of fission fragments: their cross sections, or their energies and the nucleons that they emit.

// What the dialogs of all kinds of fission have in common.
class FissionChoiceDlg : public TPlotCSnewDlg {
public:
    enum {
        FissionCrossSection = 7352, MeanExcitation = 7353, Barrier = 7354, FragmentsGroup = 7360, OneFragment = 7361,
        BothFragments = 7362, ItemGroup = 7365, Item = 7366, StageGroup = 7390, Final = 7391, Initial = 7392
    };

protected:
    FissionChoiceDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range);
    static std::string GetTitle(FissionPlotMode mode, const char* ofCrossSections);

    // Final or initial, or the item and its fragments; with a further group of the dialog where there is room for it.
    Row ModeRow(FissionPlotMode mode, FissionPlotChoice& fission, QWidget* more = nullptr);
    Row ValueRow(int id, const char* label, const char* format, double value, const char* unit);
    QList<Row> FissileRows(const FissionPlotChoice& fission);         // mean excitation energy and barrier

private:
    void RelabelSummaryKinds();
};

// Coulomb fission. Calculates the last three values of the record.
class TFissionPlotDlg : public FissionChoiceDlg {
public:
    enum {
        SourceGroup = 7349,
        Calculated = 7350,
        Manual = 7351,
        Excitation = 7355,
        Differential = 7356,
        AtExcitation = 7357
    };
    TFissionPlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, FissionPlotChoice& fission,
                    FissionPlotMode mode);

private:
    void ExcitationModeChanged();
    void ExcitationEnergyChanged();

    distribution spectrum;    // of electromagnetic fission, mb/MeV
};

class T_AF_PlotDlg : public FissionChoiceDlg {
public:
    enum { RegionGroup = 7379, Region = 7380, RegionText = 7385 };
    T_AF_PlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, FissionPlotChoice& fission,
                 FissionPlotMode mode);
};

// Calculates the last three values of the record.
class TFusFissionTKEPlotDlg : public FissionChoiceDlg {
public:
    TFusFissionTKEPlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, FissionPlotChoice& fission);
};
