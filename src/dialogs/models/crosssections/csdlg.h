#pragma once

#include "reactions/modelcrosssections.h"
#include "windows/choosers/cnsdlg.h"

// The user's cross section of one nucleus and mechanism, beside those of the models. Every button changes the list at
// once. It begins at the current nucleus, and may be modal or not.
class TCSDlg : public TCNSDlg {
public:
    enum {
        InputIntegral = 675, InputDifferential, CrossSection, DifferentialFile, Collision, Preference, DeleteCurrent,
        DeleteAll, Reaction,
        ModelValue = 5660, ModelName = 5670, ModelUnit = 5680,    // + the line
        Unit = 5688,
        CountOfAll = 1678, CountOfReaction = 1681    // + 0 all, 1 integral only, 2 differential
    };
    static constexpr int MostModelLines = 5;

    explicit TCSDlg(Host host);
    ~TCSDlg() override;
    void accept() override {}

private:
    QWidget* ModelBox();
    QWidget* EntryBox();
    QWidget* CountBox();

    void ShowExperiment();
    void OnNucleusValid() override;
    void OnNucleusInvalid() override;
    void UpdateModelLines();
    double GetModelValue(int method);
    void UpdateCounters();
    void ListChanged();
    void CmInputIntCS();
    void CmDiffCS();
    void CmDeleteAll();

    int mainMechanism = -1;                  // that the dialog shows
    int promptMode = AblationRange::AskOnce;    // of its own model runs
    std::string shownEntry;
};

void TellListIsFull(User& user, int leftOut);
