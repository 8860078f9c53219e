#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "beamline/setuprevision.h"
#include "drive.h"
#include "examplesetup.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "utilities/physical/calculdlg.h"
#include "utilities/physical/physcalculdlg.h"
#include "windows/blockdialogs.h"

namespace {

using P = TPhysCalculDlg;
using G = TCalculDlg;

struct PhysicalCalculator : TestExperiment {
    PhysicalCalculator()
    {
        OpenExample();
        P::LastBrho() = 1;
    }

    static BLOCK_Compound& AddSilicon(double thickness_um, BLOCK* behind = nullptr)
    {
        auto& block = static_cast<BLOCK_Compound&>(*CreateBlock(BlockKind::Material, "", behind));
        block.material = Compound(14, thickness_um, ThicknessUnit::Micron);
        ResultColumns().Rebuild();
        return block;
    }
    static void Enter(P& dialog, int input, const std::string& text)
    {
        Press(dialog, P::InputChoice + input);
        Type(dialog, P::InputCell + input, text.c_str());
    }
    static double Shown(const P& dialog, int input) { return dialog.Value(P::InputCell + input); }
    static double Cell(const P& dialog, int row, int column)
    {
        return static_cast<QTreeWidget*>(dialog.Control(P::BlockList))->topLevelItem(row)->text(column).toDouble();
    }

    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

}  // namespace

TEST_F(PhysicalCalculator, EachInputBringsBackTheEnergy)
{
    AddSilicon(5);
    const struct {
        const char *A, *element, *charge, *energy;
    } ions[] = {{"238", "U", "35", "3.6"}, {"1", "H", "1", "1000"}};
    for (const auto& ion : ions) {
        P dialog(host);
        EXPECT_EQ(dialog.Text(P::InputCell + int(IonInput::Brho)), "1.0000");
        Type(dialog, P::Element, ion.element);
        Type(dialog, P::MassNumber, ion.A);
        Type(dialog, P::Charge, ion.charge);
        for (int input = IonInput::Brho; input < IonInput::Count; ++input) {
            if (input == IonInput::AfterBlock) continue;
            Enter(dialog, IonInput::Energy, ion.energy);
            Enter(dialog, input, dialog.Text(P::InputCell + input));
            EXPECT_NEAR(Shown(dialog, IonInput::Energy) / atof(ion.energy), 1, 2e-4) << ion.element << " input " << input;
        }
        EXPECT_NEAR(Shown(dialog, IonInput::Momentum) / (atof(ion.charge) * Shown(dialog, IonInput::Brho)), 299.792458, 0.004);
    }
}

TEST_F(PhysicalCalculator, LayersAndRanges)
{
    IonAndMatter given{Celement(18, 22), Compound(13, 0), Compound(13, 1, ThicknessUnit::GCm2), 30};
    const IonFigures open(given, 100);
    EXPECT_NEAR(open.inputs[IonInput::RangeByLength], 10 * open.inputs[IonInput::RangeByMass] / 2.7, 0.01) << "mm and g/cm2";
    given.layer.SetThickness(open.restThickness_mgcm2, ThicknessUnit::MgCm2);
    EXPECT_NEAR(IonFigures(given, 100).inputs[IonInput::EnergyBehind], 30, 0.01);
    EXPECT_EQ(IonFigures(given, 20).restThickness_mgcm2, NoValue);
    EXPECT_DOUBLE_EQ(IonFigures(given, 100).lateralSpread_um,
                     1000 * GetLateralStraggling(given.ion, 100, given.layer, open.restThickness_mgcm2))
        << "from the energy at the entrance";
}

TEST_F(PhysicalCalculator, TheStackTakesAllOfAnIonThatStops)
{
    BLOCK_Compound& first = AddSilicon(500);
    AddSilicon(0);
    AddSilicon(20000);
    AddSilicon(300);
    P dialog(host);
    Enter(dialog, IonInput::Energy, "100");
    EXPECT_NEAR(Cell(dialog, 0, 4) + Cell(dialog, 2, 4) + Cell(dialog, 3, 4), Shown(dialog, IonInput::TotalEnergy), 0.2);
    EXPECT_NEAR(Cell(dialog, 0, 4), dialog.Number(P::Loss), 0.01) << "the layer is a copy of the first";

    // An edited block reaches the main window at once.
    int refreshes = 0;
    commands.On(RefreshSetup, [&] { ++refreshes; });
    BlockDialogOf(BlockKind::Material) = [&](Host, BLOCK&) { return first.material.SetThicknessValue(1000), true; };
    DoubleClick(dialog, P::BlockList, 0);
    BlockDialogOf(BlockKind::Material) = {};
    EXPECT_EQ(refreshes, 1);
    EXPECT_NEAR(Cell(dialog, 0, 4) / dialog.Number(P::Loss), 2, 0.1);

    for (const char* nothing : {"0", ""}) {
        Enter(dialog, IonInput::Energy, nothing);
        EXPECT_EQ(dialog.Text(P::InputCell + int(IonInput::Brho)) + dialog.Text(P::Loss), "");
    }
    Enter(dialog, IonInput::Beta, "1");
    EXPECT_EQ(Shown(dialog, IonInput::Beta), 0.1);
}

TEST_F(PhysicalCalculator, SlowIonIsWarnedOfAndHasNoSpreadOnceItStops)
{
    AddSilicon(500);
    Options().chargeModel = 0;
    P dialog(host);
    Enter(dialog, IonInput::Energy, "100");
    EXPECT_GT(dialog.Number(P::EnergyStraggling) * dialog.Number(P::AngularStraggling), 0);
    EXPECT_EQ(dialog.Text(P::ChargeWarning), "\n");
    Enter(dialog, IonInput::Energy, "2");
    EXPECT_EQ(dialog.Text(P::EnergyStraggling) + "|" + dialog.Text(P::AngularStraggling), "0|");
    EXPECT_TRUE(dialog.Text(P::ChargeWarning).starts_with("Charge-state model 0 holds only above 15 MeV/u"));
}

TEST_F(PhysicalCalculator, GoodiesFollowTheLine)
{
    BLOCK_Compound& start = AddSilicon(1, FindBlockOfKind(BlockKind::Wedge, 1));
    BLOCK_Compound& stop = AddSilicon(300);
    TuneForSettingFragment();
    const std::string before = SavedText();
    G goodies(host);
    const auto choose = [](const Dialog& dialog, int id, const std::string& text) {
        Pick(dialog, id, static_cast<QComboBox*>(dialog.Control(id))->findText(QString::fromStdString(text)));
    };
    BLOCK_Optic* last = nullptr;
    for (BLOCK_Optic* magnet = FindFirstTuned(); magnet; magnet = FindTunedDownstream(magnet->GetNext())) {
        choose(goodies, G::After, "after " + magnet->GetName());
        EXPECT_NEAR(goodies.Number(G::Brho) / magnet->GetBrho(), 1, 0.003) << magnet->GetName();
        EXPECT_EQ(goodies.Text(G::LossInto), "");
        last = magnet;
    }
    choose(goodies, G::TofStart, stop.GetName());
    choose(goodies, G::TofStop, start.GetName());
    EXPECT_EQ(goodies.Number(G::Length), 17.5);
    EXPECT_NEAR(goodies.Number(G::Tof), 1750 / goodies.Number(G::Velocity), 0.1);

    P calculator(host);
    Press(calculator, P::InputChoice + int(IonInput::AfterBlock));
    choose(calculator, P::InputCell + int(IonInput::AfterBlock), last->GetName());
    EXPECT_NEAR(Shown(calculator, IonInput::Brho), last->GetBrho(), 1e-4);
    choose(goodies, G::After, "after " + stop.GetName());
    EXPECT_NEAR(goodies.Number(G::LossInto) / Cell(calculator, 0, 4), 1, 0.005);
    EXPECT_NEAR(goodies.Number(G::Energy) / Cell(calculator, 0, 2), 1, 0.005);
    EXPECT_EQ(SavedText(), before);

    // Both outlive their blocks, and the document.
    const auto letThemNotice = [] {
        ++SetupRevision();
        QEventLoop wait;
        QTimer::singleShot(250, &wait, &QEventLoop::quit);
        wait.exec();
    };
    DeleteBlock(&start);
    RecalculateOptics();
    letThemNotice();
    EXPECT_EQ(goodies.Text(G::After), "after " + stop.GetName());
    CreateDefaultSetup();
    Blocks().DeleteSpectrometer();
    letThemNotice();
    EXPECT_EQ(goodies.Text(G::After), "after " + Blocks().Stripper().GetName());
    EXPECT_EQ(goodies.Text(G::Tof), "");
    EXPECT_EQ(calculator.Text(P::InputCell + int(IonInput::AfterBlock)), Blocks().Stripper().GetName());
}

TEST_F(PhysicalCalculator, GoodiesTellNothingOfABlockBehindTheStopper)
{
    AddSilicon(50000);
    AddSilicon(100);
    G goodies(host);
    const int last = static_cast<QComboBox*>(goodies.Control(G::After))->count() - 1;
    Pick(goodies, G::After, last - 1);
    EXPECT_NEAR(goodies.Number(G::LossInto), 42 * 100.1, 20) << "all that it had";
    EXPECT_EQ(goodies.Text(G::Energy) + " " + goodies.Text(G::EnergyWidth), "0 0");
    Pick(goodies, G::After, last);
    EXPECT_EQ(goodies.Text(G::Energy), "0");
    EXPECT_EQ(goodies.Text(G::ReactionsInto) + goodies.Text(G::Survival) + goodies.Text(G::LossIntoWidth), "");
}
