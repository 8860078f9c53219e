#include "calculators/decay/markers.h"

#include "ui/windowtools.h"

#include <QtWidgets>

namespace {

struct MarkerPicture : QWidget {
    MarkerPicture(MarkerShape shape, const char* caption) : shape(shape), caption(caption) {}

    QSize sizeHint() const override
    {
        const int side = fontMetrics().height();
        return {side + (caption.isEmpty() ? 0 : 6 + fontMetrics().horizontalAdvance(caption)), side};
    }
    QSize minimumSizeHint() const override { return sizeHint(); }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const int side = fontMetrics().height();
        painter.drawText(rect().adjusted(side + 5, 0, 0, 0), Qt::AlignVCenter, caption);
        painter.translate(0, (height() - side) / 2.);
        painter.scale(side / 16., side / 16.);
        const QColor colour = shape == MarkerShape::Tick     ? QColor(0, 160, 40)
                              : shape == MarkerShape::Circle ? QColor(215, 0, 215)
                                                             : QColor(225, 30, 30);
        painter.setPen(QPen(colour, 2.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        switch (shape) {
            case MarkerShape::Tick: painter.drawPolyline(QPolygonF({{2.5, 9}, {6.5, 13}, {13.5, 3}})); break;
            case MarkerShape::Circle: painter.drawEllipse(QPointF(8, 8), 5, 5); break;
            case MarkerShape::Square: painter.fillRect(QRectF(2.5, 2.5, 11, 11), colour); break;
            case MarkerShape::Cross: painter.drawLines(QList<QLineF>{{3, 3, 13, 13}, {3, 13, 13, 3}});
        }
    }

    const MarkerShape shape;
    const QString caption;
};

}    // namespace

QWidget* Marker(MarkerShape shape, const char* caption) { return new MarkerPicture(shape, caption); }

QLayout* InOnePlace(const QList<QWidget*>& markers)
{
    auto* place = new QGridLayout;
    for (QWidget* marker : markers) {
        KeepPlaceWhenHidden(marker);
        place->addWidget(marker, 0, 0);
    }
    return place;
}
