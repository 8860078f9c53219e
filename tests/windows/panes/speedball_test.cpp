/*
 * Plays the animation without waiting for it: timer events are sent to the window by hand, and the
 * bright pixels of its picture tell how much the balls and their trails cover. A click has to run
 * command 14220.
 */
#include "windows/panes/speedball.h"

#include "drive.h"
#include "scripteduser.h"

// What has been drawn of the balls by a time.
static int CountColoured(TSpeedBallWindow& window)
{
    const QImage picture = window.grab().toImage();
    const QRect court = picture.rect().marginsRemoved({30, 30, 30, 30});    // within the frame
    int coloured = 0;
    for (int y = court.top(); y <= court.bottom(); ++y)
        for (int x = court.left(); x <= court.right(); ++x) coloured += qGray(picture.pixel(x, y)) > 20;
    return coloured;
}

TEST(Animation, SixBallsTurnAndLeaveTrailsInTheSecondHalfMinute)
{
    ScriptedUser user;
    Commands commands;
    int opened = 0;
    commands.On(14220, [&] { ++opened; });
    TSpeedBallWindow window({nullptr, user, commands});
    window.resize(250, 250);
    window.show();
    const auto wait = [&](double seconds) {
        // Each tick stands for 0.075 s, so one second takes 14 of them.
        for (int i = 0; i < seconds / 0.075; ++i) {
            QTimerEvent tick(0);
            QCoreApplication::sendEvent(&window, &tick);
        }
        return CountColoured(window);
    };
    // The waits add up and run from left to right: the pictures are taken after about 1, 26 and 56
    // seconds, so only the last falls in the second half minute.
    const int one = wait(1), later = wait(25), trails = wait(30);
    EXPECT_GT(one, 100);
    EXPECT_LT(std::max(one, later), 6 * 23 * 23);    // no ball is larger
    EXPECT_GT(trails, 3 * later);

    QMouseEvent click(QEvent::MouseButtonPress, QPointF(50, 50), QPointF(50, 50), Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&window, &click);
    EXPECT_EQ(opened, 1);
}
