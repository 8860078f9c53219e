#pragma once

#include "nucdata/reglage.h"

#include <functional>
#include <string>

class Commands;
class User;
struct RunMonitor;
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

    void CmCalcOneNucleus();
    void CmCalcArea();
    void CmCalcAllNuclei();
    bool CmCalcPreviousArea();    // false when the user stopped it, so that a scan stops as well
    void CmClearSelectedRate();
    void ForgetModelRuns();       // of evaporation and fission; they are made again when needed

    // The current nucleus. False when the user stopped it.
    bool CalcNucleusAllMechanisms();
    bool CalcNucleusAllMechanisms(RunMonitor& monitor);
    bool CalcPrimaryBeam(RunMonitor& monitor);

    // For plots: how many results there are to plot; -1 nothing arrives, -2 cancelled, -3 the chosen isotope does not.
    int CalcSettingFragment(bool useSettingFragment);

private:
    enum class Ending { Finished, Stopped, Refused };
    Ending CalcRectangle(int highZ, int highN, int lowZ, int lowN, const char* title);
    bool CheckSecondaryReactionRange(const Celement& upper, const Celement& lower);
    bool WantsToStop();
    void FinishArea(Ending ending, const TimeStamp& start);

    User& user;
    Commands& commands;
    Celement lowestReached;
};
