/*
 * Keeps the path of a data file while the user opens, views or clears it. Opening and clearing go
 * through Take(), where the derived class decides on the path, and then Refresh() shows the name
 * and the facts. The path is absolute here and made relative to the folder by GetStoredName().
 */
#include "windows/choosers/datafiledlg.h"

#include "platform/files.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

// Refresh() is left to the derived class, as its ShowFacts() cannot be reached from this
// constructor.
DataFileDialog::DataFileDialog(Host host, const std::string& title, const char* filter, const std::string& folder,
                               const std::string& name)
    : Dialog(host, title), path(name.empty() ? "" : AbsolutePath(name, folder)), filter(filter), folder(folder)
{
}

QLayout* DataFileDialog::FileButtons()
{
    QLayout* const buttons = Beside({Button(OpenFile, "Open file", "open"), Button(ViewFile, "View file", "text"),
                                     Button(Clear, "Clear", "clear")});
    On(OpenFile, &DataFileDialog::CmOpenFile);
    On(ViewFile, [this] { ShowTextFile(Here(), path); });
    On(Clear, [this] {
        Take("");
        Refresh();
    });
    return buttons;
}

void DataFileDialog::ArrangeWith(const QList<Row>& facts, const char* note)
{
    Arrange({{FileButtons()}, {Group("File", QList<Row>{{Label(FileName)}} + facts)}, {Group("Note", {{note}})}});
}

void DataFileDialog::CmOpenFile()
{
    const std::string chosen = user.OpenName(filter, path.empty() ? folder : path);
    if (!chosen.empty()) Take(chosen);
    // Also after cancelling, when the path is unchanged.
    Refresh();
}

std::string DataFileDialog::AskSaveName() { return user.SaveName(filter, path.empty() ? folder : path); }

void DataFileDialog::Refresh()
{
    SetText(FileName, path.empty() ? absent : ExtractFileName(path, true));
    for (const int id : {ViewFile, Clear}) Enable(id, !path.empty());
    ShowFacts();
}

std::string DataFileDialog::GetStoredName() const { return path.empty() ? "" : RelativePath(path, folder); }
