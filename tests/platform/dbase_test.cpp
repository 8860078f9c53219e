/*
 * Exercises the dBase table code on a small file that is written anew for each test: searching,
 * editing, failed edits, damaged files and the field listing. Records and fields count from 1, and
 * d_find returns 0 when there is no match. Edits work on the current record of an open DBF and
 * reach the disk through d_putrec, d_sorting or d_delrec, which a second DBF opened on the same
 * path confirms.
 */
#include "platform/dbase.h"

#include "platform/files.h"
#include "platform/novalue.h"
#include "testexperiment.h"

#include <fstream>

class DBase : public TestExperiment {
protected:
    DBase()
    {
        file.path = folder + "/small.dbf";
        // The keys are in ascending order, and the star in MASS stands for a missing number, which
        // reads as NoValue.
        d_create(file.path, {{"KEY", 'N', 6}, {"SYMBOL", 'C', 2}, {"MASS", 'C', 14}},
                 {{"1000", "H", "7.28897059"}, {"9010", "F", "*"}, {"82126", "Pb", "-21.748"}});
    }
    DBF file;
};

TEST_F(DBase, FindsRecordsByNumber)
{
    ASSERT_EQ(d_open(file), 0);
    EXPECT_EQ(file.count, 3);
    EXPECT_EQ(file.mode, 2);
    EXPECT_EQ(d_getnum(file, d_find(file, 82126), 3), -21.748);
    EXPECT_EQ(d_getnum(file, d_find(file, 9010), 3), NoValue);
    EXPECT_EQ(d_find(file, 9011), 0);
    // With true, a key that is absent leads to the next higher one: 9011 gives record 3 with
    // 82126. Above the last key there is nothing left, so the result is 0.
    EXPECT_EQ(d_find(file, 9011, true), 3);
    EXPECT_EQ(d_find(file, 82127, true), 0);
    ASSERT_EQ(d_getrec(file, 2), 0);
    EXPECT_EQ(d_getfld(file, 2), "F");
    EXPECT_EQ(d_getfld(file, 4), "");
    EXPECT_NE(d_getrec(file, 4), 0);
    // The failed read of record 4 must not move the current record.
    EXPECT_EQ(file.current, 2);
}

TEST_F(DBase, EditsStayInTheFile)
{
    ASSERT_EQ(d_open(file), 0);

    // A new record, as the dialogs add it.
    ASSERT_EQ(d_addrec(file), 0);
    d_blank(file);
    d_putfld(file, 1, "20028");
    d_putfld(file, 2, "Ca");
    // The field holds 14 characters, so 1 reports the cut and "-44.2247591234" remains.
    EXPECT_EQ(d_putfld(file, 3, "-44.22475912345678"), 1);    // cut to the field
    ASSERT_EQ(d_putrec(file, file.current), 0);
    ASSERT_EQ(d_sorting(file), 0);
    // Sorting puts 20028 between 9010 and 82126, and the current record follows its data to place
    // 3.
    EXPECT_EQ(file.current, 3);
    DBF again;
    again.path = file.path;
    ASSERT_EQ(d_open(again), 0);
    EXPECT_EQ(d_gettext(again, d_find(again, 20028), 3), "-44.2247591234");

    // Removed by a blank key, and directly.
    d_getrec(file, d_find(file, 1000));
    d_putfld(file, 1, "");
    ASSERT_EQ(d_putrec(file, file.current), 0);
    ASSERT_EQ(d_copy(file) | d_sorting(file), 0);
    EXPECT_EQ(d_find(file, 1000), 0);
    d_getrec(file, file.count);
    ASSERT_EQ(d_delrec(file), 0);
    EXPECT_EQ(file.current, 2);
    ASSERT_EQ(d_open(again), 0);
    EXPECT_EQ(again.count, 2);
    EXPECT_EQ(again.keys, (std::vector<int>{9010, 20028}));
}

TEST_F(DBase, AFailedEditLosesNothing)
{
    ASSERT_EQ(d_open(file), 0);
    const std::optional<std::string> before = ReadWholeFile(file.path);
    // A directory under the temporary name keeps the new file from being written, so the edit
    // fails before the old file is touched.
    std::filesystem::create_directory(TemporaryNameOf(file.path));
    EXPECT_EQ(d_delrec(file), -3);
    EXPECT_NE(d_sorting(file), 0);
    EXPECT_EQ(file.count, 3);
    EXPECT_EQ(ReadWholeFile(file.path), before);
    file.mode = 1;
    EXPECT_EQ(d_delrec(file), -1);
    d_close(file);
    EXPECT_EQ(d_delrec(file), -4);
}

TEST_F(DBase, DamagedFiles)
{
    const std::string whole = *ReadWholeFile(file.path);
    for (size_t length = 0; length < whole.size() - 1; ++length) {    // the last byte only marks the end
        // The stream is a temporary and closes at the end of the statement, so the bytes are on
        // disk before d_open reads them.
        std::ofstream(file.path) << whole.substr(0, length);
        EXPECT_NE(d_open(file), 0) << length;
        EXPECT_FALSE(file.isOpen);
    }
    // In the plain dBase layout three fields make a header of 32 + 3 * 32 + 1 = 129 bytes, so
    // every header byte gets damaged once. Opening may succeed or fail, but a record count larger
    // than the file must not get through.
    for (size_t i = 0; i < 130; ++i) {
        std::string damaged = whole;
        damaged[i] = char(0xFF);
        std::ofstream(file.path) << damaged;
        if (d_open(file) == 0) {
            EXPECT_LE(size_t(file.count), whole.size());
        }
    }
    file.path = folder + "/none.dbf";
    EXPECT_EQ(d_open(file), -1);
}

TEST_F(DBase, DescribesItsFields)
{
    ASSERT_EQ(d_open(file), 0);
    ASSERT_EQ(d_stat(file, folder + "/small.lst"), 0);
    EXPECT_NE(ReadWholeFile(folder + "/small.lst")->find("SYMBOL"), std::string::npos);
    EXPECT_LT(d_stat(file, folder + "/none/small.lst"), 0);
}
