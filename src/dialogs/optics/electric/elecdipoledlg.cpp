/*
 * Edits an electrostatic deflector through four equivalent settings: field, voltage, electric and
 * magnetic rigidity. Field, voltage and electric rigidity are converted to a field and go through
 * one setter, while the magnetic rigidity goes to the block directly. Changes of gap or radius
 * read the selected setting first and write it back afterwards, so the other settings adapt.
 * Calculations appear as a report, and the question whether to use them for the matrix waits until
 * the dialog is accepted.
 */
#include "dialogs/optics/electric/elecdipoledlg.h"

#include "beamline/blocks/block_ed.h"
#include "beamline/optics/idealmagnet.h"
#include "dialogs/optics/sketches.h"
#include "windows/lists/listwin.h"
#include "windows/panes/showbitwin.h"

#include <QtWidgets>

// In metres, so 0.1 mm. It is both the smallest gap accepted and the least divisor when a voltage
// is turned into a field.
static constexpr double SmallestGap_m = 0.0001;

// The magnetic rigidity changes with the setting fragment, so the dialog never starts from it.
TElecDipoleDlg::TElecDipoleDlg(Host host, BLOCK_ED& block)
    : TDOB(host, block, HasModes, block.referenceRow == 3 ? 1 : block.referenceRow), deflector(block)
{
    Arrange({{"Important:  the dispersion  [X/D]  of this block is that of the momentum, where D =  d p / p"},
             {Rows({{FieldBox()}, {Rows(CommonRows())}}), Rows({{ConstantsBox()}, {AdvancedBox()}})}},
            WithHelp);
    OnHelpPage("6_2/kova++_6_2.pdf#page=8");
    Start();
}

QWidget* TElecDipoleDlg::FieldBox()
{
    // Through the rigidity, so that the matrices follow.
    const auto setField = [this](double field_kVm) {
        // The new field is in place before the rigidity is read from the block. The second
        // assignment keeps exactly the entered number, whatever SetBrho leaves in the field.
        deflector.field_kVm = field_kVm;
        deflector.SetBrho(deflector.GetBrho());
        deflector.field_kVm = field_kVm;
    };
    // The order must be that of the rows below, because selectedRow is used as an index here. With
    // a gap of 0.05 m, 100 kV give 2000 kV/m; with a radius of 5 m, 3 MJ/C give 600 kV/m. The
    // lower limits on gap and radius prevent a division by zero.
    settings = {{[this] { return deflector.field_kVm; }, setField},
                {[this] { return deflector.UpdateVoltage(); },
                 [=, this](double kV) { setField(kV / std::max(deflector.gap_m, SmallestGap_m)); }},
                {[this] { return 1e-6 * deflector.CalcErho(); },
                 [=, this](double MJC) { setField(1000 * MJC / std::max(deflector.radius_m, 0.0001)); }},
                {[this] { return deflector.GetBrho(); }, [this](double Tm) { deflector.SetBrho(Tm); }}};
    return Group("Electrostatic Dipole Settings", ReferenceRows({{"E (electric field)", "KV/m", "%.5g", settings[0]},
                                                                 {"U (voltage)", "KV", "%.5g", settings[1]},
                                                                 {"Electric rigidity", "MJ/C", "%.5g", settings[2]},
                                                                 {"Magnetic rigidity", "Tm", "%.5g", settings[3]}}));
}

// A size of the plates; the selected row stays when it changes.
Live TElecDipoleDlg::KeepingReference(double& size_m)
{
    return {[&size_m] { return size_m; },
            [this, &size_m](double value_m) {
                // The setting has to be read while the old size still holds. With the voltage
                // selected at 100 kV, widening the gap from 0.05 to 0.1 m halves the field from
                // 2000 to 1000 kV/m; with the field selected, the voltage doubles instead.
                const double reference = settings[selectedRow].get();
                size_m = value_m;
                settings[selectedRow].set(reference);
            }};
}

QWidget* TElecDipoleDlg::ConstantsBox()
{
    return Group(
        "Electrostatic Dipole Constants",
        {{"Distance between plates (gap) =",
          LiveCell(PlateGap, Positive, "%.3f", KeepingReference(deflector.gap_m),
                   [](double gap_m) { return gap_m >= SmallestGap_m; }),
          "m"},
         {"Radius (r0) =",
          LiveCell(Radius, Positive, "%.4f", SizeOfElement(KeepingReference(deflector.radius_m)),
                   [](double radius_m) { return radius_m >= 0.001; }),
          "m"},
         {"Angle =", LiveCell(Angle, Signed, "%.2f", SizeOfElement(deflector.angle_deg)), "deg"},
         {"Length =", Label(Length), "m"},
         {"Separation plane", InLine(LiveChoice(Horizontal, {"Horizontal", "Vertical"}, SizeOfElement(deflector.direction)))}});
}

QWidget* TElecDipoleDlg::AdvancedBox()
{
    // Only the buttons are taken from these rows, so that each shape can stand beside its own
    // second radius.
    const QList<Row> shapes =
        LiveChoice(Cylindrical, {"Cylindrical", "Spherical", "Toroidal"}, SizeOfElement(deflector.bendType));
    // The box knows just two of the update modes: ticked is KeepMatrix, cleared is Nothing.
    const Live automatic([this] { return deflector.automatic == AutoUpdate::KeepMatrix; }, [this](double on) {
        deflector.automatic = on ? AutoUpdate::KeepMatrix : AutoUpdate::Nothing;
    });
    const auto scheme = [this] {
        (new TShowBitWin(Here(), "Electrostatic dipole (deflector) scheme", DrawDeflectorScheme()))->show();
    };
    return Group(
        "Advanced Elec.Dipole settings for extened configurations",
        {{Rows({{"Bend type:", "Rt (m)"},
                {shapes[0][0], "infinite"},
                {shapes[1][0], Label(SphereRadius)},
                {shapes[2][0],
                 LiveCell(SecondRadius, "0-9. -", "%.3f", SizeOfElement(deflector.toroidalRadius_m),
                          [](double radius_m) { return radius_m != 0; }),
                 Gap()}})},
         {LiveBox(SecondOrder, "Calculate 2nd order matrix elements", SizeOfElement(deflector.calculateSecondOrder))},
         {LiveBox(Automatic, "Automatically recalculate the matrix, when\nKOVA++ has changed the block rigidity",
                  automatic)},
         {Beside({ActionButton(MatrixCalculations, "Matrix calculations", "matrix", [this] { CmMatrixCalculations(); }),
                  ActionButton(Scheme, "Show ED Scheme", "electricdipole", scheme)})}});
}

void TElecDipoleDlg::UpdateControls()
{
    TDOB::UpdateControls();
    SetNumber(Length, "%.4f", deflector.GetArcLength());
    // A sphere has the same radius in both planes, so this label repeats the main one.
    SetNumber(SphereRadius, "%.3f", deflector.radius_m);
    for (const int id : {MatrixCalculations, Scheme, Cylindrical, Spherical, Toroidal, Automatic})
        Enable(id, IsElement());
    // The second radius is free only for a toroidal shape.
    Enable(SecondRadius, IsElement() && deflector.bendType == IdealMagnetParams::Toroidal);
}

void TElecDipoleDlg::CmMatrixCalculations()
{
    if (!CheckCells()) return;
    ShowLines(Here(), " Utility: Electrostatic deflector", MakeDeflectorReport(deflector));
    reported = true;
}

// A question over the report would keep it from being read, so it waits for OK. An element that has changed needs none.
bool TElecDipoleDlg::MayAccept()
{
    // A changed element without a link needs no question, as its matrix follows anyway.
    const bool follows = elementHasChanged && !IsLinked();
    // The exchange stands first so that the flag is cleared whatever the other conditions say; one
    // report leads to one question at most.
    if (std::exchange(reported, false) && IsElement() && !follows &&
        user.Show(Box::YesNo, "Do you want to assign these calculations with the optical matrix of the current block?",
                  "Accept?") == Answer::Yes) {
        // Agreeing drops the link and marks the element as changed, both before the base class
        // decides what to do about the matrix.
        deflector.FreeLinkName();
        elementHasChanged = true;
    }
    return TDOB::MayAccept();
}

const char* TElecDipoleDlg::GetWarning() const
{
    // The tiny relative margin keeps rounding from raising the warning when the arc fills the
    // block exactly.
    const bool tooLong = deflector.GetLength(true) < deflector.GetArcLength() * (1 - 1e-9);
    return tooLong ? "Length of the dipole exceeds\nthe the block lentgh!" : nullptr;
}

void TElecDipoleDlg::accept()
{
    // The number is read from the cell itself, so a gap that was typed but is below the limit is
    // also caught here.
    if (Number(PlateGap) >= SmallestGap_m) return TDOB::accept();
    user.Show(Box::Note, "Distance between plates\nis too small!", Attention);
}
