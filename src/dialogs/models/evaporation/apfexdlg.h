/*
 * Declares a dialog that sets several ways of estimating excitation energy side by side for one
 * nucleus. The ids are the only link between the boxes that create the cells and the code that
 * fills them, and a valid nucleus leads to RefreshModels.
 */
#pragma once

#include "dialogs/models/modeldialog.h"
#include "platform/options.h"
#include "windows/choosers/cnsdlg.h"

// The four models of the excitation energy after abrasion, with what they give for the nucleus as a prefragment.
class TApfExDlg : public ModelDialog<TCNSDlg> {
public:
    enum {
        Collision = 534, PlotButton = 11603, UsedEnergy = 11608,
        Model = 41605,    // + ExcitationModel
        // The names without a number count on from 6734, so TimeCoefficient is 6737; a name
        // inserted before it would shift it.
        Thermalisation = 11632, ThermalFactor = 6734, TimeLabel, TimeUnit, TimeCoefficient,

        MeanA = 11609, SurfaceCoefficient, DistortionCoefficient,    // + 0, 1
        FrictionCoefficient = 11613,                                 // + 0, 1
        Distortion = 11615, ProjectileChord, TargetChord, Friction, FrictionEnergy,
        WidthCoefficientA = 11630, WidthA, GeometryCorrection = 11430,

        MeanB = 11620, WidthB, HoleDepth, MeanPerNucleonB = 13233, WidthPerNucleonB,
        MeanC = 6710, WidthC, MeanCoefficient = 6725, WidthCoefficient = 6730,    // both + 0 to 2
        MeanTemperature = 41104, WidthPerNucleonD = 41107, MeanPerNucleonD, MeanD = 41113, WidthD
    };

    TApfExDlg(Host host, Celement& nucleus, ChartButton chart = ChartButton::None);

private:
    QWidget* ModelBox();
    QWidget* GeometricalBox();
    QWidget* HoleBox();
    QWidget* ParametrisedBox();
    QWidget* ExponentialBox();
    Row ResultRow(int mean, int width);

    void Recalculate() override;
    void OnNucleusValid() override { RefreshModels(); }
    void RefreshModels();
    void CmPlot();

    // A reference, so changes reach the bound object directly, and that object must outlive the
    // dialog.
    EvaporationSettings& settings;
};
