// One ion has one rate: whatever shows it agrees with the calculated nuclei.

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "montecarlo/quantities.h"
#include "montecarlo/run/runsetup.h"
#include "nucdata/proj.h"
#include "numerics/rayrandom.h"
#include "platform/mechanismset.h"
#include "studies/curvemeasures.h"
#include "studies/distributions/blockplot.h"
#include "studies/identification/cloud.h"
#include "studies/scans/batchrun.h"
#include "studies/scans/brhoscan.h"
#include "studies/scans/ratestatistics.h"
#include "studies/stopping/rangeplot.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "windows/lists/isotopereport.h"
#include "windows/panes/chartcells.h"

#include "examplesetup.h"
#include "testexperiment.h"

#include <map>
#include <numeric>

namespace {

// Without a block to stand behind, the new layer is expected at the end of the line, where Finish
// needs its detector. The cast relies on blocks of kind Material being BLOCK_Compound.
BLOCK_Compound& AddLayer(int Z, double thickness, int unit, BLOCK* behind = nullptr)
{
    auto& layer = static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Material, "", behind));
    layer.material = Compound(Z, thickness, unit);
    return layer;
}

// An ion has an entry for each reaction and set of charges, so its rate is a sum. Without a
// nucleus the sum runs over all ions. The second argument is an exclusive upper bound: mechanisms
// with that number or a higher one are left out.
double SumOfRates(const Celement* nucleus = nullptr, int mechanisms = TransportMechanismCount)
{
    double sum = 0;
    for (const Ccalc& entry : CalculatedNuclei().nuclei)
        if ((!nucleus || entry.IsSameNucleus(*nucleus)) && entry.GetMechanism() < mechanisms) sum += entry.Get(ColRate);
    return sum;
}
// Scans calculate the setting fragment alone, without the parents that make it in a second target.
double RateInScans() { return SumOfRates(&SettingFragment(), MechanismSecondaryTarget); }

// Ions that come to a layer, by the charge with which they do. Behind it each gets several.
double SumOfArriving(const BLOCK& layer)
{
    // Entries that differ only in their charges behind the layer share a key and overwrite each
    // other, instead of adding up. Ions that arrive as 74+ and leave as 74+, 73+ or 72+ have three
    // entries but are counted once.
    std::map<std::array<int, 3>, double> rates;
    // The charge index is that of the last section before the layer: with two tuned blocks before
    // it, 1.
    for (const Ccalc& entry : CalculatedNuclei().nuclei)
        rates[{entry.GetCode(), entry.GetMechanism(), entry.GetCharge(CountTunedBefore(&layer) - 1)}] =
            CalcRateAfterBlock(entry, &layer);
    return std::accumulate(rates.begin(), rates.end(), 0., [](double sum, const auto& rate) { return sum + rate.second; });
}

// Each view gets a rate by its own route, from a table, a curve, a cloud or rays, and hands it to
// Agree together with the sum over the calculated nuclei. A test opens an example, then calls
// Finish and Calculate, and only then the views, which need the stopper, the options and a filled
// list.
struct Views : TestExperiment {
    // A detector that stops the ions ends each line.
    void Finish()
    {
        // A line that already ends in a layer keeps it as its detector. Otherwise 60 mm of silicon
        // are added.
        BLOCK* const last = Blocks().Last();
        stopper = last->GetKind() == BlockKind::Material ? static_cast<BLOCK_Compound*>(last)
                                                         : &AddLayer(14, 60, ThicknessUnit::Mm);
        // The stopper has to be known by now: SetOptions takes its label, and FindMiddle compares
        // the first layer with it.
        SetOptions();
        FindMiddle();
        EnsureMainMechanismEnabled();
        AssignChargeSections();
        ResultColumns().Rebuild();
        RecalculateOptics();
        TuneForSettingFragment();
        // Clearing comes last, so that no nucleus calculated for earlier settings stays in the
        // list.
        ClearCalculatedNuclei();
    }
    void SetOptions()
    {
        OptionRecord& options = Options();
        options.plotChargeMode = options.plotReactionMode = 2;
        options.plotAllIsotopes = 1;
        options.nDistributions = 100;
        options.charge = 1;    // rays draw theirs
        // This choice decides what Chart finds in the first value of a cell: the total over all
        // reactions.
        options.display1 = ColAllReactionsTotal;
        SetDetector(*stopper);
    }
    // Position, energy and the end of the time of flight are measured at one block, so that the
    // plots count the same ions. The settings keep its label, not a pointer.
    static void SetDetector(const BLOCK& block)
    {
        PlotSettings& plots = Settings().plots;
        plots.x = plots.tke = plots.tofStop = block.GetShortLabel();
    }
    void FindMiddle()
    {
        // There is no middle layer when charge states are off, or when the first layer is the
        // detector itself. The views then leave out their second comparison.
        BLOCK* const layer = Options().chargeStatesOn ? FindEnabledBlockOfKind(BlockKind::Material, 1) : nullptr;
        middle = layer == stopper ? nullptr : layer;
    }
    // The setting fragment and its neighbours.
    void Calculate(int isotopes, int elements)
    {
        const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();
        // The two nuclei are opposite corners of a rectangle in the chart. With 2 isotopes and 1
        // element around Z = 20, N = 28 it reaches from (21, 30) to (19, 26), 15 nuclei; with 0
        // and 0 it is the setting fragment alone.
        CalcArea(Celement(Z + elements, N + isotopes), Celement(Z - elements, N - isotopes), monitor);
        if (Options().mechanism != Mechanism::Fragmentation) return;
        // The beam itself need not lie in that rectangle, but it also passes the line and appears
        // in the views, so it is added.
        CurrentNucleus().SetBare(Projectile());
        CalcNucleusAllMechanisms(monitor);
    }

    // ---- the views
    void Chart()
    {
        ChartCells chart;
        std::map<int, Celement> nuclei;
        // Only the first entry of each nucleus is kept, so that a nucleus with many charge states
        // is compared once, with the sum of them.
        for (const Ccalc& entry : CalculatedNuclei().nuclei) nuclei.emplace(entry.GetCode(), entry);
        for (const auto& [code, nucleus] : nuclei)
            Agree(chart.Get(nucleus.GetZ(), nucleus.GetN()).values[0].toDouble(), SumOfRates(&nucleus), 0.01);
    }
    void StatisticsDialog()
    {
        const RateStatistics statistics(SettingFragment(), Options().mechanism, monitor);
        std::map<int, double> made;    // by reaction
        // Entries of one reaction that differ by charge overwrite each other here, since the
        // production is that of the nucleus and must not be counted once per charge.
        for (const Ccalc& entry : CalculatedNuclei().nuclei)
            if (entry.IsSameNucleus(SettingFragment()))
                made[entry.GetMechanism()] = CalcProduction(entry, Projectile().GetIntensity(IntensityUnit::pps));
        double before = 0, rate_pps = 0;
        for (const auto& [mechanism, ions] : made) before += ions;
        int i = 0;
        // The index has to advance together with the block, because CalcRates goes by the position
        // among the active blocks.
        for (const BLOCK* b = Blocks().First(); b; b = b->GetNextActive(), ++i) {
            const RateStatistics::Rates rates = statistics.CalcRates(i)[RateStatistics::AllReactions];
            // Ions cannot become more on their way from one block to the next, apart from
            // rounding. The check is left out where charges change, because there ions of other
            // charges can feed the one considered.
            if (!b->ChangesChargeState()) {
                EXPECT_LE(rates.in_pps, before * 1.0001) << b->GetName();
            }
            before = rates.out_pps;
            if (b == FindEndOfLine()) rate_pps = rates.out_pps;
        }
        Agree(rate_pps, SumOfRates(&SettingFragment()), 1e-6);
    }
    void BlockPlots()
    {
        for (const BlockPlotKind kind : {BlockPlotKind::X, BlockPlotKind::Energy}) {
            // The curves are densities, so the area below them is a rate. Those of the last pane
            // are added up.
            const Plot plot = MakeBlockPlot({kind, FindEndOfLine()}, monitor);
            double sum = 0;
            for (const Curve& curve : CurvesOf(plot, int(plot.panes.size()) - 1)) sum += Area(curve);
            Agree(sum, SumOfRates(), 0.02);
        }
        if (!middle) return;
        const Plot plot = MakeBlockPlot({BlockPlotKind::X, middle}, monitor);
        double sum = 0;
        for (const Curve& curve : CurvesOf(plot)) sum += Area(curve);
        Agree(sum, SumOfArriving(*middle), 0.02);
    }
    enum { TKE_TOF = 1, TKE_X = 6 };
    IdentificationPlot Identify(int kind)
    {
        return TGraph2(DetectorTable::FromOptions(kind), CalculatedNuclei().nuclei, monitor).value();
    }
    void Ellipses()
    {
        for (const int kind : {TKE_TOF, TKE_X}) {
            const IdentificationPlot made = Identify(kind);
            double placed = 0;
            // A peak without a place is not drawn. As the placed ones have to give the whole rate,
            // hardly anything may be missing from the picture.
            for (const MapPeak& peak : made.plot.panes[0].FindPeaks()->peaks)
                if (peak.HasPlace()) placed += peak.rate;
            Agree(placed, SumOfRates(), 1e-6);
        }
    }
    void Cloud()
    {
        CompareCloud(SumOfRates());
        if (!middle) return;
        // The detector moves to the middle layer for one comparison only. The old settings come
        // back at the end of the method, or the views after this one would look at the wrong
        // block.
        const Temporarily<PlotSettings> plots(Settings().plots, Settings().plots);
        SetDetector(*middle);
        CompareCloud(SumOfArriving(*middle));
    }
    void CompareCloud(double rate_pps)
    {
        IdentificationPlot made = Identify(TKE_TOF);
        TMyPlot& pane = made.plot.panes[0];
        const auto cloud = IdentificationCloud::Prepare(made.contents, pane, monitor);
        cloud->Run(1000, std::get<CountGrid>(pane.content));
        const std::string beam = cloud->GetRates().back().text;    // particles for these events
        // Accepted events per beam particle, times the beam intensity, make a rate: 500 events for
        // 1e6 particles at 1e9 pps are 5e5 pps. The number of particles is the one behind the
        // colon.
        Agree(cloud->GetAccepted() / std::stod(beam.substr(beam.find(':') + 1)) *
                  Projectile().GetIntensity(IntensityUnit::pps),
              rate_pps, 0.03);
    }
    void RangePlot()
    {
        double sum = 0;
        const Plot plot = MakeRangeDistributionPlot(*stopper, 100, monitor).value();
        for (const Curve& curve : CurvesOf(plot)) sum += Area(curve);
        Agree(sum, SumOfRates(), 0.02);
    }
    void BatchLine()
    {
        const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();
        const std::string table = RunBatch({Z, N, Z, N}, monitor, {}).table;
        // The search starts before the final newline, which would otherwise be found itself and
        // leave an empty line.
        std::string line = table.substr(table.rfind('\n', table.size() - 2) + 1);
        // Drops five columns, so that the sixth, the rate, stands first; atof stops at the comma
        // behind it.
        for (int i = 0; i < 5; ++i) line.erase(0, line.find(',') + 1);
        Agree(std::atof(line.c_str()), RateInScans(), 0.01);
    }
    void BrhoScan()
    {
        const double brho = GetFirstTunedSetting();
        // The scan begins at the present setting, so its first point is comparable with the nuclei
        // already calculated. The method hides the type of the same name, hence the two colons.
        const ::BrhoScan scan = ScanBrho(SettingFragment(), {.brhoMin_Tm = brho, .brhoMax_Tm = 1.01 * brho}, monitor);
        Agree(scan.table.y[::BrhoScan::All][0], RateInScans(), 0.03);
    }
    void MonteCarlo()
    {
        FollowRays(FindEndOfLine(), SumOfRates());
        // The rays end one block before the layer, where the ions still have the charges with
        // which they arrive.
        if (middle) FollowRays(middle->GetPrevEnabled(), SumOfArriving(*middle));
    }
    void FollowRays(BLOCK* end, double rate_pps)
    {
        BLOCK* const start = &Blocks().Stripper();
        const auto run = MakeTransmissionRun(user, {{RayQuantity::X, end, start, end}, {RayQuantity::Energy, end, start, end},
                                                    IsotopeSource::Calculated});
        ASSERT_TRUE(run);
        SeedRays(1);    // of a rare charge only a handful arrives, so that now and then there are twice as many
        CountGrid grid;
        run->Run(300000, grid);
        // Five per cent plus three standard deviations of the count: 900 accepted rays allow 0.05
        // + 3/30 = 0.15. The lower limit of 1 avoids a division by zero when no ray arrives.
        Agree(run->GetRate(), rate_pps, 0.05 + 3 / std::sqrt(std::max<double>(run->GetAccepted(), 1)));
    }
    // It knows an ion by its charges alone, as the envelope does.
    void NewWalk()
    {
        for (const Ccalc& entry : CalculatedNuclei().nuclei) {
            // The walk reads the mechanism from the options, so each ion needs its own there. The
            // old one returns after each entry.
            const Temporarily<int> mechanism(Options().mechanism, entry.GetMechanism());
            Ccalc ion{Creglage(entry)};
            // Here transmissions are compared instead of rates; Agree only looks at the ratio.
            Agree(TransmitInOwnLine(ion, {}), entry.Get(ColTotalTransmission), 0.01);
        }
    }
    // The tolerance is relative, so that rare and abundant ions are judged alike. An expected rate
    // of zero gives no finite ratio and fails, so an empty list cannot pass unnoticed.
    static void Agree(double shown, double rate_pps, double tolerance)
    {
        EXPECT_NEAR(shown / rate_pps, 1, tolerance) << shown << " for " << rate_pps << " pps";
    }

    BLOCK_Compound* stopper = nullptr;
    BLOCK* middle = nullptr;    // a layer in which the ions get new charges
    RunMonitorThatNeverStops monitor;
    ScriptedUser user;
};

// One difficult line. make opens an example and changes it but calculates nothing, since Finish
// still has to add the detector and tune the line.
struct HardSetUp {
    const char* name;
    int isotopes, elements;    // on each side of the setting fragment
    void (*make)();
};
const HardSetUp SetUps[] = {
    {"three regions of fission", 1, 0, [] { OpenExample("u238_fission.kpp"); }},
    {"two mechanisms at once", 1, 0,
     [] {
         OpenExample("u238_fission.kpp");
         EnsureMainMechanismEnabled();
         EnableMechanism(Mechanism::CoulombFission);
     }},
    {"a heavy beam with a wedge and a rare charge of the beam", 0, 0,
     [] {
         OpenExample("pb208_charges.kpp");
         // An aluminium wedge behind the second tuned block gives the ions new charges halfway, so
         // this line has a middle layer to compare.
         AddLayer(13, 40, ThicknessUnit::MgCm2, FindSecondTuned());
         SettingFragment().SetBareZN(77, 125);
         // Z is 77, so 74+ still carries three electrons.
         SettingFragment().SetAllCharges(74);
         AssignChargeStatesFromSetting();
         // With the last slits out of use, they do not cut into the ions.
         for (BLOCK_Component& plane : FindLastTuned()->planes) plane.slits.SetUsed(false);
     }},
    {"a gas with charge states", 0, 0,
     [] {
         OpenExample("ar40_gasfilled.kpp");
         Options().chargeStatesOn = 1;
         SettingFragment().SetAllCharges(8);
         AssignChargeStatesFromSetting();
     }},
    {"a second target", 2, 1, [] { OpenExample("ca48_wedge_production.kpp"); }},
    {"a stopper", 1, 0, [] { OpenExample("ca48_identification.kpp"); }}};

// The views run in this order on the same nuclei and options. One that changes a shared setting
// has to restore it, or those after it compare something else.
const std::pair<const char*, void (Views::*)()> AllViews[] = {
    {"chart", &Views::Chart},           {"statistics dialog", &Views::StatisticsDialog},
    {"block plots", &Views::BlockPlots}, {"ellipses", &Views::Ellipses},
    {"cloud", &Views::Cloud},           {"range plot", &Views::RangePlot},
    {"batch line", &Views::BatchLine},  {"Brho scan", &Views::BrhoScan},
    {"Monte Carlo", &Views::MonteCarlo}, {"new walk", &Views::NewWalk}};

}    // namespace

// Runs the views on each line twice: with the nuclei just calculated, and after the document has
// been saved and opened again.
TEST_F(Views, AgreeWithTheCalculatedNuclei)
{
    for (const HardSetUp& setUp : SetUps) {
        SCOPED_TRACE(setUp.name);
        setUp.make();
        Finish();
        Calculate(setUp.isotopes, setUp.elements);
        ASSERT_GT(SumOfRates(&SettingFragment()), 0);
        const std::string path = folder + "/saved.kpp";
        for (const char* when : {"calculated", "opened again"}) {
            SCOPED_TRACE(when);
            for (const auto& [name, compare] : AllViews) {
                SCOPED_TRACE(name);
                (this->*compare)();
            }
            // Opening replaces the blocks, so the pointers to the stopper and the middle layer
            // must not be used afterwards. The label leads to the new stopper, and the middle is
            // searched for again.
            const std::string label = stopper->GetShortLabel();
            ASSERT_EQ(WriteDocumentFile(path, FilePart::Document), "");
            const int mechanisms = Options().MechanismMask;    // no part of a document
            OpenSetup(path);
            Options().MechanismMask = mechanisms;
            stopper = static_cast<BLOCK_Compound*>(FindBlockByLabel(label));
            FindMiddle();
            SetOptions();
            // Without neighbouring elements the nuclei read from the file are compared as they
            // are, which tests that saving loses nothing.
            if (!setUp.elements) continue;
            ClearCalculatedNuclei();    // the program offers to make the nuclei of a second target anew
            Calculate(setUp.isotopes, setUp.elements);
        }
    }
}

// Calculates the same nuclei with and without a report beforehand. The report may leave nuclei in
// the list, and the calculation must neither skip what is then missing nor count anything twice.
TEST_F(Views, AReportBeforeTheCalculationLeavesNothingOut)
{
    struct Case {
        const char* example;
        int secondary, neighbours;
    };
    for (const Case& c : {Case{"pb208_charges.kpp", 0, 0}, Case{"u238_fission.kpp", 0, 0}, Case{"ca48_wedge.kpp", 1, 0},
                          Case{"ca48_wedge_production.kpp", 0, 2}}) {
        double rates_pps[2];
        for (const bool reported : {false, true}) {
            // The example is opened afresh for both runs, so that the report is their only
            // difference.
            OpenExample(c.example);
            Options().SecondaryReactions = c.secondary;
            EnsureMainMechanismEnabled();
            ClearCalculatedNuclei();
            // The report itself is thrown away; what matters is what making it does to the
            // calculated nuclei.
            if (reported) IsotopeReport(SettingFragment(), IsotopeReport::Contents::WithRates);
            Calculate(c.neighbours, c.neighbours);    // of which a second target makes some
            rates_pps[reported] = SumOfRates();
        }
        // Also guards the division that follows.
        EXPECT_GT(rates_pps[0], 0) << c.example;
        EXPECT_NEAR(rates_pps[1] / rates_pps[0], 1, 1e-9) << c.example;
    }
}

// Of 34+ there is too little behind the target to be calculated with the others. Its statistics add it.
TEST_F(Views, StatisticsOfARareChargeLeaveTheChartItsRate)
{
    OpenExample("u238_fusion_fission.kpp");
    Options().chargeStatesOn = 1;
    SettingFragment().SetAllCharges(34);
    AssignChargeStatesFromSetting();
    Finish();
    Calculate(0, 0);
    const size_t calculated = CalculatedNuclei().nuclei.size();
    Chart();
    StatisticsDialog();
    // The statistics have just put one entry into the list. The chart is compared again below,
    // because its rate and the sum have to grow together.
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), calculated + 1);
    Chart();
}
