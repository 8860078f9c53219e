#pragma once

#include <functional>
#include <string>
#include <vector>

class QWidget;

// What a user could not read in a window that is shown, on any of its pages: texts and numbers that have less room
// than they need, controls that cover each other, and figures that are no numbers. One line for each.
std::vector<std::string> FindLayoutFaults(QWidget& window);

// Turns to each page of the window in turn, and back; a window without pages is looked at once.
void ForEachPage(QWidget& window, const std::function<void()>& look);
