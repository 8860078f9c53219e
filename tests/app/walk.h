#pragma once

#include "ui/commands.h"

#include <QObject>
#include <QPointer>
#include <QTemporaryDir>
#include <memory>
#include <set>
#include <string>

class QAbstractButton;
class QFileDialog;
class QMessageBox;
class TFrame;
class TGraph;
struct Plot;

// The program, and somebody who tries all of it: every command, the dialog of every block, and from each dialog the
// buttons that lead further. He answers questions and names files, and stops what takes long with Esc.
class ProgramWalk : public QObject {
public:
    explicit ProgramWalk(const std::string& document);
    ~ProgramWalk() override;
    void Run(const std::function<void()>& walk);    // from the start of the program to its end

    struct Step {
        int command;         // 0 for the dialog of a block
        std::string name;
        std::function<void()> run;
    };
    std::vector<Step> ListMenu(int menu);    // of the menu bar, with the entries that follow the blocks
    std::vector<Step> ListBlocks();          // dialog and slits of one block of each kind; those that the line lacks are added

    enum class Manner {
        Cancel,     // changes all cells of each dialog, and cancels it
        Regret,     // the same, but first he presses all buttons other than OK
        Confirm,    // each with OK
        Change,     // all cells of each, and OK
        Explore     // presses the buttons that he has not explored before, then cancels
    };
    void Take(const Step& step, Manner manner);
    void Reopen();    // the document, with the results around its setting fragment
    void Open(const std::string& example);    // as "File > Open" does; nothing else is forgotten

    // Called for all that opens, before anything is pressed.
    std::function<void(QWidget&)> onWindow = [](QWidget&) {};
    std::function<void(const Plot&)> onPlot = [](const Plot&) {};
    std::function<void(QWidget&)> onPressed = [](QWidget&) {};    // for a dialog that is still open after a button

    // What the last step brought.
    int windows = 0;                         // without messages
    std::vector<std::string> heard;          // "text | caption" of every message
    bool stopped = false;                    // it took too long for him

    int patience_ms = 300;                   // with each step and button
    bool thorough = false;                   // he also tries switches, the tools of plots, and each block of a kind
    Commands& GetCommands();
    TFrame& GetFrame();
    std::string GetFolder() const { return home.path().toStdString() + "/"; }    // of the user

private:
    class Program;
    class Finger;

    bool eventFilter(QObject* receiver, QEvent* event) override;
    void Visit(QPointer<QWidget> window);
    void Answer(QMessageBox& message);
    void ChooseFile(QFileDialog& dialog);
    void ChangeCells(QPointer<QWidget> dialog);
    void PressButtons(QPointer<QWidget> dialog);
    bool Cancels() const { return manner == Manner::Cancel || manner == Manner::Regret; }
    void TrySwitches(QPointer<QWidget> dialog);
    void TryTools(QPointer<TGraph> graph);
    void Press(QPointer<QWidget> dialog, QAbstractButton& button);
    void RunBriefly(TGraph& graph);
    void Settle();

    QTemporaryDir home;
    const std::string document;              // its path
    std::string documentText;
    std::unique_ptr<Program> program;
    std::unique_ptr<Finger> finger;          // on Esc
    Manner manner = Manner::Cancel;
    int confirmations = 0, sheets = 0;
    std::set<std::string> pressed;
};

std::vector<std::string> ListExamples();    // whole paths
