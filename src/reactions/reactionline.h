#pragma once

#include <string>

// The reaction of the experiment in one line, as the model dialogs and their files show it.

// "48Ca(140.0 MeV/u) + Be -> 42S". Name format 10 typesets the projectile for plots.
std::string GetReactionLine(const std::string& target, const std::string& product, int nameFormat = 0);

// The beam on the target material to the setting fragment; on request with "[beam]" when the line is set on the beam.
enum class BeamMark { Off, On };
std::string GetReactionLine(BeamMark mark = BeamMark::Off);

std::string GetCollisionText();    // "48Ca + Be"
