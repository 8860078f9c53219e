/*
 * Edits the options of the fusion model and shows what they give for one reaction, which is fixed
 * when the dialog opens. Recalculate brings the barrier and the angular momenta of that reaction
 * up to date, and the plots and the report then start from it. The de-excitation channels are
 * costly, so GetChannels computes them only when asked and keeps them while the fusion options
 * stay equal. Dialogs opened from here go through FollowChild, which drops the kept channels and
 * recalculates.
 */
#include "dialogs/models/fusion/mechanismfusiondlg.h"

#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/fission/fissionpropertiesdlg.h"
#include "nucdata/compound.h"
#include "nucdata/targetmaterial.h"
#include "plots/showplot.h"
#include "reactions/fusion/fusionplots.h"
#include "reactions/fusion/fusiontexts.h"
#include "windows/lists/listshowwindow.h"
#include "windows/webpages.h"

// The vanishing momenta are made from reaction.compound, so the class must go on declaring
// reaction before vanishingL: members are initialised in the order of declaration.
TMechanismFusionDlg::TMechanismFusionDlg(Host host, FusionMode mode)
    : ModelDialog(14, host, GetFusionModeName(mode)), mode(mode), reaction(TargetMaterial().GetMainIngredient()),
      vanishingL(reaction.compound)
{
    Arrange({{Group("Reaction", {{Heading(Label(ReactionLine, GetFusionLine(reaction).c_str()))}})},
             {Rows(ModelRows()), Rows(ResultRows())},
             {Rows(ButtonRows())}});
    OnManualPage(Help,
                 mode == FusionMode::Residue ? "5_15/kova_5_15.pdf" : "paper/2006_june_reactions_kova.pdf#page=2");
    OnManualPage(TransmissionHelp, "6_2/kova++_6_2.pdf#page=22");
    OnManualPage(PartialWaveHelp, "9_10/9_10_Fusion.pdf");
    // The model check runs on acceptance only when something was changed here. Child dialogs
    // trigger their own in FollowChild.
    connect(this, &QDialog::accepted, this, [this] { if (IsChanged()) commands.Run(CheckModels); });
    if (vanishingL.barfit < 1) Check(FisRot);    // it stands in, whatever the option says
    Recalculate();
}

QList<Row> TMechanismFusionDlg::ModelRows()
{
    // The live controls are given references into the shared options, not copies. The same
    // FusionOptions part is what GetChannels compares to decide whether its channels still hold.
    FusionOptions& options = Options();
    QList<Row> shape = {{Beside({InLine(LiveChoice({{Classical, "Classical"},
                                                    {QuantumMechanical, "Quantum-mechanical"}},
                                                   options.BarrierShape)),
                                 ToolButton(TransmissionHelp, "help", "Manual")})},
                        {Formula("Curvature parameter of the parabolic<br>barrier ħω (default value 3 MeV)"),
                         LiveNumber(BarrierCurvature, Positive, "%.2f", options.H_omega, 0.01), "MeV"}};

    QList<Row> vanishing = {{LiveBox(Vanishing, "Take into account the Fission barrier vanishing with",
                                     options.UseVanishing)}};
    vanishing << LiveChoice({{Barfit, "Barfit - A.J.Sierk, PRC 33 (1986) 2039"},
                             {FisRot, "FisRot - S.Cohen et al., Ann.Phys. 82 (1974) 557"}}, options.VanishMode);

    const QList<Row> potential = {
        {InLine(LiveChoice({{Bass, "Bass formalism"}, {WoodsSaxon, "Wood-Saxon"}}, options.NuclPotential))},
        {"V0 =", LiveNumber(WellDepth, Positive, "%.3f", options.WS_V0), "MeV"},
        {"R0 =", LiveNumber(WellRadius, Positive, "%.3f", options.WS_R0, 0.01), "fm"},
        {"a =", LiveNumber(WellDiffuseness, Positive, "%.3f", options.WS_a, 0.01), "fm"}};

    return {{Group("Transmission probability for a one-dimensional potential barrier", shape)},
            {Group("Probabilty for compound nucleus formation P_{CN}",
                   {{LiveBox(FormationProbability, "Use it (quasi-fission): needed on Pb and Bi for Z > 105\n"
                                                   "V.Zagrebaev, W.Greiner, PRC 78 (2008) 034610",
                             options.Probabilty_CN)}})},
            {Group("Fission barrier vanishing", vanishing)},
            {Group("Nuclear  potential", potential)}};
}

QList<Row> TMechanismFusionDlg::ResultRows()
{
    // The button keeps the maker function and not a finished plot. The plot is made at the click
    // and so shows the reaction as the last Recalculate left it.
    const auto plot = [this](int id, const char* text, Plot (*make)(const ReactionNew&), const char* icon = "plot") {
        return Row{ActionButton(id, text, icon, [=, this] { ShowPlot(Here(), make(reaction)); })};
    };
    // It captures nothing, and so converts to the plain function pointer that the helper above
    // takes. It is needed because this plot wants the partial waves as a second argument.
    const auto partialWaves = [](const ReactionNew& r) {
        return MakePartialCrossSectionPlot(r, ComputePartialWaves(r));
    };
    const QList<Row> momenta = {
        {"Fusion\nL-diffuseness", LiveNumber(LDiffuseness, Positive, "%.3f", Options().FusDiffuseness, 0.01),
         ToolButton(PartialWaveHelp, "help", "Manual")},
        {"L (Bfis=0) =", Label(LVanishing)},
        {"L critical =", Label(LCritical)},
        {"L direct (@ CpCt) =", Label(LDirect)},
        {"L max (grazing)  =", Label(LGrazing)},
        {"L max (@ Rint) =", Label(LInteraction)}};
    const QList<Row> plots = {
        {ActionButton(Report, "Show Detalis && CS", "text", [this] { ShowReport(); })},
        plot(PartialWavePlot, "Partial Cross Sections ", partialWaves),
        plot(BarrierPlot, "Barrier properties as f(L)", MakeFusionBarrierPlot),
        {ActionButton(ProbabilityPlot, "T,PCN,dEx-chan as f(L)", "plot", [this] {
            // GetChannels may put up a long calculation, and gives null if the user stops it. In
            // that case no plot opens and the channels are not dereferenced.
            if (GetChannels()) ShowPlot(Here(), MakeFusionProbabilityPlot(reaction, *channels));
        })},
        plot(PotentialPlot, "Potentials  Vi = f(R)", MakeFusionPotentialPlot),
        plot(PotentialMap, "2D: Barrier V=f(R,L) && dVdR", MakeFusionPotentialMap, "plot2d"),
        plot(BassPlot, "Bass Fusion CS && Barrier", MakeBassFusionPlot)};
    return {{Group("Angular momenta (ħ)", momenta)}, {Group("Results", plots)}};
}

QList<Row> TMechanismFusionDlg::ButtonRows()
{
    const bool fission = mode == FusionMode::Fission;
    QList<Cell> settings = {
        ActionButton(EvaporationSettingsButton, "Evaporation settings", "evaporation", [this] {
            // The child dialog is handed the shared current nucleus, so this has to be set to the
            // setting fragment before it opens.
            CurrentNucleus() = SettingFragment();
            // FollowChild is called after a cancel too, with false, since the channels must be
            // dropped either way.
            FollowChild(TApfDlg(Here(), CurrentNucleus(), TApfDlg::EvaporationOnly).exec() == Accepted);
        }),
        ActionButton(FissionBarrierButton, "Fission barrier", "settings",
                     [this] { FollowChild(EditFissionBarrier(Here())); }),
        ActionButton(FissionProperties, "Fission properties", "settings",
                     [this] { FollowChild(TFissionPropertiesDlg(Here()).exec() == Accepted); }),
        Label(Warning, "⚠ Superheavy compound nucleus:\ncheck the fission barrier!")};
    // The button is created in every mode and only hidden outside fission, so its id always has a
    // control behind it.
    if (!fission) Show(FissionProperties, false);
    // The cast holds because Warning was created as a label just above.
    Heading(static_cast<QLabel*>(Control(Warning)));

    // Whether a command is allowed is asked once, while the buttons are built, and is not followed
    // later.
    const auto command = [this](int id, const char* text, int number) {
        QPushButton* button = ActionButton(id, text, "calculator", [=, this] { commands.Run(number); });
        button->setEnabled(commands.IsAllowed(number));
        return button;
    };
    const auto site = [this](int id, const char* text, const char* key) {
        return ActionButton(id, text, "web", [=, this] { OpenSite(user, key, ""); });
    };
    QLayout* const windows = Beside({command(ReactionCharacteristics, "General reaction characteristics", 19005),
                                     command(FusionInformation, "Fusion information window", 18751)});
    // One id, ChannelSite, serves both modes: only one of the two buttons is ever created.
    return {{Rows({{Beside(settings)}, {windows}}),
             Group("Partner site", {{Beside({site(FusionSite, "Fusion", "PartnerFusion"),
                                             fission ? site(ChannelSite, "Fission", "PartnerFission")
                                                     : site(ChannelSite, "Evaporation", "PartnerEvaporation")})}})}};
}

void TMechanismFusionDlg::Recalculate()
{
    const OptionRecord& options = Options();
    // The numbers are places in the choices of ModelRows, counted from 0. Thus shape 1 is
    // quantum-mechanical, which uses the curvature, and potential 1 is Wood-Saxon, which uses V0,
    // R0 and a.
    Enable(BarrierCurvature, options.BarrierShape == 1);
    // Barfit can be picked only if it gave an L of at least 1 for this compound. Otherwise the
    // constructor has already checked FisRot.
    Enable(Barfit, options.UseVanishing && vanishingL.barfit >= 1);
    Enable(FisRot, options.UseVanishing);
    EnableAll({WellDepth, WellRadius, WellDiffuseness}, options.NuclPotential == 1);

    // Must come before the lines below, which read the momenta from the reaction.
    reaction.ComputeBarrier();
    SetText(LVanishing, options.UseVanishing ? std::to_string(vanishingL.Get()) : "-");
    SetText(LCritical, std::to_string(reaction.lCritical));
    SetText(LDirect, std::to_string(reaction.lDirect));
    ShowResult(LGrazing, "%.1f", reaction.lGrazing);
    ShowResult(LInteraction, "%.1f", reaction.lInteraction);

    // These barriers let too few of the heaviest nuclei survive.
    const int model = options.FissionBarrierMode;
    // For Z = 114, model 4 warns whatever the factor. Model 2 warns with a factor of 1.0 but not
    // with 1.2, and model 3 does not warn. At Z = 95 or below there is no warning.
    Show(Warning, reaction.compound.GetZ() > 95 && (model == 4 || (model <= 2 && options.FissionBarrierFactor < 1.2)));
}

// Even a cancelled dialog may have had one of its own accepted.
void TMechanismFusionDlg::FollowChild(bool accepted)
{
    // The comparison in GetChannels covers the fusion options only. Dropping the channels here
    // also catches settings that a child dialog keeps elsewhere.
    channels.reset();
    if (accepted) commands.Run(CheckModels);
    Recalculate();
}

// The pointer leads into the kept channels, so it holds only until they are computed again or
// dropped by FollowChild. Use it at once and don't store it.
const DeexcitationChannels* TMechanismFusionDlg::GetChannels()
{
    const FusionOptions& options = Options();
    // The first call finds no channels and computes them. A second call with equal options reuses
    // them, while a change of the barrier curvature from 3 to 4 MeV makes them anew.
    if (!channels || channelOptions != options) {
        const auto monitor = user.Watch("Calculation of Compound De-excitation channels");
        // A stopped calculation leaves the optional empty, so the next call tries again even with
        // unchanged options.
        channels = ComputeDeexcitationChannels(reaction, ComputePartialWaves(reaction), monitor.get());
        channelOptions = options;
    }
    return channels ? &*channels : nullptr;
}

void TMechanismFusionDlg::ShowReport()
{
    if (!GetChannels()) return;
    // The list is shown without blocking and outlives this method, so it can't be a local object.
    auto* list = new TListShowWindow(Here(), "Fusion Details");
    for (const std::string& line : MakeFusionReport(mode, reaction, ComputePartialWaves(reaction), *channels))
        list->AddLine(line);
    list->UpdateMetrics();
    list->show();
}
