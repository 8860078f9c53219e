/*
 * Shows the momentum width that Friedman's model gives for the setting fragment, beside the
 * options it rests on. The constructor ties its controls to the shared option record and then
 * calls Recalculate to fill the result labels. Recalculate keeps nothing between calls: it takes
 * the fragment, the core and the options afresh.
 */
#include "dialogs/models/fragmentation/friedmandlg.h"

#include "nucdata/reglage.h"
#include "platform/options.h"
#include "reactions/fragmentwidth.h"
#include "reactions/reactionline.h"

TFriedmanDlg::TFriedmanDlg(Host host) : ModelDialog(8, host, "Friedman's momentum distribution width")
{
    OptionRecord& options = Options();
    QList<Row> energies = LiveChoice({{Mode, "Energy from Qgg"}, {Mode + 1, "Excitation from dSurface"},
                                      {Mode + 2, "Qgg + dSurface"}}, options.friedmanMode);
    // Row i gets label 11502 + i, so the choices must stay in the order of QValue, Surface and
    // Sum.
    for (int i = 0; i < 3; ++i) energies[i] << Label(QValue + i) << "MeV";
    energies << Row{"g (MeV/fm2)", LiveNumber(SurfaceCoefficient, Positive, "%.3f", options.MomentumModelSurfaceG)};
    SetReadOnly(SurfaceCoefficient);

    Arrange({{Heading(Label(ReactionLine, GetReactionLine().c_str()))},
             {Formula("σ<sub>∥</sub>² = ħ² μ √(1 + y) / (2 x<sub>0</sub>),&nbsp; &nbsp; μ = √(2 M E<sub>s</sub>) / ħ,"
                      "&nbsp; &nbsp; x<sub>0</sub> = 1.2 A<sup>1/3</sup> fm")},
             {Group("Energy Separation", energies)},
             {LiveBox(UsePrefragment, "Use prefragment option", options.Prefragment_Fri)},
             {Beside({Label(PrefragmentNameLabel, "Prefragment ="), Label(PrefragmentName),
                      Label(PrefragmentMassLabel, "    Prefragment Mass ="), Label(PrefragmentMass)})},
             {LiveBox(Coulomb, "Use Coulomb energy correction y = Z1*Z2/ x0 / Es  or   y=0", options.Coulomb_Friedman)},
             {Beside({Formula("σ<sub>∥</sub> ="), Heading(Label(Width)), "MeV/c"})}},
            {});
    // The labels have to exist before this first filling.
    Recalculate();
}

void TFriedmanDlg::Recalculate()
{
    const Celement& fragment = SettingFragment();
    const FriedmanCore core = GetFriedmanCore(fragment);
    // Covers ids 11530 to 11533, so these four must stay consecutive.
    for (int id = PrefragmentName; id <= PrefragmentMassLabel; ++id) Show(id, Options().Prefragment_Fri);
    SetText(PrefragmentName, core.nucleus.GetName());
    ShowResult(PrefragmentMass, "%.1f", core.mass);

    // If the setting fragment is the beam itself, all three energies are shown as 0.
    const SeparationEnergy energy = fragment.IsBeam() ? SeparationEnergy{0, 0} : core.separation;
    ShowResult(QValue, "%.1f", energy.qValue_MeV);
    ShowResult(Surface, "%.1f", energy.surface_MeV);
    ShowResult(Sum, "%.1f", energy.qValue_MeV + energy.surface_MeV);
    // The mechanism is named outright, so this is Friedman's figure whichever width method is
    // selected elsewhere.
    ShowResult(Width, "%.1f", MomentumWidthByMechanism(fragment, FriedmanWidth, true, false));
}
