#include "analysis/scans/batchfiledlg.h"

#include "analysis/scans/opttargetdlg.h"
#include "analysis/scans/resultfile.h"
#include "beamline/setuprevision.h"
#include "nucdata/reglage.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "windows/followsetup.h"

TBatchFileDlg::TBatchFileDlg(Host host, std::function<BatchSettings&()> get, std::function<void()> name)
    : Dialog(host, "Rate & transmission calculation :  batch mode"), getSettings(std::move(get)), nameFile(std::move(name)),
      document(DocumentNumber())
{
    BatchSettings& settings = getSettings();
    Store([this] { getSettings(); });    // of the present set-up, before the cells go there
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
    nameFile();
    TakeCorners();

    for (int i : {0, 1}) On(FirstCorner + i, [=, this] { PickCorner(corners[i]); });
    On(TargetOptions, [this] { TOptTargetDlg(Here()).exec(); });
    On(Browse, [this] {
        if (BrowseResultFile(user, "Result file (*.txt)|*.txt|", Paths().batchFile)) fileChosen = true;
        ShowRectangle();
    });
    Store([this, &settings] {
        settings.Z1 = corners[0].GetZ(), settings.N1 = corners[0].GetN();
        settings.Z2 = corners[1].GetZ(), settings.N2 = corners[1].GetN();
        if (!fileChosen) nameFile();
    });
    FollowSetup(this, [this] {
        if (std::exchange(document, DocumentNumber()) != DocumentNumber()) {
            fileChosen = false;
            nameFile();
        }
        TakeCorners();
    });
}

// Only new ones: the user's own stay as long as they are those of the reaction.
void TBatchFileDlg::TakeCorners()
{
    const BatchSettings& settings = getSettings();
    const FragmentRect now(settings.Z1, settings.N1, settings.Z2, settings.N2);
    if (std::exchange(proposed, now) != now) {
        corners[0].Set(now.z0, now.n0);
        corners[1].Set(now.z1, now.n1);
    }
    ShowRectangle();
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
