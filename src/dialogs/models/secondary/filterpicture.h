#pragma once

#include "ui/picture.h"

// A piece of the chart of nuclides with the parents that a filter of the secondary reactions lets through.
class FilterPicture : public Picture {
public:
    enum Shape { Corners, Diagonal };
    explicit FilterPicture(Shape shape);
    QSize sizeHint() const override;
    void Paint(QPainter& painter, QRectF area) const override;

private:
    bool Passes(int column, int row) const;
    const Shape shape;
};
