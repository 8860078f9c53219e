#pragma once

#include "beamline/blocks/calibrationtable.h"
#include "ui/dialog.h"

#include <vector>

class BLOCK;
class BLOCK_Optic;

// Base of the dialogs of all tuned optical blocks. The setting of the block stands there in several forms, say rigidity,
// field and current of a dipole; one of them is the reference that the user types, the others follow.
//
// The block is edited live; Cancel brings back what it was. A derived dialog
// - names its rows, puts ReferenceRows() and CommonRows() into its layout and calls Start() at the end of its constructor;
// - computes in FollowReference() the other rows from the selected one and stores the setting in the block.
class TDOB : public Dialog {
public:
    enum {
        Unit = 18510, WarningPicture = 18515, BlockCharge = 18526, Selector = 18541, Value = 18550, Plus = 18560,
        Minus = 18561, Tweak = 18572, FromNext = 18580, FromPrevious = 18581, OtherBlocks = 18582,
        Acceptances = 18590, OpticalMatrix = 18520, CalibrationFile = 18521, GeneralSettings = 18592,
        SectionMode = 34081, ElementModeButton = 34082, ModeHelp = 34083, AllowRemote = 34085, LinkPicture = 34089
    };
    void reject() override;

protected:
    struct ReferenceRow {
        const char* label;
        const char* unit;
        const char* format;
        double value = 0;
    };
    enum Feature { HasCalibration = 1, HasModes = 2 };    // a ".cal" file; the choice between section and element

    TDOB(Host host, BLOCK_Optic& block, std::vector<ReferenceRow> rows, int features);
    QList<Row> ReferenceRows();       // selector, cell, unit, + and - for each row, the warning picture and the tweak
    QList<Row> CommonRows();          // charge state, tuning by the neighbours, section and element, further dialogs
    void Start();

    virtual double GetReferenceValue(int row) const = 0;    // of the block, in the form of the row
    virtual void FollowReference() = 0;
    virtual void UpdateModeControls();                      // after a change of the mode or of the COSY link
    virtual void ReadCalibrationFile();

    void ShowReferenceValue();
    void UpdateReferenceRow();
    void ReadRowValue(int row);
    void SetRowValue(int row, double value);                // of a row that follows
    void SetInvalid(bool& flag, bool invalid);

    BLOCK_Optic& block;
    std::vector<ReferenceRow> rows;
    int selectedRow;
    CalibrationTable calibration;
    bool valueInvalid = false, tweakInvalid = false, extraInvalid = false;

private:
    void ReadTweak();
    void ApplyTweak(int row, int sign);
    void ApplyBlockCharge();
    void SetSectionElementMode();
    void CalcFromSettingFragment();
    void CalcFromNextBlock();
    void CalculateOtherBlocks();
    void CmGeneralSettings();

    const int features;
    BLOCK* const previousBlock;    // the setting fragment comes from there; the stripper or target when no magnet does
    BLOCK* const nextBlock;        // null: the last magnet of the line
    struct Saved;
    std::shared_ptr<Saved> saved;
};
