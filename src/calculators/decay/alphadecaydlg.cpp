#include "calculators/decay/alphadecaydlg.h"

#include "analysis/chains/commands.h"
#include "calculators/figures.h"
#include "nucdata/decay/decaymodels.h"
#include "platform/options.h"

#include <QtWidgets>

TAlphaDecayDlg::TAlphaDecayDlg(Host host) : DecayDialog(host, "Alpha decay")
{
    const QList<Row> models = ModelRows(
        {"0 - database: measured values, otherwise Royer's formula, J. Phys. G 26 (2000) 1149; Qa >= 6 MeV",
         "1 - Brown's formula, Phys. Rev. C 46 (1992) 811",
         "2 - Wapstra's formula, Nuclear Spectroscopy Tables, North-Holland, 1959",
         "3 - the Keller-Munzel formula, Z. Phys. 255 (1972) 419, with Taagepera's"},
        Options().alphaModel);
    Button(PlotMap, "Plot", "plot2d");
    On(PlotMap, [this] { PlotAlphaHalfLifeMap(Here()); });
    Open({{NucleusBox(),
           Group("Energies", {{MassSourceRow()},
                              {Label(DecayText)},
                              {Gap(), "Value [MeV]"},
                              {"Q_alpha", Figure(Label(QAlpha))},
                              {"Q_alpha - CB", Figure(Label(OverBarrier))},
                              {ClassMarkers(Bound)}})},
          {Group("Alpha decay half-life, sec",
                 {{Group("Equations. Current set mass model will be used  for Qa", models)},
                  {Beside({"Experimental half-life value, sec", Figure(Label(Measured))})}})},
          {Group("Result being used in the code",
                 {{Beside({"Model =", Figure(Label(ModelName), 4),
                           "Final result in the code\nfor alpha decay (T1/2,sec)", Figure(Label(FinalResult), 12),
                           Control(PlotMap)})}})}});
}

void TAlphaDecayDlg::OnNucleusValid()
{
    const DecayData data = GetDecayMode(nucleus);
    const int alphaClass = GetAlphaClass(data), model = Options().alphaModel;
    SetText(DecayText, data.GetText());
    ShowFigure(*this, QAlpha, "%.3f", data.QAlpha);
    ShowFigure(*this, OverBarrier, "%.3f", data.QAlphaBarrier);
    ShowClass(Bound, alphaClass);
    ShowModels(4, alphaClass, CalcAlphaDecayHalfLife);
    ShowMeasured(Measured, "%.1e");
    SetText(ModelName, std::to_string(model));
    // Model 4, which only the settings file can choose, is the measured value: the cell behind the others.
    SetText(FinalResult, alphaClass == 1    ? "stable"
                         : alphaClass == -1 ? "a-unbound"
                                            : Text(FirstResult + std::clamp(model, 0, 4)));
}
