/*
 * Computes how ions of one element spread over their charge states in or behind a material, by the
 * model chosen in the options. Each formula fills an array indexed by the number of electrons
 * left, so that charge q stands at Z - q, and returns the mean charge. For a Compound, the results
 * of its elements are added by mass fraction into one static array, which ChargeDistribution shows
 * until the next such calculation overwrites it. Equilibrium results pass through a cache at fixed
 * energies. Only the GLOBAL models can start from a given distribution and follow it through a
 * thickness.
 */
#include "nucdata/matter/chargestates.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "nucdata/compound.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargeexchange.h"
#include "numerics/random.h"
#include "platform/options.h"

using std::exp, std::log, std::pow, std::sqrt;

constexpr double AtRest = 1e-10;  // MeV/u: slower ions have picked up all electrons but one

// With Z held to 200 and charges from 1 up, the index Z - charge never exceeds 199.
static int GetCharge(const Celement& ion) { return std::min(ion.GetZ(), 200); }

static ChargeFractions& LastDistribution()
{
    static ChargeFractions fractions{};
    return fractions;
}

// A reference, not a copy: whoever needs the values beyond the next calculation for a material
// must copy them.
const ChargeFractions& ChargeDistribution() { return LastDistribution(); }

// Horner's scheme, lowest coefficient first, so order + 1 of them are read. Order 2 with {1, 2, 3}
// at x = 2 goes 3, 3 * 2 + 2 = 8, 8 * 2 + 1 = 17.
double EvalPolynomial(int order, double x, const double* coefficients)
{
    double sum = 0;
    for (int i = order; i >= 0; --i) sum = sum * x + coefficients[i];
    return sum;
}

// ---- formulas for one element ----

static double AllIn(ChargeFractions& F, int Z, int charge)
{
    F.fill(0);
    // Index 0 is the bare ion and Z - 1 is charge 1; a neutral atom has no place here. The charge
    // must lie in 1 to Z. For Z = 0 the array stays empty.
    if (Z >= 1) F[Z - charge] = 1;
    return charge;
}

ChargeFractions OneCharge(const Celement& ion, int charge)
{
    ChargeFractions fractions;
    const int Z = GetCharge(ion);
    // The inner max keeps the upper limit from falling below the lower one at Z = 0, for which
    // std::clamp is undefined.
    AllIn(fractions, Z, std::clamp(charge, 1, std::max(Z, 1)));
    return fractions;
}

// The array says charge 1 but the mean returned is 0; CalcMeanChargeAndWidth takes this 0 as its
// sign to stop with width 0.
static double AllAtRest(ChargeFractions& F, int Z)
{
    AllIn(F, Z, 1);
    return 0;
}

// Touches only the first Z elements. An array that sums to zero is left as it is, without a
// division by zero.
static void Normalise(ChargeFractions& F, int Z)
{
    double sum = 0;
    for (int i = 0; i < Z; ++i) sum += F[i];
    if (sum > 0)
        for (int i = 0; i < Z; ++i) F[i] /= sum;
}

static void FillGauss(ChargeFractions& F, int Z, double mean, double width)
{
    F.fill(0);
    width = std::max(width, 0.01);
    // Relative to the nearest charge state, so that something is left of a narrow distribution beside it.
    const double nearest = std::clamp(std::round(mean), 1., double(Z)) - mean;
    for (int i = 0; i < Z; ++i) {
        const double d = Z - i - mean;
        // With mean 9.5 and width 0.01 a plain Gaussian would give exp(-1250) = 0 for charges 9
        // and 10 alike, and nothing to normalise. Measured from the nearest state, both get exp(0)
        // = 1 and end at one half each.
        F[i] = exp((nearest * nearest - d * d) / (2 * width * width));
    }
    Normalise(F, Z);
}

// Width of the Winger model: its formula has a maximum near full velocity, beyond which the width no longer falls.
static double WingerPeakSearch(double X, double L, double T)
{
    const double w0 = -0.7254 + L * (0.3961 + L * 0.1215), w1 = 3.114 - 1.827 * L,
                 w2 = -4.142 + L * (2.01 - L * 0.1678);
    // X is the logarithm of the scaled velocity. The search climbs in steps of 0.01 for as long as
    // the width grows: from below the peak it returns the peak, from the falling side the value at
    // X itself. The negated comparison also ends the loop on NaN.
    for (double best = -1e50;; X += 0.01) {
        const double d = 0.2137 + X * (-0.3749 + X * 0.1283), e1 = 1.114 * exp(-0.04798 * X + 0.09366 * L);
        const double width = exp(w0 + X * (w1 + X * w2)) * (1 - d * exp(T * (e1 - T * 0.1751)));
        if (!(width > best)) return best;
        best = width;
    }
}

// Where A1 x + A2 x^2 + A3 x^3 + A4 x^4 has its first minimum; very far when it has none.
static double HighestWingerVelocity(double A1, double A2, double A3, double A4)
{
    const auto slope = [&](double x) { return A1 + x * (2 * A2 + x * (3 * A3 + x * 4 * A4)); };
    // the slope, negative at first, is highest here
    double high = (-3 * A3 - sqrt(9 * A3 * A3 - 24 * A4 * A2)) / (12 * A4), low = 0;
    // If even the highest slope is not positive, the polynomial falls all the way and the fit
    // holds at every velocity.
    if (slope(high) <= 0) return 1e50;
    // Bisection: the slope stays negative at low and positive at high, so the result lies just
    // beyond the minimum, by at most a millionth of itself.
    while (high - low > 1e-6 * high) {
        const double middle = (low + high) / 2;
        (slope(middle) > 0 ? high : low) = middle;
    }
    return high;
}

// J.A. Winger et al., Nucl. Instrum. Methods B70 (1992) 380
double ChargeStatesWinger(ChargeFractions& F, const Celement& ion, double E, int Zt)
{
    const int Z = GetCharge(ion);
    if (E < AtRest) return AllAtRest(F, Z);
    // The same scaling as in ChargeStatesShima, with the speed of light rounded: 3e10 / 3.6e8 =
    // 83.33.
    double x = 83.33333333333333 * BetaFromEnergy(E) / pow(Z, 0.45);
    const double L = log(Z), T = log(Zt);

    // For every Z and Zt, A1 is negative, A2 positive, and A3 and A4 negative.
    // HighestWingerVelocity relies on these signs: they make its square root real, its starting
    // point positive and the slope at 0 negative.
    const double A1 = -0.5491 * exp(L * (0.7028 - L * (0.1089 - L * 0.001644)) - T * (0.5155 - T * 0.05633));
    const double A2 = 0.005447 * exp(0.8795 * L - 1.091 * T), A3 = -0.0008261 * exp(2.848 * L - 0.2442 * L * L * L);
    constexpr double A4 = -9.293e-05;
    // The mean is highest where the polynomial in the exponent is lowest, which is why a minimum
    // is searched for below.
    const auto meanAt = [&](double v) { return Z * (1 - exp(-0.4662 + v * (A1 + v * (A2 + v * (A3 + v * A4))))); };

    // Fitted to solid targets, the mean charge of heavy ions in hydrogen and helium falls again at high energies, below
    // zero in the end. From its maximum on another model goes on.
    const double highest = HighestWingerVelocity(A1, A2, A3, A4);
    if (x > highest) {
        const double other = ChargeStatesLeon(F, ion, E, Zt);
        // The other model takes over, with its own distribution, only once its mean exceeds the
        // maximum reached here. Until then the velocity is held at that maximum, so the mean never
        // drops at the change; what Leon wrote into F is overwritten further down.
        if (other > meanAt(highest)) return other;
        x = highest;
    }
    const double mean = meanAt(x);

    // The number of electrons left follows a chi-square distribution, with the longer tail towards many of them.
    // The width is fitted to solids too: hydrogen and helium would get up to hundreds of charge states, so they take that of
    // beryllium.
    const double width = WingerPeakSearch(log(x), L, std::max(T, log(4)));
    if (width <= 0 && std::fabs(mean - Z) < 0.01) return AllIn(F, Z, Z);
    const double electrons = Z + 2 - mean;
    // Chosen so that the variable a * (electrons + 2) has k degrees of freedom, which gives mean k
    // / a = electrons and variance 2 k / a^2 = width^2. For electrons = 4 and width = 2: a = 2, k
    // = 8, mean 4, variance 4. The offset of 2 keeps the logarithm below finite for a bare ion.
    double a = 2 * electrons / (width * width + 1e-35), k = a * electrons;
    if (k > 1700) {
        k = 1700;
        // Recomputed from the limited k so that the mean stays; the width then becomes electrons *
        // sqrt(2 / 1700), about 3.4% of electrons.
        a = k / electrons;
    }
    const double u = 1 / k, g = 1 + u * (0.0625 + u * (0.0034722 - u * 0.002681));
    if (!(a > 0 && k > 0 && g > 0)) return ChargeStatesLeon(F, ion, E, Zt);
    const double constant =
        log(a) - k / 2 * std::numbers::ln2 - log(2 * std::numbers::pi) / 2 + k / 2 - (k - 1) / 2 * log(k / 2) - log(g);
    F.fill(0);
    for (int i = 0; i < Z; ++i) {
        // The logarithm of the chi-square density, with Stirling's form for its gamma function.
        // Powers of the order of k / 2 would overflow if taken directly. A constant factor does
        // not matter, since Normalise removes it.
        const double y = a * (i + 2), lnP = constant + (k / 2 - 1) * log(y) - y / 2;
        F[i] = lnP > -1000 ? exp(lnP) : 0;
    }
    Normalise(F, Z);
    return mean;
}

// A. Leon et al., At. Data Nucl. Data Tables 69 (1998) 217
double ChargeStatesLeon(ChargeFractions& F, const Celement& ion, double E, int Zt)
{
    const int Z = GetCharge(ion);
    if (E < AtRest) return AllAtRest(F, Z);
    OptionRecord& options = Options();
    // Written back into the options themselves: a value out of range, or NaN, is replaced for all
    // later calls too. TabChargeBase::Add depends on this being done before it reads the settings.
    if (!(options.G_LeonP > 0 && options.G_LeonP <= 10)) options.G_LeonP = 0.477;

    const double y = BetaFromEnergy(E) / pow(Z, options.G_LeonP);
    // Close to 1 for light ions; for Z = 92 the exponent is -3.69 and the factor 0.975.
    const double heavy = 1 - exp(-12.905 + Z * (0.2124 - 0.00122 * Z));
    double target =
        0.929 + 0.269 * exp(-0.16 * Zt) + (0.022 * options.G_LeonA - 0.249 * exp(-0.322 * Zt)) * 29.9792458 * y;
    if (Zt < 7.5) target = std::max(target, 1.);
    const double mean = std::min((1 - exp(-83.275 * y)) * Z * heavy * target, double(Z));

    // At r = 1 the polynomial is 0.07535 + 0.19 - 0.2654 = -0.00005, so without the lower limit
    // the square root would fail for bare ions.
    const double r = mean / Z, d = std::max(0.07535 + r * (0.19 - r * 0.2654), 0.001);
    FillGauss(F, Z, mean, sqrt(d * mean) * 1.1432 * options.G_LeonD);
    return mean;
}

// K. Shima, T. Ishihara, T. Mikumo, Nucl. Instrum. Methods 200 (1982) 605
double ChargeStatesShima(ChargeFractions& F, const Celement& ion, double E, int Zt)
{
    const int Z = GetCharge(ion);
    if (E < AtRest) return AllAtRest(F, Z);
    const double x = BetaFromEnergy(E) * 29979245800. / 3.6e8 / pow(Z, 0.45);  // velocity / (3.6e8 cm/s Z^0.45)
    // d counts from carbon, for which the target's factor in the mean is exactly 1.
    const double P = x * (-1.25 + x * (0.32 - x * 0.11)), d = Zt - 6;
    double mean = Z;
    if (P <= 0) mean *= (1 - exp(P)) * (1 - 0.0019 * d * sqrt(x) + 1e-5 * d * d * x);
    mean = std::max(std::min(mean, double(Z)), 1.);

    // The formula gives no width at mean = Z. With 0.1 instead, the next charge gets exp(-50) of
    // the bare ions.
    FillGauss(F, Z, mean, mean == Z ? 0.1 : 0.5 * sqrt(mean * (1 - pow(mean / Z, 5 / 3.))));
    return mean;
}

// Grows without limit as a goes to 0, hence the case for a <= 0. Schiwietz calls it with the mean
// and with Z - mean and divides by both, so the distribution narrows towards either end of the
// charge range.
static double ChargeWidthFactor(double a, double Z) { return a > 0 ? sqrt((0.37 * pow(Z, 0.6) + a) / a) : 1; }

// G. Schiwietz, P.L. Grande, Nucl. Instrum. Methods B175-177 (2001) 125
double ChargeStatesSchiwietz(ChargeFractions& F, const Celement& ion, double E, int Zt, bool solid)
{
    const int Z = GetCharge(ion);
    if (E < AtRest) return AllAtRest(F, Z);
    const double c0 = solid ? 0.0 : 0.03, c1 = solid ? -0.019 : -0.017, c2 = solid ? 1.68 : 1.0, c3 = solid ? 1.8 : 0.4;
    // The target's part of the formula falls with the velocity, and in the end makes fast light ions lose charge again:
    // hold it where that begins.
    const double v = std::min(BetaFromEnergy(E) * 299792458 / 2.19e6 * pow(Z, -0.52), -1 / (c1 * log(std::max(Zt, 2))));
    // v * Zt^(c1 v) is highest at v = -1 / (c1 ln Zt), for solid carbon at 1 / (0.019 * 1.792) =
    // 29.4: this is the limit set above. There Zt = 1 counts as 2, because ln 1 is 0.
    const double x = pow(v * pow(Zt, c1 * v + c0) / c2, 1 + c3 / Z);

    const double x4 = x * x * x * x, x6 = x4 * x * x;
    const double up = solid ? 12 * x + x4 : 376 * x + x6;
    const double down = solid ? 0.07 / x + 6 + 0.3 * sqrt(x) + 10.37 * x + x4 : 1428 - 1206 * sqrt(x) + 690 * x + x6;
    // For solids the ratio passes 1 at high x: at x = 10 it is 10120 / 10110.7. The limit keeps
    // the mean at Z.
    const double mean = Z * (down > 0 ? std::min(up / down, 1.) : 1);

    const double w =
        pow(Z, -0.27) * pow(Zt, 0.035 - 0.0009 * Z) * ChargeWidthFactor(mean, Z) * ChargeWidthFactor(Z - mean, Z);
    FillGauss(F, Z, mean, mean == Z ? 0.1 : 0.7 / w);
    return mean;
}

constexpr double GlobalFrom = 30;  // MeV/u

// With a thickness, F is input as well as output and must hold the fractions before the layer;
// without one, equilibrium is returned. For light ions, for energies up to GlobalFrom and where
// GlobalExtern refuses, the low-energy formula replaces F, and what was in it has no effect.
double ChargeStatesGlobal(ChargeFractions& F, const Celement& ion, double E, int Zt, double Mt, int slowIons,
                          std::optional<double> thickness_mgcm2, StartInLayer start)
{
    const int Z = GetCharge(ion);
    const OptionRecord& options = Options();
    const auto low = [&](ChargeFractions& fractions) {
        return slowIons == WingerCharges ? ChargeStatesWinger(fractions, ion, E, Zt) : ChargeStatesLeon(fractions, ion, E, Zt);
    };
    if (Z < options.minZGlobal || E <= GlobalFrom) return low(F);

    // Ions with more electrons than the model follows lose them at once.
    double followed = 0, others = 0;
    for (int i = 0; i < Z; ++i) (i <= MaxTrackedElectrons ? followed : others) += F[i];
    std::fill(F.begin() + MaxTrackedElectrons + 1, F.end(), 0);
    // GlobalExtern reads an all-zero F as unknown and starts from bare ions, the opposite of ions
    // with many electrons. If only part of them had too many, that part is dropped and the rest is
    // scaled up to 1 there.
    if (followed == 0 && others > 0) F[MaxTrackedElectrons] = 1;

    double out[4] = {};
    const bool follow = thickness_mgcm2.has_value();
    const int mode = !follow ? 3 : start == StartInLayer::Entrance ? 1 : 2;
    // Fractions are counted by electrons, so those found for Z = 96 still fit a heavier ion. A
    // negative thickness counts as 0, which leaves the fractions as they came, only normalised.
    const int status = GlobalExtern(F.data(), out, 1, ion.GetA(), std::min(Z, 96), Mt, Zt,
                                    std::max(thickness_mgcm2.value_or(0), 0.), E, follow ? 777 : 0, mode);
    if (status < 0) return low(F);
    if (E < options.UB_Global) {
        ChargeFractions slow;
        low(slow);
        // Runs from 1 at GlobalFrom to 0 at UB_Global, so there is no jump at either end: with
        // UB_Global = 50, 35 MeV/u gives 15 / 20 = 0.75 for the low-energy formula. As E is above
        // GlobalFrom here, the divisor is positive.
        const double w = (options.UB_Global - E) / (options.UB_Global - GlobalFrom);
        for (int i = 0; i < Z; ++i) F[i] = w * slow[i] + (1 - w) * F[i];
        Normalise(F, Z);
    }
    double mean = 0;
    for (int i = 0; i < Z; ++i) mean += (Z - i) * F[i];
    return mean;
}

// ---- the table of models ----

template <auto formula>
static double OfIon(ChargeFractions& F, const Celement& ion, double E, int Zt, double, bool)
{
    return formula(F, ion, E, Zt);
}

// Passes no thickness, so the table gives equilibrium; CalcChargeStateDistribution calls
// ChargeStatesGlobal directly to follow a layer.
template <int slowIons>
static double Global(ChargeFractions& F, const Celement& ion, double E, int Zt, double Mt, bool)
{
    return ChargeStatesGlobal(F, ion, E, Zt, Mt, slowIons);
}

static double Schiwietz(ChargeFractions& F, const Celement& ion, double E, int Zt, double, bool solid)
{
    return ChargeStatesSchiwietz(F, ion, E, Zt, solid);
}

constexpr double Fastest = std::numeric_limits<double>::infinity();

// Options().chargeModel is the index, so the order of the rows must match the numbers in their
// names. CalcForElement does not apply the energy limits.
const std::array<ChargeModelRow, ChargeModelCount> ChargeModels = {{
    {"0-Winger", "0 - [ > 15AMeV]  J.A.Winger et al., NIM B70 (1992) 380, modified", 15, Fastest, OfIon<ChargeStatesWinger>},
    {"1-Leon", "1 - [ >  5AMeV]  A.Leon et al., At.Data Nucl.Data Tables 69 (1998) 217, modified", 5, Fastest,
     OfIon<ChargeStatesLeon>},
    {"2-Shima", "2 - [ <  5AMeV]  K.Shima et al., NIM 200 (1982) 605", 0, 5, OfIon<ChargeStatesShima>},
    {"3-GLOBAL+W", "3 - GLOBAL above UB MeV/u + Winger below 30 MeV/u, mixed from 30 to UB", 15, Fastest,
     Global<WingerCharges>, WingerCharges},
    {"4-GLOBAL+L", "4 - GLOBAL above UB MeV/u + Leon below 30 MeV/u, mixed from 30 to UB", 5, Fastest,
     Global<LeonCharges>, LeonCharges},
    {"5-Schiwietz", "5 - [ < 15AMeV]  G.Schiwietz, P.L.Grande, NIM B175-177 (2001) 125", 0, 15, Schiwietz},
}};

// ---- distributions behind a material ----

struct TabChargeBase::TabCharge {
    // Everything down to the settings is the key, the rest the result. The target's mass is not in
    // the key: in equilibrium it affects only the thickness that GlobalExtern reports, which is
    // not used.
    int Z, Zt, model;
    bool solid;
    double energy_MeVu;
    // The options that change the formulas. A new one must be added here, or results for its old
    // value would still be found.
    double settings[5];
    ChargeFractions fractions;
    double mean;

    static void GetSettings(double (&settings)[5])
    {
        const OptionRecord& o = Options();
        const double now[5] = {o.G_LeonD, o.G_LeonA, o.G_LeonP, o.UB_Global, double(o.minZGlobal)};
        std::copy_n(now, 5, settings);
    }
};

TabChargeBase::TabChargeBase() : entries(new TabCharge[100]) {}
TabChargeBase::~TabChargeBase() = default;

// The entries stay in memory but count hides them, and the next Add starts again at entry 0.
void TabChargeBase::Clear()
{
    count = 0;
    last = -1;
}

const TabChargeBase::TabCharge* TabChargeBase::Find(int Z, double E, int Zt, int model, bool solid) const
{
    double settings[5];
    TabCharge::GetSettings(settings);
    for (int i = 0; i < count; ++i) {
        const TabCharge& one = entries[i];
        // Above 0.001 MeV/u this is 0.1% of the stored energy: 0.1 at 100 MeV/u, where the fixed
        // energies of CalcEquilibrium lie 0.2 apart.
        const double tolerance = 0.001 * (one.energy_MeVu > 0.001 ? one.energy_MeVu : 1);
        if (one.Z == Z && one.Zt == Zt && one.model == model && one.solid == solid &&
            std::fabs(one.energy_MeVu - E) <= tolerance && std::equal(settings, settings + 5, one.settings))
            return &one;
    }
    return nullptr;
}

// A ring of 100 entries, the size allocated in the constructor: after entry 99 comes entry 0, and
// the oldest is lost. The reference returned shows this result only until its entry is used again.
const TabChargeBase::TabCharge& TabChargeBase::Add(int Z, double E, int Zt, int model, bool solid,
                                                   const ChargeFractions& fractions, double mean)
{
    last = (last + 1) % 100;
    count = std::max(count, last + 1);
    TabCharge& one = entries[last];
    one = {Z, Zt, model, solid, E, {}, fractions, mean};
    // Read after the calculation, because ChargeStatesLeon may have replaced G_LeonP; the next
    // Find compares with the replaced value.
    TabCharge::GetSettings(one.settings);
    return one;
}

TabChargeBase& ChargeStateCache()
{
    static TabChargeBase cache;
    return cache;
}

static double CalcForElement(ChargeFractions& F, const Celement& ion, double E, int Zt, double Mt, bool solid)
{
    return ChargeModels[Options().chargeModel].calculate(F, ion, E, Zt, Mt, solid);
}

// Fills the last distribution with the mean over the elements of a material; "tell" adds that behind one of them. Returns
// the mean charge.
template <class Tell>
static double SumOverElements(const Compound& material, int Z, Tell tell)
{
    ChargeFractions& F = LastDistribution();
    F.fill(0);
    double mean = 0;
    for (int k = 0; k < Compound::MaxIngredients; ++k) {
        if (!material.IsIngredientUsed(k)) continue;
        tell(material.GetIngredientZ(k), material.GetIngredientMass(k), [&](const ChargeFractions& part, double ofPart) {
            const double share = material.GetComponentMassFraction(k);
            for (int i = 0; i < Z; ++i) F[i] += share * part[i];
            mean += share * ofPart;
        });
    }
    return std::min(mean, double(Z));
}

// NaN and infinity must not get through: the logarithm of the energy would give no usable place in
// the cache.
static bool Moves(const Celement& ion, double E) { return GetCharge(ion) >= 1 && std::isfinite(E) && E >= AtRest; }

// Those that are kept stand at fixed energies, and between two of them lies the one asked for: it must not depend on what
// was asked before.
static double CalcEquilibrium(const Celement& ion, double E, const Compound& material)
{
    constexpr double Step = 0.002;    // of the logarithm of the energy; the cache tells energies apart by half of it
    const int Z = GetCharge(ion), model = Options().chargeModel;
    if (!Moves(ion, E)) return AllAtRest(LastDistribution(), Z);
    const bool solid = material.IsSolid();
    // For 100 MeV/u, ln(100) / 0.002 = 2302.585: node 2302 (99.883 MeV/u) gets the share 0.415 and
    // node 2303 (100.083 MeV/u) gets 0.585.
    const double place = std::log(E) / Step, below = std::floor(place);
    return SumOverElements(material, Z, [&](int Zt, double Mt, auto add) {
        ChargeFractions fractions{};
        double mean = 0;
        const auto addAt = [&](double node, double share) {
            const double energy = std::exp(node * Step);
            const TabChargeBase::TabCharge* known = ChargeStateCache().Find(Z, energy, Zt, model, solid);
            if (!known) {
                ChargeFractions part{};
                const double ofPart = CalcForElement(part, ion, energy, Zt, Mt, solid);
                known = &ChargeStateCache().Add(Z, energy, Zt, model, solid, part, ofPart);
            }
            // Added up at once, since the Add for the next node or element may reuse the entry
            // that known points to.
            for (int i = 0; i < Z; ++i) fractions[i] += share * known->fractions[i];
            mean += share * known->mean;
        };
        addAt(below, 1 - (place - below));
        addAt(below + 1, place - below);
        add(fractions, mean);
    });
}

// The state before the layer counts only where GLOBAL works unmixed, from UB_Global up; otherwise
// the result is equilibrium. Results that depend on the state before are not cached, because the
// key holds neither that state nor the thickness.
double CalcChargeStateDistribution(const Celement& ion, double E, const Compound& material, const ChargeFractions& before,
                                   StartInLayer start)
{
    const OptionRecord& o = Options();
    const int Z = GetCharge(ion);
    const bool remember = UsesGlobal(o.chargeModel) && o.globalEquilibriumMode != 0 &&
                          E >= o.UB_Global && Z >= o.minZGlobal;
    if (!remember || !Moves(ion, E)) return CalcEquilibrium(ion, E, material);
    // The copy is made before SumOverElements runs. The caller may pass the reference from
    // ChargeDistribution, and that array is cleared first.
    return SumOverElements(material, Z, [&, before = ChargeFractions(before)](int Zt, double Mt, auto add) {
        // Each element starts from the same distribution and is given the whole thickness, as if
        // the layer consisted of it alone.
        ChargeFractions part = before;
        const double mean = ChargeStatesGlobal(part, ion, E, Zt, Mt, ChargeModels[o.chargeModel].slowIons,
                                               material.GetEntry3(), start);
        add(part, mean);
    });
}

double CalcChargeStateDistribution(const Celement& ion, double E, const Compound& material, bool forceEquilibrium)
{
    if (forceEquilibrium) return CalcEquilibrium(ion, E, material);
    // Without a known state before the layer, bare ions enter it.
    return CalcChargeStateDistribution(ion, E, material, OneCharge(ion, ion.GetZ()));
}

double CalcMeanChargeAndWidth(const Celement& ion, double E, const Compound& material, double& width,
                              bool forceEquilibrium)
{
    width = 0;
    const double mean = CalcChargeStateDistribution(ion, E, material, forceEquilibrium);
    if (mean <= 0) return 0;
    const ChargeFractions& F = ChargeDistribution();
    double sum = 0, variance = 0;
    const int Z = GetCharge(ion);
    for (int i = 0; i < Z; ++i) {
        sum += F[i];
        variance += (Z - i - mean) * (Z - i - mean) * F[i];
    }
    // The spread is taken about the returned mean, which can differ a little from the mean of the
    // array. The lower limit avoids a division by zero when the array is empty.
    width = sqrt(variance / std::max(sum, 0.1));
    return mean;
}

// Draws from the cumulative distribution, starting at the bare ion. With Z = 10 and fractions 0.6,
// 0.3, 0.1, a draw of 0.7 leaves 0.1 after the first and falls below 0 at the second: charge 9. If
// the fractions sum to less than the draw, the result is 0. The last distribution is overwritten.
int SampleChargeState(const Celement& ion, double E, const Compound& material, int chargeBefore, bool forceEquilibrium)
{
    const int Z = GetCharge(ion);
    if (Z < 1) return 0;
    if (forceEquilibrium) CalcEquilibrium(ion, E, material);
    else CalcChargeStateDistribution(ion, E, material, OneCharge(ion, chargeBefore));
    const ChargeFractions& F = ChargeDistribution();
    double rest = RandomUniform();
    for (int i = 0; i < Z; ++i)
        if ((rest -= F[i]) < 0) return Z - i;
    return 0;
}

// Each charge from 1 to Z - 1 gets a tenth of the one below it, and the bare ion nothing. For Z =
// 3 that is 0.909 and 0.091, with mean 1.09. The result goes into the array that
// ChargeDistribution shows.
double SetLowestChargeDistribution(const Celement& ion)
{
    ChargeFractions& F = LastDistribution();
    const int Z = GetCharge(ion);
    if (Z <= 1) return AllIn(F, Z, Z);
    F.fill(0);
    double weight = 1, mean = 0;
    for (int q = 1; q < Z; ++q, weight /= 10) F[Z - q] = weight;
    Normalise(F, Z);
    for (int i = 0; i < Z; ++i) mean += (Z - i) * F[i];
    return mean;
}
