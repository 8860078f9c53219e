// Preferences, scheme options and the check for a new version.

#include "app/newversiondlg.h"
#include "app/optdlg.h"
#include "app/programs.h"
#include "app/schemeoptdlg.h"
#include "experiment/experimentstate.h"
#include "platform/options.h"
#include "platform/paths.h"

#include "drive.h"
#include "scripteduser.h"

#include <filesystem>

namespace {

struct SettingsTest : testing::Test {
    SettingsTest()
    {
        std::filesystem::create_directories(Paths().userDir);
        CreateDefaultSetup();
        for (int id : {int(RefreshSetup), int(RefreshMechanism), int(ClearRates), int(ToggleScheme), int(PlaceWindows)})
            commands.On(id, [this, id] { ran.push_back(id); });
    }
    ~SettingsTest() override { std::filesystem::remove_all(Paths().userDir); }

    ScriptedUser user;
    Commands commands;
    std::vector<int> ran;
    Host host{nullptr, user, commands};
};

TEST_F(SettingsTest, PreferencesTellTheMainWindowWhatFollows)
{
    using D = TOptDlg;
    const struct { const char* what; std::function<void(D&)> change; std::vector<int> runs; } cases[] = {
        {"nothing", [](D&) {}, {}},
        {"a rate threshold of 0 becomes the least one", [](D& d) { Type(d, D::Threshold, "0"); }, {ClearRates}},
        {"shown calculation time", [](D& d) { Press(d, D::ShowTime); }, {ClearRates}},
        {"consistency of files", [](D& d) { Press(d, D::CheckOptions); }, {RefreshMechanism}},
        {"more points", [](D& d) { Pick(d, D::PointsWithout, 3); }, {RefreshMechanism, ClearRates}},
        {"charge states, whatever else", [](D& d) { Press(d, D::WithCharges), Press(d, D::ShowTime); }, {RefreshSetup}},
        {"scheme switched off", [](D& d) { Press(d, D::Scheme); }, {ToggleScheme}}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        ran.clear();
        D dialog(host);
        c.change(dialog);
        Press(dialog, D::Ok);
        EXPECT_EQ(ran, c.runs);
    }
    EXPECT_EQ(Options().rateThreshold, 1e-30);
    EXPECT_EQ(Options().NPsimple, 128);
    EXPECT_EQ(Options().NP, Options().NPcharge_states);
}

TEST_F(SettingsTest, SchemeOptionsKeepTheirLimits)
{
    using D = TSchemeOptDlg;
    SchemeOptions& scheme = Settings().scheme;
    const int width = scheme.width;
    {
        D dialog(host, scheme);
        Type(dialog, D::Width, "25");
        Press(dialog, D::Ok);
        EXPECT_EQ(user.heard.size(), 1u);
        EXPECT_EQ(scheme.width, width);
        Type(dialog, D::Width, "12");
        Press(dialog, D::Ok);
        EXPECT_EQ(scheme.width, 12);
        EXPECT_EQ(ran, std::vector<int>{PlaceWindows});
    }
    D dialog(host, scheme);
    Type(dialog, D::Width, "3");
    Press(dialog, D::Cancel);
    EXPECT_EQ(scheme.width, 12);
}

TEST(NewVersion, IsNewerPartByPart)
{
    const struct { const char* reply; bool newer; } cases[] = {
        {"10.0.7\r\n01-JAN-2027", true}, {"10.1.0\r\n01-JAN-2027", true}, {"11.0.0\r\n01-JAN-2027", true},
        {"10.0.6\r\n19-DEC-2016", false}, {"9.120.0\r\n01-JAN-2016", false}, {"9.9.99999\r\n", false}};
    for (auto& c : cases) {
        const auto reply = ReadVersionReply(c.reply);
        ASSERT_TRUE(reply);
        EXPECT_EQ(reply->newer, c.newer) << c.reply;
    }
    EXPECT_EQ(ReadVersionReply("10.0.7\r\n01-JAN-2027")->date, "01-JAN-2027");
    EXPECT_FALSE(ReadVersionReply("<html>Not found</html>"));
}

TEST_F(SettingsTest, WithoutAnAddressTheCheckSaysSo)
{
    TNewVersionDlg dialog(host, TNewVersionDlg::ByUser);
    Press(dialog, TNewVersionDlg::CheckNow);
    EXPECT_EQ(user.heard.back(), "No address of a version server is set. | FTP");
    Pick(dialog, TNewVersionDlg::Periodicity, 2);
    EXPECT_EQ(Options().NextCheckingDate.GetDayNumber(), DateDMY::Today().GetDayNumber() + 7);
}

TEST(Programs, AMissingOneIsTold)
{
    ScriptedUser user;
    EXPECT_FALSE(StartProgram(user, "no such; touch program", "kova"));
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("is not installed"), std::string::npos);
}

}    // namespace
