/*
 * Checks path handling, saving and reading of whole files, text conversion, elapsed time and
 * sound, each test in the folder that the fixture provides. Most of it concerns saving:
 * WriteWholeFile writes a new file under TemporaryNameOf(path) and puts it in place of the old
 * one, so a reader finds either the old text or the new one. The tests disturb that step with a
 * second process, a directory, a link or leftovers from a process that has ended.
 */
#include "platform/files.h"

#include "platform/clock.h"
#include "platform/sound.h"
#include "testexperiment.h"

#include <sys/wait.h>
#include <unistd.h>

using Files = TestExperiment;

TEST_F(Files, RelativeAndAbsoluteNames)
{
    // Both tables use this type. In the second one, relative holds the expected absolute path, and
    // removed the place where a line break was cut off.
    struct Case {
        const char *path, *directory, *relative;
        int removed;
    };
    // The number returned is the length cut from the front: "C:\Data\Runs\" has 13 characters.
    // Windows paths match without regard to case, others do not, and a directory matches only as a
    // whole name, so "run" is no start of "Runs". Without a match the path stays and the result is
    // -1.
    const Case relative[] = {
        {"C:\\Data\\Runs\\x.cs", "c:\\data\\runs", "x.cs", 13},
        {"C:\\Data\\Runs\\x.cs", "c:\\data\\run", "C:\\Data\\Runs\\x.cs", -1},
        {"/home/me/config/ZARL/a.kcn", "/home/me/config/", "ZARL/a.kcn", 16},
        {"/home/me/Config/a.kcn", "/home/me/config", "/home/me/Config/a.kcn", -1},
        {"a", "/home/me", "a", -1},
        {"/x", "", "/x", -1},
    };
    for (const Case& c : relative) {
        std::string path = c.path;
        EXPECT_EQ(MakeRelativePath(path, c.directory), c.removed) << c.path;
        EXPECT_EQ(path, c.relative);
    }

    // A drive letter or a double backslash marks a path as absolute already. The colon in "run
    // 12:30.cs" does not follow a single leading letter, so this is an ordinary name.
    const Case absolute[] = {
        {"ZARL\\a.kcn", "/home/me/config", "/home/me/config/ZARL/a.kcn", -1},
        {"a.kcn\n", "/home/me/", "/home/me/a.kcn", 14},
        {"/tmp/a.kcn", "/home/me", "/tmp/a.kcn", -1},
        {"D:\\x.cs", "/home/me", "D:\\x.cs", -1},
        {"\\\\server\\x.cs", "/home/me", "\\\\server\\x.cs", -1},
        {"run 12:30.cs", "/home/me", "/home/me/run 12:30.cs", -1},
    };
    for (const Case& c : absolute) {
        std::string path = c.path;
        EXPECT_EQ(MakeAbsolutePath(path, c.directory), c.removed) << c.path;
        EXPECT_EQ(path, c.relative);
    }
}

TEST_F(Files, NamesAndExtensions)
{
    // Only a dot within the name counts, not one in a directory. If there is none,
    // ExtractExtension returns the whole path. A leading dot as in .profile is kept by
    // RemoveExtension, though ExtractExtension takes what follows it.
    const char* const cases[][4] = {
        // path, without extension, name, extension
        {"C:\\a\\b.kpp", "C:\\a\\b", "b", "kpp"},
        {"/a/b.c.kpp", "/a/b.c", "b.c", "kpp"},
        {"/dir.old/file", "/dir.old/file", "file", "/dir.old/file"},
        {".profile", ".profile", ".profile", "profile"},
        {"name", "name", "name", "name"},
    };
    for (const auto& [path, bare, name, extension] : cases) {
        std::string edited = path;
        const bool removed = RemoveExtension(edited);
        EXPECT_EQ(removed, edited != path) << path;
        EXPECT_EQ(edited, bare);
        EXPECT_EQ(ExtractFileName(path), name);
        EXPECT_EQ(ExtractExtension(path), extension);
    }
    EXPECT_EQ(ExtractFileName("C:\\a\\b.kpp", true), "b.kpp");
    StoreFileDirectory("/home/me/files/a.kpp");
    EXPECT_EQ(Paths().lastFileDir, "/home/me/files");
}

TEST_F(Files, TwoProgramsSaveOneFile)
{
    const std::string path = folder + "/files/a.kpp", mine(50000, 'a'), theirs(70000, 'b');
    const auto saveOften = [&](const std::string& text) {
        int faults = 0;
        for (int i = 0; i < 40; ++i) {
            faults += !WriteWholeFile(path, text);
            const std::optional<std::string> read = ReadWholeFile(path);
            // An unreadable file counts as well, since an empty optional differs from both texts.
            // A mixture of the two would differ in the same way.
            faults += read != mine && read != theirs;
        }
        return faults;
    };
    const pid_t other = fork();
    // The child leaves by _exit, so it runs neither the clean-up of the fixture nor the rest of
    // the tests. Its faults travel in the exit status, which holds up to 255; 40 rounds give at
    // most 80.
    if (other == 0) _exit(saveOften(theirs));
    EXPECT_EQ(saveOften(mine), 0);
    // Stays -1 if fork or waitpid fails, so that a missing child does not look like success.
    int status = -1;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST_F(Files, AFailedSaveLeavesTheOldFile)
{
    const std::string path = folder + "/files/a.kpp", link = folder + "/files/link.kpp";
    ASSERT_TRUE(WriteWholeFile(path, "old"));
    std::filesystem::create_directory(TemporaryNameOf(path));    // the new file cannot be written
    EXPECT_FALSE(WriteWholeFile(path, "new"));
    EXPECT_EQ(ReadWholeFile(path), "old");
    std::filesystem::remove(TemporaryNameOf(path));

    std::filesystem::create_symlink(path, link);
    // Saving through a link has to change the file it points to. Replacing the link itself would
    // leave the real file old.
    EXPECT_TRUE(WriteWholeFile(link, "new"));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(ReadWholeFile(path), "new");
    const auto forAll = std::filesystem::perms(0666);    // a file that colleagues share
    std::filesystem::permissions(path, forAll);
    EXPECT_TRUE(WriteWholeFile(path, "newer"));
    // The new file takes over the permissions of the one it replaces; otherwise colleagues would
    // lose access after the first save.
    EXPECT_EQ(std::filesystem::status(path).permissions(), forAll);
    EXPECT_FALSE(WriteWholeFile(folder + "/none/a.kpp", "new"));
}

TEST_F(Files, TheLongestNamesCanBeSaved)
{
    // 250 characters and "1.kpp" make 255, the usual limit for a file name. The temporary name
    // therefore cannot just append to it, and yet must differ for two names that part only near
    // the end.
    const std::string start = folder + "/files/" + std::string(250, 'x');
    for (const char* end : {"1.kpp", "2.kpp"}) EXPECT_TRUE(WriteWholeFile(start + end, end));
    EXPECT_EQ(ReadWholeFile(start + "1.kpp"), "1.kpp");
    EXPECT_NE(TemporaryNameOf(start + "1.kpp"), TemporaryNameOf(start + "2.kpp"));
}

TEST_F(Files, ALinkInPlaceOfTheNewFileLeadsNowhere)
{
    const std::string path = folder + "/files/a.kpp", thesis = folder + "/thesis.tex";
    ASSERT_TRUE(WriteWholeFile(thesis, "years"));
    // If the save wrote through this link, it would overwrite the thesis.
    std::filesystem::create_symlink(thesis, TemporaryNameOf(path));
    EXPECT_TRUE(WriteWholeFile(path, "new"));
    EXPECT_EQ(ReadWholeFile(path), "new");
    EXPECT_EQ(ReadWholeFile(thesis), "years");

    // A program that was killed as it saved has left its file; another one is still at work.
    const pid_t gone = fork();
    // The child has its own process number, so the temporary name it writes differs from the one
    // used here. Waiting for it makes sure that the number belongs to no running process.
    if (gone == 0) _exit(!WriteWholeFile(TemporaryNameOf(path), "part"));
    waitpid(gone, nullptr, 0);
    // The name ends in a dash, the process number and ".tmp". Exchanging the number gives the
    // names that the dead child and the living parent process would use; the next save of path may
    // clear away only the first.
    const std::string own = TemporaryNameOf(path), start = own.substr(0, own.rfind('-') + 1);
    const std::string left = start + std::to_string(gone) + ".tmp", busy = start + std::to_string(getppid()) + ".tmp";
    EXPECT_TRUE(WriteWholeFile(busy, "part"));
    EXPECT_TRUE(std::filesystem::exists(left));
    EXPECT_TRUE(WriteWholeFile(path, "newer"));
    EXPECT_FALSE(std::filesystem::exists(left));
    EXPECT_TRUE(std::filesystem::exists(busy));
}

TEST_F(Files, WhatIsNoFileOfOursIsNotRead)
{
    const std::string path = folder + "/rays.dat";
    ASSERT_TRUE(WriteWholeFile(path, "Version 10.0.6"));
    // Three GiB, far beyond any file of the program, so reading must refuse it. The suffix ull is
    // needed because 3 << 30 does not fit an int.
    std::filesystem::resize_file(path, 3ull << 30);    // takes no room on the disk
    EXPECT_FALSE(ReadWholeFile(path));
    EXPECT_FALSE(ReadWholeFile("/dev/zero"));
    EXPECT_FALSE(ReadWholeFile(folder));
}

TEST_F(Files, OldTextsBecomeUtf8)
{
    const std::string path = folder + "/a.txt";
    // These bytes are no valid UTF-8 and are taken as Windows-1252, where 80 is the euro sign.
    // Text that is valid already stays as it is and only loses its byte order mark.
    ASSERT_TRUE(WriteWholeFile(path, "M\xFCnchen \x80"));
    EXPECT_EQ(ReadTextFile(path), "M\u00FCnchen \u20AC");
    ASSERT_TRUE(WriteWholeFile(path, "\xEF\xBB\xBFM\u00FCnchen"));
    EXPECT_EQ(ReadTextFile(path), "M\u00FCnchen");
}

TEST_F(Files, ElapsedTime)
{
    TimeStamp start = GetTimeStamp(), end = start;
    // 3 h 25 min 59.999 s rounds to 60.00 s, which has to carry into the minute: 3:26:00. The
    // field seconds keeps the unrounded 10800 + 1500 + 59.999.
    end.moment += std::chrono::milliseconds(3 * 3600000 + 25 * 60000 + 59999);
    const ElapsedTime time = GetElapsedTime(end, start);
    EXPECT_EQ(time.hour * 10000 + time.minute * 100 + time.second, 32600);
    EXPECT_EQ(time.hundredths, 0);
    EXPECT_DOUBLE_EQ(time.seconds, 12359.999);
    EXPECT_DOUBLE_EQ(GetElapsedTime(start, end).seconds, 12359.999);
}

TEST_F(Files, SoundsPlayWhenSwitchedOn)
{
    EXPECT_FALSE(PlaySoundFile("break.wav", Playback::Wait));
    Options().sound = 1;
    EXPECT_FALSE(PlaySoundFile("missing.wav", Playback::Wait));

    // A script named like the player notes its first argument in a file. The old PATH is copied
    // into a string, because setenv may invalidate what getenv returned.
    const std::string player = folder + "/pw-play", played = folder + "/played", path = getenv("PATH");
    std::ofstream(player) << "#!/bin/sh\necho \"$1\" > " << played << "\n";
    std::filesystem::permissions(player, std::filesystem::perms::owner_all);
    setenv("PATH", (folder + ":" + path).c_str(), 1);
    // Wait is essential here: the script must have ended before its note is read.
    EXPECT_TRUE(PlaySoundFile("break.wav", Playback::Wait));
    setenv("PATH", path.c_str(), 1);
    EXPECT_EQ(ReadTextFile(played).value_or(""), Paths().programDir + "bin/break.wav\n");
}
