/*
 * Settles where the user's files live, beside the program or in a directory among his documents,
 * and fills that directory from the package. SetupUserDirectory enters its findings in the shared
 * table from Paths(), and CopyPackageFiles takes source and target from that table, so the
 * directories must be set before anything is copied. A file that fails does not stop the others;
 * the first problem is the one that is kept for the caller.
 */
#include "platform/userdir.h"

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/profile.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* SettingsFile = "kovapp.ini";

// Directories of the package whose files the user gets as his own, parents first.
const char* const PackageDirectories[] = {
    "bin/VEDO_mass", "calibrations", "calibrations/R2600", "calibrations/FLNR", "calibrations/GSI", "calibrations/KOVA",
    "calibrations/MASHA", "calibrations/TAMU", "config", "config/VESKA", "config/Dubna", "config/GANIL", "config/GSI",
    "config/other", "config/RIKEN", "config/ZARL", "config/TAMU", "config/TRIUMF", "config/ZARL/Extended",
    "config/GANIL/S3", "config/GANIL/SISSI", "CrossSections", "degrader", "files", "files/examples",
    "files/examples/afission", "files/examples/dubna", "files/examples/ZARL", "files/examples/GSI-SFRS",
    "files/examples/RESOLUT", "files/examples/TAMU", "files/examples/TRIUMF", "files/examples/GANIL",
    "files/examples/RIKEN", "files/examples/VESKA", "files/examples/GANIL/S3", "files/examples/GANIL/SISSI",
    "files/MOTER", "files/MOTER/r2600", "options", "spectra", "results"};

// Of the data files only those that the program edits or that the user may exchange.
const char* const PackageDataFiles[] = {"bin/discovery.iso", "bin/table2016.iso", "bin/AME2012.kme",
                                        "bin/decay_mode2012.isolist"};

// 1 when the file was copied.
int CopyFile(const std::string& name, CopyMode mode, std::string& problem)
{
    const std::string source = Paths().programDir + name, target = Paths().userDir + name;
    std::error_code error;
    if (fs::exists(target, error) && fs::file_size(target, error) > 0) {    // a full disk may have left an empty one
        // With CopyMode::Missing a target that has content is left alone. In the other case equal
        // contents end here, so that an unchanged file does not replace an older backup with a
        // copy of itself.
        if (mode == CopyMode::Missing || ReadWholeFile(source) == ReadWholeFile(target)) {
            return 0;
        }
        // The backup comes before the overwriting, and if it fails the user's file stays as it is.
        // There is one backup per file, and the next one replaces it.
        fs::copy_file(target, target + ".bak", fs::copy_options::overwrite_existing, error);
        if (error) {
            problem = problem.empty() ? "Cannot write " + target + ".bak: " + error.message() : problem;
            return 0;
        }
    }
    const std::optional<std::string> content = ReadWholeFile(source);
    // A source that cannot be read is skipped without a message and does not count as copied.
    if (content && !WriteWholeFile(target, *content)) {
        problem = problem.empty() ? TellWriteFailure(target) : problem;
        return 0;
    }
    return content ? 1 : 0;
}

// False, and errno, when nothing can be written there.
bool MakeDirectory(const std::string& path)
{
    std::error_code error;
    fs::create_directories(path, error);
    // create_directories returns false for a directory that is already there, so the error code is
    // tested instead. It does not promise to set errno, hence the assignment.
    if (error) {
        errno = error.value();
        return false;
    }
    return access(path.c_str(), W_OK) == 0;
}

}  // namespace

int CopyPackageFiles(CopyMode mode, std::string* problem)
{
    std::string ignored;
    std::string& first = problem ? *problem : ignored;
    const PathTable& paths = Paths();
    // The data files below go straight into "bin", which the list of directories does not name by
    // itself, so it is made first.
    MakeDirectory(paths.userDir + "bin");
    // The settings are copied with CopyMode::Missing whatever mode was asked for, so a settings
    // file with content is not replaced.
    int copied = CopyFile(SettingsFile, CopyMode::Missing, first);
    for (const char* name : PackageDataFiles) {
        copied += CopyFile(name, mode, first);
    }
    for (const std::string directory : PackageDirectories) {
        MakeDirectory(paths.userDir + directory);
        std::error_code error;
        // With an error code, a directory that the package lacks gives an empty loop instead of an
        // exception. The iteration does not descend; a subdirectory is copied only if it has its
        // own entry in the list.
        for (const fs::directory_entry& entry : fs::directory_iterator(paths.programDir + directory, error)) {
            if (entry.is_regular_file(error)) {
                copied += CopyFile(directory + "/" + entry.path().filename().string(), mode, first);
            }
        }
    }
    return copied;
}

std::string GetProgramDir()
{
    std::error_code error;
    // On Linux this link names the running executable, whatever the current directory is. The
    // slash at the end lets callers append file names directly.
    return fs::read_symlink("/proc/self/exe", error).parent_path().string() + "/";
}

std::string GetMyDocumentsDir()
{
    const char* const home = std::getenv("HOME");
    if (home == nullptr || *home == 0) {
        return "";
    }
    // The desktop's own list of folders: XDG_DOCUMENTS_DIR="$HOME/Documents"
    const char* const settings = std::getenv("XDG_CONFIG_HOME");
    const std::string list = (settings && *settings ? std::string(settings) : std::string(home) + "/.config") + "/user-dirs.dirs";
    // The list has no section headers, so its keys are in the unnamed section. Parse has already
    // taken off the quotes around the value.
    std::string documents = ReadProfileText("", "XDG_DOCUMENTS_DIR", "$HOME/Documents", list);
    // "$HOME" is meant for a shell, which is not involved here, so its five characters are
    // replaced by hand.
    if (documents.starts_with("$HOME")) {
        documents.replace(0, 5, home);
    }
    std::error_code error;
    return fs::is_directory(documents, error) ? documents : home;
}

int SetupUserDirectory(std::string* problem)
{
    PathTable& paths = Paths();
    const std::string programDir = GetProgramDir();
    const std::string programSettings = programDir + SettingsFile;

    // The user's files may live beside the program when that was chosen and he may write there.
    const bool exists = access(programSettings.c_str(), F_OK) == 0;
    paths.settingsFileMissing = access(programSettings.c_str(), R_OK) != 0;
    // The directory and, if it exists, the settings file must both be writable; a read-only file
    // in a writable directory rules this place out.
    paths.programDirWritable = access(programDir.c_str(), W_OK) == 0 && (!exists || access(programSettings.c_str(), W_OK) == 0);
    paths.workInRoot = paths.programDirWritable && ReadProfileInt("Version", "WorkInROOT", 0, programSettings) != 0;
    Options().WorkInROOT = paths.workInRoot;
    paths.newVersionInstalled = false;
    // This holds for good when the user works beside the program. Otherwise it is replaced below,
    // but stays in force if no directory of his own can be made.
    SetDirectories(paths, programDir, programDir);
    if (paths.workInRoot) {
        return 0;
    }

    const std::string documents = GetMyDocumentsDir(), own = documents + "/KOVA";
    // The test for an empty name comes first, or else "/KOVA" would be made in the root of the
    // file system.
    if (documents.empty() || !MakeDirectory(own)) {
        if (problem) *problem = documents.empty() ? "There is no home directory" : TellWriteFailure(own);
        return -1;
    }
    SetDirectories(paths, programDir, own + "/");

    const std::string settings = paths.userDir + SettingsFile;
    // Now for the user's own file, and before anything is copied: on a first start this stays true
    // even though the copying then puts a file there.
    paths.settingsFileMissing = access(settings.c_str(), R_OK) != 0;
    if (!paths.settingsFileMissing) {
        // A file without the entry counts as being of the running version, so it does not pass for
        // an old one.
        const std::string version = ReadProfileText("Version", "KOVA", ProgramVersion, settings);
        paths.newVersionInstalled = VersionNumber::Parse(version).ToInt() < VersionNumber::Parse(ProgramVersion).ToInt();
    }
    // After an update nothing is copied here; the flag in the table is the only sign of it, since
    // 0 is also the result when no file was missing.
    return paths.newVersionInstalled ? 0 : CopyPackageFiles(CopyMode::Missing);
}
