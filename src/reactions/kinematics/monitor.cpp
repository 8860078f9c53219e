/*
 * Computes where two monitor detectors stand for the products of a reaction and what they count.
 * The MonitorTable constructor drives it: it slows the beam to the reaction place, solves the
 * kinematics, decides whether the reaction is open, completes the four angles from the given one,
 * and then evaluates each detector. The order matters, because the later steps ask HasAngles(),
 * which rests on the flags set before. Two helpers use a finished table, to share out excitation
 * and to prepare the plot.
 */
#include "reactions/kinematics/monitor.h"

#include "beamline/lastchoice.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"

#include <algorithm>

using Angle = MonitorSettings::Angle;
using P = ReactionPartners;

// One object for the whole program, made at the first call; changes through the reference are seen
// by later callers.
MonitorSettings& LastMonitorSettings()
{
    static LastChoice<MonitorSettings> settings;
    return *settings;
}

bool IsMottRegime(const Celement& beam, const Celement& target, double energy)
{
    // The floor on beta avoids a division by zero for a beam at rest. With a fine structure
    // constant of 1/137, a product of charges of 28 or more gives at least 0.204 even at the speed
    // of light, so such pairs do not pass at any energy.
    return beam.GetZ() * target.GetZ() * FineStructure / std::max(BetaFromEnergy(energy), 1e-5) < 0.2;
}

// A nucleus that emits a photon is excited by a little at least.
static ReactionPartners GetPartners(const MonitorInput& input)
{
    ReactionPartners partners = input.partners;
    if (partners.EmitsGamma()) {
        // Works on a copy; the input keeps the excitations as they were entered. D is the photon
        // and holds none.
        partners.excitation_MeV[P::A] = std::max(partners.excitation_MeV[P::A], 0.0009);
        partners.excitation_MeV[P::D] = 0;
    }
    return partners;
}

static ReactionCinematiqueDistribution MakeReaction(const MonitorInput& input)
{
    const ReactionPartners partners = GetPartners(input);
    const auto& [a, b, c, d] = partners.nuclei;
    const auto& [exA, exB, exC, exD] = partners.excitation_MeV;
    // The beam may lose energy before it reaches the chosen place, so the kinematics starts from
    // what is left there, possibly nothing.
    const double energy = GetEnergyAtPlace(a, input.GetBeamEnergy(), input.target, input.settings.place);
    ReactionCinematiqueDistribution r(energy, a, b, c, d, exA, exB, exC, exD, partners.kind == ReactionKind::Breakup);
    r.mott = input.mott && input.IsRutherford();
    r.beamSpin = input.spin;
    // Counts just the nuclei of the main ingredient. Per millibarn, the density multiplies cross
    // sections in mb without a further factor.
    r.SetTargetDensity(input.target.GetAtomsPerMillibarn() *
                       input.target.GetComponentFraction(input.target.GetMainIngredient()));
    r.SetBeamIntensity(input.IsIonBeam() ? input.ionIntensity_pps : input.settings.neutralIntensity_pps);
    return r;
}

// Goes through the centre-of-mass angle of C, from which the others follow: 130 degrees given for
// D means 50 for C. Laboratory modes are converted, with mode - LabC as the product. Without a
// usable angle, that of the maximum laboratory angle of C stands in.
static void CompleteAngles(const MonitorSettings& settings, MonitorTable& table)
{
    const ReactionCinematiqueDistribution& r = table.reaction;
    const int mode = settings.angleMode;
    const double given = settings.angles[mode];
    const double cm = !table.HasAngles()   ? r.cmAngleOfMax[0]
                      : mode == Angle::CmC ? given
                      : mode == Angle::CmD ? 180 - given
                                           : r.ConvertAngle(given, mode - Angle::LabC, settings.searchDirection == 1);
    table.angles[Angle::CmC] = cm;
    table.angles[Angle::CmD] = 180 - cm;
    if (table.HasAngles())
        for (const int product : {0, 1}) table.angles[Angle::LabC + product] = r.LabAngleAt(cm, product);
    table.angles[mode] = given;
}

// The centre-of-mass angle of C at an edge of a detector. An edge across the beam axis lies outside 0 to 180 degrees.
static double ConvertEdge(const ReactionCinematique& r, double lab, int product, bool fromBehind)
{
    const auto convert = [&](double angle) { return r.ConvertAngle(angle, product, fromBehind); };
    // Elastic recoils at a right angle stand still, and there are any number of them.
    const double last = r.maxAngle[product] == 90 ? 0.999 * 90 : r.maxAngle[product];
    // An edge beyond the axis is mirrored, so that the window keeps its width: if 0 degrees
    // converts to 0 and 2 degrees to 5, then -2 gives -5. Edges above 180 are treated likewise
    // below, and those above a smaller maximum angle are cut to it.
    if (lab < 0) return 2 * convert(0) - convert(std::min(-lab, last));
    if (last == 180) return lab > 180 ? 2 * convert(180) - convert(360 - lab) : convert(lab);
    return convert(std::min(lab, last));
}

static MonitorResult CalcMonitor(const MonitorInput& input, const MonitorTable& table, int product)
{
    const ReactionCinematiqueDistribution& r = table.reaction;
    const MonitorSettings& settings = input.settings;
    const double lab = table.angles[Angle::LabC + product], cm = table.angles[Angle::CmC];
    MonitorResult m;
    m.labWindow.centre = lab;
    if (table.HasAngles()) {
        m.cmEnergy = (product == 0 ? r.cmC : r.cmD).GetEnergyPerNucleon();
        m.labEnergy = r.EnergyValueAt(cm, product);
        m.detectorEnergy =
            GetEnergyAtDetector(product == 0 ? r.c : r.d, m.labEnergy, lab, input.target, settings.place);
        m.labCrossSection = r.SolidAngleRatio(cm, product) * table.cmCrossSection;
    }

    const auto [height, width, distance] = settings.detectors[product];
    m.inBeam = distance <= 0;
    // Without a distance there is no geometry to divide by; the windows keep their defaults apart
    // from the centre.
    if (m.inBeam) return m;
    const double halfWidth = std::atan(width / (2 * distance)), halfHeight = std::atan(height / (2 * distance));
    // The exact solid angle of a rectangle seen from above its centre. A detector 2 cm high and 1
    // cm wide at 100 cm covers about 0.0002 sr, or 0.2 msr.
    const double solidAngle = 4 * std::asin(std::sin(halfWidth) * std::sin(halfHeight));
    m.labSolidAngle_msr = 1000 * solidAngle;
    m.labWindow.halfWidth = RadToDeg(halfWidth);
    const double labEdges[] = {lab - m.labWindow.halfWidth, lab + m.labWindow.halfWidth};
    m.inBeam = labEdges[0] <= 0 || labEdges[1] >= 180;
    if (!table.HasAngles()) return m;

    // The detector whose angle was given follows the chosen search direction. The other has to
    // take the branch on which the common centre-of-mass angle already lies.
    const bool fromBehind = settings.angleMode == Angle::LabC + product ? settings.searchDirection == 1
                                                                        : cm >= r.cmAngleOfMax[product];
    double edges[2], energies[2];
    for (const int i : {0, 1}) {
        edges[i] = ConvertEdge(r, labEdges[i], product, fromBehind);
        // Mirrored edges can lie outside 0 to 180 degrees, where no energy is defined.
        energies[i] = r.EnergyValueAt(std::clamp(edges[i], 0., 180.), product);
    }
    const auto between = [](const double* ends) {
        // Half width first, then centre. The edges may come in falling order, hence the absolute
        // value: 50 and 48 give 1 around 49. The lower limit keeps the band from vanishing.
        return MarkerBand{std::max(std::abs(ends[1] - ends[0]) / 2, 1e-4), (ends[0] + ends[1]) / 2};
    };
    m.cmWindow = between(edges);
    m.energyWindow = between(energies);
    if (m.inBeam) {
        m.cmSolidAngle_msr = NoValue;    // around the beam it has no width in azimuth
        return m;
    }

    // The detector as a piece of a ring around the beam, of the same solid angle. Both frames share the azimuth.
    const double azimuth = halfWidth > 0 ? solidAngle / (2 * std::sin(DegToRad(lab)) * std::sin(halfWidth)) : 0;
    // At 5 degrees, 0.0002 sr and a half width of 0.005 rad make an azimuth of about 0.23 rad. The
    // ring between the converted edges, taken over this azimuth, is the solid angle in the other
    // frame.
    m.cmSolidAngle_msr = 1000 * azimuth * std::abs(std::cos(DegToRad(edges[0])) - std::cos(DegToRad(edges[1])));
    // For scattered ions the rate is taken between the edges; otherwise the given cross section
    // counts as constant over the window, and the 1000 turns msr into sr.
    if (input.IsRutherford()) m.rate_pps = r.CountRateBetween(edges[0], edges[1], RadToDeg(azimuth), 0);
    else m.rate_pps = r.beamIntensity * r.targetDensity * input.crossSection * m.cmSolidAngle_msr / 1000;
    return m;
}

MonitorTable::MonitorTable(const MonitorInput& input)
    : reaction(MakeReaction(input)), q_MeV(GetPartners(input).GetQValue()), angles(input.settings.angles)
{
    // Without masses the table ends here, with the flags and monitors at their defaults.
    if (!reaction.HasMasses()) q_MeV = NoValue;
    if (!HasValue(q_MeV)) return;
    const ReactionCinematiqueDistribution& r = reaction;
    noReaction = r.beamEnergy <= 0;
    // The Q value already contains the minimum of 0.0009 MeV from GetPartners, so a photon with
    // nothing else behind it still falls under this limit.
    gammaEnergyZero = input.partners.EmitsGamma() && q_MeV <= 0.00108;
    // The kinematics is that of bare nuclei, whose Q value differs by the binding of the electrons.
    const bool closed = r.eCm_MeV + q_MeV < 0 || !r.IsPossible();
    negativeBreakupQ = r.breakup && closed;
    belowThreshold = !r.breakup && closed;

    if (input.IsIonBeam() && input.partners.kind == ReactionKind::TwoBody) {
        // The orbits before and after the transfer meet at the same distance.
        const double in = std::max(r.a.GetZ() * r.b.GetZ(), 1), out = std::max(r.c.GetZ() * r.d.GetZ(), 1);
        // Charges of 20 and 4 that become 19 and 5 give products of 80 and 95; at 100 MeV in the
        // centre of mass the optimum is 18.75 MeV.
        optimumQ_MeV = (out - in) / in * r.eCm_MeV;
    }

    const int mode = input.settings.angleMode;
    // Has to be known before CompleteAngles, which asks HasAngles(). The comparison relies on LabC
    // and LabD being the last two modes.
    beyondMaximum = !closed && mode >= Angle::LabC && angles[mode] > r.maxAngle[mode - Angle::LabC];
    CompleteAngles(input.settings, *this);
    if (HasAngles())
        cmCrossSection = input.IsRutherford() ? RutherfordCrossSectionAt(r, angles[Angle::CmC]) : input.crossSection;
    // Comes last, since each monitor reads the completed angles and the cross section.
    for (const int product : {0, 1}) monitors[product] = CalcMonitor(input, *this, product);
}

std::array<double, 2> ShareOptimumExcitation(const MonitorInput& input, const MonitorTable& table)
{
    // What the products hold already is a part of it.
    const auto& excitation = input.partners.excitation_MeV;
    // The Q value has the present excitations already subtracted, so they are added back. With Q =
    // -2 MeV, 1 MeV in C and an optimum of -10, there are 9 MeV to share; masses of 47 and 10 get
    // about 7.4 and 1.6. The table must hold an optimum, which it does for transfers between ions.
    const double total = std::max(table.q_MeV + excitation[P::C] + excitation[P::D] - table.optimumQ_MeV, 0.);
    const auto weight = [&](int i) {    // a neutron cannot be excited
        return input.partners.nuclei[i].GetZ() < 1 ? 0 : input.partners.nuclei[i].GetADouble();
    };
    const double sum = weight(P::C) + weight(P::D);
    return {total * weight(P::C) / sum, total * weight(P::D) / sum};
}

KinematicsPlotView GetPlotView(const MonitorInput& input, const MonitorTable& table)
{
    const MonitorSettings& settings = input.settings;
    // The condition serves as the index: false is the detector of C, true that of D.
    const MonitorResult& m = table.monitors[settings.angleMode == Angle::CmD || settings.angleMode == Angle::LabD];
    KinematicsPlotView view{.place = settings.place, .q_MeV = table.q_MeV, .cm = m.cmWindow, .lab = m.labWindow,
                            .energy = m.energyWindow, .labC = table.monitors[0].labWindow,
                            .labD = table.monitors[1].labWindow};
    if (settings.plotEnergy == 1) {
        view.target = input.target;
        // Moves the marker to the energy behind the target, as the curves do; its half width stays
        // that found after the reaction.
        view.energy.centre = m.detectorEnergy;
    }
    return view;
}
