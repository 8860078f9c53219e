#pragma once

// A foil of even thickness acts as a wedge when it is bent: where it stands steeper the beam has more of it to cross.

#include "beamline/blocks/block_wedge.h"

// Fills a profile, whose grid is built, with the foil that equals a wedge of this angle; its e0 and h follow. False
// when that wedge ends within the profile: then there is only the thickness.
bool CalcCurvedFoil(CurvedProfileBase& profile, const BLOCK_Wedge_Dlg& data, double angle_mrad);

// Slopes, heights and h from the thickness along the beam, for a foil of this thickness. The height is 0 at the thinner
// end.
void BendFoil(CurvedProfileBase& profile, double foil_um);
