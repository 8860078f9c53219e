/*
 * Drives the evaporation dialog with simulated presses and typing, then compares its cells, greyed
 * buttons, plots and written files with values worked out separately. The dialog takes its
 * reaction, mechanism and fragment from program-wide settings, so a case sets these before it
 * constructs the dialog. Answers for a modal dialog or a file chooser are queued before the press
 * that opens it. A greyed Calculate button means that the results shown belong to the present
 * input. Several cases compare SavedText before and after, to show that playing with the dialog
 * leaves the saved settings alone.
 */
#include "calculators/evaporation/evaporationdlg.h"

#include "calculators/calculatorsetup.h"
#include "calculators/evaporation/decaychannelanalysisdlg.h"
#include "calculators/evaporation/pickupdlg.h"
#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/evapcalcfiledlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "platform/files.h"
#include "reactions/epax.h"
#include "windows/lists/listwin.h"

using D = TEvaporationDlg;
using testing::HasSubstr;
using testing::StartsWith;

struct EvaporationCalculator : CalculatorSetup {
    // 164Er at about 50 MeV
    static void SetFusion()
    {
        // 40Ar on 124Sn adds up to Z = 18 + 50 = 68 and A = 40 + 124 = 164, so the setting
        // fragment below, with Z = 68 and N = 92, is the compound nucleus itself.
        SetReaction(18, 40, 4, 50, 124, 0.5);
        Options().mechanism = Mechanism::FusionResidue;
        SettingFragment().SetBareZN(68, 92);
    }
    // The result refers to the plot inside the graph window just opened, so it is good only as
    // long as that window lives.
    static const Plot& PlotOf(const Dialog& dialog, int button)
    {
        Press(dialog, button);
        return Opened<TGraph>().GetPlot();
    }
    // Works for maps alone: std::get throws if the first pane holds curves or anything else but a
    // CellMap.
    static double SumOf(const Plot& plot)
    {
        double sum = 0;
        for (const MapCell& cell : std::get<CellMap>(plot.panes[0].content).cells) sum += cell.value;
        return sum;
    }
    // The map buttons have consecutive ids in the order of the EvaporationMap values, so a new map
    // needs its button at the same place.
    static int Map(EvaporationMap map) { return D::FirstMap + static_cast<int>(map); }
};

// Conservation of cross section, tested on the model without the dialog. What starts as 100 mb
// must end as residue, fission or breakup, and what comes into a nucleus must stay there or go on.
TEST_F(EvaporationCalculator, AHotNucleusLosesNothing)
{
    // The window is 10% wide to either side: 220Th starts between 72 and 88 MeV, 56Fe between 378
    // and 462 MeV.
    for (const auto& [nucleus, excitation_MeV] : {std::pair(Celement(90, 130), 80.), {Celement(26, 30), 420.}}) {
        AblationTask task;
        task.initial = nucleus;
        task.lower_MeV = 0.9 * excitation_MeV;
        task.upper_MeV = 1.1 * excitation_MeV;
        task.crossSection_mb = 100;
        const ManagementAbrationAblation run(task);
        const EvaporationCaption caption(task, {});
        double sum_mb = 0;
        for (EvaporationMap map : {EvaporationMap::Residues, EvaporationMap::Fission, EvaporationMap::Breakup})
            sum_mb += SumOf(MakeEvaporationMap(map, run, caption));
        EXPECT_NEAR(sum_mb, 100, 0.01) << nucleus.GetName();
        // The tolerance is relative, so rarely fed nuclei are held to the same balance as the
        // abundant ones.
        for (const AbraAbla& one : run.GetResults())
            ASSERT_NEAR(one.residue + one.outgoing, one.incoming, 1e-9 * one.incoming) << one.GetName();
    }
}

TEST_F(EvaporationCalculator, CompoundNucleusWithItsPlots)
{
    SetFusion();
    const std::string before = SavedText();
    D dialog(host);
    EXPECT_EQ(dialog.Text(D::InitialName) + " " + dialog.Text(D::FileName) + " " + dialog.Text(D::LastZ),
              "164Er f164Er.kcs 67");
    // 4 MeV/u times 40 nucleons is 160 MeV; 124/164 of it, 121 MeV, is available in the centre of
    // mass, and 57.3 MeV less leaves 63.7 MeV.
    EXPECT_NEAR(dialog.Number(D::Upper), 160 * 124 / 164. - 57.3, 0.5);    // Ecm + Q
    EXPECT_LT(dialog.Number(D::Lower), dialog.Number(D::Upper) - 2);
    EXPECT_TRUE(IsGrey(dialog, D::ExcitationPlot));

    // 69 is one more than the 68 protons of the compound nucleus. ElementsAre wants exactly one
    // message, so it also shows that opening the dialog reported nothing.
    Type(dialog, D::LastZ, "69");
    Press(dialog, D::Calculate);
    EXPECT_THAT(user.heard, testing::ElementsAre(StartsWith("Last Z must be >= 1 and  =< 68 !")));
    // A fraction within the range is accepted, and no message stops the run.
    Type(dialog, D::LastZ, "60.7");
    Type(dialog, D::CrossSection, "200");
    // Has to come before Calculate, because the run itself writes the file that is looked for
    // below.
    Press(dialog, D::WriteFile);
    Press(dialog, D::Calculate);
    EXPECT_TRUE(IsGrey(dialog, D::Calculate));
    EXPECT_EQ(dialog.Text(D::TotalInitial), "2e+2");
    EXPECT_EQ(dialog.Text(D::MainParent) + " " + dialog.Text(D::MainDaughter), "161Er 159Er");
    // The balance of one nucleus as the dialog shows it: what stays plus what goes to daughters
    // equals what came from parents. The 2 mb allow for rounded cells.
    EXPECT_NEAR(dialog.Number(D::FinalCrossSection) + dialog.Number(D::DaughterSum), dialog.Number(D::ParentSum), 2);
    EXPECT_NEAR(dialog.Number(D::FissionBarrierAt0), 28, 6);
    EXPECT_TRUE(ReadWholeFile(folder + "/CrossSections/f164Er.kcs"));

    const Plot& residues = PlotOf(dialog, Map(EvaporationMap::Residues));
    EXPECT_NEAR(SumOf(residues), dialog.Number(D::TotalResidues), 1);
    EXPECT_THAT(residues.lines[0], StartsWith("EVAPORATION   -   Compound nucleus"));
    EXPECT_THAT(residues.lines[1], HasSubstr("Fus.CS: 200.0 mb"));

    Press(dialog, D::NUp);    // the spectra of another nucleus need another run
    const Plot& spectra = PlotOf(dialog, D::ExcitationPlot);
    EXPECT_THAT(spectra.title, HasSubstr("161"));
    EXPECT_EQ(std::get<CurveSet>(spectra.panes[3].content).curves[0].legend, "1n-particle");
    // No nucleus heavier than the initial 164Er can arise, so A = 170 has no result. Its cell
    // holds a single space, as empty result cells do here, and the plot is refused with a message.
    Type(dialog, D::MassNumber, "170");
    EXPECT_EQ(dialog.Text(D::FinalCrossSection), " ");
    Press(dialog, D::ExcitationPlot);
    EXPECT_THAT(user.heard.back(), StartsWith("Cross sections for this isotop have not been calculated!"));

    // Changing an input drops the whole run: the totals go blank and the file can no longer be
    // shown.
    Type(dialog, D::Lower, "30");
    EXPECT_EQ(dialog.Text(D::TotalInitial), " ");
    EXPECT_TRUE(IsGrey(dialog, D::ShowFile));
    EXPECT_EQ(SavedText(), before);
}

// Without rotation 131Ce would be a hundred times rarer. Of 84Kr and 98Mo most pairs turn too fast for a compound nucleus.
TEST_F(EvaporationCalculator, OpensWithTheCompoundNucleiOfTheRates)
{
    // 86Kr on 48Ti makes 134Ce, which reaches 131Ce by losing three neutrons. 84Kr on 98Mo makes
    // 182Pt, which reaches 176Os by losing two protons and four neutrons.
    const struct { int targetZ, targetA; double energy_MeVu; int Z, A; } cases[] = {{22, 48, 3.6, 58, 131},
                                                                                    {42, 98, 5, 76, 176}};
    for (const auto& c : cases) {
        SetReaction(36, c.targetA == 98 ? 84 : 86, c.energy_MeVu, c.targetZ, c.targetA, 0.5);
        Options().mechanism = Mechanism::FusionResidue;
        SettingFragment().SetBareZN(c.Z, c.A - c.Z);
        D dialog(host);
        Press(dialog, D::Calculate);
        // The reference is the cross section used for the rates. It must exceed 1 mb first, so
        // that the ratio below does not compare two vanishing numbers.
        const double ofRates_mb = CrossSections().CrossSection(c.Z, c.A);
        EXPECT_GT(ofRates_mb, 1);
        EXPECT_NEAR(dialog.Number(D::FinalCrossSection) / ofRates_mb, 1, 0.05) << c.A;
    }
}

TEST_F(EvaporationCalculator, AnotherInitialNucleus)
{
    SetFusion();
    const std::string before = SavedText();
    D dialog(host);
    Press(dialog, D::Calculate);
    // Cancel goes first: it must leave 164Er and its results in place, so the second round starts
    // from the same state and Ok has something to drop.
    for (const int answer : {Dialog::Cancel, Dialog::Ok}) {
        NextDialog<TCNSDlg>([&](TCNSDlg& chooser) {
            EXPECT_EQ(chooser.Text(TCNSDlg::MassNumber) + chooser.Text(TCNSDlg::Element), "164Er");
            Type(chooser, TCNSDlg::MassNumber, "165");
            Press(chooser, answer);
        });
        Press(dialog, D::ChooseInitial);
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(IsGrey(dialog, D::Calculate), answer == Dialog::Cancel) << "the results stay or go";
    }
    EXPECT_EQ(dialog.Text(D::InitialName) + " " + dialog.Text(D::FileName), "165Er f165Er.kcs");
    Press(dialog, D::Calculate);
    // Looks at the initial nucleus itself. It is so hot that 99% or more of it decays, so its
    // daughters take nearly the whole initial cross section.
    Type(dialog, D::MassNumber, "165");
    EXPECT_NEAR(dialog.Number(D::DaughterSum) / dialog.Number(D::TotalInitial), 1, 0.01);
    EXPECT_EQ(SavedText(), before);
}

TEST_F(EvaporationCalculator, ResultsFollowTheEvaporationSettings)
{
    SetFusion();
    D dialog(host);
    // Makes sure that there are results, lets the change act on the settings dialog, and tells
    // whether the results survived. The change has to be queued before the press, which opens that
    // dialog.
    const auto edit = [&](std::function<void(TApfDlg&)> change) {
        if (!IsGrey(dialog, D::Calculate)) Press(dialog, D::Calculate);
        NextDialog<TApfDlg>(change);
        Press(dialog, D::EvaporationOptions);
        EXPECT_TRUE(dialog.isVisible());
        return IsGrey(dialog, D::Calculate) ? "kept" : "dropped";
    };
    EXPECT_STREQ(edit([](TApfDlg& settings) {
        EXPECT_FALSE(settings.Has(TApfDlg::Modify)) << "a compound nucleus has no prefragment";
        Type(settings, TApfDlg::Beta, "5");
        Press(settings, Dialog::Cancel);
    }), "kept");

    const double barrier_MeV = dialog.Number(D::FissionBarrierAt0);
    // Ok in the inner barrier dialog takes effect at once. Cancel in the outer one does not take
    // it back, so the results must go.
    EXPECT_STREQ(edit([](TApfDlg& settings) {
        NextDialog<TFissionBarrierDlg>([](TFissionBarrierDlg& barrier) {
            Type(barrier, TFissionBarrierDlg::Factor, "0.5");
            Press(barrier, Dialog::Ok);
        });
        Press(settings, TApfDlg::BarrierSettings);
        Press(settings, Dialog::Cancel);
    }), "dropped");
    Press(dialog, D::Calculate);
    // A factor of 0.5 halves the barrier; 0.6 leaves room for rounding.
    EXPECT_LT(dialog.Number(D::FissionBarrierAt0), 0.6 * barrier_MeV);

    EXPECT_STREQ(edit([](TApfDlg& settings) {
        Press(settings, TApfDlg::Debugging);
        // One press turns a channel over: the deuteron, off before, is now on, and fission is off.
        // Its row is then hidden and its map greyed.
        for (int channel : {DecayChannel::Deuteron, DecayChannel::Fission}) Press(settings, TApfDlg::Channel + channel);
        Press(settings, Dialog::Ok);
    }), "dropped");
    Press(dialog, D::Calculate);
    EXPECT_GT(dialog.Number(int(D::SumRow) + DecayChannel::Deuteron), 0);
    EXPECT_FALSE(IsShown(dialog, int(D::SumRow) + DecayChannel::Fission));
    EXPECT_TRUE(IsGrey(dialog, Map(EvaporationMap::Fission)));
}

TEST_F(EvaporationCalculator, StoppedOrUnwrittenIsNotCalculated)
{
    D dialog(host);
    // The name consists of A in three digits and Z in two, for beam and target: 04820 is 48Ca and
    // 00904 is 9Be.
    EXPECT_EQ(dialog.Text(D::FileName + 2), "04820_00904.kfcs");
    // Stands for a user who presses Escape during the run. A stopped run leaves no partial
    // results.
    user.escapeAfter = 2;
    Press(dialog, D::Calculate);
    EXPECT_THAT(user.heard.back(), HasSubstr("stopped"));
    EXPECT_EQ(dialog.Text(D::NucleusCount), " ");

    Press(dialog, D::WriteFile + 1);
    // The chosen folder does not exist, so the file cannot be written. The run then counts as not
    // calculated, although its numbers were within reach.
    user.names = {folder + "/nowhere/a.kpd"};
    Press(dialog, D::Browse + 1);
    Press(dialog, D::Calculate);
    EXPECT_THAT(user.heard.back(), HasSubstr("nowhere/a.kpd"));
    EXPECT_TRUE(IsGrey(dialog, Map(EvaporationMap::Residues)));
}

TEST_F(EvaporationCalculator, FragmentationAndItsPrefragments)
{
    D dialog(host);
    Press(dialog, D::Calculate);
    const double whole_mb = dialog.Number(D::FinalCrossSection);
    // EPAX and the evaporation model may differ by a factor of about 30 either way, 1.5 in the
    // logarithm.
    EXPECT_NEAR(std::log10(dialog.Number(D::Epax) / whole_mb), 0, 1.5);
    EXPECT_EQ(dialog.Text(D::FissionBarrierAt0), " ") << "Barfit knows no sulfur";
    const Plot& plot = PlotOf(dialog, D::PrefragmentPlot);
    // The map splits the cross section of the shown fragment among its prefragments, so its cells
    // add up to that cross section again.
    EXPECT_NEAR(SumOf(plot) / whole_mb, 1, 0.05);
    EXPECT_EQ(std::get<CellMap>(plot.panes[0].content).cells.size(), 15u);
    EXPECT_THAT(plot.lines[0], HasSubstr("Be: more probable"));
    EXPECT_THAT(Opened<TListWin>().GetLines()[7], StartsWith("  1|  4"));

    // Results of one beam are not shown for another.
    Press(dialog, D::Calculate);
    // The reaction changes behind the open dialog, which notices at the next press. The expected
    // text joins the new beam 40Ar, the blank total and the new file name.
    SetReaction(18, 40, 140, 6, 12);
    Press(dialog, D::NDown);
    EXPECT_EQ(dialog.Text(D::InitialName) + dialog.Text(D::TotalInitial) + dialog.Text(D::FileName),
              "40Ar 04018_01206.kcs");
}

TEST_F(EvaporationCalculator, ChannelAnalysis)
{
    using A = TDecayChannelAnalysisDlg;
    SetFusion();
    D dialog(host);
    Type(dialog, D::CrossSection, "200");
    Press(dialog, D::Calculate);
    // The chooser cannot offer the remembered deuteron and falls back to 1n.
    LastDecayChannelSelection().channel = DecayChannel::Deuteron;    // switched off
    NextDialog<A>([](A& choice) {
        EXPECT_EQ(choice.Text(A::ModeText), "Current mode:  1n  ->    [ S residue ]");
        Press(choice, A::FirstMode + 1);
        Press(choice, A::FirstChannel + 8);
        EXPECT_EQ(choice.Text(A::ModeText), "Current mode:  Fis  ->    [ (So total) evap ] / [ So total ]");
        // Fission has a fixed ratio in this mode, so there is nothing to choose for numerator or
        // denominator.
        EXPECT_TRUE(IsGrey(choice, A::FirstValue) && IsGrey(choice, A::FirstDenominator));
        Press(choice, A::FirstChannel + 10);
        Press(choice, A::FirstMode);
        Press(choice, A::Ok);
    });
    const Plot& plot = PlotOf(dialog, D::ChannelAnalysis);
    EXPECT_EQ(plot.title, "Current mode:  Initial CS  ->    [ S parent ]");
    // The initial cross section is spread over the map without loss: the typed 200 mb come back.
    EXPECT_NEAR(SumOf(plot), 200, 1e-6);
    EXPECT_EQ(std::get<CellMap>(plot.panes[0].content).cells.size(), dialog.Number(D::NucleusCount));

    AbraAbla nucleus{SCelement(Celement(68, 92))};
    // Of 8 that feed through channel 0, 2 stay, so 6 evaporate further; 6 of 12 incoming is 0.5.
    // The residue was not set, and a ratio to it has no value.
    nucleus.feeding[0] = 8, nucleus.residueFrom[0] = 2, nucleus.incoming = 12;
    using S = DecayChannelSelection;
    EXPECT_EQ((S{0, S::Evaporated, 1, S::Incoming}.GetValue(nucleus)), 0.5);
    EXPECT_EQ((S{0, S::Evaporated, 1, S::Residues}.GetValue(nucleus)), NoValue);
    // The selection outlives the dialog, so it is put back for the cases that follow.
    LastDecayChannelSelection() = {};
}

TEST_F(EvaporationCalculator, RunsWhatThePickupModelHasSaved)
{
    using P = TPickupDlg;
    // 7Li and 136Xe, a very light and a heavy beam, go the whole way from the pickup model through
    // its file to evaporation.
    for (const Celement& beam : {Celement(3, 4), Celement(54, 82)}) {
        SCOPED_TRACE(beam.GetName());
        SetReaction(beam.GetZ(), beam.GetA(), 60, 4, 9);
        const std::string before = SavedText(), name = beam.GetName() + ".csev";
        P pickup(host);
        Type(pickup, P::Total, "40");
        Press(pickup, P::Calculate);
        EXPECT_EQ(pickup.Text(P::Sum), "40");

        const std::string chosen = Paths().evaporationInitialFile;
        // The first save meets a folder that does not exist, the second succeeds. After the
        // failure the earlier choice of file must still hold.
        user.names = {folder + "/nowhere/" + name, folder + "/CrossSections/" + name};
        Press(pickup, P::Save);
        EXPECT_THAT(user.heard.back(), StartsWith("Cannot write"));
        EXPECT_EQ(pickup.Text(P::FileName), "it is necessary to write results to file!");
        EXPECT_EQ(Paths().evaporationInitialFile, chosen);
        Press(pickup, P::Save);
        EXPECT_EQ(pickup.Text(P::FileName), name);
        std::string problem;
        EXPECT_NEAR(InitialSetStatistics(ReadInitialSet(name, problem)).sum_mb, 40, 0.1);
        EXPECT_EQ(problem, "");
        EXPECT_NEAR(SumOf(PlotOf(pickup, P::PlotCrossSections)), 40, 0.1);

        D dialog(host);
        Press(dialog, D::FirstMode + 2);
        Type(dialog, D::LastZ, beam.GetZ() > 20 ? "44" : "");
        NextDialog<TEvapCalcFileDlg>([](TEvapCalcFileDlg& file) {
            file.Check(TEvapCalcFileDlg::Rename);
            Press(file, Dialog::Ok);
        });
        Press(dialog, D::Calculate);
        EXPECT_NEAR(dialog.Number(D::TotalInitial), 40, 0.15);
        EXPECT_EQ(dialog.Text(D::FileName), beam.GetName() + ".kcs");
        // A run from a file leaves Calculate enabled, unlike the other modes. The same button is
        // needed again below, after the file has changed.
        EXPECT_FALSE(IsGrey(dialog, D::Calculate));
        EXPECT_THAT(PlotOf(dialog, Map(EvaporationMap::Temperature)).lines[0], testing::EndsWith(name));

        // A file without numbers must clear the old results, not leave them standing beside the
        // message.
        WriteWholeFile(folder + "/CrossSections/" + name, "no numbers\n");
        NextDialog<TEvapCalcFileDlg>([](TEvapCalcFileDlg& file) { Press(file, Dialog::Ok); });
        Press(dialog, D::Calculate);
        EXPECT_THAT(user.heard.back(), HasSubstr("holds no excited nuclei"));
        EXPECT_EQ(dialog.Text(D::TotalInitial), " ");
        EXPECT_EQ(SavedText(), before);
    }
    // Renaming is remembered program-wide, so it is switched off again for later cases.
    RenameEvaporationOutput() = false;
}
