#pragma once

#include <initializer_list>

#include "numerics/distribution/distribution.h"

// The distribution of the sum of independent quantities. The result must not be one of them.
inline void Convolve(distribution& result, std::initializer_list<distribution*> terms, int method, bool log = false,
                     int mode = 0)
{
    result.ConvolveList(static_cast<int>(terms.size()), terms.begin(), method, log, mode);
}
