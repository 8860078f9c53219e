#include "dialogs/models/crosssections/plotcsfile.h"

#include "evaporation/excitednucleus.h"
#include "platform/files.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "ui/attention.h"

// Tells the user when there is no such file.
static bool ReadList(User& user, const std::string& path, CSfileMode mode, CSfile& list)
{
    list.SetFileName(path);
    if (list.Read(mode) > 0) return true;
    user.Show(Box::Error, "File \"" + path + "\"is absent!", Attention);
    return false;
}

void PlotCSFile(Host host, const std::string& path, CSfileMode mode, ProjectileMark mark)
{
    if (SameText(ExtractExtension(path), "csev")) return PlotInitialSet(host, path, mode, mark);
    CSfile file;
    if (!path.empty() && !ReadList(host.user, path, mode, file)) return;
    const CSfile& list = path.empty() ? UserCrossSections() : file;
    if (auto plot = MakeCrossSectionChart(list, mode, {path, list.GetComment(), mark}))
        ShowPlot(host, std::move(*plot));
}

void PlotInitialSet(Host host, const std::string& path, CSfileMode mode, ProjectileMark mark)
{
    CSfile file;    // for its comment
    if (!ReadList(host.user, path, mode, file)) return;
    std::string problem;
    if (auto plot = MakeCrossSectionChart(ReadInitialSet(path, problem), mode, {path, file.GetComment(), mark}))
        ShowPlot(host, std::move(*plot));
}
