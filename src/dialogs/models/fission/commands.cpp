/*
 * Registers handlers that copy the host, since they run after the function has returned; the
 * abrasion-fission one also tests the present mechanism.
 */
#include "dialogs/models/fission/commands.h"

#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fission/mechanismcoulombfissiondlg.h"
#include "windows/panes/showsetup.h"

void BindFissionCommands(Host host)
{
    host.commands.On(19035, [=] { ShowEMExcitation(host); });
    host.commands.On(TShowSetup::AbrasionFissionDialog, [=] { TAbrasionFissionDlg(host).exec(); },
                     [] { return Mechanism::IsAbrasionFission(Options().mechanism); });
}
