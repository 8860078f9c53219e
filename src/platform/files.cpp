#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr const char* Separators = "/\\";

bool HasDrive(const std::string& path) { return path.size() > 1 && path[1] == ':' && std::isalpha((unsigned char)path[0]); }

bool IsAbsolute(const std::string& path) { return path[0] == '/' || path.starts_with("\\\\") || HasDrive(path); }

// Position behind the last separator.
size_t NameStart(const std::string& path) { return path.find_last_of(Separators) + 1; }

}  // namespace

int MakeRelativePath(std::string& path, const std::string& directory)
{
    std::string prefix = directory.substr(0, directory.find_last_not_of(Separators) + 1) + "/";
    if (prefix.size() == 1 || path.size() < prefix.size()) {
        return -1;
    }
    std::string front = path.substr(0, prefix.size());
    std::replace(prefix.begin(), prefix.end(), '\\', '/');
    std::replace(front.begin(), front.end(), '\\', '/');
    if (HasDrive(path) ? !SameText(front, prefix) : front != prefix) {
        return -1;
    }
    path.erase(0, prefix.size());
    return int(prefix.size());
}

int MakeAbsolutePath(std::string& path, const std::string& directory)
{
    if (path.empty() || !IsAbsolute(path)) {
        std::replace(path.begin(), path.end(), '\\', '/');
        const bool joined = !directory.empty() && NameStart(directory) == directory.size();
        path = directory + (joined || path.starts_with('/') ? "" : "/") + path;
    }
    const size_t lineFeed = path.find('\n', 1);
    if (lineFeed == path.npos) {
        return -1;
    }
    path.erase(lineFeed, 1);
    return int(lineFeed);
}

std::string AbsolutePath(std::string path, const std::string& directory)
{
    MakeAbsolutePath(path, directory);
    return path;
}

std::string RelativePath(std::string path, const std::string& directory)
{
    MakeRelativePath(path, directory);
    return path;
}

bool RemoveExtension(std::string& path)
{
    const size_t point = path.rfind('.');
    const size_t name = path.find_last_of("/\\:") + 1;
    if (point == path.npos || point == 0 || point < name) {
        return false;
    }
    path.resize(point);
    return true;
}

std::string ExtractFileName(const std::string& path, bool keepExtension)
{
    std::string name = path.substr(NameStart(path));
    if (!keepExtension) {
        RemoveExtension(name);
    }
    return name;
}

std::string ExtractExtension(const std::string& path)
{
    const size_t point = path.rfind('.');
    return point == path.npos || point < NameStart(path) ? path : path.substr(point + 1);
}

void StoreFileDirectory(const std::string& path)
{
    const size_t name = NameStart(path);
    if (name > 0) {
        Paths().lastFileDir = path.substr(0, std::max<size_t>(name - 1, 1));
    }
}

std::optional<std::string> ReadWholeFile(const std::string& path, std::uintmax_t longest)
{
    // A device or a pipe may never end.
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) {
        return std::nullopt;
    }
    // The size is that of the file which is open: somebody may put a new one in its place meanwhile.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const std::uintmax_t size = file ? std::uintmax_t(file.tellg()) : 0;
    if (!file || size > longest || !file.seekg(0)) {
        return std::nullopt;
    }
    std::string content(size, '\0');
    file.read(content.data(), std::streamsize(size));
    content.resize(size_t(file.gcount()));
    return file.bad() ? std::nullopt : std::optional(std::move(content));
}

// Length of the UTF-8 character at i, 0 when there is none.
static size_t CharacterLength(const std::string& text, size_t i)
{
    const unsigned char first = text[i];
    const size_t length = first < 0x80 ? 1 : first < 0xC2 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 0;
    for (size_t k = 1; k < length; ++k) {
        if (i + k >= text.size() || (text[i + k] & 0xC0) != 0x80) {
            return 0;
        }
    }
    return length;
}

static bool IsUtf8(const std::string& text)
{
    for (size_t i = 0; i < text.size();) {
        const size_t length = CharacterLength(text, i);
        if (length == 0) {
            return false;
        }
        i += length;
    }
    return true;
}

static std::string FromWindows1252(const std::string& text)
{
    // The characters 0x80 to 0x9F differ from Unicode; 0 where none is assigned.
    static const unsigned special[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                         0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                         0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                         0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};
    std::string converted;
    converted.reserve(text.size() + 16);
    for (const unsigned char c : text) {
        const unsigned code = c >= 0x80 && c < 0xA0 ? special[c - 0x80] : c;
        if (code < 0x80) {
            converted += code == 0 && c != 0 ? '?' : char(code);
        } else if (code < 0x800) {
            converted += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
        } else {
            converted += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
        }
    }
    return converted;
}

std::optional<std::string> ReadTextFile(const std::string& path, std::uintmax_t longest)
{
    std::optional<std::string> text = ReadWholeFile(path, longest);
    if (text && text->starts_with("\xEF\xBB\xBF")) {
        text->erase(0, 3);
    }
    if (text && !IsUtf8(*text)) {
        text = FromWindows1252(*text);
    }
    return text;
}

std::string TemporaryNameOf(const std::string& path)
{
    char machine[256] = {};
    gethostname(machine, sizeof machine - 1);
    const std::hash<std::string_view> hash;
    // No name may have more than 255 bytes. One that leaves no room for the ending is told from its like by a sum.
    constexpr size_t LongestName = 200;
    const size_t start = path.rfind('/') + 1;
    const std::string front = path.size() - start <= LongestName
        ? path : path.substr(0, start + LongestName - 16) + Format("%016zx", hash(path.substr(start)));
    return front + Format(".%04zx-%d.tmp", hash(machine) & 0xFFFF, int(getpid()));
}

// Those of this machine's programs that were ended before they could rename or remove them.
static void RemoveLeftovers(const std::string& path)
{
    const std::filesystem::path own = TemporaryNameOf(path);
    const std::string ownName = own.filename(), start = ownName.substr(0, ownName.rfind('-') + 1);
    std::error_code error;
    std::filesystem::directory_iterator files(own.has_parent_path() ? own.parent_path() : ".", error);
    for (; !error && files != std::filesystem::directory_iterator(); files.increment(error)) {
        const std::string name = files->path().filename();
        if (!name.starts_with(start) || !name.ends_with(".tmp")) {
            continue;
        }
        const int program = std::atoi(name.c_str() + start.size());
        if (name == ownName || (program > 0 && kill(program, 0) != 0 && errno == ESRCH)) {
            unlink(files->path().c_str());
        }
    }
}

int OpenTemporary(const std::string& path, int rights)
{
    RemoveLeftovers(path);
    return open(TemporaryNameOf(path).c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, rights);
}

bool WriteWholeFile(const std::string& path, std::string_view content)
{
    // A link stays a link: its target is renewed.
    std::error_code error;
    std::string target = std::filesystem::canonical(path, error).string();
    if (error) {
        target = path;
    }
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    const mode_t rights = exists ? old.st_mode & 0777 : 0666;
    if (exists && ((rights & 0222) == 0 || access(target.c_str(), W_OK) != 0)) {
        errno = EACCES;
        return false;    // a write-protected file must not be exchanged either
    }
    const std::string fresh = TemporaryNameOf(target);
    const int file = OpenTemporary(target, int(rights));
    if (file < 0) {
        return false;
    }
    if (exists && fchown(file, uid_t(-1), old.st_gid) == 0) {
        fchmod(file, rights);    // colleagues who share the file may go on writing it
    }
    bool written = true;
    while (written && !content.empty()) {
        const ssize_t part = write(file, content.data(), content.size());
        written = part > 0;
        content.remove_prefix(written ? size_t(part) : 0);
    }
    written = written && fsync(file) == 0;
    int reason = errno;
    if (close(file) != 0 && written) {
        written = false;
        reason = errno;
    }
    if (written && std::rename(fresh.c_str(), target.c_str()) == 0) {
        return true;
    }
    reason = written ? errno : reason;
    unlink(fresh.c_str());
    errno = reason;
    return false;
}

std::string TellWriteFailure(const std::string& path) { return "Cannot write " + path + ": " + std::strerror(errno); }
