/*
 * Keeps the transfer maps of one optical block and of the line up to its exit, and derives
 * dispersion, magnification and rigidity scales from them. UpdateCumulative() multiplies the
 * block's own map onto the line map of the optical block before it, so blocks have to be updated
 * in beam order. The second order is composed in the same step, while DeriveOwnSecondOrder() works
 * backwards from the line to the block. In the matrices, index 2 * plane is the position and
 * column 5 the momentum deviation.
 */
#include "beamline/blocks/block_optic.h"

#include "beamline/blocks/block_drift.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace
{
// Magnifications and dispersions are divided by.
constexpr double Least = 1e-10;
// Small negative values turn positive too: -1e-12 becomes 1e-10.
double Floored(double x) { return std::abs(x) < Least ? Least : x; }
}    // namespace

BLOCK_Optic::BLOCK_Optic(BlockKind kind) : BLOCK(kind, BlockKinds[int(kind)].category) {}

// ---- maps

int BLOCK_Optic::GetOpticsOrder() const
{
    int order = secondOrder ? 2 : 1;
    if (!highOrder) return order;
    // The flag alone means at least third order, even with an empty list; a term of order 5 raises
    // the result to 5.
    order = 3;
    for (const HighOrderElement& term : higherOrders) order = std::max(order, term.order);
    return order;
}

void BLOCK_Optic::ClearHigherOrders()
{
    secondOrder = highOrder = false;
    second.Clear(matrix.GetUnitsFlag());
    cumulativeSecond.Clear(cumulative.GetUnitsFlag());
    higherOrders.clear();
}

void BLOCK_Optic::SetMatrixUnits(OpticsUnits units)
{
    matrix.SetUnits(units);
    cumulative.SetUnits(units);
    second.SetUnits(units);
    cumulativeSecond.SetUnits(units);
    for (HighOrderElement& term : higherOrders) term.SetUnits(units);
}

bool BLOCK_Optic::UpdateMatrix(bool) { return false; }

void BLOCK_Optic::UpdateCumulative()
{
    SetMatrixUnits(OpticsUnits::Mm);
    // The floor changes the block's own matrix, not just the product. A rotation is exempt because
    // zeros on its diagonal are genuine, as at 90 degrees.
    if (GetKind() != BlockKind::Rotate)
        for (int i = 0; i < 4; ++i) matrix(i, i) = Floored(matrix(i, i));
    const BLOCK_Optic* before = FindOpticalUpstream(GetPrevEnabled());
    // The later block stands on the left of the product. The first optical block of the line has
    // only its own map.
    cumulative = before ? matrix.Multiply(before->cumulative) : matrix;
    UpdateSecondOrderCumulative();
}

void BLOCK_Optic::UpdateSecondOrderCumulative()
{
    BLOCK_Optic* before = FindOpticalUpstream(GetPrevEnabled());
    if (!before) {
        cumulativeSecond = second;
        return;
    }
    SetMatrixUnits(OpticsUnits::Mm);
    before->SetMatrixUnits(OpticsUnits::Mm);
    OPTICAL_MATRIX first;
    // first receives the first-order product, which is not needed here because UpdateCumulative()
    // has already stored it in cumulative.
    ComposeSecondOrder(matrix, second, before->cumulative, before->cumulativeSecond, first, cumulativeSecond);
}

// Reverses UpdateSecondOrderCumulative(). If the first-order map of the line before is practically
// singular, second keeps its old content.
void BLOCK_Optic::DeriveOwnSecondOrder()
{
    BLOCK_Optic* before = FindOpticalUpstream(GetPrevEnabled());
    if (!before) {
        second = cumulativeSecond;
        return;
    }
    SetMatrixUnits(OpticsUnits::Mm);
    before->SetMatrixUnits(OpticsUnits::Mm);
    // What the line before brings along is carried on in first order; the rest is second order of this block, a function
    // of the rays that arrive in first order.
    if (std::abs(before->cumulative.Determinant()) < Least) return;
    OPTICAL_MATRIX first;
    SecondOrderMap carried;
    // An empty own second order leaves just the part that this block's matrix carries on from
    // upstream.
    ComposeSecondOrder(matrix, SecondOrderMap(), before->cumulative, before->cumulativeSecond, first, carried);
    SecondOrderMap rest = cumulativeSecond;
    for (int i = 0; i < 6; ++i) rest[i].SubtractInPlace(carried[i]);
    // The rest is still a function of rays at the start of the line. Composing it with the inverse
    // of the upstream map expresses it in the rays that enter this block.
    ComposeSecondOrder(OPTICAL_MATRIX(), rest, before->cumulative.Inverse(), SecondOrderMap(), first, second);
    // Removes the rounding remains of the subtraction and the inversion, in the elements with k <=
    // j.
    for (OPTICAL_MATRIX& output : second)
        for (int j = 0; j < 6; ++j)
            for (int k = 0; k <= j; ++k)
                if (std::abs(output(j, k)) <= 1e-9) output(j, k) = 0;
}

const MATRIX& BLOCK_Optic::TransportBeam(const BEAM& beam)
{
    // Uses the map of the line, so the beam is the one at its start and cumulative must be
    // current. The returned reference points to a member that the next call overwrites.
    beamAtBlock.TransportSizes(cumulative, beam);
    beamRadius_mm = beamAtBlock.Norm2of13();
    return beamAtBlock;
}

// ---- where the map comes from

void BLOCK_Optic::SetCalculatedMatrix(ElementMode mode)
{
    elementMode = mode;
    // Only the drawn quadrupoles are reset. The matrix stays as it is until UpdateMatrix() runs.
    if (mode != ElementMode::Element) return;
    quadsBefore = quadsAfter = 0;
    hideQuadsBefore = hideQuadsAfter = false;
}

bool BLOCK_Optic::HasOwnOptics() const
{
    // For the kinds named here elementMode has no say. The cast to the drift class relies on the
    // kind being right.
    switch (GetKind()) {
        case BlockKind::Rotate:
        case BlockKind::Shift:
        case BlockKind::Delay:
        case BlockKind::Fit:
        case BlockKind::RFsepar:
        case BlockKind::RFbuncher:
        case BlockKind::Solenoid: return false;
        case BlockKind::Drift: return static_cast<const BLOCK_Drift*>(this)->GetMode() <= DriftMode::Standard;
        default: return elementMode != ElementMode::Element;
    }
}

bool BLOCK_Optic::CanRecalculate() const
{
    return elementMode == ElementMode::Element && remotePermission && cosyFile.empty();
}

int BLOCK_Optic::GetFieldParam(int index) const
{
    // A given matrix or a linked file leaves the fit no fields to vary, so even the count is 0.
    if (elementMode == ElementMode::Section || !cosyFile.empty()) return 0;
    switch (index) {
        case 0: return bFit.use;
        case 1: return sFit.use;
        case 2: return bFit.use + sFit.use;
        default: return 0;
    }
}

char BLOCK_Optic::GetFieldTypeLetter() const
{
    const bool element = elementMode == ElementMode::Element;
    switch (GetKind()) {
        case BlockKind::Dipole:
        case BlockKind::Wien:
        case BlockKind::ElecDip: return element ? 'E' : 'S';
        case BlockKind::Drift: return element ? 'e' : 's';
        case BlockKind::Rotate:
        case BlockKind::CompDip:
        case BlockKind::Solenoid:
        case BlockKind::Fit: return 'e';
        default: return 's';
    }
}

void BLOCK_Optic::SetCalibrationFileName(const std::string& name) { calibrationFile = FirstLine(name); }

void BLOCK_Optic::SetCosyFileName(const std::string& name) { cosyFile = FirstLine(name); }

// ---- setting

TravellingIon BLOCK_Optic::SettingIon() const { return IonInBlock(*this, SettingFragment()); }

// SetEnergy() and SetBrho() do nothing at this level, so the inherited RestoreBrho() has no effect
// unless a derived class overrides one of them.
void BLOCK_Optic::SetEnergy(double) {}

void BLOCK_Optic::SetBrho(double) {}

double BLOCK_Optic::GetBrho() const { return BrhoFromMomentum(GetReferenceMomentum(), SettingIon().charge); }

// CalcEnergyAt() returns a momentum in MeV/c in spite of its name; GetBrho() relies on this.
double BLOCK_Optic::GetReferenceMomentum() const { return CalcEnergyAt(SettingFragment()); }

double BLOCK_Optic::MomentumFor(const Creglage& ion, double momentum) const
{
    return momentum > 0 ? momentum : CalcEnergyAt(ion);
}

// ---- dispersion and magnification

double BLOCK_Optic::GetDispersion(int plane, bool cumulativeOne) const
{
    return (cumulativeOne ? cumulative : matrix)(2 * plane, 5);
}

void BLOCK_Optic::SetDispersion(double value, int plane, bool cumulativeOne)
{
    (cumulativeOne ? cumulative : matrix)(2 * plane, 5) = value;
}

void BLOCK_Optic::FloorDispersion(int plane, bool cumulativeOne)
{
    SetDispersion(Floored(GetDispersion(plane, cumulativeOne)), plane, cumulativeOne);
}

double BLOCK_Optic::GetMagnification(int plane) const { return matrix(2 * plane, 2 * plane); }

double BLOCK_Optic::GetCumulativeMagnification(int plane) const
{
    // Behind a rotation of the beam the other plane has the larger share.
    const double direct = cumulative(2 * plane, 2 * plane), crossed = cumulative(2 - 2 * plane, 2 * plane);
    // The crossed element leads from the chosen plane at the start to the other plane at the exit.
    // With direct 0 and crossed -1.5 the result is -1.5: the sizes are compared, but the sign is
    // kept.
    return std::abs(crossed) >= std::abs(direct) ? crossed : direct;
}

double BLOCK_Optic::GetBrhoPerMm(int plane, bool cumulativeOne) const
{
    // The 0.01 turns percent into a fraction: 2 Tm at 20 mm/% gives 0.001 Tm per mm. The floor
    // prevents a division by zero and yields a huge value instead.
    return 0.01 * GetBrho() / Floored(GetDispersion(plane, cumulativeOne));
}

double BLOCK_Optic::GetMomentumPerMm(int plane, bool cumulativeOne, const Creglage& ion, double momentum) const
{
    return 0.01 * MomentumFor(ion, momentum) / Floored(GetDispersion(plane, cumulativeOne));
}

double BLOCK_Optic::CalcImageShift(int plane, bool cumulativeOne, const Creglage& ion, double momentum) const
{
    const double dispersion = GetDispersion(plane, cumulativeOne), p = MomentumFor(ion, momentum);
    // The reciprocal of GetMomentumPerMm(): 20 mm/% at 10000 MeV/c gives 0.2 mm per MeV/c. The
    // limit lies just above Least so that a dispersion floored to 1e-10 counts as none.
    return std::abs(dispersion) < 1.1 * Least || std::abs(p) < 1.1 * Least ? 0 : 100 * dispersion / p;
}

double BLOCK_Optic::SolvePosition(double x_mm, double d_percent, int plane) const
{
    const double magnification = GetMagnification(plane);
    // Inverts x = magnification * start + d * dispersion: 12 mm with magnification 2, dispersion
    // 10 mm/% and d = 1 % gives 1 mm. The limit is slightly above Least because UpdateCumulative()
    // replaces a zero magnification by that value.
    if (std::abs(magnification) > 1.001 * Least) return (x_mm - d_percent * GetDispersion(plane)) / magnification;
    // The block alone forgets the position; the line before it knows where the ray came from.
    const BLOCK_Optic* before = FindOpticalUpstream(GetPrevEnabled());
    // Without a block before, the 0 set here makes the next check return, which keeps the null
    // pointer from being used.
    const double lineMagnification = before ? before->cumulative(2 * plane, 2 * plane) : 0;
    if (std::abs(lineMagnification) <= 1.001 * Least) return 0;
    return (x_mm - d_percent * before->GetDispersion(plane, true)) / lineMagnification *
               GetCumulativeMagnification(plane) +
           d_percent * GetDispersion(plane, true);
}
