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
        CollectTerms(&block, 2 * plane + 1);
        for (size_t k = 0; k < terms.GetCount(); ++k)
            Dump(*terms[k].shape, "A-Optic %s this%s %d", name, terms[k].tag, plane);

        distribution& P = scratch.New();
        IntensityAgainst(plane == 0 ? e4AX : e4AY, P);
        Dump(P, "A-Optic %s thisP %d", name, plane);

        distribution& angles = block.planes[plane].angle;
        terms.Sum(angles, LinearMethod, true, Terms::None, {&P});
        Dump(angles, "A-Optic %s bc->o_disA %d", name, plane);
    }
}

// ---- turned and shifted axes

std::array<double, 4> RotateDistributionPair(const std::array<double, 4>& ray, double angle_deg, RayTurn turn)
{
    const double angle = DegToRad(turn == RayTurn::Into ? angle_deg : -angle_deg);
    const double c = std::cos(angle), s = std::sin(angle);
    const auto& [x, a, y, b] = ray;
    return {c * x + s * y, c * a + s * b, c * y - s * x, c * b - s * a};
}

void Walk::CopyFromPrevious(BLOCK& block, bool swapPlanes)
{
    const BLOCK& previous = *block.GetPrevEnabled();
    block.momentumIn = block.momentumOut = previous.momentumOut;
    block.momentumWidth = previous.momentumWidth;
    for (int plane = 0; plane < 2; ++plane) {
        BLOCK_Component& here = block.planes[plane];
        const BLOCK_Component& source = previous.planes[swapPlanes ? 1 - plane : plane];
        here.positionIn = here.positionOut = source.positionOut;
        here.angle = source.angle;
        here.positionWidth_mm = source.positionWidth_mm;
        here.angleWidth_mrad = source.angleWidth_mrad;
        here.range = source.range;
    }
    Set().SetArgument(e4P, true);
}

// Quarter turns exchange the planes of the block; at any other angle it shows them as they came. The spot at the target
// stays as it is, since the matrices from there to all later blocks contain the turn. What depends on the momentum goes
// from block to block, and is turned here.
void Walk::TransformRotateBlock(BLOCK& block)
{
    const double angle = std::remainder(static_cast<BLOCK_Rotate&>(block).GetAngle(), 360);
    const bool halfTurn = std::abs(angle) == 180;
    const bool mirror[2] = {angle == -90 || halfTurn, angle == 90 || halfTurn};
    CopyFromPrevious(block, std::abs(angle) == 90);
    scattering.Carry(static_cast<BLOCK_Rotate&>(block).matrix);
    for (SlitImage& image : slitImages)
        for (RayCoordinates& ray : image.unitRays) CarryRay(static_cast<BLOCK_Rotate&>(block).matrix, ray);
    for (int plane = 0; plane < 2; ++plane) {
        if (!mirror[plane]) continue;
        BLOCK_Component& here = block.planes[plane];
        for (distribution* shape : {&here.positionIn, &here.positionOut, &here.angle}) shape->ScaleAxis(-1, true);
    }
    distrFour& set = Set();
    for (const std::array<int, 4>& k : {std::array<int, 4>{e4X, e4AX, e4Y, e4AY}, {e4dXd, e4dXu, e4dYd, e4dYu}})
        for (int j = 0; j <= set[e4P].GetLastIndex(); ++j) {
            std::array<double, 4> ray;
            for (int i = 0; i < 4; ++i) ray[i] = set[k[i]].GetValueAt(j);
            ray = RotateDistributionPair(ray, angle, RayTurn::Into);
            for (int i = 0; i < 4; ++i) set[k[i]].SetBin(j, ray[i]);
        }
    const std::array<double, 4> ofWidth =
        RotateDistributionPair({0, angleOfWidth[0], 0, angleOfWidth[1]}, angle, RayTurn::Into);
    angleOfWidth[0] = ofWidth[1], angleOfWidth[1] = ofWidth[3];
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
