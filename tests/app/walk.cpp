#include "app/walk.h"

#include "analysis/scans/rangedlgs.h"
#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/menu.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_drift.h"
#include "experiment/experimentstate.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/paths.h"
#include "plots/window/graph.h"
#include "programfiles.h"
#include "transport/area.h"
#include "ui/dialog.h"
#include "utilities/commands.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>
#include <filesystem>

namespace fs = std::filesystem;

std::vector<std::string> ListExamples()
{
    std::set<std::string> paths;
    for (const auto& entry : fs::directory_iterator(SourceFolder() + "examples"))
        if (entry.path().extension() == ".kpp") paths.insert(entry.path());
    return {paths.begin(), paths.end()};
}

Answer ProgramWalk::HastyUser::Show(Box box, const std::string& text, const std::string& caption)
{
    const Answer answer = ScriptedUser::Show(box, text, caption);
    if (box != Box::YesNo) return answer;
    patience -= 100;    // or he would cancel a model's question and refuse to stop, for ever
    return patience <= 0 ? Answer::Yes : Answer::No;
}

std::unique_ptr<RunMonitor> ProgramWalk::HastyUser::Watch(const std::string&)
{
    struct Monitor : RunMonitor {
        explicit Monitor(int& patience) : patience(patience) {}
        void Report(double, const std::string&) override {}
        bool StopRequested() override { return --patience <= 0; }
        int& patience;
    };
    return std::make_unique<Monitor>(patience);
}

static void UseDatabasesIn(const std::string& folder)
{
    Paths().programBinDir = folder;
    ReopenNuclideDatabase();
    ReopenIsomerDatabase();
}

ProgramWalk::ProgramWalk(const std::string& example)
    : document(fs::path(example).filename()), recent(std::make_unique<TMyRecentFiles>())
{
    // The user has what a first start gives him, and reports go beside a copy of the document.
    const std::string folder = home.path().toStdString() + "/";
    for (const char* name : {"bin", "calibrations", "config", "CrossSections", "degrader", "files", "options", "results", "spectra"}) {
        fs::create_directories(folder + name);
        if (name != std::string("bin") && fs::exists(ProgramFolder() + name))
            fs::copy(ProgramFolder() + name, folder + name, fs::copy_options::recursive);
    }
    for (const char* name : {"table2016.iso", "discovery.iso", "decay_mode2012.isolist"})
        fs::copy(ProgramFolder() + "bin/" + name, folder + "bin/" + name);
    fs::copy(example, folder + document);
    Paths() = {};
    SetDirectories(Paths(), ProgramFolder(), folder);
    fs::copy(Paths().programBinDir, folder + "databases", fs::copy_options::recursive);    // he edits them too
    UseDatabasesIn(folder + "databases");
    recent->SetSettingsFile(folder + "kovapp.ini");

    CreateDefaultSetup();
    frame = std::make_unique<TFrame>(user, commands);
    frame->setCentralWidget(window = new TMainWindow(*frame, user, commands, *recent));
    BindUtilities({frame.get(), user, commands});
    commands.On(PickOnChart, [] {});    // he never picks
    frame->resize(1500, 900);
    frame->show();
    qApp->installEventFilter(this);
    Reopen();
}

ProgramWalk::~ProgramWalk()
{
    qApp->removeEventFilter(this);
    UseDatabasesIn(ProgramFolder() + "bin");
}

void ProgramWalk::Reopen()
{
    manner = Manner::Confirm;    // models ask how far down they shall run
    confirmations = 0;
    user.patience = 1000000;
    CreateDefaultSetup();
    window->GetDocuments().LoadDocument(Paths().userDir + document);
    const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();
    CalcArea(Celement(Z + 1, N + 1), Celement(Z - 1, N - 1), *user.Watch(""));
    window->ShowExperiment();
    Settle();
}

std::vector<ProgramWalk::Step> ProgramWalk::ListMenu(int menu)
{
    std::vector<Step> steps;
    const std::function<void(const QMenu&)> collect = [&](const QMenu& entries) {
        for (QAction* entry : entries.actions()) {
            const bool ofBlock = entry->data().toInt() >= BlockCommand;
            const int id = ofBlock ? entry->data().toInt() : commands.NumberOf(entry);
            if (entry->menu()) collect(*entry->menu());
            else if (id && id != TMyRecentFiles::ExitCommand && (!ofBlock || entry->isEnabled()))
                steps.push_back({id, entry->text().remove('&').simplified().toStdString(), [=, this] { commands.Run(id); }});
        }
    };
    collect(*frame->menuBar()->actions().at(menu)->menu());
    return steps;
}

std::vector<ProgramWalk::Step> ProgramWalk::ListBlocks()
{
    std::vector<Step> steps;
    for (int kind = 0; kind < BlockKindCount; ++kind)
        for (auto edit : {EditBlock, EditSlits}) {
            const auto run = [=, this] { edit({window, user, commands}, *FindBlockOfKind(BlockKind(kind), 1)); };
            steps.push_back({0, BlockKindNames[kind] + std::string(edit == EditSlits ? " slits" : ""), run});
            if (!FindBlockOfKind(BlockKind(kind), 1)) CreateBlock(BlockKind(kind), "", FindLastOptical());
        }
    commands.Run(RefreshAll);
    Settle();
    window->GetDocuments().CmFileSave();    // so that Reopen() keeps them
    Reopen();
    return steps;
}

void ProgramWalk::Take(const Step& step, Manner how)
{
    // A button may close its dialog, which is then opened again for the others.
    size_t known = 0;
    do {
        known = pressed.size();
        manner = how;
        confirmations = 0;
        user.patience = patience;
        step.run();
        Settle();
    } while (pressed.size() > known);
}

void ProgramWalk::Settle()
{
    for (int round = 0; round < 3; ++round) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

bool ProgramWalk::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Show || !receiver->isWidgetType() || receiver == frame.get()) return false;
    auto* widget = static_cast<QWidget*>(receiver);
    if (widget->isWindow() && !widget->property("visited").toBool()) {
        widget->setProperty("visited", true);
        QTimer::singleShot(0, widget, [=, this] { Visit(widget); });
    }
    return false;
}

void ProgramWalk::Visit(QPointer<QWidget> opened)
{
    // Nobody can reach a window while a modal dialog of its own is open.
    if (const QWidget* modal = QApplication::activeModalWidget(); modal && modal->parentWidget() == opened)
        return QTimer::singleShot(10, opened, [=, this] { Visit(opened); });
    if (opened->isVisible()) {
        auto* graph = dynamic_cast<TGraph*>(opened.data());
        if (graph) RunBriefly(*graph), onPlot(graph->GetPlot());
        onWindow(*opened);
        auto* dialog = dynamic_cast<Dialog*>(opened.data());
        const int confirm = dynamic_cast<RangeDialog*>(dialog) ? int(RangeDialog::Calculate) : int(Dialog::Ok);
        if (dialog && manner == Manner::Explore) PressButtons(opened);
        if (dialog && manner == Manner::Explore && thorough) TrySwitches(opened);
        if (graph && thorough) TryTools(graph);
        // Some commands ask again and again until they are cancelled.
        if (dialog && manner == Manner::Confirm && dialog->Has(confirm) && ++confirmations < 8)
            if (auto* ok = qobject_cast<QAbstractButton*>(dialog->Control(confirm))) ok->click();
    }
    if (opened) opened->setProperty("visited", false);
    if (opened && opened->isVisible() && !opened->close()) opened->hide();
}

void ProgramWalk::PressButtons(QPointer<QWidget> dialog)
{
    QList<QPointer<QAbstractButton>> buttons;
    for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
        if (button->window() == dialog && !button->isCheckable()) buttons << button;
    const auto& owner = static_cast<const Dialog&>(*dialog);
    const std::string kind = typeid(owner).name();
    for (int sweep = 0; sweep < 2; ++sweep)    // one button may wake another
        for (int i = 0; i < buttons.size(); ++i) {
            if (!dialog || !dialog->isVisible()) return;
            QAbstractButton* const button = buttons[i];
            if (!button || !button->isEnabled() || button->isHidden()) continue;
            if (auto* tool = qobject_cast<QToolButton*>(button); tool && tool->menu()) continue;
            if (auto* push = qobject_cast<QPushButton*>(button); push && push->menu()) continue;
            const auto is = [&](int id) { return owner.Has(id) && owner.Control(id) == button; };
            if (is(Dialog::Ok) || is(Dialog::Cancel) || !pressed.insert(kind + std::to_string(i)).second) continue;
            Press(dialog, *button);
        }
}

// A switch may show other controls and wake other buttons.
void ProgramWalk::TrySwitches(QPointer<QWidget> dialog)
{
    if (!dialog) return;
    QList<QPointer<QAbstractButton>> switches;
    for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
        if (button->window() == dialog && button->isCheckable()) switches << button;
    const std::string kind = typeid(*dialog).name() + std::string(" switch ");
    for (int i = 0; i < switches.size() && dialog && dialog->isVisible(); ++i) {
        QAbstractButton* const button = switches[i];
        if (!button || !button->isEnabled() || button->isHidden() || button->isChecked()) continue;
        if (!pressed.insert(kind + std::to_string(i)).second) continue;
        Press(dialog, *button);
        if (dialog) PressButtons(dialog);
    }
}

void ProgramWalk::Press(QPointer<QWidget> dialog, QAbstractButton& button)
{
    user.patience = patience;
    button.click();
    QCoreApplication::processEvents();
    if (dialog && dialog->isVisible()) onPressed(*dialog);
}

// Once for each kind of plot.
void ProgramWalk::TryTools(QPointer<TGraph> graph)
{
    const Manner before = std::exchange(manner, Manner::Explore);
    const std::string kind = "plot " + std::to_string(int(graph->GetPlot().kind)) + " ";
    std::vector<int> tools = graph->GetButtons();
    for (QAction* entry : graph->menuBar()->actions().front()->menu()->actions())
        tools.push_back(graph->Tools().NumberOf(entry));
    for (int tool : tools) {
        if (!graph || !graph->Tools().IsAllowed(tool) || !pressed.insert(kind + std::to_string(tool)).second) continue;
        user.patience = patience;
        graph->Tools().Run(tool);
        QCoreApplication::processEvents();
    }
    manner = before;
}

// Lets a Monte Carlo plot count for a moment.
void ProgramWalk::RunBriefly(TGraph& graph)
{
    if (!IsMonteCarlo(graph.GetPlot().kind)) return;
    constexpr int start = 12053;
    graph.Tools().Run(start);
    QEventLoop wait;
    QTimer::singleShot(100, &wait, &QEventLoop::quit);
    if (graph.IsRunning()) wait.exec();
    graph.Tools().Run(TGraph::StopRun);
}
