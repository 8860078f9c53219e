#include "beamontarget.h"
#include "evaporation/abrasionablation.h"
#include "evaporation/compoundevaporation.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/user.h"

#include <cmath>
#include <filesystem>

namespace {

ManagementAbrationAblation Evaporate(int Z, int N, double energy_MeV, const EvaporationSettings& settings = Settings().evaporation)
{
    AblationTask task;
    task.initial = Celement(Z, N);
    task.lower_MeV = energy_MeV - 0.25;
    task.upper_MeV = energy_MeV + 0.25;
    task.shape = WindowShape::Rectangle;
    return ManagementAbrationAblation(task, nullptr, settings);
}

ManagementAbrationAblation Fragment(int lastZ = 1, RunMonitor* monitor = nullptr)
{
    AblationTask task;
    task.mode = AblationMode::Fragmentation;
    task.initial = Projectile();
    task.lastZ = lastZ;
    return ManagementAbrationAblation(task, monitor);
}

}

// Density of the neutron resonances of 239U, one every 20.3 eV (Capote et al., Nucl. Data Sheets 110 (2009) 3107): with a
// spin cut-off of 5 that makes 2.5 million levels per MeV.
TEST_F(BeamOnTarget, LevelDensityAtTheNeutronResonances)
{
    const double density = LevelDensity(Celement(92, 147), 4.81);
    EXPECT_GT(density, 2.5e6 / 5);
    EXPECT_LT(density, 2.5e6 * 5);
}

// Worked out independently from the published formulas, for every model of the state density.
TEST_F(BeamOnTarget, LevelDensityOfEveryModel)
{
    struct Case { int Z, N; double energy_MeV, density[3], temperature_MeV[3]; };
    const Case cases[] = {{92, 146, 6, {4.18e7, 1.61e6, 1.61e6}, {0.534, 0.446, 0.446}},
                          {82, 126, 50, {1.44e23, 4.58e22, 1.35e20}, {1.643, 1.611, 1.446}}};
    Settings().evaporation.modeManual = 1;
    for (const Case& c : cases)
        for (int model = 0; model < 3; model++) {
            Settings().evaporation.stateDensityMode = model;
            const Celement nucleus(c.Z, c.N);
            EXPECT_NEAR(LevelDensity(nucleus, c.energy_MeV) / c.density[model], 1, 0.005) << nucleus.GetName() << model;
            EXPECT_NEAR(NuclearTemperature(nucleus, c.energy_MeV), c.temperature_MeV[model], 0.001) << nucleus.GetName() << model;
        }
}

TEST_F(BeamOnTarget, TemperatureGrowsAndDensityIsContinuous)
{
    Settings().evaporation.modeManual = 1;
    for (int mode = 0; mode < 3; mode++) {
        Settings().evaporation.stateDensityMode = mode;
        for (const auto& [Z, N] : {std::pair{20, 28}, {50, 82}, {82, 126}, {92, 146}}) {
            const Celement nucleus(Z, N);
            double density = LevelDensity(nucleus, 0.01), temperature = 0;
            for (double E = 0.06; E < 150; E += 0.05) {
                const double nextDensity = LevelDensity(nucleus, E), nextTemperature = NuclearTemperature(nucleus, E);
                EXPECT_GE(nextDensity, density * 0.999) << "Z " << Z << ", " << E << " MeV, model " << mode;
                EXPECT_LT(nextDensity, density * 1.5) << "Z " << Z << ", " << E << " MeV, model " << mode;
                EXPECT_GE(nextTemperature, temperature * 0.995) << "Z " << Z << ", " << E << " MeV, model " << mode;
                density = nextDensity;
                temperature = nextTemperature;
            }
        }
    }
    EXPECT_EQ(NuclearTemperature(Celement(50, 82), 0), 0);
}

// What the collision makes ends as a residue, a fission or a break-up.
TEST_F(BeamOnTarget, CascadeKeepsTheCrossSection)
{
    struct Case { const char* what; int Z, N, targetZ, targetA; };
    const Case cases[] = {{"40Ar + 9Be", 18, 22, 4, 9}, {"48Ca + 181Ta", 20, 28, 73, 181}, {"238U + 9Be", 92, 146, 4, 9}, {"238U + 208Pb", 92, 146, 82, 208}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        SetBeam(c.Z, c.N, 500);
        SetTarget(c.targetZ, c.targetA);
        const ManagementAbrationAblation run = Fragment();
        EXPECT_GT(run.GetTotalInitial(), 500);
        EXPECT_NEAR((run.GetTotalResidue() + run.GetTotalFission() + run.GetTotalBreakup()) / run.GetTotalInitial(), 1, 1e-9);
        double incoming = 0, residues = 0;
        for (const AbraAbla& nucleus : run.GetResults()) {
            EXPECT_NEAR(nucleus.incoming, nucleus.outgoing + nucleus.residue, 1e-9 * run.GetTotalInitial()) << nucleus.GetName();
            double parts = 0;
            for (double part : nucleus.residueFrom) parts += part;
            EXPECT_NEAR(parts, nucleus.residue, 1e-9 * run.GetTotalInitial()) << nucleus.GetName();
            incoming += nucleus.initial;
            residues += run.GetCrossSection(nucleus.GetA(), nucleus.GetZ());
        }
        EXPECT_NEAR(incoming / run.GetTotalInitial(), 1, 1e-9);
        EXPECT_NEAR(residues / run.GetTotalResidue(), 1, 1e-9);
    }
}

// Each neutron costs its binding energy and about twice the temperature, so the number of steps is known to one.
TEST_F(BeamOnTarget, NumberOfNeutronsFollowsFromTheEnergy)
{
    struct Case { const char* what; int Z, N; double energy_MeV; int likeliest; double share; };
    const Case cases[] = {{"208Pb, 30 MeV: S3n is 22.2, S4n 28.9", 82, 126, 30, 3, 0.9},
                          {"208Pb, 60 MeV: S6n is 44.8, S7n 53.6", 82, 126, 60, 6, 0.6},
                          {"164Er, 60 MeV: S5n is 42.3, S6n 49.6", 68, 96, 60, 5, 0.4}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        const ManagementAbrationAblation run = Evaporate(c.Z, c.N, c.energy_MeV);
        EXPECT_GT(run.GetCrossSection(c.Z + c.N - c.likeliest, c.Z), c.share);
    }
}

// How one excited nucleus ends, by an independent calculation of the same competition. There any gamma ray ended it, so it
// lost a few neutrons less; nothing tunnelled, and the widths were closed forms.
TEST_F(BeamOnTarget, SharesOfTheEnds)
{
    Settings().evaporation.channel[DecayChannel::Gamma] = 1;
    struct Case { const char* what; int Z, N; double energy_MeV, barrierFactor; int neutrons; double share, nextShare, fission; };
    const Case cases[] = {{"208Pb, 30 MeV", 82, 126, 30, 1, 3, 0.97, 0.02, 0},
                          {"208Pb, 60 MeV", 82, 126, 60, 1, 6, 0.74, 0.23, 0},
                          {"238U, 10 MeV", 92, 146, 10, 1, 1, 0.71, 0.02, 0.27},
                          {"238U, 12 MeV", 92, 146, 12, 1, 1, 0.42, 0.01, 0.53},
                          {"238U, 12 MeV, higher barrier", 92, 146, 12, 1.1, 1, 0.71, 0.01, 0.16}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Options().FissionBarrierFactor = c.barrierFactor;
        const ManagementAbrationAblation run = Evaporate(c.Z, c.N, c.energy_MeV);
        EXPECT_NEAR(run.GetCrossSection(c.Z + c.N - c.neutrons, c.Z), c.share, 0.09);
        EXPECT_NEAR(run.GetCrossSection(c.Z + c.N - c.neutrons + 1, c.Z), c.nextShare, 0.09);
        // Close above the barrier the closed forms are least exact.
        EXPECT_NEAR(run.GetTotalFission(), c.fission, c.barrierFactor > 1 ? 0.05 : 0.015);
    }

    // From erbium many charged particles tunnel, so it compares only without them.
    Options().FissionBarrierFactor = 1;
    EvaporationSettings sharp = Settings().evaporation;
    sharp.modeManual = 1;
    sharp.stateDensityMode = 2;
    sharp.tunnelling = 0;
    const ManagementAbrationAblation erbium = Evaporate(68, 96, 60, sharp);
    EXPECT_NEAR(erbium.GetCrossSection(159, 68), 0.62, 0.11);
    EXPECT_NEAR(erbium.GetCrossSection(159, 68) + erbium.GetCrossSection(160, 68), 0.62 + 0.23, 0.03);
}

// A gamma ray takes a few MeV away. What is left of 35 MeV makes flerovium fission all the same.
TEST_F(BeamOnTarget, GammaRaysDoNotSaveHotNuclei)
{
    Settings().evaporation.channel[DecayChannel::Gamma] = 1;
    const ManagementAbrationAblation run = Evaporate(114, 178, 35);
    EXPECT_EQ(run.GetCrossSection(292, 114), 0);
    EXPECT_LT(run.GetTotalResidue(), 1e-8);
}

// Neutron-deficient isotopes of tin from 124Xe on beryllium fall off with the protons that leave before the neutrons.
// Empirical cross sections of Suemmerer, PRC 86 (2012) 014601.
TEST_F(BeamOnTarget, ProtonsLeaveNeutronDeficientNuclei)
{
    SetBeam(54, 70, 1000);
    const ManagementAbrationAblation run = Fragment(40);
    EXPECT_LT(run.GetCrossSection(108, 50), 5.3 * 5);
    EXPECT_LT(run.GetCrossSection(104, 50), 4.2e-3 * 20);
}

// Photofission of 238U at the dipole resonance: 20 to 25 percent of the first-chance decays (Caldwell et al., PRC 21 (1980)
// 1215).
TEST_F(BeamOnTarget, FissionCompetesWithNeutronsInUranium)
{
    const double share = Evaporate(92, 146, 10).GetFirstChanceFission();
    EXPECT_GT(share, 0.13);
    EXPECT_LT(share, 0.33);
    EXPECT_LT(Evaporate(82, 126, 60).GetTotalFission(), 0.02) << "lead hardly fissions";
}

// Fragments of 48Ca on beryllium. With 27 MeV for each nucleon removed (Schmidt et al., PLB 300 (1993) 313) the model meets
// the empirical cross sections of Suemmerer, PRC 86 (2012) 014601.
TEST_F(BeamOnTarget, FragmentsOf48Ca)
{
    double (&sets)[4][3] = Settings().evaporation.excitation.sets;
    sets[2][1] = 27;
    sets[3][1] = 19;
    const ManagementAbrationAblation run = Fragment();
    const struct { const char* what; int A, Z; double crossSection_mb; } cases[] = {
        {"40S", 40, 16, 0.505}, {"42S", 42, 16, 0.033}, {"30Si", 30, 14, 20}, {"46K", 46, 19, 14}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_GT(run.GetCrossSection(c.A, c.Z), c.crossSection_mb / 3);
        EXPECT_LT(run.GetCrossSection(c.A, c.Z), c.crossSection_mb * 3);
    }
    EXPECT_EQ(run.GetCrossSection(49, 20), 0);
    EXPECT_EQ(run.FindResult(21, 28), nullptr);
}

// Long before the barrier, protons beat the gamma rays of 102Sn. Cold uranium keeps its alpha particles, unbound as
// they are.
TEST_F(BeamOnTarget, ProtonsTunnel)
{
    const SCelement tin(Celement(50, 52));
    const double energy = tin.separationEnergy[DecayChannel::Proton] + 3.5;
    ASSERT_LT(energy, tin.GetEnergyThreshold(true));
    EXPECT_LT(Evaporate(50, 52, energy).GetCrossSection(102, 50), 0.1);
    EXPECT_GT(Evaporate(50, 52, energy - 2.5).GetCrossSection(102, 50), 0.99) << "gamma rays are faster";
    EXPECT_GT(Evaporate(92, 146, 3).GetCrossSection(238, 92), 0.9999);

    EvaporationSettings& settings = Settings().evaporation;
    settings.modeManual = 1;
    EXPECT_LT(Evaporate(50, 52, energy).GetCrossSection(102, 50), 0.1);
    const auto getProtons = [] { return SCelement(Celement(50, 60)).EmissionWidths(40).share[DecayChannel::Proton]; };
    const double usual = getProtons();
    settings.R_Evaporation = 2;
    EXPECT_LT(getProtons(), 0.8 * usual);
    settings.tunnelling = 0;
    EXPECT_NEAR(Evaporate(50, 52, energy).GetCrossSection(102, 50), 1, 1e-12);
}

// From a very hot nucleus the spectrum of neutrons is E exp(-E/T), with the mean 2 T and a tail beyond 10 T.
TEST_F(BeamOnTarget, SpectrumOfNeutrons)
{
    const SCelement lead(Celement(82, 120));
    ParticleSpectra spectra;
    lead.EmissionWidths(300, &spectra);
    const double T = NuclearTemperature(Celement(82, 119), 290);
    double mean = 0;
    for (const EmissionStep& step : spectra.steps[DecayChannel::Neutron]) {
        EXPECT_NEAR(step.particle_MeV + step.heat_MeV + lead.separationEnergy[DecayChannel::Neutron], 300, 1e-9);
        mean += step.particle_MeV * step.weight / spectra.total[DecayChannel::Neutron];
    }
    EXPECT_NEAR(mean / T, 2, 0.08);
    EXPECT_GT(spectra.steps[DecayChannel::Neutron].back().particle_MeV, 10 * T);
}

TEST_F(BeamOnTarget, EscLeavesNoHalfResult)
{
    struct Impatient : RunMonitor {
        int questions = 0;
        void Report(double, const std::string&) override {}
        bool StopRequested() override { return ++questions == 3; }
    } monitor;
    const ManagementAbrationAblation run = Fragment(1, &monitor);
    EXPECT_TRUE(run.WasStopped());
    EXPECT_EQ(run.GetCount(), 0);
    EXPECT_EQ(run.GetCrossSection(40, 18), 0);
    EXPECT_EQ(run.GetTotalResidue(), 0);
    EXPECT_EQ(monitor.questions, 3);
}

// The spectra of the kept nucleus belong to its cross sections.
TEST_F(BeamOnTarget, SpectraOfTheKeptNucleus)
{
    AblationTask task;
    task.mode = AblationMode::Fragmentation;
    task.initial = Projectile();
    task.kept = Celement(18, 24);
    const ManagementAbrationAblation run(task);
    ASSERT_NE(run.GetKept(), nullptr);
    const AbraAbla& nucleus = *run.FindResult(18, 24);
    const auto contents = [](const std::optional<distribution2>& curve) { return curve ? curve->Integral() : 0; };
    EXPECT_NEAR(contents(run.GetKept()->initial) / nucleus.initial, 1, 0.05);
    EXPECT_NEAR(contents(run.GetKept()->sumWithBreakup) / nucleus.incoming, 1, 0.05);
    EXPECT_NEAR(contents(run.GetKept()->channel[DecayChannel::Neutron]) / nucleus.decay[DecayChannel::Neutron], 1, 0.05);
    EXPECT_NEAR(contents(run.GetKept()->particle[DecayChannel::Proton]) / nucleus.decay[DecayChannel::Proton], 1, 0.1);
    EXPECT_FALSE(run.GetKept()->parent[DecayChannel::TwoNeutrons].has_value()) << "a closed channel has no spectrum";
}

// After several emissions the excitation energies of a nucleus form one hump, and those of its neutrons too.
TEST_F(BeamOnTarget, SpectraOfTheKeptNucleusAreNoCombs)
{
    AblationTask task;
    task.initial = Celement(85, 120);
    task.lower_MeV = 71, task.upper_MeV = 74;
    task.kept = Celement(85, 115);
    const ManagementAbrationAblation run(task);
    const KeptDistributions& kept = *run.GetKept();
    for (const auto& curve : {kept.sum, kept.daughter[DecayChannel::Neutron], kept.particle[DecayChannel::Neutron]}) {
        double upAndDown = 0, highest = 0;
        for (int i = 0; i <= curve->GetLastIndex(); i++) {
            upAndDown += std::abs(curve->GetValueAt(i) - (i > 0 ? curve->GetValueAt(i - 1) : 0));
            highest = std::max(highest, curve->GetValueAt(i));
        }
        EXPECT_NEAR(upAndDown / highest, 2, 0.4);
    }
    EXPECT_NEAR(kept.remainder->Integral() / run.GetCrossSection(200, 85), 1, 0.1);
}

// 69Br, 39Sc and 8Be fall apart at once, also when the run ends at their element.
TEST_F(BeamOnTarget, ShortLivedResiduesDoNotDependOnTheLastElement)
{
    SetBeam(36, 42, 345);
    const ManagementAbrationAblation all = Fragment(1);
    for (const auto& [Z, A] : {std::pair(35, 69), {21, 39}, {4, 8}}) {
        const ManagementAbrationAblation part = Fragment(Z);
        ASSERT_TRUE(part.FindResult(Z, A - Z));
        EXPECT_EQ(part.GetCrossSection(A, Z), 0) << Z;
        EXPECT_NEAR(part.GetCrossSection(A + 2, Z) / all.GetCrossSection(A + 2, Z), 1, 1e-3) << Z;
    }
    // 6Be, 16Ne and 26O lose two nucleons at once; 45Fe does too, but only after milliseconds.
    for (const auto& [Z, A] : {std::pair(4, 6), {10, 16}, {8, 26}}) EXPECT_EQ(all.GetCrossSection(A, Z), 0) << A;
    EXPECT_GT(all.GetCrossSection(45, 26), 0);

    // So it is where unbound nuclei do not count in the cascade.
    Settings().evaporation.takeAccountUnstable = 0;
    for (const auto& [Z, A] : {std::pair(35, 69), {4, 8}}) EXPECT_EQ(Fragment(1).GetCrossSection(A, Z), 0) << A;
    Settings().evaporation.takeAccountUnstable = 1;

    // A cold one becomes a daughter that nothing else makes.
    EXPECT_NEAR(Evaporate(21, 18, 0).GetCrossSection(38, 20) / Evaporate(21, 18, 0).GetTotalInitial(), 1, 1e-9);
}

TEST_F(BeamOnTarget, InitialSetFromAFile)
{
    std::filesystem::create_directories(Paths().crossSectionDir);
    const std::string path = AbsolutePath("own.csev", Paths().crossSectionDir);
    WriteWholeFile(path, "! Z N CS dCS Shape ExLow ExHigh\n20\t28\t2.5\t0\tR0\t20.0\t24.0\r\n19,28,1.5,0,1,5,9\n\n-3 4 1 0 R0 1 2\n"
                         "18 26 x 0 R0 1 2\n18 26 1 0 R7 1 2\n18 26 1,5 0 R0 1 2\n18 26 1 0 R0 1,5 2\n");
    std::string problem;
    const std::vector<ExcitedNucleus> nuclei = ReadInitialSet("own.csev", problem);
    ASSERT_EQ(nuclei.size(), 2u);
    EXPECT_EQ(nuclei[1].shape, WindowShape::Rectangle);
    EXPECT_DOUBLE_EQ(nuclei[0].upper_MeV, 24);
    for (const char* line : {"line 5", "line 6", "line 7", "line 8: \"1,5\"", "line 9: \"1,5\""}) EXPECT_NE(problem.find(line), std::string::npos) << problem;

    AblationTask task;
    task.mode = AblationMode::InitialSet;
    task.initialSetFile = "own.csev";
    task.crossSectionFile = AbsolutePath("own.kcs", Paths().crossSectionDir);
    task.fissionFile = "/no/such/directory/own.kfcs";
    const ManagementAbrationAblation run(task);
    EXPECT_NEAR(run.GetTotalInitial(), 4, 1e-9);
    EXPECT_NEAR(run.GetTotalResidue(), 4, 1e-6);
    EXPECT_NE(run.GetProblem().find("own.kfcs"), std::string::npos) << "a result that was not saved must be told";
    EXPECT_TRUE(ReadWholeFile(task.crossSectionFile).has_value());

    task.initialSetFile = "missing.csev";
    EXPECT_NE(ManagementAbrationAblation(task).GetProblem().find("missing.csev"), std::string::npos);
    std::filesystem::remove_all(Paths().userDir);
}

TEST_F(BeamOnTarget, CachedRunKnowsWhenItIsOutdated)
{
    AASettingsSnapshot snapshot;
    snapshot.Store();
    EXPECT_TRUE(snapshot.IsUnchanged());
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"beam", [] { SetBeam(20, 20, 140); }},
        {"energy", [] { SetBeam(20, 28, 150); }},
        {"target", [] { SetTarget(29, 63); }},
        {"excitation", [] { Settings().evaporation.excitation.sets[2][1] = 27; }},
        {"channel", [] { Settings().evaporation.channel[DecayChannel::Deuteron] = 1; }},
        {"break-up", [] { Options().BreakupTemperature150 = 6; }},
        {"barrier", [] { Options().FissionBarrierMode = 3; }},
    };
    for (const auto& [what, change] : changes) {
        SetUp();
        change();
        EXPECT_FALSE(snapshot.IsUnchanged()) << what;
    }
}

TEST_F(BeamOnTarget, CompoundNucleusAtThreeDepths)
{
    std::array<CompoundDecay, 3> rows;
    rows[0].excitation_MeV = 70, rows[0].crossSection_mb = 500;
    rows[1].excitation_MeV = 50, rows[1].crossSection_mb = 300;
    rows[2].excitation_MeV = 0, rows[2].crossSection_mb = 0;    // the beam has stopped
    distribution2 curve(0, 1, 2);
    ASSERT_TRUE(RunCompoundEvaporationAtDepths(Celement(85, 124), rows, 2, 0, &curve));
    EXPECT_NEAR(rows[0].sum_mb, 500, 1e-6);
    EXPECT_NEAR(rows[1].sum_mb, 300, 1e-6);
    EXPECT_EQ(rows[2].sum_mb, 0);
    EXPECT_GT(rows[0].firstChanceFission_mb, 0);
    EXPECT_GT(curve.GetXAt(2), curve.GetXAt(0));
}

// It took forever: the tables of energies grew with the excitation.
TEST_F(BeamOnTarget, NothingIsLeftOfTheHottestNuclei)
{
    Settings().evaporation.channel[DecayChannel::Breakup] = 1;
    for (const double energy_MeV : {1e6, 1e12, 1e30}) {
        const ManagementAbrationAblation run = Evaporate(56, 68, energy_MeV);
        EXPECT_NEAR(run.GetTotalBreakup() / run.GetTotalInitial(), 1, 1e-6) << energy_MeV;
        EXPECT_EQ(run.GetTotalResidue(), 0) << energy_MeV;
    }
}

TEST_F(BeamOnTarget, NucleusBeyondTheChartGivesNothing)
{
    AblationTask task;
    task.mode = AblationMode::InitialSet;
    task.initialSet = {{40, 1000000, 1, 50, 60}};
    EXPECT_EQ(ManagementAbrationAblation(task, nullptr).GetTotalInitial(), 0);
}
