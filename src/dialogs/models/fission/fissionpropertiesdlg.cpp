/*
 * Edits the fission settings for cross sections, shells, excitation energy and angles of the
 * fragments. The shell cells differ from the others in that ReadShellCell copies each valid entry
 * into Options() during typing, so that the potential energy plot can show it before OK. The same
 * range test, IsShellCellValid, guards both that copying and the acceptance of the dialog. The
 * constructor remembers the options so that they can be put back.
 */
#include "dialogs/models/fission/fissionpropertiesdlg.h"

#include "dialogs/models/suppressiondlg.h"
#include "evaporation/plots/fissionfragmentplots.h"
#include "platform/options.h"
#include "plots/showplot.h"

using Dlg = TFissionPropertiesDlg;
// Position, strength and curvature of the first set, then of the second. PutShells relies on this
// order for its six texts.
static constexpr int ShellCells[] = {Dlg::ShellPosition,     Dlg::ShellStrength,     Dlg::ShellCurvature,
                                     Dlg::ShellPosition + 1, Dlg::ShellStrength + 1, Dlg::ShellCurvature + 1};

TFissionPropertiesDlg::TFissionPropertiesDlg(Host host) : ModelDialog(15, host, "Fission properties")
{
    OptionRecord& options = Options();
    Require([this] { return std::ranges::all_of(ShellCells, [this](int id) { return IsShellCellValid(id); }); },
            "1<N<500\n-50<dU<0\n0<C<30", "Check \"shell\" cells!");
    // The condition does not ask which energy method is chosen, so the cell needs a valid value
    // even while Recalculate keeps it disabled.
    Require([this] { return Value(Factor) > 0 && Value(Factor) <= 0.2; }, "parameter should be\n0 < \"f\" <= 0.2",
            "Check \"f\"-cell!");

    QWidget* yields = Group("Cross sections",
                            {{SettingBox(OddEven, "Use Odd-Even corrections for fragments",
                                         options.OddEvenCorrections)},
                             {SettingBox(PostScission, "Include post-scission (n,p,a) evaporation",
                                         options.PostScissionEvaporation)},
                             {ActionButton(Suppression, "Cross section suppression values", "settings",
                                           [this] { TFissionCS_SuppressionDlg(Here()).exec(); })}});
    QWidget* shells = ShellBox();
    Arrange({{Rows({{yields}, {shells}}), Rows({{ExcitationBox()}, {AngleBox()}})}});
    Recalculate();

    for (int* value : {&options.FisAngDistShape, &options.FisMomCutForAngDist, &options.FisTXEmethod,
                       &options.OddEvenCorrections, &options.PostScissionEvaporation})
        edited.Remember(*value);
    for (double* value : {&options.Fis_f, &options.FisEXsigma}) edited.Remember(*value);
    // Each shell is remembered whole, as any of its three values may change during typing.
    for (FissionShell& shell : options.shellSet) edited.Remember(shell);
}

QWidget* TFissionPropertiesDlg::ShellBox()
{
    QList<Row> rows = {{"", "Shell position\n(N sh,i)", "Strength\n(dUi) (MeV)", "Curvature\n(2C sh,i) (MeV)"}};
    for (int set : {0, 1}) {
        rows << Row{QString::number(set + 1), Edit(ShellPosition + set, Digits, 9),
                    Edit(ShellStrength + set, Signed, 9),
                    Edit(ShellCurvature + set, Signed, 9)};
        const FissionShell& shell = Options().shellSet[set];
        SetNumber(ShellPosition + set, "%.0f", shell.N);
        SetNumber(ShellStrength + set, "%.3f", shell.dU);
        SetNumber(ShellCurvature + set, "%.3f", shell.C);
    }
    // Connected after the cells have been filled, so that filling them cannot write the rounded
    // texts back into the options.
    for (int id : ShellCells) On(id, [=, this] { ReadShellCell(id); });

    return Group("Parameters for shell structures **",
                 {{Rows(rows)},
                  {ActionButton(OriginalShells, "Put original values *1*", "",
                                [this] { PutShells({"82", "-2.5", "1.4", "90", "-5.5", "0.16"}); }),
                   ActionButton(Shells2005, "Put \"2005\" values *2*", "",
                                [this] { PutShells({"83", "-2.65", "0.7", "90", "-3.8", "0.15"}); })},
                  {Reference("*1*  J.Benlliure et al., Nucl.Phys. A628 (1998) 458\n*2*  KOVA++ v.7.5 documentation")},
                  {ActionButton(PotentialPlot, "Potential energy plot", "plot",
                                [this] { ShowPlot(Here(), PlotFissionPotentialEnergy()); })}});
}

QWidget* TFissionPropertiesDlg::ExcitationBox()
{
    OptionRecord& options = Options();
    QList<Row> rows = Choice(DissipatedEnergy,
                             {"Dissipated energy   [NPA 628(1998)458]\n      TXE  =   E*  -  Bf  +   Edis ",
                              "Reaction Q-value [EPhysJA14(2002)459]\n      TXE  =  (a1 + a2)  ( f Q )^2  +  E*"},
                             options.FisTXEmethod);
    // Both buttons are connected, since the factor belongs to the Q-value method only and
    // Recalculate must switch its cell on and off.
    for (int id : {DissipatedEnergy, QValue}) On(id, [this] { Recalculate(); });
    rows << Row{Rows({NumberRow(Factor, "f =", "default\n0.0035", "%.5f", options.Fis_f),
                      NumberRow(Width, "Standard deviation of the\nfragment excitation energy", "MeV", "%.5f",
                                options.FisEXsigma, 0, 1e4)})};
    return Group("Total excitation energy of fragments (TXE)", rows);
}

QWidget* TFissionPropertiesDlg::AngleBox()
{
    OptionRecord& options = Options();
    QLayout* shape = InLine(Choice(Isotropic, {"Isotropic", "Anisotropic"}, options.FisAngDistShape));
    Enable(Anisotropic, false);
    return Group("Angular distribution of fragments",
                 {{shape},
                  {Group("Cut by the momentum slits",
                         Choice(MomentumCut,
                                {"Do not use", "Use just for \"MatrixKinematics\" class",
                                 "Use for all  Angular Distributions (default)"},
                                options.FisMomCutForAngDist))}});
}

bool TFissionPropertiesDlg::IsShellCellValid(int id) const
{
    const double value = Value(id);
    // The kind of cell follows from the order of the ids: positions start at 3390, strengths at
    // 3393 and curvatures at 3396. Zero is refused for all three kinds, while the outer limits
    // 500, -50 and 30 are accepted.
    if (id < ShellStrength) return value > 0 && value <= 500;
    return id < ShellCurvature ? value >= -50 && value < 0 : value > 0 && value <= 30;
}

void TFissionPropertiesDlg::ReadShellCell(int id)
{
    // An entry out of range is ignored, so the options and the plot keep the last valid value.
    if (!IsShellCellValid(id)) return;
    FissionShell* shells = Options().shellSet;
    // The distance from the first id of its kind is the index of the set: 3394 is a strength, and
    // 3394 - 3393 = 1 means the second shell. The position is stored as a whole number.
    if (id < ShellStrength) shells[id - ShellPosition].N = static_cast<int>(Number(id));
    else if (id < ShellCurvature) shells[id - ShellStrength].dU = Number(id);
    else shells[id - ShellCurvature].C = Number(id);
}

void TFissionPropertiesDlg::PutShells(const std::array<const char*, 6>& texts)
{
    for (std::size_t i = 0; i < texts.size(); ++i) {
        SetText(ShellCells[i], texts[i]);
        // Called directly, so the options are filled whether or not SetText sets off the cell's
        // handler. The fifth text, for example, goes to ShellStrength + 1 and from there into dU
        // of the second shell.
        ReadShellCell(ShellCells[i]);
    }
}
