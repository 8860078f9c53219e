#pragma once

#include "beamline/block.h"
#include "ui/commands.h"
#include "ui/picture.h"

#include <QPainterPath>
#include <vector>

// The spectrometer in plan view, fitted into the window. A left click on a block opens its dialog, a right click its
// slits.
class TScheme : public Picture {
public:
    explicit TScheme(Host host);
    void Fit();    // after a change of the line or of the scheme options
    void Paint(QPainter& painter, QRectF area) const override;

    BLOCK* BlockAt(QPointF place) const;    // null where there is none

private:
    void resizeEvent(QResizeEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;

    Host host;
    std::vector<std::pair<std::string, QPainterPath>> places;    // of the icons, with the labels of their blocks
    std::string pointedAt;                                       // label of the block under the mouse
};
