#include "studies/chains/nucleardata.h"

#include "nucdata/decay/decaymodels.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>
#include <utility>

namespace {

#define BROWN "   B.A.Brown, Phys. Rev. Lett. 111 (2013) 162502"
#define CHINESE_PHYSICS "   CPC 2012, 36(12): 1603"

const struct {
    const char* title;
    const char* definition = nullptr;
} Properties[Property::Count] = {
    {"S~1n~"}, {"S~2n~"}, {"S~1p~"}, {"S~2p~"}, {"Q~alpha~"}, {"Beta- decay"}, {"Beta+ decay"}, {"EMPTY"},
    {"Mass Excess"}, {"Binding Energy"}, {"Binding Energy per A"}, {"S~ d~"}, {"S~3He~"}, {"S~ t~"},
    {"\"Stability\" plot", "Reduced value based on minimum from S~1n~, S~2n~, S~1p~, S~2p~, Barrier~ Fission~ - 1"},
    {"D~ n~", "D~ n~ (Z,N) =  (-1)$N$ [ S~n~ (Z,N) - S~n~ (Z,N+1) ];" BROWN},
    {"D~ no~", "D~ n~ (Z,N) =  (-1)$N$ [ S~n~ (Z,N) - S~n~ (Z,N+1) ];" BROWN},
    {"D~ ne~"},
    {"D~ na~", "D~ na~ (Z,N-even) =  0.5* [ D~ne~ (Z,N) + D~no~ (Z,N-1) ];" BROWN},
    {"D~ nb~", "D~ nb~ (Z,N-even) =  0.5* [ D~ne~ (Z,N) - D~no~ (Z,N-1) ];" BROWN},
    {"D~ p~", "D~ p~ (Z,N) =  (-1)$P$ [ S~p~ (Z,N) - S~p~ (Z+1,N) ];" BROWN},
    {"D~ po~", "D~ p~ (Z,N) =  (-1)$P$ [ S~p~ (Z,N) - S~p~ (Z+1,N) ];" BROWN},
    {"D~ pe~"},
    {"D~ pa~", "D~ pa~ (Z-even,N) =  0.5* [ D~pe~ (Z,N) + D~po~ (Z-1,N) ];" BROWN},
    {"D~ pb~ ", "D~ pb~ (Z-even,N) =  0.5* [ D~pe~ (Z,N) - D~po~ (Z-1,N) ];" BROWN},
    {"D~ nb~ + D~ pb~", "D~ nb~ (Z-even,N-even)  +  D~ pb~ (Z-even,N-even);" BROWN},
    {"P~ n (3)~",
     "P~ n (3)~ (Z,N)  = 0.25* (-1)$N+1$ [ S~n~ (Z,N+1) - 2S~n~ (Z,N) + S~n~ (Z,N-1) ];" CHINESE_PHYSICS},
    {"P~ p (3)~",
     "P~ p (3)~ (Z,N)  = 0.25* (-1)$Z+1$ [ S~p~ (Z+1,N) - 2S~p~ (Z,N) + S~p~ (Z-1,N) ];" CHINESE_PHYSICS},
    {"P~ d (3)~",
     "P~ d (3)~ (Z,N)  = 0.25* (-1)$Z+1$ [ S~d~ (Z+1,N+1) - 2S~d~ (Z,N) + S~d~ (Z-1,N-1) ];" CHINESE_PHYSICS},
    {"P~ n (4)~",
     "P~ n (4)~ (Z,N)  = 0.25* (-1)$N+1$ [ - M(N+1,Z) + 3M(N,Z) - 3M(N-1,Z) + M(N-2,Z)  ];" CHINESE_PHYSICS}};

std::string DatabaseText(int database, bool keepExtension)
{
    std::string text = std::string("Database: ") + (MassDataBaseNames[database] + 3);
    if (database == 1) text += " (" + ExtractFileName(Paths().massExcessFile, keepExtension) + ")";
    return text;
}

std::string FormulaText(int formula) { return std::string("Calculation: ") + MassFormulaNames[formula]; }

struct Spread {
    double squares = 0;
    int count = 0;
};

// Of two values that are known, and not just "longer than anything".
ChainQuantity Difference(const ChainQuantity& first, const ChainQuantity& second, double cap, Spread& spread)
{
    return {first.name + ">  and  <" + second.name, [=, &spread](const Celement& nucleus) {
                const double a = first.of(nucleus).value, b = second.of(nucleus).value;
                if (!HasValue(a) || !HasValue(b) || std::max(a, b) >= cap) return NoValue;
                spread.squares += (a - b) * (a - b);
                ++spread.count;
                return a - b;
            }};
}

ChainPlot DescribeHalfLifeAxes(const DataPlotChoice& chosen, const std::string& title, const std::string& valueTitle)
{
    ChainPlot chains{.choice = chosen.choice, .range = chosen.range, .title = title, .valueTitle = valueTitle,
                     .unit = "sec", .scale = Scale::Log, .margins = {.lowFactor = 0.7, .above = 5},
                     .method = CurveMethod::HorizontalSteps};
    if (chosen.sets.extrapolate) chains.known = GetHalfLifeSourceCode;
    return chains;
}

Plot MakeDecayModelPlot(const DataPlotChoice& chosen, DataKind kind, const std::string& title,
                        double (*halfLife)(const Celement&, int model))
{
    ChainPlot chains = DescribeHalfLifeAxes(chosen, title, title + ", sec");
    for (const std::string& name : ListDataSets(kind)) {
        const int model = static_cast<int>(chains.quantities.size());
        chains.quantities.push_back({name, [=](const Celement& nucleus) {
            NucleusValue result(halfLife(nucleus, model));
            result.counts = chosen.choice.twoDimensional || result.value < StableHalfLife_s;
            return result;
        }});
    }
    return MakeDataSetPlot(chains, chosen.sets, StableHalfLife_s);
}

}  // namespace

std::string GetMassSourceText()
{
    const s_mass& masses = Masses();
    if (masses.GetMassMethod() != 0) return FormulaText(masses.GetMassFormula());
    return DatabaseText(masses.GetMassDataBase(), true) + Format(" + LDM%d", masses.GetMassFormula());
}

Plot MakeDataSetPlot(ChainPlot chains, const DataSetChoice& sets, double cap)
{
    const int last = static_cast<int>(chains.quantities.size()) - 1;
    const ChainQuantity first = chains.quantities[std::clamp(sets.firstSet, 0, last)];
    const std::string chainsText = GetChainsText(chains.choice, chains.range);
    const bool all = sets.firstSet > last && !sets.difference;
    Spread spread;
    if (all) {
        chains.range.last = chains.range.first;
        chains.range.parity = 0;
    } else if (sets.difference) {
        chains.quantities = {Difference(first, chains.quantities[std::clamp(sets.secondSet, 0, last)], cap, spread)};
        chains.title += "  (difference between models)";
        chains.scale = Scale::Linear;
        chains.margins = {.below = 5, .above = 5};
    } else
        chains.quantities = {first};

    if (sets.decayFilter > 0)
        for (ChainQuantity& quantity : chains.quantities)
            quantity.of = [of = quantity.of, code = sets.decayFilter - 1](const Celement& nucleus) {
                return GetIsotopeCode(nucleus) == code ? of(nucleus) : NucleusValue();
            };
    const bool byClass = sets.externalColours && chains.choice.twoDimensional;
    if (byClass) chains.classList = AbsolutePath(Paths().decayModeListFile, Paths().userBinDir);
    chains.abscissaTitle = ChainAxisNames[chains.choice.axis].name;

    Plot plot = MakeChainPlot(chains);
    if (!chains.choice.twoDimensional) plot.panes[0].SetYMarker(1e-6, 0);
    plot.lines[0] = "<" + (all ? "All methods" : chains.quantities[0].name) + ">";
    plot.lines[1] = all ? GetChainsText(chains.choice, chains.range) : chainsText;
    if (sets.decayFilter > 0 && sets.decayFilter <= IsotopeCode::Count)
        plot.lines[1] += std::string(";     decay mode: ") + DecayModeNames[sets.decayFilter - 1];
    if (byClass)
        plot.lines[2] = Format("The color scale board is based on \"%s\" & \"%s\" files",
                               ExtractFileName(Paths().isotopeMapFile, true).c_str(),
                               ExtractFileName(Paths().decayModeListFile, true).c_str());
    if (spread.squares > 0)
        AppendFormat(plot.lines[2], "%ssigma=%s     Npoints=%d", byClass ? ";   " : "",
                     Format(spread.squares > 1e24 ? "%.3e" : "%.3f",
                            std::sqrt(spread.squares / std::max(spread.count - 1, 1))).c_str(), spread.count);
    return plot;
}

Plot MakePropertyPlot(int property, const DataPlotChoice& chosen)
{
    const std::string title = Properties[property].title;
    ChainPlot chains{.choice = chosen.choice, .range = chosen.range, .unboundToo = true, .title = title,
                     .valueTitle = title + ", MeV", .unit = "MeV", .margins = {.below = 5, .above = 5}};
    const auto add = [&](const std::string& name, int source, bool isTable) {
        const bool measuredOnly = isTable && !chosen.sets.extrapolate;
        chains.quantities.push_back({name, [=](const Celement& nucleus) {
            NucleusValue result;
            result.value = GetNuclearProperty(nucleus, property, &result.error, source, measuredOnly);
            return result;
        }, isTable});
    };
    const int formula = chosen.sets.extrapolate ? Masses().GetMassFormula() : 0;
    for (int database : {0, 1})
        add(DatabaseText(database, false) + (chosen.sets.extrapolate ? Format(" + LDM%d", formula) : ""),
            100 * (database + 1) + formula, true);
    for (int i = 0; i < 3; ++i) add(FormulaText(i), 100000 + i, false);

    Plot plot = MakeDataSetPlot(chains, chosen.sets);
    if (Properties[property].definition) plot.lines[2] = Properties[property].definition;
    return plot;
}

ChainPlot DescribeHalfLives(const DataPlotChoice& chosen)
{
    static const char* const names[2][4] = {{"Experiment", "Beta decay", "Alpha decay", "Proton decay"},
                                            {"Experiment", "Min(Beta,Alpha,Proton)", "Compilation", "Experiment+Notes"}};
    const bool compilation = chosen.sets.difference, unboundToo = chosen.sets.extrapolate;
    const bool all = (compilation ? chosen.sets.secondSet : chosen.sets.firstSet) >= 4;
    const std::string title = "T~1/2~ (sec)";
    ChainPlot chains = DescribeHalfLifeAxes(chosen, compilation ? title + "  (compilation)" : title, title);
    for (int source = 0; source < 4; ++source)
        chains.quantities.push_back({names[compilation][source], [=](const Celement& nucleus) {
            NucleusValue result;
            const int code = GetIsotopeCode(nucleus);
            if (!unboundToo && (code == IsotopeCode::None || code == IsotopeCode::Unbound)) return result;
            result.value = std::min(compilation ? GetHalfLife(nucleus, source, &result.label, &result.error)
                                                : GetHalfLifeFromSource(nucleus, source, true, &result.error),
                                    StableHalfLife_s);
            if (result.value == StableHalfLife_s && code == IsotopeCode::Stable)
                result.extra = FindDatabaseHalfLife(nucleus).abundance;
            return result;
        }, all ? source == 0 : !compilation});
    return chains;
}

Plot MakeHalfLifePlot(const DataPlotChoice& chosen)
{
    // Here the second list of the dialog is no second set, but another way to choose the only one.
    DataSetChoice sets = chosen.sets;
    if (std::exchange(sets.difference, false)) sets.firstSet = sets.secondSet;
    Plot plot = MakeDataSetPlot(DescribeHalfLives(chosen), sets);
    if (auto* map = std::get_if<CellMap>(&plot.panes[0].content)) map->SetShowCellLabels(true);
    return plot;
}

Plot MakeAlphaHalfLifePlot(const DataPlotChoice& chosen)
{
    return MakeDecayModelPlot(chosen, DataKind::AlphaHalfLives, "Alpha decay half-life", CalcAlphaDecayHalfLife);
}

Plot MakeFissionHalfLifePlot(const DataPlotChoice& chosen)
{
    Plot plot = MakeDecayModelPlot(chosen, DataKind::FissionHalfLives, "Spontaneous fission half-life",
                                   CalcSpontaneousFissionHalfLife);
    constexpr int withBarrier = 5;    // the model; behind it comes "all"
    if (chosen.sets.firstSet >= withBarrier || (chosen.sets.difference && chosen.sets.secondSet == withBarrier))
        plot.lines[2] = std::string("Fission Barrier model : ") + FissionBarrierModelNames[Options().FissionBarrierMode];
    return plot;
}

Plot MakeFissionBarrierPlot(const DataPlotChoice& chosen)
{
    ChainPlot chains{.choice = chosen.choice, .range = chosen.range, .unboundToo = true, .title = "Fission barrier",
                     .valueTitle = "Fission barrier, MeV", .unit = "MeV", .margins = {.above = 5, .notNegative = true}};
    for (const std::string& name : ListDataSets(DataKind::FissionBarriers)) {
        const int model = static_cast<int>(chains.quantities.size());
        chains.quantities.push_back({name, [=](const Celement& nucleus) {
            return HasFissionBarrier(nucleus, model) ? FissionBarrierOf(nucleus, 0, -1, model) : NoValue;
        }});
    }
    Plot plot = MakeDataSetPlot(chains, chosen.sets);
    plot.lines[1] += Format(";     factor: %.3g", Options().FissionBarrierFactor);
    return plot;
}
