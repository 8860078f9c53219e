#include "dialogs/models/secondary/commands.h"

#include "beamline/block.h"
#include "dialogs/models/secondary/secondarytargetdlg.h"
#include "dialogs/models/secondary/secreactdlg.h"
#include "dialogs/models/secondary/sectarstatdlg.h"
#include "ui/openonce.h"

void BindSecondaryCommands(Host host, std::function<int(bool)> prepareNuclei)
{
    host.commands.On(19003, OpenOnce<TSecReactDlg>(host));
    host.commands.On(19004, [=] { TSecondaryTargetDlg(host).exec(); });
    host.commands.On(18874, [=] {
        if (prepareNuclei(true) > 0) TSecTarStatDlg(host).exec();
    }, [] { return FindChargeChangingBlock(0) != nullptr; });
}
