#include "windows/lists/listwin.h"

#include "platform/files.h"
#include "platform/text.h"
#include "ui/markup.h"

#include <QtWidgets>
#include <algorithm>

TListWin::TListWin(Host host, const std::string& title) : TListBaseWin(host, title)
{
    AddButton(Print, "Print", [this] { CmPrint(); });
    AddButton(FileSave, "File Save", [this] { CmFileSave(); });
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    setGeometry(screen.x() + screen.width() / 10, screen.y() + screen.height() / 10, screen.width() * 8 / 10,
                screen.height() * 8 / 10);
    show();
}

static QTextCharFormat FormatOf(MarkupRun::Level level)
{
    QTextCharFormat format;
    if (level == MarkupRun::Raised) format.setVerticalAlignment(QTextCharFormat::AlignSuperScript);
    if (level == MarkupRun::Lowered) format.setVerticalAlignment(QTextCharFormat::AlignSubScript);
    return format;
}

static void ShowLine(QTextCursor& end, const std::string& line, bool isFirst)
{
    if (!isFirst) end.insertBlock();
    for (const MarkupRun& run : SplitMarkup(QString::fromStdString(line))) end.insertText(run.text, FormatOf(run.level));
}

bool TListWin::AddLine(const std::string& line)
{
    if (!TListBaseWin::AddLine(line)) return false;
    QTextCursor end(page->document());
    end.movePosition(QTextCursor::End);
    ShowLine(end, lines.back(), lines.size() == 1);
    return true;
}

std::string TListWin::GetPlainText(const std::string& line) const
{
    QString text;
    for (const MarkupRun& run : SplitMarkup(QString::fromStdString(line))) text += run.text;
    return text.toStdString();
}

void TListWin::Clear()
{
    lines.clear();
    page->clear();
}

// Cuts a line that is too long, though not through a character of several bytes.
static std::string TakePart(std::string_view& line)
{
    size_t length = std::min<size_t>(line.size(), TListWin::LongestLine);
    while (length < line.size() && (line[length] & 0xC0) == 0x80) --length;
    const std::string part(line.substr(0, length));
    line.remove_prefix(length);
    return part;
}

bool TListWin::ReadFile(const std::string& path)
{
    Clear();
    Button(FileSave)->hide();    // it is a file already
    const std::optional<std::string> text = ReadTextFile(path);
    page->setPlaceholderText(text ? "" : "This file cannot be read.");
    if (!text) return false;

    for (LineReader reader(*text); lines.size() < MostLines && reader.Next();) {
        std::string_view line = reader.line;
        do lines.push_back(ExpandTabs(TakePart(line)));
        while (!line.empty() && lines.size() < MostLines);
    }

    QTextCursor cursor(page->document());
    cursor.beginEditBlock();
    for (size_t i = 0; i < lines.size(); ++i) ShowLine(cursor, lines[i], i == 0);
    cursor.endEditBlock();
    page->moveCursor(QTextCursor::Start);
    return true;
}

TListWin* ShowLines(Host host, const std::string& title, const std::vector<std::string>& lines)
{
    auto* list = new TListWin(host, title);
    for (const std::string& line : lines) list->AddLine(line);
    return list;
}

TListWin* ShowTextFile(Host host, const std::string& path)
{
    auto* list = new TListWin(host, path);
    list->ReadFile(path);
    return list;
}

std::string ExpandTabs(const std::string& line)
{
    std::string expanded;
    for (const char c : line) {
        if (c == '\t') expanded.append(10 - expanded.size() % 10, ' ');
        else expanded += c;
    }
    return expanded;
}
