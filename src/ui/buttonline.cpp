#include "ui/buttonline.h"

#include <QtWidgets>

static void AddTo(QBoxLayout& line, const QList<Cell>& cells)
{
    for (const Cell& cell : cells) cell.inner ? line.addLayout(cell.inner) : line.addWidget(cell.widget);
}

void AddButtonLine(Dialog& dialog, const QList<Cell>& left, const QList<Cell>& right)
{
    auto* const page = static_cast<QBoxLayout*>(dialog.layout());
    auto* line = static_cast<QBoxLayout*>(Beside(left));
    page->addLayout(line);
    line->setSpacing(6);
    // Where letters are large for the screen they don't all fit beside each other.
    auto* const ending = new QHBoxLayout;
    ending->setSpacing(6);
    AddTo(*ending, right);
    const QMargins margins = page->contentsMargins();
    const int room = dialog.screen()->availableSize().width() - margins.left() - margins.right() - 8;
    if (line->sizeHint().width() + ending->sizeHint().width() + 6 <= room) return line->addLayout(ending);
    ending->insertStretch(0, 1);
    page->addLayout(ending);
}
