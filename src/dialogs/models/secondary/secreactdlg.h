#pragma once

#include "ui/dialog.h"

#include <array>

// Secondary reactions in the target: whether they count, which parents do, and what is known of them. Modeless.
class TSecReactDlg : public Dialog {
public:
    enum {
        UseContribution = 5662, Dimension = 1641,
        BottomN = 7861, BottomZ, TopN, TopZ, Ellipse = 7866,
        Filter = 7870,    // + the procedure
        MemorySize = 7880, SaveReduced = 7882, ReducedPlots = 7884, CoefficientPlots, AnalysisPlots = 7857,
        MakeDefault = 10519, ApplyButton, ClearMemory, CalculateDown, Mode, Model
    };
    explicit TSecReactDlg(Host host);
    void accept() override;
    void reject() override;

private:
    using Stored = std::array<int, 12>;    // all settings that the dialog shows
    static Stored ReadStored();

    QWidget* FilterBox();
    QWidget* MemoryBox();
    void ShowSettings();
    void FollowExperiment();
    void UpdateControls();
    bool Apply();
    bool HasMemory();
    void CmSaveReducedCS();
    void CmCoefficientPlots();
    void CmReducedCSPlots();
    void CmAnalysisPlots();

    Stored shown{};
    int appliedModel = 0;    // the model acts at once; Cancel comes back to this one
};
