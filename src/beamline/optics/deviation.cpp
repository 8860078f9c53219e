/*
 * Turns the momentum of an ion into the percentage by which a block's field bends it less than an
 * ion on the axis. The constructor picks the formula from the kind of block and stores its
 * constants; At works out plain magnets itself and hands other fields to InOtherField. A block
 * that matches no case, such as a gas-filled separator without a layer, counts as a plain magnet.
 */
#include "beamline/optics/deviation.h"

#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_gfs.h"
#include "beamline/blocks/block_wien.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"

#include <algorithm>

Deviation::Deviation(const BLOCK& block, const TravellingIon& ion) : mass_u(ion.GetIonMassAtOwnQ())
{
    if (block.GetKind() == BlockKind::ElecDip) {
        field = Field::Plates;
        const double beta = static_cast<const BLOCK_ED&>(block).GetSelectedBeta(SettingFragment());
        // Electric rigidity goes as p²/gamma, so a small relative change of momentum counts (2 -
        // beta²) times; the scale takes that out again. With beta near 0 and 1 % more momentum:
        // 100 * 0.5 * (1.0201 - 1) = 1.005.
        scale = 1 / (2 - beta * beta);    // the map is that for the momentum of the setting fragment
    } else if (block.GetKind() == BlockKind::Wien) {
        field = Field::Crossed;
        const auto& filter = static_cast<const BLOCK_Wien&>(block);
        const double ofSetting = filter.GetDispersion(filter.plane);
        if (ofSetting != 0) scale = filter.CalcIonDispersion(mass_u, ion.charge) / ofSetting;
    } else if (block.IsGasFilledSeparator() && LayerOf(block)) {
        field = Field::Gas;
        // InOtherField divides by it, so it is kept above zero.
        brho_Tm = std::max(static_cast<const BLOCK_GFS&>(block).GetBrho(), 1e-9);
        inGas.emplace(ion, *LayerOf(block));
    }
}

double Deviation::InOtherField(double momentum_MeVc, double onAxis_MeVc)
{
    // Catches NaN as well. At zero momentum the magnet formula gives -100 too, and the divisions
    // by ratio below need a nonzero one.
    if (!(momentum_MeVc > 0)) return -100;
    const auto getGamma = [&](double p) { return std::hypot(p / (mass_u * MassUnit_MeV), 1.0); };
    const double gamma = getGamma(momentum_MeVc), gammaOnAxis = getGamma(onAxis_MeVc), ratio = momentum_MeVc / onAxis_MeVc;
    switch (field) {
        case Field::Plates: return 100 * scale * (ratio * ratio * gammaOnAxis / gamma - 1);
        // The electric force is the same for all velocities, the magnetic one grows with them.
        case Field::Crossed: return 100 * scale * gammaOnAxis * (gammaOnAxis - gamma / ratio) / ratio;
        case Field::Gas: {
            const double charge = std::max(inGas->At(EnergyFromMomentumMass(mass_u, momentum_MeVc)), 1.0);
            return 100 * (BrhoFromMomentum(momentum_MeVc, charge) / brho_Tm - 1);
        }
        case Field::Magnet: break;
    }
    return 100 * (ratio - 1);
}
