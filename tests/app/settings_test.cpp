// Preferences, scheme options and the check for a new version.

#include "app/newversiondlg.h"
#include "app/optdlg.h"
#include "app/programs.h"
#include "app/schemeoptdlg.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "platform/options.h"
#include "platform/paths.h"

#include "drive.h"
#include "scripteduser.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <filesystem>

namespace {

// Fixture for dialogs that report through commands. The handlers of six commands only note their
// number in ran, so a test sees which ones a dialog asked for, and in what order, without a main
// window.
struct SettingsTest : testing::Test {
    SettingsTest()
    {
        std::filesystem::create_directories(Paths().userDir);
        CreateDefaultSetup();
        for (int id : {int(RefreshSetup), int(RefreshMechanism), int(CheckRates), int(ToggleScheme), int(PlaceWindows),
                       int(RedrawViews)})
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
    // The options are not reset between the rows, so a row starts from what the rows above it left
    // behind. The checks behind the loop count on that: the threshold of 1e-30 and the 128 points
    // were set early and must outlast the later dialogs.
    const struct { const char* what; std::function<void(D&)> change; std::vector<int> runs; } cases[] = {
        {"nothing", [](D&) {}, {}},
        {"a rate threshold of 0 becomes the least one", [](D& d) { Type(d, D::Threshold, "0"); }, {CheckRates}},
        {"shown calculation time", [](D& d) { Press(d, D::ShowTime); }, {}},
        {"consistency of files", [](D& d) { Press(d, D::CheckOptions); }, {RefreshMechanism}},
        {"more points", [](D& d) { Pick(d, D::PointsWithout, 3); }, {RefreshMechanism, CheckRates}},
        {"charge states, whatever else", [](D& d) { Press(d, D::WithCharges), Press(d, D::ShowTime); }, {RefreshSetup}},
        {"another quantity in the chart", [](D& d) { Pick(d, D::Display2, 1); }, {RedrawViews}},
        {"scheme switched off", [](D& d) { Press(d, D::Scheme); }, {ToggleScheme}}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        ran.clear();
        D dialog(host);
        c.change(dialog);
        Press(dialog, D::Ok);
        // Order counts too: with more points the mechanism is refreshed before the rates are
        // checked.
        EXPECT_EQ(ran, c.runs);
    }
    EXPECT_EQ(Options().rateThreshold, 1e-30);
    EXPECT_EQ(Options().NPsimple, 128);
    // Charge states are on by now, so the number of points in use is the one kept for them and no
    // longer NPsimple.
    EXPECT_EQ(Options().NP, Options().NPcharge_states);
}

TEST_F(SettingsTest, PreferencesBecomeDefaultsAsTheyStand)
{
    using D = TOptDlg;
    const std::string file = Paths().userDir + "mine.kopt";
    Options().rateThreshold = 1.25e-5;
    D dialog(host);
    EXPECT_FALSE(dialog.Control(D::CsSettings)->isEnabled());    // with cross sections from the fit
    for (int id : {D::Scheme, D::BeamScattering, D::MakeDefault}) Press(dialog, id);
    Press(dialog, D::Ok);
    // Nobody typed into the threshold, so Ok must leave exactly this number and not one read back
    // from a rounded text.
    EXPECT_EQ(Options().rateThreshold, 1.25e-5);

    ASSERT_EQ(WriteOptionsFile(file), "");
    // A fresh setup between writing and reading, so that values still in memory cannot pass for
    // those of the file.
    CreateDefaultSetup();
    ASSERT_TRUE(ReadOptionsFile(file));
    EXPECT_EQ(Settings().scheme.show, 0);
    EXPECT_EQ(Options().primaryBeamScattering, 1);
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
        // 25 is refused with one message and the old width stays. The same dialog then takes 12,
        // and PlaceWindows has run just once, so the refused Ok ran nothing.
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
    // The parts are compared as numbers from left to right: 9.120.0 is older than 10.0.6 although
    // 120 is more than 0. A reply with an empty date is still a version.
    const struct { const char* reply; bool newer; } cases[] = {
        {"10.0.7\r\n01-JAN-2027", true}, {"10.1.0\r\n01-JAN-2027", true}, {"11.0.0\r\n01-JAN-2027", true},
        {"10.0.6\r\n19-DEC-2016", false}, {"9.120.0\r\n01-JAN-2016", false}, {"9.9.99999\r\n", false}};
    for (auto& c : cases) {
        const auto reply = ReadVersionReply(c.reply);
        ASSERT_TRUE(reply);
        EXPECT_EQ(reply->newer, c.newer) << c.reply;
    }
    EXPECT_EQ(ReadVersionReply("10.0.7\r\n01-JAN-2027\r\n")->date, "01-JAN-2027");
    EXPECT_FALSE(ReadVersionReply("<html>\r\n<body>Log in to the network of the hotel</body>\r\n</html>"));
}

// One that never ends its answer must neither fill the memory nor keep the user waiting.
TEST_F(SettingsTest, ServersAreAskedForAVersion)
{
    // 200000 digits without a line break, after which the server leaves the connection open. Only
    // a limit on the asking side can end this.
    const std::string endless(200000, '1');
    const struct { std::string answer, shown, told; } cases[] = {
        {"10.1.0\r\n01-JAN-2027", "10.1.0", ""},
        {"Please log in\r\n", "", "The server does not tell a version. | FTP"},
        {endless, "", "Connection error! | FTP"}};
    for (auto& c : cases) {
        QTcpServer server;
        ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
        QByteArray request;
        QObject::connect(&server, &QTcpServer::newConnection, [&] {
            QTcpSocket* socket = server.nextPendingConnection();
            // The socket is captured by value, since the outer handler has returned by the time
            // data arrive. The rest lives as long as this round of the loop.
            QObject::connect(socket, &QTcpSocket::readyRead, [&, socket] {
                request += socket->readAll();
                // A request may come in pieces, so the answer waits for the empty line that ends
                // its header.
                if (!request.contains("\r\n\r\n")) return;
                socket->write("HTTP/1.0 200 OK\r\n\r\n");
                socket->write(c.answer.data(), c.answer.size());
                if (c.answer != endless) socket->disconnectFromHost();
            });
        });
        // The system picks the port when the server begins to listen, so the address can be set
        // only now.
        Paths().VersionServer[0] = "http://127.0.0.1:" + std::to_string(server.serverPort()) + "/kova";
        user.heard.clear();
        TNewVersionDlg dialog(host, TNewVersionDlg::ByUser);
        Press(dialog, TNewVersionDlg::CheckNow);
        QElapsedTimer time;
        time.start();
        // Server and dialog share this thread, so events must be processed for either to get on.
        // The button is disabled while the question is under way, and its return ends the loop.
        while (!dialog.Control(TNewVersionDlg::CheckNow)->isEnabled() && time.elapsed() < 5000)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        EXPECT_LT(time.elapsed(), 5000);
        EXPECT_TRUE(request.startsWith("GET /kova/version ")) << request.toStdString();
        EXPECT_EQ(static_cast<QLabel*>(dialog.Control(TNewVersionDlg::LastVersion))->text().toStdString(), c.shown);
        EXPECT_EQ(user.heard.empty() ? "" : user.heard[0], c.told);
    }
    // The paths outlive the fixture, and the next test needs an empty address.
    Paths().VersionServer[0].clear();
}

TEST_F(SettingsTest, WithoutAnAddressTheCheckSaysSo)
{
    TNewVersionDlg dialog(host, TNewVersionDlg::ByUser);
    Press(dialog, TNewVersionDlg::CheckNow);
    EXPECT_EQ(user.heard.back(), "No address of a version server is set. | FTP");
    // The third entry stands for a week: the next check falls seven days from today.
    Pick(dialog, TNewVersionDlg::Periodicity, 2);
    EXPECT_EQ(Options().NextCheckingDate.GetDayNumber(), DateDMY::Today().GetDayNumber() + 7);
}

TEST(Programs, AMissingOneIsTold)
{
    ScriptedUser user;
    // A shell would take this for two commands. Taken as one name, it is a program that does not
    // exist.
    EXPECT_FALSE(StartProgram(user, "no such; touch program", "kova"));
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("is not installed"), std::string::npos);
}

}    // namespace
