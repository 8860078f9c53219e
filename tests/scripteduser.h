#pragma once

#include "platform/user.h"

#include <deque>
#include <limits>
#include <string>
#include <vector>

struct RunMonitorThatNeverStops : RunMonitor {
    void Report(double, const std::string&) override {}
    bool StopRequested() override { return false; }
};

// Stands for the person at the program in tests: answers from lists, remembers what it was told, and cancels what the
// test did not foresee.
//
//     ScriptedUser user;
//     user.answers = {Answer::Yes};              // to the next messages
//     user.names = {"/tmp/new.kpp"};             // to the next file dialogs
//     user.escapeAfter = 3;                      // presses Esc at the third question of a calculation
//     ...
//     EXPECT_EQ(user.heard.back(), "Check cells! | Error!");
class ScriptedUser : public User {
public:
    std::deque<Answer> answers;
    std::deque<std::string> names;
    int escapeAfter = std::numeric_limits<int>::max();

    std::vector<std::string> heard;      // "text | caption" of every message
    std::vector<std::string> asked;      // "filter | start" of every file dialog
    std::vector<std::string> watched;    // titles of the gauges
    std::vector<std::string> status, sounds, pages;
    std::vector<double> percents;

    Answer Show(Box box, const std::string& text, const std::string& caption) override
    {
        heard.push_back(text + " | " + caption);
        if (box == Box::Note || box == Box::Error) return Answer::Ok;
        return Next(answers, Answer::Cancel);
    }
    std::string OpenName(const std::string& filter, const std::string& start) override { return Name(filter, start); }
    std::string SaveName(const std::string& filter, const std::string& start) override { return Name(filter, start); }
    std::unique_ptr<RunMonitor> Watch(const std::string& title) override
    {
        watched.push_back(title);
        return std::make_unique<Monitor>(*this);
    }
    void Pause(int) override {}
    void SetStatus(const std::string& text) override { status.push_back(text); }
    void PlaySound(const std::string& file) override { sounds.push_back(file); }
    void OpenPage(const std::string& address) override { pages.push_back(address); }

private:
    struct Monitor : RunMonitor {
        explicit Monitor(ScriptedUser& user) : user(user) {}
        void Report(double percent, const std::string&) override { user.percents.push_back(percent); }
        bool StopRequested() override { return --user.escapeAfter == 0; }
        ScriptedUser& user;
    };
    template <class T> static T Next(std::deque<T>& list, T otherwise)
    {
        if (list.empty()) return otherwise;
        T first = list.front();
        list.pop_front();
        return first;
    }
    std::string Name(const std::string& filter, const std::string& start)
    {
        asked.push_back(filter + " | " + start);
        return Next(names, std::string());
    }
};
