/*
 * Edits the settings of the convolution model and shows its results for three ways of getting the
 * separation energy, one row each. The cells are live: they work on the shared options, and
 * Recalculate reads the options back to refresh the rows. AreSettingsValid guards that loop, the
 * plots and the closing with OK, so the model is not run here on numbers out of range. The
 * Gaussian box is filled once, for comparison.
 */
#include "dialogs/models/fragmentation/convolutiondlg.h"

#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plots/choice/systematicsdlg.h"
#include "plots/showplot.h"
#include "reactions/fragmentation/convolutionplots.h"
#include "reactions/fragmentation/modelcomparison.h"
#include "reactions/fragmentwidth.h"
#include "reactions/mechanismnames.h"
#include "reactions/reactionline.h"

// Tests the options of all three modes, not just the chosen one, because Recalculate works out all
// three rows. Coefficients must lie in 0.01 to 100 and shifts in -1 to 100, limits included;
// SigmaConvol has a lower limit alone. A NaN fails these comparisons and so counts as invalid.
static bool AreSettingsValid()
{
    const OptionRecord& options = Options();
    const auto isWithin = [](double value, double low) { return value >= low && value <= 100; };
    for (int mode = 0; mode < 3; ++mode)
        if (!isWithin(options.CoefConv[mode], 0.01) || !isWithin(options.ShiftConv[mode], -1)) return false;
    return options.SigmaConvol >= 0.1 && isWithin(options.MomentumModelSurfaceG, 0.01);
}

TConvolutionDlg::TConvolutionDlg(Host host)
    : ModelDialog(9, host, "Convolution of Gaussian (Fragmentation) and Exponent (Friction) distributions")
{
    Require(AreSettingsValid, "Error!", "Check cells!");
    Arrange({{Heading(Label(ReactionLine, GetReactionLine().c_str()))},
             {GaussianBox()},
             {ConvolutionBox()},
             {Beside({ActionButton(Plot1D, "Plot 1D", "plot",
                                   [this] { if (CheckCells()) ShowPlot(Here(), MakeMomentumDistributionPlot()); }),
                      ActionButton(PlotAnalysis, "Plot - Conv.Analysis", "plot2d", [this] { CmPlotAnalysis(); }),
                      Reference("(*)   - with Gamma-factor"), Heading(Label(Error, "ERROR!"))})}},
            {});
    // Comes last, as it writes into labels that the boxes above have created.
    Recalculate();
}

QWidget* TConvolutionDlg::GaussianBox()
{
    // Holds the values of the Gaussian model as they are when the dialog opens. Recalculate leaves
    // this box alone, since the cells below belong to the convolution.
    const GaussianModel model;
    QWidget* box = Group("Settings for Gaussian distribution",
                         {{"P0  (MeV/C) =", Label(BeamMomentum), "      Mom.distribution =", Label(GaussianName)},
                          {"Vf/Vb from settings =", Label(GaussianRatio),
                           Formula("&nbsp; &nbsp; &nbsp; σ<sub>0</sub> ="),
                           Beside({Label(GaussianCoefficient), "MeV/c", Formula("&nbsp; &nbsp; &nbsp; σ<sub>∥</sub> ="),
                                   Label(GaussianWidth), "MeV/c  (*)"})}});
    ShowResult(BeamMomentum, "%.0f", model.P0);
    SetText(GaussianName, WidthMethodNames[model.widthMethod]);
    SetNumber(GaussianRatio, "%.3f", model.ratio);
    // Not each width method has a coefficient; a blank then stands in the cell instead of a
    // number.
    SetText(GaussianCoefficient, HasValue(model.coefficient) ? NumberText("%.1f", model.coefficient) : " ");
    SetNumber(GaussianWidth, "%.1f", model.uncorrectedWidth);
    return box;
}

QWidget* TConvolutionDlg::ConvolutionBox()
{
    OptionRecord& options = Options();
    QList<Row> rows = LiveChoice({{Mode, "Energy from Qg"}, {Mode + 1, "Excitation from dSurface"},
                                  {Mode + 2, "Qg + dSurface"}}, options.convolutionMode);
    // Row i belongs to mode i. This holds just until the headings are put in front, so the cells
    // must be added before the two prepends below.
    for (int i = 0; i < 3; ++i)
        rows[i] << Label(Separation + i) << LiveNumber(Coefficient + i, Positive, "%.4f", options.CoefConv[i])
                << LiveNumber(Shift + i, Positive, "%.4f", options.ShiftConv[i]) << Label(Width + i) << Label(Tau + i)
                << Label(PeakMomentum + i) << Label(PeakRatio + i) << Label(MeanRatio + i);
    rows.prepend({"Separation Energy", "Es\nMeV", "coef", "shift", "FWHM / 2.355  (*)\nMeV/c", "tau\nMeV/c",
                  "P(Ymax)\nMeV/c", "Vf/Vb\npeak", "Vf/Vb\nmean"});
    // Prepended after the column headings, so the formula ends up above them.
    rows.prepend({Formula("f(p) = Gauss(p<sub>0</sub>, σ) ⊗ exp(p / τ);&nbsp; &nbsp; τ = coef · √(A<sub>f</sub> "
                          "E<sub>s</sub>);&nbsp; &nbsp; E(p<sub>0</sub>) = E − shift · E<sub>s</sub> / A<sub>f</sub>;"
                          "&nbsp; &nbsp; σ² = σ<sub>conv</sub>² A<sub>f</sub> (A<sub>p</sub> − A<sub>f</sub>) / "
                          "(A<sub>p</sub> − 1)")});
    rows << Row{Beside({Formula("σ<sub>conv</sub> ="), LiveNumber(Sigma, Positive, "%.2f", options.SigmaConvol),
                        "MeV/c",
                        "      g =", LiveNumber(SurfaceCoefficient, Positive, "%.3f", options.MomentumModelSurfaceG),
                        "MeV/fm^2"})};
    // The surface coefficient is shown for information and still takes part in the range test.
    SetReadOnly(SurfaceCoefficient);
    return Group("Settings for convolution", rows);
}

void TConvolutionDlg::Recalculate()
{
    const bool valid = AreSettingsValid();
    Show(Error, !valid);
    for (int mode = 0; mode < 3; ++mode) {
        // While a value is wrong the mode cannot be changed, but the cells of the chosen mode stay
        // open, so the user can correct the entry there.
        Enable(Mode + mode, valid);
        for (int cell : {Coefficient + mode, Shift + mode}) SetReadOnly(cell, mode != Options().convolutionMode);
        // Skips just the calculation, not the loop: the remaining rows still need their cells
        // opened or closed. The old results stay on view beside the error label.
        if (!valid) continue;
        // The mode is passed in explicitly, so each row gets its own result whichever mode is
        // chosen.
        const ConvolutionResult result = GetConvolutionResult(SettingFragment(), Projectile().energy_MeVu, -1, mode);
        ShowResult(Separation + mode, "%.1f", result.separationEnergy);
        ShowResult(Width + mode, "%.1f", result.width);
        ShowResult(Tau + mode, "%.1f", result.tau);
        ShowResult(PeakMomentum + mode, "%.0f", result.peakMomentum);
        ShowResult(PeakRatio + mode, "%.3f", result.peakRatio);
        ShowResult(MeanRatio + mode, "%.3f", result.meanRatio);
    }
}

bool TConvolutionDlg::CheckCells()
{
    // The plots read the live options before OK has tested them, so both plot buttons ask here
    // first.
    if (!AreSettingsValid()) user.Show(Box::Error, "Error!", "Check cells!");
    return AreSettingsValid();
}

void TConvolutionDlg::CmPlotAnalysis()
{
    PlotTypeChoice choice;
    PlotTypeRange range;
    // The test stands first, so with wrong settings the user gets the message and the plot type is
    // not asked for at all.
    if (CheckCells() && TPlotCS_VelocityConvolution_Dlg(Here(), choice, range).exec() == Accepted)
        ShowPlot(Here(), MakeConvolutionAnalysisPlot(choice, range));
}
