// The dialogs that design degraders, for the last dipole of the example.

#include "beamline/blocks/block_optic.h"
#include "dialogs/materials/blocks/wedgedlg.h"
#include "dialogs/materials/degrader/curveddlg.h"
#include "dialogs/materials/degrader/curvedwedgedlg.h"
#include "dialogs/materials/degrader/customshapedlg.h"
#include "materialdialogs.h"
#include "platform/files.h"
#include "plots/window/graph.h"
#include "windows/commentsdlg.h"

namespace {

using A = TCurvedWedgeDlg;
using P = TProfileBaseDlg;
using S = TCustomShapeDlg;
constexpr int LastDipole = 2;    // in the list of blocks

// Opens the dialogs that find a wedge angle or shape a degrader, on the working data of one wedge,
// and checks what reaches the wedge, the profile files and the saved document. Open chooses the
// dialog by the profile mode, and Design runs the usual path from target block to current profile.
// File names come from a queue in user and travel through the handlers bound here into Paths, from
// which the dialogs learn the choice.
struct DegraderDialogs : MaterialDialogs {
    DegraderDialogs()
    {
        Wedge().SetTargetBlock(nullptr);    // as in a new wedge
        data.FindUpstreamSlitLimits();
        // As the main window asks for the files.
        for (int id : {19025, 19026, 19037, 19038})
            commands.On(id, [=, this] {
                // An empty name means the user chose nothing: the flag goes false and the previous
                // path stays. Numbers below 19037 belong to the wedge profile, the other two to
                // the custom shape.
                const std::string name = user.OpenName("", "");
                (id < 19037 ? Paths().wedgeProfileChosen : Paths().customShapeChosen) = !name.empty();
                if (!name.empty()) (id < 19037 ? Paths().wedgeProfileFile : Paths().customShapeFile) = name;
            });
    }
    std::unique_ptr<P> Open(WedgeProfile profile)
    {
        // Set before the dialog is built, so that the wedge and the dialog on it agree about the
        // kind of profile.
        Wedge().SetProfileMode(profile);
        if (profile == WedgeProfile::Curved) return std::make_unique<TCurvedDlg>(host, data);
        return std::make_unique<S>(host, data);
    }
    static void Design(P& dialog)
    {
        // Target block and aim are input for Calculate, and MakeCurrent stays grey until a
        // calculation has given a result. No Ok is pressed, so a caller can go on with the open
        // dialog.
        Pick(dialog, P::TargetBlock, LastDipole);
        Pick(dialog, P::ProfileMode, P::Achromatic);
        Press(dialog, P::Calculate);
        Press(dialog, P::MakeCurrent);
    }
    static bool IsGrey(const Dialog& dialog, int id) { return !dialog.Control(id)->isEnabled(); }
    // Looks at the last message alone; a test that cares about the number of messages counts
    // user.heard.
    bool Heard(const std::string& words) { return LastHeard().find(words) != std::string::npos; }

    // Built from the wedge of the present document. A test that opens another document builds it
    // again in place, because dialogs take this same object.
    BLOCK_Wedge_Dlg data{Wedge()};
};

// Walks the angle dialog from no target block to found angles and back to cases where none can be
// found. The buttons that fix an angle have to be grey whenever there is no angle behind them.
TEST_F(DegraderDialogs, OnlyAnAngleThatWasFoundCanBeFixed)
{
    A dialog(host, data);
    EXPECT_TRUE(Heard("Choose the Last block for calculation!"));
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(IsGrey(dialog, A::FixScanned + i));
    Pick(dialog, A::TargetBlock, 0);
    EXPECT_EQ(LastHeard(), "Fault settings! | No setting block");

    Pick(dialog, A::TargetBlock, LastDipole);
    // Scan and formula must agree on both aims. The scan may be off by 0.2 mrad, the formula by
    // about 3%: 0.026 of 0.88 and 0.13 of 4.25.
    const struct { int button; double angle_mrad, within; ProfileAim aim; } cases[] = {
        {A::FixScanned, -0.88, 0.2, ProfileAim::Achromatic},
        {A::FixScanned + 1, -4.25, 0.2, ProfileAim::Monochromatic},
        {A::FixFormula, -0.88, 0.026, ProfileAim::Achromatic},
        {A::FixFormula + 1, -4.25, 0.13, ProfileAim::Monochromatic}};
    for (const auto& c : cases) {
        // A typed angle clears the aim to the third choice. Starting from there, a press that did
        // nothing would show in the angle as well as in the aim.
        Type(dialog, A::WedgeAngle, "7");
        EXPECT_TRUE(dialog.IsChecked(A::Aim + 2));
        Press(dialog, c.button);
        // Read from the wedge without an Ok: fixing an angle writes it at once.
        EXPECT_NEAR(Wedge().GetAngle(), c.angle_mrad, c.within);
        EXPECT_TRUE(Wedge().aim == c.aim && dialog.IsChecked(A::Aim + int(c.aim)));
    }
    Press(dialog, A::PlotScan);
    EXPECT_EQ(dialog.findChildren<QMainWindow*>().size(), 1);

    Press(dialog, A::PlaneY);    // without slits and dispersion
    EXPECT_EQ(dialog.Text(A::LeftSlit) + dialog.Text(A::FormulaAngle) + dialog.Text(A::ScannedAngle), "infinity??????");
    EXPECT_TRUE(Heard("Angle is not calculated!") && IsGrey(dialog, A::FixScanned) && IsGrey(dialog, A::FixFormula));
    // A rigidity that does not fit the fragment. The change of plane makes the dialog calculate
    // again and notice it.
    FindSecondTuned()->SetBrho(2);
    Press(dialog, A::PlaneX);
    EXPECT_TRUE(Heard("The Spectrometer is not set") && IsGrey(dialog, A::PlotScan));
}

// Ions that change their charge in the wedge have another rigidity behind it at the same momentum.
// Thickness and angle must be worked out with that charge, and so come out as they do without the
// change.
TEST_F(DegraderDialogs, AnotherChargeBehindTheWedgeLeavesTheAngleAsItIs)
{
    Options().chargeStatesOn = true;
    Options().FragmentIndivid = 0;    // few ions pick up an electron at this energy
    // Sets Z - Q = 1 for the dipoles behind the wedge. The sections, the charges of the setting
    // fragment and the tuning depend on it and follow in that order.
    for (int dipole : {3, 4}) static_cast<BLOCK_Optic*>(FindBlockOfKind(BlockKind::Dipole, dipole))->SetZmQ(1);
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
    TuneForSettingFragment();
    const std::string before = SavedText();
    {
        TWedgeDlg dialog(host, Wedge());
        Press(dialog, TWedgeDlg::CalculateThickness);
        // The tuning belongs to the 450 mg/cm2 of the wedge, so calculating backwards from the
        // magnets has to return it.
        EXPECT_NEAR(Wedge().GetThickness(), 450, 1);
        Through<A>(dialog, TWedgeDlg::CalculateWedgeAngle, [](A& angle) {
            Pick(angle, A::TargetBlock, LastDipole);
            EXPECT_NEAR(angle.Number(A::ScannedAngle), -0.88, 0.2);
            EXPECT_NEAR(angle.Number(A::FormulaAngle), -0.88, 0.03);
        });
    }
    // Read after the dialog is gone. It was closed without OK, so the calculated thickness must
    // not remain.
    EXPECT_EQ(SavedText(), before);
}

TEST_F(DegraderDialogs, QuitKeepsTheAngleTypedInTheWedgeDialog)
{
    TWedgeDlg dialog(host, Wedge());
    Type(dialog, TWedgeDlg::WedgeAngle, "2.5");
    // Taken after the typing: the 2.5 is in the document before the angle dialog opens, and it is
    // this value, not an older one, that Cancel has to bring back.
    const std::string before = SavedText();
    Through<A>(dialog, TWedgeDlg::CalculateWedgeAngle, [](A& angle) {
        Pick(angle, A::TargetBlock, LastDipole);
        // The scanned angle overwrites the 2.5 and the plane is switched before Cancel, so both
        // have to be undone.
        for (int id : {int(A::FixScanned), int(A::PlaneY), int(A::Cancel)}) Press(angle, id);
    });
    EXPECT_EQ(SavedText(), before);
    EXPECT_EQ(Wedge().GetAngle(), 2.5);
}

TEST_F(DegraderDialogs, NoFoilWithoutAnAngleOrBeyondTheEdgeOfTheWedge)
{
    const auto dialog = Open(WedgeProfile::Curved);
    Pick(*dialog, P::ProfileMode, P::Achromatic);
    Pick(*dialog, P::TargetBlock, LastDipole);
    // The user breaks off the calculation. A half-finished search leaves nothing that could be
    // made current.
    user.escapeAfter = 3;
    Press(*dialog, P::Calculate);
    EXPECT_TRUE(IsGrey(*dialog, P::MakeCurrent));
    Press(*dialog, P::PlaneY);
    Press(*dialog, P::Calculate);
    // In the other plane no angle can be found, so a foil that aims at one cannot be calculated;
    // Calculate is grey until the mode changes to Given, which takes the angle from the cell.
    EXPECT_TRUE(Heard("Angle is not calculated!") && IsGrey(*dialog, P::MakeCurrent) && IsGrey(*dialog, P::Calculate));

    Pick(*dialog, P::ProfileMode, P::Given);
    // 450 mg/cm2 are 1.67 mm of this wedge, and at 20 mrad they are used up 1.67 / 0.02 = 83 mm
    // from the axis. A foil that reaches further has no wedge to follow.
    Type(*dialog, P::WedgeAngle, "20");
    Press(*dialog, P::Calculate);
    EXPECT_TRUE(Heard("Settings are wrong!") && IsGrey(*dialog, P::MakeCurrent));
    Type(*dialog, P::Length, "100");    // ends before the axis
    Press(*dialog, P::Calculate);
    EXPECT_TRUE(Heard("Check cells!"));
}

// The plain wedge gives the reference rate and edge thickness. Curved and custom shapes, kept in
// the document or in a file, must match them when made and after saving and reading back.
TEST_F(DegraderDialogs, AllKindsGiveOneRateAlsoAfterSaving)
{
    const double rate = FreshRate(), edge = Wedge().GetThicknessAt(30);
    for (WedgeProfile profile : {WedgeProfile::Curved, WedgeProfile::Custom})
        for (bool attached : {false, true}) {
            SCOPED_TRACE(testing::Message() << WedgeProfileNames[int(profile)] << (attached ? ", attached" : ""));
            OpenExample();
            // OpenExample has replaced the document, so the working data is built again from the
            // new wedge.
            std::construct_at(&data, Wedge());
            {
                const auto dialog = Open(profile);
                // Attached is chosen before Design, so that MakeCurrent writes the profile to the
                // file named below instead of keeping it in the document.
                if (attached) Press(*dialog, P::Attached);
                user.names = {Paths().degraderDir + "/new.degra"};
                Design(*dialog);
                EXPECT_EQ(dialog->Text(P::Storage), attached ? "new.degra" : "= internal profile =");
                EXPECT_EQ(dialog->Text(P::ProfileMode), "Current profile");
                Press(*dialog, P::Ok);
                user.names.clear();
            }
            EXPECT_NEAR(FreshRate() / rate, 1, 0.02);
            ASSERT_EQ(WriteDocumentFile(folder + "/saved.kpp", FilePart::Document), "");
            OpenSetup(folder + "/saved.kpp");
            EXPECT_NEAR(FreshRate() / rate, 1, 0.02);
            EXPECT_NEAR(Wedge().GetThicknessAt(30) / edge, 1, 0.004);
            EXPECT_NEAR(Wedge().GetSlope(), -0.88, 0.2);

            // The file stays as it was made, and the profile follows the wedge.
            Wedge().SetThicknessParams(900, ThicknessUnit::MgCm2);
            ASSERT_EQ(WriteDocumentFile(folder + "/saved.kpp", FilePart::Document), "");
            OpenSetup(folder + "/saved.kpp");
            // 900 is twice the 450 the profile was made for, so the edge doubles, and the
            // tolerance doubles with it. The stored shape is scaled to the wedge when it is read.
            EXPECT_NEAR(Wedge().GetThicknessAt(30) / edge, 2, 0.008);
        }
}

TEST_F(DegraderDialogs, TheCurrentProfileOutlastsMishapsWithFiles)
{
    const std::string good = folder + "/good.degra", damaged = folder + "/damaged.degra";
    for (WedgeProfile profile : {WedgeProfile::Curved, WedgeProfile::Custom}) {
        const auto dialog = Open(profile);
        // Erase is enabled as long as there is a current profile, which makes it a handy sign of
        // one.
        const auto hasCurrent = [&] { return !IsGrey(*dialog, P::Erase); };
        Design(*dialog);
        Through<TCommentsDlg>(*dialog, P::Comments, [](TCommentsDlg& comments) {
            Type(comments, TCommentsDlg::Comment, "for run 7");
            Press(comments, Dialog::Ok);
        });
        user.names = {good};
        Press(*dialog, P::Save);
        const std::string text = ReadWholeFile(good).value();
        EXPECT_NE(text.find("; for run 7\n"), text.npos);
        EXPECT_NE(text.find("; Mode: Achromatic for Block \"Dipole 4\""), text.npos);
        Press(*dialog, P::See);
        EXPECT_EQ(ReadWholeFile(Paths().degraderDir + "/current_temp"), text);

        // Cutting off the last 100 characters leaves a file with a good beginning. Loading it must
        // give one message and keep the profile that was there.
        WriteWholeFile(damaged, text.substr(0, text.size() - 100));
        user.heard.clear();
        user.names = {damaged};
        Press(*dialog, P::Load);
        EXPECT_TRUE(hasCurrent() && user.heard.size() == 1);

        Press(*dialog, P::Attached);    // and no file is chosen
        EXPECT_TRUE(!hasCurrent() && dialog->Text(P::Storage) == "no attached file!");
        user.names = {folder + "/missing/new.degra"};
        Design(*dialog);
        // The folder does not exist, so the design cannot be stored; a profile that should live in
        // a file does not become current without it.
        EXPECT_TRUE(!hasCurrent() && Heard("SAVE FILE: Can't open"));

        // The three answers to Browse: a good file, a closed file dialog and a damaged file. The
        // last two leave the first in place.
        user.names = {good, "", damaged};
        for (int i = 0; i < 3; ++i) Press(*dialog, P::Browse);
        EXPECT_TRUE(hasCurrent() && dialog->Text(P::Storage) == "good.degra");
        Press(*dialog, P::Ok);
        EXPECT_EQ(profile == WedgeProfile::Curved ? Wedge().GetProfileFileName() : Wedge().GetCustomFileName(), good);

        const auto again = Open(profile);
        // Erase alone acts on the dialog's data; after Ok neither kind of profile is left in the
        // wedge, so the next round starts without one.
        Press(*again, P::Erase);
        Press(*again, P::Ok);
        EXPECT_FALSE(Wedge().HasProfile() || Wedge().HasCustomShape());
    }
}

// The document of somebody else names a file of the user as the home of its profile, whose rows it brings along.
TEST_F(DegraderDialogs, OnlyAFileThatWasReadAsAProfileIsWrittenBack)
{
    const std::string thesis = folder + "/thesis.tex";
    for (const WedgeProfile profile : {WedgeProfile::Curved, WedgeProfile::Custom}) {
        SCOPED_TRACE(WedgeProfileNames[int(profile)]);
        const bool curved = profile == WedgeProfile::Curved;
        OpenExample();
        std::construct_at(&data, Wedge());
        {
            const auto dialog = Open(profile);
            Design(*dialog);
            Press(*dialog, P::Ok);
        }
        std::string document = SavedText();
        const auto replace = [&](const std::string& key, const std::string& value) {
            // The search includes the line break before the key and the blank after it, so a
            // longer key with the same beginning or end does not match; + 2 steps over the break
            // to the start of the line. The key must be present and not on the first line.
            const size_t line = document.find("\r\n" + key + " ") + 2;
            document.replace(line, document.find("\r\n", line) - line, key + " = " + value);
        };
        replace(curved ? "ExternalInternal" : "CustExternalInter", "0");
        replace(curved ? "ProfileFileName" : "CustomFileName", thesis);
        WriteWholeFile(folder + "/foreign.kpp", document);

        for (const bool exists : {true, false}) {
            // The casts give both branches of the conditional the type void, since the calls
            // return different things.
            exists ? void(WriteWholeFile(thesis, "Chapter 1")) : void(std::remove(thesis.c_str()));
            user.heard.clear();
            ASSERT_EQ(ReadDocumentFile(user, *OpenDocument(folder + "/foreign.kpp"), FilePart::Document), 0);
            // Reading succeeds and names the file it could not use as a profile. The rows in the
            // document still serve, so the profile continues as an internal one.
            EXPECT_TRUE(Heard("degrader profile " + thesis));
            RecalculateOptics();
            std::construct_at(&data, Wedge());
            const auto dialog = Open(profile);
            EXPECT_EQ(dialog->Text(P::Storage), "= internal profile =");
            // Confirming a comment changes the profile, which for an attached one would mean
            // writing its file. Here the text must stay as it was, and a file that does not exist
            // must not be created.
            Through<TCommentsDlg>(*dialog, P::Comments, [](TCommentsDlg& comments) {
                Type(comments, TCommentsDlg::Comment, "for run 7");
                Press(comments, Dialog::Ok);
            });
            EXPECT_EQ(ReadWholeFile(thesis).value_or("none"), exists ? "Chapter 1" : "none");
        }
    }
}

TEST_F(DegraderDialogs, APolynomialShapeStartsFromTheWedgeAndTakesTheTypedGrid)
{
    Wedge().polynomial = {{0, -1.2345678e-3, 2e-6}, 2};
    const auto dialog = Open(WedgeProfile::Custom);
    // The cell shows five digits while the wedge has eight. The stored coefficient is checked at
    // the end, to see that an untouched cell is not read back.
    EXPECT_EQ(dialog->Text(S::Coefficient + 1), "-1.2346e-3");
    EXPECT_EQ(dialog->Text(S::FitLeft) + " " + dialog->Text(S::FitRight), "-24 24");
    Pick(*dialog, P::TargetBlock, LastDipole);
    Pick(*dialog, P::ProfileMode, P::Given);
    Type(*dialog, P::Offset, "40");
    Type(*dialog, P::Length, "80");
    Pick(*dialog, S::Order, 3);
    Type(*dialog, S::Coefficient + 4, "1e-9");
    user.answers = {Answer::Yes};    // skip the transports
    Press(*dialog, P::Calculate);
    Press(*dialog, P::MakeCurrent);
    // The linear coefficient is a slope, so -1.2346e-3 reads as -1.2346 mrad.
    EXPECT_EQ(dialog->Text(P::CurrentAngle), "-1.2346");
    Press(*dialog, S::Fit);
    EXPECT_EQ(dialog->Text(S::Coefficient + 4), "1e-9");
    Press(*dialog, P::Ok);
    // The rounded -1.2346e-3 would be off by 3e-8, far outside this tolerance.
    EXPECT_NEAR(Wedge().polynomial.coef[1], -1.2345678e-3, 1e-11);
    EXPECT_EQ(Wedge().customShape->L_mm, 80);
    EXPECT_EQ(Wedge().customShape->X0_mm, 40);
}

TEST_F(DegraderDialogs, AShapeTellsOfTooFewPointsAndOfNegativeThickness)
{
    const auto dialog = Open(WedgeProfile::Custom);
    Pick(*dialog, P::TargetBlock, LastDipole);
    // The shape spans 500 mm to either side of the axis, too coarse at the present point count to
    // leave three usable points.
    Type(*dialog, P::Offset, "500");
    Type(*dialog, P::Length, "1000");
    Press(*dialog, P::Calculate);
    EXPECT_TRUE(Heard("Fewer than three points") && IsGrey(*dialog, P::MakeCurrent) && IsGrey(*dialog, P::PlotProfile));

    Pick(*dialog, P::PointCount, 2);
    Pick(*dialog, P::ProfileMode, P::Monochromatic);    // ends at 390 mm
    Press(*dialog, P::Calculate);
    // At 4.25 mrad the 1.67 mm on the axis run out after about 390 mm, inside the 500 asked for.
    // The shape is then calculated again, as the title of the last progress window shows.
    EXPECT_TRUE(Heard("due to negative thickness"));
    EXPECT_EQ(user.watched.back(), "Custom shape REcalculation");
    Press(*dialog, P::MakeCurrent);
    EXPECT_NEAR(dialog->Number(P::CurrentAngle), -4.25, 0.1);
}

TEST_F(DegraderDialogs, TheShippedSamplesAreThoseOfTheExample)
{
    for (WedgeProfile profile : {WedgeProfile::Curved, WedgeProfile::Custom}) {
        const auto dialog = Open(profile);
        user.names = {ProgramFolder() + "degrader/ca48_achromatic." +
                      (profile == WedgeProfile::Curved ? "degra" : "custom")};
        Press(*dialog, P::Load);
        EXPECT_NEAR(dialog->Number(P::CurrentAngle), -0.88, 0.03);
    }
    // Holds for both rounds: a sample that loads properly gives no message.
    EXPECT_EQ(LastHeard(), "");
}

}  // namespace
