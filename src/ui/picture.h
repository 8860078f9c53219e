#pragma once

#include <QPainter>
#include <QRectF>
#include <QTransform>
#include <QWidget>
#include <functional>
#include <string>

class QPagedPaintDevice;
class QPrinter;
class User;
struct Colour;

// Maps logical coordinates, y upward, onto a place in painter units; inverted() maps the mouse back.
QTransform MapUpward(QRectF place, QRectF logical);

// Text of a given height in painter units, aligned to a point and turned about it (clockwise).
void DrawText(QPainter& painter, QPointF at, double height, Qt::Alignment alignment, const QString& text,
              double angle_deg = 0);

// The fonts that panes and plots share, 1 to 9. They follow the font size of the program.
QFont SharedFont(int number);
double HeightOf(int sharedFont);
QFont FixedFont(double size_pt);    // all letters equally wide, for columns

QColor ToColor(const Colour& colour);

// What a printed window takes of the page: all to its edges or, within margins, all, the upper half, or a place at the top
// left.
enum class PagePart { ToTheEdges = 0, Whole = 1, UpperHalf = 2, Corner = 5 };
QRectF PlaceOnPage(QSizeF page, PagePart part);

// A window that paints itself alike on the screen, in a file and on paper. A painter unit is 1/96 inch.
class Picture : public QWidget {
public:
    using QWidget::QWidget;
    virtual void Paint(QPainter& painter, QRectF area) const = 0;
    void Print(QPagedPaintDevice& page, PagePart part = PagePart::ToTheEdges) const;    // a QPrinter or a QPdfWriter
    // .pdf, or an image format by its extension. False: nothing changed.
    bool Save(const std::string& file, double scale = 2) const;

protected:
    void paintEvent(QPaintEvent*) override;
};

// A dialog as a drawing for paper, in pixels of the screen: texts at their places and frames around the groups.
void DrawLegendBox(QPainter& painter, const QWidget& dialog);

void PrintDialog(QWidget& dialog, User& user);    // that drawing on the upper half of a page

// Asks for a printer and a page, then lets the caller paint; false: cancelled or, after a message, failed.
enum class Sheet { Upright, Landscape };
bool OnPaper(QWidget* parent, User& user, Sheet sheet, const std::function<void(QPrinter&)>& print);
