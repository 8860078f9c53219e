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

Ccalc::Ccalc(int Z, int N) : Creglage(Z, N, Z)
{
    ResizeResults();
    SetMechanism(Options().mechanism);
}

Ccalc::Ccalc(const Creglage& setting) : Creglage(setting)
{
    ResizeResults();
    SetMechanism(Options().mechanism);
    SetFlag(setting.GetFlag());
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
    const int count = std::max(1, ResultColumns().GetCount());
    if (count == GetColumnCount()) return true;
    results.assign(count, 0);
    return false;
}

void Ccalc::AssignNucleus(const Celement& nucleus)
{
    Celement::Assign(nucleus);
    CheckChargeCount();
    ResizeResults();
    secondaryCoefApplied = false;
}

void Ccalc::AssignSetting(const Creglage& setting)
{
    Creglage::Assign(setting);
    ResizeResults();
    SetFlag(setting.GetFlag());
    secondaryCoefApplied = false;
}

void Ccalc::Assign(const Ccalc& other)
{
    if (this != &other) *this = other;
    ResizeResults();
}

void Ccalc::SetMechanism(int code)
{
    if (GetColumnCount() > 1) results[ColReaction] = code;
    if (code != 0) Creglage::SetFlag(false);
}

void Ccalc::SetFlag(bool onBeam)
{
    Creglage::SetFlag(onBeam);
    if (onBeam) Put(ColReaction, 0);
}

bool Ccalc::GetFlag() const
{
    return Creglage::GetFlag() && GetMechanism() == 0;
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
