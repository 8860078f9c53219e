#include "utilities/meanerror/errormeandlg.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

static std::string ResultsFolder() { return Paths().userDir + "results"; }

TErrorMeanDlg::TErrorMeanDlg(Host host) : Dialog(host, "Calibration file")
{
    const auto result = [this](int which) {
        Label(Result + which)->setMinimumWidth(fontMetrics().horizontalAdvance("-0.000e+000"));
        return Control(Result + which);
    };
    QList<Row> results = {{"", "<X> =", "Sig(X) ="}, {"", result(MeanValue), result(MeanDeviation)},
                          {"", "Error of <X>", "Error of Sig(X)"}};
    int i = 0;
    for (const char* name : {"Statisctical", "Instrumental", "Monte Carlo Instr."}) {
        results << Row{name, result(MeanStatisticalError + i), result(DeviationStatisticalError + i)};
        ++i;
    }
    QList<Row> format = Choice(ColumnFormat, {"X, Y, d_Y", "X, d_X, Y, d_Y"}, LastFormat);
    format << Row{"Columns =", Label(Columns)} << Row{"Rows =", Label(RowCount)};
    Arrange({{Beside({Button(Open, "Open file", "open"), Button(View, "View file", "text"), Label(FileName)})},
             {Group("Data File format (columns)", format), Group("Results, in the unit of X", results)},
             {"The data file is ASCII text. Comment lines begin with \"!\";\na space, a comma or a tab separates the columns."},
             {Beside({Button(Refresh, "Monte Carlo refresh", "again"), Button(PlotData, "Plot data", "plot"),
                      Button(Save, "Save results to file", "save")})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    OnHelp(24183);
    On(Open, [this] { if (ChooseFile()) ReadFile(); });
    On(View, [this] { ShowTextFile(Here(), path); });
    for (int columns : {0, 1})
        On(ColumnFormat + columns, [=, this] {
            LastFormat = MeanColumns(columns);
            ReadFile();
        });
    On(Refresh, [this] {
        data->RunMonteCarlo();
        ShowResults();
    });
    On(PlotData, [this] { ShowPlot(Here(), data->MakePlot(path)); });
    On(Save, &TErrorMeanDlg::SaveResults);

    if (!Paths().errorOfMeanFile.empty()) path = AbsolutePath(Paths().errorOfMeanFile, ResultsFolder());
    ReadFile();
}

bool TErrorMeanDlg::ChooseFile()
{
    const std::string chosen = user.OpenName("Text files (*.txt)|*.txt|Text files (*.dat)|*.dat|Text files (*.*)|*.*",
                                             path.empty() ? ResultsFolder() + "/" : path);
    if (!chosen.empty()) path = chosen;
    return !chosen.empty();
}

void TErrorMeanDlg::ReadFile()
{
    data.reset();
    while (!path.empty() && !data) {
        if (const std::optional<std::string> text = ReadTextFile(path)) {
            if (data.emplace(*text, MeanColumns(IsChecked(ColumnFormat + 1))).GetRowCount() == 0)
                user.Show(Box::Error, "Bad format!", path);
        } else {
            user.Show(Box::Error, "File is absent!", std::exchange(path, ""));
            ChooseFile();
        }
    }
    ShowResults();
}

void TErrorMeanDlg::ShowResults()
{
    SetText(FileName, data ? ExtractFileName(path, true) : "absent");
    SetText(Columns, data ? std::to_string(data->GetColumnCount()) : " ");
    SetText(RowCount, data ? std::to_string(data->GetRowCount()) : " ");
    for (int which = MeanValue; which <= DeviationMonteCarloError; ++which) {
        const double value = data ? data->Get(MeanResult(which)) : NoValue;
        SetText(Result + which, HasValue(value) ? Format("%.3e", value) : "--");
    }
    Enable(View, data.has_value());
    for (int id : {Refresh, PlotData, Save}) Enable(id, data && data->HasResults());
}

void TErrorMeanDlg::SaveResults()
{
    const std::string file = user.SaveName("Text files (*.*)|*.*", path + "_err");
    if (!file.empty() && !WriteWholeFile(file, data->FormatResults(path))) user.Show(Box::Error, TellWriteFailure(file), "Error!");
}

void TErrorMeanDlg::done(int result)
{
    if (data) Paths().errorOfMeanFile = RelativePath(path, ResultsFolder());
    Dialog::done(result);
}
