/*
 * Sets the barriers of all models for one nucleus next to the model and factor in force.
 * EditFissionBarrier first settles the current nucleus from the reaction mechanism and then opens
 * the dialog on it. Model and factor are bound to Options() itself, so Recalculate reads the
 * chosen model from there and asks for each barrier anew.
 */
#include "dialogs/models/evaporation/fissionbarrierdlg.h"

#include "nucdata/collision/fusioncompound.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plots/choice/plotcs2dbdlg.h"
#include "plots/showplot.h"
#include "studies/chains/nucleardata.h"

TFissionBarrierDlg::TFissionBarrierDlg(Host host, Celement& nucleus)
    : ModelDialog(13, host, nucleus, "Fission barrier", ChartButton::None, Derived())
{
    // The order must be that of FissionBarrierModelNames, since one index picks the name, the
    // barrier label and the source. Too many entries do not compile, but a missing one would leave
    // a null pointer.
    static constexpr const char* sources[BarrierModelCount] = {
        "A.J.Sierk, PRC 33 (1986) 2039",
        "S.Cohen et al., Ann.Phys. 82 (1974) 557",
        "W.D.Myers, W.J.Swiatecki, Nucl.Phys. 81 (1966) 1",
        "W.D.Myers, W.J.Swiatecki, PRC 60 (1999) 014606",
        "R.Capote et al., Nucl.Data Sheets 110 (2009) 3107; else Barfit",
        "V.S.Barashenkov et al., Nucl.Phys. A206 (1973) 131",
        "empirical where there is one, else Thomas-Fermi"};
    std::vector<std::pair<int, const char*>> models;
    for (int i = 0; i < BarrierModelCount; ++i) models.emplace_back(Model + i, FissionBarrierModelNames[i]);
    QList<Row> rows = LiveChoice(models, Options().FissionBarrierMode);
    for (int i = 0; i < BarrierModelCount; ++i) rows[i] << Label(ModelBarrier + i) << Reference(sources[i]);

    double& factor = Options().FissionBarrierFactor;
    QWidget* result = Group("Barrier at L = 0",
                            {{Formula("B<sub>f</sub> = factor × B<sub>macroscopic</sub> − "
                                      "shell energy of the ground state")},
                             {"Factor", LiveNumber(Factor, Positive, "%.3f", factor)},
                             {"Fission barrier", Heading(Label(Barrier))},
                             {Gap(), ActionButton(PlotMap, "Plot", "plot2d", [this] { CmPlotMap(); })}});
    // Zero is refused and 100 is still accepted.
    Require([&factor] { return factor > 0 && factor <= 100; });
    Arrange({{NucleusBox(), result}, {Group("Models", rows)}}, {});
    ShowNucleus();
}

void TFissionBarrierDlg::CmPlotMap()
{
    DataPlotChoice chosen;
    chosen.sets.extrapolateOffered = false;
    if (TPlotCS2DB_Dlg(Here(), DataKind::FissionBarriers, chosen.choice, chosen.range, chosen.sets).exec())
        ShowPlot(Here(), MakeFissionBarrierPlot(chosen));
}

void TFissionBarrierDlg::Recalculate()
{
    const auto show = [this](int id, int model) {
        // The test for an invalid nucleus comes first, so that no model is asked about one. A
        // nucleus without a barrier in one model may still have one in another, hence the test for
        // each model.
        if (isotopeCode < 0) SetText(id, "-");
        else if (!HasFissionBarrier(nucleus, model)) SetText(id, "no fission");
        else SetText(id, Format("%.2f MeV", FissionBarrierOf(nucleus, 0, -1, model)));
    };
    for (int model = 0; model < BarrierModelCount; ++model) show(ModelBarrier + model, model);
    // The heading goes through the same function as the rows, so it agrees with the row of the
    // chosen model.
    show(Barrier, Options().FissionBarrierMode);
}

bool EditFissionBarrier(Host host)
{
    const int mechanism = Options().mechanism;
    if (mechanism == Mechanism::FusionResidue || mechanism == Mechanism::FusionFission)
        CurrentNucleus().SetBare(C_fusion_compound(Projectile(), TargetMaterial()));
    else
        CurrentNucleus().SetBare(Projectile());
    // Faults in the tables are only reported; the dialog opens all the same.
    if (const std::string leftOut = FindBarrierTableFaults(); !leftOut.empty())
        host.user.Show(Box::Note, leftOut, "Fission barrier");
    return TFissionBarrierDlg(host, CurrentNucleus()).exec() == QDialog::Accepted;
}
