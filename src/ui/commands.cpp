#include "ui/commands.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QTimer>
#include <algorithm>
#include <utility>

void RunLater(QObject* owner, std::function<void()> run)
{
    // A timer object, because Desktop holds timers back during a calculation but not queued calls.
    auto* soon = new QTimer(owner);
    soon->setSingleShot(true);
    soon->callOnTimeout([soon, run = std::move(run)] {
        soon->deleteLater();
        run();
    });
    soon->start(0);
}

void OpenLater(QObject* owner, std::function<void()> open)
{
    RunLater(owner, [open = std::move(open)] {
        if (!QApplication::activeModalWidget()) open();
    });
}

void Commands::On(int id, std::function<void()> run, std::function<bool()> allowed)
{
    On(id, id, [run = std::move(run)](int) { run(); }, [allowed = std::move(allowed)](int) { return allowed(); });
}

void Commands::On(int first, int last, std::function<void(int)> run, std::function<bool(int)> allowed)
{
    commands[last] = {first, std::move(run), std::move(allowed)};
    for (auto at = actions.lower_bound(first); at != actions.end() && at->first <= last; ++at)
        for (QAction* action : at->second) action->setEnabled(IsAllowed(at->first));
}

const Commands::Command* Commands::Find(int id) const
{
    auto next = commands.lower_bound(id);
    return next != commands.end() && next->second.first <= id ? &next->second : nullptr;
}

bool Commands::IsAllowed(int id) const
{
    const Command* command = Find(id);
    return command && command->allowed(id);
}

void Commands::Run(int id)
{
    if (!IsAllowed(id)) return;
    auto run = Find(id)->run;    // a copy: the command may bind its own number anew
    const int outer = std::exchange(running, id);
    run(id);
    running = outer;
    Refresh();
}

void Commands::Post(int id)
{
    RunLater(this, [=, this] { Run(id); });
}

QAction* Commands::Action(int id)
{
    QList<QAction*>& same = actions[id];
    if (same.isEmpty()) {
        same << new QAction(this);
        same[0]->setEnabled(IsAllowed(id));
        connect(same[0], &QAction::triggered, this, [=, this] { Run(id); });
    }
    return same[0];
}

QAction* Commands::Action(int id, const QString& text)
{
    QAction* first = Action(id);
    if (first->text().isEmpty()) first->setText(text);
    for (QAction* action : actions[id])
        if (action->text() == text) return action;

    auto* second = new QAction(text, this);
    second->setEnabled(first->isEnabled());
    connect(second, &QAction::triggered, this, [=, this] { Run(id); });
    actions[id] << second;
    return second;
}

int Commands::NumberOf(const QAction* action) const
{
    for (const auto& [id, same] : actions)
        if (same.contains(action)) return id;
    return 0;
}

void Commands::Refresh()
{
    for (auto& [id, same] : actions)
        for (QAction* action : same) action->setEnabled(IsAllowed(id));
}

bool HasAllowedEntry(const QMenu& menu)
{
    const QList<QAction*> entries = menu.actions();
    return std::any_of(entries.begin(), entries.end(), [](const QAction* entry) {
        return entry->menu() ? HasAllowedEntry(*entry->menu()) : entry->isEnabled() && !entry->isSeparator();
    });
}

void FillMenu(QMenu& menu, Commands& commands, const std::vector<Entry>& entries)
{
    QObject::connect(&menu, &QMenu::aboutToShow, [&menu] {
        for (QAction* entry : menu.actions())
            if (entry->menu()) entry->setEnabled(HasAllowedEntry(*entry->menu()));
    });
    for (const auto& [id, text, below] : entries)
        if (!below.empty())
            FillMenu(*menu.addMenu(text), commands, below);
        else if (id)
            menu.addAction(commands.Action(id, text));
        else
            menu.addSeparator();
}
