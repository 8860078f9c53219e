#include "calculators/reactions/fusioninfdlg.h"

#include "beamline/blocks/block_compound.h"
#include "calculators/figures.h"
#include "calculators/reactions/fusioncalcdlg.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/proj.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/fusion/fusionenergies.h"
#include "reactions/modelcrosssections.h"
#include "windows/followsetup.h"

static constexpr int ExcitationFunctionCommand = 9488;
static constexpr char FusionWindowTitle[] = "Fusion information window";

static constexpr struct {
    const char *label, *format;
    const char* withFormation = nullptr;    // when not every capture makes a compound nucleus
} InformationRows[] = {{"Beam energy (Lab)  [MeV/u]", "%.2f"},
                  {"Beam energy (Lab)  [MeV]", "%.1f"},
                  {"Center of mass energy [MeV]", "%.2f"},
                  {"Excitation energy [MeV]", "%.2f"},
                  {"Compound recoil energy [MeV]", "%.1f"},
                  {"Capture cross section [mb]", "%.3g"},
                  {"Compound Surv.Prob. (L=0)", "%.2e"},
                  {"Fusion cross section [mb]", "%.3g", "Compound formation CS [mb]"},
                  {"Fusion-  1st Fission CS [mb]", "%.3g", "Compound- 1stFission CS [mb]"},
                  {"Fusion-Breakup CS [mb]", "%.3g", "Compound-Breakup CS [mb]"}};

TFusionInfDlg::TFusionInfDlg(Host host) : FusionDialog(host, FusionWindowTitle)
{
    const auto range = [this](const char* text, int first) {
        return Row{text, Figure(Label(first), 7), "-:-  ", Figure(Label(first + 1), 7)};
    };
    Open({{DepthBox()},
          {"All fusion characteristics are calculated with BASS-model"},
          {Group("for setting residue after the stripper",
                 {range("Energy diapason (MeV/u)", ResidueEnergy),
                  range("Corresponding ion charge state", ResidueCharge), {Label(ChargeWarning)}})},
          {Beside({Button(PlotFunction, "Plot the excitation function", "plot"),
                   Button(Calculator, "Fusion-Residue calculator", "calculator")})}});
    On(PlotFunction, [this] { commands.Run(ExcitationFunctionCommand); });
    On(Calculator, [this] { (new TFusionCalcDlg(Here()))->Stay(); });
    for (int quantity : {Capture, Formation}) ShowRow(FirstLabel + quantity, Options().Probabilty_CN != 0);

    // The plot is that of the present reaction, all figures here are those of the one that the window was opened for.
    FollowSetup(this, [this, madeFor = GetReactionKey(), target = Blocks().Target().material] {
        const bool isSame = GetReactionKey() == madeFor && Blocks().Target().material.GetEntry3() == target.GetEntry3();
        Enable(PlotFunction, isSame);
        setWindowTitle(isSame ? QString(FusionWindowTitle) : QString(FusionWindowTitle) + " (of another set-up)");
    });
    const ThinTargetFusion fusion;
    ShowReaction(fusion, Projectile().energy_MeVu, fusion.GetCompound().GetFusionRadius());
    const bool decayed = DecayCompoundAtTargetDepths(user.Watch("Decay of the compound nucleus").get());
    ShowDepths(decayed);
    const auto& depths = FusionDepthTable();
    SetText(ChargeWarning,
            GetChargeModelWarning(std::max(depths.front().residueEnergy_MeVu, depths.back().residueEnergy_MeVu)));
    Show(ChargeWarning, !Text(ChargeWarning).empty());
    if (!decayed)
        user.Show(Box::Note, "The calculation was stopped: there are no cross sections of fission and break-up.",
                  Attention);
}

QWidget* TFusionInfDlg::DepthBox()
{
    QList<Row> rows = {{Gap(), "beginning", "middle", "end"}};
    for (int quantity = 0; quantity <= Breakup; ++quantity) {
        const auto& [label, format, withFormation] = InformationRows[quantity];
        Row row = {Label(FirstLabel + quantity, Options().Probabilty_CN && withFormation ? withFormation : label)};
        for (int depth = 0; depth < 3; ++depth) row << Figure(Label(CellOf(quantity, depth)), 10, WhenHidden::CloseUp);
        rows << row;
    }
    return Group("Depending on a place of reaction in the target", rows);
}

void TFusionInfDlg::ShowDepths(bool decayed)
{
    for (int depth = 0; depth < 3; ++depth) {
        const FusionDepth& at = FusionDepthTable()[depth];
        const double beam_MeV = Projectile().GetNuclearMass() * at.energy_MeVu;
        const double values[] = {at.energy_MeVu, beam_MeV, at.eCm_MeV, at.excitation_MeV, beam_MeV - at.eCm_MeV,
                                 at.capture_mb, at.formationProbability, at.fusion_mb, at.firstChanceFission_mb,
                                 at.breakup_mb};
        for (int quantity = 0; quantity <= Breakup; ++quantity) {
            const int cell = CellOf(quantity, depth);
            if (quantity < Fission) ShowFigure(*this, cell, InformationRows[quantity].format, values[quantity]);
            else SetText(cell, decayed ? NumberText(InformationRows[quantity].format, values[quantity]) : " ");
        }
        if (depth == 1) continue;
        ShowFigure(*this, ResidueEnergy + depth / 2, "%.3f", at.residueEnergy_MeVu);
        ShowFigure(*this, ResidueCharge + depth / 2, "%.2f", at.residueCharge);
    }
}
