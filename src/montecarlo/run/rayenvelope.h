#pragma once

#include <vector>

class MC_TransPlot;

// One quantity of a ray along the line, from the stripper on.
class RayEnvelope {
public:
    // For rays through the blocks of this record, with the options of now.
    RayEnvelope(const MC_TransPlot& record, int quantity);

    // The last ray of a record at first_m, first_m + step_m, ... as far as it came, at most at count places; NoValue
    // where it is not known. Empty for a ray that is not shown.
    const std::vector<double>& Sample(const MC_TransPlot& record, bool arrived, double first_m, double step_m,
                                      int count);

private:
    struct Turn {
        double cosine = 1, sine = 0;    // from the axes of a block to those of the plot
    };
    int quantity;
    bool showsLost;
    std::vector<Turn> turns;
    std::vector<double> values;
};
