#pragma once

#include "transport/calculatednucleus.h"

#include <string>
#include <vector>

// Everything known of one nucleus as rows for a TListShowWindow with one marker: rates and transmissions of all its
// calculated charge states block by block, masses and decay, reaction energy, cross sections and isomers.
class IsotopeReport {
public:
    // Without rates it tells what tables know of the nucleus. With rates, a nucleus that has not been calculated is
    // transmitted now with the charges of the setting.
    enum class Contents { WithRates = 0, Tables = 1 };
    IsotopeReport(const Celement& nucleus, Contents contents);

    std::vector<std::string> MakeRows();
    const Ccalc& GetFirst() const { return entries.front(); }    // of the highest charges

private:
    void FindEntries();
    void Separator(char marker) { rows.push_back(marker + std::string(10 * entries.size() + 33, '-')); }
    void AddTitle();
    void AddWhyNothing();
    void AddTotals();
    void AddCharges();
    void AddResults();
    void AddResult(int column, bool isEnd);
    void AddDatabaseValues(int record);
    void AddMassTableValues();
    void AddReactionEnergy();
    void AddUserCrossSections();
    void AddIsomers();

    Celement nucleus;
    Contents contents;
    std::vector<Ccalc> entries;
    bool calculated = false;
    std::vector<std::string> rows;
};

// A result as the report prints it: "12.5", "3.1e-5"; percentages without their sign.
std::string ResultValueText(double value, const char* format, bool percent);
