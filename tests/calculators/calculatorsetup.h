#pragma once

#include "dialogs/models/modelsetup.h"
#include "plots/window/graph.h"
#include "savedtext.h"

#include <gmock/gmock.h>

// The set-up of the model dialogs; windows that a calculator has opened are closed afterwards.
struct CalculatorSetup : ModelSetup {
    ~CalculatorSetup() override
    {
        QList<QPointer<QWidget>> windows;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->testAttribute(Qt::WA_DeleteOnClose)) windows << window;
        for (const QPointer<QWidget>& window : windows) delete window.data();
    }

    // The one window of this kind, which is taken off the screen.
    template <class W> static W& Opened()
    {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* wanted = dynamic_cast<W*>(window); wanted && wanted->isVisible()) {
                wanted->hide();
                return *wanted;
            }
        throw std::logic_error("no such window is open");
    }
    static void MakeCurrent(const char* name) { CurrentNucleus().Parse(name); }
    static bool IsShown(const Dialog& dialog, int id) { return dialog.Control(id)->isVisibleTo(&dialog); }
    static bool IsGrey(const Dialog& dialog, int id) { return !dialog.Control(id)->isEnabled(); }
};
