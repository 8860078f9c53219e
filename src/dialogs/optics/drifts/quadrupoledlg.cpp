/*
 * Shared behaviour of dialogs that edit lengths, fields, a fixed rigidity and fit bounds of a
 * drift block. Cells write straight into the block, and those on which the matrix rests also pass
 * through CellChanged, which marks the matrix as out of date and lets the block update its length.
 * UpdateControls turns that mark, the link to a COSY file and the fit switches into visible and
 * enabled controls. The mark is cleared by calculating the matrix, and MayAccept asks about it
 * when it is still set at the end. Derived classes supply the fields, the matrix calculation and
 * the scaling.
 */
#include "dialogs/optics/drifts/quadrupoledlg.h"

#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/drifts/quadefflen.h"
#include "nucdata/element.h"
#include "platform/text.h"
#include "ui/windowtools.h"

#include <QtWidgets>

TQuadrupoleDlg::TQuadrupoleDlg(Host host, BLOCK_Drift& block, const Wording& wording, Live fixed, double present)
    : TOpticBlockDlg(host, block, wording.title), drift(block), wording(wording), fixed(fixed), present(present)
{
}

void TQuadrupoleDlg::ArrangeWith(QWidget* fields, QWidget* fitting)
{
    const Live length([this] { return drift.GetLength(true); },
                      [this](double value_m) { drift.SetLength(value_m, true); });
    // Only a confirmed length dialog counts as a change. Cancelling it leaves the mark on the
    // matrix as it was.
    QWidget* const lengths = Group(
        "Length", {{"Block length", ElementCell(Length, "0-9.", length), "m"},
                   {ActionButton(LengthMode, "", "", [this] { if (TQuadEffLen(Here(), drift).exec()) CellChanged(); }),
                    ElementCell(EffectiveLength, Positive, drift.effectiveLength_m), "m"}});
    QWidget* const matrix = Group(
        "Optical matrix",
        {{LiveBox(SecondOrder, "Calculate 2nd order matrix elements",
                  Live(drift.includeSecondOrder).Then([this] { cellsChanged = true; }))},
         {LiveBox(AllowRemote, "Allow remote matrices recalculation", drift.remotePermission)},
         {ActionButton(Calculate, "Calculate Optical matrix", "calculator", [this] { CmCalculateMatrix(); }),
          ActionButton(EditMatrix, "Edit optical matrix", "matrix", [this] { CmOpticalMatrix(); })}});
    Label(Reminder, "Do not forget to recalculate the Optical matrix if you changed cell contents in the Manual mode!");
    KeepPlaceWhenHidden(Control(Reminder));

    Arrange(
        {{Rows({{lengths}, {fields}, {matrix}}),
          Rows({{RigidityBox()},
                {Group(wording.changeTitle, LiveChoice(NoAction, {"no actions", wording.keepMatrix, wording.keepField},
                                                       drift.automatic))}})},
         {fitting},
         {Label(LinkNotice,
                "Matrix of this block is linked to a COSY file.\nIn order to calculate the matrix here "
                "you should break the link in the \"Edit optical matrix\" dialog")},
         {Control(Reminder)}});
}

QWidget* TQuadrupoleDlg::RigidityBox()
{
    QWidget* const box = Group(
        "Rigidity", {{"Setting fragment", Label(Fragment)},
                     {wording.presentLabel, Label(PresentRigidity), wording.unit},
                     {wording.fixedLabel, ElementCell(FixedRigidity, "0-9.", fixed, IsPositive), wording.unit},
                     {ActionButton(FixRigidity, "Fix current value", "", [this] { CmFixRigidity(false); })},
                     {ActionButton(Rescale, wording.rescale, "tune", [this] { CmFixRigidity(true); })}});
    SetText(Fragment, drift.SettingIon().GetName(1));
    SetNumber(PresentRigidity, "%.5f", present);
    // Both buttons take the present rigidity as the new fixed one, so they need a positive value.
    for (const int id : {FixRigidity, Rescale}) Enable(id, present > 0);
    return box;
}

QLineEdit* TQuadrupoleDlg::ElementCell(int id, const char* characters, Live value, Test possible)
{
    // The value is stored first and CellChanged runs after it, so the length update already sees
    // the new entry.
    return LiveCell(id, characters, "%.5f", value.Then([this] { CellChanged(); }), std::move(possible));
}

Row TQuadrupoleDlg::FitRow(int first, FieldFitSettings& settings, const char* use, const char* bounds)
{
    // The cells keep references into this element. A deque leaves them valid when another row is
    // appended, which a vector would not.
    Fit& fit = fits.emplace_back(Fit{first, settings, {settings.lower, settings.upper}});
    const auto bound = [&](int i) {
        return LiveCell(first + 2 + i, "0-9.+-", "%.5f", Live(fit.bounds[i]).Then([&fit] {
            // The bounds may be typed in either order: 5 and -3 give lower -3 and upper 5, while
            // the cells go on showing 5 and -3.
            std::tie(fit.settings.lower, fit.settings.upper) = std::minmax(fit.bounds[0], fit.bounds[1]);
        }));
    };
    return {LiveBox(first, use, settings.use), LiveBox(first + 1, bounds, settings.gate), bound(0), bound(1)};
}

void TQuadrupoleDlg::CellChanged()
{
    cellsChanged = true;
    drift.UpdateLengthFromType();
}

void TQuadrupoleDlg::UpdateControls()
{
    const bool linked = !drift.GetCosyFileName().empty();
    // Keeping the field means a new matrix for each rigidity, which a linked block takes from its
    // file instead, so that choice falls back to no action.
    if (linked && drift.automatic == AutoUpdate::KeepField) drift.automatic = AutoUpdate::Nothing;
    Show(Reminder, !linked && cellsChanged);
    Show(LinkNotice, linked);
    // Until the first calculation in this dialog the button is available even with no cell
    // changed.
    Enable(Calculate, !linked && (cellsChanged || !calculated));
    for (const int id : {SecondOrder, AllowRemote, KeepField}) Enable(id, !linked);
    // Each switch opens the next controls: the bounds can be edited only when both the fit and its
    // bounds are in use.
    for (const Fit& fit : fits) {
        Enable(fit.first, !linked);
        Enable(fit.first + 1, !linked && fit.settings.use);
        for (const int bound : {2, 3}) Enable(fit.first + bound, !linked && fit.settings.use && fit.settings.gate);
    }
    const auto mode = drift.effectiveLengthMode;
    // The coefficient appears only in the calculated mode; 1.1 adds " [c=1.10]" to the name of the
    // mode.
    SetText(LengthMode,
            Format(wording.lengthMode, wording.modeNames[int(mode)]) +
                (mode == ::EffectiveLength::Calculated ? Format(" [c=%.2f]", drift.effectiveLengthCoef) : ""));
    SetReadOnly(EffectiveLength, mode != ::EffectiveLength::Manual);
}

void TQuadrupoleDlg::CmFixRigidity(bool scaleFields)
{
    if (scaleFields && !CheckCells()) return;
    // Scaling comes before the fixed value is replaced, or the factor would be 1. Going from 2.0
    // to 2.4 multiplies the fields by 1.2.
    if (scaleFields) ScaleFields(present / fixed.get());
    // Entering the rigidity runs CellChanged like typing does, so the earlier state of the mark is
    // kept and put back.
    const bool changed = cellsChanged;
    EnterValue(FixedRigidity, present);
    cellsChanged = changed;
    RigidityFixed();
}

void TQuadrupoleDlg::CmCalculateMatrix()
{
    if (!CheckCells()) return;
    drift.UpdateLengthFromType();
    CalculateMatrix();
    // UpdateControls reads both flags, so they are set before the refresh and before the matrix is
    // shown.
    cellsChanged = false;
    calculated = true;
    Refresh();
    CmOpticalMatrix();
}

bool TQuadrupoleDlg::CmOpticalMatrix()
{
    const bool confirmed = TOpticBlockDlg::CmOpticalMatrix();
    // Once a matrix has been confirmed the flag stays set, even if the matrix dialog is later
    // opened and cancelled. The note in reject depends on it.
    matrixChanged |= confirmed;
    return confirmed;
}

bool TQuadrupoleDlg::MayAccept()
{
    // A linked block passes without a question, because its matrix is not calculated here.
    if (!cellsChanged || !drift.GetCosyFileName().empty()) return true;
    if (!AskRecalculate()) return false;
    CmCalculateMatrix();
    return true;
}

void TQuadrupoleDlg::reject()
{
    TOpticBlockDlg::reject();
    if (matrixChanged)
        user.Show(Box::Note,
                  "Some dialog cells has been edited, the Matrix has been recalculated.\n"
                  "But you cancelled, the new values were not saved!",
                  "Check the matrix!");
}
