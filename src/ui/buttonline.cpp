#include "ui/buttonline.h"

#include <QtWidgets>

void AddButtonLine(Dialog& dialog, const QList<Cell>& left, const QList<Cell>& right)
{
    auto* line = static_cast<QBoxLayout*>(Beside(left));
    line->setSpacing(6);
    for (const Cell& cell : right) cell.inner ? line->addLayout(cell.inner) : line->addWidget(cell.widget);
    static_cast<QBoxLayout*>(dialog.layout())->addLayout(line);
}
