#pragma once

#include "nucdata/reglage.h"
#include "transport/area.h"

#include <functional>
#include <string>

class Commands;
class User;
struct TimeStamp;

// "Transmission and rate": one nucleus, an area or all of them, by all mechanisms that are switched on. Long runs show
// the chart as it fills, and ask before they stop.
class TransmissionCommands {
public:
    TransmissionCommands(User& user, Commands& commands) : user(user), commands(commands) {}

    // Lets the user choose the current nucleus; false: cancelled.
    std::function<bool(const std::string& title)> chooseNucleus;
    // Asks how far down to calculate secondary reactions; changes the nucleus; false: not at all.
    std::function<bool(Celement& lowest)> chooseRange = [](Celement&) { return true; };
    std::function<void(int seconds)> showTime = [](int) {};    // that a finished area took

    void CmCalcOneNucleus();
    void CmCalcArea();
    void CmCalcAllNuclei();
    bool CmCalcPreviousArea();    // false when the user stopped it, so that a scan stops as well
    void CmClearSelectedRate();
    void ForgetModelRuns();       // of evaporation and fission; they are made again when needed

    // The current nucleus. False when the user stopped it.
    bool CalcNucleusAllMechanisms();

    // For plots: how many results there are to plot; -1 nothing arrives, -2 cancelled, -3 the chosen isotope does not.
    int CalcSettingFragment(bool useSettingFragment);

private:
    AreaEnding CalcRectangle(const Celement& highest, const Celement& lowest, const char* title);
    void FinishArea(AreaEnding ending, const TimeStamp& start);

    User& user;
    Commands& commands;
    Celement lowestReached;
};
