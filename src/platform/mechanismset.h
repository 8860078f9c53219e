#pragma once

#include <optional>
#include <vector>

// The production mechanisms that take part in the rates beside the main one: a bit for each code in
// Options().MechanismMask. Codes count modulo 32. EnsureMainMechanismEnabled stands with the options.

void ResetMechanismMask();    // the main mechanism alone
void EnableMechanism(unsigned code);
void DisableMechanism(unsigned code);
bool IsMechanismEnabled(unsigned code);
bool IsAbrasionFissionEnabled();    // any of its three regions
int CountEnabledMechanisms();       // abrasion-fission counts once
std::vector<int> ListEnabledMechanisms();    // with each region of abrasion-fission

// Abrasion-fission with the regions that the option HML_show asks for, or with none.
void EnableAbrasionFission(bool enabled);

// Puts the user's set aside for a calculation with another one, and brings it back.
void SaveMechanismMask();
void RestoreMechanismMask();

// While the user tries mechanisms in their dialog, the main one with which it opened: the set-up pane keeps
// showing that.
std::optional<int>& MechanismDialogOpen();
