/*
 * Declares a dialog whose three page builders each return rows of controls. The ids below name
 * those controls, and two groups of ids are computed by adding a method number to a base.
 * Recalculate and accept override the base dialog's handling, while the other methods are internal
 * to this dialog.
 */
#pragma once

#include "dialogs/models/modeldialog.h"

// Velocity, momentum width and cross section of projectile fragments, with what every model gives for the setting
// fragment.
class TFragmentationDlg : public ModelDialog<> {
public:
    // A name without a value takes the one before plus one, so MorrisseyLossAtHalf is 15473 and
    // PeakRatio 12671. A name inserted in such a run renumbers those behind it.
    enum {
        Tabs = 16666, ReactionLine = 16949,

        // The next id used above 655 is 672, which leaves room for method numbers 0 to 16.
        Velocity = 655,    // + VelocityMethod
        ConstantRatio = 16673, MorrisseyLoss = 15472, MorrisseyLossAtHalf, MorrisseyRatio = 674,
        TwoBodyLimit = 16658, Symmetry = 16682, PickupShift = 16683, NoExchangeShift = 16659,
        BorrelEnergy = 16674, BorrelShift = 16678, BorrelRatio = 16681,
        RamiRatio = 16703, RamiSurface = 16707, SurfaceCoefficient = 16706, RamiPrefragment = 16714, RamiMass,
        ConvolutionRatio = 16713, VelocityConvolutionSettings = 16711,
        TwoBodyRatio = 16722, TwoBodyAngle = 19216, CentreOfMassRatio = 16724, MeanRatio = 12670, PeakRatio,
        WriteFile = 672,

        // Here the next id is 16764, so method numbers 0 to 30 fit.
        Width = 16733,    // + WidthMethod
        Sigma0 = 22745, SigmaM, SigmaConvol, SigmaD, FriedmanSettings = 16768, WidthConvolutionSettings = 16767,
        GoldhaberResult = 22750, MorrisseyResult = 22752, FriedmanResult, ConvolutionResultWidth, PerpendicularResult,
        Asymmetry = 12678, AsymmetryHelp = 12680, CoulombCorrection = 18700, MassCorrection,
        CorrectedCoefficient = 18711,
        UsedWidth = 16764, UsedLaboratoryWidth = 19764,

        PrefragmentOptions = 16787, ExcitationOptions = 16786, CrossSectionModel = 16773, FastMode = 3828,
        EpaxNorm = 12715, EpaxUn, EpaxUp0, EpaxUp1, EpaxUp2, EpaxLightElements = 12721
    };

    explicit TFragmentationDlg(Host host);
    void accept() override;

private:
    QList<Row> VelocityPage();
    QList<Row> MomentumPage();
    QList<Row> CrossSectionPage();

    void Recalculate() override;
    void UpdateControls();
    void FollowVelocityMethod();
    void FollowWidthMethod();
    void CheckAsymmetry();
    void CmConvolutionSettings();
    void CmWriteVelocityFile();
};
