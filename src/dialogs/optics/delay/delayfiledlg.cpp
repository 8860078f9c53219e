#include "dialogs/optics/delay/delayfiledlg.h"

#include "platform/files.h"
#include "platform/paths.h"

#include <QtWidgets>

TDelayFileDlg::TDelayFileDlg(Host host, EfficiensyRegion& region)
    : DataFileDialog(host, "Efficiency file", "Efficiency files (*.eff)|*.eff", Paths().efficiencyDir,
                     region.file.GetFileName()),
      file(region.file)
{
    ArrangeWith(
        {{"Rows =", Label(RowCount)}, {"Axis scale X", Label(RateScale)}, {"Axis scale Y", Label(EfficiencyScale)}},
        "The efficiency file is in ASCII format. The first line contains 3 integer values:\n"
        " 1. Number of rows\n 2. X-scale: 0=linear, 1=log10\n 3. Y-scale: 0=linear, 1=log10\n\n"
        "The next lines are the data.\n"
        "The Columns can be separated by a Space, a Comma or a Tabulation.\n"
        "User can put comments  after the data.\n\n"
        "1st column: Yield (pps)\n2nd : Efficiency (0-1)");
    Store([this, &region] { region.file = file; });
    Refresh();
}

void TDelayFileDlg::Take(const std::string& chosen)
{
    constexpr const char* problems[] = {"File  open error!\nCheck path",        "wrong 1-st string (first arguments)",
                                        "wrong 1-st string (last arguments)",   "wrong \"number of rows\" value",
                                        "n_row parameter > actual row number", "wrong data"};
    path = chosen;
    file = {};
    const int result = file.SetFileName(GetStoredName(), true);
    if (result >= 1) return;
    user.Show(Box::Error, problems[-1 - result], ExtractFileName(path, true));
    file = {};
    path.clear();
}

void TDelayFileDlg::ShowFacts()
{
    const distribution2* const table = file.GetTable();
    SetText(RowCount, table ? std::to_string(table->GetLastIndex() + 1) : " ");
    SetText(RateScale, !table ? " " : file.HasLogRates() ? "log10" : "lin");
    SetText(EfficiencyScale, !table ? " " : file.HasLogValues() ? "log10" : "lin");
}
