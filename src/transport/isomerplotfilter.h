#pragma once

#include "nucdata/reglage.h"

#include <optional>

// The fragment whose isomers the next isomeric gamma plot (command 18886) shows; none: all. The plot takes it away.
inline std::optional<Creglage>& IsomerPlotFilter()
{
    static std::optional<Creglage> fragment;
    return fragment;
}
