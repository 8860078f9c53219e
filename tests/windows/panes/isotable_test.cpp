// What the cells of the chart of nuclides tell, and the overview map beside it.

#include "windows/panes/isotable.h"

#include "beamline/calcblock.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "transport/registry.h"
#include "ui/desktop.h"
#include "ui/picture.h"
#include "windows/panes/navigation.h"

#include "scripteduser.h"
#include "testexperiment.h"

#include <QMouseEvent>
#include <QScrollBar>

namespace {

// Fixture with the default set-up and an empty list of chart cells. Where a test changes options
// or the setting fragment after reading a cell, it calls Clear before it reads again.
struct Cells : TestExperiment {
    Cells() { CreateDefaultSetup(); }
    // A result as the calculation of a mechanism stores it.
    static void AddResult(int Z, int N, int mechanism, double rate_pps, int missingElectrons = 0)
    {
        Ccalc entry(Z, N);
        entry.SetAllCharges(Z - missingElectrons);
        entry.Put(ColRate, rate_pps);
        entry.SetMechanism(mechanism);
        CalculatedNuclei().nuclei.push_back(entry);
    }
    ChartCells cells;
};

TEST_F(Cells, WhichNucleiAreShown)
{
    const Celement unbound(6, 2), unknown(14, 31);    // 8C decays in flight, nobody has seen 45Si
    // The loop relies on these two codes. If the nuclear tables said otherwise, it would test the
    // wrong options, so the test stops here.
    ASSERT_EQ(GetIsotopeCode(unbound), IsotopeCode::Unbound);
    ASSERT_EQ(GetIsotopeCode(unknown), IsotopeCode::Unknown);
    for (int shown : {0, 1}) {
        Options().ShowUnbound = Options().ShowUnknown = shown;
        cells.Clear();
        EXPECT_EQ(cells.Get(6, 2).status != 0, shown);
        EXPECT_EQ(cells.Get(14, 31).status != 0, shown);
        // A known nucleus keeps its code under both settings, and one far beyond the known
        // isotopes stays blank even when unknown ones are shown.
        EXPECT_EQ(cells.Get(16, 26).status, GetIsotopeCodeZN(16, 26));
        EXPECT_EQ(cells.Get(16, 120).status, 0);
    }
}

TEST_F(Cells, ColouredBands)
{
    EXPECT_EQ(cells.Get(16, 26).mark, ChartCell::Fragment);
    EXPECT_EQ(cells.Get(17, 26).mark, ChartCell::None);
    // The setting fragment and the beam now fall on one cell, which can carry a single mark.
    SettingFragment().SetBare(Projectile());
    cells.Clear();
    EXPECT_EQ(cells.Get(Projectile().GetZ(), Projectile().GetN()).mark, ChartCell::Beam) << "the beam comes before";

    // The mechanism is set before the compound is asked for. The fragment is then placed on the
    // compound, to show that the compound's mark wins over the fragment's.
    Options().mechanism = Mechanism::FusionResidue;
    SettingFragment().SetBare(FusionCompound());
    cells.Clear();
    EXPECT_EQ(cells.Get(FusionCompound().GetZ(), FusionCompound().GetN()).mark, ChartCell::CompoundNucleus);
}

TEST_F(Cells, ResultsOfThePresentSetUpComeFirst)
{
    // One nucleus has a result of the present mechanism and charge beside a stronger one of
    // another charge; the other nucleus has results of a foreign mechanism only.
    Options().chargeStatesOn = 1;
    AddResult(16, 26, Mechanism::Fragmentation, 20);
    AddResult(16, 26, Mechanism::Fragmentation, 500, 1);    // hydrogen-like, not what the line is set for
    AddResult(16, 27, Mechanism::CoulombFission, 3);
    AddResult(16, 27, Mechanism::CoulombFission, 70);

    const ChartCell& present = cells.Get(16, 26);
    EXPECT_EQ(present.results, 2);
    // The mask keeps just the two flags of interest: other charge states are announced, another
    // mechanism is not.
    EXPECT_EQ(present.squares & (ChartCell::OtherChargeStates | ChartCell::OtherMechanism), ChartCell::OtherChargeStates);
    EXPECT_FALSE(present.fromBestEntry);
    // The cell shows the 20 that fits the set-up, although the other entry has 500.
    EXPECT_EQ(present.values[0].toStdString(), "2e+1");

    // Nothing here fits the present mechanism, so the cell falls back on the entry with the
    // highest rate, 70 and not 3, and says so in fromBestEntry.
    const ChartCell& other = cells.Get(16, 27);
    EXPECT_TRUE(other.squares & ChartCell::OtherMechanism);
    EXPECT_TRUE(other.fromBestEntry);
    EXPECT_EQ(other.values[0].toStdString(), "7e+1") << "of the strongest entry";
    EXPECT_TRUE(other.GetDescriptions().join("").contains("(pps) = 7e+1"));
    EXPECT_EQ(cells.Get(16, 28).results, 0);
}

// The cell is that of the set-up's own mechanism, and the low region of abrasion-fission makes the least of 110Pd.
TEST_F(Cells, OnTheShippedOptionsTheRateIsThatOfAllEntries)
{
    // The test depends on the options in this file, so it stops if they cannot be read. The
    // mechanism is set afterwards, since reading could replace it.
    ASSERT_TRUE(ReadOptionsFile(Paths().programDir + "options/" + Paths().optionsFile));
    Options().mechanism = Mechanism::AbrasionFissionLow;
    AddResult(46, 64, Mechanism::AbrasionFissionLow, 453);
    AddResult(46, 64, Mechanism::AbrasionFissionMiddle, 46867);
    // Both entries carry the sum 453 + 46867 = 47320. The cell must show that as 4.73e+4; the rate
    // of its own mechanism alone would be a hundred times smaller.
    for (Ccalc& entry : CalculatedNuclei().nuclei) entry.Put(ColAllReactionsTotal, 47320);
    EXPECT_EQ(cells.Get(46, 64).values[0].toStdString(), "4.73e+4");
}

TEST_F(Cells, PercentagesAndNames)
{
    Ccalc entry(16, 26);
    // Shares become percentages with up to three decimals, zeros dropped. A share above one is not
    // cut off: 25 is 2500 percent, written with an exponent.
    const struct { double share; const char* text; } cases[] = {{0.328764, "32.876%"}, {0, "0%"}, {1, "100%"}, {25, "2.5e+3%"}};
    for (const auto& c : cases) {
        entry.Put(ColTotalTransmission, c.share);
        EXPECT_EQ(ResultText(entry, ColTotalTransmission).toStdString(), c.text);
    }
    // The count is one past the last column; such an index must give an empty text. The reaction
    // column holds a name, here that of the mechanism of an entry for which none was set.
    EXPECT_EQ(ResultText(entry, ResultColumns().GetCount()), "");
    EXPECT_EQ(ResultText(entry, ColReaction).toStdString(), TransportMechanismShortNames[0]);
}

TEST_F(Cells, TurningThePagesOfTheChart)
{
    ScriptedUser user;
    Commands commands;
    TIsoTable chart({nullptr, user, commands});
    chart.resize(900, 600);
    chart.show();
    // The scroll bar grows downwards while Z grows upwards, so a smaller value means heavier
    // elements.
    const auto row = [&] { return chart.verticalScrollBar()->value(); };
    const int start = row();
    chart.CmScroll(214);
    EXPECT_LT(row(), start) << "up, to heavier elements";
    EXPECT_GT(CurrentNucleus().GetZ(), 16);
    // Paging moves the current nucleus along with the view, which must still contain it.
    EXPECT_TRUE(chart.viewport()->rect().contains(chart.PlaceOf(CurrentNucleus())));
    chart.CmScroll(215);
    EXPECT_EQ(row(), start);
    // Twenty pages are more than the chart has. The nucleus must stop at Z=1 and stay in view,
    // though its cell may be partly cut off.
    for (int page = 0; page < 20; ++page) chart.CmScroll(215);
    EXPECT_EQ(CurrentNucleus().GetZ(), 1) << "the chart ends with hydrogen";
    EXPECT_TRUE(chart.viewport()->rect().intersects(chart.PlaceOf(CurrentNucleus())));
}

TEST_F(Cells, ANewSizeLeavesACalculationItsNucleus)
{
    // A real desktop is used because its Pause lets queued events run, as happens during a
    // calculation.
    Desktop desktop;
    Commands commands;
    TIsoTable chart({nullptr, desktop, commands});
    chart.show();
    CurrentNucleus().SetBareZN(28, 50);
    // The resize is queued, not made at once, so that it takes place inside the pause below. The
    // check of the width proves that it did.
    QMetaObject::invokeMethod(&chart, [&] { chart.resize(900, 600); }, Qt::QueuedConnection);
    desktop.Pause(0);
    EXPECT_EQ(chart.width(), 900);
    // The arguments are the mass number, 28 + 50 = 78, and Z.
    EXPECT_TRUE(CurrentNucleus().Is(78, 28));
    chart.resize(800, 500);
    EXPECT_TRUE(CurrentNucleus().IsSameNucleus(SettingFragment())) << "at other times the chart goes there";
}

TEST_F(Cells, AClickInTheOverviewMap)
{
    ScriptedUser user;
    Commands commands;
    TNavigation map({nullptr, user, commands});
    map.resize(400, 240);
    map.show();
    // Places are worked out in the map's own units, so the size is divided by the unit here and
    // click multiplies by it again.
    const TNavigation::Places places(map.size() / map.GetUnit());
    int command = 0;
    // One handler takes the whole range and notes which command came; recentring has its own
    // number and needs another.
    commands.On(221, 229, [&](int id) { command = id; });
    commands.On(RecentreChart, [&] { command = RecentreChart; });
    const auto click = [&](QPoint placeOnMap) {
        const QPoint place = placeOnMap * map.GetUnit();
        QMouseEvent press(QEvent::MouseButtonPress, place, place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(&map, &press);
    };
    click(places.PlaceOf(Celement(82, 126)));
    EXPECT_EQ(command, 221);
    EXPECT_NEAR(CurrentNucleus().GetZ(), 82, 1);
    EXPECT_NEAR(CurrentNucleus().GetN(), 126, 1);
    click({5, 64});
    EXPECT_EQ(command, 222) << "the arrow at the left edge";
    click(places.pictures[4]);
    EXPECT_EQ(command, 224) << "the arrow above, which the map touches";
    // The fragment's field sets the current nucleus to the setting fragment as well as sending the
    // command.
    click(places.fragment.center());
    EXPECT_EQ(command, RecentreChart);
    EXPECT_TRUE(CurrentNucleus().IsSame(SettingFragment()));
}

// Pure geometry, which needs neither an experiment nor a window.
TEST(OverviewMap, PlacesAtItsDesignSize)
{
    const TNavigation::Places places({232, 139});
    EXPECT_EQ(places.scaleN, 0.5);    // 180 neutron numbers on 178 points
    EXPECT_EQ(places.scaleZ, 1);      // 112 elements on 125
    // 180 neutron numbers at half a point are 90 points wide, 112 elements at a full point are 112
    // high.
    EXPECT_EQ(places.map.size(), QSize(90, 112));
    for (const Celement& nucleus : {Celement(20, 28), Celement(82, 126)}) {
        const Celement found = places.NucleusAt(places.PlaceOf(nucleus));
        EXPECT_EQ(found.GetZ(), nucleus.GetZ());
        EXPECT_NEAR(found.GetN(), nucleus.GetN(), 1) << "two neutron numbers share a point";
    }
    // Over four by two cells of the chart it is not distorted; 127 is its usual height.
    const TNavigation::Places usual({320, 127});
    EXPECT_EQ(usual.map.size(), QSize(180, 112));
    // A window smaller than the table must still get a map that fits inside it.
    const TNavigation::Places tiny({20, 8});
    EXPECT_TRUE(tiny.map.width() < 20 && tiny.map.height() < 8);
}

}    // namespace
