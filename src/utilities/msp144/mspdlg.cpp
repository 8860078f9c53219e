#include "utilities/msp144/mspdlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "experiment/changes.h"
#include "experiment/windowsettings.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "ui/windowtools.h"
#include "utilities/msp144/msp144.h"

#include <QtWidgets>

constexpr int MspOptions = 11;    // their change flag

static void Dress(QWidget* dialog, QWidget* warning)
{
    Tint(dialog, {213, 213, 255}, {85, 0, 0});
    QFont bold = warning->font();
    bold.setBold(true);
    warning->setFont(bold);
    KeepPlaceWhenHidden(warning);
}

TMSP144Dlg::TMSP144Dlg(Host host) : ToolDialog(host, " MSP144"), values{WindowOptions().mspFocalScale.xm, 0, 1}
{
    const Act again = [this] { Recalculate(); };
    const Act seek = [this] {
        FillCells();
        Recalculate();
    };
    const auto cell = [&](Quantity which) {
        return NumberCell(Given + int(which), Positive, "%.3f", values[which], again);
    };
    const Act chooseParticle = [this] {
        if (!EditBeam(Here(), particle)) return;
        ShowParticle();
        Recalculate();
    };
    const Act quit = [this] {
        WindowOptions().mspFocalScale.xm = std::max(values[Distance], 1e-4);
        MarkChanged(MspOptions);
        reject();
    };
    Dress(this, Label(Warning, "WARNING !! X is out of range!"));
    Arrange({{Action(Particle, "Particle", "atom", chooseParticle),
              Beside({Figure(ParticleName), "Energy after stripper =", Figure(ParticleEnergy), "MeV/u"})},
             {Action(Detector, "Detector", "material", [this] { ChooseDetector(); }),
              Beside({Figure(DetectorName), Label(DetectorLength)})},
             {Group("FIND VALUE of", Radios(Sought, {"Distance", "Energy", "Magnetic field"}, sought, seek)),
              Rows({{"E =", cell(Energy), "MeV", Figure(EnergyPerMass), "MeV/u"},
                    {"B =", cell(Field), "T"},
                    {"X =", cell(Distance), "m", Figure(Channel), "chan"},
                    {Gap(), Control(Warning)}})},
             {"Coefficient = ", Figure(Coefficient)},
             {"Gas pressure = ", Beside({Figure(Pressure), "torr"})}},
            {Action(Scale, "X in channels", "calibration", [this] { OpenFocalScale(); })},
            {Action(Quit, "Quit", "cancel", quit)});
    ShowParticle();
    Recalculate();
}

void TMSP144Dlg::ShowParticle()
{
    values[Energy] = particle.energy_MeVu * particle.GetIonMassAtOwnQ();
    SetText(ParticleName, particle.GetName(2));
    SetText(ParticleEnergy, Format("%.2f", particle.energy_MeVu));
    SetValue(Given + int(Energy), "%.3f", values[Energy]);
}

void TMSP144Dlg::Recalculate()
{
    for (int i = 0; i < 3; ++i) SetReadOnly(Given + i, i == sought);
    if (!HoldNumbers()) {
        for (int id : {Given + sought, int(EnergyPerMass), int(Channel), int(Coefficient), int(Pressure)}) SetText(id, "");
        return Show(Warning, false);
    }
    const double Q = std::max(particle.GetQReal(), 1.0), m = std::max(particle.GetIonMassAtOwnQ(), 0.01);
    if (!HasValue(values[Field]) && sought != Field) SetValue(Given + int(Field), "%.3f", values[Field] = 1);
    double E = std::max(values[Energy] / m, 1e-6), B = std::max(values[Field], 1e-6),
           X = std::max(values[Distance], 1e-4);
    if (sought == Energy) values[Energy] = m * (E = MspEnergy(B, X, Q, m));
    if (sought == Distance) values[Distance] = X = MspDistance(E, B, Q, m);
    if (sought == Field) values[Field] = B = MspField(E, X, Q, m);
    SetValue(Given + sought, sought == Field ? "%.4f" : "%.3f", values[sought]);
    SetValue(Coefficient, "%.4f", HasValue(B) ? MspCoefficient(B) : NoValue);

    const Compound& gas = WindowOptions().mspDetectorMaterial;
    MspFocalScale& scale = WindowOptions().mspFocalScale;
    SetText(Pressure, Format("%.2f", MspGasPressure(particle, E, gas)));
    SetText(DetectorName, gas.GetTitle(0));
    SetText(DetectorLength,
            Format("Effective Length = %.1f cm", 1e-4 * gas.GetThicknessInUnit(ThicknessUnit::MicronPath)));
    SetValue(EnergyPerMass, "%.2f", E);
    SetValue(Channel, "%.1f", MspMetresToChannel(scale, X));
    Show(Warning, !IsOnDetector(scale, X));
}

void TMSP144Dlg::ChooseDetector()
{
    TThicknessDlg(Here(), WindowOptions().mspDetectorMaterial, "Detector in the focal plane", TThicknessDlg::Detector)
        .exec();
    MarkChanged(MspOptions);
    Recalculate();
}

void TMSP144Dlg::OpenFocalScale()
{
    if (!TMSP_det_Dlg(Here(), values[Distance]).exec()) return;
    MarkChanged(MspOptions);    // however the window is closed
    SetValue(Given + int(Distance), "%.3f", values[Distance]);
    Recalculate();
}

TMSP_det_Dlg::TMSP_det_Dlg(Host host, double& position_m)
    : ToolDialog(host, " MSP144 focal detector"), metres(position_m)
{
    MspFocalScale& scale = WindowOptions().mspFocalScale;
    RestoreOnCancel(scale);
    const Act convert = [this] { Convert(); };
    const auto cell = [&](int id, double& value) { return NumberCell(id, Positive, "%.3f", value, convert); };
    const QList<Row> sides = Radios(GivenInMetres, {"X metres", "X channels"}, given, [this] {
        FillCells();
        Convert();
    });
    Dress(this, Label(Warning, "WARNING !! Out of range!"));
    Arrange({{"X[m] = A * ( X[chan] - X1 )  / ( X2 - X1 )  + B\nX1 < X[chan]  <  X2  or   B < X[m]  <  A+B"},
             {Rows({{"A =", cell(A, scale.a), "m", "    X1 =", cell(X1, scale.x1), "chan"},
                    {"B =", cell(B, scale.b), "m", "    X2 =", cell(X2, scale.x2), "chan"}})},
             sides[0] + Row{cell(Metres, metres), "m"},
             sides[1] + Row{cell(Channels, channel), "chan"},
             {Control(Warning)}});
    Store([this, &position_m] { position_m = metres; });
    Convert();
}

void TMSP_det_Dlg::Convert()
{
    MspFocalScale& scale = WindowOptions().mspFocalScale;
    SetReadOnly(Metres, given == 1);
    SetReadOnly(Channels, given == 0);
    if (!HoldNumbers()) return SetText(given == 0 ? Channels : Metres, "");
    if (given == 0) SetValue(Channels, "%.1f", channel = MspMetresToChannel(scale, metres));
    else SetValue(Metres, "%.3f", metres = MspChannelToMetres(scale, channel));
    Show(Warning, !IsOnDetector(scale, metres));
}
