#pragma once

#include "beamline/optics/testrays.h"
#include "dialogs/optics/dob.h"

class RFGap;
struct Plot;

// Base of the dialogs of RF separator and buncher: field or voltage, frequency and phase, and a table of what happens
// to slow, mean and fast ions of the setting fragment.
class TRFBlockDlg : public TDOB {
public:
    enum {
        Optimization = 2830, BeamFrequencyChoice = 14523, OwnFrequencyChoice, OwnFrequency, BeamFrequency, Plots,
        Before, FieldLength, Behind, PhaseShift,
        Energies = 14540, Times = 14543, Phases = 14546, Results = 14549    // + 0 slow, 1 mean, 2 fast
    };

protected:
    TRFBlockDlg(Host host, BLOCK_Optic& block, RFGap& gap);
    QList<Row> FieldRows();
    QWidget* FrequencyBox();
    Row LengthRow(int id, const char* label, const char* format, Live length_m, Test possible = {});
    Row TableHeading();
    Row TableRow(const char* label, int first);
    void ShowPlotWithSetup(Plot plot, bool withAcceptance);

    void UpdateControls() override;
    void UpdateReferenceRow() override;
    void ShowColumns(int first, const char* format,
                     const std::function<double(double energy_MeVu, double time_ns)>& of);
    double GetPhase(double time_ns, double shift_deg) const;    // of the field, 0 to 360 degrees

    RFGap& gap;
    const RFArrival arrival;
};
