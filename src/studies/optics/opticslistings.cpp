/*
 * Builds two text tables of the optical blocks: their matrices with the beam sizes, and the
 * settings of magnets, slits and apertures. Both walk the enabled line to its last block, past a
 * Faraday cup too, number the blocks from 1 and return a title with the finished lines. The matrix
 * table converts copies to centimetres and carries the global matrix from one block to the next.
 * The settings table places its cells by column number, with the widths in Columns fixing where
 * each cell starts.
 */
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_ed.h"
#include "beamline/optics/lineoptics.h"
#include "platform/columns.h"
#include "platform/text.h"
#include "studies/optics/linewalk.h"
#include "studies/optics/opticsreports.h"

#include <numeric>

namespace {

// ---------------------------------------------------------------- matrices

std::string DescribeElement(const BLOCK_Optic& block)
{
    // Blocks that are neither dipoles nor drifts keep just these blanks.
    std::string text = "      ";
    if (block.GetKind() == BlockKind::Dipole) {
        const auto& dipole = static_cast<const BLOCK_D&>(block);
        // The factor 10 turns tesla into kG: a reading of 0.85 is listed as 8.500 kG.
        AppendFormat(text, ":  Brho = %.4f Tm;   B0 = %.3f kG;   R = %.3f m;  Angle = %.1f deg;  Length = %.2f m",
                     dipole.GetBrho(), 10 * dipole.GetBRead(), dipole.radius_m, dipole.angle_deg,
                     dipole.GetArcLength());
    }
    if (block.GetKind() != BlockKind::Drift) return text;
    const auto& drift = static_cast<const BLOCK_Drift&>(block);
    text += std::string("   #") + DriftModeNames[int(drift.GetMode())];
    // Below Multipole the effective length is added just where it differs from the geometric one,
    // which the heading of the block gives already.
    if (drift.GetMode() >= DriftMode::Multipole)
        AppendFormat(text, ":  B0 = %.3f kG;   Rapp = %.2f cm;  Leff = %.2f m;  Mode = %d", drift.quadField_kG,
                     drift.quadRadius_cm, drift.effectiveLength_m, int(drift.automatic));
    else if (drift.GetLength() != drift.effectiveLength_m)
        AppendFormat(text, ":  Leff = %.4f m", drift.effectiveLength_m);
    return text;
}

// Takes its argument by value, so the change of units stays in the copy and the matrices in the
// blocks keep theirs.
template <class Matrix>
Matrix InCentimetres(Matrix matrix)
{
    matrix.SetUnits(OpticsUnits::Cm);
    return matrix;
}

// ---------------------------------------------------------------- settings

const struct {
    // The widths add up to the start of a column: column 4 begins after 4 + 17 + 11 = 32
    // characters. The Put calls and the notes use literal column numbers, so a column inserted
    // here shifts them all.
    int width;
    const char* titles[2];
} Columns[] = {{4, {"N", "or"}},          {17, {"Block name", " "}},       {11, {"Kind of", "Block"}},
               {8, {"Start", "(m)"}},     {8, {"Length", "(m)"}},          {10, {"DriftMode", "Angle(°)*"}},
               {10, {" B0(kG)", "    "}}, {10, {"Br-corrsp", "Br-dip*"}},  {9, {"Rapp(cm)", "R(m)*"}},
               {9, {"L_eff(m)", "Len(m)*"}}, {7, {"2nd", "order"}},        {5, {"Calc", "Mode"}},
               {7, {"AngAcc", "mode"}},   {7, {"Slits", "shape"}},         {6, {"Xmin", "slit"}},
               {6, {"Xmax", "slit"}},     {6, {"Ymin", "slit"}},           {6, {"Ymax", "slit"}},
               {7, {"Appert", "shape"}},  {6, {"Xmin", "limit"}},          {6, {"Xmax", "limit"}},
               {6, {"Ymin", "limit"}},    {6, {"Ymax", "limit"}}};

// Filled from left to right; columns count from 1.
struct TableLine {
    void Put(int column, const std::string& piece)
    {
        // Sums the widths of the columns to the left; for column 1 the range is empty and the sum
        // 0.
        const auto addWidth = [](int sum, const auto& before) { return sum + before.width; };
        PutAtColumn(text, std::accumulate(Columns, Columns + column - 1, 0, addWidth), piece);
    }
    void Put(int column, const char* format, double value) { Put(column, Format(format, value)); }
    std::string text;
};

void PutDrift(TableLine& line, const BLOCK_Drift& drift)
{
    line.Put(6, drift.IsEmptyDrift() ? "SLITS" : DriftModeNames[int(drift.GetMode())]);
    // Columns 7 to 12 describe a magnetic multipole, so other drifts leave them blank.
    if (drift.IsEmptyDrift() || drift.GetMode() != DriftMode::Multipole) return;
    line.Put(7, "%+8.3f", drift.quadField_kG);
    line.Put(8, "%.4f", drift.matchingBrho_Tm);
    line.Put(9, "%.2f", drift.quadRadius_cm);
    line.Put(10, "%.2f", drift.effectiveLength_m);
    line.Put(11, drift.includeSecondOrder ? "yes" : "-");
    line.Put(12, Format(" %d", int(drift.automatic)));
}

// Expects a magnetic or an electric dipole, as its caller makes sure. The asterisks point to the
// second row of titles, and column 12 stays empty because it belongs to multipoles.
void PutDipole(TableLine& line, const BLOCK_D& dipole)
{
    line.Put(6, "%+.1f *", dipole.angle_deg);
    // What is not a magnetic dipole is taken as an electric one without a check, and shows its
    // voltage in place of the field.
    if (dipole.GetKind() == BlockKind::Dipole) line.Put(7, "%+8.3f", 10 * dipole.GetBRead());
    else line.Put(7, "%.1fkV", static_cast<const BLOCK_ED&>(dipole).UpdateVoltage());
    line.Put(8, "%.4f*", dipole.GetBrho());
    line.Put(9, "%.2f*", dipole.radius_m);
    line.Put(10, "%.2f*", dipole.GetArcLength());
    line.Put(11, dipole.HasSecondOrder() ? "yes" : "-");
}

// Applies to every block of the table, whatever its kind. Shapes are written even when no limit is
// in use, but sizes just for the limits that are.
void PutCuts(TableLine& line, const BLOCK& block)
{
    const BLOCK_Component* const planes = block.planes;
    line.Put(13,
             Format(" %c%c", planes[0].useAngularAcceptance ? 'H' : '-', planes[1].useAngularAcceptance ? 'V' : '-'));
    line.Put(14, block.slitShape ? "ellps" : "rectn");
    for (int plane = 0; plane < 2; ++plane)
        if (const SlitLimits& slits = planes[plane].slits; slits.IsUsed()) {
            // Two columns for each plane: plane 0 fills 15 and 16, plane 1 fills 17 and 18. The
            // aperture does the same from column 20.
            line.Put(15 + 2 * plane, "%+.0f", slits.GetLeft());
            line.Put(16 + 2 * plane, "%+.0f", slits.GetRight());
        }
    line.Put(19, block.apertureShape ? "ellps" : "rectn");
    for (int plane = 0; plane < 2; ++plane)
        if (const SlitLimits& slits = planes[plane].slits; slits.IsApertureUsed()) {
            line.Put(20 + 2 * plane, "%+.0f", slits.GetLeftBound());
            line.Put(21 + 2 * plane, "%+.0f", slits.GetRightBound());
        }
}

// The column numbers in these texts are typed by hand and have to follow the order in Columns.
constexpr const char* Notes[] = {
    "! symbol \"*\" after values denotes, that these values belongs to Dipole settings, where column names are found "
    "in the "
    "second row of titles, and also marked by \"*\"",
    "! Column 08: \"Br-corrsp\" - quadrupole(sextupole) field is scaled to this Brho-value; \"Br-dip*\" - dipole "
    "magnetic "
    "rigidity [T*m]",
    "! Column 09: \"Rapp(cm)\" - radius(half-aperture) of quadrupole(sextupole) in cm;  \"R(m)-dip*\" - dipole raidus "
    "[m]",
    "! Column 10: \"L_eff(m)\" - effective length of quadrupole(sextupole) in m, wich is used for Optical matrix "
    "calculations;  \"Len(m)*\" - dipole length at ther central axis [m]",
    "! Column 12: \"Calc mode\" - only for quadrupole(sextupole); 0 - no actions; 1 - recalculate automatically "
    "B(field), "
    "keep matrix;",
    "!                            2 - recalculate automatically the matrix, keep B(field)",
    "! Column 13: \"AngAcc mode\" - \"H(V)\" : horizontal(vertical) angular acceptance will be applied for this block",
    "! Columns 15-18,20-23: slits and aperture(limit) sizes in [mm]. If slit or aperture(limit) does not have action, "
    "then "
    "its size value is absent"};

}  // namespace

MapReport ListMatrixElements(const std::string& documentName)
{
    const std::string title = "First order matrix elements", dashes(160, '-');
    ReportLines lines{"FILE: " + documentName + ";  " + title + ", Transport format [cm-mrad]", dashes,
                      "                       L O C A L        matrix                      |"
                      "                      G L O B A L       matrix                       |  Beam (sigma) |",
                      dashes};
    const BEAM beam = InCentimetres(BeamEmittance());
    // Lives outside the loop because a block behind the cup multiplies its local matrix by what
    // the block before it left here. Both factors are in centimetres, as they must be for the
    // product.
    OPTICAL_MATRIX global(OpticsUnits::Cm);
    int number = 0;
    for (const BLOCK_Optic* block : WalkOpticalBlocks(WalkEnd::LastBlock)) {
        const OPTICAL_MATRIX local = InCentimetres(block->matrix);
        // The map of the line is kept up to date only as far as the beam comes.
        global =
            block->IsBehindFaradayCup() ? OPTICAL_MATRIX(local.Multiply(global)) : InCentimetres(block->cumulative);
        lines.push_back(Format("%2d.  Block \"%s\": %s,  Start: %.3f m,  Length : %.3f m", ++number,
                               block->GetName().c_str(), block->GetKindName(), block->GetUpstreamLength(),
                               block->GetLength()));
        // Slits get no matrices, just a mark on the heading. Their step of the global matrix has
        // been taken above all the same.
        if (block->IsEmptyDrift()) {
            lines.back() += "  --- SLITS --- ";
        } else {
            lines.insert(lines.end(), {DescribeElement(*block), " "});
            BEAM sizes;
            // The sizes follow from the starting beam and the whole map up to this block, not from
            // the sizes at the block before.
            sizes.TransportSizes(global, beam);
            // The sixth row, that of the momentum deviation, is left out of both matrices and of
            // the beam.
            for (int row = 0; row < 5; ++row)
                lines.push_back(" " + FormatMatrixRow(local, row) + "  |  " + FormatMatrixRow(global, row) + "  |  " +
                                FormatMatrixCell(sizes[row]) + " |");
        }
        lines.push_back(dashes);
    }
    return {title, lines};
}

MapReport ListQuadsAndDipoles(const std::string& documentName)
{
    // 177 is the sum of the widths in Columns, so the rules span the table exactly.
    const std::string dashes(177, '-');
    TableLine numbers, titles[2];
    // Fills the three heading lines side by side; column counts from 1 as Put expects, hence the
    // shift when the titles are read.
    for (int column = 1; column <= std::ssize(Columns); ++column) {
        numbers.Put(column, Format(" %d", column));
        for (int row = 0; row < 2; ++row) titles[row].Put(column, Columns[column - 1].titles[row]);
    }
    ReportLines lines{"! FILE: " + documentName, dashes, numbers.text, titles[0].text, titles[1].text, dashes};

    int number = 0;
    for (const BLOCK_Optic* block : WalkOpticalBlocks(WalkEnd::LastBlock)) {
        TableLine line;
        line.Put(1, Format("%d.", ++number));
        line.Put(2, block->GetName());
        line.Put(3, block->GetKindName());
        line.Put(4, "%.3f", block->GetUpstreamLength());
        line.Put(5, "%.3f", block->GetLength());
        const BlockKind kind = block->GetKind();
        // The kind decides the cast. Other kinds of block show their name, place and cuts, with
        // columns 6 to 12 blank.
        if (kind == BlockKind::Drift) PutDrift(line, static_cast<const BLOCK_Drift&>(*block));
        if (kind == BlockKind::Dipole || kind == BlockKind::ElecDip)
            PutDipole(line, static_cast<const BLOCK_D&>(*block));
        PutCuts(line, *block);
        lines.push_back(line.text);
    }
    lines.insert(lines.end(), {dashes, " "});
    lines.insert(lines.end(), std::begin(Notes), std::end(Notes));
    return {"Quads & Dipoles settings", lines};
}
