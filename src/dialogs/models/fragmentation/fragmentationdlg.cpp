/*
 * Lets the user choose how velocity, momentum width and cross section of projectile fragments are
 * calculated, and compares the results of the methods. Three pages of live controls work on the
 * shared options; after a change, Recalculate greys what the chosen methods do not use and fills
 * the result labels from a new ModelComparison. One rule ties two pages together: the convolution
 * method must be chosen for both velocity and width, or for neither. FollowVelocityMethod and
 * FollowWidthMethod restore it after a click, and accept checks it once more.
 */
#include "dialogs/models/fragmentation/fragmentationdlg.h"

#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/apfexdlg.h"
#include "dialogs/models/fragmentation/convolutiondlg.h"
#include "dialogs/models/fragmentation/friedmandlg.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "reactions/epax.h"
#include "reactions/fragmentation/modelcomparison.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/mechanismnames.h"
#include "reactions/reactionline.h"
#include "windows/lists/listwin.h"

#include <QTabWidget>

// The convolution model gives velocity and width together, or neither.
static bool IsConvolutionConsistent()
{
    // Compares two yes/no answers: velocity C with width [1] gives true == false, which breaks the
    // rule, while velocity A with width [2] gives false == false and is fine.
    return (Options().velocityMethod == ConvolutionVelocity) == (Options().widthMethod == ConvolutionWidth);
}

TFragmentationDlg::TFragmentationDlg(Host host) : ModelDialog(7, host, "Projectile fragmentation")
{
    Arrange({{Heading(Label(ReactionLine, GetReactionLine(BeamMark::On).c_str()))},
             {Pages(Tabs, {{"Fragment velocity", VelocityPage()},
                           {"Momentum distribution", MomentumPage()},
                           {"Cross section, Excitation energy and etc", CrossSectionPage()}})}});
    OnHelp(18820);

    // These values are filled in here once; Recalculate does not touch them.
    const TwoBodyComparison twoBody;
    // A ratio of 0 or below means that there is no two-body result to show.
    SetText(TwoBodyRatio, twoBody.ratio > 0 ? Format("%.3f", twoBody.ratio) : "N/A");
    ShowResult(TwoBodyAngle, "%.1f", twoBody.angle_deg);
    ShowResult(CentreOfMassRatio, "%.3f", twoBody.centreOfMassRatio);
    // Needs the controls of all three pages, so it comes after Arrange.
    Recalculate();
}

// ---------------------------------------------------------------- pages

QList<Row> TFragmentationDlg::VelocityPage()
{
    OptionRecord& options = Options();
    // The rows are addressed by enumerator further down, as in methods[BorrelVelocity]. The list
    // must therefore follow the numbering of the velocity methods from 0, without a gap.
    QList<Row> methods = LiveChoice({{Velocity + int(ConstantVelocity), "Constant"},
                                     {Velocity + int(BorrelVelocity), "Calculation  - A"},
                                     {Velocity + int(RamiVelocity), "Calculation  - B"},
                                     {Velocity + int(ConvolutionVelocity), "Calculation  - C"},
                                     {Velocity + int(TwoBodyVelocity), "Calculation  - D  [from two-body reaction]"},
                                     {Velocity + int(MorrisseyVelocity), "Calculation  - E"}}, options.velocityMethod);
    // Runs while the list holds nothing but the methods. The rows for dE/dA and the check boxes
    // are appended later; with them in the list, the loop would tie the handler to ids that are no
    // velocity methods.
    for (int method = 0; method < methods.size(); ++method)
        On(Velocity + method, &TFragmentationDlg::FollowVelocityMethod);
    methods[ConstantVelocity]
        << Beside({"V fragment / V beam =", LiveNumber(ConstantRatio, Positive, "%.4f", options.V0)});
    methods[BorrelVelocity] << Reference("V.Borrel et al., Z.Phys. A314 (1983) 191");
    methods[RamiVelocity] << Reference("F.Rami et al., Z.Phys. A318 (1984) 239");
    methods[ConvolutionVelocity] << Reference("Convolution of a Gaussian and a friction tail");
    methods[MorrisseyVelocity] << Reference("D.J.Morrissey, PRC 39 (1989) 460");
    // The empty first cell puts the numbers of method E under its button. The check boxes that
    // follow are additions to the chosen method and not further choices.
    methods << Row{"",
                   Rows({{"dE/dA =", LiveNumber(MorrisseyLoss, Positive, "%.4f", options.K_Morr), "at Afrag = Aproj"},
                             {"dE/dA =", LiveNumber(MorrisseyLossAtHalf, Positive, "%.4f", options.K_MorHalf),
                              "at Afrag = Aproj / 2"},
                             {"Vf / Vb =", Label(MorrisseyRatio), Reference("(both default 8 MeV)")}})}
            << Row{LiveBox(TwoBodyLimit, "Velocity after reaction can not exceed fragment velocity from two-body\n"
                                         "reaction kinematics (at 0 degree). It is important for pick-up reactions!",
                           options.VelocityExceed)}
            << Row{LiveBox(Symmetry, "Assume symmetric velocity distribution around Aproj / 2.\n"
                                     "Important for light fragment production.", options.symmetryHalfBeam)}
            << Row{LiveBox(PickupShift, "Use velocity shift for pick-up reactions\nR.Pfaff et al., PRC 51 (1995) 1348",
                           options.pfaffPickup)}
            << Row{LiveBox(NoExchangeShift, "Exclude this shift for (p,n) and (n,p) reactions ",
                           options.ChargeExchangePfaff)};

    // The formula is there for the reader; the ratio in the last row comes from ModelComparison.
    // By the formula, Bn = 8, Ap = 48, Af = 40 and E = 100 give √(1 − 64 / 4000) = 0.992, to which
    // s is added. The shift may be negative, so its cell accepts a minus sign.
    QWidget* borrel = Group(
        "A  -  V.Borrel et al.",
        {{Formula("V<sub>f</sub>/V<sub>b</sub> = √(1 − B<sub>n</sub> (A<sub>p</sub> − A<sub>f</sub>) / "
                  "(A<sub>f</sub> E)) + s")},
         {"Energy necessary to ablate\none nucleon (Bn)",
          LiveNumber(BorrelEnergy, Positive, "%.2f", options.BindingEnergyVV0), "MeV (default 8)"},
         {"Shift of  Vf/Vb relation velocity (s)", LiveNumber(BorrelShift, "0-9. -", "%.4f", options.ShiftVV0),
          " (default 0)"},
         {"Vf / Vb", Label(BorrelRatio)}});

    // The coefficient that the velocity models use is set nowhere.
    Edit(SurfaceCoefficient, Positive, 6)->setEnabled(false);
    // This is a plain cell and not a live one, so its text has to be set by hand.
    SetNumber(SurfaceCoefficient, "%.3f", options.MomentumModelSurfaceG);
    QWidget* rami = Group("B -  F.Rami et al.",
                          {{Formula("V<sub>f</sub>/V<sub>b</sub> = √(1 − S / (A E))"), "g (MeV/fm2)",
                            Control(SurfaceCoefficient)},
                           {LiveBox(RamiPrefragment, "use prefragment option", options.Prefragment_Rami),
                            "Prefragment Mass", Label(RamiMass)},
                           {Beside({"Vf / Vb", Label(RamiRatio)}), "S(MeV)", Label(RamiSurface)}});
    // Opens the same settings as the button on the momentum page, since one convolution model
    // supplies both velocity and width.
    QWidget* convolution = Group(
        "C -  convolution",
        {{"Vf / Vb (peak)", Label(ConvolutionRatio),
          Beside({ActionButton(VelocityConvolutionSettings, "settings", "settings",
                               [this] { CmConvolutionSettings(); })})}});
    QWidget* information = Group("Information (only for simple target)",
                                 {{"Vfrag /Vbeam  from two-body reaction", Label(TwoBodyRatio), "  Angle (deg)",
                                   Label(TwoBodyAngle)},
                                  {"V of C.M. / Vbeam ", Label(CentreOfMassRatio)}});

    // The lower line shows the ratios that count in the end, while the boxes above show what the
    // single methods give.
    return {{Group("Mean Fragment velocity", methods), Rows({{borrel}, {rami}, {convolution}, {information}})},
            {Beside({"Final relation Vf/Vb been used in the\nprogram for the setting fragment", "    mean =",
                     Heading(Label(MeanRatio)), "    peak =", Heading(Label(PeakRatio))}),
             Beside({ActionButton(WriteFile, " Write distribution\n parameters to file", "save",
                                  [this] { CmWriteVelocityFile(); })})}};
}

// Builds the page of the width methods, with the corrections and the perpendicular width below
// them. Each method row is filled up to five cells, with the resulting width in the last one, so
// that the results stand in one column and can be compared.
QList<Row> TFragmentationDlg::MomentumPage()
{
    OptionRecord& options = Options();
    QList<Row> methods = LiveChoice({{Width + int(GoldhaberWidth), "[1]  Goldhaber"},
                                     {Width + int(MorrisseyWidth), "[2]  Morrissey"},
                                     {Width + int(FriedmanWidth), "[3]  Friedman"},
                                     {Width + int(ConvolutionWidth), "[4]  Universal parameterization\n(Convolution)"}},
                                    options.widthMethod);
    // Must run before the heading is prepended: from then on row 0 is the heading and the index no
    // longer equals the width method.
    for (int method = 0; method < methods.size(); ++method) On(Width + method, &TFragmentationDlg::FollowWidthMethod);
    // Makes the cell of a method's coefficient. LiveNumber is given the option by reference, so
    // the caller must pass a field of the options record.
    const auto coefficient = [this](const char* symbol, int id, double& value) {
        QWidget* const name = Formula(symbol);
        // The width is measured on the longest symbol in plain letters, because the markup in the
        // formula text would be counted as characters.
        name->setMinimumWidth(fontMetrics().horizontalAdvance("σconv ="));    // the cells stand below each other
        return Beside({name, LiveNumber(id, Positive, "%.1f", value), "MeV/c"});
    };
    // By the formula, σ0 = 90 with Ap = 48 and Af = 40 gives √(8100 · 40 · 8 / 47) = 234.8 MeV/c.
    // The width goes to 0 when no nucleon is removed.
    methods[GoldhaberWidth]
        << Reference("PLB 53 (1974) 306")
        << Formula("σ² = σ<sub>0</sub>² A<sub>f</sub> (A<sub>p</sub> − A<sub>f</sub>) / (A<sub>p</sub> − 1)")
        << coefficient("σ<sub>0</sub> =", Sigma0, options.Sigma0) << Label(GoldhaberResult);
    methods[MorrisseyWidth] << Reference("PRC 39 (1989) 460")
                            << Formula("σ² = σ<sub>M</sub>² (A<sub>p</sub> − A<sub>f</sub>)")
                            << coefficient("σ<sub>M</sub> =", SigmaM, options.SigmaM) << Label(MorrisseyResult);
    methods[FriedmanWidth] << Reference("PRC 27 (1983) 569") << Formula("σ² = ħ² μ √(1 + y) / (2 x<sub>0</sub>)")
                           << Beside({ActionButton(FriedmanSettings, "settings", "settings", [this] {
                                  // The answer is not looked at: the widths are worked out anew
                                  // after a cancel too.
                                  TFriedmanDlg(Here()).exec();
                                  Recalculate();
                              })})
                           << Label(FriedmanResult);
    methods[ConvolutionWidth]
        << Reference("Gaussian ⊗ exponent")
        << Beside({ActionButton(WidthConvolutionSettings, "settings", "settings", [this] { CmConvolutionSettings(); })})
        << coefficient("σ<sub>conv</sub> =", SigmaConvol, options.SigmaConvol) << Label(ConvolutionResultWidth);
    // Four empty cells move the heading over the fifth column, where the results are. A cell added
    // to the method rows needs another empty one here.
    methods.prepend({"", "", "", "", Formula("σ<sub>∥</sub> (MeV/c)")});
    methods << Row{Beside({"Asymmetry coefficient for\nGaussian-like distributions [1-3]", "    alpha (%) =",
                           LiveNumber(Asymmetry, Signed, "%.4f", options.Asymmetry),
                           Button(AsymmetryHelp, "Help", "help")})};
    // The allowed characters cannot limit the size of the number, so the range is tested by this
    // handler.
    On(Asymmetry, &TFragmentationDlg::CheckAsymmetry);
    OnManualPage(AsymmetryHelp, "9_4/9_4_1/9_4_1.pdf");

    QWidget* corrections = Group(
        "Corrections of the momentum distribution width",
        {{LiveBox(CoulombCorrection, "[a] Coulomb energy correction", options.sigmaCorr[0]),
          Formula("× √(1 − V<sub>C</sub> / E<sub>cm</sub>)")},
         {LiveBox(MassCorrection, "[b] Particle mass correction", options.sigmaCorr[1]),
          Reference("E.J.Moniz et al., PRL 26 (1971) 445")},
         {"Sigma0(M) corrected, [MeV/c]", Label(CorrectedCoefficient)}});
    // The perpendicular width adds a second term in squares to the parallel one. With σ∥ = 200, σD
    // = 195, Ap = 48 and Af = 40 the formula gives √(40000 + 38025 · 1560 / 2256) = 257.5 MeV/c.
    // For Af = 1 the second term is 0.
    QWidget* perpendicular = Group(
        "Perpendicular momentum distribution",
        {{Formula("σ<sub>⊥</sub>² = σ<sub>∥</sub>² + σ<sub>D</sub>² A<sub>f</sub> (A<sub>f</sub> − 1) / "
                  "(A<sub>p</sub> (A<sub>p</sub> − 1))")},
         {Formula("σ<sub>D</sub> ="), LiveNumber(SigmaD, Positive, "%.1f", options.SigmaD), "MeV/c"},
         {Formula("σ<sub>⊥</sub> ="), Label(PerpendicularResult), "MeV/c"}});
    return {{Group("Parallel momentum distribution", methods)},
            {corrections, perpendicular},
            {Beside({"Parallel momentum distribution been used in the program (MeV/c) =", Heading(Label(UsedWidth)),
                     "    with Gamma-factor = ", Heading(Label(UsedLaboratoryWidth))})}};
}

// Builds the page of the cross section model, with buttons to the evaporation and excitation
// settings on which the other two pages depend as well.
QList<Row> TFragmentationDlg::CrossSectionPage()
{
    OptionRecord& options = Options();
    // A copy of the shared names, so that the literature can be added for this list without
    // changing the names elsewhere. Position in the list equals method number, so entries must not
    // be sorted or left out.
    std::vector<std::string> models(std::begin(CrossSectionMethodNames), std::end(CrossSectionMethodNames));
    models[EPAX_100] += "   K.Summerer et al., PRC 42 (1990) 2546";
    models[EPAX_215] += "   K.Summerer, B.Blank, PRC 61 (2000) 034607";
    models[EPAX_31a] += "   K.Summerer, PRC 86 (2012) 014601";

    // These cells can be edited just under the modified EPAX 2.15; UpdateControls locks them for
    // the other models. The numbers in brackets are the standard values, given so the user can
    // find the way back.
    QWidget* coefficients = Group(
        "Coefficients for modified EPAX 2.15",
        {{"normalization", "n-rich slope", "p-rich slope"},
         {"U_norm [1.0]", "Un [1.65]", "U1 [1.79]", "U2 [4.72e-3]", "U3 [-1.3e-5]"},
         {LiveNumber(EpaxNorm, Positive, "%.4f", options.EPAX_p_Norm), LiveNumber(EpaxUn, Real, "%.4f", options.EPAX_p_Un),
          LiveNumber(EpaxUp0, Real, "%.4f", options.EPAX_p_Up0), LiveNumber(EpaxUp1, Real, "%.4g", options.EPAX_p_Up1),
          LiveNumber(EpaxUp2, Real, "%.4g", options.EPAX_p_Up2)},
         {LiveBox(EpaxLightElements, "Use corrections for H,He,Li production cross sections", options.EPAX_p_H)}});
    QWidget* crossSections = Group(
        "Cross Sections",
        {{LiveList(CrossSectionModel, models, options.crossSectionMethod)},
         {LiveBox(FastMode, "\"FAST\" mode for\nAbrasion-Ablation calculations*", options.AA_fast),
          Reference("* use this mode only for heavy projectiles as Uranium.\n"
                    "Evaporation distribution dimension is equal to 8.")},
         {coefficients}});

    // The prefragment, and with it velocity and width, follow the evaporation and the excitation energy.
    Cell evaporation = ActionButton(PrefragmentOptions, "Prefragment and Evaporation options", "evaporation",
                                    [this] {
        // The nucleus is handed over as it stands, unlike in the excitation dialog below, which is
        // first set to the setting fragment.
        TApfDlg(Here(), CurrentNucleus(), TApfDlg::Full).exec();
        Recalculate();
    });
    Cell excitation = ActionButton(ExcitationOptions, "Excitation energy for Abrasion-Ablation model", "energy",
                                   [this] {
        // The dialog works on the current nucleus, so this is set to the setting fragment first.
        // The assignment is not undone afterwards: the setting fragment stays the current nucleus.
        CurrentNucleus() = SettingFragment();
        TApfExDlg(Here(), CurrentNucleus()).exec();
        Recalculate();
    });
    return {{Beside({evaporation, excitation})}, {crossSections}};
}

// ---------------------------------------------------------------- what the user does

void TFragmentationDlg::UpdateControls()
{
    // Opens the cells that the chosen methods use and closes the others. It looks at the options
    // and not at the buttons, so the options must be up to date before the call.
    const int velocity = Options().velocityMethod, width = Options().widthMethod;
    Enable(ConstantRatio, velocity == ConstantVelocity);
    EnableAll({BorrelEnergy, BorrelShift}, velocity == BorrelVelocity);
    Enable(RamiPrefragment, velocity == RamiVelocity);
    // Method D takes the velocity from the two-body reaction itself, so a limit at that velocity
    // has nothing left to cut.
    Enable(TwoBodyLimit, velocity != TwoBodyVelocity);
    EnableAll({MorrisseyLoss, MorrisseyLossAtHalf}, velocity == MorrisseyVelocity);

    Enable(Sigma0, width == GoldhaberWidth);
    Enable(SigmaM, width == MorrisseyWidth);
    Enable(SigmaConvol, width == ConvolutionWidth);
    // The two corrections are offered for the other three methods but not for Friedman.
    EnableAll({CoulombCorrection, MassCorrection}, width != FriedmanWidth);
    // The asymmetry is meant for the Gaussian-like methods [1] to [3]; the convolution has a tail
    // of its own.
    Enable(Asymmetry, width != ConvolutionWidth);

    const bool modified = Options().crossSectionMethod == EPAX_215_user;
    // Walks through the ids from EpaxNorm to EpaxUp2, so the five coefficients need consecutive
    // ids. Read-only instead of grey keeps the values legible under the other models.
    for (int cell = EpaxNorm; cell <= EpaxUp2; ++cell) SetReadOnly(cell, !modified);
    Enable(EpaxLightElements, modified);
}

// Brings controls and results into line with the options. Code here that changes an option
// directly calls it afterwards, since such a change does not by itself refresh the labels.
void TFragmentationDlg::Recalculate()
{
    UpdateControls();
    // Built anew at each call, so the results belong to the present options. It covers all
    // methods, not just the chosen ones, which is what makes the comparison possible.
    const ModelComparison models;
    ShowResult(BorrelRatio, "% .3f", models.borrel);
    ShowResult(RamiRatio, "%.3f", models.rami);
    ShowResult(MorrisseyRatio, "%.3f", models.morrissey);
    ShowResult(ConvolutionRatio, "%.3f", models.convolutionPeak);
    // The mass has a meaning just with the prefragment option; without it the cell is blank.
    SetText(RamiMass, Options().Prefragment_Rami ? Format("%.1f", models.ramiMass) : " ");
    ShowResult(RamiSurface, "%.1f", models.ramiSurface_MeV);
    ShowResult(MeanRatio, "%.4f", models.mean);
    ShowResult(PeakRatio, "%.4f", models.peak);

    // The place in this list is the width method and also the index into models.widths, so the
    // three orders must agree.
    constexpr int results[] = {GoldhaberResult, MorrisseyResult, FriedmanResult, ConvolutionResultWidth};
    for (int method = 0; method < std::ssize(results); ++method) {
        ShowResult(results[method], "%.1f", models.widths[method].rest);
        // The other methods end here; the chosen one also fills the line at the foot of the page,
        // with its width at rest and in the laboratory.
        if (method != Options().widthMethod) continue;
        ShowResult(UsedWidth, "%.1f", models.widths[method].rest);
        ShowResult(UsedLaboratoryWidth, "%.1f*", models.widths[method].laboratory);
    }
    SetText(CorrectedCoefficient,
            HasValue(models.correctedCoefficient) ? Format("%.1f", models.correctedCoefficient) : " ");
    ShowResult(PerpendicularResult, "%.1f", models.perpendicularWidth);
}

// The method just clicked wins and the width follows it. With C and [4] chosen, a click on A
// leaves [4] without its partner, so the width falls back to [1]; a click on C brings [4] whatever
// the width was.
void TFragmentationDlg::FollowVelocityMethod()
{
    if (IsConvolutionConsistent()) return;
    const bool convolution = Options().velocityMethod == ConvolutionVelocity;
    // The option is set before the button is checked. Should the check call FollowWidthMethod, it
    // finds a matching pair and returns, so the two handlers cannot chase each other.
    Options().widthMethod = convolution ? ConvolutionWidth : GoldhaberWidth;
    Check(Width + Options().widthMethod);
    // Comes before the message, so the numbers behind it already belong to the new method.
    Recalculate();
    user.Show(Box::Note, Format("Momentum width calculation has been changed to the %s method!",
                                convolution ? "[4]-\"Convolution\"" : "[1]-\"Goldhaber\""), Attention);
}

// The counterpart of FollowVelocityMethod: here the width wins. Leaving [4] sets the velocity to
// method E, because the earlier choice is not remembered; so going from E to [4] and back ends at
// E, but going from A to [4] and back ends at E as well.
void TFragmentationDlg::FollowWidthMethod()
{
    if (IsConvolutionConsistent()) return;
    const bool convolution = Options().widthMethod == ConvolutionWidth;
    Options().velocityMethod = convolution ? ConvolutionVelocity : MorrisseyVelocity;
    Check(Velocity + Options().velocityMethod);
    Recalculate();
    user.Show(Box::Note,
              convolution ? "Fragment Velocity calculation has been changed to the [C]-\"Convolution\" method!"
                          : "Mean Fragment Velocity calculation has been changed to the [E]-\"EMV\" method!",
              Attention);
}

void TFragmentationDlg::CheckAsymmetry()
{
    // Both limits are allowed: 100 and -100 pass, 100.5 does not. A NaN fails the comparison and
    // is reset too.
    if (std::abs(Options().Asymmetry) <= 100) return;
    // Goes back to 0, the symmetric case, and not to the number that stood there before.
    Options().Asymmetry = 0;
    Recalculate();
    user.Show(Box::Error, "Asymmetry coefficient range is -100% ... +100%", "Wrong value!");
}

void TFragmentationDlg::CmConvolutionSettings()
{
    // A reference to the option, so after the dialog it reads the value that was accepted there.
    double& sigma = Options().SigmaConvol;
    if (TConvolutionDlg(Here()).exec() != Accepted) return;
    // What was accepted there stays, also when it was typed here.
    if (edited.IsChanged()) AnnounceModelChange(commands);
    // From here on the accepted sigma is the remembered one. The question about changes above has
    // to come first, because it still needs the earlier value.
    edited.Remember(sigma);
    // The other dialog changes the option but not this cell, so the text is renewed here.
    SetNumber(SigmaConvol, "%.1f", sigma);
    Recalculate();
}

void TFragmentationDlg::CmWriteVelocityFile()
{
    // Proposes a file named after the setting fragment. The parts are simply joined, so userDir
    // has to end with a separator, and Trim removes blanks around the name.
    const std::string path = user.SaveName("Momentum characteristic files (*.velocity)|*.velocity",
                                           Paths().userDir + "results/" + Trim(SettingFragment().GetName()) + ".velocity");
    // An empty path means that no file was chosen, which is no error and needs no message.
    if (path.empty()) return;
    // The file is opened for reading just when it was written; otherwise the user is told why not.
    if (WriteWholeFile(path, MakeMomentumCharacteristics())) ShowTextFile(Here(), path);
    else user.Show(Box::Error, TellWriteFailure(path), ExtractFileName(path, true));
}

// The last check of the pair. The handlers act on a click, so options that did not match when the
// dialog opened would get through if the user touched neither method.
void TFragmentationDlg::accept()
{
    if (!IsConvolutionConsistent()) {
        // Without OK the dialog stays open and nothing is changed, so the user can choose another
        // pair.
        if (user.Show(Box::OkCancel, "Velocity and Momentum width are calculated both from the convolution mechanism!",
                      Attention) != Answer::Ok)
            return;
        // Both are set, whichever of them was the convolution: A with [4] and C with [1] both end
        // as C with [4].
        Options().velocityMethod = ConvolutionVelocity;
        Options().widthMethod = ConvolutionWidth;
        Check(Velocity + int(ConvolutionVelocity));
        Check(Width + int(ConvolutionWidth));
        Recalculate();
    }
    // Comes last, so the base class finishes with the corrected options.
    ModelDialog::accept();
}
