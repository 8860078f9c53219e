#include "ui/icons.h"

#include <QtWidgets>

QIcon Icon(const char*) { return {}; }
QStringList IconNames() { return {}; }
