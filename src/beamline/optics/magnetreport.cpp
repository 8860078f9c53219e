/*
 * Writes the parameters and maps of single magnets and deflectors as lists of text lines. Each
 * report collects its heading and parameters first, then has the maps calculated and appends them
 * through shared helpers. MakeIdealMagnetReport hands its maps to MakeMatrixReport, which also
 * serves maps from elsewhere; MakeDeflectorReport lays out its own, as it has two first-order maps
 * to show.
 */
#include "beamline/optics/magnetreport.h"

#include "beamline/blocks/block_ed.h"
#include "beamline/optics/idealmagnet.h"
#include "nucdata/kinematics.h"
#include "platform/text.h"

#include <cmath>

namespace
{
// Indexed by IdealMagnetParams::Type, so the order has to follow that enum.
constexpr const char* TypeNames[] = {"Bending magnet", "Quadrupole", "Sextupole", "Electrostatic dipole"};

void Append(ReportLines& lines, const ReportLines& more) { lines.insert(lines.end(), more.begin(), more.end()); }

ReportLines UnitLines() { return {ReportSeparator(), " ", ReportUnitLine(OpticsUnits::Cm), " "}; }

// note: what the last coordinate stands for.
void AddFirstOrder(ReportLines& lines, OPTICAL_MATRIX matrix, const char* note = nullptr)
{
    // The matrix came by value, so the conversion does not reach the caller's map.
    matrix.SetUnits(OpticsUnits::Cm);
    lines.push_back(" ");
    Append(lines, UnitLines());
    AddFirstOrderLines(lines, matrix, true, note);
}
}    // namespace

ReportLines MakeMatrixReport(const OPTICAL_MATRIX& first, const SecondOrderMap* second)
{
    ReportLines lines;
    AddFirstOrder(lines, first);
    Append(lines, {" ", ReportSeparator(), " "});
    if (!second) return lines;
    // A copy again: the caller's map is const and keeps its units.
    SecondOrderMap map = *second;
    map.SetUnits(OpticsUnits::Cm);
    AddSecondOrderLines(lines, map);
    return lines;
}

ReportLines MakeIdealMagnetReport(const IdealMagnetParams& magnet)
{
    // For a quadrupole or sextupole, h is a reference value worked out from the field index and
    // not a bend of the axis, so index, beta and h are printed as 0 for them.
    const bool bends = magnet.GetType() == IdealMagnetParams::Dipole;
    ReportLines lines = {" ", TypeNames[magnet.GetType()], " ", Format("Length = %.4f", magnet.length),
                         Format("     n = %.4e", bends ? magnet.n : 0),
                         Format("  beta = %.4e", bends ? magnet.beta : 0)};
    if (bends)
        Append(lines,
               {" angle = " + NumberText("%.4g", magnet.angle), "radius = " + NumberText("%.3g", magnet.radius)});
    else
        Append(lines, {Format("half-ap= %.3f", magnet.aperture), Format("Bfield = %.4f", magnet.poleField),
                       Format("  Brho = %.4f", magnet.brho)});
    Append(lines, {Format("   k2x = %+.4e", magnet.kx2), Format("   k2y = %+.4e", magnet.ky2),
                   Format("   k2s = %+.4e", magnet.GetSextupoleStrength()),
                   Format("     h =  %.4e", bends ? magnet.h : 0)});

    OPTICAL_MATRIX first;
    SecondOrderMap second;
    // Uses the strengths as the last SetType left them; the magnet is const here and is not
    // derived anew.
    magnet.CalcMatrix(first, second);
    // The second order is always calculated, but a null pointer keeps it out of the report when it
    // is not wanted.
    Append(lines, MakeMatrixReport(first, magnet.secondOrder ? &second : nullptr));
    return lines;
}

ReportLines MakeDeflectorReport(const BLOCK_ED& deflector)
{
    // Filled by the deflector together with the maps; the lines below take their numbers from it,
    // not from the block.
    IdealMagnetParams params;
    OPTICAL_MATRIX momentum, rigidity;
    SecondOrderMap second;
    deflector.CalcMatrix(params, momentum, rigidity, second);

    // Indexed by IdealMagnetParams::Electrodes, in the order of that enum.
    constexpr const char* shapes[] = {"Cylindrical", "Spherical", "Toroidal"};
    const double R = params.electrodeRadius, gamma = GammaFromBeta(params.p);
    // Oscillations per radian of bend, free of the radius: slow ions between cylindrical
    // electrodes have k2 = 2 / R² and get 1.414. The absolute value lets a defocusing plane
    // through the root, and tiny strengths print as a plain 0.
    const auto oscillations = [R](double k2) { return std::abs(k2) * R * R < 1e-20 ? 0 : R * std::sqrt(std::abs(k2)); };
    // How the electric rigidity follows a change of kinetic energy (Nk) and of mass (Nm).
    const double scale = 1 / (1 + (gamma - 1) / 2) / gamma;

    ReportLines lines = {" ", TypeNames[params.GetType()], Format("mode = %s", shapes[params.electrodeKind]), " ",
                         Format("direct = %c", params.verticalPlane ? 'Y' : 'X'), Format("radius = %.3g m", R)};
    // The second radius shapes the field of toroidal electrodes only.
    if (params.electrodeKind == IdealMagnetParams::Toroidal)
        lines.push_back(Format(" tor_r = %.3g m", params.verticalRadius));
    Append(lines, {Format(" angle = %.4g deg", params.angle), Format("length = %.4g m", params.length),
                   Format("     n = %.3g", params.n), Format("  beta = %.5g", params.p),
                   Format("  e_xi = %.5g", oscillations(params.kx2)), Format(" n_eta = %.5g", oscillations(params.ky2)),
                   Format("    Nk = %.5g", (gamma * gamma + 1) / 2 * scale),
                   Format("    Nm = %.5g", (gamma - 1) / 2 * scale), Format("   k2x = %.3g m^(-2)", params.kx2),
                   Format("   k2y = %.3g m^(-2)", params.ky2)});

    // Used twice, since the second order is given for momentum as well.
    constexpr char byMomentum[] = "[D] --  Momentum transfer matrix (Important!)";
    AddFirstOrder(lines, momentum, byMomentum);
    AddFirstOrder(lines, rigidity, "[D] --  Electrostatic rigidity selection (Important!)");
    if (!params.secondOrder) return lines;

    Append(lines, UnitLines());
    Append(lines, {ReportHeading("2"), std::string(25, ' ') + "Second Order", " ", byMomentum, " ", " "});
    // Only the outputs x, a, y and b are listed, numbered from 1, each with its six rows.
    for (int k = 0; k < 4; ++k) {
        Append(lines, {ReportSeparator(), " "});
        for (int i = 0; i < 6; ++i)
            lines.push_back(Format("  %d  %d:  ", k + 1, i + 1) + ReportCells(second[k], i, 6, true));
    }
    return lines;
}
