/*
 * Builds and fills the table of three abrasion-fission regions, and a dialog that shows earlier
 * settings in it. A derived dialog first arranges RegionBox, then calls the Show methods, which
 * write into controls by id and therefore need them to exist. In such a table, control id = row
 * base + region, with 0, 1, 2 for LOW, MIDDLE, HIGH.
 */
#include "dialogs/models/fission/regionrowsdlg.h"

#include "platform/text.h"

QWidget* RegionRowsDlg::RegionBox()
{
    // Each row starts with its label; the loop then adds one cell per region, so the table grows
    // column by column.
    QList<Row> rows = {{""}, {"Choose a primary reaction"},
                       {"Perform transmission\ncalculations for this\nenergy region"},
                       {"Fissile nucleus"}, {"Excitation energy (MeV)"}, {"Cross section (mb)"}};
    const char* const names[] = {"LOW", "MIDDLE", "HIGH"};
    for (int i = 0; i < 3; ++i) {
        rows[0] << Heading(new QLabel(names[i]));
        rows[1] << Radio(MainRegion + i, "");
        rows[2] << CheckBox(TakesPart + i, "");
        rows[3] << Button(Fissile + i, "");
        rows[4] << Edit(Excitation + i, "0-9.+eE ", 9);
        rows[5] << Edit(CrossSection + i, Real, 9);
        // A hidden cross section leaves its gap, so the columns beside it do not move.
        KeepPlaceWhenHidden(Control(CrossSection + i));
    }
    rows << Row{"Cross sections sum (mb)", Heading(Label(Sum))};
    return Group("Excitation energy regions", rows);
}

void RegionRowsDlg::ShowBeam(const BeamState& state)
{
    SetText(Collision, Format("%s (%.1f MeV/u)  +  %s", state.beam.GetName().c_str(), state.energy_MeVu,
                              Celement(state.targetZ, state.targetZ).GetSymbol().c_str()));
}

void RegionRowsDlg::ShowChoice(int mainRegion, int regionBits)
{
    // A number outside 0 to 2 is pulled to the nearest region, since MainRegion + 3 would be the
    // id of Excitation.
    Check(MainRegion + std::clamp(mainRegion, 0, 2));
    // Bit i stands for region i: regionBits = 5 is binary 101 and checks LOW and HIGH.
    for (int i = 0; i < 3; ++i) Check(TakesPart + i, regionBits >> i & 1);
}

void RegionRowsDlg::ShowNuclei(const Nuclei& nuclei)
{
    for (int i = 0; i < 3; ++i) {
        const double sigma_mb = nuclei[i].crossSection_mb;
        SetText(Fissile + i, nuclei[i].GetName());
        SetNumber(Excitation + i, "%.1f", nuclei[i].excitation_MeV);
        // Small values would vanish with one decimal, so 0.004 is shown as 4.000e-03. A true 0
        // stays "0.0".
        SetNumber(CrossSection + i, sigma_mb > 0.1 || sigma_mb == 0 ? "%.1f" : "%.3e", sigma_mb);
    }
}

void RegionRowsDlg::ShowSum(const char* format, const Nuclei& nuclei)
{
    double sum_mb = 0;
    // Reads the check boxes and not the bits, so ShowChoice has to run before this.
    for (int i = 0; i < 3; ++i)
        if (IsChecked(TakesPart + i)) sum_mb += nuclei[i].crossSection_mb;
    SetNumber(Sum, format, sum_mb);
}

TAbrasionFissionRestoreDlg::TAbrasionFissionRestoreDlg(Host host, const AF_FissileRegion::Previous& previous)
    : RegionRowsDlg(host, "Abrasion-Fission: restore previous settings")
{
    Arrange({{Beside({"previous settings were  for", Heading(Label(Collision))})}, {RegionBox()}});
    SetText(Ok, "Accept");
    SetText(Cancel, "Quit");
    ShowBeam(previous.beam);
    ShowChoice(previous.mainRegion, previous.regionBits);
    ShowNuclei(previous.nuclei);
    // Follows ShowChoice, because the sum depends on the boxes checked there.
    ShowSum("%.3f", previous.nuclei);
    for (int i = 0; i < 3; ++i) {
        // Choices and buttons go grey, while the numbers become read-only and stay easy to read.
        for (int id : {MainRegion, TakesPart, Fissile}) Enable(id + i, false);
        for (int id : {Excitation, CrossSection}) SetReadOnly(id + i);
    }
}
