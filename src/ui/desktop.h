#pragma once

#include "platform/user.h"

#include <QObject>
#include <QPointer>
#include <functional>
#include <vector>

// The user at the screen.
class Desktop : public QObject, public User {
public:
    Answer Show(Box, const std::string& text, const std::string& caption) override;
    std::string OpenName(const std::string& filter, const std::string& start) override;
    std::string SaveName(const std::string& filter, const std::string& start) override;
    std::unique_ptr<RunMonitor> Watch(const std::string& title) override;
    void Pause(int time_ms) override;
    void SetStatus(const std::string& text) override;
    void PlaySound(const std::string& file) override;
    void OpenPage(const std::string& address) override;

    std::function<void(const std::string&)> showStatus;      // the status bar of the program window

private:
    class Gauge;
    // Lets windows repaint and nothing else happen: input is dropped, Esc remembered, timers wait, and no closed window is
    // deleted, as it may be the one that calculates.
    void Breathe();
    // Nor does anything else begin while the calculation waits for the answer to a question.
    bool eventFilter(QObject* receiver, QEvent* event) override;

    int watching = 0;         // gauges
    bool breathing = false;
    bool escaped = false;
    QList<QPointer<QObject>> leaving;
};
