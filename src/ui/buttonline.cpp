#include "ui/buttonline.h"

#include <QtWidgets>

void AddButtonLine(Dialog& dialog, const QList<Cell>& left, const QList<Cell>& right)
{
    auto* const page = static_cast<QBoxLayout*>(dialog.layout());
    auto* const line = static_cast<QBoxLayout*>(Beside(left));
    line->setSpacing(6);
    auto* const ending = new QHBoxLayout;
    ending->setSpacing(6);
    for (const Cell& cell : right) cell.inner ? ending->addLayout(cell.inner) : ending->addWidget(cell.widget);
    line->addLayout(ending);
    page->addLayout(line);
    // Where letters are large for the screen they don't all fit beside each other.
    const QMargins margins = page->contentsMargins();
    if (line->sizeHint().width() + margins.left() + margins.right() + 8 <= dialog.screen()->availableSize().width()) return;
    line->removeItem(ending);
    ending->insertStretch(0, 1);
    page->addLayout(ending);
}
