#pragma once

#include <QIcon>

// The program's icons by name ("open", "save", "dipole" ...). They are drawn, not stored: sharp at any size and
// in the text colour of the theme, so they can be read on light and dark ground. An unknown name gives no icon.
QIcon Icon(const char* name);
QStringList IconNames();

// The same on a ground of any colour, with the colour of the text that stands there.
void DrawIcon(QPainter& painter, QRectF place, const char* name, QColor text, bool grey = false);
