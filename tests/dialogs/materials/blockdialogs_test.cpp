// The dialogs of target, stripper, materials and wedge.

#include "beamline/blocks/block_drift.h"
#include "beamline/calcblock.h"
#include "dialogs/materials/blocks/defectdlg.h"
#include "dialogs/materials/blocks/wedgedlg.h"
#include "dialogs/materials/calculators/absorbeddosedlg.h"
#include "dialogs/materials/commands.h"
#include "dialogs/materials/degrader/curveddlg.h"
#include "dialogs/materials/degrader/curvedwedgedlg.h"
#include "dialogs/materials/degrader/customshapedlg.h"
#include "experiment/setuptext.h"
#include "materialdialogs.h"
#include "nucdata/proj.h"
#include "plots/dialogs/channelcalibrationdlg.h"
#include "transport/registry.h"
#include "windows/blockdialogs.h"
#include "windows/blockdialogs/accdlg.h"
#include "windows/blockdialogs/blockoptiondlg.h"

namespace {

using D = TThicknessDlg;
using W = TWedgeDlg;

// Drives the dialogs through their controls, as a user would, and then looks at the document, at
// the messages and at how often the calculated rates were dropped. Edit goes the whole way through
// EditBlock, so the commands a dialog sends reach the handlers bound here; several tests build the
// dialog directly where its cells and messages are enough. ChangeEverything and DesignDegrader
// touch whatever the dialog at hand lets a user touch, so one pair of helpers serves target,
// stripper, materials and wedge.
struct BlockDialogs : MaterialDialogs {
    BlockDialogs()
    {
        BindMaterialDialogs(host);
        for (int id : {CheckRates, RefreshSetup})
            commands.On(id, [this] {
                // exchange stores the new description and hands back the old one, so before ==
                // setup means nothing that the rates depend on has changed since the last look.
                // Without this test a plain refresh would count as a loss of the rates.
                if (const std::string before = std::exchange(setup, DescribeSetup().rates); before == setup) return;
                ++cleared;
                ClearCalculatedNuclei();
            });
    }
    void Edit(BLOCK& block, std::function<void(D&)> drive)
    {
        // Taken before the dialog opens, so that changes a test made directly to the document are
        // not charged to the dialog.
        setup = DescribeSetup().rates;
        // The driver has to be registered before EditBlock, which opens the dialog that it will
        // drive.
        NextDialog<D>(drive);
        EditBlock(host, block);
        // Lets events that are still queued run now, before the test looks at the document.
        QCoreApplication::processEvents();
    }
    static bool IsUsable(const Dialog& dialog, int id)
    {
        // isVisibleTo asks whether the control would show if the dialog did, so it also works for
        // a dialog that was built but not shown. A widget without a readOnly property yields an
        // invalid value, which toBool turns into false, so buttons pass this part.
        const QWidget* const control = dialog.Has(id) ? dialog.Control(id) : nullptr;
        return control && control->isVisibleTo(&dialog) && control->isEnabled() &&
               !control->property("readOnly").toBool();
    }
    static BLOCK_M& AddLayer(BlockKind kind, BLOCK* after = nullptr)
    {
        auto& layer = static_cast<BLOCK_M&>(*CreateBlock(kind, "", after));
        // 100.0 / 3 has no short decimal form. A dialog that read its rounded cell back on an idle
        // OK would change the thickness, and the comparison of the saved text could tell.
        if (kind == BlockKind::Material) layer.material = Compound(14, 100.0 / 3);
        ResultColumns().Rebuild();
        return layer;
    }

    // Whatever the dialog of the wedge offers in its present mode, confirmed.
    static void DesignDegrader(Dialog& dialog, int intervals)
    {
        // The order matters: target, point count and mode are the input of Calculate, MakeCurrent
        // takes its result, and Ok confirms it. The count is passed in so that two designs of one
        // wedge can differ.
        const auto makeCurrent = [=](TProfileBaseDlg& profile) {
            Pick(profile, TProfileBaseDlg::TargetBlock, 2);
            Pick(profile, TProfileBaseDlg::PointCount, intervals);
            Pick(profile, TProfileBaseDlg::ProfileMode, TProfileBaseDlg::Achromatic);
            for (int id : {TProfileBaseDlg::Calculate, TProfileBaseDlg::MakeCurrent}) Press(profile, id);
            Press(profile, Dialog::Ok);
        };
        for (int id : {W::CurvedProfileDialog, W::CustomShapeDialog})
            if (IsUsable(dialog, id)) Through<TProfileBaseDlg>(dialog, id, makeCurrent);
        if (!IsUsable(dialog, W::CalculateWedgeAngle)) return;
        Through<TCurvedWedgeDlg>(dialog, W::CalculateWedgeAngle, [](TCurvedWedgeDlg& angle) {
            Pick(angle, TCurvedWedgeDlg::TargetBlock, 1);
            // Fixing the formula angle already writes into the wedge; the switch to the other
            // plane comes after it, so Ok confirms with the other plane chosen.
            Press(angle, TCurvedWedgeDlg::FixFormula + 1);
            Press(angle, TCurvedWedgeDlg::PlaneY);
            Press(angle, Dialog::Ok);
        });
    }

    static void ChangeEverything(D& dialog)
    {
        // Both helpers skip a control that is absent, hidden, disabled or read-only. That lets the
        // lists below name controls of several dialog classes without asking which one is open.
        const auto press = [&](int id) { if (IsUsable(dialog, id)) Press(dialog, id); };
        const auto type = [&](int id, const char* text) { if (IsUsable(dialog, id)) Type(dialog, id, text); };
        const auto confirmDefect = [](LayerDialog& defect) {
            Press(defect, LayerDialog::DefectInMicron);
            Type(defect, LayerDialog::MicronDefect, "2");
            // Defect and Calibrations open different dialogs with a common base; the cell for the
            // time resolution exists in just one of them.
            if (defect.Has(TCalibrThickDlg::TimeResolution)) Type(defect, TCalibrThickDlg::TimeResolution, "3");
            Press(defect, Dialog::Ok);
        };
        // Runs first, while the wedge is still in the mode the case prepared. The press on
        // W::Profile + 1 further down leaves that mode, and the dialogs of the curved and custom
        // profiles would no longer be on offer.
        DesignDegrader(dialog, 1);
        type(W::WedgeAngle, "3");
        type(W::PercentDefect, "4");
        press(W::CalculateThickness);
        for (int id : {int(D::Defect), int(TMatDlg::Calibrations)})
            if (IsUsable(dialog, id)) Through<LayerDialog>(dialog, id, confirmDefect);
        // The braces deduce a single element type: an enumerator plus 1 is already an int, a bare
        // enumerator is not, hence the casts.
        for (int id : {D::Used + 1, int(D::Gas), int(D::LargeUnits), D::InputUnit + 1, W::Profile + 1,
                       int(W::ProductionTarget), int(D::UseForChargeStates), TTargetFusionDlg::MainIngredient + 1})
            press(id);
        for (int id : {int(D::ElementZ), D::Mass + 1, int(D::Stoich), int(D::Density), int(D::Angle), D::Thickness + 1})
            type(id, "17");
    }

    std::string setup;    // that the rates belong to
    // Counts real changes seen by the handler above, not the commands sent.
    int cleared = 0;
};

// A case runs in up to three passes: prepare a profile and confirm it, change everything and
// cancel, then open and confirm without touching anything. The saved text after the last two has
// to equal the text before them.
TEST_F(BlockDialogs, CancelAndAnIdleOkLeaveTheDocumentAsItWas)
{
    using enum BlockKind;
    // mechanism 0 keeps the plain target dialog, another value asks for the fusion one. profile is
    // the offset from W::Profile, so 2 is the curved and 3 the custom shape; 0 skips the
    // preparation.
    const struct { const char* what; BlockKind kind; int mechanism = 0, profile = 0; } cases[] = {
        {"target", Target},        {"fusion target", Target, Mechanism::FusionResidue},
        {"stripper", Stripper},    {"material", Material},
        {"cup", FaradayCup},       {"wedge", Wedge},
        {"homogeneous", Wedge, 0, 1}, {"curved", Wedge, 0, 2}, {"custom", Wedge, 0, 3}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OpenExample();
        Options().NPwedge = 16;
        BLOCK& block = c.kind == Material || c.kind == FaradayCup ? AddLayer(c.kind) : *FindBlockOfKind(c.kind, 1);
        if (c.profile > 0)
            Edit(block, [&](D& dialog) {
                Press(dialog, W::Profile + c.profile);
                // Designed here with point choice 0, while ChangeEverything uses 1. The second
                // design therefore differs from the stored one, and Cancel has a profile to bring
                // back.
                DesignDegrader(dialog, 0);
                Press(dialog, D::Ok);
            });
        EXPECT_EQ(MaterialDialogs::Wedge().HasProfileData(), c.profile == 2);
        EXPECT_EQ(MaterialDialogs::Wedge().HasCustomShapeData(), c.profile == 3);
        Options().mechanism = c.mechanism;
        Options().chargeStatesOn = true;
        // Taken after the profile and the options are set, so both belong to the state that Cancel
        // must restore.
        const std::string before = SavedText();

        // The preparing pass may have counted and marked the document as modified; both are reset
        // so that the checks below speak of the cancelled dialog alone.
        cleared = 0;
        Experiment().isModified = false;
        Edit(block, [&](D& dialog) {
            EXPECT_EQ(dynamic_cast<TTargetFusionDlg*>(&dialog) != nullptr, c.mechanism != 0);
            ChangeEverything(dialog);
            // The dialog writes into the document while it is open. This shows that Cancel has
            // something to undo; without it the comparison after the dialog would also hold if no
            // control had been reached.
            EXPECT_NE(SavedText(), before);
            Press(dialog, D::Cancel);
        });
        EXPECT_EQ(SavedText(), before);
        EXPECT_EQ(cleared, 0);
        EXPECT_FALSE(Experiment().isModified);

        Edit(block, [](D& dialog) { Press(dialog, D::Ok); });
        EXPECT_EQ(SavedText(), before);
        EXPECT_EQ(cleared, 0);
    }
}

// Cancel takes back what the layer dialog itself changed, but not what was confirmed with the Ok
// of another dialog opened from it. Thickness and tuning return, while slits, name and time
// calibration stay.
TEST_F(BlockDialogs, WhatWasConfirmedElsewhereOutlastsCancel)
{
    BLOCK_M& layer = AddLayer(BlockKind::Material, &Wedge());
    const double brho = FindLastTuned()->GetBrho();
    Edit(layer, [](D& dialog) {
        Type(dialog, D::Thickness, "500");
        // Tunes the spectrometer for the 500 just typed. Restoring the layer alone would leave the
        // magnets set for a thickness that is gone.
        Press(dialog, TMatDlg::SetSpectrometer);
        Through<TAccDlg>(dialog, TMatDlg::Slits, [](TAccDlg& slits) {
            Press(slits, TAccDlg::SlitRectangle);
            Press(slits, TAccDlg::XUse);
            Press(slits, Dialog::Ok);
        });
        Through<TBlockOptionDlg>(dialog, TMatDlg::GeneralSettings, [](TBlockOptionDlg& general) {
            Press(general, TBlockOptionDlg::AutomaticName);
            Type(general, TBlockOptionDlg::BlockName, "PIN");
            Press(general, Dialog::Ok);
        });
        EXPECT_EQ(dialog.windowTitle(), "PIN");
        // Two levels deep: the channel calibration is confirmed, the detector dialog around it is
        // cancelled, and the layer dialog is then left with Escape. The slope of 4 must survive
        // both.
        Through<TCalibrThickDlg>(dialog, TMatDlg::Calibrations, [](TCalibrThickDlg& detector) {
            Through<TChannelCalibrationDlg>(detector, TCalibrThickDlg::Calibrate + 1,
                                            [](TChannelCalibrationDlg& channels) {
                                                Press(channels, TChannelCalibrationDlg::Direct);
                                                Type(channels, TChannelCalibrationDlg::Slope, "4");
                                                Press(channels, Dialog::Ok);
                                            });
            Press(detector, Dialog::Cancel);
        });
        SendKey(&dialog, Qt::Key_Escape);
    });
    // Compared exactly, since the old value has to come back itself and not as a number read from
    // a cell.
    EXPECT_EQ(layer.material.GetThickness(), 100.0 / 3);
    EXPECT_EQ(layer.GetName(), "PIN");
    EXPECT_TRUE(layer.planes[0].slits.IsUsed());
    EXPECT_EQ(layer.calibrTime.GetSlope(), 4);
    EXPECT_EQ(FindLastTuned()->GetBrho(), brho) << "tuned behind the layer that Cancel took back";
    EXPECT_GT(cleared, 0);

    // Where reactions are calculated there are no slits; a refused OK stores neither.
    Edit(layer, [&](D& dialog) {
        Press(dialog, TMatDlg::ProductionTarget);
        EXPECT_FALSE(IsUsable(dialog, TMatDlg::Slits));
        Type(dialog, D::Density, "0");
        Press(dialog, D::Ok);
        // Checked while the dialog is still open after density 0 was refused: the button for the
        // production target has changed the controls, but the block still has its slits and no
        // target flag. The next OK, with density 2, stores both together.
        EXPECT_TRUE(layer.planes[0].slits.IsUsed() && !layer.IsProductionTarget());
        Type(dialog, D::Density, "2");
        Press(dialog, D::Ok);
    });
    EXPECT_TRUE(!layer.planes[0].slits.IsUsed() && layer.IsProductionTarget());

    // The cup shares this dialog class but offers none of these controls.
    TMatDlg cup(host, AddLayer(BlockKind::FaradayCup));
    for (int id :
         {int(D::Thickness), int(TMatDlg::Slits), int(TMatDlg::SetSpectrometer), int(TMatDlg::ProductionTarget)})
        EXPECT_FALSE(IsUsable(cup, id)) << id;
}

// A lens that keeps its field bends ions of lower rigidity more strongly, so its matrix depends on
// the thickness of the wedge in front of it. Cancel must therefore also restore the optics behind
// the wedge.
TEST_F(BlockDialogs, ALensFollowsTheLayerThatCancelBringsBack)
{
    auto& lens = static_cast<BLOCK_Drift&>(*CreateBlock(BlockKind::Drift, "", &Wedge()));
    lens.effectiveLength_m = 0.5;
    lens.quadField_kG = lens.quadRadius_cm = 5;
    lens.automatic = AutoUpdate::KeepField;
    lens.SetElementType(DriftMode::Multipole);
    RecalculateOptics();
    const double focusing = lens.matrix(1, 0);
    Edit(Wedge(), [&](D& dialog) {
        Type(dialog, D::Thickness + 1, "1000");
        Press(dialog, TWedgeDlg::SetSpectrometer);
        // The element is negative for a focusing lens, so "less than" means stronger: from -1.00
        // it would have to fall below -1.05. The thicker wedge slows the ions, and tuning for them
        // lowers the rigidity at the unchanged field.
        EXPECT_LT(lens.matrix(1, 0), 1.05 * focusing);
        Press(dialog, Dialog::Cancel);
    });
    EXPECT_DOUBLE_EQ(lens.matrix(1, 0), focusing);
}

TEST_F(BlockDialogs, ResolutionsAndDefectOfADetector)
{
    using C = TCalibrThickDlg;
    BLOCK_M& layer = AddLayer(BlockKind::Material);
    layer.material.SetThickness(100, ThicknessUnit::Micron);
    // No cell below is typed for this coefficient, so it has to come through the OK unchanged to
    // the last digit.
    layer.material.SetResolutionCoef1(0.00012);
    const double time = layer.material.GetResolutionCoef0();
    C dialog(host, layer);
    Press(dialog, C::DefectInPercent);
    // A defect of more than the whole thickness is refused with a message, and the dialog stays
    // open for the next entries.
    Type(dialog, C::PercentDefect, "150");
    Press(dialog, C::Ok);
    EXPECT_EQ(LastHeard(), "Check cells! | Error!");
    Press(dialog, C::DefectInMicron);
    Type(dialog, C::MicronDefect, "10");
    // 10 micron of the 100 micron set above are 10%, so the cell of the other unit follows the
    // typed one.
    EXPECT_EQ(dialog.Text(C::PercentDefect), "10");
    Press(dialog, C::EnergyInPercent);
    Type(dialog, C::PercentResolution, "2");
    Press(dialog, C::EnergyInMeV);
    Type(dialog, C::MeVResolution, "5");
    // The negative time is not taken over: after OK the block still has the value saved in time,
    // while the other entries are stored.
    Type(dialog, C::TimeResolution, "-1");
    Press(dialog, C::Ok);
    const Compound& m = layer.material;
    EXPECT_EQ(
        (std::vector{m.GetEntry(0), m.GetResolutionE(), m.GetResolutionCoef0(), m.GetResolutionCoef1(), m.GetDefect()}),
        (std::vector{2., 5., time, 0.00012, 10.}));
}

// Follows the beam power into the target and from there into the dose. The name "Wheel" shows that
// power and dose do not hang on what the block is called.
TEST_F(BlockDialogs, ATargetOfAnyNameTellsPowerAndDose)
{
    using A = TAbsorbedDoseDlg;
    // 1 puA of 48Ca at 140 MeV/u carries 6.72 kW.
    Projectile().SetIntensity(1000, IntensityUnit::pnA);
    BeamEmittance() = BEAM(1, 1, 2, 1, 0, 0.07);
    Blocks().Target().SetName("Wheel");
    TTargetDlg dialog(host, Blocks().Target());
    EXPECT_LT(dialog.Number(TTargetDlg::DepositedPower), 2);
    // Now the range is exceeded, the beam stops in the target, and the deposited power equals the
    // full beam power: 48 * 140 MeV = 6720 MeV per ion, times 1 puA, is 6720 W.
    Type(dialog, D::Thickness + 1, "10000");
    EXPECT_GT(dialog.Number(TTargetDlg::RangeRatio), 1);
    EXPECT_NEAR(dialog.Number(TTargetDlg::DepositedPower), 6.72, 0.011);

    Through<A>(dialog, TTargetDlg::AbsorbedDose, [](A& dose) {
        // Dose times mass is the energy left in the spot; a mm2 of this target weighs 0.1 g.
        const auto share = [&] { return dose.Number(A::Dose) * 1e-4 * dose.Number(A::Area) / (6720 * 2 * 3600); };
        Type(dose, A::Exposure, "2");
        EXPECT_EQ(dose.Text(A::AreaLabel), "Area (68.0%) =");
        // For a Gaussian spot 1 - exp(-r*r/2) = 0.68 gives r = 1.51 sigma; with sigmas of 1 and 2
        // mm the ellipse has pi * 1.51 * 1.51 * 1 * 2 = 14.3 mm2.
        EXPECT_NEAR(dose.Number(A::Area), M_PI * 1.51 * 1.51 * 2, 0.02);
        EXPECT_NEAR(share(), 0.68, 0.003);
        Press(dose, A::Rectangle);
        // A uniform spot reaches one beam size to either side: 2 * 1 by 2 * 2, which is 8 mm2, and
        // holds the whole beam. The ellipse in the same frame has pi / 4 * 8 = 6.28.
        EXPECT_EQ(dose.Text(A::FirstSize) + " " + dose.Text(A::SecondSize) + " " + dose.Text(A::Area), "2 4 8");
        EXPECT_NEAR(share(), 1, 0.003);
        Press(dose, A::Ellipse);
        EXPECT_EQ(dose.Text(A::Area), "6.28");
        Press(dose, A::Gaussian);
        // A Gaussian has no finite area that holds 100%, so dose and area both show dashes; the
        // expected text is two times "---".
        Type(dose, A::BeamPercent, "100");
        EXPECT_EQ(dose.Text(A::Dose) + dose.Text(A::InteractionArea), "------");
        Type(dose, A::BeamPercent, "68");
        Type(dose, A::Sigma, "0");
        EXPECT_EQ(dose.Text(A::Dose), "---");
    });
    Type(dialog, D::Thickness + 1, "0");
    Through<A>(dialog, TTargetDlg::AbsorbedDose, [](A& dose) {
        // The exposure typed in the first dose dialog is still there, but a target without mass
        // has no dose.
        EXPECT_EQ(dose.Text(A::Exposure) + " " + dose.Text(A::Dose), "2 ---");
    });
    Type(dialog, D::Thickness + 1, "-1");
    Press(dialog, D::Ok);
    EXPECT_EQ(LastHeard(), "Check cells! | Error!");
}

TEST_F(BlockDialogs, TheMainIngredientComesFirst)
{
    using F = TTargetFusionDlg;
    Options().crossSectionMethod = 0;
    Edit(Blocks().Target(), [](D& dialog) {
        EXPECT_FALSE(IsUsable(dialog, F::MainIngredient) || IsUsable(dialog, F::MainNote));
        for (int row : {1, 2}) Press(dialog, D::Used + row);
        Type(dialog, D::Symbol + 1, "Pb");
        // Row 2 becomes the main one, row 3 is not in use and cannot be chosen. Switching row 2
        // off then moves the choice to the lead in row 1.
        Press(dialog, F::MainIngredient + 2);
        EXPECT_FALSE(IsUsable(dialog, F::MainIngredient + 3));
        Press(dialog, D::Used + 2);
        EXPECT_TRUE(dialog.IsChecked(F::MainIngredient + 1));    // the largest part of the mass
        Press(dialog, D::Ok);
    });
    // The main ingredient moves to the front on OK: beryllium stood in row 0, lead in row 1.
    EXPECT_EQ(Blocks().Target().material.BuildFormula(), "PbBe");
    Options().mechanism = Mechanism::Isol;
    EXPECT_FALSE(commands.IsAllowed(18843) || commands.IsAllowed(18844));
}

TEST_F(BlockDialogs, TheTargetTiltsWithTheStripperBeforeTheRefresh)
{
    Options().holdAngles = 1;
    // The check runs inside the refresh itself, so the target must have its new angle before the
    // command is sent; a look after Edit could not tell the order.
    commands.On(RefreshSetup, [] { EXPECT_EQ(Blocks().Target().material.GetAngle(), 30); });
    Edit(Blocks().Stripper(), [](D& dialog) {
        Type(dialog, D::Angle, "30");
        Press(dialog, D::Ok);
    });
    EXPECT_EQ(LastHeard(), "Angle of target has been changed! | See menu 'Options->Preferences'");
}

TEST_F(BlockDialogs, TheDefectOfAWedgeOutlastsTheTypingOfItsThickness)
{
    W dialog(host, Wedge());
    Press(dialog, D::InputUnit);
    Press(dialog, W::DefectInMicron);
    Type(dialog, W::MicronDefect, "5");
    Type(dialog, D::Thickness, "450");
    // 5 of 450 micron are 1.1111%. The defect was typed in micron, so a new thickness changes the
    // percentage and leaves the 5 alone, and the calculated thickness further down does the same.
    EXPECT_EQ(dialog.Text(W::MicronDefect) + " " + dialog.Text(W::PercentDefect), "5 1.1111");
    Press(dialog, W::CalculateThickness);
    EXPECT_NEAR(dialog.Number(D::Thickness + 1), 450, 0.5);
    Press(dialog, D::Ok);
    EXPECT_NEAR(Wedge().material.GetDefect(), 5, 1e-12);
}

TEST_F(BlockDialogs, AWedgeWarnsOfWhatHappensAtTheSlits)
{
    W dialog(host, Wedge());
    // One line for the state of both edges: position and thickness at the left and right slit,
    // then a mark per warning in the order edge, energy, wide slit, no profile. A blank cell reads
    // as a single space. isHidden looks at the control itself, so the dialog need not be shown.
    const auto edges = [&] {
        std::string text;
        for (int id : {W::LeftSlit, W::RightSlit, W::LeftThickness, W::RightThickness}) text += dialog.Text(id) + " ";
        for (int id : {W::EdgeWarning, W::EnergyWarning, W::WideSlitWarning, W::NoProfileWarning})
            text += dialog.Control(id)->isHidden() ? '-' : '!';
        return text;
    };
    // 30 mm times tan(0.1) is 3.010 mm or 812.41 mg/cm2.
    Type(dialog, W::WedgeAngle, "100");
    // 450 - 812.41 = -362.41 on one side and 450 + 812.41 = 1262.41 on the other. The negative
    // thickness raises the edge warning, and OK then asks; the answer No leaves the dialog open.
    EXPECT_EQ(edges(), "-30 +30 -362.41 1262.41 !---");
    user.answers = {Answer::No};
    Press(dialog, D::Ok);
    EXPECT_EQ(LastHeard(), "Do You still want to save \n the wedge characteristics? |  Wrong settings!");
    EXPECT_EQ(cleared, 0);

    Press(dialog, W::Profile + 2);
    EXPECT_EQ(edges(), "-30 +30 450 450 ---!");
    Through<TCurvedDlg>(dialog, W::CurvedProfileDialog, [](TCurvedDlg& foil) {
        Pick(foil, TCurvedDlg::ProfileMode, TCurvedDlg::Given);
        Type(foil, TCurvedDlg::WedgeAngle, "2");
        Type(foil, TCurvedDlg::Offset, "20");
        for (int id : {int(TCurvedDlg::Calculate), int(TCurvedDlg::MakeCurrent), int(D::Ok)}) Press(foil, id);
    });
    // With an offset of 20 mm the foil does not reach the slit at -30, so the left thickness is
    // blank and the slit counts as too wide. On the right, 30 mm times tan(0.002) is 0.06 mm or
    // 16.19 mg/cm2 on top of 450.
    EXPECT_EQ(edges(), "-30 +30   466.19 --!-");
    EXPECT_EQ(dialog.Text(W::WedgeAngle) + dialog.Text(W::ProfileFile), "2= internal profile =");
    Type(dialog, D::Thickness + 1, "9000");
    EXPECT_FALSE(dialog.Control(W::EnergyWarning)->isHidden());
    // The profile scales with the thickness: 9000 / 450 = 20, and 20 * 2 mrad = 40.
    EXPECT_NEAR(dialog.Number(W::WedgeAngle), 40, 0.1);

    Press(dialog, W::Profile);
    // The flat wedge has kept its own typed angle while the curved profile showed another.
    EXPECT_EQ(dialog.Text(W::WedgeAngle), "100");
    FindSecondTuned()->planes[0].slits.Disable();
    Type(dialog, D::Thickness + 1, "0");
    // Open slits have no finite edge, so no thickness can be given there, and the warnings are
    // off.
    EXPECT_EQ(edges(), "infinity infinity     ----");
    for (int id : {W::Profile, W::WedgeAngle, W::CalculateWedgeAngle}) EXPECT_FALSE(IsUsable(dialog, id));
}

}  // namespace
