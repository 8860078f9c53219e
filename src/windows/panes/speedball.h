#pragma once

#include "ui/commands.h"

#include <QImage>
#include <QWidget>
#include <array>

// A rigid motion with scaling in space: p becomes M (p, 1).
struct Transform3D {
    double m[3][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};

    void SetIdentity() { *this = {}; }
    void ScaleRows(double x, double y, double z);
    void Translate(double dx, double dy, double dz);
    void RotateX(double angle_deg) { RotateRows(1, 2, angle_deg); }
    void RotateY(double angle_deg) { RotateRows(0, 2, angle_deg); }
    void RotateZ(double angle_deg) { RotateRows(1, 0, angle_deg); }
    void PreMultiply(const Transform3D& other);    // other is done after this one
    std::array<double, 3> Apply(const std::array<double, 3>& point) const;

private:
    void RotateRows(int a, int b, double angle_deg);
};

// Six balls that turn in a black box, with and without trails. A click opens the About box.
class TSpeedBallWindow : public QWidget {
public:
    explicit TSpeedBallWindow(Host host);

private:
    enum Mode { OpaqueTrails = 0, Trails = 1, CutTrails = 2, Clean = 3 };

    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void timerEvent(QTimerEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void Draw();

    Host host;
    std::array<QImage, 10> balls[2];    // blue and red ones, the nearest first
    QImage court;
    QRect area;
    Transform3D orientation, step;
    double zoom = 0;                    // pixels per unit of the model
    int tick = 0;
    Mode mode = Clean;
    QRect last[6];
};
