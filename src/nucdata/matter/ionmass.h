#pragma once

#include "nucdata/element.h"
#include "platform/novalue.h"

// Mass (u) with which an ion moves through matter. For a nucleus of unknown mass its mass number is close enough.
inline double MassInMatter(const Celement& ion)
{
    const double mass_u = ion.GetNuclearMass();
    return HasValue(mass_u) ? mass_u : ion.GetA();
}
