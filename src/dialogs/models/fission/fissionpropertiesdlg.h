#pragma once

#include "dialogs/models/modeldialog.h"

// The settings of the model that all fission mechanisms share. The shells act while they are typed, for their plot.
class TFissionPropertiesDlg : public ModelDialog<> {
public:
    enum {
        Isotropic = 3311, Anisotropic, MomentumCut = 3316,    // + its mode
        OddEven = 3352, PostScission, DissipatedEnergy = 3476, QValue, Factor = 3479, Width = 3851,
        ShellPosition = 3390, ShellStrength = 3393, ShellCurvature = 3396,    // + the set
        PotentialPlot = 3398, OriginalShells, Shells2005, Suppression = 3384
    };
    explicit TFissionPropertiesDlg(Host host);

private:
    QWidget* ShellBox();
    QWidget* ExcitationBox();
    QWidget* AngleBox();
    void Recalculate() override { Enable(Factor, IsChecked(QValue)); }
    bool IsShellCellValid(int id) const;
    void ReadShellCell(int id);
    void PutShells(const std::array<const char*, 6>& texts);
};
