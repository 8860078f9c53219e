/*
 * Checks first- and second-order transfer matrices of magnets and electrostatic dipoles against
 * rays traced numerically through the same fields. A tracer carries one start ray through the
 * region in small steps of path length; Measure turns such rays into coefficients by finite
 * differences, and ExpectSameMap compares them with the result of BuildMultipoleMatrix or
 * BuildElectrostaticMatrix. The other tests trace nothing: they compare with a plain drift, with
 * limiting shapes of the plates and with known image points.
 */
#include "beamline/optics/transfermatrix.h"

#include "beamline/optics/idealmagnet.h"
#include "beamline/raytracing.h"

// A magnetic field along a reference path of curvature h. Field and momentum are in units of the reference particle: a
// field of h bends it along the path.
struct Field {
    double x, y;
};
// Integrates the Lorentz force in the curved frame, with the path length s along the reference as
// the independent variable. The field must return h on the axis: then the bending term -B.y and
// the frame term h cancel, and the reference particle stays at x = 0.
static Tracer MagneticTracer(double h, double length, std::function<Field(double x, double y)> field)
{
    // Captured by copy, since the tracer outlives the arguments of this function.
    return [=](const Ray& start) {
        // The start holds slopes, so the total momentum 1 + d is split here: ps is its part along
        // the path, and slope times ps gives px and py.
        const double ps = (1 + start[5]) / std::sqrt(1 + start[1] * start[1] + start[3] * start[3]);
        std::array<double, 5> ray{start[0], start[1] * ps, start[2], start[3] * ps, ps};    // x, px, y, py, ps
        const auto derivative = [&](double, const std::array<double, 5>& v) {
            const auto [x, px, y, py, along] = v;
            const Field B = field(x, y);
            // Path length per unit of reference length, divided by ps. Outside the axis the arc is
            // longer by 1 + h * x.
            const double path = (1 + h * x) / along;
            return std::array<double, 5>{path * px, -path * along * B.y + h * along, path * py, path * along * B.x,
                                         path * (px * B.y - py * B.x) - h * px};
        };
        constexpr int steps = 400;
        for (int i = 0; i < steps; ++i) ray = RungeKutta(ray, 0, length / steps, derivative);
        // Back to slopes. A magnetic field does no work, so the momentum fraction leaves as it
        // came; the path length stays 0 because ExpectSameMap does not compare that row.
        return Ray{ray[0], ray[1] / ray[4], ray[2], ray[3] / ray[4], 0, start[5]};
    };
}

TEST(TransferMatrix, FieldRegionsAgreeWithRays)
{
    struct Case {
        const char* what;
        double h, length, n, beta, quadrupole, sextupole;    // 1/m, m, -, -, 1/m2, 1/m3
    };
    const Case cases[] = {
        {"homogeneous bend of 90 degrees", 1, M_PI / 2, 0, 0, 0, 0},
        {"bend with field gradient", 0.4, 1.8, 0.3, 0.7, 0, 0},
        {"equal focusing in both planes", 0.5, 2.0, 0.5, 0, 0, 0},
        {"the planes in resonance, kx = 2 ky", 0.5, 2.0, 0.2, 0.1, 0, 0},
        {"strong gradient, defocusing in x", 0.3, 1.0, 12, -3, 0, 0},
        {"no focusing in x", 0.5, 1.5, 1, 0.2, 0, 0},
        {"quadrupole that focuses in x", 0, 0.6, 0, 0, 2.5, 0},
        {"quadrupole that focuses in y, with sextupole", 0, 0.6, 0, 0, -2.5, 4},
        {"sextupole", 0, 0.4, 0, 0, 0, 8},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        FieldRegion region;
        region.length = c.length;
        region.h = c.h;
        region.n = c.n;
        region.beta = c.beta;
        // Focusing strengths from the field index. With h = 0.5 and n = 0.2 they are 0.2 and 0.05,
        // so kx is twice ky, the resonance case of the table.
        region.kx2 = (1 - c.n) * c.h * c.h;
        region.ky2 = c.n * c.h * c.h;
        if (c.quadrupole != 0) {
            region.type = FieldRegion::Multipole;
            // A multipole is described as a bend of vanishing curvature. The gradient then has to
            // come from n and beta: -n * h * h gives the quadrupole strength again, and beta * h *
            // h * h the sextupole strength. A strength of 2.5 makes n = -2.5e24.
            region.h = 1e-12;
            region.kx2 = c.quadrupole;
            region.ky2 = -c.quadrupole;
            region.n = -c.quadrupole / 1e-24;
            region.beta = c.sextupole / 1e-36;
        } else if (c.sextupole != 0) {
            region.type = FieldRegion::Sextupole;
            region.ks = c.sextupole / 100;
        }
        OPTICAL_MATRIX first;
        SecondOrderMap second;
        BuildMultipoleMatrix(region, true, first, second);

        // Gradient and second-order coefficient of the traced field, from c and not from the
        // region, whose h may have been replaced by 1e-12. For h = 0.4, n = 0.3, beta = 0.7 they
        // are -0.048 and 0.0448.
        const double h = c.h, g = -c.n * h * h + c.quadrupole, b = c.beta * h * h * h + c.sextupole;
        const auto field = [=](double x, double y) {    // solves Maxwell's equations to second order
            // The y * y term cancels the divergence that the x terms leave; its part h * g comes
            // from the curved frame and vanishes in a straight magnet.
            return Field{(g + 2 * b * x) * y, h + g * x + b * x * x - y * y / 2 * (2 * b + h * g)};
        };
        // The tolerance holds for the first order; ExpectSameMap allows 30 times as much, 9e-5,
        // for the second.
        ExpectSameMap(Measure(MagneticTracer(h, c.length, field)), first, &second, 3e-6);
        EXPECT_NEAR(first.Determinant(), 1, 1e-9);
    }
}

TEST(TransferMatrix, DriftOfTwoMetres)
{
    OPTICAL_MATRIX first;
    SecondOrderMap second;
    // Curvature and focusing are zero here, so a solution of the form sin(k * L) / k must reach
    // its limit L without dividing by zero.
    BuildMultipoleMatrix({FieldRegion::Bend, 0, 0, 0, 0, 0, 2, 0}, true, first, second);
    OPTICAL_MATRIX drift(OpticsUnits::Cm);
    // 1 mrad over 2 m gives 2 mm, which is 0.2 cm.
    drift(0, 1) = drift(2, 3) = 0.2;    // cm/mrad
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            EXPECT_DOUBLE_EQ(first(i, j), drift(i, j));
            for (int k = 0; k <= j; ++k) EXPECT_EQ(second[i](j, k), 0);
        }
}

// The potential is that of the plates, in units of the rest energy; its force keeps the reference particle on the circle.
static Tracer ElectrostaticTracer(double h, double length, double beta, bool spherical)
{
    // Momentum in units of m c, and the force p * v that holds the particle on a circle, before
    // division by the radius. For beta = 0.6 they are 0.75 and 0.45.
    const double p0 = beta / std::sqrt(1 - beta * beta), strength = p0 * beta;
    const auto potential = [=](double x, double y) {
        // Both potentials are zero on the axis and rise there with the slope strength * h, so the
        // reference particle keeps its speed and its circle for either shape.
        if (!spherical) return strength * std::log(1 + h * x);
        return strength * (1 - 1 / std::hypot(1 + h * x, h * y));
    };
    return [=](const Ray& start) {
        // The total energy is fixed before the entrance, where the potential is zero, and stays
        // constant along the ray.
        const double before = p0 * (1 + start[5]), total = std::sqrt(1 + before * before);
        const double ps = before / std::sqrt(1 + start[1] * start[1] + start[3] * start[3]);
        // The potential step at the edge changes the momentum along the path but not px and py, so
        // these enter with their values from outside.
        std::array<double, 4> ray{start[0], start[1] * ps, start[2], start[3] * ps};    // x, px, y, py
        const auto derivative = [&](double, const std::array<double, 4>& v) {
            const auto [x, px, y, py] = v;
            const double energy = total - potential(x, y);
            // The momentum along the path follows from energy conservation and needs no equation
            // of its own, hence four variables instead of the five of the magnetic tracer.
            const double along = std::sqrt(energy * energy - 1 - px * px - py * py), path = (1 + h * x) / along;
            constexpr double d = 1e-5;
            const double forceX = -(potential(x + d, y) - potential(x - d, y)) / (2 * d);
            const double forceY = -(potential(x, y + d) - potential(x, y - d)) / (2 * d);
            return std::array<double, 4>{path * px, path * energy * forceX + h * along, path * py,
                                         path * energy * forceY};
        };
        constexpr int steps = 300;
        for (int i = 0; i < steps; ++i) ray = RungeKutta(ray, 0, length / steps, derivative);
        // Behind the exit the potential is gone and the total momentum is again the one before the
        // entrance. The slopes must be taken with this value, not with the one between the plates.
        const double out = std::sqrt(before * before - ray[1] * ray[1] - ray[3] * ray[3]);
        return Ray{ray[0], ray[1] / out, ray[2], ray[3] / out, 0, start[5]};
    };
}

TEST(TransferMatrix, ElectrostaticDipoleAgreesWithRays)
{
    struct Case {
        const char* what;
        int electrodes;
        double beta, radius, angle;    // v/c, m, degrees
        int vertical;
    };
    const Case cases[] = {
        {"cylinder, slow ions", IdealMagnetParams::Cylindrical, 0.01, 2, 60, 0},
        {"cylinder, fast ions", IdealMagnetParams::Cylindrical, 0.6, 2, 60, 0},
        {"sphere, fast ions", IdealMagnetParams::Spherical, 0.6, 1.5, 80, 0},
        {"sphere, bent to the other side", IdealMagnetParams::Spherical, 0.3, 1.5, -80, 0},
        {"cylinder, vertical", IdealMagnetParams::Cylindrical, 0.3, 2, 45, 1},
        {"sphere, vertical to the other side", IdealMagnetParams::Spherical, 0.3, 2, -45, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        IdealMagnetParams dipole;
        dipole.electrodeKind = c.electrodes;
        dipole.p = c.beta;
        dipole.electrodeRadius = c.radius;
        dipole.angle = c.angle;
        dipole.verticalPlane = c.vertical;
        // Set after the parameters; the length is read from the dipole below, once the type is
        // known.
        dipole.SetType(IdealMagnetParams::Electrostatic);
        OPTICAL_MATRIX first;
        SecondOrderMap second;
        BuildElectrostaticMatrix(dipole, first, second);
        EXPECT_NEAR(first.Determinant(), 1, 1e-9);

        const Tracer horizontal = ElectrostaticTracer(1 / c.radius, dipole.length, c.beta,
                                                      c.electrodes == IdealMagnetParams::Spherical);
        // The tracer bends in its own x plane towards one side. A vertical dipole therefore hands
        // its y to the tracer as x, and a negative angle reverses the sign: for -45 degrees, y = 1
        // mm enters as x = -1 mm.
        const auto turned = [&](const Ray& r) {    // a mirror or a quarter turn of the same dipole
            const double s = c.angle < 0 ? -1 : 1;
            return c.vertical ? Ray{s * r[2], s * r[3], r[0], r[1], 0, r[5]} : Ray{s * r[0], s * r[1], r[2], r[3], 0, r[5]};
        };
        // The inverse of the turn above; both must change together, or the measured rows and
        // columns belong to different axes.
        const auto back = [&](const Ray& r) {
            const double s = c.angle < 0 ? -1 : 1;
            return c.vertical ? Ray{r[2], r[3], s * r[0], s * r[1], 0, r[5]} : Ray{s * r[0], s * r[1], r[2], r[3], 0, r[5]};
        };
        ExpectSameMap(Measure([&](const Ray& r) { return back(horizontal(turned(r))); }), first, &second, 3e-6);
    }
}

TEST(TransferMatrix, ToroidalPlatesLieBetweenCylinderAndSphere)
{
    const auto map = [](int electrodes, double verticalRadius) {
        IdealMagnetParams dipole;
        dipole.electrodeKind = electrodes;
        dipole.verticalRadius = verticalRadius;
        dipole.electrodeRadius = 2;
        dipole.p = 0.2;
        dipole.SetType(IdealMagnetParams::Electrostatic);
        OPTICAL_MATRIX first;
        SecondOrderMap second;
        BuildElectrostaticMatrix(dipole, first, second);
        return std::pair(first, second);
    };
    // Compares six rows and columns, with the path length too, which ExpectSameMap leaves out.
    const auto expectSame = [](const auto& a, const auto& b) {
        for (int i = 0; i < 6; ++i)
            for (int j = 0; j < 6; ++j) {
                EXPECT_NEAR(a.first(i, j), b.first(i, j), 1e-8);
                for (int k = 0; k <= j; ++k) EXPECT_NEAR(a.second[i](j, k), b.second[i](j, k), 1e-8);
            }
    };
    // With equal radii in both planes, 2 and 2, the torus is a sphere. With a vertical radius of
    // 1e12 the plates are practically straight in that direction, as in a cylinder.
    expectSame(map(IdealMagnetParams::Toroidal, 2), map(IdealMagnetParams::Spherical, 1));
    expectSame(map(IdealMagnetParams::Toroidal, 1e12), map(IdealMagnetParams::Cylindrical, 1));
}

// At low velocity a cylinder images point to point after pi / sqrt(2), a sphere after pi in both planes.
TEST(TransferMatrix, ElectrostaticImages)
{
    IdealMagnetParams dipole;
    dipole.electrodeRadius = 1;
    OPTICAL_MATRIX first;
    SecondOrderMap second;
    // The cylinder focuses with k = sqrt(2) / radius, so the phase reaches pi after 127.28
    // degrees: the sine term vanishes and the magnification is -1.
    dipole.angle = 180 / std::sqrt(2);
    dipole.electrodeKind = IdealMagnetParams::Cylindrical;
    dipole.SetType(IdealMagnetParams::Electrostatic);
    BuildElectrostaticMatrix(dipole, first, second);
    EXPECT_NEAR(first(0, 1), 0, 1e-9);
    EXPECT_NEAR(first(0, 0), -1, 1e-9);
    dipole.angle = 180;
    dipole.electrodeKind = IdealMagnetParams::Spherical;
    // The type is set again after the change of angle and electrodes, before the matrix is built.
    dipole.SetType(IdealMagnetParams::Electrostatic);
    BuildElectrostaticMatrix(dipole, first, second);
    EXPECT_NEAR(first(0, 1), 0, 1e-9);
    EXPECT_NEAR(first(2, 3), 0, 1e-9);
}
