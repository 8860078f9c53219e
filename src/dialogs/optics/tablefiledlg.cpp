#include "dialogs/optics/tablefiledlg.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

std::string CalibrationsFolder() { return Paths().userDir + "calibrations"; }

TTableFileDlg::TTableFileDlg(Host host, const std::string& title, const char* filter, const char* absent,
                             const std::string& name)
    : Dialog(host, title), path(name.empty() ? "" : AbsolutePath(name, CalibrationsFolder())), filter(filter),
      absent(absent)
{
}

void TTableFileDlg::ArrangeWith(const QList<Row>& facts, const char* note)
{
    Arrange({{Beside({Button(OpenFile, "Open file", "open"), Button(ViewFile, "View file", "text"),
                      Button(ClearFile, "Clear", "clear")})},
             {Group("File", QList<Row>{{Label(FileName)}} + facts)},
             {Group("Note", {{note}})}});
    On(OpenFile, &TTableFileDlg::CmOpenFile);
    On(ViewFile, [this] { ShowTextFile(Here(), path); });
    On(ClearFile, [this] {
        path.clear();
        Load();
        Refresh();
    });
}

void TTableFileDlg::CmOpenFile()
{
    const std::string chosen = user.OpenName(filter, path.empty() ? CalibrationsFolder() + "/" : path);
    if (chosen.empty()) return;
    path = chosen;
    Load();
    Refresh();
}

void TTableFileDlg::Refresh()
{
    SetText(FileName, path.empty() ? absent : ExtractFileName(path, true));
    Enable(ViewFile, !path.empty());
    Enable(ClearFile, !path.empty());
    ShowFacts();
}

std::string TTableFileDlg::GetStoredName() const
{
    return path.empty() ? "" : RelativePath(path, CalibrationsFolder());
}
