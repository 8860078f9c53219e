#pragma once

#include <QColor>
#include <QList>
#include <functional>

class QDialog;
class QWidget;

// A control that comes and goes without pushing the others about.
void KeepPlaceWhenHidden(QWidget* control);

// For a calculator, which Enter must not close.
void NoDefaultButton(QWidget* dialog);

// The colours of a dialog, and of a list in it, on a light desktop; on a dark one ground and text change their parts.
void Tint(QWidget* window, QColor ground, QColor text);
void TintList(QWidget* list, QColor ground, QColor text);

// Reports, plots and other modeless windows of an owner, which may be null. While a modal dialog is open only its own can
// be used, and they end with it unless it hands them on.
QList<QWidget*> GetModelessWindows(const QWidget* owner);
void HandOver(const QList<QWidget*>& windows, QWidget* owner);    // nothing without an owner
void LetWindowsOutlive(QDialog* dialog);                          // its plots and reports stay when it ends
// The windows that a command of the main window opens meanwhile become the dialog's own, or it would lock them.
void RunAbove(QDialog* dialog, const std::function<void()>& command);
