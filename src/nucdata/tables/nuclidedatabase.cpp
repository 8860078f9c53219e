/*
 * Looks up nuclides and isomers in two dBASE files and turns their fields into energies,
 * half-lives in seconds and natural isotope shares. Each file has one shared DBF object, opened by
 * the first call that asks for it and replaced in place by the Reopen functions. Nuclide lookups
 * go through FindNuclide to a record number, from which single fields are read; the isomer
 * functions and FindNuclideInDatabase also load the record, so they change what later users of the
 * shared object find as current.
 */
#include "nucdata/tables/nuclidedatabase.h"

#include "nucdata/compound.h"
#include "nucdata/tables/nuclearproperties.h"
#include "platform/dbase.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"

#include <algorithm>
#include <cmath>

// The names must match the unit field of the database exactly. A factor of 0 marks a word that is
// no unit; FindDatabaseHalfLife skips it.
const HalfLifeUnit HalfLifeUnits[HalfLifeUnitCount] = {
    {"ys", 1e-24},   {"zs", 1e-21},    {"as", 1e-18},    {"fs", 1e-15},    {"ps", 1e-12},    {"ns", 1e-9},
    {"us", 1e-6},    {"ms", 1e-3},     {"sec", 1},       {"m", 60},        {"h", 3600},      {"d", 86400},
    {"y", 3.154e7},  {"ky", 3.154e10}, {"My", 3.154e13}, {"Gy", 3.154e16}, {"Ty", 3.154e19}, {"Py", 3.154e22},
    {"stable", 0},   {"unbound", 0},   {"unknown", 0},   {"private", 0}};

namespace {

// Fields of the nuclide database.
constexpr int BindingField = 6, MassErrorField = 16;
constexpr int HalfLifeField = 13, HalfLifeUnitField = 14, HalfLifeErrorField = 15;

struct PropertyField {
    int value, error;
};

// Indexed by property, S1n to BindingPerNucleon, so the order must follow that enum. The two {0,
// 0} entries are QBetaPlus and HalfLife, which GetDatabaseProperty answers before it gets here. An
// error field of 0 leaves the error at NoValue.
constexpr PropertyField PropertyFields[] = {
    {11, 21}, {8, 18}, {12, 22}, {9, 19}, {10, 20}, {7, 17}, {0, 0}, {0, 0}, {5, MassErrorField},
    {BindingField, MassErrorField}, {BindingField, 0}};

int Reopen(DBF& database, const std::string& path)
{
    d_close(database);
    database.path = path;
    return d_open(database);
}

int FindNuclide(const Celement& nucleus)
{
    if (nucleus.GetZ() >= 130 || nucleus.GetN() > MaxN) return 0;
    return d_find(NuclideDatabase(), nucleus.GetCode());
}

}  // namespace

DBF& NuclideDatabase()
{
    static DBF database;
    // A static initialiser runs once, so a failed opening is not repeated by later calls, only by
    // ReopenNuclideDatabase.
    static const int opened = Reopen(database, Paths().programBinDir + "/kova2013.dbf");
    (void)opened;
    return database;
}

DBF& IsomerDatabase()
{
    static DBF database;
    static const int opened = Reopen(database, AbsolutePath(Paths().isomerDatabaseFile, Paths().programBinDir));
    (void)opened;
    return database;
}

int ReopenNuclideDatabase()
{
    return Reopen(NuclideDatabase(), Paths().programBinDir + "/kova2013.dbf");
}

int ReopenIsomerDatabase()
{
    return Reopen(IsomerDatabase(), AbsolutePath(Paths().isomerDatabaseFile, Paths().programBinDir));
}

int FindNuclideInDatabase(const Celement& nucleus)
{
    const int record = FindNuclide(nucleus);
    return record > 0 && d_getrec(NuclideDatabase(), record) == 0 ? record : 0;
}

bool IsInNuclideDatabase(const Celement& nucleus)
{
    return nucleus.GetZ() <= MaxZ && FindNuclide(nucleus) > 0;
}

double GetDatabaseProperty(const Celement& nucleus, int property, double* error)
{
    if (property == Property::HalfLife) return GetDatabaseHalfLife(nucleus, error);
    if (error != nullptr) *error = NoValue;
    // A property code outside the table ends as record 0, which keeps PropertyFields from being
    // read out of bounds.
    const int record = property >= 0 && property <= Property::BindingPerNucleon ? FindNuclide(nucleus) : 0;
    if (record == 0) return NoValue;

    const DBF& database = NuclideDatabase();
    if (property == Property::QBetaPlus) {
        // The file has one field for beta decay, that of beta-minus.
        const Celement daughter(nucleus.GetZ() - 1, nucleus.GetN() + 1, -1, false);
        double parentError, daughterError;
        // Mass excess has a field of its own, so these calls go no deeper. The result is the plain
        // difference of the two, with nothing taken off for the positron; errors of 0.3 and 0.4
        // combine to 0.5.
        const double parent = GetDatabaseProperty(nucleus, Property::MassExcess, &parentError);
        const double rest = GetDatabaseProperty(daughter, Property::MassExcess, &daughterError);
        if (!HasValue(parent) || !HasValue(rest) || nucleus.GetZ() < 1) return NoValue;
        if (error != nullptr && HasValue(parentError) && HasValue(daughterError)) {
            *error = std::hypot(parentError, daughterError);
        }
        return parent - rest;
    }
    const PropertyField field = PropertyFields[property];
    const double value = d_getnum(database, record, field.value);
    if (error != nullptr && field.error > 0 && HasValue(value)) *error = d_getnum(database, record, field.error);
    return property == Property::BindingPerNucleon && HasValue(value) ? value / nucleus.GetA() : value;
}

DatabaseHalfLife FindDatabaseHalfLife(const Celement& nucleus)
{
    DatabaseHalfLife result{NoValue, NoValue, NoValue, false, {}};
    const int record = FindNuclide(nucleus);
    if (record == 0) return result;

    const DBF& database = NuclideDatabase();
    const std::string unit = d_gettext(database, record, HalfLifeUnitField);
    // The half-life field holds text here, so it must be handled before anything reads it as a
    // number. The half-life stays NoValue.
    if (unit == "private") {
        result.isPrivate = true;
        result.note = d_gettext(database, record, HalfLifeField);
        if (result.note.starts_with('*')) result.note.erase(0, 1);
        return result;
    }
    const double value = d_getnum(database, record, HalfLifeField);
    if (unit == "stable") {
        // For stable nuclei the half-life field holds the abundance in percent.
        if (value >= 0) result.abundance = value;
        result.halfLife_s = 1e20;
        return result;
    }
    for (const HalfLifeUnit& known : HalfLifeUnits) {
        // The negated comparison also drops NaN, and a missing value is negative. A value of 2
        // with unit "m" gives 120 s, an error of 0.1 then 6 s.
        if (unit != known.name || known.seconds == 0 || !(value > 0)) continue;
        result.halfLife_s = value * known.seconds;
        const double error = d_getnum(database, record, HalfLifeErrorField);
        if (HasValue(error)) result.error_s = error * known.seconds;
    }
    return result;
}

std::vector<IsotopeShare> ListIsotopes(const CIngradient& element)
{
    constexpr double roundedBy_u = 0.0006;    // in files and dialogs
    const int Z = element.GetZ();
    const double naturalMass_u = Celement(Z, element.GetN()).GetElementMass();
    std::vector<IsotopeShare> isotopes;
    double sum = 0;
    // The mass test does not depend on N: with another mass than the natural one the loop never
    // runs, sum stays 0 and the single nucleus is returned.
    for (int N = Z / 2; N <= 2 * Z && std::abs(element.GetElementMass() - naturalMass_u) < roundedBy_u; ++N) {
        const double share = 0.01 * FindDatabaseHalfLife(Celement(Z, N)).abundance;
        // An unknown abundance is NoValue, thus negative, and is passed over.
        if (!(share > 0)) continue;
        isotopes.push_back({Celement(Z, N), share});
        sum += share;
    }
    // Of some elements a part is radioactive, and its abundance is not known here.
    if (sum < 0.99) return {{Celement(Z, element.GetN()), 1}};
    // Makes the shares add up to 1: 0.6 and 0.392 become 0.605 and 0.395.
    for (IsotopeShare& isotope : isotopes) isotope.share /= sum;
    std::ranges::sort(isotopes, std::ranges::greater(), &IsotopeShare::share);
    return isotopes;
}

bool HaveSameIsotopes(const Compound& a, const Compound& b)
{
    // Exact equality, without the margin that ListIsotopes allows for rounding.
    return a.GetCurrentIngredient().GetElementMass() == b.GetCurrentIngredient().GetElementMass();
}

double GetDatabaseHalfLife(const Celement& nucleus, double* error, std::string* note)
{
    const DatabaseHalfLife found = FindDatabaseHalfLife(nucleus);
    if (error != nullptr) *error = found.error_s;
    // Otherwise the note of the caller is left untouched, whereas the error is always overwritten.
    if (note != nullptr && found.isPrivate) *note = found.note;
    return found.halfLife_s;
}

int FindIsomerRecords(const Celement& nucleus, int& index)
{
    if (nucleus.GetZ() > MaxZ || nucleus.GetN() > MaxN) return -1;
    DBF& database = IsomerDatabase();
    // The key goes on with the energy of the gamma ray in keV, four digits.
    const int lowest = nucleus.GetA() * 1000000 + nucleus.GetZ() * 10000;
    const int first = d_find(database, lowest, true);
    // Counts neighbouring records, which relies on ascending keys. Records are numbered from 1,
    // keys from 0, hence the - 1.
    int count = 0;
    while (first > 0 && first + count <= database.count && database.keys[first + count - 1] < lowest + 10000) ++count;
    if (count == 0) return -1;
    // Must precede the range check, which would turn -777 into 1. With first = 500 and current =
    // 502 the index is 3; a current record of another nucleus falls back to 1.
    if (index == static_cast<int>(NoValue)) index = database.current - first + 1;
    if (index < 1 || index > count) index = 1;
    // -7 tells a failed read from a nucleus without records.
    return d_getrec(database, first + index - 1) == 0 ? count : -7;
}

int FindIsomerRecord(const Celement& nucleus)
{
    if (!IsomerDatabase().isOpen) return -1;
    if (nucleus.GetZ() > MaxZ || nucleus.GetN() > MaxN) return -2;
    int index = 1;
    return FindIsomerRecords(nucleus, index);
}
