#include "plots/window/canvas.h"

#include "plots/pane/paintplot.h"

#include <QtWidgets>

PlotCanvas::PlotCanvas(Plot& plot) : plot(plot), band(new QRubberBand(QRubberBand::Rectangle, this))
{
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setCursor(Qt::CrossCursor);
    band->hide();
}

// ---------------------------------------------------------------- painting

PlotLook PlotCanvas::GetLook(Medium medium) const
{
    return {medium, look.textUnit, caption, look.drawingGate && medium == Medium::Screen};
}

void PlotCanvas::Paint(QPainter& painter, QRectF area) const { PaintPlot(painter, area, plot, GetLook(Medium::Paper)); }

void PlotCanvas::Redraw()
{
    painted = {};
    update();
}

const PlotLayout& PlotCanvas::GetLayout()
{
    const QSize pixels = size().expandedTo({1, 1}) * devicePixelRatioF();
    if (painted.size() == pixels) return places;
    painted = QPixmap(pixels);
    painted.setDevicePixelRatio(devicePixelRatioF());
    QPainter painter(&painted);
    places = PaintPlot(painter, rect(), plot, GetLook(Medium::Screen));
    painter.end();
    if (laidOut) laidOut();
    return places;
}

void PlotCanvas::SetTextUnit(int unit)
{
    look.textUnit = unit;
    Redraw();
}

std::vector<TextBox> PlotCanvas::GetReadout()
{
    const int pane = FindPane(cursorAt);
    if (pane < 0 || locked || Settings().plots.ident != 0) return {};
    return LayOutReadout(plot.panes[pane], places.panes[pane], cursorAt);
}

void PlotCanvas::paintEvent(QPaintEvent*)
{
    GetLayout();
    QPainter painter(this);
    painter.drawPixmap(0, 0, painted);
    painter.setRenderHint(QPainter::Antialiasing);
    if (look.drawingGate && !plot.panes.empty()) PaintGate(painter, plot.panes.front(), places.panes.front());
    for (const TextBox& box : GetReadout()) {
        PaintTextBox(painter, box, places.panes[FindPane(cursorAt)].smallFont);
        readoutPlace |= box.place.toAlignedRect().adjusted(-2, -2, 2, 2);
    }
}

void PlotCanvas::resizeEvent(QResizeEvent*) { Redraw(); }

// ---------------------------------------------------------------- gates

void PlotCanvas::BeginGate()
{
    plot.panes.front().gate.emplace();
    look.drawingGate = true;
    Redraw();
}

void PlotCanvas::EndGate()
{
    if (!std::exchange(look.drawingGate, false)) return;
    TMyPlot& pane = plot.panes.front();
    if (pane.gate && pane.gate->GetCount() == 0) pane.gate.reset();
    if (pane.gate) pane.gate->closed = true;
    pane.ComputeContourStats();
    plot.lines[2] = std::string(1, ' ');
    Redraw();
}

// ---------------------------------------------------------------- the mouse

int PlotCanvas::FindPane(QPointF at)
{
    const std::vector<PaneLayout>& panes = GetLayout().panes;
    int pane = static_cast<int>(panes.size()) - 1;
    while (pane >= 0 && !panes[pane].frame.contains(at)) --pane;
    return pane;
}

void PlotCanvas::PressLeft(QPointF at)
{
    const std::vector<PaneLayout>& panes = GetLayout().panes;
    if (look.drawingGate) {
        TMyPlot& pane = plot.panes.front();
        if (!pane.gate || panes.front().frame.isEmpty()) return;
        const auto [x, y] = panes.front().ToValues(pane.axes, at);
        pane.gate->AddPoint(x, y);
        return update();
    }
    if ((takeClick && takeClick()) || locked) return;
    for (int i = 0; i < std::ssize(panes); ++i) {
        if (panes[i].button.contains(at) && openPane) return openPane(i);
        if (const int steps = panes[i].raiseScale.contains(at) - panes[i].lowerScale.contains(at)) {
            plot.panes[i].FindColourScale()->Shift(steps);
            return Redraw();
        }
    }
    if (std::exchange(countdown, 1) > 1) return;
    draggedPane = FindPane(at);
    dragStart = dragEnd = at;
}

void PlotCanvas::mousePressEvent(QMouseEvent* event)
{
    if (draggedPane >= 0) return;
    if (event->button() == Qt::LeftButton) PressLeft(event->position());
    if (event->button() != Qt::RightButton || locked) return;
    if (look.drawingGate) EndGate();
    else if (unzoom) unzoom();
}

void PlotCanvas::MoveCursor(QPointF to)
{
    cursorAt = to;
    update(std::exchange(readoutPlace, {}));
    for (const TextBox& box : GetReadout()) update(box.place.toAlignedRect().adjusted(-2, -2, 2, 2));
}

void PlotCanvas::mouseMoveEvent(QMouseEvent* event)
{
    if (countdown > 1) --countdown;
    QPointF at = event->position();
    if (draggedPane >= 0) {
        const QRectF frame = GetLayout().panes[draggedPane].frame;
        dragEnd =
            at = {std::clamp(at.x(), frame.left(), frame.right()), std::clamp(at.y(), frame.top(), frame.bottom())};
        band->setGeometry(QRectF(dragStart, dragEnd).normalized().toRect());
        band->show();
    }
    MoveCursor(at);
}

void PlotCanvas::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || draggedPane < 0) return;
    const int pane = std::exchange(draggedPane, -1);
    band->hide();
    // A hand that trembles during a click asks for no zoom.
    const QPointF way = dragEnd - dragStart;
    if (std::min(std::abs(way.x()), std::abs(way.y())) < 3) return;
    const PaneLayout& layout = GetLayout().panes[pane];
    const cPoint from = layout.ToFractions(dragStart), to = layout.ToFractions(dragEnd);
    if (!plot.panes[pane].axes.Zoom(from.x, from.y, to.x, to.y)) return;
    if (zoomed) zoomed();
    Redraw();
}

void PlotCanvas::mouseDoubleClickEvent(QMouseEvent* event)
{
    const int pane = FindPane(event->position());
    const PeakMap* map = pane >= 0 ? plot.panes[pane].FindPeaks() : nullptr;
    if (map && event->button() == Qt::LeftButton && !look.drawingGate && !locked && peakDoubleClicked) {
        const auto [x, y] = places.panes[pane].ToValues(plot.panes[pane].axes, event->position());
        if (const int peak = map->FindPeak(x, y); peak >= 0) return peakDoubleClicked(pane, peak);
    }
    // Quick clicks on an arrow are clicks; a pane opens once.
    if (pane < 0 || !places.panes[pane].button.contains(event->position())) mousePressEvent(event);
}

// This can come while the window is being destroyed, so it leaves the plot alone.
void PlotCanvas::leaveEvent(QEvent*)
{
    cursorAt = {-1, -1};
    update(std::exchange(readoutPlace, {}));
}

bool PlotCanvas::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return Picture::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    QString hint;
    for (const PaneLayout& pane : GetLayout().panes) {
        if (pane.raiseScale.contains(help->pos())) hint = "Increase threshold";
        if (pane.lowerScale.contains(help->pos())) hint = "Decrease threshold";
        if (pane.button.contains(help->pos())) hint = "Open this plot in a window of its own";
    }
    QToolTip::showText(help->globalPos(), hint, this);
    return true;
}
