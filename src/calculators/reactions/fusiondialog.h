#pragma once

#include "ui/dialog.h"

class ThinTargetFusion;

// Base of the two windows about the fusion of beam and target: the reaction at their top, and "Quit".
class FusionDialog : public Dialog {
public:
    enum { Reaction = 7500, QValue, Barrier, Radius, ChargeWarning };

protected:
    using Dialog::Dialog;
    void Open(QList<Row> rows);
    void ShowReaction(const ThinTargetFusion& fusion, double beam_MeVu, double radius_fm);
};
