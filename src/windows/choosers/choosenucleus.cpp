/*
 * Asks for a nucleus by dialog and, when the user wishes, by a pick on the chart, with
 * CurrentNucleus() carrying the choice from a closed dialog into the newly built one.
 */
#include "windows/choosers/choosenucleus.h"

#include "nucdata/reglage.h"
#include "platform/options.h"
#include "transport/chargestates.h"
#include "windows/choosers/cnsdlg.h"
#include "windows/panes/isotable.h"

static bool picked = false;    // by the last run of the command

bool PickNucleusOnChart(Commands& commands)
{
    // Cleared first: if nothing answers the command, the pick counts as cancelled.
    picked = false;
    commands.Run(PickOnChart);
    return picked;
}

void AnswerPickOnChart(TIsoTable& chart) { picked = chart.PickNucleus() == TIsoTable::Pick::Picked; }

bool ChooseNucleusCNSDialog(Host host, const std::string& title)
{
    for (;;) {
        const int result = TCNSDlg(host, CurrentNucleus(), title).exec();
        if (result != TCNSDlg::PickWanted) return result == QDialog::Accepted;
        if (!PickNucleusOnChart(host.commands)) return false;
    }
}

bool RunWithPicks(Commands& commands, const std::function<int()>& runDialog)
{
    for (;;) {
        const int result = runDialog();
        if (result != TCNSDlg::PickWanted) return result == QDialog::Accepted;
        // A cancelled pick only leads back to the dialog here, while ChooseNucleusCNSDialog() ends
        // with it.
        PickNucleusOnChart(commands);
        TakeChargesOfLine(CurrentNucleus());
    }
}

bool ChooseNucleusDialog(Host host, const std::string& title)
{
    return RunWithPicks(host.commands, [&] { return TCN2Dlg(host, CurrentNucleus(), title).exec(); });
}
