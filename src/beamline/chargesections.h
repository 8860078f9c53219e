#pragma once

class BLOCK;

// Where ions get their charge. It holds from one tuned block to the next, and the last matter before a tuned block makes
// that of its section.

bool HasChargeChangerBefore(const BLOCK& block);    // matter that gives a new one, behind the last tuned block
bool IsSelectedByCharge(const BLOCK& matter);       // what leaves it, by a magnet or a cup before there is new matter

// How many of its charges an ion has on arrival at a block, or behind it.
int CountChargesAt(const BLOCK& block, bool behind);
