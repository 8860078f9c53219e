#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nucdata/collision/csfile.h"
#include "plotdata/plot.h"

struct ExcitedNucleus;

// Lists of cross sections as charts of nuclides.

// The chart that all of them share: one pane, N against Z, logarithmic colours, the known nuclei behind the cells. The
// axes enclose the values and reach at least to the nucleus in the corner.
struct NuclideValue {
    int Z, N;
    double value;
};
Plot MakeNuclideChart(const std::string& title, const std::vector<NuclideValue>& values, const std::string& unit,
                      const Celement* corner = nullptr);

enum class ProjectileMark { Off, On };

// What the charts below say about their source.
struct ChartSource {
    std::string path;       // "": the list in memory
    std::string comment;    // its "!" lines; the outside evaporation codes describe their compound nucleus there
    ProjectileMark mark = ProjectileMark::Off;
};

// Cross sections, or with the mode WithExcitation mean excitation energies. Nothing when there is no entry.
// Of a list: the entries of the present mechanism.
std::optional<Plot> MakeCrossSectionChart(const CSfile& list, CSfileMode mode, const ChartSource& source);
// Of an initial set: all of them; several windows of one nucleus are added up.
std::optional<Plot> MakeCrossSectionChart(const std::vector<ExcitedNucleus>& set, CSfileMode mode,
                                          const ChartSource& source);
