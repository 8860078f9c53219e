#include "beamline/scans/solenoidscan.h"

#include "beamline/blocks/block_sol.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"
#include "platform/text.h"

#include <algorithm>

namespace
{
constexpr char Letters[] = "XTYP";
constexpr int MatrixGroup = 2;

struct Pane {
    PanePlace place;
    std::string axis;
    std::vector<int> quantities;    // within their group
    std::vector<Curve> curves = {};
};

// Quantities of one unit share a pane.
std::vector<Pane> ChoosePanes(int group, int tuned)
{
    if (group == MatrixGroup)
        return {{{0, 1000, 500, 500}, "X/X", {0, 5, 10, 15}},
                {{0, 500, 500, 0}, "X/T [mm/mrad]", {1, 3, 9, 14}},
                {{500, 1000, 1000, 500}, "T/X [mrad/mm]", {4, 6, 11, 12}},
                {{500, 500, 1000, 0}, "X/Y", {2, 7, 8, 13}}};
    return {{{0, 1000, 500, 500}, "mm", {0, 2, 4}},
            {{100, 500, 900, 0}, tuned % 2 ? "mrad" : "mm", {tuned}},
            {{500, 1000, 1000, 500}, "mrad", {1, 3, 5}}};
}

std::string PrintBeam(const BEAM& beam)
{
    std::string text;
    for (int i = 0; i < 4; ++i) text += (i ? "," : "") + NumberText("%.2f", beam[i]);
    return text;
}

void WriteLines(Plot& plot, const BLOCK_Sol& block, int group, double energy_MeVu, const BLOCK& tuningBlock)
{
    constexpr const char* groups[] = {"Beam Sigma", "Matrix Rays", "Matrix coefficients"};
    const o_solenoid& coil = block.solenoid;
    const TravellingIon ion = block.SettingIon();
    plot.lines[0] = Format("Tuning Parameter is  <%s>: \"%s\";       Tuning is after the \"%s\" block", groups[group],
                           GetSolenoidQuantityName(block.tuningParameter).c_str(), tuningBlock.GetName().c_str());
    plot.lines[1] = Format("%s   (E=%.2f MeV/u or Ptrans=%.3f GeV/c)    Emittance:", ion.GetName(11).c_str(),
                           energy_MeVu, 0.001 * MomentumFromEnergy(ion, energy_MeVu) / ion.charge) +
                    PrintBeam(block.incomingSigmas) + "    Init.Ray:" + PrintBeam(block.incomingRay);
    plot.lines[2] = Format("SOLENOID: L1=%.3fm L2=%.3fm Coil=%.3fm Eff.R=%.2fm B0=%.3fT  EdgeCorrect=\"%s\"  "
                           "Direction=\"%c\"     GlobalMatrix=\"%s\"",
                           coil.firstHalf, coil.secondHalf, coil.coilLength, coil.effectiveRadius, coil.maxField,
                           block.softCorrections ? "Yes" : "No", block.direction > 0 ? '+' : '-',
                           block.useGlobalMatrix ? "Yes" : "No");
}
}    // namespace

std::string GetSolenoidQuantityName(int parameter)
{
    constexpr const char* coordinates[] = {"X", "T (X')", "Y", "P (Y')", "R (X&Y)", "A (P&T)"};
    const int element = parameter - 12;
    if (element >= 0) return Format("%02d. matrix: %c/%c", parameter + 1, Letters[element / 4], Letters[element % 4]);
    return Format("%02d. beam %s: %s", parameter + 1, parameter < 6 ? "sigma" : "ray", coordinates[parameter % 6]);
}

Plot MakeSolenoidPlot(BLOCK_Sol& block, double energy_MeVu, BLOCK& tuningBlock)
{
    int group, tuned;
    block.SplitSelection(group, tuned);
    std::vector<Pane> panes = ChoosePanes(group, tuned);
    for (Pane& pane : panes)
        for (const int q : pane.quantities)
            pane.curves.emplace_back(group == MatrixGroup ? Format("matr \"%c/%c\"    ", Letters[q / 4], Letters[q % 4])
                                                          : GetSolenoidQuantityName(6 * group + q));

    const o_solenoid own = block.solenoid;
    const double lowest_T = 0.2 * std::max(own.maxField, 0.5);
    const double highest_T = std::max(4 * std::min(own.maxField, 1.25), 2 * lowest_T);
    for (const double field_T : LinearGrid(lowest_T, highest_T, 256)) {
        block.solenoid.maxField = field_T;
        block.CalcIonMatrix(SettingFragment(), energy_MeVu, false, &tuningBlock);
        for (Pane& pane : panes)
            for (size_t k = 0; k < pane.curves.size(); ++k) {
                const int q = pane.quantities[k];
                // Many elements are equal by symmetry; a little offset keeps their curves apart.
                pane.curves[k].Add(field_T,
                                   group == MatrixGroup ? block.tuningMatrix(q / 4, q % 4) + 0.001 * k
                                                        : (group == 0 ? block.outgoingSigmas : block.outgoingRay)[q]);
            }
    }
    block.solenoid = own;

    Plot plot{PlotKind::Curves, "Solenoid block tuning"};
    WriteLines(plot, block, group, energy_MeVu, tuningBlock);
    for (Pane& one : panes) {
        const auto [low, high] = GetYRange(one.curves);
        const double margin = std::max(0.05 * (high - low), 0.1);
        TMyPlot& pane = plot.AddPane(one.place);
        pane.title = one.curves.size() == 1 ? one.curves[0].legend : one.axis;
        pane.SetupAxes({"B_field max (T)", {0.99 * lowest_T, 1.01 * highest_T}},
                       {one.axis, {low > 0 ? std::max(low - margin, 0.0) : low - margin, high + margin}});
        pane.SetCurves(std::move(one.curves));
        pane.SetXMarker(1e-5, own.maxField);
        pane.SetYMarker(1e-5, 0);
    }
    return plot;
}
