#include "transport/captions.h"

#include <algorithm>

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "evaporation/abrasionablation.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/mass.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/fusion/targetslices.h"
#include "reactions/fusiondepths.h"

namespace {

constexpr int PlotTitle = 3;    // of a material: formula and thickness for plots

const char* OnOff(bool on) { return on ? "On" : "Off"; }

std::string SetUpLine(bool details)
{
    std::string text;
    if (Options().mechanism == Mechanism::Isol) {
        text = Format("Ion Source mode: U=%.2g KV", Projectile().GetSourceVoltage());
    } else {
        text = Projectile().GetTitle();
        const Compound& target = Blocks().Target().material;
        if (target.GetEntry3() > 0) text += " + " + target.GetTitle(PlotTitle);
    }
    if (!details) return text;

    const Compound& stripper = Blocks().Stripper().material;
    if (stripper.GetEntry3() > 0) text += "," + stripper.GetTitle(PlotTitle);
    return text + ";  Settings on " + SettingFragment().GetName(12) + ";  Config: " + GetConfigurationLetters();
}

std::string AcceptanceLine(bool details)
{
    constexpr size_t longest = 300;
    std::string text = Format("dp/p=%.2f%% ", CalcMomentumAcceptance());
    const auto walk = [&](BlockKind kind, const char* heading, auto&& describe) {
        int found = 0;
        for (BLOCK* block = Blocks().Stripper().GetNextEnabled(); block && !block->IsFaradayCup();
             block = block->GetNextEnabled()) {
            if (block->GetKind() != kind) continue;
            if (text.size() >= longest) return;
            text += found == 0 ? heading : ", ";
            if (!describe(*block, found++)) return;
        }
    };
    walk(BlockKind::Wedge, "; Wedges: ", [&](BLOCK& block, int) {
        const Compound& material = static_cast<BLOCK_Compound&>(block).material;
        text += material.GetEntry3() > 0 ? material.GetTitle(PlotTitle) : "0";
        return true;
    });
    if (!details) return text;
    walk(BlockKind::Dipole, "; Brho(Tm): ", [&](BLOCK& block, int before) {
        constexpr int mostValues = 5;
        text += before == mostValues ? "...." : Format("%.4f", static_cast<BLOCK_Optic&>(block).GetBrho());
        return before < mostValues;
    });
    return text;
}

std::string Triple(const char* name, const double (&values)[3])
{
    std::string text = name;
    for (int i = 0; i < 3; ++i) text += (i == 0 ? "(" : ",") + TidyNumberText(Format("%.3f", values[i]));
    return text + ")";
}

std::string EvaporationText(const EvaporationSettings& settings)
{
    static const char* const densities[] = {"A", "B", "C", "auto"};
    static const char* const tunnelling[] = {"Off", "On", "auto"};
    const s_mass& masses = Masses();
    const std::string energies = masses.GetMassMethod() != 0
                                     ? Format("Calc%d", masses.GetMassFormula())
                                     : Format("DB%d+Cal%d", masses.GetMassDataBase(), masses.GetMassFormula());
    const bool byHand = settings.modeManual == 1;
    const int density = byHand ? std::clamp(settings.stateDensityMode, 0, 3) : 3;
    const int tunnel = byHand ? std::clamp(settings.tunnelling, 0, 2) : 2;

    std::string text = Format("NP=%d; SE:\"%s\" Density:\"%s\" GeomCor:\"%s\" Tunlg:\"%s\"", settings.NPevaporation,
                              energies.c_str(), densities[density], OnOff(settings.geomAACorrection == 1),
                              tunnelling[tunnel]);
    if (tunnel == 1) AppendFormat(text, "  dR=%.1ffm", settings.R_Evaporation);
    AppendFormat(text, " $Fis$Bar=#%d  Bar$Fac$=%.2f  Modes=$%s$", Options().FissionBarrierMode,
                 Options().FissionBarrierFactor, FormatEvaporationSwitches().c_str());
    return text;
}

}  // namespace

std::string GetConfigurationLetters()
{
    std::string text;
    constexpr int mostLetters = 26;
    int letters = 0;
    for (const BLOCK* block = Blocks().Stripper().GetNextEnabled(); block && !block->IsFaradayCup();
         block = block->GetNextEnabled()) {
        if (letters++ == mostLetters) return text + "...";
        text += block->GetKindLetter();
    }
    return text;
}

std::string GetSettingsCaption(CaptionLine line, bool details)
{
    return line == CaptionLine::SetUp ? SetUpLine(details) : AcceptanceLine(details);
}

std::string GetExcitationMethodText(int method, const EvaporationSettings& settings, bool extended)
{
    if (method == 7) return EvaporationText(settings);
    if (method < 0 || method > 3) return {};

    std::string text = Format("Excit.Energy Method:< %i >;  ", method);
    const ExcitationSettings& excitation = settings.excitation;
    if (method == 0) {
        AppendFormat(text, "g=%.2f;  Sigma=%.1f;  c1,2=(%.1f,%.1f)  Friction:\"%s\"", settings.Gamma_Surface,
                     settings.sigmaCoefA, settings.factorCoef[0], settings.factorCoef[1],
                     OnOff(settings.friction != 0));
        if (settings.friction != 0) {
            AppendFormat(text, "  cf1,2=(%.1f,%.1f)", settings.frictionCoef[0], settings.frictionCoef[1]);
        }
    } else if (method == 1) {
        AppendFormat(text, "  Hole Depth :  %.1f MeV", settings.holeDepth);
    } else if (method == 3) {
        AppendFormat(text, "  Mean Temperature :  %.1f MeV", settings.meanTemperature);
    } else if (excitation.words[0] == 0) {
        AppendFormat(text, "<E*>:%.1f*dA MeV  Sigma:%.2f", excitation.sets[2][1], excitation.sets[3][1]);
    } else {
        AppendFormat(text, excitation.words[0] == 1 ? "Zb=%d;  " : "Ab=%d;  ", excitation.words[1]);
        text += Triple("L.Ex", excitation.sets[0]) + Triple("  L.s", excitation.sets[1]) +
                Triple("  H.Ex", excitation.sets[2]) + Triple("  H.s", excitation.sets[3]);
        text += Format("  D(%.2f", settings.deltaOddEven) + "," +
                TidyNumberText(Format("%.2f", settings.deltaOddEvenFission)) + ")";
    }
    if (!extended) return text;

    if (settings.thermalization != 0) {
        AppendFormat(text, "; Coef$Thermalization$=%.2e$MeV.s$", settings.thermaTimeCoef);
    } else {
        text += "; No Intrinsic Thermalization";
    }
    if (Masses().GetMassMethod() == 0 && Masses().GetMassDataBase() == 1) {
        text += ";  DB~1~=\"$" + ExtractFileName(Masses().GetUserFile()) + "$\"";
    }
    return text;
}

std::string GetFusionText(double lowest_MeV, double highest_MeV, double crossSection_mb)
{
    CalcFusionAtTargetDepths();
    const auto [least, most] = std::minmax(FusionDepthTable().front().excitation_MeV,
                                           FusionDepthTable().back().excitation_MeV);
    const bool fromTarget = crossSection_mb < 0;
    std::string text = Format("Excit.Energy: %.1f-%.1f MeV;  Fus.CS: %.1f mb; Fus.Barrier: %.2f fm",
                              lowest_MeV < 0 ? least : lowest_MeV, highest_MeV < 0 ? most : highest_MeV,
                              fromTarget ? GetTargetDepthAverage(0) : crossSection_mb,
                              FusionCompound().GetBarrierRadius());
    if (fromTarget) AppendFormat(text, "  FusFis.CS : %.1f mb", GetTargetDepthAverage(1));
    if (Options().BarrierShape == 1) AppendFormat(text, ";  h_omega = %.1f MeV", Options().H_omega);
    return text;
}
