#include "calculators/kinematics/monitordlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/models/crosssections/difcsfiledlg.h"
#include "dialogs/models/kinematics/kinematicsplots.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "reactions/fusiondepths.h"
#include "reactions/kinematics/rutherfordplot.h"
#include "windows/webpages.h"

#include <QtWidgets>

using P = ReactionPartners;

TMonitorDlg::TMonitorDlg(Host host) : PartnersDialog(host, "Kinematics calculator (relativistic)")
{
    settings = LastMonitorSettings();
    ArrangeControls();
    TakeExperiment();
    for (const int product : {0, 1}) {
        const auto [height, width, distance] = settings.detectors[product];
        const int first = product == 0 ? DistanceC : DistanceD;
        SetNumber(first, "%.2f", distance);
        SetNumber(first + 1, "%.2f", width);
        SetNumber(first + 2, "%.2f", height);
    }
    SetNumber(GivenCrossSection, "%g", input.crossSection);
    Check(AngleRadios[settings.angleMode]);
    ApplyAngleMode();
    BindControls();
    if (input.IsIonBeam()) ShowParticleKind();
    else ApplyParticleKind();
    ApplyReactionKind();
    Calculate();
}

void TMonitorDlg::TakeExperiment()
{
    const int mechanism = Options().mechanism;
    const bool fission = mechanism >= Mechanism::FusionFission && mechanism <= Mechanism::AbrasionFissionHigh;
    Check(fission ? Breakup : mechanism == Mechanism::TwoBody ? TwoBody : Scattering);
    if (!IsChecked(Scattering)) madeFragment = SettingFragment();
    input.target = TargetMaterial();
    input.target.SetMixture().SetThickness(0.1, ThicknessUnit::Micron);
    FragmentPlotSettings().settingEnergy_MeVu = beam.energy_MeVu;

    if (mechanism == Mechanism::FusionFission) {
        // What splits is the compound nucleus, with the energy that the centre of mass has.
        const C_fusion_compound compound(Projectile(), TargetMaterial());
        CalcFusionAtTargetDepths();
        const FusionDepth& front = FusionDepthTable()[0];
        if (HasValue(front.excitation_MeV)) {
            beam.energy_MeVu = (beam.GetNuclearMass() * front.energy_MeVu - front.eCm_MeV) / compound.GetNuclearMass();
            beam.SetNucleus(compound);
            beam.SetIntensity(100000, IntensityUnit::pps);
            SetExcitation(P::A, std::max(front.excitation_MeV, 0.));
        }
    }
    partners.nuclei[P::A] = beam;
    partners.nuclei[P::C] = madeFragment.value_or(beam);
    Check(Mott, IsMottRegime(beam, partners.nuclei[P::B], beam.energy_MeVu));
}

// ---------------------------------------------------------------- what the user does

void TMonitorDlg::Change(const std::function<void()>& change)
{
    change();
    Calculate();
    LastMonitorSettings() = settings;
}

// A malformed cell leaves the value as it was, and there are no results until it is mended.
void TMonitorDlg::BindCell(int id, double& value, double highest)
{
    cellLimits[id] = highest;
    On(id, [=, this, &value] {
        Change([&] {
            if (const double typed = Value(id); typed >= 0 && typed <= highest) value = typed;
        });
    });
}

bool TMonitorDlg::HasMalformedCell() const
{
    return std::ranges::any_of(cellLimits, [this](const auto& cell) {
        const auto* edit = static_cast<const QLineEdit*>(Control(cell.first));
        const double typed = Value(cell.first);
        return !edit->isHidden() && edit->isEnabled() && !edit->isReadOnly() && !(typed >= 0 && typed <= cell.second);
    });
}

void TMonitorDlg::BindControls()
{
    const auto bind = [this](int id, std::function<void()> change) { On(id, [=, this] { Change(change); }); };
    for (const int id : {TwoBody, Scattering, Breakup}) bind(id, [this] { ApplyReactionKind(); });
    for (int i = 0; i < 3; ++i) {
        bind(HeavyIon + i, [=, this] {
            if (std::exchange(settings.particle, BeamParticle(i)) == BeamParticle(i)) return;
            ApplyParticleKind();
            ApplyReactionKind();
        });
        bind(Entrance + i, [=, this] { settings.place = ReactionPlace(i); });
    }
    for (const int i : {0, 1}) {
        bind(SearchUp + i, [=, this] { settings.searchDirection = i; });
        bind(PlotAfterReaction + i, [=, this] { settings.plotEnergy = i; });
        const int first = i == 0 ? DistanceC : DistanceD;
        BindCell(first, settings.detectors[i].distance_cm);
        BindCell(first + 1, settings.detectors[i].width_cm);
        BindCell(first + 2, settings.detectors[i].height_cm);
    }
    for (int i = 0; i < 4; ++i) {
        bind(AngleRadios[i], [=, this] { settings.angleMode = i, ApplyAngleMode(); });
        BindCell(AngleCells[i], settings.angles[i], i < MonitorSettings::LabC ? 180 : HUGE_VAL);
        BindCell(Excitation + i, partners.excitation_MeV[i]);
    }
    BindCell(GivenCrossSection, input.crossSection);
    BindCell(Energy, settings.neutralEnergy_MeV);
    BindCell(Intensity, settings.neutralIntensity_pps);
    for (const int id : {Mott, WholeSpin, HalfSpin}) bind(id, [] {});

    for (const int id : {int(BeamButton), int(EnergyButton), int(IntensityButton)})
        bind(id, [this] {
            if (!input.IsIonBeam() || !ChooseBeam()) return;
            FragmentPlotSettings().settingEnergy_MeVu = beam.energy_MeVu;
            DeriveResidual();
        });
    for (const int id : {int(TargetButton), int(ThicknessButton)})
        bind(id, [this] {
            if (TThicknessDlg(Here(), input.target, "Target").exec() != Accepted) return;
            partners.nuclei[P::B] = Celement(input.target);
            DeriveResidual();
        });
    bind(FragmentButton, [this] { if (ChooseNucleus(P::C, "Fragment")) DeriveResidual(); });
    bind(ApplyOptimumQ, [this] {
        const auto [c, d] = ShareOptimumExcitation(input, *table);
        SetExcitation(P::C, c, "%.3f");
        SetExcitation(P::D, d, "%.3f");
    });

    On(KinematicsPlots, &TMonitorDlg::CmKinematicsPlots);
    On(RutherfordPlot, &TMonitorDlg::CmRutherfordPlot);
    On(FragmentPlot, &TMonitorDlg::CmFragmentPlot);
    On(ThreeBody, [this] { OpenSite(user, "ThreeBodyKinematics", ""); });
    On(Help, [this] { user.OpenPage(ManualPage("4_17/kova_4_17.html")); });
    On(MottHelp, [this] { user.OpenPage(ManualPage("paper/2006_june_utilities.pdf#page=12")); });
    On(OptimumQHelp, [this] { user.OpenPage(ManualPage("9_10/9_10_279_Qoptim.pdf")); });
}

void TMonitorDlg::SetExcitation(int partner, double excitation_MeV, const char* format)
{
    partners.excitation_MeV[partner] = excitation_MeV;
    SetNumber(Excitation + partner, format, excitation_MeV);
}

void TMonitorDlg::ApplyReactionKind()
{
    partners.kind = IsChecked(TwoBody)      ? ReactionKind::TwoBody
                    : IsChecked(Scattering) ? ReactionKind::Scattering
                                            : ReactionKind::Breakup;
    const bool breakup = partners.kind == ReactionKind::Breakup;
    Enable(FragmentButton, !IsChecked(Scattering));
    for (const int id : {Mott, MottHelp}) Show(id, IsChecked(Scattering));
    Enable(Excitation + P::B, !breakup);
    SetExcitation(P::B, breakup ? 0 : partners.excitation_MeV[P::B]);
    if (breakup) SetText(Excitation + P::B, " ");
    DeriveResidual(P::Emitted::Particle);
}

void TMonitorDlg::ApplyParticleKind()
{
    const bool ion = input.IsIonBeam(), gamma = settings.particle == BeamParticle::Gamma;
    beam.SetNucleus(Projectile());
    partners.nuclei[P::A] = ion ? Celement(beam) : MakeParticle(0, gamma ? 0 : 1);
    if (ion && partners.nuclei[P::C].GetZ() < 1) partners.nuclei[P::C] = madeFragment.value_or(beam);
    for (const int i : {P::A, P::B, P::C, P::D}) SetExcitation(i, 0);
    ShowParticleKind();
}

void TMonitorDlg::ShowParticleKind()
{
    const bool ion = input.IsIonBeam(), gamma = settings.particle == BeamParticle::Gamma;
    Enable(BeamButton, ion);
    Enable(Breakup, ion);
    if (!ion && IsChecked(Breakup)) Check(TwoBody);
    Show(Excitation + P::A, ion);
    for (const int id : {int(Energy), int(Intensity)}) SetReadOnly(id, ion);
    SetText(EnergyButton, ion ? "Beam energy =" : gamma ? "g-energy (MeV) =" : "n-energy (MeV) =");
    SetText(IntensityButton, ion ? "Intensity =" : "Intensity (cps) =");
    SetNumber(Energy, "%.3f", settings.neutralEnergy_MeV);
    SetText(Intensity, Format("%.2e", settings.neutralIntensity_pps));
}

void TMonitorDlg::ApplyAngleMode()
{
    for (int i = 0; i < 4; ++i) SetReadOnly(AngleCells[i], i != settings.angleMode);
    SetNumber(AngleCells[settings.angleMode], "%.3f", settings.angles[settings.angleMode]);
}

void TMonitorDlg::DeriveResidual(P::Emitted emitted)
{
    const bool hadGamma = partners.EmitsGamma();
    partners.DeriveResidual(emitted);
    const bool excitableC = partners.nuclei[P::C].GetZ() >= 1, excitableD = partners.nuclei[P::D].GetZ() >= 1;
    Show(Excitation + P::C, excitableC);
    SetReadOnly(Excitation + P::D, !excitableD);
    if (!excitableC) SetExcitation(P::C, 0);
    if (!excitableD || hadGamma) SetExcitation(P::D, 0);
}

// ---------------------------------------------------------------- results

void TMonitorDlg::Calculate()
{
    const Celement& a = partners.nuclei[P::A];
    const bool identical = input.IsIonBeam() && a.IsSameNucleus(partners.nuclei[P::B]), odd = a.GetA() % 2;
    Enable(Mott, identical);
    if (!identical && IsChecked(Scattering)) Check(Mott, false);
    input.mott = IsChecked(Scattering) && IsChecked(Mott);
    input.spin = odd ? Chosen(HalfSpin) + 0.5 : Chosen(WholeSpin);
    Show(SpinText, input.mott);
    Show(WholeSpin, input.mott && !odd);
    Show(HalfSpin, input.mott && odd);

    input.partners = partners;
    input.ionEnergy_MeVu = beam.energy_MeVu;
    input.ionIntensity_pps = beam.GetIntensity(IntensityUnit::pps);
    Show(CmCrossSectionC, input.IsRutherford());
    Show(GivenCrossSection, !input.IsRutherford());

    table.reset();
    if (!HasMalformedCell() && !HasValue(table.emplace(input).q_MeV)) table.reset();
    if (table) settings.angles = table->angles;
    ShowReaction();
    ShowTable();
    ShowButtonsAndNotes();
}

void TMonitorDlg::ShowReaction()
{
    ShowPartners();
    const bool breakup = partners.kind == ReactionKind::Breakup, gamma = partners.EmitsGamma();
    for (const int i : {P::A, P::C}) Show(MassExcess + i, !partners.nuclei[i].IsGamma());
    if (breakup) SetText(MassExcess + P::B, " ");
    if (gamma) {
        SetText(MassExcess + P::D, "energy=");
        SetText(Excitation + P::D, table ? Format("%.3f", table->q_MeV) : "");
    }
    for (const int id : {LabTitleD, CmTitleD}) SetText(id, gamma ? "gamma (D)" : "residual (D)");
    if (input.IsIonBeam()) {
        SetText(Energy, Format("%.1f MeV/u", beam.energy_MeVu));
        SetText(Intensity, beam.GetIntensityText());
    }
    SetText(Thickness, input.target.GetThicknessText());
    SetText(QValue, table ? Format("Q_value =  %+.2f MeV", table->q_MeV) : "");
    SetText(CmEnergy, table ? Format("E(CM) = %.2f MeV", table->reaction.eCm_MeV) : "");
    Show(CmEnergy, !breakup);

    const bool optimum = table && HasValue(table->optimumQ_MeV);
    for (const int id : {OptimumQ, OptimumQHelp, ApplyOptimumQ}) Show(id, optimum);
    if (optimum)
        SetText(OptimumQ, Format("Q_opt= %+.1f  &  Ex= %+.1f MeV", table->optimumQ_MeV,
                                 table->q_MeV - table->optimumQ_MeV));
}

void TMonitorDlg::ShowTable()
{
    const auto text = [this](const std::string& value) { return !table ? "" : table->HasAngles() ? value : "Error!"; };
    for (int i = 0; i < 4; ++i)
        if (i != settings.angleMode) SetText(AngleCells[i], text(NumberText("%.3f", settings.angles[i])));
    for (const int id : {CmCrossSectionC, CmCrossSectionD})
        SetText(id, text(Format("%.3g", table ? table->cmCrossSection : 0)));
    for (const int product : {0, 1}) ShowMonitor(product);
}

void TMonitorDlg::ShowMonitor(int product)
{
    const int far = product * (RateD - RateC);    // the numbers of four rows lie ten apart
    const MonitorResult m = table ? table->monitors[product] : MonitorResult();
    const auto show = [this](int id, const std::string& text) { SetText(id, table ? text : ""); };
    const bool gamma = partners.EmitsGamma(), placed = HasValue(m.labSolidAngle_msr);
    const char* digits = gamma && product == 1 ? "%.4f" : "%.3f";
    const auto labEnergy = [&](double energy) {
        const bool backwards = product == 0 && m.labWindow.centre > 90;
        return NumberText(energy >= 1 ? digits : "%.4g", energy) + (backwards ? " <-" : "");
    };
    SetValue(RateC + far, "%.2e", m.rate_pps);
    show(LabCrossSectionC + product, ValueText("%.2e", m.labCrossSection));
    show(LabEnergyC + product, labEnergy(m.labEnergy));
    show(DetectorEnergyC + far, labEnergy(m.detectorEnergy));
    show(CmEnergyC + product, Format(product == 1 ? digits : gamma ? "%.4g" : "%.4f", m.cmEnergy));
    show(MaxAngleC + far, Format("%.2f", table ? table->reaction.maxAngle[product] : 0));
    show(LabSolidAngleC + product, placed ? Format("%.3g", m.labSolidAngle_msr) : "Error!");
    show(LabWidthC + far, placed ? Format("%.3f", 2 * m.labWindow.halfWidth) : "Error!");
    SetValue(CmSolidAngleC + product, "%.3g", table ? m.cmSolidAngle_msr : NoValue);
    show(CmWidthC + product, NumberText("%.3g", 2 * m.cmWindow.halfWidth));
}

void TMonitorDlg::ShowButtonsAndNotes()
{
    const bool twoBody = partners.kind == ReactionKind::TwoBody, scattering = partners.kind == ReactionKind::Scattering;
    const bool open = table && table->IsOpen();
    Enable(KinematicsPlots, table && table->AllowsKinematicsPlots());
    Enable(FragmentPlot, open && !scattering && !partners.EmitsGamma());
    Show(RutherfordPlot, input.IsIonBeam() || !scattering);
    Enable(RutherfordPlot, open && (twoBody || (scattering && std::abs(table->q_MeV) < 1e-9)));
    SetText(RutherfordPlot, twoBody ? "Diff.CS converter" : "Rutherford plot");

    Show(NoReactionNote, table && table->noReaction);
    Show(BeyondMaximumNote, table && table->beyondMaximum);
    Show(InBeamNote, table && scattering && (table->monitors[0].inBeam || table->monitors[1].inBeam));
    Show(NegativeQNote, table && table->negativeBreakupQ);
    Show(GammaZeroNote, table && table->gammaEnergyZero);
    Show(ThresholdNote, table && table->belowThreshold);
}

// ---------------------------------------------------------------- plots

void TMonitorDlg::CmKinematicsPlots()
{
    if (table && table->AllowsKinematicsPlots())
        PlotReactionKinematics(Outside(), table->reaction, GetPlotView(input, *table));
}

void TMonitorDlg::CmRutherfordPlot()
{
    if (partners.kind == ReactionKind::TwoBody) (new T_DifCSFileDlg(Here(), table->reaction))->Stay();
    else if (!table->noReaction) ShowPlot(Outside(), MakeRutherfordPlot(table->reaction));
}

void TMonitorDlg::CmFragmentPlot()
{
    ReactionCinematique reaction = table->reaction;
    reaction.Solve(input.GetBeamEnergy());    // the events find their own place in the target
    RunFragmentPlot(Outside(), reaction,
                    {.title = Text(reaction.breakup ? Breakup : TwoBody), .target = &input.target});
}
