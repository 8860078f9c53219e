#pragma once

#include "platform/options.h"

#include <optional>
#include <string>
#include <vector>

class BLOCK;
class User;

// Documents (".kpp") hold the whole experiment, configurations (".kcn") the line alone.
//
//     if (std::optional<DocumentFile> file = OpenDocument(path)) ReadDocumentFile(user, *file, FilePart::Document);
//
// A file is read and checked whole before anything changes. A negative result: it is none of this program, and the
// experiment is as it was.

enum class FilePart { Document = 0, Configuration = 1 };

struct DocumentFile {
    std::string firstLine;
    VersionNumber version;    // -1 when the first line names none
    std::string text;         // the rest
};
std::optional<DocumentFile> OpenDocument(const std::string& path);    // nothing: it cannot be read, or is too large
constexpr int LargestDocument_MB = 50;

bool HoldsLineAlone(const DocumentFile& file);    // a configuration, whatever its name

int ReadDocumentFile(User& user, const DocumentFile& file, FilePart part);
int ReadOldFormatFile(User& user, const DocumentFile& file, FilePart part);    // of the versions 4 and 5

// The blocks of a file that can be appended, by their names.
std::vector<std::string> ListBlocks(const DocumentFile& file);
// Inserts them behind the given one, all or those marked in their list; their number, -1 when there are none.
int ReadAppendedBlocks(User& user, const DocumentFile& file, BLOCK* after, const std::vector<bool>& wanted = {});
// Takes only the settings of fission and evaporation from a document; the present ones stay as the previous ones.
// 1, or -1 when it cannot be read or has none.
int ReadAbrasionFissionSettings(const std::string& path);

// Returns "" or what went wrong; then the old file is still there.
std::string WriteDocumentFile(const std::string& path, FilePart part);
std::string MakeDocumentText(FilePart part);
std::string MakeSetupText();    // a document without its head and its results
