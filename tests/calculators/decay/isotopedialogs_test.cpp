/*
 * Tests the dialogs that edit the isotope map and the branching ratios. These tables are global
 * and outlive a dialog, so the fixture copies them before a test and puts them back afterwards.
 * Changes to the map are checked in the file on disk, changes to options through Cancel.
 */
#include "calculators/decay/isotopbranchdlg.h"
#include "calculators/decay/isotopexdlg.h"

#include "calculators/calculatorsetup.h"
#include "calculators/decay/alphadecaydlg.h"
#include "nucdata/decay/branching.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/files.h"
#include "windows/lists/listwin.h"

struct IsotopeDialogs : CalculatorSetup {
    ~IsotopeDialogs() override
    {
        // Restored one nucleus at a time from the copy, over the whole range of Z and N.
        for (int Z = 1; Z <= MaxZ; ++Z)
            for (int N = 0; N <= MaxN; ++N) SetIsotopeCode(Celement(Z, N), map.Get(Z, N));
        BranchingRatios() = branches;
    }
    // Reads the file afresh, so the answer does not depend on the map in memory. It is -1 if
    // nothing could be read.
    int GetCodeInFile(int Z, int N) const
    {
        IsotopeMap saved;
        return saved.Read(file) > 0 ? saved.Get(Z, N) : -1;
    }
    // Copies made while the fixture is constructed, before the test body can change the originals.
    const IsotopeMap map = KnownIsotopes();
    const s_me_table branches = BranchingRatios();
    const std::string file = folder + "/bin/table2016.iso";
};

TEST_F(IsotopeDialogs, ChangesOfTheMapAreSavedAtOnceAndOptionsTakenBack)
{
    using D = TIsotopDlg;
    const std::string before = SavedText();
    MakeCurrent("59Co");
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::ElementTitle), "Cobalt");
    EXPECT_EQ(dialog.Text(D::AtomicMass), "58.9332");
    Press(dialog, D::NUp);
    EXPECT_EQ(dialog.Text(D::Mode), "Beta- decay");
    Pick(dialog, D::Mode, IsotopeCode::None);
    Press(dialog, D::ChangeMode);
    EXPECT_EQ(GetCodeInFile(27, 33), IsotopeCode::None);
    EXPECT_EQ(CurrentNucleus().GetName(), "60Co");

    // The search turns the code None of 60Co into Unknown, and the next button turns Unknown back
    // into None. The stable 59Co must keep its code.
    Press(dialog, D::SearchBound);
    EXPECT_EQ(GetCodeInFile(27, 33), IsotopeCode::Unknown);
    EXPECT_EQ(dialog.Text(D::Mode), "Unknown");
    Press(dialog, D::TransformUnknown);
    EXPECT_EQ(GetCodeInFile(27, 33), IsotopeCode::None);
    EXPECT_EQ(GetCodeInFile(27, 32), IsotopeCode::Stable);

    Press(dialog, D::ShowUnbound);
    Type(dialog, D::UnboundThreshold, "e");
    EXPECT_EQ(Options().ShowUnbound, 1);
    EXPECT_EQ(Options().HalflifeThresholdUnbound, 1e-20);
    // Cancel takes back the options but not the map, which was written at each press.
    Press(dialog, D::Cancel);
    EXPECT_EQ(Options().ShowUnbound, 0);
    EXPECT_EQ(Options().HalflifeThresholdUnbound, 1e-9);
    EXPECT_EQ(SavedText(), before);
}

TEST_F(IsotopeDialogs, FailedWritesChangeNothing)
{
    using D = TIsotopDlg;
    // A directory under the temporary name keeps the file from being written there, so saving
    // fails.
    for (const char* name : {"/bin/table2016.iso", "/bin/discovery.iso"})
        std::filesystem::create_directory(TemporaryNameOf(folder + name));
    MakeCurrent("60Co");
    D dialog(host);
    const bool discovered = dialog.IsChecked(D::Discovered);
    Pick(dialog, D::Mode, IsotopeCode::Stable);
    Press(dialog, D::ChangeMode);
    Press(dialog, D::Discovered);
    EXPECT_THAT(user.heard,
                testing::ElementsAre(testing::StartsWith("Cannot write"), testing::StartsWith("Cannot write")));
    // After the failed write the dialog shows the old values again, not the ones picked.
    EXPECT_EQ(dialog.Text(D::Mode), "Beta- decay");
    EXPECT_EQ(dialog.IsChecked(D::Discovered), discovered);
}

TEST_F(IsotopeDialogs, AnalysisAndItsConflicts)
{
    using D = TIsotopExDlg;
    MakeCurrent("57Co");
    TIsotopDlg simple(host);
    Press(simple, D::NUp);
    Press(simple, D::Extended);
    D& dialog = Opened<D>();
    EXPECT_EQ(dialog.GetNucleus().GetName(), "58Co");

    // Makes a conflict on purpose: 60Co is marked stable, though its half-life is 1.66e8 s. The
    // search starts from 58Co and passes 59Co.
    SetIsotopeCode(Celement(27, 33), IsotopeCode::Stable);
    Press(dialog, D::NextConflict);
    EXPECT_EQ(CurrentNucleus().GetName(), "60Co");
    EXPECT_EQ(dialog.Text(D::Predicted), "Beta- decay");
    EXPECT_EQ(dialog.Text(D::Measured), "1.66e+08");
    EXPECT_NEAR(dialog.Number(D::QBetaMinus), 2.823, 0.001);
    EXPECT_TRUE(IsShown(dialog, D::Conflict) && IsShown(dialog, 9141) && IsShown(dialog, 9144));
    // The half-life of 1.66e8 s now lies above the threshold of 1e8 s, so the prediction becomes
    // stable and agrees with the map.
    Type(dialog, D::StableThreshold, "1e8");
    EXPECT_EQ(dialog.Text(D::Predicted), "Stable");
    EXPECT_FALSE(IsShown(dialog, D::Conflict));

    Type(dialog, D::MassNumber, "212");
    Type(dialog, D::Element, "Po");
    NextDialog<TAlphaDecayDlg>([](TAlphaDecayDlg& alpha) {
        Press(alpha, TAlphaDecayDlg::FirstModel + 3);
        Press(alpha, Dialog::Ok);
    });
    Press(dialog, D::AlphaDialog);
    EXPECT_NEAR(dialog.Number(D::AlphaHalfLife), 4.89e-7, 2e-9);
    // The dialogs move the current nucleus; the fragment of the settings must stay as it was.
    EXPECT_EQ(SettingFragment().GetName(), "42S");
}

TEST_F(IsotopeDialogs, Branches)
{
    using D = TIsotopBranchDlg;
    MakeCurrent("212Bi");
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::FirstName) + dialog.Text(D::FirstShare), "Alpha   35.94");
    EXPECT_TRUE(IsGrey(dialog, D::Save));
    // The first share is the rest to 100 and does not go below zero: 170 leaves 0, and 70 leaves
    // 30.
    Type(dialog, D::SecondShare, "170");
    EXPECT_EQ(dialog.Text(D::FirstShare), "0");
    Type(dialog, D::SecondShare, "70");
    Press(dialog, D::Save);
    // Shown in percent but stored as a fraction, by mass number and Z: 30 becomes 0.3.
    EXPECT_EQ(ReadBranchingRatios().GetValue(212, 83), 0.3);
    EXPECT_TRUE(IsGrey(dialog, D::Save));
    Press(dialog, D::ZWallet);
    EXPECT_THAT(Opened<TListWin>().GetLines(), testing::Contains(testing::StartsWith("|212 | Alpha    |  30.00 |")));

    // Z rises while N stays 129, so 212Bi is followed by 213Po. It has a single branch, and the
    // second cell disappears.
    Press(dialog, D::ZUp);
    EXPECT_EQ(dialog.Text(D::FirstShare), "100");
    EXPECT_FALSE(IsShown(dialog, D::SecondShare));
    Press(dialog, D::Ok);
    EXPECT_EQ(CurrentNucleus().GetName(), "213Po");
}
