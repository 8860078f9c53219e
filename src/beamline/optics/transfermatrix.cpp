/*
 * Builds the transfer maps of single field regions to first and, on request, second order. The
 * first order is a closed solution of the linear motion; the second order collects quadratic
 * driving terms along the region, and needs the first order over parts of the length for that. The
 * builders for magnetic and electrostatic regions choose the focusing, the bending and the driving
 * terms, then correct the result for the coordinates used at both ends. These corrections read the
 * first order in m and rad, so the conversion of units has to stay the last step.
 */
#include "beamline/optics/transfermatrix.h"

#include "beamline/optics/idealmagnet.h"
#include "beamline/optics/matrix.h"

#include <algorithm>
#include <cmath>

PlaneOptics::PlaneOptics(double k2, double s)
{
    const double phase2 = k2 * s * s;
    // The series also covers k2 = 0, where the quotients below would divide by zero. At the limit
    // z = 0.001 the first term left out of C is z^4 / 40320, about 2.5e-17, which a double near 1
    // cannot hold. A negative z gives the hyperbolic functions without a branch.
    if (std::abs(phase2) < 1e-3) {    // the differences below would lose all digits
        const double z = phase2;
        C = 1 - z / 2 * (1 - z / 12 * (1 - z / 30));
        S = s * (1 - z / 6 * (1 - z / 20 * (1 - z / 42)));
        intS = s * s / 2 * (1 - z / 12 * (1 - z / 30 * (1 - z / 56)));
        intIntS = s * s * s / 6 * (1 - z / 20 * (1 - z / 42 * (1 - z / 72)));
        return;
    }
    const bool focusing = k2 > 0;
    const double k = std::sqrt(std::abs(k2));
    C = CosOrCosh(k * s, focusing);
    S = SinOrSinh(k * s, focusing) / k;
    // For a defocusing plane both 1 - C and k2 are negative, so the integral keeps the sign that
    // it has in a focusing one.
    intS = (1 - C) / k2;
    intIntS = (s - S) / k2;
}

void FillFieldMatrix(double kx2, double ky2, double bend, double length, OPTICAL_MATRIX& first)
{
    const PlaneOptics x(kx2, length), y(ky2, length);
    // The unit matrix supplies what is not set below: the ones on the diagonal for path and
    // momentum, and the zeros that keep the two planes uncoupled.
    first.SetUnit();
    first(0, 0) = first(1, 1) = x.C;
    first(0, 1) = x.S;
    first(1, 0) = -kx2 * x.S;
    first(0, 5) = bend * x.intS;
    first(1, 5) = bend * x.S;
    first(2, 2) = first(3, 3) = y.C;
    first(2, 3) = y.S;
    first(3, 2) = -ky2 * y.S;
    // The path row repeats the dispersion column with its places exchanged and its sign turned, as
    // the symplectic condition demands. A change of one needs the same change of the other.
    first(4, 0) = -first(1, 5);
    first(4, 1) = -first(0, 5);
    first(4, 5) = -bend * bend * x.intIntS;
}

void FillSecondOrder(double kx2, double ky2, double bend, double length, const SecondOrderMap& drive,
                     SecondOrderMap& second)
{
    struct Term {
        int i, p, q;
        double strength;
    };
    // Quadratic terms are stored with the larger index first, hence q <= p. The drives built in
    // this code have at most twelve terms, well within the 32 places.
    Term terms[32];
    int count = 0;
    for (int i = 0; i < 4; ++i)
        for (int p = 0; p < 6; ++p)
            for (int q = 0; q <= p; ++q)
                if (drive[i](p, q) != 0 && count < 32) terms[count++] = {i, p, q, drive[i](p, q)};
    for (OPTICAL_MATRIX& output : second) output.Zero();
    if (count == 0) return;

    // What arises at s is carried to the end by the first order. Gauss and Legendre with ten points, in steps of about
    // one radian of the fastest oscillation, leave no error that a double could hold.
    constexpr double node[5] = {0.1488743389816312, 0.4333953941292472, 0.6794095682990244, 0.8650633666889845,
                                0.9739065285171717};
    constexpr double weight[5] = {0.2955242247147529, 0.2692667193099963, 0.2190863625159820, 0.1494513491505806,
                                  0.0666713443086881};
    const double phase = std::sqrt(std::max(std::abs(kx2), std::abs(ky2))) * std::abs(length);
    // A phase of 2.4 gives 3 steps. The upper bound of 1000 limits the running time for extreme
    // strengths.
    const int steps = 1 + int(std::min(phase, 1000.0));
    OPTICAL_MATRIX before, behind;
    for (int step = 0; step < steps; ++step)
        for (int g = -5; g < 5; ++g) {
            // Maps g = -5..-1 to the nodes 4..0 on the left of the middle, and g = 0..4 to the
            // same nodes on the right. With length 1.2 and 3 steps, half is 0.2 and the middle of
            // step 1 lies at 0.2 * 3 = 0.6.
            const int k = g < 0 ? -g - 1 : g;
            const double half = length / (2 * steps), s = half * (2 * step + 1 + (g < 0 ? -node[k] : node[k]));
            FillFieldMatrix(kx2, ky2, bend, s, before);
            FillFieldMatrix(kx2, ky2, bend, length - s, behind);
            for (int t = 0; t < count; ++t) {
                const Term& term = terms[t];
                for (int j = 0; j < 6; ++j)
                    for (int l = 0; l <= j; ++l) {
                        // Writes the product of the coordinates p and q at s in terms of those at
                        // the entrance. A mixed pair arises in two ways, j from p and l from q or
                        // the reverse; both go into the single stored place.
                        double product = before(term.p, j) * before(term.q, l);
                        if (j != l) product += before(term.p, l) * before(term.q, j);
                        if (product == 0) continue;
                        product *= term.strength * half * weight[k];
                        // Position and angle of one plane share a pair of rows: i = 1 gives rows 0
                        // and 1, i = 3 gives 2 and 3. A kick acts on this pair alone, because the
                        // first order does not couple the planes.
                        const int plane = term.i / 2 * 2;
                        second[plane](j, l) += behind(plane, term.i) * product;
                        second[plane + 1](j, l) += behind(plane + 1, term.i) * product;
                    }
            }
        }
}

void MirrorX(OPTICAL_MATRIX& first, SecondOrderMap& second)
{
    constexpr double sign[6] = {-1, -1, 1, 1, 1, 1};
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            // A coefficient changes its sign when an odd number of its indices belongs to x or a.
            // So x from x^2 turns around, while x from x times momentum stays.
            first(i, j) *= sign[i] * sign[j];
            for (int k = 0; k <= j; ++k) second[i](j, k) *= sign[i] * sign[j] * sign[k];
        }
}

void ExchangePlanes(OPTICAL_MATRIX& first, SecondOrderMap& second)
{
    constexpr int other[6] = {2, 3, 0, 1, 4, 5};
    // Copies are needed because the entries change places within the same arrays. The larger index
    // is put first again: the product y x at (2, 0) would otherwise land at (0, 2), outside the
    // stored triangle.
    const OPTICAL_MATRIX oldFirst = first;
    const SecondOrderMap oldSecond = second;
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            first(other[i], other[j]) = oldFirst(i, j);
            for (int k = 0; k <= j; ++k)
                second[other[i]](std::max(other[j], other[k]), std::min(other[j], other[k])) = oldSecond[i](j, k);
        }
}

void BuildMultipoleMatrix(const FieldRegion& region, bool secondOrder, OPTICAL_MATRIX& first, SecondOrderMap& second,
                          bool convert)
{
    const double h = region.h, h2 = h * h, h3 = h2 * h;
    FillFieldMatrix(region.kx2, region.ky2, h, region.length, first);
    first.SetUnitsFlag(OpticsUnits::Cm);
    if (secondOrder) {
        // The equations of motion with the slopes x' and y' along the reference path. Those of the ray itself, which
        // count outside, are smaller by 1 + h x.
        SecondOrderMap drive;
        // A region of the type FirstOrder matches neither branch; its drive stays empty and its
        // second order becomes zero.
        const bool bend = region.type == FieldRegion::Bend || region.type == FieldRegion::Multipole;
        if (bend) {
            drive[1](0, 0) = (2 * region.n - 1 - region.beta) * h3;
            drive[1](1, 1) = h / 2;
            drive[1](5, 0) = (2 - region.n) * h2;
            drive[1](5, 5) = -h;
            drive[1](2, 2) = (region.beta - region.n / 2) * h3;
            drive[1](3, 3) = -h / 2;
            drive[3](2, 0) = 2 * (region.beta - region.n) * h3;
            drive[3](3, 1) = h;
            drive[3](5, 2) = region.n * h2;
        } else if (region.type == FieldRegion::Sextupole) {
            // Undoes the factor 100 in ks. The opposite signs of x^2 and y^2 and the doubled
            // product x y belong to one sextupole field, so the three terms must change together.
            const double q = 100 * region.ks;
            drive[1](0, 0) = -q;
            drive[1](2, 2) = q;
            drive[3](2, 0) = 2 * q;
        }
        FillSecondOrder(region.kx2, region.ky2, h, region.length, drive, second);
        if (bend) {
            // At the entrance the slope is the angle times 1 + h x, in both planes. Its product
            // with x is already of second order, so the first-order response to a slope carries it
            // to the exit.
            for (int i = 0; i < 4; ++i) {
                second[i](1, 0) += h * first(i, 1);
                second[i](3, 0) += h * first(i, 3);
            }
            for (int j = 0; j < 6; ++j)
                for (int k = 0; k <= j; ++k) {
                    // At the exit h times position times slope is taken off the angles. For j == k
                    // the sum below counts the same product twice, hence the half.
                    const double same = j == k ? 0.5 : 1;
                    for (int i = 1; i < 4; i += 2)
                        second[i](j, k) -= h * same * (first(0, j) * first(i, k) + first(0, k) * first(i, j));
                }
        }
        for (OPTICAL_MATRIX& output : second) output.SetUnitsFlag(OpticsUnits::Cm);
    }
    // An empty map is converted in place of the caller's when no second order is asked for, which
    // leaves the caller's untouched.
    SecondOrderMap none;
    if (convert) ConvertFromSI(first, secondOrder ? second : none);
}

// ---- electrostatic dipole

namespace
{
// Quadratic terms of the equations of motion in a toroidal field, from the Hamiltonian with the path as variable. The
// energy of an ion changes with the potential at which it enters. a and b are momenta in units of the reference one.
SecondOrderMap MakeElectrostaticDrive(double h, double beta, double ct)
{
    // potential x + a2 x^2 / 2 + a3 x^3 / 6 + (b0 + b1 x) y^2 / 2 in units of the field; the plates are concentric
    const double a2 = -h * (1 + ct), a3 = 2 * h * h * (1 + ct + ct * ct);
    const double b0 = h * ct, b1 = -h * h * ct * (1 + 2 * ct);
    const double beta2 = beta * beta, slow = 1 - beta2;
    const double xxx = h * a3 / 6 + a2 * h * h * (1 - beta2 / 2) + h * h * h * slow;
    const double xyy = h * b1 / 2 + b0 * h * h * (1 - beta2 / 2);
    const double xxd = -slow * (a2 * h / 2 + 2.5 * h * h);
    const double yyd = -slow * b0 * h / 2;
    const double xdd = h * slow * (1 + beta2 / 2);

    // The terms are derivatives of one Hamiltonian, which ties them together: its part xyy * x *
    // y^2 gives -xyy y^2 for a and -2 xyy x y for b. Changing one alone would make the map
    // unsymplectic.
    SecondOrderMap drive;
    drive[0](1, 0) = drive[2](3, 0) = 2 * h;
    drive[0](5, 1) = drive[2](5, 3) = -1;
    drive[1](0, 0) = -3 * xxx;
    drive[1](1, 1) = drive[1](3, 3) = -h;
    drive[1](2, 2) = -xyy;
    drive[1](5, 0) = -2 * xxd;
    drive[1](5, 5) = -xdd;
    drive[3](2, 0) = -2 * xyy;
    drive[3](5, 2) = -2 * yyd;
    return drive;
}
}    // namespace

void BuildElectrostaticMatrix(const IdealMagnetParams& params, OPTICAL_MATRIX& first, SecondOrderMap& second)
{
    // The electric rigidity is momentum times velocity, so a relative change of momentum counts 2
    // - beta^2 times: twice for slow ions, once near the speed of light.
    const double h = 1 / params.electrodeRadius, bend = h * (2 - params.p * params.p);
    FillFieldMatrix(params.kx2, params.ky2, bend, params.length, first);
    for (OPTICAL_MATRIX& output : second) output.Zero();
    if (params.secondOrder) {
        FillSecondOrder(params.kx2, params.ky2, bend, params.length, MakeElectrostaticDrive(h, params.p, params.n),
                        second);
        // from slopes to momenta at the entrance, and back at the exit
        for (int i = 0; i < 4; ++i) {
            // A momentum is the slope times 1 + deviation, and the exit divides by the same
            // factor. Without a field the two corrections of the angle cancel, as they must.
            second[i](5, 1) += first(i, 1);
            second[i](5, 3) += first(i, 3);
        }
        for (int j = 0; j < 6; ++j) {
            second[1](5, j) -= first(1, j);
            second[3](5, j) -= first(3, j);
        }
    }
    // The map is built with positive curvature in x. Mirroring has to come before the exchange of
    // planes, while the bending plane is still x.
    if (params.angle < 0) MirrorX(first, second);
    if (params.verticalPlane) ExchangePlanes(first, second);
    ConvertFromSI(first, second);
}
