#include "analysis/distributions/debugplotdlg.h"

#include "platform/options.h"

#include <QtWidgets>

TDebugPlotDlg::TDebugPlotDlg(Host host, int& abscissa, bool& previous) : Dialog(host, "Debug plot mode")
{
    const bool fission = Options().mechanism >= Mechanism::FusionFission && Options().mechanism <= Mechanism::TwoBody;
    if (!fission && last->abscissa == FissionMode) last->abscissa = 0;
    Arrange({{Group("Choose absciss axis", Choice(Abscissa, {"P (MeV/c)", "E (MeV/u)", "X-space (mm)", "Y-space (mm)",
                                                             "X-angle (mrad)", "Y-angle (mrad)", "\"Fission\" mode"},
                                                  last->abscissa)),
              Group("Choose D4 class ", Choice(Class, {"Current", "Previous"}, last->fromClass))},
             {SettingBox(DeltaPlots, "Generate dP,  dX && dY plots", last->deltaPlots)}});
    Show(DeltaPlots, !fission);
    Enable(Abscissa + FissionMode, fission);
    Store([&] { abscissa = last->abscissa, previous = last->fromClass == 1; });
}

// The kinematics of fission is not kept for the entrance of a block.
void TDebugPlotDlg::accept()
{
    if (!IsChecked(Abscissa + FissionMode) || !IsChecked(Class + 1)) Dialog::accept();
}
