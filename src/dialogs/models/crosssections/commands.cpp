#include "dialogs/models/crosssections/commands.h"

#include "dialogs/models/crosssections/csdlg.h"
#include "dialogs/models/crosssections/csfiledlg.h"
#include "platform/options.h"
#include "ui/openonce.h"

void BindCrossSectionCommands(Host host)
{
    host.commands.On(18854, OpenOnce<TCSDlg>(host));
    const auto manageFile = [=] { TCSfileDlg(host).exec(); };
    host.commands.On(18858, manageFile, [] { return Options().CrossSection_FitFile == 1; });
    host.commands.On(5700, manageFile);    // from the preferences, which have not stored that choice yet
}
