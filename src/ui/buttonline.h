#pragma once

#include "ui/dialog.h"

// For a dialog that was arranged without the standard buttons: its own stand where those do, in the lower right corner
// and in reach when the rows scroll. What leads elsewhere stands to the left in the same line.
void AddButtonLine(Dialog& dialog, const QList<Cell>& left, const QList<Cell>& right);
