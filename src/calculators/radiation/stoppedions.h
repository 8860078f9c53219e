#pragma once

#include "reactions/residues/implantlist.h"

class BLOCK;

// The materials behind the stripper, up to the first Faraday cup.
std::vector<const BLOCK*> ListStoppers();

// The calculated nuclei that come to rest in one of them, all charge states and mechanisms together; by Z, then by N.
ImplantList ListStoppedIons(const BLOCK& block);
