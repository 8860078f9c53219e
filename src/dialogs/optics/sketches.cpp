#include "dialogs/optics/sketches.h"

#include "ui/picture.h"

#include <QtWidgets>

namespace {

const QColor Iron(120, 140, 170), North(205, 85, 75), South(75, 120, 205), Copper(215, 150, 70), Beam(30, 150, 70);

// Draws on a sheet of 300 x 120 units.
struct Pencil {
    QPainter& painter;
    QColor ink;

    void Text(QPointF at, const QString& text, double height = 12) const
    {
        painter.setPen(ink);
        DrawText(painter, at, height, Qt::AlignCenter, text);
    }
    void Fill(const QPainterPath& shape, QColor colour) const
    {
        painter.setPen(QPen(ink, 0.7));
        painter.setBrush(colour);
        painter.drawPath(shape);
    }
    void Box(QRectF place, QColor colour) const
    {
        QPainterPath shape;
        shape.addRect(place);
        Fill(shape, colour);
    }
    void Head(QPointF from, QPointF tip, QColor colour) const
    {
        QLineF side(tip, from);
        side.setLength(6);
        QPolygonF head{tip};
        for (const double turn_deg : {22, -44}) side.setAngle(side.angle() + turn_deg), head << side.p2();
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
        painter.drawPolygon(head);
    }
    void Arrow(QPointF from, QPointF to) const
    {
        painter.setPen(QPen(ink, 0.7));
        painter.drawLine(from, to);
        Head(from, to, ink);
    }
    void Measure(QPointF from, QPointF to, QPointF label, const QString& text) const
    {
        Arrow(from, to);
        Head(to, from, ink);
        Text(label, text);
    }
    void Length(double left, double right, const QString& text) const
    {
        Measure({left, 100}, {right, 100}, {(left + right) / 2, 110}, text);
    }
    void Axis(QPointF from, QPointF to) const
    {
        painter.setPen(QPen(ink, 0.6, Qt::DashDotLine));
        painter.drawLine(from, to);
    }
    void Ray(const QPainterPath& path, QColor colour = Beam) const
    {
        painter.strokePath(path, QPen(colour, 1.5));
        Head(path.pointAtPercent(0.97), path.currentPosition(), colour);
    }
};

QPointF Polar(QPointF centre, double radius, double angle_deg)
{
    return centre + QLineF::fromPolar(radius, angle_deg).p2();
}

QRectF Circle(QPointF centre, double radius)
{
    return {centre - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius)};
}

// A piece of a ring, to both sides of the direction.
QPainterPath Ring(QPointF centre, double inner, double outer, double direction_deg, double half_deg)
{
    QPainterPath shape(Polar(centre, outer, direction_deg + half_deg));
    shape.arcTo(Circle(centre, outer), direction_deg + half_deg, -2 * half_deg);
    shape.arcTo(Circle(centre, inner), direction_deg - half_deg, 2 * half_deg);
    shape.closeSubpath();
    return shape;
}

// The central ray of a bend, with its radius and angle.
void DrawBend(const Pencil& pencil, QPointF centre, double radius, const QString& radiusName)
{
    constexpr double half_deg = 32;
    const QPointF entrance = Polar(centre, radius, 90 + half_deg), exit = Polar(centre, radius, 90 - half_deg);
    QPainterPath ray(Polar(entrance, 40, 180 + half_deg));
    ray.arcTo(Circle(centre, radius), 90 + half_deg, -2 * half_deg);
    ray.lineTo(Polar(exit, 40, -half_deg));
    pencil.Axis(centre, exit);
    pencil.Arrow(centre, entrance);
    pencil.Ray(ray);
    pencil.Text((centre + entrance) / 2 + QPointF(-13, 5), radiusName);
    pencil.painter.setPen(QPen(pencil.ink, 0.7));
    pencil.painter.drawArc(Circle(centre, 28), int(16 * (90 - half_deg)), int(32 * half_deg));
    pencil.Text(centre - QPointF(0, 38), "angle");
}

void DrawMultipole(const Pencil& pencil, int poles)
{
    const QPointF centre(150, 60);
    QPainterPath yoke;
    yoke.addEllipse(Circle(centre, 58));
    yoke.addEllipse(Circle(centre, 50));
    for (int i = 0; i < poles; ++i) {
        const double direction_deg = (i + 0.5) * 360 / poles;
        pencil.Fill(Ring(centre, 26, 51, direction_deg, 100.0 / poles), i % 2 ? South : North);
        Pencil{pencil.painter, Qt::white}.Text(Polar(centre, 39, direction_deg), i % 2 ? "S" : "N");
    }
    pencil.Fill(yoke, Iron);
    pencil.Arrow(centre, Polar(centre, 26, 180.0 / poles));
    pencil.Text(centre + QPointF(-2, -10), "a");
}

void DrawSeparator(const Pencil& pencil)
{
    pencil.Axis({5, 50}, {295, 50});
    for (const double y : {22, 72}) pencil.Box({70, y, 100, 6}, Copper);
    for (const double y : {8, 58}) pencil.Box({275, y, 4, 34}, Iron);
    for (const double end : {24, 50, 76}) {
        QPainterPath ray({10, 50});
        ray.lineTo(70, 50);
        ray.quadTo({120, 50}, {170, 50 + (end - 50) * 0.32});
        ray.lineTo(end == 50 ? 296 : 274, end);
        pencil.Ray(ray, end == 50 ? Beam : North);
    }
    pencil.Text({120, 12}, "U sin(wt)");
    pencil.Measure({80, 28}, {80, 72}, {96, 38}, "Gap");
    pencil.Length(10, 70, "La");
    pencil.Length(70, 170, "L");
    pencil.Length(170, 275, "Lb");
}

void DrawBuncher(const Pencil& pencil)
{
    for (const double x : {20, 185})
        for (const double y : {30, 64}) pencil.Box({x, y, 95, 6}, Copper);
    for (const double y : {33, 67}) pencil.Arrow({122, y}, {178, y});
    QPainterPath ray({5, 50});
    ray.lineTo(295, 50);
    pencil.Ray(ray);
    pencil.Text({150, 18}, "V(t)");
    pencil.Length(20, 115, "La");
    pencil.Length(115, 185, "L (gap)");
    pencil.Length(185, 280, "Lb");
}

void DrawCatcher(const Pencil& pencil)
{
    for (const double x : {72, 80, 88, 116, 124, 132}) pencil.Box({x, 30, 5, 44}, Iron);
    pencil.Box({96, 30, 17, 44}, North);
    QPainterPath cone;
    cone.addPolygon({{{200, 28}, {262, 18}, {262, 86}, {200, 76}, {200, 28}}});
    pencil.Fill(cone, Copper);
    QPainterPath beam({12, 52}), product({104, 52});
    beam.lineTo(104, 52);
    product.lineTo(236, 60);
    pencil.Ray(beam);
    pencil.Ray(product, South);
    pencil.Text({24, 40}, "Source", 11);
    pencil.Text({104, 19}, "Target", 11);
    pencil.Text({80, 83}, "1-3", 10);
    pencil.Text({128, 83}, "4-6", 10);
    pencil.Text({231, 9}, "Catcher", 11);
    pencil.Measure({193, 52}, {193, 28}, {181, 40}, "R1");
    pencil.Measure({269, 52}, {269, 18}, {282, 35}, "R2");
    pencil.Length(12, 72, "#1");
    pencil.Length(137, 200, "#2");
}

struct SketchPicture : Picture {
    explicit SketchPicture(Sketch subject) : subject(subject)
    {
        setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    }
    QSize sizeHint() const override { return QSize(300, 120) * (fontMetrics().height() / 17.0); }
    void Paint(QPainter& painter, QRectF area) const override
    {
        const double scale = std::min(area.width() / 300, area.height() / 120);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(area.center());
        painter.scale(scale, scale);
        painter.translate(-150, -60);
        const Pencil pencil{painter, palette().color(QPalette::WindowText)};
        switch (subject) {
            case Sketch::BendingMagnet:
                pencil.Fill(Ring({150, 116}, 78, 112, 90, 32), Iron);
                return DrawBend(pencil, {150, 116}, 95, "R");
            case Sketch::Quadrupole: return DrawMultipole(pencil, 4);
            case Sketch::Sextupole: return DrawMultipole(pencil, 6);
            case Sketch::RFSeparator: return DrawSeparator(pencil);
            case Sketch::RFBuncher: return DrawBuncher(pencil);
            case Sketch::Catcher: return DrawCatcher(pencil);
        }
    }
    const Sketch subject;
};

}    // namespace

QWidget* MakeSketch(Sketch subject) { return new SketchPicture(subject); }

// Black on white, two pixels to the unit.
static QPixmap DrawSheet(QSize size, void (*draw)(const Pencil&))
{
    QPixmap sheet(2 * size);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(2, 2);
    draw({painter, Qt::black});
    return sheet;
}

static void DrawDeflector(const Pencil& pencil)
{
    pencil.Text({225, 12}, "In the plane of the bend");
    const QPointF centre(225, 178);
    pencil.Fill(Ring(centre, 132, 137, 90, 32), North);
    pencil.Fill(Ring(centre, 103, 108, 90, 32), South);
    DrawBend(pencil, centre, 120, "r0");
    pencil.Measure(Polar(centre, 108, 75), Polar(centre, 132, 75), Polar(centre, 147, 75), "gap");
    pencil.Text(Polar(centre, 149, 108), "+U/2");
    pencil.Text(Polar(centre, 93, 90), "-U/2");

    pencil.Text({225, 202}, "Across the beam");
    const struct { const char *name, *radius; double curvature; } shapes[] = {
        {"Cylindrical", "Rt infinite,  n = 0", 1.0 / 3000}, {"Spherical", "Rt = r0,  n = 1", 1.0 / 55},
        {"Toroidal", "n = r0 / Rt", 1.0 / 130}};
    for (int i = 0; i < 3; ++i) {
        const double x = 85 + 140 * i, radius = 1 / shapes[i].curvature, half_deg = qRadiansToDegrees(28 / radius);
        const QPointF middle(x - radius, 254);
        pencil.Fill(Ring(middle, radius + 10, radius + 14, 0, half_deg), North);
        pencil.Fill(Ring(middle, radius - 14, radius - 10, 0, half_deg), South);
        QPainterPath spot;
        spot.addEllipse(Circle({x, 254}, 3));
        pencil.Fill(spot, Beam);
        pencil.Text({x, 303}, shapes[i].name);
        pencil.Text({x, 318}, shapes[i].radius, 10);
    }
}

static void DrawTwinsol(const Pencil& pencil)
{
    const struct { double centre, half; const char* name; } coils[] = {
        {100, 32, "1-st solenoid"}, {280, 32, "2-nd solenoid"}, {415, 18, "defocusing solenoid"}};
    for (const auto& [centre, half, name] : coils) {
        for (const double y : {42, 116}) pencil.Box({centre - half, y, 2 * half, 12}, Copper);
        pencil.Text({centre, 30}, name, 11);
    }
    pencil.Axis({10, 85}, {490, 85});
    pencil.Box({17, 72, 3, 26}, North);
    pencil.Text({22, 62}, "target", 10);
    pencil.Box({188, 68, 4, 34}, Iron);
    pencil.Text({190, 58}, "absorber", 10);
    for (const double side : {-1, 1}) {
        QPainterPath ray({20, 85});
        ray.cubicTo({100, 85 + 32 * side}, {100, 85 + 32 * side}, {190, 85});
        ray.cubicTo({280, 85 - 32 * side}, {280, 85 - 32 * side}, {485, 85});
        pencil.Ray(ray);
    }
    const auto length = [&](double left, double right, double y, const char* text) {
        pencil.Measure({left, y}, {right, y}, {(left + right) / 2, y + 9}, text);
    };
    length(68, 132, 138, "Coil length");
    length(20, 100, 164, "1-st part");
    length(100, 190, 164, "2-nd part");
    length(190, 375, 164, "Block Length");
    length(20, 455, 190, "Twinsol Length");
    length(20, 485, 216, "Distance to plot rays");
    const struct {
        double x;
        const char* name;
    } places[] = {{190, "x0"}, {248, "x1L, x1R"}, {280, "xC"}, {312, "x2L, x2R"}, {375, "xF"}};
    for (const auto& [x, name] : places) {
        pencil.Arrow({x, 143}, {x, 131});
        pencil.Text({x, 150}, name, 8);
    }
}

QPixmap DrawDeflectorScheme() { return DrawSheet({450, 330}, DrawDeflector); }

QPixmap DrawTwinsolScheme() { return DrawSheet({500, 240}, DrawTwinsol); }
