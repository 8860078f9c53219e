#include "studies/identification/detectortable.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/plotblocks.h"
#include "nucdata/proj.h"
#include "platform/options.h"
#include "platform/text.h"

using enum IdentQuantity;

const IdentPlotKind IdentPlotKinds[IdentPlotCount] = {
    {"dE-TOF", TOF, dE}, {"TKE-TOF", TOF, TKE}, {"dE-TKE", TKE, dE}, {"dE-dE2", dE, dE2},
    {"dE-X", X, dE}, {"dE-Y", Y, dE}, {"TKE-X", X, TKE}, {"TKE-Y", Y, TKE},
    {"TOF-X", TOF, X}, {"TOF-Y", TOF, Y}, {"X-Y", X, Y}, {"X-X2", X, X2},
    {"Z-A/Q", AoverQ, Z}, {"Z vs A-2Q", Aminus2Q, Z}, {"Z vs A-3Q", Aminus3Q, Z}, {"Range-X", X, Range}};

const IdentQuantityRule& RuleOf(IdentQuantity quantity)
{
    using T = DetectorTable;
    using Of = AxisCalibration::Of;
    static constexpr char FromAll[] = "constructed from TOF, TKE and dE1 measurements";
    static const IdentQuantityRule rules[] = {
        {"Total energy (MeV) /before %s/", "1st TKE detector: %s", &T::tke, nullptr, Of::TotalEnergy, true},
        {"Energy loss (MeV) /%s/", "dE: %s - %s", &T::dE, nullptr, Of::Energy, true},
        {"Energy loss (MeV) /%s/", "dE2: %s - %s", &T::dE2, nullptr, Of::Energy, true},
        {"Time of flight (ns)", "Start: %s;  Stop: %s;  ACQ_start: %s", &T::tofStop, nullptr, Of::Time, true},
        {"X-position (mm)", "X-detector: %s", &T::x, nullptr, Of::X, false},
        {"X2-position (mm)", "X2-detector: %s", &T::x2, nullptr, Of::X, false},
        {"Y-position (mm)", "Y-detector: %s", &T::y, nullptr, Of::Y, false},
        {"Z", " ", &T::tofStop, &T::dE, {}, true},
        {"A/Q", "constructed from TOF and dE1 measurements", &T::tofStop, nullptr, {}, true},
        {"A-2Q", FromAll, &T::tofStop, &T::tke, {}, false},
        {"A-3Q", FromAll, &T::tofStop, &T::tke, {}, false},
        {"Range (%s) [%s]", "Range-detector: %s", &T::tke, nullptr, {}, true}};
    return rules[int(quantity)];
}

const Compound& MaterialOf(const BLOCK* detector) { return static_cast<const BLOCK_Compound*>(detector)->material; }

DetectorTable DetectorTable::FromOptions(int plotKind)
{
    const IdentPlotKind& kind = IdentPlotKinds[plotKind];
    const auto find = [](const std::string& label, bool detectorsOnly) -> BLOCK* {
        for (BLOCK* b = Blocks().First(); b; b = b->GetNextActive()) {
            const bool serves = detectorsOnly ? b->GetKind() == BlockKind::Material
                                              : b->IsMaterialBlock() && b->GetKind() != BlockKind::Stripper;
            if (b->IsFaradayCup() || (serves && b->GetShortLabel() == label)) return b;
        }
        return nullptr;
    };
    const PlotSettings& chosen = Settings().plots;
    const bool byRf = chosen.acquisitionStart == 1;    // which tells when the beam hits the target
    return {kind.title, kind.x, kind.y,
            find(chosen.dE, true), find(chosen.dE2, true), find(chosen.tke, true),
            find(chosen.x, true), find(chosen.x2, true), find(chosen.y, true),
            byRf ? &Blocks().Target() : find(chosen.tofStart, false), find(chosen.tofStop, false)};
}

bool DetectorTable::UsesEnergyLoss() const
{
    return UsesQuantity(IdentQuantity::dE) || UsesQuantity(Z) || UsesQuantity(AoverQ);
}

bool DetectorTable::UsesTimeOfFlight() const
{
    return RuleOf(xQuantity).detector == &DetectorTable::tofStop ||
           RuleOf(yQuantity).detector == &DetectorTable::tofStop;
}

const char* DetectorTable::FindFault() const
{
    if (!tofStart || !tofStop) return "TOF settings";
    if (!y && UsesQuantity(Y)) return "Y-detector";
    if (!x2 && UsesQuantity(X2)) return "X2-detector";
    if (!x && UsesQuantity(X)) return "X-detector";
    for (IdentQuantity quantity : {TKE, Aminus2Q, Aminus3Q, Range})
        if (!tke && UsesQuantity(quantity)) return "TKE(Range)-detector";
    if (!dE2 && UsesQuantity(IdentQuantity::dE2)) return "dE2-detector";
    if (!dE && UsesEnergyLoss()) return "dE-detector";
    if (UsesTimeOfFlight() && !(GetPathLengthBetween(tofStart, tofStop) > 0))
        return "The Path is equal to 0\n (for TOF)! Check for Faraday Cup";
    return nullptr;
}

std::string DetectorTable::GiveThickness() const
{
    std::string changed;
    for (BLOCK* detector : {UsesEnergyLoss() ? dE : nullptr, UsesQuantity(IdentQuantity::dE2) ? dE2 : nullptr}) {
        if (!detector || MaterialOf(detector).GetEntry3() > 0) continue;
        static_cast<BLOCK_Compound*>(detector)->material.SetThickness(100, ThicknessUnit::Micron);
        changed += (changed.empty() ? "" : ", ") + detector->GetName();
    }
    return changed;
}

ValueRange FoldRange(const RfFolding& folding, ValueRange times)
{
    if (folding.period_ns == 0 || times.IsEmpty()) return times;
    const double low = folding.Fold(times.low, 0);
    if (low + times.high - times.low >= folding.period_ns) return {0, folding.periods * folding.period_ns};
    return {low, folding.Fold(times.high, folding.periods - 1)};
}

RfFolding DetectorTable::GetFolding() const
{
    return xQuantity == TOF && Settings().plots.acquisitionStart == 1 ? RfFolding::OfBeam() : RfFolding();
}

BLOCK* DetectorTable::GetAxisBlock(IdentQuantity quantity) const
{
    const IdentQuantityRule& rule = RuleOf(quantity);
    return rule.secondDetector ? LaterOfTwoBlocks(this->*rule.detector, this->*rule.secondDetector)
                               : this->*rule.detector;
}

BLOCK* DetectorTable::GetYieldGate() const
{
    return GetYieldGateBlock(LaterOfTwoBlocks(GetAxisBlock(xQuantity), GetAxisBlock(yQuantity)));
}

BLOCK* DetectorTable::GetPlotBlock() const
{
    BLOCK* const gate = GetYieldGate();
    return gate ? gate : LaterOfTwoBlocks(GetAxisBlock(xQuantity), GetAxisBlock(yQuantity));
}

std::string GetAxisTitle(const DetectorTable& table, IdentQuantity quantity)
{
    const BLOCK* const detector = table.GetAxisBlock(quantity);
    const char *const title = RuleOf(quantity).title, *const name = detector->GetName().c_str();
    return quantity == Range ? Format(title, MaterialOf(detector).GetUnitName(1).c_str(), name) : Format(title, name);
}

std::string GetInformationText(const DetectorTable& table)
{
    const auto of = [&](IdentQuantity quantity) {
        const BLOCK* const detector = table.GetAxisBlock(quantity);
        const char *const text = RuleOf(quantity).information, *const name = detector->GetName().c_str();
        if (quantity != TOF) return Format(text, name, MaterialOf(detector).GetTitle(3).c_str());
        return Format(text, table.tofStart->GetName().c_str(), name,
                      Settings().plots.acquisitionStart == 1 ? "RF      " : "Detector");
    };
    const std::string first = of(table.xQuantity);
    return first + (first.starts_with(' ') ? "" : " ** ") + of(table.yQuantity);
}
