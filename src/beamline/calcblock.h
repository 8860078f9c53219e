#pragma once

#include <string>
#include <vector>

// The columns of a row of results: nine for the whole line, then some for every block.

enum class ColumnState {
    Line = 0,           // a value of the whole line
    Header = 1,         // transmission of a block, always shown
    Applies = 2,
    DoesNotApply = 3,   // the present set-up has no such cut
    Text = 4
};

struct ResultColumn {
    std::string owner;    // name of the block, "" for the line
    const char* title;
    const char* format;
    bool percent;         // a fraction, shown in percent
    ColumnState state;
    bool shown;           // not so the two energies
};

// The columns of the line.
namespace LineColumn {
enum { ProductionRate, ThisReactionRate, Reaction, AllReactionsRate, TargetCrossSection, StripperCrossSection,
       TotalTransmission, EnergyAfterTarget, EnergyDeviation, Count };
}

class CalcBlock {
public:
    int GetCount() const { return int(columns.size()); }
    const ResultColumn& operator[](int i) const { return columns[i]; }
    ResultColumn& operator[](int i) { return columns[i]; }
    int GetFirstCupColumn() const { return firstCupColumn; }    // -1 without a Faraday cup
    const std::vector<int>& GetLayout() const { return layout; }    // 9, then the columns of every block

    void Clear();
    void InitTable();            // from the present line; tells the blocks their columns
    void Build();                // what applies, and the rotation of the beam at every block
    void Rebuild() { InitTable(); }
    bool IsChainUnchanged();     // true when the line HAD changed; the table follows in any case

private:
    std::vector<ResultColumn> columns;
    std::vector<int> layout;
    int firstCupColumn = -1;
};

CalcBlock& ResultColumns();    // of the program
