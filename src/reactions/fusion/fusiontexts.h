#pragma once

#include <string>
#include <vector>

#include "reactions/fusion/deexcitationchannels.h"

// Texts about the fusion of the beam with a nucleus of the target.

const char* GetFusionModeName(FusionMode mode);                 // "Fusion -> Residues"
std::string GetFusionLine(const ReactionNew& reaction);         // "16O(5.0 MeV/u) + 208Pb -> 224Th* (Ex=27.8MeV)"

// Lines of plots.
enum class Curvature { Without, With };
std::string FormatReactionLine(const ReactionNew& reaction, Curvature curvature);
// From level 1 on with the name of the nuclear potential, from 2 on with its parameters.
std::string FormatAngularMomentumLine(const ReactionNew& reaction, int level);

// Settings, angular momenta, cross sections and distances. The first two characters of a line choose its colour.
std::vector<std::string> MakeFusionReport(FusionMode mode, const ReactionNew& reaction, const PartialWaves& waves,
                                          const DeexcitationChannels& channels);
