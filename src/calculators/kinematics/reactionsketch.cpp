/*
 * Draws the reaction in fixed units, scaled to fit the area and with the origin at the target.
 * Each product's arm is drawn along the x axis of a rotated frame, so one piece of code serves
 * both detectors.
 */
#include "calculators/kinematics/reactionsketch.h"

// Draws along the x axis of the current frame and to the right, so from must be less than to. The
// head is filled with the current brush.
static void DrawArrow(QPainter& painter, double from, double to)
{
    const QPointF head[] = {{to - 7, -3}, {to, 0}, {to - 7, 3}};
    painter.drawLine(QPointF(from, 0), QPointF(to, 0));
    painter.drawPolygon(head, 3);
}

void ReactionSketch::Paint(QPainter& painter, QRectF area) const
{
    constexpr double Width = 256, Height = 112, Distance = 118, Letters = 13;
    // The smaller ratio keeps the proportions: an area of 512 x 112 gives min(2, 1) = 1.
    const double scale = std::min(area.width() / Width, area.height() / Height);
    const QColor ink = palette().color(QPalette::WindowText);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(area.center());
    painter.scale(scale, scale);
    painter.translate(-50, 2);    // the target

    painter.setPen(QPen(ink, 1, Qt::DashLine));
    painter.drawLine(QPointF(0, 0), QPointF(170, 0));
    painter.setPen(QPen(ink, 1.3));
    painter.setBrush(ink);
    DrawArrow(painter, -72, -5);
    DrawText(painter, {-50, -3}, Letters, Qt::AlignHCenter | Qt::AlignBottom, "A");
    DrawText(painter, {0, -22}, Letters, Qt::AlignHCenter | Qt::AlignBottom, "B");

    const struct { const char* name; double angle_deg; QColor colour; } arms[] = {{"C", -20, {200, 50, 40}},
                                                                                  {"D", 18, {40, 100, 200}}};
    for (const auto& [name, angle_deg, colour] : arms) {
        painter.save();
        painter.rotate(angle_deg);
        painter.setPen(QPen(colour, 1.5));
        painter.setBrush(colour);
        DrawArrow(painter, 3, Distance - 2);
        painter.drawRect(QRectF(Distance, -10, 5, 20));
        painter.setPen(QPen(ink, 1));
        const Qt::Alignment outside = Qt::AlignHCenter | (angle_deg < 0 ? Qt::AlignBottom : Qt::AlignTop);
        DrawText(painter, {45, 0}, Letters, outside, name);
        DrawText(painter, {85, 0}, Letters - 2, outside, "R");
        DrawText(painter, {Distance + 9, 0}, Letters - 2, Qt::AlignLeft | Qt::AlignVCenter, "w × h");
        painter.restore();
        // Drawn after restore, from the unrotated beam axis. Qt counts arcs in sixteenths of a
        // degree and anticlockwise, against the sense of rotate, hence -16: C at -20 degrees spans
        // +320, upwards.
        painter.drawArc(QRectF(-62, -62, 124, 124), 0, static_cast<int>(-16 * angle_deg));
        DrawText(painter, {66, 0.6 * angle_deg}, Letters - 2, Qt::AlignLeft | Qt::AlignVCenter, "θ");
    }
    // The target comes last, to cover the start of the dashed axis.
    painter.setBrush(QColor(230, 180, 60));
    painter.drawRect(QRectF(-3, -20, 6, 40));
}
