#include "calculators/decay/spontaneousdlg.h"

#include "analysis/chains/commands.h"
#include "calculators/figures.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/decay/fissionbarrier.h"
#include "platform/novalue.h"
#include "platform/options.h"

#include <QtWidgets>

static double LogYears(double halfLife_s) { return halfLife_s > 0 ? std::log10(halfLife_s / Year_s) : NoValue; }

// Energy set free when the nucleus falls into halves, MeV.
static double GetSymmetricQ(const Celement& nucleus)
{
    const Celement half(nucleus.GetZ() / 2, nucleus.GetN() / 2, -1, false);
    const Celement rest(nucleus.GetZ() - half.GetZ(), nucleus.GetN() - half.GetN(), -1, false);
    const double masses[] = {nucleus.GetMassExcess(), half.GetMassExcess(), rest.GetMassExcess()};
    return std::ranges::all_of(masses, HasValue) ? masses[0] - masses[1] - masses[2] : NoValue;
}

TSpontaneousDlg::TSpontaneousDlg(Host host) : DecayDialog(host, "Spontaneous Fission")
{
    QList<Row> models = ModelRows({"Formula 1                       (equation 3 in  **  [NPA759])",
                                   "Formula 2                       (equation 4 in  **  [NPA759])",
                                   "Formula 3-1                    (equation 5 in  **  [NPA759])",
                                   "Formula 3-2                    (equation 6 in  **  [NPA759])",
                                   "Maximum value of all above formulas (recommended)",
                                   "the Karpov-Zagrebaev formula, Int. J. Mod. Phys. E 21 (2012) 1250013"},
                                  Options().spontaneousFissionModel);
    models << Row{"/ uses Fission Barrier; pay attention for its model /"};
    Button(PlotMap, "Plot", "plot2d");
    On(PlotMap, [this] { PlotFissionHalfLifeMap(Here()); });
    Open({{NucleusBox(),
           Group("Energies", {{MassSourceRow()},
                              {Label(DecayText)},
                              {Beside({"Z^2/A=", Figure(Label(FissilityRatio), 6)}), "Value [MeV]"},
                              {"Q_symmetr =", Figure(Label(QSymmetric))},
                              {"Fission barrier =", Figure(Label(Barrier))},
                              {ClassMarkers(Bound)}})},
          {Group("Spontaneous Fission half-life, sec",
                 {{Group("**  Z. Ren, C. Xu, Nuclear Physics A 759 (2005) 64-78", models)},
                  {Beside({Figure(Label(Measured), 7),
                           "sec  <--  experimental half-life value  -->   lg ( T1/2  / yr) ",
                           Figure(Label(MeasuredYears), 7)})}})},
          {Group("Result being used in the code",
                 {{Beside({"Model =", Figure(Label(ModelName), 6)}), "T1/2, sec", "lg(T1/2/ yr)", Gap()},
                  {"Final result in the code\nfor Spontaneous fission", Figure(Label(FinalResult), 11),
                   Figure(Label(FinalYears), 11), Beside({Control(PlotMap)})}})}});
}

void TSpontaneousDlg::OnNucleusValid()
{
    static constexpr const char* shortNames[] = {"1", "2", "3-1", "3-2", "Max", "IJMPE"};
    const DecayData data = GetDecayMode(nucleus);
    const int alphaClass = GetAlphaClass(data), model = std::clamp(Options().spontaneousFissionModel, 0, 5);
    SetText(DecayText, data.GetText());
    ShowFigure(*this, FissilityRatio, "%.1f", nucleus.GetZReal() * nucleus.GetZReal() / nucleus.GetA());
    ShowFigure(*this, QSymmetric, "%.2f", GetSymmetricQ(nucleus));
    ShowFigure(*this, Barrier, "%.2f", FissionBarrierOf(nucleus));
    ShowClass(Bound, alphaClass);
    ShowModels(6, alphaClass, CalcSpontaneousFissionHalfLife);
    ShowMeasured(Measured, "%.1e");
    ShowMeasured(MeasuredYears, "%.2f", LogYears);
    SetText(ModelName, shortNames[model]);

    const double halfLife_s = nucleus.GetZ() > 2 ? CalcSpontaneousFissionHalfLife(nucleus, model) : NoValue;
    ShowFigure(*this, FinalResult, "%.1e", halfLife_s);
    ShowFigure(*this, FinalYears, "%.2f", LogYears(halfLife_s));
    if (alphaClass != 0)
        for (int id : {int(FinalResult), int(FinalYears)}) SetText(id, alphaClass == 1 ? "stable" : "unbound");
}
