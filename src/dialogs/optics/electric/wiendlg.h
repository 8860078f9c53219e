#pragma once

#include "dialogs/optics/dob.h"

class BLOCK_Wien;

// Wien filter: its two fields, the dispersion that they give, and its matrix.
class TWienDlg : public TDOB {
public:
    enum {
        KeepDispersion = 578, KeepElectric, KeepMagnetic, Dispersion = 598, Coefficient = 600, LengthRatio = 603,
        Manual = 1593, FilterLength, BlockLength, Classical, Clockwise = 17371, Counterclockwise, FromMatrix,
        CalculateMatrix = 17486, Horizontal = 17488, Vertical, Brho
    };
    TWienDlg(Host host, BLOCK_Wien& block);

private:
    QWidget* FieldBox();
    QWidget* ConstantsBox();
    QList<Row> ChoiceRows();
    void UpdateControls() override;
    void ReadCalibrationFile() override;
    void SetSectionElementMode(ElementMode mode) override;
    void UpdateOwnMatrix() override;
    const char* GetWarning() const override;
    bool CmOpticalMatrix() override;
    void CmCalculateMatrix();
    void CmCoefficientFromMatrix();
    void NoteGivenDispersions();
    void AskAfterBending();
    double GetFilterLength() const;

    BLOCK_Wien& filter;
    double givenDispersion[2];    // mm/% in x and y, of the matrix as it came into this dialog
};
