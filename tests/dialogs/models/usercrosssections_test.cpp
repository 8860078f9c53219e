/*
 * Tests the dialogs through which users load, type, save and delete their own cross sections, and
 * those for angular distributions and their kinematic plots. The entries go into one shared list,
 * and the rates take them from there once CrossSection_FitFile is on; many tests therefore compare
 * a rate by the model with the rate from the list. File names and answers are queued in the
 * scripted user before the press that asks for them, and its messages are collected for checking.
 * Handlers for dialogs opened by a press are likewise registered beforehand.
 */
#include "dialogs/models/crosssections/csdlg.h"
#include "dialogs/models/crosssections/csfiledlg.h"
#include "dialogs/models/crosssections/difcsfiledlg.h"
#include "dialogs/models/kinematics/fisdlgplotdlg.h"
#include "beamline/blocks/block_compound.h"
#include "beamline/setuprevision.h"
#include "evaporation/abrasionablation.h"
#include "evaporation/fissioncompare.h"
#include "platform/files.h"
#include "platform/text.h"
#include "reactions/epax.h"
#include "reactions/usercs/modelcopy.h"
#include "transport/temporarily.h"
#include "windows/commentsdlg.h"

#include "dialogs/models/plotsetup.h"

namespace {

using F = TCSfileDlg;
using T = TCSDlg;
using Dif = T_DifCSFileDlg;

struct UserCrossSectionDialogs : PlotSetup {
    // Puts the file into the CrossSections folder of the user and returns the full path, ready to
    // be queued as the answer of a file chooser. An existing file of that name is replaced, which
    // the tests on attached files rely on.
    std::string Write(const char* name, const std::string& text)
    {
        const std::string path = Paths().userDir + "CrossSections/" + name;
        EXPECT_TRUE(WriteWholeFile(path, text));
        return path;
    }
    // Browse takes the queued name and Load reads the data; the two are separate steps, and a name
    // that was chosen but not loaded does not change the list.
    void LoadFile(F& dialog, const std::string& path)
    {
        user.names = {path};
        Press(dialog, F::Browse);
        Press(dialog, F::Load);
    }
    CSfile& list = UserCrossSections();
};

TEST_F(UserCrossSectionDialogs, ModelResultsSurviveAFileAndGiveTheSameRate)
{
    Options().crossSectionMethod = AbrasionAblationMethod;
    // Without a run of the model there is nothing to copy, so the button is disabled until Rate()
    // below has made one.
    ClearAblationRuns();
    EXPECT_FALSE(F(host).Control(F::CopyModel)->isEnabled());
    const double byModel = Rate();
    ASSERT_GT(byModel, 0);

    F dialog(host);
    EXPECT_EQ(dialog.Text(F::FileName), "--no file --");
    Press(dialog, F::CopyModel);
    const std::string count = dialog.Text(F::CountOfReaction), path = Paths().userDir + "CrossSections/model.cs";
    // Long enough to show that a comment is not cut on its way through the dialog and the file.
    const std::string comment(5000, 'c');
    user.names = {path};
    NextDialog<TCommentsDlg>([&](TCommentsDlg& comments) {
        comments.SetText(TCommentsDlg::Comment, comment);
        Press(comments, Dialog::Ok);
    });
    Press(dialog, F::SaveAs);
    Press(dialog, F::RemoveAll);
    EXPECT_EQ(dialog.Text(F::CountOfAll), "0");
    LoadFile(dialog, path);
    // Loading the same file twice must not double the entries: the count stays that of the copied
    // model.
    Press(dialog, F::Load);
    EXPECT_EQ(dialog.Text(F::CountOfReaction), count);
    EXPECT_EQ(list.GetFileName(), "model.cs");
    // In the list a comment has its leading "!" and a line end, though it was typed without them.
    EXPECT_EQ(list.GetComment(), "!" + comment + "\r\n");
    Press(dialog, Dialog::Ok);
    EXPECT_TRUE(WasSent(CheckModels));
    EXPECT_EQ(user.heard, std::vector<std::string>());

    Options().crossSectionMethod = EPAX_215;
    // Shows that the other model really gives another rate. Otherwise the agreement that follows
    // could come from the model and not from the file.
    EXPECT_GT(std::abs(Rate() / byModel - 1), 0.01);
    Options().CrossSection_FitFile = 1;
    EXPECT_NEAR(Rate() / byModel, 1, 5e-4);
}

TEST_F(UserCrossSectionDialogs, CopiedResiduesAndFissionFragmentsGiveTheSameRate)
{
    for (const char* example : {"kr86_fusion.kpp", "u238_fission.kpp"}) {
        SCOPED_TRACE(example);
        Open(example);
        const double byModel = FreshRate();
        ASSERT_GT(byModel, 0);
        F dialog(host);
        Press(dialog, F::CopyModel);
        Options().CrossSection_FitFile = 1;
        // The copy is made within the program and does not pass through a file, so the tolerance
        // is much tighter than after saving and loading.
        EXPECT_NEAR(FreshRate() / byModel, 1, 1e-6);
        const int mechanism = Options().mechanism;
        // Doubling the entry must double the rate, which proves that it is the list that is used.
        // The entry belongs to the mechanism of the example, so that one is named on reading and
        // writing.
        list.SetEntry(SettingFragment(), 2 * list.GetCrossSection(SettingFragment(), mechanism), 0, mechanism);
        EXPECT_NEAR(FreshRate() / byModel, 2, 1e-6);
    }
}

TEST_F(UserCrossSectionDialogs, ADocumentKeepsWhatTheAttachedFileLacks)
{
    const Celement sulfur(16, 26);
    const std::string document = folder + "/attached.kpp";
    // Starts each part afresh: a document with one entry, 42S with 1 mb, from a file. Pressing
    // Attached clears AttachedInside, so the list stays in its own file and the document refers to
    // it.
    const auto attach = [&] {
        Reset();
        F dialog(host);
        LoadFile(dialog, Write("attached.cs", "! measured\n16 26 1\n"));
        Press(dialog, F::Attached);
        Press(dialog, Dialog::Ok);
    };
    const auto save = [&] { EXPECT_EQ(WriteDocumentFile(document, FilePart::Document), ""); };

    attach();
    save();
    // The file changes after the document was saved. Opening the document must give the new value
    // 2, not the 1 of the time of saving.
    Write("attached.cs", "! measured\n16 26 2\n");
    OpenSetup(document);
    EXPECT_EQ(list.GetCrossSection(sulfur, 0), 2) << "the list lives in its file";
    EXPECT_EQ(list.GetComment(), "! measured\r\n");

    attach();
    // This change was made after loading and is not in the file, so the document has to carry it.
    list.SetEntry(sulfur, 3, 0, 0);
    save();
    OpenSetup(document);
    EXPECT_EQ(list.GetCrossSection(sulfur, 0), 3);

    attach();
    list.Clear();
    save();
    OpenSetup(document);
    EXPECT_EQ(list.CountEntries(), 0) << "what was removed stays removed";
    EXPECT_EQ(list.GetFileName(), "attached.cs");

    attach();
    // The line in the file names no reaction, so it was loaded for the one set at that time. A
    // later change of mechanism must not move it to another reaction when the document is read
    // again.
    Options().mechanism = Mechanism::TwoBody;
    save();
    OpenSetup(document);
    EXPECT_EQ(list.GetCrossSection(sulfur, 0), 1) << "a line without a reaction keeps the one it was loaded for";

    attach();
    save();
    Write("attached.cs", "16 26 much\n");
    // Read with the scripted user, so that the complaint about the attached file can be checked.
    ReadDocumentFile(user, *OpenDocument(document), FilePart::Document);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("attached.cs, line 1"), std::string::npos);
}

TEST_F(UserCrossSectionDialogs, CopiedFissionYieldsAddUpToTwoFragments)
{
    // One case for each kind of fission model. Each split leaves two fragments, so the copied
    // yields must add up to twice the fission cross section.
    const struct { int mechanism, Z, A; double energy_MeVu; int targetZ, targetA; } cases[] = {
        {Mechanism::FusionFission, 6, 12, 7, 92, 238},    // every fragment is heavier than the beam
        {Mechanism::CoulombFission, 92, 238, 700, 82, 208},
        {Mechanism::AbrasionFissionMiddle, 92, 238, 700, 4, 9}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.mechanism);
        list.Clear();
        SetReaction(c.Z, c.A, c.energy_MeVu, c.targetZ, c.targetA);
        Options().mechanism = c.mechanism;
        // 100Zr is a typical fragment; a zero here means that the model gave no yields, and the
        // copy below would prove nothing.
        ASSERT_GT(CrossSections().CrossSection(40, 100), 0);
        F dialog(host);
        Press(dialog, F::CopyModel);
        double sum = 0;
        for (const Ccross& entry : list.GetEntries()) sum += entry.value;
        EXPECT_NEAR(sum / FissionYieldModels(c.mechanism).yields->GetCrossSection(), 2, 1e-3);
        // The entries must carry the mechanism they were copied from, with none filed under
        // another reaction.
        EXPECT_EQ(list.CountEntries(c.mechanism), list.CountEntries());

        // Flips the lowest bit, which changes the option whatever its value was. Yields calculated
        // before no longer fit it and must not be offered for copying.
        Options().OddEvenCorrections ^= 1;
        EXPECT_FALSE(HasModelResults()) << "the yields are outdated";
    }
}

TEST_F(UserCrossSectionDialogs, NothingIsLeftOutWithoutAWord)
{
    F dialog(host);
    // The good first line is kept and the bad second one is reported with its number; a fault does
    // not discard the whole file.
    LoadFile(dialog, Write("faulty.cs", "16 26 1e-3\n16 27 much\n"));
    EXPECT_EQ(dialog.Text(F::CountOfAll), "1");
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("line 2"), std::string::npos);

    LoadFile(dialog, folder + "/gone.cs");
    EXPECT_EQ(user.heard.back(), "File is absent! | gone.cs");
    EXPECT_EQ(dialog.Text(F::FileName), "--no file --");
    EXPECT_FALSE(dialog.Control(F::Load)->isEnabled());

    std::string full;
    // Line i stands for Z = 1 + i % 100 and N = i / 100, so no pair occurs twice: i = 2514 gives
    // 15 25. A repeated pair would replace an entry and leave room in the list.
    for (int i = 0; i < CSfile::MaxEntries - 1; ++i) full += Format("%d %d 1 R1\n", 1 + i % 100, i / 100);
    LoadFile(dialog, Write("full.cs", full));
    // This nucleus is in the file too, but under R1. The typed value is a further entry, and it is
    // the one that does not fit.
    CurrentNucleus().SetBareZN(15, 25);
    T table(host);
    Type(table, T::CrossSection, "2");
    Press(table, T::InputIntegral);
    EXPECT_EQ(user.heard.back(), "The list is full with 9999 cross sections:\n1 did not fit. | KOVA++ attention");
}

TEST_F(UserCrossSectionDialogs, TheNameIsThatOfTheData)
{
    F dialog(host);
    LoadFile(dialog, Write("first.cs", "! first\n16 26 1\n"));
    user.names = {Write("second.cs", "16 26 2\n")};
    // After Browse the dialog shows the new name as not loaded, while the list keeps the name of
    // the file its data came from, so the two cannot be confused.
    Press(dialog, F::Browse);
    EXPECT_EQ(dialog.Text(F::FileName), "second.cs  (not loaded)");
    EXPECT_EQ(list.GetFileName(), "first.cs");
    Press(dialog, F::Load);
    EXPECT_EQ(dialog.Text(F::FileName), "second.cs");
    EXPECT_EQ(list.GetFileName(), "second.cs");
    // The second file has no comment, and that of the first must not be left behind.
    EXPECT_EQ(list.GetComment(), "");
}

TEST_F(UserCrossSectionDialogs, CancelPutsBackSwitchesAndEntries)
{
    F dialog(host);
    LoadFile(dialog, SourceFolder() + "data/package/CrossSections/se82_be_measured.cs");
    EXPECT_EQ(user.heard, std::vector<std::string>());
    // The first four presses flip switches of the shared list at once, before Ok; the last opens a
    // plot. Cancel therefore has to restore them, and remove the loaded entries as well.
    for (int id : {F::Overwrite, F::Attached, F::ShowInPlots, F::ChiSquare, F::Plot2D}) Press(dialog, id);
    EXPECT_EQ(std::tuple(list.AppendOverwrite, list.AttachedInside, list.ShowCSinPlot, list.Chi2),
              std::tuple(1, 0, 0, 1));
    EXPECT_EQ(WindowsOf<TGraph>(dialog).size(), 1u);
    Press(dialog, Dialog::Cancel);
    EXPECT_EQ(std::tuple(list.AppendOverwrite, list.AttachedInside, list.ShowCSinPlot, list.Chi2),
              std::tuple(0, 1, 1, 0));
    EXPECT_EQ(list.CountEntries(), 0);
    // The list was changed and changed back, so the main window must be told even on Cancel.
    EXPECT_TRUE(WasSent(CheckModels));
}

TEST_F(UserCrossSectionDialogs, ATypedCrossSectionReachesTheRate)
{
    Options().CrossSection_FitFile = 1;
    // Both values are taken while the list is empty, so they are those of the model although user
    // values are switched on.
    const double before = Rate(), model_mb = CrossSections().CrossSection(16, 42);
    CurrentNucleus() = SettingFragment();
    T dialog(host);
    // The cells of the models have consecutive ids, ModelValue plus the number of the method.
    EXPECT_EQ(dialog.Text(T::ModelValue + 2), Format("%.2e", model_mb));
    // Filling the cells of the models must not leave the question about the ablation range
    // switched off.
    EXPECT_EQ(AblationRangeSettings().promptMode, AblationRange::Ask);

    EXPECT_EQ(dialog.Text(T::CrossSection), "absent");
    Press(dialog, T::InputIntegral);
    // With the word "absent" pressed before, these make five refusals: empty, negative,
    // unfinished, and 1e999, which is beyond the range of a double.
    for (const char* text : {"", "-1", "1e", "1e999"}) {
        Type(dialog, T::CrossSection, text);
        Press(dialog, T::InputIntegral);
    }
    EXPECT_EQ(user.heard.size(), 5u);
    EXPECT_EQ(list.CountEntries(), 0);

    Type(dialog, T::CrossSection, "0.5");
    Press(dialog, T::InputIntegral);
    EXPECT_TRUE(WasSent(CheckRates));
    // The rate is proportional to the cross section, so it changes by 0.5 over the model value.
    // The tolerance is scaled by the same ratio to make it relative.
    EXPECT_NEAR(Rate() / before, 0.5 / model_mb, 1e-6 * 0.5 / model_mb);

    Pick(dialog, T::Reaction, Mechanism::TwoBody);
    EXPECT_EQ(dialog.Text(T::CrossSection), "absent");
    // "1" and "0" joined: one entry in the list, none for the reaction chosen here. Looking at
    // another reaction must not change the mechanism of the experiment.
    EXPECT_EQ(dialog.Text(T::CountOfAll) + dialog.Text(T::CountOfReaction), "10");
    EXPECT_EQ(Options().mechanism, Mechanism::Fragmentation);
    // The first press is answered with No and must delete nothing.
    user.answers = {Answer::No, Answer::Yes};
    Press(dialog, T::DeleteAll);
    EXPECT_EQ(list.CountEntries(), 1);
    Press(dialog, T::DeleteAll);
    EXPECT_EQ(list.CountEntries(), 0);
}

// On the way to 42Ar the cells show 42H.
TEST_F(UserCrossSectionDialogs, NoModelRunIsOfferedWhileZIsTyped)
{
    // Puts the settings of the ablation range back at the end of the test, including the handler
    // below, which refers to a local counter.
    const Temporarily<AblationRange> kept(AblationRangeSettings(), {.lastZ = 16, .unattended = true, .question = {}});
    Options().crossSectionMethod = AbrasionAblationMethod;
    ClearAblationRuns();
    ASSERT_GT(Rate(), 0);    // leaves a run down to sulfur
    int questions = 0;
    AblationRangeSettings().unattended = false;
    // Counts the questions and refuses each, so no further run is started.
    AblationRangeSettings().question = [&](User&, const Celement&, AblationRange&) {
        ++questions;
        return AblationRange::Answer::Cancel;
    };
    SetCrossSectionOwner(&user);    // whom it may ask
    CurrentNucleus().SetBareZN(16, 26);
    T dialog(host);
    // Typing passes through Z = 1, where the run down to Z = 16 has no values. Asking there would
    // interrupt the user at the first digit; 18 itself is covered by the run.
    Type(dialog, T::ProtonNumber, "18");
    EXPECT_EQ(questions, 0);
    EXPECT_NE(dialog.Text(T::ModelValue + int(AbrasionAblationMethod)), "---");
    // Z = 15 lies below the end of the run, so now one question is due, again without one for the
    // digit on the way.
    Type(dialog, T::ProtonNumber, "15");
    EXPECT_EQ(questions, 1);
    // The user belongs to this test and ends with it, so the pointer must not stay behind.
    SetCrossSectionOwner(nullptr);
}

TEST_F(UserCrossSectionDialogs, TheTableFollowsAnotherDocument)
{
    T dialog(host);
    Open("kr86_fusion.kpp");
    ++SetupRevision();
    // The table follows the revision while events are processed, not at once. The loop waits until
    // the reaction is no longer number 0, for five seconds at most, so a failure ends in the
    // checks below and not in a hang.
    for (QDeadlineTimer limit(5000); !limit.hasExpired() && dialog.Chosen(T::Reaction) == 0;) qApp->processEvents();
    EXPECT_EQ(dialog.windowTitle(), "Cross sections: Fusion -> Residual");
    EXPECT_TRUE(dialog.Text(T::Collision).starts_with("86Kr"));
}

// A converter that knows its own partners slows the ions in them, not in the target of the experiment.
TEST_F(UserCrossSectionDialogs, TheIonsAreSlowedInTheTargetThatTheReactionNames)
{
    using F = TFisDlgPlotDlg;
    Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
    // The experiment has 50 mg/cm2 of beryllium. For scattering on 12C the material must change
    // while the thickness is kept.
    const struct { Celement hit, residue; const char* target; } cases[] = {
        {{4, 5}, {4, 5}, "9Be (50 mg/cm2)"}, {{6, 6}, {6, 6}, "12C (50 mg/cm2)"}};
    for (const auto& c : cases) {
        const Celement calcium(20, 28);
        Dif dialog(host, ReactionCinematiqueDistribution(20, calcium, c.hit, calcium, c.residue, 0, 0, 0, 0, false));
        user.names = {Write("flat.txt", "20 1\n90 1\n")};
        Press(dialog, Dif::Load);
        NextDialog<F>([&](F& settings) {
            Press(settings, F::FinalFragment);
            Press(settings, F::ThickTarget);
            EXPECT_EQ(Trim(settings.Text(F::TargetText)), c.target);
            Press(settings, F::Ok);
        });
        Press(dialog, Dif::Kinematics2D);
        const std::vector<TGraph*> windows = WindowsOf<TGraph>(dialog);
        ASSERT_EQ(windows.size(), 1u);
        // The symbol has to come right after "Target: ", at position 8; finding it elsewhere in
        // the line would not do.
        EXPECT_EQ(windows[0]->GetPlot().lines[1].find(c.hit.GetSymbol()), strlen("Target: "));
    }
}

// Only fission has systematics. A plot of another reaction must not take them from the next one of a fission.
TEST_F(UserCrossSectionDialogs, APlotOfScatteringLeavesTheExcitationOfFissionAlone)
{
    using F = TFisDlgPlotDlg;
    const Celement calcium(20, 28), beryllium(4, 5);
    // Neither way of leaving the dialog may touch the source of the excitation; the settings are
    // new for each button.
    for (const int button : {Dialog::Cancel, Dialog::Ok}) {
        MonteCarloFissionSettings settings;
        ReactionCinematique scattering(20, calcium, 0, beryllium, 0, calcium, 0, beryllium, 0, false);
        F dialog(host, settings, scattering, {});
        EXPECT_TRUE(dialog.IsChecked(F::FromCalculator));
        Press(dialog, button);
        EXPECT_EQ(settings.excitationSource, 0);
    }
}

TEST_F(UserCrossSectionDialogs, AnAngularDistributionIsKeptUntilItIsCleared)
{
    SetReaction(8, 18, 10, 1, 2);
    Options().mechanism = Mechanism::TwoBody;
    // 19O, reached from 18O on deuterium by the transfer of a neutron.
    CurrentNucleus().SetBareZN(8, 11);
    T table(host);
    NextDialog<Dif>([&](Dif& dialog) {
        EXPECT_EQ(dialog.Text(Dif::FileName), "--- absent ---");
        EXPECT_FALSE(dialog.Control(Dif::DifferentialPlots)->isEnabled());
        user.names = {Write("flat.txt", "! isotropic\n20 1\n90 1\n")};
        Press(dialog, Dif::Load);
        // A flat 1 mb/sr gives 4 * pi = 12.57 mb over the full sphere, although the file covers
        // just 20 to 90 degrees.
        EXPECT_EQ(dialog.Text(Dif::Integral), "12.57");
        // Two rows of data, one line of comment and three lines in all, joined to "213".
        EXPECT_EQ(dialog.Text(Dif::DataRows) + dialog.Text(Dif::CommentLines) + dialog.Text(Dif::AllLines), "213");
        Type(dialog, Dif::Excitation, "1.5");
        Press(dialog, Dif::DifferentialPlots);
        Press(dialog, Dif::KinematicsPlots);
        // Opened by the next press from within this dialog, so its handler is registered here,
        // inside the outer one.
        NextDialog<TFisDlgPlotDlg>([](TFisDlgPlotDlg& settings) { Press(settings, Dialog::Ok); });
        Press(dialog, Dif::Kinematics2D);
        EXPECT_EQ(WindowsOf<TGraph>(dialog).size(), 3u);
        Press(dialog, Dialog::Ok);
    });
    Press(table, T::InputDifferential);
    EXPECT_NEAR(list.GetCrossSectionAt(0), 4 * M_PI, 1e-6);
    EXPECT_EQ(list.GetDifCcross(0)->fragmentExcitation_MeV, 1.5);
    EXPECT_EQ(table.Text(T::DifferentialFile), "flat.txt");
    // While a distribution is attached the integral follows from it, so it cannot be typed.
    EXPECT_FALSE(table.Control(T::InputIntegral)->isEnabled());

    F file(host);
    // Such a file holds one number per nucleus. The angular distribution is lost in it, and the
    // user has to be told.
    user.names = {folder + "/integrals.cs"};
    NextDialog<Dialog>([](Dialog& comments) { Press(comments, Dialog::Ok); });
    Press(file, F::SaveAs);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("only the integrals"), std::string::npos);
    user.heard.clear();

    NextDialog<Dif>([&](Dif& dialog) {
        // Three files that must be refused: one that is absent, one without numbers and one with
        // decimal commas. The names are used up in this order, one for each Load.
        user.names = {folder + "/gone.txt", Write("words.txt", "no numbers here\n"),
                      Write("comma.txt", "20 1\n30,5 2,1\n90 1\n")};
        for (int i = 0; i < 3; ++i) Press(dialog, Dif::Load);
        EXPECT_NE(user.heard.back().find("comma.txt, line 2: \"30,5\" is not a number (write 30.5)."), std::string::npos);
        // The beam brings 18 * 10 = 180 MeV, so an excitation of 500 MeV cannot be reached and the
        // plot is refused. It is set back to 0 before Ok, so that the dialog closes with a
        // possible reaction.
        Type(dialog, Dif::Excitation + 1, "500");
        Press(dialog, Dif::DifferentialPlots);
        EXPECT_EQ(user.heard.size(), 4u) << "three files, and a reaction below its threshold";
        Type(dialog, Dif::Excitation + 1, "0");
        Press(dialog, Dialog::Ok);
    });
    Press(table, T::InputDifferential);
    // The failed loads must leave the first distribution in place.
    EXPECT_NEAR(list.GetCrossSectionAt(0), 4 * M_PI, 1e-6);

    NextDialog<Dif>([&](Dif& dialog) {
        // Clear followed by Ok removes the entry itself, not just its distribution: the list is
        // empty afterwards.
        Press(dialog, Dif::Clear);
        Press(dialog, Dialog::Ok);
    });
    Press(table, T::InputDifferential);
    EXPECT_EQ(list.CountEntries(), 0);
}

}    // namespace
