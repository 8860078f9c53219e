#include "reactions/fusion/partialwaves.h"

#include <algorithm>

#include "nucdata/decay/fissionbarrier.h"
#include "platform/options.h"
#include "reactions/reactionnew.h"

const FusionPartName FusionPartNames[FusionPart::Count] = {
    {"Interaction", "Intr"}, {"Capture", "Capt"},       {"Compound", "Comp"}, {"Quasi-Fission", "QF"},
    {"Fast Fission", "FA"},  {"Deep Inelastic", "DIC"}, {"Direct+QE", "QE"},  {"Elastic", "EL"}};

namespace {

// The last wave that tunnels noticeably. Near and below the barrier it lies far beyond the grazing one.
int FindLastTunnellingWave(const ReactionNew& reaction)
{
    constexpr int highest = 4096;
    const double negligible = 1e-5 * reaction.GetMeanTransmission(0);
    int L = 0;
    while (L < highest && reaction.GetMeanTransmission(L + 1) > negligible) ++L;
    return L;
}

}    // namespace

VanishingL::VanishingL(const Celement& compound)
    : barfit(static_cast<int>(BarFitBarrier(compound.GetZ(), compound.GetA(), 0).vanishingL)),
      fisRot(FisRotVanishingL(compound.GetA(), compound.GetZ()))
{
}

int VanishingL::Get() const { return Options().VanishMode == 0 && barfit >= 1 ? barfit : fisRot; }

bool PartialWaves::IsShown(int part) const
{
    return part == FusionPart::Interaction || (part != FusionPart::Capture && sum[part] >= 1e-15);
}

PartialWaves ComputePartialWaves(const ReactionNew& reaction)
{
    using namespace FusionPart;
    const FusionOptions& options = Options();
    const bool tunnelling = options.BarrierShape == 1, vanishing = options.UseVanishing == 1;
    const double diffuseness = std::max(options.FusDiffuseness, 0.01), lMax = reaction.GetMaxAngularMomentum();
    const int lCritical = reaction.lCritical, lDirect = reaction.lDirect;

    PartialWaves waves;
    waves.LBfis0 = VanishingL(reaction.compound).Get();
    waves.lEnd = std::max(lMax, 12.) + 4 * std::min(diffuseness, 1000.);
    if (tunnelling) waves.lEnd = std::max<double>(waves.lEnd, FindLastTunnellingWave(reaction));

    // A compound nucleus needs a pocket in the potential and a fission barrier. Without tunnelling the wave must also
    // reach the other nucleus.
    waves.lCompound = lCritical;
    if (vanishing) waves.lCompound = std::min(waves.lCompound, waves.LBfis0);
    if (!tunnelling) waves.lCompound = std::min(waves.lCompound, lDirect);
    const bool fastFission = vanishing && waves.LBfis0 < lCritical && waves.LBfis0 < lDirect;

    // Rolling on each other takes two sevenths of the angular momentum from the way of the nuclei, so the potential holds
    // more waves than without friction: Bass, Nucl. Phys. A231 (1974) 45. A single nucleon does not roll: it is taken in.
    const bool oneNucleon = std::min(reaction.projectile.GetA(), reaction.target.GetA()) == 1;
    const double lHeld = 7. / 5 * lCritical;
    double passing = 0;

    for (int L = 0; L <= waves.lEnd; ++L) {
        const auto below = [&](double limit) { return FermiFunction((L - limit) / diffuseness); };
        const double area = reaction.GetPartialWaveArea(L), grazing = lMax > 0 ? below(lMax) : 0;
        const double entering = area * (tunnelling ? reaction.GetMeanTransmission(L) : grazing);

        PartialWaves::Parts part{};
        part[Interaction] = std::max(entering, area * grazing);
        part[Elastic] = area - part[Interaction];

        const double held = entering * below(waves.lCompound), beyond = entering - held;
        part[FusionPart::Compound] = held * (options.Probabilty_CN == 1 ? reaction.PartialWaveTransmission(L) : 1);
        part[QuasiFission] = held - part[FusionPart::Compound];
        part[FastFission] = fastFission ? beyond * below(lCritical) : 0;
        part[Capture] = held + part[FastFission];

        const double touching = tunnelling ? entering : entering * below(lDirect);
        const double kept = oneNucleon ? touching : touching * below(lHeld);
        const double stable = vanishing ? kept * below(waves.LBfis0) : kept;
        passing += touching;
        waves.parting += touching - kept;
        waves.fastFission += kept - stable;
        waves.compoundByL.push_back(stable * (options.Probabilty_CN == 1 ? reaction.PartialWaveTransmission(L) : 1));

        const double leaving = beyond - part[FastFission], reflected = part[Interaction] - entering;
        part[DeepInelastic] = lCritical < lDirect ? leaving * below(lDirect) : 0;
        part[Direct] = reflected + (leaving - part[DeepInelastic]);

        for (int i = 0; i < Count; ++i) waves.sum[i] += part[i];
        waves.byL.push_back(part);
    }
    if (!(passing > 0)) passing = waves.compoundByL.front() = 1;    // right above a sharp barrier
    waves.fastFission /= passing;
    waves.parting /= passing;
    for (double& share : waves.compoundByL) waves.compound += share /= passing;
    return waves;
}
