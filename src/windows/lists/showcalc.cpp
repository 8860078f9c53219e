#include "windows/lists/showcalc.h"

#include "nucdata/decay/isomer.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "platform/text.h"
#include "platform/user.h"
#include "windows/lists/isotopereport.h"
#include "windows/webpages.h"

#include <QPushButton>

std::function<void(Host, const Creglage&)>& TransmissionStatistics()
{
    static std::function<void(Host, const Creglage&)> open;
    return open;
}

TShowCalc::TShowCalc(Host host, const Celement& nucleus, Mode mode)
    : TListShowWindow(host, "statistics:  " + Trim(nucleus.GetName()), Markers::One)
{
    const bool withRates = mode == AfterCalculation;
    IsotopeReport report(nucleus, withRates ? IsotopeReport::Contents::WithRates : IsotopeReport::Contents::Tables);
    for (const std::string& row : report.MakeRows()) AddLine(row);
    AddButtons(nucleus, withRates ? &report.GetFirst() : nullptr);
    UpdateMetrics();
}

// A button for a command of the main window that works on the current nucleus.
void TShowCalc::AddCommand(int id, const char* text, const Celement& nucleus, int command)
{
    AddButton(id, text, [=, this] {
        CurrentNucleus().SetBare(nucleus);
        commands.Run(command);
        // A modal dialog belonged to the main window; a modeless one shall stay in front.
        if (id != DecayAnalysis && id != BranchingRatio) activateWindow();
    });
    Button(id)->setEnabled(commands.IsAllowed(command));
}

void TShowCalc::AddButtons(const Celement& nucleus, const Creglage* analysed)
{
    if (analysed) {
        AddButton(TransmissionAnalysis, "Transm.Analysis", [this, setting = *analysed] {
            TransmissionStatistics()({this, user, commands}, setting);
        });
        Button(TransmissionAnalysis)->setEnabled(bool(TransmissionStatistics()));
    }
    AddButton(Print, "Print", [this] { CmPrint(); });
    AddCommand(Databases, "KOVA++ database", nucleus, 18909);
    AddCommand(DecayAnalysis, "Decay analysis", nucleus, 19019);
    AddCommand(BranchingRatio, "Branching Ratio", nucleus, 29915);

    const auto addPage = [&](int id, const std::string& text, void (*open)(User&, const Celement&)) {
        AddButton(id, text, [=, this] { open(user, nucleus); });
    };
    addPage(ElementData, "Z-wallet   NNDC", OpenElementDataPageZ);
    addPage(NuclideData, "A , Z     NNDC", OpenNuclideDataPageZN);
    addPage(NuclideInfo, "A , Z   JAEA-10", OpenNuclideInfoPageZN);
    addPage(NuclideTable, "A , Z   TOrI (Se)", OpenNuclideTablePageZA);
    addPage(Chemistry, "Chemistry - " + Trim(nucleus.GetSymbol()), OpenChemistryPage);
    AddButton(FileSave, "File Save", [this] { CmFileSave(); });

    if (const int place = FindInNuclideList(nucleus); place >= 0)
        AddButton(IsomerPicture, "Isomer (GANIL)", [=, this] {
            const std::string name = LowerCase(Trim(nucleus.GetName()));
            OpenSite(user, "HomePage", Format("Vardel/chart/chart%d/%s.gif", IsomerFlags()[place].number, name.c_str()));
        });
    if (FindIsomerRecord(nucleus) > 0) AddCommand(IsomerDatabase, "Isomer (KOVA)", nucleus, 29910);
    if (GetDiscoveryCode(nucleus) >= 1) AddCommand(Discovery, "Discovery", nucleus, 19061);
}
