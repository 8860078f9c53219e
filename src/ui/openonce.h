#pragma once

#include "ui/commands.h"

#include <QPointer>

// A command that opens a modeless dialog, or brings to the front the one that is open.
template <class D> std::function<void()> OpenOnce(Host host)
{
    return [host, open = std::make_shared<QPointer<D>>()] {
        if (!*open || !(*open)->isVisible()) (*open = new D(host))->Stay();
        (*open)->raise();
        (*open)->activateWindow();
    };
}
