#include "dialogs/models/secondary/filterpicture.h"

#include <cmath>

// The fragment is at the lower left, the projectile at the upper right.
static constexpr int Columns = 14, Lines = 8;

FilterPicture::FilterPicture(Shape shape) : shape(shape) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

QSize FilterPicture::sizeHint() const { return QSize(11, 8) * fontMetrics().height(); }

bool FilterPicture::Passes(int column, int row) const
{
    if (shape == Diagonal) return std::abs(column - row * (Columns - 1.) / (Lines - 1)) <= 2.5;
    return (column < 5 && row < 4) || (column >= Columns - 4 && row >= Lines - 3);
}

void FilterPicture::Paint(QPainter& painter, QRectF area) const
{
    const double text = 0.75 * fontMetrics().height();
    const QRectF chart = area.adjusted(1.3 * text, 1.4 * text, -1, -1.4 * text);
    const QTransform map = MapUpward(chart, {0, 0, Columns, Lines});
    painter.setPen(QColor(150, 150, 150));
    for (int row = 0; row < Lines; ++row)
        for (int column = 0; column < Columns; ++column) {
            const bool fragment = row + column == 0, projectile = row + column == Columns + Lines - 2;
            painter.setBrush(fragment     ? QColor(210, 40, 40)
                             : projectile ? QColor(30, 60, 190)
                                          : Passes(column, row) ? QColor(250, 210, 90) : QColor(Qt::white));
            painter.drawRect(map.mapRect(QRectF(column, row, 1, 1)));
        }
    painter.setPen(palette().color(QPalette::WindowText));
    DrawText(painter, chart.topRight(), text, Qt::AlignRight | Qt::AlignBottom, "Projectile");
    DrawText(painter, chart.bottomLeft(), text, Qt::AlignLeft | Qt::AlignTop, "Fragment");
    DrawText(painter, chart.bottomRight(), text, Qt::AlignRight | Qt::AlignTop, "N");
    DrawText(painter, chart.topLeft() - QPointF(3, 0), text, Qt::AlignRight | Qt::AlignTop, "Z");
}
