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
    static const std::set<std::string_view> sections = {"general", "plots", "monte_carlo", "levmar"};
    return sections.contains(section) || key == "Highest" || key == "Lowerst";
}

static bool IsNote(std::string_view section, std::string_view key)
{
    static const std::set<std::string_view> keys = {"Name", "CalibrTime", "CalibrEnergy", "CalibrX", "CalibrY"};
    return keys.contains(key) || key.starts_with("OptBeam") || section.ends_with("_FitSettings") || section == "cross_sections";
}

// Documents only name the files from which these came.
static void WriteTables(std::ostream& out, const BLOCK& block)
{
    if (const auto* wedge = dynamic_cast<const BLOCK_Wedge*>(&block)) {
        if (wedge->HasProfileData()) wedge->profile->Write(out);
        if (wedge->HasCustomShapeData()) wedge->customShape->Write(out);
    }
    if (const auto* delay = dynamic_cast<const BLOCK_Delay*>(&block))
        for (const EfficiensyRegion& region : delay->rateEfficiency.regions)
            if (const distribution2* table = region.file.GetTable())
                for (int i = 0; i <= table->GetLastIndex(); ++i) out << table->GetXAt(i) << ' ' << table->GetValueAt(i) << '\n';
}

SetupText DescribeSetup()
{
    SetupText described;
    const std::string document = MakeSetupText();
    for (const DocumentSection& section : ParseSections(document)) {
        for (const DocumentKey& key : section.keys) {
            if (IsLeftOut(section.name, key.name)) continue;
            std::string& part = IsNote(section.name, key.name) ? described.notes : described.rates;
            for (const std::string_view word : {section.name, key.name, key.value, key.rows}) (part += word) += '\n';
        }
    }
    // What documents lack. A block that was replaced by its like is another one.
    const OptionRecord& options = Options();
    AppendFormat(described.rates, "%d %d %d %s\n", options.NP, options.MechanismMask, options.ionization_energy,
                 Paths().massExcessFile.c_str());
    described.rates += UserCrossSections().WriteText("");
    std::ostringstream blocks;
    for (const BLOCK* block = Blocks().First(); block; block = block->GetNext()) {
        blocks << block->GetIdentity() << '\n';
        WriteTables(blocks, *block);
    }
    described.rates += blocks.str();
    return described;
}
