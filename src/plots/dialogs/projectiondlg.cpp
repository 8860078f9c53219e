#include "plots/dialogs/projectiondlg.h"

TProjectionDlg::TProjectionDlg(Host host, Projection& which, bool hasGate) : Dialog(host, "Proection")
{
    const QList<Row> axes =
        Choice(WindowX, {"X (horizontal)", "Y (vertical)", "X (horizontal)", "Y (vertical)"}, which);
    Arrange({{Group("Window projection", axes.first(2)), Group("Contour projection", axes.last(2))}});
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    for (int id : {ContourX, ContourY}) Enable(id, hasGate);
}
