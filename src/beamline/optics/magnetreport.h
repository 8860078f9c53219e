#pragma once

// Reports of single magnets and deflectors, in cm, mrad and %, whatever units their maps come in.

#include "beamline/optics/matrixreport.h"

class BLOCK_ED;
struct IdealMagnetParams;

// The first order and, unless null, the second one.
ReportLines MakeMatrixReport(const OPTICAL_MATRIX& first, const SecondOrderMap* second);

// Parameters and maps of an ideal bending magnet, quadrupole or sextupole.
ReportLines MakeIdealMagnetReport(const IdealMagnetParams& magnet);

// Parameters of a deflector, and the maps that follow from them for momentum and for electric rigidity.
ReportLines MakeDeflectorReport(const BLOCK_ED& deflector);
