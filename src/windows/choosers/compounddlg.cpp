/*
 * Offers the materials of a text file in four groups and turns the chosen formula into the
 * ingredients of a compound. The constructor reads the file and builds a list with an Input button
 * for each group; without the file it builds nothing, and exec() shows an error instead. A click
 * on Input hands the line to SetCommonMaterial() and closes the dialog only if the formula was
 * accepted.
 */
#include "windows/choosers/compounddlg.h"

#include "nucdata/compound.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/picture.h"

#include <QtWidgets>
#include <cctype>

// A line beginning with * opens the next group; lines before the first or after the fourth group
// are skipped, as are those with fewer than two commas. "Water, H2O, 1" gives name, formula and
// density. A density that is no number becomes 0.
std::optional<MaterialGroups> ReadCommonMaterials(const std::string& path)
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return {};
    MaterialGroups groups;
    int group = -1;
    for (LineReader lines(*text); lines.Next();) {
        const std::string& line = lines.line;
        if (line[0] == '*') ++group;
        if (line[0] == '*' || group < 0 || group >= MaterialGroupCount) continue;
        const size_t formula = line.find(','), density = line.find(',', formula + 1);
        if (formula == std::string::npos || density == std::string::npos) continue;
        groups[group].push_back({Trim(line.substr(0, formula)), Trim(line.substr(formula + 1, density - formula - 1)),
                                 ReadNumber(line.substr(density + 1)).value_or(0)});
    }
    return groups;
}

static int FindElement(std::string symbol)
{
    // Symbols are compared with two characters, so C is looked up as C and a blank.
    symbol.resize(2, ' ');
    for (int Z = 1; Z <= 100; ++Z)
        if (ElementSymbol(Z) == symbol) return Z;
    return 0;
}

bool SetCommonMaterial(Compound& material, const CommonMaterial& common, bool isGas)
{
    // All work goes into a copy, so each early return leaves the material as it was.
    Compound made = material;
    isGas ? made.SetGas() : made.SetSolid();
    for (int i = 1; i < Compound::MaxIngredients; ++i) made.SetIngredientUsed(i, false);

    // A capital letter begins a symbol, a small one belongs to it: CO2 is no cobalt.
    const std::string& formula = common.formula;
    int count = 0;
    for (size_t at = 0; at < formula.size() && count < Compound::MaxIngredients;) {
        if (!std::isupper(static_cast<unsigned char>(formula[at]))) {
            ++at;
            continue;
        }
        size_t end = at + 1;
        while (end < formula.size() && std::islower(static_cast<unsigned char>(formula[end]))) ++end;
        const int Z = FindElement(formula.substr(at, end - at));
        if (Z == 0) return false;
        made.SetIngredientUsed(count, true);
        if (!made.IsIngredientUsed(count)) return false;    // a material of one element
        made.SetIngredientZ(count, Z);
        at = end;
        while (at < formula.size() && formula[at] == ' ') ++at;
        // In CO2 the C is followed by O, which is no number, so it counts 1 atom; after O the 2 is
        // read. The loop then passes over the digits, as they are no capital letters.
        made.SetIngredientAtoms(count, std::max(1, ReadInteger(formula.substr(at)).value_or(1)));
        ++count;
    }
    if (count == 0) return false;
    made.SetDensity(common.density_gcm3);
    material.Assign(made);
    return true;
}

TCompoundDlg::TCompoundDlg(Host host, Compound& material)
    : Dialog(host, "Compounds"), path(Paths().programBinDir + "/compound.dat")
{
    groups = ReadCommonMaterials(path);
    if (!groups) return;

    // Names, formulas and densities stand in columns, so the lists need a font of even width.
    const QFont fixed = FixedFont(QApplication::font().pointSizeF());
    const auto columns = [](const char* name, const char* formula, const char* density) {
        return Format("%-28s %-17s %s", name, formula, density);
    };
    const char* const titles[] = {"Nuclear physics materials", "Plastic-Polimers", "Liquids", "Gases"};
    QList<Row> rows;
    for (int group = 0; group < MaterialGroupCount; ++group) {
        std::vector<std::string> lines;
        for (const CommonMaterial& one : (*groups)[group]) {
            const std::string density = TidyNumberText(Format("%.8f", one.density_gcm3));
            lines.push_back(columns(one.name.c_str(), one.formula.c_str(), density.c_str()));
        }
        QComboBox* list = ComboBox(FirstList + group, lines);
        list->setFont(fixed);
        list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        auto* heads = new QLabel(QString::fromStdString(columns("Common Name", "Atomic Stoich.", "Density, g/cm3")));
        heads->setFont(fixed);
        heads->setIndent(6);
        rows << Row{Group(titles[group], {{heads}, {list, Button(FirstInput + group, "Input")}})};
        // An empty group has no line to choose, so its button must not lead to an index.
        Enable(FirstInput + group, !lines.empty());
        // The material is held by reference and must outlive the dialog. The last group holds the
        // gases.
        On(FirstInput + group, [=, this, &material] {
            const CommonMaterial& common = (*groups)[group][Chosen(FirstList + group)];
            if (SetCommonMaterial(material, common, group == MaterialGroupCount - 1)) accept();
            else user.Show(Box::Error, "This formula cannot be used here:\n" + common.formula, common.name);
        });
    }
    Arrange(rows, QDialogButtonBox::Cancel);
}

int TCompoundDlg::exec()
{
    if (groups) return Dialog::exec();
    user.Show(Box::Error, path, "Can't open file!");
    return Rejected;
}
