// Repainting the chart of nuclides when 3500 of them have been calculated.

#include <benchmark/benchmark.h>

#include "beamline/calcblock.h"
#include "experiment/experimentstate.h"
#include "nucdata/tables/isotopemap.h"
#include "scripteduser.h"
#include "transport/registry.h"
#include "windows/panes/isotable.h"

#include <QApplication>
#include <QPainter>
#include <clocale>

namespace {

// All known nuclei have a rate and a cross section of their own, so no text is painted twice.
void FillRegistry()
{
    std::vector<Ccalc>& nuclei = CalculatedNuclei().nuclei;
    for (int Z = 1; Z <= 118 && nuclei.size() < 3500; ++Z)
        for (int N = 0; N <= 200 && nuclei.size() < 3500; ++N) {
            if (GetIsotopeCodeZN(Z, N) < 1) continue;
            Ccalc entry(Z, N);
            entry.ResizeResults();
            entry.Put(ColRate, 1234.5 * Z / (N + 1));
            entry.Put(ColCrossSectionTarget, 0.0123 * N / Z);
            nuclei.push_back(entry);
        }
}

struct Chart {
    Chart(const benchmark::State& state) : picture(3840, 2160, QImage::Format_RGB32)
    {
        static int argc = 1;
        static char name[] = "bench";
        static char* argv[] = {name, nullptr};
        static QApplication app(argc, argv);
        std::setlocale(LC_NUMERIC, "C");
        QFont font = QApplication::font();
        font.setPointSizeF(state.range(0) / 10.);
        QApplication::setFont(font);
        CreateDefaultSetup();
        FillRegistry();
        table = std::make_unique<TIsoTable>(Host{nullptr, user, commands});
    }
    void Paint()
    {
        const bool all = table->GetCellSize().width() < 20;
        QPainter painter(&picture);
        table->PaintCells(painter, picture.rect(), all ? 0 : 60, all ? 0 : 130 - 56);
    }
    ScriptedUser user;
    Commands commands;
    std::unique_ptr<TIsoTable> table;
    QImage picture;
};

// On a screen of 3840 x 2160 points. The smallest font shows all nuclei at once.
void RepaintChart(benchmark::State& state)
{
    Chart chart(state);
    for (auto _ : state) chart.Paint();
}
BENCHMARK(RepaintChart)->ArgName("font/10")->Arg(90)->Arg(60)->Arg(20)->Unit(benchmark::kMillisecond);

// After a calculation every cell is worked out anew.
void RepaintNewResults(benchmark::State& state)
{
    Chart chart(state);
    for (auto _ : state) {
        chart.table->Refresh();
        chart.Paint();
    }
}
BENCHMARK(RepaintNewResults)->ArgName("font/10")->Arg(90)->Arg(20)->Unit(benchmark::kMillisecond);

}    // namespace
