#include "dialogs/models/chargestates/showchstoptimdlg.h"

#include "transport/chargestates.h"

#include <QtWidgets>

TShowChStOptimDlg::TShowChStOptimDlg(Host host, const ChargeStateOptimization& counted)
    : Dialog(host, "Charge state optimization statistics")
{
    const auto row = [&](const char* text, const char* name, int id, int count, int shareId) {
        Row cells = {text, name, Label(id)};
        SetText(id, std::to_string(count));
        if (!shareId) return cells;
        cells << Label(shareId) << "%";
        SetNumber(shareId, "%.2f", 100.0 * count / std::max(counted.all, 1));
        return cells;
    };
    const int zero = counted.all - counted.good - counted.removed - counted.lastOnly;
    Arrange(
        {{Beside({"fragment", Label(Fragment)}), Gap(), Gap(), "Ratio to N_all"},
         row("Number of all charge states combinations after filters", "N all", All, counted.all, 0),
         row("Number of ions with non-zero transmission", "N good", Good, counted.good, GoodShare),
         row("Number of ions with zero transmission from last block only", "N last", Last, counted.lastOnly, LastShare),
         row("Number of ions with zero transmission before last block", "N zero", Zero, zero, ZeroShare),
         row("Number of \"N_zero\" ions optimized away", "N removed", Removed, counted.removed, RemovedShare)},
        QDialogButtonBox::Ok);
    SetText(Ok, "Quit");
    SetText(Fragment, CurrentNucleus().GetName());
}
