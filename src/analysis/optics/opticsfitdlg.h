#pragma once

#include "studies/optics/opticsfit.h"
#include "ui/dialog.h"

// The fields that are varied, the constraints that they shall meet, and the fit. What it finds stays in the blocks.
class TOpticsFitDlg : public Dialog {
public:
    enum {
        Iterations = 3014,
        FitOptions = 3100,
        Parameters = 3101,
        Constraints = 3102,
        Restore = 3110,
        CannotFit = 3111,
        Browse = 3112,
        FileName = 3113,
        MatrixPlot = 3115,
        SigmaPlot = 3116,
        FastEditing = 3118,
        InitialConditions = 3119,
        SigmaEdit = 3120
    };
    TOpticsFitDlg(Host host, const std::string& documentName);
    void accept() override;    // fits, and stays open

private:
    void BuildFitLists();
    void UpdateCells();
    void CmShowInitialConditions();
    void CmRestorePrevious();
    void FollowFields();
    bool CheckFile(const std::string& name);
    void WriteAndShow(const std::string& name, const std::string& text);

    OpticsFit fit;
    bool fitted = false;    // since the lists were built or the fields restored
    std::string logName = "Noname.fit";
};
