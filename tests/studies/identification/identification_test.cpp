/*
 * Tests the identification plots, both the ellipse computed for a nucleus and the random events
 * drawn around it, against kinematics worked out by hand, a small simulation and the distributions
 * of the transmission calculation. The fixture opens an example and calculates 42S; a test then
 * changes blocks or settings, calculates again if the ions are affected, and builds a plot from
 * the nuclei and detector choices now in force. Blocks, options, settings and calculated nuclei
 * are reached through free functions and shared by all helpers, so the order of changing,
 * calculating and plotting matters. Ellipses are read from the plot's peaks, while events come
 * from a cloud prepared from the same plot.
 */
#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_wedge.h"
#include "beamline/calcblock.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/proj.h"
#include "platform/mechanismset.h"
#include "studies/identification/cloud.h"
#include "transport/area.h"
#include "transport/registry.h"

#include "examplesetup.h"
#include "testexperiment.h"

#include <random>

namespace {

// The values are the plot kinds handed to DetectorTable::FromOptions and the indices into
// IdentPlotKinds, so they must keep step with that table. Those after Z_AQ count on from 12, which
// makes Range_X 15.
enum Kind {
    dE_TOF = 0,
    TKE_TOF = 1,
    dE_TKE = 2,
    dE_dE2 = 3,
    dE_X = 4,
    dE_Y = 5,
    X_Y = 10,
    X_X2 = 11,
    Z_AQ = 12,
    Z_A2Q,
    Z_A3Q,
    Range_X
};

// Sums are kept relative to the first value, so that a narrow spread around a large mean is not
// lost in rounding. Adding 100 and 102 gives first = 100, sum = 2 and squares = 4, hence a mean of
// 101 and a sigma of sqrt(4/2 - 4/4) = 1. With nothing added both results are 0/0, not a number.
struct Moments {
    // The commas fix the order: first must be set before the sums use it, and the first value
    // therefore adds zero to both.
    void Add(double x) { first = n++ == 0 ? x : first, sum += x - first, squares += (x - first) * (x - first); }
    double Mean() const { return first + sum / n; }
    double Sigma() const { return std::sqrt(squares / n - sum * sum / n / n); }
    double n = 0, first = 0, sum = 0, squares = 0;
};

struct Identification : TestExperiment {
    Identification()
    {
        OpenExample("ca48_identification.kpp");
        Calculate();
    }
    // The arguments are corners in Z and N, by default both 42S. Clearing comes before CalcArea so
    // that nuclei of an earlier call do not stay in the list, where the tests count entries and
    // take peaks by index.
    void Calculate(Celement highest = {16, 26}, Celement lowest = {16, 26})
    {
        ResultColumns().Rebuild();
        RecalculateOptics();
        ClearCalculatedNuclei();
        CalcArea(highest, lowest, monitor);
    }
    IdentificationPlot Make(int kind)
    {
        return TGraph2(DetectorTable::FromOptions(kind), CalculatedNuclei().nuclei, monitor).value();
    }
    // Builds a new plot at each call, so it follows the settings of the moment. It is meant for a
    // single calculated nucleus, whose peak is the first; at() throws if there is none.
    MapPeak Ellipse(int kind) { return Make(kind).plot.panes[0].FindPeaks()->peaks.at(0); }
    // The reference is not const, so a temporary plot cannot be passed: the caller has to hold the
    // plot in a variable.
    std::unique_ptr<IdentificationCloud> Cloud(IdentificationPlot& made)
    {
        return IdentificationCloud::Prepare(made.contents, made.plot.panes[0], monitor);
    }
    std::pair<Moments, Moments> Events(int kind)
    {
        IdentificationPlot made = Make(kind);
        const auto cloud = Cloud(made);
        Moments xs, ys;
        // DrawEvent fills x and y and returns the index of the nucleus. The loop ends after 20000
        // events or at the first one that is not of nucleus 0, so it suits lists with one nucleus.
        for (double x, y; xs.n < 20000 && cloud->DrawEvent(x, y) == 0;) xs.Add(x), ys.Add(y);
        return {xs, ys};
    }
    // Returns the material inside the block itself, so a change through the reference changes the
    // setup and needs a new Calculate. The cast is unchecked: the label must belong to a compound
    // block.
    static Compound& Material(const char* label)
    {
        return static_cast<BLOCK_Compound*>(FindBlockByLabel(label))->material;
    }

    RunMonitorThatNeverStops monitor;
};

// 42S16+ by hand: 41.9723 u.
constexpr double Mass = 41.9723, U = 931.494, C = 0.299792458, Path = 35;
// Momentum over mass gives beta times gamma, with 299.792458 MeV/c for each T m and unit of
// charge; the charge is fixed at 16. For 4.1713 T m that is 20008 / 39097 = 0.5118, so gamma is
// 1.1233 and beta 0.4556. Path / (beta * C) is then about 256.3 ns.
double BetaOf(double brho_Tm)
{
    const double betaGamma = 299.792458 * brho_Tm * 16 / (Mass * U);
    return betaGamma / std::hypot(1, betaGamma);
}

}  // namespace

TEST_F(Identification, SulphurByHand)
{
    const double beta = BetaOf(4.1713), b2 = beta * beta;
    // Bethe: 500 micron of silicon are 0.11645 g/cm2, I = 173 eV
    const double loss =
        0.307075 * 16 * 16 * 14 / 28.086 / b2 * (std::log(2 * 0.511e6 * b2 / (1 - b2) / 173) - b2) * 0.11645;
    EXPECT_NEAR(Ellipse(dE_TOF).x, Path / (beta * C), 0.1);
    EXPECT_NEAR(Ellipse(dE_TOF).y, loss, 0.03 * loss);
    EXPECT_NEAR(Ellipse(Z_AQ).x, Mass / 16, 1e-4);
    // What the first detector takes is missing in the second, so the two signals must add up to
    // the full kinetic energy, about 4820 MeV. The sum does not depend on which of them is on
    // which axis.
    EXPECT_NEAR(Ellipse(dE_TKE).x + Ellipse(dE_TKE).y, Mass * U * (1 / std::sqrt(1 - b2) - 1), 5);

    const double brho = FindLastTuned()->GetBrho();
    TuneForSettingFragment();
    EXPECT_NEAR(FindLastTuned()->GetBrho(), brho, 0.01) << "the example opens tuned, to a quarter of the width";
}

TEST_F(Identification, WidthsAreThoseThatAnExperimenterFinds)
{
    // The fixed seed makes the simulated widths the same on each run with the same library, so the
    // tolerances below do not fail by chance.
    std::mt19937 random(1);
    const auto blur = [&](double x, double sigma) { return x + sigma * std::normal_distribution<>()(random); };
    const Celement sulphur(16, 26);
    const Compound& silicon = Material("M2");
    // The Bethe formula without its constant factors: (ln(...) - b²) / b² is ln(...) / b² - 1. The
    // factors may be missing because Z is used below just as a ratio of sigma to mean, scaled to
    // 16.
    const auto stopping = [](double b) { return std::log(2 * 0.511e6 * b * b / (1 - b * b) / 173) / (b * b) - 1; };
    const double central = U * (1 / std::sqrt(1 - std::pow(BetaOf(4.1713), 2)) - 1);
    // Energies here are per mass unit; the factor Mass turns the straggling into MeV for the whole
    // ion, as needed to blur the total loss.
    const double straggling = Mass * GetEnergyStraggling(sulphur, central, silicon, silicon.GetEntry3());

    Moments Z, AoverQ, Aminus2Q, Aminus3Q;
    for (int i = 0; i < 20000; ++i) {
        // One blurred rigidity serves for the true velocity and again for the ratio further down.
        // The momentum spread therefore largely cancels in A/Q, and the clocks set its width.
        const double brho = blur(4.1713, 0.02), trueBeta = BetaOf(brho),
                     E = U * (1 / std::sqrt(1 - trueBeta * trueBeta) - 1);
        const double loss = blur(Mass * (E - GetEnergyAfterMaterial(sulphur, E, silicon)), straggling);
        // The remaining energy is taken from the true loss, before the 0.5 % resolution of the
        // first detector is applied. Straggling thus shifts energy between the two signals without
        // changing their sum, while the two resolutions stay independent.
        const double dE = blur(loss, 0.005 * loss), rest = blur(Mass * E - loss, 0.003 * (Mass * E - loss));
        // Start and stop each have their own 0.1 ns, so the flight time is blurred twice before it
        // is turned back into a velocity.
        const double beta = Path / C / (blur(Path / C / trueBeta, 0.1) - blur(0, 0.1)),
                     gamma = 1 / std::sqrt(1 - beta * beta);
        const double ratio = 299.792458 * brho / (U * beta * gamma), A = (dE + rest) / (U * (gamma - 1));
        Z.Add(std::sqrt(dE / stopping(beta)));
        // A / ratio is the measured charge Q, so the last two values are A - 2Q and A - 3Q. For
        // 42S they lie near 41.97 - 32 = 9.97 and 41.97 - 48 = -6.03.
        AoverQ.Add(ratio), Aminus2Q.Add(A - 2 * A / ratio), Aminus3Q.Add(A - 3 * A / ratio);
    }
    EXPECT_NEAR(Ellipse(Z_AQ).sigmaY / (16 * Z.Sigma() / Z.Mean()), 1, 0.1);
    for (const auto& [kind, measured] : {std::pair{Z_AQ, AoverQ}, {Z_A2Q, Aminus2Q}, {Z_A3Q, Aminus3Q}}) {
        EXPECT_NEAR(Ellipse(kind).sigmaX / measured.Sigma(), 1, 0.1) << kind;
        EXPECT_NEAR(Ellipse(kind).x, measured.Mean(), 0.1 * measured.Sigma()) << kind;
    }
}

TEST_F(Identification, MomentumSlitsMakeABoxOrLeaveATail)
{
    // An even distribution over +-0.5 % of the momentum, and two clocks of 0.1 ns.
    const double beta = BetaOf(4.1713), time = Path / (beta * C);
    // A relative change of momentum changes the velocity by 1 - beta² times as much, and an even
    // distribution has a sigma of its half width over sqrt(3). That gives 256.3 * 0.792 * 0.005 /
    // 1.732 = 0.59 ns, and 0.60 ns with both clocks.
    const double byMomentum = time * (1 - beta * beta) * 0.005 / std::sqrt(3);
    EXPECT_NEAR(Ellipse(dE_TOF).sigmaX, std::hypot(byMomentum, 0.1, 0.1), 0.02);

    // These neighbours have the mass number of 42S but one charge more or less, so the slits set
    // for 42S cut their momenta unevenly. Mean and sigma must still agree with the drawn events,
    // although the shape is no longer a box.
    for (const Celement& inTheTail : {Celement(17, 25), Celement(15, 27)}) {
        Calculate(inTheTail, inTheTail);
        const MapPeak ellipse = Ellipse(TKE_TOF);
        const auto [x, y] = Events(TKE_TOF);
        EXPECT_NEAR(ellipse.x, x.Mean(), 0.05 * x.Sigma());
        EXPECT_NEAR(ellipse.y, y.Mean(), 0.05 * y.Sigma());
        EXPECT_NEAR(ellipse.sigmaX / x.Sigma(), 1, 0.05);
        EXPECT_NEAR(ellipse.sigmaY / y.Sigma(), 1, 0.05);
    }
}

TEST_F(Identification, ResiduesSlowDownAllAlongAGasFilledSeparator)
{
    OpenExample("ar40_gasfilled.kpp");
    EnsureMainMechanismEnabled();
    auto& separator = *static_cast<BLOCK_GFS*>(FindFirstTuned());
    BLOCK* const detector = CreateBlock(BlockKind::Material, "", &separator);
    // Slits are switched off on all blocks behind the stripper, so that they cut neither the
    // positions nor the momenta of the residues.
    for (BLOCK* block = Blocks().Stripper().GetNext(); block; block = block->GetNext())
        for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
    PlotSettings& plots = Settings().plots;
    plots.dE = plots.tke = plots.tofStop = detector->GetShortLabel(), plots.tofStart = "T1";
    const Celement residue = SettingFragment();
    Calculate(residue, residue);
    const MapPeak ellipse = Ellipse(TKE_TOF);

    // From the energy at the detector back through a hundred slices of the gas.
    const Compound& gas = *separator.GetGas();
    const double atEnd = ellipse.y / residue.GetNuclearMass();
    double time = 0;
    // Each slice uses the energy at its middle, and the negative thickness goes upstream from the
    // detector: i = 0 stands 0.5 % of the gas before the end, i = 99 stands 99.5 %. The ions are
    // slow enough for the velocity sqrt(2E / U) without relativity.
    for (int i = 0; i < 100; ++i) {
        const double E = GetEnergyAfterLayer(residue, atEnd, gas, -(i + 0.5) / 100 * gas.GetEntry3());
        time += separator.GetLength() / 100 / (C * std::sqrt(2 * E / U));
    }
    const double atStart = GetEnergyAfterLayer(residue, atEnd, gas, -gas.GetEntry3());
    // Makes sure that the gas slows the residues noticeably. Otherwise a flight time computed with
    // one constant speed would pass as well.
    EXPECT_GT(atStart / atEnd, 1.04);
    EXPECT_NEAR(atStart / CalculatedNuclei()[0].Get(ColEnergyAfterTarget), 1, 0.01);
    EXPECT_NEAR(ellipse.x / time, 1, 0.004);

    // Rigidity and velocity give the mass for each of the few charges that the gas leaves.
    const double speed = std::sqrt(2 * atEnd / U);
    EXPECT_NEAR(Ellipse(Z_AQ).x / (299.792458 * separator.GetBrho() / (U * speed)), 1, 0.01);
}

TEST_F(Identification, AProductOfASecondTargetHasFlownHalfTheWayAsItsParent)
{
    OpenExample("ca48_wedge.kpp");
    auto& second = *static_cast<BLOCK_Wedge*>(FindBlockByLabel("W1"));
    second.material = Compound(4, 1000, ThicknessUnit::MgCm2);
    second.SetProfileMode(WedgeProfile::Homogeneous);
    second.SetProductionTarget(true);
    ResetSecondaryProductRange();
    PlotSettings& plots = Settings().plots;
    plots.tke = plots.tofStop = CreateBlock(BlockKind::Material)->GetShortLabel();
    for (BLOCK* block = second.GetNext(); block; block = block->GetNext())
        for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
    AssignChargeSections();
    Calculate();
    const double parentBeta = BetaOf(FindFirstTuned()->GetBrho());
    // The parent is calculated first, by fragmentation, and the product 38Si is then added under
    // the other mechanism. This order makes the product peak number 1, and the mechanism is set
    // back before anything else uses it.
    Options().mechanism = MechanismSecondaryTarget;
    CurrentNucleus().SetBareZN(14, 24);
    CalcNucleusTransmission(monitor);
    Options().mechanism = Mechanism::Fragmentation;

    const MapPeak product = Make(TKE_TOF).plot.panes[0].FindPeaks()->peaks.at(1);
    // The total kinetic energy on the y axis gives gamma with a mass of 38 u. The flight time is
    // then half the path at the parent's speed plus half at the product's speed.
    const double gamma = 1 + product.y / (38 * U), beta = std::sqrt(1 - 1 / (gamma * gamma));
    EXPECT_NEAR(product.x, Path / 2 / C * (1 / parentBeta + 1 / beta), 1);
    EXPECT_GT(product.sigmaX, 0.5);
}

TEST_F(Identification, BehindADegraderTheParentOfASecondTargetIsSlower)
{
    OpenExample("ca48_wedge.kpp");
    auto& degrader = *static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material, "", FindFirstTuned()));
    degrader.material = Compound(13, 700, ThicknessUnit::MgCm2);
    auto& second = *static_cast<BLOCK_Wedge*>(FindBlockByLabel("W1"));
    second.material = Compound(4, 1000, ThicknessUnit::MgCm2);
    second.SetProfileMode(WedgeProfile::Homogeneous);
    second.SetProductionTarget(true);
    ResetSecondaryProductRange();
    PlotSettings& plots = Settings().plots;
    plots.tofStop = plots.tke = CreateBlock(BlockKind::Material)->GetShortLabel();
    plots.tofStart = "T1";
    for (BLOCK* block = Blocks().Stripper().GetNext(); block; block = block->GetNext())
        for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
    AssignChargeSections();
    ResultColumns().Rebuild();
    // The degrader lowers the rigidity of the ions behind it, so the dipoles must be tuned anew,
    // and the optics have to be up to date before that. Calculate then works with the tuned
    // fields.
    RecalculateOptics();
    TuneForSettingFragment();
    Calculate();
    Options().mechanism = MechanismSecondaryTarget;
    CurrentNucleus().SetBareZN(14, 24);
    CalcNucleusTransmission(monitor);
    Options().mechanism = Mechanism::Fragmentation;
    const std::vector<MapPeak> peaks = Make(TKE_TOF).plot.panes[0].FindPeaks()->peaks;
    ASSERT_EQ(peaks.size(), 2u);

    const BLOCK_Optic *first = FindFirstTuned(), *next = FindTunedDownstream(first->GetNext());
    const double gamma = 1 + peaks[1].y / (38 * U), beta = std::sqrt(1 - 1 / (gamma * gamma));
    // The parent flies through the first two tuned blocks, each at the speed that belongs to its
    // rigidity, and the product covers the rest of the path. The sum is a length over beta, and
    // dividing by C makes it nanoseconds.
    const double parent = first->GetLength() / BetaOf(first->GetBrho()) + next->GetLength() / BetaOf(next->GetBrho());
    // Proves that the degrader makes a difference of more than 5 % in speed; without it the test
    // could not tell one parent velocity from two.
    EXPECT_GT(BetaOf(first->GetBrho()), 1.05 * BetaOf(next->GetBrho()));
    EXPECT_NEAR(peaks[1].x, (parent + (Path - first->GetLength() - next->GetLength()) / beta) / C, 1);
}

// The spread of momenta that a detector adds does not change the rigidity that the magnets before it have measured.
TEST_F(Identification, StragglingBehindTheMagnetsLeavesTheRatioOfMassToCharge)
{
    CreateDefaultSetup();
    Projectile() = Cproj(54, 70, 54, 140, 1, IntensityUnit::pnA);
    SettingFragment().SetBareZN(50, 58);
    ResultColumns().Rebuild();
    RecalculateOptics();
    TuneForSettingFragment();
    Calculate({50, 58}, {50, 58});
    const MapPeak ellipse = Ellipse(Z_AQ);
    EXPECT_NEAR(Events(Z_AQ).first.Sigma() / ellipse.sigmaX, 1, 0.1);
}

// In a thick first detector some nuclei stop, and of some only the fastest ions come through.
TEST_F(Identification, EveryPlotHasASpotForEachNucleusThatArrives)
{
    Material("M2").SetThickness(10, ThicknessUnit::Mm);
    Calculate({17, 29}, {8, 10});
    const auto arrivingAt = [](const BLOCK* block) {
        return std::ranges::count_if(CalculatedNuclei().nuclei,
                                     [&](const Ccalc& entry) { return CalcRateAfterBlock(entry, block) > 0; });
    };
    // The thick detector must stop some nuclei before M3. Otherwise all plots would expect the
    // same count, and the comparison below would show little.
    EXPECT_LT(arrivingAt(FindBlockByLabel("M3")), arrivingAt(FindBlockByLabel("M2")));
    for (int kind = 0; kind < IdentPlotCount; ++kind) {
        const IdentificationPlot made = Make(kind);
        // The expected number is counted at the block where the plot of this kind takes its rates,
        // as this block can differ from kind to kind.
        EXPECT_EQ(std::ranges::count_if(made.plot.panes[0].FindPeaks()->peaks, &MapPeak::HasPlace),
                  arrivingAt(made.contents.table.GetPlotBlock()))
            << IdentPlotKinds[kind].title;
    }
}

TEST_F(Identification, TheCloudLiesOnItsEllipse)
{
    const auto compare = [&] {
        for (int kind = 0; kind < IdentPlotCount; ++kind) {
            SCOPED_TRACE(IdentPlotKinds[kind].title);
            const MapPeak ellipse = Ellipse(kind);
            const auto [x, y] = Events(kind);
            EXPECT_NEAR(x.Mean(), ellipse.x, ellipse.sigmaX / 2);
            EXPECT_NEAR(y.Mean(), ellipse.y, ellipse.sigmaY / 2);
            // The logarithm treats too wide and too narrow alike: 0.1 allows a factor of about 1.1
            // either way.
            EXPECT_NEAR(std::log(x.Sigma() / ellipse.sigmaX), 0, 0.1);
            EXPECT_NEAR(std::log(y.Sigma() / ellipse.sigmaY), 0, 0.1);
        }
    };
    compare();

    SCOPED_TRACE("off the axis, and followed back from a yield gate behind turned axes");
    // Raising the fields from 4.1713 to 4.21 T m, by 0.9 %, moves 42S off the axis, so centres
    // that are simply assumed to be zero would show up.
    for (BLOCK_Optic* dipole = FindFirstTuned(); dipole; dipole = FindTunedDownstream(dipole->GetNext()))
        dipole->SetBrho(4.21);
    Material("M3").SetThicknessValue(1000);
    static_cast<BLOCK_Rotate*>(CreateBlock(BlockKind::Rotate))->SetAngle(90);
    CreateBlock(BlockKind::Material, "gate");
    Settings().plots.useYieldGate = 1, Settings().plots.yieldGate = "A8";
    Calculate();
    EXPECT_EQ(Make(X_X2).plot.blockLabel, "gate");
    compare();
}

// The time and the position before the wedge are those of faster ions, and every charge state has its own A/Q.
TEST_F(Identification, BehindAWedgeWithChargeStates)
{
    OpenExample("ca48_wedge.kpp");
    static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material, "", FindSecondTuned()))
        ->material.SetThicknessValue(0);
    static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material))->material.SetThickness(500, ThicknessUnit::Micron);
    PlotSettings& plots = Settings().plots;
    plots.x2 = "M1", plots.x = plots.dE = plots.tofStop = "M2";
    Options().chargeStatesOn = 1, Options().chargeModel = 1;    // its wide tails leave some ions an electron
    Options().FragmentIndivid = Options().FragmentTotal = 1e-12;
    // The dipoles are set for ions that keep one electron, so the events to be seen are 42S15+
    // with an A/Q of 41.9723 / 15 = 2.798.
    for (BLOCK_Optic* dipole : {FindTunedUpstream(FindLastTuned()->GetPrev()), FindLastTuned()}) dipole->SetZmQ(1);
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
    TuneForSettingFragment();
    Calculate();
    std::erase_if(CalculatedNuclei().nuclei, [](const Ccalc& entry) { return !entry.HasStripperCharges(); });
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);

    EXPECT_NEAR(Events(Z_AQ).first.Mean(), Mass / 15, 1e-3);
    // BetaOf counts with charge 16, so both values are the rigidities that the ion would have when
    // fully stripped. The half before the wedge and the slower half behind it add up to about
    // 264.5 ns.
    const double time = Path / 2 / C * (1 / BetaOf(4.1622) + 1 / BetaOf(3.8684));
    EXPECT_NEAR(Events(dE_TOF).first.Mean(), time, 0.3);
    for (int kind : {dE_TOF, X_X2, Z_AQ}) {
        const auto [x, y] = Events(kind);
        EXPECT_NEAR(x.Mean(), Ellipse(kind).x, Ellipse(kind).sigmaX / 2) << kind;
        EXPECT_NEAR(y.Mean(), Ellipse(kind).y, Ellipse(kind).sigmaY / 2) << kind;
    }
}

// One detector before and one behind the blocks. The transmission knows both spots on its way down, the plots find the
// first one on their way back.
TEST_F(Identification, PositionsBeforeAndBehindEveryKindOfOptics)
{
    // These lambdas are static because the cases below are plain function pointers: a lambda
    // converts to one only without captures, and without captures it can use static locals but not
    // ordinary ones.
    static const auto add = [](BlockKind kind) {
        BLOCK* const block = CreateBlock(kind);
        for (BLOCK_Component& plane : block->planes) plane.slits.SetUsed(false);
        return block;
    };
    static const auto shift = [](BEAM by) { static_cast<BLOCK_Shift*>(add(BlockKind::Shift))->shift = by; };
    const std::pair<const char*, void (*)()> cases[] = {
        {"solenoid", [] { shift({4, 0, 0, 0, 0, 0}), add(BlockKind::Solenoid); }},
        {"drift on a shifted axis", [] { shift({5, 10, -3, 0, 0, 0}), add(BlockKind::Drift)->SetLength(2); }},
        {"turned axes",
         [] { shift({5, 0, 0, 0, 0, 0}), static_cast<BLOCK_Rotate*>(add(BlockKind::Rotate))->SetAngle(90); }},
        {"electric dipole",
         [] {
             // Two elements are overwritten by hand: the position comes out reversed and 1.5 times
             // as large, and the sixth coordinate adds to it.
             OPTICAL_MATRIX& map = static_cast<BLOCK_Optic*>(add(BlockKind::ElecDip))->matrix;
             map(0, 0) = -1.5, map(0, 5) = 20;
         }},
        {"RF separator", [] {
             auto& separator = *static_cast<BLOCK_Kicker*>(add(BlockKind::RFsepar));
             separator.plane = 0, separator.autoSetSlits = false, separator.tuneOnPosition = 3;
             separator.SetVoltage(300);
         }}};
    for (const auto& [name, addBlocks] : cases) {
        SCOPED_TRACE(name);
        OpenExample("ca48_wedge.kpp");
        const auto detector = [] {
            // With zero thickness the detectors mark a position without slowing the ions, so the
            // optics between them are the sole cause of a change.
            auto* block = static_cast<BLOCK_Compound*>(add(BlockKind::Material));
            block->material.SetThicknessValue(0);
            return block;
        };
        BLOCK* const before = detector();
        addBlocks();
        BLOCK* const behind = detector();
        PlotSettings& plots = Settings().plots;
        plots.x2 = before->GetShortLabel(), plots.x = plots.y = plots.tofStop = behind->GetShortLabel();
        AssignChargeSections();
        RecalculateOptics();
        TuneForSettingFragment();
        Calculate();
        FreshRate();
        distribution first = before->planes[0].positionOut, x = behind->planes[0].positionOut,
                     y = behind->planes[1].positionOut;
        // Asks for a clear shift or widening between the detectors. If the blocks did nothing,
        // equal spots before and behind would let a wrong way back pass.
        EXPECT_GT(std::hypot(x.GetMean(), y.GetMean()) + x.GetSigma() - first.GetSigma(), 3) << "the blocks act";

        // Holds both the ellipse and the drawn events against the spot from the transmission:
        // centres within 5 % of a sigma, widths within 10 %.
        const auto compare = [](double centre, double width, const Moments& events, distribution& spot) {
            for (const auto& [mean, sigma] : {std::pair{centre, width}, {events.Mean(), events.Sigma()}}) {
                EXPECT_NEAR(mean, spot.GetMean(), 0.05 * sigma);
                EXPECT_NEAR(sigma / spot.GetSigma(), 1, 0.1);
            }
        };
        const MapPeak across = Ellipse(X_Y), along = Ellipse(X_X2);
        compare(across.x, across.sigmaX, Events(X_Y).first, x);
        compare(across.y, across.sigmaY, Events(X_Y).second, y);
        compare(along.y, along.sigmaY, Events(X_X2).second, first);
    }
}

TEST_F(Identification, PositionsBeforeAxesTurnedByAnyAngle)
{
    OpenExample("ca48_wedge.kpp");
    PlotSettings& plots = Settings().plots;
    static_cast<BLOCK_Shift*>(CreateBlock(BlockKind::Shift))->shift = {9, 0, 2, 0, 0, 0};
    plots.x2 = CreateBlock(BlockKind::Material)->GetShortLabel();
    static_cast<BLOCK_Rotate*>(CreateBlock(BlockKind::Rotate))->SetAngle(30);
    plots.x = plots.y = plots.tofStop = CreateBlock(BlockKind::Material)->GetShortLabel();
    for (const char* detector : {"M1", "M2"}) Material(detector).SetThicknessValue(0);
    AssignChargeSections();
    Calculate();
    // before the turn at -9 and -2 mm
    const double c = std::cos(M_PI / 6), s = std::sin(M_PI / 6);
    // Moving the axis by 9 and 2 leaves the ions at -9 and -2 mm. A turn by 30 degrees makes of
    // this x = -7.79 - 1 = -8.79 and y = -1.73 + 4.5 = 2.77 mm.
    EXPECT_NEAR(Ellipse(X_X2).y, -9, 0.1);
    EXPECT_NEAR(Ellipse(X_Y).x, -9 * c - 2 * s, 0.1);
    EXPECT_NEAR(Ellipse(X_Y).y, -2 * c + 9 * s, 0.1);
}

TEST_F(Identification, InCoincidenceWithGammaRaysOnlyTheirNucleiComeAndTakeMoreBeam)
{
    Calculate({16, 26}, {16, 25});
    IdentificationPlot made = Make(dE_TOF);
    std::vector<MapPeak>& peaks = made.plot.panes[0].FindPeaks()->peaks;
    ASSERT_EQ(peaks.size(), 2u);
    peaks[1].isomerRate = 0.01 * peaks[1].rate;
    // Both nuclei get the same combined rate, so each should take half of the events in that mode,
    // while in isomer mode all belong to the second nucleus.
    peaks[0].combinedRate = peaks[1].combinedRate = peaks[1].isomerRate;
    const auto cloud = Cloud(made);
    const double coincidences_pps = 0.01 * CalcRateAfterBlock(made.contents.nuclei[1], FindBlockByLabel("M2"));

    CountGrid grid(CountGrid::Holds::Events, 10, {0, 1}, 10, {0, 1});
    grid.peaks = *made.plot.panes[0].FindPeaks();
    for (const auto& [which, share] : {std::pair{PeakValue::IsomerRate, 1.0}, {PeakValue::CombinedRate, 0.5}}) {
        grid.peaks->SelectPeakValue(which);
        cloud->Restart();
        cloud->Run(1000, grid);
        // In combined mode 500 of the 1000 events belong to the second nucleus, so half the time
        // is enough. The number of projectiles in the last rate text, divided by the beam
        // intensity, must give the same seconds.
        const double seconds = 1000 * share / coincidences_pps;
        EXPECT_NEAR(std::stod(cloud->GetRates().back().text.substr(5)) / Projectile().GetIntensity(IntensityUnit::pps),
                    seconds, 0.06 * seconds);
        int second = 0;
        for (int i = 0; i < 10000; ++i) {
            double x, y;
            // With two nuclei DrawEvent returns 0 or 1, so the sum counts the events of the
            // second.
            second += cloud->DrawEvent(x, y);
        }
        EXPECT_NEAR(second, 10000 * share, 250);
    }
}

TEST_F(Identification, EventsAreSharedAsTheRatesAtThePlotBlock)
{
    Calculate({17, 28}, {14, 22});
    IdentificationPlot made = Make(dE_TKE);
    const std::vector<Ccalc> nuclei = CalculatedNuclei().nuclei;
    ASSERT_GT(nuclei.size(), 10u);
    ClearCalculatedNuclei();    // the plot has its own
    const auto cloud = Cloud(made);
    std::vector<double> events(nuclei.size());
    double x, y, sum = 0;
    for (int i = 0; i < 1000000; ++i) ++events.at(cloud->DrawEvent(x, y));
    for (const Ccalc& nucleus : nuclei) sum += CalcRateAfterBlock(nucleus, FindBlockByLabel("M3"));
    for (size_t i = 0; i < nuclei.size(); ++i) {
        const double expected = 1e6 * CalcRateAfterBlock(nuclei[i], FindBlockByLabel("M3")) / sum;
        // Five standard deviations of the counting statistics, plus 3 for nuclei with almost no
        // events: 100 expected allows 53 either way, and 0 expected allows 3.
        EXPECT_NEAR(events[i], expected, 5 * std::sqrt(expected) + 3) << nuclei[i].GetName(0);
    }
}

TEST_F(Identification, AgainstTheRfOnceInEveryPeriodAlsoAcrossItsEnd)
{
    // Has to be read before the start is switched to the RF, since the plain flight time is gone
    // from the plot afterwards.
    const double time = Ellipse(dE_TOF).x;
    Settings().plots.acquisitionStart = 1, Settings().plots.rfDivider = 3;    // 20 MHz
    Settings().plots.tofStart = Settings().plots.tofStop;                     // the flight begins in the target all the same
    IdentificationPlot made = Make(dE_TOF);
    const std::vector<MapPeak> peaks = made.plot.panes[0].FindPeaks()->peaks;
    ASSERT_EQ(peaks.size(), 3u);
    // At 20 MHz a period lasts 50 ns, and dividing by 3 shows three of them. A flight time of
    // 256.3 ns would appear at 6.3, 56.3 and 106.3 ns.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(peaks[i].x, std::fmod(time, 50) + 50 * i, 1e-6);

    // Shifts the time to 300 ns, exactly six periods. The peaks then sit on the period borders,
    // and events below 0 must come back at the upper end of the 150 ns axis.
    Options().TofShift = 300 - time;
    made = Make(dE_TOF);
    const auto cloud = Cloud(made);
    EXPECT_EQ(made.plot.panes[0].axes.x.GetHome(), (ValueRange{0, 150}));
    int inPeriod[3] = {};
    for (int i = 0; i < 30000; ++i) {
        double x, y;
        cloud->DrawEvent(x, y);
        // remainder gives the distance to the nearest border, on either side: 149.9 becomes -0.1.
        // The index below relies on x lying from 0 up to but not including 150.
        ASSERT_LT(std::abs(std::remainder(x, 50)), 6 * peaks[0].sigmaX);
        ++inPeriod[int(x / 50)];
    }
    for (int count : inPeriod) EXPECT_NEAR(count, 10000, 500);
}

TEST_F(Identification, NoCloudUnderTextsThatThePlotOptionsHaveMadeWrong)
{
    const IdentifiedNuclei contents = Make(dE_TOF).contents;
    PlotSettings& plots = Settings().plots;
    EXPECT_TRUE(contents.IsCurrent());
    plots.acquisitionStart = 1;
    EXPECT_FALSE(contents.IsCurrent());
    // The start is set back first, so that the yield gate is the one remaining difference from the
    // settings the plot was made with.
    plots.acquisitionStart = 0, plots.useYieldGate = 1, plots.yieldGate = "A6";    // the last detector
    EXPECT_FALSE(contents.IsCurrent());
}

TEST_F(Identification, WhatStopsEarlySetsNoLimits)
{
    BLOCK* const absorber = CreateBlock(BlockKind::Material, "", FindLastTuned());    // now M2
    static_cast<BLOCK_Compound*>(absorber)->material.SetThickness(9000, ThicknessUnit::Micron);
    PlotSettings& plots = Settings().plots;
    // The absorber has taken the label M2, so the detectors behind it move up by one and have to
    // be chosen again.
    plots.dE = plots.tofStop = "M3", plots.tke = "M4";
    Calculate({19, 28}, {13, 19});
    for (int kind : {dE_TOF, Z_AQ, Z_A2Q}) {
        IdentificationPlot made = Make(kind);
        const TMyPlot& pane = made.plot.panes[0];
        // Some nuclei must really be without a place in the plot, or the limits would not be put
        // to the test. They are checked again after the cloud is prepared, in case that step
        // changes the axes.
        EXPECT_FALSE(std::ranges::all_of(pane.FindPeaks()->peaks, &MapPeak::HasPlace));
        EXPECT_GT(pane.axes.x.GetLow(), 0);
        ASSERT_TRUE(Cloud(made));
        EXPECT_GT(pane.axes.x.GetLow(), 0);
    }
}

TEST_F(Identification, MissingDetectorsAreNamed)
{
    using P = PlotSettings;
    // Each case sets one detector role to a label that matches no block and names the expected
    // fault. The last one expects none, since TKE_TOF does not need the dE detector.
    const struct { int kind; std::string P::*role; const char* fault; } cases[] = {
        {Z_AQ, &P::dE, "dE-detector"}, {dE_dE2, &P::dE2, "dE2-detector"}, {Z_A3Q, &P::tke, "TKE(Range)-detector"},
        {Range_X, &P::tke, "TKE(Range)-detector"}, {dE_X, &P::x, "X-detector"}, {X_X2, &P::x2, "X2-detector"},
        {dE_Y, &P::y, "Y-detector"}, {X_Y, &P::tofStop, "TOF settings"}, {TKE_TOF, &P::dE, nullptr}};
    for (const auto& c : cases) {
        const std::string chosen = std::exchange(Settings().plots.*c.role, "M9");
        EXPECT_STREQ(DetectorTable::FromOptions(c.kind).FindFault(), c.fault);
        // Puts the old choice back, so that each case has just one wrong label.
        Settings().plots.*c.role = chosen;
    }
    CreateBlock(BlockKind::FaradayCup);
    // Start and stop are now the same block, which leaves no flight path. X_Y accepts this, while
    // dE_TOF must report it.
    Settings().plots.tofStart = Settings().plots.tofStop = Settings().plots.x = "M9";
    EXPECT_STREQ(DetectorTable::FromOptions(X_Y).FindFault(), nullptr);
    EXPECT_THAT(DetectorTable::FromOptions(dE_TOF).FindFault(), testing::StartsWith("The Path is equal to 0"));
}
