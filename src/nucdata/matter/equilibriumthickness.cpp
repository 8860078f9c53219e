/*
 * Estimates the thickness at which the charge states of an ion settle, either through the GLOBAL
 * routine or from cross sections for losing and capturing electrons. Both ways look only at
 * ingredient 0 of the material and return NoValue where they do not apply, so callers have to test
 * for it. The cross-section way adds capture data read from a file to a calculated radiative part.
 */
#include "nucdata/matter/equilibriumthickness.h"

#include <algorithm>
#include <fstream>
#include <string>

#include "nucdata/compound.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/chargeexchange.h"
#include "platform/novalue.h"
#include "platform/paths.h"

// ln 100: what is left of the difference to equilibrium
constexpr double NearlyEqual = 4.6;

double GetEquilibriumThickness(int method, const Celement& ion, double E, const Compound& material)
{
    if (method == 1) return EquilibriumThicknessFromData(ion, E, material);
    return GlobalEquilibriumThickness(ion, E, material.GetIngredientZ(0), material.GetIngredientMass(0));
}

double GlobalEquilibriumThickness(const Celement& ion, double E, int Zt, double Mt)
{
    // Written as !(E > 30) so that a NaN energy is refused too.
    if (ion.GetZ() <= 2 || !(E > 30)) return NoValue;
    double F[MaxTrackedElectrons + 1] = {}, out[4];
    // Ions above Z = 96 are passed as 96, but with their own mass number.
    const int status = GlobalExtern(F, out, 1, ion.GetA(), std::min(ion.GetZ(), 96), Mt, Zt, 0, E, 0, 1);
    return status == 1 ? out[2] : NoValue;
}

double EquilibriumThicknessFromData(const Celement& ion, double E, const Compound& material)
{
    const double Zp = ion.GetZReal(), Mt = material.GetIngredientMass(0);
    const int Zt = material.GetIngredientZ(0);
    if (Zp < 1 || !(E > 0)) return NoValue;
    // The estimate is that of a single K electron. An ion three times slower than this electron does not lose it.
    const double speed = BetaFromEnergy(E) / (FineStructure * Zp);
    if (speed * speed <= 0.1) return NoValue;
    double capture = 0;
    // A bad record can leave a partial sum behind, so a failed read counts as zero; the radiative
    // part is still added.
    if (ReadChargeDataFile(Zp, Zt, E, &capture) != 1) capture = 0;
    capture += RadiativeCaptureTotal(Zp, Zt, E);
    constexpr double unit_mg = 1.660538921e-21;
    const double relativistic = 1 + FineStructure * Zp / 2 * FineStructure * Zp / 2;
    const double loss = ElectronLossCrossSection(Zp, Zt, E) / (relativistic * relativistic);
    // Mt times unit_mg is the mass of a target atom in mg; divided by cm2 it gives mg/cm2.
    return NearlyEqual / (capture * 0.5 + loss) * Mt * unit_mg;
}

int ReadChargeDataFile(double Zp, int Zt, double E, double* sum)
{
    std::ifstream file(Paths().programDir + "charge_data/x" + std::to_string(Zt) + ".data");
    if (!file) return -1;
    *sum = 0;
    int count;
    if (!(file >> count)) return -2;
    if (count < 1) return -3;
    for (std::string label; count > 0; --count) {
        double c1, c2;
        int nlo, nhi, mlo, mhi;
        std::getline(file, label);    // the rest of the line before
        std::getline(file, label);
        if (!(file >> c1 >> c2 >> nlo >> nhi >> mlo >> mhi)) return -4;
        if (nlo < 1 || mlo < 1 || nhi > 10 || mhi > 10) return -4;  // no such shells
        *sum += CaptureShellSum(c1, Zp, c2, nlo, nhi, mlo, mhi, E);
    }
    return 1;
}
