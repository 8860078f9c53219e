/*
 * Opens the four dialogs of these menu entries. The two evaporation commands first overwrite the
 * current nucleus with the setting fragment, because their dialogs are built for CurrentNucleus().
 */
#include "dialogs/models/mechanism/commands.h"

#include "dialogs/models/evaporation/apfdlg.h"
#include "dialogs/models/evaporation/apfexdlg.h"
#include "dialogs/models/evaporation/fissionbarrierdlg.h"
#include "dialogs/models/mechanism/mechanismdlg.h"

// Picks the full evaporation dialog; the other mechanisms get the variant with evaporation only.
static bool MakesPrefragments()
{
    return Options().mechanism == Mechanism::Fragmentation || Mechanism::IsAbrasionFission(Options().mechanism);
}

void BindMechanismCommands(Host host)
{
    host.commands.On(18820, [=] { TMechanismDlg(host).exec(); });
    host.commands.On(18021, [=] {
        CurrentNucleus() = SettingFragment();
        const auto variant = MakesPrefragments() ? TApfDlg::Full : TApfDlg::EvaporationOnly;
        TApfDlg(host, CurrentNucleus(), variant, ChartButton::InPlace).exec();
    });
    host.commands.On(19976, [=] {
        CurrentNucleus() = SettingFragment();
        TApfExDlg(host, CurrentNucleus(), ChartButton::InPlace).exec();
    }, MakesPrefragments);
    host.commands.On(18022, [=] { EditFissionBarrier(host); });
}
