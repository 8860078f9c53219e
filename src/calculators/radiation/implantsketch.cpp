/*
 * Draws two pictures side by side: ions from a source entering a stopper, and the number of atoms
 * against time. The mode decides the icon of the source and whether the ions look alike; the curve
 * is the same for each mode.
 */
#include "calculators/radiation/implantsketch.h"

#include "ui/icons.h"

void ImplantSketch::Paint(QPainter& painter, QRectF area) const
{
    constexpr double Width = 352, Height = 80, Letters = 12;
    const double scale = std::min(area.width() / Width, area.height() / Height);
    const QColor ink = palette().color(QPalette::WindowText);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(area.center());
    painter.scale(scale, scale);
    painter.translate(-Width / 2, -Height / 2);

    // the source, the ions and the stopper
    const char* icons[] = {"atom", "text", "spectrometer"};
    // The mode is the index, so its values must stay within 0 to 2 and in the order of the icons.
    DrawIcon(painter, {2, 18, 40, 40}, icons[int(mode)], ink);
    painter.setPen(QPen(ink, 1));
    painter.setBrush(QColor(170, 175, 185));
    painter.drawRect(QRectF(104, 10, 36, 56));
    const QColor colours[] = {{200, 50, 40}, {40, 100, 200}, {30, 140, 60}};
    // One nucleus gives three ions of one colour that stop at 122. Otherwise the colours differ
    // and the depths are 113, 122 and 131, still inside the stopper from 104 to 140.
    for (int i = 0; i < 3; ++i) {
        const QColor colour = colours[mode == ImplantMode::OneNucleus ? 0 : i];
        const QPointF end(mode == ImplantMode::OneNucleus ? 122 : 113 + 9 * i, 24 + 14 * i);
        painter.setPen(QPen(colour, 1.5));
        painter.setBrush(colour);
        painter.drawLine(QPointF(50, end.y()), end);
        painter.drawEllipse(end, 3, 3);
    }

    // atoms against time
    constexpr double Left = 176, BeamOff = 246, Right = 336, Ground = 62;
    QPolygonF curve;
    for (double x = Left; x <= Right; x += 2) {
        // One formula serves both phases: min freezes the growth at BeamOff, max holds the decay
        // factor at 1 until then. At x = 246 the growth is 1 - exp(-2.5), about 0.92, so the peak
        // lies near y = 14.
        const double grown = 1 - std::exp(-(std::min(x, BeamOff) - Left) / 28);
        curve << QPointF(x, Ground - 52 * grown * std::exp(-std::max(x - BeamOff, 0.) / 38));
    }
    painter.setPen(QPen(colours[0], 2));
    painter.drawPolyline(curve);
    painter.setPen(QPen(ink, 1, Qt::DashLine));
    for (const double x : {BeamOff, Right}) painter.drawLine(QPointF(x, 8), QPointF(x, Ground));
    painter.setPen(QPen(ink, 1));
    painter.drawPolyline(QPolygonF({{Left, 4}, {Left, Ground}, {Right + 10, Ground}}));
    DrawText(painter, {Left - 3, Ground / 2}, Letters, Qt::AlignHCenter | Qt::AlignBottom, "atoms", -90);
    const std::pair<double, const char*> times[] = {{(Left + BeamOff) / 2, "IT"}, {(BeamOff + Right) / 2, "DT"},
                                                    {Right, "FT"}};
    for (const auto& [x, name] : times)
        DrawText(painter, {x, Ground + 2}, Letters, Qt::AlignHCenter | Qt::AlignTop, name);
}
