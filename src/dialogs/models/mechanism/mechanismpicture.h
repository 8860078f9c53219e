#pragma once

#include "ui/picture.h"

// A sketch of a production mechanism: the collision, what it leaves, and what flies on.
class MechanismPicture : public Picture {
public:
    explicit MechanismPicture(int mechanism) : mechanism(mechanism) {}

    void Paint(QPainter& painter, QRectF area) const override;
    QSize sizeHint() const override;

private:
    int mechanism;
};
