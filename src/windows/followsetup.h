#pragma once

#include "beamline/setuprevision.h"

#include <QTimer>
#include <functional>

// For a modeless window that shows something of the set-up: calls it soon after each change and each load, as long as the
// window lives, but never in the middle of a calculation.
inline void FollowSetup(QObject* window, std::function<void()> changed)
{
    auto* timer = new QTimer(window);
    timer->callOnTimeout([changed, seen = SetupRevision()]() mutable {
        if (std::exchange(seen, SetupRevision()) != SetupRevision()) changed();
    });
    timer->start(100);
}
