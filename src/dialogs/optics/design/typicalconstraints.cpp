// A chart of what the usual constraints mean: for each the rays that it makes, its element and its card.

#include "dialogs/optics/design/fitdlg.h"
#include "ui/picture.h"

#include <QtWidgets>

namespace {

// Heights at the start, at the first and the second element and at the end, from -1 to 1.
using Heights = std::array<double, 4>;

struct Case {
    const char *name, *condition, *cards;
    bool bends;    // the rays differ in momentum, and the elements are dipoles
    std::vector<Heights> rays;
};

std::vector<Case> MakeCases()
{
    const auto fan = [](Heights r) { return std::vector<Heights>{r, {}, {-r[0], -r[1], -r[2], -r[3]}}; };
    return {
        {"Point to point (focus)", "(x|a) = 0,  (y|b) = 0", "10.0  -1.  2.  0      10.0  -3.  4.  0", false,
         fan({0, .8, .8, 0})},
        {"Point to parallel", "(a|a) = 0,  (b|b) = 0", "10.0  -2.  2.  0      10.0  -4.  4.  0", false,
         fan({0, .6, .8, .8})},
        {"Parallel to point", "(x|x) = 0,  (y|y) = 0", "10.0  -1.  1.  0      10.0  -3.  3.  0", false,
         fan({.8, .8, .6, 0})},
        {"Parallel to parallel", "(a|x) = 0,  (b|y) = 0", "10.0  -2.  1.  0      10.0  -4.  3.  0", false,
         fan({.8, .8, -.4, -.4})},
        {"Achromatic", "(x|d) = 0,  (a|d) = 0", "10.0  -1.  6.  0      10.0  -2.  6.  0", true,
         fan({0, 0, 0, 0})},
        {"Dispersion of 30 mm/%", "(x|d) = 30", "10.0  -1.  6.  30", true,
         fan({0, 0, .4, .9})},
        {"Beam at most 5 mm wide", "size in x < 5", "10.2   1.  1.  5", false,
         fan({.3, .9, .7, .2})}};
}

void DrawRays(QPainter& painter, QRectF place, const Case& one)
{
    const QTransform map = MapUpward(place, QRectF(0, -1, 1, 2));
    const double stations[] = {0, .3, .7, 1};
    painter.setPen(QPen(QColor(70, 110, 180), 1));
    painter.setBrush(QColor(215, 228, 248));
    for (double s : {stations[1], stations[2]}) {
        const QRectF element = map.mapRect(QRectF(s - .025, -1, .05, 2));
        one.bends ? painter.drawRect(element) : painter.drawEllipse(element);
    }
    const QColor momenta[] = {{30, 90, 200}, {20, 140, 60}, {200, 40, 40}};
    for (size_t r = 0; r < one.rays.size(); ++r) {
        QPolygonF path;
        for (int i = 0; i < 4; ++i) path << QPointF(stations[i], one.rays[r][i]);
        // Between the dipoles of an achromat the momenta part, and meet again.
        if (one.bends && one.rays[0] == Heights{}) path.insert(2, QPointF(.5, .7 * (1 - double(r))));
        painter.setPen(QPen(one.bends ? momenta[r] : QColor(200, 40, 40), 1.5));
        painter.drawPolyline(map.map(path));
    }
}

}    // namespace

QPixmap DrawTypicalConstraints()
{
    const std::vector<Case> cases = MakeCases();
    constexpr int width = 820, pitch = 70, head = 76;
    QPixmap picture(width, head + pitch * int(cases.size()) + 8);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const Qt::Alignment left = Qt::AlignLeft | Qt::AlignVCenter;
    painter.setPen(Qt::black);
    DrawText(painter, {20, 24}, 16, left,
             "Card:  10.n   i.  j.   value   accuracy        n = 0 equal to, 1 lower limit, 2 upper limit");
    DrawText(painter, {20, 50}, 13, left,
             "A negative i names an element of the map, i = j a size of the beam.   1 x,  2 a,  3 y,  4 b,  5 l,  6 d");
    double top = head;
    for (const Case& one : cases) {
        painter.setPen(Qt::lightGray);
        painter.drawLine(QLineF(12, top, width - 12, top));
        DrawRays(painter, QRectF(24, top + 9, 230, pitch - 18), one);
        painter.setPen(Qt::black);
        DrawText(painter, {285, top + pitch * .33}, 15, left, one.name);
        DrawText(painter, {285, top + pitch * .68}, 14, left, one.condition);
        painter.setPen(QColor(50, 0, 100));
        DrawText(painter, {530, top + pitch * .5}, 14, left, one.cards);
        top += pitch;
    }
    return picture;
}
