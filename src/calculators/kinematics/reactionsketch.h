#pragma once

#include "ui/picture.h"

// The drawing of the kinematics calculator: beam, target, the two products and their detectors.
class ReactionSketch : public Picture {
public:
    QSize sizeHint() const override { return QSize(16, 7) * fontMetrics().height(); }
    QSize minimumSizeHint() const override { return sizeHint(); }
    void Paint(QPainter& painter, QRectF area) const override;
};
