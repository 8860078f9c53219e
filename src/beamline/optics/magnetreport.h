#pragma once

// Maps as lines of text in the notation of TRANSPORT: cm, mrad and %, whatever units they come in. A line " " is empty.

#include <string>
#include <vector>

class BLOCK_ED;
class OPTICAL_MATRIX;
struct IdealMagnetParams;
struct SecondOrderMap;

using ReportLines = std::vector<std::string>;

// The first order and, unless null, the second one.
ReportLines MakeMatrixReport(const OPTICAL_MATRIX& first, const SecondOrderMap* second);

// Parameters and maps of an ideal bending magnet, quadrupole or sextupole.
ReportLines MakeIdealMagnetReport(const IdealMagnetParams& magnet);

// Parameters of a deflector, and the maps that follow from them for momentum and for electric rigidity.
ReportLines MakeDeflectorReport(const BLOCK_ED& deflector);
