#pragma once

#include <string>

// Of so many words at the start of a line the first that is a number only in part: "1.20D-03", "35;50", and "7.21(58)",
// whose error stands in the last digits. "" without one. Behind a word that is no number at all come remarks.
std::string FindHalfNumber(const std::string& line, int most);
