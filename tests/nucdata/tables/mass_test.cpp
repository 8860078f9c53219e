/*
 * Exercises the mass tables from single lines of a user's file up to estimated masses, ion masses
 * and liquid-drop energies. Tests with files write small inputs below the user's directory, read
 * them through the table or through the mass object, and compare both the values and the text of
 * the complaints. A nucleus is asked for by A and Z, while files name it by the key 1000 Z + N, so
 * 92146 is A = 238, Z = 92. Paths and options are shared by the whole process, so a test that
 * changes them affects what is constructed afterwards.
 */
#include "nucdata/tables/mass.h"

#include "nucdata/tables/ionization.h"
#include "nucdata/userfiles.h"
#include "platform/novalue.h"
#include "platform/options.h"

#include <cmath>

using MassFile = UserFiles;

TEST_F(MassFile, ReadsNucleiAndTellsDamagedLines)
{
    const std::string path = InUserBin("own.kme");
    WriteWholeFile(path, "! my measurement\n92146 47.31 0.002\n50082 -76.5\nabc 1.0\n6006\n8008 -4.7\n50083 -70,5 0.1\n50084 -66.2#\n0 1.0\n1001 13\n");
    s_me_table table;
    std::string problems;
    ASSERT_TRUE(table.Read(path, &problems));
    double error = 0;
    EXPECT_DOUBLE_EQ(table.GetValue(238, 92, &error), 47.31);
    EXPECT_DOUBLE_EQ(error, 0.002);
    EXPECT_DOUBLE_EQ(table.GetValue(132, 50, &error), -76.5);
    // A line without a second number leaves the error undefined. An error of 0 would claim an
    // exact mass.
    EXPECT_EQ(error, NoValue);
    EXPECT_DOUBLE_EQ(table.GetValue(16, 8), -4.7) << "a damaged line must not hide those behind it";
    EXPECT_FALSE(table.HasValue(2, 1)) << "a key below 1 ends the file";
    EXPECT_NE(problems.find("own.kme, line 4: \"abc 1.0\""), std::string::npos) << problems;
    EXPECT_NE(problems.find("line 5"), std::string::npos) << problems;
    EXPECT_NE(problems.find("line 7: \"50083 -70,5"), std::string::npos) << problems;
    EXPECT_DOUBLE_EQ(table.GetValue(134, 50), -66.2) << "an estimated mass";

    WriteWholeFile(path, "92146 47.31\n\n92145 45\n");
    // The text of the first reading has to go, or its messages could meet the expectations for the
    // second file.
    problems.clear();
    table.Read(path, &problems);
    EXPECT_NE(problems.find("empty line 2"), std::string::npos) << problems;
    EXPECT_FALSE(table.IsComplete());

    EXPECT_FALSE(table.Read(InUserBin("missing.kme")));
    // The value stems from the file read just before: a file that cannot be opened leaves the
    // table as it was.
    EXPECT_TRUE(table.HasValue(238, 92));
}

TEST_F(MassFile, WritesOneLineForEachNucleus)
{
    s_me_table table;
    // The mass excess of 12C is 0 by definition, so 0 is a value and has to be written. An
    // undefined error merely leaves out the third column.
    table.SetValue(12, 6, 0, NoValue);
    table.SetValue(238, 92, 47.31, 0.002);
    table.SetValue(5, 6, 1, 1);         // A below Z
    table.SetValue(600, 50, 1, 1);      // N above 500
    // N would be 199 and fit, but Z ends at 200. All three entries outside the chart are dropped
    // without a complaint and must not show up in the file.
    table.SetValue(400, 201, 1, 1);
    const std::string path = InUserBin("table.kme");
    ASSERT_TRUE(table.Write(path));
    // The lines come in ascending order of their keys, and the comparison is exact down to the
    // format, with six decimals.
    EXPECT_EQ(Content(path), "6006 0.000000e+00\n92146 4.731000e+01 2.000000e-03\n");
    EXPECT_FALSE(table.Write(InUserBin("no/such/directory/table.kme")));
}

TEST_F(MassFile, OutsideTheChart)
{
    s_me_table table;
    double error = 0;
    for (const auto& [A, Z] : {std::pair(5, 6), {600, 50}, {400, 201}, {-3, -3}}) {
        EXPECT_EQ(table.GetValue(A, Z, &error), NoValue);
        EXPECT_EQ(error, NoValue);
    }
    // Z = 0 belongs to the chart, and the result is three times the mass excess of one neutron, 3
    // x 8.0713171 MeV.
    EXPECT_NEAR(table.GetValue(3, 0), 24.2139513, 1e-9);    // three neutrons
}

TEST_F(MassFile, UserFileIsCreatedReadAndSaved)
{
    s_mass masses;
    // An empty text means no complaint. The fixture starts without a user file, so this first
    // loading writes one, filled with the known masses.
    EXPECT_EQ(masses.LoadDatabase(), "");
    EXPECT_TRUE(masses.userFileCreated);
    const std::string created = Content(masses.GetUserFile());
    EXPECT_NE(created.find("92146 4.730"), std::string::npos);

    // Somebody edits the file, with an error; the program must not lose what he wrote.
    WriteWholeFile(masses.GetUserFile(), "! from our own run\n92146 50 0.1\n92 146 oops\n92145 49 0.1\n");
    EXPECT_NE(masses.LoadDatabase().find("line 3"), std::string::npos);
    masses.SetMethod(-1, 1, -1);
    EXPECT_TRUE(masses.ApplyMethod());
    // The first call reports that it changed something. The second finds the same method still in
    // force and has nothing to do.
    EXPECT_FALSE(masses.ApplyMethod());
    EXPECT_DOUBLE_EQ(masses.Lookup(238, 92), 50);
    masses.SetUserValue(236, 92, 42, 0.2, 1);
    ASSERT_TRUE(masses.SaveUserFile());
    EXPECT_DOUBLE_EQ(masses.Lookup(236, 92), 42);
    // Saving writes the table anew: the leading comment stays, 236 - 92 = 144 puts the new nucleus
    // first, and the unreadable line is gone. That line survives only in the backup checked below.
    EXPECT_EQ(Content(masses.GetUserFile()), "! from our own run\n92144 4.200000e+01 2.000000e-01\n"
                                             "92145 4.900000e+01 1.000000e-01\n92146 5.000000e+01 1.000000e-01\n");
    EXPECT_NE(Content(masses.GetUserFile() + ".bak").find("oops"), std::string::npos);
}

TEST_F(MassFile, WriteProtected)
{
    s_mass masses;
    const std::string path = masses.GetUserFile();
    WriteWholeFile(path, "92146 50 0.1\n");
    // The owner may still read, so loading succeeds without a complaint and only the saving fails.
    std::filesystem::permissions(path, std::filesystem::perms::owner_read);
    EXPECT_EQ(masses.LoadDatabase(), "");
    masses.SetUserValue(236, 92, 42, 0.2, 1);
    EXPECT_FALSE(masses.SaveUserFile());
    EXPECT_EQ(Content(path), "92146 50 0.1\n");
    // A failed save costs nothing in memory: the new value is still there for another attempt,
    // while the file keeps its old content.
    EXPECT_DOUBLE_EQ(masses.Lookup(236, 92, nullptr, s_me_table::Kind::UserFile), 42);
}

TEST_F(MassFile, NoPlaceForTheUserFile)
{
    std::filesystem::remove_all(Paths().userDir);
    s_mass masses;
    EXPECT_NE(masses.LoadDatabase().find("cannot be written"), std::string::npos);
    EXPECT_FALSE(masses.userFileCreated);
    EXPECT_FALSE(masses.SaveUserFile());
    // Without a place for the file the masses still come from the built-in data, so calculations
    // go on.
    EXPECT_NEAR(masses.Lookup(238, 92), 47.31, 0.01);
}

// Both objects answer for the same 71 tin isotopes, one with N rising and one with N falling. If
// an estimate were stored and then served as a neighbour for the next one, the two would drift
// apart. The comparison is therefore exact, without a tolerance.
TEST(Masses, EstimatesDoNotDependOnTheOrderOfQuestions)
{
    s_mass upwards, downwards;
    upwards.ReadNuclideDatabase();
    downwards.ReadNuclideDatabase();
    upwards.FillWorkingTable();
    downwards.FillWorkingTable();
    const int Z = 50, first = 60, last = 130;
    std::vector<double> values;
    for (int N = first; N <= last; ++N) values.push_back(upwards.Lookup(Z + N, Z));
    for (int N = last; N >= first; --N) EXPECT_EQ(downwards.Lookup(Z + N, Z), values[N - first]) << N;
}

// The formula corrected to the neighbours must meet a mass that was left out.
TEST(Masses, EstimateOfAKnownMass)
{
    s_mass masses;
    masses.ReadNuclideDatabase();
    const double known = masses.Lookup(120, 50, nullptr, s_me_table::Kind::UserFile);
    // An undefined value takes the nucleus out of the user's table, so the next lookup has to
    // estimate it. The known mass must be fetched before this step.
    masses.SetUserValue(120, 50, NoValue, NoValue, 0);
    double error = 0;
    EXPECT_NEAR(masses.Lookup(120, 50, &error, s_me_table::Kind::UserFile), known, 1.5);
    EXPECT_GT(error, 0);
}

TEST(Masses, OfIons)
{
    // AME2012: 4He 4.002603254 u; removing both electrons leaves 4.001506179 u, the mass of the alpha particle
    const Celement helium(2, 2);
    EXPECT_NEAR(helium.GetAtomicMass(), 4.002603254, 2e-9);
    EXPECT_NEAR(helium.GetNuclearMass(), 4.001506179, 2e-9);
    // With the option at 0 the binding of the electrons is left out, so the nucleus comes out too
    // light by 79 eV. The tolerance of 2 eV corresponds to about 2e-9 u, as in the lines above.
    Options().ionization_energy = 0;
    EXPECT_NEAR((4.001506179 - helium.GetNuclearMass()) * 931.494061e6, 79.005, 2);    // eV, the binding of both
    // Options are shared by all tests of the process, so the defaults must be back before the next
    // one runs.
    Options() = {};

    const Celement photon(0, 0, -1, false);
    EXPECT_EQ(photon.GetAtomicMass(), 0);
    EXPECT_EQ(photon.GetMassExcess(), 0);
}

TEST_F(MassFile, IonisationFile)
{
    Paths().ionisationFile = InUserBin("ionization.csv");
    WriteWholeFile(Paths().ionisationFile, "1,1,13.6,1,1s.3\n2,2,24.587,1,1s2.9\n2,1,54.418,0\nnonsense\n3,4,1,0\n");
    const s_ionization energies;
    EXPECT_EQ(energies.GetStatus(), 0);
    // The two are the line of plain text and the last one, whose second column 4 exceeds its Z =
    // 3.
    EXPECT_EQ(energies.GetUnreadableLines(), 2);
    // The neutral atom needs both steps, 24.587 + 54.418 = 79.005 eV. With one electron gone only
    // 54.418 eV remain, and the bare nucleus has nothing left to remove.
    EXPECT_NEAR(energies.GetElectronBinding(2, 0), 79.005, 1e-5);
    EXPECT_NEAR(energies.GetElectronBinding(2, 1), 54.418, 1e-5);
    EXPECT_EQ(energies.GetElectronBinding(2, 2), 0);
    EXPECT_EQ(energies.GetShellPicture(1, 0), 3);
    EXPECT_EQ(energies.GetShellPicture(2, 0), 0);
    EXPECT_EQ(energies.GetShellText(2, 1), "1s2.9");
    EXPECT_EQ(energies.GetShellText(2, 2), " ");

    Paths().ionisationFile = InUserBin("missing.csv");
    // The path is read at construction, so a new object is needed to see the changed one.
    EXPECT_EQ(s_ionization().GetStatus(), -1);
}

TEST(LiquidDrop, HandCalculation)
{
    struct Case { const char* what; double A, Z; int set; bool corrections; double energy_MeV; };
    const Case cases[] = {
        {"208Pb: 3186.0064 - 569.8512 - 782.1802 - 209.2073 + 0.8014", 208, 82, 0, true, 1625.569},
        {"208Pb", 208, 82, 1, true, 1624.738},
        {"208Pb without shells", 208, 82, 2, false, 1624.062},
        {"208Pb, double magic", 208, 82, 2, true, 1635.195},
        {"deuteron", 2, 1, 2, true, 2.224},
        {"4He", 4, 2, 2, true, 28.220},
        {"nothing", 0, 0, 2, true, NoValue},
        {"no such set", 208, 82, 3, true, NoValue},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Rows that expect NoValue pass here too, since the result then equals the expectation
        // exactly: A = 0 and a set beyond 2 have no energy.
        EXPECT_NEAR(LiquidDropBindingEnergy(c.A, c.Z, c.set, c.corrections), c.energy_MeV, 0.002);
    }
    // The same shell term separates the two rows of set 2 for 208Pb: 1635.195 - 1624.062 = 11.133
    // MeV. It is negative here because stronger binding makes the mass smaller.
    EXPECT_NEAR(GetMassFormulaCorrection(Celement(82, 126)), -11.132, 0.001);
}
