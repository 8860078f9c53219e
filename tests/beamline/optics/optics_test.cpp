#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/line.h"
#include "beamline/optics/deviation.h"
#include "beamline/raytracing.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/straggling.h"

TEST(MATRIX, UnitsOfMapsAndTerms)
{
    OPTICAL_MATRIX m(OpticsUnits::Cm);
    m(0, 1) = 1;
    m(1, 0) = 1;
    m.SetUnits(OpticsUnits::Mm);
    EXPECT_DOUBLE_EQ(m(0, 1), 10);
    EXPECT_DOUBLE_EQ(m(1, 0), 0.1);
    EXPECT_DOUBLE_EQ(m(0, 0), 1);

    // A ray keeps its place whatever the units.
    BLOCK_D dipole;
    dipole.entrance.angle_deg = 20;
    dipole.CalcMatrix(true);
    dipole.higherOrders = {{3, 0, {0, 1, 1}, OpticsUnits::Cm, 0.01}, {3, 3, {2, 2, 5}, OpticsUnits::Cm, 0.02}};
    VECTOR ray(6, OpticsUnits::Cm);
    for (int i = 0; i < 6; ++i) ray[i] = 0.3 * (i + 1);
    VECTOR inCm = TransportWithHighOrder(ray, dipole.higherOrders, dipole.second, &dipole.matrix, 3);
    ray.SetUnits(OpticsUnits::Mm);
    dipole.SetMatrixUnits(OpticsUnits::Mm);
    const VECTOR inMm = TransportWithHighOrder(ray, dipole.higherOrders, dipole.second, &dipole.matrix, 3);
    inCm.SetUnits(OpticsUnits::Mm);
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(inMm[i], inCm[i], 1e-9);
}

TEST(MATRIX, DeterminantAndInverse)
{
    MATRIX cycle(3, 3), exchange(3, 3);
    cycle(0, 1) = cycle(1, 2) = cycle(2, 0) = 1;
    exchange(0, 2) = exchange(1, 1) = exchange(2, 0) = 1;
    EXPECT_EQ(cycle.Determinant(), 1);
    EXPECT_EQ(exchange.Determinant(), -1);
    BLOCK_D dipole;
    dipole.CalcMatrix(false);
    const MATRIX unit = dipole.matrix.Multiply(dipole.matrix.Inverse());
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) EXPECT_NEAR(unit(i, j), i == j, 1e-12);
}

TEST(BEAM, PairsOfCoordinates)
{
    BEAM beam;
    for (int i : {0, 2}) {    // x and y drawn together, as an ellipse
        beam.cards[i].SetKind(2);
        beam.cards[i].SetLink(3 - i);
    }
    beam.cards[2].SetParam2(2);
    beam.cards[4].SetKind(2);    // names a partner that does not name it back
    beam.cards[4].SetLink(6);
    EXPECT_GT(beam.NormalizeCardWords(), 0);
    EXPECT_EQ(beam.cards[0].GetParam1(), 3);
    EXPECT_EQ(beam.cards[2].GetParam2(), 0);
    EXPECT_TRUE(beam.cards[4].IsUnlinked());
    EXPECT_EQ(beam.NormalizeCardWords(), 0);
}

struct OpticsOfLine : Line {};

TEST_F(OpticsOfLine, TwoHalfDriftsMakeOne)
{
    for (int i = 0; i < 2; ++i) CreateBlock(BlockKind::Drift)->SetLength(0.75);
    RecalculateOptics();
    EXPECT_DOUBLE_EQ(Optics().matrix(0, 1), 1.5);
    EXPECT_DOUBLE_EQ(Optics().matrix(2, 3), 1.5);
    EXPECT_FALSE(Optics().outdated);
}

// The second order of the line is that of rays that go through one block after the other, and the share of a block can be
// taken out of it again.
TEST_F(OpticsOfLine, SecondOrderOfTheLine)
{
    BLOCK_D* dipoles[3];
    for (int i = 0; i < 3; ++i) {
        dipoles[i] = &Add<BLOCK_D>(BlockKind::Dipole);
        dipoles[i]->angle_deg = 30 + 10 * i;
        dipoles[i]->entrance = {0.2, 10.0 * i};
        dipoles[i]->n = 0.1 * i;
        dipoles[i]->CalcMatrix(true);
    }
    RecalculateOptics();
    const auto through = [&](double scale) {
        VECTOR ray(6);
        for (int i = 0; i < 6; ++i) ray[i] = i == 4 ? 0 : scale * (1 + 0.3 * i);
        VECTOR whole = TransportFirstSecond(ray, dipoles[2]->cumulativeSecond, &dipoles[2]->cumulative);
        for (BLOCK_D* d : dipoles) ray = TransportFirstSecond(ray, d->second, &d->matrix);
        return whole.Subtract(ray);
    };
    // what is left is of third order
    const MATRIX small = through(0.01), large = through(0.02);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(large(i, 0), 8 * small(i, 0), 0.02 * std::abs(large(i, 0)) + 1e-12) << i;

    const SecondOrderMap own = dipoles[2]->second;
    dipoles[2]->second.Clear(OpticsUnits::Mm);
    for (int repeat = 0; repeat < 2; ++repeat) {
        dipoles[2]->DeriveOwnSecondOrder();
        for (int i = 0; i < 6; ++i)
            for (int j = 0; j < 6; ++j)
                for (int k = 0; k <= j; ++k) EXPECT_NEAR(dipoles[2]->second[i](j, k), own[i](j, k), 1e-8);
    }
}

TEST_F(OpticsOfLine, RotationExchangesThePlanes)
{
    auto& rotation = Add<BLOCK_Rotate>(BlockKind::Rotate);
    rotation.SetAngle(90);
    auto& drift = Add<BLOCK_Drift>(BlockKind::Drift);
    RecalculateOptics();
    EXPECT_EQ(rotation.matrix(0, 0), 0);    // stays exact
    EXPECT_EQ(rotation.matrix(0, 2), 1);
    EXPECT_EQ(rotation.matrix(3, 1), -1);
    EXPECT_EQ(drift.GetCumulativeMagnification(0), -1);    // y now comes from x
}

TEST_F(OpticsOfLine, MultipolesAndTheirEffectiveLength)
{
    Add<BLOCK_D>(BlockKind::Dipole).SetBrho(2);
    auto& before = Add<BLOCK_Drift>(BlockKind::Drift);
    auto& quad = Add<BLOCK_Drift>(BlockKind::Drift);
    before.SetLength(1);
    quad.SetLength(0.3);
    quad.SetElementType(DriftMode::Multipole);
    quad.automatic = AutoUpdate::KeepField;
    quad.effectiveLengthMode = EffectiveLength::Calculated;
    EXPECT_EQ(UpdateDriftLengths().code, 4);    // its field reaches beyond the end of the line
    auto& behind = Add<BLOCK_Drift>(BlockKind::Drift);
    behind.SetLength(1);
    EXPECT_EQ(UpdateDriftLengths().code, 0);
    EXPECT_NEAR(quad.effectiveLength_m, 0.335, 1e-12);
    EXPECT_NEAR(behind.effectiveLength_m, 0.9825, 1e-12);
    EXPECT_EQ(behind.lengthFlag, 2);

    EXPECT_EQ(quad.CheckMultipoleFields(), 0);
    quad.quadField_kG = 4;
    RecalculateOptics();
    // 0.4 T at 5 cm is 8 T/m; by 2 Tm 4 / m2, so the phase over 0.335 m is 0.67
    EXPECT_NEAR(quad.matrix(0, 0), std::cos(0.67), 1e-6);
    EXPECT_NEAR(quad.matrix(2, 2), std::cosh(0.67), 1e-6);
    EXPECT_NEAR(quad.matrix(1, 0), -2 * std::sin(0.67), 1e-6);

    // with the matrix kept the fields follow the rigidity
    const OPTICAL_MATRIX matrix = quad.matrix;
    quad.automatic = AutoUpdate::KeepMatrix;
    static_cast<BLOCK_D*>(FindFirstTuned())->SetBrho(4);
    RecalculateOptics();
    EXPECT_NEAR(quad.quadField_kG, 8, 1e-9);
    EXPECT_EQ(quad.matrix(0, 0), matrix(0, 0));
}

TEST_F(OpticsOfLine, ConstraintsAsText)
{
    auto& fit = Add<BLOCK_Fit>(BlockKind::Fit);
    fit.constraint = 7;
    EXPECT_EQ(fit.FormatConstraint(), "R22 = 0");
    fit.constraint = 36;
    fit.active = false;
    EXPECT_EQ(fit.FormatConstraint(), "//  s X = 0");
    fit.SetConstraintCode(0, 5, 1);
    EXPECT_EQ(fit.secondOrderCode, 126);
    EXPECT_EQ(fit.GetCodeDigit(3), 5);
}

// Crossed fields, with the change of energy at the potential where an ion enters.
// The setting fragment through 3 m of crossed fields that let 0.4 of the speed of light pass; momenta in units of its mass.
static Tracer MakeTracer(const BLOCK_Wien& wien)
{
    const double beta = 0.4, p0 = beta / std::sqrt(1 - beta * beta);
    const double rho = wien.GetBrho() / (1e-4 * wien.field_G), electric = p0 * beta / rho;
    return [=](const Ray& start) {
        const double before = p0 * (1 + start[5]), total = std::sqrt(1 + before * before);
        const double ps = before / std::sqrt(1 + start[1] * start[1] + start[3] * start[3]);
        std::array<double, 4> ray{start[0], start[1] * ps, start[2], start[3] * ps};
        const auto derivative = [&](double, const std::array<double, 4>& v) {
            const double energy = total + electric * v[0];    // the field pushes to positive x
            const double along = std::sqrt(energy * energy - 1 - v[1] * v[1] - v[3] * v[3]);
            return std::array<double, 4>{v[1] / along, energy / along * electric - p0 / rho, v[3] / along, 0};
        };
        for (int i = 0; i < 300; ++i) ray = RungeKutta(ray, 0, 0.01, derivative);
        const double out = std::sqrt(before * before - ray[1] * ray[1] - ray[3] * ray[3]);
        return Ray{ray[0], ray[1] / out, ray[2], ray[3] / out, 0, start[5]};
    };
}

TEST_F(OpticsOfLine, WienFilterAgreesWithRays)
{
    auto& wien = Add<BLOCK_Wien>(BlockKind::Wien);
    wien.SetLength(3);
    wien.fieldLengthCoefficient = 1;
    wien.plane = 0;
    wien.field_kVm = 3000;
    wien.SetVelocity(0.4);
    ASSERT_NEAR(wien.GetVelocity(), 0.4, 1e-12);
    ASSERT_TRUE(wien.UpdateMatrix(true));
    ExpectSameMap(Measure(MakeTracer(wien)), wien.matrix, nullptr, 1e-6);
    EXPECT_NEAR(wien.matrix.Determinant(), 1, 1e-9);

    // The coefficient from the matrix gives the same dispersion for the setting fragment, another one for other ions.
    const TravellingIon ion = wien.SettingIon();
    EXPECT_NEAR(wien.CalcIonDispersion(ion.GetIonMassAtOwnQ(), ion.GetQReal()), 10 * wien.matrix(0, 5), 1e-9);
    EXPECT_NEAR(wien.CalcIonDispersion(ion.GetIonMassAtOwnQ(), ion.GetQReal() / 2), 5 * wien.matrix(0, 5), 1e-9);
    const double dispersion = wien.UpdateVelocityDispersion();    // in working units from here on
    EXPECT_NEAR(dispersion, wien.matrix(0, 5), 1e-9);

    // Weak fields bend ions of any velocity: slow ones far more than in proportion to their deviation.
    wien.field_kVm = 10;
    wien.SetVelocity(0.4);
    ASSERT_TRUE(wien.UpdateMatrix(true));
    wien.SetMatrixUnits(OpticsUnits::Mm);
    const double onAxis = wien.CalcEnergyAt(SettingFragment());
    const Tracer rays = MakeTracer(wien);
    Deviation deviation(wien, wien.SettingIon());
    for (const double part : {-0.8, -0.3, 0.001, 0.5, 2.0}) {
        const double x_mm = 1000 * rays({0, 0, 0, 0, 0, part})[0];
        EXPECT_NEAR(wien.GetDispersion(0) * deviation.At((1 + part) * onAxis, onAxis) / x_mm, 1, 0.01) << part;
    }
}

// To the momentum every block answers alike as long as it is close to that on the axis.
TEST_F(OpticsOfLine, DeviationsAreThoseOfTheMomentumNearTheAxis)
{
    for (const BlockKind kind : {BlockKind::Dipole, BlockKind::ElecDip, BlockKind::Wien}) {
        auto& block = Add<BLOCK_Optic>(kind);
        for (const double energy_MeVu : {1.0, 167.0, 1000.0}) {
            block.SetEnergy(MomentumFromEnergy(SettingFragment(), energy_MeVu));
            const double onAxis = block.CalcEnergyAt(SettingFragment());
            EXPECT_NEAR(EnergyFromMomentum(SettingFragment(), onAxis) / energy_MeVu, 1, 1e-6);
            Deviation deviation(block, block.SettingIon());
            EXPECT_NEAR(deviation.At(1.0001 * onAxis, onAxis), 0.01, 1e-5) << energy_MeVu;
        }
        DeleteBlock(&block);
    }
}

TEST(Solenoid, MapAgreesWithRaysThroughAShortEdge)
{
    G_twinsol system;
    o_solenoid& coil = system.solenoids[0];
    coil.effectiveRadius = 0.002;    // the field is there at once
    coil.firstHalf = coil.secondHalf = 0.35;
    coil.maxField = 1.5;
    system.UpdateOffsets();
    system.softCorrections = false;
    system.step = 2.5e-4;
    const double length = system.GetTotalLength();
    const int samples = int(std::lround(length / system.step / 20));
    const OPTICAL_MATRIX map = system.CalcMatrixAt(20 * samples * system.step);
    EXPECT_NEAR(map.Determinant(), 1, 1e-12);

    for (int j = 0; j < 4; ++j) {
        distribution x(0, length, samples), a = x, y = x, b = x, beta = x, time = x, Br = x, Bz = x;
        system.ray = BEAM();
        system.ray[j] = 0.1;    // mm or mrad
        ASSERT_EQ(system.TraceRay(x, a, y, b, beta, time, Br, Bz), 1);
        const distribution* rows[4] = {&x, &a, &y, &b};
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(rows[i]->GetLastValue() / 0.1, map(i, j), 0.01) << i << j;
    }
}

TEST(Solenoid, FieldAndCurrentFollowEachOther)
{
    o_solenoid s;
    double Bz = 0, Br = 0;
    s.GetFieldAt(s.firstHalf, 0, Bz, Br, 1);
    EXPECT_NEAR(Bz, 2, 1e-12);    // the field given is the one at the centre
    const double current = s.current;
    s.fieldMode = o_solenoid::CurrentGiven;
    s.current = 2 * current;
    s.UpdateGeometry();
    EXPECT_NEAR(s.maxField, 4, 1e-12);
}

// The field of least beam size behind a drift: the solenoid has to focus there.
TEST_F(OpticsOfLine, SolenoidIsTunedForABlockFurtherDown)
{
    Add<BLOCK_D>(BlockKind::Dipole).SetBrho(1.5);
    auto& solenoid = Add<BLOCK_Sol>(BlockKind::Solenoid);
    BLOCK* drift = CreateBlock(BlockKind::Drift);
    drift->SetLength(2);
    solenoid.useGlobalMatrix = false;
    solenoid.tuningParameter = 12;    // (x|x)
    ASSERT_TRUE(solenoid.SetTargetBlock(drift));
    solenoid.SetEnergy(solenoid.GetReferenceMomentum());
    const MATRIX focus = static_cast<BLOCK_Optic*>(drift)->matrix.Multiply(solenoid.matrix);
    EXPECT_NEAR(focus(0, 0), 0, 1e-5);
    EXPECT_GT(solenoid.solenoid.maxField, 0.2);
    EXPECT_NEAR(solenoid.GetLength(), 0.5944, 1e-12);

    // The smallest beam, as it comes from test rays: any other field makes it larger.
    solenoid.tuningParameter = 0;
    solenoid.useGlobalMatrix = true;    // what lies before the solenoid counts once
    solenoid.SetEnergy(solenoid.GetReferenceMomentum());
    const double best = solenoid.solenoid.maxField, energy = CreateBlock(BlockKind::Drift)->CalcEnergyAfter(SettingFragment());
    const auto sizeAt = [&](double field) {
        solenoid.solenoid.maxField = field;
        solenoid.CalcIonMatrix(SettingFragment(), energy, true, drift);
        return solenoid.outgoingSigmas[0];
    };
    EXPECT_GT(solenoid.incomingSigmas[1], 0);
    EXPECT_LT(sizeAt(best), sizeAt(0.97 * best));
    EXPECT_LT(sizeAt(best), sizeAt(1.03 * best));
    EXPECT_LT(sizeAt(best), 0.7 * sizeAt(0.01));

    // Another beam needs another field, also when no dialog has looked at it since.
    solenoid.solenoid.maxField = best;
    AskTransmission().settingOptimum = [=](const Creglage& ion) {
        return TransmissionAnswers::Optimum{MomentumFromEnergy(ion, energy), energy, 0};
    };
    BeamEmittance() = BEAM(30, 0.1, 30, 0.1, 0, 0.1);
    solenoid.SetEnergy(solenoid.GetReferenceMomentum());
    EXPECT_NEAR(solenoid.incomingSigmas[1], 0.1, 1e-9);
    EXPECT_LT(solenoid.solenoid.maxField, 0.95 * best);
}

// Rays that fan out from the target meet again at its image, where (x|a) is 0.
TEST_F(OpticsOfLine, SolenoidFocusesAFanOfRays)
{
    BEAM& beam = BeamEmittance();
    beam = BEAM(0.5, 10, 0.5, 10, 0, 0.1);
    AskTransmission().settingOptimum = [](const Creglage& ion) {
        return TransmissionAnswers::Optimum{MomentumFromEnergy(ion, 20), 20, 0};
    };
    CreateBlock(BlockKind::Drift)->SetLength(2);
    auto& solenoid = Add<BLOCK_Sol>(BlockKind::Solenoid);
    BLOCK* const image = CreateBlock(BlockKind::Drift);
    image->SetLength(2);
    ASSERT_TRUE(solenoid.SetTargetBlock(image));
    solenoid.tuningParameter = 0;
    solenoid.SetEnergy(MomentumFromEnergy(SettingFragment(), 20));
    const OPTICAL_MATRIX line = GetCumulativeMatrix(image);
    EXPECT_NEAR(std::hypot(line(0, 1), line(0, 3)), 0, 0.03);
    EXPECT_NEAR(solenoid.outgoingSigmas[0], 0.5, 0.1);
}

TEST_F(OpticsOfLine, RfSeparatorKick)
{
    auto& separator = Add<BLOCK_Kicker>(BlockKind::RFsepar);
    EXPECT_DOUBLE_EQ(separator.GetField(), 2500);    // 100 kV over 40 mm
    EXPECT_DOUBLE_EQ(separator.GetLength(), 2.2);
    separator.rfMode = 1;
    const Creglage& ion = SettingFragment();
    const double E = 80, beta = BetaFromEnergy(E);

    // the path of the ion, step by step
    const auto path = [&](double phase_deg, double time_ns, double angle_mrad) {
        const double w = 2e6 * M_PI * separator.GetFrequency(), speed = beta * 299792458;
        const double a = ion.GetZ() * 1.60217733e-19 * 2.5e6 / (ion.GetNuclearMass() * 1.660538921e-27);
        const double inside = 0.7 / speed, start = time_ns * 1e-9;
        std::array<double, 2> v{0, std::sin(0.001 * angle_mrad) * speed};    // position, velocity
        const auto derivative = [&](double s, const std::array<double, 2>& u) {
            return std::array<double, 2>{u[1], a * std::sin(w * (start + s) - DegToRad(phase_deg))};
        };
        constexpr int steps = 100;
        for (int i = 0; i < steps; ++i) v = RungeKutta(v, i * inside / steps, inside / steps, derivative);
        return 1000 * (v[0] + v[1] * 1.5 / speed);
    };
    for (double frequency : {19.0, 0.0})    // without frequency a constant field
        for (double phase : {0.0, 70.0, 200.0}) {
            separator.SetRFManual(frequency);
            separator.phaseShift_deg = phase;
            EXPECT_NEAR(separator.CalcKick(ion, E, 123, 4), path(phase, 123, 4), 1e-6) << frequency << " " << phase;
        }

    separator.SetVoltageGiven(0);
    separator.SetField(1000);
    EXPECT_DOUBLE_EQ(separator.GetVoltage(), 40);
}

TEST_F(OpticsOfLine, RfBuncher)
{
    auto& buncher = Add<BLOCK_Buncher>(BlockKind::RFbuncher);
    EXPECT_DOUBLE_EQ(buncher.GetField(), 2500);
    EXPECT_DOUBLE_EQ(buncher.GetLength(), 0.2);
    const Creglage& ion = SettingFragment();
    buncher.rfMode = 1;
    buncher.SetRFManual(0);    // a constant field gives the whole voltage
    EXPECT_NEAR(buncher.CalcEnergyKick(ion, 5, 0), 5 + 0.5 * ion.GetZ() / ion.GetNuclearMass(), 1e-6);
    buncher.SetVoltage(0);
    EXPECT_DOUBLE_EQ(buncher.CalcEnergyKick(ion, 5, 0), 5);
    EXPECT_EQ(buncher.CalcEnergyKick(ion, 0, 0), -776);
    buncher.transitFactorMode = 0;
    for (double E : {1.0, 40.0, 100.0}) EXPECT_EQ(buncher.GetTransitFactor(E), 1) << E;    // outside the fit
    for (double E : {5.0, 10.0, 20.0, 28.0}) EXPECT_LT(buncher.GetTransitFactor(E), 1) << E;
}

TEST_F(OpticsOfLine, ElectrostaticDipoleIsTunedAsADipole)
{
    auto& deflector = Add<BLOCK_ED>(BlockKind::ElecDip);
    deflector.SetBrho(1.2);
    EXPECT_NEAR(deflector.GetBrho(), 1.2, 1e-9);
    const Creglage& ion = SettingFragment();
    EXPECT_NEAR(BrhoFromMomentum(deflector.CalcEnergyAt(ion), ion.GetZ()), 1.2, 1e-9);
    deflector.calculateSecondOrder = true;
    ASSERT_TRUE(deflector.UpdateMatrix());
    EXPECT_EQ(deflector.matrix.GetUnitsFlag(), OpticsUnits::Mm);
    const double beta = deflector.GetSelectedBeta(ion);
    EXPECT_NEAR(deflector.energyMatrix(0, 5) * (2 - beta * beta), deflector.matrix(0, 5), 1e-9);
}

TEST_F(OpticsOfLine, TuningADeflectorLeavesAGivenMatrix)
{
    auto& deflector = Add<BLOCK_ED>(BlockKind::ElecDip);
    deflector.automatic = AutoUpdate::KeepMatrix;
    deflector.SetDispersion(7, 0);
    deflector.SetBrho(1.2);
    EXPECT_EQ(deflector.GetDispersion(0), 7) << "of a section";
    deflector.SetCalculatedMatrix(ElementMode::Element);
    deflector.SetCosyFileName("deflector.cosy");
    deflector.SetBrho(1.1);
    EXPECT_EQ(deflector.GetDispersion(0), 7) << "of a linked file";
    deflector.FreeLinkName();
    deflector.SetBrho(0.1);
    // slow ions between cylindrical plates: R (1 - cos(sqrt(2) phi)), 10 mm/% for each metre
    EXPECT_NEAR(deflector.GetDispersion(0), 30 * (1 - std::cos(M_SQRT2 * M_PI / 4)), 0.01);
}

// In a channel of even focusing a deflection at the depth s moves an ion at the exit by sin(k (L - s)) / k. Deflections from the
// end of a magnet have no way left to go far.
TEST_F(OpticsOfLine, ScatteringInAGasFilledMagnetIsBentByItsField)
{
    auto& separator = Add<BLOCK_GFS>(BlockKind::GasFS);
    separator.lengthFromArc = false;
    separator.gasLength_m = 2;
    separator.SetPressure(0.1);
    const Creglage argon(18, 22);
    const double angle_mrad = GetAngularStraggling(argon, 5, separator.gas, separator.gas.GetEntry3());
    for (const double phase : {0.01, 1.0, 2.0, M_PI}) {
        SCOPED_TRACE(phase);
        const double k = phase / 2, c = std::cos(phase), s = std::sin(phase);
        separator.matrix(0, 0) = separator.matrix(1, 1) = c, separator.matrix(0, 1) = s / k, separator.matrix(1, 0) = -k * s;
        double place2 = 0, angle2 = 0;
        constexpr int slices = 1000;
        for (int i = 0; i < slices; ++i) {
            const double rest = phase * (i + 0.5) / slices;
            place2 += std::pow(std::sin(rest) / k, 2) / slices, angle2 += std::pow(std::cos(rest), 2) / slices;
        }
        const auto [x, a, alone] = separator.CalcScattering(argon, 5, 0);
        EXPECT_NEAR(std::hypot(c * x + s / k * a, s / k * alone) / angle_mrad / std::sqrt(place2), 1, 0.2);
        EXPECT_NEAR(std::hypot(-k * s * x + c * a, c * alone) / angle_mrad / std::sqrt(angle2), 1, 0.2);
    }
}

TEST_F(OpticsOfLine, GasFilledSeparator)
{
    auto& separator = Add<BLOCK_GFS>(BlockKind::GasFS);
    EXPECT_NEAR(separator.GetDensity(), 4.0026 / 62.36 / 293.15 * 0.76, 1e-6);    // helium as an ideal gas
    const double thickness = separator.UpdateGas();
    EXPECT_NEAR(separator.gasLength_m, separator.GetArcLength(), 1e-12);
    EXPECT_NEAR(thickness, 1000 * separator.GetDensity() * 100 * separator.gasLength_m, 1e-6);
    separator.SetPressure(2 * 760);
    EXPECT_NEAR(separator.gas.GetEntry3(), 2 * thickness, 1e-9);
    EXPECT_EQ(separator.CalcChargeExchangeWidth(0), 0);    // before any ion was there
    separator.SetGasEnabled(0);
    separator.SetBrho(2);
    EXPECT_EQ(separator.UpdateGas(), 0);
    EXPECT_NEAR(separator.CalcEnergyAt(SettingFragment()), MomentumFromBrho(2, 16), 1e-9);
    // The gas makes the mean charge of an ion, whatever was calculated before.
    Options().chargeModel = 3;
    Options().globalEquilibriumMode = 1;
    separator.SetGasEnabled(1);
    const Creglage tin(50, 76);
    const double charge = separator.CalcMeanCharge(tin, 200);
    CalcChargeStateDistribution(tin, 200, Compound(79, 0.01, ThicknessUnit::MgCm2), OneCharge(tin, 40));
    EXPECT_EQ(separator.CalcMeanCharge(tin, 200), charge);
    // It grows with the velocity, and the rigidity hardly does.
    Options().chargeModel = 5;
    const Creglage polonium(84, 116);
    const auto rigidity = [&](double E) {
        return BrhoFromMomentum(MomentumFromEnergy(polonium, E), separator.CalcMeanCharge(polonium, E));
    };
    separator.SetBrho(rigidity(0.17));
    Deviation deviation(separator, {polonium, 8});
    for (const double E : {0.1, 0.15, 0.17, 0.173, 0.25})
        EXPECT_NEAR(deviation.At(MomentumFromEnergy(polonium, E), 1), 100 * (rigidity(E) / rigidity(0.17) - 1), 0.05) << E;
    EXPECT_LT(rigidity(0.25) / rigidity(0.15), 1.1);
    // Schlachter's rule, 1 MeV/u, charge 10 on helium: reduced energy 1000 / (2^1.25 10^0.7) = 83.90 keV/u
    EXPECT_NEAR(BLOCK_GFS::ElectronCaptureCrossSection(1, 10, 2) / 5.327e-18, 1, 0.001);
}
