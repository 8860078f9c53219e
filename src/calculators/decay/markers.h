#pragma once

#include <QList>

class QLayout;
class QWidget;

// Small pictures that say what a decay channel does.
enum class MarkerShape {
    Tick,      // closed
    Circle,    // open
    Square,    // the nucleus is unbound
    Cross      // above the barrier
};
QWidget* Marker(MarkerShape shape, const char* caption = "");

// Markers of which one at most is shown, in one place.
QLayout* InOnePlace(const QList<QWidget*>& markers);
