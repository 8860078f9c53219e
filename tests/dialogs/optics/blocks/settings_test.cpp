// What is special to the dialog of each kind of block.

#include "dialogs/optics/blocks/blockdialogs.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_wien.h"
#include "dialogs/materials/calculators/gasdendlg.h"
#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/optics/delay/delaydlg.h"
#include "dialogs/optics/delay/delayfiledlg.h"
#include "dialogs/optics/drifts/multipoledlg.h"
#include "dialogs/optics/drifts/quadcalibr.h"
#include "dialogs/optics/drifts/rotatedlg.h"
#include "dialogs/optics/drifts/shiftdlg.h"
#include "dialogs/optics/electric/wiendlg.h"
#include "dialogs/optics/magnets/d6dlg.h"
#include "dialogs/optics/magnets/gnsdlg.h"
#include "dialogs/optics/magnets/soldlg.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "dialogs/optics/rf/buncherdlg.h"
#include "platform/text.h"

#include <gmock/gmock.h>

namespace {

using testing::StartsWith;

TEST_F(BlockDialogs, NeighboursFillAllRowsOfADipoleWhicheverIsSelected)
{
    auto& dipole = static_cast<BLOCK_D&>(*FindBlockByLabel("D2"));
    const double brho = dipole.GetBrho();
    // The header gives columns, then rows. The first two columns make 100 units of current per
    // unit of field, which is the factor expected below; the third column has other numbers and
    // must not be taken for the field.
    dipole.SetCalibrationFileName(WriteTable("d.cal", "4 3\n0 0 0 any\n100 1 1.1 7\n200 2 2.2 -3\n"));
    TBrhoDlg dialog(host, dipole);
    for (const int row : {2, 3})
        for (const int button : {TDOB::FromPrevious, TDOB::FromNext}) {
            // The 1 typed first spoils the setting through the selected row, so the old rigidity
            // can come back only if the button really tunes the dipole.
            Do(dialog, {{TDOB::Selector + row}, {TDOB::Value + row, "1"}, {button}});
            EXPECT_NEAR(dipole.GetBrho(), brho, 1e-3);
            EXPECT_NEAR(dialog.Number(TDOB::Value + 3), 100 * brho / dipole.radius_m, 0.05);
        }

    dipole.SetCalibrationFileName(WriteTable("d.cal", "2 3\n0 0\n100 1\n200 0.9\n"));
    TBrhoDlg falling(host, dipole);
    EXPECT_THAT(user.heard.back(), StartsWith("Bad format!\nd.cal, line 4"));
}

TEST_F(BlockDialogs, CancelAlsoTakesBackWhatWasTunedAround)
{
    const std::string before = SavedText();
    Edit(*FindBlockByLabel("D2"), [&](Dialog& d) {
        Do(d, {{TDOB::Selector}, {TDOB::Value, "3.5"}, {TDOB::OtherBlocks}});
        // Makes sure that the neighbours were really retuned. Without this check the comparison
        // after Cancel would also pass if the button did nothing.
        for (const char* label : {"D1", "D4"}) EXPECT_LT(static_cast<BLOCK_D*>(FindBlockByLabel(label))->GetBrho(), 3.7);
        Press(d, Dialog::Cancel);
    });
    EXPECT_EQ(SavedText(), before);
}

TEST_F(BlockDialogs, GasOfASeparator)
{
    using G = TGNSDlg;
    G dialog(host, Append<BLOCK_GFS>(BlockKind::GasFS));
    // The automatic length is the arc: 2 m times 30 degrees, or 0.5236 rad, gives 1.047 m.
    Do(dialog, {{G::Radius, "2"}, {G::Angle, "30"}});
    EXPECT_EQ(dialog.Text(G::GasLength), "1.047");
    Do(dialog, {{G::AutomaticLength}, {G::GasLength, "1"}});
    // The result fits helium at 1 torr: 4.003 g in 24.06 l make 0.166 mg/cm3 at 760 torr, hence
    // 0.000219 at 1 torr, and 0.0219 mg/cm2 over the 1 m typed before.
    DoBehind(dialog, G::CalculateDensity, {{TGasDenDlg::Temperature, "293.15"}, {TGasDenDlg::Pressure, "1"}});
    EXPECT_EQ(dialog.Text(G::Pressure), "1");
    EXPECT_EQ(dialog.Text(G::GasThickness), "0.0219");
    // Another gas has to keep the length, the temperature and the pressure. N2 weighs 28 against 4
    // for helium, so the thickness grows sevenfold, from 0.0219 to 0.153.
    DoBehind(dialog, G::ChooseGas, {{TThicknessDlg::ElementZ, "7"}, {TThicknessDlg::Stoich, "2"}});
    EXPECT_EQ(dialog.Text(G::GasThickness), "0.153");
    using T = TThicknessDlg;    // helium and argon in equal parts: 21.98 g in 24.06 l
    DoBehind(dialog, G::ChooseGas, {{T::ElementZ, "2"}, {T::Stoich, "1"}, {T::Used + 1}, {T::ElementZ + 1, "18"}});
    EXPECT_EQ(dialog.Text(G::Density), "0.914");
    Press(dialog, G::GasNo);
    EXPECT_FALSE(dialog.Control(G::Pressure)->isVisibleTo(&dialog));
    EXPECT_TRUE(dialog.IsChecked(G::BySettingCharge));
}

TEST_F(BlockDialogs, ACompensatingDipoleFindsTheInclinationWithoutDispersionAndTunesNothing)
{
    using C = TD6Dlg;
    Blocks().DeleteSpectrometer();
    auto& first = Append<BLOCK_D>(BlockKind::Dipole);
    first.angle_deg = -10;
    // The angle was written straight into its field, so the map has to be calculated by hand
    // before the scan can build on it.
    first.CalcMatrix(false);
    auto& magnet = Append<BLOCK_D6>(BlockKind::CompDip);
    auto& behind = Append<BLOCK_D>(BlockKind::Dipole);
    // An odd rigidity as a marker: neither the scan nor Ok may retune the block behind the magnet.
    behind.SetBrho(1.234);
    C dialog(host, magnet);
    // The limits are typed the wrong way round, 25 as the minimum and 0.3 as the maximum. The
    // dialog has to put them in order, which is why minAngle_deg is expected to be 0.3 at the end.
    Do(dialog, {{C::Selector}, {C::Value, "2.5"}, {C::MinAngle, "25"}, {C::MaxAngle, "0.3"}, {C::FirstParameter + 3},
                {C::FindMinimum}});
    // Two opposite bends of about the same angle leave no angular dispersion.
    const std::string result = dialog.Text(C::ScanResult);
    ASSERT_THAT(result, StartsWith("AbsMinimum->  \"T/D\"=0.0  at  Angle="));
    // The text has an equals sign in front of the minimum as well, so the angle is cut off behind
    // the last one. It is typed back into the dialog as it stands.
    const std::string angle = result.substr(result.rfind('=') + 1);
    EXPECT_NEAR(std::stod(angle), 10, 0.5);
    EXPECT_EQ(LastPlot(dialog).panes.size(), 4u);

    // The first Ok is answered with No and must not refresh anything; the second one, answered
    // with Yes, goes through.
    user.answers = {Answer::No, Answer::Yes};
    Do(dialog, {{C::Inclination, angle.c_str()}, {Dialog::Ok}});
    EXPECT_EQ(refreshes, 0);
    Press(dialog, Dialog::Ok);
    EXPECT_NEAR(magnet.cumulative(1, 5), 0, 0.002);
    EXPECT_EQ(magnet.minAngle_deg, 0.3);
    EXPECT_EQ(magnet.GetBrho(), 2.5);
    EXPECT_EQ(behind.GetBrho(), 1.234);
}

TEST_F(BlockDialogs, ACompensatingDipoleBendsTheSameIonsByAnotherAngle)
{
    auto& magnet = Append<BLOCK_D6>(BlockKind::CompDip);
    magnet.SetBrho(3.88);
    TD6Dlg dialog(host, magnet);
    // Another inclination changes the path and not the ions, so the rigidity stays at 3.88 and the
    // field remains the rigidity over the radius.
    Type(dialog, TD6Dlg::Inclination, "12");
    EXPECT_EQ(magnet.GetBrho(), 3.88);
    EXPECT_NEAR(dialog.Number(TDOB::Value + 1), 3.88 / magnet.radius_m, 1e-5);
}

TEST_F(BlockDialogs, AWienFilterKeepsItsVelocityAndItsDispersion)
{
    using W = TWienDlg;
    auto& filter = Append<BLOCK_Wien>(BlockKind::Wien);
    W dialog(host, filter);
    Do(dialog, {{W::FromPrevious}, {W::KeepElectric}, {W::LengthRatio, "1"}});
    EXPECT_NEAR(filter.GetVelocity(), 0.4297, 0.0005);
    EXPECT_THAT(dialog.Text(W::Value + 1), StartsWith("0.000776"));

    // Sets a known field of 3000 kV/m, to which the way back from the dispersion is compared
    // further down.
    Do(dialog, {{W::ElementModeButton}, {W::Value, "3000"}, {W::FromPrevious}});
    // The calculator is left with Cancel, so the coefficient arrives while the map stays
    // untouched: element (0, 1) is still 0.
    DoBehind(dialog, W::CalculateMatrix, {{1292}}, Dialog::Cancel);    // the coefficient alone
    EXPECT_LT(filter.dispersionCoef, 0);
    EXPECT_EQ(filter.matrix(0, 1), 0);
    const std::string dispersion = dialog.Text(W::Dispersion);
    // The reverse way: with the dispersion kept and the same velocity, tuning has to find the 3000
    // kV/m from which that dispersion came.
    Do(dialog, {{W::KeepDispersion}, {W::FromPrevious}});
    EXPECT_NEAR(filter.field_kVm, 3000, 0.01);
    EXPECT_EQ(dialog.Text(W::Dispersion), dispersion);

    // Tuned from outside the dialog, the map follows too.
    const double before = filter.matrix(2, 5);
    // In this mode the electric field is given and tuning adapts the magnetic one. The dispersion
    // is proportional to the field, so half the field must give half of element (2, 5).
    filter.fieldMode = BLOCK_Wien::ChangeB;
    filter.field_kVm /= 2;
    TuneBlockForFragment(filter);
    EXPECT_NEAR(filter.matrix(2, 5), before / 2, 1e-6);
}

TEST_F(BlockDialogs, AWienFilterTakesItsCoefficientFromAnImportedMap)
{
    using W = TWienDlg;
    auto& filter = Append<BLOCK_Wien>(BlockKind::Wien);
    filter.field_kVm = 3000;
    TuneBlockForFragment(filter);
    // The 0.25 cm/% of the file has to arrive as 2.5 mm/%, ten times the number, both in the
    // dialog and in the map.
    user.names = {WriteTable("filter.cosy", " 0.0 0.0 0.25 0.0 0.0 000001\n")};    // (y|d) in cm/%
    user.answers = {Answer::Yes};
    {
        W dialog(host, filter);
        DoBehind(dialog, W::OpticalMatrix, {{TBlockOpticMatrixDlg::ImportCosy}});
        Do(dialog, {{W::FromMatrix}, {W::Ok}});
        EXPECT_EQ(dialog.Text(W::Dispersion), "2.500");
        EXPECT_NEAR(filter.matrix(2, 5), 2.5, 1e-9);
    }

    // Changes the map behind the back of the dialogs. The coefficient has to be taken from the map
    // as it is now, and not from the 2.5 imported earlier.
    filter.matrix(2, 5) = -4;    // as when the linked files are read again
    W dialog(host, filter);
    Press(dialog, W::FromMatrix);
    EXPECT_EQ(dialog.Text(W::Dispersion), "-4.000");
}

TEST_F(BlockDialogs, NothingIsTunedToTheSpeedOfLightBehindALayerThatStopsTheFragment)
{
    // 1e5 mg/cm2 are 100 g/cm2, enough to stop the fragment. There is no velocity to tune to
    // behind it, and both blocks have to show this by a rigidity of 0.
    Append<BLOCK_M>(BlockKind::Material).material.SetThickness(1e5, ThicknessUnit::MgCm2);
    BLOCK_Optic &filter = Append(BlockKind::Wien), &dipole = Append(BlockKind::Dipole);
    RetuneTunedBlocks(&filter);
    EXPECT_EQ(filter.GetBrho(), 0);
    EXPECT_EQ(dipole.GetBrho(), 0);
}

TEST_F(BlockDialogs, ASavedCavityKeepsTheDigitsOfItsGap)
{
    // Four decimals on purpose: a file that kept three would bring back 0.013 or 0.012.
    Edit(Append(BlockKind::RFbuncher), [](Dialog& d) { Do(d, {{TBuncherDlg::FieldLength, "0.0125"}, {Dialog::Ok}}); });
    ASSERT_EQ(WriteDocumentFile(folder + "/line.kpp", FilePart::Document), "");
    OpenSetup(folder + "/line.kpp");
    // The block is looked up in the setup just read, since a reference from before OpenSetup would
    // not show what the file holds.
    EXPECT_DOUBLE_EQ(Blocks().Last()->GetLength(), 0.0125);
}

TEST_F(BlockDialogs, CoilOfASolenoid)
{
    using S = TSolDlg;
    auto& solenoid = Append<BLOCK_Sol>(BlockKind::Solenoid);
    AppendDrift(5);
    S dialog(host, solenoid);
    Do(dialog, {{S::Selector + 1}, {S::Value + 1, "59"}});
    EXPECT_EQ(dialog.Text(S::Value), "3.48666");
    // A new coil length is shared out evenly, so each half of 0.8 m becomes 0.4 m.
    Type(dialog, S::CoilLength, "0.8");
    EXPECT_EQ(dialog.Text(S::SecondHalf), "0.4");

    Pick(dialog, S::TuningBlock, 1);
    // Entries are counted from 0 and the legend from 1, so entry 4 is the parameter that the plot
    // calls 05.
    Pick(dialog, S::TuningParameter, 4);
    Do(dialog, {{S::FromPrevious}, {S::TuningPlot}});
    const Curve& size = Curves(LastPlot(dialog), 1).at(0);
    EXPECT_EQ(size.legend, "05. beam sigma: R (X&Y)");
    // Tuning has to reach both the block and the text, which shows the field with five decimals.
    EXPECT_EQ(dialog.Text(S::Value), NumberText("%.5f", solenoid.solenoid.maxField));

    // A half of 0.3 m does not fit the coil of 0.8 m, so Ok is refused. The dialog stays usable,
    // and the second Ok gives the block the length of the coil.
    Do(dialog, {{S::NonDrift}, {S::FirstHalf, "0.3"}, {Dialog::Ok}});
    EXPECT_THAT(user.heard.back(), testing::EndsWith("Error is the Solenoid Geometry!"));
    Do(dialog, {{S::NonDrift}, {Dialog::Ok}});
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(solenoid.GetLength(), 0.8);
}

TEST_F(BlockDialogs, CurrentAndRigidityOfAQuadrupole)
{
    using M = TMultipoleDlg;
    BLOCK_Drift& lens = AppendDrift(1, DriftMode::Multipole);
    // The cases build on each other: the first needs q.cal to be absent, the others write it. In
    // the last table 10 A give 4 kG, so -5 kG needs 12.5 A, and the sign of the field passes to
    // the current.
    const struct { const char *table, *shown; } cases[] = {
        {nullptr, "Calibration file is absent!"},
        {"2 3\n0 0\n10 5\n20 4\n", "Bad format!"},
        {"3 3\n0 0 0.9\n10 4 0.8\n20 8 0.7\n", "-12.50 A"}};
    lens.SetCalibrationFileName("q.cal");
    lens.quadField_kG = -5;
    for (const auto& c : cases) {
        if (c.table) WriteTable("q.cal", c.table);
        EXPECT_EQ(M(host, lens).Text(M::Current), c.shown);
    }
    M dialog(host, lens);
    // Back from current to field: 15 A lie halfway between 10 A with 4 kG and 20 A with 8 kG,
    // hence 6 kG.
    DoBehind(dialog, M::FieldCalibration, {{TQuadCalibr::ByCurrent}, {TQuadCalibr::Current, "15"}});
    EXPECT_EQ(dialog.Text(M::Field), "6");
    Do(dialog, {{M::FixedRigidity, "2"}, {M::Rescale}});
    // Rescaling keeps the strength of the lens for another rigidity, so the field grows with the
    // rigidity of the block over the 2 Tm typed in.
    EXPECT_NEAR(lens.quadField_kG, 6 * lens.GetBrho() / 2, 1e-12);

    // A table from the package has to pass the same reader; an empty text means that it found no
    // error.
    CalibrationTable shipped;
    EXPECT_EQ(shipped.Read(SourceFolder() + "data/package/calibrations/R2600/Q1.cal",
                           {CalibrationTable::Current, CalibrationTable::FieldRead}), "");
}

TEST_F(BlockDialogs, RotationAndShift)
{
    auto& rotation = Append<BLOCK_Rotate>(BlockKind::Rotate);
    rotation.SetAngle(22.5);
    TRotateDlg turning(host, rotation);
    EXPECT_EQ(turning.Text(TRotateDlg::Angle), "22.5");
    Press(turning, Dialog::Ok);
    EXPECT_EQ(rotation.GetAngle(), 22.5);

    using S = TShiftDlg;
    auto& shift = Append<BLOCK_Shift>(BlockKind::Shift);
    S dialog(host, shift);
    // The first values are in millimetres and mrad: 10 mrad are 0.57 degrees. After the change of
    // unit, Y is typed in centimetres, and its 1.5 has to be stored as 15.
    Do(dialog, {{S::X, "12.34"}, {S::AngleX, "10"}, {S::Centimetres}, {S::Y, "1.5"}});
    EXPECT_EQ(dialog.Text(S::X), "1.23");
    EXPECT_EQ(dialog.Text(S::DegreesX), "0.57");
    Do(dialog, {{S::Millimetres}, {Dialog::Ok}});
    // The display in centimetres had rounded 12.34 mm to 1.23. The block must still get the typed
    // value, and not 12.3 from the rounded text.
    EXPECT_EQ(shift.shift[0], 12.34);
    EXPECT_EQ(shift.shift[2], 15);
}

TEST_F(BlockDialogs, ADelayOfOneHalfLifeHalvesTheRateAndAFileTakesItsShare)
{
    using D = TDelayDlg;
    // Measured before the delay is appended, as the reference for the half-life.
    const double before = FreshRate();
    auto& delay = Append<BLOCK_Delay>(BlockKind::Delay);
    D dialog(host, delay);
    Do(dialog, {{D::TimeSection}, {D::TimeSection + D::RegionValue, "1.013"}, {D::RateSection}});    // of 42S
    const double half = FreshRate();
    EXPECT_NEAR(half / before, 0.5, 0.003);

    constexpr int file = D::RateSection + D::RegionValue;
    // The two names are handed out in turn. The first table promises three rows and has two, so it
    // must be refused and leave the cell at its dashes; the second one is good.
    user.names = {WriteTable("short.eff", "3 0 0\n1 0.5\n2 0.4\n"),
                  SourceFolder() + "data/package/calibrations/gas_cell.eff"};
    DoBehind(dialog, file, {{TDelayFileDlg::OpenFile}});
    EXPECT_EQ(user.heard.back(), "n_row parameter > actual row number | short.eff");
    EXPECT_EQ(dialog.Text(file), "---");
    DoBehind(dialog, file, {{TDelayFileDlg::OpenFile}});
    // Compared with the halved rate, because the time section stays in force when the file takes
    // its share.
    EXPECT_NEAR(FreshRate() / half, 0.3, 0.003);
    Press(dialog, D::RateSection + D::RegionPlot);
    EXPECT_EQ(Curves(LastPlot(dialog), 0).at(0).x.back(), 10);
}

}    // namespace
