#pragma once

#include "reactions/residues/residuerun.h"
#include "ui/picture.h"

// A drawing of the radiation calculator: where the ions come from, and how their number grows and decays in a stopper.
class ImplantSketch : public Picture {
public:
    void SetMode(ImplantMode other) { mode = other, update(); }
    QSize sizeHint() const override { return QSize(22, 5) * fontMetrics().height(); }
    QSize minimumSizeHint() const override { return sizeHint(); }
    void Paint(QPainter& painter, QRectF area) const override;

private:
    ImplantMode mode = ImplantMode::OneNucleus;
};
