#pragma once

#include "platform/options.h"

#include <QAbstractButton>

// A swatch of colour with the word "change"; a click asks its dialog for another colour.
class TColorControl : public QAbstractButton {
public:
    Colour GetColor() const { return colour; }
    void SetColor(Colour value);
    bool ChooseColor();    // lets the user choose; false: cancelled
    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent*) override;
    Colour colour;
};
