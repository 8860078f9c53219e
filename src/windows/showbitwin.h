#pragma once

#include "ui/commands.h"

#include <QPixmap>
#include <QScrollArea>

class QLabel;

// A picture of the program's "bin" directory by number: schemes of spectrometers and of models. A left click or "+" shows
// it larger, a right click or "-" smaller.
class TShowBitWin : public QScrollArea {
public:
    TShowBitWin(Host host, const std::string& title, const std::string& file);
    void ZoomIn() { SetZoom(2 * zoom); }
    void ZoomOut() { SetZoom(zoom / 2); }
    double GetZoom() const { return zoom; }

private:
    void SetZoom(double value);
    void CmPrint();
    void mousePressEvent(QMouseEvent*) override;
    void keyPressEvent(QKeyEvent*) override;

    QPixmap picture;
    QLabel* label;
    double zoom = 1;
};

// Opens the window; false after a message when there is no such picture.
bool ShowPicture(Host host, const std::string& title, int number);
