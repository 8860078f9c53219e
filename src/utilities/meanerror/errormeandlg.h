#pragma once

#include "ui/dialog.h"
#include "utilities/meanerror/meandata.h"

// Mean and width of the data of a file, with their errors. Modeless.
class TErrorMeanDlg : public Dialog {
public:
    enum {
        Open = 100, View, FileName, Columns, RowCount, Refresh, PlotData, Save, ColumnFormat = 110,
        Result = 120    // + MeanResult
    };
    static inline MeanColumns LastFormat = MeanColumns::X_Y_dY;

    explicit TErrorMeanDlg(Host host);
    void done(int result) override;

private:
    bool ChooseFile();
    void ReadFile();
    void ShowResults();
    void SaveResults();

    std::string path;    // "" while there is no file
    std::optional<MeanData> data;
};
