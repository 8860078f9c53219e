/*
 * Drives the real program window by window, as a user would, in a temporary home folder. Run
 * starts the event loop and calls the walk from it; there Take runs one step, and repeats it while
 * buttons turn up that were not pressed before. A window that shows passes eventFilter, which
 * queues Visit, and Visit fills, presses, confirms or closes it as manner says. Meanwhile a second
 * thread posts Esc once the patience has run out. Reopen, Open and Take need that thread, so they
 * belong inside the walk given to Run.
 */
#include "app/walk.h"

#include "analysis/scans/rangedlgs.h"
#include "app/application.h"
#include "app/mainwindow.h"
#include "app/menu.h"
#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/design/fitdlg.h"
#include "experiment/experimentstate.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/files.h"
#include "platform/options.h"
#include "plots/window/graph.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "transport/area.h"
#include "windows/blockdialogs.h"

#include <QPrintDialog>
#include <QtWidgets>
#include <atomic>
#include <filesystem>
#include <thread>

namespace fs = std::filesystem;

std::vector<std::string> ListExamples()
{
    std::set<std::string> paths;
    for (const auto& entry : fs::directory_iterator(SourceFolder() + "examples"))
        if (entry.path().extension() == ".kpp") paths.insert(entry.path());
    return {paths.begin(), paths.end()};
}

class ProgramWalk::Program : public TApp {
public:
    using TApp::commands;
    using TApp::desktop;
    using TApp::frame;
    using TApp::window;
};

// Calculations let nothing through but Esc, so it has to come from outside.
class ProgramWalk::Finger {
public:
    explicit Finger(QWidget& frame) : keyboard(QInputDevice::primaryKeyboard()), thread([this, &frame] {
        while (!ended) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            // From the deadline on an Esc follows about every 20 ms until Wait moves it, so a
            // calculation that starts late, or asks back first, is reached too.
            if (std::chrono::steady_clock::now().time_since_epoch().count() < patienceEnds) continue;
            QCoreApplication::postEvent(&frame, new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier));
        }
    })
    {
    }
    ~Finger()
    {
        ended = true;
        thread.join();
    }
    void Wait(int time_ms)
    {
        patienceEnds = (std::chrono::steady_clock::now() + std::chrono::milliseconds(time_ms)).time_since_epoch().count();
    }
    bool Presses() const { return std::chrono::steady_clock::now().time_since_epoch().count() >= patienceEnds; }

private:
    const QInputDevice* keyboard;    // made now, in the thread of the program
    std::atomic<bool> ended = false;
    std::atomic<std::chrono::steady_clock::rep> patienceEnds = std::numeric_limits<std::chrono::steady_clock::rep>::max();
    // Stays the last member: members are set up in the order of declaration, and the thread reads
    // the flag and the deadline as soon as it starts.
    std::thread thread;
};

constexpr int Long_ms = 1000000;

static void UseDatabasesIn(const std::string& folder)
{
    Paths().programBinDir = folder;
    ReopenNuclideDatabase();
    ReopenIsomerDatabase();
}

// Needs an existing QApplication. The home folder is declared before document, whose path lies in
// it, and the text is kept so that Reopen can restore the file whatever a step has written there.
ProgramWalk::ProgramWalk(const std::string& example)
    : document(GetFolder() + fs::path(example).filename().string()), documentText(ReadTextFile(example).value())
{
    // Settings and Paths outlive a walk, so what an earlier one left is cleared first. Start mode,
    // document and HOME then have to stand before Program is made.
    Settings() = {};
    Paths() = {};
    Paths().startMode = StartMode::Document;
    Paths().commandLineFile = document;
    fs::copy(example, document);
    qputenv("HOME", home.path().toUtf8());
    qApp->installEventFilter(this);
    program = std::make_unique<Program>();
    fs::copy(Paths().programBinDir, GetFolder() + "databases", fs::copy_options::recursive);    // he edits them too
    UseDatabasesIn(GetFolder() + "databases");
    GetCommands().On(PickOnChart, [] {});    // he never picks
    GetFrame().showNormal();
    GetFrame().resize(1500, 900);
}

ProgramWalk::~ProgramWalk()
{
    // The order counts: without the filter, windows that show during the end get no visit, and the
    // thread posts to the frame, so it is joined before the program goes. The temporary databases
    // are deleted with this object, hence the return to the program's own.
    qApp->removeEventFilter(this);
    finger.reset();
    program.reset();
    UseDatabasesIn(ProgramFolder() + "bin/");
}

Commands& ProgramWalk::GetCommands() { return program->commands; }
TFrame& ProgramWalk::GetFrame() { return *program->frame; }

void ProgramWalk::Run(const std::function<void()>& walk)
{
    finger = std::make_unique<Finger>(GetFrame());
    // The program's own start comes first.
    QTimer::singleShot(0, this, [&] {
        // The second timer is queued only when the first fires, so it lines up behind what the
        // start has queued by then.
        QTimer::singleShot(0, this, [&] {
            Settle();
            walk();
            // Under Explore the question about saving gets No, while Cancel or Regret would answer
            // Cancel and could keep the frame open.
            manner = Manner::Explore;    // he saves nothing
            Experiment().isModified = true;
            GetFrame().close();
        });
    });
    program->Run();
    finger.reset();
}

void ProgramWalk::Reopen()
{
    manner = Manner::Confirm;    // models ask how far down they shall run
    confirmations = 0;
    finger->Wait(Long_ms);
    CreateDefaultSetup();
    // A step may have saved over the file, so it is written anew from the kept text before it is
    // loaded.
    WriteWholeFile(document, documentText);
    program->window->GetDocuments().LoadDocument(document);
    const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();
    RunMonitorThatNeverStops patient;
    // The corners lie one proton and one neutron either side of the setting fragment: Z = 20, N =
    // 28 gives 21, 29 and 19, 27, at most nine nuclei.
    CalcArea(Celement(Z + 1, N + 1), Celement(Z - 1, N - 1), patient);
    program->window->ShowExperiment();
    Settle();
}

void ProgramWalk::Open(const std::string& example)
{
    finger->Wait(Long_ms);
    const std::string copy = GetFolder() + fs::path(example).filename().string();
    fs::copy(example, copy, fs::copy_options::overwrite_existing);
    program->window->GetDocuments().LoadDocument(copy);
    Settle();
}

std::vector<ProgramWalk::Step> ProgramWalk::ListMenu(int menu)
{
    std::vector<Step> steps;
    const std::function<void(const QMenu&)> collect = [&](const QMenu& entries) {
        std::set<QString> kinds;    // of blocks: "Dipole" for "Dipole 1" and "Dipole 2"
        for (QAction* entry : entries.actions()) {
            const bool ofBlock = entry->data().toInt() >= BlockCommand;
            const int id = ofBlock ? entry->data().toInt() : GetCommands().NumberOf(entry);
            const QString kind = entry->text().remove(QRegularExpression("[ 0-9]+$"));
            // Unless thorough, the first block of a kind stands for the rest: after "Dipole 1" the
            // insert fails for "Dipole 2", and its entry is passed over with any submenu.
            if (ofBlock && !thorough && !kinds.insert(kind).second) continue;
            // Exit is left out, as it would end the program in the midst of the walk. Grey entries
            // of blocks are dropped, but other grey commands stay listed so that the caller can
            // judge them. A step keeps the number and not the action.
            if (entry->menu()) collect(*entry->menu());
            else if (id && id != TMyRecentFiles::ExitCommand && (!ofBlock || entry->isEnabled()))
                steps.push_back({id, entry->text().remove('&').simplified().toStdString(), [=, this] { GetCommands().Run(id); }});
        }
    };
    collect(*GetFrame().menuBar()->actions().at(menu)->menu());
    return steps;
}

std::vector<ProgramWalk::Step> ProgramWalk::ListBlocks()
{
    std::vector<Step> steps;
    for (int kind = 0; kind < BlockKindCount; ++kind)
        for (auto edit : {EditBlock, EditSlits}) {
            // The block is looked up when the step runs, as Reopen loads the document anew and a
            // pointer taken here could be stale by then.
            const auto run = [=, this] {
                edit({program->window, program->desktop, GetCommands()}, *FindBlockOfKind(BlockKind(kind), 1));
            };
            steps.push_back({0, BlockKindNames[kind] + std::string(edit == EditSlits ? " slits" : ""), run});
            if (!FindBlockOfKind(BlockKind(kind), 1)) CreateBlock(BlockKind(kind), "", FindLastOptical());
        }
    GetCommands().Run(RefreshAll);
    Settle();
    // Saving puts the added blocks into the file and so into documentText. Each later Reopen then
    // brings them back; without this a step would dereference a block that the line lacks.
    program->window->GetDocuments().CmFileSave();
    documentText = ReadTextFile(document).value();
    Reopen();
    return steps;
}

void ProgramWalk::Take(const Step& step, Manner how)
{
    windows = 0;
    heard.clear();
    stopped = false;
    // A button may close its dialog, which is then opened again for the others.
    size_t known = 0;
    // A new button adds a key to pressed, so the loop goes on until a round adds none. A dialog
    // with three buttons that each close it takes four rounds: three that press one and a last
    // that finds nothing.
    do {
        known = pressed.size();
        manner = how;
        confirmations = 0;
        finger->Wait(patience_ms);
        step.run();
        stopped |= finger->Presses();
        Settle();
    } while (pressed.size() > known);
    finger->Wait(Long_ms);
}

void ProgramWalk::Settle()
{
    // Handling one event may post others, hence several rounds. processEvents can leave out what
    // deleteLater has queued at an outer level, so these events are asked for expressly.
    for (int round = 0; round < 3; ++round) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

bool ProgramWalk::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Show || !receiver->isWidgetType()) return false;
    auto* widget = static_cast<QWidget*>(receiver);
    // The property holds off a second visit while one is queued or under way; Visit clears it at
    // the end, so a window that is shown again is visited again.
    if (widget->isWindow() && !dynamic_cast<TFrame*>(widget) && !widget->property("visited").toBool()) {
        widget->setProperty("visited", true);
        // On a busy machine this question would answer itself before he does, with a run for all nuclei.
        if (dynamic_cast<RangeDialog*>(widget))
            for (QTimer* patience : widget->findChildren<QTimer*>()) patience->stop();
        // A modal dialog blocks its caller in exec, so the visit is queued and runs inside the
        // dialog's own event loop. With the widget as context the timer dies with it.
        QTimer::singleShot(0, widget, [=, this] { Visit(widget); });
    }
    return false;
}

void ProgramWalk::Visit(QPointer<QWidget> opened)
{
    // Nobody can reach a window while a modal dialog of its own is open.
    if (const QWidget* modal = QApplication::activeModalWidget(); modal && modal->parentWidget() == opened)
        return QTimer::singleShot(10, opened, [=, this] { Visit(opened); });
    if (auto* message = qobject_cast<QMessageBox*>(opened)) return Answer(*message);
    if (opened->isVisible()) {
        ++windows;
        auto* graph = dynamic_cast<TGraph*>(opened.data());
        if (graph) RunBriefly(*graph), onPlot(graph->GetPlot());
        auto* dialog = dynamic_cast<Dialog*>(opened.data());
        if (dialog || graph) onWindow(*opened);
        const int confirm = dynamic_cast<RangeDialog*>(dialog) ? int(RangeDialog::Calculate) : int(Dialog::Ok);
        if (dialog && (Cancels() || manner == Manner::Change)) ChangeCells(opened);
        if (!opened) return;
        if (dialog && (manner == Manner::Explore || manner == Manner::Regret)) PressButtons(opened);
        if (dialog && manner == Manner::Explore && thorough) TrySwitches(opened);
        if (graph && thorough) TryTools(graph);
        // Some commands ask again and again until they are cancelled.
        const bool agrees = manner == Manner::Confirm || manner == Manner::Change;
        // The counter starts at 0 in each round of Take, so seven dialogs are confirmed and the
        // eighth is left to be closed below.
        if (dialog && agrees && dialog->Has(confirm) && ++confirmations < 8)
            if (auto* ok = qobject_cast<QAbstractButton*>(dialog->Control(confirm))) ok->click();
        // A file that a command asks for is cancelled too, but a dialog may load some before it is.
        const bool ofDialog = opened && manner == Manner::Regret && dynamic_cast<Dialog*>(opened->parentWidget());
        if (!Cancels() || ofDialog) {
            if (auto* files = qobject_cast<QFileDialog*>(opened)) ChooseFile(*files);
            if (auto* printer = qobject_cast<QPrintDialog*>(opened)) {
                const QString sheet = home.filePath(QString("%1.pdf").arg(++sheets));
                if (auto* name = printer->findChild<QLineEdit*>("filename")) name->setText(sheet);
                printer->accept();
            }
        }
    }
    if (opened) opened->setProperty("visited", false);
    // A window may refuse to close. hide then also ends the exec loop of a modal dialog, without
    // which the step would not return.
    if (opened && opened->isVisible() && !opened->close()) opened->hide();
}

// He agrees when he confirms and when he has pressed Esc, but not for ever, and he saves nothing on the way. Who has pressed
// Esc does want to stop, however often he is asked.
void ProgramWalk::Answer(QMessageBox& message)
{
    heard.push_back((message.text() + " | " + message.windowTitle()).toStdString());
    static const QRegularExpression stop("cancel|stop|abort|break", QRegularExpression::CaseInsensitiveOption);
    // The message is in the list already, so again turns true at its fourth time within one Take.
    // Under Confirm a repeated question gets Yes three times and then No, if it has both buttons.
    const bool again = std::count(heard.begin(), heard.end(), heard.back()) > 3, saves = message.text().startsWith("Save changes");
    const bool hasPressed = finger && finger->Presses(), stops = hasPressed && message.text().contains(stop);
    const bool agrees = !saves && (stops || ((manner == Manner::Confirm || manner == Manner::Change || hasPressed) && !again));
    const auto otherwise = Cancels() ? QMessageBox::Cancel : QMessageBox::No;
    for (auto button : {agrees ? QMessageBox::Yes : otherwise, QMessageBox::Ok, QMessageBox::No, QMessageBox::Cancel})
        if (message.button(button)) return message.button(button)->click();
    message.close();
}

// Takes the file that is proposed, otherwise the first that fits.
void ProgramWalk::ChooseFile(QFileDialog& dialog)
{
    const bool saves = dialog.acceptMode() == QFileDialog::AcceptSave;
    const QStringList proposed = dialog.selectedFiles();
    if (proposed.isEmpty() || QFileInfo(proposed[0]).isDir()) {
        const QString filter = dialog.selectedNameFilter();
        // From "Data (*.txt *.dat)" this keeps "*.txt" and "*.dat". A dialog that saves then gets
        // walk.txt; one that loads gets the first match below its folder, or is rejected if there
        // is none.
        const QStringList patterns = filter.mid(filter.lastIndexOf('(') + 1).chopped(1).split(' ');
        QDirIterator files(dialog.directory().path(), patterns, QDir::Files, QDirIterator::Subdirectories);
        if (saves) dialog.selectFile("walk" + QString(patterns[0]).remove('*'));
        else if (files.hasNext()) dialog.selectFile(files.next());
        else return dialog.reject();
    }
    // accept is protected in QFileDialog but public in QDialog; as it is virtual, the call still
    // reaches the file dialog's own.
    static_cast<QDialog&>(dialog).accept();
}

// Every cell, mark and list gets another value.
void ProgramWalk::ChangeCells(QPointer<QWidget> dialog)
{
    const auto& owner = static_cast<const Dialog&>(*dialog);
    const auto* cancel = owner.Has(Dialog::Cancel) ? qobject_cast<QAbstractButton*>(owner.Control(Dialog::Cancel)) : nullptr;
    if (Cancels() && (!cancel || cancel->text().remove('&') != "Cancel")) return;    // what is typed there holds at once
    // The controls are gathered before any is touched, since a change may rebuild or delete
    // others; the QPointers and the checks in the loop deal with that.
    QList<QPointer<QWidget>> controls;
    for (QWidget* control : dialog->findChildren<QWidget*>())
        if (control->window() == dialog) controls << control;
    for (const QPointer<QWidget>& control : controls) {
        if (!dialog || !dialog->isVisible()) return;
        if (!control || !control->isEnabled() || !control->isVisible()) continue;
        if (dynamic_cast<TFitDlg*>(dialog.data()) && owner.Control(TFitDlg::Name) == control) continue;    // the name stays
        if (auto* cell = qobject_cast<QLineEdit*>(control); cell && !cell->isReadOnly()) {
            const QString other = cell->text() == "2" ? "3" : "2";
            cell->selectAll();
            cell->insert(other);
        } else if (auto* list = qobject_cast<QComboBox*>(control); list && list->count() > 1) {
            list->setCurrentIndex((list->currentIndex() + 1) % list->count());
            // Qt emits activated only for a choice by the user, so code that listens to it needs
            // this by hand.
            Q_EMIT list->activated(list->currentIndex());
        } else if (auto* mark = qobject_cast<QCheckBox*>(control)) {
            if (manner == Manner::Change && mark->text().contains("default", Qt::CaseInsensitive)) continue;
            mark->click();
        } else if (auto* choice = qobject_cast<QRadioButton*>(control); choice && !choice->isChecked()) {
            choice->click();
        } else if (auto* slider = qobject_cast<QSlider*>(control)) {
            const bool atEnd = slider->value() == slider->maximum();
            slider->triggerAction(atEnd ? QSlider::SliderPageStepSub : QSlider::SliderPageStepAdd);
        }
    }
}

void ProgramWalk::PressButtons(QPointer<QWidget> dialog)
{
    QList<QPointer<QAbstractButton>> buttons;
    for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
        if (button->window() == dialog && !button->isCheckable()) buttons << button;
    const auto& owner = static_cast<const Dialog&>(*dialog);
    // The prefix keeps Regret and Explore apart, so a button pressed in one is still new to the
    // other. The rest of the key is the class of the dialog and the place in the list.
    const std::string kind = (manner == Manner::Regret ? "regretted " : "") + std::string(typeid(owner).name());
    for (int sweep = 0; sweep < 2; ++sweep)    // one button may wake another
        for (int i = 0; i < buttons.size(); ++i) {
            if (!dialog || !dialog->isVisible()) return;
            QAbstractButton* const button = buttons[i];
            if (!button || !button->isEnabled() || button->isHidden()) continue;
            if (auto* tool = qobject_cast<QToolButton*>(button); tool && tool->menu()) continue;
            if (auto* push = qobject_cast<QPushButton*>(button); push && push->menu()) continue;
            const auto is = [&](int id) { return owner.Has(id) && owner.Control(id) == button; };
            if (manner == Manner::Regret && button->text().remove('&') == "Apply") continue;    // an OK that stays open
            // The insert stands last, after the reasons to skip a button: one that is still grey
            // leaves no key and can be pressed in the second sweep or a later round.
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
    finger->Wait(patience_ms);
    button.click();
    QCoreApplication::processEvents();
    if (dialog && dialog->isVisible()) onPressed(*dialog);
}

// Once for each kind of plot.
void ProgramWalk::TryTools(QPointer<TGraph> graph)
{
    // Explore, unlike Cancel and Regret, lets the file and print dialogs of a tool be filled in.
    const Manner before = std::exchange(manner, Manner::Explore);
    const std::string kind = "plot " + std::to_string(int(graph->GetPlot().kind)) + " ";
    std::vector<int> tools = graph->GetButtons();
    for (QAction* entry : graph->menuBar()->actions().front()->menu()->actions())
        tools.push_back(graph->Tools().NumberOf(entry));
    for (int tool : tools) {
        // The key is taken only for an allowed tool, so one that is grey here can be tried on
        // another plot of the kind.
        if (!graph || !graph->Tools().IsAllowed(tool) || !pressed.insert(kind + std::to_string(tool)).second) continue;
        finger->Wait(patience_ms);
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
    // A local loop keeps events going for 100 ms while the plot counts; if it did not start there
    // is nothing to wait for.
    if (graph.IsRunning()) wait.exec();
    graph.Tools().Run(TGraph::StopRun);
}
