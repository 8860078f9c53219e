#include "analysis/matter/ionmaterialdlg.h"

#include "dialogs/materials/thicknessdlg.h"
#include "windows/choosers/cnsdlg.h"

#include <QtWidgets>

IonMaterialDlg::IonMaterialDlg(Host host, const std::string& title, Celement& ion, Compound& material)
    : Dialog(host, title)
{
    Button(Ion, "Projectile", "atom");
    Button(Material, "Material", "material");
    Label(IonName);
    Label(MaterialName);
    const auto showChoice = [this, &ion, &material] {
        SetText(IonName, ion.GetName());
        SetText(MaterialName, material.GetTitle(-1));
    };
    showChoice();
    On(Ion, [=, this, &ion] {
        TCNSDlg(Here(), ion, "Projectile", ChartButton::None).exec();
        showChoice();
    });
    On(Material, [=, this, &material] {
        TThicknessDlg(Here(), material, "Material", TThicknessDlg::MaterialOnly).exec();
        showChoice();
    });
}

TAngStrPlotDlg::TAngStrPlotDlg(Host host, Celement& ion, Compound& material)
    : IonMaterialDlg(host, "Angular Straggling Plot", ion, material)
{
    Arrange(ChoiceRows());
}

TURangePlotDlg::TURangePlotDlg(Host host, Celement& ion, Compound& material)
    : IonMaterialDlg(host, "Range and Energy Loss Plots", ion, material)
{
    Arrange(ChoiceRows() << Row{Group("Units", {{Radio(Micron, "micron"), Radio(MgCm2, "mg/cm2")}})});
    Check(MgCm2);
    Store([this, &material] {
        material.SetThickness(10, IsChecked(Micron) ? ThicknessUnit::Micron : ThicknessUnit::MgCm2);
    });
}
