/*
 * Edits a beam-line solenoid together with the quantity that its tuning minimises. Values that
 * shape the coil are wrapped by OfCoil, so that each edit runs FollowCoil and the geometry, the
 * halves and the block length stay in step. BeamBox takes the incoming beam while the dialog is
 * being built, and the tuning, the plot, the V / Brho ratio and the TwinSol export all rely on it
 * later. Acceptance is refused while the coil does not fit the block.
 */
#include "dialogs/optics/magnets/soldlg.h"

#include "beamline/scans/solenoidscan.h"
#include "experiment/toolfiles/keytable.h"
#include "experiment/toolfiles/twinsolfile.h"
#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "platform/date.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"

#include <QtWidgets>
#include <numbers>

TSolDlg::TSolDlg(Host host, BLOCK_Sol& block)
    : TDOB(host, block, TunesAlone, block.solenoid.fieldMode), magnet(block), coil(block.solenoid)
{
    // The global matrix is always taken into account here: the option is forced on, and its box is
    // closed below so that it cannot be cleared.
    magnet.useGlobalMatrix = true;
    // The geometry is settled before the cells are built, so they open on consistent numbers.
    FollowCoil();
    Arrange({{Rows({{FieldBox()}, {GeometryBox()}}), Rows({{BeamBox()}, {TuningBox()}, {Rows(CommonRows())}})}},
            WithHelp);
    OnHelpPage("8_3/SolenoidBlock_v8_3_58.pdf");
    SetTuningButton("Tune Solenoid using the Setting fragment", "tune");
    Enable(GlobalMatrix, false);
    Start();
}

Live TSolDlg::OfCoil(Live value)
{
    // FollowCoil runs after the new value has been stored. A new cell that changes the coil needs
    // this wrapper too, or the lengths shown and used would lag behind.
    return value.Then([this] { FollowCoil(); });
}

// Without drifts the block is as long as its coil.
void TSolDlg::FollowCoil()
{
    // The halves are set between two updates: the first works on the values as entered, the second
    // takes in the new halves. With driftMode 0 and a coil of 0.6 m, each half becomes 0.3 m.
    // SetLength comes last because the block's length follows from the coil.
    coil.UpdateGeometry();
    if (magnet.driftMode == 0) coil.firstHalf = coil.secondHalf = coil.coilLength / 2;
    coil.UpdateGeometry();
    magnet.SetLength();
}

QWidget* TSolDlg::FieldBox()
{
    // Entry 0 of the choice is "+" and stores 1, entry 1 stores -1.
    const Live negative([this] { return magnet.direction < 0; }, [this](double is) { magnet.direction = is ? -1 : 1; });
    return Group(
        "Field",
        ReferenceRows(
            {{"B, max field", "T", "%.5f", OfCoil(coil.maxField)}, {"I, current", "A", "%.4f", OfCoil(coil.current)}}) +
            QList<Row>{{"Field Direction",
                        InLine(LiveChoice(PositiveField, {"\"+\"  positive", "\"-\"  negative"}, negative))},
                       {"V ( L * B / PI ) =", Label(FieldIntegral), "Tm"},
                       {"V / Brho =", Label(Ratio)},
                       {LiveBox(SoftEdges, "Use the \"soft-edge\" corrections for solenoid matrix calculations",
                                magnet.softCorrections)}});
}

QWidget* TSolDlg::GeometryBox()
{
    const auto row = [this](const char* label, int id, double& value, const char* unit) {
        return Row{label, LiveCell(id, Positive, "%.5f", OfCoil(value)), unit};
    };
    // The box is the inverse of driftMode: checked stores 0, cleared stores 1.
    const Live modern([this] { return magnet.driftMode == 0; }, [this](double on) { magnet.driftMode = !on; });
    return Group("Geometry", {{LiveBox(NonDrift, "Modern \"non-drift\" mode", OfCoil(modern))},
                              row("1-st part =", FirstHalf, coil.firstHalf, "m"),
                              row("2-nd part =", SecondHalf, coil.secondHalf, "m"),
                              {"Block Length =", Label(BlockLength), "m"},
                              row("Coil length =", CoilLength, coil.coilLength, "m"),
                              row("Effective radius =", EffectiveRadius, coil.effectiveRadius, "m"),
                              row("MAconst =", FieldConstant, coil.MAconstant, "T/A"),
                              {"MA =", Label(FieldScale), "T"},
                              {"MA = MAconst * I\nB(0)  = MA * CoilLength / sqrt( EffRadius^2 + CoilLength^2 / 4 )"}});
}

QWidget* TSolDlg::BeamBox()
{
    // This call fills `beam`, so it has to come before anything that reads the beam. Its result
    // only selects the name of the method shown at the bottom.
    const bool transmitted = magnet.TakeIncomingBeam(beam);
    constexpr const char* names[] = {"1. X", "2. T", "3. Y", "4. F", "5. E"};
    QList<Row> table = {{Gap(), "Mean", "StDev", Gap()}};
    // The first four rows are transverse, with positions at even indices in mm and angles at odd
    // ones in mrad. The fifth does not come from the ray but from the energy and its spread.
    for (int i = 0; i < 5; ++i) {
        table << Row{names[i], Label(FirstMean + i), Label(FirstSigma + i), i == 4 ? "MeV/u" : i % 2 ? "mrad" : "mm"};
        SetText(FirstMean + i, i < 4 ? Format("%.2f", magnet.incomingRay[i]) : Format("%.1f", beam.energy_MeVu));
        SetText(FirstSigma + i,
                i < 4 ? Format("%.2f", magnet.incomingSigmas[i]) : Format("%.1f", beam.energySpread_MeVu));
    }
    return Group("Setting fragment distribution parameters before Solenoid",
                 {{"based on the initial beam vector and its transport through\nblocks located in front of Solenoid"},
                  {Rows(table)},
                  {"Method", Label(Method, transmitted ? "\"Distribution\"" : "\"Gaussian\" (5-points)")}});
}

QWidget* TSolDlg::TuningBox()
{
    std::vector<std::string> quantities;
    for (int i = 0; i < SolenoidQuantityCount; ++i) quantities.push_back(GetSolenoidQuantityName(i));
    // The plot is made when the button is pressed, so it takes the field, the quantity and the
    // target block as they are then.
    const auto plot = [this] { ShowPlot(Here(), MakeSolenoidPlot(magnet, beam.energy_MeVu, GetTargetBlock(magnet))); };
    return Group("Tuning",
                 {{"Tuning is the minimisation of", LiveList(TuningParameter, quantities, magnet.tuningParameter)},
                  {"after the block", TargetBlockList(TuningBlock, magnet)},
                  {LiveBox(GlobalMatrix, "Take into account the GLOBAL matrix of the previous block",
                           magnet.useGlobalMatrix)},
                  {Beside({ActionButton(TuningPlot, "Plot  v=f(B)", "plot", plot),
                           ActionButton(TwinSol, "TwinSol", "solenoid", [this] { CmTwinSol(); })})}});
}

// The utility opens on a new settings file with this solenoid and the setting fragment as it arrives.
void TSolDlg::CmTwinSol()
{
    constexpr int OpenTwinSol = 19977;
    TwinsolSettings settings;
    G_twinsol& system = settings.system;
    // The whole coil is assigned first, since the assignment would overwrite the two fields set
    // after it.
    system.solenoids[0] = coil;
    system.solenoids[0].enabled = true;
    system.solenoids[0].direction = magnet.direction;
    system.softCorrections = magnet.softCorrections;
    system.ion.SetNucleus(magnet.SettingIon());
    // The floor of 0.01 MeV/u gives the utility a positive energy even if the beam arrives with
    // none.
    system.ion.energy_MeVu = std::max(beam.energy_MeVu, 0.01);

    const DateDMY date = DateDMY::Today();
    const QTime time = QTime::currentTime();
    const std::string name =
        Format("SolBlock %d-%0d-%0d_%2d-%02d.twnsl", date.year, date.month, date.day, time.hour(), time.minute());
    // The settings are written under the files folder, but the bare name is what gets remembered.
    // The name is stored and the utility started only after a successful write; on failure the
    // previous twinsolFile stays.
    if (!WriteTwinsolSettings(AbsolutePath(name, Paths().filesDir), settings)) {
        user.Show(Box::Error, KeyTable::CannotOpen, name);
        return;
    }
    Paths().twinsolFile = name;
    commands.Run(OpenTwinSol);
}

void TSolDlg::UpdateControls()
{
    TDOB::UpdateControls();
    // Without drifts FollowCoil sets both halves from the coil length, so anything typed there
    // would be overwritten.
    for (const int id : {FirstHalf, SecondHalf}) SetReadOnly(id, magnet.driftMode == 0);
    SetNumber(FieldScale, "%.5f", coil.GetFieldScale());
    SetNumber(BlockLength, "%.4f", coil.GetCellLength());
    const TravellingIon ion = magnet.SettingIon();
    // V is field times coil length over pi: 6 T and 0.5 m give 0.9549 Tm, and a beam of 1.91 Tm
    // then has the ratio 0.5.
    const double integral_Tm = coil.maxField * coil.coilLength / std::numbers::pi;
    // The same energy floor as in CmTwinSol keeps the rigidity, the divisor of the ratio, away
    // from zero when the beam has no energy.
    const double brho_Tm = BrhoFromEnergy(std::max(beam.energy_MeVu, 0.01), ion.GetIonMassAtOwnQ(), ion.charge);
    SetText(FieldIntegral, Format("%.4f", integral_Tm));
    SetText(Ratio, Format("%.4f", integral_Tm / brho_Tm));
}

bool TSolDlg::CmOpticalMatrix()
{
    // The matrix is brought up to date with the current cells before the base class goes on with
    // it.
    magnet.UpdateMatrix();
    return TDOB::CmOpticalMatrix();
}

bool TSolDlg::MayAccept()
{
    // The coil is checked first, so the base class accepts nothing while the halves and the coil
    // length disagree.
    if (coil.DoesCoilFit()) return TDOB::MayAccept();
    user.Show(Box::Error, CoilTooLong, CoilTooLongCaption);
    return false;
}
