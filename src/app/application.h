#pragma once

#include "app/frame.h"
#include "platform/paths.h"
#include "ui/commands.h"
#include "ui/desktop.h"

#include <memory>

// How the program starts, told by the extension of its file argument.
StartMode GetStartMode(const std::string& file);

// The program from its start to its end: files of the user, experiment, frame and main window.
class TApp {
public:
    TApp();
    ~TApp();
    int Run();    // until the frame is closed

private:
    void InitMainWindow();

    Commands commands;
    Desktop desktop;
    std::unique_ptr<TFrame> frame;
};
