#pragma once

#include <string>
#include <vector>

class Creglage;

// A combination of charge states as dialogs show it.

std::string DescribeCharges(const Creglage& fragment);                  // "80+ 79+ 79+ "
std::vector<std::string> ListBlockCharges(const Creglage& fragment);    // the charge in each tuned block, and its name
