#include "windows/panes/chartcells.h"

#include "beamline/calcblock.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/decay/isomer.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/options.h"
#include "platform/text.h"
#include "transport/registry.h"

#include <algorithm>

void ChartCells::Clear() { cells.clear(); }

const ChartCell& ChartCells::Get(int Z, int N)
{
    if (cells.empty()) {
        cells.resize((LargestZ + 1) * (LargestN + 1));
        FindResults();
    }
    std::optional<ChartCell>& cell = cells[Z * (LargestN + 1) + N];
    if (!cell) cell = Describe(Z, N);
    return *cell;
}

void ChartCells::FindResults()
{
    resultsOf.clear();
    const NucleusRegistry& registry = CalculatedNuclei();
    for (int i = 0; i <= registry.GetLastIndex(); ++i) resultsOf[registry[i].GetCode()].push_back(i);
}

ChartCell ChartCells::Describe(int Z, int N) const
{
    const OptionRecord& options = Options();
    ChartCell cell;
    const Celement nucleus(Z, N);
    const int status = GetShownIsotopeCode(nucleus);
    if (status < 1) return cell;
    cell.status = std::min(status, IsotopeCode::Count - 1);

    if (options.mechanism == Mechanism::FusionResidue && nucleus.IsSameNucleus(FusionCompound()))
        cell.mark = ChartCell::CompoundNucleus;
    else if (nucleus.IsBeam())
        cell.mark = ChartCell::Beam;
    else if (nucleus.IsSameNucleus(SettingFragment()))
        cell.mark = ChartCell::Fragment;

    if (FindIsomerRecord(nucleus) > 0) cell.squares |= ChartCell::Isomers;
    if (const int flag = FindInNuclideList(nucleus); flag >= 0)
        cell.squares |= (IsomerFlags()[flag].flags & 7) * ChartCell::FirstIsomerFlag;
    if (options.DiscoveryHistory && GetDiscoveryCodeZN(Z, N) != 0) cell.squares |= ChartCell::Discovered;
    if (options.CrossSection_FitFile == 1) {
        const CSfile& list = UserCrossSections();
        if (list.FindEntry(nucleus, options.mechanism) >= 0) cell.squares |= ChartCell::UserCrossSection;
        if (list.FindEntryOtherReaction(nucleus, options.mechanism) >= 0) cell.squares |= ChartCell::OtherUserCrossSection;
    }
    AddResults(cell, Z, N);
    return cell;
}

void ChartCells::AddResults(ChartCell& cell, int Z, int N) const
{
    const auto found = resultsOf.find(Z * 1000 + N);
    if (found == resultsOf.end()) return;
    const OptionRecord& options = Options();
    const NucleusRegistry& registry = CalculatedNuclei();
    Creglage setting(Z, N);
    setting.SetChargesFromStrippers();
    const int reaction = ReactionOf(setting);

    cell.results = static_cast<int>(found->second.size());
    const Ccalc *present = nullptr, *best = nullptr;
    for (int i : found->second) {
        const Ccalc& entry = registry[i];
        if (options.chargeStatesOn && !entry.IsSame(setting)) cell.squares |= ChartCell::OtherChargeStates;
        if (entry.GetMechanism() != reaction) cell.squares |= ChartCell::OtherMechanism;
        if (!present && entry.MatchesChargeStates(setting, reaction)) present = &entry;
        if (!best || entry.Get(ColRate) > best->Get(ColRate)) best = &entry;
    }
    if (!present && (cell.squares & (ChartCell::OtherChargeStates | ChartCell::OtherMechanism))) {
        present = best;
        cell.fromBestEntry = true;
    }
    if (!present) return;
    const int columns[] = {options.display1, options.display2};
    for (int i = 0; i < 2; ++i) cell.values[i] = ResultText(*present, columns[i]);
}

QStringList ChartCell::GetDescriptions() const
{
    QStringList lines;
    const int columns[] = {Options().display1, Options().display2};
    for (int i = 0; i < 2; ++i)
        if (!values[i].isEmpty()) {
            const ResultColumn& column = ResultColumns()[columns[i]];
            const std::string name = column.owner.empty() ? column.title : column.owner + ": " + column.title;
            lines << QString::fromStdString(name).simplified() + " = " + values[i];
        }
    return lines;
}

QString ResultText(const Ccalc& entry, int column)
{
    const CalcBlock& table = ResultColumns();
    if (column < 0 || column >= table.GetCount()) return {};
    if (column == ColReaction) {
        const int mechanism = entry.GetMechanism();
        return mechanism >= 0 && mechanism < TransportMechanismCount ? TransportMechanismShortNames[mechanism] : "";
    }
    if (column == ColCrossSectionTarget && entry.GetFlag()) return "beam";
    const ResultColumn& descriptor = table[column];
    const double value = entry.Get(column) * (descriptor.percent ? 100 : 1);
    const char* format = descriptor.percent && value > 100 ? "%.2e" : descriptor.format;
    return QString::fromStdString(TidyNumberText(Format(format, value)) + (descriptor.percent ? "%" : ""));
}
