/*
 * Supplies what the dialogs of RF blocks share: rows for field, voltage, frequency and lengths,
 * and a table with a column for each of three energies. The arrival of the setting fragment is
 * calculated at construction; ShowColumns() passes its energies and times to a function from the
 * derived dialog and writes the results. If nothing arrives, the table shows dashes and the plots
 * are closed.
 */
#include "dialogs/optics/rf/rfblockdlg.h"

#include "beamline/blocks/block_rf.h"
#include "nucdata/kinematics.h"
#include "nucdata/proj.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "transport/captions.h"

#include <QtWidgets>

TRFBlockDlg::TRFBlockDlg(Host host, BLOCK_Optic& block, RFGap& gap)
    : TDOB(host, block, TunesAlone, gap.GetEUMode()), gap(gap), arrival(CalcRFArrival(block, SettingFragment()))
{
}

QList<Row> TRFBlockDlg::FieldRows()
{
    const Live field([this] { return gap.GetField(); }, [this](double value_kVm) { gap.SetField(value_kVm); });
    const Live voltage([this] { return gap.GetVoltage(); }, [this](double value_kV) { gap.SetVoltage(value_kV); });
    return ReferenceRows({{"Electric field  E =", "KV/m", "%.2f", field}, {"Voltage  U =", "KV", "%.3f", voltage}});
}

// Row 0 is the field and row 1 the voltage, so the row number itself tells whether the voltage is
// the given one.
void TRFBlockDlg::UpdateReferenceRow() { gap.SetVoltageGiven(selectedRow); }

QWidget* TRFBlockDlg::FrequencyBox()
{
    const QList<Row> source = LiveChoice(BeamFrequencyChoice, {"use Beam settings", "manually"}, gap.rfMode);
    const Live own([this] { return gap.GetRFManual(); }, [this](double value_MHz) { gap.SetRFManual(value_MHz); });
    return Group("RF settings", {{source[0][0], Label(BeamFrequency), "MHz"},
                                 {source[1][0], LiveCell(OwnFrequency, Positive, "%.2f", own), "MHz"},
                                 {"Phase shift", LiveCell(PhaseShift, "0-9. -", "%.2f", gap.phaseShift_deg), "deg"}});
}

Row TRFBlockDlg::LengthRow(int id, const char* label, const char* format, Live length_m, Test possible)
{
    // SetLength() runs after the new part is stored, and just when a value is entered, not when a
    // cell is merely shown anew.
    return {label, LiveCell(id, Positive, format, length_m.Then([this] { block.SetLength(0); }), possible), "m"};
}

Row TRFBlockDlg::TableHeading()
{
    Row row = {Gap()};
    for (const char* ion : {"<E>-dE", "<E>", "<E>+dE"}) {
        auto* label = new QLabel(ion);
        // Otherwise QLabel could take <E> for a tag and swallow it.
        label->setTextFormat(Qt::PlainText);
        row << label;
    }
    return row;
}

Row TRFBlockDlg::TableRow(const char* label, int first)
{
    Row row = {label};
    for (int i = 0; i < 3; ++i) {
        row << Label(first + i);
        // Room for a long number keeps the columns from shifting as values change.
        row.back().widget->setMinimumWidth(fontMetrics().horizontalAdvance("-0000.000"));
    }
    return row;
}

void TRFBlockDlg::ShowColumns(int first, const char* format, const std::function<double(double, double)>& of)
{
    for (int i = 0; i < 3; ++i) {
        const double value = arrival.Arrives() ? of(arrival.energy_MeVu[i], arrival.time_ns[i]) : NoValue;
        // Tiny values are set to zero, or -0.003 would read -0.00.
        SetText(first + i, HasValue(value) ? Format(format, std::abs(value) < 0.005 ? 0 : value) : "---");
    }
}

double TRFBlockDlg::GetPhase(double time_ns, double shift_deg) const
{
    const double phase_deg = RadToDeg(1e-9 * time_ns * gap.GetAngularFrequency()) + shift_deg;
    // Brings the phase into 0 to 360, also from below: at 20 MHz 30 ns make 216 deg, a shift of
    // -300 gives -84, floor yields -1 and the result is 276.
    return phase_deg - 360 * std::floor(phase_deg / 360);
}

void TRFBlockDlg::UpdateControls()
{
    TDOB::UpdateControls();
    Enable(OwnFrequency, gap.rfMode == 1);
    SetNumber(BeamFrequency, "%.2f", Projectile().rfFrequency_MHz);
    for (const int id : {Plots, Optimization}) Enable(id, arrival.Arrives());
    ShowColumns(Energies, "%.2f", [](double energy_MeVu, double) { return energy_MeVu; });
}

void TRFBlockDlg::ShowPlotWithSetup(Plot plot, bool withAcceptance)
{
    // The first caption line is always replaced, the second one on request; otherwise it stays as
    // the plot brought it.
    plot.lines[0] = GetSettingsCaption(CaptionLine::SetUp, true);
    if (withAcceptance) plot.lines[1] = GetSettingsCaption(CaptionLine::Acceptance, true);
    ShowPlot(Here(), std::move(plot));
}
