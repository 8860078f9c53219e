#include "dialogs/optics/beam/beamdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/beam/beamoptimumdlg.h"
#include "dialogs/optics/matrix/coordinates.h"
#include "experiment/savable.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/options.h"
#include "platform/text.h"
#include "windows/choosers/choosenucleus.h"

#include <QtWidgets>

using namespace BeamCells;

static constexpr int OffsetCells[4] = {TBeamDlg::OffsetX, TBeamDlg::OffsetT, TBeamDlg::OffsetY, TBeamDlg::OffsetP};

bool EditBeam(Host host, Cproj& projectile, const BeamRequest& request)
{
    const Creglage current = CurrentNucleus();
    TBeamDlg dialog(host, projectile, request);
    while (dialog.exec() == TBeamDlg::PickWanted) {
        dialog.setGeometry(dialog.geometry());    // it comes back to the same place
        CurrentNucleus().SetBare(dialog.GetNucleus());
        if (PickNucleusOnChart(host.commands)) dialog.TakeNucleus(CurrentNucleus());
    }
    if (dialog.result() == QDialog::Accepted) return true;
    CurrentNucleus() = current;
    return false;
}

TBeamDlg::TBeamDlg(Host host, Cproj& edited, const BeamRequest& request)
    : TCN1Dlg(host, edited, "Beam", ChartButton::Ends, Derived()), callerProjectile(edited), request(request),
      projectile(edited), emittance(request.emittance ? *request.emittance : BEAM()),
      offset(request.offset ? *request.offset : BEAM())
{
    emittance.NormalizeCardWords();
    Require([this] { return isotopeCode != IsotopeCode::None; }, "Particle is unstable!");

    auto *top = new QHBoxLayout, *bottom = new QHBoxLayout;
    for (QLayout* line : {top, bottom}) line->setSpacing(10);
    for (QWidget* box : {NucleusBox("Ion"), EnergyBox(), IntensityBox()}) top->addWidget(box);
    QWidget* sizes = EmittanceBox();
    bottom->addWidget(OffsetBox());
    Row frequency = NumberRow(Frequency, "RF frequency", "MHz", "%.3f", projectile.rfFrequency_MHz, 0);
    Row bunch = NumberRow(BunchLength, "Bunch length", "ns", "%.3f", projectile.bunchWidth_ns, 0);
    bottom->addWidget(Group("Time structure", {frequency, bunch}));
    bottom->addWidget(Group("Beam Sigma Vector [#2]", {{"used for Optics Optimization"},
                                                       {Button(OptimumBeam, "\"Opt.Beam\"", "optics")}}));
    Arrange({{top}, {sizes}, {bottom}}, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);

    Enable(Frequency, request.emittance && request.mode == BeamRequest::Full);
    On(OptimumBeam, [this] { TBeamOptimumDlg(Here(), OptBeam()).exec(); });
    On(Help, [this] { user.OpenPage(ManualPage("9_2/9_2_85/9_2_88_shapes.pdf")); });
    if (request.ofExperiment) Require([this] { return FindUnsavable(projectile, emittance, offset).empty(); });
    // After the cells of the time structure, which store into the projectile.
    Store([this] { callerProjectile = projectile; });

    ChooseQuantity(Options().mechanism == Mechanism::Isol ? SourceVoltage : Energy);
    ChooseIntensityUnit(projectile.GetIntensityUnit());
    ShowNucleus();
    ShowEnergies(-1);
    ShowIntensities(-1);
    ShowSizes();
    FindLeaders();
    ShowShapes();
}

void TBeamDlg::accept()
{
    if (isotopeCode > 0 && request.emittance && !CorrectShapes()) return;
    Dialog::accept();
    if (result() == Accepted && request.ofExperiment && isotopeCode != IsotopeCode::Stable)
        user.Show(Box::Note, "Particle is not stable!", "Warning!");
}

void TBeamDlg::Apply()
{
    TCN1Dlg::Apply();
    emittance.SetUnits(OpticsUnits::Mm);
    offset.SetUnits(OpticsUnits::Mm);
    if (request.emittance) *request.emittance = emittance;
    if (request.offset) *request.offset = offset;
}

// ---------------------------------------------------------------- ion and energy

void TBeamDlg::TakeNucleus(const Celement& picked)
{
    nucleus.Set(picked.GetZ(), picked.GetN());
    ShowNucleus();
}

void TBeamDlg::OnNucleusValid()
{
    if (projectile.IsSameNucleus(nucleus) && projectile.GetQ() == nucleus.GetQ()) return;
    projectile.SetNucleus(nucleus);
    FollowQuantity();
}

QWidget* TBeamDlg::EnergyBox()
{
    static const char* const names[][2] = {
        {"Energy", "MeV/u"}, {"TKE", "MeV"}, {"Brho", "Tm"}, {"P", "GeV/c"}, {"U", "KV"}};
    QList<Row> rows;
    for (int k = 0; k < QuantityCount; ++k) {
        rows << Row{Radio(EnergyChoice + k, names[k][0]), Edit(EnergyCell + k, "0-9.eE+ "), names[k][1]};
        On(EnergyChoice + k, [=, this] { ChooseQuantity(k); });
        On(EnergyCell + k, [=, this] {
            given = std::isfinite(Number(EnergyCell + k)) ? Number(EnergyCell + k) : 0;
            FollowQuantity();
        });
    }
    rows << Row{"Primary beam Brho-value after\ntarget (stripper) for q="};
    rows << Row{Label(ChargeBehind), Label(BrhoBehind), "Tm"};
    return Group("Beam energy", rows);
}

double TBeamDlg::GetQuantity(int which) const
{
    const double energy_MeVu = projectile.energy_MeVu, mass_u = projectile.GetIonMassAtOwnQ();
    switch (which) {
        case TotalEnergy: return mass_u * energy_MeVu;
        case Rigidity: return BrhoFromEnergy(energy_MeVu, mass_u, projectile.GetQ());
        case Momentum: return 0.001 * MomentumFromEnergy(projectile, energy_MeVu);
        case SourceVoltage: return projectile.GetSourceVoltage();
        default: return energy_MeVu;
    }
}

void TBeamDlg::ChooseQuantity(int which)
{
    quantity = which;
    given = GetQuantity(which);
    Check(EnergyChoice + which);
    for (int k = 0; k < QuantityCount; ++k) SetReadOnly(EnergyCell + k, k != which);
    ShowEnergies(-1);
}

void TBeamDlg::FollowQuantity()
{
    const double mass_u = projectile.GetIonMassAtOwnQ(), charge = projectile.GetQ();
    double& energy_MeVu = projectile.energy_MeVu;
    switch (quantity) {
        case Energy: energy_MeVu = given; break;
        case TotalEnergy: energy_MeVu = given / mass_u; break;
        case Rigidity: energy_MeVu = EnergyFromBrho(given, mass_u, charge); break;
        case Momentum: energy_MeVu = EnergyFromMomentum(projectile, 1000 * given); break;
        case SourceVoltage: energy_MeVu = charge * 0.001 * given / mass_u; break;
    }
    ShowEnergies(quantity);
    ShowIntensities(int(projectile.GetIntensityUnit()));
}

void TBeamDlg::ShowEnergies(int except)
{
    static const char* const formats[] = {"%.6f", "%.4f", "%.6f", "%.5f", "%.5g"};
    for (int k = 0; k < QuantityCount; ++k)
        if (k != except) SetNumber(EnergyCell + k, formats[k], GetQuantity(k));
}

// ---------------------------------------------------------------- intensity

QWidget* TBeamDlg::IntensityBox()
{
    static const char* const names[] = {"enA", "pnA", "pps", "KW"};
    QList<Row> rows;
    for (int k = 0; k < 4; ++k) {
        rows << Row{Edit(IntensityCell + k), Radio(IntensityChoice + k, names[k])};
        Enable(IntensityChoice + k, request.mode == BeamRequest::Full);
        On(IntensityChoice + k, [=, this] { ChooseIntensityUnit(IntensityUnit(k)); });
        On(IntensityCell + k, [=, this] {
            projectile.SetIntensity(Number(IntensityCell + k), IntensityUnit(k));
            ShowIntensities(k);
        });
    }
    rows << Row{"Energy Loss in the target box"};
    rows << Row{Label(PowerLoss), "KW"};
    return Group("Beam intensity", rows);
}

void TBeamDlg::ChooseIntensityUnit(IntensityUnit unit)
{
    projectile.SetIntensity(projectile.GetIntensity(unit), unit);
    Check(IntensityChoice + int(unit));
    for (int k = 0; k < 4; ++k) SetReadOnly(IntensityCell + k, k != int(unit) || request.mode != BeamRequest::Full);
    ShowIntensities(-1);
}

void TBeamDlg::ShowIntensities(int except)
{
    for (int k = 0; k < 4; ++k)
        if (k != except)
            SetNumber(IntensityCell + k, IntensityUnit(k) == IntensityUnit::pps ? "%.5e" : "%.5g",
                      projectile.GetIntensity(IntensityUnit(k)));
    if (!request.emittance || request.mode != BeamRequest::Full) return;

    const double before_MeVu = projectile.energy_MeVu;
    double behind_MeVu = before_MeVu;
    for (const BLOCK_Compound* layer : std::array<const BLOCK_Compound*, 2>{&Blocks().Target(), &Blocks().Stripper()})
        behind_MeVu = GetEnergyAfterLayer(projectile, behind_MeVu, layer->material, layer->material.GetEntry3());
    const double share = before_MeVu > 0 ? 1 - behind_MeVu / before_MeVu : 0;
    SetNumber(PowerLoss, "%.4g", share * projectile.GetIntensity(IntensityUnit::kW));
    SetText(ChargeBehind, Format("%d+", projectile.GetQ()));
    SetNumber(BrhoBehind, "%.5f", BrhoFromEnergy(behind_MeVu, projectile.GetIonMassAtOwnQ(), projectile.GetQ()));
}

// ---------------------------------------------------------------- emittance and offset

QWidget* TBeamDlg::EmittanceBox()
{
    auto* units = new QHBoxLayout;
    units->addWidget(Radio(Millimetres, "mm"));
    units->addWidget(Radio(Centimetres, "cm"));
    QList<Row> rows = {{Gap(), units, Gap(), "1D - shape\n(Distribution method)", "2D\nmode",
                        "2D - shape\n(Monte Carlo method)", "Correlated\nwith"}};
    for (int i = 0; i < 6; ++i) {
        rows << Row{CoordinateLabel(i), Edit(Size + i, Positive), Label(Unit + i)} + ShapeCells(i);
        Control(Size + i)->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
        Enable(Size + i, request.emittance && (request.mode != BeamRequest::SizeAndMomentum || i == 0 || i == 5));
        On(Size + i, [=, this] { TakeTyped(*this, Size + i, GetUnits(*this), emittance, i); });
    }
    QWidget* box = Group("Emittance  [#1]", rows);
    Check(emittance.GetUnitsFlag() == OpticsUnits::Cm ? Centimetres : Millimetres);
    for (int id : {Millimetres, Centimetres}) {
        Enable(id, request.emittance);
        On(id, &TBeamDlg::ShowSizes);
    }
    return box;
}

QWidget* TBeamDlg::OffsetBox()
{
    for (int i = 0; i < 4; ++i) {
        const int id = OffsetCells[i];
        Edit(id, Signed, 9)->setEnabled(request.offset);
        On(id, [=, this] {
            TakeTyped(*this, id, GetUnits(*this), offset, i);
            ShowOffsetAngles();
        });
    }
    QList<Row> rows;
    for (int plane = 0; plane < 2; ++plane) {
        Label(OffsetDegrees + plane)->setMinimumWidth(fontMetrics().horizontalAdvance("-88.88"));
        rows << Row{plane ? "d Y" : "d X", Control(OffsetX + plane), Label(OffsetUnit + plane),
                    plane ? "  d P" : "  d T", Control(OffsetT + plane), "mrad =", Control(OffsetDegrees + plane),
                    "degrees"};
    }
    return Group("beam respect to spectrometer", rows);
}

void TBeamDlg::ShowSizes()
{
    const OpticsUnits units = GetUnits(*this);
    for (int i = 0; i < 6; ++i) {
        ShowSize(*this, emittance, i);
        if (!Control(Size + i)->isEnabled()) SetText(Size + i, " ");
    }
    for (int plane = 0; plane < 2; ++plane) SetText(OffsetUnit + plane, CoordinateUnit(0, units));
    if (!request.offset) return;
    for (int i = 0; i < 4; ++i) SetNumber(OffsetCells[i], "%.2f", InUnits(offset, units)(i, 0));
    ShowOffsetAngles();
}

void TBeamDlg::ShowOffsetAngles()
{
    for (int plane = 0; plane < 2; ++plane) SetNumber(OffsetDegrees + plane, "%.2f", MradToDeg(offset[2 * plane + 1]));
}
