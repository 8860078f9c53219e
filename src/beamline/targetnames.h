#pragma once

#include <string>
#include <vector>

class BLOCK;

// Wedges, solenoids and compensating dipoles know the block that they are calculated for by its name, and names change
// when blocks are inserted, moved, deleted or renamed. This remembers which blocks are meant.
//
//     TargetNames names;
//     DeleteBlock(block);
//     names.Follow();        // after every change: the names of these blocks now, "" for a deleted one
class TargetNames {
public:
    TargetNames() { Follow(); }
    void Follow();

private:
    struct Link {
        const BLOCK* owner;
        const BLOCK* target;    // either may have been deleted since
        std::string name;       // as the owner had it; another one is a new choice
    };
    std::vector<Link> links;
};
