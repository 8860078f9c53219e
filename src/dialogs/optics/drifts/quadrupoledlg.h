#pragma once

#include "dialogs/optics/opticblockdlg.h"

#include <deque>

class BLOCK_Drift;
struct FieldFitSettings;

// Base of the dialogs of magnetic multipole and electrostatic quadrupole: lengths, the rigidity for which the fields
// hold, what follows when it changes, bounds for the optics fit, and the matrix.
class TQuadrupoleDlg : public TOpticBlockDlg {
public:
    enum {
        QuadFit = 3340, SextFit = 3345,    // + 0 use, 1 use bounds, 2 lower, 3 upper
        EffectiveLength = 3400, Field, Radius, EditMatrix, Calculate, Rescale, AllowRemote = 3408, Length = 3410,
        FixedRigidity, Fragment, PresentRigidity, FixRigidity, SecondOrder = 3417, Reminder, LinkNotice,
        NoAction = 3421, KeepMatrix, KeepField, LengthMode = 3425
    };
    void reject() override;

protected:
    // What tells the two kinds apart.
    struct Wording {
        const char *title, *unit, *fixedLabel, *presentLabel, *rescale, *changeTitle, *keepMatrix, *keepField;
        const char* lengthMode;    // format of the button
        const char* modeNames[4];
    };
    // fixed, present: the rigidities, in the unit of the wording.
    TQuadrupoleDlg(Host host, BLOCK_Drift& block, const Wording& wording, Live fixed, double present);
    void ArrangeWith(QWidget* fields, QWidget* fitting);
    QLineEdit* ElementCell(int id, const char* characters, Live value, Test possible = {});    // the matrix rests on it
    Row FitRow(int first, FieldFitSettings& fit, const char* use, const char* bounds);
    void CellChanged();

    void UpdateControls() override;
    bool MayAccept() override;
    bool CmOpticalMatrix() override;
    virtual void CalculateMatrix() = 0;
    virtual void ScaleFields(double factor) = 0;
    virtual void RigidityFixed() {}

    BLOCK_Drift& drift;
    bool matrixChanged = false;

private:
    QWidget* RigidityBox();
    void CmCalculateMatrix();
    void CmFixRigidity(bool scaleFields);

    const Wording& wording;
    const Live fixed;
    const double present;
    struct Fit {
        int first;
        FieldFitSettings& settings;
        double bounds[2];    // as typed, in any order
    };
    std::deque<Fit> fits;
    bool cellsChanged = false, calculated = false;
};
