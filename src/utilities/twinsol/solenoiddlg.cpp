/*
 * Edits one solenoid through a working copy. Handlers of the cells write into the copy, let it
 * recompute itself and then show the derived one of field and current together with the labels.
 * The electrode dialog and the matrix and scheme windows work on the same copy, so what they use
 * or change is the state on the screen, and the solenoid handed in receives it only through the
 * function given to Store.
 */
#include "utilities/twinsol/solenoiddlg.h"

#include "dialogs/optics/magnets/soldlg.h"
#include "dialogs/optics/matrix/opticmatrixdlg.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "utilities/twinsol/twinsolplot.h"

#include <QtWidgets>

// ---------------------------------------------------------------- electrode

TElectrodeDlg::TElectrodeDlg(Host host, SolElectrode& e) : Dialog(host, "Solenoid electrode")
{
    Arrange({NumberRow(First, "Length =", "m", "%.3f", e.length),
             NumberRow(First + 1, "Inner radius =", "m", "%.3f", e.innerRadius),
             NumberRow(First + 2, "Outer radius =", "m", "%.3f", e.outerRadius),
             NumberRow(First + 3, "Center to center distance from solenoid to electrode =", "m", "%.3f", e.center),
             NumberRow(First + 4, "Inner potential =", "V", "%.1f", e.innerPotential),
             NumberRow(First + 5, "Outer potential =", "V", "%.1f", e.outerPotential)});
    SetText(Cancel, "Quit");
}

// ---------------------------------------------------------------- solenoid

struct CoilSize {
    const char *label, *unit;
    double o_solenoid::*value;
};
// The place in this table is also the offset of the control: entry i belongs to id FirstGeometry +
// i, so "Bore" at index 5 has id 14870. The member pointers let one loop fill and read all the
// cells; a new size needs an entry here and a higher GeometryCount.
static constexpr CoilSize CoilSizes[TSolenoidDlg::GeometryCount] = {
    {"First half", "m", &o_solenoid::firstHalf},
    {"Second half", "m", &o_solenoid::secondHalf},
    {"Coil length", "m", &o_solenoid::coilLength},
    {"Effective radius", "m", &o_solenoid::effectiveRadius},
    {"Drawn length", "m", &o_solenoid::drawnLength},
    {"Bore", "m", &o_solenoid::bore},
    {"MA constant", "T/A", &o_solenoid::MAconstant}};

// The ion is held by reference and must outlive the dialog, while the solenoid is copied into
// work.
TSolenoidDlg::TSolenoidDlg(Host host, o_solenoid& solenoid, const Cproj& ion, bool softCorrections)
    : Dialog(host, "Solenoid"), edited(solenoid), work(solenoid), ion(ion), softCorrections(softCorrections)
{
    constexpr char field[] = "0-9.eE ";
    QList<Row> sizes;
    for (int i = 0; i < GeometryCount; ++i) {
        sizes << Row{CoilSizes[i].label, Edit(FirstGeometry + i, Positive), CoilSizes[i].unit};
        SetNumber(FirstGeometry + i, "%.5f", work.*CoilSizes[i].value);
        // Attached after the cell is filled, so the first filling does not run it. The index is
        // captured by value because the handler runs long after the loop has ended.
        On(FirstGeometry + i, [=, this] {
            work.*CoilSizes[i].value = Number(FirstGeometry + i);
            Update();
        });
    }
    sizes << Row{"Block (cell) length", Label(CellLength), "m"};

    // By the formula at the foot, a coil length of 0.6 m and an effective radius of 0.4 m give a
    // root of 0.5 and so B(0) = 1.2 MA.
    Arrange({{Label(Ion, Format("%s   (%.1f MeV/u)", ion.GetName(1).c_str(), ion.energy_MeVu).c_str())},
             {Rows({{Group("Field", {{Radio(ByField, "B(0)"), Edit(MaxField, field), "T"},
                                     {Radio(ByCurrent, "I"), Edit(Current, field), "A"},
                                     {"MA", Label(FieldScale), "T"}})},
                    {Group("Electrode and gas", {{CheckBox(UseElectrode, "Use the electrode"),
                                                  Button(Electrode, "Electrode settings", "settings")},
                                                 {CheckBox(UseGas, "Fill by gas"),
                                                  Button(Gas, "Gas settings", "settings")}})},
                    {Button(MatrixForIon, "Optical matrix for setting fragment", "matrix")},
                    {Button(Scheme, "Solenoid Scheme", "solenoid")}}),
              Group("Geometry", sizes)},
             {"MA =  MAconstant * I\n"
              "B(0)  = MA * CoilLength / sqrt( EffRadius * EffRadius + CoilLength * CoilLength / 4 )"}});

    SetText(Cancel, "Quit");
    SetNumber(MaxField, "%.5f", work.maxField);
    SetNumber(Current, "%.3f", work.current);
    Check(work.fieldMode == o_solenoid::FieldGiven ? ByField : ByCurrent);
    Check(UseElectrode, work.electrode.enabled);
    Check(UseGas, work.gasFilled);
    for (int id : {ByField, ByCurrent}) On(id, &TSolenoidDlg::ChooseMode);
    for (int id : {MaxField, Current}) On(id, &TSolenoidDlg::ReadField);
    On(UseElectrode, [this] {
        work.electrode.enabled = IsChecked(UseElectrode);
        ShowLabels();
    });
    On(UseGas, [this] {
        work.gasFilled = IsChecked(UseGas);
        ShowLabels();
    });
    On(Gas, [this] { user.Show(Box::Note, "The gas has no settings:\nit does not act on the ions.", "Gas settings"); });
    On(Electrode, [this] {
        if (TElectrodeDlg(Here(), work.electrode).exec() == Accepted) work.UpdateGeometry();
    });
    // The matrix is calculated at each press, because the cells may have changed since the last
    // one.
    On(MatrixForIon, [this] {
        work.CalcMatrix(this->ion, work.direction, this->softCorrections);
        TOpticMatrixSimpleDlg(Here(), work.matrix, "Solenoid block matrix", true).exec();
    });
    On(Scheme, [this] { ShowPlot(Here(), MakeSolenoidScheme(work)); });
    // The condition looks at the copy, hence at the numbers in the cells and not at those of the
    // solenoid being edited.
    Require([this] { return work.DoesCoilFit(); }, TSolDlg::CoilTooLong, TSolDlg::CoilTooLongCaption);
    Store([this] { edited.Assign(work); });
    ChooseMode();
    ShowLabels();
}

// Changes no number: it decides which of the two cells can be typed into and which one the next
// Update() overwrites.
void TSolenoidDlg::ChooseMode()
{
    work.fieldMode = IsChecked(ByField) ? o_solenoid::FieldGiven : o_solenoid::CurrentGiven;
    SetReadOnly(MaxField, work.fieldMode != o_solenoid::FieldGiven);
    SetReadOnly(Current, work.fieldMode != o_solenoid::CurrentGiven);
}

// Serves both cells but reads only the one that the mode names. The derived value is thus never
// read back from its rounded text: a current of 12.34567 is shown as 12.346 and stays 12.34567 in
// the copy.
void TSolenoidDlg::ReadField()
{
    if (work.fieldMode == o_solenoid::FieldGiven) work.maxField = Number(MaxField);
    else work.current = Number(Current);
    Update();
}

// Of field and current the other one follows.
void TSolenoidDlg::Update()
{
    // Must come first, since the figures shown below are taken from the recomputed copy. The cell
    // that drives the calculation is not rewritten, which would disturb the user's typing.
    work.UpdateGeometry();
    if (work.fieldMode == o_solenoid::FieldGiven) SetNumber(Current, "%.3f", work.current);
    else SetNumber(MaxField, "%.5f", work.maxField);
    ShowLabels();
}

void TSolenoidDlg::ShowLabels()
{
    SetNumber(CellLength, "%.4f", work.GetCellLength());
    SetNumber(FieldScale, "%.5f", work.GetFieldScale());
    Enable(Electrode, work.electrode.enabled);
    Enable(Gas, work.gasFilled);
}
