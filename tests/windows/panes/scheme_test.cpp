/*
 * Tests the drawing of the beam line by probing it with the mouse: the picture is scanned for the
 * block under each point, and the places found are then checked or clicked. The fixture rebuilds
 * the default line and settings, sizes the view and fits the drawing to it. After a change to the
 * angles or blocks, Fit must run again before places are looked up. Clicks reach a block's dialog
 * or a command through the shared tables and the host, where the tests listen.
 */
#include "windows/panes/scheme.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "drive.h"
#include "experiment/experimentstate.h"
#include "platform/options.h"
#include "scripteduser.h"
#include "windows/blockdialogs.h"

#include <map>

struct Scheme : testing::Test {
    Scheme()
    {
        CreateDefaultSetup();
        // Settings outlive a test, and one test below turns the line by 30 degrees; the defaults
        // are put back before the first fit.
        Settings() = {};
        scheme.resize(400, 200);
        scheme.Fit();
    }
    // Where the mouse meets each block.
    std::map<const BLOCK*, QPointF> Places() const
    {
        std::map<const BLOCK*, QPointF> places;
        for (int x = 0; x < scheme.width(); x += 2)
            for (int y = 0; y < scheme.height(); y += 2)
                if (const BLOCK* block = scheme.BlockAt(QPointF(x, y))) places.emplace(block, QPointF(x, y));
        return places;
    }
    void Click(QPointF place, Qt::MouseButton button)
    {
        QMouseEvent event(QEvent::MouseButtonPress, place, place, button, button, Qt::NoModifier);
        QCoreApplication::sendEvent(&scheme, &event);
        // Lets anything the press has queued run before the test looks at the result.
        QCoreApplication::processEvents();
    }
    ScriptedUser user;
    Commands commands;
    TScheme scheme{{nullptr, user, commands}};
};

TEST_F(Scheme, ShowsEveryBlockOfTheLineWithinTheMargins)
{
    Settings().scheme.initialAngle = 30;
    scheme.Fit();
    const auto places = Places();
    for (BLOCK* block = Blocks().First(); block; block = block->GetNextEnabled()) {
        // A material block of zero thickness has no place for the mouse. The cast is valid because
        // optical blocks are sorted out before it.
        const bool empty = !block->IsOptical() && static_cast<BLOCK_Compound*>(block)->material.GetThickness() == 0;
        EXPECT_EQ(places.count(block), empty ? 0u : 1u) << block->GetName();
    }
    const QRectF inside = QRectF(scheme.rect()).adjusted(17, 17, -17, -17);    // margin 20, and 3 points of grace for the mouse
    for (const auto& [block, place] : places) EXPECT_TRUE(inside.contains(place)) << block->GetName();
}

TEST_F(Scheme, ABendTurnsTheLine)
{
    Blocks().DeleteSpectrometer();
    // The new blocks are added in beam order: the drift must follow the dipole to show the bend.
    auto* dipole = static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
    BLOCK* drift = CreateBlock(BlockKind::Drift);
    drift->SetLength(10);
    const struct { double angle_deg; int side; } cases[] = {{60, 1}, {-60, -1}, {0.5, 0}};    // to the right is down
    for (const auto& [angle_deg, side] : cases) {
        SCOPED_TRACE(angle_deg);
        dipole->angle_deg = angle_deg;
        scheme.Fit();
        // The limits start reversed, so the first point found replaces both. As y grows downwards,
        // the highest point has the smallest y.
        double highest = 1e9, lowest = -1e9;
        for (int x = 0; x < scheme.width(); x += 4)
            for (int y = 0; y < scheme.height(); y += 2)
                if (scheme.BlockAt(QPointF(x, y)) == drift)
                    highest = std::min<double>(highest, y), lowest = std::max<double>(lowest, y);
        const double start = Places().at(&Blocks().Target()).y();
        // The side turns the sign, so one check serves both bends: at -60 the drift lies above the
        // target, and a negative difference times -1 must exceed 20. Half a degree must leave the
        // drift nearly level.
        if (side) EXPECT_GT(side * ((highest + lowest) / 2 - start), 20);
        else EXPECT_LT(lowest - highest, 12);
    }
}

TEST_F(Scheme, AClickEditsTheBlock)
{
    std::vector<const BLOCK*> edited;
    int refreshed = 0;
    commands.On(RefreshSetup, [&] { ++refreshed; });
    // The target is edited through a command, the dipole through its dialog function; both note
    // the block in one list.
    commands.On(18843, [&] { edited.push_back(&Blocks().Target()); });
    BlockDialogOf(BlockKind::Dipole) = [&](Host, BLOCK& block) {
        edited.push_back(&block);
        // The first call returns true and the second false, so two clicks open two dialogs but
        // refresh the set-up once.
        return edited.size() == 1;    // confirmed, then cancelled
    };
    const auto places = Places();
    const BLOCK* dipole = FindBlockOfKind(BlockKind::Dipole, 2);
    Click(places.at(dipole), Qt::LeftButton);
    Click(places.at(dipole), Qt::LeftButton);
    EXPECT_EQ(edited, (std::vector{dipole, dipole}));
    EXPECT_EQ(refreshed, 1);

    Options().mechanism = Mechanism::Isol;    // has no target
    Click(places.at(&Blocks().Target()), Qt::LeftButton);
    EXPECT_EQ(edited.size(), 2u);
    Options().mechanism = Mechanism::Fragmentation;
    Click(places.at(&Blocks().Target()), Qt::LeftButton);
    EXPECT_EQ(edited.size(), 3u);
    // The table is shared, and the function in it refers to variables of this test; it must be
    // taken out before they go.
    BlockDialogOf(BlockKind::Dipole) = nullptr;
}
