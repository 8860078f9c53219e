#include "nucdata/decay/decaymodels.h"

#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

// Decay through the Coulomb and centrifugal barrier between two touching nuclei. The width is 2 P g2, with P the
// penetrability at the touching radius and g2 the reduced width of a single particle that moves freely inside.

namespace {

constexpr double ElectronCharge2_MeVfm = 1.43996448;

struct Channel {
    double rho;           // touching radius x wave number
    double eta;           // Coulomb parameter
    double unit_MeV;      // hbar^2 / (mu R^2)
};

Channel OpenChannel(double A1, double Z1, double A2, double Z2, double r0_fm, double q_MeV)
{
    const double reducedMass_MeV = A1 * A2 / (A1 + A2) * MassUnit_MeV;
    const double radius_fm = r0_fm * (std::cbrt(A1) + std::cbrt(A2));
    const double wave = std::sqrt(2 * reducedMass_MeV * q_MeV) / HbarC_MeVfm;
    return {wave * radius_fm, Z1 * Z2 * ElectronCharge2_MeVfm * reducedMass_MeV / (HbarC_MeVfm * HbarC_MeVfm * wave),
            std::pow(HbarC_MeVfm / radius_fm, 2) / reducedMass_MeV};
}

// Integral of the decay constant of the wave from rho to the outer turning point.
double BarrierAction(double rho, double eta, double lambda)
{
    const double s2 = lambda * lambda + 2 * eta * rho - rho * rho;
    const double outer = std::hypot(eta, lambda);
    if (s2 <= 0 || rho >= eta + outer) return 0;
    const double s = std::sqrt(s2);
    return eta * (std::numbers::pi / 2 - std::asin((rho - eta) / outer)) - s +
           lambda * std::log((lambda * lambda + eta * rho + lambda * s) / (rho * outer));
}

double SemiclassicalPenetrability(const Channel& channel, int L)
{
    const double rho = channel.rho, lambda = L + 0.5;
    const double height = lambda * lambda / (rho * rho) + 2 * channel.eta / rho - 1;
    return rho * std::sqrt(std::abs(height)) * std::exp(-2 * BarrierAction(rho, channel.eta, lambda));
}

// Logarithmic derivative of the outgoing Coulomb wave, a continued fraction that converges outside the barrier.
// A.R. Barnett et al., Comput. Phys. Commun. 27 (1982) 147.
std::complex<double> OutgoingDerivative(double rho, double eta, int L)
{
    using namespace std::complex_literals;
    std::complex<double> a = 1i * eta - double(L), b = 1i * eta + double(L + 1), d = 2 * (rho - eta) + 2i;
    std::complex<double> fraction = a * b / d, inverse = 1.0 / d, direct = 1e30;
    for (int k = 1; k < 10000; ++k) {
        a += 1;
        b += 1;
        d += 2i;
        inverse = 1.0 / (d + a * b * inverse);
        direct = d + a * b / direct;
        fraction *= direct * inverse;
        if (std::abs(direct * inverse - 1.0) < 1e-13) break;
    }
    return 1i * (1 - eta / rho) + 1i / rho * fraction;
}

// rho / (F^2 + G^2): the outgoing wave is followed inwards from where it is free.
double ExactPenetrability(const Channel& channel, int L)
{
    if (BarrierAction(channel.rho, channel.eta, L + 0.5) > 150) return 0;    // no decay in the age of the universe

    const double turning = channel.eta + std::sqrt(channel.eta * channel.eta + L * (L + 1.0));
    double rho = std::max(channel.rho, turning * 1.1 + 3);
    std::complex<double> slope = OutgoingDerivative(rho, channel.eta, L);
    std::complex<double> wave = 1 / std::sqrt(slope.imag());
    slope *= wave;

    const auto curvature = [&](double x) { return 2 * channel.eta / x + L * (L + 1.0) / (x * x) - 1; };
    while (rho > channel.rho) {
        const double h = -std::min({0.05, 0.02 * rho, rho - channel.rho});
        const double w0 = curvature(rho), w1 = curvature(rho + h / 2), w2 = curvature(rho + h);
        const auto k1 = w0 * wave, k2 = w1 * (wave + h / 2 * slope), k3 = w1 * (wave + h / 2 * slope + h * h / 4 * k1),
                   k4 = w2 * (wave + h * slope + h * h / 2 * k2);
        wave += h * slope + h * h / 6 * (k1 + k2 + k3);
        slope += h / 6 * (k1 + 2.0 * k2 + 2.0 * k3 + k4);
        rho = rho + h - channel.rho < 1e-12 ? channel.rho : rho + h;
    }
    return channel.rho / std::norm(wave);
}

template <class Penetrability>
DecayWidths Widths(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV,
                   double reducedWidth, Penetrability penetrability)
{
    DecayWidths widths{};
    if (!(A1 > 0 && Z1 > 0 && A2 > 0 && Z2 > 0 && r0_fm > 0 && q_MeV > 0)) return widths;
    const Channel channel = OpenChannel(A1, Z1, A2, Z2, r0_fm, q_MeV);
    for (int L = 0; L <= std::min(Lmax, static_cast<int>(widths.size()) - 1); ++L) {
        widths[L] = 2 * reducedWidth * channel.unit_MeV * penetrability(channel, L);
    }
    return widths;
}

}  // namespace

DecayWidths DecayHalfLifeModel1(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV)
{
    // Wigner's limit of the reduced width
    return Widths(A1, Z1, A2, Z2, Lmax, r0_fm, q_MeV, 1.5, ExactPenetrability);
}

DecayWidths DecayHalfLifeModel2(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV)
{
    // B.A. Brown, Phys. Rev. C 43 (1991) R1513
    return Widths(A1, Z1, A2, Z2, Lmax, r0_fm, q_MeV, 1.0, SemiclassicalPenetrability);
}

DecayWidths CalcProtonDecayWidths(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV)
{
    return (Options().protonCode == 0 ? DecayHalfLifeModel1 : DecayHalfLifeModel2)(A1, Z1, A2, Z2, Lmax, r0_fm, q_MeV);
}
