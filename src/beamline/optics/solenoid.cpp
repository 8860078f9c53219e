/*
 * Carries an ion through a line of solenoids in two ways: by first-order matrices, cell after
 * cell, and by tracing one ray in small steps through the summed fields. Both rest on values that
 * UpdateGeometry derives for each solenoid, and these depend on the offsets that UpdateOffsets
 * hands out. TraceRay updates nothing itself, so after a change of lengths, or of which solenoids
 * are enabled, UpdateOffsets has to run first.
 */
#include "beamline/optics/solenoid.h"

#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double LightSpeed_ms = 299792458;
}

// ---- geometry and field

void o_solenoid::Assign(const o_solenoid& other)
{
    *this = other;
    UpdateGeometry();
}

void o_solenoid::UpdateGeometry()
{
    // The lower limits keep the divisions by geometry and by MAconstant below finite.
    coilLength = std::max(coilLength, 0.001);
    MAconstant = std::max(MAconstant, 1e-10);
    coilStart = GetCoilStart(true);
    SolElectrode& e = electrode;
    // Written as a negation so that a NaN is replaced too.
    if (!(e.length > 0)) e.length = 0.1;
    // The electrode is cut to its cell and, like coilStart, placed on the axis of the whole line.
    e.start = offset + std::max(firstHalf + e.center - e.length / 2, 0.0);
    e.end = offset + std::min(firstHalf + e.center + e.length / 2, GetCellLength());

    // Ratio of the field in the middle of the coil to fieldScale, the same that GetFieldAt gives
    // there on the axis. A coil of 0.6 with a radius of 0.4 has 0.6 / 0.5 = 1.2. Depending on the
    // mode, either the current or maxField is given and the other is overwritten.
    const double geometry = coilLength / std::hypot(effectiveRadius, coilLength / 2);
    if (fieldMode == CurrentGiven) {
        fieldScale = MAconstant * current;
        maxField = fieldScale * geometry;
    } else {
        fieldScale = maxField / geometry;
        current = fieldScale / MAconstant;
    }
}

// The halves of a document are rounded.
bool o_solenoid::DoesCoilFit() const { return coilLength / 2 <= std::min(firstHalf, secondHalf) * (1 + 1e-9); }

double o_solenoid::GetCoilStart(bool withOffset) const
{
    return std::max(firstHalf - coilLength / 2, 0.0) + GetOffset(withOffset);
}

double o_solenoid::GetCoilEnd(bool withOffset) const { return firstHalf + coilLength / 2 + GetOffset(withOffset); }

double o_solenoid::GetCoilStartInside(bool withOffset) const
{
    return std::max(firstHalf - coilLength / 2 + 0.001, 0.0) + GetOffset(withOffset);
}

double o_solenoid::GetCoilEndInside(bool withOffset) const { return GetCoilEnd(withOffset) - 0.001; }

// Adds to Bz and Br, so that the fields of several solenoids sum up; the caller must clear them
// first. z counts along the whole line, as coilStart does. The radius is held within the coil,
// because the powers of r would grow without limit outside.
void o_solenoid::GetFieldAt(double z, double r, double& Bz, double& Br, int sign) const
{
    // Current sheet of finite length, expanded around the axis to the third order of the radius. Each end contributes.
    r = std::clamp(r, -effectiveRadius, effectiveRadius);
    const double R2 = effectiveRadius * effectiveRadius, half = r / 2;
    double along = 0, radial = 0;
    for (int end = 0; end < 2; ++end) {
        // Distance from this end of the coil. The two ends count with opposite signs, so their
        // parts along the axis add up inside the coil and mostly cancel far away.
        const double u = z - coilStart - (end ? coilLength : 0), side = end ? -1 : 1;
        const double a = 1 / std::sqrt(R2 + u * u), a3 = a * a * a, a5 = a3 * a * a, a7 = a5 * a * a;
        along += side * (u * a + 3 * R2 * half * half * u * a5);
        radial += side * R2 * half * (1.5 * half * half * (4 * u * u - R2) * a7 - a3);
    }
    Bz += sign * fieldScale * along;
    Br += sign * fieldScale * radial;
}

double o_solenoid::GetElectrodeField(double r, double z) const
{
    const SolElectrode& e = electrode;
    // Two different answers: -778 before or behind the electrode, where a ray simply goes on, and
    // NoValue at or beyond its radii, where TraceRay gives the ray up.
    if (z < e.start || z > e.end) return -778;
    if (r <= e.innerRadius || r >= e.outerRadius) return NoValue;
    const double inner = std::max(e.innerRadius, 1e-10), outer = std::max(e.outerRadius, inner + 1e-10);
    // The field between coaxial cylinders, which falls as 1 / r.
    return (e.innerPotential - e.outerPotential) / std::log(outer / inner) / (r + 1e-10);
}

// ---- map

double o_solenoid::CalcMatrixAt(double brho_Tm, int sign, bool soft, const MATRIX* upstream,
                                double z, bool updateGeometry)
{
    if (updateGeometry) UpdateGeometry();
    const double cell = GetCellLength();
    // A negative z, or one behind the cell, stands for the whole cell. The position really used is
    // returned.
    if (z < 0 || z > cell) z = cell;

    MATRIX result = upstream ? *upstream : OPTICAL_MATRIX();
    // Later pieces multiply from the left.
    const auto pass = [&](const OPTICAL_MATRIX& piece) { result = piece.Multiply(result); };
    // Whoever leaves the cell has left the field, also where rounded lengths let the coil end a little behind it.
    const double start = GetCoilStart(), end = std::min(GetCoilEnd(), cell);
    pass(DriftMatrix(std::min(z, start)));
    if (z > start) {
        // Half the field over the rigidity: 3 T and 1.5 Tm give 1 rad per m. The limits keep k
        // away from 0, by which the body divides.
        const double k = sign * std::max(maxField, 1e-10) / std::max(brho_Tm, 1e-3) / 2;    // rotation per m
        const auto edge = [&](double twist) {    // the radial field at the end of the coil
            OPTICAL_MATRIX m;
            m(1, 2) = twist;
            m(3, 0) = -twist;
            pass(m);
        };
        const auto softness = [&] {    // the same for all coils; a real fringe mostly takes more of the focusing away
            if (!soft) return;
            OPTICAL_MATRIX m;
            m(1, 0) = m(3, 2) = k * k * effectiveRadius / 8;
            pass(m);
        };
        softness();
        edge(k);
        // The body turns the direction by 2 k length, hence the double-angle terms. Together with
        // the entrance edge, x keeps the factor 1 - S * S = C * C.
        const double length = std::min(z, end) - start, C = std::cos(k * length), S = std::sin(k * length);
        OPTICAL_MATRIX body;
        body(0, 1) = body(2, 3) = S * C / k;
        body(0, 3) = S * S / k;
        body(2, 1) = -body(0, 3);
        body(1, 1) = body(3, 3) = 2 * C * C - 1;
        body(1, 3) = 2 * S * C;
        body(3, 1) = -body(1, 3);
        pass(body);
        // Only a ray that has left the coil gets the second edge; within it the angles are those
        // inside the field. The tolerance keeps a rounded z from missing the exit.
        if (z >= end - 1e-9) {
            edge(-k);
            softness();
            pass(DriftMatrix(z - end));
        }
    }
    matrix = result;
    return z;
}

double o_solenoid::CalcMatrix(const Cproj& ion, int sign, bool soft, const MATRIX* upstream, double z,
                              bool updateGeometry)
{
    const double brho_Tm = BrhoFromEnergy(ion.energy_MeVu, ion.GetIonMassAtOwnQ(), ion.GetQReal());
    return CalcMatrixAt(brho_Tm, sign, soft, upstream, z, updateGeometry);
}

// ---- line of solenoids

o_twinsol::o_twinsol() : absorber(14, 1, ThicknessUnit::MgCm2), absorberPosition(solenoids[0].GetCellLength())
{
    solenoids[1].enabled = solenoids[2].enabled = false;
    solenoids[1].current = 41;
    solenoids[2].current = 30;
    UpdateOffsets();
}

double o_twinsol::GetTotalLength() const
{
    double length = 0;
    for (const o_solenoid& s : solenoids)
        if (s.enabled) length += s.GetCellLength();
    return length;
}

void o_twinsol::UpdateOffsets()
{
    double offset = 0;
    for (o_solenoid& s : solenoids) {
        // The offset has to be set before UpdateGeometry, which builds the coil and electrode
        // positions on it. A disabled solenoid takes up no length.
        s.offset = offset;
        if (!s.enabled) continue;
        s.UpdateGeometry();
        offset += s.GetCellLength();
    }
}

void o_twinsol::Assign(const o_twinsol& other)
{
    *this = other;
    UpdateOffsets();
}

void G_twinsol::Assign(const G_twinsol& other)
{
    *this = other;
    UpdateOffsets();
}

const OPTICAL_MATRIX& G_twinsol::CalcSolenoidMatrix(int i)
{
    solenoids[i].CalcMatrix(ion, solenoids[i].direction, softCorrections);
    return solenoids[i].matrix;
}

const OPTICAL_MATRIX& G_twinsol::CalcMatrixAt(double x)
{
    // A negative x means the whole line, and x of practically 0 the unit matrix.
    matrix = OPTICAL_MATRIX();
    if (x >= 0 && x <= 1e-10) return matrix;
    const double total = GetTotalLength();
    if (x < 0) x = total;
    const double excess = x - total;
    for (o_solenoid& s : solenoids) {
        if (!s.enabled) continue;
        // Starts from the map so far, so s.matrix then holds the map from the start of the line
        // and no longer that of the solenoid alone.
        s.CalcMatrix(ion, s.direction, softCorrections, &matrix, x);
        matrix = s.matrix;
        x -= s.GetCellLength();
        // Needed because a negative rest would be taken as a whole cell. With cells of 2 m and 3
        // m, x = 3.5 passes all of the first and 1.5 m of the second.
        if (x <= 0) break;
    }
    // Behind the last cell the ion drifts freely.
    if (excess > 0) matrix = DriftMatrix(excess).Multiply(matrix);
    return matrix;
}

int G_twinsol::TraceRay(distribution& outX, distribution& outA, distribution& outY, distribution& outB,
                        distribution& outBeta, distribution& outTime, distribution& outBr, distribution& outBz) const
{
    constexpr double tiny = 1e-8;
    constexpr double chargeToMass = LightSpeed_ms * LightSpeed_ms / (1e6 * MassUnit_MeV);    // of 1 u, C/kg
    double charge = ion.GetQReal(), time_ns = 0;
    const double mass = ion.GetIonMassAtOwnQ();
    double x = 0.001 * ray[0], y = 0.001 * ray[2];
    Vector3 velocity(std::tan(0.001 * ray[1]), std::tan(0.001 * ray[3]), 1), lastChange;
    velocity.Normalize(BetaFromEnergy(ion.energy_MeVu) * LightSpeed_ms);
    bool absorberAhead = useAbsorber;

    const auto fieldAt = [this](double z, double r, double& Bz, double& Br) {
        Bz = Br = 0;
        for (const o_solenoid& s : solenoids)
            if (s.enabled) s.GetFieldAt(z, r, Bz, Br, s.direction);
    };
    // Twenty steps for each bin. A ray that ends early leaves the later bins unwritten.
    const int last = 20 * outX.GetLastIndex();
    for (int i = 0;; ++i) {
        const double z = i * step;
        double Bz, Br;
        if (i % 20 == 0) {
            const int sample = i / 20;
            fieldAt(z, std::hypot(x, y), Bz, Br);
            outX.SetBin(sample, 1000 * x);
            outA.SetBin(sample, 1000 * std::atan(velocity.x / velocity.z));
            outY.SetBin(sample, 1000 * y);
            outB.SetBin(sample, 1000 * std::atan(velocity.y / velocity.z));
            outBeta.SetBin(sample, velocity.Norm() / LightSpeed_ms);
            outTime.SetBin(sample, time_ns);
            outBr.SetBin(sample, Br);
            outBz.SetBin(sample, Bz);
        }
        if (i == last) return 1;

        // the fields in the middle of the step
        Vector3 v = velocity;
        // The velocity in the middle of the step is estimated with half the change of the previous
        // step.
        v.AddInPlace(lastChange.Scaled(0.5));
        // Steps are equal in z, so the time of each follows from the velocity along the axis.
        const double dt = step / v.z, midX = x + v.x * dt / 2, midY = y + v.y * dt / 2, r = std::hypot(midX, midY);
        fieldAt(z + step / 2, r, Bz, Br);
        // Force per charge, v x B. The radial field is split into x and y by the position, and
        // tiny avoids 0 / 0 on the axis.
        Vector3 force = v.Cross({midX * Br / (r + tiny), midY * Br / (r + tiny), Bz});
        for (size_t k = 0; k < solenoids.size(); ++k) {
            const o_solenoid& s = solenoids[k];
            if (!s.enabled || !s.electrode.enabled) continue;
            const double E = s.GetElectrodeField(r, z + step / 2);
            // The multiple of NoValue tells in which solenoid the ray was lost.
            if (!HasValue(E)) return int(NoValue) * int(k + 1);
            if (E != -778) force.AddInPlace({midX * E / (r + tiny), midY * E / (r + tiny), 0});
        }
        const double gamma = GammaFromBeta(v.Norm() / LightSpeed_ms);
        lastChange = force.Scaled(charge / (gamma * mass) * chargeToMass * dt);
        // Moves with the mean of the old and the new velocity, so the velocity itself must be
        // updated afterwards.
        x += (velocity.x + lastChange.x / 2) * dt;
        y += (velocity.y + lastChange.y / 2) * dt;
        velocity.AddInPlace(lastChange);
        time_ns += 1e9 * dt;

        // Applied once, at the end of the step that crosses the absorber.
        if (absorberAhead && z + step > absorberPosition) {
            absorberAhead = false;
            const double speed = velocity.Norm();
            // A slanted path is longer by speed / velocity.z: 1.25 times when velocity.z is 0.8 of
            // the speed.
            const double energy = GetEnergyAfterLayer(ion, EnergyFromBeta(speed / LightSpeed_ms), absorber,
                                                      absorber.GetEntry3() * speed / velocity.z);
            // No energy left: the ion stops in the absorber.
            if (!(energy > 0)) return -779;
            // The direction stays and only the speed drops. The last change belongs to the old
            // speed and is cleared, and from here on the fields act on the new charge, which is at
            // least 1.
            velocity.Normalize(BetaFromEnergy(energy) * LightSpeed_ms);
            lastChange = {};
            charge = std::max(ion.GetZ() - ZmQ, 1);
        }
    }
}
