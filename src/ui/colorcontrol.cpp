#include "ui/colorcontrol.h"

#include "ui/picture.h"

#include <QColorDialog>
#include <QPainter>

void TColorControl::SetColor(Colour value)
{
    colour = value;
    update();
}

bool TColorControl::ChooseColor()
{
    const QColor chosen = QColorDialog::getColor(ToColor(colour), window());
    if (!chosen.isValid()) return false;
    SetColor({chosen.red(), chosen.green(), chosen.blue()});
    return true;
}

QSize TColorControl::sizeHint() const
{
    return {fontMetrics().horizontalAdvance("change") + 40, fontMetrics().height() + 12};
}

void TColorControl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QColor ground = ToColor(colour);
    painter.setPen(hasFocus() ? palette().color(QPalette::Highlight) : palette().color(QPalette::Mid));
    painter.setBrush(ground);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    // Black or white, whichever stands out.
    painter.setPen(qGray(ground.rgb()) > 128 ? Qt::black : Qt::white);
    painter.drawText(rect(), Qt::AlignCenter, "change");
}
