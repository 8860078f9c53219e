// The trace of distributions for one calculation, in "distrib.txt" of the user's folder.

#include <cstdio>
#include <memory>

#include "numerics/distribution/distribution2.h"
#include "platform/options.h"
#include "platform/paths.h"

namespace {

struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
std::unique_ptr<std::FILE, Closer> trace;

// The file while the switch is on. It starts anew each time the switch was found off in between.
std::FILE* GetTrace()
{
    if (!Options().dumpDistributions) {
        trace.reset();
    } else if (!trace) {
        trace.reset(std::fopen((Paths().userDir + "distrib.txt").c_str(), "w+"));
    }
    return trace.get();
}

void WriteLine(std::FILE* file, const std::string& title, const double head[4], const distribution& d, const double* list)
{
    std::fprintf(file, "%s\t%f\t%f\t%f\t%f\t%s\t%s", title.c_str(), head[0], head[1], head[2], head[3],
                 d.GetNameOrDefault().c_str(), d.GetLabelOrDefault().c_str());
    for (int i = 0; i <= d.GetLastIndex(); i++) std::fprintf(file, "\t%f", list[i]);
    std::fputc('\n', file);
    std::fflush(file);
}

}    // namespace

bool distribution::DebugDumpIsOpen() { return trace != nullptr; }

void distribution::DebugDump(const std::string& title) const
{
    const double head[] = {xmin, xmax, step, maxCache};
    if (std::FILE* file = GetTrace()) WriteLine(file, title, head, *this, GetValues());
}

void distribution2::DebugDump(const std::string& title) const
{
    const double head[] = {0, n + 1.0, 1, 1};
    if (std::FILE* file = GetTrace()) WriteLine(file, title, head, *this, GetAxis());
}
