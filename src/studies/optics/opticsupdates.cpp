#include "beamline/blocks/block_drift.h"
#include "beamline/optics/cosymap.h"
#include "beamline/optics/lineoptics.h"
#include "platform/clock.h"
#include "platform/columns.h"
#include "platform/text.h"
#include "studies/optics/linewalk.h"
#include "studies/optics/opticsreports.h"

#include <algorithm>
#include <cmath>

namespace {

MapReport BeginReport(const std::string& title, const std::string& programCaption, const std::string& dashes,
                      const char* columns)
{
    const TimeStamp now = GetTimeStamp();
    const std::string time =
        Format("%02d-%02d-%4d  %02d:%02d:%02d", now.day, now.month, now.year, now.hour, now.minute, now.second);
    return {title, {title, " ", programCaption, time, " ", dashes, columns, dashes}};
}

std::string Quoted(const BLOCK& block) { return '"' + block.GetName() + '"'; }

const char* DescribeDrift(const BLOCK_Drift& drift)
{
    constexpr const char* multipoles[] = {"m-dr", "QUAD", "SEXT", "MULT"};
    if (drift.IsEmptyDrift()) return "SLITS";
    const int fields = drift.CheckMultipoleFields();
    return fields >= 0 ? multipoles[fields] : DriftModeNames[int(drift.GetMode())];
}

// The relative change of the sum of its matrix elements; NoValue for a block that keeps its map.
double Recalculate(BLOCK_Optic& block)
{
    using enum BlockKind;
    const BlockKind kind = block.GetKind();
    const bool hasFields = kind == Dipole || kind == CompDip || kind == ElecDip || kind == Wien;
    if (kind != Drift && !(hasFields && block.CanRecalculate())) return NoValue;
    block.SetMatrixUnits(OpticsUnits::Mm);
    const double before = block.matrix.Sum();
    if (!block.UpdateMatrix(true)) return NoValue;
    block.SetMatrixUnits(OpticsUnits::Mm);
    return block.matrix.Sum() / (std::abs(before) < 1e-5 ? 1 : before) - 1;
}

}  // namespace

MapReport UploadCosyLinks(const std::string& programCaption)
{
    constexpr const char* failures[] = {"Link is broken! No file!", "No COSY lines! Wrong file?",
                                        "COSY line iterparetation error!"};
    const std::string dashes(87, '-');
    MapReport report = BeginReport(" Upload linked COSY matrices", programCaption, dashes,
                                   "Block       Name        Number of Lines / Status          Filename");
    int links = 0, good = 0;
    for (BLOCK_Optic* block : WalkOpticalBlocks(WalkEnd::LastBlock)) {
        if (block->GetCosyFileName().empty()) continue;
        const int terms = UpdateFromCosyLink(*block);
        ++links;
        good += terms > 0;
        std::string& line = report.lines.emplace_back(block->GetKindName());
        PutAtColumn(line, 12, Quoted(*block));
        if (terms > 0) PutAtColumn(line, 31, std::to_string(terms));
        else PutAtColumn(line, 25, failures[std::clamp(-terms - 1, 0, 2)]);
        PutAtColumn(line, 59, block->GetCosyFileName());
    }
    if (links > 0) report.lines.push_back(dashes);
    report.lines.insert(report.lines.end(),
                        {" ", Format("Number of links: %d      Number of good links: %d", links, good)});
    RecalculateOptics();
    return report;
}

MapReport RecalculateEBlocks(const std::string& programCaption)
{
    const std::string dashes(108, '-');
    MapReport report = BeginReport(
        " Manual recalculation of optical matrices of e-blocks (approved blocks for extended configurations)",
        programCaption, dashes, "  N   Block       Name                   Option         Status           delta");
    int blocks = 0, links = 0, updated = 0, modified = 0;
    for (BLOCK_Optic* block : WalkOpticalBlocks(WalkEnd::LastBlock)) {
        std::string& line = report.lines.emplace_back(Format("%3d:  %s", ++blocks, block->GetKindName()));
        PutAtColumn(line, 17, Quoted(*block));
        if (block->GetKind() == BlockKind::Drift)
            PutAtColumn(line, 40, DescribeDrift(static_cast<BLOCK_Drift&>(*block)));
        if (!block->GetCosyFileName().empty()) {
            ++links;
            PutAtColumn(line, 54, "__cosy-link__");
        } else if (const double change = Recalculate(*block); HasValue(change)) {
            const bool differs = std::abs(change) > 0.01;
            ++updated;
            modified += differs;
            PutAtColumn(line, 54, differs ? "== MODIFIED ==" : "   checked");
            if (std::abs(change) > 1e-5) PutAtColumn(line, 70, Format("%+.3f%%", 100 * change));
        }
        PutAtColumn(line, 90, " ");
    }
    if (blocks > 0) report.lines.push_back(dashes);
    report.lines.insert(
        report.lines.end(),
        {" ", Format("Number of optical blocks: %d", blocks), Format("Number of cosy links: %d", links),
         Format("Number of updated blocks: %d", updated), Format("Number of modified blocks: %d", modified)});
    RecalculateOptics();
    return report;
}
