#include "app/newversiondlg.h"

#include "app/version.h"
#include "experiment/changes.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/icons.h"
#include "windows/webpages.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QtWidgets>

static const struct { const char* text; int days; } Periods[] = {
    {"never", -1}, {"daily", 1}, {"weekly", 7}, {"every two weeks", 14},
    {"monthly", 30}, {"every two months", 61}, {"every half-year", 183}, {"yearly", 365}};

int GetCheckInterval(int periodicity) { return Periods[std::clamp(periodicity, 0, 7)].days; }

bool IsUpdateCheckDue()
{
    const OptionRecord& options = Options();
    return options.CheckPeriodicity && DateDMY::Today().GetDayNumber() >= options.NextCheckingDate.GetDayNumber();
}

std::optional<VersionReply> ReadVersionReply(const std::string& text)
{
    const size_t end = text.find('\r');
    const VersionNumber theirs = VersionNumber::Parse(text), ours = VersionNumber::Parse(ProgramVersion);
    if (end == std::string::npos || theirs.GetMajor() < 0) return {};    // a hotel's log-in page, say
    const std::string rest = Trim(text.substr(end));
    VersionReply reply{text.substr(0, end), rest.substr(0, rest.find_first_of("\r\n"))};
    reply.newer = std::tie(theirs.major, theirs.minor, theirs.patch) > std::tie(ours.major, ours.minor, ours.patch);
    return reply;
}

static std::vector<std::string> Addresses(const std::string* first, int count)
{
    std::vector<std::string> list(first, first + count);
    for (std::string& address : list)
        if (address.empty()) address = "no address set";
    return list;
}

TNewVersionDlg::TNewVersionDlg(Host host, Opening opening)
    : Dialog(host, "Check for the new version of the code"), opening(opening), network(new QNetworkAccessManager(this))
{
    const PathTable& paths = Paths();
    std::vector<std::string> periods;
    for (auto& period : Periods) periods.push_back(period.text);

    auto* newer = Label(NewerPicture);
    newer->setPixmap(Icon("info").pixmap(2 * fontMetrics().height()));
    newer->setToolTip("There is a newer version");
    newer->hide();
    Arrange({{Group("Version", {{"Your version", Label(YourVersion, ProgramVersion), "from", Label(YourDate, ProgramDate)},
                                {"Last version", Label(LastVersion), "from", Label(LastDate), newer}})},
             {Group("Internet", {{"Use KOVA web-site", ComboBox(Server, Addresses(paths.VersionServer, 3))},
                                 {"Download", ComboBox(Site, Addresses(paths.DownloadSite, 1))},
                                 {"Checking periodicity", ComboBox(Periodicity, periods)},
                                 {"Next checking date", Label(NextDate)},
                                 {Beside({Button(MakeDefault, "Make default")})}})},
             {Beside({Button(CheckNow, "Check for the new version now", "web"), Button(GetCode, "Get the code"),
                      Button(ShowChanges, "See last versions description")})}},
            QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    for (int id : {LastVersion, LastDate}) static_cast<QLabel*>(Control(id))->setTextFormat(Qt::PlainText);
    OptionRecord& options = Options();
    Choose(Server, options.VersionServerIndex);
    Choose(Site, options.DownloadSiteIndex);
    Choose(Periodicity, options.CheckPeriodicity);
    ShowNextDate();

    On(Server, [this, &options] { options.VersionServerIndex = Chosen(Server); });
    On(Site, [this, &options] { options.DownloadSiteIndex = Chosen(Site); });
    On(Periodicity, [this, &options] {
        options.CheckPeriodicity = Chosen(Periodicity);
        options.NextCheckingDate = DateDMY::Today().AddDays(GetCheckInterval(options.CheckPeriodicity));
        ShowNextDate();
    });
    On(MakeDefault, [] { MarkChanged(10); });
    On(CheckNow, &TNewVersionDlg::QueryServer);
    On(GetCode, [this, &paths] { OpenPageOrTell(user, paths.DownloadSite[0], "DownloadSite0"); });
    On(ShowChanges, [this, &paths] { OpenPageOrTell(user, PageAddress(paths.VersionServer[0], "changes.html"), "VersionServer0"); });
    if (opening == ByCalendar) QTimer::singleShot(2000, this, &TNewVersionDlg::QueryServer);
}

void TNewVersionDlg::ShowNextDate()
{
    const OptionRecord& options = Options();
    SetText(NextDate, options.CheckPeriodicity ? options.NextCheckingDate.FormatWithMonthName() : " ");
}

void TNewVersionDlg::QueryServer()
{
    const std::string address = PageAddress(Paths().VersionServer[Options().VersionServerIndex], "version");
    if (address.empty()) {
        if (opening == ByCalendar) return reject();
        user.Show(Box::Note, "No address of a version server is set.", "FTP");
        return;
    }
    Enable(CheckNow, false);
    QNetworkReply* reply = network->get(QNetworkRequest(QUrl(QString::fromStdString(address))));
    // A version is a few characters; a server that sends for ever or drop by drop is left alone.
    constexpr int patience_ms = 10000, longest = 100000;
    QTimer::singleShot(patience_ms, reply, &QNetworkReply::abort);
    connect(reply, &QNetworkReply::readyRead, reply, [=] { if (reply->bytesAvailable() > longest) reply->abort(); });
    connect(reply, &QNetworkReply::finished, this, [=, this] {
        reply->deleteLater();
        Enable(CheckNow);
        if (reply->error() == QNetworkReply::NoError)
            ShowReply(reply->read(1000).toStdString());
        else
            user.Show(Box::Error, "Connection error!", "FTP");
    });
}

void TNewVersionDlg::ShowReply(const std::string& text)
{
    const auto reply = ReadVersionReply(text);
    if (reply) {
        SetText(LastVersion, reply->version);
        SetText(LastDate, reply->date);
    }
    Show(NewerPicture, reply && reply->newer);
    if (opening == ByCalendar && !(reply && reply->newer)) reject();
    else if (!reply) user.Show(Box::Note, "The server does not tell a version.", "FTP");
}
