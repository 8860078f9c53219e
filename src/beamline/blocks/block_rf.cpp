/*
 * Calculates what oscillating fields do to passing ions: one block deflects them sideways, the
 * other changes their energy. Field and voltage of a gap are tied by its length, and only the one
 * marked as given is authoritative. In the separator SetEnergy() takes the arrival of the setting
 * fragment, probes CalcKick() at two phases, chooses the phase from them and may then move the
 * slits. In the buncher CalcEnergyKick() follows the ion through the gap in steps and leaves the
 * exit time in a member beside the returned energy.
 */
#include "beamline/blocks/block_rf.h"

#include "beamline/optics/testrays.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

// ---- frequency and field

double RFGap::GetFrequency() const { return rfMode == 1 ? ownFrequency_MHz : Projectile().rfFrequency_MHz; }

double RFGap::GetAngularFrequency() const { return 2 * std::numbers::pi * 1e6 * GetFrequency(); }

double RFGap::GetField() const { return voltageGiven ? voltage_kV / GapLength_m() : field_kVm; }

double RFGap::GetVoltage() const { return voltageGiven ? voltage_kV : field_kVm * GapLength_m(); }

void RFGap::SetVoltageGiven(int on)
{
    // Must come before the flag changes, because both getters depend on it. With 50 kV given over
    // 0.1 m, the field starts from 500 kV/m.
    StoreFields(GetField(), GetVoltage());    // the other one goes on from its present value
    voltageGiven = on != 0;
}

void RFGap::SetField(double value_kVm)
{
    if (!voltageGiven) field_kVm = value_kVm;
}

void RFGap::SetVoltage(double value_kV)
{
    if (voltageGiven) voltage_kV = value_kV;
}

// Writes both values whatever voltageGiven says, whereas the setters ignore a value for the
// derived quantity.
void RFGap::StoreFields(double value_kVm, double value_kV)
{
    field_kVm = value_kVm;
    voltage_kV = value_kV;
}

// ---- separator

BLOCK_Kicker::BLOCK_Kicker() : BLOCK_Optic(BlockKind::RFsepar), RFGap(19, 100)
{
    SetSlitsInUse(false, true);
    SetLength();
}

double BLOCK_Kicker::GetGap() const { return std::abs(gap_mm) < 1e-10 ? 1 : gap_mm; }

void BLOCK_Kicker::SetLength(double, bool)
{
    // Both arguments are ignored, since the length follows from the parts of the block. The floor
    // below avoids a division by zero.
    length_m = OwnLength();
    fieldLengthCoefficient = electrodeLength_m / std::max(length_m, 1e-10);
}

double BLOCK_Kicker::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool) const
{
    // The separator selects no momentum of its own, so the ion keeps the one it brings from
    // upstream.
    return CalcMomentumFromUpstream(ion, energy_MeVu);
}

double BLOCK_Kicker::CalcKick(const Creglage& ion, double energy_MeVu, double time_ns, double angle_mrad) const
{
    if (energy_MeVu < 0.0001) return 0;
    const TravellingIon charged = IonInBlockAt(*this, ion, energy_MeVu);
    const double nsPerMetre = NsPerMetre / BetaFromEnergy(energy_MeVu);
    const double velocity = std::sin(0.001 * angle_mrad) / nsPerMetre;    // sideways, m/ns
    const double before_ns = La_m * nsPerMetre, inside_ns = electrodeLength_m * nsPerMetre, behind_ns = Lb_m * nsPerMetre;

    // The field pushes with A sin(w t + psi) while the ion is between the electrodes. The integrals are written so that
    // they hold for any frequency; without one the field stands still at its phase.
    const double acceleration = charged.charge * 1.60217733e-19 * 1000 * GetField() /
                                (charged.GetIonMassAtOwnQ() * 1.660538921e-27);    // m/s2
    // half is half the phase that the field runs through while the ion is inside. At a full period
    // it equals pi, sinc vanishes and no sideways velocity is gained.
    const double w = GetAngularFrequency(), T_s = 1e-9 * inside_ns, half = w * T_s / 2;
    // Phase of the field when the ion enters the electrodes, after the drift over La_m.
    const double psi = 1e-9 * (time_ns + before_ns) * w - DegToRad(phaseShift_deg);
    // Near zero the closed form for the path would divide a difference of almost equal cosines by
    // a tiny number, so its series in half is used instead.
    const bool still = std::abs(half) < 1e-4;
    const double sinc = still ? 1 : std::sin(half) / half;
    const double gain = acceleration * T_s * sinc * std::sin(psi + half);    // of sideways velocity, m/s
    const double path = acceleration * T_s * T_s *
                        (still ? std::sin(psi) / 2 + half * std::cos(psi) / 3
                               : (std::cos(psi) - sinc * std::cos(psi + half)) / (2 * half));
    // Adds the drift at the original angle up to the end of the electrodes, the path gained
    // between them, and the flight behind with the new velocity. The 1e-9 takes m/s to m/ns, the
    // 1000 takes m to mm.
    return 1000 * (velocity * (before_ns + inside_ns) + path + (velocity + 1e-9 * gain) * behind_ns);
}

void BLOCK_Kicker::CenterSlits(double energy_MeVu, double time_ns, bool useKick)
{
    // When tuningMode is FindPosition the slits always follow; otherwise only if autoSetSlits
    // permits it.
    if (tuningMode != FindPosition && !autoSetSlits) return;
    planes[plane].slits.CenterAt(useKick ? CalcKick(SettingFragment(), energy_MeVu, time_ns) : 0);
}

void BLOCK_Kicker::SetEnergy(double)
{
    const RFArrival arrival = CalcRFArrival(*this, SettingFragment());
    // An ion that does not arrive leaves phase and slits unchanged.
    if (!arrival.Arrives()) return;
    const double energy = arrival.energy_MeVu[1], time = arrival.time_ns[1];
    if (tuningMode == FindPosition) {
        CenterSlits(energy, time, true);
        return;
    }

    // Against the phase shift the kick is a cosine, so two values tell it all.
    const auto kickAt = [&](double phase_deg) {
        // Probing overwrites the real phase shift, so every path of the switch below has to set it
        // again.
        phaseShift_deg = phase_deg;
        return CalcKick(SettingFragment(), energy, time);
    };
    const double kick0 = kickAt(0), kick90 = kickAt(90);
    // Kicks of 3 mm at 0 and 4 mm at 90 degrees mean a largest kick of 5 mm at 53.1 degrees.
    const double highest_deg = RadToDeg(std::atan2(kick90, kick0)), highest_mm = std::hypot(kick0, kick90);
    // The 720 keeps the argument of fmod from going negative: -90 becomes 270.
    const auto tune = [&](double phase_deg) { phaseShift_deg = std::fmod(phase_deg + 720, 360); };
    switch (tuneOnPosition) {
        case 0: tune(highest_deg + 90); break;
        case 1: tune(highest_deg + 270); break;
        case 2: tune(highest_deg + 180); break;
        case 3: tune(highest_deg); break;
        default: {    // where the ion passes the middle of the slits, on the falling or the rising side
            const double centre = planes[plane].slits.GetCenter();
            // A centre of 2.5 mm with a largest kick of 5 mm lies 60 degrees from the maximum. The
            // clamp makes a centre out of reach end at the nearest extreme.
            const double away_deg = highest_mm > 0 ? RadToDeg(std::acos(std::clamp(centre / highest_mm, -1.0, 1.0))) : 0;
            tune(tuneOnPosition == 5 ? highest_deg - away_deg : highest_deg + away_deg);
            // The slits were the target here, so they must not be moved afterwards.
            return;
        }
    }
    // Has to follow the tuning, as CenterSlits() calculates the kick with the current phase. Cases
    // 0 and 1 sit where the cosine crosses zero, so the slits go to 0.
    CenterSlits(energy, time, tuneOnPosition >= 2);
}

void BLOCK_Kicker::SaveBrho()
{
    // SetEnergy() changes phase and slits, so these are saved in place of a rigidity. Only the
    // slits of the current plane are kept; plane must be the same at RestoreBrho().
    savedPhase_deg = phaseShift_deg;
    savedSlits = planes[plane].slits;
}

void BLOCK_Kicker::RestoreBrho()
{
    phaseShift_deg = savedPhase_deg;
    planes[plane].slits = savedSlits;
}

// ---- buncher

BLOCK_Buncher::BLOCK_Buncher() : BLOCK_Optic(BlockKind::RFbuncher), RFGap(97, 500)
{
    SetSlitsInUse(false, false);
    phaseShift_deg = 90;
    SetLength();
}

double BLOCK_Buncher::GetGap() const { return std::abs(gap_m) < 1e-10 ? 0.001 : gap_m; }

void BLOCK_Buncher::SetGap(double value_m)
{
    gap_m = value_m;
    SetLength();
}

void BLOCK_Buncher::SetLength(double, bool)
{
    length_m = OwnLength();
    fieldLengthCoefficient = GetGap() / std::max(length_m, 1e-10);
    // The matrix is a drift over length_m and has to follow each change of it.
    UpdateMatrix();
}

bool BLOCK_Buncher::UpdateMatrix(bool onlyWhenPermitted)
{
    // The optics fit finds nothing to vary here. The map is a plain drift; the energy change is
    // left to CalcEnergyKick().
    if (onlyWhenPermitted) return false;
    matrix = DriftMatrix(length_m);
    return true;
}

double BLOCK_Buncher::GetTransitFactor(double energy_MeVu) const
{
    if (transitFactorMode == 1) return manualTransitFactor;
    // The polynomial is used only in this range, roughly 1.7 to 7.2 cm/ns; outside it the voltage
    // acts in full.
    if (energy_MeVu < 1.517 || energy_MeVu > 28.49) return 1;
    constexpr double coef[] = {-6.00043, 5.48384, -1.11337, -0.12661, 0.0737497, -0.00941912, 0.000401609};
    const double v = 29.9792458 * BetaFromEnergy(energy_MeVu);    // cm/ns
    double factor = 0;
    for (int i = 6; i >= 0; --i) factor = factor * v + coef[i];
    return factor;
}

BLOCK_Buncher::GapProfile BLOCK_Buncher::CreateProfile() const
{
    // The five distributions share one grid because CalcEnergyKick() fills them with the same
    // index.
    const auto along = [this](const char* unit) { return distribution(0, GetGap(), -1, unit); };
    return {along("ns"), along("MeV/u"), along("v/c"), along("rad"), along("")};
}

double BLOCK_Buncher::CalcEnergyKick(const Creglage& ion, double energy_MeVu, double time_ns, GapProfile* profile) const
{
    // Gives the member a defined value for the early returns, which leave it at the entrance time.
    exitTime_ns = time_ns;
    if (energy_MeVu < 0.0001) return -776;
    const TravellingIon charged = IonInBlockAt(*this, ion, energy_MeVu);
    // A profile sets the number of steps by its grid; without one the option does, with at least
    // one step.
    const int n = profile ? profile->time.GetLastIndex() : std::max(Options().NP, 1);
    const double w = 1e-9 * GetAngularFrequency(), phase0 = DegToRad(phaseShift_deg);
    // Charge 10, 100 kV and mass 20 with transit factor 1 give 0.05 MeV/u at full field, or 0.005
    // per step with n = 10.
    const double gain_MeVu = 0.001 * charged.charge * GetVoltage() * GetTransitFactor(energy_MeVu) /
                             charged.GetIonMassAtOwnQ() / n;    // of one step at full field
    const double step_ns = GetGap() / n * NsPerMetre;           // at the speed of light

    double E = energy_MeVu, beta = BetaFromEnergy(E), t = time_ns + La_m / beta * NsPerMetre;
    double sine = 0;
    // Step 0 only fixes the phase at the gap entrance. Each later step advances the time with the
    // previous speed and adds the mean of the sines at its two ends, so n gains are summed over n
    // + 1 points.
    for (int i = 0; i <= n; ++i) {
        if (i > 0) t += step_ns / beta;
        const double phase = t * w + phase0, lastSine = std::exchange(sine, std::sin(phase));
        if (i > 0) E += gain_MeVu * (lastSine + sine) / 2;
        // The field has stopped the ion, so there is no speed to go on with; callers must check
        // for this value.
        if (!(E > 0)) return NoValue;
        beta = BetaFromEnergy(E);
        if (profile) {
            profile->time.SetBin(i, t);
            profile->energy.SetBin(i, E);
            profile->beta.SetBin(i, beta);
            profile->phase.SetBin(i, phase);
            profile->sine.SetBin(i, sine);
        }
    }
    // The flight behind the gap uses the changed speed.
    exitTime_ns = t + Lb_m / beta * NsPerMetre;
    return E;
}
