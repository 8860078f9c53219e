#pragma once

#include "dialogs/optics/drifts/quadrupoledlg.h"

// Electrostatic quadrupole. Its matrix is of first order.
class TEQuadDlg : public TQuadrupoleDlg {
public:
    TEQuadDlg(Host host, BLOCK_Drift& block);

private:
    void UpdateControls() override;
    void CalculateMatrix() override;
    void ScaleFields(double factor) override;

    static const Wording words;
};
