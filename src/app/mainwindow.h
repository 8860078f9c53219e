#pragma once

#include "app/documentcommands.h"
#include "app/setupchecks.h"
#include "app/storedrates.h"
#include "app/transmissioncommands.h"
#include "beamline/lastchoice.h"
#include "nucdata/reglage.h"
#include "ui/commands.h"

#include <QWidget>

class MainPanes;
class TFrame;
class TMyRecentFiles;
enum class ReverseKind;

// The client window inside the frame: it owns the panes and does what the menu says about the set-up as a whole.
class TMainWindow : public QWidget {
public:
    TMainWindow(TFrame& frame, User& user, Commands& commands, TMyRecentFiles& recent);

    // Loads what the program starts with: the user's masses and options, then the file of the command line or the default
    // configuration.
    void LoadFirstFiles();
    bool MayClose() { return documents.AskSaveChanges(); }
    DocumentCommands& GetDocuments() { return documents; }
    MainPanes& GetPanes() { return *panes; }

    // After any dialog or command that may have changed the set-up: optics and charge states follow, stored rates go if it has.
    void RefreshSetup();
    void RefreshAll();                 // the same, then the views and the menus of the blocks
    void UpdateMechanismMenus();       // summary, and the menu texts that depend on the reaction mechanism
    void ShowExperiment();             // another one was loaded: all views and menus, but results stay
    void UpdateCaption();
    void RebuildPlotMenus();
    void UpdateGadgets();              // the texts of the status bar

private:
    Host Here() { return {this, user, commands}; }
    void BindFileCommands();
    void BindFileQuestions();
    void BindSetupCommands();
    void BindRateCommands();
    void BindPrograms();

    void CmSettingFragment();
    void CheckRates();
    void CmClearAllRateCalculations();
    void FollowOtherRates();
    void CmClearModelCalculations();
    void ClearSecondaryReactions();
    void CheckEffectiveLengthBlocks();
    bool CmTuneOnAxis();                 // false: the fragment cannot be made
    void CmTuneMiddleOfSlit();
    void CmToggleChargeStates();
    void CmImportTransport();
    void Reverse(ReverseKind kind);

    TFrame& frame;
    User& user;
    Commands& commands;
    DocumentCommands documents;
    TransmissionCommands transmission;
    MainPanes* panes;
    SetupChecks checks;
    LastChoice<std::optional<Creglage>> fragmentBeforeSource;    // while an ion source sends the beam in its place
    StoredRates rates{commands};
    int shownMechanism = -1;
    int productionTargets = 1;
};
