/*
 * Compares the first and second order matrices of dipole blocks with rays traced independently of
 * them. One tracer uses straight lines and circles in the midplane, the other integrates the
 * motion through a field with soft edges in both planes. Each is a function from a ray at the
 * entrance plane to a ray at the exit plane, in metres and radians, from which Measure takes the
 * coefficients. Further tests cover mirror symmetry, lengths, field and unused faces.
 */
#include "beamline/blocks/block_d.h"
#include "beamline/raytracing.h"
#include "nucdata/kinematics.h"

#include <complex>

// Rays in the midplane of a homogeneous field between curved pole faces: straight lines and circles, exactly.
static Tracer MidplaneTracer(const BLOCK_D& dipole)
{
    const double R = dipole.radius_m, phi = DegToRad(dipole.angle_deg);
    struct Edge {
        double slope, bulge;
        double At(double x) const { return x * slope + x * x * bulge; }    // how far the field begins behind the plane
    };
    const auto edge = [](const DipoleFace& face) {
        const double beta = DegToRad(face.angle_deg);
        // A curve of curvature k that is tilted by beta has the second derivative k / cos^3(beta),
        // and half of it is the factor of x squared. Curvature 0.4 at 15 degrees gives 0.2 / 0.901
        // = 0.222.
        return Edge{std::tan(beta), face.curvature / 2 / std::pow(std::cos(beta), 3)};
    };
    const Edge in = edge(dipole.entrance), out = edge(dipole.exit);
    return [=](const Ray& start) {
        double x = start[0], z = 0, slope = start[1];
        // The face is curved, so its crossing with the straight ray is found by repeated
        // substitution, starting on the entrance plane.
        for (int i = 0; i < 50; ++i) {    // to the entrance face
            z = in.At(x);
            x = start[0] + slope * z;
        }
        // A point of the circle is the centre plus rho times (cos, sin) of its angle. The ray
        // enters at the angle -theta and turns towards negative x; rho grows with the momentum
        // deviation.
        const double theta = std::atan(slope), rho = R * (1 + start[5]);
        const double centreX = x - rho * std::cos(theta), centreZ = z + rho * std::sin(theta);
        // along the circle until the exit face, in the coordinates of the exit plane
        double turn = phi + theta, x2 = 0, z2 = 0, slope2 = 0;
        for (int i = 0; i < 100; ++i) {
            // Adding R measures from the centre of the reference circle, so turning by phi gives
            // the coordinates at the exit. Each pass moves the angle back by the remaining
            // distance to the face, z2 = -At(x2), divided by rho.
            const double px = centreX + rho * std::cos(turn) + R, pz = centreZ + rho * std::sin(turn);
            x2 = px * std::cos(phi) + pz * std::sin(phi) - R;
            z2 = -px * std::sin(phi) + pz * std::cos(phi);
            turn -= (z2 + out.At(x2)) / rho;
        }
        slope2 = -std::tan(turn - phi);
        // The ray left the field at z2, so it is carried in a straight line to the exit plane,
        // where the block's matrix ends.
        return Ray{x2 - slope2 * z2, slope2, 0, 0, 0, start[5]};
    };
}

TEST(Dipole, MidplaneAgreesWithGeometry)
{
    struct Case {
        const char* what;
        double angle, entranceAngle, entranceCurvature, exitAngle, exitCurvature;
    };
    const Case cases[] = {
        {"sector", 60, 0, 0, 0, 0},
        {"parallel faces", 40, 20, 0, 20, 0},
        {"rotated and curved", 50, 15, 0.4, -25, -0.7},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        BLOCK_D dipole;
        dipole.radius_m = 2;
        dipole.angle_deg = c.angle;
        // The face takes its curvature first and its angle second, the reverse of the order in
        // Case.
        dipole.entrance = {c.entranceCurvature, c.entranceAngle};
        dipole.exit = {c.exitCurvature, c.exitAngle};
        dipole.CalcMatrix(true);
        const MeasuredMap rays = Measure(MidplaneTracer(dipole));
        for (int i = 0; i < 2; ++i)
            for (int j : {0, 1, 5}) {
                // The block works in cm, mrad and percent, the tracer in metres, radians and
                // fractions, so the element is converted by its row and its column.
                EXPECT_NEAR(dipole.matrix(i, j) * CmUnits[i] / CmUnits[j], rays.first[i][j], 1e-6) << i << j;
                for (int k : {0, 1, 5}) {
                    // The second order is stored as a lower triangle, so only k up to j is
                    // compared.
                    if (k > j) break;
                    EXPECT_NEAR(dipole.second[i](j, k) * CmUnits[i] / CmUnits[j] / CmUnits[k], rays.second[i][j][k], 1e-4)
                        << i << j << k;
                }
            }
    }
}

// A dipole with soft edges: the field falls off as a logistic function over the width given, and solves Maxwell's
// equations everywhere.
static Tracer SoftEdgeTracer(const BLOCK_D& dipole, double width)
{
    const double R = dipole.radius_m, phi = DegToRad(dipole.angle_deg);
    const double beta1 = DegToRad(dipole.entrance.angle_deg), beta2 = DegToRad(dipole.exit.angle_deg);
    const double exitX = R * (std::cos(phi) - 1), exitZ = R * std::sin(phi);
    // directions into the field, normal to the faces
    const Vector3 in(-std::sin(beta1), 0, std::cos(beta1)), out(std::sin(phi - beta2), 0, -std::cos(phi - beta2));
    const auto field = [=](const Vector3& r) {
        // Each edge adds a step from 0 to 1, so the sum is -1 + 1 + 1 = 1 inside the magnet and -1
        // + 1 + 0 = 0 beyond either face.
        Vector3 B(0, -1, 0);
        const auto add = [&](const Vector3& normal, double depth) {
            // An analytic function of depth + i y: with the real part as the vertical field and
            // the imaginary part as the field along the normal, the Cauchy-Riemann equations make
            // divergence and curl vanish.
            const std::complex<double> f = 1.0 / (1.0 + std::exp(-std::complex<double>(depth, r.y) / width));
            B.AddInPlace({normal.x * f.imag(), f.real(), normal.z * f.imag()});
        };
        add(in, in.x * r.x + in.z * r.z);
        add(out, out.x * (r.x - exitX) + out.z * (r.z - exitZ));
        return B;
    };
    return [=](const Ray& start) {
        // At 40 widths from a face the field has dropped to about exp(-40), so the straight
        // extensions outside cost no accuracy.
        const double margin = 40 * width, length = R * phi + 2 * margin;
        Vector3 direction(start[1], start[3], 1);
        direction.Normalize(1);
        const double back = margin / direction.z;
        std::array<double, 6> ray{start[0] - direction.x * back, start[2] - direction.y * back, -margin,
                                  direction.x, direction.y, direction.z};
        const auto derivative = [&](double, const std::array<double, 6>& v) {
            // The independent variable is the path length. The bend is perpendicular to the
            // direction, which therefore keeps its length of 1.
            const Vector3 bend =
                Vector3(v[3], v[4], v[5]).Cross(field({v[0], v[1], v[2]})).Scaled(1 / R / (1 + start[5]));
            return std::array<double, 6>{v[3], v[4], v[5], bend.x, bend.y, bend.z};
        };
        constexpr int steps = 3000;
        for (int i = 0; i < steps; ++i) ray = RungeKutta(ray, 0, length / steps, derivative);
        const double px = ray[0] - exitX, pz = ray[2] - exitZ, c = std::cos(phi), s = std::sin(phi);
        const double x = px * c + pz * s, z = -px * s + pz * c;
        const double dx = ray[3] * c + ray[5] * s, dz = -ray[3] * s + ray[5] * c;
        return Ray{x - dx / dz * z, dx / dz, ray[1] - ray[4] / dz * z, ray[4] / dz, 0, start[5]};
    };
}

TEST(Dipole, BothPlanesAgreeWithSoftEdges)
{
    constexpr double width = 2e-3;
    BLOCK_D dipole;
    dipole.radius_m = 2;
    dipole.angle_deg = 40;
    dipole.entrance.angle_deg = 25;
    dipole.exit.angle_deg = -15;
    dipole.K1 = 1;    // the integral of f (1 - f) over the gap is the width
    dipole.K2 = 0;
    // Gives a full gap equal to the width, 0.2 cm for 2 mm, so that K1, the integral over the gap,
    // is 1.
    dipole.halfGap_cm = 100 * width / 2;
    dipole.CalcMatrix(true);
    ExpectSameMap(Measure(SoftEdgeTracer(dipole, width), 4e-4), dipole.matrix, &dipole.second, 1e-3);
}

TEST(Dipole, NegativeAngleIsTheMirrorImage)
{
    BLOCK_D right;
    right.entrance = {0.3, 20};
    right.exit = {-0.2, 10};
    right.n = 0.2;
    right.beta = 0.1;
    right.CalcMatrix(true);
    BLOCK_D left;
    left.entrance = right.entrance;
    left.exit = right.exit;
    left.n = right.n;
    left.beta = right.beta;
    // Only the angle changes sign; angles and curvatures of the faces, n and beta keep theirs, as
    // they go with the direction of bending.
    left.angle_deg = -right.angle_deg;
    left.CalcMatrix(true);
    const Ray ray{0.3, 2, -0.2, 1, 0, 0.5};    // cm, mrad, %
    VECTOR v(6), mirrored(6);
    for (int i = 0; i < 6; ++i) v[i] = mirrored[i] = ray[i];
    mirrored[0] = -v[0];
    mirrored[1] = -v[1];
    const VECTOR a = TransportFirstSecond(v, right.second, &right.matrix);
    const VECTOR b = TransportFirstSecond(mirrored, left.second, &left.matrix);
    EXPECT_NEAR(b[0], -a[0], 1e-12);
    EXPECT_NEAR(b[1], -a[1], 1e-12);
    EXPECT_NEAR(b[2], a[2], 1e-12);
    EXPECT_NEAR(b[3], a[3], 1e-12);
}

TEST(Dipole, GeometryAndField)
{
    BLOCK_D dipole;
    // The default magnet has 3 m and 45 degrees: 3 * pi / 4 = 2.35619 m, and 2 / 3 = 0.66667 for
    // the field. Its length is that arc only in element mode.
    EXPECT_NEAR(dipole.GetArcLength(), 2.35619, 1e-5);
    dipole.SetBrho(2);
    EXPECT_NEAR(dipole.GetBRead(), 0.66667, 1e-5);
    EXPECT_DOUBLE_EQ(dipole.GetLength(), 12);
    dipole.SetCalculatedMatrix(ElementMode::Element);
    EXPECT_NEAR(dipole.GetLength(), 2.35619, 1e-5);

    BLOCK_D platform;
    platform.entrance.angle_deg = 30;
    platform.useEntranceFace = false;    // neither its angle nor its fringe field acts
    platform.CalcMatrix(true);
    dipole.CalcMatrix(true);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) EXPECT_DOUBLE_EQ(platform.matrix(i, j), dipole.matrix(i, j));

    BLOCK_D6 compensating;    // the chord between the ends of both legs over twice the sine of half the angle
    // Two legs of 0.4 m meet at 5 degrees; leg is the second one projected on the first. The
    // radius comes to 0.4 / tan(2.5 degrees), about 9.16 m.
    const double theta = DegToRad(5), leg = 0.4 * std::cos(theta);
    EXPECT_NEAR(compensating.radius_m, std::hypot(0.4 + leg, leg * std::tan(theta)) / 2 / std::sin(theta / 2), 1e-9);
}
