#include "calculators/decay/isotopbranchdlg.h"

#include "calculators/figures.h"
#include "nucdata/decay/branching.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

TIsotopBranchDlg::TIsotopBranchDlg(Host host) : IsotopeMapDialog(host, "Decay branching ratio")
{
    QLayout* buttons = Beside({Button(Save, "Save", "save"), Button(ZWallet, "Generate Z-wallet", "text")});
    Arrange({{NucleusBox(),
              Rows({{ModeBox()},
                    {Group("Branching",
                           {{Figure(Label(FirstName)), Edit(FirstShare, Positive, 50), Label(FirstUnit, "%")},
                            {Figure(Label(SecondName)), Edit(SecondShare, Positive, 50), Label(SecondUnit, "%")},
                            {buttons}})}})}},
            QDialogButtonBox::Ok);
    SetText(Ok, "Quit");
    Show(Status, false);
    for (int id : {SecondShare, SecondUnit}) KeepPlaceWhenHidden(Control(id));
    On(FirstShare, [this] { ReadShare(FirstShare, SecondShare); });
    On(SecondShare, [this] { ReadShare(SecondShare, FirstShare); });
    On(Save, &TIsotopBranchDlg::CmSave);
    On(ZWallet, &TIsotopBranchDlg::CmZWallet);
    ShowNucleus();
}

void TIsotopBranchDlg::OnNucleusValid()
{
    IsotopeMapDialog::OnNucleusValid();
    const BranchNames names = GetBranchNames(GetNucleusState());
    first_percent = names.second ? 100 * GetFirstBranch(nucleus) : 100;
    SetText(FirstName, names.first);
    SetText(SecondName, names.second ? names.second : "");
    SetNumber(FirstShare, "%.4f", first_percent);
    SetNumber(SecondShare, "%.4f", 100 - first_percent);
    SetReadOnly(FirstShare, !names.second);
    for (int id : {SecondName, SecondShare, SecondUnit}) Show(id, names.second != nullptr);
    Enable(Save, false);
}

void TIsotopBranchDlg::ReadShare(int typed, int other)
{
    const double share = std::clamp(Number(typed), 0., 100.);
    first_percent = typed == FirstShare ? share : 100 - share;
    SetNumber(other, "%.4f", 100 - share);
    Enable(Save, GetNucleusState() != -1);
}

void TIsotopBranchDlg::CmSave()
{
    if (TellProblem(user, SaveFirstBranch(nucleus, 0.01 * first_percent))) CheckNucleus();
}

void TIsotopBranchDlg::CmZWallet()
{
    ShowLines(Here(), "Decay Branching Ratio", MakeZWallet(nucleus.GetZ()));
}
