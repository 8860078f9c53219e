// Reports on one nucleus: all that is known of it, and what a Monte Carlo run counted.

#include "windows/lists/isotopereport.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/calcblock.h"
#include "experiment/experimentstate.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "transport/registry.h"
#include "transport/transmission.h"
#include "windows/lists/showcalc.h"
#include "windows/lists/showmctrans.h"

#include "scripteduser.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using Rows = std::vector<std::string>;

// Fixture that builds the default set-up and tunes it to its setting fragment before a test
// starts. The reports can therefore calculate a transmission on demand, without a separate
// calculation in the test.
struct Report : TestExperiment {
    Report()
    {
        CreateDefaultSetup();
        TuneForSettingFragment();
    }
    static Rows MakeRows(const Celement& nucleus, IsotopeReport::Contents contents = IsotopeReport::Contents::WithRates)
    {
        return IsotopeReport(nucleus, contents).MakeRows();
    }
    // Text of the column of an entry in the first row with this label.
    static std::string Value(const Rows& rows, const std::string& label, int entry = 0)
    {
        // The first character of a row is its marker, so the label is compared from the second
        // one; a row must therefore not be empty. Values start at column 35, ten columns apart,
        // and nine characters are read: entry 2 is taken from column 55. A row that ends at the
        // label gives an empty text, but one too short for a later entry makes substr throw.
        for (const std::string& row : rows)
            if (row.substr(1).starts_with(label)) return row.size() > 35u ? row.substr(35 + 10 * entry, 9) : "";
        // The failure is recorded without stopping the test. A caller that passes the empty text
        // on to std::stod then ends with an exception.
        ADD_FAILURE() << "no row " << label;
        return {};
    }
    ScriptedUser user;
    Commands commands;
};

TEST_F(Report, OfACalculatedNucleus)
{
    // The calculation takes no nucleus as argument; it works on the current one, which must be set
    // first.
    CurrentNucleus().SetBareZN(16, 26);
    CalcNucleusTransmission(*user.Watch(""));
    const Ccalc& entry = CalculatedNuclei()[FindCalculatedElement(Celement(16, 26))];
    const Rows rows = MakeRows(Celement(16, 26));
    EXPECT_THAT(rows[1], HasSubstr("42S             Beta- decay (Z=16, N=26)        Sulfur"));
    // The rate is printed with three significant digits, which can be off by up to 0.5 percent,
    // hence the relative tolerance of 0.006. The transmission is stored as a fraction and printed
    // in percent.
    EXPECT_NEAR(std::stod(Value(rows, "Ion Production Rate")), entry.Get(ColRate), 0.006 * entry.Get(ColRate));
    EXPECT_NEAR(std::stod(Value(rows, "Total ion transmission")), 100 * entry.Get(ColTotalTransmission), 0.001);
    // AME2012 and the half-life of 42S, 1.013 s
    EXPECT_THAT(rows, Contains(AllOf(StartsWith(" Mass excess, [MeV]     -17.6377"), HasSubstr("0.0027"))));
    EXPECT_THAT(rows, Contains(StartsWith(" T 1/2                  1.013 s")));
    // The rule is as wide as a table with one entry: 35 columns of label and 9 of value make 44,
    // the plus sign and 43 dashes.
    EXPECT_THAT(rows, Contains(std::string("+") + std::string(43, '-')));

    // The same nucleus, still calculated, now without its rates: the tables must stay and the rate
    // rows must go.
    const Rows tables = MakeRows(Celement(16, 26), IsotopeReport::Contents::Tables);
    EXPECT_THAT(tables, Not(Contains(HasSubstr("Rate"))));
    EXPECT_THAT(tables, Contains(StartsWith(" Mass excess")));
}

TEST_F(Report, AColumnForEachChargeState)
{
    // The helium-like ions of an iron isotope first in the list, though last in the report.
    for (int charge : {24, 26, 25}) {
        // Three entries of one isotope that differ in charge. The rate is 100 plus the charge, so
        // a value in the report tells which entry its column belongs to, while the total over
        // reactions is the same 375 in the three.
        Ccalc entry(26, 30);
        entry.SetAllCharges(charge);
        entry.Put(ColRate, 100 + charge);
        entry.Put(ColAllReactionsTotal, 375);
        CalculatedNuclei().nuclei.push_back(entry);
    }
    const Rows rows = MakeRows(Celement(26, 30));
    // Columns run from the highest charge down, whatever the order in the list: 126 belongs to the
    // bare ion in column 0, 124 to charge 24 in column 2.
    EXPECT_EQ(Value(rows, "Ion Production Rate", 0).substr(0, 7), "1.26e+2");
    EXPECT_EQ(Value(rows, "Ion Production Rate", 2).substr(0, 7), "1.24e+2");
    EXPECT_EQ(Value(rows, "All reactions total isotope rate").substr(0, 7), "3.75e+2");
    EXPECT_THAT(rows, Not(Contains(StartsWith(" Total: All reactions")))) << "one rate in place of three equal ones";
    // Three columns need 35 + 2 * 10 + 9 = 64 characters, a plus sign and 63 dashes.
    EXPECT_THAT(rows, Contains(std::string("+") + std::string(63, '-')));
}

TEST_F(Report, WhyANucleusHasNoRate)
{
    Options().ShowUnbound = 0;
    const struct { Celement nucleus; const char* reason; } cases[] = {
        {Celement(16, 90), "_Special case: Isotope does not exist!"},
        {Celement(6, 2), "_Special case: Unbound isotope!  See \"isotope show options\"."}};
    // The explanation must be the same with and without charge states, so both settings go through
    // the same cases.
    for (int chargeStates : {0, 1}) {
        Options().chargeStatesOn = chargeStates;
        // This leftover has Z=15, which differs from the nuclei asked for; the check of Z in the
        // title row would reveal a report made from it.
        WorkCalc().AssignSetting(Creglage(15, 20));    // calculated before; has nothing to do with the others
        for (const auto& c : cases) {
            const Rows rows = MakeRows(c.nucleus);
            EXPECT_EQ(rows[2], "_Transmission of this isotope is 0!");
            EXPECT_EQ(rows[3], c.reason);
            EXPECT_THAT(rows[1], HasSubstr("Z=" + std::to_string(c.nucleus.GetZ())));
        }
        // A nucleus without a rate must not leave an entry in the list of results.
        EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
    }
    // 23Na is made, but its rigidity is far from that of 42S: the first slits take it out.
    Options().chargeStatesOn = 0;
    const Rows rows = MakeRows(Celement(11, 12));
    EXPECT_EQ(rows[2], "_Transmission of this isotope is 0!");
    // The rows show where the ions are lost: the cross section is real and the target lets over 90
    // percent through, so the zero rate comes from the slits alone.
    EXPECT_GT(std::stod(Value(rows, "X-Section in target")), 1e-3);
    EXPECT_GT(std::stod(Value(rows, "Target")), 90);
    EXPECT_EQ(Value(rows, "I2_slits"), "0");
    EXPECT_EQ(std::stod(Value(rows, "Ion Production Rate")), 0);
    // The projectile has no production cross section of its own; the word replaces the number
    // under either mechanism.
    for (int mechanism : {Mechanism::Fragmentation, Mechanism::AbrasionFissionLow}) {
        Options().mechanism = mechanism;
        EXPECT_EQ(Value(MakeRows(Projectile()), "X-Section in target"), "beam");
    }
}

TEST_F(Report, ARareNucleusHasTheTransmissionOfACommonOne)
{
    // Two reports of one nucleus are compared, the first with the default threshold and the second
    // with one it cannot reach. The low rate must change the explanation, not the transmission.
    const Celement sulfur(16, 26);
    const Rows common = MakeRows(sulfur);
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    // The slits must really cut something. Were the transmission near 100 percent, a report that
    // skipped the optics could pass the comparison below.
    ASSERT_LT(std::stod(Value(common, "I2_slits")), 95);
    // Without this the second report could take its numbers from the entry that the first one
    // left.
    ClearCalculatedNuclei();
    Options().rateThreshold = 1e9;    // more than the target makes
    const Rows rare = MakeRows(sulfur);
    EXPECT_THAT(rare[3], HasSubstr("below the threshold"));
    for (const char* label : {"I2_slits", "Total ion transmission"}) EXPECT_EQ(Value(rare, label), Value(common, label));
    // The transmission was worked out for the report, but a nucleus below the threshold is not
    // added to the results.
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
}

TEST_F(Report, NumbersOfPercentages)
{
    // With the last argument true the share is multiplied by 100 first. Trailing zeros are
    // dropped, so 50.00 becomes 50. A value that the format would round to nothing takes an
    // exponent: 2e-6 is 0.0002 percent, which two decimals would show as 0.00.
    const struct { double share; const char* text; } cases[] = {
        {0.5, "50"}, {0.005, "0.5"}, {2e-6, "2e-4"}, {0, "0"}, {0.123456, "12.35"}};
    for (const auto& c : cases) EXPECT_EQ(ResultValueText(c.share, "%.2f", true), c.text);
    // Without percentages the value is not scaled, and a large one goes over to an exponent too.
    EXPECT_EQ(ResultValueText(12.5, "%.2f", false), "12.5");
    EXPECT_EQ(ResultValueText(12345, "%.2f", false), "1.23e+4");
}

TEST_F(Report, UserCrossSectionsAndRateWithoutThem)
{
    EXPECT_THAT(MakeRows(Celement(16, 26)), Contains(" No user cross sections were found for this isotope"));
    // The value and its error come back in the row as 5.12e-02(4.00e-03).
    UserCrossSections().SetEntry(Celement(16, 26), 0.0512, 0.004, Mechanism::Fragmentation);
    EXPECT_THAT(MakeRows(Celement(16, 26)), Contains(StartsWith("+N=0    user cross section : 5.12e-02(4.00e-03)mb for ")));
}

TEST_F(Report, ButtonsOpenTheNucleusElsewhere)
{
    int opened = 0;
    // Counts the command only if the current nucleus is 42S when it arrives. Is() takes the mass
    // number before Z, whereas SetBareZN takes Z and N.
    commands.On(18909, [&] { opened += CurrentNucleus().Is(42, 16); });
    TShowCalc window({nullptr, user, commands}, Celement(16, 26), TShowCalc::AfterCalculation);
    // The current nucleus is moved away after the window opens, so the button has to put the
    // window's own nucleus back before it sends the command.
    CurrentNucleus().SetBareZN(1, 0);
    window.Button(TShowCalc::Databases)->click();
    EXPECT_EQ(opened, 1);
    EXPECT_FALSE(window.Button(TShowCalc::DecayAnalysis)->isEnabled()) << "nothing would open";

    // The services number nuclides differently: some take Z and N, others Z and the mass number,
    // 16 + 26 = 42. The table wants one number, 16 * 10000 + 42 = 160042.
    const struct { int button; const char* page; } pages[] = {
        {TShowCalc::ElementData, "/nudat2/wcbyz.jsp?z=16"}, {TShowCalc::NuclideData, "/nudat2/reCenter.jsp?z=16&n=26"},
        {TShowCalc::NuclideInfo, "/cgi-bin/nuclinfo2010?16,42"}, {TShowCalc::NuclideTable, "/toi/nuclide.asp?iZA=160042"},
        {TShowCalc::Chemistry, "/yogi/periodic/S.html"}};
    for (auto& [button, page] : pages) {
        window.Button(button)->click();
        EXPECT_TRUE(user.pages.back().starts_with("http") && user.pages.back().ends_with(page)) << user.pages.back();
    }
}

// ---------------------------------------------------------------- Monte Carlo

TEST_F(Report, OfAMonteCarloRun)
{
    // 1000 ions: 100 react in the target, 450 of the rest are lost in the slits of the first magnet.
    BLOCK& target = Blocks().Target();
    // The magnet is the second active block after the target. The one between them gets a single
    // passage further down and no loss.
    BLOCK& magnet = *target.GetNextActive()->GetNextActive();
    for (int i = 0; i < 1000; ++i) target.losses.CountPassage();
    for (int i = 0; i < 100; ++i) target.losses.CountLoss(LossCounters::Reaction);
    for (int i = 0; i < 900; ++i) magnet.losses.CountPassage();
    for (int i = 0; i < 450; ++i) magnet.losses.CountLoss(LossCounters::Slits);
    target.GetNextActive()->losses.CountPassage();

    MonteCarloStatistics run;
    run.caption = "X: $42$S";
    run.ions = {{Creglage(16, 26), 0, 25, 1000}, {Creglage(15, 26), 0, 0, 0}};
    run.lastBlock = &magnet;
    // The expected share is the product of what the blocks let through: 900/1000 in the target
    // times 450/900 in the magnet, which is 45 percent.
    EXPECT_NEAR(run.GetExpectedPercent(), 45, 1e-9);
    const Rows rows = run.MakeRows();
    EXPECT_EQ(rows[1], "_-X: 42S");
    // This row follows the loss counters, not the ions listed in the run, of which 25 arrived.
    EXPECT_THAT(rows, Contains("_+All          450       1000       45.00%"));
    // 25 of 1000 is 2.5 percent, and the error is the square root of the count: 5 of 1000, or 0.5
    // percent. The second ion was not started, so its share stays blank instead of being 0 divided
    // by 0.
    EXPECT_THAT(rows, Contains(StartsWith(" #0     42S    25        1000       2.50%   (+/-0.50%)   16  26   R0")));
    EXPECT_THAT(rows, Contains(StartsWith(" #1     41P    0         0                               15  26   R0")));
    EXPECT_THAT(rows, Contains("   NoReacted                  90.00%"));
    // Losses are related to the rays that entered the block: 450 of 900, not of 1000. A kind of
    // loss that was not counted gets no row.
    EXPECT_THAT(rows, Contains("   Slits                      50.00%"));
    EXPECT_THAT(rows, Not(Contains(HasSubstr("Filter-gate"))));

    run.lastBlock = magnet.GetNextActive();    // which no ray has reached
    EXPECT_THAT(run.MakeRows().back(), testing::EndsWith(" 0%"));
    ResetAllLossCounters();
    // With the counters at zero there is nothing to divide by. The report must then show 0
    // percent, and no block may claim that everything passed.
    EXPECT_THAT(run.MakeRows(), Contains("_+All          0         0          0.0000%"));
    EXPECT_THAT(run.MakeRows(), Not(Contains(HasSubstr("100.0%"))));
}

}    // namespace
