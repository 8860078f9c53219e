/*
 * Tests the charge states of ions behind matter: several models, a numerical model for
 * relativistic ions, layers of given thickness, random samples, and the cross sections behind the
 * equilibrium thickness. A calculation returns the mean charge and leaves the fractions in the
 * shared ChargeDistribution, indexed by the number of electrons left on the ion. The next
 * calculation overwrites them, so a test has to read or copy them first. The model and its
 * settings are taken from the shared options.
 */
#include "nucdata/matter/chargestates.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numeric>

#include <unistd.h>

#include "matteroptions.h"
#include "nucdata/compound.h"
#include "nucdata/matter/chargeexchange.h"
#include "nucdata/matter/equilibriumthickness.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "programfiles.h"

using ChargeStatesTest = MatterTest;

// The published formulas worked out by a separate script: mean charge, most frequent charge and its fraction.
TEST_F(ChargeStatesTest, Models)
{
    const struct {
        const char* name;
        int model, Z;
        double E;
        int Zt;
        bool gas;
        double mean;
        int charge;
        double fraction;
    } cases[] = {{"Winger", 0, 36, 25, 6, false, 34.9165, 35, 0.56685},
                 {"Winger", 0, 92, 40, 79, false, 79.9036, 80, 0.19466},
                 {"Winger", 0, 20, 5, 4, false, 18.5304, 19, 0.43105},
                 {"Leon", 1, 36, 25, 6, false, 35.2989, 35, 0.63287},
                 {"Leon", 1, 54, 10, 13, false, 43.6719, 44, 0.22052},
                 {"Shima", 2, 92, 40, 79, false, 83.2518, 83, 0.22106},
                 {"Shima", 2, 20, 5, 4, false, 18.3251, 18, 0.46557},
                 {"Schiwietz", 5, 54, 10, 13, false, 44.1994, 44, 0.23129},
                 {"Schiwietz, gas", 5, 54, 10, 13, true, 42.3271, 42, 0.22382}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.name << ", Z " << c.Z);
        Options().chargeModel = c.model;
        Compound target(c.Zt);
        if (c.gas) target.SetGas();
        EXPECT_NEAR(CalcChargeStateDistribution(Celement(c.Z, c.Z), c.E, target), c.mean, 1e-3);
        // The index counts electrons: krypton with charge 35 is at 36 - 35 = 1.
        EXPECT_NEAR(ChargeDistribution()[c.Z - c.charge], c.fraction, 1e-4);
    }
}

// Faster ions have fewer electrons, in hydrogen too.
TEST_F(ChargeStatesTest, MeanChargeGrowsWithEnergy)
{
    for (const int model : {0, 1, 3, 5}) {
        Options().chargeModel = model;
        for (const int Zt : {1, 2, 3, 4, 6, 13, 29, 79}) {
            for (const int Z : {6, 36, 54, 82, 92}) {
                double highest = 0;
                for (double E = 1; E < 3000; E *= 1.1) {
                    const double mean = CalcChargeStateDistribution(Celement(Z, Z), E, Compound(Zt));
                    // Compared with the highest mean so far, not the last one, so that many small
                    // drops cannot add up unseen. The allowance is 2 % of Z, 1.84 charges for
                    // uranium.
                    ASSERT_GT(mean, highest - 0.02 * Z)
                        << "model " << model << ", Z " << Z << " in " << Zt << " at " << E;
                    highest = std::max(mean, highest);
                }
                // Near 3000 MeV/u the ion must be almost bare, which also rules out a curve that
                // stays flat.
                EXPECT_GT(highest, 0.97 * Z);
            }
        }
    }
}

// Fast krypton is nearly bare, in light targets too, and its distribution does not widen again.
TEST_F(ChargeStatesTest, FastIonsAreBare)
{
    for (const int Zt : {1, 2, 4, 6, 13}) {
        double width;
        // The call fills the width through its last argument and the fractions as a side effect.
        // Entry 0 is the bare ion.
        CalcMeanChargeAndWidth(Celement(36, 50), 300, Compound(Zt), width);
        EXPECT_GT(ChargeDistribution()[0], 0.92) << Zt;
        EXPECT_LT(width, 0.4) << Zt;
    }
}

// Every ion behind every element at every energy has charge states that add up to 1.
TEST_F(ChargeStatesTest, AlwaysADistribution)
{
    Options().minZGlobal = 1;
    for (int mode = 0; mode < 2; ++mode) {
        Options().globalEquilibriumMode = mode;
        for (int model = 0; model < 6; ++model) {
            Options().chargeModel = model;
            // Goes beyond real elements on purpose, up to Z 200, to reach the edges of tables and
            // arrays.
            for (const int Z : {1, 2, 3, 10, 28, 29, 54, 92, 97, 118, 200}) {
                for (const int Zt : {1, 6, 29, 92, 100}) {
                    const Compound target(Zt, 10, ThicknessUnit::MgCm2);
                    // Steps of a factor 7 cover almost 14 orders of magnitude with 17 energies.
                    for (double E = 1e-9; E < 6e4; E *= 7) {
                        double width;
                        const double mean = CalcMeanChargeAndWidth(Celement(Z, Z), E, target, width);
                        const ChargeFractions& F = ChargeDistribution();
                        const double sum = std::accumulate(F.begin(), F.end(), 0.);
                        // One condition for everything, so that a failure prints all the numbers
                        // together. Mean and width must stay within 0 and Z, and no fraction may
                        // be negative.
                        ASSERT_TRUE(std::fabs(sum - 1) < 1e-9 && *std::min_element(F.begin(), F.end()) >= 0 &&
                                    mean > 0 && mean <= Z && width >= 0 && width <= Z)
                            << "model " << model << ", Z " << Z << " in " << Zt << " at " << E << ": mean " << mean
                            << ", width " << width << ", sum " << sum;
                    }
                }
            }
        }
    }
}

TEST_F(ChargeStatesTest, NeutralAndStoppedIons)
{
    const Compound carbon(6);
    // Fills the shared distribution first, so that the zeros after the neutron show that old
    // fractions were cleared.
    CalcChargeStateDistribution(Celement(18, 22), 1, carbon);
    EXPECT_EQ(CalcChargeStateDistribution(Celement(0, 1, -1, false), 100, carbon), 0);
    EXPECT_EQ(std::accumulate(ChargeDistribution().begin(), ChargeDistribution().end(), 0.), 0);
    EXPECT_EQ(CalcChargeStateDistribution(Celement(18, 22), 0, carbon), 0);
    // For a stopped ion the returned mean is 0, yet the whole distribution sits at 17 electrons,
    // which is charge 1 for argon.
    EXPECT_EQ(ChargeDistribution()[17], 1);

    // from an ion source
    EXPECT_NEAR(SetLowestChargeDistribution(Celement(3, 4)), (1 + 2 * 0.1) / 1.1, 1e-12);
    // Charge 1 has the weight 1 and charge 2 the weight 0.1. Divided by their sum 1.1, this gives
    // lithium the mean 1.2 / 1.1 = 1.09 and no bare ions.
    EXPECT_EQ(ChargeDistribution()[0], 0);
    EXPECT_NEAR(ChargeDistribution()[2], 1 / 1.1, 1e-12);
}

// Relativistic ions, worked out independently.
TEST_F(ChargeStatesTest, Global)
{
    const struct {
        int Z, Zt;
        double E, thickness, bare, oneElectron, mean, equilibriumThickness;
    } cases[] = {{92, 29, 962, 0, 0.865, 0.129, 91.86, 170},
                 {92, 13, 300, 10, 0.761, 0.219, 91.74, 185},
                 {54, 6, 200, 0, 0.835, 0.157, 53.83, 98.9},
                 {36, 13, 70, 0, 0.739, 0.232, 35.71, 9.59}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "Z " << c.Z << " in " << c.Zt);
        // Room for 0 to 27 electrons. More than that are not followed by this model.
        double F[28] = {}, out[4];
        // Thickness 0 in the table asks for equilibrium; otherwise the ions pass a layer of that
        // thickness, and the last two arguments change with it.
        const bool layer = c.thickness > 0;
        ASSERT_EQ(GlobalExtern(F, out, 1, 2.5 * c.Z, c.Z, ElementWeights[c.Zt], c.Zt, c.thickness, c.E, layer ? 777 : 0,
                               layer ? 1 : 3),
                  1);
        EXPECT_NEAR(F[0], c.bare, 0.001);
        EXPECT_NEAR(F[1], c.oneElectron, 0.001);
        EXPECT_NEAR(out[0], c.mean, 0.006);
        // The equilibrium thickness gets a relative tolerance of 0.5 %, since the cases run from
        // 9.59 to 185.
        EXPECT_NEAR(out[2], c.equilibriumThickness, 0.005 * c.equilibriumThickness);
    }
    double F[28] = {}, out[4];
    // Without energy there is no solution, which the return value -1 tells instead of 1.
    EXPECT_EQ(GlobalExtern(F, out, 1, 238, 92, 27, 13, 0, 0, 0, 3), -1);
}

TEST_F(ChargeStatesTest, GlobalTakesOverFromTheSlowModel)
{
    const Compound aluminium(13);
    const Celement uranium(92, 146), nickel(28, 30);
    // Sets the model on every call, so two calls in one comparison do not depend on which runs
    // first.
    const auto mean = [&](const Celement& ion, int model, double E) {
        Options().chargeModel = model;
        return CalcChargeStateDistribution(ion, E, aluminium);
    };
    // Nickel is too light for the takeover, so model 3 gives exactly the result of model 0.
    EXPECT_EQ(mean(nickel, 3, 200), mean(nickel, 0, 200));
    // Model 3 starts from model 0, and model 4 from model 1. Just above 30 MeV/u the change has
    // hardly begun, so they must still agree, and nothing may jump at 70 either.
    EXPECT_NEAR(mean(uranium, 3, 30.01), mean(uranium, 0, 30.01), 0.1);
    EXPECT_NEAR(mean(uranium, 4, 30.01), mean(uranium, 1, 30.01), 0.1);
    EXPECT_NEAR(mean(uranium, 3, 69.99), mean(uranium, 3, 70.2), 0.05);

    // A new setting counts at once.
    const double before = mean(uranium, 3, 50);
    Options().UB_Global = 51;
    EXPECT_GT(std::fabs(mean(uranium, 3, 50) - before), 0.1);
    Options().G_LeonP = 12;  // outside of what makes sense
    EXPECT_GT(mean(uranium, 1, 50), 75);
    // The calculation itself has put the option back to its default of 0.477. The value 0.6 below
    // is accepted and lowers the mean.
    EXPECT_EQ(Options().G_LeonP, 0.477);
    Options().G_LeonP = 0.6;
    EXPECT_LT(mean(uranium, 1, 50), 75);
}

// Behind a layer of given thickness: two halves are the whole, and a thick one forgets what came in.
TEST_F(ChargeStatesTest, CarriedThroughLayers)
{
    Options().chargeModel = 3;
    // With this mode the thickness of the target counts.
    Options().globalEquilibriumMode = 1;
    const Celement uranium(92, 146);
    const Compound whole(13, 20, ThicknessUnit::MgCm2), half(13, 10, ThicknessUnit::MgCm2),
        thick(13, 5000, ThicknessUnit::MgCm2), none(13, 0, ThicknessUnit::MgCm2);
    // The last case, 27 electrons, starts in the highest entry that is followed.
    for (const int electrons : {0, 3, 27}) {
        SCOPED_TRACE(electrons);
        const ChargeFractions before = OneCharge(uranium, 92 - electrons);
        CalcChargeStateDistribution(uranium, 300, half, before);
        // The result of the first half is passed in while the same shared distribution receives
        // the output, so the input must be read before it is overwritten.
        CalcChargeStateDistribution(uranium, 300, half, ChargeDistribution());
        // A copy, because the run through the whole layer replaces the shared fractions.
        const ChargeFractions twice = ChargeDistribution();
        CalcChargeStateDistribution(uranium, 300, whole, before);
        for (int i = 0; i < 28; ++i) EXPECT_NEAR(ChargeDistribution()[i], twice[i], 1e-6) << i;

        // No matter, no change: the charge comes out exactly as it went in.
        EXPECT_EQ(CalcChargeStateDistribution(uranium, 300, none, before), 92 - electrons);
        // The flag asks for equilibrium whatever the thickness. At 5000 mg/cm2 the ions must reach
        // the same mean from any starting charge.
        const double equilibrium = CalcChargeStateDistribution(uranium, 300, thick, true);
        EXPECT_NEAR(CalcChargeStateDistribution(uranium, 300, thick, before), equilibrium, 1e-6);

        // Made at all depths, ions have the mean of what many thin slices leave.
        ChargeFractions sum{};
        constexpr int slices = 500;
        for (int k = 0; k < slices; ++k) {
            // Each slice is represented by its middle: 500 slices of 20 mg/cm2 give depths from
            // 0.02 to 19.98, and each adds 1/500 to the average.
            CalcChargeStateDistribution(uranium, 300, Compound(13, 20 * (k + 0.5) / slices, ThicknessUnit::MgCm2), before);
            for (int i = 0; i < 28; ++i) sum[i] += ChargeDistribution()[i] / slices;
        }
        CalcChargeStateDistribution(uranium, 300, whole, before, StartInLayer::AnyDepth);
        for (int i = 0; i < 28; ++i) EXPECT_NEAR(ChargeDistribution()[i], sum[i], 1e-4) << i;
    }
    // The calculations above must not leave the option changed, even those that ask for
    // equilibrium.
    EXPECT_EQ(Options().globalEquilibriumMode, 1);
    // With no thickness the sample is not random; it returns the incoming charge.
    for (int q : {92, 90, 89}) EXPECT_EQ(SampleChargeState(uranium, 300, none, q), q);
}

TEST_F(ChargeStatesTest, SamplesFollowTheDistribution)
{
    const Compound aluminium(13);
    const Celement xenon(54, 78);
    double width, sum = 0, squares = 0;
    const double mean = CalcMeanChargeAndWidth(xenon, 20, aluminium, width);
    // With 4000 samples the mean scatters by about 1/63 of the width, well inside the tolerance
    // below.
    constexpr int count = 4000;
    for (int i = 0; i < count; ++i) {
        const int q = SampleChargeState(xenon, 20, aluminium, 54);
        sum += q;
        // Deviations are taken from the calculated mean, not from the mean of the samples, as the
        // width is compared with the calculated one.
        squares += (q - mean) * (q - mean);
    }
    // The formula of the mean and the mean of its distribution differ a little.
    EXPECT_NEAR(sum / count, mean, 0.1);
    EXPECT_NEAR(std::sqrt(squares / count), width, 0.05);
}

// ---- capture and loss of electrons ----

TEST_F(ChargeStatesTest, CrossSections)
{
    // worked out by a separate script
    EXPECT_NEAR(CaptureCrossSection(12.7, 54, 12.7, 1, 1, 50) / 5.726178e-23, 1, 1e-6);
    EXPECT_NEAR(CaptureCrossSection(78.7, 92, 78.7, 1, 2, 400) / 1.513011e-21, 1, 1e-6);
    // The sum over the shell is twice the single cross section, hence the factor 2.
    EXPECT_NEAR(CaptureShellSum(5.7, 36, 5.7, 1, 1, 1, 1, 10) / (2 * 1.968070e-23), 1, 1e-6);
    // The faster the ion, the more target electrons act as free: all 6 of carbon at 200 MeV/u, 11
    // of 13 in aluminium at 100, and none at very low energy.
    EXPECT_EQ(QuasiFreeElectrons(6, 200), 6);
    EXPECT_EQ(QuasiFreeElectrons(13, 100), 11);
    EXPECT_EQ(QuasiFreeElectrons(79, 100), 19);
    EXPECT_EQ(QuasiFreeElectrons(13, 0.01), 0);

    // The table has no value at 0.1 or above 95, and the caller gets NoValue there.
    EXPECT_EQ(LossFunctionTable(0.1), NoValue);
    EXPECT_EQ(LossFunctionTable(95.1), NoValue);
    // Linear interpolation, a quarter of the way between two neighbouring entries: 0.04118 + 0.25
    // * 0.02174 = 0.046615.
    EXPECT_NEAR(LossFunctionTable(0.105), 0.04118 + 0.25 * (0.06292 - 0.04118), 1e-9);
    // At 1 and 10 a tiny step must not make a jump; at 95 the table has to meet the asymptotic
    // formula.
    for (const double u : {1., 10.}) EXPECT_NEAR(LossFunctionTable(u), LossFunctionTable(u * 1.000001), 1e-5);
    EXPECT_NEAR(LossFunctionTable(95), LossFunctionAsymptotic(95), 1e-6);

    // never negative, and no jump where the relativistic correction loses its meaning
    for (const int Z : {1, 36, 92}) {
        double before = ElectronLossCrossSection(Z, 13, 0.01);
        for (double E = 0.01; E < 50000; E *= 1.01) {
            const double now = ElectronLossCrossSection(Z, 13, E);
            ASSERT_GT(now, 0) << Z << " at " << E;
            // The energy grows by 1 % a step, so a change of 6 % would be a jump and not the slope
            // of the curve.
            ASSERT_NEAR(now / before, 1, 0.06) << Z << " at " << E;
            before = now;
        }
    }
}

TEST_F(ChargeStatesTest, EquilibriumThickness)
{
    const std::string programDir = Paths().programDir;
    // The process number in the name keeps test runs at the same time out of each other's files.
    const auto directory = std::filesystem::temp_directory_path() / ("kova-charge-data-" + std::to_string(getpid()));
    std::filesystem::create_directories(directory / "charge_data");
    Paths().programDir = directory.string() + "/";
    // The stream closes at the end of the statement, so the text is on disk before the next read.
    // Each call replaces the former content.
    const auto write = [&](const char* text) { std::ofstream(directory / "charge_data/x13.data") << text; };

    const Compound aluminium(13);
    const Celement xenon(54, 78);
    double sum = 0;
    // Makes sure that no file is there, so that the first result is -1 and the thickness below is
    // the one without data.
    std::filesystem::remove(directory / "charge_data/x13.data");
    EXPECT_EQ(ReadChargeDataFile(54, 13, 50, &sum), -1);
    const double withoutFile = GetEquilibriumThickness(1, xenon, 50, aluminium);
    write("");
    // The negative codes tell the faults apart: -1 no file, -2 an empty one, -3 no shells, -4
    // fewer lines than the number of shells announces.
    EXPECT_EQ(ReadChargeDataFile(54, 13, 50, &sum), -2);
    write("0\n");
    EXPECT_EQ(ReadChargeDataFile(54, 13, 50, &sum), -3);
    write("2\nK shell\n12.7\n12.7\n1\n1\n1\n1\nL shell\n8.85\n");
    EXPECT_EQ(ReadChargeDataFile(54, 13, 50, &sum), -4);
    // A damaged file must count as none at all, rather than lend half of its shells.
    EXPECT_EQ(GetEquilibriumThickness(1, xenon, 50, aluminium), withoutFile);
    write("1\nK shell\n12.7\n12.7\n1\n1\n1\n1\n");
    EXPECT_EQ(ReadChargeDataFile(54, 13, 50, &sum), 1);
    // One K shell with 12.7 gives twice the capture cross section checked in the test before.
    EXPECT_NEAR(sum / (2 * 5.726178e-23), 1, 1e-6);
    // With capture from the file the charges settle sooner, so the layer needed is thinner.
    EXPECT_LT(GetEquilibriumThickness(1, xenon, 50, aluminium), withoutFile);
    std::filesystem::remove_all(directory);

    Paths().programDir = ProgramFolder();
    // Reads the real data for target elements 1 to 100; the folder set for the earlier steps is
    // already deleted.
    for (int Z = 1; Z <= 100; ++Z) EXPECT_EQ(ReadChargeDataFile(54, Z, 50, &sum), 1) << Z;
    Paths().programDir = programDir;

    // The same 9.59 that the numerical model gives for Z 36 in aluminium at 70 MeV/u.
    EXPECT_NEAR(GetEquilibriumThickness(0, Celement(36, 48), 70, aluminium), 9.59, 0.05);
    EXPECT_EQ(GetEquilibriumThickness(2, xenon, 100, aluminium), GetEquilibriumThickness(0, xenon, 100, aluminium));
    // Method 0 has no answer for helium or at 30 MeV/u, and method 1 none at 1 MeV/u.
    EXPECT_EQ(GetEquilibriumThickness(0, Celement(2, 2), 100, aluminium), NoValue);
    EXPECT_EQ(GetEquilibriumThickness(0, xenon, 30, aluminium), NoValue);
    EXPECT_EQ(GetEquilibriumThickness(1, xenon, 1, aluminium), NoValue);
}
