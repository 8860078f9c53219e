/*
 * Chooses a file of isotopes to implant, or writes the detector's own ions to one. Take and Save
 * both set path and rows, which ShowFacts displays; the shared setting in Paths() changes just in
 * the Store callback.
 */
#include "calculators/radiation/radcalcfiledlg.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "ui/windowtools.h"

#include <QtWidgets>

TRadCalcFileDlg::TRadCalcFileDlg(Host host, ImplantList ions)
    : DataFileDialog(host, "List of isotopes from file to implant in material",
                     "List of implanted isotopes (*.radlist)|*.radlist|All files (*.*)|*.*", Paths().filesDir,
                     Paths().radiationCalculatorFile),
      detectorIons(std::move(ions))
{
    Tint(this, {195, 198, 198}, {50, 0, 50});
    Arrange({{Group("File", {{Label(FileName)},
                             {Beside({"Rows =", Label(RowCount)})},
                             {FileButtons()}})},
             {Button(SaveFile, "Save isotopes implanted in selected detector to file", "save")},
             {Group("Note", {{"The file is ASCII text. A line that begins with \"!\" or \";\" is a comment."},
                             {"Columns are separated by a space, a comma or a tab.\nA comment may follow the data."},
                             {"Three columns: Z, N, implantation rate (counts per second)."}})}});
    Enable(SaveFile, !detectorIons.empty());
    On(SaveFile, &TRadCalcFileDlg::Save);
    Store([this] { Paths().radiationCalculatorFile = GetStoredName(); });
    // The remembered file is read again at the start, so its row count is current and a file that
    // cannot be read is dropped.
    Take(path);
    Refresh();
}

// An empty name counts as an empty list and raises no error. Lines left out are reported while the
// other rows still count. A list without rows clears path, just as a failed reading does.
void TRadCalcFileDlg::Take(const std::string& chosen)
{
    std::string leftOut;
    const std::optional<ImplantList> list = chosen.empty() ? ImplantList() : ReadImplantedIsotopeList(chosen, &leftOut);
    if (!list) user.Show(Box::Error, chosen, "File open error!");
    if (!leftOut.empty()) user.Show(Box::Note, leftOut, ExtractFileName(chosen, true));
    rows = list ? list->size() : 0;
    path = rows > 0 ? chosen : "";
}

// Cancelling changes nothing. A written file becomes the chosen one; after a failure path is
// empty, so the count shows blank although rows is set.
void TRadCalcFileDlg::Save()
{
    const std::string chosen = AskSaveName();
    if (chosen.empty()) return;
    const bool written = WriteImplantedIsotopeList(chosen, detectorIons);
    if (!written) user.Show(Box::Error, "error: open file", ExtractFileName(chosen, true));
    path = written ? chosen : "";
    rows = detectorIons.size();
    Refresh();
}

void TRadCalcFileDlg::ShowFacts() { SetText(RowCount, path.empty() ? " " : std::to_string(rows)); }
