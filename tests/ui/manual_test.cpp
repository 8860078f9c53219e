/*
 * Checks that the links of the manual lead to existing pages and headings, and that its window
 * opens at the right place and stays usable beside modal dialogs. The helpers read the pages as
 * plain text from the program folder and pick out links and headings by pattern. The window tests
 * then work on live Qt windows and look at scroll position, parents and block events.
 */
#include "ui/manual.h"

#include "platform/files.h"
#include "platform/text.h"
#include "testexperiment.h"
#include "ui/desktop.h"
#include "ui/dialog.h"

#include <QtWidgets>

namespace {

// A file that cannot be read gives an empty text, which Exists takes for a missing page.
QString Read(const QString& name)
{
    return QString::fromStdString(ReadTextFile(ProgramFolder() + "manual/" + name.toStdString()).value_or(""));
}

// Returns the first capture group of each match, so a pattern needs one. With the multiline
// option, ^ and $ match at every line.
QStringList FindAll(const QString& text, const char* pattern)
{
    QStringList found;
    for (const auto& match : QRegularExpression(pattern, QRegularExpression::MultilineOption).globalMatch(text))
        found << match.captured(1);
    return found;
}

// Splits "page.md#anchor" at the first #. Without an anchor a page that isn't empty is enough;
// with one, some heading of level two or deeper must give the same anchor. The title, with a
// single #, does not count.
bool Exists(const QString& place)
{
    const QString text = Read(place.section('#', 0, 0)), anchor = place.section('#', 1);
    const auto isIt = [&](const QString& heading) { return HeadingAnchor(heading) == anchor; };
    return !text.isEmpty() && (anchor.isEmpty() || std::ranges::any_of(FindAll(text, "^##+ (.*)$"), isIt));
}

}  // namespace

using Manual = TestExperiment;

TEST_F(Manual, NoLinkLeadsNowhere)
{
    // Takes the first word of each line and skips lines that start with # or a blank. The check
    // below keeps a missing list from passing as one without errors.
    const QStringList places = FindAll(Read("links.tsv"), "^([^#\\s]\\S*)");
    ASSERT_FALSE(places.isEmpty());
    for (const QString& place : places) EXPECT_TRUE(Exists(place)) << place.toStdString();

    for (const QString& page : QDir(QString::fromStdString(ProgramFolder() + "manual")).entryList({"*.md"})) {
        EXPECT_TRUE(page == "index.md" || Read("index.md").contains("(" + page + ")")) << page.toStdString();
        // A link such as "#fit" means its own page, so the page name is put in front.
        for (const QString& link : FindAll(Read(page), "\\]\\(([^)]*)\\)"))
            EXPECT_TRUE(Exists(link.startsWith('#') ? page + link : link)) << page.toStdString() << ": " << link.toStdString();
    }
}

TEST_F(Manual, OpensAtTheHeadingUnlessTheSettingsNameASite)
{
    EXPECT_EQ(HelpTopic(41500), "manual:montecarlo.md");
    Desktop().OpenPage(HelpTopic(19905));
    ManualWindow* window = nullptr;
    for (QWidget* other : QApplication::topLevelWidgets())
        if (!window) window = dynamic_cast<ManualWindow*>(other);
    ASSERT_TRUE(window);
    QTextBrowser& text = window->Text();
    const QRect heading = text.cursorRect(text.document()->find("Envelopes and the optics fit"));
    EXPECT_TRUE(text.viewport()->rect().contains(heading));
    // A last section normally stops further down, as the page cannot scroll beyond its end. Here
    // it must still come within three heading heights of the top.
    EXPECT_LT(heading.top(), 3 * heading.height()) << "the last section of its page";
    EXPECT_GT(text.verticalScrollBar()->value(), 0);
    // Stands for a click on a link to another page.
    Q_EMIT text.anchorClicked(QUrl("degraders.md"));
    EXPECT_TRUE(text.toPlainText().startsWith("Wedges"));
    delete window;

    Paths().ManualSite[0] = "https://example.org";
    EXPECT_EQ(HelpTopic(19905), "https://example.org/help/19905.html");
}

// The tutorial is read while the dialogs that it speaks of are open, one above the other.
TEST_F(Manual, CanBeUsedBesideDialogs)
{
    // Remembers whether the last block event of a window locked or freed it. It returns false so
    // that the window still gets the event.
    struct : QObject {
        bool on = false;
        bool eventFilter(QObject*, QEvent* event) override
        {
            if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked) on = event->type() == QEvent::WindowBlocked;
            return false;
        }
    } lock, lockOfOther;
    QWidget other;
    other.show();
    other.activateWindow();
    QApplication::processEvents();
    const std::unique_ptr<ManualWindow> manual(ManualWindow::Open("first-beam.md"));
    EXPECT_EQ(manual->parentWidget(), &other) << "so it stays above the main window";
    // Qt sends block events to the native window, which exists only once the widget has been
    // shown.
    manual->windowHandle()->installEventFilter(&lock);
    other.windowHandle()->installEventFilter(&lockOfOther);
    const auto open = [](QWidget* parent) {
        auto dialog = std::make_unique<QDialog>(parent);
        dialog->setModal(true);
        dialog->show();
        return dialog;
    };
    // Modal without a parent, so it blocks the whole application; the manual must be the
    // exception.
    auto first = open(nullptr);
    EXPECT_TRUE(lockOfOther.on);
    EXPECT_FALSE(lock.on) << "beside a dialog";
    auto second = open(first.get());
    EXPECT_FALSE(lock.on) << "beside two";
    second.reset();
    EXPECT_FALSE(lock.on) << "the upper one is closed";
    second = open(first.get());
    EXPECT_FALSE(lock.on) << "another one has opened";
    second.reset();
    first.reset();
    EXPECT_FALSE(lock.on || lockOfOther.on) << "all are closed";

    // A message that comes while the manual is read is its child; were it the owner, too, the next click would never end.
    auto message = open(manual.get());
    EXPECT_EQ(message->windowHandle()->transientParent(), manual->windowHandle());
    EXPECT_NE(manual->windowHandle()->transientParent(), message->windowHandle());
    message.reset();
    EXPECT_FALSE(lock.on) << "the message is read";
}
