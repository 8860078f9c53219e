/*
 * Turns the energies and masses of a nucleus into half-lives for alpha decay, spontaneous fission
 * and proton emission. Each calculation picks its model, calls a bare formula, a table or a width,
 * and cuts the result at StableHalfLife_s. The fission formulas work with logarithms of years and
 * proton emission with widths in MeV; both come back as seconds. The class functions sort a
 * nucleus into bound, below or above the barrier, and proton emission decides by that class
 * whether it has an answer.
 */
#include "nucdata/decay/decaymodels.h"

#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/shell.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

// dM is what the liquid drop misses in the mass of the nucleus.
double SpontaneousFissionLogYears(const Celement& nucleus, int model)
{
    const double Z = nucleus.GetZReal(), N = nucleus.GetNDouble(), A = nucleus.GetADouble();
    const int parity = nucleus.GetParityClass();
    const double x = Z * Z / A;
    if (model == 5) {
        // A.V. Karpov, V.I. Zagrebaev et al., Int. J. Mod. Phys. E 21 (2012) 1250013: in seconds
        const double odd = parity == 0 ? 0 : parity == 3 ? 0.80822 : 1.53897;
        // This fit gives the logarithm of seconds. Subtracting log10(Year_s), about 7.5, brings it
        // to years like the other models.
        return 1146.44 - 75.3153 * x + 1.63792 * x * x - 0.0119827 * x * x * x +
               FissionBarrierOf(nucleus) * (7.23613 - 0.09470222 * x) + odd - std::log10(Year_s);
    }

    // Z. Ren, C. Xu, Nucl. Phys. A 759 (2005) 64, equations 3 to 6
    static constexpr double oddTerms[] = {4.573082, 4.302383, 4.138747, 0};
    // Only models 0 to 3 may get here, as 4 would read past the array.
    // CalcSpontaneousFissionHalfLife resolves 4 into the single formulas before it calls.
    const double odd = parity == 0 ? 0 : oddTerms[model];
    if (model == 0) {
        const double y = x - 33.749512;
        const double dM = GetNuclideMassExcess(nucleus) - GetNuclideMassExcess(nucleus, nullptr, 10001);
        return 24.350359 - 7.839937 * y + 0.325838 * y * y + 0.0148211 * y * y * y + (y - 8.875158) * dM + odd;
    }
    if (model == 1) {
        const double y = x - 30.444904;
        const double shells =
            0.10839 * (N - Z) + 0.0585024 * (Z - 82) * (Z - 82) - 0.0124953 * (N - 126) * (N - 126);
        return 31.196159 - 5.086737 * y - 0.0742314 * y * y - 0.161829 * y * y * y + (y + 0.0398652) * shells + odd;
    }
    // Models 2 and 3 share one formula. Model 2 handles unpaired nucleons by the added term, model
    // 3 has a term of 0 and lowers Z by 2 instead: Z = 100 gives d = 10 for parity 0, else 8.
    const double blocked = model == 3 && parity != 0 ? 2 : 0;
    const double d = Z - 90 - blocked;
    const double g = N - Z - 52;
    return 21.08 + (-548.825021 - 5.359139 * d + 0.767379 * d * d - 4.28222 * g * g) * d / A + odd;
}

namespace {

// Half-life for one or two protons by the width of their orbital; L = 0 takes the orbital from the shell model.
double EmissionHalfLife(const Celement& nucleus, int protons, int momentumChoice, double separation_MeV)
{
    // The option is shifted by one: 1 means L = 0 and 3 means L = 2, while 0 becomes -1 and asks
    // for the shell model.
    int L = momentumChoice - 1;
    if (L < 0) {
        const std::optional<SubLevel> level = Shell::GetLevelOfNucleon(nucleus.GetZ());
        L = level ? level->GetOrbitalL() : 0;
    }
    const DecayWidths widths = GetProtonEmissionWidths(nucleus, protons, L, separation_MeV);
    // The floor of 1e-50 keeps a width of zero from dividing by zero. The half-life is then about
    // 4.6e28 s, which the caller cuts to the stable one.
    return DecayWidthConstant / std::max(widths[std::min<size_t>(L, widths.size() - 1)], 1e-50);
}

}  // namespace

// q_MeV must be positive, since its root is a divisor. For q = 9 and a daughter with Z = 82, model
// 1 gives 134.2 / 3 - 51.37 = -6.6, about 2.4e-7 s.
double AlphaDecayLogHalfLife(double q_MeV, int daughterZ, int model)
{
    const double Z = daughterZ, root = std::sqrt(q_MeV);
    switch (model) {
        case 1: return 9.54 * std::pow(Z, 0.6) / root - 51.37;                      // Phys. Rev. C 46 (1992) 811
        case 2: return (1.001 * Z + 51.89) / root - 51.37;                          // Nuclear Spectroscopy Tables, 1959
        case 3: return 1.598 * (Z / root - std::cbrt(Z) * std::cbrt(Z)) - 19.94;    // Z. Phys. 255 (1972) 419
        default: return NoValue;
    }
}

double CalcAlphaDecayHalfLife(const Celement& nucleus, int model)
{
    const double q = GetNuclearProperty(nucleus, Property::QAlpha);
    const int daughterZ = nucleus.GetZ() - 2;
    if (q < 0.0001 || daughterZ < 1 || model < 0 || model > 4) return NoValue;
    // Applies to every model, so below 1 MeV even a half-life in the database is not looked up.
    if (q < 1) return StableHalfLife_s;

    double halfLife = 0;
    if (model == 0) {
        halfLife = q < 6 ? StableHalfLife_s : GetTableHalfLife(AlphaHalfLives(), nucleus);
    } else if (model == 4) {
        halfLife = GetHalfLifeFromSource(nucleus, HalfLifeSource::Database);
    } else {
        halfLife = std::pow(10, AlphaDecayLogHalfLife(q, daughterZ, model));
    }
    return std::min(halfLife, StableHalfLife_s);
}

int GetAlphaClass(const DecayData& data)
{
    // Each negative energy adds one step: both negative give 1, only the one with the barrier
    // gives 0, none gives -1.
    return -1 + (data.QAlpha < 0) + (data.QAlphaBarrier < 0);
}

double CalcSpontaneousFissionHalfLife(const Celement& nucleus, int model)
{
    if (model < 0 || model > 5) return NoValue;
    if (model == 4) {
        double longest = NoValue;
        // The recursion passes only 0 to 3, so it ends after one level.
        for (int i = 0; i < 4; ++i) longest = std::max(longest, CalcSpontaneousFissionHalfLife(nucleus, i));
        return longest;
    }
    // The exponent is limited before the power is taken, so an extreme fit can't overflow. The
    // clamp then keeps the result above zero and at most stable.
    const double halfLife = std::pow(10, std::min(SpontaneousFissionLogYears(nucleus, model), 23.0)) * Year_s;
    return std::clamp(halfLife, 1e-20, StableHalfLife_s);
}

int GetProtonClass(double separation_MeV, double withBarrier_MeV)
{
    return -1 + (separation_MeV >= 0) + (withBarrier_MeV >= 0);    // an unknown energy counts as negative
}

DecayWidths GetProtonEmissionWidths(const Celement& nucleus, int protons, int Lmax, double separation_MeV)
{
    // A separation energy is negative for an emitter, so -1.2 MeV becomes a decay energy of 1.2. A
    // pair leaves as one particle with A = 2 and Z = 2.
    return CalcProtonDecayWidths(nucleus.GetADouble() - protons, nucleus.GetZReal() - protons, protons, protons, Lmax,
                                 Options().protonRadius, -separation_MeV);
}

double CalcProtonEmissionHalfLife(const Celement& nucleus, DecayData* data)
{
    const DecayData decay = GetDecayMode(nucleus);
    // Filled before the first return, so the caller has the energies even when the answer is
    // NoValue.
    if (data != nullptr) *data = decay;

    const OptionRecord& options = Options();
    const int Z = nucleus.GetZ();
    // Light elements have no inner proton to emit; neutron-unbound nuclei don't live long enough.
    const int one = Z > 1 ? GetProtonClass(decay.S1p, decay.S1pBarrier) : 1;
    const int two = Z > 2 ? GetProtonClass(decay.S2p, decay.S2pBarrier) : 1;
    if (one == -1 || two == -1 || decay.mode == 1 || decay.mode == 2) return NoValue;

    double halfLife = StableHalfLife_s;
    // protonUse 2 leaves out single protons and 1 leaves out pairs. If both channels count, the
    // shorter half-life wins; their rates are not added.
    if (one == 0 && options.protonUse != 2) {
        halfLife = std::min(halfLife, EmissionHalfLife(nucleus, 1, options.protonL1, decay.S1p));
    }
    if (two == 0 && options.protonUse != 1) {
        halfLife = std::min(halfLife, EmissionHalfLife(nucleus, 2, options.protonL2, decay.S2p));
    }
    return halfLife;
}

std::string FormatMassSourceCaption()
{
    const s_mass& masses = Masses();
    if (masses.GetMassMethod() != 0) return std::string("LDM #") + MassFormulaNames[masses.GetMassFormula()];
    // The offset skips the first three characters of the name, so each name in that table must
    // have at least three.
    std::string caption = MassDataBaseNames[masses.GetMassDataBase()] + 3;
    if (masses.GetMassDataBase() == 1) caption += " [" + ExtractFileName(masses.GetUserFile(), true) + "]";
    return caption + Format(" + LDM#%d", masses.GetMassFormula());
}
