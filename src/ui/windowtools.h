#pragma once

#include <QList>

class QWidget;

// A control that comes and goes without pushing the others about.
void KeepPlaceWhenHidden(QWidget* control);

// Reports, plots and other modeless windows of an owner, which may be null. While a modal dialog is open only its own
// can be used, and they end with it unless it hands them on.
QList<QWidget*> GetModelessWindows(const QWidget* owner);
void HandOver(const QList<QWidget*>& windows, QWidget* owner);    // nothing without an owner
