#pragma once

#include "nucdata/reglage.h"
#include "transport/area.h"
#include "ui/commands.h"

struct TimeStamp;

// "Transmission and rate": one nucleus, an area or all of them, by all mechanisms that are switched on. Long runs show
// the chart as it fills, and ask before they stop.
class TransmissionCommands {
public:
    explicit TransmissionCommands(Host host) : host(host), user(host.user), commands(host.commands) {}

    void CmCalcOneNucleus();
    void CmCalcArea();
    void CmCalcAllNuclei();
    bool CmCalcPreviousArea();    // false when the user stopped it, so that a scan stops as well
    void CmClearSelectedRate();

    // The current nucleus. False when the user stopped it.
    bool CalcNucleusAllMechanisms();

    // For plots: how many results there are to plot; -1 nothing arrives, -2 cancelled, -3 the chosen isotope does not.
    int CalcSettingFragment(bool useSettingFragment);

private:
    AreaEnding CalcRectangle(const Celement& highest, const Celement& lowest, const char* title);
    void FinishArea(AreaEnding ending, const TimeStamp& start);

    Host host;
    User& user;
    Commands& commands;
    Celement lowestReached;
};
