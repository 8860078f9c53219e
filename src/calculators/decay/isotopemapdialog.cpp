#include "calculators/decay/isotopemapdialog.h"

#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/decay/mapedits.h"
#include "nucdata/tables/isotopemap.h"

IsotopeMapDialog::IsotopeMapDialog(Host host, const std::string& title)
    : TCNSDlg(host, CurrentNucleus(), title, ChartButton::InPlace, Derived())
{}

std::vector<std::string> IsotopeMapDialog::GetModeNames() { return {DecayModeNames, std::end(DecayModeNames)}; }

QWidget* IsotopeMapDialog::ModeBox(const QList<Row>& more)
{
    Button(ChangeMode, "Change");
    On(ChangeMode, &IsotopeMapDialog::CmChangeCode);
    const QList<Row> rows = {{Heading(Label(ElementTitle))},
                             {Beside({ComboBox(Mode, GetModeNames()), Control(ChangeMode)})}};
    return Group("Decay mode", rows + more);
}

void IsotopeMapDialog::OnNucleusValid()
{
    SetText(ElementTitle, std::string(ElementName(nucleus.GetZ())));
    Choose(Mode, std::max(GetNucleusState(), 0));
}

void IsotopeMapDialog::CmChangeCode()
{
    if (GetNucleusState() == -1) return void(TellProblem(user, "Check cells!"));
    if (TellProblem(user, SaveIsotopeCodes({nucleus}, Chosen(Mode)))) {
        MakeCurrent();
        commands.Run(RecentreChart);
        commands.Run(RedrawViews);
        activateWindow();
    }
    CheckNucleus();
}
