/*
 * Lets the user choose how the fission deexcitation after electromagnetic excitation is found, and
 * draws the plots of it. The constructor joins two boxes: the settings box hands its numbers to
 * the shared options through Store, while the plot box writes its choices straight into lastPlots,
 * which outlives the dialog and needs no OK. The plots run through ShowWhenDone, which calculates
 * under a progress gauge and opens a window if a plot came back.
 */
#include "dialogs/models/fission/mechanismcoulombfissiondlg.h"

#include "beamline/lastchoice.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/fission/fissionpropertiesdlg.h"
#include "evaporation/fissioncompare.h"
#include "evaporation/plots/emplots.h"
#include "plots/dialogs/nidlg.h"
#include "plots/showplot.h"

// What the user last picked for the plots. These are no model options, so they stay out of the
// options record.
struct CoulombPlotChoices {
    FissionNormalization normalization = FissionNormalization::Electromagnetic;
    int excitationMode = 0, excitationIsotopes = 0;
};
static LastChoice<CoulombPlotChoices> lastPlots;

// The gauge closes before the window opens.
template <class Make> static void ShowWhenDone(Host host, const char* title, Make make)
{
    // Watch returns a temporary that lives until the end of this statement, so its monitor is
    // valid for the whole calculation and gone at the next line. Joining the two lines into one
    // expression would keep the gauge open behind the plot window. An empty optional means there
    // is nothing to draw.
    std::optional<Plot> plot = make(*host.user.Watch(title));
    if (plot) ShowPlot(host, std::move(*plot));
}

void ShowEMExcitation(Host host) { ShowWhenDone(host, "Electromagnetic excitation", PlotEMExcitation); }

TMechanismCoulombFissionDlg::TMechanismCoulombFissionDlg(Host host) : ModelDialog(16, host, "Coulomb Fission")
{
    Arrange({{Rows({{DeexcitationBox()},
                    {ActionButton(FissionProperties, "Fission properties", "settings",
                                  [this] { TFissionPropertiesDlg(Here()).exec(); })},
                    {ActionButton(EvaporationSettingsButton, "Evaporation settings", "evaporation",
                                  [this] { TApfDlg(Here(), CurrentNucleus(), TApfDlg::Full).exec(); })}}),
              PlotBox()}});
    OnManualPage(Help, "7_1/kova++_7_1.pdf");
    // Sets the first grey state of the manual cells, so it has to follow Arrange, which creates
    // them.
    Recalculate();

    // The kept yields would outlast a change of a few percent.
    Store([this] { if (IsChanged()) FissionYieldModels(Mechanism::CoulombFission).yields.reset(); });
}

QWidget* TMechanismCoulombFissionDlg::DeexcitationBox()
{
    OptionRecord& options = Options();
    // The labels take the ids Average, ThreePoints and Manually in this order, so these ids must
    // stay consecutive: choice 2 is 3355 + 2 = Manually.
    QList<Row> rows = Choice(Average,
                             {"only average deexcitation energy (fast)",
                              "3 points of deexcitation function (qualitatively)", "manually"},
                             options.DeexcitFunctionPoints);
    edited.Remember(options.DeexcitFunctionPoints);
    // The three-point choice is shown but cannot be picked, which is why the handlers below leave
    // it out.
    Enable(ThreePoints, false);
    for (int id : {Average, Manually}) On(id, [this] { Recalculate(); });

    // A 0 would stand for the calculated value.
    const auto manual = [this](int id, const char* label, const char* unit, const char* format, double& value) {
        // Builds one cell for a number set by hand. The lambdas below keep a reference to the
        // option itself, so value must be a field of the lasting options record and not a local.
        Edit(id, Real, 14);
        SetNumber(id, format, value);
        edited.Remember(value);
        // Tested just while "manually" is chosen, so an empty or zero cell does not block the
        // average mode. The finite test turns away input such as 1e999, which is above 0 but
        // infinite.
        Require([=, this] { return !IsChecked(Manually) || (Value(id) > 0 && std::isfinite(Value(id))); });
        // The text is captured after SetNumber, so it is the rounded form. An option of 12.34567
        // shows as 12.346; if the user leaves that text alone, the option keeps all its digits
        // instead of becoming 12.346.
        Store([=, this, shown = Text(id), &value] {
            if (IsChecked(Manually) && Text(id) != shown) value = Number(id);
        });
        return Row{label, Control(id), unit};
    };
    rows << Row{Rows({manual(Excitation, "Ex  =", "MeV", "%.3f", options.FisEXmanually),
                      manual(CrossSection, "CS  =", "mb", "%.5g", options.FisCSmanually)})};
    return Group("EM fission deexcitation function", rows);
}

QWidget* TMechanismCoulombFissionDlg::PlotBox()
{
    QWidget* normalization = Group("Fission cross section normalization",
                                   {{Radio(OneMillibarn, "1 mb (constant from Ex.Energy)")},
                                    {Radio(Electromagnetic, "Fission deexcitation channel of EM excitation")}});
    // Button id and enumerator are converted by their distance from OneMillibarn, here and in the
    // handler below: 3333 - 3332 = 1. The order of the two ids must therefore follow that of
    // FissionNormalization.
    Check(OneMillibarn + static_cast<int>(lastPlots->normalization));
    for (int id : {OneMillibarn, Electromagnetic})
        On(id, [id] { lastPlots->normalization = FissionNormalization(id - OneMillibarn); });

    return Group("Plots",
                 {{ActionButton(ExcitationPlots, "EM excitation plots (fixed proj.energy)", "plot",
                                [this] { ShowEMExcitation(Here()); })},
                  {ActionButton(CrossSectionPlot, "EM cross section versus proj.energy", "plot",
                                [this] { ShowWhenDone(Here(), "Electromagnetic cross sections",
                                                      PlotEMCrossSections); })},
                  {normalization},
                  {ActionButton(SummaryPlots, "Fission CS plots (summary)", "plot",
                                [this] { CmFragmentPlot(FragmentPlotMode::Summary); })},
                  {ActionButton(PartialPlots, "Fission CS plots (partial)  ", "plot",
                                [this] { CmFragmentPlot(FragmentPlotMode::Partial); })},
                  {ActionButton(ExcitationFunctionPlot, "Fiss.fragment excit.function", "plot",
                                [this] { CmExcitationFunctionPlot(); })}});
}

void TMechanismCoulombFissionDlg::CmFragmentPlot(FragmentPlotMode mode)
{
    // The normalization is read from lastPlots when the calculation starts, so the button checked
    // last counts.
    ShowWhenDone(Here(), "Fission fragment cross sections",
                 [=](RunMonitor& monitor) { return PlotFissionFragmentCS(mode, lastPlots->normalization, monitor); });
}

void TMechanismCoulombFissionDlg::CmExcitationFunctionPlot()
{
    // The mode and the isotopes come from this dialog first; when it is cancelled, no calculation
    // starts.
    if (!T_NI_Dlg(Here(), lastPlots->excitationMode, lastPlots->excitationIsotopes).exec()) return;
    ShowWhenDone(Here(), "Fission fragment excitation functions", [](RunMonitor& monitor) {
        return PlotFissionExcitationFunctions(lastPlots->excitationMode, lastPlots->excitationIsotopes,
                                              lastPlots->normalization, monitor);
    });
}
