/*
 * Turns an optical block into the twelve texts that the fast editing shows behind the block's
 * label and name. DescribeOptics lets DescribeKind choose a describer by the kind; that one fills
 * an Entries, and whatever it leaves out stays an empty column. Order, Z-Q, cuts and fit are
 * worked out afterwards, since some of them extend or replace what the describer wrote. The two
 * public predicates also tell the dialog which controls suit a block.
 */
#include "dialogs/optics/design/quadcolumns.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/blocks/block_sol.h"
#include "platform/text.h"

#include <cmath>

namespace {

// What a kind of block has none of stays empty.
struct Entries {
    std::string field, rigidity, shape, radius, length, order, control;
};

// The kind has to be tested first, because the cast to BLOCK_Drift holds for that kind only. A
// block of zero length is no element; DescribeDrift shows it as SLITS.
bool IsElement(const BLOCK& block, DriftMode mode)
{
    return block.GetKind() == BlockKind::Drift && static_cast<const BLOCK_Drift&>(block).GetMode() == mode &&
           block.GetLength() > 0;
}

Entries DescribeDrift(const BLOCK_Drift& drift)
{
    Entries s;
    // Picks the name from classes, so it has to stay within 0 to 3 for a multipole. With 3 the
    // shape is MULT and the field column shows the quadrupole field; the sextupole field appears
    // for 2 alone.
    const int fields = drift.CheckMultipoleFields();
    s.shape = drift.GetLength() == 0 ? "SLITS" : DriftModeNames[int(drift.GetMode())];
    if (IsMultipole(drift)) {
        static const char* const classes[] = {"m-dr", "QUAD", "SEXT", "MULT"};
        s.field = Format("%+9.4f", fields == 2 ? drift.sextField_kG : drift.quadField_kG);
        s.rigidity = Format("  %.4f", drift.matchingBrho_Tm);
        s.shape = classes[fields];
    } else if (IsElectricQuadrupole(drift)) {
        s.field = Format("%+7.3fkV", drift.voltage_kV);
        s.rigidity = Format("Er%.3f", drift.matchingErho * 1e-6);
    }
    if (!s.field.empty()) {
        s.radius = Format("  %.4f", drift.GetDominantAperture());
        s.length = Format("  %.4f", drift.effectiveLength_m);
        s.order = drift.includeSecondOrder || drift.HasSecondOrder() ? "yes" : "no";
        s.control = std::to_string(int(drift.automatic));
    }
    // Comes last to replace the plain length, and applies to a drift without a field too. A length
    // of -0.5 reads "N  -0.5000 !!!!".
    if (drift.lengthFlag)
        s.length = Format(drift.effectiveLength_m < 0 ? "N  %.4f !!!!" : "c_%.4f", drift.effectiveLength_m);
    return s;
}

Entries DescribeDipole(const BLOCK_D& dipole)
{
    Entries s;
    if (dipole.GetKind() == BlockKind::ElecDip) {
        s.field = Format("*%.1fkV", static_cast<const BLOCK_ED&>(dipole).UpdateVoltage());
        s.rigidity = Format("  %.4f", dipole.GetBrho());
    } else {
        // The sign comes from the bending angle, whatever sign the reading has: 0.8 at -30 degrees
        // becomes -8.0000.
        s.field = Format("%+9.4f", std::copysign(10 * dipole.GetBRead(), dipole.angle_deg));
        s.rigidity = Format("* %.4f", dipole.GetBrho());
    }
    // The star points to the starred line of the column heading, here the angle instead of the
    // drift mode.
    s.shape = Format("*  %+.1f", dipole.angle_deg);
    s.radius = Format("* %.4f", dipole.radius_m);
    s.length = Format("* %.4f", dipole.GetArcLength());
    s.order = dipole.HasSecondOrder() ? "yes" : "-";
    return s;
}

Entries DescribeSolenoid(const BLOCK_Sol& block)
{
    Entries s;
    s.field = Format("%.4f T", block.solenoid.maxField);
    s.rigidity = Format("  %.4f", block.GetBrho());
    s.radius = Format("Eff %.3f", block.solenoid.effectiveRadius);
    s.length = Format("Coil %.3f", block.solenoid.coilLength);
    s.order = block.HasSecondOrder() ? "yes" : "-";
    return s;
}

Entries DescribeKind(const BLOCK_Optic& block)
{
    switch (block.GetKind()) {
        case BlockKind::Drift: return DescribeDrift(static_cast<const BLOCK_Drift&>(block));
        case BlockKind::Dipole:
        case BlockKind::CompDip:
        case BlockKind::ElecDip: return DescribeDipole(static_cast<const BLOCK_D&>(block));
        case BlockKind::Solenoid: return DescribeSolenoid(static_cast<const BLOCK_Sol&>(block));
        default: return {};
    }
}

std::string DescribeCuts(const BLOCK& block)
{
    // Three pairs for acceptance, aperture and slits, each with x before y. Acceptance in x only,
    // both apertures and no slits give "H-   HV   --".
    const auto& [x, y] = block.planes;
    const auto pair = [](bool h, bool v) { return std::string{h ? 'H' : '-', v ? 'V' : '-'}; };
    return pair(x.useAngularAcceptance, y.useAngularAcceptance) + "   " +
           pair(x.slits.IsApertureUsed(), y.slits.IsApertureUsed()) + "   " + pair(x.slits.IsUsed(), y.slits.IsUsed());
}

std::string DescribeFit(const BLOCK_Optic& block)
{
    if (!block.GetCosyFileName().empty()) return "cosy";
    if (block.GetFieldParam(2))
        return std::string("fit - ") + (block.GetFieldParam(0) ? "Q" : "") + (block.GetFieldParam(1) ? "S" : "");
    return block.GetKind() == BlockKind::Fit ? static_cast<const BLOCK_Fit&>(block).FormatConstraint() : "-";
}

}    // namespace

bool IsMultipole(const BLOCK& block) { return IsElement(block, DriftMode::Multipole); }

bool IsElectricQuadrupole(const BLOCK& block) { return IsElement(block, DriftMode::ElectricQuadrupole); }

std::vector<std::string> DescribeOptics(const BLOCK_Optic& block)
{
    Entries s = DescribeKind(block);
    if (block.GetOpticsOrder() >= 3) AppendFormat(s.order, " (%d)", block.GetOpticsOrder());
    // Z-Q replaces what the describer wrote, so it must come before the R is appended: a tuned
    // block with Z-Q 2 that can be recalculated reads "* 2 R".
    if (block.IsTuned()) s.control = Format("* %d", block.GetZmQ());
    if (!s.control.empty() && block.CanRecalculate()) s.control += " R";
    const bool idle = block.GetKind() == BlockKind::Fit && !static_cast<const BLOCK_Fit&>(block).active;
    // The order has to match the columns of TSetupQuadDlg from Start(m) on.
    return {Format("%.3f", block.GetUpstreamLength()), Format("%.4f", block.GetLength()), s.field, s.rigidity, s.shape,
            s.radius, s.length, s.order, s.control, DescribeCuts(block), DescribeFit(block),
            idle ? "no" : std::string(1, block.GetFieldTypeLetter())};
}
