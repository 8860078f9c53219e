#include "windows/lists/listshowwindow.h"

#include <QtWidgets>

LineStyle StyleOfLine(const std::vector<std::string>& lines, size_t i, Markers markers)
{
    const auto marker = [&](size_t row, size_t place) {
        return row < lines.size() && place < lines[row].size() ? lines[row][place] : ' ';
    };
    const char first = marker(i, 0), second = marker(i, 1);
    if (markers == Markers::Two) {
        const LineStyle::Colour colour = second == '+'   ? LineStyle::Red
                                         : second == '_' ? LineStyle::Blue
                                         : second == '-' ? LineStyle::Green
                                                         : LineStyle::Text;
        return {first == '_', first == '-', colour};
    }
    if (i == 0) return {false, false, LineStyle::Red};
    if (i == 1) return {true, false, LineStyle::Red};
    if (first == '_') return {true, false, LineStyle::Blue};
    if (first == '+') return {true, false, LineStyle::Green};
    const char next = marker(i + 1, 0);
    return {false, next == '_' || next == '*', LineStyle::Text};    // the last row before a heading
}

// Each colour of a line on light and on dark ground.
static QColor ColourOn(const QPalette& palette, LineStyle::Colour colour)
{
    const bool dark = palette.color(QPalette::Base).lightness() < 128;
    switch (colour) {
        case LineStyle::Red: return dark ? QColor(255, 118, 108) : QColor(222, 40, 40);
        case LineStyle::Blue: return dark ? QColor(110, 175, 255) : QColor(30, 90, 230);
        case LineStyle::Green: return dark ? QColor(95, 205, 125) : QColor(6, 144, 48);
        default: return palette.color(QPalette::Text);
    }
}

TListShowWindow::TListShowWindow(Host host, const std::string& title, Markers markers)
    : TListBaseWin(host, title), markers(markers)
{
    if (markers == Markers::Two) {
        AddButton(Print, "Print", [this] { CmPrint(); });
        AddButton(FileSave, "File Save", [this] { CmFileSave(); });
    }
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    setGeometry(screen.x() + screen.width() / 6, screen.y() + screen.height() / 12, screen.width() * 4 / 6,
                screen.height() * 10 / 12);    // without the frame, whose title stands above
    page->setContextMenuPolicy(Qt::NoContextMenu);    // the window gets the click
}

void TListShowWindow::UpdateMetrics()
{
    page->clear();
    QTextCursor cursor(page->document());
    cursor.beginEditBlock();
    const size_t markerCount = markers == Markers::Two ? 2 : 1;
    for (size_t i = 0; i < lines.size(); ++i) {
        const LineStyle style = StyleOfLine(lines, i, markers);
        QTextCharFormat format;
        if (style.bold) format.setFontWeight(QFont::Bold);
        format.setFontUnderline(style.underlined);
        format.setForeground(ColourOn(palette(), style.colour));
        if (i > 0) cursor.insertBlock();
        if (lines[i].size() > markerCount) cursor.insertText(QString::fromStdString(lines[i].substr(markerCount)), format);
    }
    cursor.endEditBlock();
    page->moveCursor(QTextCursor::Start);

    // Text that does not fill the window makes it smaller.
    size_t longest = 0;
    for (const std::string& line : lines) longest = std::max(longest, line.size());
    const QFontMetricsF letters(page->font());
    const QSizeF text(letters.horizontalAdvance('0') * double(longest + 4),
                      std::ceil(letters.lineSpacing()) * double(lines.size() + 3));
    layout()->activate();
    resize((size() - page->size() + text.toSize()).boundedTo(size()));
}
