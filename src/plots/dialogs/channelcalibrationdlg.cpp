/*
 * Edits a linear relation between channels and a physical value, shown both as value from channel
 * and as channel from value. Everything acts on the copy in edited: a number typed for one
 * direction recomputes the other, and the two-point dialog writes into the same copy. The caller's
 * calibration changes only on Store, so cancelling also drops what the points gave.
 */
#include "plots/dialogs/channelcalibrationdlg.h"
#include "ui/windowtools.h"

#include <QtWidgets>

static constexpr int LongestText = 17;

TChannelCalibrationDlg::TChannelCalibrationDlg(Host host, Calibration& calibration, const std::string& name)
    : Dialog(host, name + " calibration: Channels <-> Physical values)"), edited(calibration)
{
    const auto cell = [this](int id) { return Edit(id, Real, LongestText); };
    Arrange({{Rows({{Radio(Direct, ""), Label(ShownName), "=", cell(Slope), QString("\u00d7"), "channels", "+",
                     cell(Offset)},
                    {Radio(Inverse, ""), "channels", "=", cell(InverseSlope), QString("\u00d7"),
                     Edit(Name, Anything, LongestText), "+", cell(InverseOffset)}})},
             {Beside({Button(InputPoints, "Input experimental points")})}});
    SetText(Ok, "Ok");
    Tint(this, {200, 200, 255}, {100, 0, 0});

    ShowDirect();
    ShowInverse();
    SetText(Name, edited.GetName());
    SetText(ShownName, edited.GetName());
    Check(edited.GetMode() ? Direct : Inverse);
    ApplyMode();

    for (int id : {Direct, Inverse}) On(id, &TChannelCalibrationDlg::ApplyMode);
    // The number beside the typed one keeps the digits that its cell does not show.
    for (int id : {Slope, Offset})
        On(id, [=, this] {
            // With a slope of 1.23456 the cell shows 1.235, and typing an offset must not round
            // the slope to that. Only the opposite pair is rewritten, so the cell being typed in
            // is not reformatted.
            edited.SetDirect(id == Slope ? Number(id) : edited.GetSlope(), id == Offset ? Number(id) : edited.GetOffset());
            ShowInverse();
        });
    for (int id : {InverseSlope, InverseOffset})
        On(id, [=, this] {
            edited.SetInverse(id == InverseSlope ? Number(id) : edited.GetInverseSlope(),
                              id == InverseOffset ? Number(id) : edited.GetInverseOffset());
            ShowDirect();
        });
    On(Name, [this] {
        edited.SetName(Text(Name));
        SetText(ShownName, Text(Name));
    });
    On(InputPoints, [this] {
        if (!TInputDataDlg(Here(), edited).exec()) return;
        // The points change the slope and offset of both directions, so both pairs are redrawn.
        ShowDirect();
        ShowInverse();
    });
    Store([this, &calibration] { calibration = edited; });
}

// Adding 0 turns the -0 of an inverted offset into 0.
void TChannelCalibrationDlg::ShowDirect()
{
    SetNumber(Slope, "%.4g", edited.GetSlope());
    SetNumber(Offset, "%.4g", edited.GetOffset() + 0.);
}

void TChannelCalibrationDlg::ShowInverse()
{
    SetNumber(InverseSlope, "%.4g", edited.GetInverseSlope());
    SetNumber(InverseOffset, "%.4g", edited.GetInverseOffset() + 0.);
}

void TChannelCalibrationDlg::ApplyMode()
{
    for (int id : {Slope, Offset}) SetReadOnly(id, !IsChecked(Direct));
    for (int id : {InverseSlope, InverseOffset, Name}) SetReadOnly(id, IsChecked(Direct));
}

TInputDataDlg::TInputDataDlg(Host host, Calibration& calibration) : Dialog(host, "Eperimental points for calibration")
{
    const auto cell = [this](int id) { return Edit(id, Real, LongestText); };
    Arrange({{Gap(), Label(Name), "channels"},
             {"1st point", cell(Value1), cell(Channel1)},
             {"2nd point", cell(Value2), cell(Channel2)}});
    SetText(Ok, "Calibrate");
    SetText(Name, calibration.GetName());
    for (int id : {Value1, Channel1}) SetText(id, "0");
    for (int id : {Value2, Channel2}) SetText(id, "1");

    // Relies on the ids: the cell of the second point directly follows that of the first, for
    // values and for channels.
    const auto step = [this](int first) { return Number(first + 1) - Number(first); };
    // The channel step is a divisor, and a zero value step would give a slope of 0, which has no
    // inverse. The initial points (0, 0) and (1, 1) pass.
    Require([=] { return std::abs(step(Value1)) >= 1e-20 && std::abs(step(Channel1)) >= 1e-20; }, "Error!",
            "Check cells!");
    Store([=, this, &calibration] {
        // Values 10 and 30 at channels 100 and 200 give a slope of 20 / 100 = 0.2 and an offset of
        // 30 - 0.2 * 200 = -10.
        const double slope = step(Value1) / step(Channel1);
        calibration.SetDirect(slope, Number(Value2) - slope * Number(Channel2));
    });
}
