#include "evaporation/leveldensity.h"

#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/element.h"
#include "numerics/numericutilities.h"

#include <algorithm>
#include <cmath>

namespace {

enum StateDensityMode { Equidistant = 0, WithPairing = 1, WithPairingAndShells = 2 };

int GetStateDensityMode(int A, const EvaporationSettings& settings)
{
    if (settings.modeManual) return settings.stateDensityMode;
    return A > settings.autoAPairing ? WithPairingAndShells : Equidistant;
}

// Surface of the saddle shape over that of a sphere, against 1 - fissility in steps of 0.04; after Myers, Droplet Model
// of Atomic Nuclei (1977).
double SaddleSurfaceFactor(int A, int Z)
{
    static const double table[] = {1,      1.0034, 1.0132, 1.0293, 1.0520, 1.0822, 1.1223,
                                   1.1762, 1.2430, 1.2762, 1.2836, 1.2845, 1.2832, 1.2814};
    constexpr int last = 13;
    const double place = std::clamp((1 - Fissility(A, Z)) / 0.04, 0.0, static_cast<double>(last));
    const int i = std::min(static_cast<int>(place), last - 1);
    return table[i] + (place - i) * (table[i + 1] - table[i]);
}

// Below this effective energy the Fermi-gas formula diverges; the density goes on exponentially.
constexpr double FermiGasLimit_MeV = 2;

}

double FermiGasParameter(double A, double surface)
{
    const double A13 = std::cbrt(A);
    return 0.073 * A + 0.095 * surface * A13 * A13;
}

LevelModel::LevelModel(int Z, int N, NuclearShape shape, const EvaporationSettings& settings)
{
    const int A = std::max(Z + N, 1);
    const bool saddle = shape == NuclearShape::Saddle;
    const int mode = GetStateDensityMode(A, settings);
    const double A13 = std::cbrt(static_cast<double>(A));

    a = FermiGasParameter(A, saddle ? SaddleSurfaceFactor(A, Z) : 1);
    logA = std::log(a);
    if (mode >= WithPairing) {
        const double gap = (saddle ? settings.deltaOddEvenFission : settings.deltaOddEven) / std::sqrt(A);
        pairingShift = gap * ((Z % 2 == 0) + (N % 2 == 0));
        const double levelSpacing = 6 * a / (M_PI * M_PI);
        condensation = 2 * gap - levelSpacing * gap * gap / 4;
    }
    if (mode >= WithPairingAndShells && !saddle) {
        shell = GroundStateShellEnergy(Z, N);
        // The gaps of deformed nuclei are narrower than those of spheres, so less heat washes them out. The energy
        // makes the residues of cold fusion with lead as frequent as measured: Oganessian et al., PRC 64 (2001) 054606.
        constexpr double deformedFading_MeV = 10;
        shellFading = std::lerp(a / (0.4 * A13 * A), 1 / deformedFading_MeV, GetDeformedShellShare(Z));
    }
}

double LevelModel::EffectiveEnergy(double excitation_MeV) const
{
    if (condensation == 0 && shell == 0) return excitation_MeV;
    const double U = excitation_MeV - pairingShift;
    double W = U;
    if (U > 0) {
        if (shell != 0) W += shell * (1 - std::exp(-U * shellFading));
        W += condensation * (U < 10 ? 1 - Sqr(1 - U / 10) : 1);
    }
    return W;
}

void LevelModel::Get(double excitation_MeV, double& logDensity, double& temperature) const
{
    const double W = EffectiveEnergy(excitation_MeV);
    if (W >= FermiGasLimit_MeV) {
        logDensity = 2 * std::sqrt(a * W) - 0.25 * logA - 1.25 * std::log(W) - 1.9126;
        temperature = std::sqrt(W / a);
    } else {
        const double slope = std::max(std::sqrt(a / FermiGasLimit_MeV) - 0.625, 0.3);
        logDensity = 2 * std::sqrt(a * FermiGasLimit_MeV) - 0.25 * logA - 1.25 * M_LN2 - 1.9126 +
                     slope * (W - FermiGasLimit_MeV);
        temperature = std::sqrt(FermiGasLimit_MeV / a) * (0.75 + (W > 0 ? W * W / 16 : 0));
    }
    if (excitation_MeV <= 1e-10) temperature = 0;
}

double LevelModel::LogDensity(double excitation_MeV) const
{
    double logDensity, temperature;
    Get(excitation_MeV, logDensity, temperature);
    return logDensity;
}

double LevelModel::Temperature(double excitation_MeV) const
{
    double logDensity, temperature;
    Get(excitation_MeV, logDensity, temperature);
    return temperature;
}

double LevelModel::GetParameter(double excitation_MeV) const
{
    const double U = std::max(excitation_MeV - pairingShift, 0.0);
    // for U -> 0 the shell term tends to a limit of its own
    return a * (1 + shell * (U > 1e-6 ? (1 - std::exp(-U * shellFading)) / U : shellFading));
}

namespace {

LevelModel MakeLevelModel(const Celement& nucleus, NuclearShape shape)
{
    return LevelModel(nucleus.GetZ(), nucleus.GetN(), shape, Settings().evaporation);
}

}

double LevelDensity(const Celement& nucleus, double excitation_MeV)
{
    return std::exp(MakeLevelModel(nucleus, NuclearShape::GroundState).LogDensity(excitation_MeV));
}

double NuclearTemperature(const Celement& nucleus, double excitation_MeV)
{
    return MakeLevelModel(nucleus, NuclearShape::GroundState).Temperature(excitation_MeV);
}

double LevelDensityParameter(const Celement& nucleus, NuclearShape shape)
{
    return MakeLevelModel(nucleus, shape).GetParameter();
}

double LevelDensityParameter(const Celement& nucleus, double excitation_MeV, NuclearShape shape)
{
    return MakeLevelModel(nucleus, shape).GetParameter(excitation_MeV);
}

double PairingShift(const Celement& nucleus, bool forced, NuclearShape shape)
{
    EvaporationSettings settings = Settings().evaporation;
    if (forced) {
        settings.modeManual = 1;
        settings.stateDensityMode = WithPairing;
    }
    return LevelModel(nucleus.GetZ(), nucleus.GetN(), shape, settings).GetPairingShift();
}

double CubeRootPolynomial(double A, const EvaporationSettings& settings)
{
    const double* a = settings.autoA;
    const double A13 = std::cbrt(A);
    return a[0] + a[1] * A13 + a[2] * A13 * A13;
}

double InterpolateSettingAtMass(double A)
{
    const BreakupOptions& options = Options();
    if (A <= 50) return options.BreakupTemperature050;
    if (A >= 250) return options.BreakupTemperature250;
    if (A <= 150) return InterpolateLinear(50, options.BreakupTemperature050, 150, options.BreakupTemperature150, A);
    return InterpolateLinear(150, options.BreakupTemperature150, 250, options.BreakupTemperature250, A);
}
