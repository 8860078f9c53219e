#pragma once

#include "ui/commands.h"

#include <QMainWindow>
#include <functional>

class QCheckBox;
class QLabel;
class QToolBar;

// The window around the main window: menu, tool bar and status bar.
class TFrame : public QMainWindow {
public:
    TFrame(User& user, Commands& commands);

    // Texts of the status bar: a message, and what the user watches while he works.
    enum Gadget { Count, Sum, ChargeStates, Settings, GadgetCount };
    void SetMessage(const std::string& text);
    void SetGadget(Gadget gadget, const std::string& text);

    QCheckBox* chargeStateBox;                       // charge states are calculated
    std::function<bool()> mayClose = [] { return true; };

private:
    void CreateStatusBar();
    void CreateToolBar();
    void ShowCommandHelp(int id);
    void ShowWindowHelp(QWidget& window);
    void AnswerSession(class QSessionManager& session);
    void closeEvent(QCloseEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    bool eventFilter(QObject*, QEvent*) override;    // F1 and the help mode of Shift+F1

    User& user;
    Commands& commands;
    QToolBar* bar;
    QLabel* message;
    QWidget* gadgets[GadgetCount];
    bool helpMode = false;
    bool mayLeave = false;    // the user has agreed when the session was to end
};
