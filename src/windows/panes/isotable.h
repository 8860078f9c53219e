#pragma once

#include "ui/commands.h"
#include "windows/panes/chartcells.h"

#include <QAbstractScrollArea>
#include <QHash>
#include <QStaticText>

// The chart of nuclides: a cell for each nucleus, Z growing upwards and N to the right, in steps of whole cells. It
// follows the current nucleus. A right click calculates a nucleus and shows all about it, a double click only shows it.
class TIsoTable : public QAbstractScrollArea {
public:
    static constexpr int RowCount = ChartCells::LargestZ, ColumnCount = ChartCells::LargestN;

    explicit TIsoTable(Host host);

    void CentreOn(const Celement& nucleus);    // which becomes the current one
    void CmCentre();                           // on the current nucleus, with the results that there are now
    void Refresh();                            // results, options or set-up have changed
    // Turns the chart by a page: 212 left, 213 right, 214 up, 215 down, 216 to 219 the four corners; 211 centres.
    void CmScroll(int id);

    Celement NucleusAt(QPoint place) const;    // of the viewport
    QRect PlaceOf(const Celement& nucleus) const;
    QSize GetCellSize() const { return {cellWidth, cellHeight}; }

    // Lets the user click on a nucleus, which becomes the current one. Open dialogs step aside meanwhile.
    enum class Pick { Cancelled = 0, Picked = 1, Closed = -1 };
    Pick PickNucleus();
    QWidget* overviewMap = nullptr;            // takes clicks during a pick

    // Paints the cells of the columns and rows that meet the clip, the first ones at the origin of the painter.
    void PaintCells(QPainter& painter, QRect clip, int firstColumn, int firstRow);

private:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void changeEvent(QEvent*) override;
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;

    enum TextKind { Mass, Symbol, Value, TextKindCount };
    struct PlacedCell {
        const ChartCell& content;
        int x, y, Z, N;
    };
    void PaintBox(QPainter& painter, const PlacedCell& place) const;
    void PaintLabel(QPainter& painter, const PlacedCell& place, TextKind part) const;
    void PaintResults(QPainter& painter, const PlacedCell& place);
    QStaticText Prepare(TextKind kind, const QString& text) const;
    const QStaticText& GetValueText(const QString& text);
    int ResultsTop(int y) const { return static_cast<int>(y + cellHeight - 6 - 2 * valueHeight); }
    int Column() const;
    int Row() const;
    void ScrollTo(int column, int row);
    void CentreOnCurrent();
    void FollowFont();    // cells are as large as their texts need
    void LayOut();
    void ShowResults(const Celement& nucleus, bool withRates);

    Host host;
    ChartCells cells;
    int cellWidth = 1, cellHeight = 1;
    int pageColumns = 1, pageRows = 1;
    QFont fonts[TextKindCount];
    double symbolHeight = 0, valueHeight = 0;
    std::vector<QStaticText> massNumbers, symbols;    // by A and Z
    QHash<QString, QStaticText> values;
    bool picking = false;
};

// Cleared when the user refuses a calculation that a click on the chart began; then no results are shown.
bool& ChartOpenAfterCalc();
