#pragma once

#include "dialogs/materials/degrader/curvedbasedlg.h"

// Where a profile is kept, in words.
std::string DescribeStorage(bool exists, bool internal, const std::string& fileName);

// Base of the dialogs of curved profiles and custom shapes. The working profile is calculated and plotted; once it is
// made the current one, OK gives it to the wedge, to be kept inside the document or in an attached file.
class TProfileBaseDlg : public TCurvedBaseDlg {
public:
    enum {
        ProfileMode = 16388, Offset = 16326, Length = 16325, CentralThickness = 16323, CurrentAngle = 16387,
        Calculate = 16335, PlotProfile = 16334, MakeCurrent = 16295,
        Storage = 16392, Attached = 16292, Internal = 16293,
        Load = 16391, Save = 16390, See = 16389, Erase = 16294, Browse = 16296, Comments = 16297
    };
    enum Mode { Achromatic = 0, Monochromatic = 1, Given = 2, Current = 3 };    // given: by an angle or a polynomial

protected:
    TProfileBaseDlg(Host host, BLOCK_Wedge_Dlg& data, const char* title, CurvedProfileBase::Kind kind,
                    const char* givenMode);

    // The box of the working profile and beside it that of the current one, each with the dialog's own rows.
    Row ProfileBoxes(const QList<Row>& own, const QList<Row>& ownOfCurrent = {});
    void StartProfile(Mode firstMode);    // at the end of the constructor

    void UpdateProfileView() override;
    virtual void CmCalculate() = 0;
    virtual void CmPlot() = 0;
    bool BuildWorkingGrid();              // from X0, L and the number of intervals; false after a message
    double GetCentralThickness() const;   // of the wedge, micron along the beam

    Mode mode = Achromatic;
    CurvedProfileBase working;
    double currentAngle_mrad = NoValue;

private:
    void SetMode(Mode chosen);
    void SelectCurrent();
    std::string AskFile(bool save);    // "" for none
    void CmMakeCurrent();
    void CmLoad();
    void CmErase();
    void CmComments();
    void StorageChanged();
    void StoreInWedge();

    const char* const givenMode;
    CurvedProfileBase current;
    double X0_mm = 150, L_mm = 300;
    bool internal;
    std::string fileName;    // of the attached file, relative to the folder "degrader"
};
