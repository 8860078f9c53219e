// Feeds damaged files to the readers of plots and tools: gates, matrices, rays, traces and settings. Built and
// run as readers_fuzz.

#include "beamline/optics/cosymap.h"
#include "beamline/optics/matrixfile.h"
#include "experiment/experimentstate.h"
#include "experiment/toolfiles/twinsolfile.h"
#include "fuzzfolder.h"
#include "montecarlo/catcher/isolcatcher.h"
#include "montecarlo/files/inputrays.h"
#include "montecarlo/files/isotopelist.h"
#include "plotdata/contents/cellmap.h"
#include "plotdata/contour.h"
#include "utilities/foil/foilfile.h"
#include "utilities/foil/foilmodel.h"
#include "utilities/isol/isolfiles.h"
#include "utilities/raytrace/intersections.h"
#include "utilities/raytrace/traces.h"

static void UseRays(const std::string& path)
{
    Array_MOTER_location locations;
    if (locations.ReadFile(path) > 0) MakeSixPhaseSpacePlots(locations, 0, 0, path);
    MoterTrace trace;
    if (trace.ReadTraceFile(path) < 0) return;
    for (MOTER_TraceRay& ray : trace.rays) ray.BuildCurves(true, 1);
    MakeFieldPlots(trace, 0, path, true, 1);
    MakeTrajectoryPlots(trace, 0, path);
}

static void UseSettings(const std::string& path)
{
    TwinsolSettings twinsol;
    ReadTwinsolSettings(path, twinsol);
    FoilSetup foil;
    ReadFoilFile(path, foil);
    o_isol_catcher catcher;
    ReadCatcherSettings(path, catcher);
    catcher.excitationFile = path;
    LoadExcitationFunction(catcher);
}

// The first byte chooses the reader.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    [[maybe_unused]] static const bool ready = (CreateDefaultSetup(), true);
    if (size == 0) return 0;
    const std::string text(reinterpret_cast<const char*>(data + 1), size - 1), path = WriteSample(text);
    MATRIX matrix(6, 6);
    switch (data[0] % 8) {
        case 0: ReadCosyMap(text); break;
        case 1: ReadMatrixText(text, MatrixUse::Any, matrix); break;
        case 2: InputRays().Read(path); break;
        case 3: ReadMCIsotopeList(path); break;
        case 4: ReadChartClasses(path); break;
        case 5: Contour::Read(path); break;
        case 6: UseRays(path); break;
        case 7: UseSettings(path); break;
    }
    return 0;
}
