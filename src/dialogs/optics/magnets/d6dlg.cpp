/*
 * Edits a compensating dipole whose radius and bend angle follow from the platform inclination,
 * the two half lengths and the exit face. A change of geometry discards the last scan and marks
 * the matrix as stale. The scan tries inclinations within a range, reports the best value of a
 * chosen element of the global matrix and plots the result. The user can calculate the matrix or
 * run a scan to clear the mark; otherwise MayAccept offers to recalculate before the dialog
 * closes.
 */
#include "dialogs/optics/magnets/d6dlg.h"

#include "beamline/blocks/block_d.h"
#include "beamline/optics/lineoptics.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "transport/captions.h"

#include <QtWidgets>

TD6Dlg::TD6Dlg(Host host, BLOCK_D6& block)
    : TBrhoDlg(host, block, HasRemoteSwitch), magnet(block), range_deg{block.minAngle_deg, block.maxAngle_deg}
{
    // The optics and an ordered range are prepared before any control reads them.
    RecalculateOptics();
    StoreRange();
    Arrange(
        {{Rows({{FieldBox()}, {BendBox()}, {Rows(CommonRows())}}),
          Rows({{GeometryBox()},
                {CompensationBox()},
                {Label(Reminder, "Do not forget to recalculate the Optical matrix\nif you changed cell contents!")}})}},
        WithHelp);
    OnHelpPage("3_4/kova34_CompensatingDipole.pdf");
    Start();
}

QWidget* TD6Dlg::GeometryBox()
{
    const auto geometry = [this](Live value) { return value.Then([this] { FollowGeometry(); }); };
    // The test looks at the current other half, so one of them may be zero: 0 with 0.5 m passes, 0
    // with 0.001 m does not, as the sum must reach 0.002 m.
    const auto leg = [&](int id, double& length_m, const double& other_m) {
        return LiveCell(id, "0-9.+ ", "%.4f", geometry(length_m),
                        [&other_m](double value_m) { return value_m + other_m >= 2 * SmallestRadius_m; });
    };
    return Group(
        "Geometry",
        {{"Platform inclination angle", LiveCell(Inclination, Signed, "%.4f", geometry(magnet.inclination_deg)), "deg"},
         {"L1  (1st half length)", leg(L1, magnet.L1_m, magnet.L2_m), "m"},
         {"L2  (2nd half length)*", leg(L2, magnet.L2_m, magnet.L1_m), "m"},
         {"Exit face shape of magnet",
          InLine(LiveChoice(Rectangular, {"Rectangular", "Circular"}, geometry(magnet.faceShape)))},
         {"*  L2 = Radius in the case of circular exit shape"}});
}

QWidget* TD6Dlg::CompensationBox()
{
    // The names must keep the order of CompensatedElements, because the chosen place is used as an
    // index there and in the scan.
    const QList<Row> choice =
        LiveChoice(FirstParameter, {"X / X", "X / T", "X / D", "T / D", "Y / Y", "Y / P", "Y / D", "P / D"},
                   magnet.paramToMinimize);
    const auto element = [&](int i) { return choice[i] + Row{Label(FirstElement + i), CompensatedElements[i].unit}; };
    QList<Row> elements;
    // The eight elements stand in two columns, with 0 to 3 on the left and 4 to 7 on the right.
    for (int i = 0; i < 4; ++i) elements << element(i) + Row{"    "} + element(i + 4);
    const auto limit = [this](int i) {
        return LiveCell(MinAngle + i, Signed, "%.4f", Live(range_deg[i]).Then([this] { StoreRange(), scan.reset(); }));
    };
    return Group(
        "Compensation property",
        {{"Block to match\nglobal matrix values", TargetBlockList(MatchBlock, magnet, [this] { scan.reset(); })},
         {"select parameter for search abs.minimum"},
         {Rows(elements)},
         {"Minimum angle", limit(0), "deg"},
         {"Maximum angle", limit(1), "deg"},
         {ActionButton(FindMinimum, "Find minimum", "plot", [this] { CmScanInclination(); })},
         {Label(ScanResult)}});
}

// The rigidity stays, whichever row is selected: a magnet that bends by another angle still has to bend the same ions.
void TD6Dlg::FollowGeometry()
{
    // The dependent values are renewed first; the scan and the matrix belonged to the old
    // geometry.
    magnet.UpdateGeometry();
    scan.reset();
    matrixStale = true;
}

void TD6Dlg::StoreRange()
{
    // The limits may be typed in either order: 20 and -10 are stored as -10 to 20. Equal ones are
    // widened, 5 and 5 to 5 to 6, so the range is never empty, while the cells keep what was
    // typed.
    std::tie(magnet.minAngle_deg, magnet.maxAngle_deg) = std::minmax(range_deg[0], range_deg[1]);
    if (magnet.minAngle_deg == magnet.maxAngle_deg) magnet.maxAngle_deg += 1;
}

void TD6Dlg::UpdateControls()
{
    TBrhoDlg::UpdateControls();
    // The base class has just refreshed the controls, and this replaces its radius text. A radius
    // beyond 10000 m, of either sign, is practically a straight path and reads "inf".
    SetText(Radius, std::abs(magnet.radius_m) > 10000 ? "inf" : NumberText("%.2f", magnet.radius_m));
    SetNumber(Angle, "%.4f", magnet.angle_deg);
    // The elements shown are those of the line up to the block to match, not of this magnet alone.
    const OPTICAL_MATRIX line = GetCumulativeMatrix(&GetTargetBlock(magnet));
    for (int i = 0; i < 8; ++i)
        SetText(FirstElement + i, Format("%.2f", line(CompensatedElements[i].row, CompensatedElements[i].column)));
    const int chosen = magnet.paramToMinimize;
    // A scan holds the best value for each element, so choosing another parameter shows its result
    // without a new scan.
    SetText(ScanResult, !scan ? ""
                              : Format("AbsMinimum->  \"%s\"=%.1f  at  Angle=%.2f", CompensatedElements[chosen].name,
                                       scan->elements[chosen].bestValue, scan->elements[chosen].bestAngle_deg));
    Show(Reminder, matrixStale);
}

bool TD6Dlg::CmOpticalMatrix()
{
    if (!TBrhoDlg::CmOpticalMatrix()) return false;
    // A matrix edited by hand need not fit the geometry, so the reminder appears.
    matrixStale = true;
    RecalculateOptics();
    return true;
}

bool TD6Dlg::CmMatrixCalculations()
{
    if (!TBrhoDlg::CmMatrixCalculations()) return false;
    // The base class has confirmed a new matrix, which makes the old scan obsolete. The optics of
    // the line are recalculated last, with that matrix.
    scan.reset();
    matrixStale = false;
    RecalculateOptics();
    return true;
}

void TD6Dlg::CmScanInclination()
{
    const BLOCK& match = GetTargetBlock(magnet);
    // If the scan gives nothing, the result stays empty and the mark on the matrix is left alone.
    if (!CheckCells() || !(scan = ScanInclination(magnet, match))) return;
    matrixStale = false;
    Plot plot = MakeInclinationPlot(*scan, magnet, match);
    plot.lines[1] = GetSettingsCaption(CaptionLine::SetUp, true);
    plot.lines[2] = GetSettingsCaption(CaptionLine::Acceptance, true);
    ShowPlot(Here(), std::move(plot));
}

bool TD6Dlg::MayAccept()
{
    // The limits themselves are allowed: with -10 to 20, an inclination of 20 passes and 20.5
    // keeps the dialog open. This comes first, so no matrix is calculated for a refused angle.
    if (magnet.inclination_deg < magnet.minAngle_deg || magnet.inclination_deg > magnet.maxAngle_deg) {
        user.Show(Box::Error, "The Platform inclination angle is out of range!", "Error");
        return false;
    }
    if (matrixStale) {
        if (!AskRecalculate()) return false;
        // The matrix of the magnet must be new before the optics of the line are built from it.
        magnet.UpdateMatrix();
        RecalculateOptics();
    }
    return TBrhoDlg::MayAccept();
}
