#pragma once

#include "ui/dialog.h"

#include <gtest/gtest.h>

#include <QtWidgets>
#include <functional>

// Drives dialogs as a person does: keys and clicks go to controls by number, so filters, grey controls and notifications
// take part.

// A person can only use what is shown and not grey.
inline bool InReach(const Dialog& dialog, int id)
{
    if (!dialog.Has(id)) ADD_FAILURE() << "no control " << id;
    else if (!dialog.Control(id)->isVisibleTo(&dialog)) ADD_FAILURE() << "control " << id << " is hidden";
    else if (!dialog.Control(id)->isEnabled()) ADD_FAILURE() << "control " << id << " is grey";
    else return true;
    return false;
}

inline void SendKey(QWidget* control, int key, const QString& text = {})
{
    for (auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, Qt::NoModifier, text);
        QCoreApplication::sendEvent(control, &event);
    }
}

// Replaces the text of a cell, key by key.
inline void Type(const Dialog& dialog, int id, const char* text)
{
    if (!InReach(dialog, id)) return;
    QWidget* control = dialog.Control(id);
    if (auto* edit = qobject_cast<QLineEdit*>(control)) edit->selectAll();
    if (auto* page = qobject_cast<QPlainTextEdit*>(control)) page->selectAll();
    if (!*text) SendKey(control, Qt::Key_Delete);
    for (QChar c : QString::fromUtf8(text)) SendKey(control, c.toUpper().unicode(), c);
}

// Clicks a button, radio button or check box.
inline void Press(const Dialog& dialog, int id)
{
    if (InReach(dialog, id)) static_cast<QAbstractButton*>(dialog.Control(id))->click();
}

// Chooses a line of a combo box, list or table, or turns to a page.
inline void Pick(const Dialog& dialog, int id, int line)
{
    if (!InReach(dialog, id)) return;
    QWidget* control = dialog.Control(id);
    if (auto* combo = qobject_cast<QComboBox*>(control)) {
        combo->setCurrentIndex(line);
        Q_EMIT combo->activated(line);
    } else if (auto* list = qobject_cast<QListWidget*>(control))
        list->setCurrentRow(line);
    else if (auto* table = qobject_cast<QTreeWidget*>(control))
        table->setCurrentItem(table->topLevelItem(line));
    else
        control->setProperty("currentIndex", line);
}

inline void DoubleClick(const Dialog& dialog, int id, int line)
{
    Pick(dialog, id, line);
    auto* view = static_cast<QAbstractItemView*>(dialog.Control(id));
    Q_EMIT view->doubleClicked(view->currentIndex());
}

// For the modal dialog that opens next. Closes it when the test has left it open.
template <class D = QDialog> void NextDialog(std::function<void(D&)> drive)
{
    QTimer::singleShot(0, qApp, [drive] {
        QWidget* window = QApplication::activeModalWidget();
        auto* dialog = dynamic_cast<D*>(window);
        if (dialog) drive(*dialog);
        else ADD_FAILURE() << "no such dialog opened";
        if (window && QApplication::activeModalWidget() == window) window->close();
    });
}
