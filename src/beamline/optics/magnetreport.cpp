#include "beamline/optics/magnetreport.h"

#include "beamline/blocks/block_ed.h"
#include "beamline/optics/idealmagnet.h"
#include "nucdata/kinematics.h"
#include "platform/text.h"

#include <cmath>

namespace
{
constexpr const char* TypeNames[] = {"Bending magnet", "Quadrupole", "Sextupole", "Electrostatic dipole"};
const std::string Dashes(87, '-');

void Append(ReportLines& lines, const ReportLines& more) { lines.insert(lines.end(), more.begin(), more.end()); }

// The first elements of a row behind a label. What is left of rounding counts as 0.
std::string PrintRow(std::string label, const MATRIX& matrix, int row, int columns)
{
    for (int j = 0; j < columns; ++j) {
        const double value = matrix(row, j);
        if (std::abs(value) < 1e-12) label += "   0         ";
        else if (value == 1) label += "   1         ";
        else AppendFormat(label, "  %+-11.4e", value);
    }
    return label;
}

ReportLines Heading() { return {Dashes, " ", std::string(59, ' ') + "transport format [cm-mrad]", " "}; }

std::string Transform(int order) { return std::string(24, ' ') + Format("* TRANSFORM %d *", order); }

// note: what the last coordinate stands for.
ReportLines PrintFirstOrder(OPTICAL_MATRIX matrix, const char* note = nullptr)
{
    matrix.SetUnits(OpticsUnits::Cm);
    ReportLines lines = {" "};
    Append(lines, Heading());
    Append(lines, {Transform(1), " "});
    if (note) Append(lines, {note, " ", " "});
    for (int i = 0; i < 6; ++i) lines.push_back(PrintRow(Format("  %d [%c]:  ", i + 1, "XTYFLD"[i]), matrix, i, 6));
    return lines;
}
}    // namespace

ReportLines MakeMatrixReport(const OPTICAL_MATRIX& first, const SecondOrderMap* second)
{
    ReportLines lines = PrintFirstOrder(first);
    Append(lines, {" ", Dashes, " "});
    if (!second) return lines;

    SecondOrderMap map = *second;
    map.SetUnits(OpticsUnits::Cm);
    Append(lines, {Transform(2), " "});
    for (int k = 0; k < 6; ++k) {
        if (k > 0) lines.push_back(Dashes);
        for (int i = 0; i < 6; ++i) lines.push_back(PrintRow(Format("  %d   %d:  ", k + 1, i + 1), map[k], i, i + 1));
    }
    return lines;
}

ReportLines MakeIdealMagnetReport(const IdealMagnetParams& magnet)
{
    const bool bends = magnet.GetType() == IdealMagnetParams::Dipole;
    ReportLines lines = {" ", TypeNames[magnet.GetType()], " ", Format("Length = %.4f", magnet.length),
                         Format("     n = %.4e", bends ? magnet.n : 0),
                         Format("  beta = %.4e", bends ? magnet.beta : 0)};
    if (bends)
        Append(lines, {" angle = " + NumberText("%.4g", magnet.angle), "radius = " + NumberText("%.3g", magnet.radius)});
    else
        Append(lines, {Format("half-ap= %.3f", magnet.aperture), Format("Bfield = %.4f", magnet.poleField),
                       Format("  Brho = %.4f", magnet.brho)});
    Append(lines, {Format("   k2x = %+.4e", magnet.kx2), Format("   k2y = %+.4e", magnet.ky2),
                   Format("   k2s = %+.4e", magnet.GetSextupoleStrength()),
                   Format("     h =  %.4e", bends ? magnet.h : 0)});

    OPTICAL_MATRIX first;
    SecondOrderMap second;
    magnet.CalcMatrix(first, second);
    Append(lines, MakeMatrixReport(first, magnet.secondOrder ? &second : nullptr));
    return lines;
}

ReportLines MakeDeflectorReport(const BLOCK_ED& deflector)
{
    IdealMagnetParams params;
    OPTICAL_MATRIX momentum, rigidity;
    SecondOrderMap second;
    deflector.CalcMatrix(params, momentum, rigidity, second);

    constexpr const char* shapes[] = {"Cylindrical", "Spherical", "Toroidal"};
    const double R = params.electrodeRadius, gamma = GammaFromBeta(params.p);
    const auto oscillations = [R](double k2) { return std::abs(k2) * R * R < 1e-20 ? 0 : R * std::sqrt(std::abs(k2)); };
    // How the electric rigidity follows a change of kinetic energy (Nk) and of mass (Nm).
    const double scale = 1 / (1 + (gamma - 1) / 2) / gamma;

    ReportLines lines = {" ", TypeNames[params.GetType()], Format("mode = %s", shapes[params.electrodeKind]), " ",
                         Format("direct = %c", params.verticalPlane ? 'Y' : 'X'), Format("radius = %.3g m", R)};
    if (params.electrodeKind == IdealMagnetParams::Toroidal)
        lines.push_back(Format(" tor_r = %.3g m", params.verticalRadius));
    Append(lines, {Format(" angle = %.4g deg", params.angle), Format("length = %.4g m", params.length),
                   Format("     n = %.3g", params.n), Format("  beta = %.5g", params.p),
                   Format("  e_xi = %.5g", oscillations(params.kx2)), Format(" n_eta = %.5g", oscillations(params.ky2)),
                   Format("    Nk = %.5g", (gamma * gamma + 1) / 2 * scale),
                   Format("    Nm = %.5g", (gamma - 1) / 2 * scale), Format("   k2x = %.3g m^(-2)", params.kx2),
                   Format("   k2y = %.3g m^(-2)", params.ky2)});

    constexpr char byMomentum[] = "[D] --  Momentum transfer matrix (Important!)";
    Append(lines, PrintFirstOrder(momentum, byMomentum));
    Append(lines, PrintFirstOrder(rigidity, "[D] --  Electrostatic rigidity selection (Important!)"));
    if (!params.secondOrder) return lines;

    Append(lines, Heading());
    Append(lines, {Transform(2), std::string(25, ' ') + "Second Order", " ", byMomentum, " ", " "});
    for (int k = 0; k < 4; ++k) {
        Append(lines, {Dashes, " "});
        for (int i = 0; i < 6; ++i) lines.push_back(PrintRow(Format("  %d  %d:  ", k + 1, i + 1), second[k], i, 6));
    }
    return lines;
}
