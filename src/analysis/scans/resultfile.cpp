#include "analysis/scans/resultfile.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/user.h"

#include <unistd.h>

#include <filesystem>

static std::string ResultFolder() { return Paths().userDir + "results"; }

std::string ResultPath(const std::string& name) { return AbsolutePath(name, ResultFolder()); }

void NameAfterDocument(std::string& name, const std::string& document, const char* ending)
{
    if (!document.empty()) name = ExtractFileName(document) + ending;
}

bool BrowseResultFile(User& user, const char* filter, std::string& name)
{
    const std::string path = user.SaveName(filter, ResultPath(name));
    if (!path.empty()) name = RelativePath(path, ResultFolder());
    return !path.empty();
}

bool CanCreateFile(const std::string& path)
{
    std::error_code error;
    const int file = std::filesystem::is_directory(path, error) ? -1 : OpenTemporary(path);
    if (file < 0) return false;
    close(file);
    std::filesystem::remove(TemporaryNameOf(path), error);
    return true;
}

bool CheckResultFile(User& user, const std::string& name, const char* caption)
{
    if (CanCreateFile(ResultPath(name))) return true;
    user.Show(Box::Error, "Error of file creation!", caption);
    return false;
}

bool WriteResultFile(User& user, const std::string& name, const std::string& text, const char* caption)
{
    const std::string path = ResultPath(name);
    if (WriteWholeFile(path, text)) return true;
    user.Show(Box::Error, TellWriteFailure(path), caption);
    return false;
}
