#pragma once

#include "ui/commands.h"

#include <string>
#include <vector>

class QMenu;
class QMenuBar;

// The whole menu of the main window as a table. Entries that nobody has bound are grey.
const std::vector<Entry>& MainMenu();

// Buttons of the tool bar. {} is a gap; a button with a menu opens that menu in place of running a command.
struct Tool {
    int id = 0;
    const char* icon = "";
};
const std::vector<Tool>& MainTools();

// Menus whose entries follow the block list: ten kinds of distribution at a block in "1D-Plot" (groups 0 to 9), and the
// Monte Carlo calculation of a block in "Calculations" (group 10).
//
// An entry has the number BlockCommand + 500 group + place; place 0 is the target, 1 the stripper.
constexpr int BlockCommand = 36301, BlockCommandsPerGroup = 500, MonteCarloGroup = 10, GroupCount = 11;
constexpr int LongestBlockMenu = 494;    // blocks behind the stripper that find a place

struct PlacedBlock {
    std::string name;
    bool enabled;
};
QMenu* GroupMenu(const QMenuBar& bar, int group);
void FillGroupMenus(const QMenuBar& bar, Commands& commands, const std::vector<PlacedBlock>& blocks);

// The menu behind a tool button that has one, or null: 36289 and following, 11855.
QMenu* ToolMenu(const QMenuBar& bar, int id);
