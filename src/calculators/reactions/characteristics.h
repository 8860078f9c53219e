#pragma once

#include <vector>

class Participant;
class ReactionNew;

// The textbook figures of a reaction, as tables. Each formula is the one that is computed.
struct Characteristic {
    const char* parameter;
    double value;    // NoValue: a mass is unknown
    const char *unit, *definition, *reference, *formula;
    const char* format = "%.2f";
};

std::vector<Characteristic> GetReactionCharacteristics(const ReactionNew& reaction);    // at any energy
std::vector<Characteristic> GetEnergyCharacteristics(const ReactionNew& reaction);      // at the energy set
std::vector<Characteristic> GetParticipantCharacteristics(const Participant& nucleus);
