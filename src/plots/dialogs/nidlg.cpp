#include "plots/dialogs/nidlg.h"

#include "nucdata/reglage.h"

#include <QtWidgets>

T_NI_Dlg::T_NI_Dlg(Host host, int& showMode, int& isotopes) : Dialog(host, "Excitation functions plot (fission)")
{
    std::vector<std::string> counts{"All"};
    while (counts.size() < 20) counts.push_back(std::to_string(counts.size()));
    Arrange(
        {{Beside({"Setting fragment", Label(Fragment)})},
         {Group("Show", Choice(FinalResults,
                               {"only final results",
                                "plus intemediate results without odd-even "
                                "corrections and neutrons evaporation"},
                               showMode))},
         {Group("Number of Isotopes", {{Radio(AllIsotopes, "all isotopes of given element")},
                                       {Beside({Radio(UsersNumber, "user's number"), ComboBox(Count, counts)})}})}});
    SetText(Ok, "Ok");
    SetText(Fragment, SettingFragment().GetName());
    Check(isotopes == 0 ? AllIsotopes : UsersNumber);
    Choose(Count, std::clamp(isotopes, 0, 19));
    UpdateChoices();
    for (int id : {FinalResults, Intermediate, AllIsotopes, UsersNumber}) On(id, &T_NI_Dlg::UpdateChoices);
    Store([this, &isotopes] { isotopes = Chosen(Count); });
}

void T_NI_Dlg::UpdateChoices()
{
    const bool final = IsChecked(FinalResults);
    if (!final) {
        Check(UsersNumber);
        Choose(Count, 1);
    }
    if (IsChecked(AllIsotopes)) Choose(Count, 0);
    for (int id : {AllIsotopes, UsersNumber}) Enable(id, final);
    Enable(Count, final && IsChecked(UsersNumber));
}
