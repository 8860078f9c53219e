/*
 * Serves mass excesses and binding energies out of three tables (working, nuclide database, user's
 * file) or straight from the mass formula. Loading fills the database table first, copies it to
 * the user's, lets the user's file replace that copy, and then builds the working table for the
 * method in force. A lookup returns the stored value; in a table with an owner a gap is filled by
 * an estimate, which is kept until a value or the method changes. The same table type, without an
 * owner, holds half-lives.
 */
#include "nucdata/tables/mass.h"

#include "nucdata/kinematics.h"
#include "nucdata/tables/ionization.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "numerics/fit/fits.h"
#include "platform/dbase.h"
#include "platform/files.h"
#include "platform/halfnumber.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <filesystem>

const char* const MassDataBaseNames[2] = {"0 - AME2012 (database)", "1 - User's ME file"};
const char* const MassFormulaNames[3] = {"0 - Liquid Drop Model (regular)", "1 - Myers-Swiatecki mass formula",
                                         "2 - Myers-Swiatecki with shell corrections"};

namespace {

constexpr int Columns = MaxN + 1;
constexpr int CellCount = (MaxZ + 1) * Columns;
// Differs from NoValue, so an estimate that came out as unknown is remembered as such and not
// computed again. Both numbers are exact in a float.
constexpr float NotEstimated = -776;

bool InChart(int A, int Z)
{
    return Z >= 0 && Z <= MaxZ && A >= Z && A - Z <= MaxN && A > 0;
}

int CellIndex(int A, int Z) { return Z * Columns + A - Z; }

s_me_table ReadTable(const std::string& path)
{
    s_me_table table;
    table.Read(path);
    return table;
}

// The formula is its own inverse: it also turns a binding energy into a mass excess. For Z = 2, A
// = 4 and 2.42491565 it gives 30.7205752 - 2.4249157 = 28.2957 MeV.
double BindingFromMassExcess(int A, int Z, double massExcess)
{
    return Z * HydrogenMassExcess + (A - Z) * NeutronMassExcess - massExcess;
}

}  // namespace

s_me_table::s_me_table(const s_mass* owner, Kind kind, bool hasCodes) : owner(owner), kind(kind), hasCodes(hasCodes)
{
    // The owner is still under construction when s_mass builds its tables, so its address is kept
    // and nothing is asked of it. The estimates must be filled here, since ForgetEstimates does
    // nothing while none has been made.
    if (owner != nullptr) estimates.assign(CellCount, {NotEstimated, 0});
    Clear();
}

void s_me_table::Clear()
{
    cells.assign(CellCount, {NoValue, NoValue});
    codes.assign(hasCodes ? CellCount : 0, 0);
    comments.clear();
    complete = true;
    ForgetEstimates();
}

void s_me_table::ForgetEstimates()
{
    // Loading calls this for each value stored; the flag spares a pass over the whole chart each
    // time. The fill is not atomic, so no lookup may run beside it.
    if (!estimated) return;
    estimated = false;
    std::fill(estimates.begin(), estimates.end(), Estimate{NotEstimated, 0});
}

double s_me_table::GetValue(int A, int Z, double* error) const
{
    if (error != nullptr) *error = NoValue;
    if (Z == 0 && A >= 0) {
        if (error != nullptr) *error = 0;
        return A * NeutronMassExcess;
    }
    if (!InChart(A, Z)) return NoValue;

    const int i = CellIndex(A, Z);
    Cell cell = cells[i];
    if (cell.value == NoValue && !estimates.empty()) {
        // Whoever asks first computes the estimate. It does not depend on earlier questions, so calculations that run
        // side by side store the same pair of numbers.
        const std::atomic_ref<Estimate> stored(estimates[i]);
        Estimate estimate = stored.load(std::memory_order_relaxed);
        if (estimate.value == NotEstimated) {
            const Cell computed = Evaluate(A, Z);
            estimate = {static_cast<float>(computed.value), static_cast<float>(computed.error)};
            stored.store(estimate, std::memory_order_relaxed);
            std::atomic_ref<bool>(estimated).store(true, std::memory_order_relaxed);
        }
        cell = {estimate.value, estimate.error};
    }
    if (error != nullptr) *error = cell.error;
    return cell.value;
}

bool s_me_table::HasValue(int A, int Z) const
{
    return InChart(A, Z) && cells[CellIndex(A, Z)].value != NoValue;
}

int s_me_table::GetCode(int A, int Z) const
{
    if (!hasCodes) return static_cast<int>(NoValue);
    return InChart(A, Z) ? codes[CellIndex(A, Z)] : 0;
}

void s_me_table::SetValue(int A, int Z, double value, double error)
{
    if (!InChart(A, Z)) return;
    cells[CellIndex(A, Z)] = {value, error};
    // Estimates of the neighbours rest on the known values, so one new value makes them stale.
    ForgetEstimates();
}

void s_me_table::StoreValueWithCode(int A, int Z, double value, double error, int code)
{
    SetValue(A, Z, value, error);
    if (hasCodes && InChart(A, Z) && code >= 0) codes[CellIndex(A, Z)] = static_cast<short>(code);
}

void s_me_table::CopyFrom(const s_me_table& other)
{
    cells = other.cells;
    if (hasCodes) {
        // The codes are made anew: 1 where a value came over, 0 elsewhere. The comments stay as
        // they were.
        std::transform(cells.begin(), cells.end(), codes.begin(), [](const Cell& c) { return c.value != NoValue; });
    }
    ForgetEstimates();
}

// The mass formula, shifted by what it misses in the known nuclei next to this one: up to four isotopes of the same
// element, or of the next lighter element that has any.
s_me_table::Cell s_me_table::Evaluate(int A, int Z) const
{
    // Gives 10002 for formula 2: GetMassExcessByMethod then goes to the formula and not back into
    // the tables.
    const int formulaSource = s_mass::MakeMethodCode(1, 0, owner->GetMassFormula());
    const double formula = GetMassExcessByMethod(A, Z, nullptr, formulaSource);
    if (owner->GetMassMethod() == 1) return {formula, 0};

    constexpr int Wanted = 4;
    double referenceA[Wanted], shift[Wanted], errors[Wanted];
    int count = 0;
    int row = Z;
    // Walks down to lighter elements until a row yields at least one known nucleus. The search
    // starts at the same neutron number, not the same A, and rows are not mixed.
    for (; row >= 1 && count == 0; --row) {
        const int N = A - Z;
        // From N outwards; of two at the same distance the lighter one.
        for (int distance = 0; distance <= MaxN && count < Wanted; ++distance) {
            for (const int n : {N - distance, N + distance}) {
                // At distance 0 both candidates are the same cell, which must count once.
                if (n < 0 || n > MaxN || count == Wanted || (distance == 0 && count > 0)) continue;
                const Cell& known = cells[row * Columns + n];
                if (known.value == NoValue) continue;
                referenceA[count] = row + n;
                shift[count] = GetMassExcessByMethod(row + n, row, nullptr, formulaSource) - known.value;
                errors[count++] = known.error;
            }
        }
    }
    if (count == 0) return {NoValue, NoValue};

    double meanShift = 0, squares = 0;
    bool allErrors = true;
    for (int i = 0; i < count; ++i) {
        // Formula minus known: if the formula lies 1.2 and 0.8 MeV too high at two neighbours, the
        // estimate is the formula less 1.0.
        meanShift += shift[i] / count;
        squares += errors[i] * errors[i];
        allErrors = allErrors && errors[i] != NoValue;
    }
    double error = NoValue;
    if (allErrors) {
        error = std::sqrt(squares / count);
        Extrapolation line({referenceA, size_t(count)}, {shift, size_t(count)}, {errors, size_t(count)});
        if (count >= 2 && line.Compute() == 1) {
            // Only the error of the straight line at A is taken, in place of the mean error; the
            // value still comes from the mean shift.
            line.Evaluate(A, &error);
            error = std::min(error, 1000.0);
        }
    }
    // Protons alone are not bound.
    const double lowest = A == Z ? Z * HydrogenMassExcess : -1e50;
    // For A = Z the mass excess may not fall below that of Z hydrogen atoms, which means a binding
    // energy of 0; elsewhere the bound of -1e50 has no effect.
    return {std::max(formula - meanShift, lowest), error};
}

bool s_me_table::Read(const std::string& path, std::string* problems)
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return false;

    Clear();
    for (LineReader lines(*text); lines.Next();) {
        const std::string& line = lines.line;
        if (line[0] == '!') {
            comments += Trim(line) + "\n";
            continue;
        }

        const char* const keyText = SkipSeparators(line.c_str());
        // A line without a key counts as 0 and ends the reading. A key that is no integer does not
        // end it, but is rejected below, since value_or(0) leaves Z = 0.
        const std::optional<int> key = keyText ? ReadInteger(keyText) : 0;
        if (key && *key < 1) {
            complete = Trim(lines.rest).empty();
            if (!complete && !keyText && problems != nullptr) {
                *problems += Format("%s: reading ends at the empty line %d; the lines behind it are left out\n",
                                    ExtractFileName(path, true).c_str(), lines.number);
            }
            break;
        }
        const char* const valueText = SkipSeparators(FindSeparator(keyText));
        const std::optional<double> value = valueText ? ReadNumber(valueText) : std::nullopt;
        // 92146 splits into Z = 92 and N = 146, so A = 238.
        const int Z = key.value_or(0) / 1000, N = key.value_or(0) % 1000;
        std::string unmarked = line;
        std::erase(unmarked, '#');    // stands behind estimated values
        if (!value || !std::isfinite(*value) || Z < 1 || !InChart(Z + N, Z) || !FindRowFault(unmarked, 3).empty()) {
            complete = false;
            if (problems == nullptr) continue;
            *problems += Format("%s, line %d: \"%s\" is not a nucleus with its value (write 92146 47.31 0.002)\n",
                                ExtractFileName(path, true).c_str(), lines.number, Trim(line).c_str());
            continue;
        }
        const char* const errorText = SkipSeparators(FindSeparator(valueText));
        // A missing error becomes NoValue and the value is still taken. A nucleus listed twice
        // keeps its last line.
        StoreValueWithCode(Z + N, Z, *value, errorText ? ReadNumber(errorText).value_or(NoValue) : NoValue, 1);
    }
    return true;
}

bool s_me_table::WriteCells(const std::string& path, bool codedOnly) const
{
    std::string text = comments;
    for (int Z = 1; Z <= MaxZ; ++Z) {
        for (int N = 0; N <= MaxN; ++N) {
            const int i = Z * Columns + N;
            const Cell& cell = cells[i];
            if (cell.value == NoValue || (codedOnly && hasCodes && codes[i] == 0)) continue;
            AppendFormat(text, "%d %.6e", Z * 1000 + N, cell.value);
            // An unknown error is left out, not written as -777; Read turns the gap back into
            // NoValue.
            if (cell.error != NoValue) AppendFormat(text, " %.6e", cell.error);
            text += '\n';
        }
    }
    return WriteWholeFile(path, text);
}

s_mass& Masses()
{
    // Runs once, at the first call of Masses(), and therefore must not call Masses() itself: with
    // the default method 0 the working table is a plain copy. The user's file is not touched until
    // LoadDatabase.
    struct ProgramMasses : s_mass {
        ProgramMasses()
        {
            ReadNuclideDatabase();
            FillWorkingTable();
        }
    };
    static ProgramMasses masses;
    return masses;
}

s_me_table& BetaHalfLives()
{
    static s_me_table table = ReadTable(Paths().betaHalfLifeFile);
    return table;
}

s_me_table& AlphaHalfLives()
{
    static s_me_table table = ReadTable(Paths().alphaHalfLifeFile);
    return table;
}

s_mass::s_mass(int method, int database, int formula)
    : working(this, s_me_table::Kind::Working),
      user(this, s_me_table::Kind::UserFile, true),
      data(this, s_me_table::Kind::Database),
      method(method),
      database(database),
      formula(formula),
      nextMethodCode(MakeMethodCode(method, database, formula))
{
}

std::string s_mass::GetUserFile() const
{
    return AbsolutePath(Paths().massExcessFile, Paths().userBinDir);
}

void s_mass::ReadNuclideDatabase()
{
    data.Clear();
    const DBF& nuclides = NuclideDatabase();
    for (int record = 1; record <= nuclides.count; ++record) {
        const double massExcess = d_getnum(nuclides, record, 5);
        if (massExcess == NoValue) continue;
        data.SetValue(static_cast<int>(d_getnum(nuclides, record, 2)), static_cast<int>(d_getnum(nuclides, record, 4)),
                      massExcess, d_getnum(nuclides, record, 16));
    }
    // Gives the user's table a full set of masses to stand on when his file is missing or cannot
    // be read.
    user.CopyFrom(data);
    ++revision;
}

std::string s_mass::LoadDatabase()
{
    // Also drops changes made with SetUserValue that SaveUserFile has not written.
    ReadNuclideDatabase();
    userFileCreated = false;
    const std::string path = GetUserFile();
    std::string problems;
    if (std::error_code error; std::filesystem::exists(path, error)) {
        // Read clears the table first, so after success it holds only the nuclei of the file, not
        // a mix with the database.
        if (!user.Read(path, &problems)) {
            problems = path + " cannot be read. The masses of the nuclide database stand in its place.";
        }
    } else {
        userFileCreated = user.Write(path);
        if (!userFileCreated) problems = path + " cannot be written. Your own masses would be lost at the end.";
    }
    FillWorkingTable();
    return problems;
}

void s_mass::FillWorkingTable()
{
    if (method == 0) {
        working.CopyFrom(database == 0 ? data : user);
    } else {
        working.Clear();
        for (int Z = 1; Z <= MaxZ; ++Z) {
            for (int N = 0; N <= MaxN; ++N) {
                // Only known isotopes get a cell, so that HasValue still tells them from the rest.
                // The others get the same formula through Evaluate, which adds no shift under
                // method 1.
                if (GetIsotopeCodeZN(Z, N) <= 0) continue;
                working.SetValue(Z + N, Z, GetMassExcessByMethod(Z + N, Z, nullptr, GetMethodCode()), 0);
            }
        }
    }
    ++revision;
}

std::string s_mass::SetParts(int a, int b, int c)
{
    method = a;
    database = b;
    formula = c;
    // Keeps the pending choice in step; otherwise the next ApplyMethod would go back to an older
    // one.
    nextMethodCode = GetMethodCode();
    return LoadDatabase();
}

void s_mass::SetMethod(int a, int b, int c)
{
    // -1 takes the part in force, not one still pending, so a second call before ApplyMethod
    // replaces the first as a whole.
    nextMethodCode = MakeMethodCode(a == -1 ? method : a, b == -1 ? database : b, c == -1 ? formula : c);
}

bool s_mass::ApplyMethod()
{
    if (nextMethodCode == GetMethodCode()) return false;
    // 10102 comes apart as method 1, database 1, formula 2.
    method = nextMethodCode / 10000;
    database = nextMethodCode % 10000 / 100;
    formula = nextMethodCode % 100;
    // These two tables keep their values, but their estimates came from the old formula or method.
    // The working table loses its own in FillWorkingTable.
    user.ForgetEstimates();
    data.ForgetEstimates();
    FillWorkingTable();
    return true;
}

const s_me_table& s_mass::GetTable(s_me_table::Kind kind) const
{
    return kind == s_me_table::Kind::Database ? data : kind == s_me_table::Kind::UserFile ? user : working;
}

void s_mass::SetUserValue(int A, int Z, double value, double error, int code)
{
    // The working table does not see the change until it is filled again, as SaveUserFile does
    // when the user's masses are in use.
    user.StoreValueWithCode(A, Z, value, error, code);
    ++revision;
}

bool s_mass::SaveUserFile()
{
    const std::string path = GetUserFile();
    if (!user.IsComplete()) {
        // The lines that could not be read are not in the table: a copy of the old file keeps them.
        std::error_code error;
        // Must come before the write, which replaces the file; if the copy fails, nothing is
        // written.
        std::filesystem::copy_file(path, path + ".bak", std::filesystem::copy_options::overwrite_existing, error);
        if (error) return false;
    }
    if (!user.WriteCoded(path)) return false;
    if (method == 0 && database == 1) FillWorkingTable();
    return true;
}

double GetMassExcessByMethod(int A, int Z, double* error, int source)
{
    if (A <= 0) {
        if (error != nullptr) *error = 0;
        return 0;
    }
    // 0, 100 and 200 select working table, database and user's file; 10002 goes past this line to
    // formula 2.
    if (source / 10000 == 0) return Masses().Lookup(A, Z, error, static_cast<s_me_table::Kind>(source / 100));
    const double binding = LiquidDropBindingEnergy(A, Z, source % 100, true);
    if (error != nullptr) *error = HasValue(binding) ? 0 : NoValue;
    return HasValue(binding) ? BindingFromMassExcess(A, Z, binding) : NoValue;
}

double GetNuclideMassExcess(const Celement& nucleus, double* error, int source)
{
    return GetMassExcessByMethod(nucleus.GetA(), nucleus.GetZ(), error, source);
}

double GetBindingEnergyByMethod(int A, int Z, double* error, int source)
{
    const double massExcess = GetMassExcessByMethod(A, Z, error, source);
    return A <= 0 || !HasValue(massExcess) ? massExcess : BindingFromMassExcess(A, Z, massExcess);
}

double GetNuclideBindingEnergy(const Celement& nucleus, double* error, int source)
{
    return GetBindingEnergyByMethod(nucleus.GetA(), nucleus.GetZ(), error, source);
}

double Celement::GetMassExcess() const
{
    return IsGamma() ? 0 : Masses().Lookup(GetA(), z);
}

double Celement::GetAtomicMass() const
{
    if (IsGamma()) return 0;
    const double massExcess = GetMassExcess();
    return HasValue(massExcess) ? GetA() + massExcess / MassUnit_MeV : NoValue;
}

double Celement::GetIonMass(int charge) const
{
    if (IsGamma()) return 0;
    const double massExcess = GetMassExcess();
    if (!HasValue(massExcess)) return NoValue;
    const int removed = std::clamp(charge, 0, z);
    double binding_eV = 0;
    if (z <= s_ionization::HighestZ && Options().ionization_energy != 0) {
        const s_ionization& ionisation = IonisationEnergies();
        binding_eV = ionisation.GetElectronBinding(z, 0) - ionisation.GetElectronBinding(z, removed);
    }
    // The removed electrons take their mass along, while the energy spent on freeing them adds to
    // the ion's mass. For a bare proton: 1 + (7.28897 - 0.51100) / 931.494 = 1.007276, before the
    // 13.6 eV of binding.
    return GetA() + (massExcess - removed * ElectronMass_MeV + binding_eV * 1e-6) / MassUnit_MeV;
}
