#include "utilities/commands.h"

#include "utilities/calc.h"
#include "utilities/unitsdlg.h"

void BindUtilities(Host host)
{
    Commands& commands = host.commands;
    commands.On(93, [=] { (new TCalc(host))->Stay(); });
    commands.On(21479, [=] { (new TUnitsDlg(host))->Stay(); });
}
