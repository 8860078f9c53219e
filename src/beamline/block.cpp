#include "beamline/block.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/transmissionanswers.h"
#include "beamline/optics/pathcubic.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/reglage.h"
#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <cassert>
#include <cmath>

void BLOCK_Component::ResetDistributions()
{
    positionIn = distribution(slits.GetLeft(), slits.GetRight(), -1, "mm", "ou_S");
    positionOut = distribution(slits.GetLeft(), slits.GetRight(), -1, "mm", "oc_S");
    angle = distribution(-angularAcceptance_mrad, angularAcceptance_mrad, -1, "mrad", "o_A");
}

BLOCK::BLOCK(BlockKind kind, BlockCategory category) : category(category), kind(kind) {}

BLOCK::~BLOCK() = default;

void BLOCK::SetSlitsInUse(bool x, bool y)
{
    const bool on[2] = {x, y};
    for (int p = 0; p < 2; ++p) {
        planes[p].slits.SetUsed(on[p]);
        planes[p].slits.SetShown(on[p]);
    }
}

// ---- what it is

int BLOCK::GetKindNumber(const BLOCK* from) const
{
    if (!from) return number;
    int count = 0;
    for (const BLOCK* b = from; b; b = b->next) {
        count += b->kind == kind;
        if (b == this) break;
    }
    return count;
}

std::string BLOCK::GetShortLabel() const { return GetKindLetter() + std::to_string(number); }

void BLOCK::SetName(const std::string& text, bool givenByUser)
{
    name = FirstLine(text);
    nameGiven = givenByUser && !name.empty();
    if (name.empty()) Blocks().RenumberKind(kind);
}

bool BLOCK::IsEmptyDrift() const { return kind == BlockKind::Drift && !(length_m > 0); }

bool BLOCK::ChangesChargeState() const
{
    if (!enabled || kind > BlockKind::Material || IsBehindFaradayCup()) return false;
    const auto& layer = static_cast<const BLOCK_Compound_CS&>(*this);
    return layer.IsProductionTarget() && layer.GetThickness() > 0;
}

// ---- its place in the line

BLOCK* BLOCK::GetNextEnabled() const
{
    BLOCK* b = next;
    while (b && !b->enabled) b = b->next;
    return b;
}

BLOCK* BLOCK::GetPrevEnabled() const
{
    BLOCK* b = previous;
    while (b && !b->enabled) b = b->previous;
    return b;
}

BLOCK* BLOCK::GetNextNonFit() const
{
    BLOCK* b = next;
    while (b && b->kind == BlockKind::Fit) b = b->next;
    return b;
}

BLOCK* BLOCK::GetPrevNonFit() const
{
    BLOCK* b = previous;
    while (b && b->kind == BlockKind::Fit) b = b->previous;
    return b;
}

BLOCK* BLOCK::GetNextActive() const
{
    BLOCK* b = GetNextEnabled();
    while (b && b->kind == BlockKind::Fit) b = b->GetNextEnabled();
    return b;
}

BLOCK* BLOCK::GetPrevActive() const
{
    BLOCK* b = GetPrevEnabled();
    while (b && b->kind == BlockKind::Fit) b = b->GetPrevEnabled();
    return b;
}

bool BLOCK::IsBefore(const BLOCK* other) const { return EarlierOfTwoBlocks(this, other) == this; }

bool BLOCK::IsBehindFaradayCup() const
{
    for (const BLOCK* b = GetPrevEnabled(); b; b = b->GetPrevEnabled())
        if (b->IsFaradayCup()) return true;
    return false;
}

// ---- geometry

double BLOCK::GetLength(bool evenIfDisabled) const
{
    return IsOptical() && (enabled || evenIfDisabled) ? OwnLength() : 0;
}

void BLOCK::SetLength(double newLength_m, bool)
{
    if (IsOptical()) length_m = newLength_m;
}

double BLOCK::GetUpstreamLength() const
{
    double length = 0;
    for (const BLOCK* b = GetPrevEnabled(); b; b = b->GetPrevEnabled()) length += b->GetLength();
    return length;
}

double BLOCK::GetExitPosition() const { return GetUpstreamLength() + GetLength(); }

// ---- transmission

double BLOCK::GetTransmission(double* row) const
{
    const BLOCK_Component &x = planes[0], &y = planes[1];
    const double transmission = x.spaceFactor * x.angularFactor * y.spaceFactor * y.angularFactor * survivalInFlight;
    if (row && firstColumn >= 0) {
        double* column = row + firstColumn;
        column[0] = transmission;
        column[1] = x.spaceFactor;
        column[2] = y.spaceFactor;
        column[3] = x.angularFactor;
        column[4] = y.angularFactor;
    }
    return transmission;
}

double BLOCK::MultiplyFactors(double transmission, std::initializer_list<double> factors, int column, double* row) const
{
    const bool write = row && firstColumn >= 0;
    for (double factor : factors) {
        transmission *= factor;
        if (write) row[firstColumn + column++] = factor;
    }
    if (write) row[firstColumn] = transmission;
    return transmission;
}

void BLOCK::ResetTransmission()
{
    for (BLOCK_Component& plane : planes) plane.spaceFactor = plane.angularFactor = 1;
    survivalInFlight = 1;
}

void BLOCK::ResetDistributions()
{
    momentumIn = distribution(0, 10000, -1, "MeV/c", "i_P");
    momentumOut = distribution(0, 10000, -1, "MeV/c", "o_P");
    for (BLOCK_Component& plane : planes) plane.ResetDistributions();
    for (const auto& other : data)
        if (other) other->Resize();
}

void BLOCK::ClearDistributionStats()
{
    for (BLOCK_Component& plane : planes)
        plane.positionInStats = plane.positionOutStats = plane.angleInStats = plane.angleOutStats = {};
    energyInStats = momentumInStats = energyOutStats = momentumOutStats = {};
}

void BLOCK::StoreDistributions(const Creglage& ion)
{
    const auto statistics = [](distribution& d) {
        DistributionStats s;
        d.GetHalfMaxPoints(s.left, s.mean, s.right, Mechanism::HasKinematics(Options().mechanism));
        return s;
    };
    for (BLOCK_Component& plane : planes) {
        plane.positionInStats = statistics(plane.positionIn);
        plane.positionOutStats = statistics(plane.positionOut);
        plane.angleOutStats = statistics(plane.angle);
    }
    // Optics takes the angles as the block before leaves them; turned or shifted axes change them at once.
    const bool takesOver = IsOptical() && kind != BlockKind::Rotate && kind != BlockKind::Shift && GetPrevEnabled();
    for (int i = 0; i < 2; ++i) planes[i].angleInStats = (takesOver ? GetPrevEnabled() : this)->planes[i].angleOutStats;
    distribution energy(0, 1, momentumIn.GetLastIndex(), "MeV/u");
    ConvertMomentumToEnergyDistribution(ion, momentumIn, energy);
    energyInStats = statistics(energy);
    momentumInStats = statistics(momentumIn);
    ConvertMomentumToEnergyDistribution(ion, momentumOut, energy);
    energyOutStats = statistics(energy);
    momentumOutStats = statistics(momentumOut);
}

void BLOCK::StoreCorrelationSlopes()
{
    const distrFour& fragment = Blocks().Target().current;
    const int argument = fragment.GetArgumentIndex();
    const auto ends = [&](int component, double& first, double& last) {
        const distribution2& values = fragment[component];
        const int n = values.GetLastIndex();
        first = component == argument ? values.GetXAt(0) : values.GetValueAt(0);
        last = component == argument ? values.GetXAt(n) : values.GetValueAt(n);
    };
    MomentumCorrelation& c = correlation;
    ends(e4X, c.firstX, c.lastX);
    ends(e4Y, c.firstY, c.lastY);
    ends(e4P, c.firstP, c.lastP);

    // every pair ascending, the slopes keep their sign
    double signX = 1, signY = 1;
    if (c.firstP > c.lastP) {
        std::swap(c.firstP, c.lastP);
        signX = signY = -1;
    }
    if (c.firstX > c.lastX) {
        std::swap(c.firstX, c.lastX);
        signX = -signX;
    }
    if (c.firstY > c.lastY) {
        std::swap(c.firstY, c.lastY);
        signY = -signY;
    }
    const double dP = c.lastP - c.firstP;
    const bool varies = std::abs(dP) > 1e-50;
    c.dXdP = varies ? (c.lastX - c.firstX) / dP * signX : NoValue;
    c.dYdP = varies ? (c.lastY - c.firstY) / dP * signY : NoValue;
}

// ---- an ion at the block

namespace
{
// The setting that ions follow from here on. A solenoid lets any momentum pass.
const BLOCK* FindSelectionUpstream(const BLOCK* block)
{
    while (block && !(block->IsTuned() && block->GetKind() != BlockKind::Solenoid)) block = block->GetPrevEnabled();
    return block;
}
}    // namespace

double BLOCK::CalcEnergyAt(const Creglage& ion, double energy_MeVu, bool searchDownstream) const
{
    const BLOCK* reference = FindSelectionUpstream(this);
    assert(reference != this);    // a block that selects has its own answer
    return CarryMomentum(ion, reference, energy_MeVu, searchDownstream);
}

double BLOCK::CalcMomentumFromUpstream(const Creglage& ion, double energy_MeVu) const
{
    return CarryMomentum(ion, FindSelectionUpstream(GetPrevEnabled()), energy_MeVu, false);
}

double BLOCK::CarryMomentum(const Creglage& ion, const BLOCK* reference, double energy_MeVu,
                            bool searchDownstream) const
{
    bool downstream = false;
    double momentum = 0;
    if (reference) momentum = reference->CalcEnergyAt(ion, energy_MeVu);
    else if (const BLOCK* later = searchDownstream ? FindTunedDownstream(this) : nullptr) {
        reference = later;
        downstream = true;
        momentum = later->CalcEnergyAt(ion, energy_MeVu);
    } else {
        reference = &Blocks().Stripper();
        if (energy_MeVu >= 0) momentum = MomentumFromEnergy(ion, energy_MeVu);
        else if (AskTransmission().settingOptimum) momentum = AskTransmission().settingOptimum(ion).momentum;
    }
    if (reference == this || this == &Blocks().Target()) return momentum;

    // the materials between
    double energy = EnergyFromMomentum(ion, momentum);
    bool changed = false;
    const auto pass = [&](const BLOCK* b, bool forward) {
        if (!b->enabled || !b->IsMaterialBlock()) return;
        const Compound& material = static_cast<const BLOCK_Compound*>(b)->material;
        if (material.GetEntry3() == 0) return;
        energy = forward ? GetEnergyAfterMaterial(ion, energy, material)
                         : GetEnergyAfterLayer(ion, energy, material, -material.GetEntry3());
        changed = true;
    };
    if (downstream) {
        for (const BLOCK* b = reference; b && b != &Blocks().Stripper(); b = b->previous) {
            pass(b, false);
            if (b == this) break;
        }
    } else {
        for (const BLOCK* b = reference->next; b && b != this; b = b->next) pass(b, true);
    }
    return changed ? MomentumFromEnergy(ion, energy) : momentum;
}

double BLOCK::CalcEnergyAt2(const Creglage& ion, double energy_MeVu, bool searchDownstream) const
{
    return CalcEnergyAt(ion, energy_MeVu, searchDownstream);
}

double BLOCK::CalcEnergyAfter(const Creglage& ion, double energy_MeVu, bool searchDownstream) const
{
    const double energy = EnergyFromMomentum(ion, CalcEnergyAt(ion, energy_MeVu, searchDownstream));
    // The momentum of the line starts behind target and stripper.
    if (!IsMaterialBlock() || this == &Blocks().Target() || this == &Blocks().Stripper()) return energy;
    return GetEnergyAfterMaterial(ion, energy, static_cast<const BLOCK_Compound*>(this)->material);
}

double BLOCK::CalcEnergyAfterConverted(const Creglage& ion, double energy_MeVu, bool searchDownstream) const
{
    return MomentumFromEnergy(ion, CalcEnergyAfter(ion, energy_MeVu, searchDownstream));
}

double BLOCK::GetBeamValueAt(int coordinate) const
{
    const BLOCK_Optic* optic = FindOpticalUpstream(this);
    if (!optic) return BeamEmittance()[coordinate];
    BEAM beam;
    beam.TransportSizes(optic->cumulative, BeamEmittance());
    return beam[coordinate];
}

double BLOCK::GetUpstreamDispersion(int plane) const
{
    const BLOCK_Optic* before = FindOpticalUpstream(GetPrevEnabled());
    return before ? before->GetDispersion(plane, true) : 0;
}

// ---- path of the reference ray

void BLOCK::ClearTrajectory() const { trajectory[0][0] = trajectory[1][0] = NoValue; }

int BLOCK::GetTrajectoryState() const
{
    if (HasValue(trajectory[0][0])) return 2;
    if (!HasValue(referenceRay.position_mm[0])) return -2;
    if (kind == BlockKind::Target) return -3;
    if (kind == BlockKind::Stripper) return -4;
    if (IsMaterialBlock()) return -5;
    if (!(GetLength(true) > 0)) return -6;
    const BLOCK* before = GetPrevActive();
    if (!before || !HasValue(before->referenceRay.position_mm[0])) return -8;
    if (kind == BlockKind::Fit) return -10;

    const double L = 1000 * GetLength(true);
    const MATRIX& own = static_cast<const BLOCK_Optic*>(this)->matrix;
    for (int p = 0; p < 2; ++p) {
        const PathCubic path(L, before->referenceRay.position_mm[p], std::tan(0.001 * before->referenceRay.angle_mrad[p]),
                             referenceRay.position_mm[p], std::tan(0.001 * referenceRay.angle_mrad[p]),
                             own(2 * p, 2 * p + 1) < 0);
        std::copy_n(path.c, 4, trajectory[p]);
    }
    return 1;
}

double BLOCK::GetTrajectoryPosition(double s_m, int plane) const
{
    if (s_m < 0 || s_m > 1.00000001 * GetLength(true) || GetTrajectoryState() < 0) return NoValue;
    const double* c = trajectory[plane];
    const double s = 1000 * s_m;
    return c[0] + s * (c[1] + s * (c[2] + s * c[3]));
}

double BLOCK::GetTrajectoryAngle(double s_m, int plane) const
{
    if (s_m < 0 || s_m > 1.00000001 * GetLength(true) || GetTrajectoryState() < 0) return NoValue;
    const double* c = trajectory[plane];
    const double s = 1000 * s_m;
    return 1000 * std::atan(c[1] + s * (2 * c[2] + s * 3 * c[3]));
}
