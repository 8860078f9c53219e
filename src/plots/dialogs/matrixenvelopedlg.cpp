#include "plots/dialogs/matrixenvelopedlg.h"

#include "experiment/optionsfile.h"
#include "platform/options.h"
#include "ui/icons.h"

#include <QtWidgets>

TMatrixEnvelopeDlg::TMatrixEnvelopeDlg(Host host) : Dialog(host, "Enevelope of First order matrix elements")
{
    OptionRecord& options = Options();
    Arrange({{Group("Components", Choice(Components, {"X, X'", "Y, Y'", "X,X' && Y,Y'"}, options.matrixComponents)
                                      << Row{SettingBox(AddLRow, "Add \"L\" row", options.matrixLRow)}),
              Group("Matrices", Choice(Matrices, {"Global", "Local ", "Global && Local"}, options.matrixKind)),
              Group("Dimension", Choice(Dimension, {"mm /mrad", "cm / mrad"}, options.matrixDimension))},
             {Group("Show ", Choice(Elements,
                                    {"only Diagonal elements (AA', BB')", "only Off-Diagonal elements (AB', BA')",
                                     "all elements"},
                                    options.matrixElements))},
             {CheckBox(MakeDefault, "Make it default")}});
    Add(PlotButton, static_cast<QPushButton*>(Control(Ok)))->setIcon(Icon("plot"));
    SetText(Ok, "Plot");
    SetText(Cancel, "Quit");
    Store([this] {
        if (const std::string failure = IsChecked(MakeDefault) ? WriteAppIni() : ""; !failure.empty())
            user.Show(Box::Error, failure, "Error!");
    });
}
