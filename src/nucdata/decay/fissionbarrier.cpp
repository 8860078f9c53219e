/*
 * Computes the height of the fission barrier from formulas, built-in tables and files of the user.
 * FissionBarrier is the main path: it looks for a barrier in the user's table, then for the
 * empirical models among the measured ones, and otherwise takes a macroscopic barrier and
 * subtracts the shell energy of the ground state. Barfit has its own dependence on angular
 * momentum within its range; the other models borrow the relative decrease from the rotating
 * liquid drop. User tables are read on first use and kept until their path changes.
 */
#include "nucdata/decay/fissionbarrier.h"

#include "nucdata/element.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/halfnumber.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

// Indexed by BarrierModel, so the order must follow the values of that enumeration.
const char* const FissionBarrierModelNames[BarrierModelCount] = {
    "Barfit", "FisRot", "LDM", "Thomas-Fermi", "Empirical", "LDM + odd nucleons", "Empirical, Thomas-Fermi"};

namespace {

// ---- Barfit: polynomials of Sierk, PRC 33 (1986) 2039, in Legendre functions of Z/100 (columns) and A/400 (rows)

// Barrier at L = 0 (MeV).
const double BarrierCoefficients[7][7] = {
    {5.11819909e+05, -1.30303186e+06, 1.90119870e+06, -1.20628242e+06,
     5.68208488e+05, 5.48346483e+04, -2.45883052e+04},
    {-1.13269453e+06, 2.97764590e+06, -4.54326326e+06, 3.00464870e+06,
     -1.44989274e+06, -1.02026610e+05, 6.27959815e+04},
    {1.37543304e+06, -3.65808988e+06, 5.47798999e+06, -3.78109283e+06,
     1.84131765e+06, 1.53669695e+04, -6.96817834e+04},
    {-8.56559835e+05, 2.48872266e+06, -4.07349128e+06, 3.12835899e+06,
     -1.62394090e+06, 1.19797378e+05, 4.25737058e+04},
    {3.28723311e+05, -1.09892175e+06, 2.03997269e+06, -1.77185718e+06,
     9.96051545e+05, -1.53305699e+05, -1.12982954e+04},
    {4.15850238e+04, 7.29653408e+04, -4.93776346e+05, 6.01254680e+05,
     -4.01308292e+05, 9.65968391e+04, -3.49596027e+03},
    {-1.82751044e+05, 3.91386300e+05, -3.03639248e+05, 1.15782417e+05,
     -4.24399280e+03, -6.11477247e+03, 3.66982647e+02},
};

// L at which 80 percent of it are left.
const double L80Coefficients[4][5] = {
    {1.84542e+03, -5.64002e+03, 5.66730e+03, -3.15150e+03, 9.54160e+02},
    {-2.24577e+03, 8.56133e+03, -9.67348e+03, 5.81744e+03, -1.86997e+03},
    {2.79772e+03, -8.73073e+03, 9.19706e+03, -4.91900e+03, 1.37283e+03},
    {-3.01866e+01, 1.41161e+03, -2.85919e+03, 2.13016e+03, -6.49072e+02},
};

// L at which 20 percent are left.
const double L20Coefficients[4][5] = {
    {-9.01100e+02, -1.40818e+03, 2.77000e+03, -7.06695e+02, 8.89867e+02},
    {1.35355e+04, -2.03847e+04, 1.09384e+04, -4.86297e+03, -6.18603e+02},
    {-3.26367e+03, 1.62447e+03, 1.36856e+03, 1.31731e+03, 1.53372e+02},
    {7.48863e+03, -1.21581e+04, 5.50281e+03, -1.33630e+03, 5.05367e-02},
};

// L at which nothing is left.
const double LmaxCoefficients[5][7] = {
    {-4.10652732e+06, 1.00064947e+07, -1.09533751e+07, 7.84797252e+06,
     -3.78574926e+06, 1.12237945e+06, -1.77561170e+05},
    {1.08763330e+07, -2.63758245e+07, 2.85472400e+07, -2.01107467e+07,
     9.48373641e+06, -2.73438528e+06, 4.13247256e+05},
    {-8.76530903e+06, 2.14250513e+07, -2.35799595e+07, 1.70161347e+07,
     -8.23738190e+06, 2.42447957e+06, -3.65427239e+05},
    {6.30258954e+06, -1.52999004e+07, 1.65640200e+07, -1.16695776e+07,
     5.47369153e+06, -1.54986342e+06, 2.15409246e+05},
    {-1.45539891e+06, 3.64961835e+06, -4.21267423e+06, 3.24312555e+06,
     -1.67927904e+06, 5.23795062e+05, -7.66576599e+04},
};

template <int rows, int columns>
double LegendreSum(const double (&coefficients)[rows][columns], double z, double a)
{
    // Fills P0 to P(count - 1) by the recurrence of Legendre polynomials; count must be at least
    // 2. For x = 0.5 the third value is (3 x 0.5 x 0.5 - 1) / 2 = -0.125.
    const auto polynomials = [](double x, double* p, int count) {
        p[0] = 1;
        p[1] = x;
        for (int i = 2; i < count; i++) p[i] = ((2 * i - 1) * x * p[i - 1] - (i - 1) * p[i - 2]) / i;
    };
    double pa[rows], pz[columns];
    polynomials(a, pa, rows);
    polynomials(z, pz, columns);
    double sum = 0;
    for (int i = 0; i < rows; i++)
        for (int j = 0; j < columns; j++) sum += coefficients[i][j] * pz[j] * pa[i];
    return sum;
}

// Only the sign of L matters: a positive one asks for the narrower range in which the fits for
// L80, L20 and Lmax are used. For Z = 92 that is A = 200 to 306, against 196 to 330 at rest.
bool IsBarfitRange(int Z, int A, double L)
{
    if (Z < 19 || Z > 111 || A < 1.2 * Z + 0.01 * Z * Z || A > 5.8 * Z - 0.024 * Z * Z) return false;
    return L <= 0 || (Z <= 102 && A >= 1.4 * Z + 0.009 * Z * Z - 5 && A <= 30 + 3 * Z);
}

// ---- rotating liquid drop: Cohen, Plasil, Swiatecki, Ann. Phys. 82 (1974) 557. Barrier in units of the surface energy
// against the fissility x (columns) and the rotation y (rows); beyond the figures given it is gone.

// x = 0 to 0.25 in steps of 0.05, y = 0 to 1 in steps of 0.1.
const double SurfaceLight[11][6] = {
    {0.28, 0.243, 0.221, 0.208, 0.195, 0.18},
    {0.211, 0.186, 0.17, 0.1506, 0.136, 0.12},
    {0.152, 0.131, 0.1155, 0.096, 0.0795, 0.0625},
    {0.09725, 0.0795, 0.065, 0.0506, 0.0375, 0.0253},
    {0.05771, 0.0455, 0.03414, 0.0235, 0.014, 0.0065},
    {0.03325, 0.0235, 0.0153, 0.0081, 0.001},
    {0.01625, 0.009, 0.0032},
    {0.0071},
};
// x = 0.25 to 0.5 in steps of 0.05, y = 0 to 0.5 in steps of 0.05.
const double SurfaceMiddle[11][6] = {
    {0.18, 0.1695, 0.1515, 0.133, 0.1155, 0.0949},
    {0.1495, 0.1363, 0.1165, 0.099, 0.0815, 0.0594},
    {0.12, 0.1032, 0.0864, 0.0678, 0.0469, 0.028},
    {0.09, 0.0725, 0.0556, 0.037, 0.019, 0.0057},
    {0.0625, 0.045, 0.0304, 0.016, 0.005},
    {0.0406, 0.0264, 0.0151, 0.0052},
    {0.0253, 0.0144, 0.0027},
    {0.0141, 0.006},
    {0.0065, 0.0008},
    {0.002},
};
// x = 0.5 to 0.95 in steps of 0.05, y = 0 to 0.19 in steps of 0.01.
const double SurfaceHeavy[20][10] = {
    {0.0949, 0.0755, 0.0564, 0.0382, 0.0223, 0.0121, 0.00588, 0.00242, 0.00069, 0.0001},
    {0.0873, 0.0684, 0.049, 0.0306, 0.0162, 0.0074, 0.00267, 0.00055},
    {0.0801, 0.061, 0.0418, 0.0235, 0.0108, 0.00373, 0.00071},
    {0.073, 0.054, 0.035, 0.0178, 0.0062, 0.00125},
    {0.0661, 0.047, 0.0284, 0.012, 0.0025},
    {0.0594, 0.0404, 0.022, 0.0065},
    {0.0528, 0.034, 0.0159, 0.002},
    {0.0465, 0.0277, 0.01},
    {0.0401, 0.0217, 0.0044},
    {0.0339, 0.0158, 0.00024},
    {0.028, 0.0106},
    {0.0219, 0.0064},
    {0.0164, 0.0025},
    {0.0122},
    {0.0085},
    {0.0057},
    {0.0035},
    {0.0016},
};

template <int rows, int columns>
double Bilinear(const double (&table)[rows][columns], double column, double row)
{
    // A point outside the table takes the value at its edge. Values missing from the initializers
    // are zero and the last row of each surface table is all zero, so faster rotation gives no
    // barrier.
    column = std::clamp(column, 0.0, columns - 1.0);
    row = std::clamp(row, 0.0, rows - 1.0);
    // The cell starts at the last but one row at most, so that i + 1 stays inside. On the last row
    // u becomes 1 and that row alone counts.
    const int i = std::min(static_cast<int>(row), rows - 2);
    const int j = std::min(static_cast<int>(column), columns - 2);
    const double u = row - i, v = column - j;
    return (1 - u) * ((1 - v) * table[i][j] + v * table[i][j + 1]) +
           u * ((1 - v) * table[i + 1][j] + v * table[i + 1][j + 1]);
}

double AsymmetryFactor(int A, int Z)
{
    const double I = (A - 2.0 * Z) / A;
    return 1 - 1.7826 * I * I;
}

double SurfaceEnergy(int A, int Z) { return 17.9439 * AsymmetryFactor(A, Z) * std::cbrt(static_cast<double>(A) * A); }

// ---- measured barriers: the higher of the two humps (MeV); Capote et al., Nucl. Data Sheets 110 (2009) 3107

struct MeasuredBarrier {
    int Z, A;
    double barrier;
};
const MeasuredBarrier MeasuredBarriers[] = {
    {80, 196, 16.9}, {80, 198, 16.6}, {80, 199, 18.2}, {80, 200, 17.7},
    {81, 200, 22.8}, {81, 201, 23.1},
    {82, 204, 23.5}, {82, 205, 24.6}, {82, 206, 25.3}, {82, 207, 27.0}, {82, 208, 27.4},
    {83, 206, 22.4}, {83, 207, 22.8}, {83, 208, 23.8}, {83, 209, 24.3}, {83, 210, 24.3},
    {84, 207, 19.3}, {84, 208, 19.9}, {84, 209, 21.1}, {84, 210, 21.2}, {84, 211, 20.6}, {84, 212, 19.6},
    {85, 212, 18.6}, {85, 213, 17.3},
    {86, 216, 13.5},
    {88, 225, 7.6}, {88, 226, 8.5}, {88, 227, 8.2}, {88, 228, 8.0},
    {89, 226, 7.8}, {89, 227, 7.4}, {89, 228, 7.1},
    {90, 230, 6.8}, {90, 231, 6.7}, {90, 232, 6.7}, {90, 233, 6.65},
    {91, 230, 5.8}, {91, 231, 5.5}, {91, 232, 6.4}, {91, 233, 5.8}, {91, 234, 6.3},
    {92, 231, 5.5}, {92, 232, 5.4}, {92, 233, 5.55}, {92, 234, 5.5}, {92, 235, 6.0}, {92, 236, 5.67}, {92, 237, 6.4},
    {92, 238, 6.3}, {92, 239, 6.45},
    {93, 236, 5.9}, {93, 237, 6.0}, {93, 238, 6.5},
    {94, 237, 5.15}, {94, 238, 5.6}, {94, 239, 6.2}, {94, 240, 6.05}, {94, 241, 6.15}, {94, 242, 5.85},
    {94, 243, 6.05}, {94, 244, 5.7}, {94, 245, 5.85},
    {95, 239, 6.0}, {95, 240, 6.1}, {95, 241, 6.0}, {95, 242, 6.32}, {95, 243, 6.4}, {95, 244, 6.25},
    {96, 241, 7.15}, {96, 242, 6.65}, {96, 243, 6.33}, {96, 244, 6.18}, {96, 245, 6.35}, {96, 246, 6.0},
    {96, 247, 6.12}, {96, 248, 5.8}, {96, 249, 5.63},
};

double FindMeasuredBarrier(int A, int Z)
{
    // An exact match is needed. There is no interpolation between neighbours; NoValue sends the
    // caller on to the formula.
    for (const MeasuredBarrier& entry : MeasuredBarriers)
        if (entry.Z == Z && entry.A == A) return entry.barrier;
    return NoValue;
}

// ---- tables that the user may have for the models 3 to 6: "Z N barrier1 barrier2", comments after "#"

using BarrierTable = std::map<int, double>;    // by Z x 1000 + N

// The user's folder comes before the program's, and only the first file found is read. Without a
// file the table is empty and leftOut stays as it was. When a nucleus occurs twice, the later line
// wins.
BarrierTable ReadBarrierTable(const std::string& name, std::string& leftOut)
{
    BarrierTable table;
    RowComplaints complaints(name);
    std::optional<std::string> text = ReadTextFile(AbsolutePath(name, Paths().userBinDir));
    if (!text) text = ReadTextFile(AbsolutePath(name, Paths().programBinDir));
    if (!text) return table;
    for (LineReader lines(*text); lines.Next();) {
        const std::string line = lines.line.substr(0, lines.line.find('#'));
        int Z = NoValue, N = NoValue;
        double first = NoValue, second = NoValue;
        // The calls run from the inside out, each starting where the one before it stopped, so the
        // order is Z, N, first and second barrier.
        ScanDouble(second, ScanDouble(first, ScanInt(N, ScanInt(Z, line.c_str()))));
        const double barrier = std::max(first, second);
        const std::string fault = FindRowFault(line, 4);
        // Only a malformed row is reported. A readable row with Z or N off the chart or a negative
        // barrier is dropped without a complaint.
        if (!fault.empty()) complaints.Add(lines.number, fault);
        else if (Z > 0 && Z <= MaxZ && N >= 0 && N <= MaxN && barrier >= 0) table[Z * 1000 + N] = barrier;
    }
    leftOut = complaints.Text();
    return table;
}

struct UserBarriers {
    // The key of the cache: both folders and the file name, not the name alone.
    std::string name, leftOut;
    BarrierTable table;
};

const UserBarriers& GetUserBarriers(int file)
{
    static UserBarriers tables[4];
    const std::string name = Paths().userBinDir + "|" + Paths().programBinDir + "|" + Paths().fissionBarrierFiles[file];
    // The key contains separators and so is never empty, which makes the first call load the file.
    // Later calls load again only if a path differs; edits to a file under the same path are not
    // noticed.
    if (tables[file].name != name) {
        tables[file].name = name;
        tables[file].table = ReadBarrierTable(Paths().fissionBarrierFiles[file], tables[file].leftOut);
    }
    return tables[file];
}

double FindTableBarrier(int A, int Z, int model)
{
    // Models 3 to 6 map to files 0 to 3, and lower models have no table. The caller must have
    // replaced a model beyond 6 already.
    const int file = model - static_cast<int>(BarrierModel::ThomasFermi);
    if (file < 0) return NoValue;
    const BarrierTable& table = GetUserBarriers(file).table;
    if (table.empty()) return NoValue;
    // A - Z is N, so the key agrees with that of ReadBarrierTable: Z = 92 and A = 238 give 92146.
    const auto found = table.find(Z * 1000 + A - Z);
    return found == table.end() ? NoValue : found->second;
}

// How much of the barrier the rotation leaves.
double RotationFactor(int A, int Z, double L)
{
    if (L <= 0) return 1;
    const double atRest = FisRotBarrier(A, Z, 0);
    // Where the drop has no barrier even at rest, 0 is returned instead of dividing by zero.
    return atRest > 0 ? FisRotBarrier(A, Z, L) / atRest : 0;
}

}

std::string FindBarrierTableFaults()
{
    std::string faults;
    // Asking for the faults loads any table that has not been read yet, so no barrier needs to be
    // calculated first.
    for (int file = 0; file < 4; ++file) faults += GetUserBarriers(file).leftOut;
    return faults;
}

double GetDeformedShellShare(int Z)
{
    // A smooth step with zero slope at both ends: 0 up to Z = 92, 0.5 at Z = 95, and 1 from Z = 98
    // on.
    const double x = std::clamp((Z - 92) / 6.0, 0.0, 1.0);
    return x * x * (3 - 2 * x);
}

double GroundStateShellEnergy(int Z, int N)
{
    const double spherical = GetMassFormulaCorrection(Celement(Z, N, -1, false)), share = GetDeformedShellShare(Z);
    // Up to uranium the mass formula alone decides, and the term for the deformed nuclei is
    // skipped.
    if (share == 0) return spherical;
    // The mass formula smooths the shells of deformed nuclei beyond uranium away, but without them fermium and nobelium would
    // fission at once. They are deepest at the gap of 152 neutrons: Moeller et al., At. Data Nucl. Data Tables 59
    // (1995) 185. Depth and widths are fitted to the residues of fusion with lead; the closed shells around element 114
    // are missing.
    const double distance = (N - 152) / (N < 152 ? 9.5 : 20.0);    // further gaps follow above it
    // Blends the two shell energies by their share. For Z = 100 the share is 1, so N = 152 gives
    // -4 MeV and N = 162, at distance 0.5, gives -4 / 1.25 = -3.2 MeV.
    return (1 - share) * spherical - share * 4.0 / (1 + distance * distance);
}

// For A = 238 and Z = 92 this is 0.699 / 0.908 = 0.77.
double Fissility(int A, int Z) { return A > 0 ? 0.019655 * Z * Z / A / AsymmetryFactor(A, Z) : 0; }

// Must agree with the lower limit of Z in IsBarfitRange. HasFissionBarrier uses it to tell real
// barriers from the high number.
static constexpr int LightestBarfitZ = 19;

// The range is tested in steps: outside the model the liquid drop replaces it, and where only the
// fits in L are out of range, the Barfit barrier at rest is scaled by the liquid drop. In both
// cases vanishingL is 0, which means unknown and not that the barrier is gone at once.
BarfitResult BarFitBarrier(int Z, int A, double L)
{
    if (Z < LightestBarfitZ) return {100, 0};
    if (!IsBarfitRange(Z, A, 0)) return {FisRotBarrier(A, Z, L), 0};
    const double z = Z / 100.0, a = A / 400.0;
    const double B0 = std::max(LegendreSum(BarrierCoefficients, z, a), 0.0);
    if (!IsBarfitRange(Z, A, 1)) return {B0 * RotationFactor(A, Z, L), 0};
    const double Lmax = LegendreSum(LmaxCoefficients, z, a);
    if (L <= 0) return {B0, Lmax};
    if (L >= Lmax) return {0, Lmax};

    const double L80 = LegendreSum(L80Coefficients, z, a), L20 = LegendreSum(L20Coefficients, z, a);
    double share;
    if (L <= L20) {
        // A cubic without a linear term, so the barrier starts flat at L = 0. Its two factors make
        // the share exactly 0.8 at L80 and 0.2 at L20.
        const double q = 0.2 / (L20 * L20 * L80 * L80 * (L20 - L80));
        share = 1 + q * (4 * L80 * L80 * L80 - L20 * L20 * L20) * L * L - q * (4 * L80 * L80 - L20 * L20) * L * L * L;
    } else {
        // Above L20 a polynomial of fifth degree in L / Lmax takes over. It ends at 0 with zero
        // slope at Lmax, and a1 and a2 are solved so that it also passes through 0.8 at L80 and
        // 0.2 at L20. The curve therefore has no jump at L20. L80, L20 and Lmax must differ, or q
        // divides by zero.
        const double x = L20 / Lmax, y = L80 / Lmax, l = L / Lmax;
        const double j = (-20 * std::pow(x, 5) + 25 * std::pow(x, 4) - 4) * (y - 1) * (y - 1) * y * y;
        const double k = (-20 * std::pow(y, 5) + 25 * std::pow(y, 4) - 1) * (x - 1) * (x - 1) * x * x;
        const double edge = (1 - x) * (1 - y) * x * y;
        const double q = 0.2 / ((y - x) * edge * edge);
        const double a1 = q * (j * y - k * x), a2 = -q * (j * (2 * y + 1) - k * (2 * x + 1));
        share = 4 * std::pow(l, 5) - 5 * std::pow(l, 4) + 1 + (l - 1) * (l - 1) * l * l * (a1 * (2 * l + 1) + a2 * l);
    }
    // The polynomials can dip below zero, but a barrier must not.
    return {std::max(B0 * share, 0.0), Lmax};
}

double FisRotBarrier(int A, int Z, double L)
{
    const double q = A > 0 ? AsymmetryFactor(A, Z) : 0;
    // Also catches A = 0, for which the factor was set to 0, before the divisions below.
    if (q <= 0) return 0;
    const double x = Fissility(A, Z);
    const double y = 1.9254 * L * L / (q * std::pow(A, 7.0 / 3));
    // The tables share their border columns at x = 0.25 and 0.5, so the barrier does not jump
    // there. For A = 238 and Z = 92 at rest, x = 0.77 lies between columns 5 and 6 of the heavy
    // table; the share 0.00966 of 626 MeV is about 6.0 MeV.
    const double share = x <= 0.25  ? Bilinear(SurfaceLight, x / 0.05, y / 0.1)
                         : x <= 0.5 ? Bilinear(SurfaceMiddle, (x - 0.25) / 0.05, y / 0.05)
                                    : Bilinear(SurfaceHeavy, (x - 0.5) / 0.05, y / 0.01);
    return SurfaceEnergy(A, Z) * share;
}

int FisRotVanishingL(int A, int Z)
{
    // Goes up in whole units of L. 0 means no barrier even at rest; 300 means that it was still
    // there at the end of the search.
    int L = 0;
    while (L < 300 && FisRotBarrier(A, Z, L) > 0) L++;
    return L;
}

double MacroscopicBarrier(int A, int Z, BarrierModel model, double L)
{
    if (A <= 0) return 0;
    const double I = (A - 2.0 * Z) / A;
    double barrier = 0;
    switch (model) {
    case BarrierModel::Barfit:
    // Returns at once, as do the rotating drop's barriers, because L is already included. Leaving
    // by the last line would apply the rotation twice.
    case BarrierModel::Empirical: return BarFitBarrier(Z, A, L).barrier;
    case BarrierModel::FisRot: return FisRotBarrier(A, Z, L);
    case BarrierModel::LiquidDrop:
    case BarrierModel::OddLiquidDrop: {
        const double x = Fissility(A, Z);
        // The two branches nearly meet at x = 2/3, with 0.0317 and 0.0307 of the surface energy.
        // From x = 1 on this part stays 0.
        if (x < 2.0 / 3) barrier = 0.38 * (0.75 - x) * SurfaceEnergy(A, Z);
        else if (x < 1) barrier = 0.83 * std::pow(1 - x, 3) * SurfaceEnergy(A, Z);
        // an unpaired nucleon costs more energy at the saddle
        if (model == BarrierModel::OddLiquidDrop) barrier += 1.248 * (Z % 2 + (A - Z) % 2);
        break;
    }
    case BarrierModel::ThomasFermi:
    case BarrierModel::EmpiricalThomasFermi: {
        const double volume = 1 - (1.9 + (Z - 80) / 75.0) * I * I;
        if (volume <= 0) return 0;
        const double X = static_cast<double>(Z) * Z / (A * volume), S = std::cbrt(static_cast<double>(A) * A) * volume;
        // The line and the cubic meet at X = 34.15, where both give 0.5956 x S. Above 48.5428 the
        // barrier is 0. For A = 238 and Z = 92, X = 39.8 leads to about 4.6 MeV.
        if (X < 34.15) barrier = S * (0.595553 - 0.124136 * (X - 34.15));
        else if (X < 48.5428) barrier = S * 0.000199749 * std::pow(48.5428 - X, 3);
        break;
    }
    }
    return barrier * RotationFactor(A, Z, L);
}

double FissionBarrier(int A, int Z, double L, double factor, int model)
{
    if (A <= 0 || Z <= 0) return 0;
    // Factor and model are settled first, because the table lookup and the conversion to
    // BarrierModel need a valid model.
    if (factor < 0) factor = Options().FissionBarrierFactor;
    if (model < 0 || model >= BarrierModelCount) model = Options().FissionBarrierMode;

    // measured and tabulated barriers contain the shell effect
    double whole = FindTableBarrier(A, Z, model);
    const BarrierModel kind = static_cast<BarrierModel>(model);
    if (!HasValue(whole) && (kind == BarrierModel::Empirical || kind == BarrierModel::EmpiricalThomasFermi))
        whole = FindMeasuredBarrier(A, Z);
    // Here the factor scales the whole barrier, shell effect included, so no shell energy is
    // added.
    if (HasValue(whole)) return std::max(factor * whole * RotationFactor(A, Z, L), 0.0);

    // Here the factor and the rotation act on the macroscopic part alone. With 6 MeV, a factor of
    // 0.5 and a shell energy of -4 MeV the result is 3 + 4 = 7 MeV.
    return std::max(factor * MacroscopicBarrier(A, Z, kind, L) - GroundStateShellEnergy(Z, A - Z), 0.0);
}

double FissionBarrierOf(const Celement& nucleus, double L, double factor, int model)
{
    return FissionBarrier(nucleus.GetA(), nucleus.GetZ(), L, factor, model);
}

bool HasFissionBarrier(const Celement& nucleus, int model)
{
    if (model < 0 || model >= BarrierModelCount) model = Options().FissionBarrierMode;
    const BarrierModel kind = static_cast<BarrierModel>(model);
    // Only Barfit and the empirical model that falls back on it give the high number below Z = 19.
    // A user's table can supply a real barrier there, but just for the empirical one, as Barfit
    // has no file.
    return nucleus.GetZ() >= LightestBarfitZ || (kind != BarrierModel::Barfit && kind != BarrierModel::Empirical) ||
           HasValue(FindTableBarrier(nucleus.GetA(), nucleus.GetZ(), model));
}
