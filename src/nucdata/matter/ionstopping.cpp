/*
 * Calculates the stopping of ions by scaling that of protons and helium at the same speed.
 * ElementStopping::At fills a LightIons for one element, and IonStopping multiplies it by
 * effective charges or, at high energy, by ratios of stopping numbers. Each formula has its own
 * energy range; the constructors evaluate neighbouring formulas at the borders and store Join
 * ratios, so their statements depend on the order in which fields are set. GetElementStopping and
 * GetIonStopping keep the finished objects for reuse. NuclearFormula stands apart and needs only
 * the speed.
 */
#include "nucdata/matter/ionstopping.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "nucdata/matter/relativisticion.h"

using std::exp, std::log, std::pow, std::sqrt;

// Bloch's correction for close collisions, which an ion of high charge deflects more than the Bethe formula knows;
// y = Zp alpha / beta.
static double BlochCorrection(double y)
{
    // The correction is -y^2 times the sum of 1 / (n (n^2 + y^2)) over n from 1 on; y = 1 gives
    // about -0.672.
    const double y2 = y * y;
    if (y2 < 0.04)  // the same sum in powers of y
        return -y2 *
               (1.2020569031 - y2 * (1.0369277551 - y2 * (1.0083492774 - y2 * (1.0020083928 - y2 * 1.0004941886))));
    // Stands for the terms beyond n = 20: the integral of the same expression from 20.5 to
    // infinity. Dividing by y2 is possible because small values have returned above.
    double sum = log1p(y2 / (20.5 * 20.5)) / (2 * y2);
    for (int n = 1; n <= 20; ++n) sum += 1 / (n * (n * n + y2));
    return -y2 * sum;
}

// ---- protons and helium ----

ElementStopping::ElementStopping(int Z, bool gas) : Zt(Z), data(ElementData(Z))
{
    const double I = data.excitation_eV;
    lnBethe = log(2 * ElectronMass_eV / I);
    shell2 = 1e-6 * I * I;
    shell3 = 1e-9 * I * I * I;
    const double W = I / 27.2114;
    barkas = 1.5 * std::numbers::pi * W * FineStructure * FineStructure * FineStructure;
    lnBarkas = log(2 / (1.7 * W * FineStructure * FineStructure));
    // The tables of the density effect hold for one state of matter; the other is 1000 times more or less dense.
    densityShift = gas == data.tabulatedAsGas ? 0 : gas ? -1.5 : 1.5;

    // In the heaviest elements the shell correction is not good enough below 60 MeV/u.
    betheFrom_MeVu = Z >= 70 ? 60 : 10;
    const IonSpeed slow(0.7), fast(betheFrom_MeVu);
    LightIons light;
    SetBetheNumber(fast, light);
    // FastProton supplies only the shape in between. The ratios at both ends make the curve meet
    // SlowProton at 0.7 MeV/u and BetheProton at betheFrom_MeVu.
    protonJoin =
        Join(slow.E, SlowProton(slow.E) / FastProton(slow), fast.E, BetheProton(fast, light) / FastProton(fast));

    // At needs protonJoin, so this comes after it. At 1.5 and 10 MeV/u At does not use heliumJoin,
    // which is still unset here.
    const IonSpeed slowHelium(1.5), fastHelium(10);
    light = At(fastHelium);
    heliumJoin = Join(slowHelium.E, SlowHelium(slowHelium.E) / (4 * At(slowHelium).proton), fastHelium.E,
                      light.helium / (4 * light.proton));
}

void ElementStopping::SetBetheNumber(const IonSpeed& v, LightIons& light) const
{
    // shell correction: W.H. Barkas, M.J. Berger, NAS-NRC Publication 1133 (1964) 103
    const double u = 1 / v.betaGamma2;
    const double shell = shell2 * u * (0.422377 + u * (0.0304043 - u * 0.00038106)) +
                         shell3 * u * (3.858019 + u * (-0.1667989 + u * 0.00157955));

    // density effect
    constexpr double ln10 = std::numbers::ln10;
    // X is the decimal logarithm of beta gamma. The shift of 1.5 is half of log10(1000), since the
    // density enters as its square root.
    const double X = v.lnBetaGamma2 / (2 * ln10) + densityShift;
    double delta = 0;
    // The pieces meet: the power term vanishes at X1. Below X0 only elements with d0 > 0 keep a
    // remainder, which falls by a factor of 100 per unit of X.
    if (X >= data.X1) {
        delta = 2 * ln10 * X - data.C;
    } else if (X >= data.X0) {
        delta = 2 * ln10 * X - data.C + data.a * pow(data.X1 - X, data.m);
    } else if (data.d0 > 0) {
        delta = data.d0 * exp(2 * ln10 * (X - data.X0));
    }
    light.L0 = lnBethe + v.lnBetaGamma2 - v.beta2 - shell / Zt - delta / 2;

    // Positive ions pull the electrons towards them (Barkas effect): J. Lindhard, Nucl. Instrum. Methods 132 (1976) 1.
    const double lnx = lnBarkas + v.lnBeta2;
    // At low speed the logarithm would turn negative; the term is then dropped instead of changing
    // sign.
    light.L1 = lnx > 0 ? barkas / (v.beta2 * v.beta) * lnx : 0;

    light.protonNumber = light.L0 + light.L1 + BlochCorrection(FineStructure / v.beta);
}

double ElementStopping::BetheProton(const IonSpeed& v, const LightIons& light) const
{
    return 5.0991e-4 * Zt / v.beta2 * light.protonNumber;
}

double ElementStopping::SlowProton(double E) const
{
    const double* i = data.slow;
    // Below the lowest fitted energy (keV) the fit is held there and scaled with the velocity:
    // carbon at 10 keV gets the value at 40 keV times sqrt(10/40) = 0.5.
    const double T = 1000 * E, lowest = Zt == 6 ? 40 : 10, t = std::max(T, lowest);
    const double lo = i[0] * pow(t, 0.45), hi = i[1] / t * log(1 + i[2] / t + i[3] * t);
    return lo * hi / (lo + hi) * (T < lowest ? sqrt(T / lowest) : 1);
}

double ElementStopping::FastProton(const IonSpeed& v) const
{
    const double* z = data.fast;
    const double T = 1000 * v.E, lnT = v.lnE + 3 * std::numbers::ln10;
    const double lo = z[0] * exp(z[1] * lnT) + z[2] * exp(z[3] * lnT),
                 hi = z[4] * exp(-z[5] * lnT) * log(z[6] / T + z[7] * T);
    return lo * hi / (lo + hi);
}

double ElementStopping::SlowHelium(double E) const
{
    const double* h = data.helium;
    // The fit takes the total energy of the helium ion in MeV, hence the mass 4.0026. Below 1 keV
    // it is scaled with the velocity.
    const double T = 4.0026 * E, t = std::max(T, 0.001);
    const double lo = h[0] * pow(1000 * t, h[1]), hi = h[2] / t * log(1 + h[3] / t + h[4] * t);
    return lo * hi / (lo + hi) * (T < t ? sqrt(T / t) : 1);
}

LightIons ElementStopping::At(const IonSpeed& v) const
{
    LightIons light;
    // Below 10 MeV/u L0, L1 and protonNumber stay unset, so nothing may read them there.
    if (v.E >= 10) SetBetheNumber(v, light);
    light.proton = v.E <= 0.7             ? SlowProton(v.E)
                   : v.E < betheFrom_MeVu ? FastProton(v) * protonJoin(v.lnE)
                                          : BetheProton(v, light);
    if (v.E <= 1.5) {
        light.helium = SlowHelium(v.E);
    } else if (v.E < 10) {
        light.helium = 4 * light.proton * heliumJoin(v.lnE);
    } else {
        // The stopping number for charge 2: L0 is shared, L1 counts twice and the Bloch term takes
        // twice the y of a proton. Dividing by protonNumber below exchanges the proton's number
        // for this one.
        const double number = light.L0 + 2 * light.L1 + BlochCorrection(2 * FineStructure / v.beta);
        light.helium = 4 * light.proton * number / light.protonNumber;
    }
    return light;
}

const ElementStopping& GetElementStopping(int Zt, bool gas)
{
    // Built once on the first call and not changed afterwards, because IonStopping keeps pointers
    // to the elements. Solids come first, then gases: gas with Zt = 54 is entry 100 + 54 - 1 =
    // 153.
    static const auto all = [] {
        std::vector<ElementStopping> elements;
        for (int state = 0; state < 2; ++state)
            for (int Z = 1; Z <= 100; ++Z) elements.emplace_back(Z, state == 1);
        return elements;
    }();
    return all[(gas ? 100 : 0) + std::clamp(Zt, 1, 100) - 1];
}

// ---- heavier ions ----

IonStopping::IonStopping(int Z, const ElementStopping& target) : element(&target), Zp(Z), cubeRootZ(std::cbrt(Z))
{
    // Protons and helium are taken straight from LightIons, so the remaining fields are not
    // needed.
    if (Zp <= 2) return;
    const int Zt = target.Zt;

    // F. Hubert, R. Bimbot, H. Gauvin, At. Data Nucl. Data Tables 46 (1990) 1
    const double lnZt = log(Zt);
    double D = 1.164 + 0.2319 * exp(-0.004302 * Zt), B = 1.658, c = 0.05170;
    double x2 = 8.144 + 0.09876 * lnZt, x3 = 0.3140 + 0.01072 * lnZt, x4 = 0.5218 + 0.02521 * lnZt;
    if (Zt == 4) D = 2.045, B = 2.000, c = 0.04369, x2 = 7.000, x3 = 0.2643, x4 = 0.4171;
    if (Zt == 6) D = 2.584, B = 1.910, c = 0.03958, x2 = 6.933, x3 = 0.2433, x4 = 0.3969;
    hubertDepth = D + B * exp(-c * Zp);
    hubertRate = x2 * pow(Zp, -x4);
    hubertPower = x3;

    // Slower than the electrons of the target the ion is a moving obstacle: stopping proportional to the velocity,
    // in semiconductors and carbon a little less steep.
    const double vF = target.data.fermiVelocity;
    const double w = std::max(0.13 * cubeRootZ * cubeRootZ, 1.);
    // The inner maximum keeps the root real. With w = 1 and vF = 1.2 it is 0, so vm = 0.5 and the
    // border lies at 0.025 * 0.25 = 0.00625 MeV/u.
    const double vm = (w + sqrt(std::max(0., w * w - 0.8 * vF * vF))) / 2;
    slowBelow_MeVu = 0.025 * vm * vm;
    slowPower = Zt == 6 || ((Zt == 14 || Zt == 32) && Zp <= 19) ? 0.375 : 0.5;
    const IonSpeed slow(slowBelow_MeVu);
    // Calls ZieglerFormula directly, as Ziegler itself relies on the three slow fields. The power
    // law thus starts from the formula's value at the border.
    slowStopping = ZieglerFormula(slow, target.At(slow));

    // The Hubert formula is made for 2.5 MeV/u and more.
    const IonSpeed hubertFrom(2.5);
    LightIons light = target.At(hubertFrom);
    // The ratio is 1 at 0.5 MeV/u, where Ziegler holds alone, and reaches the Hubert value at 2.5.
    hubertJoin = Join(0.5, 1, hubertFrom.E, HubertFormula(hubertFrom, light) / Ziegler(hubertFrom, light));

    // From 30 MeV/u on: a bare ion, less what the electrons it still carries shield.
    const IonSpeed v(30);
    light = target.At(v);
    const double hubert = Hubert(v, light), bare = Bare(light, GetCloseCollisions(Zp, v.lnE).stopping);
    const double bareBloch = Bare(light, BlochCorrection(Zp * FineStructure / v.beta));
    // Solves ChargeFactor = hubert / bare at 30 MeV/u. A ratio of 0.81 has the root 0.9, so
    // exp(-chargeRate * beta) must be 0.1. The floor of 1e-4 keeps the logarithm finite if Hubert
    // gives as much as the bare ion or more. ChargeFactor in the two joins below needs this rate.
    chargeRate = -log(std::max(1 - sqrt(hubert / bare), 1e-4)) / v.beta;
    lsJoin = Join(10, 1, v.E, ChargeFactor(v) * bare / hubert);
    blochJoin = Join(10, 1, v.E, ChargeFactor(v) * bareBloch / hubert);
}

double IonStopping::HubertFormula(const IonSpeed& v, const LightIons& light) const
{
    // Half the effective charge, because the square multiplies the stopping of helium, whose
    // charge is 2.
    const double charge = Zp / 2. * (1 - hubertDepth * exp(-hubertRate * exp(hubertPower * v.lnE)));
    return charge * charge * light.helium;
}

double IonStopping::Hubert(const IonSpeed& v, const LightIons& light) const
{
    if (Zp <= 2) return Zp == 1 ? light.proton : light.helium;
    if (v.E >= 2.5) return HubertFormula(v, light);
    return Ziegler(v, light) * (v.E > 0.5 ? hubertJoin(v.lnE) : 1);
}

double IonStopping::ZieglerFormula(const IonSpeed& v, const LightIons& light) const
{
    const double vF = element->data.fermiVelocity, T = 1000 * v.E;

    // Ionisation from the velocity of the ion relative to the electrons of the target.
    const double u2 = T / (25 * vF * vF);
    // u2 is the squared ratio of the ion's velocity to vF. Both branches give 1.2 vF at u2 = 1, so
    // vr has no step.
    const double vr = u2 > 1 ? vF * (sqrt(u2) + 0.2 / sqrt(u2)) : 0.75 * vF * (1 + u2 * (2 / 3. - u2 / 15));
    const double Z23 = cubeRootZ * cubeRootZ;
    const double y = std::max({vr / Z23, 0.13, 1 / Z23}), y03 = pow(y, 0.3);
    const double q = std::clamp(1 - exp(y03 * (0.803 - 1.3167 * y03) - y * (0.38157 + 0.008983 * y)), 0., 1.);

    // Screening length of the electrons that are left.
    const double l0 = ElementData(Zp).screening * (0.8 - q * std::min(1.2, 0.6 + Zp / 30.)) / cubeRootZ;
    const double b = std::clamp(0.12 + 0.025 * Zp, 0.32, 0.43) / cubeRootZ;
    const double q1 = std::max(0., 0.9 - 0.025 * Zp), d = 0.025 * std::min(16, Zp);
    double l1 = 0;
    // Rises from 0 at q = 0.2 to b at q1, stays there up to 1 - d and falls to 0 at q = 1. For Zp
    // = 10 the plateau runs from 0.65 to 0.75.
    if (q >= 0.2) l1 = q < q1 ? b * (q - 0.2) / (q1 - 0.2) : q < 1 - d ? b : b * (1 - q) / d;
    const double l = 4 * std::max(l0, l1) * vF / 1.919;

    // Centres the small enhancement below at ln T = 7.6, about 2 MeV/u; energies under 1 keV/u
    // count as 1 keV/u.
    const double peak = 7.6 - std::max(0., v.lnE + 3 * std::numbers::ln10);
    const double zeta = (q + (1 - q) / (2 * vF * vF) * log1p(l * l)) *
                        (1 + (0.18 + 0.0015 * element->Zt) / (Zp * Zp) * exp(-peak * peak));
    return zeta * zeta * Zp * Zp * light.proton;
}

double IonStopping::Ziegler(const IonSpeed& v, const LightIons& light) const
{
    if (Zp <= 2) return Zp == 1 ? light.proton : light.helium;
    if (v.E < slowBelow_MeVu) return slowStopping * pow(v.E / slowBelow_MeVu, slowPower);
    return ZieglerFormula(v, light);
}

double IonStopping::Bare(const LightIons& light, double closeCollisions) const
{
    // Light.proton over protonNumber leaves the common factor of the Bethe formula. Both must come
    // from At at 10 MeV/u or more.
    return Zp * Zp * light.proton * (light.L0 + Zp * light.L1 + closeCollisions) / light.protonNumber;
}

// Square of the mean charge of the ion over that of its nucleus.
double IonStopping::ChargeFactor(const IonSpeed& v) const
{
    const double f = 1 - exp(-chargeRate * v.beta);
    return f * f;
}

double IonStopping::HighEnergy(const IonSpeed& v, const LightIons& light, const CloseCollisions& close) const
{
    if (Zp <= 2 || v.E <= 10) return Hubert(v, light);
    // The join is 1 at 10 MeV/u and leads to the formula used from 30 on, so neither border has a
    // step.
    if (v.E < 30) return Hubert(v, light) * lsJoin(v.lnE);
    return ChargeFactor(v) * Bare(light, close.stopping);
}

double IonStopping::HighEnergyBloch(const IonSpeed& v, const LightIons& light) const
{
    if (Zp <= 2 || v.E <= 10) return Hubert(v, light);
    if (v.E < 30) return Hubert(v, light) * blochJoin(v.lnE);
    return ChargeFactor(v) * Bare(light, BlochCorrection(Zp * FineStructure / v.beta));
}

const IonStopping& GetIonStopping(int Zp, int Zt, bool gas)
{
    static IonStopping all[2][101][201];
    Zp = std::clamp(Zp, 1, 200);
    Zt = std::clamp(Zt, 1, 100);
    IonStopping& ion = all[gas][Zt][Zp];
    // A null element marks an entry that has not been calculated; it is filled on first use and
    // its address stays the same.
    if (!ion.element) ion = IonStopping(Zp, GetElementStopping(Zt, gas));
    return ion;
}

// ---- collisions with whole atoms ----

// J.F. Ziegler, J.P. Biersack, U. Littmark, The Stopping and Range of Ions in Solids, Pergamon (1985)
NuclearFormula::NuclearFormula(int Zp, double Mp, int Zt, double Mt)
{
    const double N = pow(Zp, 0.23) + pow(Zt, 0.23);
    // The factor Mp turns the energy per mass unit into the total energy of the ion.
    reducedEnergy = 32530 * Mt * Mp / (double(Zp) * Zt * (Mp + Mt) * N);
    lnReducedEnergy = log(reducedEnergy);
    constant = 8.462 * Zp * Zt * Mp / ((Mp + Mt) * N);
}

double NuclearFormula::operator()(const IonSpeed& v) const
{
    // Here lnE is the logarithm of the reduced energy e, not of v.E; it also serves for the power
    // of e below.
    const double e = reducedEnergy * v.E, lnE = lnReducedEnergy + v.lnE;
    if (e > 30) return constant * lnE / (2 * e);
    return constant * log1p(1.1383 * e) / (2 * (e + 0.01321 * exp(0.21226 * lnE) + 0.19593 * sqrt(e)));
}
