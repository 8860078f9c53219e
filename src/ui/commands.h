#pragma once

#include <QList>
#include <QObject>
#include <functional>
#include <map>
#include <vector>

class QAction;
class QMenu;
class QWidget;
class User;

// What windows ask of each other by number. Whoever owns the view or the work binds them.
enum {
    RefreshSetup = 18877,          // the set-up may have changed: charge sections, setting fragment, optics, stored rates
    RefreshAll = 26277,            // the same, then all views and menus of the set-up
    RefreshMechanism = 26203,      // reaction mechanism or models changed: summary and menu texts
    RedrawViews = 26209,           // draw what is there, recompute nothing
    RedrawScheme = 26210,
    CheckRates = 26208,            // the same for the stored rates alone: they go if it has changed
    CheckModels = 26213,           // and what reaction models have calculated goes in any case
    ClearRates = 18875,            // they are wrong for another reason, say a new mass
    TuneLine = 19901,              // to the setting fragment on the beam axis; the same follows
    CalculateNucleus = 7778,       // the current nucleus, in all mechanisms
    CalculateAreaAgain = 18872,
    RecentreChart = 26204,         // on the current nucleus
    PickOnChart = 26205,
    ChooseNucleus = 209,
    OpenIsotopeAbstract = 19061,   // how the current nucleus was discovered
    ToggleAnimation = 19023,       // open or close a window, as its setting says
    ToggleOverviewMap = 19024,
    ToggleScheme = 19027,
    PlaceWindows = 19056           // those that lie over the chart
};

// When the present event, or calculation, is over, and its owner still lives.
void RunLater(QObject* owner, std::function<void()> run);
// The same for a click that opens a dialog. While the program was busy another click may have opened one before it.
void OpenLater(QObject* owner, std::function<void()> open);

// Commands by number. Menus, tool bars, dialogs, panes and tests all run them here.
class Commands : public QObject {
public:
    void On(int id, std::function<void()> run, std::function<bool()> allowed = [] { return true; });
    // One handler for the numbers first to last, say a plot per kind or an entry per block.
    void On(int first, int last, std::function<void(int id)> run,
            std::function<bool(int id)> allowed = [](int) { return true; });
    bool IsAllowed(int id) const;                       // false as well when nobody has bound it
    void Run(int id);                                   // nothing happens unless bound and allowed
    int GetRunning() const { return running; }          // the innermost command at work; 0: none
    void Post(int id);                                  // later, as RunLater() does
    QAction* Action(int id);                            // for menus and tool bars; grey unless bound and allowed
    QAction* Action(int id, const QString& text);       // a few commands stand in the menu twice, under two names
    int NumberOf(const QAction* action) const;          // of the command behind it; 0: none
    void Refresh();                                     // asks the rules again; Run() ends with it

private:
    struct Command {
        int first;
        std::function<void(int)> run;
        std::function<bool(int)> allowed;
    };
    const Command* Find(int id) const;

    int running = 0;
    std::map<int, Command> commands;                    // by last number
    std::map<int, QList<QAction*>> actions;
};

// Where a window stands: its parent, the person it speaks to, and the commands of its program window.
struct Host {
    QWidget* parent;
    User& user;
    Commands& commands;
};

// A menu as a table. {} is a separator; an entry with entries of its own is a menu.
struct Entry {
    int id = 0;
    const char* text = "";
    std::vector<Entry> menu = {};
};

// A menu within a menu is grey while nothing in it can be chosen.
bool HasAllowedEntry(const QMenu& menu);
void FillMenu(QMenu& menu, Commands& commands, const std::vector<Entry>& entries);
