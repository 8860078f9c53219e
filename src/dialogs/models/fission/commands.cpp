#include "dialogs/models/fission/commands.h"

#include "dialogs/models/fission/abrasionfissiondlg.h"
#include "dialogs/models/fission/fissionpropertiesdlg.h"
#include "dialogs/models/fission/mechanismcoulombfissiondlg.h"
#include "dialogs/models/fissiondialogs.h"
#include "windows/panes/showsetup.h"

template <class D> static bool Edit(Host host) { return D(host).exec() == QDialog::Accepted; }

void BindFissionCommands(Host host)
{
    FissionSettingsDialogs() = {Edit<TMechanismCoulombFissionDlg>, Edit<TAbrasionFissionDlg>,
                                Edit<TFissionPropertiesDlg>};
    host.commands.On(19035, [=] { ShowEMExcitation(host); });
    host.commands.On(TShowSetup::AbrasionFissionDialog, [=] { Edit<TAbrasionFissionDlg>(host); },
                     [] { return Mechanism::IsAbrasionFission(Options().mechanism); });
}
