#include "dialogs/models/crosssections/plotcsfile.h"
#include "dialogs/models/evaporation/apfautodlg.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/apfexdlg.h"
#include "dialogs/models/evaporation/evapcalcfiledlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/fragmentation/convolutiondlg.h"
#include "dialogs/models/fragmentation/fragmentationdlg.h"
#include "dialogs/models/fragmentation/friedmandlg.h"
#include "dialogs/models/fusion/mechanismfusiondlg.h"
#include "dialogs/models/mechanism/mechanismdlg.h"
#include "dialogs/models/suppressiondlg.h"
#include "evaporation/scelement.h"
#include "nucdata/kinematics.h"
#include "platform/files.h"
#include "platform/mechanismset.h"
#include "plots/choice/plotcs2dbdlg.h"
#include "plots/window/graph.h"
#include "transport/registry.h"
#include "windows/lists/listshowwindow.h"

#include "dialogs/models/modelsetup.h"

namespace {

struct MechanismDialogs : ModelSetup {
    using Opener = std::function<Dialog*()>;
    std::vector<Opener> all = {
        [this] { return new TMechanismDlg(host); },
        [this] { return new TChargeStatesSuppressionDlg(host); },
        [this] { return new TFissionCS_SuppressionDlg(host); },
        [this] { return new TMechanismFusionDlg(host, FusionMode::Fission); },
        [this] { return new TFragmentationDlg(host); },
        [this] { return new TConvolutionDlg(host); },
        [this] { return new TFriedmanDlg(host); },
        [this] { return new TApfDlg(host, CurrentNucleus(), TApfDlg::Full); },
        [this] { return new TApfAutoDlg(host, 125); },
        [this] { return new TApfExDlg(host, CurrentNucleus()); },
        [this] { return new TFissionBarrierDlg(host, CurrentNucleus()); }};

    // The options hold no pointer but that of the list of electrons, which stays where it is.
    static std::string GetSettingsBytes()
    {
        return std::string(reinterpret_cast<const char*>(&Options()), sizeof(OptionRecord)) +
               std::string(reinterpret_cast<const char*>(&Settings().evaporation), sizeof(EvaporationSettings));
    }
    template <class W> static int CountWindows(const QWidget& owner)
    {
        return std::ranges::count_if(owner.children(), [](QObject* child) { return dynamic_cast<W*>(child); });
    }
};

TEST_F(MechanismDialogs, FissionBarriersCoverTheChart)
{
    CurrentNucleus().SetBareZN(92, 146);
    TFissionBarrierDlg dialog(host, CurrentNucleus());
    NextDialog<TPlotCS2DB_Dlg>([](TPlotCS2DB_Dlg& choice) {
        EXPECT_TRUE(choice.Control(TPlotCS2DB_Dlg::Extrapolate)->isHidden());
        Press(choice, Dialog::Ok);
    });
    Press(dialog, TFissionBarrierDlg::PlotMap);
    EXPECT_EQ(CountWindows<TGraph>(dialog), 1);
}

TEST_F(MechanismDialogs, CancelPutsBackWhateverWasTypedOrClicked)
{
    for (const Opener& open : all) {
        const std::string before = GetSettingsBytes();
        const std::unique_ptr<Dialog> dialog(open());
        SCOPED_TRACE(dialog->windowTitle().toStdString());
        for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>()) {
            if (!button->isCheckable()) continue;
            button->click();
            for (QLineEdit* edit : dialog->findChildren<QLineEdit*>())
                if (edit->isEnabled() && edit->text() != "3") edit->selectAll(), SendKey(edit, Qt::Key_3, "3");
        }
        ASSERT_NE(GetSettingsBytes(), before);
        Press(*dialog, Dialog::Cancel);
        EXPECT_TRUE(GetSettingsBytes() == before);
        EXPECT_FALSE(ChangedOptions().Any());
    }
}

TEST_F(MechanismDialogs, OkWithoutTypingKeepsAllDigitsAndMarksTheDefault)
{
    OptionRecord& options = Options();
    EvaporationSettings& evaporation = Settings().evaporation;
    for (double* value : {&options.G_LeonD, &options.UB_Global, &options.BeamTotal, &options.H_omega, &options.Sigma0,
                          &options.BindingEnergyVV0, &options.EPAX_p_Up1, &options.SigmaConvol, &options.CoefConv[1],
                          &options.DissipationBeta, &options.FissionBarrierFactor, &evaporation.R_Evaporation,
                          &evaporation.autoA[0], &evaporation.holeDepth, &evaporation.thermaTimeCoef})
        *value *= 1.0000123;
    SetReaction(20, 48, 5.1, 94, 244);    // beyond Barfit, which stays the option all the same
    const std::string before = GetSettingsBytes();
    const int sections[] = {6, 19, 20, 14, 7, 9, 8, 3, 4, 5, 13};
    for (size_t i = 0; i < all.size(); ++i) {
        const std::unique_ptr<Dialog> dialog(all[i]());
        SCOPED_TRACE(dialog->windowTitle().toStdString());
        sent.clear();
        ChangedOptions() = {};
        Press(*dialog, TMechanismDlg::MakeDefault);
        Press(*dialog, Dialog::Ok);
        EXPECT_EQ(dialog->result(), QDialog::Accepted);
        EXPECT_TRUE(GetSettingsBytes() == before);
        EXPECT_EQ(ChangedOptions().first, 1u << sections[i]);
        EXPECT_EQ(WasSent(CheckRates), i == 0);
    }
}

TEST_F(MechanismDialogs, RefusedOkStoresNothing)
{
    using M = TMechanismDlg;
    const struct { int dialog; std::vector<std::pair<int, const char*>> steps; const char* message; } cases[] = {
        {0, {{M::EnergyLoss, "0"}, {M::ChargeModel, "1"}, {M::LeonWidth, "0.1"}}, "Coefficients for Leon's"},
        {0, {{M::EnergyLoss, "0"}, {M::ChargeModel, "3"}, {M::GlobalBoundary, "34"}}, "Value is not in the range 35"},
        {0, {{M::OnlyFormula, ""}, {M::ElectronsAfterReaction, "20"}}, "Value is not in the range 0 to 19"},
        {1, {{3470, "0.5"}, {3471, "1"}}, "Value range:  0<x<1 | Check cells!"},
        {2, {{6804, "0"}}, "Value range:  0<x<1 | Check cells!"},
        {3, {{TMechanismFusionDlg::LDiffuseness, "."}}, "Check cells!"},
        {4, {{TFragmentationDlg::Sigma0, "1 2"}}, "Check cells!"},
        {5, {{TConvolutionDlg::Coefficient + 1, "0.005"}}, "Error! | Check cells!"},
        {9, {{TApfExDlg::Model + 1, ""}, {TApfExDlg::HoleDepth, "50"}, {TCNSDlg::MassNumber, "3"}}, "Error! | Check"},
        {10, {{TFissionBarrierDlg::Factor, "0"}}, "Check cells!"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.message);
        const std::string before = GetSettingsBytes();
        const std::unique_ptr<Dialog> dialog(all[c.dialog]());
        for (auto [id, text] : c.steps) Use(*dialog, id, text);
        user.heard.clear();
        Press(*dialog, Dialog::Ok);
        ASSERT_EQ(user.heard.size(), 1u);
        EXPECT_TRUE(user.heard[0].starts_with(c.message)) << user.heard[0];
        Press(*dialog, Dialog::Cancel);
        EXPECT_TRUE(GetSettingsBytes() == before);
        EXPECT_EQ(Masses().GetMassMethod(), 0);
    }
}

TEST_F(MechanismDialogs, SetOfMechanismsFollowsTheClicks)
{
    using D = TMechanismDlg;
    OptionRecord& options = Options();
    options.mechanism = Mechanism::AbrasionFissionHigh;
    options.HML_show = 5;
    {
        D dialog(host);
        EXPECT_EQ(options.MechanismMask, 0x50);
        Press(dialog, D::MainMechanism + 1);
        EXPECT_EQ(MechanismDialogOpen(), Mechanism::AbrasionFissionHigh);
        Press(dialog, D::FurtherMechanism);
        Press(dialog, D::FurtherMechanism + 4);
        EXPECT_EQ(options.MechanismMask, 0x53);
        Press(dialog, D::MainMechanism + 4);
        EXPECT_EQ(options.mechanism, Mechanism::AbrasionFissionHigh);
        Press(dialog, Dialog::Ok);
        EXPECT_EQ(sent.back(), 26202);
        EXPECT_FALSE(MechanismDialogOpen());
    }
    D dialog(host);
    Press(dialog, D::MainMechanism + 8);
    EXPECT_FALSE(dialog.Control(D::FurtherMechanism)->isEnabled());
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(options.MechanismMask, 0x100);
    EXPECT_EQ(Blocks().Target().material.GetThickness(), 0);
    EXPECT_EQ(sent.back(), RefreshSetup);
}

TEST_F(MechanismDialogs, UnreadableDatabaseDoesNotReplaceTheGoodOne)
{
    using D = TMechanismDlg;
    const std::string junk = folder + "/junk", own = folder + "/bin/own.kme";
    WriteWholeFile(junk, "no masses here\n");
    WriteWholeFile(own, "16026 -5.0 0.1\n");
    D dialog(host);
    user.names = {junk, folder + "/absent.kme", junk, Paths().programBinDir + "/kova2013.dbf"};
    for (int id : {D::BrowseMassFile, D::BrowseMassFile, D::BrowseIsomerFile, D::BrowseIsomerFile}) Use(dialog, id);
    EXPECT_EQ(user.heard.size(), 4u);
    EXPECT_EQ(dialog.Text(D::MassFile), "bin/AME2012.kme");

    user.names = {own};
    Use(dialog, D::BrowseMassFile);
    Use(dialog, D::MassDatabase, "1");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(Celement(16, 26).GetMassExcess(), -5);
    EXPECT_EQ(Paths().isomerDatabaseFile, "isomer.dbf");
    EXPECT_NE(ReadTextFile(folder + "/kovapp.ini").value().find("own.kme"), std::string::npos);
    Masses().ReadNuclideDatabase();
}

TEST_F(MechanismDialogs, AnotherIsomerDatabaseGivesOtherIsomers)
{
    using D = TMechanismDlg;
    Ccalc sulphur(Creglage(16, 27));    // 43S lives 415 ns in a state at 320 keV
    sulphur.Put(ColRate, 100);
    CalculatedNuclei().nuclei.push_back(sulphur);
    ASSERT_EQ(RebuildIsomerList(), 0);
    std::string own = ReadWholeFile(Paths().programBinDir + "/isomer.dbf").value();
    own[4] = 1, own[5] = 0;    // holds a single isomer
    WriteWholeFile(folder + "/own.dbf", own);
    for (const std::string& database : {folder + "/own.dbf", Paths().programBinDir + "/isomer.dbf"}) {
        D dialog(host);
        user.names = {database};
        Use(dialog, D::BrowseIsomerFile);
        Press(dialog, Dialog::Ok);
        EXPECT_EQ(CalculatedNuclei().isomers.GetIsomers().size(), database == folder + "/own.dbf" ? 0u : 1u);
    }
}

TEST_F(MechanismDialogs, FragmentationShowsWhatTheModelsUse)
{
    using D = TFragmentationDlg;
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::ReactionLine), "48Ca(140.0 MeV/u) + Be -> 42S");
    EXPECT_EQ(dialog.Text(D::BorrelRatio), " 0.996");
    EXPECT_EQ(dialog.Text(D::MorrisseyRatio), "0.993");
    EXPECT_EQ(dialog.Text(D::GoldhaberResult), "208.4");
    EXPECT_NEAR(dialog.Number(D::FriedmanResult), 104, 0.6);
    Use(dialog, D::ConstantRatio, "0.97");
    EXPECT_EQ(dialog.Text(D::MeanRatio), "0.9700");
    Use(dialog, D::Velocity + 2);
    Use(dialog, D::RamiPrefragment);
    EXPECT_NEAR(dialog.Number(D::RamiSurface), 21.2, 0.1);

    using F = TFriedmanDlg;
    F friedman(host);
    EXPECT_EQ(friedman.Text(F::PrefragmentName), "44Ar");
    EXPECT_EQ(friedman.Text(F::Width), dialog.Text(D::FriedmanResult));
    Press(friedman, F::UsePrefragment);
    EXPECT_NEAR(friedman.Number(F::QValue), 45, 0.6);
    EXPECT_NEAR(friedman.Number(F::Surface), 21.2, 0.1);

    using C = TConvolutionDlg;
    const C convolution(host);
    EXPECT_NEAR(BetaFromMomentum(SettingFragment(), convolution.Number(C::PeakMomentum + 1)) / BetaFromEnergy(140),
                0.9967,
                1e-4);
}

TEST_F(MechanismDialogs, ConvolutionGivesVelocityAndWidthTogether)
{
    using D = TFragmentationDlg;
    const auto methods = [] { return std::pair(Options().velocityMethod, Options().widthMethod); };
    Options().velocityMethod = 3;
    Options().widthMethod = 1;
    D asking(host);
    EXPECT_TRUE(user.heard.empty());
    Press(asking, Dialog::Ok);
    EXPECT_EQ(methods(), std::pair(3, 1));
    user.answers = {Answer::Ok};
    Press(asking, Dialog::Ok);
    EXPECT_EQ(methods(), std::pair(3, 3));

    D dialog(host);
    Use(dialog, D::Width + 1);
    EXPECT_EQ(methods(), std::pair(5, 1));
    Use(dialog, D::Velocity + 3);
    EXPECT_TRUE(dialog.IsChecked(D::Width + 3));
    Use(dialog, D::Velocity + 1);
    EXPECT_EQ(methods(), std::pair(1, 0));
    Use(dialog, D::Asymmetry, "150");
    EXPECT_EQ(user.heard.back(), "Asymmetry coefficient range is -100% ... +100% | Wrong value!");
    EXPECT_EQ(Options().Asymmetry, 0);
}

TEST_F(MechanismDialogs, EscapeInTheChannelRunsKeepsNoHalfResult)
{
    using D = TMechanismFusionDlg;
    SetReaction(8, 16, 5.5, 82, 208);
    QWidget owner;
    D dialog({&owner, user, commands}, FusionMode::Residue);
    user.escapeAfter = 5;
    Press(dialog, D::Report);
    EXPECT_EQ(CountWindows<TListShowWindow>(dialog), 0);
    Press(dialog, D::Report);
    Press(dialog, D::ProbabilityPlot);
    EXPECT_EQ(user.watched.size(), 2u) << "the plot shares the runs of the report";
    Press(dialog, D::Vanishing);
    EXPECT_EQ(dialog.Text(D::LVanishing), "-");
    Press(dialog, D::ProbabilityPlot);
    EXPECT_EQ(user.watched.size(), 3u);

    Press(dialog, Dialog::Cancel);
    EXPECT_EQ(CountWindows<TListShowWindow>(owner), 1);
    EXPECT_EQ(CountWindows<TGraph>(owner), 2);
}

TEST_F(MechanismDialogs, FusionWarnsOfLowBarriersOfTheHeaviestNuclei)
{
    using D = TMechanismFusionDlg;
    SetReaction(20, 48, 5.1, 94, 244);
    Options().mechanism = Mechanism::FusionResidue;
    D dialog(host, FusionMode::Residue);
    EXPECT_TRUE(dialog.IsChecked(D::FisRot) && !dialog.Control(D::Barfit)->isEnabled());
    EXPECT_FALSE(dialog.Control(D::Warning)->isHidden());
    NextDialog<TFissionBarrierDlg>([](TFissionBarrierDlg& barrier) {
        EXPECT_TRUE(barrier.GetNucleus().Is(292, 114));
        Type(barrier, TFissionBarrierDlg::Factor, "1.2");
        Press(barrier, Dialog::Ok);
    });
    Press(dialog, D::FissionBarrierButton);
    EXPECT_TRUE(dialog.Control(D::Warning)->isHidden());
    Press(dialog, Dialog::Cancel);
    EXPECT_EQ(Options().FissionBarrierFactor, 1.2);
}

TEST_F(MechanismDialogs, EvaporationProtectsItsChannelsAndRoundsItsPoints)
{
    using D = TApfDlg;
    EvaporationSettings& settings = Settings().evaporation;
    settings.channel[DecayChannel::TwoNeutrons] = settings.channel[DecayChannel::Triton] = 1;
    settings.NPevaporation = 2000;
    D dialog(host, CurrentNucleus(), D::Full);
    EXPECT_FALSE(settings.channel[DecayChannel::TwoNeutrons]);
    EXPECT_TRUE(settings.channel[DecayChannel::Triton]);
    EXPECT_EQ(dialog.Text(D::CrossSection), "5.10e-02");
    EXPECT_EQ(dialog.Text(D::LastPrefragment), "44Ar");
    Press(dialog, D::Manual);
    Type(dialog, D::BarrierCorrection, "4");
    Press(dialog, D::Automatic);
    EXPECT_EQ(dialog.Text(D::BarrierCorrection), " ");
    Press(dialog, D::Debugging);
    Press(dialog, D::Channel + int(DecayChannel::Alpha));
    Type(dialog, D::MassNumber, "3");    // the nucleus is only looked at
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(user.heard, std::vector<std::string>{"One of the  necessary channels (n,p,a) is turned off | "
                                                   "You are in debug mode!"});
    EXPECT_EQ(settings.NPevaporation, 32);
    EXPECT_EQ(settings.R_Evaporation, 4);
    EXPECT_TRUE(CurrentNucleus().Is(42, 16));
    EXPECT_EQ(TApfAutoDlg(host, 125).Text(TApfAutoDlg::Correction), "4.62");
}

TEST_F(MechanismDialogs, GeometricalModelLosesOnlyTheFrictionThatItHas)
{
    using D = TApfExDlg;
    D dialog(host, CurrentNucleus());
    EXPECT_EQ(dialog.Text(D::UsedEnergy), "79.80");
    EXPECT_EQ(dialog.Text(D::MeanB), "80.00");
    EXPECT_NEAR(dialog.Number(D::MeanA), 69.6, 0.2);
    Press(dialog, D::Model);
    Press(dialog, D::Thermalisation);
    EXPECT_LT(dialog.Number(D::UsedEnergy), dialog.Number(D::MeanA) - 1);
    Press(dialog, D::Friction);
    EXPECT_NEAR(dialog.Number(D::UsedEnergy), 21.2, 0.1);
    EXPECT_EQ(dialog.Text(D::ThermalFactor), "Thermalization factor = 1.00");
}

TEST_F(MechanismDialogs, InitialSetIsReadAsTheCalculatorReadsIt)
{
    using D = TEvapCalcFileDlg;
    InitialSetStatistics statistics;
    D dialog(host, statistics);
    EXPECT_FALSE(dialog.Control(Dialog::Ok)->isEnabled());

    const std::string file = folder + "/CrossSections/a.csev";
    WriteWholeFile(file, "! set\n82 126 1e-3 0 R2 10 20\n80,120,3e-3,0,3,30,40\n81 125 1 0 R0 10 \n0 5 1 0 0 1 2\n");
    user.names = {file};
    Press(dialog, D::Browse);
    EXPECT_EQ(Paths().evaporationInitialFile, "a.csev");
    EXPECT_EQ(dialog.Text(D::Count), "2");
    EXPECT_EQ(dialog.Text(D::Sum), "0.004");
    EXPECT_DOUBLE_EQ(statistics.meanExcitation_MeV, 30);
    EXPECT_DOUBLE_EQ(statistics.meanZ, 80.5);
    EXPECT_EQ(std::pair(statistics.minN, statistics.maxN), std::pair(120, 126));
    EXPECT_NE(dialog.Text(D::Problem).find("line 4"), std::string::npos);
    Press(dialog, D::Plot2D);
    ASSERT_EQ(CountWindows<TGraph>(dialog), 1);
    Plot& chart = static_cast<TGraph*>(dialog.findChild<QMainWindow*>())->GetPlot();
    EXPECT_EQ(std::get<CellMap>(chart.panes[0].content).cells.size(), 2u);

    user.names = {ProgramFolder() + "CrossSections/ca48_prefragments.csev"};
    Press(dialog, D::Browse);
    EXPECT_EQ(statistics.count, 9);
    EXPECT_EQ(dialog.Text(D::Problem), "");

    PlotCSFile(host, "/nowhere/b.cs");
    EXPECT_EQ(user.heard, std::vector<std::string>{"File \"/nowhere/b.cs\"is absent! | \"KOVA++\" -  Attention!"});
}

}    // namespace
