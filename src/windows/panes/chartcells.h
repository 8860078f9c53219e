#pragma once

#include "transport/calculatednucleus.h"

#include <QColor>
#include <QString>
#include <QStringList>
#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

// What the chart of nuclides shows of each nucleus: its kind, facts known about it and, once it is calculated, two of its
// results. Worked out at first use and kept until Clear(); painting only reads it.

struct ChartCell {
    int status = 0;    // code of the isotope map; 0: the cell stays empty

    // The beam and the two nuclei that the set-up is about have a coloured band.
    enum Mark { None, Beam, Fragment, CompoundNucleus } mark = None;

    // Small squares along the edges of the cell.
    enum Square : unsigned {
        Isomers = 1,                    // the isomer database has gamma rays of it
        FirstIsomerFlag = 2,            // and two more: marks of the isomer list
        Discovered = 16,
        UserCrossSection = 32,          // for the main reaction mechanism
        OtherUserCrossSection = 64,
        OtherChargeStates = 128,        // calculated also with other charge states than those of the set-up
        OtherMechanism = 256
    };
    unsigned squares = 0;

    int results = 0;                    // calculated entries
    bool fromBestEntry = false;         // the values are not those of the present set-up
    std::array<QString, 2> values;      // as the options choose them
    QStringList GetDescriptions() const;    // the same with names and units
};

class ChartCells {
public:
    static constexpr int LargestZ = 130, LargestN = 200;    // of the chart

    void Clear();                                // results, options or set-up have changed
    const ChartCell& Get(int Z, int N);

private:
    ChartCell Describe(int Z, int N) const;
    void AddResults(ChartCell& cell, int Z, int N) const;
    void FindResults();

    std::vector<std::optional<ChartCell>> cells;
    std::unordered_map<int, std::vector<int>> resultsOf;    // entries of the registry by code of the nucleus
};

// A result as the cells show it: "12.5%", "3.1e-5".
QString ResultText(const Ccalc& entry, int column);
