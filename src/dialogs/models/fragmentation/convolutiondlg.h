#pragma once

#include "dialogs/models/modeldialog.h"

// The convolution model of the momentum distribution, with its three separation energies side by side.
class TConvolutionDlg : public ModelDialog<> {
public:
    enum {
        ReactionLine = 16948, GaussianName = 15203, GaussianCoefficient, GaussianWidth, GaussianRatio, BeamMomentum,
        // + the mode of the separation energy
        Mode = 15380, Separation = 15320, Coefficient = 15330, Tau = 15340, PeakMomentum = 15350, Width = 15360,
        PeakRatio = 15370, Shift = 15390, MeanRatio = 15396,
        Error = 15010, Plot1D, Sigma, SurfaceCoefficient, PlotAnalysis = 15209
    };

    explicit TConvolutionDlg(Host host);

private:
    QWidget* GaussianBox();
    QWidget* ConvolutionBox();
    void Recalculate() override;
    bool CheckCells();    // tells the user
    void CmPlotAnalysis();
};
