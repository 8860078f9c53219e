/*
 * Lets the user set up a two-body reaction and shows its Q-value. A new beam, target or fragment
 * goes through UpdateResidual, which derives D and ends in ShowParticipants; a changed excitation
 * needs just the latter. GetKinematics then reads the partners and excitations stored by these
 * two.
 */
#include "calculators/kinematics/utildifcsdlg.h"

#include "platform/novalue.h"
#include "platform/text.h"
#include "reactions/reactioncinematique.h"
#include "ui/windowtools.h"

#include <QtWidgets>

using P = ReactionPartners;

TUtilDifCSDlg::TUtilDifCSDlg(Host host)
    : PartnersDialog(host, "Two-body reactions : Differential Cross Section, Converter LAB <-> CM")
{
    Tint(this, {180, 188, 198}, {50, 0, 50});
    Arrange({{"A + B  =>  C * + D *"},
             {PartnersBox()},
             {Beside({Button(EnergyButton, "Beam energy = "), Label(Energy)})},
             {Label(QValue)}});
    SetText(Cancel, "Quit");
    for (const int i : {P::A, P::B}) Enable(Excitation + i, false);
    UpdateResidual();

    for (const int id : {BeamButton, EnergyButton}) On(id, [this] { if (ChooseBeam()) UpdateResidual(); });
    On(TargetButton, [this] { if (ChooseNucleus(P::B, "Target")) UpdateResidual(); });
    On(FragmentButton, [this] { if (ChooseNucleus(P::C, "Fragment")) UpdateResidual(); });
    for (const int i : {P::C, P::D}) On(Excitation + i, &TUtilDifCSDlg::ShowParticipants);
    // Without a Q-value, as when a mass is unknown, the dialog is not accepted.
    Require([this] { return HasValue(partners.GetQValue()); }, "Check Mass Excess of reaction's components");
}

void TUtilDifCSDlg::UpdateResidual()
{
    partners.DeriveTwoBodyResidual();
    // A residual without protons, such as a neutron, gets no excitation. The cell is reset before
    // ShowParticipants reads it, so an old number cannot linger.
    const bool excitable = partners.nuclei[P::D].GetZ() > 0;
    Enable(Excitation + P::D, excitable);
    if (!excitable) SetText(Excitation + P::D, "0");
    ShowParticipants();
}

void TUtilDifCSDlg::ShowParticipants()
{
    ShowPartners();
    SetText(Energy, Format("%.1f MeV/u", beam.energy_MeVu));
    // One cell without a value blanks the Q-value line, so no result appears for a half-typed
    // number.
    bool complete = true;
    for (const int i : {P::C, P::D}) {
        complete &= HasValue(Value(Excitation + i));
        partners.excitation_MeV[i] = Number(Excitation + i);
    }
    const double q = complete ? partners.GetQValue() : NoValue;
    SetText(QValue, HasValue(q) ? Format("Q-value =  %.2f MeV", q) : " ");
}

ReactionCinematiqueDistribution TUtilDifCSDlg::GetKinematics() const
{
    const auto& [a, b, c, d] = partners.nuclei;
    return {beam.energy_MeVu, a, b, c, d, 0, 0, partners.excitation_MeV[P::C], partners.excitation_MeV[P::D], false};
}
