#include "platform/profile.h"

#include "platform/files.h"
#include "testexperiment.h"

using Profile = TestExperiment;

TEST_F(Profile, ReadsWhatPeopleWrite)
{
    const ProfileFile file = ProfileFile::Parse(
        "stray=1\r\n[ Scheme ]\nWidth = 6   ; cells\n;Width=9\nwidth=7\nTitle=\" a = b \"\nempty=\nbad=x6\n"
        "[Evaporation]\nMake a full version of CS file=1\n[scheme]\nHeight=2\n");
    EXPECT_EQ(file.GetNumber("SCHEME", "width"), 6);    // the first of two counts
    EXPECT_EQ(file.GetNumber("Scheme", "Height"), 2);
    EXPECT_EQ(file.Get("Scheme", "Title"), " a = b ");
    EXPECT_EQ(file.Get("Scheme", "empty"), "");
    EXPECT_FALSE(file.GetNumber("Scheme", "bad"));
    EXPECT_FALSE(file.Get("Evaporation", "Width"));
    EXPECT_EQ(file.Get("Evaporation", "make a full version of cs file"), "1");
}

TEST_F(Profile, AWriterChangesOnlyItsKeys)
{
    const std::string path = folder + "/a.kopt";
    ASSERT_TRUE(WriteWholeFile(path, "; mine\n[A]\n  x = 1 ; one\ny=2\n\n[Other]\nkept = as it is\n"));
    ProfileFile file = ProfileFile::Load(path);
    file.Set("a", "Y", "3");
    file.Set("A", "z", " blanks ");
    file.Set("New", "line", "a\nb=c");
    ASSERT_TRUE(file.Save(path));
    EXPECT_EQ(ReadWholeFile(path),
              "; mine\r\n[A]\r\n  x = 1 ; one\r\nY=3\r\nz=\" blanks \"\r\n\r\n[Other]\r\nkept = as it is\r\n\r\n"
              "[New]\r\nline=a b=c\r\n");
    EXPECT_EQ(ReadProfileText("A", "z", "", path), " blanks ");
}

TEST_F(Profile, DefaultsOfMissingKeys)
{
    const std::string path = folder + "/none.ini";
    EXPECT_EQ(ReadProfileDouble("A", "x", 1.23456789012345, path), 1.23456789012345);
    EXPECT_EQ(ReadProfileInt("A", "x", 7, path), 7);
    EXPECT_TRUE(WriteProfileText("A", "x", "2.9", path));
    EXPECT_EQ(ReadProfileInt("A", "x", 7, path), 2);
}
