#pragma once

#include "beamline/optics/matrixreport.h"
#include "dialogs/optics/matrix/opticmatrixdlg.h"

// The optics of one block: its own matrix L and the matrix G of the line up to its exit. The user edits either, and the
// other follows. The dialog works on a copy of the map; the block changes on OK only.
class TBlockOpticMatrixDlg : public TOpticMatrixAndBeamDlg {
public:
    enum {
        Local = 1271, Global = 1272, Kind = 1276, SpectrometerMatrix = 1279, Blinker = 1283, ImportCosy = 1393,
        Link = 1396, LinkLabel = 1397, NoSecondOrder = 1521, SecondOrder = 1522,
        LocalSecond = 1530, LocalView = 1536, GlobalSecond = 1540, GlobalView = 1546
    };
    TBlockOpticMatrixDlg(Host host, BLOCK_Optic& block, const BEAM& beam);

private:
    QWidget* ChoiceBox();
    QWidget* SecondOrderBox();
    Row SecondOrderButtons(int first);

    void ShowAll() override;
    bool IsEditable(int index, int row, int column) const override;
    void CellTyped(int index, int row) override;
    BlockMap GetLocalMap() const;
    BlockMap GetGlobalMap() const { return GetLocalMap().Behind(before); }
    OPTICAL_MATRIX GetLocalFromGlobal() const;
    void FollowLocal();

    void UpdateSecondOrderState();
    void CmLoadMatrix(int index) override;
    void CmSecondOrder(MapFamily family, int output);
    void CmImportCosy();
    void CmSpectrometerMatrix();

    BLOCK_Optic& block;
    const BlockMap before;    // of the line up to the block
    BlockMap map;             // of the block; its first order is edited as matrix 0
    std::string link;         // to a COSY file
};

// Runs the dialog with the emittance of the primary beam; true: confirmed, and the optics of the line have followed.
bool EditOpticalMatrix(Host host, BLOCK_Optic& block);

class TListWin* ShowMapReport(Host host, const MapReport& report);    // in a window of its own
