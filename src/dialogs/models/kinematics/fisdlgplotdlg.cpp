/*
 * Collects the settings of a Monte Carlo fragment plot and previews excitations, final fragments
 * and broadening while the user chooses. The constructor builds the boxes, sets their first state,
 * fills the labels and only then connects the controls. A new excitation or fragment choice ends
 * in UpdateBroadening, as both affect its result. The caller's reaction is changed in place at
 * each excitation update, whereas the number cells and the final choices reach the settings
 * through callbacks given to Store.
 */
#include "dialogs/models/kinematics/fisdlgplotdlg.h"

#include "nucdata/collision/basspotential.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "ui/picture.h"
#include "ui/windowtools.h"

#include <QtWidgets>

namespace {

// Arrows from the centre of mass, as long as their direction is likely.
struct EmissionPicture : Picture {
    explicit EmissionPicture(bool isotropic) : isotropic(isotropic) {}
    QSize sizeHint() const override { return QSize(10, 5) * fontMetrics().height(); }
    QSize minimumSizeHint() const override { return sizeHint(); }
    void Paint(QPainter& painter, QRectF area) const override
    {
        // One text line at the bottom is kept for the caption and 2 pixels for a margin. With a
        // font height of 16 the hinted height is 80, so the radius is (80 - 16) / 2 - 2 = 30.
        const double line = fontMetrics().height(), radius = (area.height() - line) / 2 - 2;
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(palette().color(QPalette::WindowText), 1.2));
        painter.drawText(area, Qt::AlignHCenter | Qt::AlignBottom, isotropic ? "isotropic" : "from the file");
        // Moves the origin to the centre of mass. The caption is drawn before this, since it is
        // placed in the untransformed area.
        painter.translate(area.center().x(), area.top() + radius + 2);
        // The rotation adds up, so each arrow is drawn along the x axis and the twelve steps of 30
        // degrees close the circle.
        for (int step = 0; step < 12; ++step, painter.rotate(30)) {
            // The cosine takes half the arrow's angle, which gives a single lobe to the right.
            // Step 0 gives 0.45 + 1.2 = 1.65 radii, step 3 (90 degrees) 0.525 and step 6
            // (backwards) 0.45. The long arrows lie nearly flat, where the picture is wider than
            // high, so they stay clear of the caption.
            const double tip = radius * (isotropic ? 1 : 0.45 + 1.2 * std::pow(std::cos(step * M_PI / 12), 8));
            const QPointF head[] = {{tip - 5, -2.5}, {tip, 0}, {tip - 5, 2.5}};
            painter.drawLine(QPointF(4, 0), QPointF(tip, 0));
            painter.drawPolyline(head, 3);
        }
    }
    bool isotropic;
};

// The share is added only when it says something: 0.875 gives ": 87.5%", while 0 and 1 give the
// bare name.
std::string GetFinalText(const FinalFragment& final)
{
    const double percent = 100 * final.share;
    return final.nucleus.GetName() + (percent > 0 && percent != 100 ? Format(": %.1f%%", percent) : "");
}

}    // namespace

// The excitations that came with the reaction are saved in given before UpdateExcitation
// overwrites them, so that the user can go back to them. Without a breakup the source is forced to
// 1, the manual one, in the dialog's own copy.
TFisDlgPlotDlg::TFisDlgPlotDlg(Host host, MonteCarloFissionSettings& settings, ReactionCinematique& reaction,
                               const FragmentPlotRequest& request)
    : Dialog(host, "2D fragment plot (Monte Carlo)"), settings(settings), reaction(reaction), request(request),
      given{reaction.c.GetExcitationEnergy(), reaction.d.GetExcitationEnergy()},
      excitationSource(reaction.breakup ? settings.excitationSource : 1)    // the systematics are those of fission
{
    // Stays 0 unless the callback below sets it to 1, which tells a stored run from an abandoned
    // one.
    settings.status = 0;

    QWidget* excitations = Group("Excitations", Choice(FromSystematics, {"take from systematics",
                                                                         "set manually in Kinematics calculator"},
                                                       excitationSource));
    QWidget* fragment = Group("Fragment to plot", {{Radio(ExcitedFragment, "Excited (C *)"),
                                                    Radio(FinalFragment, "Expected final")}});
    QWidget* pictures = Group("Angular Distribution (CM)", {{Add(IsotropicPicture, new EmissionPicture(true))},
                                                            {Add(UserPicture, new EmissionPicture(false))}});
    QWidget* emission = Group("Broadening due to particle emission", {{"Angular ±", Label(EmissionAngle), "mrad"},
                                                                      {"Energy  ±", Label(EmissionEnergy), "MeV/u"}});
    Arrange({{Rows({{ReactionBox()}, {excitations}, {FinalsBox()}, {emission}}),
              Rows({{fragment}, {PlotsBox()}, {pictures}}),
              Rows({{AcceptanceBox()}, {ThicknessBox()}, {EmittanceBox()}})}});

    Show(IsotropicPicture, !request.perTheta);
    Show(UserPicture, request.perTheta);
    // The choice is stored as 1 for the final fragment, as the callback below writes it from
    // IsChecked.
    Check(settings.fragmentChoice == 1 ? FinalFragment : ExcitedFragment);
    // A thick target is taken up from the settings only if the request brings a target, because
    // UpdateBroadening dereferences it.
    Check(settings.useTargetThickness == 1 && request.target ? ThickTarget : ThinTarget);
    for (const int id : {FromSystematics, FromCalculator}) Enable(id, reaction.breakup);
    for (const int id : {BeamAngleX, BeamAngleY}) Enable(id, false);
    // Both conditions are needed: a breakup, and a compound with Z of at least 4.
    Enable(TkePlot, reaction.breakup && reaction.GetCompoundZ() >= 4);
    SetText(SystematicTke, reaction.breakup ? Format("%.2f", CoulombBarrierFromRadii(reaction.c, reaction.d)) : " ");
    // These calls read the radio buttons, so they follow the checks above. They fill the labels
    // for the first time.
    UpdateExcitation();
    UpdateFragmentChoice();

    for (const int id : {FromSystematics, FromCalculator}) On(id, &TFisDlgPlotDlg::UpdateExcitation);
    for (const int id : {FinalFragment, ExcitedFragment}) On(id, &TFisDlgPlotDlg::UpdateFragmentChoice);
    for (const int id : {ThinTarget, ThickTarget}) On(id, &TFisDlgPlotDlg::UpdateBroadening);
    // The constructor's parameter hides the member of the same name, hence this->reaction in the
    // callbacks.
    On(TkePlot, [this] {
        Plot plot = MakeFissionTkePlot(this->reaction, *user.Watch("TKE plot"));
        ShowPlot(Here(), std::move(plot));
    });
    // The captured settings are the caller's object, not a local one, so the callback may run
    // after the constructor has ended.
    Store([this, &settings] {
        settings.status = 1;
        // Without a breakup the source was forced, so the user's stored preference is left alone.
        if (this->reaction.breakup) settings.excitationSource = excitationSource;
        settings.fragmentChoice = IsChecked(FinalFragment);
        // A checked thick target counts only together with the final fragment. With the excited
        // one, 0 is stored.
        settings.useTargetThickness = IsThick();
        settings.emissionEnergy_MeVu = broadening.energy_MeVu;
        settings.emissionAngle_mrad = broadening.angle_mrad;
    });
}

// Makes a number cell for one field of the settings. The callback keeps a reference to that field,
// so it must outlive the dialog.
QLineEdit* TFisDlgPlotDlg::SettingCell(int id, double& value)
{
    QLineEdit* edit = Edit(id, Positive, 20);
    edit->setMaximumWidth(10 * fontMetrics().horizontalAdvance('0'));
    SetNumber(id, "%.3f", value);
    // An empty or unreadable cell leaves the old value in place.
    Store([=, this, &value] { if (HasValue(Value(id))) value = Value(id); });
    return edit;
}

QWidget* TFisDlgPlotDlg::ReactionBox()
{
    QWidget* box = Group("Reaction", {{Label(Title)},
                                      {"Projectile", Label(ProjectileText)},
                                      {"Target", Label(TargetText)},
                                      {Gap(), Gap(), "Ex.energy"},
                                      {"Fragment (C *)", Label(NameC), Label(ExcitationC), "MeV"},
                                      {"Residual (D *)", Label(NameD), Label(ExcitationD), "MeV"},
                                      {"Q-value (MeV)", Label(QValue)}});
    SetText(Title, request.title);
    // The energy is given per nucleon for a projectile with Z above 0 and as plain MeV for one
    // with Z = 0, such as a neutron.
    SetText(ProjectileText, Format("%s (%.1f MeV%s)", reaction.a.GetName().c_str(), reaction.beamEnergy,
                                   reaction.a.GetZ() > 0 ? "/u" : " "));
    SetText(NameC, reaction.c.GetName());
    SetText(NameD, reaction.d.GetName());
    return box;
}

// The labels start without values: UpdateExcitation fills them, except the TKE from systematics,
// which the constructor sets once.
QWidget* TFisDlgPlotDlg::FinalsBox()
{
    return Group("Expected final fragments",
                 {{Rows({{"C_final", Label(FinalC), "<dn>", Label(NucleonsC)},
                         {"D_final", Label(FinalD), "<dn>", Label(NucleonsD)}})},
                  {Rows({{"TKE(CM) from systematics", Label(SystematicTke), "MeV"},
                         {"TKE(CM) from calculations", Label(CalculatedTke), "MeV"}})},
                  {Button(TkePlot, "TKE plot", "plot")}});
}

QWidget* TFisDlgPlotDlg::PlotsBox()
{
    const QList<Row> kinds = Choice(PlotKinds,
                                    {"Vz && Vx", "Vz && Vxy", "Ax && Ay", "Vz && phi", "Vz && Ax", "Vz && Ay", "E && A",
                                     "E && Ax", "E && Ay", "Vz && Vx", "A  && phi", "Ax && Ay"},
                                    settings.plotKind);
    // Choice yields one row per kind, and adding three rows puts them on one line. Kinds 0 to 8
    // thus make three laboratory lines and 9 to 11 the CM line. The order must match
    // MonteCarloFissionSettings::Quantities, since "Vz && Vx" stands at both 0 and 9.
    const auto line = [&](int first) { return kinds[first] + kinds[first + 1] + kinds[first + 2]; };
    return Group("Plots", {{Group("Lab", {line(0), line(3), line(6)})},
                           {Group("CM", {line(9)})},
                           {"A - angle, V - velocity, E - energy,\nCM - centre of mass, LAB - laboratory,\n"
                            "z - beam direction.\nThere are no events with Vz < 0\nif the target thickness is not zero."}});
}

QWidget* TFisDlgPlotDlg::AcceptanceBox()
{
    return Group(
        "Acceptances (in case of  C_final fragment  plot)",
        {{Group("Angular Acceptance", {{Gap(), "Value", "Variance", Gap()},
                                       {"Horizontal ±", SettingCell(AcceptanceX, settings.acceptanceX_mrad),
                                        SettingCell(VarianceX, settings.varianceX_mrad), "mrad"},
                                       {"Vertical  ±", SettingCell(AcceptanceY, settings.acceptanceY_mrad),
                                        SettingCell(VarianceY, settings.varianceY_mrad), "mrad"}})},
         {Group("Angular acceptance shape",
                {{InLine(Choice(Ellipse, {"Ellipse", "Rectangle"}, settings.acceptanceShape))}})},
         {Group("Energy Pseudo-acceptance",
                {{"Setting energy", SettingCell(SettingEnergy, settings.settingEnergy_MeVu), "MeV/u"},
                 {"Acceptance ±", SettingCell(EnergyAcceptance, settings.energyAcceptance_percent), "%"}})}});
}

QWidget* TFisDlgPlotDlg::ThicknessBox()
{
    QWidget* box = Group(
        "Take into account a target thickness",
        {{Beside({Radio(ThinTarget, "No (fast)"), Radio(ThickTarget, "Yes"),
                  Label(LossNote, "Energy loss and energy\nstraggling inclusion")})},
         {Beside({Label(StragglingText, "Energy variation after the\nreaction due to straggling"),
                  SettingCell(Straggling, settings.energyStraggling_MeVu), Label(StragglingUnit, "MeV/u")})},
         {Label(StragglingWarning, "**  Warning: it trakes a lot of computing\ntime if this value is more than 0")}});
    // UpdateBroadening shows and hides these by the choice made, and their kept places stop the
    // layout from jumping.
    for (const int id : {LossNote, StragglingText, Straggling, StragglingUnit, StragglingWarning})
        KeepPlaceWhenHidden(Control(id));
    return box;
}

QWidget* TFisDlgPlotDlg::EmittanceBox()
{
    // The constructor disables both angle cells, so only the energy can be edited here.
    return Group("Initial emittance",
                 {{"Horizontal Angular ±", SettingCell(BeamAngleX, settings.beamAngleX_mrad), "mrad"},
                  {"Vertical Angular ±", SettingCell(BeamAngleY, settings.beamAngleY_mrad), "mrad"},
                  {"Energy**   ±", SettingCell(EnergySpread, settings.energySpread_MeVu), "MeV/u"}});
}

void TFisDlgPlotDlg::UpdateExcitation()
{
    // Switching back to the calculator restores the values saved on opening, not those last shown.
    const PairExcitation excitation = IsChecked(FromSystematics) ? GetSystematicExcitation(reaction) : given;
    // Must precede the lines below: the Q-value, the final fragments and the kinetic energy are
    // all read from the reaction it changes.
    ExciteFragments(reaction, excitation);
    SetText(QValue, Format("%.2f MeV", reaction.GetQValue()));
    SetNumber(ExcitationC, "%.2f", excitation.c);
    SetNumber(ExcitationD, "%.2f", excitation.d);
    for (const int product : {0, 1}) {
        const auto& final = reaction.GetFinalFragment(product);
        SetText(product == 0 ? FinalC : FinalD, GetFinalText(final));
        // Product 0 is C and 1 is D, so NucleonsD must stay the id right after NucleonsC.
        SetNumber(NucleonsC + product, "%.2f", final.evaporatedNucleons);
    }
    const double tke = reaction.breakup ? GetFinalKineticEnergy(reaction) : NoValue;
    SetText(CalculatedTke, HasValue(tke) ? Format("%.2f", tke) : " ");
    UpdateBroadening();
}

void TFisDlgPlotDlg::UpdateFragmentChoice()
{
    const bool final = IsChecked(FinalFragment);
    // The target choice needs both the final fragment and a target in the request.
    for (const int id : {ThinTarget, ThickTarget}) Enable(id, final && request.target);
    for (const int id : {Ellipse, Rectangle, AcceptanceX, AcceptanceY, VarianceX, VarianceY, SettingEnergy,
                         EnergyAcceptance})
        Enable(id, final);
    // IsThick depends on the fragment choice too, so the broadening has to follow.
    UpdateBroadening();
}

void TFisDlgPlotDlg::UpdateBroadening()
{
    Show(LossNote, IsThick());
    // A typed straggling applies to the final fragment from a thin target. With a thick one the
    // note on energy loss is shown instead, and with the excited fragment neither.
    for (const int id : {StragglingText, Straggling, StragglingUnit, StragglingWarning})
        Show(id, IsChecked(FinalFragment) && !IsThick());
    SetText(TargetText, reaction.b.GetName() + (IsThick() ? " (" + request.target->GetThicknessText() + ")" : ""));
    // A null target asks for the broadening without target thickness. The result is kept because
    // the Store callback writes it to the settings.
    broadening = GetEmissionBroadening(reaction, IsThick() ? request.target : nullptr);
    SetNumber(EmissionAngle, "%.2f", broadening.angle_mrad);
    SetNumber(EmissionEnergy, "%.2f", broadening.energy_MeVu);
}
