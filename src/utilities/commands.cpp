#include "utilities/commands.h"

#include "utilities/calc.h"

void BindUtilities(Host host)
{
    Commands& commands = host.commands;
    commands.On(93, [=] { (new TCalc(host))->Stay(); });
}
