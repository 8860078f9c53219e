#include "app/application.h"

#include "platform/text.h"
#include "platform/userdir.h"
#include "utilities/commands.h"

#include <QApplication>

StartMode GetStartMode(const std::string& file)
{
    if (file.empty()) return StartMode::Plain;
    const std::string extension = file.substr(file.rfind('.') + 1);    // the whole name when there is no point
    if (extension.size() > 29) return StartMode::LongExtension;
    if (SameText(extension, "kpp")) return StartMode::Document;
    if (SameText(extension, "kcn")) return StartMode::Configuration;
    if (SameText(extension, "motsec")) return StartMode::Intersections;
    if (SameText(extension, "motrace")) return StartMode::Traces;
    return StartMode::Other;
}

TApp::TApp()
{
    InitMainWindow();
}

TApp::~TApp() = default;

void TApp::InitMainWindow()
{
    const bool ready = SetupUserDirectory() >= 0;
    if (!ready) {
        desktop.Show(Box::Error, "It is impossible to create\n%profile%\\KOVA directory!\nContact to KOVA++'s authors",
                     "Error!");
        std::exit(-101);
    }
    frame = std::make_unique<TFrame>(desktop, commands);
    desktop.showStatus = [this](const std::string& text) { frame->SetMessage(text); };
    BindUtilities({frame.get(), desktop, commands});
    frame->showMaximized();
}

int TApp::Run() { return QApplication::exec(); }
