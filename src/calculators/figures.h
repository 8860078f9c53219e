#pragma once

#include "ui/dialog.h"

// What the calculators share.

// Gives the label room for so many digits, so that the dialog stands still while results come and go.
enum class WhenHidden { KeepPlace, CloseUp };
QLabel* Figure(QLabel* label, int digits = 9, WhenHidden hidden = WhenHidden::KeepPlace);
// With all the decimals of the format; a blank for NoValue.
void ShowFigure(Dialog& dialog, int id, const char* format, double value);

// What went wrong, if anything, as a message. True when nothing did.
bool TellProblem(User& user, const std::string& problem);

// The command opens a modeless dialog.
template <class D> void BindCalculator(Host host, int command)
{
    host.commands.On(command, [host] { (new D(host))->Stay(); });
}
