#pragma once

#include "ui/commands.h"

#include <QWidget>

class TIsoTable;
class TNavigation;
class TScheme;
class TShowSetup;
class TSpeedBallWindow;

// What fills the main window: the summary of the set-up on the left, the chart of nuclides on the right, and along the
// top edge of the chart the windows that the user has switched on.
//
//     auto* panes = new MainPanes(host);      // in the layout of the main window
//     BindWindowCommands(host, *panes);       // the refreshes of views, the chart and pictures
class MainPanes : public QWidget {
public:
    explicit MainPanes(Host host);

    void ShowSetup();        // beam, reaction or blocks changed: every view shows what is there now
    void PlaceWindows();     // creates, removes and places the windows over the chart as the settings say

    TShowSetup& GetSetup() { return *setup; }
    TIsoTable& GetChart() { return *chart; }
    TScheme* GetScheme() { return scheme; }              // null while it is switched off

private:
    bool eventFilter(QObject*, QEvent*) override;    // the chart has another size

    template <class Window> void Place(Window*& window, bool wanted, QRect& room, QSize size);

    Host host;
    TShowSetup* setup;
    TIsoTable* chart;
    TScheme* scheme = nullptr;
    TNavigation* map = nullptr;
    TSpeedBallWindow* balls = nullptr;
};

void BindWindowCommands(Host host, MainPanes& panes);
