#include "analysis/montecarlo/gatedlg.h"

#include "montecarlo/quantities.h"

#include <QtWidgets>

TGateDlg::TGateDlg(Host host, o_gate& gate)
    : Dialog(host, "Gate for Monte Carlo calclulation transmission"),
      chooser(*this, 0, [this](int id, QWidget* control) { Add(id, control); }, [this] { UpdateControls(); })
{
    gate.Validate(true);
    Arrange(
        {{Group("Status (Condition)", {{InLine(Choice(Absent, {"absent", "\" AND \"", "\" NOT \""}, gate.logic))}})},
         {chooser.MakeBox("Coordinate")},
         {Group("Gate", {{Beside({"v1 = ", Edit(First), "v2 =", Edit(Second), Label(Unit)})}})}});
    Control(Unit)->setMinimumWidth(fontMetrics().horizontalAdvance("MeV/mm"));
    chooser.SetQuantity(gate.component.quantity);
    chooser.ChooseBlocks(gate.component.block, gate.component.start, gate.component.stop);
    Check(QuantityChooser::RfSignal, gate.component.foldWithRF);
    SetNumber(First, "%.6g", gate.lower);
    SetNumber(Second, "%.6g", gate.upper);
    UpdateControls();
    for (const int id : {Absent, And, Not}) On(id, &TGateDlg::UpdateControls);

    Require([this] {
        const TransPlot_component chosen = chooser.GetComponent();
        return IsChecked(Absent) || !RayQuantity::NeedsTwoBlocks(chosen.quantity) || chosen.start != chosen.stop;
    }, "START and STOP\nare identical blocks!", "Check settings!");
    Store([this, &gate] {
        gate.component = chooser.GetComponent();
        gate.lower = std::min(Number(First), Number(Second));
        gate.upper = std::max(Number(First), Number(Second));
    });
}

void TGateDlg::UpdateControls()
{
    const bool active = !IsChecked(Absent);
    chooser.Update(active, true, false);
    for (const int curve : {RayQuantity::Envelope, RayQuantity::Deposition})
        Enable(QuantityChooser::FirstQuantity + curve, false);
    Enable(First, active);
    Enable(Second, active);
    SetText(Unit, RayQuantities[chooser.GetQuantity()].unit);
}
