#pragma once

#include "ui/dialog.h"

// The options of the calculation of radiation residues and of its plots.
class TRadiationSettingsDlg : public Dialog {
public:
    enum {
        Model = 3021, Isotopes = 3031, ChartAxis = 23013,    // the first of their radio buttons
        ImplantPoints = 3010, DecayPoints, AbsoluteError, RelativeError, Threshold, CurveCount,
        ShortestHalfLife = 23010, LongestHalfLife, Conservation = 23016, MakeDefault = 10519
    };
    explicit TRadiationSettingsDlg(Host host);

private:
    // OK brings what is typed within the bounds.
    template <class T> QLineEdit* BoundedCell(int id, const char* format, T& value, double low, double high);
};
