/*
 * Drives small calculators and converters through their dialogs and compares the shown numbers
 * with hand calculations, published constants or the program's own physics functions. The tests
 * put their input into shared state such as the projectile, the target, the options and the paths,
 * then build the dialog, type or pick, and read its cells as text or numbers. Several of them also
 * check that refused input leaves blank cells, an error message or an untouched file instead of an
 * old result.
 */
#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "drive.h"
#include "examplesetup.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/tables/ionization.h"
#include "nucdata/tables/mass.h"
#include "numerics/rayrandom.h"
#include "platform/files.h"
#include "platform/text.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "utilities/calibration/aokdlg.h"
#include "utilities/calibration/calibratdlg.h"
#include "utilities/commands.h"
#include "utilities/ionmass/ionisationcalculdlg.h"
#include "utilities/masstable/vedomassdlg.h"
#include "utilities/meanerror/errormeandlg.h"
#include "utilities/physical/radlengthdlg.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

// The host is built from user and commands, so these have to be declared before it.
struct SmallTools : TestExperiment {
    SmallTools() { OpenExample(); }
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

TEST_F(SmallTools, TheFirstMagnetTellsEnergyAndThickness)
{
    using D = TCalibratDlg;
    Projectile() = Cproj(92, 146, 35, 80, 100, IntensityUnit::enA);
    // The assignment returns the material inside the target block, so the reference changes the
    // block itself and not a copy.
    Compound& target = Blocks().Target().material = Compound(4, 50, ThicknessUnit::MgCm2);
    // At 60 degrees the path doubles: 50 / cos 60 = 100 mg/cm2, the thickness the dialog has to
    // find.
    target.SetAngle(60);
    const Compound& stripper = Blocks().Stripper().material = Compound(41, 40, ThicknessUnit::MgCm2);
    // The ion passes the target first and then the stripper; the energy behind both sets the
    // magnet for charge 88. The dialog goes the opposite way, from the field back to 80 MeV/u and
    // to the thickness.
    const double behind = GetEnergyAfterMaterial(Projectile(), GetEnergyAfterMaterial(Projectile(), 80, target), stripper);
    FindFirstTuned()->SetBrho(BrhoFromEnergy(behind, Projectile().GetIonMass(88), 88));
    const std::string before = SavedText();

    D dialog(host);
    for (int cell : {D::EnergyCharge, D::ThicknessCharge}) Type(dialog, cell, "88");
    EXPECT_NEAR(dialog.Number(D::Energy), 80, 0.08);
    EXPECT_NEAR(dialog.Number(D::ThicknessByMass), 100, 0.5);
    // 100 mg/cm2 of beryllium at 1.848 g/cm3 is 541 microns.
    EXPECT_NEAR(dialog.Number(D::ThicknessByLength), 541, 3);
    // A charge above the 92 protons of uranium has no solution. The two cells together carry the
    // message.
    Type(dialog, D::ThicknessCharge, "93");
    EXPECT_EQ(dialog.Text(D::ThicknessByMass) + dialog.Text(D::ThicknessByLength), "0<q<92Error");
    EXPECT_EQ(SavedText(), before);

    // Without a spectrometer there is no magnet to take the field from: the cells stay blank, and
    // the other dialog starts from 1.
    Blocks().DeleteSpectrometer();
    const D without(host);
    EXPECT_EQ(without.Text(D::Energy) + without.Text(D::ThicknessByMass) + without.Text(D::ThicknessByLength), "");
    EXPECT_EQ(T_AOK_DLG(host).Text(T_AOK_DLG::Brho), "1");
}

TEST_F(SmallTools, AngleOnTheTarget)
{
    using D = T_AOK_DLG;
    D dialog(host);
    Type(dialog, D::Brho, "2");
    Type(dialog, D::Angle, "2");
    // by hand: 20 kG m x 30.79 / 60; 20 kG m x 0.048695 rad / 0.318961 m
    EXPECT_EQ(dialog.Text(D::FirstMagnet + 1) + " " + dialog.Text(D::FirstMagnet + 2), "10.263 545.7");
    EXPECT_EQ(dialog.Text(D::SecondMagnet + 1) + " " + dialog.Text(D::SecondMagnet + 2), "3.053 93.02");
    // The field of the second magnet grows with Brho, 3.053 x 6.8 / 2 = 10.38, and its cells are
    // then left blank.
    Type(dialog, D::Brho, "6.8");
    EXPECT_EQ(dialog.Text(D::SecondMagnet + 1) + dialog.Text(D::SecondMagnet + 2), "");
}

TEST_F(SmallTools, RadiationLengthsOfTheParticleDataGroup)
{
    // Hydrogen with two atoms, to which the second ingredient is added as oxygen; its number of
    // atoms is left as it is.
    Compound water(1);
    water.SetIngredientAtoms(0, 2);
    water.SetIngredientUsed(1, true);
    water.SetIngredientZ(1, 8);
    const std::pair<Compound, double> cases[] = {{Compound(1), 63.04}, {Compound(6), 42.70}, {Compound(82), 6.37}, {water, 36.08}};
    for (const auto& [material, length_gcm2] : cases) {
        Blocks().Target().material = material;
        // The dialog takes the target material when it is built, so a new one is needed for each
        // case.
        EXPECT_NEAR(TRadLengthDlg(host).Number(TRadLengthDlg::Tsai) / length_gcm2, 1, 0.003) << material.BuildFormula();
    }
}

TEST_F(SmallTools, IonMassesNeedTheirIonisationEnergies)
{
    // The table is shared with other tests, so a copy is kept and put back below. It is emptied
    // and its path spoilt, so that the command finds the energies neither in memory nor on disk.
    const s_ionization shipped = IonisationEnergies();
    Paths().ionisationFile += ".lost";
    IonisationEnergies() = s_ionization();
    BindUtilities(host);
    commands.Run(29914);
    IonisationEnergies() = shipped;
    EXPECT_THAT(user.heard, testing::ElementsAre("Ionisation Database is not opened! | Error!"));
}

TEST_F(SmallTools, NucleusElectronsAndBindingMakeTheAtom)
{
    using D = TIonisationCalculDlg;
    // The option stays 0 throughout, though the dialog shows binding energies; the last check
    // confirms that it has not been switched.
    Options().ionization_energy = 0;
    D dialog(host);
    Type(dialog, D::Element, "U");
    Type(dialog, D::MassNumber, "238");
    EXPECT_NEAR(dialog.Number(D::Mass), 238.05079, 1e-5);
    EXPECT_NEAR(dialog.Number(D::Binding), 762, 4) << "keV";
    // In keV, the nucleus plus 92 electrons of 511 each, less their binding, must give the atom.
    // The margin covers the rounding of the two masses shown in GeV.
    EXPECT_NEAR(1e6 * dialog.Number(D::MassInGeV + 2) + 92 * 510.99891 - dialog.Number(D::Binding), 1e6 * dialog.Number(D::MassInGeV), 1.1);
    // The entries go by charge from 0, so entry 91 leaves 92 - 91 = 1 electron.
    Pick(dialog, D::List, 91);
    EXPECT_NEAR(dialog.Number(D::Binding + 1), 131.8, 0.1) << "hydrogen-like uranium";
    // Entry 0 is the neutral atom, so the mass of the ion must equal that of the atom.
    Pick(dialog, D::List, 0);
    Type(dialog, D::MassNumber, "235");
    EXPECT_EQ(dialog.Text(D::Mass + 1), dialog.Text(D::Mass));
    EXPECT_NEAR(dialog.Number(D::Mass + 1), 235.04393, 1e-5);

    Type(dialog, D::MassNumber, "289");
    Type(dialog, D::ProtonNumber, "114");
    // For element 114 the binding and the shells stay blank, but the mass is still given.
    EXPECT_EQ(dialog.Text(D::Binding) + dialog.Text(D::Shells), "");
    EXPECT_NEAR(dialog.Number(D::Mass), 289.19, 0.01);
    EXPECT_EQ(Options().ionization_energy, 0);
}

TEST_F(SmallTools, ErrorsOfTheMean)
{
    // The Monte Carlo errors below are drawn at random; a fixed seed makes them the same in each
    // run.
    SeedRays(1);
    const auto make = [](double unit) {    // 1024 equal weights
        // These three lines hold no full row and must be passed over, so 1024 rows remain. The
        // rows themselves mix comma, blank and tab as separators.
        std::string text = "! X dX Y dY\nnothing\n5\n";
        for (int i = 0; i < 1024; ++i) AppendFormat(text, "%g, %g\t100 2\n", i * unit, 3 * unit);
        return MeanData(text, MeanColumns::X_dX_Y_dY);
    };
    const MeanData metres = make(1), millimetres = make(1000);
    ASSERT_EQ(metres.GetRowCount(), 1024);
    // The spread of the whole numbers 0 to 1023 is sqrt((1024^2 - 1) / 12) = 295.6, and their mean
    // is 1023 / 2 = 511.5. The error of the mean is then 295.6 / 32 = 9.24.
    const double sigma = std::sqrt((1024.0 * 1024 - 1) / 12);
    EXPECT_NEAR(metres.Get(MeanValue), 511.5, 1e-9);
    EXPECT_NEAR(metres.Get(MeanStatisticalError), sigma / std::sqrt(1024), 1e-9);
    EXPECT_NEAR(metres.Get(DeviationStatisticalError), sigma / std::sqrt(2048), 1e-9);
    EXPECT_NEAR(metres.Get(MeanMonteCarloError) / metres.Get(MeanInstrumentalError), 1, 0.05);
    EXPECT_NEAR(metres.Get(DeviationMonteCarloError) / metres.Get(DeviationInstrumentalError), 1, 0.05);
    // A change of unit must scale each result by 1000. The Monte Carlo errors are drawn anew for
    // each data set and agree just within their scatter, hence the wider margin.
    for (int which = 0; which < MeanResultCount; ++which)
        EXPECT_NEAR(millimetres.Get(MeanResult(which)) / metres.Get(MeanResult(which)), 1000,
                    which == MeanMonteCarloError || which == DeviationMonteCarloError ? 60 : 0.1) << which;
}

TEST_F(SmallTools, NoOldMeanStaysBesideABadFile)
{
    using D = TErrorMeanDlg;
    WriteWholeFile(folder + "/bad.txt", "! nothing\n1\n2\n");
    WriteWholeFile(folder + "/empty.txt", "1 0\n2 0\n");
    D dialog(host);
    // The order matters: the check after the loop expects the message for bad.txt, the last file
    // opened.
    for (const char* bad : {"/empty.txt", "/bad.txt"}) {
        // The names answer the file questions in turn: a good file to open, a folder that does not
        // exist to save into, then the bad file.
        user.names = {ProgramFolder() + "results/position_spectrum.txt", folder + "/no/such_err", folder + bad};
        Press(dialog, D::Open);
        EXPECT_NEAR(dialog.Number(D::Result + int(MeanValue)), 1.5, 0.2);
        Press(dialog, D::Save);
        EXPECT_THAT(user.heard.back(), HasSubstr("Cannot write"));
        Press(dialog, D::Open);
        // The mean of the good file was shown until now and must give way to dashes, with saving
        // and plotting locked.
        EXPECT_EQ(dialog.Text(D::Result + int(MeanValue)), "--");
        EXPECT_FALSE(dialog.Control(D::Save)->isEnabled() || dialog.Control(D::PlotData)->isEnabled());
    }
    EXPECT_THAT(user.heard.back(), HasSubstr("Bad format!"));
}

TEST_F(SmallTools, AConvertedTableIsAFileOfMasses)
{
    // Writes the source, converts it through the dialog and reads the result. It reads table.kme
    // whatever the name, so the source must be called table as well.
    const auto convert = [&](const std::string& name, const std::string& text) {
        WriteWholeFile(folder + name, text);
        T_VEDOmassDlg dialog(host);
        user.names = {folder + name};
        Press(dialog, T_VEDOmassDlg::OpenFile);
        Press(dialog, Dialog::Ok);
        s_me_table table;
        table.Read(folder + "/table.kme");
        return table;
    };
    const s_me_table sample = convert("/table.vmass", ReadTextFile(ProgramFolder() + "files/neon_to_calcium.vmass").value());
    EXPECT_TRUE(sample.IsComplete());
    for (int Z = 10; Z <= 20; Z += 2)
        for (int A = 2 * Z; A <= 2 * Z + 10; A += 2) EXPECT_NEAR(sample.GetValue(A, Z), Masses().Lookup(A, Z), 0.001);

    // 21Ne: -170 + 2; 23Na: -189 + 3; 25Mg: -208 + 1; 24Na: (23Ne + 25Mg) / 2 + 3 with 23Ne = -185 + 2
    const std::string text = "; five nuclei\n10 10 -160 1 1\n10 12 -180 2 3 first\n10 14 -190 2 1\n12 12 -198 4 1\n12 14 -218 4 1\n14 14 -236 1\n";
    const s_me_table table = convert("/table.vmass", text);
    // Takes the mass excesses of the free neutrons and hydrogen atoms off the one in the table.
    // What is left is the negative binding energy, the form in which the source text gives its
    // values.
    const auto energy = [&](int A, int Z) { return table.GetValue(A, Z) - (A - Z) * 8.0713171 - Z * 7.2889705; };
    EXPECT_NEAR(energy(21, 10), -168, 1e-4);
    EXPECT_NEAR(energy(23, 11), -186, 1e-4);
    EXPECT_NEAR(energy(24, 11), -192, 1e-4);
    EXPECT_EQ(table.GetValue(28, 14), NoValue) << "its line lacks a gap";

    // Here the source would be its own output file. The conversion is refused and the text stays
    // as it was.
    convert("/table.kme", text);
    EXPECT_THAT(user.heard.back(), HasSubstr("NOT been created"));
    EXPECT_EQ(ReadTextFile(folder + "/table.kme"), text);
    // The path is set and the file written in one statement, so the dialog can convert with Ok
    // alone. A source without data must leave no table behind.
    WriteWholeFile(Paths().massTableConversionFile = folder + "/none.vmass", "! no data\n");
    Press(T_VEDOmassDlg(host), Dialog::Ok);
    EXPECT_FALSE(ReadWholeFile(folder + "/none.kme"));
}
