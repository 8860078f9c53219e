/*
 * Reads the configurations, examples and options that come with the program and expects no
 * complaint, then checks that the first line is tuned and shows the slits in use. The last test
 * works on a copy of the data files, which it damages one at a time. Since data are read once per
 * process, each damaged state is used in a forked child, and its exit status tells the parent
 * whether it survived.
 */
#include "beamline/blocks/block_optic.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "nucdata/decay/isomer.h"
#include "nucdata/tables/ionization.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "testexperiment.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include <sys/wait.h>
#include <unistd.h>

// The files that a user finds at his first start.
class ShippedFiles : public TestExperiment {
protected:
    ShippedFiles() { CreateDefaultSetup(); }
    ScriptedUser user;
};

TEST_F(ShippedFiles, ReadWithoutAComplaint)
{
    // Guards against an empty pass: if the folders held no such file, the loops would check
    // nothing and still succeed.
    int count = 0;
    for (const char* folder : {"config", "files/examples", "options"}) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Paths().programDir + folder)) {
            const std::string path = entry.path().string(), kind = entry.path().extension().string();
            SCOPED_TRACE(path);
            if (kind == ".kopt") {
                EXPECT_TRUE(ReadOptionsFile(path, &user));
            } else if (kind == ".kpp" || kind == ".kcn") {
                const std::optional<DocumentFile> file = OpenDocument(path);
                // Has to stop the test here, because the optional is dereferenced in the next
                // lines.
                ASSERT_TRUE(file);
                EXPECT_EQ(HoldsLineAlone(*file), kind == ".kcn") << "else a save would make a document of it";
                EXPECT_EQ(ReadDocumentFile(user, *file, kind == ".kpp" ? FilePart::Document : FilePart::Configuration), 0);
            } else {
                continue;
            }
            ++count;
            EXPECT_TRUE(user.heard.empty()) << user.heard.front();
        }
    }
    EXPECT_GE(count, 3);
    // The default setup gives these two names, so the files must exist under them.
    EXPECT_TRUE(std::filesystem::exists(Paths().programDir + "config/" + Paths().configurationFile));
    EXPECT_TRUE(std::filesystem::exists(Paths().programDir + "options/" + Paths().optionsFile));
}

TEST_F(ShippedFiles, FirstLineIsTunedAndShowsTheSlitsThatCut)
{
    // Walks down the line and notes the block name for each plane whose slits cut. A block that
    // cuts in both planes would appear twice, so the expected text also fixes the number of
    // planes.
    const auto expectShown = [](const std::string& wanted) {
        std::string cutting;
        for (const BLOCK* block = Blocks().First(); block; block = block->GetNext())
            for (const BLOCK_Component& plane : block->planes) {
                EXPECT_EQ(plane.slits.IsShown(), plane.slits.IsUsed()) << block->GetName();
                if (plane.slits.IsUsed()) cutting += block->GetName() + ";";
            }
        EXPECT_EQ(cutting, wanted);
    };
    ASSERT_TRUE(ReadOptionsFile(Paths().programDir + "options/" + Paths().optionsFile, &user));
    // The built-in line has to come first: it is what the fixture has set up, and reading the
    // configuration replaces it.
    for (const bool builtIn : {true, false}) {
        SCOPED_TRACE(builtIn ? "the line without any file" : "the shipped configuration");
        const std::string path = Paths().programDir + "config/" + Paths().configurationFile;
        if (!builtIn) ReadDocumentFile(user, OpenDocument(path).value(), FilePart::Configuration);
        RecalculateOptics();
        expectShown("I2_slits;FP_slits;");
        // The rigidities as delivered are taken before the tuning and may differ from the tuned
        // ones by 0.2 percent: 3 may become 3.006 at most.
        const double first = FindFirstTuned()->GetBrho(), last = FindLastTuned()->GetBrho();
        TuneForSettingFragment();
        EXPECT_NEAR(first, FindFirstTuned()->GetBrho(), 0.002 * first);
        EXPECT_NEAR(last, FindLastTuned()->GetBrho(), 0.002 * last);
    }
    ReadDocumentFile(user, OpenDocument(SourceFolder() + "examples/ca48_wedge.kpp").value(), FilePart::Document);
    expectShown("Dipole 2;Dipole 4;");
}

// Looks up everything that the data files serve, in a process of its own since they are read once. Returns how it ended.
static int UseAllData(const std::string& programDir)
{
    // The child starts as a copy of the test program. Its new directories and the data it loads do
    // not reach the parent.
    const pid_t child = fork();
    if (child == 0) {
        SetDirectories(Paths(), programDir, programDir + "user/");
        double sum = ReadIsotopeTable() + ReadDiscoveryTable();
        // N runs from 0 to 168 in steps of 3, which makes 57 values for each of 110 elements. Many
        // of these 6270 nuclei do not exist, and the lookups have to bear that too.
        for (int Z = 1; Z <= 110; ++Z) {
            for (int N = 0; N <= 170; N += 3) {
                const Celement nucleus(Z, N);
                sum += GetNuclideMassExcess(nucleus) + GetIsotopeCode(nucleus) + GetDiscoveryCode(nucleus) + FindInNuclideList(nucleus);
                sum += BetaHalfLives().GetValue(Z + N, Z) + AlphaHalfLives().GetValue(Z + N, Z) + BranchingRatios().GetValue(Z + N, Z);
            }
            // Runs up to q = Z, the bare nucleus, so both ends of the table row are asked for.
            for (int q = 0; q <= Z; ++q) sum += IonisationEnergies().GetStateIonisationEnergy(Z, q);
        }
        CreateDefaultSetup();
        Options().chargeStatesOn = 1;
        Options().EquilThickness = 0;    // by the files of charge_data
        ScriptedUser user;
        CurrentNucleus().SetBareZN(16, 26);
        CalcNucleusTransmission(*user.Watch(""));
        RebuildIsomerList();
        // Leaves without the exit handlers and unwritten buffers inherited from the test program.
        // The comparison makes use of the sum, so the lookups have a visible result.
        _exit(sum == NoValue);    // any sum will do
    }
    // The raw status is 0 only after a normal exit with code 0; a signal gives another value. If
    // waitpid fails, the -1 remains and counts as a failure.
    int status = -1;
    waitpid(child, &status, 0);
    return status;
}

TEST_F(ShippedFiles, DamagedOnesNeverEndTheProgram)
{
    namespace fs = std::filesystem;
    const fs::path original = Paths().programDir, damaged = folder + "/program";
    fs::create_directories(damaged / "user/bin");
    fs::copy(original / "bin", damaged / "bin", fs::copy_options::recursive);
    fs::copy(original / "charge_data", damaged / "charge_data", fs::copy_options::recursive);
    const std::string programDir = damaged.string() + "/";
    // The undamaged copy must pass first, otherwise a failure below would say nothing about the
    // damage.
    ASSERT_EQ(UseAllData(programDir), 0);

    for (const char* name : {"bin/kova2013.dbf", "bin/isomer.dbf", "bin/table2016.iso", "bin/discovery.iso", "bin/ionization.csv",
                             "bin/isomers.txt", "bin/beta_halflives.ltime", "bin/alpha_halflives.ltime",
                             "bin/branching_ratio.lbase", "charge_data/x4.data"}) {
        const std::string whole = *ReadWholeFile(programDir + name);
        std::string noise = whole;
        // Changes bytes at every seventh place and keeps the length. The pattern is the same in
        // each run: byte 7 is combined with 7, byte 252 with 1, while byte 0 stays as it is.
        for (size_t i = 0; i < noise.size(); i += 7) noise[i] = char(noise[i] ^ (i % 251));
        const std::pair<const char*, std::string> cases[] = {{"empty", ""}, {"half of it", whole.substr(0, whole.size() / 2)}, {"noise", noise}};
        for (const auto& [what, content] : cases) {
            WriteWholeFile(programDir + name, content);
            EXPECT_EQ(UseAllData(programDir), 0) << name << ", " << what;
        }
        fs::remove(programDir + name);
        EXPECT_EQ(UseAllData(programDir), 0) << name << " is missing";
        // Restores the file, so that the next one is tested with all others whole.
        WriteWholeFile(programDir + name, whole);
    }
}
