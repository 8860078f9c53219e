/*
 * Calculates the maps of a single magnet whose parameters live in this dialog alone. Each edited
 * cell, mode button or order box leads to Update, which brings the parameters and the controls in
 * line and ends in ShowStrengths. That method turns the flags of the parameters into a message and
 * closes the Calculate button while one is set. CmCalculate therefore only has to report on what
 * Update has left in `magnet`.
 */
#include "dialogs/optics/magnets/idealmagnetdlg.h"

#include "beamline/optics/magnetreport.h"
#include "dialogs/optics/sketches.h"
#include "platform/text.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

using Magnet = IdealMagnetParams;

TIdealMagnetDlg::TIdealMagnetDlg(Host host) : Dialog(host, "Ideal magnet - TRANSPORT formalism")
{
    // This set has no minus sign, so length, aperture and Brho cannot be typed as negative, while
    // the Signed cells can.
    constexpr char Size[] = "0-9.+ ";
    Arrange({{Group("mode", {{Beside({Radio(Bending, "Bending magnet"), Radio(Quadrupole, "Quadrupole"),
                                      Radio(Sextupole, "Sextupole")})}})},
             {Group("Magnet", {ValueRow(Length, "Central trajectory length =", Size, "%.3g", magnet.length, "m"),
                               ValueRow(FieldIndex, "n", Signed, "%.3g", magnet.n, ""),
                               ValueRow(SecondIndex, "beta", Signed, "%.3g", magnet.beta, ""),
                               ValueRow(Angle, "Angle of the bend =", Signed, "%.4g", magnet.angle, "degrees"),
                               {"Radius of the curvature =", Label(Radius), "m"},
                               ValueRow(Aperture, "Radius (half-aperture) =", Size, "%.3g", magnet.aperture, "cm"),
                               ValueRow(PoleField, "B (field at pole tip) =", Signed, "%.4g", magnet.poleField, "kG"),
                               ValueRow(Brho, "Corresponding Bhro-value =", Size, "%.4g", magnet.brho, "Tm")}),
              Rows({{Add(FirstSketch, MakeSketch(Sketch::BendingMagnet))},
                    {Add(FirstSketch + 1, MakeSketch(Sketch::Quadrupole))},
                    {Add(FirstSketch + 2, MakeSketch(Sketch::Sextupole))},
                    {Group("Strengths", {{Label(StrengthName), Label(Strength), Label(StrengthUnit)},
                                         {"k<sub>y</sub><sup>2</sup> =", Label(VerticalStrength), "m^(-2)"},
                                         {"h =", Label(Curvature), "1/m"}})}})},
             {Beside({Button(Calculate, "Calculate Optical matrix", "matrix"),
                      CheckBox(SecondOrder, "Calcualte 2nd order matrix elements")})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    static_cast<QPushButton*>(Control(Calculate))->setDefault(true);
    // The starting state is set before the handlers are attached, and the closing Update() brings
    // everything in line once.
    Check(Bending);
    Check(SecondOrder, magnet.secondOrder);
    for (const int id : {Bending, Quadrupole, Sextupole, SecondOrder}) On(id, &TIdealMagnetDlg::Update);
    On(Calculate, &TIdealMagnetDlg::CmCalculate);
    On(Help, [this] { user.OpenPage(ManualPage("doc/trans/trans2.pdf#page=15")); });
    Update();
}

Row TIdealMagnetDlg::ValueRow(int id, const char* label, const char* characters, const char* format, double& value,
                              const char* unit)
{
    // The number is put in before the handler is attached, so filling the cell does not write the
    // rounded text back. The handler keeps a reference to `value`, which must live as long as the
    // dialog; the callers pass fields of `magnet`.
    const Row row = {label, Edit(id, characters), unit};
    SetNumber(id, format, value);
    On(id, [=, this, &value] {
        value = Number(id);
        Update();
    });
    return row;
}

void TIdealMagnetDlg::Update()
{
    // The type also serves as an index, for the sketches here and for the letter in ShowStrengths,
    // so the three constants must stay 0, 1 and 2 in this order.
    const int type = IsChecked(Bending)      ? Magnet::Dipole
                     : IsChecked(Quadrupole) ? Magnet::Quadrupole
                                             : Magnet::Sextupole;
    const bool bends = type == Magnet::Dipole;
    // The field indices apply to the bending magnet only. They are cleared in the parameters and
    // in the cells alike, so a return to Bending starts from 0 and not from the earlier values.
    if (!bends) {
        magnet.n = magnet.beta = 0;
        for (const int id : {FieldIndex, SecondIndex}) SetText(id, "0");
    }
    magnet.secondOrder = IsChecked(SecondOrder);
    magnet.SetType(type);
    // Lengths below 0.01 mm, zero included, are refused by adding a flag of the dialog's own,
    // after SetType and before ShowStrengths reads the flags.
    if (magnet.length < 1e-5) magnet.flags |= Magnet::BadLength;

    for (int i = 0; i < 3; ++i) Show(FirstSketch + i, i == type);
    for (const int id : {FieldIndex, SecondIndex, Angle}) Enable(id, bends);
    for (const int id : {Aperture, PoleField, Brho}) Enable(id, !bends);
    // Only a change of mode switches the rows that a bending magnet alone has.
    if (Control(Curvature)->isVisibleTo(this) != bends)
        for (const int id : {VerticalStrength, Curvature}) ShowRow(id, bends);
    ShowStrengths();
}

void TIdealMagnetDlg::ShowStrengths()
{
    const int type = magnet.GetType();
    const char* fault = nullptr;
    // The order is the priority, as the first flag found gives the text: with BadField and
    // BadLength both set, "bad Bfield" is shown.
    constexpr std::pair<int, const char*> faults[] = {
        {Magnet::BadAperture, "bad Aperture"}, {Magnet::BadBrho, "wrong Brho"}, {Magnet::BadField, "bad Bfield"},
        {Magnet::BadLength, "bad Length"},     {Magnet::BadAngle, "wrong Angle"}};
    for (const auto& [flag, text] : faults)
        if (!fault && magnet.flags & flag) fault = text;
    Enable(Calculate, !fault);

    // A fault takes the place of every number, so no strength from unusable parameters is
    // displayed.
    const auto show = [&](int id, double value) { SetText(id, fault ? fault : NumberText("%.4g", value)); };
    SetText(StrengthName, Format("k<sub>%c</sub><sup>2</sup> =", "xqs"[type]));
    SetText(StrengthUnit, type == Magnet::Sextupole ? "m^(-3)" : "m^(-2)");
    show(Strength, type == Magnet::Sextupole ? magnet.GetSextupoleStrength() : magnet.kx2);
    show(VerticalStrength, magnet.ky2);
    show(Curvature, magnet.h);
    show(Radius, magnet.radius);
    // The angle fault has its own word for the radius even when another fault came first: with
    // BadLength and BadAngle the strengths read "bad Length" and the radius "wrong Angle". The
    // next line then blanks the radius for magnets that do not bend.
    if (magnet.flags & Magnet::BadAngle) SetText(Radius, "wrong Angle");
    if (type != Magnet::Dipole) SetText(Radius, " ");
}

void TIdealMagnetDlg::CmCalculate()
{
    // The list is hosted by the parent window where there is one, so that it does not hang on this
    // dialog.
    ShowLines({parentWidget() ? parentWidget() : this, user, commands},
              " Utility: The First- and Second-Order Matrix Elements for an Ideal Magnet",
              MakeIdealMagnetReport(magnet));
}
