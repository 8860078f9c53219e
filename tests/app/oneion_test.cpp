// At each place of the line an ion has one energy and one rigidity, whichever tool is asked, and none has to know what makes
// it or how many electrons it has.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/optics/testrays.h"
#include "beamline/reachedblocks.h"
#include "beamline/travellingion.h"
#include "experiment/experimentstate.h"
#include "nucdata/kinematics.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "reactions/modelcrosssections.h"
#include "studies/optics/opticsplots.h"
#include "studies/scans/ratestatistics.h"
#include "studies/stopping/chargeplots.h"
#include "transport/registry.h"
#include "transport/transmission.h"
#include "utilities/calibration/calibratdlg.h"
#include "utilities/physical/calculdlg.h"
#include "utilities/physical/physcalculdlg.h"

#include "drive.h"
#include "examplesetup.h"
#include "testexperiment.h"

namespace {

enum { TypeFragment = 18847, Tune = 19901, TuneAtSlits = 19902, TuneForBeam = 28847 };

// NoValue means that a tool does not tell this figure; Compare then passes over it.
struct Figures {
    double energy_MeVu = NoValue, brho_Tm = NoValue;
};

// Asks several tools for the energy and rigidity of one ion behind each block, and holds them
// against the distributions that the transmission leaves in the blocks. Each tool method returns a
// list in the order of Line(), because Compare matches them by index alone.
struct OneIon : TestExperiment, testing::WithParamInterface<const char*> {
    OneIon()
    {
        CreateDefaultSetup();
        recent.SetSettingsFile(folder + "/kovapp.ini");
        window = new TMainWindow(frame, user, commands, recent);
        frame.setCentralWidget(window);
        AblationRangeSettings().question = nullptr;    // it would wait for an answer
        Open();
    }
    // As a new process does: without results, and without the runs of any model.
    void Open()
    {
        ASSERT_TRUE(window->GetDocuments().LoadDocument(SourceFolder() + "examples/" + GetParam() + ".kpp"));
    }
    // Makes the ion the setting fragment and tunes the line for it. The beam has a command of its
    // own; other ions are typed into the dialog that TypeFragment opens, and then tuned for.
    void SetLineFor(const Celement& ion)
    {
        if (ion.IsBeam()) return commands.Run(TuneForBeam);
        NextDialog<TCN2Dlg>([&](TCN2Dlg& dialog) { TypeIon(dialog, ion), Press(dialog, Dialog::Ok); });
        commands.Run(TypeFragment);
        commands.Run(Tune);
    }
    double Calculate()
    {
        commands.Run(ClearRates);
        CurrentNucleus() = SettingFragment();
        commands.Run(CalculateNucleus);
        return CalculatedNuclei().rateSum;
    }
    // Types symbol and mass number only, so that a tool must find reaction and charge by itself.
    static void TypeIon(const TCNSDlg& dialog, const Celement& ion)
    {
        Type(dialog, TCNSDlg::Element, ion.GetSymbol().c_str());
        Type(dialog, TCNSDlg::MassNumber, std::to_string(ion.GetA()).c_str());
    }
    // Starts at the stripper; the target is not among these blocks.
    static std::vector<BLOCK*> Line() { return ListReachedBlocks(&Blocks().Stripper()); }

    // ---- the tools, behind each block; of a nucleus that is typed
    std::vector<Figures> Goodies(const Creglage& ion)
    {
        TCalculDlg dialog({nullptr, user, commands});
        EXPECT_GE(dialog.Chosen(TCalculDlg::After), 0) << "its figures are those behind no block";
        TypeIon(dialog, ion);
        std::vector<Figures> found;
        for (size_t i = 0; i < Line().size(); ++i) {
            // The list of the dialog has to follow Line(), as its index is taken for that of the
            // block.
            Pick(dialog, TCalculDlg::After, int(i));
            found.push_back({dialog.Value(TCalculDlg::Energy), dialog.Value(TCalculDlg::Brho)});
        }
        return found;
    }
    std::vector<Figures> Calculator(const Creglage& ion)
    {
        TPhysCalculDlg dialog({nullptr, user, commands});
        TypeIon(dialog, ion);
        Press(dialog, TPhysCalculDlg::InputChoice + int(IonInput::AfterBlock));
        const auto read = [&](int input) { return dialog.Value(TPhysCalculDlg::InputCell + input); };
        std::vector<Figures> found;
        // The entry to pick is the number of blocks read so far. Compare takes these blocks for
        // the first ones of Line(), so both must run in step.
        for (const BLOCK* block : ListBlocksOfKnownEnergy()) {
            Pick(dialog, TPhysCalculDlg::InputCell + int(IonInput::AfterBlock), int(found.size()));
            // It knows whole charges only.
            found.push_back({read(IonInput::Energy), HasMeanCharge(*block) ? NoValue : read(IonInput::Brho)});
        }
        return found;
    }
    std::vector<Figures> TestRays(const Creglage& ion)
    {
        std::vector<Figures> found;
        for (BLOCK* block : Line()) {
            TestRayRequest rays{.ion = &ion, .energyBlock = block};
            // The request carries the answers too: energy and rigidity are read from it after
            // tracing.
            TraceTestRays(rays);
            found.push_back({rays.energyThere_MeVu.mean, rays.brho_Tm});
        }
        return found;
    }
    std::vector<Figures> ChargePlots(const Creglage& ion)
    {
        std::vector<Figures> found;
        for (BLOCK* block : Line()) {
            // The entry is added before any block is skipped; otherwise the figures of later
            // blocks would move up to the wrong place.
            Figures& there = found.emplace_back();
            if (!block->IsMaterialBlock()) continue;
            const Plot plot = MakeChargeDistributionPlot(*static_cast<BLOCK_Compound*>(block), ion);
            const Curve& spectrum = std::get<CurveSet>(plot.panes[0].content).curves.at(0);
            if (spectrum.legend != "E-Distr.") continue;
            double sum = 0, weighted = 0;
            // The mean energy is weighted by height: points at 10 and 20 with heights 1 and 3 give
            // 70 / 4 = 17.5.
            for (int i = 0; i < spectrum.GetCount(); ++i) sum += spectrum.y[i], weighted += spectrum.x[i] * spectrum.y[i];
            there.energy_MeVu = weighted / sum;
        }
        return found;
    }
    std::vector<Figures> Envelope(const Creglage& ion)
    {
        constexpr int Energies = 5;
        const Plot plot = MakeEnvelopePlot(ion);
        const std::vector<Curve>& curves = std::get<CurveSet>(plot.panes[Energies].content).curves;
        std::vector<Figures> found(Line().size());
        // The curve has two points for each block, and the second is that behind it: y[1] for
        // block 0, y[3] for block 1. Without curves the figures stay NoValue.
        for (size_t i = 0; i < found.size() && !curves.empty(); ++i) found[i].energy_MeVu = curves[0].y.at(2 * i + 1);
        return found;
    }
    std::vector<Figures> Statistics(const Creglage& ion)
    {
        constexpr int Energy = 7, Rigidity = 10;
        const auto mean = [](const std::optional<SpreadSummary>& spread) { return spread ? spread->mean : NoValue; };
        const RateStatistics statistics(ion, ReactionOf(ion), monitor);
        std::vector<Figures> found;
        for (const RateStatistics::AtBlock& at : statistics.GetBlocks())
            found.push_back({mean(at.spreads[Energy]), mean(at.spreads[Rigidity])});
        // Without this the list would be one block ahead of Line(), which begins behind the
        // target.
        found.erase(found.begin());    // the target
        return found;
    }

    // ---- what they must tell, by the walk that makes the rates
    struct Truth : Figures {
        double tolerance = 0.01, onAxis = 0.01;    // relative; onAxis for a tool that tells to what a magnet is set
    };
    // Transmits the ion and then reads the momentum distribution that each block keeps. The mean
    // energy gives the rigidity, with the charge the ion has behind that block. The list ends at
    // the first block that was not passed, and is empty if the ion is not made.
    static std::vector<Truth> FollowDistributions(const Creglage& ion)
    {
        Ccalc record(ion);
        TransmitInOwnLine(record, {});
        std::vector<Truth> found;
        double sphere_MeVu = 0;
        // Without reaction kinematics the ions are not thrown to all sides, so both flags start as
        // true and the wider tolerance is never used.
        bool accepted = !Mechanism::HasKinematics(record.GetMechanism()), selected = accepted;
        for (const BLOCK* block : Line()) {
            if (!block->WasPassed()) break;
            distribution energies(0, 1, block->momentumOut.GetLastIndex());
            ConvertMomentumToEnergyDistribution(ion, block->momentumOut, energies);
            Truth& there = found.emplace_back();
            there.energy_MeVu = energies.GetMean();
            there.brho_Tm = BrhoFromMomentum(MomentumFromEnergy(ion, there.energy_MeVu),
                                             IonInBlockAt(*block, ion, there.energy_MeVu, Side::Behind).charge);
            // Slow ions are scattered more, so apertures let the mean of those that arrive rise.
            // Where the slower half stops, the others are up to one sigma faster than the ion on the axis.
            const bool someStop = energies.GetValueAt(0) > 0.1 * energies.GetMaxValue();
            // At least 1 %, else half a sigma: 2 MeV/u at a mean of 50 give 0.02. If the lowest
            // bin holds more than a tenth of the peak, the distribution is cut off by stopping and
            // a whole sigma counts, here 0.04.
            there.tolerance = std::max(there.tolerance, (someStop ? 1 : 0.5) * energies.GetSigma() / there.energy_MeVu);
            // Fission and two-body reactions throw ions to all sides. The first magnet accepts some of them, and slits those
            // that fly near the axis. Until then a tool may mean any.
            if (found.size() == 1) sphere_MeVu = 2 * energies.GetSigma();
            // Both flags stay true once set, so what a magnet or slits have selected holds for all
            // blocks behind them.
            accepted |= block->IsOptical();
            for (const BLOCK_Component& plane : block->planes) selected |= plane.slits.IsUsed();
            // Until slits are used, a tool on the axis may be off by two sigma of the first block:
            // 3 MeV/u there allow 6, which is 0.1 at 60 MeV/u. Until the first magnet the other
            // tools get the same room.
            there.onAxis = selected ? there.tolerance : std::max(there.tolerance, sphere_MeVu / there.energy_MeVu);
            if (!accepted) there.tolerance = there.onAxis;
        }
        return found;
    }
    // The pointer to member chooses which of the two tolerances of Truth applies.
    static void Compare(const std::vector<Truth>& expected, const std::vector<Figures>& shown, double Truth::*tolerance)
    {
        const std::vector<BLOCK*> line = Line();
        // An ion that is not made must have no positive energy in any tool. The negated comparison
        // also lets a value pass that is not a number.
        for (const Figures& there : shown) EXPECT_TRUE(!expected.empty() || !(there.energy_MeVu > 0)) << "it is not made";
        // Either list may be shorter, the expected one where the ion stops on its way. Only blocks
        // found in both are compared.
        for (size_t i = 0; i < std::min(expected.size(), shown.size()); ++i) {
            SCOPED_TRACE("behind " + line[i]->GetName());
            const auto agree = [&](double value, double truth) {
                EXPECT_NEAR(value / truth, 1, expected[i].*tolerance) << value << " for " << truth;
            };
            if (HasValue(shown[i].energy_MeVu)) agree(shown[i].energy_MeVu, expected[i].energy_MeVu);
            if (HasValue(shown[i].brho_Tm)) agree(shown[i].brho_Tm, expected[i].brho_Tm);
        }
    }

    // The constructor already builds the window from these members, so user, commands and recent
    // must stand before the frame.
    RunMonitorThatNeverStops monitor;
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
    TMainWindow* window = nullptr;
};

}    // namespace

// Goes through the beam, the setting fragment, its neighbour with one neutron less, and 4He, each
// once before and once after a rate was calculated. The answers must not depend on that.
TEST_P(OneIon, HasTheSameFiguresInEveryTool)
{
    const std::pair<const char*, std::vector<Figures> (OneIon::*)(const Creglage&)> tools[] = {
        {"Goodies", &OneIon::Goodies},          {"physical calculator", &OneIon::Calculator},
        {"test rays", &OneIon::TestRays},       {"charge plots", &OneIon::ChargePlots},
        {"envelope", &OneIon::Envelope},        {"statistics", &OneIon::Statistics}};
    // Copied before the loop, as SetLineFor changes the setting fragment for each ion.
    const Celement setting = SettingFragment();
    for (const Celement& ion : {Celement(Projectile()), setting, Celement(setting.GetZ(), setting.GetN() - 1), Celement(2, 2)}) {
        SCOPED_TRACE(ion.GetName());
        // Loading again drops the tuning and results of the ion before.
        Open();
        SetLineFor(ion);
        ASSERT_TRUE(SettingFragment().IsSameNucleus(ion));
        for (const char* when : {"fresh", "calculated"}) {
            SCOPED_TRACE(when);
            for (const auto& [name, ask] : tools) {
                SCOPED_TRACE(name);
                // The tool is asked before FollowDistributions transmits the ion, as that writes
                // to the blocks. The first tool thus meets the document without any transmission.
                const std::vector<Figures> shown = (this->*ask)(SettingFragment());
                // The calculator tells the figures of the ion on the axis, so it gets the
                // tolerance made for that.
                const bool tellsAxis = ask == &OneIon::Calculator;
                Compare(FollowDistributions(SettingFragment()), shown, tellsAxis ? &Truth::onAxis : &Truth::tolerance);
            }
            Calculate();
        }
    }
}

TEST_P(OneIon, TheBeamComesToTheEndOfTheLine)
{
    SetLineFor(Projectile());
    const double onAxis_pps = Calculate();
    // Some loss in matter and charge states is allowed, but at least a thousandth of the beam must
    // arrive.
    EXPECT_GT(onAxis_pps, 0.001 * Projectile().GetIntensity(IntensityUnit::pps));
    // From the first magnet its energy is found again, with the charge that it has there.
    if (const BLOCK_Optic* magnet = FindFirstTuned(true); magnet && !magnet->IsGasFilledSeparator()) {
        const TCalibratDlg calibration({nullptr, user, commands});
        EXPECT_NEAR(calibration.Value(TCalibratDlg::Energy) / Projectile().energy_MeVu, 1, 0.01);
    }
    commands.Run(TuneAtSlits);
    // Tuning at the slits may cost at most a tenth of the rate that the first tuning gave.
    EXPECT_GT(Calculate(), 0.9 * onAxis_pps);
}

// Each name is a document among the examples, without its extension, and also names the test.
// GoogleTest takes only letters, digits and underscores there, so a new example needs such a file
// name.
INSTANTIATE_TEST_SUITE_P(Examples, OneIon,
                         testing::Values("ar40_gasfilled", "ca48_identification", "ca48_velocity_filter", "ca48_wedge",
                                         "ca48_wedge_production", "gas_cell", "kr86_fusion", "li7_two_body",
                                         "pb208_charges", "quadrupole_doublet", "u238_coulomb_fission", "u238_fission",
                                         "u238_fusion_fission"),
                         [](const auto& info) { return std::string(info.param); });
