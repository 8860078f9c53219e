#include "analysis/chargestates/commands.h"

#include "analysis/chargestates/cn2chargedlg.h"
#include "dialogs/models/chargestates/showchstoptimdlg.h"
#include "transport/chargestates.h"
#include "windows/choosers/choosenucleus.h"

void BindChargeStateCommands(Host host)
{
    host.commands.On(29708, [host] {
        CurrentNucleus().Assign(SettingFragment());
        RunWithPicks(host.commands, [&] { return TCN2chargeDlg(host, CurrentNucleus()).exec(); });
    });
    ShowChargeStateStatistics = [host](const ChargeStateOptimization& statistics) {
        TShowChStOptimDlg(host, statistics).exec();
    };
    QObject::connect(&host.commands, &QObject::destroyed, [] { ShowChargeStateStatistics = {}; });
}
