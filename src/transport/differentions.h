#pragma once

#include <set>
#include <vector>

class BLOCK;
class Ccalc;

// Calculated nuclei that part only at a later change of charge are the same ions up to there. Whoever adds up what
// arrives at a block, or what leaves it, asks this of each of them and leaves out those that are there already.
class DifferentIons {
public:
    DifferentIons(const BLOCK& block, bool behind);
    bool Add(const Ccalc& entry);    // false: there already

private:
    int charges;
    std::set<std::vector<int>> known;
};
