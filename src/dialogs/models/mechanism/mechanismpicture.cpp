/*
 * Draws each mechanism as three stages from left to right on a fixed canvas, which Paint scales
 * and centres in the area it gets. Paint chooses the stages by the code of the mechanism, and
 * Pencil draws them from shaded circles, arrows and a wavy line. What is drawn later covers what
 * came before, so the order of the calls decides which nucleus lies in front. Pencil only borrows
 * the painter and lives for one call of Paint.
 */
#include "dialogs/models/mechanism/mechanismpicture.h"

#include "platform/options.h"

#include <QtWidgets>

namespace {

constexpr QSizeF Canvas(300, 110);    // the three stages stand at x = 50, 150 and 250
const QColor Beam(60, 120, 220), Target(150, 150, 150), Hot(230, 90, 50), Product(60, 170, 90);

struct Pencil {
    void Nucleus(QPointF centre, double radius, QColor colour) const
    {
        // Puts the light spot to the upper left, which makes the disc look like a ball. For a
        // radius of 15 it lies 5 units left and 5 up, and the shade reaches 21 units, almost to
        // the far rim.
        QRadialGradient shade(centre - QPointF(radius, radius) / 3, 1.4 * radius);
        shade.setColorAt(0, colour.lighter(160));
        shade.setColorAt(1, colour.darker(120));
        painter.setPen(Qt::NoPen);
        painter.setBrush(shade);
        painter.drawEllipse(centre, radius, radius);
    }
    void Arrow(QPointF from, QPointF to) const
    {
        painter.setPen(QPen(ink, 1.2));
        painter.drawLine(from, to);
        // The line runs from the tip back to the start, so its angle points backwards, and the two
        // strokes of the head open 25 degrees to either side.
        for (double turn : {-25, 25})
            painter.drawLine(QLineF::fromPolar(5, QLineF(to, from).angle() + turn).translated(to));
    }
    void Photon(QPointF from, QPointF to) const
    {
        QPolygonF wave;
        // The sine repeats every 10 steps, so 40 steps give four waves that end exactly at the
        // target point. The swing is sideways only, which suits steep lines.
        for (int i = 0; i <= 40; ++i) wave << from + (to - from) * i / 40 + QPointF(3 * std::sin(i * M_PI / 5), 0);
        painter.setPen(QPen(Hot, 1.2));
        painter.drawPolyline(wave);
    }
    void Captions(const char* first, const char* second, const char* third) const
    {
        painter.setPen(ink);
        // Each pass adds 100 before drawing, which gives 50, 150 and 250.
        double x = -50;
        for (const char* text : {first, second, third})
            DrawText(painter, {x += 100, Canvas.height()}, 11, Qt::AlignHCenter | Qt::AlignBottom, text);
    }

    // ---- the stages
    void Collision(double offset) const    // of the target from the path of the beam
    {
        // The radii add up to 30: an offset of 0 is a central hit, 22 a partial overlap, and 34 a
        // miss.
        Nucleus({68, 45 + offset}, 14, Target);
        Nucleus({28, 45}, 16, Beam);
        Arrow({14, 20}, {44, 20});
    }
    void Abrasion() const
    {
        Nucleus({150, 40}, 14, Hot);
        Nucleus({132, 76}, 11, Target);
        for (QPointF at : {QPointF(146, 61), {155, 64}, {151, 70}}) Nucleus(at, 2.5, Hot);
    }
    void Evaporation(double radius) const
    {
        Nucleus({250, 45}, radius, Product);
        for (double angle : {40, 120, 290}) {
            // For a radius of 12 the way is 28 long. The arrow runs from about 17 to 25, clear of
            // the nucleus and of the particle at the end.
            const QLineF way = QLineF::fromPolar(radius + 16, angle).translated(250, 45);
            Arrow(way.pointAt(0.6), way.pointAt(0.88));
            Nucleus(way.p2(), 2.5, Hot);
        }
    }
    void Separation(double upper, double lower, QColor lowerColour) const
    {
        Nucleus({248, 27}, upper, Product);
        Nucleus({248, 65}, lower, lowerColour);
        Arrow({266, 22}, {286, 14});
        Arrow({266, 70}, {286, 78});
    }

    QPainter& painter;
    QColor ink;
};

}    // namespace

// Grows with the font: a height of 26 asks for 600 by 220.
QSize MechanismPicture::sizeHint() const { return (Canvas * fontMetrics().height() / 13).toSize(); }

void MechanismPicture::Paint(QPainter& painter, QRectF area) const
{
    const double scale = std::min(area.width() / Canvas.width(), area.height() / Canvas.height());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(area.center());
    painter.scale(scale, scale);
    // The last transformation acts first on a point: the canvas centre moves to the origin, is
    // scaled there, and then lands in the centre of the area.
    painter.translate(-Canvas.width() / 2, -Canvas.height() / 2);

    const Pencil sketch{painter, palette().color(QPalette::WindowText)};
    for (double x : {95, 192}) sketch.Arrow({x, 45}, {x + 18, 45});
    switch (mechanism) {
    case Mechanism::Fragmentation:
        sketch.Collision(22);
        sketch.Abrasion();
        sketch.Evaporation(12);
        return sketch.Captions("collision", "abrasion", "ablation");
    case Mechanism::FusionResidue:
        sketch.Collision(0);
        sketch.Nucleus({150, 45}, 20, Hot);
        sketch.Evaporation(18);
        return sketch.Captions("capture", "compound nucleus", "residue");
    case Mechanism::FusionFission:
        sketch.Collision(0);
        sketch.Nucleus({150, 45}, 20, Hot);
        sketch.Separation(14, 14, Product);
        return sketch.Captions("capture", "compound nucleus", "fission");
    case Mechanism::CoulombFission:
        sketch.Collision(34);
        sketch.Nucleus({150, 26}, 16, Hot);
        sketch.Nucleus({146, 80}, 14, Target);
        sketch.Photon({147, 65}, {149, 43});
        sketch.Separation(13, 10, Product);
        return sketch.Captions("distant collision", "excitation", "fission");
    case Mechanism::TwoBody:
        sketch.Collision(12);
        sketch.Nucleus({145, 58}, 14, Target);
        sketch.Nucleus({154, 34}, 16, Beam);
        sketch.Nucleus({149, 47}, 3, Hot);
        sketch.Separation(16, 13, Target);
        return sketch.Captions("collision", "transfer", "two products");
    // Takes the abrasion-fission regions, whose several codes share one sketch.
    default:
        sketch.Collision(22);
        sketch.Abrasion();
        sketch.Separation(11, 10, Product);
        return sketch.Captions("collision", "abrasion", "fission");
    }
}
