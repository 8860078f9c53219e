// The three lists of blocks with a line of 200: opening them, and following one key.

#include <benchmark/benchmark.h>

#include "beamline/blocks/block_drift.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/design/setupqdlg.h"
#include "dialogs/optics/design/setupquaddlg.h"
#include "dialogs/optics/design/spectrometerdlg.h"
#include "experiment/experimentstate.h"
#include "platform/options.h"
#include "scripteduser.h"

#include <QtWidgets>
#include <clocale>

namespace {

// Ten dipoles, and between them drifts and quadrupoles that are calculated to second order after every change.
struct LongLine {
    // Works on shared state, so each benchmark call starts again from the default setup and puts
    // 200 blocks of length 0.5 in place of its spectrometer.
    LongLine()
    {
        static int argc = 1;
        static char name[] = "bench";
        static char* argv[] = {name, nullptr};
        // A process can have only one application, and this constructor runs many times.
        if (!qApp) new QApplication(argc, argv);
        std::setlocale(LC_NUMERIC, "C");
        CreateDefaultSetup();
        Options().chargeStatesOn = true;
        Blocks().DeleteSpectrometer();
        for (int i = 0; i < 200; ++i) {
            BLOCK* block = CreateBlock(i % 20 ? BlockKind::Drift : BlockKind::Dipole);
            block->SetLength(0.5);
            // Odd blocks become quadrupoles. Multiples of 20 are even, so the cast below meets
            // drifts only.
            if (i % 2 == 0) continue;
            auto& quadrupole = static_cast<BLOCK_Drift&>(*block);
            // The sign alternates along the line: i = 1 gives 1, i = 3 gives -1, i = 5 gives 1.
            quadrupole.quadField_kG = i % 4 == 1 ? 1 : -1;
            quadrupole.automatic = AutoUpdate::KeepField;
            quadrupole.includeSecondOrder = true;
            quadrupole.SetElementType(DriftMode::Multipole);
        }
        AssignChargeSections();
        SettingFragment().SetChargesFromStrippers();
        RecalculateOptics();
    }
    // The dialog is given user and commands of this object, so the line has to outlive it.
    // FollowKey declares the line first, which destroys the dialog first.
    std::unique_ptr<TBlockListDlg> Open(int list)
    {
        const Host host{nullptr, user, commands};
        std::unique_ptr<TBlockListDlg> dialog;
        if (list == 0) dialog = std::make_unique<TSpectrometerDlg>(host);
        else if (list == 1) dialog = std::make_unique<TSetupQuadDlg>(host);
        else dialog = std::make_unique<TSetupQDlg>(host, SettingFragment());
        dialog->show();
        QCoreApplication::processEvents();
        return dialog;
    }
    ScriptedUser user;
    Commands commands;
};

// 0 design, 1 fast editing, 2 charge states
void OpenList(benchmark::State& state)
{
    LongLine line;
    line.Open(0);    // loads the fonts
    // The returned dialog is destroyed at the end of the statement, so closing it is part of the
    // time.
    for (auto _ : state) line.Open(int(state.range(0)));
}
BENCHMARK(OpenList)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// The length of the first block moves all others.
void FollowKey(benchmark::State& state)
{
    LongLine line;
    const auto dialog = line.Open(int(state.range(0)));
    const int id = state.range(0) == 2 ? TBlockListDlg::Charge : TBlockListDlg::Length;
    auto* cell = static_cast<QLineEdit*>(dialog->Control(id));
    int count = 0;
    for (auto _ : state) {
        cell->selectAll();
        // The digits run from 1 to 9 and start again: count 8 types 9, count 9 types 1. The old
        // text is selected, so each key replaces it and the new digit differs from the last.
        QKeyEvent key(QEvent::KeyPress, Qt::Key_1 + count % 9, Qt::NoModifier, QString::number(1 + count % 9));
        ++count;
        QCoreApplication::sendEvent(cell, &key);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(FollowKey)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

}    // namespace
