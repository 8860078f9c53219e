/*
 * Turns the catcher set-up into a file of named keys and back, and loads excitation functions from
 * plain text. KeysOf ties the keys to the fields of one set-up, and the same table serves reading
 * and writing, so both use the same names and formats. Reading settings only brings in the name of
 * the excitation file; LoadExcitationFunction is a separate step for the caller.
 */
#include "utilities/isol/isolfiles.h"

#include "experiment/toolfiles/keytable.h"
#include "montecarlo/catcher/isolcatcher.h"
#include "platform/files.h"
#include "platform/halfnumber.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>

constexpr char NoFile[] = "NULL";

// The table refers to the fields of setup, which must outlive it.
static KeyTable KeysOf(o_isol_catcher& setup)
{
    KeyTable keys;
    keys.Section("geometry").Number("Length: Source_Target", setup.sourceToTarget_mm, "%.3f", 0);
    keys.Number("Length: Target_Capture", setup.targetToCatcher_mm, "%.3f", 0);
    keys.Number("Target Radius", setup.targetRadius_mm, "%.3f", 0);
    keys.Number("Catcher Radius1", setup.catcherRadius1_mm, "%.3f", 0);
    keys.Number("Catcher Radius2", setup.catcherRadius2_mm, "%.3f", 0);
    keys.Number("MinimumSize", setup.minimumSize_mm, "%.4f");
    keys.Section("target").Material(setup.target.SetMixture());
    keys.Section("catcher").Material(setup.catcher);
    keys.Section("projectile").Ion(setup.projectile, IntensityUnit::pnA);
    keys.Section("fragment").Nucleus(setup.fragment);
    keys.Section("beam_emittance").Vector(setup.emittance);
    // The limits match the radio buttons of the dialog: three places, 0 to 2, and five views, 0 to
    // 4.
    keys.Section("options").Whole("place", setup.place, 0, 2).Whole("plot", setup.view, 0, 4);
    keys.Whole("reaction", setup.reaction, 0, 1).Whole("crosssection", setup.crossSectionSource, 0, 1);
    keys.Text("excitation_file", setup.excitationFile);
    keys.Section("materials");
    for (int i = 0; i < o_isol_catcher::MaterialCount; ++i) keys.Whole(Format("m%d", i + 1), setup.useMaterial[i]);
    // A loop of its own, because each material opens a new section; in a joint loop "m2" would
    // land in Material_01.
    for (int i = 0; i < o_isol_catcher::MaterialCount; ++i)
        keys.Section(Format("Material_%02d", i + 1)).Material(setup.materials[i]);
    return keys;
}

std::string ReadCatcherSettings(const std::string& path, o_isol_catcher& setup)
{
    // Reading into a copy keeps the caller's set-up whole on a fault. The four fields reset below
    // do not carry over their present values, the others start from them.
    o_isol_catcher read = setup;
    read.reaction = o_isol_catcher::Fragmentation;
    read.crossSectionSource = o_isol_catcher::Models;
    read.useMaterial = {};
    read.SetExcitationFile("");
    const std::string fault = KeysOf(read).Read(path);
    if (!fault.empty()) return fault;
    if (read.excitationFile.starts_with(NoFile)) read.excitationFile.clear();
    setup = read;
    return "";
}

bool WriteCatcherSettings(const std::string& path, o_isol_catcher setup)
{
    // The parameter is a copy, so the placeholder never reaches the caller's set-up.
    if (setup.excitationFile.empty()) setup.excitationFile = NoFile;
    return KeysOf(setup).Write(path);
}

int LoadExcitationFunction(o_isol_catcher& setup, std::string* fault)
{
    // Kept aside because the next line clears it. It is put back only after all rows have passed,
    // so each early return leaves no file.
    const std::string name = setup.excitationFile;
    setup.SetExcitationFile("");
    const std::optional<std::string> text = ReadTextFile(AbsolutePath(name, Paths().excitationDir));
    if (!text) return -1;

    std::vector<std::pair<double, double>> rows;
    for (LineReader lines(*text); lines.Next();) {
        if (lines.line.starts_with('!') || lines.line.starts_with(';')) continue;
        double energy_MeVu = NoValue, sigma_mb = NoValue;
        // The inner scan reads the energy and returns where the outer one goes on. A number that
        // is not found leaves NoValue behind.
        ScanDouble(sigma_mb, ScanDouble(energy_MeVu, lines.line.c_str()));
        const std::string half = FindRowFault(lines.line, 2);
        if (!HasValue(FiniteOrNoValue(energy_MeVu)) || !HasValue(FiniteOrNoValue(sigma_mb)) || !half.empty()) {
            if (fault) *fault = Format("line %d: ", lines.number) + (half.empty() ? "two numbers are expected." : half);
            return -3;
        }
        rows.emplace_back(energy_MeVu, sigma_mb);
    }
    // One row is not enough for a function. "10 5" with a final line break gives -2, without it
    // -4.
    if (rows.size() < 2) return rows.empty() || text->ends_with('\n') ? -2 : -4;

    // Rows of equal energy keep their order in the file.
    std::ranges::stable_sort(rows, {}, &std::pair<double, double>::first);
    setup.excitationFile = name;
    setup.excitationPoints = static_cast<int>(rows.size());
    distribution2& function = setup.excitationFunction.emplace(0, 1, setup.excitationPoints - 1);
    for (int i = 0; i < setup.excitationPoints; ++i) function.SetXY(i, rows[i].first, rows[i].second);
    function.UpdateLimits();
    return 1;
}

const char* GetExcitationErrorText(int code)
{
    constexpr const char* texts[] = {"File  open error!\nCheck path", "File reading error", "wrong data",
                                     "wrong \"number of rows\" value"};
    // Code -1 picks the first text and -4 the last; other values are clamped to the nearer end.
    return texts[std::clamp(-code - 1, 0, 3)];
}
