#pragma once

// Map listings of the ion-optics program COSY, taken in cm, mrad and %. A term is a line: the coefficients of the
// outputs x, a, y, b and l, then the powers of x, a, y, b, l and d as a field of digits.
//
//      0.5000000    -0.1000000     0.0000000E+00 0.0000000E+00 0.0000000E+00 100000

#include "beamline/optics/blockmap.h"

#include <string>
#include <string_view>
#include <vector>

enum CosyFailure { CosyCannotOpen = -1, CosyNoTerms = -2, CosyBadLine = -3 };

struct CosyListing {
    BlockMap map;       // of no use after a failure
    int result = 0;     // the number of terms of order 1 to 5, or a CosyFailure
    int badLine = 0;    // from 1

    std::string TellFailure() const;    // for the user; "" when all is well
};

// The order of the term in a line; indices gets each input coordinate as often as its power says. Negative for a line
// without a term: -1 nothing before the field, -2 other characters than 0 to 5, -3 too few digits, -4 too many, -5 a
// power of more than the six coordinates.
int ParseCosyExponents(std::string_view line, std::vector<int>& indices);

CosyListing ReadCosyMap(std::string_view text);
CosyListing ReadCosyFile(const std::string& path);

// Reads the file linked to the block again; the number of terms or a CosyFailure, after which the block is as it was.
int UpdateFromCosyLink(BLOCK_Optic& block);
