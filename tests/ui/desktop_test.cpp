/*
 * Checks windows, pictures and icons with Qt widgets and events. What the user does is either
 * posted as events or scripted through NextDialog, which takes a handler for a dialog that is
 * still to open and therefore comes before the call that opens it. A calculation lasts as long as
 * the monitor from Watch exists: the tests sleep during that time and count what timers, clicks
 * and commands do meanwhile. Pictures, icons and printed pages are judged by pixels, file contents
 * and rectangles.
 */
#include "ui/desktop.h"
#include "ui/dialog.h"
#include "ui/icons.h"
#include "ui/picture.h"

#include "drive.h"
#include "platform/files.h"
#include "scripteduser.h"

#include <QPrintDialog>
#include <QPrinter>
#include <QtWidgets>

#include <sys/resource.h>

#include <csignal>

namespace {

TEST(Desktop, ACalculationSeesEscAndNothingElseHappens)
{
    Desktop desktop;
    QPushButton button("Delete all");
    int clicks = 0, ticks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    button.show();
    QTimer timer;
    timer.callOnTimeout([&] { ++ticks; });
    // With an interval of 0 it fires whenever the event loop gets a turn, so ticks shows whether
    // ordinary events were processed.
    timer.start(0);

    auto post = [&](int key) {
        for (auto type : {QEvent::KeyPress, QEvent::KeyRelease})
            QCoreApplication::postEvent(&button, new QKeyEvent(type, key, Qt::NoModifier, key == Qt::Key_Space ? " " : ""));
    };
    {
        post(Qt::Key_Escape);
        QCoreApplication::processEvents();    // an Esc from before counts no more
        auto monitor = desktop.Watch("Area of nuclei");
        // The timer may already have fired in processEvents above; only ticks during the
        // calculation matter.
        ticks = 0;
        EXPECT_FALSE(monitor->StopRequested());
        // Space would click the button if it were delivered. It is queued ahead of Esc, so the
        // monitor has to find Esc behind it.
        post(Qt::Key_Space);
        post(Qt::Key_Escape);
        QThread::msleep(60);
        EXPECT_TRUE(monitor->StopRequested());
        // The first call used up the request; one Esc stops once.
        EXPECT_FALSE(monitor->StopRequested());
        EXPECT_EQ(ticks, 0);
    }
    EXPECT_EQ(clicks, 0);
    QCoreApplication::processEvents();
    EXPECT_GT(ticks, 0);
}

TEST(Desktop, TheGaugeTellsHowFarACalculationIs)
{
    Desktop desktop;
    auto monitor = desktop.Watch("Area of nuclei");
    const auto find = [] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->windowTitle() == "Area of nuclei") return window;
        // The cast gives both returns the type QWidget*, without which the lambda's return type
        // can't be deduced.
        return static_cast<QWidget*>(nullptr);
    };
    monitor->Report(10, "41S");
    EXPECT_FALSE(find()) << "for what is over at once";
    QThread::msleep(250);
    monitor->Report(42.4, "42S");
    QWidget* const gauge = find();
    ASSERT_TRUE(gauge);
    // The bar holds whole numbers: 42.4 is shown as 42.
    EXPECT_EQ(gauge->findChild<QProgressBar*>()->value(), 42);
    const QList<QLabel*> texts = gauge->findChildren<QLabel*>();
    EXPECT_TRUE(std::ranges::any_of(texts, [](QLabel* label) { return label->text() == "42S"; }));
    monitor.reset();
    EXPECT_FALSE(find());
}

// Closes itself and then calculates, as many dialogs do on OK.
struct BusyDialog : Dialog {
    BusyDialog(Host host, bool& working, int& ticks) : Dialog(host, "Batch"), working(working)
    {
        Arrange({{"All nuclei"}});
        // QDialog hides itself before it emits accepted, so Calculate runs with the window already
        // closed.
        connect(this, &QDialog::accepted, this, &BusyDialog::Calculate);
        auto* timer = new QTimer(this);
        // Adds 1 only while the window is hidden, so a count above 0 means that the timer still
        // ran after closing.
        timer->callOnTimeout([this, &ticks] { ticks += !isVisible(); });
        timer->start(0);
    }
    ~BusyDialog() override { EXPECT_FALSE(working) << "deleted while it calculates"; }
    void Calculate()
    {
        working = true;
        auto monitor = user.Watch("All nuclei");
        for (int i = 0; i < 3; ++i) {
            QThread::msleep(50);
            monitor->Report(30 * i, "");
        }
        // The monitor ends before the flag is cleared, so a deletion set off by its end would
        // still be noticed by the destructor.
        monitor.reset();
        working = false;
    }
    // A reference to the test's own variable, which outlives the dialog.
    bool& working;
};

TEST(Desktop, NoWindowGoesWhileItCalculates)
{
    Desktop desktop;
    Commands commands;
    bool working = false;
    int ticks = 0;
    // Nothing here deletes the dialog. The QPointer turns null once it has deleted itself, which
    // is what the loop below waits for.
    QPointer<BusyDialog> dialog = new BusyDialog({nullptr, desktop, commands}, working, ticks);
    dialog->Stay();
    QEventLoop program;
    // A click in the window as the desktop reports it.
    QTimer::singleShot(0, dialog, [&] {
        QWidget* const ok = dialog->Control(Dialog::Ok);
        const QPointF place = ok->mapTo(dialog, ok->rect().center());
        for (auto [type, held] : {std::pair(QEvent::MouseButtonPress, Qt::LeftButton), {QEvent::MouseButtonRelease, Qt::NoButton}})
            QCoreApplication::postEvent(dialog->windowHandle(), new QMouseEvent(type, place, dialog->mapToGlobal(place),
                                                                                Qt::LeftButton, held, Qt::NoModifier));
    });
    // Upper limit of one second: if the dialog never goes, the loop still ends and the check for
    // it fails.
    QTimer::singleShot(1000, &program, &QEventLoop::quit);
    QTimer life;    // of a program there is always some event
    life.callOnTimeout([&] {
        if (!dialog) program.quit();
        QCoreApplication::postEvent(&program, new QEvent(QEvent::User));
    });
    life.start(10);
    program.exec();
    EXPECT_FALSE(dialog) << "never deleted";
    EXPECT_EQ(ticks, 0) << "timers of a closed window";
}

TEST(Desktop, WhatWasAskedForWaitsForTheCalculationAndItsQuestions)
{
    Desktop desktop;
    Commands commands;
    bool busy = true;
    int early = 0, done = 0, opened = 0;
    // Counts the command as early if it runs before busy is cleared, otherwise as done.
    commands.On(1, [&] { ++(busy ? early : done); });
    const auto letTimePass = [] {
        for (int i = 0; i < 5; ++i) QThread::msleep(10), QCoreApplication::processEvents();
    };
    {
        const auto monitor = desktop.Watch("Area of nuclei");
        commands.Post(1);
        QThread::msleep(60);
        monitor->Report(50, "42S");
        // Lets events run while the question is open; the posted command must not slip through
        // there either.
        NextDialog<QMessageBox>([&](QMessageBox&) { letTimePass(); });
        desktop.Show(Box::YesNo, "Calculate its neighbours too?", "42S");
    }
    // Cleared only after the block has destroyed the monitor, so a command run by that destruction
    // would count as early.
    busy = false;
    letTimePass();
    EXPECT_EQ(early, 0);
    EXPECT_EQ(done, 1);

    // Of two clicks that came while the program was busy the first opens its dialog, which locks what the second one hit.
    const auto click = [&] {
        OpenLater(&commands, [&] {
            ++opened;
            NextDialog<QMessageBox>([&](QMessageBox&) { letTimePass(); });
            desktop.Show(Box::Note, "Dipole 1", "");
        });
    };
    // Both are queued before any event runs. The first box then processes events while open, which
    // gives the second click its chance to open another.
    click(), click();
    letTimePass();
    EXPECT_EQ(opened, 1);
}

TEST(Desktop, AnswersAndFileNames)
{
    Desktop desktop;
    NextDialog<QMessageBox>([](QMessageBox& box) {
        EXPECT_EQ(box.text(), "Save changes in file?");
        box.button(QMessageBox::No)->click();
    });
    EXPECT_EQ(desktop.Show(Box::YesNoCancel, "Save changes in file?", "Attention"), Answer::No);
    // Closing the box without choosing a button counts as Cancel.
    NextDialog<QMessageBox>([](QMessageBox& box) { box.close(); });
    EXPECT_EQ(desktop.Show(Box::YesNoCancel, "Save changes in file?", "Attention"), Answer::Cancel);

}

TEST(Desktop, WhatIsSavedGetsItsEndingBeforeTheQuestion)
{
    Desktop desktop;
    QTemporaryDir folder;
    WriteWholeFile(folder.filePath("Be 1.7mm.kpp").toStdString(), "yesterday's");
    // A null saved means that the completed name exists already and the question is answered with
    // No. "Be 1.7mm" becomes "Be 1.7mm.kpp", which was written above; asked about the bare name,
    // nobody would be warned. The ".5mm" of "Be 1.5mm" is not taken for an ending.
    const struct { const char *typed, *saved; } cases[] = {
        {"run", "run.kpp"}, {"Be 1.5mm", "Be 1.5mm.kpp"}, {"RUN.KPP", "RUN.KPP"}, {"Be 1.7mm", nullptr},
        {"run.txt", "run.txt"}};    // the other format
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        int questions = 0;
        NextDialog<QFileDialog>([&](QFileDialog& dialog) {
            EXPECT_EQ(dialog.nameFilters(), QStringList({"Documents (*.kpp)", "Texts (*.txt)", "All files (*)"}));
            dialog.findChild<QLineEdit*>()->setText(c.typed);
            if (!c.saved) NextDialog<QMessageBox>([&](QMessageBox& box) {
                ++questions;
                box.button(QMessageBox::No)->click();
            });
            // QFileDialog makes accept protected, QDialog has it public; being virtual, it still
            // runs the file dialog's version.
            static_cast<QDialog&>(dialog).accept();
        });
        EXPECT_EQ(desktop.SaveName("Documents (*.kpp)|*.kpp|Texts (*.txt)|*.txt|All files (*.*)|*.*|", folder.path().toStdString()),
                  c.saved ? folder.filePath(c.saved).toStdString() : "");
        EXPECT_EQ(questions, !c.saved);
    }
}

struct Cross : Picture {
    void Paint(QPainter& painter, QRectF area) const override
    {
        painter.fillRect(area, Qt::white);
        // Data of 10 by 100 with y growing upward. On 200 by 100 pixels, x from 0 to 5 and y from
        // 50 to 100 land on pixels 0 to 100 across and 0 to 50 down.
        const QTransform map = MapUpward(area, QRectF(0, 0, 10, 100));
        painter.fillRect(map.mapRect(QRectF(0, 50, 5, 50)), Qt::red);    // upper left quarter
        DrawText(painter, area.center(), 12, Qt::AlignCenter, "x");
    }
};

TEST(Picture, TheSameOnScreenInFilesAndOnPaper)
{
    Cross cross;
    cross.resize(200, 100);
    QTemporaryDir folder;
    const std::string png = folder.filePath("a.png").toStdString(), pdf = folder.filePath("a.pdf").toStdString();
    ASSERT_TRUE(cross.Save(png, 2));
    const QImage file(QString::fromStdString(png)), screen = cross.grab().toImage();
    EXPECT_EQ(file.size(), QSize(400, 200));
    // Points are taken as fractions of each image's size, since the file is twice as large as the
    // widget. They lie away from the "x" in the centre.
    for (const QImage* image : {&file, &screen}) {
        EXPECT_EQ(image->pixelColor(image->width() / 4, image->height() / 4), QColor(Qt::red));
        EXPECT_EQ(image->pixelColor(image->width() / 4, 3 * image->height() / 4), QColor(Qt::white));
    }
    ASSERT_TRUE(cross.Save(pdf));
    QFile paper(QString::fromStdString(pdf));
    ASSERT_TRUE(paper.open(QIODevice::ReadOnly));
    EXPECT_TRUE(paper.read(4) == "%PDF");
    EXPECT_FALSE(cross.Save(folder.filePath("no/such/a.pdf").toStdString()));
}

// As on a full disk: the first bytes of a file fit, the others do not.
TEST(Picture, AFullDiskIsToldAndTheOldPagesStay)
{
    Cross cross;
    cross.resize(200, 100);
    QTemporaryDir folder;
    const std::string pdf = folder.filePath("a.pdf").toStdString(), png = folder.filePath("a.png").toStdString();
    ScriptedUser user;
    const auto print = [&] {
        NextDialog<QPrintDialog>([&](QPrintDialog& dialog) {
            dialog.printer()->setOutputFileName(QString::fromStdString(pdf));
            dialog.done(QDialog::Accepted);
        });
        return OnPaper(nullptr, user, Sheet::Upright, [&](QPrinter& printer) { cross.Print(printer); });
    };
    // Both succeed without a limit first, which provides the old files that the failures must
    // leave alone.
    ASSERT_TRUE(print() && cross.Save(png));
    const std::string page = ReadWholeFile(pdf).value(), picture = ReadWholeFile(png).value();
    EXPECT_TRUE(page.starts_with("%PDF") && user.heard.empty());

    // Writing beyond the limit raises this signal, which by default ends the process. Ignored, the
    // write fails with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit drops to 100 bytes; the hard one stays, or an ordinary process could not
    // raise the limit again.
    const rlimit full{100, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const bool printed = print(), saved = cross.Save(png) || cross.Save(pdf);
    // Restored before the checks, whose own output may go to a file.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(printed || saved);
    // The one message comes from printing, which was given the user; Save reports only by its
    // result.
    EXPECT_EQ(user.heard.size(), 1u);
    EXPECT_EQ(ReadWholeFile(pdf), page);
    EXPECT_EQ(ReadWholeFile(png), picture);
}

TEST(Icons, EveryOneLeavesInk)
{
    for (const QString& name : IconNames()) {
        const QImage image = Icon(name.toUtf8()).pixmap(24).toImage();
        int ink = 0;
        // Counts pixels that are clearly opaque, whatever their colour, so an icon that draws
        // nothing is found.
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) ink += qAlpha(image.pixel(x, y)) > 100;
        EXPECT_GT(ink, 10) << name.toStdString();
    }
    EXPECT_TRUE(Icon("no such icon").isNull());
}

TEST(Picture, TakesItsPartOfThePage)
{
    const QSizeF page(800, 1200);    // margins of 20 and 30, the far ones twice as wide
    EXPECT_EQ(PlaceOnPage(page, PagePart::ToTheEdges), QRectF(0, 0, 800, 1200));
    // Near margins of 20 and 30 and far ones of 40 and 60 leave 800 - 60 = 740 by 1200 - 90 =
    // 1110.
    EXPECT_EQ(PlaceOnPage(page, PagePart::Whole), QRectF(20, 30, 740, 1110));
    EXPECT_EQ(PlaceOnPage(page, PagePart::UpperHalf), QRectF(20, 30, 740, 540));
    // A fifth of the page each way, 800 / 5 by 1200 / 5, starting at the same margins.
    EXPECT_EQ(PlaceOnPage(page, PagePart::Corner), QRectF(20, 30, 160, 240));
}

}    // namespace
