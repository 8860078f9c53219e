#include "dialogs/models/suppressiondlg.h"

#include "platform/options.h"

QLineEdit* SuppressionDlg::Threshold(int id, double& value)
{
    QLineEdit* edit = LiveNumber(id, Real, "%.3e", value);
    edit->setMaxLength(15);
    Require([=, this] { return Number(id) > 0 && Number(id) < 1; }, "Value range:  0<x<1", "Check cells!");
    return edit;
}

void SuppressionDlg::Arrange(const char* explanation, const char* title, const QList<Row>& table)
{
    auto* text = new QLabel(explanation);
    text->setWordWrap(true);
    ModelDialog::Arrange({{text}, {Group(title, table)}}, {});
}

TChargeStatesSuppressionDlg::TChargeStatesSuppressionDlg(Host host)
    : SuppressionDlg(host, "Charge state suppression values", 19)
{
    OptionRecord& options = Options();
    Arrange("If the charge state probability (range 0 - 1) after a material and before an optical block is less than "
            "the suppression value then the ion is excluded from transmission calculations",
            "Charge state cutoffs",
            {{"", "for\nFragment", "for\nPrimary beam"},
             {"Individual", Threshold(FragmentIndividual, options.FragmentIndivid),
              Threshold(BeamIndividual, options.BeamIndivid)},
             {"Total", Threshold(FragmentTotal, options.FragmentTotal), Threshold(BeamTotal, options.BeamTotal)}});
}

TFissionCS_SuppressionDlg::TFissionCS_SuppressionDlg(Host host)
    : SuppressionDlg(host, "Fission cross section suppression values", 20)
{
    Arrange("If the fragment production cross section less than product of the total fission cross section and the "
            "suppresion value then the fragment is excluded from calculations.\nLarge suppression values decrease "
            "cross section calculation time. (0<values<1, default 1e-10 mb)",
            "",
            {{"modes", "suppresions values (mb)"},
             {"to keep in memory", Threshold(Global, Options().FisCS_Global)},
             {"just for TKE plots", Threshold(TKE, Options().FisCS_TKE)}});
}
