/*
 * Builds and places the widgets of the kinematics calculator; the reaction is computed elsewhere.
 * ArrangeControls sets the boxes made by the other methods into two columns and adds the notes,
 * choices and plot buttons. Controls are made under ids of the header's enum and looked up again
 * by Control(id), so a control must exist before a line that changes it. Several rows count up
 * from a first id, which ties the enum's order to the screen.
 */
#include "calculators/kinematics/monitordlg.h"

#include "calculators/kinematics/reactionsketch.h"
#include "platform/text.h"
#include "ui/windowtools.h"

#include <QtWidgets>

// The width is capped at ten digits of the dialog's font, so the layout can shrink such a cell but
// not stretch it.
QLineEdit* TMonitorDlg::NarrowEdit(int id, const char* characters)
{
    QLineEdit* edit = Edit(id, characters, 20);
    edit->setMaximumWidth(10 * fontMetrics().horizontalAdvance('0'));
    return edit;
}

QWidget* TMonitorDlg::ReactionsBox()
{
    QWidget* box = Group("Reactions",
                         {{Radio(TwoBody, "TWO BODY reaction"), "B ( A , C ) D"},
                          {Radio(Scattering, "SCATTERING"), "B ( A , C=A ) D=B"},
                          {Radio(Breakup, "BREAKUP (FISSION)\n(gamma-emission)"), "x ( A , C D ) x"},
                          {Beside({CheckBox(Mott, "Use Mott's scattering"),
                                   ToolButton(MottHelp, "help", "About Mott's scattering"), Label(SpinText, "Spin"),
                                   ComboBox(WholeSpin), ComboBox(HalfSpin)})}});
    // The position in a list gives the spin: entry i is i in the whole list and i + 1/2 in the
    // other. With i = 3 they read "3" and "7/2"; the last entries are 19 and 39/2.
    std::vector<std::string> whole, half;
    for (int i = 0; i < 20; ++i) whole.push_back(Format("%d", i)), half.push_back(Format("%d/2", 2 * i + 1));
    SetLines(WholeSpin, whole);
    SetLines(HalfSpin, half);
    // These keep their room while hidden, so the box holds its size. The two spin lists are left
    // out, so a hidden one takes up no room beside the other.
    for (const int id : {Mott, MottHelp, SpinText}) KeepPlaceWhenHidden(Control(id));
    return box;
}

QWidget* TMonitorDlg::BeamBox()
{
    QWidget* box = Group("A. Beam", {{InLine(Choice(HeavyIon, {"Heavy ion", "Neutron", "Gamma"}, settings.particle))},
                                     {Button(EnergyButton, "n-energy (MeV) ="), Edit(Energy, Anything, 50)},
                                     {Button(IntensityButton, "Intensity ="), Edit(Intensity, Anything, 50)},
                                     {Button(ThicknessButton, "Target thickness = "), Label(Thickness)},
                                     {Label(QValue), Label(CmEnergy)},
                                     {Beside({Label(OptimumQ), ToolButton(OptimumQHelp, "help", "About the optimum Q"),
                                              ToolButton(ApplyOptimumQ, "", "Set the excitations for it")})}});
    SetText(ApplyOptimumQ, "S");
    for (const int id : {OptimumQ, OptimumQHelp, ApplyOptimumQ, CmEnergy}) KeepPlaceWhenHidden(Control(id));
    return box;
}

QWidget* TMonitorDlg::SetupBox()
{
    // The width and the height must follow the distance in the enum: DistanceC = 8931 leads to
    // 8932 and 8933, DistanceD = 8935 to 8936 and 8937.
    const auto detector = [this](const char* name, int first) {
        return Row{name, Beside({"R = ", NarrowEdit(first, Positive), "cm", "    w =", NarrowEdit(first + 1, Positive),
                                 "cm", "    h =", NarrowEdit(first + 2, Positive), "cm"})};
    };
    return Group("Set-up", {detector("fragment (C)", DistanceC), detector("residual (D)", DistanceD)});
}

QWidget* TMonitorDlg::TableBox()
{
    const auto heading = [this](const char* text) {
        auto* label = new QLabel(text);
        QFont bold = font();
        bold.setBold(true);
        label->setFont(bold);
        return label;
    };
    // An id of 0 makes an empty cell, which keeps the unit in its column: the counting rate has
    // values for the laboratory and two gaps under CM.
    const auto row = [this](const char* text, std::initializer_list<int> cells, const char* unit) {
        Row line{text};
        for (const int id : cells) line << Cell(id ? Label(id) : Gap());
        return line << Cell(unit);
    };
    Row radios{Gap()}, angles{"Angle (deg) ="};
    // A radio button stands above each angle cell. Both runs of ids go lab C, lab D, CM C, CM D,
    // as the headings do: i = 2 puts GiveCmC = 7966 over CmAngleC = 8942. AngleRadios and
    // AngleCells start with CM and would not fit these columns.
    for (int i = 0; i < 4; ++i) radios << Radio(GiveLabC + i, ""), angles << NarrowEdit(LabAngleC + i, Positive);
    // The cross section is written out without row, because its CM cell for C holds a label and an
    // edit side by side.
    return Group(
        "Calculations",
        {{Gap(), heading("LAB"), Gap(), heading("CM"), Gap()},
         {Gap(), "fragment (C)", Label(LabTitleD), "fragment (C)", Label(CmTitleD), Gap()},
         radios << Gap(),
         angles << Gap(),
         row("Counting in monitor =", {RateC, RateD, 0, 0}, "pps"),
         {"Differential Cross Section =", Label(LabCrossSectionC), Label(LabCrossSectionD),
          Beside({Label(CmCrossSectionC), NarrowEdit(GivenCrossSection, Real)}), Label(CmCrossSectionD), "mb/sr"},
         row("Energy after reaction  =", {LabEnergyC, LabEnergyD, CmEnergyC, CmEnergyD}, "MeV/u**"),
         row("Energy at the entrance   \nof detectors =", {DetectorEnergyC, DetectorEnergyD, 0, 0},
             "MeV/u\n( ** for gamma [MeV] )"),
         row("Maximum Angle =", {MaxAngleC, MaxAngleD, 0, 0}, "deg"),
         row("Solid Angle =", {LabSolidAngleC, LabSolidAngleD, CmSolidAngleC, CmSolidAngleD}, "msr"),
         row("delta Theta =", {LabWidthC, LabWidthD, CmWidthC, CmWidthD}, "deg")});
}

void TMonitorDlg::ArrangeControls()
{
    Tint(this, {195, 198, 198}, {50, 0, 50});

    auto* notes = new QWidget;    // two of them find room without a jump of the window
    auto* noteLines = new QVBoxLayout(notes);
    noteLines->setContentsMargins({});
    noteLines->setSpacing(0);
    notes->setMinimumHeight(2 * fontMetrics().height() + 4);
    // Paired by index with Notes: a new note needs an entry at the same place in both, and a
    // higher count in the loop.
    const char* texts[] = {"No reaction! The projectile stopped. The target is too thick for this energy.",
                           "The monitor angle exceeds a maximum angle in LAB!!",
                           "The monitor is found in the beam direction!!!",
                           "Q-value is less than 0!  Input an excitation energy of  the projectile!",
                           "The gamma-ray energy is equal to 0!",
                           "E_CM  +  Q-value   < 0   !!!!"};
    for (int i = 0; i < 6; ++i) {
        noteLines->addWidget(Label(Notes[i], texts[i]));
        Tint(Control(Notes[i]), {195, 198, 198}, {190, 0, 0});
    }

    QWidget* place = Group("Reaction takes place at the",
                           Choice(Entrance, {"ENTRANCE of the target", "MIDDLE of the target", "EXIT of the target"},
                                  settings.place));
    QWidget* search = Group("Search an angle in CM", Choice(SearchUp, {"from 0 degrees and up",
                                                                       "from 180 degrees and down"},
                                                            settings.searchDirection));
    QWidget* energies = Group("For Kinematics Plots use energy values ",
                              {{InLine(Choice(PlotAfterReaction, {"after reaction", "at entrance of detectors"},
                                              settings.plotEnergy))}});
    QLayout* plots = Beside({Button(KinematicsPlots, "Kinematics plots", "plot"),
                             Button(RutherfordPlot, "Diff.CS converter", "plot"),
                             Button(FragmentPlot, "2D fragment plot\n  (Monte Carlo)", "montecarlo"),
                             Button(ThreeBody, "3-body kinematics", "web")});
    KeepPlaceWhenHidden(Control(RutherfordPlot));
    // The boxes are built within this call, so Control(id) cannot find their contents any earlier.
    Arrange({{Rows({{ReactionsBox()}, {PartnersBox()}, {BeamBox()}, {energies}}),
              Rows({{Beside({Add(Sketch, new ReactionSketch), place, search})}, {SetupBox()}, {TableBox()}, {notes},
                    {plots}})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    // The default is cleared first and then given to the plots button; the other way round it
    // would be lost. The cast is unchecked and relies on Button making a QPushButton.
    NoDefaultButton(this);
    static_cast<QPushButton*>(Control(KinematicsPlots))->setDefault(true);
}
