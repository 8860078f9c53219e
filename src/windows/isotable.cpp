/*
 * Draws the chart of nuclides as a scrolling grid and turns mouse clicks into nuclei. The scroll
 * bars count cells, not pixels: the horizontal value is the N of the leftmost column, the vertical
 * one counts rows downward from Z = RowCount, and painting, hit testing and centring share this
 * mapping. The cell sizes come from the fonts, so FollowFont has to run before anything divides by
 * them. CentreOn and a right click also change the current nucleus, which lives outside the chart.
 */
#include "windows/isotable.h"

#include "experiment/windowsettings.h"
#include "nucdata/isotopemap.h"
#include "nucdata/reglage.h"
#include "platform/user.h"
#include "transport/registry.h"
#include "ui/markup.h"
#include "ui/picture.h"
#include "windows/choosenucleus.h"
#include "windows/showcalc.h"

#include <QtWidgets>

static QColor ToColor(const Colour& c) { return {c.red, c.green, c.blue}; }

// Hands out a reference to one flag for the whole program. A right click on the chart sets it
// before the calculation and reads it again afterwards, so whatever runs in between can clear it
// to keep the results from opening.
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
    for (auto& texts : prepared) texts.clear();
    const QFontMetricsF label(fonts[Symbol]);
    symbolHeight = label.height();
    valueHeight = QFontMetricsF(fonts[Value]).height();
    // Room for eight average characters and 30 % to spare: an average width of 6 pixels gives 6 *
    // 1.3 * 8 + 1 = 63.4, cut to 63. The added 1 also keeps the size from becoming 0, by which
    // LayOut and NucleusAt would divide.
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
    // The page sizes must be new before centring, which computes with them. Each resize brings the
    // setting fragment back to the middle and makes it the current nucleus.
    LayOut();
    CentreOn(SettingFragment());
}

void TIsoTable::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::FontChange) FollowFont();
    QAbstractScrollArea::changeEvent(event);
}

// Qt passes the change of the scroll bars' values, here whole cells, so it is multiplied to get
// pixels.
void TIsoTable::scrollContentsBy(int dx, int dy) { viewport()->scroll(dx * cellWidth, dy * cellHeight); }

void TIsoTable::ScrollTo(int column, int row)
{
    horizontalScrollBar()->setValue(column);
    verticalScrollBar()->setValue(row);
}

void TIsoTable::CentreOn(const Celement& nucleus)
{
    CurrentNucleus().SetBare(Celement(nucleus));
    // The first column lies half a page before the nucleus: N = 50 with 11 columns a page starts
    // at column 45. Rows run against Z, hence the subtraction from RowCount. A scroll bar limits
    // values to its range, so negative results do no harm.
    ScrollTo(nucleus.GetN() - pageColumns / 2, RowCount - nucleus.GetZ() - pageRows / 2);
}

void TIsoTable::CmCentre()
{
    const Celement& nucleus = CurrentNucleus();
    ScrollTo(nucleus.GetN() - pageColumns / 2, RowCount - nucleus.GetZ() - pageRows / 2);
    Refresh();
}

void TIsoTable::Refresh()
{
    cells.Clear();
    viewport()->update();
}

void TIsoTable::CmScroll(int id)
{
    static constexpr int steps[][2] = {{0, 0},  {-1, 0}, {1, 0},  {0, -1}, {0, 1},
                                       {-1, -1}, {-1, 1}, {1, -1}, {1, 1}};    // 211 to 219
    // The id must lie between 211 and 219, as it indexes the table unchecked. 212, for example,
    // has {-1, 0} and goes one page to the left; 215 goes one page down, to smaller Z.
    if (id == 211) CmCentre();
    else ScrollTo(Column() + steps[id - 211][0] * pageColumns, Row() + steps[id - 211][1] * pageRows);

    const int Z = RowCount - Row() - pageRows / 2;
    const int N = Column() + pageColumns / 2 - 1;
    // At the lowest position of the vertical bar Row() is RowCount - pageRows / 2, which makes Z
    // 0. The view then goes back up to hydrogen.
    if (Z < 1) CentreOn(Celement(1, std::max(N, 0)));
    else CurrentNucleus().SetBareZN(Z, std::max(N, 0));
}

// The inverse of PlaceOf. Below the chart Z stays at 0, which callers can test for; N is not
// limited to the chart.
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
    // Each rectangle by itself: a diagonal scroll exposes two narrow strips whose bounding box
    // would be nearly the whole chart.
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
    for (int row = top; row <= bottom; ++row)
        for (int column = left; column <= right; ++column) {
            const int Z = RowCount - firstRow - row, N = firstColumn + column;
            const ChartCell& cell = cells.Get(Z, N);
            if (cell.status) PaintCell(painter, column * cellWidth, row * cellHeight, Z, N, cell);
        }
}

// Lays out a text once for its kind and keeps it. A new text gets an empty entry from operator[],
// and this emptiness marks it as not prepared yet.
const QStaticText& TIsoTable::Prepared(TextKind kind, const QString& text)
{
    QStaticText& result = prepared[kind][text];
    if (result.text().isEmpty()) {
        result.setTextFormat(Qt::PlainText);
        result.setPerformanceHint(QStaticText::AggressiveCaching);
        result.setText(text);
        result.prepare({}, fonts[kind]);
    }
    return result;
}

// Made at the first call. PaintCell indexes it by Z without a check, so Z has to stay within 0 and
// ChartCells::LargestZ. Blanks around a symbol would disturb the centring.
static const std::vector<QString>& Symbols()
{
    static const std::vector<QString> symbols = [] {
        std::vector<QString> all;
        for (int Z = 0; Z <= ChartCells::LargestZ; ++Z) {
            const std::string_view symbol = ElementSymbol(Z);
            all.push_back(QString::fromLatin1(symbol.data(), symbol.size()).trimmed());
        }
        return all;
    }();
    return symbols;
}

void TIsoTable::PaintCell(QPainter& painter, int x, int y, int Z, int N, const ChartCell& cell)
{
    const WindowSettings& settings = WindowOptions();
    static const QColor marks[] = {Qt::black, QColor(255, 255, 0), Qt::white, QColor(32, 184, 32)};
    const int w = cellWidth, bottom = y + cellHeight;
    const QColor border(1, 200, 1);

    painter.fillRect(x, y, w + 1, cellHeight + 1, border);
    painter.fillRect(x + 1, y + 1, w - 1, cellHeight - 1, ToColor(settings.decayBackground[cell.status]));
    QColor text = ToColor(settings.decayFont[cell.status]);
    if (cell.mark) {
        painter.fillRect(x + 1, y + 1, w - 1, static_cast<int>(symbolHeight) + 3, marks[cell.mark]);
        text = Qt::black;
    }

    const QStaticText& mass = Prepared(Mass, QString::number(Z + N));
    const QStaticText& symbol = Prepared(Symbol, Symbols()[Z]);
    const double width = mass.size().width() + symbol.size().width();
    // Mass number and symbol are centred as one piece: widths of 14 and 11 in a cell of 63 leave
    // 38, so the text begins 19 pixels from the left.
    const double left = x + (w - width) / 2;
    painter.setPen(text);
    painter.setFont(fonts[Mass]);
    painter.drawStaticText(QPointF(left, y + 2), mass);
    painter.setFont(fonts[Symbol]);
    painter.drawStaticText(QPointF(left + mass.size().width(), y + 3), symbol);

    if (cell.squares) {
        const auto square = [&](int fromX, int fromY, int side, QColor colour) {
            painter.fillRect(fromX, fromY, side, side, marks[cell.mark]);
            painter.fillRect(fromX + 1, fromY + 1, side - 2, side - 2, colour);
        };
        if (cell.squares & ChartCell::Isomers) square(x + w - 6, bottom - 6, 6, QColor(0, 255, 0));
        static const QColor flags[] = {QColor(251, 214, 149), QColor(160, 200, 254), QColor(23, 107, 23)};
        // flagBottom moves up by 5 just for a flag that is set, so the flags stack without gaps
        // above the square for isomers. With the first and third set, they start at bottom - 11
        // and bottom - 16.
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
    if (cell.results) PaintResults(painter, x, y, cell);
}

void TIsoTable::PaintResults(QPainter& painter, int x, int y, const ChartCell& cell)
{
    painter.setFont(fonts[Value]);
    const double top = y + cellHeight - 6 - 2 * valueHeight;
    if (cell.results > 1) {
        const QStaticText& count = Prepared(Value, QString::number(cell.results));
        painter.setPen(QColor(137, 31, 3));
        painter.drawStaticText(QPointF(x + cellWidth - 2 - count.size().width(), top + 4 - valueHeight), count);
    }
    painter.setPen(cell.fromBestEntry ? QColor(128, 128, 255) : ToColor(WindowOptions().decayLabel[cell.status]));
    for (int i = 0; i < 2; ++i) {
        if (cell.values[i].isEmpty()) continue;
        const QStaticText& value = Prepared(Value, cell.values[i]);
        painter.drawStaticText(QPointF(x + (cellWidth - value.size().width()) / 2, top + i * (valueHeight + 1)), value);
    }
}

// ---------------------------------------------------------------- the mouse

void TIsoTable::ShowResults(const Celement& nucleus, int mode)
{
    auto* window = new TShowCalc({this, host.user, host.commands}, nucleus, static_cast<TShowCalc::Mode>(mode));
    window->show();
}

void TIsoTable::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton) ShowResults(NucleusAt(event->pos()), TShowCalc::ViewOnly);
}

void TIsoTable::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::RightButton) return;
    const Celement nucleus = NucleusAt(event->pos());
    const int Z = nucleus.GetZ(), N = nucleus.GetN();
    if (Z < 1 || Z > RowCount || N > ColumnCount) return;
    CurrentNucleus().SetBare(nucleus);
    ChartOpenAfterCalc() = true;
    if (FindCalculatedElement(nucleus) < 0) host.commands.Run(CalculateNucleus);
    if (ChartOpenAfterCalc()) ShowResults(nucleus, TShowCalc::AfterCalculation);
    Refresh();
}

// ---------------------------------------------------------------- picking a nucleus

// Modal dialogs would keep the chart from the mouse. They disappear and come back as they were; QDialog::hide() would end
// them instead.
class StepAside {
public:
    StepAside()
    {
        // Hiding the front dialog makes the one behind it the active modal one, until none is
        // left. The list thus runs from front to back.
        while (QWidget* window = QApplication::activeModalWidget()) {
            aside.push_back({window, window->geometry()});
            window->QWidget::setVisible(false);
        }
    }
    ~StepAside()
    {
        // Backwards, so the rearmost dialog returns first and the front one ends up in front
        // again. A dialog destroyed meanwhile leaves a null pointer and is skipped.
        for (auto one = aside.rbegin(); one != aside.rend(); ++one) {
            if (!one->window) continue;
            one->window->setGeometry(one->place);
            one->window->QWidget::setVisible(true);
        }
    }

private:
    struct One {
        QPointer<QWidget> window;
        QRect place;
    };
    std::vector<One> aside;
};

// Watches the whole program for the click.
class PickFilter : public QObject {
public:
    // A filter on the application sees an event before its receiver does; true from eventFilter
    // keeps it from the receiver. Qt drops the filter when this object is destroyed.
    PickFilter(TIsoTable& chart, QEventLoop& loop) : chart(chart), loop(loop) { qApp->installEventFilter(this); }
    TIsoTable::Pick result = TIsoTable::Pick::Closed;

private:
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        switch (event->type()) {
            case QEvent::MouseButtonPress: case QEvent::MouseButtonDblClick:
                // A click reaches the filter for the window object first and then for the widget.
                // The former has to pass, or no widget would get the event.
                return receiver->isWidgetType() && Click(static_cast<QWidget*>(receiver), static_cast<QMouseEvent*>(event));
            case QEvent::KeyPress:
                if (static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape) return false;
                End(TIsoTable::Pick::Cancelled);
                return true;
            case QEvent::Shortcut: case QEvent::ContextMenu: return true;    // no other command begins meanwhile
            case QEvent::Close: End(TIsoTable::Pick::Closed); return false;
            default: return false;
        }
    }
    bool Click(QWidget* widget, const QMouseEvent* event)
    {
        if (event->button() == Qt::RightButton) {
            End(TIsoTable::Pick::Cancelled);
            return true;
        }
        if (widget == chart.viewport()) {
            const Celement nucleus = chart.NucleusAt(event->pos());
            if (nucleus.GetZ() < 1 || GetIsotopeCode(nucleus) < 1) return true;
            // Makes the nucleus the current one, which is how the caller of PickNucleus learns
            // what was picked.
            chart.CentreOn(nucleus);
            End(TIsoTable::Pick::Picked);
            return true;
        }
        // The bars of the chart and the overview map work as ever, everything else waits.
        const bool ofChart = chart.isAncestorOf(widget);
        const bool ofMap = chart.overviewMap && (widget == chart.overviewMap || chart.overviewMap->isAncestorOf(widget));
        return !ofChart && !ofMap;
    }
    void End(TIsoTable::Pick how)
    {
        result = how;
        loop.quit();
    }

    TIsoTable& chart;
    QEventLoop& loop;
};

TIsoTable::Pick TIsoTable::PickNucleus()
{
    // The loop below keeps handling events, so a second pick can be asked for while the first one
    // waits; it is turned down.
    if (std::exchange(picking, true)) return Pick::Cancelled;
    // Declared before loop and filter and thus destroyed after them: the dialogs come back when
    // the filter no longer catches their events.
    const StepAside aside;
    host.user.SetStatus("Click left button of mouse to Choose a nucleus, right button to Cancel");
    viewport()->setCursor(Qt::PointingHandCursor);
    CmCentre();
    QEventLoop loop;
    PickFilter filter(*this, loop);
    loop.exec();
    viewport()->unsetCursor();
    host.user.SetStatus("");
    picking = false;
    return filter.result;
}
