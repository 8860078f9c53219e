#include "utilities/foil/foildlg.h"
#include "utilities/foil/foilfile.h"
#include "utilities/foil/foilplots.h"
#include "utilities/tooltest.h"

#include <numbers>

using std::numbers::pi;

struct Foil : ToolTest {
    Foil() { RememberedFoilSettings() = {}; }

    FoilResults LosePower(double power_Wcm2)
    {
        setup.projectile.SetIntensity(setup.projectile.GetIntensity() * power_Wcm2 / EvaluateFoil(setup)->lostPower,
                                      IntensityUnit::pnA);
        return *EvaluateFoil(setup);
    }
    void Pulse(double length_s, double rate_Hz)
    {
        s.FluxStructure = length_s > 0 ? FoilSettings::Pulsed : FoilSettings::Stationary;
        s.PulseDuration = length_s;
        s.RepetitionFrequency = rate_Hz;
    }

    FoilSetup setup{{18, 22, 18, 10, 1000, IntensityUnit::pnA}, Compound(6, 0.02, ThicknessUnit::MgCm2),
                    BEAM(1, 1, 1, 1, 0, 0), {}};
    FoilSettings& s = setup.settings;
};

TEST_F(Foil, CurrentDensityOfEachShape)
{
    setup.beam = BEAM(2, 0, 0.5, 0, 0, 0);    // 1 puA
    const double expected[] = {1 / (2 * pi * 0.01), 1 / (pi * 0.01), 1 / 0.04};
    for (s.BeamShape = 0; s.BeamShape < 3; ++s.BeamShape)
        EXPECT_NEAR(EvaluateFoil(setup)->current_puAcm2 / expected[s.BeamShape], 1, 0.01) << s.BeamShape;
    EXPECT_NEAR(SigmaFromArea(1, 90), std::sqrt(100 / pi / (2 * std::log(10))), 0.01);
    EXPECT_EQ(SigmaFromArea(1, 99.95), 0);
}

TEST_F(Foil, RotationAndPulsesReduceTheTimeInTheBeam)
{
    const double passage = 2 / (2 * pi * 200);    // share of the circle that a spot of 2 mm covers
    const double expected[] = {1, 0.05, passage, 0.05 * passage};
    for (s.FluxStructure = 0; s.FluxStructure < 4; ++s.FluxStructure)
        EXPECT_NEAR(ReducePulseStructure(s, 2).onRatio / expected[s.FluxStructure], 1, 1e-9);
    s.FluxStructure = FoilSettings::Rotating;
    s.RotationTargetFrequency = 0;
    EXPECT_EQ(BuildPulseSchedule(*EvaluateFoil(setup), 1).range_s, 0);
    EXPECT_FALSE(SimulateFoil(setup, *EvaluateFoil(setup), monitor));
}

TEST_F(Foil, DamageByHand)
{
    // a = 1.344e-9 cm, e = 7975, s = 5.633e-4, S = 1.138e-16 eV cm2; 1 puA is 6.24e12 ions a second
    EXPECT_NEAR(DisplacementCrossSection(setup.projectile, Celement(setup.foil), 25) / 2.276e-18, 1, 0.005);
    const FoilResults r = *EvaluateFoil(setup);
    const double rate = 6.2415e12 / (2 * pi * 0.01) * 2.276e-18;
    const double lifetime = 50 * std::exp(-0.07 * 18) * std::pow(rate, -1.25) * std::exp(-870 / r.temperature_K);
    EXPECT_NEAR(r.damageLifetime_s / lifetime, 1, 0.02);
}

TEST_F(Foil, ThinFoilReachesStefanBoltzmannInEveryPulse)
{
    Pulse(0.5, 1);
    const FoilHistory history = *SimulateFoil(setup, LosePower(100), monitor);
    const double expected = std::pow(100 / (2 * 0.8 * 5.67e-12) + std::pow(293, 4), 0.25);
    std::vector<double> hottest(static_cast<int>(history.stop_s));
    ASSERT_GT(hottest.size(), 5u);
    for (int i = 0; history.temperature.x[i] < hottest.size() - 0.1; ++i) {
        double& ofPulse = hottest[static_cast<int>(history.temperature.x[i])];
        ofPulse = std::max(ofPulse, history.temperature.y[i]);
    }
    for (const double T : hottest) EXPECT_NEAR(T / expected, 1, 0.005);
    EXPECT_EQ(history.lifetime_s, -1);
}

// Backward Euler, with steps that grow from each edge of a pulse.
struct StiffFoil {
    void Step(double h, bool on)
    {
        const double c = FoilHeatCapacity({}, T), k = 2 * 0.8 * 5.67e-12 / m, before = T;
        for (int i = 0; i < 4; ++i) {
            const double balance = (on ? power / m0 : 0) - k * (T * T * T * T - 293. * 293 * 293 * 293);
            T -= (c * (T - before) - h * balance) / (c + 4 * h * k * T * T * T);
        }
        m -= h * 8.12e10 * std::exp(-83500 / T) / std::sqrt(T);
    }
    void RunTo(double end)
    {
        while (time < end) {
            const double start = pulses / rate, edge = length == 0 ? 1e99 : on ? start + length : start + 1 / rate;
            const double next = std::min({time + 1e-8 + 0.002 * (time - lastEdge), end, edge});
            Step(next - time, on);
            if ((time = next) < edge) continue;
            lastEdge = edge;
            pulses += on = !on;
        }
    }
    double power, length, rate, time, m0 = 2e-5, m = m0, T = 293, lastEdge = time;
    int pulses = 0;
    bool on = true;
};

TEST_F(Foil, TemperatureFollowsAStiffIntegrator)
{
    s.PlotMode = 0;
    for (const double power : {0.005, 1., 30., 400.})
        for (const auto& [length, rate] : {std::pair{0., 1.}, {1e-4, 100}, {0.01, 5}, {0.5, 1}}) {
            SCOPED_TRACE(Format("%g W/cm2, %g s", power, length));
            Pulse(length, rate);
            const FoilHistory history = *SimulateFoil(setup, LosePower(power), monitor);
            EXPECT_GE(history.temperatures.low, 293);
            StiffFoil stiff{power, length, rate, history.start_s};
            for (int i = 0; i < history.temperature.GetCount(); ++i) {
                stiff.RunTo(history.temperature.x[i]);
                ASSERT_NEAR(history.temperature.y[i] / stiff.T, 1, 0.01) << stiff.time;
            }
        }
}

TEST_F(Foil, HotFoilSublimates)
{
    Pulse(0.5, 1);
    const FoilResults results = LosePower(900);
    const FoilHistory history = *SimulateFoil(setup, results, monitor);
    ASSERT_GT(history.lifetime_s, 0);
    StiffFoil stiff{900, 0.5, 1, history.start_s};
    stiff.RunTo(history.lifetime_s);
    EXPECT_NEAR(stiff.m / stiff.m0, 0.5, 0.005);
    EXPECT_EQ(MakePulsedSublimationPlot(setup, results, history).panes[1].xMarker.centre, history.lifetime_s);

    // By [2] the time is the integral over the thickness, which is 1 / 2 of the foil at the end.
    const double d_cm = 2e-5 / setup.foil.GetDensity();
    double expected = 0;
    for (double x = 0.5005; x < 1; x += 0.001) {
        const double T = std::pow(1.7 * 300 * x * x / (2 * 0.8 * 5.67e-12), 0.25);
        expected += 0.001 * d_cm * std::sqrt(T) * std::exp(83500 / T) / 7.83e10;
    }
    EXPECT_NEAR(StationarySublimationLifetime(s, setup.foil, 300, 4096) / expected, 1, 0.02);
    s.Alpha2 = 0;
    EXPECT_EQ(StationarySublimationLifetime(s, setup.foil, 300), -2);
}

TEST_F(Foil, DamagePlotAddsABeamThatIsNoReference)
{
    Pulse(0.1, 5);
    EXPECT_EQ(CurvesOf(MakeRadiationDamagePlot(setup, *EvaluateFoil(setup))).size(), 5u);
    setup.projectile.Set(6, 6);
    const Plot plot = MakeRadiationDamagePlot(setup, *EvaluateFoil(setup));
    ASSERT_EQ(CurvesOf(plot).size(), 6u);
    EXPECT_EQ(CurvesOf(plot)[5].weight, 2);
}

TEST_F(Foil, FileComesBackOrChangesNothing)
{
    const std::string path = Paths().filesDir + "/a.foil";
    s = {3, 2, 1, 4, false, 0.002, 7, 11, 3, 0.5, 30, 40, 800, 45, -0.05, 1e10, 2e10, 0.7, 2.5, 400, 95};
    ASSERT_TRUE(WriteFoilFile(path, setup));
    FoilSetup read;
    ASSERT_EQ(ReadFoilFile(path, read), "");
    WriteFoilFile(path + "2", read);
    EXPECT_EQ(ReadWholeFile(path + "2"), ReadWholeFile(path));
    EXPECT_NEAR(EvaluateFoil(read)->damageLifetime_s / EvaluateFoil(setup)->damageLifetime_s, 1, 1e-4);

    EXPECT_EQ(ReadFoilFile(Write("b.foil", "[Sublimation2]\nalpha=1e11\n[Projectile]\nZ=6\nN=6"), read), "");
    EXPECT_EQ(read.settings.Alpha2, 1e11);
    EXPECT_EQ(read.settings.Alpha1, 2e10);
    EXPECT_EQ(read.projectile.GetQ(), 6);
    for (const char* bad :
         {"[BeamShapes]\nSelect=5", "[Sublimation1]\nSelect=-1", "[Projectile]\nZ=0", "[Projectile]\nQ=7"}) {
        const std::string fault = ReadFoilFile(Write("c.foil", std::string("[BeamVector]\nX=9\n") + bad), read);
        EXPECT_EQ(fault.substr(0, fault.find(']')), std::string(bad, std::strchr(bad, ']')));
        EXPECT_EQ(read.beam[0], 1);
    }
    EXPECT_EQ(ReadFoilFile(ProgramFolder() + "files/u238_carbon.foil", read), "");
}

TEST_F(Foil, DialogFollowsItsCells)
{
    using D = TFoilLifeTimeDlg;
    D dialog(host);
    Press(dialog, D::UseK1Function);
    Type(dialog, D::K1, "30");
    Press(dialog, D::UseK1Function);
    EXPECT_EQ(dialog.Text(D::K1), "12.3");    // 50 exp(-0.07 x 20)
    Press(dialog, D::UseK1Function);
    EXPECT_EQ(dialog.Text(D::K1), "30");
    Type(dialog, D::Epsilon, "1.5");
    EXPECT_EQ(RememberedFoilSettings().epsilon, 1);

    user.names = {Write("dark.foil", "[Projectile]\nIntensity=0"), Paths().filesDir + "/none.foil"};
    EXPECT_NE(dialog.Text(D::Temperature), "");
    Press(dialog, D::Open);
    EXPECT_EQ(dialog.Text(D::Temperature), "");
    Press(dialog, D::Open);
    EXPECT_EQ(user.heard, std::vector<std::string>{"Can't open Stripper Foil File! | none.foil"});
    EXPECT_EQ(dialog.Text(D::FileName), "dark.foil");
}

TEST_F(Foil, SpotWithoutSizeLeavesNoResults)
{
    using D = TFoilLifeTimeDlg;
    D dialog(host);
    NextDialog<TFluxSigmaDlg>([](TFluxSigmaDlg& flux) {
        Type(flux, TFluxSigmaDlg::Percent, "4.9");
        Press(flux, Dialog::Ok);
    });
    Press(dialog, D::RadiusFromArea);
    EXPECT_EQ(dialog.Text(D::SpotHeight), "0");
    EXPECT_EQ(dialog.Text(D::DamageSeconds), "");
    EXPECT_FALSE(dialog.Control(D::PlotDamage)->isEnabled());
}
