#include "utilities/calibration/aokdlg.h"

#include "beamline/blocks/block_optic.h"
#include "platform/text.h"
#include "ui/picture.h"
#include "ui/windowtools.h"
#include "utilities/calibration/targetangle.h"

#include <QtWidgets>

namespace {

struct SteeringSketch : Picture {
    QSize sizeHint() const override { return {28 * fontMetrics().height(), 7 * fontMetrics().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

    void Paint(QPainter& painter, QRectF area) const override
    {
        const auto at = [&](double x, double y) { return area.topLeft() + QPointF(x * area.width(), y * area.height()); };
        const QPointF source = at(0.03, 0.9), first = at(0.2, 0.55), second = at(0.62, 0.3), target = at(0.88, 0.55);
        const QColor ink = palette().color(QPalette::WindowText);
        const double text = fontMetrics().height();
        painter.setPen(QPen(ink, 1, Qt::DashLine));
        painter.drawLine(first, at(0.98, 0.55));
        painter.setPen(QPen(QColor(210, 50, 50), 2));
        painter.drawPolyline(QPolygonF({source, first, second, target}));
        painter.setPen(ink);
        painter.setBrush(QColor(70, 130, 220, 130));
        for (const QPointF& magnet : {first, second})
            painter.drawRoundedRect(QRectF(magnet - QPointF(1.2 * text, 0.8 * text), QSizeF(2.4 * text, 1.6 * text)), 3, 3);
        painter.fillRect(QRectF(target - QPointF(2, text), QSizeF(4, 2 * text)), ink);
        DrawText(painter, first + QPointF(0, text), 0.85 * text, Qt::AlignHCenter | Qt::AlignTop, "DP2");
        DrawText(painter, second - QPointF(0, 0.9 * text), 0.85 * text, Qt::AlignHCenter | Qt::AlignBottom, "22 (M)");
        DrawText(painter, target + QPointF(0, 1.1 * text), 0.85 * text, Qt::AlignHCenter | Qt::AlignTop, "target");
        DrawText(painter, at(0.745, 0.54), 0.8 * text, Qt::AlignHCenter | Qt::AlignBottom, "θ");
    }
};

}  // namespace

T_AOK_DLG::T_AOK_DLG(Host host) : Dialog(host, "Calculation of angle on the KOVA3 target")
{
    const auto magnet = [this](int id, const char* title, const char* angle, const char* field, const char* current) {
        return Group(title, {{angle, Label(id), "degrees"}, {field, Label(id + 1), "kG"}, {current, Label(id + 2), "A"}});
    };
    Arrange({{new SteeringSketch},
             {Rows({{"Brho", Edit(Brho, "0-9."), "Tm"}, {"Angle on the target", Edit(Angle, "0-9."), "degrees"}})},
             {magnet(FirstMagnet, "DP2", "Angle  DP2", "B /DP2/", "I /DP2/"),
              magnet(SecondMagnet, "22 (M)", "Angle  22 (M)", "B /22 M/", "I /22 M/")}},
            QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    SetNumber(Brho, "%.4f", FindFirstTuned() ? FindFirstTuned()->GetBrho() : 1);
    SetNumber(Angle, "%.4f", 0);
    for (int id : {Brho, Angle}) On(id, &T_AOK_DLG::Recalculate);
    Recalculate();
}

void T_AOK_DLG::Recalculate()
{
    const SteeringMagnet none{NoValue, NoValue, NoValue};
    const auto [dp2, m22] = HasValue(Value(Brho)) && HasValue(Value(Angle)) ? CalcTargetSteering(Value(Brho), Value(Angle))
                                                                           : TargetSteering{none, none};
    const auto show = [this](int id, const SteeringMagnet& magnet, const char* currentFormat) {
        SetText(id, ValueText("%.3f", magnet.angle_deg));
        SetText(id + 1, ValueText("%.3f", magnet.field_kG));
        SetText(id + 2, ValueText(currentFormat, magnet.current_A));
    };
    show(FirstMagnet, dp2, "%.1f");
    show(SecondMagnet, m22, "%.2f");
}
