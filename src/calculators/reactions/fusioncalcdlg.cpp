/*
 * Converts one typed fusion energy into the others, with cross section and residue charge. The
 * radio buttons pick the quantity that may be typed, and Select makes the other fields read-only.
 * Update takes the typed value to a beam energy per nucleon, calculates from there and fills the
 * fields that are not selected. A change of the setup recalculates, or starts again at the beam
 * energy if the reaction is another.
 */
#include "calculators/reactions/fusioncalcdlg.h"

#include "calculators/figures.h"
#include "nucdata/proj.h"
#include "platform/novalue.h"
#include "reactions/fusion/fusionenergies.h"
#include "ui/windowtools.h"
#include "windows/followsetup.h"

#include <QtWidgets>

// Rows are addressed by FusionEnergy, as are the ids counted from FirstChoice and FirstEnergy, so
// their order must match that enumeration.
static constexpr struct {
    const char *name, *unit, *format;
} Quantities[FusionEnergy::Count] = {{"Beam energy (Lab)", "MeV/u", "%.2f"},    {"Beam energy (Lab)", "MeV", "%.1f"},
                                     {"Center of mass energy", "MeV", "%.2f"},  {"Excitation energy", "MeV", "%.2f"},
                                     {"Compound recoil energy", "MeV", "%.1f"}, {"Energy (Lab)", "MeV/u", "%.3f"}};

TFusionCalcDlg::TFusionCalcDlg(Host host) : FusionDialog(host, "Fusion-Residue calculator")
{
    QList<Row> energies;
    for (int quantity = 0; quantity < FusionEnergy::ResiduePerNucleon; ++quantity) energies << EnergyRow(quantity);
    energies << Row{"Fusion cross section", Figure(Label(CrossSection)), "mb"};
    Open({{Group("Energies", energies)},
          {Group("Residue", {EnergyRow(FusionEnergy::ResiduePerNucleon),
                             {"Corresponding ion charge state", Figure(Label(Charge)), Gap()},
                             {Label(ChargeWarning)}})},
          {"Calculations suppose the target thickness is negligibly small"},
          {"If the stripper thickness is not equal to 0 then the stripper\n"
           "material is used to calculate a residue charge state"}});
    Tint(this, {175, 222, 222}, {50, 50, 0});
    // Qt excludes radio buttons by itself only within one parent, and these lie in two boxes; the
    // button group makes a single choice of them.
    auto* together = new QButtonGroup(this);
    for (int quantity = 0; quantity < FusionEnergy::Count; ++quantity)
        together->addButton(static_cast<QRadioButton*>(Control(FirstChoice + quantity)));
    FollowSetup(this, [this] { reaction == GetReactionKey() ? Update() : StartAtBeamEnergy(); });
    StartAtBeamEnergy();
}

// An energy that was typed is that of one reaction.
void TFusionCalcDlg::StartAtBeamEnergy()
{
    reaction = GetReactionKey();
    Check(FirstChoice);
    Select(FusionEnergy::BeamPerNucleon);
    // Update reads this text back, so the calculation runs with the beam energy rounded to two
    // decimals.
    SetNumber(FirstEnergy, "%.2f", Projectile().energy_MeVu);
    Update();
}

Row TFusionCalcDlg::EnergyRow(int quantity)
{
    const Row row = {Radio(FirstChoice + quantity, Quantities[quantity].name),
                     Edit(FirstEnergy + quantity, Positive, 15), Quantities[quantity].unit};
    On(FirstChoice + quantity, [=, this] { Select(quantity); });
    On(FirstEnergy + quantity, &TFusionCalcDlg::Update);
    return row;
}

void TFusionCalcDlg::Select(int quantity)
{
    selected = quantity;
    for (int i = 0; i < FusionEnergy::Count; ++i) SetReadOnly(FirstEnergy + i, i != selected);
}

void TFusionCalcDlg::Update()
{
    const ThinTargetFusion fusion;
    const double typed = Value(FirstEnergy + selected), beam_MeVu = HasValue(typed) ? fusion.GetBeamEnergy(selected, typed) : 0;
    FusionEnergies energies{{}, NoValue, NoValue, NoValue};
    // Empty braces leave the energies at 0, which would pass for figures; NoValue is what stays
    // when the entry is missing or not positive.
    energies.values.fill(NoValue);
    if (beam_MeVu > 0) energies = fusion.Calculate(beam_MeVu);

    ShowReaction(fusion, beam_MeVu, energies.fusionRadius_fm);
    // The selected field is left out, so the user's own text is not reformatted.
    for (int i = 0; i < FusionEnergy::Count; ++i)
        if (i != selected) ShowFigure(*this, FirstEnergy + i, Quantities[i].format, energies.values[i]);
    ShowFigure(*this, CrossSection, "%.1f", energies.crossSection_mb);
    ShowFigure(*this, Charge, "%.2f", energies.residueCharge);
    const std::string warning = GetChargeModelWarning(energies.values[FusionEnergy::ResiduePerNucleon]);
    SetText(ChargeWarning, warning.empty() ? "\n" : warning);    // its two lines keep their place
}
