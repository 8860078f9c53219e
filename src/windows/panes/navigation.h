#pragma once

#include "nucdata/element.h"
#include "ui/commands.h"

#include <QImage>
#include <QWidget>

// The whole chart of nuclides in small, a dot for each nucleus, over the chart itself. A click in it goes there; arrows
// at its edges turn the chart by a page, and two labels go to the projectile and to the setting fragment.
class TNavigation : public QWidget {
public:
    explicit TNavigation(Host host);
    void DrawMap();    // after a change of the colours

    // The map is laid out for the usual size of the cells of the chart, and grows with them.
    double GetUnit() const;    // pixels on the screen

    // Where the parts of the map lie in an area.
    struct Places {
        explicit Places(QSize area);
        double scaleN = 2, scaleZ = 2;    // units per nucleon: 2, 1, 0.5, ...
        QRect map;
        QRect arrows[9];                  // 2 to 8 used and 0 for the last, as commands 222 to 229 have them
        QPoint pictures[9];               // middles of the arrows as drawn
        QRect projectile, fragment;
        QPoint PlaceOf(const Celement& nucleus) const;
        Celement NucleusAt(QPoint place) const;
    };

private:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void timerEvent(QTimerEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void changeEvent(QEvent*) override;
    int CommandAt(QPoint place) const;

    Host host;
    QImage map;
    Places places;
    Celement shown;
};
