#pragma once

#include "ui/commands.h"

#include <string>

class TIsoTable;

// Dialogs that ask for one nucleus and leave it in CurrentNucleus(). False: cancelled.
bool ChooseNucleusCNSDialog(Host host, const std::string& title);    // the nucleus alone
bool ChooseNucleusDialog(Host host, const std::string& title);       // with its charge states

// Runs a nucleus dialog until it ends otherwise than with the wish to pick on the chart.
bool RunWithPicks(Commands& commands, const std::function<int()>& runDialog);

// Lets the user point at a nucleus on the chart, which becomes the current one. Open dialogs step aside meanwhile.
// False: cancelled.
bool PickNucleusOnChart(Commands& commands);

// What the chart binds to the command PickOnChart.
void AnswerPickOnChart(TIsoTable& chart);
