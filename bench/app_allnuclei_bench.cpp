// All nuclei by abrasion-fission of 238U at 345 MeV/u, tuned to 132Sn: by the command of the window, and without one.

#include <benchmark/benchmark.h>

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_compound.h"
#include "evaporation/abrasionfission.h"
#include "experiment/experimentstate.h"
#include "nucdata/proj.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "reactions/epax.h"
#include "reactions/secondaryreactions.h"
#include "scripteduser.h"
#include "transport/registry.h"
#include "transport/transmission.h"
#include "ui/commands.h"
#include "ui/desktop.h"

#include <QApplication>
#include <clocale>

// Both ways share the setup and the frame and differ in what starts the calculation. With the
// window shown, a command goes through Commands; without it, CalcArea is called directly.
static void AllFissionFragments(benchmark::State& state)
{
    // QApplication keeps references to these, so they must live as long as it does. It is never
    // deleted, since the library may call this function many times and a process can have only one
    // application.
    static int argc = 1;
    static char name[] = "bench";
    static char* argv[] = {name, nullptr};
    if (!qApp) new QApplication(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    CreateDefaultSetup();
    Projectile() = Cproj(92, 146, 92, 345, 1, IntensityUnit::pnA);
    Options().mechanism = Mechanism::AbrasionFissionLow;
    Options().SecondaryReactions = state.range(1);
    Options().showTime = 0;
    ResetMechanismMask();
    AbrasionFissionRegions().SetDefaults();
    SettingFragment().SetBareZN(50, 82);

    Desktop desktop;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame(desktop, commands);
    desktop.showStatus = [&](const std::string& text) { frame.SetMessage(text); };
    auto* window = new TMainWindow(frame, desktop, commands, recent);
    frame.setCentralWidget(window);
    window->RefreshAll();
    TuneForSettingFragment();
    const bool inWindow = state.range(0);
    if (inWindow) frame.show();
    else SetCrossSectionOwner(nullptr);

    RunMonitorThatNeverStops monitor;
    for (auto _ : state) {
        // Both are emptied in each round, or the next one would find the nuclei and reactions of
        // the one before.
        ClearCalculatedNuclei();
        SecondaryReactionMemory().Clear();
        if (inWindow) commands.Run(18871);
        else CalcArea(Projectile(), Celement(1, 0), monitor);
    }
    // The list was emptied at the start of the last round, so this is the number from one round,
    // not a sum.
    state.counters["stored"] = CalculatedNuclei().nuclei.size();
    // Done while the frame and its window still exist; they are destroyed on return.
    SetCrossSectionOwner(nullptr);
}
BENCHMARK(AllFissionFragments)
    ->ArgNames({"window", "secondary"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({1, 1})
    ->Unit(benchmark::kSecond);
