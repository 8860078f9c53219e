/*
 * Animates six shaded balls by turning one fixed model a little on each timer event and redrawing
 * it into an offscreen image. The timer picks the trail mode, adds the step to the orientation and
 * calls Draw; painting just copies the finished image into a frame. A resize replaces the image
 * and its scale, and until the first non-empty one Draw returns at once. The image and the last
 * rectangle of each ball outlive a frame, which is what makes trails and their cutting possible.
 */
#include "windows/panes/speedball.h"

#include <QtWidgets>
#include <algorithm>
#include <cmath>
#include <numbers>

// ---------------------------------------------------------------- motion

void Transform3D::ScaleRows(double x, double y, double z)
{
    // The fourth column is scaled too, so a shift made earlier grows with the rest. Draw therefore
    // scales first and translates afterwards.
    const double factors[] = {x, y, z};
    for (int i = 0; i < 3; ++i)
        for (double& value : m[i]) value *= factors[i];
}

void Transform3D::Translate(double dx, double dy, double dz)
{
    m[0][3] += dx;
    m[1][3] += dy;
    m[2][3] += dz;
}

// Turns the result of the motion about the origin, its shift included. The order of a and b sets
// the sense: RotateZ(90) passes (1, 0) and takes (1, 0, 0) to (0, 1, 0).
void Transform3D::RotateRows(int a, int b, double angle_deg)
{
    const double angle = angle_deg * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    for (int i = 0; i < 4; ++i) {
        // Both old values are needed for both new ones, so they are read before either row is
        // overwritten.
        const double first = m[a][i], second = m[b][i];
        m[a][i] = c * first + s * second;
        m[b][i] = c * second - s * first;
    }
}

void Transform3D::PreMultiply(const Transform3D& other)
{
    // The product overwrites m while rows of the old matrix are still being read, hence the copy.
    const Transform3D old = *this;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 4; ++j) {
            // Stands for the fourth row (0, 0, 0, 1) that is not stored: the shift of the other
            // motion enters the last column alone.
            m[i][j] = j == 3 ? other.m[i][3] : 0;
            for (int k = 0; k < 3; ++k) m[i][j] += other.m[i][k] * old.m[k][j];
        }
}

std::array<double, 3> Transform3D::Apply(const std::array<double, 3>& point) const
{
    std::array<double, 3> result;
    for (int i = 0; i < 3; ++i) result[i] = m[i][0] * point[0] + m[i][1] * point[1] + m[i][2] * point[2] + m[i][3];
    return result;
}

// ---------------------------------------------------------------- the window

struct ModelBall {
    bool red;
    std::array<double, 3> place;
};
// Three pairs of opposite points, so the model turns about its own middle.
static constexpr ModelBall Model[6] = {{false, {0.8, 0.8, 1}},  {false, {-0.8, -0.8, -1}}, {true, {0.2, 0, 0.2}},
                                       {false, {0, 0.2, 0.2}}, {true, {-0.2, 0, -0.2}},   {false, {0, -0.2, -0.2}}};
static constexpr double ModelSize = 2;
static constexpr int PhaseLength = 400;    // steps, 30 s

static QImage DrawBall(int side, QColor colour)
{
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    QRadialGradient light(side * 0.35, side * 0.32, side * 0.7);
    light.setColorAt(0, Qt::white);
    light.setColorAt(0.3, colour);
    light.setColorAt(1, colour.darker(400));
    painter.setBrush(light);
    painter.setPen(Qt::NoPen);
    // The half pixel of margin keeps the smoothed edge within the image; the corners stay
    // transparent.
    painter.drawEllipse(QRectF(0.5, 0.5, side - 1, side - 1));
    return image;
}

TSpeedBallWindow::TSpeedBallWindow(Host host) : QWidget(host.parent), host(host)
{
    // Sides run from 23 pixels for index 0 down to 5 for index 9.
    for (int i = 0; i < 10; ++i) {
        balls[0][i] = DrawBall(23 - 2 * i, QColor(70, 120, 255));
        balls[1][i] = DrawBall(23 - 2 * i, QColor(255, 70, 60));
    }
    step.RotateX(2.8);
    step.RotateY(4.48);
    step.RotateZ(1.2);
    // paintEvent fills the whole widget, so Qt need not erase it first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    startTimer(75);
}

void TSpeedBallWindow::resizeEvent(QResizeEvent*)
{
    const QSize size = this->size() * 0.8;
    if (size.isEmpty()) return;
    area = QRect(QPoint(width() / 10, height() / 10), size);
    // A window of 400 x 400 gives a court of 320 and a zoom of 104. The outermost balls, 1.51 from
    // the middle, then reach 157 pixels, just within the half side of 160.
    zoom = std::min(size.width(), size.height()) / ModelSize * 0.65;
    court = QImage(size, QImage::Format_RGB32);
    court.fill(Qt::black);
    Draw();
}

void TSpeedBallWindow::timerEvent(QTimerEvent*)
{
    if (!isVisible()) return;
    static constexpr Mode phases[] = {Clean, Trails, CutTrails, OpaqueTrails};
    mode = phases[tick / PhaseLength];
    tick = (tick + 1) % (4 * PhaseLength);
    orientation.PreMultiply(step);
    Draw();
    update();
}

void TSpeedBallWindow::Draw()
{
    if (court.isNull()) return;
    const double w = court.width(), h = court.height();
    Transform3D world = orientation;
    // Image rows grow downwards, hence the minus. Depth is centred on 8: in a square court a unit
    // of the model is 5.2 deep, so a ball at z = -1 comes to 2.8 and gets image 2, of 19 pixels.
    world.ScaleRows(zoom, -zoom, 16 * zoom / w);
    world.Translate(w / 2, h / 2, 8);

    struct Placed {
        int ball;
        std::array<double, 3> at;
    };
    std::array<Placed, 6> order;
    for (int i = 0; i < 6; ++i) order[i] = {i, world.Apply(Model[i].place)};
    // The farthest one is drawn first.
    std::ranges::stable_sort(order, [](const Placed& a, const Placed& b) { return a.at[2] > b.at[2]; });

    QPainter painter(&court);
    if (mode == Clean) painter.fillRect(court.rect(), Qt::black);
    // All old places are blackened before any ball is drawn; done ball by ball, this would cut
    // holes into those just drawn. Trails left by the phase before stay elsewhere.
    if (mode == CutTrails)
        for (const QRect& place : last) painter.fillRect(place, Qt::black);
    for (const auto& [ball, at] : order) {
        const QImage& image = balls[Model[ball].red][std::clamp(static_cast<int>(at[2]), 0, 9)];
        QRect& place = last[ball];
        // Keeps the whole ball in the court: with side 23 and room 320, a middle of 318 gives 297
        // and one of 5 gives 0.
        const auto inside = [](double middle, int side, int room) {
            return std::max(std::min(static_cast<int>(middle) - side / 2, room - side), 0);
        };
        place = image.rect().translated(inside(at[0], image.width(), court.width()),
                                        inside(at[1], image.height(), court.height()));
        if (mode == OpaqueTrails) painter.fillRect(place, Qt::black);
        painter.drawImage(place.topLeft(), image);
    }
}

void TSpeedBallWindow::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QLinearGradient frame(0, 0, width(), height());
    frame.setColorAt(0, QColor(150, 160, 180));
    frame.setColorAt(1, QColor(40, 45, 60));
    painter.fillRect(rect(), frame);
    painter.fillRect(area.adjusted(-2, -2, 2, 2), Qt::black);
    painter.drawImage(area.topLeft(), court);
}

void TSpeedBallWindow::mousePressEvent(QMouseEvent*) { host.commands.Run(14220); }
