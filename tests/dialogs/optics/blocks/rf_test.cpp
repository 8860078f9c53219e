// What the dialogs of the RF blocks promise, the engine has to do.

#include "dialogs/optics/blocks/blockdialogs.h"

#include "beamline/blocks/block_rf.h"
#include "dialogs/optics/rf/buncherdlg.h"
#include "dialogs/optics/rf/kickerdlg.h"
#include "dialogs/optics/rf/rfoptdlg.h"
#include "platform/files.h"
#include "platform/text.h"
#include "transport/area.h"

#include <gmock/gmock.h>

namespace {

using B = TBuncherDlg;
using K = TKickerDlg;
using O = T_RFopt_Dlg;

// The constructor runs ahead of each test body, so the 10 m drift already stands in the line when
// a test appends its block, and gives that block a flight path before it.
struct RFDialogs : BlockDialogs {
    RFDialogs() { AppendDrift(10); }
    // Of the log, behind the word that begins a line.
    static std::vector<double> LogLine(const std::string& word)
    {
        const std::string log = ReadTextFile(Paths().userDir + "results/" + Paths().rfOptimisationFile).value_or("");
        std::vector<double> numbers(4, NoValue);
        // The word is searched together with the line break before it, so a word in the middle of
        // a line does not match, and neither does one on the very first line of the log. A missing
        // log counts as an empty text and, like a missing word, gives an empty vector. A line that
        // is found gives four numbers, preset to NoValue.
        const size_t place = log.find("\n" + word);
        if (place == log.npos) return {};
        const char* cursor = log.c_str() + place + 1 + word.size();
        for (double& number : numbers) cursor = ScanDouble(number, cursor);
        return numbers;
    }
};

TEST_F(RFDialogs, ATunedBuncherNarrowsTheMomenta)
{
    auto& buncher = Append<BLOCK_Buncher>(BlockKind::RFbuncher);
    B dialog(host, buncher);
    // 17.5 m at 114.9 MeV/u (beta 0.4555) and 27.6 m at 100.1 MeV/u (beta 0.4297)
    EXPECT_NEAR(dialog.Number(B::Times + 1), (17.5 / 0.4555 + 27.6 / 0.4297) / 0.29979, 0.3);
    // FromPrevious comes last because it has to tune the phase for the voltage and the frequency
    // typed before it.
    Do(dialog, {{B::Value + 1, "2500"}, {B::OwnFrequencyChoice}, {B::OwnFrequency, "20"}, {B::FromPrevious}});
    // FreshRate has to come first, since the two distributions are read from the blocks after the
    // recalculation. A ratio below 1 means that the buncher narrows the momenta: 0.84 takes 16 %
    // off sigma.
    const auto narrowing = [&] {
        FreshRate();
        return buncher.momentumOut.GetSigma() / buncher.GetPrev()->momentumOut.GetSigma();
    };
    const double tuned = narrowing(), phase = buncher.phaseShift_deg;
    EXPECT_NEAR(tuned, 0.84, 0.01);

    Press(dialog, B::Plots);
    EXPECT_THAT(LastPlot(dialog).lines[1], testing::HasSubstr(Format("Phase = %.2f deg", phase)));
    // The scan goes over 9100 points, yet the buncher must come out of it with the phase and the
    // voltage it went in with.
    Press(dialog, B::Optimization);
    EXPECT_EQ(std::get<CellMap>(LastPlot(dialog).panes[0].content).cells.size(), 9100u);
    EXPECT_EQ(buncher.phaseShift_deg, phase);
    EXPECT_EQ(buncher.GetVoltage(), 2500);

    // Proves that the tuned phase is the best one by trying 36 others, 0 to 350 degrees. With 0.84
    // for the tuned phase, none may come below about 0.83; the 1 % leaves room for numerical
    // noise.
    for (buncher.phaseShift_deg = 0; buncher.phaseShift_deg < 360; buncher.phaseShift_deg += 10)
        EXPECT_GT(narrowing(), 0.99 * tuned) << buncher.phaseShift_deg;
}

TEST_F(RFDialogs, APhaseThatStopsTheIonsIsNoCandidate)
{
    B dialog(host, Append<BLOCK_Buncher>(BlockKind::RFbuncher));
    Do(dialog,
       {{B::Value + 1, "600000"}, {B::OwnFrequencyChoice}, {B::OwnFrequency, "1"}, {B::FromPrevious}, {B::Plots}});
    for (int i = 0; i < 3; ++i) EXPECT_GT(dialog.Number(B::Results + i), 0);
    const std::vector<double>& spread = Curves(LastPlot(dialog), 2)[2].y;
    EXPECT_GT(std::ranges::count(spread, NoValue), 10);
    // A spread of 0 would win any search for the narrowest beam, so phases without ions have to
    // carry NoValue instead.
    EXPECT_EQ(std::ranges::count(spread, 0), 0);
}

TEST_F(RFDialogs, ASeparatorPutsTheFragmentWhereItsTableSaysWhateverThePlotsMeasure)
{
    auto& separator = Append<BLOCK_Kicker>(BlockKind::RFsepar);
    // The first index is the pass, before and after the settings of the plots are changed, the
    // second the position of the fragment. Texts are kept, so the phases must agree to the last
    // digit shown.
    std::string phases[2][4];
    for (int plots = 0; plots < 2; ++plots) {
        for (int place = 0; place < 4; ++place) {
            K dialog(host, separator);
            Do(dialog, {{K::Value + 1, "250"}, {K::FirstPosition + place}, {K::FromPrevious}});
            phases[plots][place] = dialog.Text(K::PhaseShift);
            const double table_mm = dialog.Number(K::Results + 1);
            EXPECT_NEAR(dialog.Number(K::SlitCentre), table_mm, 0.01);
            // 250 kV over 40 mm and 0.7 m, against 500 MV of electric rigidity, with 1.85 m to drift: 16 mm
            EXPECT_NEAR(table_mm, place < 2 ? 0 : place == 2 ? -17 : 17, place < 2 ? 0.01 : 1.5);
            EXPECT_GT(FreshRate(), 100);
            // The third witness: the table and the slit centre come from the dialog, this mean
            // from the distribution that FreshRate has just calculated.
            EXPECT_NEAR(separator.planes[1].positionIn.GetMean(), table_mm, 0.3) << place;
            Press(dialog, K::Plots);
            EXPECT_EQ(Curves(LastPlot(dialog), 1).size(), 3u);
        }
        // Changed at the end of the first pass, so that the second one repeats the four positions
        // with other plot settings.
        Settings().plots.tofStart = "D3";
        Settings().plots.acquisitionStart = 1;
        Options().TofShift = 13;
    }
    EXPECT_THAT(phases[1], testing::ElementsAreArray(phases[0]));
}

TEST_F(RFDialogs, ANeighbourThatIsTheBeamIsDeflectedAsTheBeam)
{
    // One neutron more than this fragment has makes Z = 20, N = 28, so the beam turns up among the
    // plotted neighbours.
    SettingFragment().SetBareZN(20, 27);
    TuneForSettingFragment();
    K dialog(host, Append<BLOCK_Kicker>(BlockKind::RFsepar));
    Press(dialog, K::Plots);
    const std::vector<Curve>& isotopes = Curves(LastPlot(dialog), 1);
    ASSERT_EQ(isotopes.size(), 3u);
    EXPECT_NEAR(std::ranges::max(isotopes[2].y) / std::ranges::max(isotopes[1].y), 1, 0.1);    // about as stiff
}

TEST_F(RFDialogs, TheBestPointTypedInByHandGivesTheLoggedRateAndPurity)
{
    Options().chargeStatesOn = true;
    auto& separator = Append<BLOCK_Kicker>(BlockKind::RFsepar);
    K dialog(host, separator);
    Do(dialog, {{K::Value + 1, "400"}, {K::FindPosition}, {K::PhaseShift, "33"}});
    const std::string before = SavedText(FilePart::Configuration);
    // The widths are typed in falling order, 12 to 4, and the scan has to cope with that. Whatever
    // way a run ends, the configuration must read as before and no calculated nuclei may be left
    // over.
    const auto optimise = [&] {
        DoBehind(dialog, K::Optimization, {{O::FirstMin, "0"}, {O::FirstMax, "150"}, {O::FirstPoints, "4"},
                                           {O::WidthMin, "12"}, {O::WidthMax, "4"}, {O::WidthPoints, "2"},
                                           {O::Protons, "1"}, {O::Neutrons, "2"}});
        EXPECT_EQ(SavedText(FilePart::Configuration), before);
        EXPECT_TRUE(CalculatedNuclei().nuclei.empty());
    };

    Settings().twOptimization.firstMax = 700;    // a thickness of the scan of target and wedge
    // Breaks off the first run: the log then has its Purity line but no IP line, and no plot is
    // opened. The second run goes to the end and opens four.
    user.escapeAfter = 200;
    optimise();
    EXPECT_EQ(Settings().twOptimization.firstMax, 700);
    EXPECT_FALSE(LogLine("Purity").empty());
    EXPECT_TRUE(LogLine("IP").empty());
    EXPECT_TRUE(Windows<TGraph>(window).empty());

    optimise();
    EXPECT_EQ(Windows<TGraph>(window).size(), 4u);
    const std::vector<double> best = LogLine("Purity");
    ASSERT_EQ(best.size(), 4u);
    // The fourth number of the Purity line is the number of the best point, which begins that
    // point's own line. The tab behind it keeps point 1 from matching point 10.
    const std::vector<double> point = LogLine(Format("%.0f\t", best[3]));

    Type(dialog, K::PhaseShift, Format("%g", best[1]).c_str());
    separator.planes[1].slits.SetWidth(best[2]);
    Press(dialog, K::FromPrevious);
    RunMonitorThatNeverStops monitor;
    // The same neighbourhood as in the scan: around Z = 16, N = 26 with 1 proton and 2 neutrons to
    // either side, which makes Z 15 to 17 and N 24 to 28.
    CalcArea(Celement(17, 28), Celement(15, 24), monitor);
    double rate = 0;
    // With charge states on, one nuclide can have several records, so their rates are added up
    // before the comparison with the log.
    for (const Ccalc& record : CalculatedNuclei().nuclei)
        if (record.GetZ() == 16 && record.GetN() == 26) rate += record.Get(ColRate);
    EXPECT_NEAR(point.at(2), rate, 1e-3 * rate);
    EXPECT_NEAR(best[0], rate / CalculatedNuclei().rateSum, 1e-3);
}

}    // namespace
