#include "analysis/distributions/debugplotdlg.h"

#include "platform/options.h"

#include <QtWidgets>

TDebugPlotDlg::TDebugPlotDlg(Host host, int& abscissa, bool& previous) : Dialog(host, "Debug plot mode")
{
    const bool fission = Options().mechanism >= Mechanism::FusionFission && Options().mechanism <= Mechanism::TwoBody;
    if (!fission && abscissaChoice == FissionMode) abscissaChoice = 0;
    Arrange({{Group("Choose absciss axis", Choice(Abscissa, {"P (MeV/c)", "E (MeV/u)", "X-space (mm)", "Y-space (mm)",
                                                             "X-angle (mrad)", "Y-angle (mrad)", "\"Fission\" mode"},
                                                  abscissaChoice)),
              Group("Choose D4 class ", Choice(Class, {"Current", "Previous"}, classChoice))},
             {SettingBox(DeltaPlots, "Generate dP,  dX && dY plots", generateDeltaPlots)}});
    Show(DeltaPlots, !fission);
    Enable(Abscissa + FissionMode, fission);
    Store([&] { abscissa = abscissaChoice, previous = classChoice == 1; });
}

// The kinematics of fission is not kept for the entrance of a block.
void TDebugPlotDlg::accept()
{
    if (!IsChecked(Abscissa + FissionMode) || !IsChecked(Class + 1)) Dialog::accept();
}
