#include "plots/dialogs/peakdlgs.h"

#include <QtWidgets>

TSigmaDlg::TSigmaDlg(Host host, int& rings) : Dialog(host, "Ellipse width"), place(rings - 1)
{
    Arrange(Choice(OneSigma, {"1 sigma", "2 sigmas", "3 sigmas", "4 sigmas"}, place));
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
    Store([this, &rings] { rings = place + 1; });
}

TGammaPlotDlg::TGammaPlotDlg(Host host, PeakValue& which) : Dialog(host, "Fragment/Isomer")
{
    Arrange(Choice(Fragments, {"Fragments", "Fragments in coincidence with Isomeric Gamma",
                               "Fragments  in coincidence with Any Gamma"}, which));
    SetText(Ok, "Ok");
    SetText(Cancel, "Quit");
}

TEditPeakDlg::TEditPeakDlg(Host host, MapPeak& peak) : Dialog(host, "Edit 2d-peak characteristics")
{
    Arrange({{"Peak number", Label(PeakNumber)},
             TextRow(Name, "Name", peak.label, 39),
             {SettingBox(Available, "Available", peak.enabled)}});
    SetText(Ok, "Ok");
    SetText(PeakNumber, peak.name);
    // Commas separate the fields of the peak list.
    static_cast<QLineEdit*>(Control(Name))
        ->setValidator(new QRegularExpressionValidator(QRegularExpression("[^,]*"), this));
}
