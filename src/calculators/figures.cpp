#include "calculators/figures.h"

#include "platform/novalue.h"
#include "platform/text.h"
#include "ui/windowtools.h"

#include <QtWidgets>

QLabel* Figure(QLabel* label, int digits, WhenHidden hidden)
{
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setMinimumWidth(digits * label->fontMetrics().horizontalAdvance('0'));
    if (hidden == WhenHidden::KeepPlace) KeepPlaceWhenHidden(label);
    return label;
}

void ShowFigure(Dialog& dialog, int id, const char* format, double value)
{
    dialog.SetText(id, HasValue(FiniteOrNoValue(value)) ? ValueText(format, value) : " ");
}

bool TellProblem(User& user, const std::string& problem)
{
    if (!problem.empty()) user.Show(Box::Error, Trim(problem), "Error!");
    return problem.empty();
}
