#pragma once

// What is left of a nucleus over a stretch of the line, cause by cause.

#include <string>

class BLOCK;
class Ccalc;

// Fractions; each is the product over the blocks of the stretch.
struct LossFactors {
    double total = 1;
    double xSpace = 1, ySpace = 1;
    double xAngle = 1, yAngle = 1;
    double unreacted = 1, chargeState = 1, unstopped = 1;    // in layers of matter, the gas of a separator among them
    double secondaryReactions = 1;                           // a gain, in the target
};

// Of the enabled blocks from the first to the last, both included. Without a last one: to the end of the line.
LossFactors MultiplyLossFactors(const Ccalc& record, const BLOCK* first, const BLOCK* last);

double GetUnstoppedBehindStripper(const Ccalc& record);    // the rest comes from the "dead" part of the target

// Before the first Faraday cup; null for none.
BLOCK* FindLastTunedInUse();
BLOCK* FindLastOpticalInUse();
// Of a nucleus that does not reach the end of the optics nothing is kept. What to tell about ions that stop in this block:
// "" when all are known.
std::string TellMissingIons(const BLOCK& stopper);
