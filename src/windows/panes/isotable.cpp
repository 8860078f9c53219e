#include "windows/panes/isotable.h"

#include "experiment/windowsettings.h"
#include "nucdata/reglage.h"
#include "transport/registry.h"
#include "ui/picture.h"
#include "windows/lists/showcalc.h"

#include <QtWidgets>

bool& ChartOpenAfterCalc()
{
    static bool open = true;
    return open;
}

TIsoTable::TIsoTable(Host host) : host(host)
{
    setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);    // scrolling then moves what is there and paints the rest
    FollowFont();
}

// ---------------------------------------------------------------- layout and scrolling

void TIsoTable::FollowFont()
{
    fonts[Symbol] = SharedFont(1);
    fonts[Mass] = SharedFont(2);
    fonts[Value] = SharedFont(4);
    massNumbers.clear();
    symbols.clear();
    values.clear();
    for (int A = 0; A <= RowCount + ColumnCount; ++A) massNumbers.push_back(Prepare(Mass, QString::number(A)));
    for (int Z = 0; Z <= RowCount; ++Z)
        symbols.push_back(Prepare(Symbol, QString::fromStdString(Celement(Z, -1).GetSymbol()).trimmed()));
    const QFontMetricsF label(fonts[Symbol]);
    symbolHeight = label.height();
    valueHeight = QFontMetricsF(fonts[Value]).height();
    cellWidth = static_cast<int>(label.averageCharWidth() * 1.3 * 8 + 1);
    cellHeight = static_cast<int>(symbolHeight * 1.3 * 3 + 1);
    LayOut();
}

int TIsoTable::Column() const { return horizontalScrollBar()->value(); }
int TIsoTable::Row() const { return verticalScrollBar()->value(); }

void TIsoTable::LayOut()
{
    const QSize area = viewport()->size();
    pageColumns = area.width() / cellWidth + 1;
    pageRows = area.height() / cellHeight + 1;
    // Every nucleus can stand in the middle, also those at the end of the chart.
    horizontalScrollBar()->setRange(0, ColumnCount - pageColumns / 2);
    verticalScrollBar()->setRange(0, RowCount - pageRows / 2);
    horizontalScrollBar()->setPageStep(pageColumns);
    verticalScrollBar()->setPageStep(pageRows);
    viewport()->update();
}

void TIsoTable::resizeEvent(QResizeEvent*)
{
    LayOut();
    CentreOn(SettingFragment());
}

void TIsoTable::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange) FollowFont();
    QAbstractScrollArea::changeEvent(event);
}

void TIsoTable::scrollContentsBy(int dx, int dy) { viewport()->scroll(dx * cellWidth, dy * cellHeight); }

void TIsoTable::ScrollTo(int column, int row)
{
    horizontalScrollBar()->setValue(column);
    verticalScrollBar()->setValue(row);
}

void TIsoTable::CentreOn(const Celement& nucleus)
{
    CurrentNucleus().SetBare(Celement(nucleus));
    CentreOnCurrent();
}

void TIsoTable::CentreOnCurrent()
{
    const Celement& nucleus = CurrentNucleus();
    ScrollTo(nucleus.GetN() - pageColumns / 2, RowCount - nucleus.GetZ() - pageRows / 2);
}

void TIsoTable::CmCentre()
{
    CentreOnCurrent();
    Refresh();
}

void TIsoTable::Refresh()
{
    cells.Clear();
    if (values.size() > 20000) values.clear();
    viewport()->update();
}

void TIsoTable::CmScroll(int id)
{
    if (id == 211) return CmCentre();
    static constexpr int steps[][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
    const auto [columns, rows] = steps[id - 212];
    ScrollTo(Column() + columns * pageColumns, Row() + rows * pageRows);

    // A nucleus in the middle of the new page becomes the current one.
    const int Z = RowCount - Row() - pageRows / 2, N = std::max(Column() + pageColumns / 2 - 1, 0);
    if (Z < 1) CentreOn(Celement(1, N));
    else CurrentNucleus().SetBareZN(Z, N);
}

Celement TIsoTable::NucleusAt(QPoint place) const
{
    const int Z = RowCount - Row() - place.y() / cellHeight;
    return Celement(std::max(Z, 0), Column() + place.x() / cellWidth, -1, false);
}

QRect TIsoTable::PlaceOf(const Celement& nucleus) const
{
    return {(nucleus.GetN() - Column()) * cellWidth, (RowCount - nucleus.GetZ() - Row()) * cellHeight, cellWidth, cellHeight};
}

// ---------------------------------------------------------------- painting

void TIsoTable::paintEvent(QPaintEvent* event)
{
    QPainter painter(viewport());
    for (const QRect& rect : event->region()) {
        painter.setClipRect(rect);
        PaintCells(painter, rect, Column(), Row());
    }
}

void TIsoTable::PaintCells(QPainter& painter, QRect clip, int firstColumn, int firstRow)
{
    painter.fillRect(clip, palette().color(QPalette::Mid));
    // The border that a cell shares with its left and upper neighbour belongs to it, too.
    const int left = std::max((clip.left() - 1) / cellWidth, 0), top = std::max((clip.top() - 1) / cellHeight, 0);
    const int right = std::min(clip.right() / cellWidth, ColumnCount - firstColumn);
    const int bottom = std::min(clip.bottom() / cellHeight, RowCount - 1 - firstRow);
    std::vector<PlacedCell> placed;
    for (int row = top; row <= bottom; ++row)
        for (int column = left; column <= right; ++column) {
            const int Z = RowCount - firstRow - row, N = firstColumn + column;
            const ChartCell& cell = cells.Get(Z, N);
            if (cell.status) placed.push_back({cell, column * cellWidth, row * cellHeight, Z, N});
        }
    for (const PlacedCell& cell : placed) PaintBox(painter, cell);
    // All texts of a font together: changing it costs more than a text.
    painter.setFont(fonts[Mass]);
    for (const PlacedCell& cell : placed) PaintLabel(painter, cell, Mass);
    painter.setFont(fonts[Symbol]);
    for (const PlacedCell& cell : placed) PaintLabel(painter, cell, Symbol);
    painter.setFont(fonts[Value]);
    for (const PlacedCell& cell : placed)
        if (cell.content.results) PaintResults(painter, cell);
}

// A text laid out once, to be painted often.
QStaticText TIsoTable::Prepare(TextKind kind, const QString& text) const
{
    QStaticText result(text);
    result.setTextFormat(Qt::PlainText);
    result.setPerformanceHint(QStaticText::AggressiveCaching);
    result.prepare({}, fonts[kind]);
    return result;
}

const QStaticText& TIsoTable::GetValueText(const QString& text)
{
    auto found = values.find(text);
    if (found == values.end()) found = values.insert(text, Prepare(Value, text));
    return *found;
}

static const QColor MarkColours[] = {Qt::black, QColor(255, 255, 0), Qt::white, QColor(32, 184, 32)};    // by ChartCell::Mark

void TIsoTable::PaintBox(QPainter& painter, const PlacedCell& place) const
{
    const ChartCell& cell = place.content;
    const int x = place.x, y = place.y, w = cellWidth, bottom = y + cellHeight;
    painter.fillRect(x, y, w + 1, cellHeight + 1, QColor(1, 200, 1));    // border
    painter.fillRect(x + 1, y + 1, w - 1, cellHeight - 1, ToColor(WindowOptions().decayBackground[cell.status]));
    const QColor& mark = MarkColours[cell.mark];
    if (cell.mark) painter.fillRect(x + 1, y + 1, w - 1, static_cast<int>(symbolHeight) + 3, mark);
    // Results of another set-up are light blue, which needs a dark ground.
    if (cell.fromBestEntry)
        painter.fillRect(x + 1, ResultsTop(y), w - 1, bottom - 5 - ResultsTop(y), QColor(0, 0, 48));
    if (!cell.squares) return;

    const auto square = [&](int fromX, int fromY, int side, QColor colour) {
        painter.fillRect(fromX, fromY, side, side, mark);
        painter.fillRect(fromX + 1, fromY + 1, side - 2, side - 2, colour);
    };
    if (cell.squares & ChartCell::Isomers) square(x + w - 6, bottom - 6, 6, QColor(0, 255, 0));
    static const QColor flags[] = {QColor(251, 214, 149), QColor(160, 200, 254), QColor(23, 107, 23)};
    for (int i = 0, flagBottom = bottom - 6; i < 3; ++i)
        if (cell.squares & (ChartCell::FirstIsomerFlag << i)) square(x + w - 5, flagBottom -= 5, 5, flags[i]);
    if (cell.squares & ChartCell::Discovered) {
        painter.fillRect(x + 3, y + 3, 5, 5, Qt::white);
        painter.fillRect(x + 4, y + 4, 3, 3, QColor(255, 0, 255));
    }
    if (cell.squares & ChartCell::UserCrossSection) square(x + w - 12, bottom - 6, 6, QColor(187, 129, 87));
    if (cell.squares & ChartCell::OtherUserCrossSection) square(x + w - 18, bottom - 6, 6, QColor(20, 109, 200));
    if (cell.squares & ChartCell::OtherChargeStates) square(x + 1, bottom - 6, 6, QColor(255, 255, 0));
    if (cell.squares & ChartCell::OtherMechanism) square(x + 7, bottom - 6, 6, Qt::white);
}

// The mass number, raised before the symbol, or the symbol.
void TIsoTable::PaintLabel(QPainter& painter, const PlacedCell& place, TextKind part) const
{
    const QStaticText &mass = massNumbers[place.Z + place.N], &symbol = symbols[place.Z];
    const double massWidth = mass.size().width(), left = place.x + (cellWidth - massWidth - symbol.size().width()) / 2;
    painter.setPen(place.content.mark ? QColor(Qt::black) : ToColor(WindowOptions().decayFont[place.content.status]));
    if (part == Mass) painter.drawStaticText(QPointF(left, place.y + 2), mass);
    else painter.drawStaticText(QPointF(left + massWidth, place.y + 3), symbol);
}

void TIsoTable::PaintResults(QPainter& painter, const PlacedCell& place)
{
    const ChartCell& cell = place.content;
    const int top = ResultsTop(place.y);
    if (cell.results > 1) {
        const QStaticText& count = GetValueText(QString::number(cell.results));
        const QColor red(137, 31, 3);
        const bool onDark = ToColor(WindowOptions().decayBackground[cell.status]).lightness() < 80;
        painter.setPen(onDark ? red.lighter(200) : red);
        const int overlap = cell.fromBestEntry ? 1 : 4;    // not into the dark ground
        painter.drawStaticText(QPointF(place.x + cellWidth - 2 - count.size().width(), top + overlap - valueHeight), count);
    }
    painter.setPen(cell.fromBestEntry ? QColor(128, 128, 255) : ToColor(WindowOptions().decayLabel[cell.status]));
    for (int i = 0; i < 2; ++i) {
        if (cell.values[i].isEmpty()) continue;
        const QStaticText& value = GetValueText(cell.values[i]);
        painter.drawStaticText(QPointF(place.x + (cellWidth - value.size().width()) / 2, top + i * (valueHeight + 1)), value);
    }
}

// ---------------------------------------------------------------- the mouse

void TIsoTable::ShowResults(const Celement& nucleus, bool withRates)
{
    const TShowCalc::Mode mode = withRates ? TShowCalc::AfterCalculation : TShowCalc::ViewOnly;
    (new TShowCalc({this, host.user, host.commands}, nucleus, mode))->show();
}

static bool IsOnChart(const Celement& nucleus)
{
    return nucleus.GetZ() >= 1 && nucleus.GetZ() <= ChartCells::LargestZ && nucleus.GetN() <= ChartCells::LargestN;
}

// The cells have no room for units.
bool TIsoTable::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return QAbstractScrollArea::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const Celement nucleus = NucleusAt(help->pos());
    QString text;
    if (IsOnChart(nucleus))
        for (const QString& line : cells.Get(nucleus.GetZ(), nucleus.GetN()).GetDescriptions()) text += "<br>" + line;
    if (!text.isEmpty())
        text = "<p style='white-space:pre'><b>" + QString::fromStdString(nucleus.GetName()).trimmed() + "</b>" + text + "</p>";
    QToolTip::showText(help->globalPos(), text, viewport(), PlaceOf(nucleus));
    return true;
}

void TIsoTable::mouseDoubleClickEvent(QMouseEvent* event)
{
    const Celement nucleus = NucleusAt(event->pos());
    if (event->button() == Qt::LeftButton && IsOnChart(nucleus)) ShowResults(nucleus, false);
}

void TIsoTable::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::RightButton) return;
    const Celement nucleus = NucleusAt(event->pos());
    if (!IsOnChart(nucleus)) return;
    CurrentNucleus().SetBare(nucleus);
    ChartOpenAfterCalc() = true;
    if (FindCalculatedElement(nucleus) < 0) host.commands.Run(CalculateNucleus);
    if (ChartOpenAfterCalc()) ShowResults(nucleus, true);
    Refresh();
    host.commands.Run(RefreshMechanism);    // the status bar counts the results
}
