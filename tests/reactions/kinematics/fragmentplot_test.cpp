/*
 * Draws fission events by Monte Carlo and compares their spread, limits and accepted share with
 * results from kinematics and geometry. The fixture holds the settings, Fission supplies a
 * reaction with excited fragments, and Draw runs the events and returns mean and width of both
 * plot coordinates. Settings therefore have to be complete before Draw is called. The last two
 * tests draw no events: they check the energies over all charge splits and the spontaneous fission
 * of one nucleus.
 */
#include "reactions/kinematics/fragmentplot.h"

#include "nucdata/kinematics.h"
#include "numerics/rayrandom.h"
#include "reactions/fragmentwidth.h"
#include "reactions/kinematics/fragmentpair.h"
#include "scripteduser.h"
#include "testexperiment.h"

#include <random>

namespace {

using M = MonteCarloFissionSettings;

// Keeps running sums instead of samples. The count is a double so that the divisions are not
// integer ones; with no samples, Mean and Sigma are NaN.
struct Spread {
    void Add(double x) { ++count, sum += x, squares += x * x; }
    double Mean() const { return sum / count; }
    double Sigma() const { return std::sqrt(squares / count - Mean() * Mean()); }
    double count = 0, sum = 0, squares = 0;
};

struct FragmentPlot : TestExperiment {
    // The fixed seed makes the events repeat from run to run, so the statistical tolerances either
    // hold or fail for good.
    FragmentPlot() { SeedRays(5), settings.status = 1; }

    // 236U splits into 140Xe and 96Sr; the charges 54 + 38 = 92 and neutrons 86 + 58 = 144 have to
    // add up. The heavy fragment gets 18 MeV, a number the broadening test uses again.
    static ReactionCinematique Fission(double energy_MeVu)
    {
        ReactionCinematique r(energy_MeVu, {92, 144}, 20, Celement(4, 5), 0, {54, 86}, 0, {38, 58}, 0, true);
        ExciteFragments(r, {18, 14});
        return r;
    }
    // A negative return value means that the event was not accepted, and it is left out. The count
    // divided by Tries is thus the accepted share.
    std::pair<Spread, Spread> Draw(const ReactionCinematique& r, const Compound* target = nullptr)
    {
        MonteCarloFissionPlot events(r, settings, r.beamEnergy, target);
        Spread first, second;
        for (int i = 0; i < Tries; ++i)
            if (double x, y; events.FillAngularPlot(x, y) >= 0) first.Add(x), second.Add(y);
        return {first, second};
    }
    // For a share of 0.6 the statistical error is sqrt(0.6 x 0.4 / 20000) = 0.0035, which fits the
    // tolerance of 0.01 used below.
    static constexpr int Tries = 20000;
    M settings;
};

}

TEST_F(FragmentPlot, FragmentsLieOnTheEllipse)
{
    const ReactionCinematique r = Fission(500);
    settings.plotKind = M::EA;
    MonteCarloFissionPlot events(r, settings, 500);
    // The motion of the fissioning nucleus, needed to transform each fragment back into its frame.
    const double gamma = 1 + r.a.GetKineticEnergy() / r.a.GetRestEnergy(), beta = std::sqrt(1 - 1 / gamma / gamma);
    const double m = r.c.GetRestEnergy(), pCm = r.cmC.GetMomentum();
    Spread cosine;
    for (int i = 0; i < Tries; ++i) {
        double energy, angle_mrad;
        ASSERT_GE(events.FillAngularPlot(energy, angle_mrad), 0);
        // The plot gives energy per mass unit, so it is multiplied by the mass before the rest
        // energy is added.
        const double E = m + energy * r.c.GetMass(), p = std::sqrt(E * E - m * m);
        // The Lorentz transformation along the beam. The transverse part stays as it is, so both
        // together must give the fixed momentum of a two-body decay.
        const double along = gamma * (p * std::cos(angle_mrad / 1000) - beta * E);
        ASSERT_NEAR(std::hypot(along, p * std::sin(angle_mrad / 1000)) / pCm, 1, 1e-7);
        cosine.Add(along / pCm);
    }
    EXPECT_NEAR(cosine.Mean(), 0, 0.015);
    // Isotropic emission is even in the cosine from -1 to 1, which has the width 1/sqrt(3) =
    // 0.577.
    EXPECT_NEAR(cosine.Sigma(), 1 / std::sqrt(3.), 0.007);
}

TEST_F(FragmentPlot, BroadeningIsThatOfKicksInTheOwnFrame)
{
    for (const double beam : {1., 500.}) {
        ReactionCinematique r = Fission(beam);
        const EmissionBroadening told = GetEmissionBroadening(r);
        const Celement& final = r.GetFinalFragment(0).nucleus;
        // The 18 has to equal the excitation that Fission gives to the first fragment.
        const double sigma = ThermalMomentumWidth(r.c, final, 18), m = final.GetNuclearMass() * MassUnit_MeV;
        // The frame is that of a fragment emitted at 90 degrees in the centre of mass.
        const double gamma = GammaFromEnergy(r.LabEnergy(90, 0)), beta = BetaFromEnergy(r.LabEnergy(90, 0));
        // A generator of its own, so that the expected widths do not depend on the rays under
        // test.
        std::mt19937 engine(1);
        std::normal_distribution<double> kick(0, sigma);
        Spread energy, angle;
        for (int i = 0; i < Tries; ++i) {
            const double px = kick(engine), py = kick(engine), pz = kick(engine);
            const double E = std::hypot(m, std::hypot(px, py, pz));
            // Boosts the kicked fragment along z into the laboratory and takes its kinetic energy
            // per mass unit.
            energy.Add((gamma * (E + beta * pz) - m) / final.GetNuclearMass());
            angle.Add(1000 * std::atan2(px, gamma * (pz + beta * E)));
        }
        EXPECT_NEAR(told.energy_MeVu / energy.Sigma(), 1, 0.05) << beam;
        EXPECT_NEAR(told.angle_mrad / angle.Sigma(), 1, 0.05) << beam;
    }
}

TEST_F(FragmentPlot, AcceptancesPassTheirShare)
{
    // Fast fragments fill a cone; an angle a is reached at sin(theta) = a/largest, forwards and backwards.
    const ReactionCinematique r = Fission(1000);
    // This choice has to go with index 0 of maxAngle and LabEnergy below.
    settings.fragmentChoice = 1;
    settings.acceptanceShape = 0;
    settings.varianceX_mrad = settings.varianceY_mrad = 0;
    // With sin(theta) = 0.6 the cosine is 0.8. Cosines beyond 0.8 and below -0.8 pass, which is
    // 0.4 of a range of 2, or 0.2.
    settings.acceptanceX_mrad = settings.acceptanceY_mrad = 0.6 * DegToMrad(r.maxAngle[0]);
    EXPECT_NEAR(Draw(r).first.count / Tries, 1 - 0.8, 0.01);
    settings.acceptanceShape = 1;
    // Wide enough to leave y open, so that only the cut in x counts.
    settings.acceptanceY_mrad = 3000;
    EXPECT_NEAR(Draw(r).first.count / Tries, 0.6, 0.01) << "a sphere is even along any axis";

    settings.acceptanceX_mrad = 3000;    // and so in energy
    settings.settingEnergy_MeVu = r.LabEnergy(90, 0);
    // The energy is linear in the cosine, so this half width lets cosines from -0.25 to 0.25 pass.
    // If the forward energy were 1.2 times that at 90 degrees, it would be 5 percent.
    settings.energyAcceptance_percent = 25 * (r.LabEnergy(0, 0) / r.LabEnergy(90, 0) - 1);
    EXPECT_NEAR(Draw(r).first.count / Tries, 0.25, 0.01);
}

TEST_F(FragmentPlot, EveryWidthActs)
{
    const ReactionCinematique r = Fission(100);
    const struct { double M::*cell; double value; bool ofAngle; } cases[] = {
        {&M::energySpread_MeVu, 20, false}, {&M::energyStraggling_MeVu, 20, false},
        {&M::emissionEnergy_MeVu, 20, false}, {&M::emissionAngle_mrad, 50, true}};
    settings.fragmentChoice = 1;
    const M plain = settings;
    const auto [energy, angle] = Draw(r);
    for (const auto& [cell, value, ofAngle] : cases) {
        // Starts from the plain settings again, so that one width acts at a time.
        settings = plain;
        settings.*cell = value;
        const auto [e, a] = Draw(r);
        const double wide = (ofAngle ? a : e).Sigma(), narrow = (ofAngle ? angle : energy).Sigma();
        // Independent widths add in squares: 15 and 20 give 25, and sqrt(25^2 - 15^2) returns the
        // 20 that was set.
        EXPECT_NEAR(std::sqrt(wide * wide - narrow * narrow) / value, 1, 0.05);
    }

    settings = plain;
    settings.acceptanceX_mrad = 10;
    settings.varianceX_mrad = 5;
    // Sharp edges at 10 mrad give an even distribution of width 5.77; the blurred ones have to
    // exceed 6.64.
    EXPECT_GT(Draw(r).second.Sigma(), 1.15 * 10 / std::sqrt(3.)) << "wider than with sharp edges";

    settings = plain;
    settings.useTargetThickness = 1;
    const Compound target(4, 100, ThicknessUnit::MgCm2);
    EXPECT_LT(Draw(r, &target).first.Mean(), energy.Mean() - 10);
}

TEST_F(FragmentPlot, AllSplits)
{
    RunMonitorThatNeverStops monitor;
    const Plot plot = MakeFissionTkePlot(Fission(100), monitor);
    const std::vector<Curve>& energies = std::get<CurveSet>(plot.panes[0].content).curves;
    // Charges 2 to 90 of one fragment, so that the other keeps at least 2 as well: 89 points, with
    // charge Z at index Z - 2.
    ASSERT_EQ(energies[0].GetCount(), 89);
    EXPECT_NEAR(energies[0].y[46 - 2], 169, 6) << "the systematics of Viola";
    EXPECT_NEAR(energies[1].y[38 - 2], 180, 20);
    // 38 and 54 are the two halves of the same split of 92, so a curve for the light fragment has
    // to be symmetric about 46.
    EXPECT_EQ(energies[2].y[38 - 2], energies[2].y[54 - 2]) << "the light one stays the light one";
    EXPECT_EQ(plot.panes[1].xMarker.centre, 46);

    // Cold 48Ca has the energy for no split at all.
    const Plot none =
        MakeFissionTkePlot({100, {20, 28}, 0, Celement(4, 5), 0, {10, 14}, 0, {10, 14}, 0, true}, monitor);
    // An empty range means that not one curve of the pane has a value to show.
    for (const TMyPlot& pane : none.panes) EXPECT_TRUE(GetYRange(std::get<CurveSet>(pane.content).curves).IsEmpty());
}

// 252Cf by itself: the fragments fly apart with 184 MeV and emit 3.8 neutrons.
TEST_F(FragmentPlot, SpontaneousFissionOfCalifornium)
{
    ReactionCinematique r(1, {98, 154}, 0, Celement(4, 5), 0, {56, 88}, 0, {42, 66}, 0, true);
    // Has to come before the results are read, since the number of evaporated nucleons follows
    // from the excitation.
    ExciteFragments(r, GetSystematicExcitation(r));
    // At 1 MeV/u the nucleus itself carries about 252 MeV, so the 184 MeV can only be meant in its
    // own frame.
    EXPECT_NEAR(GetFinalKineticEnergy(r), 184, 5);
    EXPECT_NEAR(r.GetFinalFragment(0).evaporatedNucleons + r.GetFinalFragment(1).evaporatedNucleons, 3.8, 0.5);
}
