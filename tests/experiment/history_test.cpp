// What was calculated before decides nothing: the rates are those of a fresh program.

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "examplesetup.h"
#include "reactions/modelcrosssections.h"
#include "testexperiment.h"
#include "transport/area.h"
#include "transport/registry.h"

#include <map>

namespace {

using Rates = std::map<std::string, double>;    // pps, by nucleus and reaction

class History : public TestExperiment {
protected:
    static Rates CalculateArea(const Celement& highest, const Celement& lowest)
    {
        RunMonitorThatNeverStops monitor;
        EXPECT_EQ(CalcArea(highest, lowest, monitor), AreaEnding::Finished);
        return GetRates();
    }

    static Rates GetRates()
    {
        Rates rates;
        for (const Ccalc& entry : CalculatedNuclei().nuclei)
            rates[entry.GetName() + " by reaction " + std::to_string(entry.GetMechanism())] += entry.Get(ColRate);
        return rates;
    }

    static void ExpectSame(const Rates& rates, const Rates& fresh, double tolerance = 1e-5)
    {
        EXPECT_EQ(rates.size(), fresh.size());
        for (const auto& [what, rate] : fresh) {
            const auto found = rates.find(what);
            if (found == rates.end())
                ADD_FAILURE() << what << " is missing, " << rate << " pps";
            else
                EXPECT_NEAR(found->second, rate, tolerance * rate) << what;
        }
    }

    // The wedge makes new nuclei, and a foil behind the next magnet makes others of them.
    static void OpenLineWithTwoProductionTargets()
    {
        OpenExample("ca48_wedge_production.kpp");
        BLOCK_Optic* const magnet = FindTunedDownstream(FindBlockOfKind(BlockKind::Wedge, 1), true);
        auto& foil = static_cast<BLOCK_Compound_CS&>(*CreateBlock(BlockKind::Material, "foil", magnet));
        foil.material = Compound(4, 50, ThicknessUnit::MgCm2);
        foil.SetProductionTarget(true);
        Settings().secTarget.tertiary = true;
        Settings().secTarget.method = DistributionMethod;
        AssignChargeSections();
        ResultColumns().Rebuild();
        RecalculateOptics();
        TuneForSettingFragment();
        ClearCalculatedNuclei();
    }
};

}  // namespace

// The first area knows few of the nuclei that make others on the way.
TEST_F(History, OfAreas)
{
    const Celement highest(17, 27), lowest(14, 21);
    OpenLineWithTwoProductionTargets();
    const Rates fresh = CalculateArea(highest, lowest);
    const auto fromFoil = [](const auto& entry) { return entry.first.ends_with("10"); };
    ASSERT_GT(std::ranges::count_if(fresh, fromFoil), 3);

    OpenLineWithTwoProductionTargets();
    CalculateArea({15, 24}, lowest);
    CalculateArea({16, 25}, {15, 22});
    ExpectSame(CalculateArea(highest, lowest), fresh);
    double sum = 0;
    for (const Ccalc& entry : CalculatedNuclei().nuclei) sum += entry.Get(ColRate);
    EXPECT_NEAR(CalculatedNuclei().rateSum, sum, 1e-9 * sum);
}

// Stored rates come without what their nuclei make on the way. All nuclei bring it, and an area in between takes nothing
// from the rates.
TEST_F(History, OfAReopenedDocument)
{
    OpenLineWithTwoProductionTargets();
    const Celement lowest(16, 23);
    const Rates fresh = CalculateArea(GetTopOfAllNuclei(), lowest);
    const size_t parents = CalculatedNuclei().productionTargets[0].parents.size();
    const std::string path = folder + "/stored.kpp";
    ASSERT_EQ(WriteDocumentFile(path, FilePart::Document), "");
    OpenSetup(path);
    ExpectSame(GetRates(), fresh);
    ExpectSame(CalculateArea({17, 25}, lowest), fresh);    // none is calculated
    constexpr double digits = 0.01;    // of the rigidities in a document
    ExpectSame(CalculateArea(GetTopOfAllNuclei(), lowest), fresh, digits);
    EXPECT_EQ(CalculatedNuclei().productionTargets[0].parents.size(), parents);
}

TEST_F(History, OfNumbersOfPoints)
{
    for (const char* example : {"li7_two_body.kpp", "u238_fusion_fission.kpp"}) {
        SCOPED_TRACE(example);
        Rates fresh;
        for (const bool manyPointsFirst : {false, true}) {
            OpenExample(example);
            const Creglage& fragment = SettingFragment();
            const Celement highest(fragment.GetZ(), fragment.GetN() + 2), lowest(fragment.GetZ(), fragment.GetN() - 2);
            ClearCalculatedNuclei();
            if (manyPointsFirst) {
                SetDistributionPoints(256);
                CalculateArea(highest, lowest);
                ClearCalculatedNuclei();
            }
            SetDistributionPoints(32);
            const Rates rates = CalculateArea(highest, lowest);
            if (manyPointsFirst) ExpectSame(rates, fresh);
            else fresh = rates;
        }
        EXPECT_FALSE(fresh.empty());
    }
}

// Esc in the run of a model ended the calculation before, not this one.
TEST_F(History, OfEsc)
{
    OpenExample();
    ClearCalculatedNuclei();
    AblationRangeSettings().escapeRequested = true;
    RunMonitorThatNeverStops monitor;
    CurrentNucleus().Assign(SettingFragment());
    EXPECT_TRUE(CalcNucleusAllMechanisms(monitor));
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), 1u);
}
