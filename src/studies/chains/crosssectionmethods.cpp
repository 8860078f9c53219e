#include "studies/chains/crosssectionmethods.h"

#include "nucdata/collision/csfile.h"
#include "reactions/epax.h"
#include "reactions/mechanismnames.h"
#include "reactions/modelcrosssections.h"
#include "studies/chains/fissionplots.h"

#include <utility>

namespace {

// What is as good as nothing ends a curve and makes no cell.
NucleusValue CrossSection(double value_mb, double error_mb = 0)
{
    if (!HasValue(value_mb)) return {};
    NucleusValue result(value_mb < 1e-50 ? 0 : value_mb, error_mb < 1e-50 ? 0 : error_mb);
    result.counts = result.value > 0;
    return result;
}

}  // namespace

CrossSectionMethods::CrossSectionMethods(const PlotTypeRange& range, const FissionSources* fission, bool initial,
                                         const std::string& fissionName)
{
    const int mechanism = Options().mechanism;
    const auto wanted = [&](int line) { return line >= 0 && (range.WantsAllMethods() || range.method == line); };
    firstModel = wanted(0);
    if (mechanism == Mechanism::Fragmentation) {
        for (int method = AbrasionAblationMethod; method <= EPAX_31a; ++method)
            if (wanted(method))
                quantities.push_back({CrossSectionMethodNames[method],
                                      [=, this](const Celement& nucleus) { return AskModel(nucleus, method); }});
    } else if (firstModel && fission) {
        quantities.push_back({fissionName, [=](const Celement& nucleus) {
            return CrossSection(fission->GetCrossSection(nucleus, initial));
        }});
    } else if (firstModel)
        quantities.push_back({FusionMethodName, [this](const Celement& nucleus) { return AskModel(nucleus, 0); }});

    userFile = wanted(range.userFileLine);
    if (userFile)
        quantities.push_back({"User CS file", [mechanism](const Celement& nucleus) {
            const CSfile& list = UserCrossSections();
            return CrossSection(list.GetCrossSection(nucleus, mechanism), list.GetError(nucleus, mechanism));
        }, true});

    AblationRange& run = AblationRangeSettings();
    run.promptMode = AblationRange::AskOnce;
    run.escapeRequested = false;
}

CrossSectionMethods::~CrossSectionMethods() { AblationRangeSettings().promptMode = AblationRange::Ask; }

// A run that the user refused or stopped leaves its curves without values; the formulas go on.
NucleusValue CrossSectionMethods::AskModel(const Celement& nucleus, int method)
{
    const bool needsRun = method == AbrasionAblationMethod;
    if (needsRun && runRefused) return {};
    const double value = CrossSections().CrossSectionOfNucleus(nucleus, method);
    if (!std::exchange(AblationRangeSettings().escapeRequested, false)) return CrossSection(value);
    runRefused = true;
    return {};
}

std::string CrossSectionMethods::GetMethodText() const
{
    const std::string text = "Method: " + quantities.front().name;
    const CSfile& list = UserCrossSections();
    return IsOnlyUserFile() && !list.GetFileName().empty() ? text + " - \"" + list.GetFullPath(true) + "\"" : text;
}

std::string GetFastModeText()
{
    const OptionRecord& options = Options();
    const bool fast = options.mechanism == Mechanism::Fragmentation &&
                      options.crossSectionMethod == AbrasionAblationMethod && options.AA_fast == 1;
    return fast ? " (AA fast)" : "";
}
