// The set-ups in "examples", read and calculated whole. Their reports are stored in "reports".

#include "beamline/blocks/block_d.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "platform/files.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "testexperiment.h"
#include "transport/registry.h"
#include "transport/report.h"
#include "transport/transmission.h"

#include <cmath>
#include <sstream>

namespace {

class Examples : public TestExperiment {
protected:
    static std::string PathOf(const std::string& name) { return SourceFolder() + "examples/" + name; }
    static std::string ReportOf(const std::string& name) { return SourceFolder() + "tests/experiment/reports/" + name; }

    void Open(const std::string& name)
    {
        CreateDefaultSetup();
        const std::optional<DocumentFile> file = OpenDocument(PathOf(name));
        ASSERT_TRUE(file);
        ASSERT_EQ(ReadDocumentFile(user, *file, FilePart::Document), 0);
        RecalculateOptics();
    }

    // All nuclei between the corners of the area that the document names.
    static void CalculateArea()
    {
        RunMonitorThatNeverStops monitor;
        ClearCalculatedNuclei();
        const Celement &high = Experiment().highest, &low = Experiment().lowest;
        for (int Z = low.GetZ(); Z <= high.GetZ(); ++Z)
            for (int N = low.GetN(); N <= high.GetN(); ++N) {
                CurrentNucleus().SetBareZN(Z, N);
                if (!CurrentNucleus().IsBeam()) CalcNucleusTransmission(monitor);
            }
    }

    ScriptedUser user;
};

// The words of a report from the beam on; what stands before tells the time and the files.
std::vector<std::string> Words(std::string report)
{
    const size_t start = report.find("Projectile :");
    if (start == std::string::npos) return {};
    std::replace(report.begin(), report.end(), '|', ' ');
    std::istringstream stream(report.substr(start));
    return {std::istream_iterator<std::string>(stream), {}};
}

// Every word the same, every number within 1 percent or one of its last digit.
void ExpectSameReport(const std::string& made, const std::string& stored)
{
    const std::vector<std::string> now = Words(made), then = Words(stored);
    ASSERT_EQ(now.size(), then.size());
    ASSERT_GT(now.size(), 100u);
    for (size_t i = 0; i < now.size(); ++i) {
        char *end = nullptr, *endThen = nullptr;
        const double a = std::strtod(now[i].c_str(), &end), b = std::strtod(then[i].c_str(), &endThen);
        if (*end || *endThen) {
            EXPECT_EQ(now[i], then[i]) << "word " << i;
            continue;
        }
        const size_t point = then[i].find('.'), exponent = then[i].find('e');
        const int decimals = point == std::string::npos ? 0 : std::min(exponent, then[i].size()) - point - 1;
        const double lastDigit = exponent == std::string::npos ? std::pow(10, -decimals) : 0;
        EXPECT_NEAR(a, b, std::max(0.01 * std::abs(b), 1.01 * lastDigit)) << "word " << i << ", after " << then[i - 1];
    }
}

}  // namespace

// The beam lies 400 mm beside the slits. It seldom changes its charge, and its charges are 6 %, or 60 mm, wide.
TEST_F(Examples, GasFilledSeparatorTurnsTheBeamAway)
{
    Open("ar40_gasfilled.kpp");
    Options().mechanism = Mechanism::Fragmentation;
    Ccalc beam(18, 22);
    EXPECT_LT(TransmitNucleus(beam, {.store = true}), 1e-6);
    BLOCK& separator = *FindFirstTuned(true);
    EXPECT_NEAR(separator.planes[0].positionIn.GetSigma(), 60, 25);
}

TEST_F(Examples, CalciumWedge)
{
    Open("ca48_wedge.kpp");
    CalculateArea();
    const std::string report = MakeResultsReport({"ca48_wedge.kpp", Experiment().configurationName, Experiment().optionsName,
                                                  Paths().commentText}, ReportPart::All);
    // After a change of the physics a run with this variable stores the new numbers.
    if (std::getenv("KOVA_STORE_REPORTS")) WriteWholeFile(ReportOf("ca48_wedge.res"), report);
    ExpectSameReport(report, ReadWholeFile(ReportOf("ca48_wedge.res")).value_or(""));

    // what the set-up is for
    const auto purity = [] {
        const int sulphur = FindCalculatedElement(Celement(16, 26));
        return sulphur < 0 ? 0 : CalculatedNuclei()[sulphur].Get(ColRate) / CalculatedNuclei().rateSum;
    };
    EXPECT_NEAR(FindFirstTuned()->GetBrho(), 4.17, 0.01);
    EXPECT_NEAR(FindLastTuned()->GetBrho(), 3.88, 0.01);
    EXPECT_GT(purity(), 0.98);
    FindBlockOfKind(BlockKind::Wedge, 1)->SetEnabled(false);
    TuneForSettingFragment();
    CalculateArea();
    EXPECT_LT(purity(), 0.01);
}

// A new user builds this line on the options that come with the program.
TEST_F(Examples, CalciumWedgeOnTheShippedOptions)
{
    const auto sulphur = [] {
        CalculateArea();
        const int i = FindCalculatedElement(Celement(16, 26));
        return i < 0 ? 0 : CalculatedNuclei()[i].Get(ColRate);
    };
    Open("ca48_wedge.kpp");
    const double onItsOwn = sulphur();
    ASSERT_TRUE(ReadOptionsFile(Paths().programDir + "options/" + Paths().optionsFile, &user));
    TuneForSettingFragment();
    const double rate = sulphur();
    EXPECT_NEAR(rate, onItsOwn, 0.1 * onItsOwn);
    EXPECT_GT(rate / CalculatedNuclei().rateSum, 0.97);
}
