#include "calculators/radiation/radcalcfiledlg.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

static constexpr char Filter[] = "List of implanted isotopes (*.radlist)|*.radlist|All files (*.*)|*.*";

TRadCalcFileDlg::TRadCalcFileDlg(Host host, ImplantList ions)
    : Dialog(host, "List of isotopes from file to implant in material"), detectorIons(std::move(ions))
{
    Tint(this, {195, 198, 198}, {50, 0, 50});
    Arrange({{Group("File", {{Label(FileName)},
                             {Beside({"Rows =", Label(RowCount)})},
                             {Beside({Button(OpenFile, "Open file", "open"), Button(ViewFile, "View file", "text"),
                                      Button(Clear, "Clear", "clear")})}})},
             {Button(SaveFile, "Save isotopes implanted in selected detector to file", "save")},
             {Group("Note", {{"The file is ASCII text. A line that begins with \"!\" or \";\" is a comment."},
                             {"Columns are separated by a space, a comma or a tab.\nA comment may follow the data."},
                             {"Three columns: Z, N, implantation rate (counts per second)."}})}});
    Enable(SaveFile, !detectorIons.empty());
    if (!Paths().radiationCalculatorFile.empty()) Load(Paths().radiationCalculatorFile);
    ShowFileState();

    On(OpenFile, [this] {
        if (const std::string chosen = user.OpenName(Filter, GetStart()); !chosen.empty()) Load(chosen);
        ShowFileState();
    });
    On(ViewFile, [this] { ShowTextFile(Here(), GetStart()); });
    On(Clear, [this] { name.clear(), ShowFileState(); });
    On(SaveFile, [this] { Save(), ShowFileState(); });
    Store([this] { Paths().radiationCalculatorFile = name; });
}

std::string TRadCalcFileDlg::GetStart() const
{
    return name.empty() ? Paths().filesDir : AbsolutePath(name, Paths().filesDir);
}

void TRadCalcFileDlg::Load(const std::string& chosen)
{
    const std::string path = AbsolutePath(chosen, Paths().filesDir);
    const std::optional<ImplantList> list = ReadImplantedIsotopeList(path);
    if (!list) user.Show(Box::Error, path, "File open error!");
    rows = list ? list->size() : 0;
    name = rows > 0 ? chosen : "";
}

void TRadCalcFileDlg::Save()
{
    const std::string path = user.SaveName(Filter, GetStart());
    if (path.empty()) return;
    const bool written = WriteImplantedIsotopeList(path, detectorIons);
    if (!written) user.Show(Box::Error, "error: open file", ExtractFileName(path, true));
    name = written ? RelativePath(path, Paths().filesDir) : "";
    rows = detectorIons.size();
}

void TRadCalcFileDlg::ShowFileState()
{
    SetText(FileName, name.empty() ? "--- absent ---" : ExtractFileName(name, true));
    SetText(RowCount, name.empty() ? " " : std::to_string(rows));
    for (const int id : {ViewFile, Clear}) Enable(id, !name.empty());
}
