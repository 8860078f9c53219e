#pragma once

#include <vector>

class BLOCK;

// The blocks that ions can reach from this one on, which may be null: the enabled ones up to the first Faraday cup, which
// belongs to them. Fitting constraints do not.
std::vector<BLOCK*> ListReachedBlocks(BLOCK* first);
std::vector<BLOCK*> ListReachedMaterials(BLOCK* first);
