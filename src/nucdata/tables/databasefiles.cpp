/*
 * Tries out a file by reading it into a local object, so that the tables in use stay as they are,
 * and returns the first reason against it as a text for the user.
 */
#include "nucdata/tables/databasefiles.h"

#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/dbase.h"

#include <algorithm>

std::string FindMassFileFault(const std::string& path)
{
    s_me_table table;
    if (!table.Read(path)) return path + " cannot be read.";
    // One mass excess anywhere is enough.
    for (int Z = 1; Z <= MaxZ; ++Z)
        for (int N = 0; N <= MaxN; ++N)
            if (table.HasValue(Z + N, Z)) return "";
    return path + " holds no mass excesses.";
}

std::string FindIsomerDatabaseFault(const std::string& path)
{
    DBF chosen;
    chosen.path = path;
    if (d_open(chosen) != 0) return path + " cannot be read as a database.";
    const DBF& present = IsomerDatabase();
    const auto isSame = [](const DBF::Field& a, const DBF::Field& b) { return a.name == b.name; };
    // Names must agree in number and order, but types and widths are not compared. With no isomer
    // database open there is nothing to compare with, and a file that opens is accepted.
    if (present.isOpen && !std::ranges::equal(chosen.fields, present.fields, isSame))
        return path + " does not have the fields of an isomer database.";
    return "";
}
