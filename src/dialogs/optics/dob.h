#pragma once

#include "beamline/blocks/calibrationtable.h"
#include "dialogs/optics/opticblockdlg.h"

enum class ElementMode;

// Base of the dialogs of all tuned optical blocks. The setting of the block stands there in several forms, say
// rigidity, field and current of a dipole; one of them is the reference that the user types, the others follow.
//
// A derived dialog puts ReferenceRows() and CommonRows() into its layout.
class TDOB : public TOpticBlockDlg {
public:
    enum {
        Unit = 18510, BlockCharge = 18526, Selector = 18541, Value = 18550, Plus = 18560, Minus = 18561, Tweak = 18572,
        FromNext = 18580, FromPrevious = 18581, OtherBlocks = 18582, CalibrationFile = 18521,
        SectionMode = 34081, ElementModeButton = 34082, ModeHelp = 34083, AllowRemote = 34085, LinkPicture = 34089
    };
    void reject() override;

protected:
    struct ReferenceRow {
        const char* label;
        const char* unit;
        const char* format;
        Live value;
        bool alwaysTyped = false;    // it has no selector
    };
    enum Feature {
        HasCalibration = 1,    // a ".cal" file, for the rows 2 (field set) and 3 (current)
        HasModes = 2,          // the choice between section and element
        HasRemoteSwitch = 4,   // that alone, for a block that is always an element
        TunesAlone = 8         // neither by the next block, nor does it set the others
    };

    TDOB(Host host, BLOCK_Optic& block, int features, int selectedRow);
    void Start() override;
    QList<Row> ReferenceRows(const std::vector<ReferenceRow>& rows);  // with + and -, the tweak and the warning picture
    QList<Row> CommonRows();    // charge state, tuning by the neighbours, section and element, further dialogs
    Live ByCalibration(CalibrationTable::Column column, Live fieldRead);    // another form of the field
    void SetTuningButton(const char* text, const char* icon);

    void UpdateControls() override;
    bool MayAccept() override;
    virtual void UpdateReferenceRow() {}       // the user has selected another one
    virtual void SetSectionElementMode(ElementMode mode);
    virtual void CalcFromSettingFragment();    // the button "Previous"
    virtual void ReadCalibrationFile();
    virtual const char* GetWarning() const { return nullptr; }    // about the block as OK or Cancel leaves it
    Live SizeOfElement(Live value);            // with it the matrix changes
    virtual void UpdateOwnMatrix();            // of the element as it is now
    void FollowElement();                      // that, where size or mode have changed since and no file gives the matrix
    bool CmOpticalMatrix() override;
    bool IsElement() const;
    bool IsLinked() const;                     // the matrix comes from a COSY file

    int selectedRow;
    CalibrationTable calibration;
    bool elementHasChanged = false;            // since its matrix was calculated

private:
    QWidget* NeighbourBox();
    QWidget* ModeBox();
    void ApplyBlockCharge(int electrons);
    void CalculateOtherBlocks();
    void CmCalibrationFile();
    void Warn();

    const int features;
    int rowCount = 0, firstSelectable = 0;
};
