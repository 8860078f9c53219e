/*
 * Builds the dialogs that choose what to plot for Coulomb fission, abrasion-fission and
 * fusion-fission. The shared base makes the row for the mode: either the stage of the cross
 * sections, or the item and its number of fragments. The derived constructors add their own
 * sources of excitation energy, and need the physical values before they make rows, because a row
 * takes its number when it is made. Choices return to the caller's FissionPlotChoice through
 * functions given to Store; these hold the record by reference, so it must outlive the dialog.
 */
#include "plots/choice/fissionplotdlg.h"

#include "evaporation/abrasionfission.h"
#include "platform/options.h"
#include "platform/text.h"
#include "studies/fission/fissilevalues.h"

#include <QtWidgets>

FissionChoiceDlg::FissionChoiceDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range)
    : TPlotCSnewDlg(host, title, choice, range, Mechanism::FusionResidue)
{
    // The choice of method is hidden for fission in general; the plain fusion dialog, which also
    // derives from this class, shows its list again.
    HideMethods();
}

// Static, because the derived constructors need the title before the base object exists. The
// second argument is ignored for TKE, so a dialog that knows only this mode may pass an empty
// string.
std::string FissionChoiceDlg::GetTitle(FissionPlotMode mode, const char* ofCrossSections)
{
    return mode == FissionPlotMode::TKE ? "Fission TKE  &  post-scission emitted nucleons plots" : ofCrossSections;
}

// Creates the controls as well as placing them, so call it once per dialog. On each path the
// result is a row of a single cell, which callers can append to a row of their own.
Row FissionChoiceDlg::ModeRow(FissionPlotMode mode, FissionPlotChoice& fission, QWidget* more)
{
    if (mode == FissionPlotMode::CrossSections) {
        // The button is looked up when the stored function runs, so this may precede its creation.
        Store([this, &fission] { fission.initial = IsChecked(Initial); });
        // The flag serves as the index of the button: false gives Final, 7391, and true gives 7391
        // + 1 = 7392, Initial.
        QWidget* stage = RadioGroup(StageGroup, "Cross sections", Final,
            {"Final (after deexcitation)", "Initial (before light particle emission)"}, fission.initial);
        return more ? Row{Rows({{more, stage}})} : Row{stage};
    }
    RadioGroup(ItemGroup, "Choose item to plot", Item,
               {"TKE:  kinetic energy of the final fragment(s) in the center of mass",
                "TXE:  excitation energy of the fragment(s)", "dA_in:  nucleons that the final fragment has lost",
                "dN_in:  neutrons that the final fragment has lost", "dZ_in:  protons that the final fragment has lost",
                "dA_out:  nucleons emitted to reach the final fragment",
                "dN_out:  neutrons emitted to reach the final fragment",
                "dZ_out:  protons emitted to reach the final fragment"},
               static_cast<int>(fission.item));
    RadioGroup(FragmentsGroup, "One or Two fragments?", OneFragment, {"just one fragment", "sum of both fragments"},
               fission.bothFragments);
    // The labels of the sums name the plotted item, so they follow each of the eight buttons; the
    // call after the loop sets them for the initial item.
    for (int item = 0; item < 8; ++item) On(Item + item, &FissionChoiceDlg::RelabelSummaryKinds);
    RelabelSummaryKinds();
    Show(Kind + int(Axis::MeanN), false);
    // A choice brought in from elsewhere may be the kind just hidden, which would leave a
    // selection that the user cannot see.
    if (choice.kind == Axis::MeanN) ChooseKind(Axis::Z);
    Store([this, &fission] {
        // The place of the button is the value of the enumeration, so the eight texts above must
        // keep the order of FissionItem.
        fission.item = static_cast<FissionItem>(FindChecked(Item, 8));
        fission.bothFragments = IsChecked(BothFragments);
    });
    QList<Row> beside = {{Control(FragmentsGroup)}};
    if (more) beside << Row{more};
    return {Rows({{Control(ItemGroup), Rows(beside)}})};
}

// The index of the checked button picks the name, so FissionItemNames must have the same order as
// the buttons. Index 2, for example, puts the third name between the angle brackets.
void FissionChoiceDlg::RelabelSummaryKinds() { LabelSums(Format("<%s>;  ", FissionItemNames[FindChecked(Item, 8)])); }

Row FissionChoiceDlg::ValueRow(int id, const char* label, const char* format, double value, const char* unit)
{
    // The label has to exist under its id before SetNumber can fill it and Control can find it for
    // the row.
    Label(id);
    SetNumber(id, format, value);
    return {label, Control(id), unit};
}

QList<Row> FissionChoiceDlg::FissileRows(const FissionPlotChoice& fission)
{
    return {ValueRow(MeanExcitation, "Average excitation energy", "%.2f", fission.meanExcitation_MeV, "MeV"),
            ValueRow(Barrier, "Fission barrier", "%.2f", fission.barrier_MeV, "MeV")};
}

// ---------------------------------------------------------------- Coulomb fission

TFissionPlotDlg::TFissionPlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, FissionPlotChoice& fission,
                                 FissionPlotMode mode)
    : FissionChoiceDlg(host, GetTitle(mode, "Fission cross section plot"), choice, range),
      spectrum(CalcCoulombFissionValues(fission, user.Watch("Coulomb fission").get()))
{
    // The spectrum was calculated in the initialiser list, which also filled the record, so the
    // rows below can show its cross section, barrier and mean energy.
    const bool yields = mode == FissionPlotMode::CrossSections;
    QList<Row> rows = {{Radio(Calculated, yields ? "EM fission cross sections (calculation)" : "from EM fission")}};
    if (yields)
        rows << ValueRow(FissionCrossSection, "EM fission cross section", "%.1f", fission.crossSection_mb, "mb");
    rows << FissileRows(fission) << Row{Radio(Manual, yields ? "Differential cross sections (manually)" : "manually")}
         << NumberRow(Excitation, "Excitation energy", "MeV", "%.2f", fission.excitation_MeV, 0);
    // For TKE these two controls do not exist, which is why the handlers ask Has() before they
    // touch them.
    if (yields)
        rows << NumberRow(Differential, "d(CS)/dE", "mb/MeV", "%.3g", fission.differential_mbMeV)
             << ValueRow(AtExcitation, "Corresponding d(CS)/dE of EM fission", "%.3g", 0, "mb/MeV");
    Compose({ModeRow(mode, fission, Add(SourceGroup, Group("Excitation energy", rows)))});

    Check(fission.manual ? Manual : Calculated);
    // Replaces the 0 with which the row of the corresponding d(CS)/dE was made, using the initial
    // excitation energy.
    ExcitationEnergyChanged();
    ExcitationModeChanged();
    for (int id : {Calculated, Manual}) On(id, &TFissionPlotDlg::ExcitationModeChanged);
    On(Excitation, &TFissionPlotDlg::ExcitationEnergyChanged);
    Store([this, &fission] {
        fission.manual = IsChecked(Manual);
        // This only informs and does not reject the choice. Equality counts too: a barrier of 6
        // MeV and an energy of 6 MeV bring up the note.
        if (fission.manual && fission.excitation_MeV <= fission.barrier_MeV)
            user.Show(Box::Note, "Fission barrier > Excitation energy", "Check cells!");
    });
}

void TFissionPlotDlg::ExcitationModeChanged()
{
    for (int id : {Excitation, Differential})
        if (Has(id)) Enable(id, IsChecked(Manual));
}

void TFissionPlotDlg::ExcitationEnergyChanged()
{
    // Reads the spectrum at the energy in the cell, so that the user can compare a manual d(CS)/dE
    // with the calculated one.
    if (Has(AtExcitation)) SetNumber(AtExcitation, "%.3g", spectrum.Value(Number(Excitation), FourPointMethod, true));
}

// ---------------------------------------------------------------- abrasion-fission

T_AF_PlotDlg::T_AF_PlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, FissionPlotChoice& fission,
                           FissionPlotMode mode)
    : FissionChoiceDlg(host, GetTitle(mode, "Abrasion-Fission cross section plot"), choice, range)
{
    constexpr int All = FissionPlotChoice::AllRegions;
    QList<Row> rows;
    for (const char* name : {"Low", "Middle", "High"}) {
        // The number of rows so far is the index of the region, so it must be read before the row
        // is added: 0 for Low, 1 for Middle, 2 for High.
        const int i = int(rows.size());
        const AF_FissileNucleus& nucleus = AbrasionFissionRegions().nuclei[i];
        rows << Row{Radio(Region + i, name), Label(RegionText + i)};
        SetText(RegionText + i, Format("%s*    Ex=%.0f MeV    CS=%.0f mb", nucleus.GetName().c_str(),
                                       nucleus.GetEnergy1(), nucleus.GetCrossSection()));
        // Bit i of HML_show admits region i; a value of 5, binary 101, admits Low and High but not
        // Middle. The shift binds before the mask, and both before the logical and.
        const bool takesPart = nucleus.GetCrossSection() >= 0 && Options().HML_show >> i & 1;
        Enable(Region + i, takesPart);
        // A remembered region that is now disabled falls back to the sum of the regions, so the
        // Check below cannot select a disabled button.
        if (!takesPart && last.region == i) last.region = All;
    }
    rows << Row{Radio(Region + All, "Low + Middle + High")};
    Compose({{Add(RegionGroup, Group("Excitation energy region", rows))}, ModeRow(mode, fission)});
    Check(Region + last.region);
    // The button for the sum has the index All, hence All + 1 buttons to search.
    Store([this, &fission] { fission.region = last.region = FindChecked(Region, All + 1); });
}

// ---------------------------------------------------------------- fusion-fission

TFusFissionTKEPlotDlg::TFusFissionTKEPlotDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range,
                                             FissionPlotChoice& fission)
    : FissionChoiceDlg(host, GetTitle(FissionPlotMode::TKE, ""), choice, range)
{
    // There is no manual energy in this dialog, so a flag left set in the record must not survive.
    fission.manual = false;
    CalcFusionFissionValues(fission, user.Watch("Fusion-Fission").get());
    Compose({ModeRow(FissionPlotMode::TKE, fission)});
}
