// The nuclei that a parent makes in a material down the line, with their energies and angles behind it.

#include "beamline/blocks/block_compound.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "numerics/numericutilities.h"
#include "platform/options.h"
#include "reactions/epax.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "transport/convolve.h"
#include "transport/productiontarget.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// One product of one parent, which stands in for the projectile meanwhile. Energies in MeV/u.
class SecondaryChannel {
public:
    SecondaryChannel(const P2calc& parent, const Celement& product, const BLOCK_Compound_CS& block);

    // Into the link, as the method of the options keeps them. Returns the part of the products that gets out.
    double FillEnergies(P2D& link) const;
    void FillAngles(Trans2block& transfer) const;

private:
    double Made(double parentEnergy) const;
    double After(const Celement& ion, double E, double t) const
    {
        return GetEnergyAfterLayerSigned(ion, E, material, t);
    }
    double FillSet(distrFour& set) const;
    double FillSpectrum(P2D& link) const;

    const P2calc& parent;
    const Celement& product;
    const BLOCK_Compound_CS& block;
    const Compound& material;
    const double thickness;
    const SecTargetOptions& settings = Settings().secTarget;
    double fromEntrance, fromExit;    // behind the material, of a product made there
    double parentAtMiddle;
    double along = 0, across;         // momentum widths of the reaction, MeV/c
    double spread;                    // by the reaction and straggling
};

SecondaryChannel::SecondaryChannel(const P2calc& parent, const Celement& product, const BLOCK_Compound_CS& block)
    : parent(parent), product(product), block(block), material(block.material), thickness(material.GetEntry3())
{
    const double arriving = parent.energyIn_MeVu;
    fromEntrance = After(product, Made(arriving), thickness);
    fromExit = Made(After(parent, arriving, thickness));
    parentAtMiddle = After(parent, arriving, thickness / 2);

    const double atMiddle = Made(parentAtMiddle);
    across = FragmentMomentumWidthTotal(product, false, &along);
    along *= GammaFromEnergy(atMiddle);
    const double byReaction = EnergyFromMomentum(product, MomentumFromEnergy(product, atMiddle) + along) - atMiddle;
    const bool reaches = parentAtMiddle > 0;
    const double ofParent = reaches ? GetEnergyStraggling(parent, arriving, material, thickness / 2) : 0;
    const double ofProduct = reaches ? GetEnergyStraggling(product, parentAtMiddle, material, thickness / 2) : 0;
    spread = Hypot4(ofParent, ofProduct, byReaction, 0);
}

double SecondaryChannel::Made(double E) const
{
    if (!(E > 0)) return 0;
    const double ratio = FragmentVelocityRatio(parent, product, E, Options().velocityMethod, true, material);
    return ScaleEnergyByVelocity(E, ratio);
}

// At every position of the parent the product has the energies of the thickness there.
double SecondaryChannel::FillSet(distrFour& set) const
{
    set = *parent.transfer.set;
    for (int j = 0; j <= set[e4I].GetLastIndex(); ++j) {
        const double E = set[e4E].GetValueAt(j);
        const double t = block.GetThicknessAt(set[e4X].GetValueAt(j), set[e4Y].GetValueAt(j));
        double at[3] = {After(product, Made(E), t), Made(After(parent, E, t)),
                        After(product, Made(After(parent, E, t / 2)), t / 2)};
        std::sort(at, at + 3);
        // Made at all depths alike, they fill the energies from the lowest to the highest evenly.
        const double half = std::sqrt(3.0);    // of an even spread over its sigma
        set[e4Ed].SetBin(j, Hypot4(spread, (at[1] - at[0]) / half, set[e4Ed].GetValueAt(j), 0));
        set[e4Eu].SetBin(j, Hypot4(spread, (at[2] - at[1]) / half, set[e4Eu].GetValueAt(j), 0));
        set[e4E].SetBin(j, at[1]);
        if (at[1] <= 0) set[e4I].SetValueAt(j, 0);
    }
    set.SetNucleus(product);
    const auto count = [](const distrFour& ions) {
        const std::vector<double> shares = CountIons(ions);
        return std::accumulate(shares.begin(), shares.end(), 0.0);
    };
    const double all = count(*parent.transfer.set);
    return all > 0 ? count(set) / all : 0;
}

// The spectrum of the parent, shifted and widened; the positions stay.
double SecondaryChannel::FillSpectrum(P2D& link) const
{
    distribution strag(-1, 1, settings.NP2), loss(-1, 1, settings.NP2);
    strag.FillGauss(-3 * spread, 3 * spread, 0, std::max(spread, 1e-6));
    loss.FillRectangleSharp(std::max(std::abs(fromExit - fromEntrance), 1e-6), link.energy_MeVu - parent.energyIn_MeVu);
    distribution arriving = *parent.transfer.slots[Trans2block::Energy];
    distribution& energies = *link.transfer.slots[Trans2block::Energy];
    Convolve(energies, {&arriving, &loss, &strag}, SplineMethod);
    double kept, maxValue, maxPosition;
    energies.GetPositivePartStats(kept, link.energy_MeVu, link.energyWidth_MeVu, maxValue, maxPosition);
    if (kept < 1 && energies.GetHighEdge() > 0.001) energies.RestrictRange(0.001, energies.GetHighEdge());
    for (int slot : {Trans2block::XPosition, Trans2block::YPosition})
        link.transfer.slots[slot] = parent.transfer.slots[slot];
    return kept;
}

double SecondaryChannel::FillEnergies(P2D& link) const
{
    link.energy_MeVu = (fromEntrance + fromExit) / 2;
    link.energyWidth_MeVu = spread;
    const double ofParent = parent.energyInSpread_MeVu;
    double kept = link.energy_MeVu > 0;
    if (settings.method == DispersionMethod && parent.transfer.set)
        kept = FillSet(*link.transfer.set);
    else if (settings.method == DistributionMethod)
        kept = FillSpectrum(link);
    else
        link.energyWidth_MeVu = Hypot4(spread, ofParent, 0.425531914893617 * std::abs(fromExit - fromEntrance), 0);

    const auto [lowest, highest] = std::minmax(fromEntrance, fromExit);
    link.transfer.statistics[Trans2block::Energy] = {link.energy_MeVu, link.energyWidth_MeVu,
                                                     std::max(lowest - ofParent, 0.0), highest + ofParent};
    for (int slot : {Trans2block::XPosition, Trans2block::YPosition})
        link.transfer.statistics[slot] = parent.transfer.statistics[slot];
    return kept;
}

// Those of the parent, of the reaction and of the scattering on the way.
void SecondaryChannel::FillAngles(Trans2block& transfer) const
{
    const double ofParent = GetAngularStraggling(parent, parent.energyIn_MeVu, material, thickness / 2);
    const double ofProduct = GetAngularStraggling(product, std::max(parentAtMiddle, 0.5), material, thickness / 2);
    const double scattering = std::max(0.001, Hypot4(ofParent, ofProduct, 0, 0));
    const double mass = product.GetNuclearMass(), T = mass * std::max(parentAtMiddle, 1e-3);
    if (settings.method != GaussianMethod) {
        distribution reaction(-1, 1, settings.NP2), strag(-1, 1, settings.NP2);
        FillProductAngles(reaction, mass, Sqr(along), Sqr(across), T);
        strag.FillGauss(-3 * scattering, 3 * scattering, 0, scattering);
        for (int slot : {Trans2block::XAngle, Trans2block::YAngle}) {
            distribution before = *parent.transfer.slots[slot];
            Convolve(*transfer.slots[slot], {&before, &reaction, &strag}, SplineMethod);
        }
    }
    const double added = std::hypot(scattering, FindProductAngle(mass, Sqr(along), Sqr(across), T, 0.5));
    for (int slot : {Trans2block::XAngle, Trans2block::YAngle}) {
        const Trans2block::Statistics& s = parent.transfer.statistics[slot];
        transfer.statistics[slot] = {s.mean, std::hypot(s.width, added), s.low - added,
                                     std::min(s.high, 1000.0) + added};
    }
}

// Nothing when its rate is too low to keep.
std::optional<P2D> MakeSecondaryLink(const P2calc& parent, const Celement& product, const BLOCK_Compound_CS& block)
{
    const double threshold = Settings().secTarget.threshold;
    const double sigma = CrossSections().CrossSectionForProjectile(product, parent, block.material);
    const double rate = parent.rate_pps * sigma * block.material.GetAtomsPerMillibarn();
    if (!(rate > threshold)) return std::nullopt;

    const SecondaryChannel channel(parent, product, block);
    P2D link;
    link.parent = &parent;
    const double kept = channel.FillEnergies(link);
    link.rate_pps = rate * kept;
    link.crossSection_mb = sigma * kept;
    if (!(kept > 0) || (kept < 1 && !(link.rate_pps > threshold))) return std::nullopt;
    channel.FillAngles(link.transfer);
    return link;
}

}    // namespace

void ResetSecondaryProductRange()
{
    FragmentRect& range = Settings().secTarget.daughters;
    range.z0 = 1;
    range.z1 = Projectile().GetZ();
    range.n0 = 0;
    range.n1 = Projectile().GetN();
}

int TransmitCompoundBlock(D2calcArray& list, const P2calc& parent, BLOCK_Compound_CS& block)
{
    OptionRecord& o = Options();
    const bool replaced = o.velocityMethod == ConvolutionVelocity || o.velocityMethod == TwoBodyVelocity;
    const Temporarily<int> velocity(o.velocityMethod, replaced ? BorrelVelocity : o.velocityMethod);
    const Temporarily<int> width(o.widthMethod, o.widthMethod == ConvolutionWidth ? GoldhaberWidth : o.widthMethod);
    const Temporarily<int> mechanism(o.mechanism, Mechanism::Fragmentation);
    Cproj secondary = Projectile();
    secondary.SetNucleus(parent);
    secondary.energy_MeVu = parent.energyIn_MeVu;
    const Temporarily<Cproj> beam(Projectile(), secondary);

    int stored = 0;
    for (int Z = parent.GetZ(); Z >= 1; --Z)
        for (int N = parent.GetN(); N >= 0; --N) {
            if (!Settings().secTarget.daughters.Contains(Z, N) || GetIsotopeCodeZN(Z, N) <= 0) continue;
            const Celement product(Z, N);
            if (product.IsSameNucleus(parent)) continue;
            std::optional<P2D> link = MakeSecondaryLink(parent, product, block);
            if (!link) continue;
            D2calc* const known = FindD2calcForNucleus(list, product);
            (known ? *known : list.Add(D2calc(product))).AddLink(std::move(*link));
            ++stored;
        }
    return stored;
}
