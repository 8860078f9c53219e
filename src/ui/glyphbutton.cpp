/*
 * Paints a button by hand: a rounded face, an icon square at the left and the wrapped text in what
 * is left. paintEvent() derives the colours and the shift of a pressed button from the present
 * state, so SetIcon() just stores the name and asks for a repaint.
 */
#include "ui/glyphbutton.h"

#include "ui/icons.h"

#include <QtWidgets>

// The icon's name is kept as a pointer, not copied, so it must outlive the button, as a literal
// does.
TMyGlyphButton::TMyGlyphButton(QWidget* parent, const QString& text, const char* icon, QColor face)
    : QAbstractButton(parent), icon(icon), face(face), disabledFace(face)
{
    setText(text);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    // Has Qt repaint when the mouse enters or leaves, which the blue text relies on.
    setAttribute(Qt::WA_Hover);
}

void TMyGlyphButton::SetIcon(const char* name)
{
    icon = name;
    update();
}

QSize TMyGlyphButton::sizeHint() const
{
    const QFontMetrics metrics(font());
    const int height = metrics.height() + 8;
    return {height + metrics.horizontalAdvance(text()) + 8, height};
}

void TMyGlyphButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const bool hot = isEnabled() && (underMouse() || hasFocus());
    const QRectF shape = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    const QColor ground = isEnabled() ? (isDown() ? face.darker(115) : face) : disabledFace;
    const QColor ink = !isEnabled() ? QColor(110, 110, 110) : hot ? QColor(0, 0, 255) : QColor(Qt::black);
    painter.setPen(QPen(hot ? ink : ground.darker(150), 1));
    painter.setBrush(ground);
    painter.drawRoundedRect(shape, 3, 3);

    const double shift = isDown() ? 1 : 0;
    QRectF room = shape.adjusted(2 + shift, 1 + shift, -2 + shift, -1 + shift);
    if (icon && *icon) {
        const double side = std::min(room.height(), fontMetrics().height() * 1.4);
        DrawIcon(painter, QRectF(room.left(), room.center().y() - side / 2, side, side), icon, ink, !isEnabled());
        room.setLeft(room.left() + side + 2);
    }
    // A name that wraps into more lines than there is room for is cut at its end.
    painter.setPen(ink);
    QString shown = text();
    const auto fits = [&] {
        const QRect needed = fontMetrics().boundingRect(room.toRect(), Qt::AlignCenter | Qt::TextWordWrap, shown);
        return needed.height() <= room.height() && needed.width() <= room.width();
    };
    // The whole text is tried first, then one character less in each round with "…" behind it. At
    // least one character stays, even where that does not fit.
    for (int length = static_cast<int>(shown.size()) - 1; length > 0 && !fits(); --length)
        shown = text().left(length).trimmed() + "…";
    painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap, shown);
}
