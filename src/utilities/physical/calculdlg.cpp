#include "utilities/physical/calculdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/testrays.h"
#include "beamline/reachedblocks.h"
#include "dialogs/materials/thicknessdlg.h"
#include "experiment/windowsettings.h"
#include "nucdata/constants.h"
#include "nucdata/matter/range.h"
#include "nucdata/thicknessinunit.h"
#include "platform/options.h"
#include "transport/transmission.h"
#include "ui/picture.h"
#include "ui/windowtools.h"
#include "windows/followsetup.h"

#include <QtWidgets>

namespace {

// In the order of their numbers, from TCalculDlg::Energy on.
const struct {
    const char *label, *unit, *format;
} ResultCells[] = {{"Energy", "MeV/u", "%.3f"},            {"sig.(Energy)", "MeV/u", "%.3f"},
               {"Brho", "Tm", "%.4f"},                 {"Energy Straggling", "MeV/u", "%.4f"},
               {"Angular Straggling", "mrad", "%.4f"}, {"Velocity", "cm/ns", "%.4f"},
               {"Beta", "", "%.4f"},                   {"Rest after reactions", "%", "%.3f"},
               {"Range", "mg/cm2", "%.3f"},            {"", "µm", "%.3f"},
               {"Energy Loss", "MeV", "%.3f"},
               {"Energy Loss", "MeV", "%.3f"},         {"sig.(Energy Loss)", "MeV", "%.3f"},
               {"Energy Straggling", "MeV/u", "%.4f"}, {"Angular Straggling", "mrad", "%.4f"},
               {"Loss due to reactions\nin this material", "%", "%.4f"},
               {"Time of Flight", "ns", "%.3f"},       {"sig.(TOF)", "ns", "%.3f"},
               {"Length", "m", "%.3f"}};

bool IsLayer(const BLOCK& block) { return block.IsMaterialBlock() && block.GetKind() != BlockKind::Stripper; }

}  // namespace

TCalculDlg::TCalculDlg(Host host)
    : TCN2Dlg(host, SettingFragment(), "Goodies", ChartButton::InPlace, Derived()),
      rangeMaterial(WindowOptions().goodiesRange), lossMaterial(WindowOptions().goodiesLoss)
{
    QList<Row> matter = {{Beside({Button(RangeButton, "Range to"), Label(RangeMaterial)})}};
    matter << ResultRows(RangeByMass, RangeByLength)
           << Row{Beside({Button(LossButton, "Energy Loss to "), Label(LossMaterial)})} << ResultRows(Loss, Loss);
    const QList<Row> detectors = {{"Start of TOF", ComboBox(TofStart)}, {"Stop of TOF", ComboBox(TofStop)}};
    Arrange({{Rows({{NucleusBox()}, {ChargeBox()}}), Group("AFTER", QList<Row>{{ComboBox(After)}} << ResultRows(Energy, Survival)),
              Group("INTO", QList<Row>{{Label(Into)}} << ResultRows(LossInto, ReactionsInto))},
             {"calculated by \"Ellipse\" method", Group("At that energy", matter),
              Group("Time of Flight", detectors + ResultRows(Tof, Length))}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    findChild<QDialogButtonBox*>()->addButton(Button(Print, "Print", "print"), QDialogButtonBox::ActionRole);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);

    for (int id : {After, TofStart, TofStop}) On(id, &TCalculDlg::Recalculate);
    On(RangeButton, [this] {
        TThicknessDlg(Here(), rangeMaterial, "Range to", TThicknessDlg::MaterialOnly).exec();
        Recalculate();
    });
    On(LossButton, [this] {
        TThicknessDlg(Here(), lossMaterial, "Energy Loss to").exec();
        Recalculate();
    });
    On(Cancel, [this] {    // the button, not the frame of the window
        WindowOptions().goodiesRange = rangeMaterial;
        WindowOptions().goodiesLoss = lossMaterial;
    });
    On(Print, [this] { PrintDialog(*this, user); });
    OnHelp(18859);
    FollowSetup(this, [this] {
        RefillChargeCombo();
        Recalculate();
    });

    FollowLine();
    const int lastBlock = int(ListReachedBlocks(&Blocks().Stripper()).size()) - 1;    // the line may be a shorter one now
    Choose(After, std::min(Options().goodiesAfter, lastBlock));
    tofStart.Choose(Settings().plots.tofStart);
    tofStop.Choose(Settings().plots.tofStop);
    ShowNucleus();
}

QList<Row> TCalculDlg::ResultRows(int first, int last)
{
    QList<Row> rows;
    for (int id = first; id <= last; ++id) {
        Label(id)->setMinimumWidth(fontMetrics().horizontalAdvance("000000.000"));
        rows << Row{ResultCells[id - Energy].label, Control(id), ResultCells[id - Energy].unit};
    }
    return rows;
}

void TCalculDlg::FollowLine()
{
    after.Follow(ListReachedBlocks(&Blocks().Stripper()));
    std::vector<BLOCK*> layers = ListReachedBlocks(Blocks().First());
    std::erase_if(layers, [](const BLOCK* block) { return !IsLayer(*block); });
    for (BlockCombo* detectors : {&tofStart, &tofStop}) detectors->Follow(layers);
}

void TCalculDlg::ShowResult(int id, double value, double factor)
{
    SetValue(id, ResultCells[id - Energy].format, HasValue(value) ? value * factor : NoValue);
}

// Evaporation leaves only a few of the nuclei that are lighter than the compound.
static bool IsMade(const Creglage& fragment)
{
    constexpr double Least_mb = 1e-98;
    const Ccalc record(fragment);
    return record.GetMechanism() != Mechanism::FusionResidue || record.GetFlag() ||
           CalcProductionCrossSection(record).target > Least_mb;
}

void TCalculDlg::Recalculate()
{
    FollowLine();
    BLOCK* const block = after.Find() ? after.Find() : &Blocks().Stripper();
    SetText(Into, IsLayer(*block) ? "into " + block->GetName() : " ");
    SetText(RangeMaterial, rangeMaterial.GetTitle(-1));
    SetText(LossMaterial, lossMaterial.GetTitle(1));
    for (int id = Energy; id <= Length; ++id) ShowResult(id, NoValue);
    if (GetNucleusState() < 0) SetText(Status, "Error!");
    if (GetNucleusState() <= 0 || !IsMade(fragment)) return;

    BLOCK* const start = EarlierOfTwoBlocks(tofStart.Find(), tofStop.Find());
    BLOCK* const stop = start == tofStart.Find() ? tofStop.Find() : tofStart.Find();
    TestRayRequest rays{.ion = &fragment, .dE = IsLayer(*block) ? block : nullptr, .tofStart = start, .tofStop = stop,
                        .energyBlock = block};
    TraceTestRays(rays);
    ShowResult(Tof, rays.tof_ns.mean);
    ShowResult(TofWidth, rays.tof_ns.width);
    ShowResult(Length, start == stop ? 0 : GetPathLengthBetween(start, stop));
    const double energy = rays.energyThere_MeVu.mean;
    if (energy == 0 && !(rays.loss_MeV.mean > 0)) {    // it has stopped in an earlier block
        ShowResult(Energy, 0);
        return;
    }
    if (HasValue(rays.loss_MeV.mean)) {
        ShowResult(LossInto, rays.loss_MeV.mean);
        ShowResult(LossIntoWidth, rays.loss_MeV.width);
        ShowResult(EnergyStragglingInto, rays.lastEnergyStraggling_MeVu);
        ShowResult(AngularStragglingInto, rays.lastAngularStraggling_mrad);
        ShowResult(ReactionsInto, 1 - rays.lastSurvival, 100);
    }

    if (!HasValue(energy)) return;
    ShowResult(Energy, energy);
    ShowResult(EnergyWidth, energy > 0 ? rays.energyThere_MeVu.width : 0);
    ShowResult(Brho, rays.brho_Tm);
    ShowResult(EnergyStraggling, rays.energyStraggling_MeVu);
    ShowResult(AngularStraggling, rays.angularStraggling_mrad);
    ShowResult(Velocity, rays.betaThere, 100 / NsPerMetre);
    ShowResult(Beta, rays.betaThere);
    ShowResult(Survival, rays.survival, 100);
    const double range_mgcm2 = GetRange(fragment, energy, rangeMaterial);
    ShowResult(RangeByMass, range_mgcm2);
    ShowResult(RangeByLength, ThicknessInUnit(rangeMaterial, range_mgcm2, ThicknessUnit::MicronPath));
    ShowResult(Loss, energy - GetEnergyAfterMaterial(fragment, energy, lossMaterial), fragment.GetNuclearMass());
}
