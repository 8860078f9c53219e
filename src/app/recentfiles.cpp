#include "app/recentfiles.h"

#include "platform/profile.h"
#include "platform/text.h"
#include "ui/commands.h"

#include <QAction>
#include <QMenu>

static std::string Key(int place) { return "MRU" + std::to_string(place); }

void TMyRecentFiles::SetSettingsFile(const std::string& file)
{
    settings = file;
    WriteProfileText("MRU", "Count", std::to_string(MaxItems), settings);
}

std::vector<std::string> TMyRecentFiles::GetFiles() const
{
    const ProfileFile profile = ProfileFile::Load(settings);
    const auto count = profile.GetNumber("MRU", "Count").value_or(MaxItems);
    std::vector<std::string> files;
    for (int i = 0; i < MaxItems && i < count; ++i) {
        const std::string name = profile.Get("MRU", Key(i)).value_or("");
        files.push_back(name == "Default" ? "" : name);
    }
    return files;
}

void TMyRecentFiles::AddFile(const std::string& name)
{
    std::vector<std::string> files = GetFiles();
    std::erase_if(files, [&](const std::string& other) { return other.empty() || SameText(other, name); });
    files.insert(files.begin(), name);
    files.resize(MaxItems);
    ProfileFile profile = ProfileFile::Load(settings);
    for (int i = 0; i < MaxItems; ++i) profile.Set("MRU", Key(i), files[i]);
    profile.Save(settings);
}

void TMyRecentFiles::FillMenu(QMenu& menu, Commands& commands) const
{
    static const char mark[] = "recent";
    QAction* exit = commands.Action(ExitCommand);
    for (QAction* action : menu.actions())
        if (action->objectName() == mark) delete action;

    const std::vector<std::string> files = GetFiles();
    bool any = false;
    for (int i = 0; i < static_cast<int>(files.size()); ++i) {
        if (files[i].empty()) continue;
        const QString name = QString::fromStdString(files[i]).replace("&", "&&");
        auto* entry = new QAction(QString("&%1 %2").arg(i + 1).arg(name), &menu);
        entry->setObjectName(mark);
        entry->setEnabled(commands.IsAllowed(FirstCommand + i));
        QObject::connect(entry, &QAction::triggered, &commands, [&commands, i] { commands.Run(FirstCommand + i); });
        menu.insertAction(exit, entry);
        any = true;
    }
    if (any) menu.insertSeparator(exit)->setObjectName(mark);
}
