#pragma once

#include "dialogs/materials/layerdialog.h"
#include "nucdata/compound.h"

#include <memory>

class BLOCK_Compound_CS;
class BlockSnapshot;

// Edits a material in place: its elements, state, density, thickness and tilt. After Cancel it is as it was.
//
//     if (TThicknessDlg(host, material, "Range to", TThicknessDlg::MaterialOnly).exec()) ...
//
// It is also the base of the dialogs of all blocks of matter. These put MaterialRows() into their layout and call
// Start() at the end of their constructor; their Cancel takes back the whole block.
class TThicknessDlg : public LayerDialog {
public:
    enum Mode {
        General = 0,
        MaterialOnly = 1,    // without thickness and tilt
        GasToFill = 2,       // the same; it stays a gas, and its density follows from the formula
        Detector = 3         // the state stays, the thickness is a length
    };
    enum {
        Title = 3500, Density = 3501, StoichHeading = 3502,
        Used = 3504, ElementZ = 3510, Symbol = 3520, PeriodicTable = 3530, Mass = 3540, Stoich = 3550,    // + row
        Dictionary = 3560, CalculateAngle = 3561, Angle = 3562, NormalGroup = 3570, EffectiveGroup = 3571,
        InputUnit = 3580, Thickness = 3590, UnitName = 8208,    // + ThicknessUnit::Micron to MgCm2Path
        Gas = 3630, Solid = 3631, AtomsPerCm2 = 3633, CalculateDensity = 3634, UseForChargeStates = 3635,
        Defect = 3636, SmallUnits = 8201, LargeUnits = 8202, AngleGroup = 8203
    };

    TThicknessDlg(Host host, Compound& material, const std::string& caption = "Thickness", Mode mode = General);
    ~TThicknessDlg() override;
    void done(int result) override;

protected:
    TThicknessDlg(Host host, BLOCK_Compound_CS& block, Mode mode);
    // With a further column beside the elements (its heading and a cell for each), and further boxes beside the
    // thickness.
    QList<Row> MaterialRows(const QList<Cell>& column = {}, const QList<QWidget*>& boxes = {});
    QWidget* DefectButton();
    void Start();

    void FillCells();
    void ShowThicknesses(int exceptCell = -1);
    virtual void UpdateDerivedValues() {}    // what other dialogs work out from the material
    int GetInputCell() const { return material.GetUnit() & 3; }

    static QWidget* KeepPlace(QWidget* control);    // so that nothing moves when it is hidden
    static QLayout* Evenly(const QList<QWidget*>& parts);    // side by side over the whole width

    Compound& material;
    const Mode mode;
    BLOCK_Compound_CS* const block = nullptr;    // both null for a material of its own
    const std::unique_ptr<BlockSnapshot> snapshot;
    const int recalculations = 0;    // of the optics, before the dialog

private:
    QWidget* CompositionBox(const QList<Cell>& column);
    QWidget* ThicknessBox(int id, const char* title, int firstCell, class QButtonGroup* units);
    void BindControls();
    void RequireSoundCells();

    void ShowIngredient(int row, int exceptCell = 0);
    void UpdateIngredientRow(int row);
    void UpdateStoichVisibility();
    void RecalcDensity();
    void ShowInputCell();
    bool HasThickness() const { return mode == General || mode == Detector; }
    bool HasChargeStateChoice() const;

    void CmThicknessUnit(int cell);
    void CmDimension();
    void CmState();
    void CmPeriodicTable(int row);
    void CmCalculateDensity();

    const Compound backup;
};
