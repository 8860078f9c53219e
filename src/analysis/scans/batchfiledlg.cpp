#include "analysis/scans/batchfiledlg.h"

#include "analysis/scans/opttargetdlg.h"
#include "analysis/scans/resultfile.h"
#include "nucdata/reglage.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"

TBatchFileDlg::TBatchFileDlg(Host host, BatchSettings& settings)
    : Dialog(host, "Rate & transmission calculation :  batch mode"),
      corners{{settings.Z1, settings.N1}, {settings.Z2, settings.N2}}
{
    Arrange({{Group("Rectangle of nuclei",
                    {{"First corner", Button(FirstCorner, ""), "Zmin", Label(ZMin), "Nmin", Label(NMin)},
                     {"Second corner", Button(SecondCorner, ""), "Zmax", Label(ZMax), "Nmax", Label(NMax)}})},
             {Group("For each nucleus",
                    {{SettingBox(OptimumTarget, "calculate an optimum target thickness", settings.optimumTarget),
                      Button(TargetOptions, "Target optimization option", "target")},
                     {SettingBox(ChargeSearch, "calculate a charge state combination\n for the maximum rate",
                                 settings.chargeSearch)},
                     {CheckBox(WedgeAngle, "calculate a wedge angle")},
                     {SettingBox(Tune, "tune the spectrometer", settings.tune)},
                     {SettingBox(Transmit, "calculate transmission and rate", settings.transmit)}})},
             {Group("Output file", {{Beside({Button(Browse, "Browse", "open"), Label(FileName)})}})}});
    SetText(Ok, "Calculate");
    Enable(WedgeAngle, false);
    ShowRectangle();

    for (int i : {0, 1}) On(FirstCorner + i, [=, this] { PickCorner(corners[i]); });
    On(TargetOptions, [this] { TOptTargetDlg(Here()).exec(); });
    On(Browse, [this] {
        if (BrowseResultFile(user, "Result file (*.txt)|*.txt|", Paths().batchFile)) ShowRectangle();
    });
    Store([this, &settings] {
        settings.Z1 = corners[0].GetZ(), settings.N1 = corners[0].GetN();
        settings.Z2 = corners[1].GetZ(), settings.N2 = corners[1].GetN();
    });
}

void TBatchFileDlg::ShowRectangle()
{
    const FragmentRect area(corners[0].GetZ(), corners[0].GetN(), corners[1].GetZ(), corners[1].GetN());
    for (int i : {0, 1}) SetText(FirstCorner + i, corners[i].GetName());
    int id = ZMin;
    for (const int limit : {area.GetZMin(), area.GetNMin(), area.GetZMax(), area.GetNMax()})
        SetText(id++, std::to_string(limit));
    SetText(FileName, ExtractFileName(Paths().batchFile, true));
}

void TBatchFileDlg::PickCorner(Celement& corner)
{
    hide();
    CurrentNucleus().SetBare(corner);
    commands.Run(ChooseNucleus);
    corner = CurrentNucleus();
    ShowRectangle();
    show();
    activateWindow();
}
