#include "app/programs.h"

#include "platform/paths.h"
#include "platform/user.h"

#include <QFileInfo>
#include <QProcess>

static bool TellMissing(User& user, const std::string& name)
{
    user.Show(Box::Error, "\"" + name + "\" is not installed.\nIt belongs into the directory\n" + Paths().programDir,
              "Program is absent!");
    return false;
}

bool StartProgram(User& user, const std::string& name, const std::string& parameter)
{
    const QString folder = QString::fromStdString(Paths().programDir);
    QStringList arguments;
    if (!parameter.empty()) arguments << QString::fromStdString(parameter);
    for (const char* ending : {"", ".exe"}) {
        const QFileInfo program(folder + QString::fromStdString(name) + ending);
        if (!program.isFile() || !program.isExecutable()) continue;
        if (QProcess::startDetached(program.absoluteFilePath(), arguments, folder)) return true;
        user.Show(Box::Error, "The program cannot be started:\n" + program.filePath().toStdString(), "Error!");
        return false;
    }
    return TellMissing(user, name);
}

bool OpenWithItsProgram(User& user, const std::string& file)
{
    const std::string path = Paths().programDir + file;
    if (!QFileInfo::exists(QString::fromStdString(path))) return TellMissing(user, file);
    user.OpenPage(path);
    return true;
}
