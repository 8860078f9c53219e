#pragma once

#include <string>

// Lines of reports, filled from left to right.

// The text begins at this column, counted in characters from 0. What stood there and behind it goes.
void PutAtColumn(std::string& line, int column, const std::string& text);
