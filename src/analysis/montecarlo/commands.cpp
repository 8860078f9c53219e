#include "analysis/montecarlo/commands.h"

#include "analysis/montecarlo/montecarlodlg.h"
#include "montecarlo/run/dialogopen.h"

void BindMonteCarloCommands(Host host)
{
    constexpr int AtTarget = 41301, AtStripper = 41302, AtLastBlock = 41800;
    host.commands.On(AtStripper, AtLastBlock, [host](int id) { (new TCN_MC_Dlg(host, id - AtTarget))->Stay(); },
                     [](int) { return !MonteCarloDialogOpen(); });
}
