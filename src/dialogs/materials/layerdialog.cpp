#include "dialogs/materials/layerdialog.h"

#include "nucdata/target.h"

#include <QtWidgets>

LayerDialog::LayerDialog(Host host, const std::string& title, Ctarget& layer) : Dialog(host, title), layer(layer) {}

QWidget* LayerDialog::DefectGroup(const char* title, const char* format)
{
    QWidget* group = Group(title, {{Radio(DefectInPercent, "%"), Beside({Edit(PercentDefect, "0-9.", 12)})},
                                   {Radio(DefectInMicron, "micron"), Beside({Edit(MicronDefect, "0-9.", 12)})}});
    defectFormat = format;
    for (int unit : {DefectInPercent, DefectInMicron})
        On(unit, [=, this] {
            layer.SetDefectInMicrons(unit == DefectInMicron);
            ShowDefectUnit();
        });
    for (int cell : {PercentDefect, MicronDefect})
        On(cell, [=, this] {
            layer.SetDefect(Number(cell), cell == MicronDefect);
            ShowDefect(cell);
        });
    Require([this] { return this->layer.IsDefectPossible(); });
    ShowDefectUnit();
    return group;
}

void LayerDialog::ShowDefectUnit()
{
    const bool inMicron = layer.IsDefectInMicrons();
    Check(inMicron ? DefectInMicron : DefectInPercent);
    SetReadOnly(MicronDefect, !inMicron);
    SetReadOnly(PercentDefect, inMicron);
    ShowDefect();
}

void LayerDialog::ShowDefect(int exceptCell)
{
    if (!defectFormat) return;
    const bool inMicron = layer.IsDefectInMicrons();
    const int typed = inMicron ? MicronDefect : PercentDefect, derived = inMicron ? PercentDefect : MicronDefect;
    if (typed != exceptCell) SetNumber(typed, defectFormat, layer.GetDefect());
    if (layer.IsDefectPossible()) SetNumber(derived, defectFormat, layer.GetLimit(!inMicron));
    else SetText(derived, "");
}
