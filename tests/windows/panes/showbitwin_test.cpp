/*
 * Drives the picture window as the menu does: command 16234 is refused while the bitmap file is
 * missing, and once it exists the command opens a window whose zoom answers to mouse clicks.
 */
#include "windows/panes/showbitwin.h"

#include "drive.h"
#include "platform/paths.h"
#include "scripteduser.h"

TEST(PictureWindow, ZoomsByClicksAndSaysWhenThereIsNothingToShow)
{
    QTemporaryDir folder;
    ScriptedUser user;
    Commands commands;
    QWidget owner;
    const Host host{&owner, user, commands};
    Paths().pictures[5] = folder.path().toStdString() + "/frs.bmp";
    BindPictureCommands(host);
    EXPECT_FALSE(commands.IsAllowed(16234));
    EXPECT_FALSE(ShowPicture(host, "FRS", 15));
    EXPECT_EQ(user.heard, std::vector{"Could Not Open BMP-file | " + Paths().pictures[5]});

    // Larger than the screen: shown whole, in its proportions.
    QImage(4000, 1000, QImage::Format_RGB32).save(QString::fromStdString(Paths().pictures[5]));
    EXPECT_TRUE(commands.IsAllowed(16234));
    commands.Run(16234);
    auto* window = dynamic_cast<TShowBitWin*>(owner.findChild<QMainWindow*>());
    ASSERT_TRUE(window);
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const double zoom = window->GetZoom();
    // The smaller ratio decides, after margins of 90 and 130 pixels: a free area of 1920 by 1080
    // gives min(0.4575, 0.95) = 0.4575.
    EXPECT_DOUBLE_EQ(zoom, std::min((screen.width() - 90) / 4000., (screen.height() - 130) / 1000.));

    auto* view = window->findChild<QScrollArea*>();
    auto click = [&](Qt::MouseButton button) {
        // A scroll area takes mouse presses through its viewport, so the event is sent there.
        QMouseEvent event(QEvent::MouseButtonPress, QPointF(9, 9), QPointF(9, 9), button, button, Qt::NoModifier);
        QCoreApplication::sendEvent(view->viewport(), &event);
    };
    for (int i = 0; i < 3; ++i) click(Qt::LeftButton);
    click(Qt::RightButton);
    // Three left clicks and a right one leave 2 * 2 * 2 / 2 = 4 times the first zoom.
    EXPECT_DOUBLE_EQ(window->GetZoom(), 4 * zoom);
    EXPECT_EQ(view->widget()->width(), qRound(4000 * 4 * zoom));
}
