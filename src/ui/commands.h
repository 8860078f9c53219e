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

// Refreshes that windows ask of each other by number. Whoever owns the view binds them.
enum {
    RefreshSetup = 18877,    // the set-up changed: charge sections, setting fragment, optics, status bar
    RedrawViews = 26209      // draw what is there, recompute nothing
};

// Commands by number. Menus, tool bars, dialogs, panes and tests all run them here.
class Commands : public QObject {
public:
    void On(int id, std::function<void()> run, std::function<bool()> allowed = [] { return true; });
    bool IsBound(int id) const { return commands.count(id) > 0; }
    void Run(int id);                                   // nothing happens unless bound and allowed
    void Post(int id);                                  // when the present event, or calculation, is over
    QAction* Action(int id);                            // for menus and tool bars; grey unless bound and allowed
    QAction* Action(int id, const QString& text);       // a few commands stand in the menu twice, under two names
    void Refresh();                                     // asks the rules again; Run() ends with it

private:
    struct Command {
        std::function<void()> run;
        std::function<bool()> allowed;
    };
    bool IsAllowed(int id) const;

    std::map<int, Command> commands;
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

void FillMenu(QMenu& menu, Commands& commands, const std::vector<Entry>& entries);
