#pragma once

#include "ui/dialog.h"
#include "utilities/pocketcalculator.h"

// The pocket calculator on the screen. Its buttons have the codes of their keys as numbers.
class TCalc : public Dialog {
public:
    enum { Display = 1000 };
    explicit TCalc(Host host);

private:
    void Press(int key);
    void keyPressEvent(QKeyEvent*) override;

    PocketCalculator calculator;
};
