// Makes every package file that follows from the table of nuclides:
//
//     nuclidefiles <data folder> <program folder>

#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"
#include "platform/novalue.h"
#include "tools/table.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double Neutron = 8.07131714, Hydrogen = 7.28897059, Alpha = 2.42491561;    // mass excess, MeV
constexpr double Stable_s = 1e20;                                                    // longer lives count as stable

using Key = std::pair<int, int>;    // Z, N

enum Mode { BetaMinus, BetaPlus, AlphaDecay, Proton, Fission, Neutrons, ModeCount };

struct Nuclide {
    Row row;
    int code = 0;                 // how it decays, as in the isotope map
    double halfLife_s = NoValue;  // measured
    double share[ModeCount] = {}; // percent of its decays
    double branching = NoValue;   // fraction of the first of two decay modes
};

std::map<Key, Nuclide> nuclides;
std::map<Key, double> measured;    // mass excess of the evaluation, MeV
std::map<Key, double> masses;      // the same, extended beyond it by the mass formula

const char* const MassSource = "M. Wang et al., Chin. Phys. C 36 (2012) 1603 (AME2012)";

double Mass(const std::map<Key, double>& from, int Z, int N)
{
    if (Z == 0 && N == 0) return 0;
    const auto found = from.find({Z, N});
    return found == from.end() ? NoValue : found->second;
}

// Sum of mass excesses with signs; NoValue when one is missing.
double Difference(const std::map<Key, double>& from, Key parent, Key daughter, double emitted)
{
    const double before = Mass(from, parent.first, parent.second), after = Mass(from, daughter.first, daughter.second);
    return HasValue(before) && HasValue(after) ? before - after - emitted : NoValue;
}

double BetaMinusEnergy(const std::map<Key, double>& from, int Z, int N)
{
    return Difference(from, {Z, N}, {Z + 1, N - 1}, 0);
}

double BetaPlusEnergy(const std::map<Key, double>& from, int Z, int N)
{
    return Difference(from, {Z, N}, {Z - 1, N + 1}, 0);
}

double AlphaEnergy(const std::map<Key, double>& from, int Z, int N)
{
    return Difference(from, {Z, N}, {Z - 2, N - 2}, Alpha);
}

double SecondsPerUnit(const std::string& unit)
{
    const auto found = std::find_if(std::begin(HalfLifeUnits), std::end(HalfLifeUnits),
                                    [&](const HalfLifeUnit& known) { return known.name == unit; });
    return found == std::end(HalfLifeUnits) ? 0 : found->seconds;
}

// ---- how a nuclide decays ---------------------------------------------------------------------------------------

// Codes of the isotope map.
constexpr int OneMode[ModeCount] = {3, 2, 5, 8, 11, IsotopeCode::Unbound};
constexpr int BetaMinusWithNeutrons = 17, BetaPlusWithProtons = 18;

struct TwoModes {
    Mode first, second;
    int code;
};
constexpr TwoModes Pairs[] = {{BetaPlus, BetaMinus, 4}, {AlphaDecay, BetaPlus, 6}, {AlphaDecay, BetaMinus, 7},
                              {Proton, BetaPlus, 9},    {Proton, AlphaDecay, 10},  {Fission, BetaPlus, 12},
                              {Fission, BetaMinus, 13}, {Fission, AlphaDecay, 14}};
constexpr double LeastShare = 1;    // percent; rarer decays do not count

int ModeOf(const std::string& name)
{
    static const std::map<std::string, int> modes = {
        {"B-", BetaMinus}, {"B+", BetaPlus}, {"EC", BetaPlus}, {"e+", BetaPlus}, {"A", AlphaDecay}, {"p", Proton},
        {"2p", Proton},    {"3p", Proton},   {"SF", Fission},  {"n", Neutrons},  {"2n", Neutrons},  {"3n", Neutrons}};
    const auto found = modes.find(name);
    return found == modes.end() ? -1 : found->second;
}

void Classify(Nuclide& nuclide)
{
    const Row& row = nuclide.row;
    const std::string& unit = row.at("Tu");
    const std::string& qualifier = row.at("Tq");
    const double halfLife_s = ReadNumber(row.at("T")).value_or(0) * SecondsPerUnit(unit);
    if (unit == "stable" || halfLife_s > Stable_s) {
        nuclide.code = IsotopeCode::Stable;
        nuclide.halfLife_s = Stable_s;
        return;
    }
    if (halfLife_s > 0 && (qualifier.empty() || qualifier == "~")) nuclide.halfLife_s = halfLife_s;

    // Shares in percent. A mode without a number of its own gets what the others leave, up to its limit: one that has
    // been seen before one that is only expected, and that before one of which nothing but the limit is known.
    enum Open { Seen, Expected, Limited };
    struct OpenMode {
        int mode;
        Open kind;
        double limit;
    };
    std::vector<OpenMode> open;
    auto& share = nuclide.share;
    double withNeutrons = 0, withProtons = 0, known = 0;
    const std::vector<std::string> items = Split(row.at("decay"), ';');
    const bool betaPlusAsOne = std::any_of(items.begin(), items.end(), [](const std::string& item) {
        return item.starts_with("B+") && item.find_first_of("=~<>?") == 2;
    });
    for (const std::string& item : items) {
        const size_t nameEnd = item.find_first_of("=~<>?");
        if (nameEnd == item.npos) continue;
        const std::string name = item.substr(0, nameEnd);
        const char relation = item[nameEnd];
        const std::optional<double> percent = ReadNumber(item.substr(nameEnd + 1));
        const int mode = ModeOf(name);
        if (mode < 0) {
            const double part = relation == '<' ? 0 : percent.value_or(0);
            const bool neutrons = name.starts_with("B-") && name.ends_with("n");
            const bool protons = name.starts_with("B+") && name.ends_with("p");
            (neutrons ? withNeutrons : withProtons) += neutrons || protons ? part : 0;
        } else if (name == "e+" && betaPlusAsOne) {
            continue;    // positrons are a part of B+
        } else if (relation == '<') {
            open.push_back({mode, Limited, percent.value_or(100)});
        } else if (!percent) {
            open.push_back({mode, relation == '?' ? Expected : Seen, 100});
        } else {
            share[mode] += *percent;
            known += *percent;
        }
    }
    const bool isMeasured = known > 0;
    const double rest = std::max(100 - known, 0.0);
    const auto next = std::min_element(open.begin(), open.end(),
                                       [](const OpenMode& a, const OpenMode& b) { return a.kind < b.kind; });
    if (next != open.end()) {
        share[next->mode] += std::min(rest, next->limit);
        // Lists begin with the strongest mode, so one that is expected there weighs as much as one that has been seen.
        if (!isMeasured && open.front().mode != next->mode && open.front().kind == Expected) {
            share[open.front().mode] = share[next->mode] = 50;
        }
    } else if (share[Proton] > 0) {
        share[BetaPlus] += rest;    // what competes with the emission of protons
    }

    const int first = int(std::max_element(share, share + ModeCount) - share);
    if (share[first] == 0) {
        nuclide.code = IsotopeCode::Unknown;
        return;
    }
    // Nobody can guide a nucleus that has emitted its particles within a nanosecond.
    const bool emitsParticles = first == Proton || first == Neutrons || first == AlphaDecay;
    const bool shortLived = halfLife_s > 0 ? halfLife_s < 1e-9 : first == Proton;
    if (first == Neutrons || unit == "unbound" || (emitsParticles && shortLived)) {
        nuclide.code = IsotopeCode::Unbound;
        return;
    }
    if (row.at("year").empty()) {
        nuclide.code = IsotopeCode::Unknown;
        return;
    }

    nuclide.code = OneMode[first];
    double best = LeastShare;
    for (const TwoModes& pair : Pairs) {
        const int other = pair.first == first ? pair.second : pair.second == first ? pair.first : -1;
        if (other >= 0 && share[other] >= best) {
            best = share[other];
            nuclide.code = pair.code;
            nuclide.branching = isMeasured ? share[pair.first] / (share[pair.first] + share[pair.second]) : NoValue;
        }
    }
    if (nuclide.code == OneMode[BetaMinus] && withNeutrons >= LeastShare) {
        nuclide.code = BetaMinusWithNeutrons;
        nuclide.branching = 1 - std::min(withNeutrons, 100.0) / 100;
    } else if (nuclide.code == OneMode[BetaPlus] && withProtons >= LeastShare) {
        nuclide.code = BetaPlusWithProtons;
        nuclide.branching = 1 - std::min(withProtons, 100.0) / 100;
    }
}

// ---- masses beyond the evaluation -------------------------------------------------------------------------------

double FormulaMass(int Z, int N)
{
    return Z * Hydrogen + N * Neutron - LiquidDropBindingEnergy(Z + N, Z, 2, true);
}

std::vector<int> MeasuredNeutrons(int Z)
{
    std::vector<int> row;
    for (auto i = measured.lower_bound({Z, 0}); i != measured.end() && i->first.first == Z; ++i) {
        row.push_back(i->first.second);
    }
    return row;
}

// The mass formula, shifted by its mean deviation from the four nearest masses of the same element or, where the
// evaluation ends, of the last one.
void ExtendMasses(int lastZ)
{
    masses = measured;
    for (int Z = 3; Z <= lastZ; ++Z) {
        int reference = Z;
        std::vector<int> row = MeasuredNeutrons(reference);
        while (row.size() < 4) row = MeasuredNeutrons(--reference);
        for (int N = Z / 2; N <= 3 * Z && N <= 300; ++N) {
            if (masses.count({Z, N})) continue;
            std::partial_sort(row.begin(), row.begin() + 4, row.end(),
                              [&](int a, int b) { return std::abs(a - N) < std::abs(b - N); });
            double shift = 0;
            for (int i = 0; i < 4; ++i) shift += measured.at({reference, row[i]}) - FormulaMass(reference, row[i]);
            masses[{Z, N}] = FormulaMass(Z, N) + shift / 4;
        }
    }
}

// Nuclei that nobody has made yet, but that no particle would leave at once. Up to neon all of them are known.
bool IsExpected(int Z, int N)
{
    if (Z <= 10) return false;
    const Key nucleus{Z, N};
    return Difference(masses, {Z, N - 1}, nucleus, -Neutron) > 0 && Difference(masses, {Z, N - 2}, nucleus, -2 * Neutron) > 0 &&
           Difference(masses, {Z - 1, N}, nucleus, -Hydrogen) > 0 && Difference(masses, {Z - 2, N}, nucleus, -2 * Hydrogen) > 0;
}

// ---- model half-lives -------------------------------------------------------------------------------------------

// Rates of beta decay grow with a high power of the decay energy; so do the empirical formulae of Y. Zhou et al.,
// Sci. China Phys. Mech. Astron. 60 (2017) 082012. Coefficients fitted here to measured half-lives: above 4 MeV, where
// nearly all nuclides without a measured one lie, good to a factor of 4 to 6 (one sigma); below, the change of spin
// decides and only the order of magnitude follows.
struct BetaFit {
    double free, energy, charge, charge2, asymmetry, pairing, least_MeV;
};
constexpr BetaFit BetaMinusFast = {7.120969, -7.453086, -2.588667, 0.980932, 1.764155, -0.732772, 1.5};
constexpr BetaFit BetaMinusSlow = {6.692099, -7.475907, 0.373052, -3.518313, 1.628846, -1.541490, 0.2};
constexpr BetaFit BetaPlusFast = {7.391703, -8.586232, 3.719382, -2.991571, -2.953773, -0.986008, 0.1};
constexpr BetaFit BetaPlusSlow = {8.175754, -3.708650, -11.351819, 2.647568, 25.450265, -0.867946, 0.1};

double BetaHalfLife(const BetaFit& fit, int Z, int N, double energy_MeV)
{
    const double pairing = Z % 2 == N % 2 ? (Z % 2 ? -1 : 1) : 0;
    const double z = Z / 100.0;
    return std::pow(10, fit.free + fit.energy * std::log10(std::hypot(energy_MeV, fit.least_MeV)) + fit.charge * z +
                            fit.charge2 * z * z + fit.asymmetry * (N - Z) / (N + Z) + fit.pairing * pairing);
}

// Half-life if the nuclide decayed in this way only; NoValue when it cannot.
double BetaHalfLife(int Z, int N)
{
    const double minus_MeV = BetaMinusEnergy(masses, Z, N), plus_MeV = BetaPlusEnergy(masses, Z, N);
    double rate = 0;
    if (minus_MeV > 0) rate += 1 / BetaHalfLife(minus_MeV > 4 ? BetaMinusFast : BetaMinusSlow, Z, N, minus_MeV);
    if (plus_MeV > 0) rate += 1 / BetaHalfLife(plus_MeV > 4 ? BetaPlusFast : BetaPlusSlow, Z, N, plus_MeV);
    return rate > 0 ? 1 / rate : NoValue;
}

// G. Royer, J. Phys. G 26 (2000) 1149, for the four parities of Z and N.
double AlphaHalfLife(int Z, int N)
{
    const double energy_MeV = AlphaEnergy(masses, Z, N);
    if (Z <= 50 || energy_MeV < 1) return NoValue;
    constexpr double a[2][2] = {{-25.31, -26.65}, {-25.68, -29.48}};
    constexpr double b[2][2] = {{-1.1629, -1.0859}, {-1.1423, -1.113}};
    constexpr double c[2][2] = {{1.5864, 1.5848}, {1.592, 1.6971}};
    const int z = Z % 2, n = N % 2;
    return std::pow(10, a[z][n] + b[z][n] * std::pow(Z + N, 1.0 / 6) * std::sqrt(Z) + c[z][n] * Z / std::sqrt(energy_MeV));
}

// ---- the files --------------------------------------------------------------------------------------------------

// Digits and a point, at most 13 characters; "*" without a value.
std::string Cell(double value)
{
    if (!HasValue(value)) return "*";
    std::string text = TidyNumberText(Format("%.8f", value).substr(0, 13));
    return text == "-0" ? "0" : text;
}

std::string ErrorCell(const Row& row, const char* column, double unit = 1000)
{
    const std::optional<double> error = ReadNumber(row.at(column));
    return error ? Cell(*error / unit) : "*";
}

void WriteDatabase(const std::string& path)
{
    std::vector<DBF::Field> fields = {{"KEY", 'N', 6}, {"A", 'N', 3}, {"SYMBOL", 'C', 2}, {"Z", 'N', 3}};
    for (const char* name : {"MASSEXCESS", "BINDING", "QBETA", "S2N", "S2P", "QALPHA", "SN", "SP", "HALFLIFE"}) {
        fields.push_back({name, 'C', 14});
    }
    fields.push_back({"UNIT", 'C', 8});
    for (const char* name : {"D_HALFLIFE", "D_MASS", "D_QBETA", "D_S2N", "D_S2P", "D_QALPHA", "D_SN", "D_SP"}) {
        fields.push_back({name, 'C', 14});
    }

    std::vector<std::vector<std::string>> rows;
    for (const auto& [key, nuclide] : nuclides) {
        const auto [Z, N] = key;
        const Row& row = nuclide.row;
        const double mass = Mass(measured, Z, N);
        std::string value = "*", unit = "unknown", error = "*";
        if (nuclide.code == IsotopeCode::Stable) {
            value = Cell(ReadNumber(row.at("ab")).value_or(0));
            unit = "stable";
            error = ErrorCell(row, "dab", 1);
        } else if (HasValue(nuclide.halfLife_s)) {
            value = row.at("T");
            unit = row.at("Tu");
            error = row.at("dT").empty() ? "*" : row.at("dT");
        } else if (nuclide.code == IsotopeCode::Unbound) {
            unit = "unbound";
        }
        rows.push_back({std::to_string(Z * 1000 + N), std::to_string(Z + N), row.at("sym"), std::to_string(Z), Cell(mass),
                        HasValue(mass) ? Cell(Z * Hydrogen + N * Neutron - mass) : "*", Cell(BetaMinusEnergy(measured, Z, N)),
                        Cell(Difference(measured, {Z, N - 2}, key, -2 * Neutron)),
                        Cell(Difference(measured, {Z - 2, N}, key, -2 * Hydrogen)), Cell(AlphaEnergy(measured, Z, N)),
                        Cell(Difference(measured, {Z, N - 1}, key, -Neutron)),
                        Cell(Difference(measured, {Z - 1, N}, key, -Hydrogen)), value, unit, error, ErrorCell(row, "dme"),
                        ErrorCell(row, "dQb"), ErrorCell(row, "dS2n"), ErrorCell(row, "dS2p"), ErrorCell(row, "dQa"),
                        ErrorCell(row, "dSn"), ErrorCell(row, "dSp")});
    }
    if (!d_create(path, fields, rows)) Fail("cannot write " + path);
}

std::string MapText(const std::map<Key, int>& codes)
{
    std::string text(201 * 502, '0');
    for (int Z = 0; Z <= 200; ++Z) text[size_t(Z) * 502 + 501] = '\n';
    for (const auto& [key, code] : codes) {
        if (key.first > 0) text[size_t(key.first) * 502 + key.second] = char('0' + code);
    }
    return text;
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc != 3) Fail("nuclidefiles <data folder> <program folder>");
    const std::string bin = std::string(argv[2]) + "/bin/";
    for (const Row& row : ReadTable(std::string(argv[1]) + "/nuclides.tsv")) {
        const Key key{Int(row.at("Z")), Int(row.at("N"))};
        Nuclide& nuclide = nuclides[key];
        nuclide.row = row;
        Classify(nuclide);
        if (const std::optional<double> mass_keV = ReadNumber(row.at("me"))) measured[key] = *mass_keV / 1000;
    }
    constexpr int LastZ = 120;
    ExtendMasses(LastZ);

    WriteDatabase(bin + "kova2013.dbf");

    // Maps of the known nuclides and of those whose discovery is recorded.
    std::map<Key, int> known, discovered;
    for (const auto& [key, mass] : masses) {
        if (key.first > 0 && IsExpected(key.first, key.second)) known[key] = IsotopeCode::Unknown;
    }
    for (const auto& [key, nuclide] : nuclides) {
        known[key] = nuclide.code;
        if (!nuclide.row.at("year").empty()) discovered[key] = 1;
    }
    WriteFile(bin + "table2016.iso", MapText(known));
    WriteFile(bin + "discovery.iso", MapText(discovered));

    // Value files: Z x 1000 + N, value, error. Readers may cut lines at 79 characters.
    std::string text = std::string("! Mass excess and its error, MeV\n! ") + MassSource + "\n";
    for (const auto& [key, mass] : measured) {
        if (key.first > 0) {
            AppendFormat(text, "%d %.6e %.6e\n", key.first * 1000 + key.second, mass,
                         ReadNumber(nuclides[key].row.at("dme")).value_or(0) / 1000);
        }
    }
    WriteFile(bin + "AME2012.kme", text);

    const std::string origin =
        "! measured where known (NUBASE2012 and later editions), else calculated:\n"
        "! decay energies from AME2012 and, beyond it, a liquid-drop formula;\n";
    std::string beta = "! Half-lives of beta decay alone, s,\n" + origin +
                       "! empirical formula after Y. Zhou et al., Sci. China Phys. 60 (2017) 082012\n";
    std::string alpha = "! Half-lives of alpha decay alone, s,\n" + origin +
                        "! formula of G. Royer, J. Phys. G 26 (2000) 1149\n";
    for (const auto& [key, code] : known) {
        const auto [Z, N] = key;
        if (Z == 0 || code == IsotopeCode::Unbound) continue;
        const Nuclide& nuclide = nuclides[key];
        const double betaShare = (nuclide.share[BetaMinus] + nuclide.share[BetaPlus]) / 100;
        const double alphaShare = nuclide.share[AlphaDecay] / 100;
        const bool isMeasured = HasValue(nuclide.halfLife_s);
        double beta_s = isMeasured && betaShare > 0 ? nuclide.halfLife_s / betaShare : BetaHalfLife(Z, N);
        double alpha_s = isMeasured && alphaShare > 0 ? nuclide.halfLife_s / alphaShare : AlphaHalfLife(Z, N);
        if (code == IsotopeCode::Stable && HasValue(beta_s)) beta_s = Stable_s;
        if (HasValue(beta_s)) AppendFormat(beta, "%d %.3e\n", Z * 1000 + N, std::min(beta_s, Stable_s));
        if (HasValue(alpha_s)) AppendFormat(alpha, "%d %.3e\n", Z * 1000 + N, std::min(alpha_s, Stable_s));
    }
    WriteFile(bin + "beta_halflives.ltime", beta);
    WriteFile(bin + "alpha_halflives.ltime", alpha);

    text =
        "! Fraction of the first of two decay modes, measured.\n"
        "! G. Audi et al., Chin. Phys. C 36 (2012) 1157 and editions of 2017 and 2021.\n";
    for (const auto& [key, nuclide] : nuclides) {
        if (key.first > 0 && HasValue(nuclide.branching)) {
            AppendFormat(text, "%d %.6g\n", key.first * 1000 + key.second, nuclide.branching);
        }
    }
    WriteFile(bin + "branching_ratio.lbase", text);
}
