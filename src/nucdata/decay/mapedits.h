#pragma once

#include "nucdata/element.h"

#include <optional>
#include <string>
#include <vector>

struct RunMonitor;

// Changes of the maps of isotopes. They go into the user's files at once. The text says why one could not be written,
// "" for success; map and file are then as they were.
std::string SaveIsotopeCodes(const std::vector<Celement>& nuclei, int code);
std::string SaveDiscoveryCode(const Celement& nucleus, int code);

std::vector<Celement> FindIsotopesWithCode(int code);

// Nuclei that the map lists as not existing although the masses bind them; with the option "IncludeUnbound" also proton
// emitters that live long enough. Nothing when stopped.
std::optional<std::vector<Celement>> SearchParticleBoundIsotopes(RunMonitor* monitor = nullptr);
