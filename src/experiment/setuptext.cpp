#include "experiment/setuptext.h"

#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/block_wedge.h"
#include "experiment/document.h"
#include "experiment/documenttext.h"
#include "nucdata/collision/csfile.h"
#include "platform/paths.h"
#include "platform/text.h"

// What documents keep for plots, for single rays, and of the area that was calculated last.
static bool IsLeftOut(std::string_view section, std::string_view key)
{
    static const std::set<std::string_view> sections = {"general", "plots", "monte_carlo", "levmar", "calculations"};
    return sections.contains(section) || key == "Highest" || key == "Lowerst";
}

static bool IsNote(std::string_view section, std::string_view key)
{
    static const std::set<std::string_view> keys = {
        "Name", "CalibrTime", "CalibrEnergy", "CalibrX", "CalibrY", "Calibration file",
        "ResolutionE", "Resolution2",                                                           // of a detector
        "ReferenceRow", "ShowLength", "QB_DontDraw", "QA_DontDraw", "LengthDraw", "Bore",       // how dialog and scheme show it
        "SlitsShape", "ApertureShape"};                                                         // only single rays see them
    return keys.contains(key) || key.starts_with("OptBeam") || section.ends_with("_FitSettings") || section == "cross_sections";
}

static void AddRows(std::string& text, std::string_view rows)
{
    for (LineReader lines(rows); lines.Next();)
        if (const std::string row = Trim(lines.line); !row.empty() && row[0] != ';') (text += row) += '\n';
}

// Of slits, rates rest on whether they are used and on their edges. The scheme shows them, the dialog moves them jointly, and
// only single rays see the aperture around them.
static void KeepEdges(std::string_view key, std::string& value, std::string& notes)
{
    const bool isAction = key.ends_with("_action");    // used,shown,by the aperture
    if (!isAction && key != "X_size" && key != "Y_size") return;    // joint,left,its limit,right,its limit
    notes += value;
    std::string kept;
    size_t start = 0;
    for (int i = 0; start <= value.size(); ++i) {
        const size_t end = std::min(value.find(',', start), value.size());
        if (isAction ? i == 0 : i == 1 || i == 3) kept.append(value, start, end - start) += ',';
        start = end + 1;
    }
    value = kept;
}

// Without comments and line ends, which an editor may change.
static SetupText SortKeys(const std::vector<DocumentSection>& document)
{
    SetupText sorted;
    for (const DocumentSection& section : document) {
        for (const DocumentKey& key : section.keys) {
            if (IsLeftOut(section.name, key.name)) continue;
            std::string value = key.Text();
            KeepEdges(key.name, value, sorted.notes);
            std::string& part = IsNote(section.name, key.name) ? sorted.notes : sorted.rates;
            for (const std::string_view word : {section.name, key.name, std::string_view(value)}) (part += word) += '\n';
            AddRows(part, key.rows);
        }
    }
    return sorted;
}

// Documents only name the files from which these came.
static void WriteEfficiencies(std::ostream& out, const BLOCK& block)
{
    if (const auto* delay = dynamic_cast<const BLOCK_Delay*>(&block); delay && delay->rateEfficiency.use)
        for (const EfficiensyRegion& region : delay->rateEfficiency.regions)
            if (const distribution2* table = region.file.GetTable())
                for (int i = 0; i <= table->GetLastIndex(); ++i) out << table->GetXAt(i) << ' ' << table->GetValueAt(i) << '\n';
}

static void WriteProfiles(std::ostream& out, const BLOCK& block)
{
    if (const auto* wedge = dynamic_cast<const BLOCK_Wedge*>(&block)) {
        if (wedge->HasProfileData()) wedge->profile->Write(out);
        if (wedge->HasCustomShapeData()) wedge->customShape->Write(out);
    }
}

SetupText DescribeSetup()
{
    const std::string document = MakeSetupText();
    SetupText described = SortKeys(ParseSections(document));
    // What documents lack. A block that was replaced by its like is another one.
    const OptionRecord& options = Options();
    AppendFormat(described.rates, "%d %d %d %s\n", options.NP, options.MechanismMask, options.ionization_energy,
                 Paths().massExcessFile.c_str());
    described.rates += UserCrossSections().WriteText("");
    std::ostringstream blocks;
    for (const BLOCK* block = Blocks().First(); block; block = block->GetNext()) {
        blocks << block->GetIdentity() << '\n';
        WriteProfiles(blocks, *block);
        WriteEfficiencies(blocks, *block);
    }
    described.rates += blocks.str();
    return described;
}

// The shape of the degrader in use, in the digits of its file: the thickness there is that of another layer.
static void WriteShape(std::ostream& out, const BLOCK& block)
{
    const auto* wedge = dynamic_cast<const BLOCK_Wedge*>(&block);
    if (!wedge) return;
    const CurvedProfileBase* shape = nullptr;
    if (wedge->GetProfileMode() == WedgeProfile::Curved) shape = wedge->profile.get();
    if (wedge->GetProfileMode() == WedgeProfile::Custom) shape = wedge->customShape.get();
    if (!shape || !shape->HasData()) return;
    out << Format("%.2f %.2f\n", shape->X0_mm, shape->L_mm);
    for (int i = 0; i <= shape->tangent->GetLastIndex(); ++i) out << Format("%.5g\n", shape->tangent->GetValueAt(i));
}

std::string SumOfSetup(const std::vector<DocumentSection>& document)
{
    std::ostringstream all;
    all << SortKeys(document).rates;
    if (Options().CrossSection_FitFile) {
        std::string entries;
        for (const DocumentSection& section : document) {
            const DocumentKey* const key = section.name == "cross_sections" ? section.Find("Entries") : nullptr;
            if (key && key->Text() != "0") AddRows(entries = key->Text() + '\n', key->rows);
        }
        all << (entries.empty() ? UserCrossSections().WriteText("") : entries);    // those of the attached file
    }
    for (const BLOCK* block = Blocks().First(); block; block = block->GetNext()) {
        WriteShape(all, *block);
        WriteEfficiencies(all, *block);
    }
    uint64_t sum = 14695981039346656037u;    // FNV-1a
    for (const unsigned char c : all.str()) sum = (sum ^ c) * 1099511628211u;
    return Format("%016llx", static_cast<unsigned long long>(sum));
}
