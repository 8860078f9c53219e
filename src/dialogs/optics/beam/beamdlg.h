#pragma once

#include "beamline/optics/matrix.h"
#include "nucdata/proj.h"
#include "windows/choosers/cnsdlg.h"

// What a caller has of a beam besides its projectile, and how much of it the user may change.
struct BeamRequest {
    enum Mode {
        Full = 0,
        SizeAndMomentum = 1,    // of the emittance only X and D; intensity and RF frequency stay
        AllSizes = 2            // intensity and RF frequency stay
    };
    BEAM* emittance = nullptr;
    BEAM* offset = nullptr;     // against the axis of the spectrometer
    Mode mode = Full;
    bool ofExperiment = false;    // must be possible, and a radioactive one gets a warning
};

// Runs the dialog, lets the user pick the nucleus on the chart whenever he asks for it, and runs it again. True: he has
// confirmed, projectile and beams are changed and the current nucleus is the bare projectile. Otherwise nothing is.
//
//     if (EditBeam(Here(), projectile, {.emittance = &beam, .mode = BeamRequest::AllSizes})) ShowBeam();
bool EditBeam(Host host, Cproj& projectile, const BeamRequest& request = {});

// The primary beam: ion, energy, intensity, time structure, emittance and its place on the target.
class TBeamDlg : public TCN1Dlg {
public:
    static constexpr int Energy = 0, TotalEnergy = 1, Rigidity = 2, Momentum = 3, SourceVoltage = 4, QuantityCount = 5;
    enum {
        EnergyCell = 17541, EnergyChoice = 17550,           // + the quantity above
        IntensityCell = 17514, IntensityChoice = 27520,     // + IntensityUnit
        PowerLoss = 17518, ChargeBehind = 1275, BrhoBehind = 1276, Frequency = 1271, BunchLength = 1273,
        OptimumBeam = 1274,
        OffsetX = 1220, OffsetY = 1221, OffsetT = 1222, OffsetP = 1223, OffsetDegrees = 1224, OffsetUnit = 1226,
        Shape1D = 1230, Mode2D = 1240, Shape2D = 1250, Partner = 1260    // + coordinate
    };
    TBeamDlg(Host host, Cproj& projectile, const BeamRequest& request);
    void TakeNucleus(const Celement& picked);    // all other cells stay
    void accept() override;

private:
    QWidget* EnergyBox();
    QWidget* IntensityBox();
    QWidget* EmittanceBox();
    QWidget* OffsetBox();

    void OnNucleusValid() override;
    double GetQuantity(int which) const;
    void ChooseQuantity(int which);
    void FollowQuantity();
    void ShowEnergies(int except);
    void ChooseIntensityUnit(IntensityUnit unit);
    void ShowIntensities(int except);
    void ShowSizes();
    void ShowOffsetAngles();
    void Apply() override;

    // ---- shapes of the emittance
    Row ShapeCells(int row);
    void ShowShapes();
    void FindLeaders();
    void SwitchMode2D(int row);
    void ChooseShape2D(int row);
    void ChoosePartner(int row);
    void Unlink(int row);
    bool CorrectShapes();    // true: all was well

    Cproj& callerProjectile;
    const BeamRequest request;
    Cproj projectile;
    BEAM emittance, offset;
    int quantity = Energy;    // stays as it is when the ion changes
    double given = 0;         // its value
    bool follows[6] = {};     // the row takes its two-dimensional shape from its partner
};
