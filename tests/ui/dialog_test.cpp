/*
 * Drives real dialogs through a scripted user and checks what reaches the bound values, the screen
 * and paper. The fixture owns the user, the commands and the magnet; each test passes the first
 * two to its dialogs in a Host, and they outlive those dialogs. Input by Type, Press and
 * DoubleClick counts as the user's and starts handlers, while the program's own SetText starts
 * none. Several layout tests call show() and then processEvents(), because Qt posts layout work as
 * events and sizes read earlier may be old.
 */
#include "ui/dialog.h"

#include "ui/picture.h"

#include "drive.h"
#include "scripteduser.h"

#include <QtWidgets>

namespace {

struct Magnet {
    // The radius has more digits than its cell shows. A value read back from the cell's text would
    // be 2.123, so an unwanted store can be told from none.
    double radius_m = 2.123456789, angle_deg = 45;
    int points = 5;
    bool tilted = false;
    int mode = 1;
};

// One dialog with every way to edit a setting.
struct MagnetDialog : Dialog {
    // Ids count on from the last given number, so Tilted is 13 and List is 32. Pressing id 20
    // picks option 0 of Mode, and the gap before Field keeps the ids of its options apart from the
    // rest.
    enum { Radius = 10, Angle, Points, Tilted, Mode = 20, Field = 30, Double, List, Row };

    // The rows are bound to the caller's magnet, which Ok writes to, so it must live at least as
    // long as the dialog.
    MagnetDialog(Host host, Magnet& magnet) : Dialog(host, "Magnet")
    {
        // The last number of the radius row is its smallest allowed value: 0.0005 is refused. The
        // angle has no such limit and may be negative.
        Arrange({NumberRow(Radius, "Radius", "m", "%.3f", magnet.radius_m, 0.001),
                 NumberRow(Angle, "Angle", "degrees", "%.2f", magnet.angle_deg),
                 WholeRow(Points, "Points", "", magnet.points, 2, 20),
                 {SettingBox(Tilted, "Tilted faces", magnet.tilted)},
                 {Group("Mode", Choice(Mode, {"Section", "Element"}, magnet.mode))},
                 {"Field", Edit(Field, Positive), "T"},
                 {"Twice", Label(Double)},
                 {ListBox(List, {"first", "second"})}});
        // Field is bound to no variable and must be filled here, since an empty cell makes Ok
        // refuse. Double stays empty until the user edits Field.
        SetText(Field, "1");
        On(Field, [this] { SetNumber(Double, "%.4f", 2 * Number(Field)); });
        OnDoubleClick(List, [this] { SetText(Double, Text(List)); });
    }
};
using D = MagnetDialog;

// GoogleTest builds a new fixture for every test, so each one starts with the default magnet and
// no bound commands.
struct DialogTest : testing::Test {
    ScriptedUser user;
    Commands commands;
    Magnet magnet;
};

TEST_F(DialogTest, StoresAllOnOkAndNothingBefore)
{
    D dialog({nullptr, user, commands}, magnet);
    Type(dialog, D::Angle, "-30.5");
    Type(dialog, D::Points, "7");
    Press(dialog, D::Tilted);
    // Mode starts as 1, the second option, so pressing the first one is a real change to 0.
    Press(dialog, D::Mode);
    EXPECT_EQ(magnet.angle_deg, 45);
    Press(dialog, D::Ok);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(magnet.angle_deg, -30.5);
    EXPECT_EQ(magnet.points, 7);
    EXPECT_TRUE(magnet.tilted);
    EXPECT_EQ(magnet.mode, 0);
    EXPECT_EQ(magnet.radius_m, 2.123456789);    // shown as 2.123, untouched
}

TEST_F(DialogTest, OkRefusesBadCellsAndStoresNone)
{
    // Each case spoils one cell; heard is the last message that the user must get. Only the
    // whole-number row names its range.
    const struct { const char* what; int cell; const char* typed; const char* heard; } cases[] = {
        {"below the smallest radius", D::Radius, "0.0005", "Check cells! | Error!"},
        {"no number", D::Angle, "", "Check cells! | Error!"},
        {"half a number", D::Angle, "1e", "Check cells! | Error!"},
        {"an empty cell is no 0", D::Field, "", "Check cells! | Error!"},
        {"two points", D::Field, "1.5.2", "Check cells! | Error!"},
        {"outside a whole-number range", D::Points, "21", "Value is not in the range 2 to 20. | Error!"}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        D dialog({nullptr, user, commands}, magnet);
        // A valid change made before the bad one: if Ok stored cell by cell until it met the
        // error, tilted would be true below.
        Press(dialog, D::Tilted);
        Type(dialog, c.cell, c.typed);
        Press(dialog, D::Ok);
        // Must end the test when nothing was heard, because back() of an empty container is
        // undefined.
        ASSERT_FALSE(user.heard.empty());
        EXPECT_EQ(user.heard.back(), c.heard);
        EXPECT_NE(dialog.result(), QDialog::Accepted);
        EXPECT_FALSE(magnet.tilted);
        EXPECT_EQ(dialog.focusWidget(), dialog.Control(c.cell));
    }
}

TEST_F(DialogTest, OkLeadsToTheBadCellOnItsPage)
{
    struct Paged : Dialog {
        enum { Sheets = 1000, First, Second, Hidden };
        Paged(Host host) : Dialog(host, "Pages")
        {
            Arrange({{Pages(Sheets, {{"one", {{"Length", Edit(First), "m"}, {"Width", Edit(Hidden), "m"}}},
                                     {"two", {{"Angle", Edit(Second), "deg"}}}})}});
            // First is valid, Second is empty on the other page and Hidden is empty but not shown.
            // The first Ok must therefore turn to page 1, counted from 0, and the second must
            // succeed although Hidden is still empty.
            SetText(First, "1");
            ShowRow(Hidden, false);    // nobody can fill it
        }
    } dialog({nullptr, user, commands});
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(dialog.Chosen(Paged::Sheets), 1);
    // A decimal comma counts as a point.
    Type(dialog, Paged::Second, "1,5");
    EXPECT_EQ(dialog.Number(Paged::Second), 1.5);
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST_F(DialogTest, FiltersAndNotificationsFollowTheUserAlone)
{
    D dialog({nullptr, user, commands}, magnet);
    dialog.SetText(D::Field, "9");
    EXPECT_EQ(dialog.Text(D::Double), "");
    // The filter of a positive cell drops the minus and the x, which leaves 1.25. The handler then
    // shows 2 * 1.25 as 2.5, without the trailing zeros of "%.4f".
    Type(dialog, D::Field, "-1x.25");
    EXPECT_EQ(dialog.Text(D::Field), "1.25");
    EXPECT_EQ(dialog.Text(D::Double), "2.5");
    DoubleClick(dialog, D::List, 1);
    EXPECT_EQ(dialog.Text(D::Double), "second");
}

TEST_F(DialogTest, TheFirstDigitsReplaceTheFirstNumber)
{
    D dialog({nullptr, user, commands}, magnet);
    dialog.show();
    // The keys go to whatever has the focus, with no cell named. This works only if the dialog
    // opens with the radius focused and its text selected; otherwise the digits would join 2.123.
    for (char digit : std::string("3.5")) SendKey(dialog.focusWidget(), digit, QString(QChar(digit)));
    EXPECT_EQ(dialog.Number(D::Radius), 3.5);
}

TEST_F(DialogTest, OpensAsLargeAsItsTexts)
{
    struct Wide : Dialog {
        enum { First = 10, Second };
        Wide(Host host) : Dialog(host, "Wide")
        {
            // More than two thirds of the screen, where Qt would stop.
            const int letters = 0.4 * screen()->availableSize().width() / fontMetrics().horizontalAdvance('m');
            // On a screen 1920 wide with an m of 12, this is 64 letters or 768 pixels. The two
            // labels side by side need 1536, while two thirds of the screen are 1280.
            const std::string text(letters, 'm');
            Arrange({{Group("", {{Label(First, text.c_str()), Group("", {{Label(Second, text.c_str())}})}})}});
        }
    } dialog({nullptr, user, commands});
    dialog.show();
    QCoreApplication::processEvents();
    for (int id : {Wide::First, Wide::Second})
        EXPECT_GE(dialog.Control(id)->width(), dialog.Control(id)->sizeHint().width());
}

TEST_F(DialogTest, GrowsWithATextThatComesLater)
{
    D dialog({nullptr, user, commands}, magnet);
    dialog.show();
    dialog.SetText(D::Double, std::string(60, 'W'));
    QCoreApplication::processEvents();
    EXPECT_GE(dialog.Control(D::Double)->width(), dialog.Control(D::Double)->sizeHint().width());
}

TEST_F(DialogTest, OkStaysInReachOnASmallScreen)
{
    struct Tall : Dialog {
        Tall(Host host) : Dialog(host, "Tall")
        {
            QList<Row> rows;
            for (int i = 0; i < 100; ++i) rows << Row{"Row", Edit(100 + i)};
            Arrange(rows);
        }
    } dialog({nullptr, user, commands});
    for (int i = 0; i < 2; ++i) {    // the second time as well
        dialog.show();
        QCoreApplication::processEvents();
        EXPECT_LE(dialog.frameGeometry().height(), dialog.screen()->availableSize().height());
        // A control's geometry is relative to its parent, so it is moved by the parent's place in
        // the dialog before the comparison.
        EXPECT_TRUE(dialog.rect().contains(dialog.Control(Dialog::Ok)->geometry().translated(
            dialog.Control(Dialog::Ok)->parentWidget()->mapTo(&dialog, QPoint()))));
        // isVisible() is also true for a cell that is scrolled out of view; it fails only if the
        // cell or a parent is hidden.
        EXPECT_TRUE(dialog.Control(199)->isVisible());
        EXPECT_EQ(dialog.focusWidget(), dialog.Control(100));
        dialog.hide();
    }
}

// Rows that don't fit on the screen get a frame of their own.
TEST_F(DialogTest, TheChosenCellKeepsTheFocusAndTheWheelTurnsThePage)
{
    struct Tall : Dialog {
        enum { First = 100, Lower = 170, List = 200, Strength, Sheets, Text };
        Tall(Host host) : Dialog(host, "Tall")
        {
            // With 200 lines the text box has something to scroll, so it has a use for the wheel
            // itself.
            auto* text = Add(Text, new QPlainTextEdit(QString("line\n").repeated(200)));
            QList<Row> rows = {{ComboBox(List, {"64", "128", "256"})}, {Slider(Strength, 0, 100)},
                               {Pages(Sheets, {{"one", {}}, {"two", {}}})}, {text}};
            for (int id = First; id < List; ++id) rows << Row{"Row", Edit(id)};
            Arrange(rows);
            SetNumber(Strength, "", 30);
            // Set before the dialog is shown: opening must neither move the focus to the first
            // cell nor leave this one, 70 rows further down, out of view.
            Control(Lower)->setFocus();
        }
    } dialog({nullptr, user, commands});
    dialog.show();
    QCoreApplication::processEvents();
    ASSERT_EQ(dialog.focusWidget(), dialog.Control(Tall::Lower));
    EXPECT_FALSE(dialog.Control(Tall::Lower)->visibleRegion().isEmpty()) << "out of sight";

    // What a control does not take goes on to the page.
    const auto takesWheel = [](QWidget* control) {
        const QPointF place = control->rect().center();
        // One notch downwards. A combo box or tab bar that took it would go from entry 0 to 1,
        // which the checks of the values below would notice.
        QWheelEvent event(place, control->mapToGlobal(place), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(control, &event);
        return event.isAccepted();
    };
    EXPECT_FALSE(takesWheel(dialog.Control(Tall::List)));
    EXPECT_FALSE(takesWheel(dialog.Control(Tall::Strength)));
    EXPECT_FALSE(takesWheel(static_cast<QTabWidget*>(dialog.Control(Tall::Sheets))->tabBar()));
    EXPECT_EQ(dialog.Chosen(Tall::List), 0);
    EXPECT_EQ(dialog.Number(Tall::Strength), 30);
    EXPECT_EQ(dialog.Chosen(Tall::Sheets), 0);
    EXPECT_TRUE(takesWheel(static_cast<QPlainTextEdit*>(dialog.Control(Tall::Text))->viewport())) << "it scrolls itself";
    // QPlainTextEdit is no QScrollArea, so this search cannot find the text box instead of the
    // frame around the rows.
    EXPECT_TRUE(takesWheel(dialog.findChild<QScrollArea*>()->viewport()));
}

TEST_F(DialogTest, HiddenRowsCloseUp)
{
    D dialog({nullptr, user, commands}, magnet);
    const int height = dialog.sizeHint().height();
    dialog.ShowRow(D::Field, false);
    // Does the pending layout at once, so that sizeHint() is not the one from before the row was
    // hidden.
    dialog.layout()->activate();
    EXPECT_LT(dialog.sizeHint().height(), height);
}

TEST_F(DialogTest, CommandsRunOnlyWhenBoundAndAllowed)
{
    int runs = 0;
    bool allowed = false;
    QAction* first = commands.Action(5, "Ion mass");
    QAction* second = commands.Action(5, "Ionisation energies");    // the same command under two names
    EXPECT_FALSE(first->isEnabled());
    commands.On(5, [&] { ++runs; }, [&] { return allowed; });
    commands.Run(5);
    EXPECT_EQ(runs, 0);
    allowed = true;
    // The actions keep their state until the condition is asked again, and trigger() does nothing
    // on a disabled action.
    commands.Refresh();
    first->trigger();
    second->trigger();
    EXPECT_EQ(runs, 2);
    // Post only queues the command, so the count stays at 2 until the events are processed.
    commands.Post(5);
    EXPECT_EQ(runs, 2);
    QCoreApplication::processEvents();
    EXPECT_EQ(runs, 3);
}

TEST_F(DialogTest, WhatOpensAboveAModalDialogIsItsOwnAndOutlivesIt)
{
    // Declared first and so destroyed last. By then it is the parent of the plot and deletes it.
    QWidget program;
    const Host host{&program, user, commands};
    QPointer<D> plot;
    commands.On(5, [&] { (plot = new D(host, magnet))->Stay(); });
    D modal(host, magnet);
    // The callback runs inside exec(), while the modal dialog blocks other windows. The plot must
    // be its child for that time, and must go back to the host's parent afterwards.
    NextDialog<D>([&](D&) {
        commands.Run(5);    // as from the menu of the main window
        EXPECT_EQ(plot->parentWidget(), &modal) << "locked";
    });
    modal.exec();
    ASSERT_TRUE(plot);
    EXPECT_TRUE(plot->isVisible());
    EXPECT_EQ(plot->parentWidget(), &program);
}

TEST_F(DialogTest, ADialogOnPaper)
{
    D dialog({nullptr, user, commands}, magnet);
    // A dark background would count as ink all over the empty cell, and the light text that goes
    // with it would give none in the filled ones. Both checks thus need drawing that ignores this
    // palette.
    QPalette dark(QColor(60, 62, 66), QColor(45, 46, 49));
    dialog.setPalette(dark);
    dialog.show();
    QImage paper(dialog.size() + QSize(10, 10), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    DrawLegendBox(painter, dialog);
    painter.end();
    // Ink where the cell says something, and none where a new text would go.
    const auto inkIn = [&](int id) {
        const QWidget* control = dialog.Control(id);
        const QRect place(control->mapTo(&dialog, QPoint()), control->size());
        int ink = 0;
        for (int y = place.top(); y < place.bottom(); ++y)
            for (int x = place.left(); x < place.right(); ++x) ink += qGray(paper.pixel(x, y)) < 100;
        return ink;
    };
    EXPECT_GT(inkIn(D::Radius), 20);
    EXPECT_GT(inkIn(D::Mode), 20);
    EXPECT_EQ(inkIn(D::Double), 0);
}

}    // namespace
