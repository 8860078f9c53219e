#pragma once

#include "plots/pane/layout.h"
#include "ui/picture.h"

#include <QPixmap>
#include <functional>

class QRubberBand;

// The sheet of a plot window. It keeps the painted plot as a pixmap and draws readout, rubber band and an unfinished
// gate over it, so a mouse move paints no data.
//
// Left button: zoom into a rectangle, shift the colour levels at their arrows. Right button: back to the home view.
class PlotCanvas : public Picture {
public:
    explicit PlotCanvas(Plot& plot);

    void Paint(QPainter& painter, QRectF area) const override;    // for files and paper
    void Redraw();                                                // after a change of the plot
    const PlotLayout& GetLayout();                                // of what is on the screen
    std::vector<TextBox> GetReadout();                            // at the cursor

    void SetTextUnit(int unit);
    int GetTextUnit() const { return look.textUnit; }
    void BeginGate();    // in the first pane: left clicks add corners, a right click closes it
    void EndGate();
    void NoteActivation() { countdown = 4; }    // the click that brings the window up starts no zoom

    std::string caption;                         // for the foot of the sheet
    std::function<bool()> takeClick;             // sees left clicks first; true: it was used
    std::function<void()> zoomed, unzoom;
    std::function<void(int pane)> openPane;      // its button was pressed
    std::function<void(int pane, int peak)> peakDoubleClicked;
    std::function<void()> laidOut;               // anew: who has put a widget on the sheet can move it
    bool locked = false;                         // while a run goes on the mouse changes nothing

private:
    bool event(QEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;

    void PressLeft(QPointF at);
    void MoveCursor(QPointF to);
    int FindPane(QPointF at);    // -1: in no frame
    PlotLook GetLook(Medium medium) const;

    Plot& plot;
    PlotLook look;
    QPixmap painted;    // null: out of date
    PlotLayout places;
    QRubberBand* band;
    QPointF cursorAt{-1, -1}, dragStart, dragEnd;
    QRect readoutPlace;
    int draggedPane = -1, countdown = 1;
};
