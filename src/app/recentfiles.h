#pragma once

#include <string>
#include <vector>

class Commands;
class QMenu;

// The documents used last, newest first. The list lives in section "MRU" of the settings file and survives the program.
class TMyRecentFiles {
public:
    static constexpr int MaxItems = 10, FirstCommand = 31990, ExitCommand = 24310;

    void SetSettingsFile(const std::string& file);
    void AddFile(const std::string& name);        // at the top; a name that was there moves
    std::vector<std::string> GetFiles() const;    // with empty places

    // Entries with number and name above "Exit", and a line behind them.
    void FillMenu(QMenu& menu, Commands& commands) const;

private:
    std::string settings;
};
