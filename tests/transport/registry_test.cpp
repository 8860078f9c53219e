#include "transport/registry.h"

#include "ca48line.h"
#include "platform/mechanismset.h"
#include "transport/area.h"

#include <gtest/gtest.h>

static Ccalc Entry(int Z, int N, double rate, int mechanism = 0, int charge = 0)
{
    Ccalc record(Creglage(Z, N));
    record.SetResultsToOne();
    record.SetAllCharges(charge > 0 ? charge : Z);
    record.SetMechanism(mechanism);
    record.Put(ColRate, rate);
    return record;
}

static void Add(const Ccalc& record)
{
    Options().mechanism = record.GetMechanism();
    AddCalculatedNucleus(record);
    Options().mechanism = 0;
}

TEST(Registry, OneEntryForEachCombination)
{
    const Ca48Line line;
    ClearCalculatedNuclei();
    EXPECT_EQ(CountCalculatedNuclei(Creglage(16, 26), MatchKind::SameNucleus), -1);
    Add(Entry(16, 26, 3));
    Add(Entry(16, 26, 99));    // the first result stays
    Add(Entry(16, 26, 4, 1));
    Add(Entry(15, 26, 1));
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 3u);
    EXPECT_EQ(CalculatedNuclei().rateSum, 8);
    EXPECT_EQ(CountCalculatedNuclei(Creglage(16, 26), MatchKind::SameNucleus), 2);
    EXPECT_EQ(FindCalculatedNucleus(Creglage(16, 26), MatchKind::HighestRate), 1);
    EXPECT_EQ(FindCalculatedVariant(Creglage(16, 26), MatchKind::SameMechanism, 0), 1);
    EXPECT_EQ(FindCalculatedNucleus(Creglage(16, 25), MatchKind::SameNucleus), -1);
}

TEST(Registry, NearlyCompleteTransmissionIsComplete)
{
    const Ca48Line line;
    ClearCalculatedNuclei();
    Ccalc record = Entry(16, 26, 0.9995);
    const int columns[] = {ColTotalTransmission, ColEnergyAfterTarget, ColEnergyDeviation, FixedColumnCount};
    const double values[] = {0.9989, 0.9991, 1.00009, 1.0001}, stored[] = {0.9989, 1, 1, 1.0001};
    for (int i = 0; i < 4; ++i) record.Put(columns[i], values[i]);
    Add(record);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(CalculatedNuclei()[0].Get(columns[i]), stored[i]);
    EXPECT_EQ(CalculatedNuclei()[0].Get(ColRate), 0.9995);    // is no fraction
}

TEST(Registry, RemovalFillsTheGaps)
{
    const Ca48Line line;
    ClearCalculatedNuclei();
    for (int N = 20; N < 27; ++N) Add(Entry(16, N, N));
    Add(Entry(16, 22, 1, 1));
    Add(Entry(16, 22, 1, 2));
    EXPECT_EQ(RemoveCalculatedNucleus(Celement(16, 22)), 3);
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), 6u);
    EXPECT_EQ(CalculatedNuclei()[2].GetN(), 26);
    EXPECT_EQ(CalculatedNuclei().rateSum, 20 + 21 + 23 + 24 + 25 + 26);
}

TEST(Registry, IsFullAt40000)
{
    const Ca48Line line;
    ClearCalculatedNuclei();
    Add(Entry(16, 26, 1));
    CalculatedNuclei().nuclei.resize(NucleusRegistry::MaxNuclei, CalculatedNuclei()[0]);
    Add(Entry(15, 26, 1));
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), 40000u);
    EXPECT_EQ(CalculatedNuclei().rateSum, 1);
    SaveAsPreviousArea();
    EXPECT_EQ(CalculatedNuclei().previousArea.size(), 30000u);
    ClearPreviousArea();
    ClearCalculatedNuclei();
}

// No reaction of the options makes the beam; only an ion source does.
TEST(Registry, EveryRecordKnowsItsReaction)
{
    const Ca48Line line;
    for (int mechanism = Mechanism::Fragmentation; mechanism <= Mechanism::Isol; ++mechanism) {
        Options().mechanism = mechanism;
        ResetMechanismMask();
        const bool fromSource = mechanism == Mechanism::Isol;
        Ccalc beam(20, 28), product(16, 26);
        EXPECT_EQ(beam.GetFlag(), !fromSource);
        EXPECT_EQ(product.GetMechanism(), mechanism);
        product.SetResultsToOne();
        EXPECT_EQ(product.GetMechanism(), mechanism);
        product.AssignSetting(beam);
        EXPECT_EQ(product.GetFlag(), !fromSource);
        EXPECT_EQ(ListReactionsOf(beam).front(), beam.GetMechanism());
    }
}

TEST(Registry, Orders)
{
    Ca48Line line;
    ClearCalculatedNuclei();
    Add(Entry(14, 20, 5));
    Add(Entry(15, 20, 1));
    Add(Entry(16, 26, 2));
    Add(Entry(15, 22, 9));
    Add(Entry(15, 22, 9, 1));
    const auto order = [] {
        std::string text;
        for (const Ccalc& e : CalculatedNuclei().nuclei) text += e.GetName(0) + "/" + std::to_string(e.GetMechanism()) + " ";
        return text;
    };
    SortCalculatedNuclei();
    EXPECT_EQ(order(), "42S/0 37P/1 37P/0 35P/0 34Si/0 ");

    // For the view of a block: the setting fragment, the current nucleus, then what is strongest there.
    CurrentNucleus().SetBareZN(15, 20);
    for (Ccalc& e : CalculatedNuclei().nuclei) e.Put(ColCrossSectionTarget, e.GetZ());
    SortRegistryForBlock(line.dipoles[0], false);
    EXPECT_EQ(order(), "42S/0 35P/0 37P/1 37P/0 34Si/0 ");
}

TEST(Registry, OverallTransmission)
{
    const Ca48Line line;
    ClearCalculatedNuclei();
    EXPECT_EQ(CalcOverallTransmission(Celement(16, 26), false), NoValue);
    for (const auto& [mechanism, rate, transmission] : {std::tuple(0, 30.0, 0.3), {1, 10.0, 0.05}}) {
        Ccalc record = Entry(16, 26, rate, mechanism);
        record.Put(ColAllReactionsTotal, 40);
        record.Put(ColTotalTransmission, transmission);
        Add(record);
    }
    EXPECT_NEAR(CalcOverallTransmission(Celement(16, 26), false), 100 * 40 / (100 + 200.0), 1e-9);    // made: 100 and 200
}
