#include "transport/calculatednucleus.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/calcblock.h"
#include "platform/options.h"

#include <algorithm>

const char* const TransportMechanismShortNames[TransportMechanismCount] = {
    "ProjFrag", "FusRes",  "FusFis", "CoulFis",  "AFlow",    "AFmid",
    "AFhigh",   "TwoBody", "ISOL",   "SecTarg1", "SecTarg2", "SecTarg3"};

Ccalc& WorkCalc()
{
    static Ccalc record;
    return record;
}

int ReactionOf(const Celement& nucleus)
{
    const int main = Options().mechanism;
    return main != Mechanism::Isol && nucleus.IsBeam() ? Mechanism::Fragmentation : main;
}

Ccalc::Ccalc(const Creglage& setting, int mechanism) : Creglage(setting)
{
    ResizeResults();
    SetMechanism(mechanism);
}

double Ccalc::GetOfBlock(const BLOCK& block, int column) const
{
    return block.firstColumn < 0 ? 0 : Get(block.firstColumn + column);
}

void Ccalc::PutOfBlock(const BLOCK& block, int column, double value)
{
    if (block.firstColumn >= 0) Put(block.firstColumn + column, value);
}

bool Ccalc::ResizeResults()
{
    const int count = std::max<int>(FixedColumnCount, ResultColumns().GetCount());
    if (count == GetColumnCount()) return true;
    results.resize(count);
    SetAllResults(0);
    return false;
}

void Ccalc::SetAllResults(double value)
{
    const int mechanism = GetMechanism();
    results.assign(results.size(), value);
    SetMechanism(mechanism);
}

void Ccalc::AssignNucleus(const Celement& nucleus)
{
    Celement::Assign(nucleus);
    CheckChargeCount();
    ResizeResults();
    SetMechanism(ReactionOf(nucleus));
    secondaryCoefApplied = false;
}

void Ccalc::AssignSetting(const Creglage& setting)
{
    Creglage::Assign(setting);
    ResizeResults();
    SetMechanism(ReactionOf(setting));
    secondaryCoefApplied = false;
}

void Ccalc::Assign(const Ccalc& other)
{
    if (this != &other) *this = other;
    ResizeResults();
}

bool Ccalc::MatchesMechanism(const Celement& nucleus, int mechanism) const
{
    return IsSameNucleus(nucleus) && GetMechanism() == mechanism;
}

bool Ccalc::MatchesChargeStates(const Creglage& probe, int mechanism, int count) const
{
    if (!MatchesMechanism(probe, mechanism)) return false;
    const int own = GetNumChargeStates();
    if (count < 1 || count > own) count = own;
    for (int i = 0; i < count; ++i)
        if (GetCharge(i) != probe.GetCharge(i)) return false;
    return true;
}

double Ccalc::GetSurvivalInFlight() const
{
    double survival = 1;
    for (const BLOCK* block = Blocks().Stripper().GetNextEnabled(); block; block = block->GetNextEnabled()) {
        if (!block->IsOptical() || !(GetOfBlock(*block, BlockColTransmission) > 0)) continue;
        survival *= GetOfBlock(*block, BlockColTransmission);
        for (int column = BlockColXSpace; column < block->columnCount; ++column)
            if (block->GetKind() != BlockKind::Delay || column != BlockColSurvival) survival /= GetOfBlock(*block, column);
    }
    return survival;
}

double Ccalc::ComputeTotalTransmission()
{
    double product = 1;
    const BLOCK* const first = Blocks().First();
    const BLOCK* const stripper = &Blocks().Stripper();
    for (BLOCK* block = Blocks().First(); block; block = block->GetNextEnabled()) {
        const bool isFixed = block == first || block == stripper;
        if (!isFixed && (block->IsFaradayCup() || !AnyOpticalDownstream(block, true))) break;
        product *= GetOfBlock(*block, BlockColTransmission);
    }
    Put(ColTotalTransmission, product);
    return product;
}
