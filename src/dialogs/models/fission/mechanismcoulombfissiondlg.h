/*
 * Declares the dialog for fission after electromagnetic excitation, and beside it a free function
 * that shows the excitation plots without opening the dialog.
 */
#pragma once

#include "dialogs/models/modeldialog.h"
#include "evaporation/plots/fissionfragmentplots.h"

// Fission of the projectile after electromagnetic excitation: calculated or by hand, and the plots of it.
class TMechanismCoulombFissionDlg : public ModelDialog<> {
public:
    // Control ids. Average to Manually and OneMillibarn to Electromagnetic are used as a base plus
    // a number, so their order carries meaning and nothing may be put between them.
    enum {
        ExcitationPlots = 3320, SummaryPlots, PartialPlots, ExcitationFunctionPlot, CrossSectionPlot,
        OneMillibarn = 3332, Electromagnetic,
        Average = 3355, ThreePoints, Manually, Excitation, CrossSection,
        FissionProperties = 3385, EvaporationSettingsButton = 16784
    };
    explicit TMechanismCoulombFissionDlg(Host host);

private:
    QWidget* DeexcitationBox();
    QWidget* PlotBox();
    // Typing is possible just while "manually" is checked; the numbers stay visible otherwise.
    void Recalculate() override { EnableAll({Excitation, CrossSection}, IsChecked(Manually)); }
    void CmFragmentPlot(FragmentPlotMode mode);
    void CmExcitationFunctionPlot();
};

void ShowEMExcitation(Host host);
