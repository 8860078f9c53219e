#pragma once

#include <QColor>
#include <QList>

class QWidget;

// A control that comes and goes without pushing the others about.
void KeepPlaceWhenHidden(QWidget* control);

// For a calculator, which Enter must not close.
void NoDefaultButton(QWidget* dialog);

// The colours of a dialog, and of a list in it, on a light desktop; on a dark one ground and text change their parts.
void Tint(QWidget* window, QColor ground, QColor text);
void TintList(QWidget* list, QColor ground, QColor text);

// An open modal dialog locks all windows but its own. So whatever opens meanwhile belongs to it, whoever asks for it, and
// what is left of that when the dialog ends goes on to the dialog's owner.
QWidget* GetOwner(QWidget* wanted);
QList<QWidget*> GetModelessWindows(const QWidget* owner);         // reports, plots and the like; the owner may be null
void HandOver(const QList<QWidget*>& windows, QWidget* owner);    // nothing without an owner
