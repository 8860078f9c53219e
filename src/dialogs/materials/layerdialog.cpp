#include "dialogs/materials/layerdialog.h"

#include "nucdata/target.h"

#include <QtWidgets>

LayerDialog::LayerDialog(Host host, const std::string& title, Ctarget& layer)
    : Dialog(host, title), layer(layer), givenDefect(layer.GetDefect())
{
}

QWidget* LayerDialog::DefectGroup(const char* title, const char* format)
{
    QWidget* group = Group(title, {{Radio(DefectInPercent, "%"), Beside({Edit(PercentDefect, "0-9.", 12)})},
                                   {Radio(DefectInMicron, "micron"), Beside({Edit(MicronDefect, "0-9.", 12)})}});
    defectFormat = format;
    for (int unit : {DefectInPercent, DefectInMicron})
        On(unit, [=, this] {
            layer.SetDefectInMicrons(unit == DefectInMicron);
            TakeDefect();
            ShowDefectUnit();
        });
    for (int cell : {PercentDefect, MicronDefect})
        On(cell, [=, this] {
            givenDefect = Number(cell);
            FollowThickness();
        });
    Require([this] { return IsDefectPossible(); });
    ShowDefectUnit();
    return group;
}

int LayerDialog::GetDefectCell(bool typed) const
{
    return layer.IsDefectInMicrons() == typed ? MicronDefect : PercentDefect;
}

void LayerDialog::ShowDefectUnit()
{
    Check(layer.IsDefectInMicrons() ? DefectInMicron : DefectInPercent);
    for (bool typed : {true, false}) SetReadOnly(GetDefectCell(typed), !typed);
    SetNumber(GetDefectCell(true), defectFormat, givenDefect);
    FollowThickness();
}

// No layer is more uneven than thick. One without a thickness keeps its defect for later.
bool LayerDialog::IsDefectPossible() const
{
    const double thickness_um = std::abs(layer.GetThicknessInUnit(ThicknessUnit::Micron));
    return layer.IsDefectInMicrons() ? thickness_um == 0 || givenDefect <= thickness_um : givenDefect <= 100;
}

void LayerDialog::FollowThickness()
{
    layer.SetDefect(givenDefect, layer.IsDefectInMicrons());
    if (!defectFormat) return;
    if (IsDefectPossible())
        SetNumber(GetDefectCell(false), defectFormat, layer.GetDefectValue(!layer.IsDefectInMicrons()));
    else
        SetText(GetDefectCell(false), "");
}

void LayerDialog::TakeDefect() { givenDefect = layer.GetDefect(); }
