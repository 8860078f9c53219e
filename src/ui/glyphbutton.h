#pragma once

#include <QAbstractButton>

// A button with a face of its own colour: an icon at its left edge and a text that wraps in the rest. The text is blue
// while the mouse or the keyboard is on it.
class TMyGlyphButton : public QAbstractButton {
public:
    TMyGlyphButton(QWidget* parent, const QString& text, const char* icon, QColor face);
    void SetIcon(const char* name);
    void SetDisabledFaceColor(QColor colour) { disabledFace = colour; }
    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent*) override;

    const char* icon;
    QColor face, disabledFace;
};
