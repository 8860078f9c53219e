/*
 * Lets the user set a nucleus by mass number, symbol, proton number or arrows, or from the chart.
 * A change goes into the working copy first, then into the cells that depend on it, and ends in
 * CheckNucleus(), which sets isotopeCode and calls the hook for a valid or invalid entry. OK needs
 * a code other than -1 and writes the copy back through Apply(). The ion adds a charge cell; the
 * setting fragment keeps a second copy with the charges of the line, which its CheckNucleus()
 * brings into step with the nucleus.
 */
#include "windows/choosers/cnsdlg.h"

#include "nucdata/tables/isotopemap.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/chargestates.h"
#include "windows/choosers/chargetexts.h"
#include "windows/choosers/choosenucleus.h"

#include <QtWidgets>

// ---------------------------------------------------------------- the nucleus

TCNSDlg::TCNSDlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart)
    : TCNSDlg(host, nucleus, title, chart, Derived())
{
    Arrange({{NucleusBox()}});
    ShowNucleus();
}

// Leaves the controls to the class that derives. While a base constructor runs, virtual calls do
// not reach the overrides of the derived class, so MoreNucleusRows() and the hooks would be missed
// if NucleusBox() and ShowNucleus() were called here.
TCNSDlg::TCNSDlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart, Derived)
    : Dialog(host, title), nucleus(nucleus), callerNucleus(nucleus), chart(chart)
{
    Require([this] { return isotopeCode != -1; }, "Error!", "Check cells!");
    Store([this] {
        if (isotopeCode == 0) user.Show(Box::Note, "This isotope doesn't exist!", "KOVA++ attention");
        Apply();
        commands.Post(RefreshMechanism);
        commands.Post(RecentreChart);
    });
}

QWidget* TCNSDlg::NucleusBox(const char* title)
{
    for (int id : {MassNumber, ProtonNumber}) Edit(id, Digits, 4);
    Edit(Element, "a-zA-Z ", 3);
    QLabel* status = Label(Status);
    // The longest status must not push the controls about.
    int widest = 0;
    for (const char* mode : DecayModeNames) widest = std::max(widest, status->fontMetrics().horizontalAdvance(mode));
    status->setMinimumWidth(widest + 8);

    QList<Row> rows = {{"A", "Element", "Z"}, {Control(MassNumber), Control(Element), Control(ProtonNumber)}};
    rows << MoreNucleusRows();
    rows << Row{status};
    rows << Row{Beside({"Z", ToolButton(ZDown, "left", "One proton less"), ToolButton(ZUp, "right", "One proton more"), "  N",
                        ToolButton(NDown, "left", "One neutron less"), ToolButton(NUp, "right", "One neutron more")})};
    if (chart != ChartButton::None) {
        const int id = chart == ChartButton::InPlace ? TableOfNuclidesInPlace : TableOfNuclides;
        rows << Row{Button(id, "Table of Nuclides", "isotopes")};
        if (chart == ChartButton::InPlace) On(id, &TCNSDlg::PickOnChart);
        else On(id, [this] { done(PickWanted); });
    }
    On(MassNumber, &TCNSDlg::ReadMassNumber);
    On(Element, &TCNSDlg::ReadElement);
    On(ProtonNumber, &TCNSDlg::ReadProtonNumber);
    On(ZDown, [this] { Step(-1, 0); });
    On(ZUp, [this] { Step(1, 0); });
    On(NDown, [this] { Step(0, -1); });
    On(NUp, [this] { Step(0, 1); });
    return box = Group(title, rows);
}

void TCNSDlg::ShowNucleusControls(bool show) { box->setVisible(show); }

void TCNSDlg::ShowNucleus()
{
    SetText(MassNumber, std::to_string(nucleus.GetA()));
    SetText(Element, Trim(nucleus.GetSymbol()));
    SetText(ProtonNumber, std::to_string(nucleus.GetZ()));
    if (Has(Charge)) SetText(Charge, std::to_string(nucleus.GetQ()));
    CheckNucleus();
}

// Z may not exceed A, nor the charge Z: Z 6, A 12, charge 6 is valid, while Z 8 with A 7 is an
// error. A charge of 0 fails unless a derived class lowers lowestCharge. A caller with a reason of
// its own to reject the entry passes refuse.
void TCNSDlg::CheckNucleus(bool refuse)
{
    const int Z = nucleus.GetZ(), A = nucleus.GetA(), charge = nucleus.GetQ();
    const bool valid = !refuse && Z > 0 && Z <= MaxZ && charge >= lowestCharge && charge <= Z && Z <= A && A <= 700 && IsTypedTaken();
    isotopeCode = valid ? GetIsotopeCode(nucleus) : -1;
    SetText(Status, valid ? DecayModeNames[std::clamp(isotopeCode, 0, IsotopeCode::Count - 1)] : "ERROR!!");
    if (valid) OnNucleusValid();
    else OnNucleusInvalid();
}

// A nucleus of fewer nucleons than protons, say, takes another mass number than the one typed, and a symbol that nobody
// knows reads as hydrogen.
bool TCNSDlg::IsTypedTaken() const
{
    return Number(MassNumber) == nucleus.GetA() && LowerCase(Trim(Text(Element))) == LowerCase(Trim(nucleus.GetSymbol()));
}

void TCNSDlg::Apply()
{
    callerNucleus = nucleus;
    CurrentNucleus().SetBare(nucleus);
}

void TCNSDlg::ReadMassNumber()
{
    if (Number(MassNumber) < 1) {
        SetText(MassNumber, "1");
        static_cast<QLineEdit*>(Control(MassNumber))->selectAll();    // the next digit takes its place
    }
    // Carried over by hand, since Set() may change the charge: another mass number keeps the ion's
    // charge, another element does not.
    const int charge = nucleus.GetQ();
    nucleus.Set(nucleus.GetZ(), static_cast<int>(Number(MassNumber)) - nucleus.GetZ());
    nucleus.SetQ(charge);
    CheckNucleus();
}

void TCNSDlg::ReadElement()
{
    Celement typed;
    typed.Parse(Text(Element));
    // The mass number typed is kept and N follows: 40 and Ar give Z 18 and N 22.
    nucleus.Set(typed.GetZ(), static_cast<int>(Number(MassNumber)) - typed.GetZ());
    SetText(ProtonNumber, std::to_string(nucleus.GetZ()));
    FollowElement();
}

void TCNSDlg::ReadProtonNumber()
{
    const int Z = static_cast<int>(Number(ProtonNumber));
    nucleus.Set(Z, static_cast<int>(Number(MassNumber)) - Z);
    SetText(Element, Trim(nucleus.GetSymbol()));
    FollowElement();
}

void TCNSDlg::FollowElement()
{
    // The hook comes first, so that a charge it sets is shown and checked.
    OnNewNucleus();
    if (Has(Charge)) SetText(Charge, std::to_string(nucleus.GetQ()));
    CheckNucleus();
}

void TCNSDlg::Step(int dZ, int dN)
{
    // Z steps at constant N, so A moves with it. At Z 1 and N 0 the steps down change nothing.
    nucleus.Set(std::clamp(nucleus.GetZ() + dZ, 1, MaxZ), std::clamp(nucleus.GetN() + dN, 0, MaxN));
    OnNewNucleus();
    ShowNucleus();
}

void TCNSDlg::PickOnChart()
{
    CurrentNucleus().SetBare(nucleus);
    if (PickNucleusOnChart(commands)) nucleus = CurrentNucleus(), OnNewNucleus();
    ShowNucleus();
}

// ---------------------------------------------------------------- the ion

TCN1Dlg::TCN1Dlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart)
    : TCN1Dlg(host, nucleus, title, chart, Derived())
{
    Arrange({{NucleusBox("Ion")}});
    ShowNucleus();
}

TCN1Dlg::TCN1Dlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart, Derived)
    : TCNSDlg(host, nucleus, title, chart, Derived())
{
}

QList<Row> TCN1Dlg::MoreNucleusRows()
{
    Edit(Charge, Digits, 3);
    On(Charge, [this] { SetCharge(static_cast<int>(Number(Charge))); });
    return {{"Charge", Control(Charge), "+"}};
}

void TCN1Dlg::SetCharge(int charge)
{
    nucleus.SetQ(std::min(charge, nucleus.GetZ()));
    // The cell is rewritten only where it differs from what was taken, so typing is not disturbed:
    // 30 for Z 20 becomes 20.
    if (charge != Number(Charge) || charge > nucleus.GetZ()) SetText(Charge, std::to_string(nucleus.GetQ()));
    CheckNucleus();
}

// ---------------------------------------------------------------- the setting fragment

std::function<bool(Host, Creglage&)>& ChargeStatesDialog()
{
    static std::function<bool(Host, Creglage&)> dialog;
    return dialog;
}

TCN2Dlg::TCN2Dlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart)
    : TCN2Dlg(host, fragment, title, chart, Derived())
{
    Arrange({{NucleusBox()}, {ChargeBox()}});
    ShowNucleus();
}

// In this list the name fragment means the parameter, so callerNucleus and callerFragment both
// refer to the caller's object and the member is a copy.
TCN2Dlg::TCN2Dlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart, Derived)
    : TCNSDlg(host, fragment, title, chart, Derived()), fragment(fragment), callerFragment(fragment)
{
}

QWidget* TCN2Dlg::ChargeBox()
{
    ComboBox(Charges);
    Button(SetCharges, "Set");
    // Without a function set, calling it would throw, so the button stays disabled.
    Enable(SetCharges, Options().chargeStatesOn && ChargeStatesDialog());
    On(SetCharges, [this] {
        if (ChargeStatesDialog()(Here(), fragment)) RefillChargeCombo(), CheckNucleus();
    });
    RefillChargeCombo();
    return Group("Charge states", {{Control(Charges), Control(SetCharges)}});
}

void TCN2Dlg::RefillChargeCombo() { SetLines(Charges, ListBlockCharges(fragment)); }

void TCN2Dlg::ShowFragment(const Creglage& other)
{
    // Both copies change together; otherwise CheckNucleus() would see another nucleus and replace
    // the charges just given.
    nucleus = fragment = other;
    RefillChargeCombo();
    ShowNucleus();
}

void TCN2Dlg::CheckNucleus(bool refuse)
{
    if (!fragment.IsSameNucleus(nucleus)) {
        // Read before SetBare() overwrites the fragment. All this precedes the base check, whose
        // hooks then find the fragment up to date.
        const int before = ReactionOf(fragment), now = ReactionOf(nucleus);
        fragment.SetBare(nucleus);
        TakeChargesOfLine(fragment);
        RefillChargeCombo();
        if (now != before) OnOtherReaction(now);
    }
    TCNSDlg::CheckNucleus(refuse);
}

void TCN2Dlg::Apply()
{
    // Replaces the base version, which would pass on the nucleus without the charges of the
    // fragment.
    callerFragment = fragment;
    CurrentNucleus() = callerFragment;
}
