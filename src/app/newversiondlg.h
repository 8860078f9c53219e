#pragma once

#include "ui/dialog.h"

#include <optional>

class QNetworkAccessManager;

// The reply of the server to a version request: version, line end, date.
struct VersionReply {
    std::string version, date;
    bool newer = false;    // than this program
};
std::optional<VersionReply> ReadVersionReply(const std::string& text);    // nothing when it is no such reply

// Days between two checks, by the choice of the user; -1: never.
int GetCheckInterval(int periodicity);

bool IsUpdateCheckDue();    // today, as the user wants to be reminded

// Asks the server of the program for a newer version. Opened by the periodic check it closes by itself when there is none.
class TNewVersionDlg : public Dialog {
public:
    enum Opening { ByUser, ByCalendar };
    enum {
        MakeDefault = 6401, Periodicity = 6405, Server, Site, NextDate, YourVersion = 6410, YourDate, LastDate, LastVersion,
        CheckNow = 6420, GetCode, ShowChanges, NewerPicture = 6431
    };
    TNewVersionDlg(Host host, Opening opening);

private:
    void QueryServer();
    void ShowReply(const std::string& text);
    void ShowNextDate();

    const Opening opening;
    QNetworkAccessManager* network;
};
