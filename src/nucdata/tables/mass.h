#pragma once

#include "nucdata/element.h"

#include <string>
#include <vector>

// Masses of nuclei, as mass excesses in MeV. NoValue (-777) stands for a mass or an error that is not known.

constexpr double HydrogenMassExcess = 7.2889705;
constexpr double NeutronMassExcess = 8.0713171;
constexpr double DeuteronMassExcess = 13.1357216;
constexpr double TritonMassExcess = 14.949806;
constexpr double Helium3MassExcess = 14.9312148;
constexpr double AlphaMassExcess = 2.42491565;
constexpr double ElectronMass_MeV = 0.51099891;

class s_mass;

// A value and its error for every nucleus of the chart: mass excesses, half-lives, branching ratios.
class s_me_table {
public:
    enum class Kind { Working = 0, Database = 1, UserFile = 2 };

    // With an owner, a missing mass is estimated by its mass formula, corrected as the known neighbours need it.
    explicit s_me_table(const s_mass* owner = nullptr, Kind kind = Kind::Working, bool hasCodes = false);

    void Clear();
    void DisableEvaluation() { estimates.clear(); }

    double GetValue(int A, int Z, double* error = nullptr) const;
    double GetForNucleus(const Celement& nucleus, double* error = nullptr) const
    {
        return GetValue(nucleus.GetA(), nucleus.GetZ(), error);
    }
    bool HasValue(int A, int Z) const;      // a loaded one, not an estimate
    int GetCode(int A, int Z) const;        // -777 for a table without codes
    int GetCodeForNucleus(const Celement& nucleus) const { return GetCode(nucleus.GetA(), nucleus.GetZ()); }

    // A nucleus outside the chart is ignored; NoValue takes the value away.
    void SetValue(int A, int Z, double value, double error);
    void StoreValueWithCode(int A, int Z, double value, double error, int code);
    void SetForNucleus(const Celement& nucleus, double value, double error)
    {
        SetValue(nucleus.GetA(), nucleus.GetZ(), value, error);
    }
    void CopyFrom(const s_me_table& other);
    void ForgetEstimates();

    // Text files with a line "Z*1000+N value error" for each nucleus, the error may be missing; "!" begins a comment,
    // an empty line or a key below 1 ends the reading. False: no such file, and the table stays as it was. The problems
    // say which lines could not be read and were left out.
    bool Read(const std::string& path, std::string* problems = nullptr);
    bool IsComplete() const { return complete; }    // no line of the file was left out
    bool Write(const std::string& path) const { return WriteCells(path, false); }
    bool WriteCoded(const std::string& path) const { return WriteCells(path, true); }    // nuclei with a code only

private:
    struct Cell {
        double value, error;
    };
    struct alignas(8) Estimate {
        float value, error;
    };

    Cell Evaluate(int A, int Z) const;
    bool WriteCells(const std::string& path, bool codedOnly) const;

    const s_mass* owner;
    Kind kind;
    bool hasCodes;
    std::vector<Cell> cells;                     // Z x 501 + N
    mutable std::vector<Estimate> estimates;     // of missing values, made when asked for; empty without an owner
    std::vector<short> codes;
    std::string comments;                        // of the file, kept for writing
    bool complete = true;
    mutable bool estimated = false;              // there are estimates
};

// The mass service of the program.
class s_mass {
public:
    // Method 0: tables, 1: mass formula alone. Database 0: nuclide database, 1: the user's file. Formula 0 to 2.
    explicit s_mass(int method = 0, int database = 0, int formula = 2);
    s_mass(const s_mass&) = delete;
    s_mass& operator=(const s_mass&) = delete;

    // Fills the tables from the nuclide database and the user's file, then the working table. A missing user's file is
    // created from the database. Returns what the user should know about his file, "" for nothing.
    std::string LoadDatabase();
    void ReadNuclideDatabase();      // the same without the user's file
    void FillWorkingTable();
    std::string SetParts(int method, int database, int formula);

    int GetMassMethod() const { return method; }
    int GetMassDataBase() const { return database; }
    int GetMassFormula() const { return formula; }
    static int MakeMethodCode(int a, int b, int c) { return a * 10000 + b * 100 + c; }
    int GetMethodCode() const { return MakeMethodCode(method, database, formula); }
    bool IsMethod(int a, int b, int c) const { return MakeMethodCode(a, b, c) == GetMethodCode(); }
    void SetMethod(int a, int b, int c);    // -1 keeps a part; takes effect with ApplyMethod
    bool ApplyMethod();                     // false when nothing changed

    double Lookup(int A, int Z, double* error = nullptr, s_me_table::Kind kind = s_me_table::Kind::Working) const
    {
        return GetTable(kind).GetValue(A, Z, error);
    }
    double GetMassExcess(const Celement& nucleus, double* error = nullptr,
                         s_me_table::Kind kind = s_me_table::Kind::Working) const
    {
        return Lookup(nucleus.GetA(), nucleus.GetZ(), error, kind);
    }
    int GetCode(int A, int Z, s_me_table::Kind kind) const { return GetTable(kind).GetCode(A, Z); }
    int GetCodeForNucleus(const Celement& nucleus, s_me_table::Kind kind) const
    {
        return GetTable(kind).GetCodeForNucleus(nucleus);
    }
    const s_me_table& GetTable(s_me_table::Kind kind) const;

    void SetUserValue(int A, int Z, double value, double error, int code);
    bool SaveUserFile();
    std::string GetUserFile() const;        // its whole path
    bool userFileCreated = false;           // by the last LoadDatabase; cleared by whoever has told the user

    // Grows whenever masses change; caches made from masses keep it.
    unsigned GetRevision() const { return revision; }

private:
    s_me_table working, user, data;
    int method, database, formula;
    int nextMethodCode;
    unsigned revision = 0;
};

// Of the program. At first use it reads the nuclide database, so that calculations need no preparation.
s_mass& Masses();

// Names as lists show them: "0 - AME2012 (database)", "0 - Liquid Drop Model (regular)".
extern const char* const MassDataBaseNames[2];
extern const char* const MassFormulaNames[3];

// Half-lives (s) and branching ratios (fraction of the first decay branch) from tables of calculated values.
s_me_table& BetaHalfLives();
s_me_table& AlphaHalfLives();
s_me_table& BranchingRatios();

// Mass excess and binding energy (MeV) from a chosen source: 0 the program's masses, 100 the nuclide database,
// 200 the user's file, from 10000 on the mass formula that the last digit names.
double GetMassExcessByMethod(int A, int Z, double* error = nullptr, int source = 0);
double GetNuclideMassExcess(const Celement& nucleus, double* error = nullptr, int source = 0);
double GetBindingEnergyByMethod(int A, int Z, double* error = nullptr, int source = 0);
double GetNuclideBindingEnergy(const Celement& nucleus, double* error = nullptr, int source = 0);

// Liquid-drop mass formula: binding energy (MeV). Set -1 is the one chosen for the program. The corrections for
// shells and light nuclei belong to set 2.
double LiquidDropBindingEnergy(double A, double Z, int set, bool corrections);
double LiquidDropBindingEnergyOf(const Celement& nucleus, int set, bool corrections);
double ShellBump(double Z, double N, double Z0, double N0, double amplitude, double width, double cut, double scaleN);
double GetMassFormulaCorrection(const Celement& nucleus);    // negative at closed shells
