// The shell as a physicist meets it: through the menu, with a scripted person who answers.

#include "analysis/montecarlo/montecarlodlg.h"
#include "app/appenddlg.h"
#include "app/debuginformation.h"
#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/menu.h"
#include "app/optdlg.h"
#include "app/recentfiles.h"
#include "app/reverseconfiguration.h"
#include "app/transportimport.h"
#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_sol.h"
#include "beamline/blocks/block_wien.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/magnets/brhodlg.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "montecarlo/quantities.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "transport/registry.h"
#include "ui/glyphbutton.h"
#include "windows/choosers/cnsdlg.h"
#include "windows/commentsdlg.h"
#include "windows/panes/mainpanes.h"
#include "windows/panes/showblock.h"
#include "windows/panes/showsetup.h"

#include "drive.h"
#include "examplesetup.h"
#include "programfiles.h"
#include "scripteduser.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// Builds the whole shell in this process, with a scripted user in place of message boxes and file
// dialogs. Setup, options and paths are global, so the constructor points the paths at a temporary
// home and creates a fresh setup before the window is made.
struct Shell : testing::Test {
    Shell()
    {
        for (const char* folder : {"config", "options", "files"}) fs::create_directories(home + folder);
        SetDirectories(Paths(), ProgramFolder(), home);
        CreateDefaultSetup();
        recent.SetSettingsFile(home + "kovapp.ini");
        window = new TMainWindow(frame, user, commands, recent);
        // The frame takes ownership of the window here, which is why the fixture holds a plain
        // pointer and does not delete it.
        frame.setCentralWidget(window);
        window->RefreshAll();
        // Tests look at this mark to see whether a command changed the document, so it has to
        // start clear.
        Experiment().isModified = false;
    }
    // A file that cannot be opened reads as an empty text, so a missing file shows up as a failed
    // comparison.
    static std::string Text(const std::string& file)
    {
        std::ifstream in(file);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    // Goes through the entry of the menu, so a command that is grey at the moment does nothing, as
    // for a user.
    void Choose(int command) { commands.Action(command)->trigger(); }
    // In the dialogs that ask for a nucleus next, one after the other.
    void TypeNuclei(std::vector<std::pair<const char*, const char*>> nuclei)
    {
        // The pairs are mass number and element, as in 42 and S. They are captured by value
        // because the dialog opens only after this function has returned.
        NextDialog<TCNSDlg>([this, nuclei](TCNSDlg& dialog) {
            Type(dialog, TCNSDlg::Element, nuclei[0].second);
            Type(dialog, TCNSDlg::MassNumber, nuclei[0].first);
            // The handler for the next dialog must be in place before Ok, since the command may
            // open that dialog as soon as this one closes. For 40P and 43S, the first dialog types
            // 40P, registers the rest, and the second one types 43S.
            if (nuclei.size() > 1) TypeNuclei({nuclei.begin() + 1, nuclei.end()});
            Press(dialog, Dialog::Ok);
        });
    }

    QTemporaryDir folder;
    const std::string home = folder.path().toStdString() + "/";
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    // Keep the frame behind user and commands: it takes both by reference, and members are
    // destroyed from the last to the first.
    TFrame frame{user, commands};
    TMainWindow* window;
};

constexpr int Open = 24332, Save = 24333, SaveAs = 24334, Tune = 19901, OneNucleus = 18869, Area = 18870, AllNuclei = 18871,
              MakeResults = 24350, LoadOptions = 14260, AppendBlocks = 28332, SaveConfiguration = 19021,
              SaveOptions = 14261, ImportTransport = 30481, Reverse = 30482;

TEST_F(Shell, RayTracingProgramStartsInItsDirectoryWithoutArguments)
{
    // A blank and a semicolon in the path, which would break a command line put together for a
    // shell.
    const std::string folder = Paths().programDir = home + "a program; folder/";
    fs::create_directories(folder);
    Choose(14758);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find(folder), std::string::npos);

    // The script notes the number of its arguments and its directory. It writes to another name
    // and renames, so the loop below cannot find the file half written.
    std::ofstream(folder + "moter") << "#!/bin/sh\necho \"$# $(pwd -P)\" > part && mv part called\n";
    fs::permissions(folder + "moter", fs::perms::owner_all);
    Choose(14758);
    // Up to 30 seconds, in steps of 10 ms.
    for (int i = 0; i < 3000 && !fs::exists(folder + "called"); ++i) usleep(10000);
    EXPECT_EQ(Text(folder + "called"), "0 " + fs::canonical(folder).string() + "\n");
}

TEST_F(Shell, CalculateStopSaveAndReopen)
{
    Choose(Tune);
    TypeNuclei({{"42", "S"}});
    Choose(OneNucleus);
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    const double rate = CalculatedNuclei().rateSum;
    EXPECT_GT(rate, 0);

    TypeNuclei({{"40", "P"}, {"43", "S"}});    // the corners in any order
    Choose(Area);
    const size_t count = CalculatedNuclei().nuclei.size();
    EXPECT_GT(count, 1u);
    // Z and N are sorted separately: 40P has Z 15 and N 25, 43S has Z 16 and N 27. The highest
    // corner gets the larger of both numbers and the lowest the smaller.
    EXPECT_TRUE(Experiment().highest.IsSameNucleus(Celement(16, 27)));
    EXPECT_TRUE(Experiment().lowest.IsSameNucleus(Celement(15, 25)));

    // All nuclei, but the user stops: he is asked, and what was calculated stays.
    user.escapeAfter = 3;
    user.answers = {Answer::Yes};
    Choose(AllNuclei);
    EXPECT_EQ(user.heard.back(), "Do you really want to cancel calculations? | Cancel?");
    EXPECT_GE(CalculatedNuclei().nuclei.size(), count);
    EXPECT_TRUE(Experiment().isModified);

    const std::string file = home + "files/run.kpp";
    user.names = {file};
    Choose(SaveAs);
    EXPECT_EQ(frame.windowTitle().toStdString(), " K O V A ++  [" + file + "]");
    const size_t saved = CalculatedNuclei().nuclei.size();
    const double savedRate = CalculatedNuclei().rateSum;

    // Empties the results, so that whatever is found after opening has come from the file.
    CreateDefaultSetup();
    user.names = {file};
    Choose(Open);
    frame.show();    // neither loading nor painting make results invalid
    QCoreApplication::processEvents();
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), saved);
    // Compared as a ratio, because the text of a file need not carry all digits of the rate.
    EXPECT_NEAR(CalculatedNuclei().rateSum / savedRate, 1, 1e-5);
    EXPECT_EQ(recent.GetFiles()[0], file);

    Choose(MakeResults);
    EXPECT_NE(Text(home + "files/run.res").find("KOVA++ calculations"), std::string::npos);

    std::filesystem::remove(home + "files/run.res");
    std::filesystem::create_directory(home + "files/run.res");    // nothing can be written there
    Choose(MakeResults);
    EXPECT_EQ(user.heard.back(), "Can't open transmission result file! | " + home + "files/run.res");
}

// A magnet behind a wedge that stops the fragment has no rigidity to be set to, whichever it is.
TEST_F(Shell, TuningTellsWhereTheFragmentStops)
{
    Choose(Tune);
    // A quiet tuning first, so that the message further down can come only from the wedge.
    EXPECT_TRUE(user.heard.empty());
    auto* wedge = static_cast<BLOCK_Compound*>(FindBlockOfKind(BlockKind::Wedge, 1));
    ASSERT_TRUE(wedge);
    // 100 g/cm2, far more than the fragment can pass.
    wedge->material.SetThickness(1e5, ThicknessUnit::MgCm2);
    Choose(Tune);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_EQ(user.heard[0], "\"Dipole 3\" Brho=0Tm\nProbably the wedge is too thick | Error!");
}

TEST_F(Shell, DebugInformationIsATable)
{
    Choose(Tune);
    TypeNuclei({{"42", "S"}});
    Choose(OneNucleus);
    std::vector<std::string> rows = MakeDebugInformation();
    // Behind the title all rows must have the width of the first one, or the columns do not line
    // up.
    rows.erase(rows.begin(), rows.begin() + 3);    // title
    for (const std::string& row : rows) EXPECT_EQ(row.size(), rows[0].size()) << row;
    const auto isOfSlits = [](const std::string& row) { return row.find("FP_slits") != row.npos; };
    EXPECT_EQ(std::count_if(rows.begin(), rows.end(), isOfSlits), 1);
}

// Esc in the middle of the charge states of a nucleus: its half sum must not pass for a rate.
TEST_F(Shell, NucleusStoppedHalfWayIsForgottenOrDoneAgain)
{
    Options().chargeStatesOn = 1;
    Choose(Tune);
    Experiment().highest = Experiment().lowest = Celement(16, 26);
    Choose(CalculateAreaAgain);
    // The rate of an undisturbed run, against which both ways of stopping are measured.
    const double rate = CalculatedNuclei().rateSum;
    ASSERT_GT(rate, 0);
    for (Answer answer : {Answer::Yes, Answer::No}) {
        // Without this the result of the earlier run could pass for that of the stopped one.
        commands.Run(ClearRates);
        user.escapeAfter = 4;
        user.answers = {answer};
        Choose(CalculateAreaAgain);
        // Proves that Esc was really pressed during the run. Otherwise the answer No would pass
        // without any stop.
        EXPECT_LE(user.escapeAfter, 0);
        // Yes forgets the nucleus, so the sum is 0. No must end in the full rate, with no charge
        // state missing or counted twice.
        EXPECT_DOUBLE_EQ(CalculatedNuclei().rateSum, answer == Answer::Yes ? 0 : rate);
    }
}

// The files name one mechanism; the results must be of that, and the status bar must tell the same as the options.
TEST_F(Shell, LoadedOptionsAreThoseThatCalculate)
{
    const std::string file = home + "options/residues.kopt";
    Options().mechanism = Mechanism::FusionResidue;
    Options().chargeStatesOn = 1;
    ASSERT_EQ(WriteOptionsFile(file, Sections::All), "");
    // Memory now differs from the file in mechanism and charge states, so the checks can succeed
    // only through loading.
    Options().mechanism = Mechanism::Fragmentation;
    Options().chargeStatesOn = 0;
    Settings().plots.dE = "M2";

    user.names = {file};
    Choose(LoadOptions);
    // Exactly one bit: the mechanism that was on before must not stay on beside the loaded one.
    EXPECT_EQ(Options().MechanismMask, 1 << Mechanism::FusionResidue);
    EXPECT_TRUE(frame.chargeStateBox->isChecked());
    EXPECT_EQ(Settings().plots.dE, "M2") << "the detectors are those of the line";
}

TEST_F(Shell, ASpectrometerUnderTheNameOfADocumentStaysOne)
{
    const std::string shared = home + "files/shared.kpp";
    // Only the configuration goes into this file, although its name ends like that of a document.
    // The energy is changed afterwards to show that opening does not touch the beam.
    ASSERT_EQ(WriteDocumentFile(shared, FilePart::Configuration), "");
    Projectile().energy_MeVu = 99;
    user.names = {shared};
    Choose(Open);
    EXPECT_EQ(user.heard.size(), 1u);
    EXPECT_EQ(Projectile().energy_MeVu, 99);
    EXPECT_EQ(window->GetDocuments().GetDocumentName(), "") << "or Save would write the whole experiment there";
}

TEST_F(Shell, ANewDocumentHasNoTitle)
{
    fs::create_directories(home + "config/ZARL");
    fs::copy(ProgramFolder() + "config/ZARL", home + "config/ZARL", fs::copy_options::overwrite_existing);
    window->LoadFirstFiles();
    EXPECT_EQ(Paths().commentText, "***");
}

TEST_F(Shell, TheGaugeShowsTheWholeRunAndNeverFallsBack)
{
    Options().chargeStatesOn = 1;
    Choose(Tune);
    // Z from 15 to 17 and N from 25 to 27 make nine nuclei, each with charge states. More than
    // nine reports show that the gauge also moves within a nucleus.
    Experiment().highest = Celement(17, 27);
    Experiment().lowest = Celement(15, 25);
    // Drops what the tuning reported, since that run has a gauge of its own.
    user.percents.clear();
    Choose(CalculateAreaAgain);
    ASSERT_GT(user.percents.size(), 9u);
    EXPECT_TRUE(std::is_sorted(user.percents.begin(), user.percents.end()));
    EXPECT_LE(user.percents.back(), 100);
    EXPECT_GT(user.percents.back(), 85);
}

// Ended by force at any moment, the program finds the old or the new document at the next start, and whole settings.
TEST_F(Shell, KilledWhileItSavesLosesNothing)
{
    const std::string file = home + "files/run.kpp", settings = home + "kovapp.ini";
    user.names = {file};
    Choose(SaveAs);
    auto content = [&] { return Text(file).substr(Text(file).find("[general]")); };    // behind the date
    const std::string before = content();
    // There must be an old settings file before the first kill, or there would be nothing whole to
    // find after an early one.
    WriteAppIni();
    // Uneven delays, so that the kills fall into different moments of saving.
    for (int delay_ms : {1, 4, 9, 16, 25}) {
        const pid_t child = fork();
        if (child == 0) {
            // Ends the child by itself after 20 seconds if the parent should fail before killing
            // it.
            alarm(20);
            for (int i = 0;; ++i) {
                // Comments of 1 to 60 letters give files of different length, so a mixture of an
                // old and a new one would not read as a whole document.
                Paths().commentText = std::string(1 + i % 60, 'x');
                window->GetDocuments().CmFileSave();
                recent.AddFile(file);
                WriteAppIni();
            }
        }
        usleep(1000 * delay_ms);
        kill(child, SIGKILL);
        // The files may be looked at only when the child is gone for certain.
        waitpid(child, nullptr, 0);

        EXPECT_TRUE(window->GetDocuments().LoadDocument(file));
        EXPECT_EQ(recent.GetFiles()[0], file);
        EXPECT_NE(Text(settings).find("[Version]"), std::string::npos);
    }
    // With the first comment back, saving must give the first text again. Anything the broken
    // saves left in the setup would show here.
    Paths().commentText = "***";
    Choose(Save);
    EXPECT_TRUE(content() == before);
}

TEST_F(Shell, FailedOpenOrSaveLeavesAllAsItWas)
{
    const std::string good = home + "files/good.kpp", foreign = home + "files/letter.txt";
    user.names = {good};
    Choose(SaveAs);
    const std::string before = Text(good), letter = "Dear colleague,\nplease find the beam.\n";
    std::ofstream(foreign) << letter;

    // An energy unlike that in the file: it tells below whether the refused file, or the good one,
    // was read into the setup.
    Projectile().energy_MeVu = 99;
    user.names = {foreign};
    Choose(Open);
    EXPECT_EQ(user.heard.back(), foreign + " | This is not Kova's file!");
    EXPECT_EQ(Projectile().energy_MeVu, 99);
    EXPECT_EQ(window->GetDocuments().GetDocumentName(), good);

    user.names = {home + "no/such/folder/x.kpp"};
    // Set by hand, since a save that failed must not clear the mark. The name and the files on
    // disk must stay as well.
    Experiment().isModified = true;
    Choose(SaveAs);
    EXPECT_TRUE(Experiment().isModified);
    EXPECT_EQ(window->GetDocuments().GetDocumentName(), good);
    EXPECT_EQ(Text(good), before);
    EXPECT_EQ(Text(foreign), letter);
}

TEST_F(Shell, ClassicDocumentsAreNeverOverwritten)
{
    const std::string classic = home + "files/old.kiz", text = "Version 5.4.3\n[general]\nProjectile = 40Ar18+\nEnergy = 100\n";
    std::ofstream(classic) << text;
    // One name for the file dialog of Open and one for that of Save: old.kiz is read, old.kpp is
    // written.
    user.names = {classic, classic.substr(0, classic.size() - 3) + "kpp"};
    Choose(Open);
    EXPECT_EQ(user.heard.back(), "Do you want to convert the\nfile into KOVA++ format ??? | This is \"classic\" KOVA file");
    EXPECT_EQ(Projectile().GetZ(), 18);
    Choose(Save);
    EXPECT_EQ(Text(classic), text);
    // The first 14 characters are just the version line, which shows that the new file is in the
    // present format.
    EXPECT_EQ(Text(home + "files/old.kpp").substr(0, 14), "Version 10.0.6");

    Experiment().configurationName = "old.kcf";
    Experiment().optionsName = "old.opt";
    for (auto [command, name] : {std::pair(SaveConfiguration, "config/old.kcn"), {SaveOptions, "options/old.kopt"}}) {
        // Stands in for the dialog that edits the comment, and returns true to go on with saving.
        window->GetDocuments().editComment = [] { return true; };
        Choose(command);
        // The names above carry the old endings. The file dialog must propose the same name with
        // the new ending, in the folder of its kind.
        EXPECT_TRUE(user.asked.back().ends_with("| " + home + name)) << user.asked.back();
    }
}

TEST_F(Shell, ClosingAsksToSaveUntilTheAnswerIsClear)
{
    Experiment().isModified = true;
    user.answers = {Answer::Yes, Answer::Cancel};    // the file dialog is cancelled, so the question comes again
    // The second question is answered with Cancel, so the window must stay.
    EXPECT_FALSE(window->MayClose());
    EXPECT_EQ(user.heard.size(), 2u);
    user.answers = {Answer::No};
    EXPECT_TRUE(window->MayClose());
}

TEST_F(Shell, OtherSetupsComeInAfterAQuestion)
{
    const std::string deck = home + "files/for001.dat", line = home + "config/line.kcn";
    // A small deck: a title, the start indicator 0, a beam of 1.2 GeV/c and a drift of 1.5 m.
    std::ofstream(deck) << "a test line\n0\n1. 0.1 5. 0.2 6. 0. 0.5 1.2 /BEAM/;\n3. 1.5;\n";
    window->GetDocuments().editComment = [] { return true; };
    user.names = {line};
    Choose(SaveConfiguration);

    const int blocks = CountBlocks();
    Experiment().isModified = true;
    user.names = {deck};
    user.answers = {Answer::Cancel};
    // Both commands would replace the line, so both must leave it alone while the user does not
    // agree to lose his changes.
    Choose(ImportTransport);
    Choose(Reverse);
    EXPECT_EQ(CountBlocks(), blocks);

    // Blocks of another file join the line, whose comment stays.
    Paths().commentText = "my line";
    NextDialog<TAppendDlg>([](TAppendDlg& dialog) {
        // Takes the tick from the first block offered, so one block fewer joins the line.
        static_cast<QListWidget*>(dialog.Control(TAppendDlg::Wanted))->item(0)->setCheckState(Qt::Unchecked);
        Press(dialog, Dialog::Ok);
    });
    user.names = {line};
    Choose(AppendBlocks);
    EXPECT_EQ(CountBlocks(), 2 * blocks - 3);    // all but target, stripper and the one left out
    EXPECT_EQ(Paths().commentText, "my line");

    user.names = {deck};
    user.answers = {Answer::No};
    Choose(ImportTransport);
    EXPECT_EQ(CountBlocks(), 4);    // target, stripper, the magnet of the beam, the drift
    Choose(Tune);
    EXPECT_NEAR(FindFirstTuned()->GetBrho(), 1.2e9 / 299792458, 1e-3);    // p / e of 1.2 GeV/c
    EXPECT_EQ(frame.windowTitle().toStdString(), " K O V A ++   [Noname]");
    // What was imported exists in no document yet, so closing has to ask.
    EXPECT_TRUE(Experiment().isModified);
}

// The setting fragment flies home: it gains in the wedge what it lost there, and the magnets fit when tuned anew.
TEST_F(Shell, AReversedLineTransmits)
{
    static_cast<BLOCK_Compound*>(FindBlockOfKind(BlockKind::Wedge, 1))->material.SetThicknessValue(200);
    window->RefreshAll();
    Choose(Tune);
    const double before = FindFirstTuned()->GetBrho(), behind = FindLastOptical()->GetBrho();
    // The wedge must cost the fragment enough for the two settings to differ. If they were equal,
    // the swap checked below would prove nothing.
    ASSERT_LT(behind, 0.999 * before);

    user.answers = {Answer::No};
    Choose(Reverse);
    // The reversed line is offered under a name of its own, so the document it came from is not
    // the one proposed.
    EXPECT_NE(user.asked.back().find("| " + home + "files/_Kreverse.kpp"), std::string::npos) << user.asked.back();
    Choose(Tune);
    // The first magnet of the reversed line gets the rigidity the fragment had behind the wedge,
    // and the last one that from before it.
    EXPECT_NEAR(FindFirstTuned()->GetBrho(), behind, 1e-4);
    EXPECT_NEAR(FindLastOptical()->GetBrho(), before, 1e-3);
    Experiment().highest = Experiment().lowest = SettingFragment();
    Choose(CalculateAreaAgain);
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    EXPECT_NEAR(CalculatedNuclei().nuclei[0].Get(ColTotalTransmission), 1, 1e-3);
    // Turned blocks must not create particles: a transmission above 1 would be a mistake in the
    // sums.
    EXPECT_LE(CalculatedNuclei().nuclei[0].Get(ColTotalTransmission), 1);

    // The same name twice, once for saving and once for opening.
    user.names = {home + "files/home.kpp", home + "files/home.kpp"};
    Choose(SaveAs);
    Choose(Open);
    // A wedge that gives energy back is kept as one of negative thickness, and the sign has to
    // survive the file.
    EXPECT_EQ(static_cast<BLOCK_Compound*>(FindBlockOfKind(BlockKind::Wedge, 1))->material.GetThickness(), -200);
}

// On the way back an achromatic wedge is achromatic too.
TEST_F(Shell, AReversedWedgeKeepsTheFocus)
{
    for (const ReverseKind kind : {ReverseKind::GoForward, ReverseKind::GoBackwards}) {
        OpenExample();
        BeamEmittance()[5] = 0.2;
        FindLastOptical()->planes[0].slits.SetUsed(false);    // on the way back they would select the momentum
        ASSERT_EQ(ReverseConfiguration(kind), "");
        window->RefreshAll();
        Choose(Tune);
        Ccalc record(SettingFragment());
        EXPECT_GT(TransmitNucleus(record, {.store = true}), 0.9) << int(kind);
        // The spot stays narrow although the beam has a spread. With a wrong profile of the turned
        // wedge, rays of different momentum would arrive side by side and widen it.
        EXPECT_LT(FindLastOptical()->planes[0].positionIn.GetSigma(), 1.5) << int(kind);
    }
}

// Without straggling nothing is forgotten: a ray that is sent back from the end leaves as it once left the target.
TEST_F(Shell, AReversedLineLeadsARayBackToItsStart)
{
    for (const ReverseKind kind : {ReverseKind::GoForward, ReverseKind::GoBackwards}) {
        OpenExample();
        // All that depends on chance or removes particles is switched off, so that the way of the
        // ray can be followed back exactly.
        Options().strag_ang = Options().strag_ene = Options().defect = Options().loss_reaction = 0;
        for (BLOCK* block : ListRayBlocks()) block->planes[0].slits.SetUsed(false);
        OPTICAL_MATRIX& first = static_cast<BLOCK_Optic*>(FindBlockOfKind(BlockKind::Dipole, 1))->matrix;
        // The product of -1.25 and -0.8 is 1, and the other terms make the map unsymmetric, so
        // that a wrong order or sign on the way back shows.
        first(0, 0) = -1.25, first(1, 1) = -0.8, first(0, 1) = 0.4, first(1, 5) = 2;
        // The matrix was written directly into the block, so the optics of the line must be
        // calculated again before a ray is sent.
        RecalculateOptics();
        const auto send = [](const Ray& ray) {
            Paths().monteCarloInputRaysFile = "one.inrays";
            // The ray goes in through a file of input rays, one line with nucleus and charge
            // first. The zeros between the values leave them without spread.
            WriteWholeFile(GetInputRaysPath(), Format("16 26 16 %.9g 0 %.9g 0 %.9g 0 %.9g 0 %.9g 0\n", ray.x_mm,
                                                      ray.a_mrad, ray.y_mm, ray.b_mrad, ray.energy_MeVu));
            BLOCK* const end = FindLastOptical();
            MC_TransPlot record(Ccalc(16, 26), 0, {0, end, end, end}, {0, end, end, end}, nullptr, true);
            record.Prepare();
            double x, y;
            EXPECT_EQ(record.TransportRay(x, y), RayCode::Arrived);
            // The index can be negative when nothing was reached. The first ray is taken then, so
            // that the function returns and the failed check above is what gets reported.
            return record.GetRay(std::max(record.GetLastReached(), 0));
        };
        const auto turned = [&](Ray ray) {
            // Seen by somebody who has turned round, x changes its sign and y does not. The slope
            // in x keeps its sign, since both x and the direction of flight are reversed, while
            // the slope in y changes. Going backwards keeps the axes, so nothing changes.
            if (kind == ReverseKind::GoForward) ray.x_mm *= -1, ray.b_mrad *= -1;
            return ray;
        };
        // No coordinate is zero, so a wrong sign in one of them cannot hide.
        const Ray start{1, -3, 0.5, 8, 115.3}, arrived = send(start);
        ASSERT_EQ(ReverseConfiguration(kind), "");
        window->RefreshAll();
        Choose(Tune);
        // Turns the ray at the end, sends it through the reversed line, and turns the result back
        // into the axes of the start.
        const Ray back = turned(send(turned(arrived)));
        EXPECT_NEAR(back.energy_MeVu, start.energy_MeVu, 0.001);
        EXPECT_NEAR(back.x_mm, start.x_mm, 0.05);
        EXPECT_NEAR(back.y_mm, start.y_mm, 0.05);
        EXPECT_NEAR(back.a_mrad, start.a_mrad, 0.001);
        EXPECT_NEAR(back.b_mrad, start.b_mrad, 0.001);
    }
}

TEST_F(Shell, IntegratorsShowTheirTestEquations)
{
    for (auto [command, line] : {std::pair(14254, "TEST06"), {14255, "htry"}, {14256, "htry"}}) {
        // These commands print to the standard output, which is caught here and searched for a
        // word of each table.
        testing::internal::CaptureStdout();
        commands.Run(command);
        EXPECT_NE(testing::internal::GetCapturedStdout().find(line), std::string::npos) << command;
    }
}

TEST_F(Shell, BlockMenusFollowTheLineAndSwitchesRestore)
{
    const int points = Options().NP;
    // Two clicks switch the charge states on and off again. The number of points changes with them
    // and must come back to where it was.
    for (int i = 0; i < 2; ++i) frame.chargeStateBox->click();
    EXPECT_EQ(Options().NP, points);
    EXPECT_EQ(Options().chargeStatesOn, 0);

    Options().mechanism = Mechanism::FusionResidue;
    commands.Run(RefreshMechanism);
    EXPECT_EQ(commands.Action(18021)->text(), "Evaporation options");
    Options().mechanism = Mechanism::Isol;
    commands.Refresh();
    EXPECT_FALSE(commands.Action(28847)->isEnabled());
}

TEST_F(Shell, CommandsAreGreyWhileTheyHaveNothingToWorkOn)
{
    // Refreshes everything and returns those of ten commands that can be chosen. The setups below
    // build on each other: the line is deleted while the mechanism is still Isol.
    const auto allowed = [&] {
        commands.Run(RefreshAll);
        std::set<int> found;
        for (int id : {18843, 18844, 18847, 28847, 18883, 18884, 19976, 18858, 18874, 21482})
            if (commands.Action(id)->isEnabled()) found.insert(id);
        return found;
    };
    EXPECT_EQ(allowed(), (std::set{18843, 18844, 18847, 28847, 18883, 18884, 19976}));
    Options().mechanism = Mechanism::Isol;
    EXPECT_EQ(allowed(), std::set{18883});
    Blocks().DeleteSpectrometer();
    Options().CrossSection_FitFile = 1;
    EXPECT_EQ(allowed(), std::set{18858});
    OpenExample("ca48_wedge_production.kpp");
    EXPECT_TRUE(allowed().contains(18874));
}

TEST_F(Shell, MonteCarloMenuComesBackWhenItsDialogCloses)
{
    QMenu* menu = GroupMenu(*frame.menuBar(), MonteCarloGroup);
    menu->actions().last()->trigger();
    // The dialog does not block, so the call has returned while it is open, and it is found among
    // the children of the window.
    auto* dialog = dynamic_cast<TCN_MC_Dlg*>(window->findChild<QDialog*>());
    ASSERT_TRUE(dialog);
    // The entry is grey while its dialog is open, so there cannot be a second one.
    EXPECT_FALSE(menu->actions().last()->isEnabled());
    Press(*dialog, TCN_MC_Dlg::GateSwitch);
    EXPECT_TRUE(Experiment().isModified);    // the document keeps the gates

    Choose(Tune);    // makes the menus anew
    // The new menus must keep what the open dialog had switched off.
    EXPECT_FALSE(commands.Action(Open)->isEnabled());
    Press(*dialog, Dialog::Cancel);
    EXPECT_TRUE(menu->actions().last()->isEnabled());
    EXPECT_TRUE(menu->menuAction()->isEnabled());
    EXPECT_TRUE(commands.Action(Open)->isEnabled());
}

TEST_F(Shell, ProductsOfAWedgeReachUpToTheNewBeam)
{
    NextDialog<TBeamDlg>([](TBeamDlg& dialog) {
        Type(dialog, TCNSDlg::Element, "Kr");
        Type(dialog, TCNSDlg::MassNumber, "86");
        Press(dialog, Dialog::Ok);
    });
    Choose(18842);
    // The new beam has Z 36 and N 50. Z 32 and N 48 lie below that, so the list of products has to
    // include them.
    EXPECT_TRUE(Settings().secTarget.daughters.Contains(32, 48));
}

// 42S is made 10 MeV heavier in the user's table. The document chooses that table, and knows nothing of preferences.
TEST_F(Shell, AStartWithADocumentHasTheUsersMassesAndPreferences)
{
    const double evaluated_MeV = Masses().Lookup(42, 16);
    fs::create_directories(Paths().userBinDir);
    // The line holds Z 16 and N 26 in one number, 16026, and then the value, while Lookup takes
    // the mass number and Z.
    std::ofstream(Masses().GetUserFile()) << "16026 " << evaluated_MeV + 10 << "\n";
    Masses().SetMethod(0, 1, 2);
    Masses().ApplyMethod();
    user.names = {home + "files/run.kpp"};
    Choose(SaveAs);
    // Two preferences that differ from the document saved just before. They go only into the
    // options file.
    Options().display2 = 2;
    Options().NPsimple = 128;
    ASSERT_EQ(WriteOptionsFile(Paths().optionsFile, Sections::All), "");

    // Forgets everything in memory, so that LoadFirstFiles has to bring it back as after a start
    // with a file on the command line.
    CreateDefaultSetup();
    Paths().startMode = StartMode::Document;
    Paths().commandLineFile = home + "files/run.kpp";
    window->LoadFirstFiles();
    EXPECT_EQ(user.heard, std::vector<std::string>());
    EXPECT_NEAR(Masses().Lookup(42, 16), evaluated_MeV + 10, 1e-3);
    // 128 stands in the options file alone, so the preferences were read although a document was
    // named.
    EXPECT_EQ(Options().NP, 128);
    EXPECT_FALSE(Experiment().isModified);
    EXPECT_EQ(FreeGlobalSetup(), "");
    // Ending must leave the preference in its file and not put the value of the document in its
    // place.
    EXPECT_NE(Text(home + "options/" + Paths().optionsFile).find("display2=2"), std::string::npos);

    // Start mode and mass tables are global. Left as they are, later tests would calculate with
    // the heavier 42S.
    Paths().startMode = StartMode::Plain;
    Masses().ReadNuclideDatabase();
    CreateDefaultSetup();
}

TEST_F(Shell, ADocumentGivesItsRateWhateverWasOpenBefore)
{
    const auto rate = [&](const std::string& example) {
        EXPECT_TRUE(window->GetDocuments().LoadDocument(SourceFolder() + "examples/" + example + ".kpp"));
        // Loads an example, calculates its setting fragment alone and returns the rate, so that
        // one number stands for the state of the whole setup.
        Choose(18875);
        CurrentNucleus().Assign(SettingFragment());
        commands.Run(CalculateNucleus);
        return CalculatedNuclei().rateSum;
    };
    const double alone = rate("ca48_wedge");
    EXPECT_GT(alone, 0);
    for (const char* other : {"li7_two_body", "pb208_charges", "ca48_wedge_production"}) {
        EXPECT_GT(rate(other), 0) << other;
        // Equal to the last digits. Any switch or table that another example leaves behind would
        // change the rate of the first one.
        EXPECT_DOUBLE_EQ(rate("ca48_wedge"), alone) << other;
    }
}

TEST_F(Shell, StoredNucleiOfALineWithASecondTargetAreOfferedForCalculation)
{
    DocumentCommands& documents = window->GetDocuments();
    ASSERT_TRUE(documents.LoadDocument(SourceFolder() + "examples/ca48_wedge_production.kpp"));
    CurrentNucleus().Assign(SettingFragment());
    commands.Run(CalculateNucleus);
    ASSERT_EQ(CalculatedNuclei().nuclei.size(), 1u) << "a parent, and no product of the wedge";
    const std::string file = home + "files/parents.kpp";
    user.names = {file};
    Choose(SaveAs);
    // Drops the messages of loading and saving, so that the only one left is the question about
    // the stored nuclei.
    user.heard.clear();
    user.answers = {Answer::Yes};
    ASSERT_TRUE(documents.LoadDocument(file));
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("Clear all calculations???"), std::string::npos);
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
}

// A residue has at most the velocity of the centre of mass, and loses some of it in target and gas.
TEST_F(Shell, AFusionResidueFliesHomeAsABeamOfItsOwnEnergy)
{
    for (const bool dipoleBehind : {false, true}) {
        OpenExample("ar40_gasfilled.kpp");
        EnsureMainMechanismEnabled();
        if (dipoleBehind) {
            CreateBlock(BlockKind::Dipole);
            window->RefreshAll();
            Choose(Tune);
        }
        // Beam and target together have 204 nucleons, 40 of them from the beam. The centre of mass
        // has 40/204 of the velocity, and the energy per nucleon goes with its square, about 0.038
        // of that of the beam.
        const double centreOfMass_MeVu = Projectile().energy_MeVu * std::pow(40.0 / 204, 2);
        ASSERT_EQ(ReverseConfiguration(ReverseKind::GoForward), "");
        EXPECT_EQ(Options().MechanismMask, 1);
        EXPECT_LT(Projectile().energy_MeVu, centreOfMass_MeVu);
        // The lower limit catches an energy that was lost on the way, such as zero for a residue
        // thought to be stopped.
        EXPECT_GT(Projectile().energy_MeVu, 0.5 * centreOfMass_MeVu);
    }
}

TEST_F(Shell, ALongCommentIsShownWholeAndStaysOneLine)
{
    std::string sentences;
    // Ten sentences of 23 characters, 230 in all, too long for a single short line.
    for (int i = 0; i < 10; ++i) sentences += "Look at the two peaks. ";
    Paths().commentText = sentences;
    NextDialog<TCommentsDlg>([](TCommentsDlg& dialog) {
        auto* cell = static_cast<QPlainTextEdit*>(dialog.Control(TCommentsDlg::Comment));
        // A scroll bar with a maximum of 0 has nothing to scroll, so the whole comment is in view.
        EXPECT_EQ(cell->verticalScrollBar()->maximum() + cell->horizontalScrollBar()->maximum(), 0);
        // The line break in the pasted text has to become a blank, and Return has to close the
        // dialog instead of starting a new line.
        cell->insertPlainText("Pasted\ntext");
        SendKey(cell, Qt::Key_Return);
    });
    Choose(24342);
    EXPECT_EQ(Paths().commentText, sentences + "Pasted text");
    EXPECT_TRUE(Experiment().isModified);
}

TEST_F(Shell, F1InADialogOpensItsPage)
{
    NextDialog<TOptDlg>([](TOptDlg& dialog) {
        SendKey(dialog.Control(TOptDlg::Threshold), Qt::Key_F1);
        Press(dialog, Dialog::Cancel);
    });
    Choose(18018);
    EXPECT_EQ(user.pages, std::vector{HelpTopic(18018)});

    // Without a button for it the command that opened the dialog leads there.
    constexpr int Target = 18843;
    NextDialog<Dialog>([](Dialog& dialog) { SendKey(dialog.Control(Dialog::Ok), Qt::Key_F1); });
    Choose(Target);
    EXPECT_EQ(user.pages.back(), HelpTopic(Target));
    // Commands can share a page: this one has the number 18843 and is described on page 18844.
    EXPECT_EQ(HelpTopic(Target), ManualPage("help/18844.html"));
}

// ---------------------------------------------------------------- recent files, names, import, reversal

TEST_F(Shell, ABlockChangedFromItsPaneMakesStoredRatesInvalid)
{
    Choose(Tune);
    TypeNuclei({{"42", "S"}});
    Choose(OneNucleus);
    BLOCK* dipole = FindBlockOfKind(BlockKind::Dipole, 2);
    TShowSetup& setup = window->GetPanes().GetSetup();
    // Opens the dialog from the pane of the dipole, types 3.5, leaves by the given button and
    // returns the value the pane shows then. The pane is looked up again at the end, because the
    // change may have made the panes anew.
    auto edit = [&](int button) {
        setup.FindPane(*dipole)->button->click();
        RunLater(window, [=] {    // as the dialog does
            NextDialog<TBrhoDlg>([=](TBrhoDlg& dialog) {
                Press(dialog, TBrhoDlg::Selector);
                Type(dialog, TBrhoDlg::Value, "3.5");
                Press(dialog, button);
            });
        });
        // The click only queues the work, so the event loop has to turn a few times before the
        // dialog has come and gone.
        for (int i = 0; i < 3; ++i) QCoreApplication::processEvents();
        return setup.FindPane(*dipole)->GetSummary().lines.back().value;
    };
    EXPECT_NE(edit(Dialog::Cancel), "3.5");
    // A cancelled change must not cost the user his results. Only Ok below empties them.
    EXPECT_EQ(CalculatedNuclei().nuclei.size(), 1u);
    EXPECT_EQ(edit(Dialog::Ok), "3.5");
    EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
}

TEST(RecentFiles, NewestFirstWithoutRegardToCase)
{
    QTemporaryDir folder;
    const std::string settings = folder.filePath("recent.ini").toStdString();
    // The file starts with a section of something else, as the real settings file does.
    std::ofstream(settings) << "[Display]\nsound=1\n";
    TMyRecentFiles recent;
    recent.SetSettingsFile(settings);
    for (int i = 0; i < 11; ++i) recent.AddFile("/d/" + std::to_string(i) + ".kpp");
    EXPECT_EQ(recent.GetFiles().front(), "/d/10.kpp");
    EXPECT_EQ(recent.GetFiles().back(), "/d/1.kpp");    // the eleventh pushed the oldest out
    // The same file as /d/8.kpp but for case, so it moves to the front in its new spelling and its
    // old entry goes. The order is then 8, 10, 9, 7, without a second 8.
    recent.AddFile("/D/8.KPP");
    EXPECT_EQ(recent.GetFiles()[0], "/D/8.KPP");
    EXPECT_EQ(recent.GetFiles()[2], "/d/9.kpp");
    EXPECT_EQ(recent.GetFiles()[3], "/d/7.kpp");

    Commands commands;
    QMenu menu;
    menu.addAction(commands.Action(TMyRecentFiles::ExitCommand, "E&xit"));
    for (int i = 0; i < 2; ++i) recent.FillMenu(menu, commands);    // twice leaves no doubles
    // Ten files, a separator and Exit.
    ASSERT_EQ(menu.actions().size(), 12);
    EXPECT_EQ(menu.actions()[0]->text(), "&1 /D/8.KPP");
    EXPECT_TRUE(menu.actions()[10]->isSeparator());
}

TEST(ResultsName, StandsBesideTheDocument)
{
    // Only a dot inside the last part of the path begins an ending. A dot in the name of a folder
    // does not, behind either kind of slash, nor does one at the start of the name.
    const struct { const char* document; const char* results; } cases[] = {
        {"/d/a.kpp", "/d/a.res"}, {"/d.1/exp", "/d.1/exp.res"}, {"C:\\d.1\\exp", "C:\\d.1\\exp.res"}, {"/d/.hidden", "/d/.hidden.res"}};
    for (auto& c : cases) EXPECT_EQ(MakeResultsName(c.document), c.results);
}

TEST(TransportImport, ElementsBecomeBlocks)
{
    CreateDefaultSetup();
    TransportDeck deck;
    ASSERT_EQ(ReadTransportDeck("a test line\n"
                                " 0\n"
                                "(the beam) \n"
                                "1. 0.1 5. 0.2 6. 0. 0.5 1.2 /BEAM/;\n"
                                "3. 1.5; 5. 0.5 4.2 5.0 'Q1';\n"
                                "16. 5. 3.0; 2. 10.; 4. 2. 10. 0. 'B1'; 2. 12.;\n"
                                "13. 4.;\n"
                                "-10. -1. 2. 0. 0.001 'F1';\n"
                                "SENTINEL\n"
                                "3. 9.;\n", deck), "");
    // Charge states are on before the import. It has to switch them off, and the number of points
    // has to follow.
    Options().chargeStatesOn = 1;
    FollowDistributionPoints();
    BuildFromTransport(deck);
    EXPECT_EQ(Options().NP, Options().NPsimple);

    EXPECT_EQ(Projectile().GetA(), 1);
    BLOCK* tuning = Blocks().Stripper().GetNext();
    EXPECT_EQ(tuning->GetName(), "tuning");
    EXPECT_NEAR(static_cast<BLOCK_D*>(tuning)->GetBrho(), 1.2e9 / 299792458, 1e-4);    // p / e of 1.2 GeV/c

    BLOCK* drift = tuning->GetNext();
    EXPECT_EQ(drift->GetName(), "_004");
    EXPECT_EQ(drift->GetLength(), 1.5);
    auto* quadrupole = static_cast<BLOCK_Drift*>(drift->GetNext());
    EXPECT_EQ(quadrupole->GetName(), "Q1");
    // The numbers behind the type code 5 are length, field and radius: 0.5 m, 4.2 kG and 5 cm.
    EXPECT_EQ(quadrupole->quadField_kG, 4.2);
    EXPECT_EQ(quadrupole->quadRadius_cm, 5);

    auto* bend = static_cast<BLOCK_D*>(quadrupole->GetNext());
    // The radius is the rigidity divided by the field of 10 kG. The arc of 2 m divided by 4.0028 m
    // is 0.4997 rad, or 28.63 degrees.
    EXPECT_NEAR(bend->radius_m, 4.0028, 1e-3);              // 4.0028 Tm in 1 T
    EXPECT_NEAR(bend->angle_deg, 28.628, 0.01);             // 2 m of arc
    // The faces are elements of their own in the deck, one before and one behind the bend, and
    // have to end up in the magnet.
    EXPECT_EQ(bend->entrance.angle_deg, 10);
    EXPECT_EQ(bend->exit.angle_deg, 12);
    EXPECT_EQ(bend->halfGap_cm, 3);
    auto* fit = static_cast<BLOCK_Fit*>(bend->GetNext());
    EXPECT_EQ(fit->constraint, 1);                          // R12
    EXPECT_FALSE(fit->active);
    // Reading stops at SENTINEL, so the drift of 9 m behind it makes no block.
    EXPECT_EQ(fit->GetNext(), nullptr);
    EXPECT_EQ(deck.skipped.size(), 1u);                     // type 13

    // Labels may stand first. Without a BEAM element the magnets are set for the present beam. What would give a wrong
    // line or a wrong fit is told.
    Projectile().SetNucleus(Celement(1, 0, 1));
    Projectile().energy_MeVu = 174.17;    // 0.6 GeV/c, 2.0014 Tm
    ASSERT_EQ(ReadTransportDeck("t\n0\n4. 'B2' 2. 10. 0.; 2. 8.; 2. 7.; 3. 'D' 1.5; 10. 2. 1. 0. .01 'waist';\n", deck), "");
    BuildFromTransport(deck);
    bend = static_cast<BLOCK_D*>(Blocks().Stripper().GetNext());
    EXPECT_NEAR(bend->radius_m, 2.0014, 1e-3);
    // Of the two faces behind the magnet the first is its exit. The second, 7 degrees, stands
    // beside no magnet and is reported.
    EXPECT_EQ(bend->exit.angle_deg, 8);
    EXPECT_EQ(bend->GetNext()->GetLength(), 1.5);
    EXPECT_FALSE(static_cast<BLOCK_Fit*>(Blocks().Last())->active);
    EXPECT_EQ(deck.skipped, (std::vector<std::string>{"pole face of 7 degrees without a magnet beside it", "10. 2. 1. 0. .01 'waist'"}));

    // Nothing is left out of the line without a word.
    ASSERT_EQ(ReadTransportDeck("t\n0\n(first drift) 3. 1.5 'D1'; 3. 2.;\n(old; not in use);\n3. -0.25 'back'; 3. 2. 'D2'; (a)  (b)\n"
                                "5. (horizontal) 0.5 4.2 5. 'Q'; 5. 0.5 'none';\n", deck), "");
    BuildFromTransport(deck);
    // Elements on a line that opens with a comment are left out and told word for word, while a
    // line with a comment alone goes silently. A negative drift stays with length 0, and a
    // quadrupole without a radius is left out. Both are told.
    EXPECT_EQ(deck.skipped, (std::vector<std::string>{"3. 1.5 'D1'; 3. 2.;", "3. -0.25 'back'", "5. 0.5 'none'"}));
    auto* back = Blocks().Stripper().GetNext();
    EXPECT_EQ(back->GetName() + " " + back->GetNext()->GetName(), "back D2");
    EXPECT_EQ(back->GetLength(), 0);
    EXPECT_EQ(static_cast<BLOCK_Drift*>(back->GetNext()->GetNext())->quadField_kG, 4.2);

    // A line is as long as that of a document may be.
    std::string drifts = "t\n0\n";
    for (int i = 0; i < 3000; ++i) drifts += "3. 1.;\n";
    ASSERT_EQ(ReadTransportDeck(drifts, deck), "");
    BuildFromTransport(deck);
    // Target and stripper, and as many drifts as one kind may have. No magnet stands in front,
    // since this deck has no beam element.
    EXPECT_EQ(CountBlocks(), 2 + MostBlocksPerKind);
    // One entry for all the drifts that did not fit, instead of one for each.
    EXPECT_EQ(deck.skipped.size(), 1u);

    EXPECT_EQ(ReadTransportDeck("", deck), "emppty file");
    EXPECT_EQ(ReadTransportDeck("no\nstart\n", deck), "It's not Transport file!");
    // A length unit with the factor 1 changes nothing and is accepted. Other units are refused
    // below, because the numbers would otherwise be read as metres.
    EXPECT_EQ(ReadTransportDeck("t\n0\n15. 8. 'M' 1.;\n", deck), "");
    for (const char* units : {"15. 8. 'FT' 0.3048;", "UMM;"})
        EXPECT_NE(ReadTransportDeck(std::string("t\n0\n") + units, deck), "") << units;
}

TEST(ReverseConfiguration, TurnsTheLineAround)
{
    CreateDefaultSetup();
    Blocks().DeleteSpectrometer();
    auto add = [](BlockKind kind, const char* name) { return CreateBlock(kind, name); };
    auto* first = static_cast<BLOCK_D*>(add(BlockKind::Dipole, "D1"));
    add(BlockKind::Drift, "Q1");
    auto* last = static_cast<BLOCK_D*>(add(BlockKind::Dipole, "D2"));
    add(BlockKind::FaradayCup, "cup");
    add(BlockKind::Material, "detector");
    first->angle_deg = 30;
    last->angle_deg = 20;
    last->entrance = {0, 5};
    last->exit = {0, 7};
    AssignChargeSections();
    last->SetBrho(3);

    // The blocks behind the stripper in their order, each name followed by a blank.
    auto names = [] {
        std::string all;
        for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext()) all += b->GetName() + " ";
        return all;
    };
    ASSERT_EQ(ReverseConfiguration(ReverseKind::GoForward), "");
    // Order reversed, cup and detector gone, and a tuning magnet put in front to hold the setting
    // of the new beam.
    EXPECT_EQ(names(), "tuning D2 Q1 D1 ");
    EXPECT_EQ(last->angle_deg, -20);
    // The faces change places, since the fragment now enters where it used to leave: 5 and 7
    // become 7 and 5.
    EXPECT_EQ(last->entrance.angle_deg, 7);
    EXPECT_EQ(last->exit.angle_deg, 5);
    EXPECT_TRUE(Projectile().IsSameNucleus(SettingFragment()));
    EXPECT_EQ(Settings().scheme.initialAngle, 180);
    // 42S16+ at 3 Tm: p = 3 x 16 x 299.79 MeV/c = 14390 MeV/c; with 39091 MeV of mass 61.3 MeV/u
    EXPECT_NEAR(Projectile().energy_MeVu, 61.3, 0.3);

    ASSERT_EQ(ReverseConfiguration(ReverseKind::GoForward), "");
    // Turned twice the line has its old order, and the tuning magnet of the first turn is
    // replaced, not joined by another.
    EXPECT_EQ(names(), "tuning D1 Q1 D2 ");
    EXPECT_EQ(Settings().scheme.initialAngle, 0);

    // The last magnet has no setting when the fragment stops before it.
    static_cast<BLOCK_Optic*>(Blocks().Last())->SetBrho(0);
    // Refused with a message before anything is changed: order and beam below are those from
    // before the call.
    EXPECT_NE(ReverseConfiguration(ReverseKind::GoForward), "");
    EXPECT_EQ(names(), "tuning D1 Q1 D2 ");
    EXPECT_GT(Projectile().energy_MeVu, 0);
}

// There and back is nothing, for every kind of block, and turned around twice a line is what it was. None of these is the
// inverse of itself.
TEST(ReverseConfiguration, TheWayBackIsTheInverseMap)
{
    // A given map with a determinant of 2 x 0.5 = 1. The factors differ and there is dispersion in
    // place and angle, so the map and its inverse are unlike in every term that is set.
    const auto section = [](BLOCK_Optic& block) {
        block.StoreSEMethod(ElementMode::Section);
        block.matrix = OPTICAL_MATRIX();
        block.matrix(0, 0) = 2, block.matrix(1, 1) = 0.5, block.matrix(0, 1) = 0.3;
        block.matrix(0, 5) = 12, block.matrix(1, 5) = 4;
    };
    const struct { const char* what; BlockKind kind; std::function<void(BLOCK_Optic&)> make; } cases[] = {
        {"section", BlockKind::Dipole, section},
        {"beam line", BlockKind::Drift,
         [&](BLOCK_Optic& block) { static_cast<BLOCK_Drift&>(block).SetElementType(DriftMode::BeamLine), section(block); }},
        {"drift", BlockKind::Drift, [](BLOCK_Optic& block) { block.SetLength(2); }},
        {"quadrupole", BlockKind::Drift,
         [](BLOCK_Optic& block) {
             auto& lens = static_cast<BLOCK_Drift&>(block);
             lens.SetLength(0.5), lens.quadField_kG = 4, lens.automatic = AutoUpdate::KeepField;
             lens.SetElementType(DriftMode::Multipole), lens.UpdateLengthFromType(), lens.UpdateMatrix();
         }},
        {"dipole", BlockKind::Dipole,
         [](BLOCK_Optic& block) {
             auto& magnet = static_cast<BLOCK_D&>(block);
             magnet.SetCalculatedMatrix(ElementMode::Element);
             magnet.angle_deg = 40, magnet.n = 0.3, magnet.entrance.angle_deg = 20, magnet.UpdateMatrix();
         }},
        {"map of a file", BlockKind::Dipole,
         [&](BLOCK_Optic& block) {
             // The map is written while the block is a section and the block is then made an
             // element again. That leaves a given map in an element, as if it had been read from
             // the file named next.
             block.SetCalculatedMatrix(ElementMode::Element), section(block), block.StoreSEMethod(ElementMode::Element);
             block.SetCosyFileName("map.txt");
         }},
        {"map of a file that is linked no more", BlockKind::Dipole,
         [&](BLOCK_Optic& block) {
             block.SetCalculatedMatrix(ElementMode::Element), section(block), block.StoreSEMethod(ElementMode::Element);
             block.remotePermission = false;
         }},
        {"map of a file for a quadrupole", BlockKind::Drift,
         [&](BLOCK_Optic& block) {
             auto& lens = static_cast<BLOCK_Drift&>(block);
             lens.SetElementType(DriftMode::Multipole), lens.SetLength(0.5), lens.quadField_kG = 4;
             section(block), block.StoreSEMethod(ElementMode::Element), block.SetCosyFileName("map.txt");
         }},
        {"filter", BlockKind::Wien,
         [](BLOCK_Optic& block) {
             auto& filter = static_cast<BLOCK_Wien&>(block);
             filter.SetCalculatedMatrix(ElementMode::Element);
             filter.plane = 0, filter.field_kVm = 3000, filter.SetVelocity(0.3), filter.UpdateMatrix(true);
         }},
        {"vertical filter as a section", BlockKind::Wien,
         [&](BLOCK_Optic& block) {
             auto& filter = static_cast<BLOCK_Wien&>(block);
             filter.field_kVm = 3000, filter.SetVelocity(0.3), filter.matrix(3, 5) = 4;
         }},
        {"deflector", BlockKind::ElecDip,
         [](BLOCK_Optic& block) {
             block.SetCalculatedMatrix(ElementMode::Element), block.SetBrho(2), block.UpdateMatrix();
         }},
        {"compensating dipole", BlockKind::CompDip, [](BLOCK_Optic& block) { block.UpdateMatrix(); }},
        {"solenoid", BlockKind::Solenoid,
         [](BLOCK_Optic& block) {
             auto& solenoid = static_cast<BLOCK_Sol&>(block);
             solenoid.solenoid.secondHalf = 2, solenoid.solenoid.UpdateGeometry(), solenoid.SetLength();
         }},
        {"turn", BlockKind::Rotate, [](BLOCK_Optic& block) { static_cast<BLOCK_Rotate&>(block).SetAngle(30); }}};
    for (const auto& c : cases)
        for (const ReverseKind kind : {ReverseKind::GoForward, ReverseKind::GoBackwards}) {
            SCOPED_TRACE(testing::Message() << c.what << (kind == ReverseKind::GoForward ? " forward" : " backwards"));
            CreateDefaultSetup();
            Blocks().DeleteSpectrometer();
            // The case stands between two dipoles of 2 Tm. The last one gives the reversal the
            // rigidity for its new beam.
            static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole)).SetBrho(2);
            auto& block = static_cast<BLOCK_Optic&>(*CreateBlock(c.kind));
            AssignChargeSections();
            c.make(block);
            auto& last = static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole));
            AssignChargeSections();
            last.SetBrho(2);
            RecalculateOptics();
            // A copy, because the optics are calculated anew after the reversal.
            const OPTICAL_MATRIX there = Optics().matrix;
            ASSERT_EQ(ReverseConfiguration(kind), "");
            AssignChargeSections();
            RecalculateOptics();
            const QTemporaryDir folder;
            const std::string path = folder.filePath("back.kpp").toStdString();
            ASSERT_EQ(WriteDocumentFile(path, FilePart::Document), "");
            OpenSetup(path);    // a document keeps the way back
            // Starts as the identity. Going forward the axes are seen from the other side, so x,
            // the slope in y and the longitudinal coordinate change their sign. Going backwards
            // needs no change.
            OPTICAL_MATRIX sides;
            if (kind == ReverseKind::GoForward)
                for (int i : {0, 3, 4}) sides(i, i) = -1;
            // There first, then the way back between two changes of the axes. The product must be
            // the identity. Column 4 and the last two rows are not compared.
            const MATRIX both = sides.Multiply(Optics().matrix).Multiply(sides).Multiply(there);
            for (int i = 0; i < 4; ++i)
                for (int j = 0; j < 6; ++j)
                    if (j != 4) { EXPECT_NEAR(both(i, j), i == j, 2e-5) << i << j; }
            // A link that survived would let the file bring back the map of the way out, so no
            // optical block may keep one.
            for (const BLOCK* b = Blocks().First(); b; b = b->GetNext())
                if (b->IsOptical()) { EXPECT_EQ(static_cast<const BLOCK_Optic*>(b)->GetCosyFileName(), ""); }

            ASSERT_EQ(ReverseConfiguration(kind), "");
            AssignChargeSections();
            RecalculateOptics();
            // After the second turn the matrix itself is compared, without a change of axes, and
            // in column 4 too.
            for (int i = 0; i < 4; ++i)
                for (int j = 0; j < 6; ++j) EXPECT_NEAR(Optics().matrix(i, j), there(i, j), 2e-5) << "twice " << i << j;
        }
}

// Seen from the other side it bends the other way, also where the fields are to follow a map that is kept.
TEST(ReverseConfiguration, TheMapOfASextupoleTurnsWithItsField)
{
    for (const AutoUpdate automatic : {AutoUpdate::Nothing, AutoUpdate::KeepMatrix, AutoUpdate::KeepField}) {
        SCOPED_TRACE(int(automatic));
        CreateDefaultSetup();
        Blocks().DeleteSpectrometer();
        auto& sextupole = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift, "S"));
        AssignChargeSections();
        sextupole.SetLength(0.5);
        sextupole.effectiveLength_m = 0.5;
        sextupole.sextField_kG = 3;
        sextupole.includeSecondOrder = true;
        // The fields have to lead while the magnet is made, so that its map is calculated from the
        // 3 kG. The mode under test is set only afterwards.
        sextupole.automatic = AutoUpdate::KeepField;
        sextupole.SetElementType(DriftMode::Multipole);
        sextupole.automatic = automatic;
        const double kick = sextupole.second[1](0, 0);
        // With a map of zero the ratio below would say nothing.
        ASSERT_NE(kick, 0);
        ASSERT_EQ(ReverseConfiguration(ReverseKind::GoForward), "");
        // The field turns in all three modes, even where the map is the thing that is kept, and
        // the map turns by the same factor.
        EXPECT_NEAR(sextupole.sextField_kG, -3, 1e-9);
        EXPECT_NEAR(sextupole.second[1](0, 0) / kick, -1, 1e-9);
    }
}

// A magnet whose map is given has to come out as the same magnet whose map is calculated.
TEST(ReverseConfiguration, GivenMapsTurnAroundLikeCalculatedOnes)
{
    // One place for each mode, found by its number, so the two modes must have the values 0 and 1.
    OPTICAL_MATRIX first[2];
    SecondOrderMap second[2];
    for (ElementMode mode : {ElementMode::Element, ElementMode::Section}) {
        CreateDefaultSetup();
        Blocks().DeleteSpectrometer();
        auto& magnet = static_cast<BLOCK_D&>(*CreateBlock(BlockKind::Dipole, "D"));
        AssignChargeSections();
        magnet.SetCalculatedMatrix(ElementMode::Element);
        magnet.radius_m = 2;
        magnet.angle_deg = 40;
        magnet.n = 0.3;
        magnet.entrance.angle_deg = 25;
        // Only the entrance face counts. A reversal that forgot to exchange the faces together
        // with their switches would give another map.
        magnet.useEntranceFace = true;
        magnet.useExitFace = false;
        magnet.SetSecondOrder(true);
        magnet.SetBrho(3);
        magnet.CalcMatrix(true);
        // Changes only the mode and keeps the map just calculated. The section thus starts from
        // the same numbers as the element, but has to turn them without knowing the magnet behind
        // them.
        magnet.StoreSEMethod(mode);
        ASSERT_EQ(ReverseConfiguration(ReverseKind::GoForward), "");
        // The modes may keep their maps in different units, so both are brought to the same ones
        // before they are compared.
        magnet.SetMatrixUnits(OpticsUnits::Mm);
        first[int(mode)] = magnet.matrix;
        second[int(mode)] = magnet.second;
    }
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            EXPECT_NEAR(first[0](i, j), first[1](i, j), 1e-6) << i << j;
            // Only terms with k up to j are read, since the order of two coordinates in a product
            // makes no difference. Row 4 is left out.
            for (int k = 0; k <= j && i != 4; ++k) EXPECT_NEAR(second[0][i](j, k), second[1][i](j, k), 1e-6) << i << j << k;
        }
    // 2000 mm x (1 - 0.766) is 468 mm for the whole momentum, or 4.7 mm for one percent. The sign
    // is negative because the turned magnet bends the other way.
    EXPECT_NEAR(first[0](0, 5), -4.7, 0.1);    // 2 m x (1 - cos 40 deg), in mm/%, and a little for the gradient
}

}    // namespace
