#pragma once

#include "app/frame.h"
#include "app/recentfiles.h"
#include "platform/paths.h"
#include "ui/commands.h"
#include "ui/desktop.h"

#include <memory>

class TMainWindow;

// How the program starts, told by the extension of its file argument.
StartMode GetStartMode(const std::string& file);

// The program from its start to its end: files of the user, experiment, frame and main window.
class TApp {
public:
    TApp();
    int Run();    // until the frame is closed

protected:
    Commands commands;
    Desktop desktop;
    TMyRecentFiles recent;
    std::unique_ptr<TFrame> frame;
    TMainWindow* window = nullptr;    // belongs to the frame

private:
    void OpenData();
    void CreateWindows();
    void Welcome();
    bool MayClose();
    [[noreturn]] void Leave(int code, const std::string& text, const std::string& caption);

    int exitCode = 0;
};
