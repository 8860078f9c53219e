#include "ui/windowtools.h"

#include <QtWidgets>

void KeepPlaceWhenHidden(QWidget* control)
{
    QSizePolicy place = control->sizePolicy();
    place.setRetainSizeWhenHidden(true);
    control->setSizePolicy(place);
}

QList<QWidget*> GetModelessWindows(const QWidget* owner)
{
    QList<QWidget*> windows = QApplication::topLevelWidgets();
    windows.removeIf([=](const QWidget* w) {
        return w->parentWidget() != owner || !w->isVisible() || !w->testAttribute(Qt::WA_DeleteOnClose);
    });
    return windows;
}

void HandOver(const QList<QWidget*>& windows, QWidget* owner)
{
    if (!owner) return;
    for (QWidget* window : windows) {
        const QRect place = window->geometry();
        window->setParent(owner, window->windowFlags());
        window->setGeometry(place);
        window->show();
    }
}
