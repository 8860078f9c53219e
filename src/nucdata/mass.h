#pragma once

#include "nucdata/element.h"

#include <string>
#include <vector>

// Masses of nuclei, as mass excesses in MeV. NoValue (-777) stands for a mass or an error that is not known.

constexpr double HydrogenMassExcess = 7.2889705;
constexpr double NeutronMassExcess = 8.0713171;
constexpr double ElectronMass_MeV = 0.51099891;

class s_mass;

// A value and its error for every nucleus of the chart: mass excesses, half-lives, branching ratios.
class s_me_table {
public:
    enum class Kind { Working = 0, Database = 1, UserFile = 2 };

    // With an owner, a missing value is estimated by its mass formula, corrected to the neighbours that are known.
    explicit s_me_table(const s_mass* owner = nullptr, Kind kind = Kind::Working, bool hasCodes = false);

    void Clear();
    void DisableEvaluation() { evaluate = false; }

    double GetValue(int A, int Z, double* error = nullptr) const;
    double GetForNucleus(const Celement& nucleus, double* error = nullptr) const;
    bool HasValue(int A, int Z) const;                 // loaded, not estimated
    int GetCode(int A, int Z) const;                   // -777 for a table without codes
    int GetCodeForNucleus(const Celement& nucleus) const { return GetCode(nucleus.GetA(), nucleus.GetZ()); }

    // A nucleus outside the chart is ignored.
    void SetValue(int A, int Z, double value, double error);
    void StoreValueWithCode(int A, int Z, double value, double error, int code);
    void SetForNucleus(const Celement& nucleus, double value, double error);
    void CopyFrom(const s_me_table& other);

    // Text files with a line "Z*1000+N value error" for each nucleus and comments after "!". What could not be
    // read is told in the problem text: a line that is damaged, or the file itself (then the table stays as it was).
    bool Read(const std::string& path, std::string* problem = nullptr);
    bool Write(const std::string& path) const;
    bool WriteCoded(const std::string& path) const;    // only nuclei with a code

private:
    struct Cell {
        float value;
        float error;
    };

    double Evaluate(int A, int Z, double& error) const;
    bool WriteCells(const std::string& path, bool codedOnly) const;

    const s_mass* owner;
    Kind kind;
    bool hasCodes;
    bool evaluate = true;
    std::vector<Cell> cells;             // Z x 501 + N
    mutable std::vector<Cell> estimates; // of missing values; never a reference for others
    std::vector<short> codes;
    std::vector<int> lowestA, highestA;  // by Z; -777: none
};

// The mass service of the program.
class s_mass {
public:
    // Method 0: tables, 1: mass formula alone. Database 0: nuclide database, 1: the user's file. Formula 0 to 2.
    s_mass(int method = 0, int database = 0, int formula = 2);

    // Fills the tables from the nuclide database and the user's file; a missing one is created from the database.
    // Returns what went wrong with the user's file, "" for nothing.
    std::string LoadDatabase();
    void FillWorkingTable();
    std::string SetParts(int method, int database, int formula);

    int GetMassMethod() const { return method; }
    int GetMassDataBase() const { return database; }
    int GetMassFormula() const { return formula; }
    static int MakeMethodCode(int a, int b, int c) { return a * 10000 + b * 100 + c; }
    int GetMethodCode() const { return MakeMethodCode(method, database, formula); }
    bool IsMethod(int a, int b, int c) const { return MakeMethodCode(a, b, c) == methodCode; }
    void SetMethod(int method, int database, int formula);    // -1 keeps a part; takes effect with ApplyMethod
    bool ApplyMethod();                                       // false when nothing changed

    double Lookup(int A, int Z, double* error = nullptr, s_me_table::Kind kind = s_me_table::Kind::Working) const
    {
        return GetTable(kind).GetValue(A, Z, error);
    }
    double GetMassExcess(const Celement& nucleus, double* error = nullptr,
                         s_me_table::Kind kind = s_me_table::Kind::Working) const;
    int GetCode(int A, int Z, s_me_table::Kind kind) const { return GetTable(kind).GetCode(A, Z); }
    int GetCodeForNucleus(const Celement& nucleus, s_me_table::Kind kind) const;
    const s_me_table& GetTable(s_me_table::Kind kind) const;

    void SetUserValue(int A, int Z, double value, double error, int code);
    bool SaveUserFile();
    const std::string& GetUserFile() const { return userFile; }
    bool userFileCreated = false;    // by the last LoadDatabase; cleared by whoever tells the user

    // Grows whenever masses change; caches made from masses keep it.
    unsigned GetRevision() const { return revision; }

private:
    s_me_table working, user, data;
    std::string userFile;
    int method, database, formula;
    int methodCode;
    unsigned revision = 0;
};

s_mass& Masses();    // of the program

// Names as lists show them: "0 - AME2012 (database)", "1 - User's ME file"; "0 - ..." for the formulas.
std::string MassDataBaseName(int database);
std::string MassFormulaName(int formula);

// Half-lives (s) and branching ratios (fraction of the first decay branch) from tables of calculated values.
s_me_table& BetaHalfLives();
s_me_table& AlphaHalfLives();
s_me_table& BranchingRatios();

// Mass excess and binding energy (MeV) from a chosen source: 0 the program's masses, 100 the nuclide database,
// 200 the user's file, 10000 to 10002 the mass formula with that parameter set.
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
