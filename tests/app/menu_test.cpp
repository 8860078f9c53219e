/*
 * Checks the menus and tools of the main frame without a document: that the numbers in the menu
 * tree are unique, that the group menus are filled from a list of blocks, and that help mode shows
 * a page in place of running a command. Handlers are registered with Commands and reached through
 * the actions that menus and tool buttons share. A group menu takes up the handlers when it is
 * filled, so a handler registered later shows only after the next filling. A last test, apart from
 * the frame, maps file names to start modes.
 */
#include "app/application.h"
#include "app/menu.h"

#include "drive.h"
#include "scripteduser.h"

#include <set>

namespace {

// Walks the tree depth first. An id of 0 is no command and is left out; a multiset keeps repeated
// numbers, so that they can be counted.
void Collect(const std::vector<Entry>& entries, std::multiset<int>& ids)
{
    for (const Entry& entry : entries) {
        if (entry.id) ids.insert(entry.id);
        Collect(entry.menu, ids);
    }
}

TEST(Menu, EveryNumberStandsOnceAndEveryToolHasAnEntry)
{
    std::multiset<int> ids;
    Collect(MainMenu(), ids);
    for (int id : ids)
        EXPECT_EQ(ids.count(id), id == 29914 ? 2u : 1u) << id;    // ion masses are a calculator and a database
    for (const Tool& tool : MainTools()) {
        // Tools that only open a menu must not be entries themselves, nor may those with the
        // number 0; both are expected 0 times.
        const bool opensMenu = tool.id == 11855 || (tool.id >= 36289 && tool.id <= 36297);
        EXPECT_EQ(ids.count(tool.id), tool.id && !opensMenu ? 1u : 0u) << tool.id;
    }
}

struct FrameTest : testing::Test {
    ScriptedUser user;
    Commands commands;
    TFrame frame{user, commands};

    QStringList Entries(int group)
    {
        QStringList texts;
        for (QAction* action : GroupMenu(*frame.menuBar(), group)->actions()) texts << action->text();
        return texts;
    }
};

TEST_F(FrameTest, GroupMenusFollowTheBlocks)
{
    int chosen = 0;
    commands.On(BlockCommand, BlockCommand + GroupCount * BlockCommandsPerGroup - 1, [&](int id) { chosen = id; });
    FillGroupMenus(*frame.menuBar(), commands, {{"Dipole 1", true}, {"Slits & cup", false}, {"D2", true}});
    const int momentum = 4;
    // Target and Stripper stand before the blocks given, so the first of these has index 2. The
    // ampersand is doubled, as Qt would take a single one for the mark of a shortcut key.
    EXPECT_EQ(Entries(momentum), QStringList({"Target", "Stripper", "Dipole 1", "Slits && cup", "D2"}));
    auto entries = GroupMenu(*frame.menuBar(), momentum)->actions();
    EXPECT_FALSE(entries[3]->isEnabled());
    entries[4]->trigger();
    EXPECT_EQ(chosen, 38305);
    GroupMenu(*frame.menuBar(), MonteCarloGroup)->actions()[1]->trigger();
    EXPECT_EQ(chosen, 41303);

    FillGroupMenus(*frame.menuBar(), commands, {{"Cup", true}});
    // A new filling replaces the old entries and does not add to them.
    EXPECT_EQ(Entries(momentum), QStringList({"Target", "Stripper", "Cup"}));
    EXPECT_EQ(GroupMenu(*frame.menuBar(), 9)->title(), "Debug distributions");
}

TEST_F(FrameTest, MenusWithNothingToChooseAreGrey)
{
    auto tool = [&] {
        for (auto* button : frame.findChildren<QToolButton*>())
            if (button->menu() == GroupMenu(*frame.menuBar(), 1)) return button->isEnabled();
        // Needed because the false below would otherwise pass for a grey button when none was
        // found.
        ADD_FAILURE();
        return false;
    };
    FillGroupMenus(*frame.menuBar(), commands, {{"D1", true}});
    // The block is enabled, but no handler is registered, so there is nothing to choose.
    EXPECT_FALSE(tool());
    commands.On(BlockCommand, BlockCommand + GroupCount * BlockCommandsPerGroup - 1, [](int) {});
    FillGroupMenus(*frame.menuBar(), commands, {{"D1", true}});
    EXPECT_TRUE(tool());
}

TEST_F(FrameTest, HelpModeTellsInPlaceOfDoing)
{
    Paths().ManualSite[0] = "https://example.org/";
    int runs = 0;
    commands.On(93, [&] { ++runs; });
    QToolButton* button = nullptr;
    for (auto* b : frame.findChildren<QToolButton*>())
        if (b->defaultAction() == commands.Action(93)) button = b;
    ASSERT_TRUE(button);
    // Sends real mouse events, since QToolButton::click() would pass by whatever watches the mouse
    // in help mode.
    auto click = [&] {
        for (auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, {3, 3}, button->mapToGlobal(QPoint(3, 3)), Qt::LeftButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(button, &event);
        }
    };
    QKeyEvent help(QEvent::KeyPress, Qt::Key_F1, Qt::ShiftModifier);
    QCoreApplication::sendEvent(&frame, &help);
    click();
    EXPECT_EQ(runs, 0);
    EXPECT_EQ(user.pages, std::vector<std::string>{"https://example.org/help/93.html"});
    // Help mode lasts for one click; the second click runs the command again.
    click();
    EXPECT_EQ(runs, 1);

    QCoreApplication::sendEvent(&frame, &help);
    // Escape leaves help mode without a page, so the next click runs the command.
    SendKey(&frame, Qt::Key_Escape);
    click();
    EXPECT_EQ(runs, 2);
}

// Case does not matter and the last dot counts. A bare "kpp" is taken as an extension, while
// "notes" is not a known one.
TEST(StartMode, FollowsTheExtensionOfTheFile)
{
    const struct { const char* file; StartMode mode; } cases[] = {
        {"", StartMode::Plain},
        {"/data/48Ca.KPP", StartMode::Document},
        {"line.kcn", StartMode::Configuration},
        {"x.motsec", StartMode::Intersections},
        {"a.b.motrace", StartMode::Traces},
        {"kpp", StartMode::Document},
        {"notes", StartMode::Other},
        {"a.123456789012345678901234567890", StartMode::LongExtension}};
    for (auto& c : cases) EXPECT_EQ(GetStartMode(c.file), c.mode) << c.file;
}

}    // namespace
