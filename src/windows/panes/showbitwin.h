#pragma once

#include "ui/commands.h"

#include <QMainWindow>
#include <QPixmap>

class Picture;
class QScrollArea;

// A picture that came with the program: schemes of spectrometers and of models. A left click or "+" shows it twice as
// large, a right click or "-" half as large.
class TShowBitWin : public QMainWindow {
public:
    TShowBitWin(Host host, const std::string& title, const QPixmap& picture);
    void ZoomIn() { SetZoom(2 * zoom); }
    void ZoomOut() { SetZoom(zoom / 2); }
    double GetZoom() const { return zoom; }

private:
    void SetZoom(double value);
    void CmPrint();
    bool eventFilter(QObject*, QEvent*) override;

    User& user;
    const QSize size;    // of the picture
    Picture* page;
    QScrollArea* view;
    double zoom = 1;
};

// Opens the window; false after a message when there is no such picture.
bool ShowPicture(Host host, const std::string& title, int number);

void BindPictureCommands(Host host);    // "View of spectrometers"
