// Blocks that do not slow the ion down: angles behind magnets, turned and shifted axes.

#include "beamline/blocks/block_drift.h"
#include "nucdata/kinematics.h"
#include "platform/options.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

// The angles behind the block, from all their terms.
void Walk::TransformOpticBlock(BLOCK_Optic& block)
{
    if (!valid) return;
    const char* const name = block.GetName().c_str();
    for (int plane = 0; plane < 2; ++plane) {
        Scratch::Frame frame(scratch);
        distribution& P = scratch.New();
        IntensityAgainst(plane == 0 ? e4AX : e4AY, P);
        Dump(P, "A-Optic %s thisP %d", name, plane);
        distribution& angles = block.planes[plane].angle;
        // The index 2 * plane + 1 picks the angle of the plane in the ray order x, a, y, b: 1 for
        // plane 0 and 3 for plane 1. The spread of that component is summed with P, the
        // distribution of the central angles.
        SumSpread(2 * plane + 1, angles, {&P});
        Dump(angles, "A-Optic %s bc->o_disA %d", name, plane);
    }
}

// ---- turned and shifted axes

std::array<double, 4> RotateDistributionPair(const std::array<double, 4>& ray, double angle_deg, RayTurn turn)
{
    // Any turn other than Into uses the negated angle, so it undoes an Into turn by the same
    // angle. With 90 degrees Into, x = 1 becomes y = -1, and the opposite turn brings back x = 1.
    const double angle = DegToRad(turn == RayTurn::Into ? angle_deg : -angle_deg);
    const double c = std::cos(angle), s = std::sin(angle);
    const auto& [x, a, y, b] = ray;
    // Positions mix only with positions and angles only with angles, both by the same rotation.
    return {c * x + s * y, c * a + s * b, c * y - s * x, c * b - s * a};
}

void Walk::CopyFromPrevious(BLOCK& block, bool swapPlanes)
{
    // An enabled block must come before this one, as its exit state is the source of everything
    // copied here.
    const BLOCK& previous = *block.GetPrevEnabled();
    for (int plane : {0, 1}) ForgetPositions(plane);
    block.momentumIn = block.momentumOut = previous.momentumOut;
    block.momentumWidth = previous.momentumWidth;
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        const BLOCK_Component& source = previous.planes[swapPlanes ? 1 - plane : plane];
        // Entrance and exit get the same positions because the block has no length of its own.
        here.positionIn = here.positionOut = source.positionOut;
        here.angle = source.angle;
        here.positionWidth_mm = source.positionWidth_mm;
        here.angleWidth_mrad = source.angleWidth_mrad;
        here.range = source.range;
    }
    Set().SetArgument(e4P, true);
}

// Quarter turns exchange the planes of the block; at any other angle it shows them as they came.
void Walk::TransformRotateBlock(BLOCK& block)
{
    // The remainder lies between -180 and 180, so 270 becomes -90. A half turn can come out with
    // either sign (540 gives -180), hence the abs below.
    const double angle = std::remainder(static_cast<BLOCK_Rotate&>(block).GetAngle(), 360);
    const bool halfTurn = std::abs(angle) == 180;
    // At 90 degrees the new x is the old y and the new y is the old -x, so only plane 1 is
    // mirrored; at -90 it is plane 0, and a half turn mirrors both.
    const bool mirror[2] = {angle == -90 || halfTurn, angle == 90 || halfTurn};
    CopyFromPrevious(block, std::abs(angle) == 90);
    for (int plane = 0; plane < 2; ++plane) {
        if (!mirror[plane]) continue;
        BLOCK_Component& here = block.planes[plane];
        for (distribution* shape : {&here.positionIn, &here.positionOut, &here.angle}) shape->ScaleAxis(-1, true);
    }
    const auto turn = [=](const Spread::Ray& ray) {
        const auto [x, a, y, b] = RotateDistributionPair({ray[0], ray[1], ray[2], ray[3]}, angle, RayTurn::Into);
        return Spread::Ray{x, a, y, b, ray[Spread::P]};
    };
    // The spread and the centres below are turned by the actual angle, also where the block's own
    // distributions stay as copied.
    spread.Map(turn);
    distrFour& set = Set();
    for (int j = 0; j <= set[e4P].GetLastIndex(); ++j) {
        const auto at = [&](int component) { return set[component].GetValueAt(j); };
        // All four centres are read before any is written, since each new value depends on both
        // planes. The momentum slot is a filler that is not written back.
        const Spread::Ray centre = turn({at(e4X), at(e4AX), at(e4Y), at(e4AY), 0});
        for (int i = 0; i < 4; ++i) set[CentreOfGroup[i]].SetBin(j, centre[i]);
    }
}

// The mean position and angle of each momentum take the shift. Later cuts add them to the other terms, also to the
// directions of fission fragments.
void Walk::TransformShiftBlock(BLOCK& block)
{
    const BEAM& shift = static_cast<BLOCK_Shift&>(block).shift;
    CopyFromPrevious(block, false);
    distrFour& set = Set();
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        // Moving the axis by +2 lowers the coordinates by 2, hence the minus. Even entries of the
        // shift are positions, odd ones angles. The spread needs no change, as all rays move
        // alike.
        if (const double d_mm = -shift[2 * plane]; d_mm != 0) {
            here.positionIn.ShiftAxis(d_mm);
            here.positionOut.ShiftAxis(d_mm);
            set[plane == 0 ? e4X : e4Y].AddConstant(d_mm);
        }
        if (const double d_mrad = -shift[2 * plane + 1]; d_mrad != 0) {
            here.angle.ShiftAxis(d_mrad);
            set[plane == 0 ? e4AX : e4AY].AddConstant(d_mrad);
        }
    }
}
