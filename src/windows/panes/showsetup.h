#pragma once

#include "ui/commands.h"
#include "windows/panes/setupsummary.h"

#include <QWidget>

class BLOCK;
class QScrollArea;
class SetupFoot;
class SetupHead;
class TShowBlock;

// The left pane of the main window: beam, reaction and setting fragment, the target and the stripper, the list of all
// blocks behind them, and the files in use. Everything opens its dialog by a click.
class TShowSetup : public QWidget {
public:
    enum { ProjectileDialog = 18842, FragmentDialog = 18847, FusionWindow = 18751, AbrasionFissionDialog = 3302 };

    explicit TShowSetup(Host host);

    void ShowSetup();        // beam, reaction and blocks as they are now
    void ShowSummary();      // the same without the list of blocks
    const SetupSummary& GetSummary() const { return summary; }
    TShowBlock* FindPane(const BLOCK& block) const;    // null: not shown

private:
    void ShowBlocks();
    void changeEvent(QEvent*) override;

    Host host;
    SetupSummary summary;
    SetupHead* head;
    QWidget* fixed;                      // target and stripper
    QScrollArea* list;                   // all blocks behind them
    std::vector<TShowBlock*> panes;      // of both
    SetupFoot* foot;
};
