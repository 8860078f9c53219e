#pragma once

#include <memory>
#include <string>

// Watches a long calculation; all that an engine knows of windows and keys.
struct RunMonitor {
    virtual ~RunMonitor() = default;
    virtual void Report(double percent, const std::string& what) = 0;
    virtual bool StopRequested() = 0;    // Esc since the last question; asked once per nucleus
};

enum class Box { Note, Error, OkCancel, YesNo, YesNoCancel };
enum class Answer { Ok, Cancel, Yes, No };

// The person at the program, as commands, scans and dialogs speak to him.
class User {
public:
    virtual ~User() = default;
    virtual Answer Show(Box, const std::string& text, const std::string& caption) = 0;
    virtual std::string OpenName(const std::string& filter, const std::string& start) = 0;   // a file; "": cancelled
    virtual std::string SaveName(const std::string& filter, const std::string& start) = 0;
    virtual std::unique_ptr<RunMonitor> Watch(const std::string& title) = 0;   // a gauge, open while it lives
    virtual void Pause(int time_ms) = 0;
    virtual void SetStatus(const std::string& text) = 0;
    virtual void PlaySound(const std::string& file) = 0;
    virtual void OpenPage(const std::string& address) = 0;   // manual, web page or document
};
