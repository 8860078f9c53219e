#include "calculators/decay/decaydialog.h"

#include "calculators/decay/markers.h"
#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "experiment/optionsfile.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/decay/halflife.h"
#include "platform/novalue.h"

#include <QtWidgets>

DecayDialog::DecayDialog(Host host, const std::string& title)
    : TCNSDlg(host, CurrentNucleus(), title, ChartButton::InPlace, Derived())
{}

void DecayDialog::Open(QList<Row> rows)
{
    rows << Row{CheckBox(MakeDefault, "Make it default")};
    Arrange(rows, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    On(Help, [this] { user.OpenPage(ManualPage("8_3/Halflives_v8_3_140.pdf")); });
    ShowNucleus();
}

void DecayDialog::accept()
{
    // Without a radius no width could be calculated anywhere in the program.
    if (Has(Radius) && !(Value(Radius) > 0)) return void(TellProblem(user, "Check cells!"));
    if (IsChecked(MakeDefault) && !TellProblem(user, WriteAppIni())) return;
    QDialog::accept();
}

QLayout* DecayDialog::MassSourceRow()
{
    return Beside({"Masses from :", Label(MassSource, FormatMassSourceCaption().c_str())});
}

QLayout* DecayDialog::ClassMarkers(int bound)
{
    return InOnePlace({Add(bound, Marker(MarkerShape::Tick, "bound")),
                       Add(bound + 1, Marker(MarkerShape::Cross, "particle unbound"))});
}

void DecayDialog::ShowClass(int bound, int barrierClass)
{
    SetText(MassSource, FormatMassSourceCaption());    // the user may have chosen other masses meanwhile
    Show(bound, barrierClass == 1);
    Show(bound + 1, barrierClass == -1);
}

QList<Row> DecayDialog::LiveChoice(int first, const std::vector<const char*>& texts, int& setting)
{
    const QList<Row> rows = Choice(first, texts, setting);
    for (int i = 0; i < rows.size(); ++i)
        On(first + i, [this, i, &setting] {
            setting = i;
            CheckNucleus();
        });
    RestoreOnCancel(setting);
    return rows;
}

QList<Row> DecayDialog::ModelRows(const std::vector<const char*>& names, int& model)
{
    QList<Row> rows = LiveChoice(FirstModel, names, model);
    for (int i = 0; i < rows.size(); ++i) rows[i] << Figure(Label(FirstResult + i));
    return rows;
}

void DecayDialog::ShowModels(int count, int alphaClass, double (*halfLife_s)(const Celement&, int))
{
    const bool apply = alphaClass == 0 && nucleus.GetZ() > 2;
    for (int model = 0; model < count; ++model) {
        const double value = apply ? halfLife_s(nucleus, model) : NoValue;
        ShowFigure(*this, FirstResult + model, "%.1e", value > 0 ? value : NoValue);
        Show(FirstResult + model, apply);
    }
}

void DecayDialog::ShowMeasured(int id, const char* format, double (*convert)(double))
{
    const double halfLife_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::Database);
    if (halfLife_s > 9e19) SetText(id, "stable");
    else if (halfLife_s > 0) ShowFigure(*this, id, format, convert ? convert(halfLife_s) : halfLife_s);
    else SetText(id, "?");
}

QWidget* DecayDialog::CodeBox(const char* secondCode, int& code, double& radius_fm)
{
    Edit(Radius, Positive, 15);
    SetNumber(Radius, "%.4f", radius_fm);
    On(Radius, [this, &radius_fm] {
        radius_fm = Number(Radius);
        CheckNucleus();
    });
    RestoreOnCancel(radius_fm);
    Button(About, "About", "info");
    On(About, [this] { TProtonRadAboutDlg(Here()).exec(); });
    return Group("Code", {{InLine(LiveChoice(FirstCode, {"0 - tunnel_f", secondCode}, code))},
                          {Beside({"R = ", Control(Radius), "fm", Control(About)})}});
}

TProtonRadAboutDlg::TProtonRadAboutDlg(Host host) : Dialog(host, "About Codes")
{
    Arrange({{Group("I", {{"The code tunnel (\"tunnel_f\") computes single-particle widths "
                           "for charged-particle decay.\n"
                           "The probability to penetrate the barrier follows from Coulomb wave functions\n"
                           "(Steed's method as in COULFG, Computer Physics Communications 27, 147 (1982)).\n"
                           "Times the Wigner single-particle estimate it gives the total width and the lifetime.\n\n"
                           "Diproton decay of nuclei on the proton drip line:\n"
                           "Phys. Rev. C43, R1513 (1991) and Phys. Rev. C44, 924 (1991)."}})},
             {Group("II", {{"The code proton (\"proton_f\") takes the penetrability in semiclassical approximation.\n"
                            "See Phys. Rev. C 67, 041304(R) (2003)."}})}},
            QDialogButtonBox::Ok);
}
