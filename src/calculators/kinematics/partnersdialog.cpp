/*
 * Shows the four partners of a reaction as rows and lets the user replace the beam or a nucleus.
 * The choosers change the copies held here and report whether anything was accepted; the derived
 * dialog then derives the residual and calls ShowPartners to refresh the rows.
 */
#include "calculators/kinematics/partnersdialog.h"

#include "dialogs/optics/beam/beamdlg.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "ui/windowtools.h"

#include <QtWidgets>

using P = ReactionPartners;

// D starts as a copy of the target, merely to fill its place until a residual is derived.
PartnersDialog::PartnersDialog(Host host, const std::string& title) : Dialog(host, title), beam(Projectile())
{
    const Celement target(TargetMaterial());
    partners.nuclei = {beam, target, SettingFragment(), target};
}

QWidget* PartnersDialog::PartnersBox()
{
    // The button ids have a gap between B and C, so they are listed; the other ids of a row are a
    // base plus i.
    const struct { const char* letter; int button; const char* text; } lines[] = {
        {"A", BeamButton, "Beam"}, {"B", TargetButton, "Target"},
        {"C *", FragmentButton, "Fragment"}, {"D *", ResidualButton, "Residual"}};
    QList<Row> rows = {{Gap(), Gap(), Gap(), "ME  [MeV]", "Excitation Energy"}};
    const int digit = fontMetrics().horizontalAdvance('0');
    for (const int i : {P::A, P::B, P::C, P::D}) {
        rows << Row{lines[i].letter, Button(lines[i].button, lines[i].text), Label(Name + i), Label(MassExcess + i),
                    Edit(Excitation + i, Positive, 20), "MeV"};
        Control(Name + i)->setMinimumWidth(7 * digit);
        Control(Excitation + i)->setMaximumWidth(10 * digit);
        for (const int id : {MassExcess, Excitation}) KeepPlaceWhenHidden(Control(id + i));
        SetText(Excitation + i, "0");
    }
    // D follows from the other three, so it cannot be chosen.
    Enable(ResidualButton, false);
    return Group("Participants", rows);
}

void PartnersDialog::ShowPartners()
{
    for (const int i : {P::A, P::B, P::C, P::D}) {
        SetText(Name + i, partners.nuclei[i].GetName());
        const double massExcess = partners.GetMassExcess(i);
        SetText(MassExcess + i, HasValue(massExcess) ? NumberText("%.2f", massExcess) : "unknown");
    }
}

// The beam is held twice, with its energy in beam and as partner A; both must change together.
bool PartnersDialog::ChooseBeam()
{
    if (!EditBeam(Here(), beam)) return false;
    partners.nuclei[P::A] = beam;
    return true;
}

bool PartnersDialog::ChooseNucleus(int partner, const char* title)
{
    // The dialog edits a copy, so cancelling leaves the partner as it was.
    const Celement& now = partners.nuclei[partner];
    Celement chosen(now.GetZ(), now.GetN());    // the dialog knows neither neutrons nor photons
    if (TCNSDlg(Here(), chosen, title, ChartButton::None).exec() != Accepted) return false;
    partners.nuclei[partner] = chosen;
    return true;
}
