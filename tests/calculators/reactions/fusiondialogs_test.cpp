/*
 * Checks the three fusion dialogs, for energies, information and characteristics, on one reaction
 * set up by the fixture. Expected numbers come from masses and momentum conservation. The dialogs
 * start from the program's reaction and work on their own values, so typing must change neither
 * the saved text nor the excitation energy that the rest of the program sees. The last case checks
 * which window a dialog belongs to when a command opens it from a modal one.
 */
#include "calculators/reactions/characteristicsdlg.h"
#include "calculators/reactions/fusioncalcdlg.h"
#include "calculators/reactions/fusioninfdlg.h"

#include "calculators/calculatorsetup.h"
#include "calculators/reactions/commands.h"
#include "reactions/fusion/fusionenergies.h"

// 254No from 48Ca on 208Pb
struct FusionDialogs : CalculatorSetup {
    // 48Ca on 208Pb makes 256No, and the fragment with Z = 102 and N = 152 is what remains after
    // two neutrons. Without a stripper the beam energy reaches the target undiminished.
    FusionDialogs()
    {
        SetReaction(20, 48, 4.6, 82, 208, 0.5);
        Options().mechanism = Mechanism::FusionResidue;
        SettingFragment().SetBareZN(102, 152);
        Blocks().Stripper().material.SetThicknessValue(0);
    }
};

TEST_F(FusionDialogs, EachOfTheSixEnergiesLeadsBackToTheBeam)
{
    using D = TFusionCalcDlg;
    double bareResidue = 0;
    const std::pair<int, double> cases[] = {
        {Mechanism::FusionResidue, 0}, {Mechanism::FusionResidue, 0.1}, {Mechanism::TwoBody, 0}};
    for (const auto& [mechanism, stripper_mgcm2] : cases) {
        Options().mechanism = mechanism;
        Blocks().Stripper().material = Compound(6, stripper_mgcm2, ThicknessUnit::MgCm2);
        const std::string before = SavedText();
        const double excitation = FusionCompound().GetExcitationEnergy();
        // Quantity 0 is the beam energy itself, the one the others are converted back to.
        for (int quantity = 1; quantity < FusionEnergy::Count; ++quantity) {
            SCOPED_TRACE(testing::Message() << "stripper " << stripper_mgcm2 << ", quantity " << quantity);
            D dialog(host);
            const std::string shown = dialog.Text(D::FirstEnergy + quantity);
            Press(dialog, D::FirstChoice + quantity);
            // Types in exactly what the cell shows. The way back starts from a rounded number, so
            // the beam energy may be off by 0.025.
            Type(dialog, D::FirstEnergy + quantity, shown.c_str());
            EXPECT_NEAR(dialog.Number(D::FirstEnergy), 4.6, 0.025);
        }
        D dialog(host);
        const double residue = dialog.Number(D::FirstEnergy + 5);
        // The first case has no stripper and gives the reference for the one that has.
        if (bareResidue == 0) bareResidue = residue;
        if (stripper_mgcm2 > 0) EXPECT_LT(residue, 0.95 * bareResidue);
        else EXPECT_NEAR(residue, 4.6 * (48. / 256) * (48. / 256), 0.002);
        // The energy typed here is a trial value and must not reach the program's settings.
        Type(dialog, D::FirstEnergy, "7");
        EXPECT_EQ(SavedText(), before);
        EXPECT_EQ(FusionCompound().GetExcitationEnergy(), excitation);
    }
}

TEST_F(FusionDialogs, CalculatorByHandAndWithoutAnEnergy)
{
    using D = TFusionCalcDlg;
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::Reaction), "48Ca(4.6 MeV/u) + Pb -> 256No *  -> 254No");
    // Mass excesses of 48Ca and 208Pb less that of 256No: -153.79 MeV.
    EXPECT_NEAR(dialog.Number(D::QValue), -44.22 - 21.75 - 87.82, 0.03);
    // 220.5 MeV times 208/256 is 179.2 MeV in the centre of mass, which leaves 25.4 MeV of
    // excitation.
    EXPECT_NEAR(dialog.Number(D::FirstEnergy + 3), 220.5 * 208 / 256 - 153.8, 0.3);
    EXPECT_GT(dialog.Number(D::CrossSection), 10);
    // Empty, zero, a lone point and an absurdly large number all count as no energy. Cells that
    // depend on it then hold one space.
    for (const char* typed : {"", "0", ".", "999999999999"}) {
        Type(dialog, D::FirstEnergy, typed);
        EXPECT_THAT(dialog.Text(D::Reaction), testing::StartsWith("48Ca(0 MeV/u) + "));
        EXPECT_EQ(dialog.Text(D::FirstEnergy + 2) + dialog.Text(D::Charge), "  ");
    }
}

TEST_F(FusionDialogs, InformationWindow)
{
    using D = TFusionInfDlg;
    const std::string before = SavedText();
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::CellOf(D::BeamPerNucleon, 0)), "4.60");
    // The excitation in column 0 lies more than 2 MeV above that in column 2.
    EXPECT_GT(dialog.Number(D::CellOf(D::Excitation, 0)), dialog.Number(D::CellOf(D::Excitation, 2)) + 2);
    const double fusion_mb = dialog.Number(D::CellOf(D::Fusion, 0)),
                 fission_mb = dialog.Number(D::CellOf(D::Fission, 0));
    EXPECT_TRUE(fission_mb > 0.1 * fusion_mb && fission_mb <= fusion_mb) << fission_mb << " of " << fusion_mb;
    EXPECT_LT(dialog.Number(D::ResidueEnergy), dialog.Number(D::ResidueEnergy + 1)) << "slowed down in the target";
    EXPECT_FALSE(IsShown(dialog, D::CellOf(D::Capture, 1)));
    EXPECT_EQ(SavedText(), before);

    Options().Probabilty_CN = 1;
    // The window calculates while it is being constructed, so the Escape has to be arranged
    // beforehand.
    user.escapeAfter = 1;
    D stopped(host);
    EXPECT_THAT(user.heard.back(), testing::HasSubstr("stopped"));
    EXPECT_EQ(stopped.Text(D::CellOf(D::Fission, 0)), " ") << "not the earlier run";
    EXPECT_EQ(stopped.Text(int(D::FirstLabel) + D::Fusion), "Compound formation CS [mb]");
    // With the compound probability switched on, capture and compound formation differ, so capture
    // gets its own row, which was hidden before.
    EXPECT_TRUE(IsShown(stopped, D::CellOf(D::Capture, 1)));
}

// 254No leaves with 0.16 MeV/u.
TEST_F(FusionDialogs, WarnOfAChargeModelOnlyOutsideItsRange)
{
    const std::pair<int, const char*> cases[] = {
        {0, "model 0 holds only above 15"}, {4, "model 4 holds only above 5"}, {2, ""}, {5, ""}};
    for (const auto& [model, warning] : cases) {
        Options().chargeModel = model;
        // Both dialogs are temporaries; their warnings are kept as strings.
        for (const std::string& text : {TFusionCalcDlg(host).Text(FusionDialog::ChargeWarning),
                                        TFusionInfDlg(host).Text(FusionDialog::ChargeWarning)}) {
            EXPECT_THAT(text, testing::HasSubstr(warning));
            // An empty substring is found in any text, so the size is what proves that no warning
            // stands there. A single character counts as blank.
            EXPECT_EQ(text.size() > 1, *warning != 0) << model;
        }
    }
    // Model 5 is still set from the last round. At 24 MeV/u the residue keeps about 24 x
    // (238/250)^2 = 21.8 MeV/u, above 15; at 6 MeV/u it has 5.4 and the warning goes.
    SetReaction(92, 238, 24, 6, 12);    // inverse kinematics
    TFusionCalcDlg fast(host);
    EXPECT_THAT(fast.Text(FusionDialog::ChargeWarning), testing::HasSubstr("model 5 holds only below 15"));
    Type(fast, TFusionCalcDlg::FirstEnergy, "6");
    EXPECT_EQ(fast.Text(FusionDialog::ChargeWarning), "\n");
}

TEST_F(FusionDialogs, Characteristics)
{
    using D = T_REACTION_CHARACTERISTICS_Dlg;
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::CompoundButton), "256No*");
    EXPECT_EQ(dialog.Text(D::FirstValue + 13), "0.86");    // 40.64 / (50.88 x 0.9265)
    EXPECT_EQ(dialog.Text(D::FirstValue + 15), "202.1");   // 0.1189 x 102^2 / 6.3496 + 7.3

    // Another reaction is loaded into the program while this dialog is open.
    OpenExample();    // it keeps its reaction
    // A negative energy is replaced by 0.001 and not refused, so the window for that energy still
    // opens.
    Type(dialog, D::Energy, "-3");
    NextDialog<T_RCE_Dlg>([&](T_RCE_Dlg& atEnergy) {
        EXPECT_EQ(atEnergy.Text(D::FirstValue + 7), "180.00");
        EXPECT_EQ(atEnergy.Text(D::FirstValue + 11), "0.0");
    });
    Press(dialog, D::ShowForEnergy);
    EXPECT_EQ(dialog.Text(D::Energy), "0.001");

    std::string looked;
    // Catches the command that the Database button runs. By then the current nucleus must already
    // be 208Pb, or the wrong one would be looked up.
    commands.On(18909, [&] { looked = CurrentNucleus().GetName(); });
    NextDialog<TParticipant_Dlg>([](TParticipant_Dlg& lead) {
        EXPECT_EQ(lead.Text(D::FirstValue) + " " + lead.Text(D::FirstValue + 1), "-21.75 6.96");
        Press(lead, TParticipant_Dlg::Database);
    });
    Press(dialog, D::TargetButton);
    EXPECT_EQ(looked, "208Pb");
}

TEST_F(FusionDialogs, OpenedFromAModalDialogTheyBelongToIt)
{
    BindReactionCalculators(host);
    QDialog modal;
    // Queued before exec, which does not return until the modal dialog closes. Qt blocks input to
    // windows that do not belong to a modal dialog, so the opened one must be its child to be
    // usable.
    NextDialog<QDialog>([&](QDialog&) {
        commands.Run(19005);
        EXPECT_EQ(Opened<T_REACTION_CHARACTERISTICS_Dlg>().parentWidget(), &modal);
    });
    modal.exec();
}
