#include "utilities/twinsol/twinsolscan.h"

#include "platform/remainingtime.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plotdata/grid.h"
#include "utilities/panes.h"
#include "utilities/twinsol/twinsolcalc.h"

namespace {

enum Parameter { Field, Current, CoilLength, Radius, FirstPart, SecondPart, Energy };
constexpr int FirstTraced = 12, FirstElement = 18, FirstField = 34, Intervals = 128;
constexpr char AxisLetters[] = "XTYP";

bool NeedsTrace(int quantity) { return quantity >= FirstField || (quantity >= FirstTraced && quantity < FirstElement); }

// One parameter of a system, with the values that it takes.
struct Varied {
    Varied(G_twinsol& system, int item) : value(&system.ion.energy_MeVu)
    {
        int before = item / 6;
        for (o_solenoid& s : system.solenoids)
            if (s.enabled && before-- == 0) solenoid = &s;
        if (solenoid) {
            double* const values[] = {&solenoid->maxField,        &solenoid->current,   &solenoid->coilLength,
                                      &solenoid->effectiveRadius, &solenoid->firstHalf, &solenoid->secondHalf};
            kind = Parameter(item % 6);
            value = values[kind];
            cell = solenoid->GetCellLength();
        }
        range = {0.2 * *value, 4 * *value};
        if (kind == CoilLength) range = {0.001, std::min(solenoid->firstHalf, solenoid->secondHalf) - 0.001};
        if (kind == FirstPart || kind == SecondPart)
            range = {solenoid->coilLength / 2 + 0.01, cell - solenoid->coilLength - 0.1};
    }

    void Set(double x) const
    {
        *value = x;
        if (kind == Field) solenoid->fieldMode = o_solenoid::FieldGiven;
        if (kind == Current) solenoid->fieldMode = o_solenoid::CurrentGiven;
        if (kind == FirstPart) solenoid->secondHalf = cell - x;
        if (kind == SecondPart) solenoid->firstHalf = cell - x;
    }

    Parameter kind = Energy;
    o_solenoid* solenoid = nullptr;
    double* value;
    double cell = 0;
    ValueRange range;
};

struct ScanPane {
    PanePlace place;
    std::string yTitle;
    std::vector<int> quantities;
    std::vector<Curve> curves = {};
};

// The group of the chosen quantity.
std::vector<ScanPane> ChoosePanes(int quantity)
{
    if (quantity >= FirstField) return {{{}, "Field [T]", {FirstField, FirstField + 1}}};
    if (quantity >= FirstElement) {
        const auto elements = [](std::initializer_list<std::string_view> names) {
            constexpr std::string_view letters = AxisLetters;
            std::vector<int> list;
            for (auto name : names)
                list.push_back(FirstElement + int(4 * letters.find(name[0]) + letters.find(name[1])));
            return list;
        };
        return {{{0, 1000, 500, 500}, "X/X", elements({"XX", "TT", "YY", "PP"})},
                {{0, 500, 500, 0}, "X/T [mm/mrad]", elements({"XT", "XP", "YT", "YP"})},
                {{500, 1000, 1000, 500}, "T/X [mrad/mm]", elements({"TX", "TY", "PY", "PX"})},
                {{500, 500, 1000, 0}, "X/Y", elements({"XY", "TP", "YX", "PT"})}};
    }
    const int x = quantity - quantity % 6;
    return {{{0, 1000, 500, 500}, "mm", {x, x + 2, x + 4}},
            {{100, 500, 900, 0}, quantity % 2 ? "mrad" : "mm", {quantity}},
            {{500, 1000, 1000, 500}, "mrad", {x + 1, x + 3, x + 5}}};
}

}    // namespace

std::vector<std::string> ListScanParameters(const G_twinsol& system)
{
    std::vector<std::string> items;
    for (int i = 0; i < 3; ++i)
        for (const char* name :
             {"B_field Max", "I (Current)", "Coil Length", "Effective Radius", "1-st part", "2-nd part"})
            if (system.solenoids[i].enabled) items.push_back(GetSolenoidItem(i, name));
    items.push_back("Fragment energy (MeV/u)");
    return items;
}

std::vector<std::string> ListScanQuantities()
{
    std::vector<std::string> items;
    const auto add = [&](const std::string& text) { items.push_back(Format("%02zu. ", items.size() + 1) + text); };
    for (const char* set : {"beam sigma", "beam ray", "ray trace"})
        for (const char* name : {"X", "T (X')", "Y", "P (Y')", "R (X&Y)", "A (P&T)"}) add(Format("%s: %s", set, name));
    for (int i = 0; i < 16; ++i) add(Format("matrix: %c/%c", AxisLetters[i / 4], AxisLetters[i % 4]));
    add("Field: BR");
    add("Field: BZ");
    return items;
}

std::string FindScanObstacle(const G_twinsol& system, const TwinsolScan& scan)
{
    G_twinsol copy = system;
    const ValueRange range = Varied(copy, scan.parameter).range;
    copy.UpdateOffsets();
    if (NeedsTrace(scan.quantity) && ListPositions(copy)[scan.position].z_m > system.maxDistance + SamePlace_m)
        return "The position lies beyond the distance to plot rays.";
    if (range.high > range.low) return FindTwinsolObstacle(system);
    return Format("\"%s\" would run from %.4g to %.4g:\nthere is no room to vary it.",
                  ListScanParameters(system)[scan.parameter].c_str(), range.low, range.high);
}

std::optional<Plot> ScanParameter(G_twinsol system, const TwinsolScan& scan, RunMonitor& monitor)
{
    system.UpdateOffsets();
    const TwinsolPosition position = ListPositions(system)[scan.position];
    const std::string parameter = ListScanParameters(system)[scan.parameter];
    const Varied varied(system, scan.parameter);
    const double present = *varied.value;
    const char* const units[] = {" (T)", " (A)", " (m)", " (m)", " (m)", " (m)", ""};    // the energy names its own
    const std::string xTitle = parameter + units[varied.kind];
    const bool ofFields = scan.quantity >= FirstField, ofMatrix = !ofFields && scan.quantity >= FirstElement;

    const std::vector<std::string> names = ListScanQuantities();
    std::vector<ScanPane> panes = ChoosePanes(scan.quantity);
    for (ScanPane& pane : panes)
        for (const int q : pane.quantities)
            pane.curves.emplace_back(ofMatrix ? "matr \"" + names[q].substr(names[q].size() - 3) + "\"    " : names[q]);

    RemainingTime progress(&monitor, Intervals + 1);
    int done = 0;
    for (const double x : LinearGrid(varied.range.low, varied.range.high, Intervals)) {
        if (!progress.GoOn(done++)) return {};
        varied.Set(x);
        system.UpdateOffsets();
        const OPTICAL_MATRIX& matrix = system.CalcMatrixAt(position.z_m);
        const TwinsolResults results = NeedsTrace(scan.quantity) ? CalculateSystem(system) : TwinsolResults();
        const auto read = [&](int q, size_t place) {
            // Equal elements are moved apart, so that all of them show.
            if (ofMatrix) return matrix((q - FirstElement) / 4, (q - FirstElement) % 4) + 0.001 * double(place);
            if (q < FirstTraced) return TransportByMatrix(system, TwinsolResults::Set(q / 6), position.z_m)[q % 6];
            return results.ValueAt(!ofFields ? results.sets[q / 6][q % 6] : q == FirstField ? results.Br : results.Bz,
                                   position.z_m);
        };
        for (ScanPane& pane : panes)
            for (size_t j = 0; j < pane.curves.size(); ++j) pane.curves[j].Add(x, read(pane.quantities[j], j));
    }

    Plot plot{PlotKind::Curves, "TwinSol Utility"};
    for (ScanPane& given : panes) {
        const ValueRange values = GetYRange(given.curves);
        ValueRange y = Widen(values, 0.05, 0.1);
        if (values.low > 0) y.low = std::max(y.low, 0.0);
        TMyPlot& pane = plot.AddPane(given.place);
        pane.title = given.curves.size() == 1 ? given.curves[0].legend : given.yTitle;
        pane.SetupAxes({xTitle, {0.99 * varied.range.low, 1.01 * varied.range.high}}, {given.yTitle, y});
        pane.SetCurves(std::move(given.curves));
        pane.SetXMarker(1e-5, present);
        pane.SetYMarker(1e-5, 0);
    }
    constexpr const char* groups[] = {"Beam Sigma", "Matrix Rays", "Trace rays", "Matrix coefficients",
                                      "Magentic fileds"};
    plot.lines[0] = Format("%s     from      \"%s\"",
                           groups[ofFields   ? 4
                                  : ofMatrix ? 3
                                             : scan.quantity / 6],
                           parameter.c_str());
    plot.lines[1] = Format("%s ;      Z = %.3f m", position.name.c_str(), position.z_m);
    if (position.ofCoil && (varied.kind == CoilLength || varied.kind == FirstPart || varied.kind == SecondPart))
        plot.lines[2] = "Attention!!!    x1L, x1R, xC, x2L, x2R  on these plots are not equal to shown Z!";
    plot.maximised = !ofFields;
    return plot;
}
