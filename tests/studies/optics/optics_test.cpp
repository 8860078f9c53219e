#include "beamline/blocks/block_rf.h"
#include "beamline/optics/testrays.h"
#include "mixedline.h"
#include "montecarlo/line/transplot.h"
#include "montecarlo/quantities.h"
#include "platform/files.h"
#include "platform/text.h"
#include "savedtext.h"
#include "studies/optics/opticsfit.h"
#include "studies/optics/opticsplots.h"
#include "studies/optics/opticsreports.h"
#include "testexperiment.h"
#include "transport/registry.h"

#include <cmath>
#include <complex>

namespace {

struct LineOpticsStudies : TestExperiment {
    LineOpticsStudies() { OpenExample("quadrupole_doublet.kpp"); }

    static BLOCK_Drift& Quadrupole(int i) { return *OpticsFit().GetParameters()[i].block; }

    // (x|a) in m of the doublet, by the formulas of thick lenses; side -1 gives (y|b).
    static double CalcImageDefect(double first_kG, double second_kG, int side)
    {
        double x = 0, slope = 1;
        const auto drift = [&](double length_m) { x += length_m * slope; };
        const auto lens = [&](double field_kG) {
            const double strength = side * 0.1 * field_kG / (0.05 * Quadrupole(0).GetBrho());    // 1/m2
            const std::complex<double> k = std::sqrt(std::complex(strength)), phase = 0.5 * k;
            const double c = std::cos(phase).real(), s = (std::sin(phase) / k).real();
            std::tie(x, slope) = std::pair(c * x + s * slope, -strength * s * x + c * slope);
        };
        drift(1.5), lens(first_kG), drift(0.4), lens(second_kG), drift(3);
        return x;
    }

    static const std::vector<Curve>& Curves(const Plot& plot, int pane)
    {
        return std::get<CurveSet>(plot.panes[pane].content).curves;
    }
    static std::string LineWith(const MapReport& report, const std::string& text)
    {
        for (const std::string& line : report.lines)
            if (line.find(text) != std::string::npos) return line;
        return "";
    }

    RunMonitorThatNeverStops monitor;
};

}  // namespace

// ---------------------------------------------------------------- fit

TEST_F(LineOpticsStudies, ADoubletIsFittedToTheFieldsOfThickLenses)
{
    const std::string before = SavedText();
    OpticsFit fit;
    EXPECT_EQ(fit.ListParameters()[1], "#02-q  Position@006:   Q2");
    EXPECT_EQ(fit.ListConstraints()[0], "#01    @008:     R12 = 0         Focus X");
    const OpticsFit::Result result = fit.Run({}, monitor);
    const double first_kG = Quadrupole(0).quadField_kG, second_kG = Quadrupole(1).quadField_kG;
    for (const int side : {1, -1}) EXPECT_NEAR(CalcImageDefect(first_kG, second_kG, side), 0, 1e-6);
    EXPECT_NEAR(Optics().matrix(0, 1), 0, 1e-8);
    EXPECT_LT(result.final.chi2, 1e-6 * result.initial.chi2);
    const std::string log = fit.MakeLog(result, "doublet.fit");
    for (const double field_kG : {first_kG, second_kG})
        EXPECT_NE(log.find(Format("| %+.3e\n", field_kG)), std::string::npos);

    fit.RestorePrevious();
    EXPECT_EQ(SavedText(), before);
}

TEST_F(LineOpticsStudies, BoundsAndInequalitiesHold)
{
    BLOCK_Drift& first = Quadrupole(0);
    first.bFit.gate = 1;
    first.bFit.upper = first.quadField_kG + 0.1;
    OpticsFit().Run({}, monitor);
    EXPECT_EQ(first.quadField_kG, first.bFit.upper);

    first.bFit.gate = 0;
    BLOCK_Fit& size = *OpticsFit().GetConstraints()[0].block;
    size.constraint = BLOCK_Fit::FirstSize;
    size.operand = 2;
    size.value = 5;
    ASSERT_GT(OpticsFit().GetConstraints()[0].initial, 5);
    OpticsFit().Run({}, monitor);
    EXPECT_LT(std::hypot(size.cumulative(0, 0) * OptBeam()[0], size.cumulative(0, 1) * OptBeam()[1]), 5);
}

TEST_F(LineOpticsStudies, VoltagesAndSextupolesAreFittedToo)
{
    BLOCK_Drift &first = Quadrupole(0), &second = Quadrupole(1);
    first.voltage_kV = 1000;
    first.SetElementType(DriftMode::ElectricQuadrupole);
    second.includeSecondOrder = true;
    second.sFit.use = 1;
    BLOCK_Fit& aberration = AddConstraint(1, 1, 0.002);
    aberration.constraint = BLOCK_Fit::FirstSecondOrder;
    aberration.secondOrderCode = 122;
    TuneNewLine();

    OpticsFit fit;
    EXPECT_EQ(fit.ListParameters()[2], "#03-s  Position@006:   Q2");
    fit.Run({}, monitor);
    EXPECT_NEAR(aberration.cumulative(0, 1), 0, 1e-6);
    EXPECT_NEAR(aberration.cumulative(2, 3), 0, 1e-6);
    EXPECT_NEAR(aberration.cumulativeSecond[0](1, 1), 0.002, 1e-6);
    EXPECT_EQ(first.quadField_kG, 3);
    EXPECT_NE(second.sextField_kG, 0);
}

TEST_F(LineOpticsStudies, FewerConstraintsThanFieldsAreNotFitted)
{
    OpticsFit().GetConstraints()[1].block->active = false;
    OpticsFit fit;
    EXPECT_TRUE(fit.MakeLog(fit.Run({}, monitor), "").starts_with("Number (1) of fitting constraint blocks"));
    EXPECT_FALSE(fit.HasChangedFields());
}

TEST_F(LineOpticsStudies, EscLeavesTheBestPointSoFar)
{
    BuildSixQuadrupoles();
    ScriptedUser user;
    user.escapeAfter = 1;
    OpticsFit fit;
    const OpticsFit::Result result = fit.Run({}, *user.Watch(""));
    EXPECT_GE(result.iterations, 0);
    EXPECT_EQ(user.percents.size(), 1u);

    double squares = 0;
    for (const auto& c : fit.GetConstraints()) squares += std::pow((c.GetQuantity() - c.block->value) / c.precision, 2);
    EXPECT_NEAR(squares, result.info[1], 1e-9 * squares);
    EXPECT_LT(squares, result.info[0]);
    const std::string log = fit.MakeLog(result, "");
    EXPECT_NE(log.find("USER BREAK after 50 evaluations!"), std::string::npos);
    EXPECT_EQ(log.find("nan"), std::string::npos) << log;
}

// ---------------------------------------------------------------- plots

TEST_F(LineOpticsStudies, PlotsShowTheChosenElementsAndChangeNothing)
{
    Options().matrixComponents = 0;
    Options().matrixDimension = 1;
    Options().matrixLRow = 1;
    const std::string before = SavedText();
    const Plot matrices = MakeMatrixElementsPlot();
    ASSERT_EQ(matrices.panes.size(), 9u);
    ASSERT_EQ(Curves(matrices, 0).size(), 2u);
    EXPECT_EQ(Curves(matrices, 0)[1].legend, "X/Y  glob");
    EXPECT_EQ(Curves(matrices, 6).size(), 1u);
    EXPECT_EQ(matrices.panes[2].axes.y.title, "R/A (cm/mrad)");
    EXPECT_NEAR(Curves(matrices, 2)[0].x[1], 1.5, 1e-12);
    EXPECT_NEAR(Curves(matrices, 2)[0].y[1], 0.15, 1e-12);

    const Plot sigmas = MakeBeamSigmasPlot(BeamSet::Optimization);
    EXPECT_NEAR(Curves(sigmas, 0)[0].y[1], std::hypot(OptBeam()[0], 1.5 * OptBeam()[1]), 1e-12);

    // Behind the first drift the fragments have spread by their angles.
    const Plot envelope = MakeEnvelopePlot(SettingFragment());
    const double angle_mrad = Curves(envelope, 0)[2].y[1], x_mm = Curves(envelope, 2)[2].y[2];
    EXPECT_NEAR(x_mm, std::hypot(Curves(envelope, 2)[2].y[1], 1.5 * angle_mrad), 0.05 * x_mm);
    EXPECT_NEAR(Curves(envelope, 2)[0].x[2], 1.502, 1e-12);
    EXPECT_NEAR(Curves(envelope, 0)[2].y[2], angle_mrad, 1e-9);
    EXPECT_EQ(SavedText(), before);
}

TEST_F(LineOpticsStudies, TheEnvelopeStaysInTheLaboratoryWhenTheAxesTurn)
{
    AddBlock<BLOCK_Rotate>(BlockKind::Rotate).SetAngle(90);
    TuneNewLine();
    for (const int followsAxes : {0, 1}) {
        Options().XY_orientation = followsAxes;
        const Plot envelope = MakeEnvelopePlot(SettingFragment());
        for (const int x : {0, 2}) {    // angles and positions
            const std::vector<double>&before = Curves(envelope, x + followsAxes)[2].y,
                  &turned = Curves(envelope, x)[2].y;
            const size_t last = turned.size() - 1;
            for (const size_t k : {last - 1, last})
                EXPECT_NEAR(std::abs(turned[k]), before[last - 2], 0.03 * before[last - 2]) << followsAxes << x;
        }
    }
}

TEST_F(LineOpticsStudies, AxesTurnedByAnyAngleLeaveTheEnvelopeInTheLaboratory)
{
    AddBlock<BLOCK_Rotate>(BlockKind::Rotate).SetAngle(30);
    AddDrift(0);
    TuneNewLine();
    Options().XY_orientation = 0;
    const std::string before = SavedText();
    const Plot envelope = MakeEnvelopePlot(SettingFragment());
    EXPECT_EQ(SavedText(), before);
    for (const int pane : {0, 1, 2, 3}) {
        const std::vector<double>& edge = Curves(envelope, pane)[2].y;
        const double inFront = edge[edge.size() - 5];
        EXPECT_GT(inFront, 0.1);
        for (size_t k = edge.size() - 4; k < edge.size(); ++k)
            EXPECT_NEAR(edge[k], inFront, 0.03 * inFront) << pane << ' ' << k;
    }
}

// Ions that go forward and those that go back make two humps. The edges hold what rays hold.
TEST_F(LineOpticsStudies, TheEnvelopeOfTwoHumpsHasItsMeanInTheMiddle)
{
    for (const char* example : {"li7_two_body.kpp", "u238_fusion_fission.kpp"}) {
        SCOPED_TRACE(example);
        OpenExample(example);
        const Plot envelope = MakeEnvelopePlot(SettingFragment());
        const TransPlot_component energy(RayQuantity::Energy);    // behind the stripper
        MC_TransPlot rays(Ccalc(SettingFragment()), Options().mechanism, energy, energy);
        rays.Prepare();
        double count = 0, sum = 0, squares = 0, x, y;
        for (int i = 0; i < 10000; ++i)
            if (rays.TransportRay(x, y) > 0) ++count, sum += x, squares += x * x;
        const double mean = sum / count, sigma = std::sqrt(squares / count - mean * mean);
        const std::vector<Curve>& energies = Curves(envelope, 5);
        EXPECT_NEAR(energies[0].y[1], mean, 0.05 * sigma);
        EXPECT_NEAR(energies[1].y[1], mean - sigma, 0.05 * sigma);
        EXPECT_NEAR(energies[2].y[1], mean + sigma, 0.05 * sigma);
    }
}

// ---------------------------------------------------------------- reports

TEST_F(LineOpticsStudies, ListingsAreInTheirColumnsAndUnits)
{
    AddDrift(0).SetName("Slit");
    CreateBlock(BlockKind::FaradayCup);
    AddBlock<BLOCK_D>(BlockKind::Dipole).SetBrho(3.6);    // 1.2 T
    TuneNewLine();
    const MapReport matrices = ListMatrixElements("a.kpp");
    EXPECT_EQ(matrices.lines[5], "         #standard");
    EXPECT_TRUE(
        matrices.lines[7].starts_with("   +1.000e+00  +1.500e-01   0           0          0     0          |  "));
    EXPECT_TRUE(LineWith(matrices, "\"Slit\"").ends_with("  --- SLITS --- "));
    EXPECT_NE(LineWith(matrices, "B0 = 12.000 kG"), "");
    EXPECT_EQ(Quadrupole(0).cumulative.GetUnitsFlag(), OpticsUnits::Mm);

    const MapReport settings = ListQuadsAndDipoles("a.kpp");
    EXPECT_EQ(LineWith(settings, "Slit ").substr(48, 5), "SLITS");
    EXPECT_EQ(LineWith(settings, "3.6000*").substr(58, 8), " +12.000");
    EXPECT_EQ(settings.lines[4].find("Br-dip*"),
              settings.lines[3].find("Br-corrsp") + 1);    // the degree has two bytes
}

TEST_F(LineOpticsStudies, UpdatesTellWhatChanged)
{
    auto& drift = static_cast<BLOCK_Drift&>(*FindBlockOfKind(BlockKind::Drift, 1));
    drift.matrix(0, 1) = 1;    // the sum of the elements is 8.5 in place of 9
    auto &linked = AddBlock<BLOCK_D>(BlockKind::Dipole), &broken = AddBlock<BLOCK_D>(BlockKind::Dipole);
    linked.SetCosyFileName(SourceFolder() + "examples/sector90.cosy");
    broken.SetCosyFileName("gone.cosy");

    const MapReport blocks = RecalculateEBlocks("caption");
    EXPECT_EQ(blocks.lines[8].substr(40), "standard      == MODIFIED ==  +5.882%              ");
    EXPECT_EQ(LineWith(blocks, "Q1").substr(40, 31), "QUAD             checked       ");
    EXPECT_NE(LineWith(blocks, "Number of cosy links: 2"), "");

    const MapReport links = UploadCosyLinks("caption");
    EXPECT_EQ(LineWith(links, "gone.cosy").substr(25), "Link is broken! No file!          gone.cosy");
    EXPECT_EQ(links.lines.back(), "Number of links: 2      Number of good links: 1");
    EXPECT_NE(linked.matrix(0, 1), broken.matrix(0, 1));
}

// Behind an achromatic wedge all momenta of a nucleus meet in one place. Slits there cut the spot, not the energies; these
// are those of single rays.
TEST_F(LineOpticsStudies, TestRaysKeepTheirEnergyWhereAllMomentaMeet)
{
    const struct { int Z, N; double first_mm, last_mm, energy_MeVu; } cases[] = {
        {16, 25, 30, 24.5, 105.4}, {16, 25, 30, 24.6, 105.4}, {16, 25, 30, 30, 105.5}, {17, 27, 60, 14.5, 101.8},
        {17, 27, 30, 15, 102.2},   {17, 27, 30, 10, 102.3},   {17, 26, 30, 9.25, 107.4}, {16, 26, 30, 5, 100.1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.Z) + " through " + std::to_string(c.last_mm));
        OpenExample();
        BLOCK* const last = FindBlockByLabel("D4");
        const auto setSlit = [](BLOCK* block, double half_mm) {
            SlitLimits& slits = block->planes[0].slits;
            slits.SetSymmetricBounds(300);
            slits.SetSlits(-half_mm, half_mm, true);
        };
        setSlit(FindBlockByLabel("D2"), c.first_mm);
        setSlit(last, c.last_mm);
        const Creglage ion(c.Z, c.N);
        TestRayRequest request;
        request.ion = &ion;
        request.energyBlock = last;
        TraceTestRays(request);
        EXPECT_NEAR(request.energyThere_MeVu.mean, c.energy_MeVu, 0.6);
        EXPECT_LT(request.energyThere_MeVu.width, 1.2);

        // An RF separator asks the test rays for the times of arrival, and without slits it passes all.
        for (BLOCK_Component& plane : CreateBlock(BlockKind::RFsepar)->planes) plane.slits.SetUsed(false);
        AssignChargeSections();
        ResultColumns().InitTable();
        RecalculateOptics();
        Ccalc record(ion);
        TransmitNucleus(record, {.store = true, .keepAllRates = true});
        EXPECT_NEAR(record.Get(ColRate) / CalcRateAfterBlock(record, last, true), 1, 1e-3);
    }
}
