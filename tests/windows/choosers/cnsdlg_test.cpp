// Dialogs about one nucleus, and the chart of nuclides on which one is picked.

#include "windows/choosers/cnsdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "experiment/experimentstate.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "transport/registry.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/lists/showcalc.h"
#include "windows/panes/isotable.h"

#include "drive.h"
#include "scripteduser.h"
#include "testexperiment.h"

namespace {

using D = TCNSDlg;

struct NucleusDialog : TestExperiment {
    NucleusDialog() { CreateDefaultSetup(); }
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

TEST_F(NucleusDialog, CellsFollowEachOther)
{
    const struct { const char* what; int cell; const char* typed; int Z, A; const char* status; } cases[] = {
        {"a heavier isotope", D::MassNumber, "38", 16, 38, "Beta- decay"},
        {"the element keeps the mass number", D::Element, "Ar", 18, 42, "Beta- decay"},
        {"a single letter", D::Element, "S", 16, 42, "Beta- decay"},
        {"a symbol that nobody knows", D::Element, "Q", -1, -1, "ERROR!!"},
        {"the proton number, too", D::ProtonNumber, "20", 20, 42, "Stable"},
        {"letters are no number", D::MassNumber, "4x8", 16, 48, "Beta- decay"},
        {"fewer nucleons than protons", D::MassNumber, "12", -1, -1, "ERROR!!"},
        {"no mass number at all", D::MassNumber, "0", -1, -1, "ERROR!!"},
        {"far from stability", D::MassNumber, "150", 16, 150, "Doesn't exist!"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Celement nucleus(16, 26);
        D dialog(host, nucleus, "Choose nucleus");
        Type(dialog, c.cell, c.typed);
        EXPECT_EQ(dialog.Text(D::Status), c.status);
        EXPECT_EQ(dialog.GetNucleusState() == -1, c.Z == -1);
        if (c.Z < 0) continue;
        EXPECT_EQ(dialog.GetNucleus().GetZ(), c.Z);
        EXPECT_EQ(dialog.GetNucleus().GetA(), c.A);
        EXPECT_EQ(dialog.Number(D::ProtonNumber), c.Z);
    }
}

TEST_F(NucleusDialog, OkWritesBackOnlyWhatIsValid)
{
    Celement nucleus(16, 26);
    D dialog(host, nucleus, "Choose nucleus");
    Type(dialog, D::MassNumber, "3");
    Press(dialog, D::Ok);
    EXPECT_EQ(user.heard.back(), "Error! | Check cells!");
    EXPECT_NE(dialog.result(), QDialog::Accepted);
    EXPECT_TRUE(nucleus.Is(42, 16));

    Type(dialog, D::MassNumber, "99");
    Press(dialog, D::Ok);
    EXPECT_EQ(user.heard.back(), "This isotope doesn't exist! | KOVA++ attention");
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_TRUE(nucleus.Is(99, 16));
    EXPECT_TRUE(CurrentNucleus().Is(99, 16));
}

TEST_F(NucleusDialog, ArrowsStopAtTheEndsOfTheChart)
{
    const struct { int Z, N, arrow, newZ, newN; } cases[] = {
        {16, 26, D::ZUp, 17, 26}, {16, 26, D::NDown, 16, 25}, {1, 2, D::ZDown, 1, 2},
        {200, 300, D::ZUp, 200, 300}, {2, 0, D::NDown, 2, 0}, {100, 500, D::NUp, 100, 500}};
    for (const auto& c : cases) {
        Celement nucleus(c.Z, c.N);
        D dialog(host, nucleus, "Choose nucleus");
        Press(dialog, c.arrow);
        EXPECT_EQ(dialog.GetNucleus().GetCode(), c.newZ * 1000 + c.newN);
        EXPECT_EQ(dialog.Number(D::MassNumber), c.newZ + c.newN);
    }
}

TEST_F(NucleusDialog, ChargeOfAnIon)
{
    Celement ion(20, 28, 17);
    TCN1Dlg dialog(host, ion, "Ion");
    EXPECT_EQ(dialog.Text(D::Charge), "17");
    Type(dialog, D::MassNumber, "47");
    EXPECT_EQ(dialog.GetNucleus().GetQ(), 17) << "another isotope typed keeps the charge";
    Type(dialog, D::Charge, "33");
    EXPECT_EQ(dialog.Text(D::Charge), "20") << "not more than Z";
    Type(dialog, D::Charge, "0");
    EXPECT_EQ(dialog.Text(D::Status), "ERROR!!");
    Type(dialog, D::Element, "Ti");
    EXPECT_EQ(dialog.Text(D::Charge), "22") << "another element is fully stripped";
}

TEST_F(NucleusDialog, ChargesOfASettingFragmentFollowTheElement)
{
    Options().chargeStatesOn = 1;
    BLOCK_Optic* first = FindFirstTuned();
    first->SetZmQ(2);
    AssignChargeSections();
    Creglage fragment;
    // At 140 MeV/u nothing leaves the target with two electrons.
    for (const auto& [energy_MeVu, charge] : {std::pair(140, 17), {10, 15}}) {
        Projectile().energy_MeVu = energy_MeVu;
        Blocks().Target().material.SetThickness(1, ThicknessUnit::MgCm2);
        fragment = Creglage(16, 26);
        fragment.SetChargesFromStrippers();
        TCN2Dlg dialog(host, fragment, "Setting Fragment");
        EXPECT_EQ(dialog.Text(TCN2Dlg::Charges), "14+   " + first->GetName());
        Press(dialog, D::ZUp);
        EXPECT_EQ(dialog.Text(TCN2Dlg::Charges), std::to_string(charge) + "+   " + first->GetName());
        EXPECT_EQ(fragment.GetZ(), 16) << "nothing is written before OK";
        Press(dialog, D::Ok);
        EXPECT_EQ(fragment.GetZ(), 17);
        EXPECT_EQ(fragment.GetCharge(0), charge);
    }

    Blocks().DeleteSpectrometer();
    AssignChargeSections();
    EXPECT_EQ(TCN2Dlg(host, fragment, "").Text(TCN2Dlg::Charges), "No charge states");
}

// ---------------------------------------------------------------- the chart

struct Chart : NucleusDialog {
    Chart()
    {
        chart.resize(900, 600);
        chart.show();
        commands.On(PickOnChart, [this] { AnswerPickOnChart(chart); });
    }
    void Click(QPoint place, Qt::MouseButton button = Qt::LeftButton)
    {
        QMouseEvent press(QEvent::MouseButtonPress, place, chart.viewport()->mapToGlobal(place), button, button, Qt::NoModifier);
        QCoreApplication::sendEvent(chart.viewport(), &press);
    }
    void ClickLater(const Celement& nucleus, Qt::MouseButton button = Qt::LeftButton, std::function<void()> then = [] {})
    {
        QTimer::singleShot(0, &chart, [=, this] {
            Click(chart.PlaceOf(nucleus).center(), button);
            then();
        });
    }
    TIsoTable chart{host};
};

TEST_F(Chart, PlacesAndNucleiBelongTogether)
{
    for (const Celement& nucleus : {Celement(1, 0), Celement(16, 26), Celement(118, 176)}) {
        chart.CentreOn(nucleus);
        const QRect place = chart.PlaceOf(nucleus);
        EXPECT_TRUE(chart.viewport()->rect().contains(place)) << nucleus.GetName();
        EXPECT_TRUE(chart.NucleusAt(place.center()).IsSameNucleus(nucleus));
        EXPECT_TRUE(CurrentNucleus().IsSameNucleus(nucleus));
    }
}

TEST_F(Chart, ANucleusPickedForADialog)
{
    const auto confirm = [](D& dialog) {
        EXPECT_EQ(dialog.Text(D::MassNumber) + dialog.Text(D::Element), "44Cl");
        Press(dialog, D::Ok);
    };
    NextDialog<D>([&](D& dialog) {
        ClickLater(Celement(17, 27), Qt::LeftButton, [&] { NextDialog<D>(confirm); });    // it comes back after the pick
        Press(dialog, D::TableOfNuclides);
    });
    EXPECT_TRUE(ChooseNucleusCNSDialog(host, "Choose nucleus"));
    EXPECT_TRUE(CurrentNucleus().Is(44, 17));
}

TEST_F(Chart, ADialogStepsAsideForAPick)
{
    Celement nucleus(16, 26);
    D dialog(host, nucleus, "Evaporation", ChartButton::InPlace);
    NextDialog<D>([&](D&) {
        ClickLater(Celement(15, 26));
        Press(dialog, D::TableOfNuclidesInPlace);
        EXPECT_EQ(dialog.Text(D::ProtonNumber), "15");
        ClickLater(Celement(14, 26), Qt::RightButton);
        Press(dialog, D::TableOfNuclidesInPlace);
        EXPECT_EQ(dialog.Text(D::ProtonNumber), "15") << "a right click cancels the pick";
        EXPECT_TRUE(dialog.isVisible());
        Press(dialog, D::Ok);
    });
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    EXPECT_TRUE(nucleus.Is(41, 15));
}

TEST_F(Chart, OtherWindowsWaitForAPick)
{
    Celement nucleus(16, 26);
    D calculator(host, nucleus, "Calculator", ChartButton::InPlace);    // not modal
    QLineEdit other;
    other.setWindowFlag(Qt::Dialog);
    calculator.show();
    other.show();
    QTimer::singleShot(0, &chart, [&] {
        EXPECT_FALSE(calculator.isVisible() || other.isVisible()) << "they would cover the chart";
        QWidget hint(&chart, Qt::ToolTip);    // of a calculated cell under the mouse
        hint.show();
        hint.close();
        SendKey(&other, Qt::Key_X, "x");
        QTimer::singleShot(5, &chart, [&] { Click(chart.PlaceOf(Celement(15, 26)).center()); });
    });
    Press(calculator, D::TableOfNuclidesInPlace);
    EXPECT_EQ(calculator.Text(D::ProtonNumber), "15");
    EXPECT_TRUE(calculator.isVisible() && other.isVisible());
    EXPECT_TRUE(other.text().isEmpty());

    QTimer::singleShot(0, &chart, [&] { chart.close(); });
    EXPECT_EQ(chart.PickNucleus(), TIsoTable::Pick::Closed);
    EXPECT_TRUE(chart.isVisible()) << "or the dialog would come back without its program";
}

TEST_F(Chart, ARightClickCalculatesWhatIsNotKnownYet)
{
    int runs = 0;
    commands.On(CalculateNucleus, [&] {
        ++runs;
        EXPECT_TRUE(CurrentNucleus().Is(43, 16));
        Ccalc result(16, 27);
        result.Put(ColRate, 220);
        CalculatedNuclei().nuclei.push_back(result);
    });
    const auto windows = [] {
        return std::ranges::count_if(QApplication::topLevelWidgets(), [](QWidget* w) { return dynamic_cast<TShowCalc*>(w); });
    };
    Click(chart.PlaceOf(Celement(16, 27)).center(), Qt::RightButton);
    EXPECT_EQ(windows(), 1);
    Click(chart.PlaceOf(Celement(16, 27)).center(), Qt::RightButton);
    EXPECT_EQ(runs, 1) << "the second time the result is there";
    EXPECT_EQ(windows(), 2);

    commands.On(CalculateNucleus, [] { ChartOpenAfterCalc() = false; });    // the user refused it
    Click(chart.PlaceOf(Celement(16, 28)).center(), Qt::RightButton);
    EXPECT_EQ(windows(), 2);
}

}    // namespace
