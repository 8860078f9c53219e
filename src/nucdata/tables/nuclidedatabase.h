#pragma once

#include "nucdata/element.h"

#include <string>
#include <vector>

class CIngradient;
class Compound;
struct DBF;

// The databases of nuclides (one record each) and isomers (one record per gamma ray). Opened at first use.
DBF& NuclideDatabase();
DBF& IsomerDatabase();
// Opens the one that the paths name now; 0, or the error code of d_open.
int ReopenNuclideDatabase();
int ReopenIsomerDatabase();

// Record of the nucleus, which becomes the current one; 0 when there is none.
int FindNuclideInDatabase(const Celement& nucleus);
bool IsInNuclideDatabase(const Celement& nucleus);

// Value of a property (codes 0 to 10 of nuclearproperties.h); NoValue when the database has none.
double GetDatabaseProperty(const Celement& nucleus, int property, double* error = nullptr);

struct DatabaseHalfLife {
    double halfLife_s;         // 1e20 for stable nuclei, NoValue for unknown and unbound ones
    double error_s;
    double abundance;          // percent, of stable nuclei
    bool isPrivate = false;    // the user's own note stands in place of the value
    std::string note;
};
DatabaseHalfLife FindDatabaseHalfLife(const Celement& nucleus);

// The nuclei that an element of a material stands for, the most frequent one first: the isotopes found in nature while it
// has their mean mass, otherwise the one of its mass number.
struct IsotopeShare {
    Celement nucleus;
    double share;    // of the atoms
};
std::vector<IsotopeShare> ListIsotopes(const CIngradient& element);
// Of their main elements. Typed as 184, tungsten is one isotope, though its mass has hardly changed.
bool HaveSameIsotopes(const Compound& a, const Compound& b);

double GetDatabaseHalfLife(const Celement& nucleus, double* error = nullptr, std::string* note = nullptr);

// Units in which half-lives are stored and shown; the last four are the words of the database.
struct HalfLifeUnit {
    const char* name;
    double seconds;
};
constexpr int HalfLifeUnitCount = 22;
extern const HalfLifeUnit HalfLifeUnits[HalfLifeUnitCount];

// Number of gamma records of the nucleus, -1 for none. The index-th of them becomes the current one, the first when
// there are not so many; index -777 asks for the place of the current record.
int FindIsomerRecords(const Celement& nucleus, int& index);
// The same for the first record; -1 also without a database, -2 outside the chart.
int FindIsomerRecord(const Celement& nucleus);
