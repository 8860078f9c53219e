/*
 * Writes options to files in a test folder, reads them back and compares files and memory. The
 * round trip goes through a text of each key and its value, printed from the key tables, so a new
 * table entry is compared without a new line here. Other tests damage the files, name foreign ones
 * or let another program write in between, then check which file and which keys have changed.
 * WriteOptionsFile works by marks: an edit is stored after MarkChanged, and a successful save
 * clears the mark.
 */
#include "experiment/optionsfile.h"

#include "everyoption.h"
#include "experiment/changes.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/storedoptions.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/profile.h"
#include "platform/text.h"
#include "scripteduser.h"
#include "testexperiment.h"

#include <set>

class OptionsFile : public TestExperiment {
protected:
    // The path lies in the folder "options", so a test can name the same file by its full path or
    // by the bare name "my.kopt".
    OptionsFile()
    {
        CreateDefaultSetup();
        path = folder + "/options/my.kopt";
    }
    std::string path;
};

// Takes a snapshot of the current options and prints one line "section/key=value" for each key.
// Two states can then be compared as strings, to the digits that Print writes.
static std::string PrintAll(const std::vector<OptionSection>& sections)
{
    StoredOptions stored = CollectStoredOptions();
    std::string text;
    for (const OptionSection& section : sections) {
        for (const OptionKey& key : section.keys) text += std::string(section.name) + "/" + key.key + "=" + key.Print(stored) + "\n";
    }
    return text;
}

TEST_F(OptionsFile, EveryOptionSurvives)
{
    // Must be printed before ChangeEveryOption, since the reset below is checked against it.
    const std::string defaults = PrintAll(OptionsFileSections());
    ChangeEveryOption();
    const std::string written = PrintAll(OptionsFileSections());
    ASSERT_EQ(WriteOptionsFile(path, Sections::All), "");

    CreateDefaultSetup();
    // Proves that the changed values are gone from memory. Without it the comparison after the
    // reading could pass although nothing was read.
    ASSERT_EQ(PrintAll(OptionsFileSections()), defaults);
    ASSERT_TRUE(ReadOptionsFile(path));
    EXPECT_EQ(PrintAll(OptionsFileSections()), written);
    // NP is the number in use, and it has to follow the charge-state switch that was read:
    // NPcharge_states when it is on, otherwise NPsimple.
    EXPECT_EQ(Options().NP, Options().chargeStatesOn ? Options().NPcharge_states : Options().NPsimple);
}

TEST_F(OptionsFile, AFileWithoutKeysGivesTheDefaults)
{
    // Two keys of the ray file read otherwise than a new record starts.
    Settings().rayFile.locationCount = 3;
    Settings().rayFile.plotY = 4;
    // Printed after the two assignments above, so the expected text holds their values and not
    // those of a new record.
    const std::string defaults = PrintAll(OptionsFileSections());
    // These options are moved away so that a reader which leaves missing keys as they are would
    // fail the comparison.
    Options().Sigma0 = 1;
    Options().shellSet[1].N = 7;
    Settings().evaporation.createCsReference = 1;
    WriteWholeFile(path, "; nothing\n");
    ASSERT_TRUE(ReadOptionsFile("my.kopt"));    // in the folder "options"
    EXPECT_EQ(PrintAll(OptionsFileSections()), defaults);
    EXPECT_FALSE(ReadOptionsFile("none.kopt"));
}

// Changed options are written to the file that was read last.
TEST_F(OptionsFile, OtherFilesAreNoOptions)
{
    // Differs from the default of 90, so a refused file that resets the options would be noticed
    // as well.
    Options().Sigma0 = 77;
    for (const std::string& other : {MakeDocumentText(FilePart::Document), std::string("Dear colleague,\nplease find the beam.\n")}) {
        WriteWholeFile(path, other);
        EXPECT_FALSE(ReadOptionsFile(path));
        EXPECT_EQ(Options().Sigma0, 77);

        // Not even when a document names it.
        Experiment().optionsName = "my.kopt";
        // The document names my.kopt, which holds no options, so the save has to go to the user's
        // own file and leave the other one byte for byte as it was.
        Paths().optionsFile = "own.kopt";
        MarkChanged(7);
        EXPECT_EQ(WriteOptionsFile(), "");
        EXPECT_EQ(ReadWholeFile(path), other);
        EXPECT_EQ(ReadProfileInt("Momentum", "Sigma0", 0, Paths().optionsDir + "/own.kopt"), 77);
    }
}

TEST_F(OptionsFile, DamagedNumbersBecomeDefaults)
{
    // Each key is damaged in its own way: out of range, no finite number, a trailing letter, a
    // decimal comma, an unknown choice. A few sound entries stand between them and must still be
    // taken.
    WriteWholeFile(path,
                   "[Distribution]\nNPsimple=1000000000\nNPwedge=-5\nNPcharge_states=nan\n[Plots]\nMCtransform=0\nHF diviser=0\n"
                   "[Momentum]\nSigma0=inf\nsigma_corr0=1x\n[Mechanism]\nChargeState=17\nEnergyLoss=9\nReaction=1e99\n"
                   "[Scheme]\ntarget=256,0,0\nstripper=65280\n[Friedman]\nMode=1 ; a note\n[Old]\nK_Morr=9\nMethod=4\n"
                   "[RadiationRes]\nNimplant=0\n[Velocity]\nV0=0,98\n");
    ScriptedUser user;
    ASSERT_TRUE(ReadOptionsFile(path, &user));
    // The complaints come as one message, therefore each expected text is searched for within it.
    ASSERT_EQ(user.heard.size(), 1u);
    for (const char* told : {"[Distribution] NPsimple: 1000000000 is more than 4096", "[Velocity] V0: 0,98 is not a number (write 0.98)",
                             "[Scheme] target: 256,0,0 is not a colour"}) {
        EXPECT_NE(user.heard[0].find(told), std::string::npos) << told << "\n" << user.heard[0];
    }
    const OptionRecord& o = Options();
    // A value out of range falls back to the default and is not cut to the limit: 1000000000 gives
    // 64, not 4096.
    EXPECT_EQ(o.NPsimple, 64);
    EXPECT_EQ(o.NPwedge, 16);
    EXPECT_EQ(o.NPcharge_states, 32);
    EXPECT_EQ(o.MCtransform, 2);
    EXPECT_EQ(Settings().plots.rfDivider, 1);
    EXPECT_EQ(o.Sigma0, 90);
    EXPECT_EQ(o.sigmaCorr[0], 0);    // "1x" is no number
    EXPECT_EQ(o.chargeModel, 1);    // an unknown charge-state model means Leon
    EXPECT_EQ(o.energyLossMethod, 2);
    EXPECT_EQ(o.mechanism, 0);
    // 256 does not fit a colour channel, so the default stays. The plain number 65280 is 255 *
    // 256, which puts 255 into the second channel: green.
    EXPECT_EQ(Settings().scheme.colours[0], (Colour{255, 128, 64}));
    EXPECT_EQ(Settings().scheme.colours[1], (Colour{0, 255, 0}));
    // The note after the semicolon is no part of the number.
    EXPECT_EQ(o.friedmanMode, 1);
    EXPECT_EQ(o.Nimplant, 2);         // the least that makes sense
    EXPECT_EQ(o.V0, 1);
    EXPECT_EQ(o.K_Morr, 9);           // older files keep it elsewhere
    EXPECT_EQ(o.velocityMethod, 0);   // a key of many sections counts only in its own
}

// The convolution model describes velocity and width of the fragments with one distribution.
TEST_F(OptionsFile, ConvolutionModelIsForBothOrNone)
{
    // Each tuple holds the velocity method, the width method and the expected velocity method. A 3
    // on either side brings both to 3; the pair 2 and 0 stays without it.
    for (const auto& [velocity, width, result] : {std::tuple(3, 0, 3), {0, 3, 3}, {3, 3, 3}, {2, 0, 2}}) {
        WriteWholeFile(path, "[Velocity]\nMethod=" + std::to_string(velocity) + "\n[Momentum]\nMethod=" + std::to_string(width));
        ASSERT_TRUE(ReadOptionsFile(path));
        EXPECT_EQ(Options().velocityMethod, result);
        EXPECT_EQ(Options().widthMethod == 3, result == 3);
    }
}

TEST_F(OptionsFile, OnlyChangedSectionsAreWritten)
{
    // The key "mine" is unknown to the program and has to outlive a save of its section.
    WriteWholeFile(path, "[Momentum]\nSigma0=95\nmine=1\n[Scheme]\nWidth=9\n");
    Experiment().optionsName = "my.kopt";
    Options().Sigma0 = 80;
    Options().SigmaConvol = 85;    // edited together with it, but of another section
    Settings().scheme.width = 4;
    // Nothing is marked yet, so the save succeeds and leaves the 95 in the file, although memory
    // holds 80.
    EXPECT_EQ(WriteOptionsFile(), "");
    EXPECT_EQ(ReadProfileInt("Momentum", "Sigma0", 0, path), 95);
    MarkChanged(7);
    EXPECT_EQ(WriteOptionsFile(), "");
    EXPECT_EQ(ReadProfileInt("Momentum", "Sigma0", 0, path), 80);
    EXPECT_EQ(ReadProfileInt("Convolution", "SigmaConvol", 0, path), 85);
    EXPECT_EQ(ReadProfileText("Convolution", "Method", "none", path), "none");
    EXPECT_EQ(ReadProfileInt("Momentum", "mine", 0, path), 1);
    // The width in memory is 4, but its change was not marked, so the file keeps 9.
    EXPECT_EQ(ReadProfileInt("Scheme", "Width", 0, path), 9);
    EXPECT_FALSE(ChangedOptions().Any());

    // A document that somebody else has made names a file of options anywhere.
    const std::string others = folder + "/others.kopt", own = folder + "/options/" + Paths().optionsFile;
    // Both files start with 70, so a save into the wrong one shows. Sigma0 then goes from 80 to 81
    // and 82, which tells the second save from the first.
    for (const std::string& file : {others, own}) WriteWholeFile(file, "[Momentum]\nSigma0=70\n");
    for (const std::string& name : {others, std::string("../others.kopt")}) {
        Experiment().optionsName = name;
        Options().Sigma0 += 1;
        MarkChanged(7);
        EXPECT_EQ(WriteOptionsFile(), "");
        EXPECT_EQ(ReadProfileInt("Momentum", "Sigma0", 0, others), 70);
        EXPECT_EQ(ReadProfileInt("Momentum", "Sigma0", 0, own), Options().Sigma0);
    }
    Experiment().optionsName = "my.kopt";

    // A directory that occupies the name of the temporary file makes the save fail.
    std::filesystem::create_directory(TemporaryNameOf(path));
    MarkChanged(12);
    EXPECT_NE(WriteOptionsFile(), "");
    EXPECT_TRUE(ChangedOptions().Test(12));    // tried again at the next occasion
}

TEST_F(OptionsFile, ApplicationSettings)
{
    Paths().configurationFile = Paths().configDir + "/GSI/frs.kcn";
    Paths().isomerDatabaseFile = "/data/my.dbf";
    Paths().userDatabaseFile = "";
    Options().alphaModel = 3;
    WindowOptions().decayFont[18] = {9, 8, 7};
    // The list of recent files is there before the save, which must keep sections it does not
    // write itself.
    WriteWholeFile(folder + "/kovapp.ini", "[MRU]\nCount=1\nMRU0=a.kpp\n");
    ASSERT_EQ(WriteAppIni(), "");
    const std::string ini = folder + "/kovapp.ini";
    // A path below the configuration folder is stored relative to it and with backslashes. Reading
    // turns them into slashes again, so the absolute path set above comes back as "GSI/frs.kcn".
    EXPECT_EQ(ReadProfileText("DefaultFiles", "Configuration", "", ini), "GSI\\frs.kcn");
    // An empty name is stored as the words "no file", and these are read as an empty name again.
    EXPECT_EQ(ReadProfileText("DefaultFiles", "UserDBFFile", "", ini), "no file");
    EXPECT_EQ(ReadProfileText("MRU", "MRU0", "", ini), "a.kpp");

    WriteProfileText("Mechanism", "MassExcessFile", "bin\\mine.kme", ini);    // as older versions wrote it
    Paths().workInRoot = true;
    CreateDefaultSetup();
    ReadAppIni();
    EXPECT_EQ(Options().WorkInROOT, 1);    // else the next start would look for the user's files elsewhere
    EXPECT_EQ(Paths().configurationFile, "GSI/frs.kcn");
    EXPECT_EQ(Paths().isomerDatabaseFile, "/data/my.dbf");
    EXPECT_EQ(Paths().massExcessFile, "mine.kme");
    EXPECT_EQ(Paths().userDatabaseFile, "");
    EXPECT_EQ(Options().alphaModel, 3);
    EXPECT_EQ(WindowOptions().decayFont[18], (Colour{9, 8, 7}));
}

// Two programs may run. The one that ends last has changed neither the sound nor the first value on the chart.
TEST_F(OptionsFile, WhatAnotherProgramHasStoredStays)
{
    const std::string ini = folder + "/kovapp.ini";
    ASSERT_EQ(WriteAppIni(), "");
    // From this reading on, this program changes the alpha model alone. The next save has to store
    // that key and leave the sound, which the other program flips in the meantime.
    ReadAppIni();
    WriteProfileText("Display", "sound", std::to_string(!Options().sound), ini);
    Options().alphaModel = 2;
    ASSERT_EQ(WriteAppIni(), "");
    EXPECT_EQ(ReadProfileInt("Display", "sound", -1, ini), !Options().sound);
    EXPECT_EQ(ReadProfileInt("AlphaDecay", "Model", -1, ini), 2);

    Paths().optionsFile = "my.kopt";
    WriteWholeFile(path, "[Display]\ndisplay1=1\ndisplay2=2\n");
    ASSERT_TRUE(ReadOptionsFile(path));
    // The same for a file of options, key by key within one section: display1 is changed in the
    // file after the reading, display2 in memory, and both changes must survive.
    WriteProfileText("Display", "display1", "7", path);
    Options().display2 = 5;
    MarkChanged(ShownOptions);
    ASSERT_EQ(WriteOptionsFile(), "");
    EXPECT_EQ(ReadProfileInt("Display", "display1", -1, path), 7);
    EXPECT_EQ(ReadProfileInt("Display", "display2", -1, path), 5);
}

// The group shares its file, and somebody has only looked at a document that names it.
TEST_F(OptionsFile, WhatWasShownLastStaysWithTheUser)
{
    const std::string group = folder + "/options/group.kopt", shared = "[Display]\ndisplay2=2\nthreshold=1e-9\n";
    WriteWholeFile(group, shared);
    WriteWholeFile(path, "[Display]\ndisplay2=2\n");
    Paths().optionsFile = "my.kopt";
    ASSERT_TRUE(ReadOptionsFile(path));
    Experiment().optionsName = "group.kopt";
    Options().display2 = 5;
    // The end of the program stores the shown options without a mark, in the user's own file and
    // not in the one that the document names.
    EXPECT_EQ(FreeGlobalSetup(), "");
    EXPECT_EQ(ReadWholeFile(group), shared);
    EXPECT_EQ(ReadProfileInt("Display", "display2", -1, path), 5);

    ASSERT_TRUE(ReadOptionsFile(path));
    // With the file read-only, a save that has something to write must return an error, and one
    // without changes must not even try.
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    EXPECT_EQ(FreeGlobalSetup(), "") << "nothing has changed";
    Options().display2 = 6;
    EXPECT_NE(FreeGlobalSetup(), "");
}

TEST_F(OptionsFile, NoOptionLosesDigits)
{
    // A record of its own: the test writes into it and leaves the global options alone.
    StoredOptions options;
    for (const OptionSection& section : OptionsFileSections())
        for (const OptionKey& key : section.keys)
            for (const double value : {0.2174, 0.000412}) {
                const auto* field = std::get_if<FieldOf<double>>(&key.field);
                // Skips keys that are not of type double and values outside the range of the key,
                // which Parse would refuse.
                if (!field || value < key.low || value > key.high) continue;
                (*field)(options) = value;
                ASSERT_TRUE(key.Parse(key.Print(options), options));
                // The tolerance is relative, so small values need their digits too. With five
                // decimals 0.000412 would become 0.00041, which is 2e-6 off where about 4e-9 is
                // allowed.
                EXPECT_NEAR((*field)(options), value, 1e-5 * value) << section.name << " " << key.key;
            }
}

TEST_F(OptionsFile, TheTablesAreSound)
{
    for (const auto* sections : {&OptionsFileSections(), &AppIniSections()}) {
        // A new set for each table, as the same key may stand in both kinds of file.
        std::set<std::string> keys;
        for (const OptionSection& section : *sections) {
            for (const OptionKey& key : section.keys) {
                // Compared in lower case, so two entries that differ in case alone count as
                // duplicates. The second insertion then returns false.
                EXPECT_TRUE(keys.insert(LowerCase(std::string(section.name) + "/" + key.key)).second) << key.key;
            }
        }
    }
}
