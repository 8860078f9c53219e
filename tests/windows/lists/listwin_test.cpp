/*
 * Checks the text lists from reading to paper: a file or single lines become rows, and the rows
 * become page text, a saved file or printed pages. The fixture supplies a host with a scripted
 * user, who answers the request for a file name and records the messages shown. Two kinds of
 * window are covered: the plain one strips text markup on the page and in the file, while the
 * coloured one hides line markers on the page but keeps them in the file. The rules for page
 * counts and line styles are also tested without a window.
 */
#include "windows/lists/listshowwindow.h"
#include "windows/lists/listwin.h"

#include "drive.h"
#include "platform/files.h"
#include "scripteduser.h"
#include "testexperiment.h"

#include <QPdfWriter>
#include <unistd.h>

namespace {

struct Lists : TestExperiment {
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};

    std::string Write(const std::string& text)
    {
        WriteWholeFile(folder + "/report.txt", text);
        return folder + "/report.txt";
    }
    static size_t CountPages(const std::string& pdf)
    {
        const std::string content = ReadWholeFile(pdf).value_or("");
        size_t pages = 0;
        // The line break in the search text matters: it keeps out the node of the page tree, whose
        // type is /Pages. A file that cannot be read counts as no pages.
        for (size_t at = 0; (at = content.find("/Type /Page\n", at)) != std::string::npos; ++at) ++pages;
        return pages;
    }
};

TEST_F(Lists, FileIsShownLineByLine)
{
    std::string text = "abc\tdef\n0123456789\tx\r\n\n" + std::string(1500, 'a') + "\n";
    for (int i = 0; i < 40000; ++i) text += "line\n";
    TListWin* list = ShowTextFile(host, Write(text));
    const std::vector<std::string>& lines = list->GetLines();
    EXPECT_EQ(lines.size(), 32000u);
    EXPECT_EQ(lines[0], "abc       def");
    EXPECT_EQ(lines[1], "0123456789          x");
    EXPECT_EQ(lines[2], "");
    EXPECT_EQ(lines[3].size(), 1023u);
    EXPECT_EQ(lines[4].size(), 477u);
    EXPECT_TRUE(list->GetPageText().startsWith("abc       def\n0123456789          x\n\naaa"));

    // A failed read reports false and also clears the list, so the old text cannot be taken for
    // the new file.
    EXPECT_FALSE(list->ReadFile(folder + "/missing.txt"));
    EXPECT_TRUE(list->GetLines().empty());
    SendKey(list, Qt::Key_Escape);
    EXPECT_FALSE(list->isVisible());
}

TEST_F(Lists, LinesGrowAndAreSaved)
{
    auto* list = new TListWin(host, "Yields");
    // An empty text is refused, while a lone line break makes an empty line. One line break at the
    // end is removed, so "abc\n\n" keeps its second.
    EXPECT_FALSE(list->AddLine(""));
    EXPECT_TRUE(list->AddLine("\n"));
    EXPECT_TRUE(list->AddLine("abc\n\n"));
    list->AddLine("$48$Ca, B~0~");
    // Lines are held with their markup; the dollar and tilde signs go when the page or the saved
    // file is made.
    EXPECT_EQ(list->GetLines(), (std::vector<std::string>{"", "abc\n", "$48$Ca, B~0~"}));
    EXPECT_TRUE(list->GetPageText().endsWith("48Ca, B0"));

    const std::string file = folder + "/saved.txt";
    // Answers for the two saves, in order. The second folder cannot be created, which forces the
    // error message.
    user.names = {file, "/proc/no folder/saved.txt"};
    list->Button(TListWin::FileSave)->click();
    EXPECT_EQ(ReadWholeFile(file), "\nabc\n\n48Ca, B0\n");
    EXPECT_TRUE(user.heard.empty());
    EXPECT_NE(user.asked[0].find(Paths().filesDir), std::string::npos);

    list->Button(TListWin::FileSave)->click();
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_NE(user.heard[0].find("/proc/no folder/saved.txt"), std::string::npos);
    list->close();
}

TEST_F(Lists, PagesOnPaper)
{
    // A page begun counts as a whole one: 120 lines at 50 a page take 3, while exactly 100 take 2
    // and no blank third.
    EXPECT_EQ(TListPrintout::CountPages(120, 50), 3);
    EXPECT_EQ(TListPrintout::CountPages(100, 50), 2);
    EXPECT_EQ(TListPrintout::CountPages(10, 50), 1);

    const std::vector<std::string> lines(300, "48Ca 20+  1.5e+03 pps");
    // The writers must be gone before the files are read back, hence the inner block below.
    const std::string whole = folder + "/whole.pdf", part = folder + "/part.pdf";
    {
        QPdfWriter paper(QString::fromStdString(whole));
        TListPrintout(lines).Print(paper);
        QPdfWriter second(QString::fromStdString(part));
        TListPrintout(lines).Print(second, 2, 2);
    }
    EXPECT_GE(CountPages(whole), 2u);    // some 100 lines of seven points a page
    EXPECT_LE(CountPages(whole), 4u);
    EXPECT_EQ(CountPages(part), 1u);

    // A long comment wraps. In letters small enough for it there would be fewer pages.
    std::vector<std::string> commented = lines;
    // This line has 401 characters against 21 in the others. Fitting it by shrinking the letters
    // would put more lines on a page, so the page count must not fall.
    commented.front() = std::string(100, 'a') + " " + std::string(300, 'b');
    const std::string wrapped = folder + "/wrapped.pdf";
    {
        QPdfWriter paper(QString::fromStdString(wrapped));
        TListPrintout(commented).Print(paper);
    }
    EXPECT_GE(CountPages(wrapped), CountPages(whole));
}

TEST_F(Lists, MarkersGiveStyle)
{
    const auto is = [](LineStyle style, bool bold, bool underlined, LineStyle::Colour colour) {
        return style.bold == bold && style.underlined == underlined && style.colour == colour;
    };
    // Here the style depends on two leading characters, whose order counts: "-_" underlines in
    // blue, "__" is bold blue without a line.
    const std::vector<std::string> two = {"_+title", "  plain", "-_", "__Settings", " -green"};
    EXPECT_TRUE(is(StyleOfLine(two, 0, Markers::Two), true, false, LineStyle::Red));
    EXPECT_TRUE(is(StyleOfLine(two, 1, Markers::Two), false, false, LineStyle::Text));
    EXPECT_TRUE(is(StyleOfLine(two, 2, Markers::Two), false, true, LineStyle::Blue));
    EXPECT_TRUE(is(StyleOfLine(two, 3, Markers::Two), true, false, LineStyle::Blue));
    EXPECT_TRUE(is(StyleOfLine(two, 4, Markers::Two), false, false, LineStyle::Green));

    // With one marker the place in the list counts too, which is why the function gets all lines
    // and an index. The same leading space gives red at 0, bold red at 1, an underline just before
    // the heading and plain text at the end.
    const std::vector<std::string> one = {" title", " second", " last before", "*heading", "+sum", " end"};
    EXPECT_TRUE(is(StyleOfLine(one, 0, Markers::One), false, false, LineStyle::Red));
    EXPECT_TRUE(is(StyleOfLine(one, 1, Markers::One), true, false, LineStyle::Red));
    EXPECT_TRUE(is(StyleOfLine(one, 2, Markers::One), false, true, LineStyle::Text));
    EXPECT_TRUE(is(StyleOfLine(one, 4, Markers::One), true, false, LineStyle::Green));
    EXPECT_TRUE(is(StyleOfLine(one, 5, Markers::One), false, false, LineStyle::Text));
}

TEST_F(Lists, ColouredListHidesMarkersAndClosesOnRightClick)
{
    auto* list = new TListShowWindow(host, "Details");
    for (const char* line : {"__Settings", "  Barrier", "\n"}) list->AddLine(line);
    list->UpdateMetrics();
    list->show();
    EXPECT_EQ(list->GetPageText(), "Settings\nBarrier\n");

    user.names = {folder + "/details.txt"};
    list->Button(TListShowWindow::FileSave)->click();
    EXPECT_EQ(ReadWholeFile(folder + "/details.txt"), "__Settings\n  Barrier\n\n");

    auto* page = list->findChild<QPlainTextEdit*>();
    // A scroll area receives mouse and menu events on its viewport, so the event goes there and
    // not to the page itself.
    QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, {5, 5});
    QCoreApplication::sendEvent(page->viewport(), &click);
    EXPECT_FALSE(list->isVisible());
}

}    // namespace
