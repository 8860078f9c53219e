#pragma once

#include "scripteduser.h"
#include "ui/commands.h"

#include <QObject>
#include <QPointer>
#include <QTemporaryDir>
#include <memory>
#include <set>

class QAbstractButton;
class QDialog;
class TFrame;
class TGraph;
class TMainWindow;
class TMyRecentFiles;
struct Plot;

// The whole program, and somebody who tries all of it: every command, the dialog of every block, and from each dialog the
// buttons that lead further. He cancels all file dialogs, and stops what takes long.
class ProgramWalk : public QObject {
public:
    explicit ProgramWalk(const std::string& document);
    ~ProgramWalk() override;

    struct Step {
        int command;         // 0 for the dialog of a block
        std::string name;
        std::function<void()> run;
    };
    std::vector<Step> ListMenu(int menu);    // of the menu bar, with the entries that follow the blocks
    std::vector<Step> ListBlocks();          // dialog and slits of one block of each kind; those that the line lacks are added

    enum class Manner {
        Cancel,     // each dialog at once
        Confirm,    // with OK
        Explore     // presses the buttons that he has not pressed before, then cancels
    };
    void Take(const Step& step, Manner manner);
    void Reopen();    // the document, with the results around its setting fragment

    // Called for all that opens, before anything is pressed.
    std::function<void(QWidget&)> onWindow = [](QWidget&) {};
    std::function<void(const Plot&)> onPlot = [](const Plot&) {};
    std::function<void(QWidget&)> onPressed = [](QWidget&) {};    // for a dialog that is still open after a button

    // Presses Esc after some questions, and means it.
    struct HastyUser : ScriptedUser {
        Answer Show(Box box, const std::string& text, const std::string& caption) override;
        std::unique_ptr<RunMonitor> Watch(const std::string& title) override;
        int patience = 0;
    } user;
    int patience = 400;    // so many questions in each step
    bool thorough = false;    // exploring, he also tries radio buttons, check boxes and the tools of plots
    Commands commands;
    TFrame& GetFrame() { return *frame; }

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void Visit(QPointer<QWidget> window);
    void PressButtons(QPointer<QWidget> dialog);
    void TrySwitches(QPointer<QWidget> dialog);
    void TryTools(QPointer<TGraph> graph);
    void Press(QPointer<QWidget> dialog, QAbstractButton& button);
    void RunBriefly(TGraph& graph);
    void Settle();

    const std::string document;
    QTemporaryDir home;
    std::unique_ptr<TMyRecentFiles> recent;
    std::unique_ptr<TFrame> frame;
    TMainWindow* window;
    Manner manner = Manner::Cancel;
    int confirmations = 0;
    std::set<std::string> pressed;
};

std::vector<std::string> ListExamples();    // whole paths
