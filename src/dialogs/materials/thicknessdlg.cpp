#include "dialogs/materials/thicknessdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocksnapshot.h"
#include "beamline/lastchoice.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/materials/blocks/defectdlg.h"
#include "dialogs/materials/calculators/gasdendlg.h"
#include "dialogs/materials/calculators/thickangledlg.h"
#include "experiment/savable.h"
#include "platform/options.h"
#include "platform/text.h"
#include "ui/windowtools.h"
#include "windows/blockdialogs.h"
#include "windows/choosers/compounddlg.h"
#include "windows/choosers/ptdlg.h"

#include <QtWidgets>

static constexpr int LongestCell = 16;

static bool IsTiltPossible(double angle_deg)
{
    return std::abs(angle_deg) < 90 && std::cos(qDegreesToRadians(angle_deg)) > 1e-4;
}


// 0 for what is no number of atoms.
static int AtomsIn(const std::string& text) { return std::max(QString::fromStdString(text).toInt(), 0); }

TThicknessDlg::TThicknessDlg(Host host, Compound& material, const std::string& caption, Mode mode)
    : LayerDialog(host, caption, material), material(material), mode(mode), backup(material)
{
    Arrange(MaterialRows());
    Start();
}

TThicknessDlg::TThicknessDlg(Host host, BLOCK_Compound_CS& block, Mode mode)
    : LayerDialog(host, block.GetName(), block.material), material(block.material), mode(mode), block(&block),
      snapshot(std::make_unique<BlockSnapshot>(block)), recalculations(Optics().recalculations), backup(material)
{
    constexpr int Stripper = 18844;
    if (!topic) topic = Stripper;    // a pane of the main window opens it without a command
}

TThicknessDlg::~TThicknessDlg() = default;

// ---------------------------------------------------------------- layout

QWidget* TThicknessDlg::KeepPlace(QWidget* control)
{
    KeepPlaceWhenHidden(control);
    return control;
}

QLayout* TThicknessDlg::Evenly(const QList<QWidget*>& parts)
{
    auto* line = new QGridLayout;
    line->setSpacing(10);
    for (int column = 0; QWidget* part : parts) {
        part->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        line->addWidget(part, 0, column++);
    }
    return line;
}

QWidget* TThicknessDlg::CompositionBox(const QList<Cell>& column)
{
    const auto narrow = [this](QLineEdit* cell, int characters) {
        cell->setFixedWidth(fontMetrics().horizontalAdvance('0') * characters + 14);
        return KeepPlace(cell);
    };
    QLabel* title = Label(Title);
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);

    QList<Row> rows = {{Gap(), "Z", "Element", Gap(), "Mass (u)", KeepPlace(Label(StoichHeading, "Stoich"))}};
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        QToolButton* table = ToolButton(PeriodicTable + i, "", "Choose from the periodic table");
        table->setText("PT");
        rows << Row{CheckBox(Used + i, ""),
                    narrow(WholeNumber(ElementZ + i, 1, 100), 4),
                    narrow(Edit(Symbol + i, "A-Za-z ", LongestCell), 6),
                    KeepPlace(table),
                    narrow(Edit(Mass + i, Positive, LongestCell), 9),
                    narrow(Edit(Stoich + i, Anything, LongestCell), 5)};
    }
    for (int i = 0; i < column.size(); ++i) rows[i] << column[i];
    return Group("Material", {{title}, {Rows(rows)}, {Beside({Button(Dictionary, "Compound dictionary", "text")})}});
}

QWidget* TThicknessDlg::ThicknessBox(int id, const char* title, int firstCell, QButtonGroup* units)
{
    QList<Row> rows;
    for (int cell : {firstCell, firstCell + 1}) {
        QRadioButton* choice = Radio(InputUnit + cell, "");
        units->addButton(choice);
        QLabel* unit = Label(UnitName + cell);
        unit->setMinimumWidth(fontMetrics().horizontalAdvance("mg/cm2"));
        rows << Row{choice, Edit(Thickness + cell, Real, LongestCell), unit};
    }
    return Add(id, Group(title, rows));
}

QList<Row> TThicknessDlg::MaterialRows(const QList<Cell>& column, const QList<QWidget*>& boxes)
{
    QWidget* composition = CompositionBox(column);
    QWidget* state = Group("State", {{Beside({Radio(Solid, "Solid"), Radio(Gas, "Gas")})},
                                     {"Density", Edit(Density, Real, LongestCell), "g/cm3"},
                                     {KeepPlace(Button(CalculateDensity, "Calculate density", "calculator"))}});
    QWidget* dimension =
        Group("Dimension", {{Radio(SmallUnits, "mg/cm2 && micron")}, {Radio(LargeUnits, "g/cm2 && mm")}});
    auto* units = new QButtonGroup(this);
    QWidget* normal = ThicknessBox(NormalGroup, "Thickness at 0 degrees", ThicknessUnit::Micron, units);
    QWidget* effective = ThicknessBox(EffectiveGroup, "Effective Thickness", ThicknessUnit::MicronPath, units);
    QWidget* angle = Add(AngleGroup, Group("Angle", {{Edit(Angle, Positive, LongestCell), "degrees"},
                                                     {Button(CalculateAngle, "Calculate", "calculator")}}));
    auto* upper = new QGridLayout;
    upper->setSpacing(10);
    upper->addWidget(composition, 0, 0, 2, 1);
    upper->addWidget(state, 0, 1);
    upper->addWidget(dimension, 1, 1);
    return {{upper},
            {Evenly(QList{normal, effective, angle} + boxes)},
            {Beside({"Atoms quantity / cm2", Label(AtomsPerCm2), Gap(),
                     CheckBox(UseForChargeStates, "Use in Q-state calculations")})}};
}

QWidget* TThicknessDlg::DefectButton()
{
    QWidget* button = Button(Defect, "Thickness defect", "material");
    On(Defect, [this] { TDefectDlg(Here(), material).exec(); });
    return button;
}

void TThicknessDlg::Start()
{
    MaterialDialogAccepted() = false;
    if (mode == Detector) material.ClearFlags(ThicknessUnit::MgCm2);
    BindControls();
    RequireSoundCells();
    Show(UseForChargeStates, HasChargeStateChoice());
    if (HasChargeStateChoice()) {
        Check(UseForChargeStates, block->GetUseForChargeStates());
        Store([this] { block->SetUseForChargeStates(IsChecked(UseForChargeStates)); });
    }
    Enable(Angle, HasThickness());
    Enable(CalculateAngle, mode == General);
    for (int cell = 0; cell < 4; ++cell)
        for (int id : {InputUnit + cell, Thickness + cell})
            Enable(id, mode == General || (mode == Detector && !(cell & ThicknessUnit::MgCm2)));
    for (int id : {Solid, Gas}) Enable(id, mode == General || mode == MaterialOnly);
    for (int id : {SmallUnits, LargeUnits}) Enable(id, mode != GasToFill);
    SetReadOnly(Density, mode == GasToFill);
    FillCells();
}

bool TThicknessDlg::HasChargeStateChoice() const { return block && mode == General && Options().chargeStatesOn; }

// An impossible value, as most numbers are at some moment of their typing, leaves the material alone.
void TThicknessDlg::BindControls()
{
    for (int row = 0; row < Compound::MaxIngredients; ++row) {
        const auto onCell = [=, this](int id, std::function<void()> read) {
            On(id, [=, this] {
                read();
                ShowIngredient(row, id);
                RecalcDensity();
            });
        };
        onCell(ElementZ + row, [=, this] { material.SetIngredientZ(row, int(Number(ElementZ + row))); });
        onCell(Symbol + row, [=, this] { material.SetIngredientByName(row, Trim(Text(Symbol + row)) + " "); });
        onCell(Mass + row, [=, this] {
            if (Number(Mass + row) > 0) material.SetIngredientMass(row, Number(Mass + row));
        });
        onCell(Stoich + row, [=, this] {
            if (const int atoms = AtomsIn(Text(Stoich + row))) material.SetIngredientAtoms(row, atoms);
        });
        On(Used + row, [=, this] {
            material.SetIngredientUsed(row, IsChecked(Used + row));
            UpdateIngredientRow(row);
            RecalcDensity();
        });
        On(PeriodicTable + row, [=, this] { CmPeriodicTable(row); });
    }
    for (int cell = 0; cell < 4; ++cell) {
        On(InputUnit + cell, [=, this] { CmThicknessUnit(cell); });
        On(Thickness + cell, [=, this] {
            if (!std::isfinite(Number(Thickness + cell))) return;
            material.SetThicknessValue(Number(Thickness + cell));
            ShowThicknesses(cell);
        });
    }
    On(Density, [this] {
        if (Number(Density) > 0 && std::isfinite(Number(Density))) material.SetDensity(Number(Density));
        ShowThicknesses(GetInputCell());
    });
    On(Angle, [this] {
        if (IsTiltPossible(Number(Angle))) material.SetAngle(Number(Angle));
        ShowThicknesses(GetInputCell());
    });
    for (int id : {Solid, Gas}) On(id, &TThicknessDlg::CmState);
    for (int id : {SmallUnits, LargeUnits}) On(id, &TThicknessDlg::CmDimension);
    On(CalculateDensity, &TThicknessDlg::CmCalculateDensity);
    On(Dictionary, [this] {
        if (!TCompoundDlg(Here(), material).exec()) return;
        if (mode == GasToFill && material.IsSolid()) {    // as its vapour
            material.SetGas();
            material.UpdateDensity();
        }
        FillCells();
    });
    On(CalculateAngle, [this] {
        if (TThickAngleDlg(Here(), material).exec()) FillCells();
    });
}

void TThicknessDlg::RequireSoundCells()
{
    const auto requireOfElements = [this](std::function<bool(int)> good, const char* text, const char* caption) {
        for (int row = 0; row < Compound::MaxIngredients; ++row)
            Require([=, this] { return !material.IsIngredientUsed(row) || good(row); }, text, caption);
    };
    requireOfElements([this](int row) { return AtomsIn(Text(Stoich + row)) > 0; }, "Check Stoich. in Compound!",
                      "Error");
    requireOfElements([this](int row) {
        const CIngradient& element = material.GetIngredient(row);
        return Number(Mass + row) >= element.GetZ() && SameText(Trim(Text(Symbol + row)), element.GetSymbol());
    }, "Check cells!", "Error!");
    Require([this] { return Number(Density) > 0; });
    Require([this] { return !HasThickness() || IsTiltPossible(Number(Angle)); });
    Require([this] { return (block ? FindUnsavable(*block) : FindUnsavable(material, !HasThickness())).empty(); });
}

// ---------------------------------------------------------------- showing the material

void TThicknessDlg::FillCells()
{
    SetNumber(Angle, "%.3f", material.GetAngle());
    SetNumber(Density, "%.5g", material.GetDensity());
    for (int row = 0; row < Compound::MaxIngredients; ++row) {
        Check(Used + row, material.IsIngredientUsed(row));
        Enable(Used + row, row > 0 && material.MayBeMixture());
        UpdateIngredientRow(row);
    }
    Enable(Dictionary, material.MayBeMixture());
    Check(material.IsSolid() ? Solid : Gas);
    Check(material.TestFlags(ThicknessUnit::Mm) ? LargeUnits : SmallUnits);
    UpdateStoichVisibility();
    ShowThicknesses();
    ShowInputCell();
}

void TThicknessDlg::ShowIngredient(int row, int exceptCell)
{
    const CIngradient& element = material.GetIngredient(row);
    if (exceptCell != ElementZ + row) SetText(ElementZ + row, std::to_string(element.GetZ()));
    if (exceptCell != Symbol + row) SetText(Symbol + row, element.GetSymbol());
    if (exceptCell != Mass + row) SetNumber(Mass + row, "%.3f", element.GetElementMass());
    if (exceptCell != Stoich + row) SetText(Stoich + row, std::to_string(element.atoms));
}

void TThicknessDlg::UpdateIngredientRow(int row)
{
    const bool used = material.IsIngredientUsed(row);
    ShowIngredient(row);
    Enable(ElementZ + row, used);
    for (int column : {Symbol, PeriodicTable, Mass, Stoich}) Show(column + row, used);
}

void TThicknessDlg::UpdateStoichVisibility()
{
    const bool counted = material.IsMixture() || material.IsGas() || material.GetIngredientAtoms(0) <= 0;
    Show(StoichHeading, counted);
    Show(Stoich, counted);
    if (!counted) SetText(Stoich, std::to_string(material.GetIngredientAtoms(0)));
    Show(CalculateDensity, material.IsGas() && mode != GasToFill);
}

void TThicknessDlg::RecalcDensity()
{
    SetNumber(Density, "%.5g", material.UpdateDensity());
    UpdateStoichVisibility();
    ShowThicknesses(GetInputCell());
}

void TThicknessDlg::ShowThicknesses(int exceptCell)
{
    ShowDefect();
    for (int cell = 0; cell < 4; ++cell) {
        const int unit = cell | (material.GetUnit() & ThicknessUnit::Mm);
        if (cell != exceptCell) SetNumber(Thickness + cell, "%.8g", material.GetThicknessInUnit(unit));
        SetText(UnitName + cell, material.GetUnitName(0, unit));
    }
    SetText(AtomsPerCm2, Format("%.2e", 1e27 * std::abs(material.GetAtomsPerMillibarn())));
    SetText(Title, material.GetTitle(0));
    UpdateDerivedValues();
}

void TThicknessDlg::ShowInputCell()
{
    const int input = GetInputCell();
    Check(InputUnit + input);
    if (!HasThickness()) return;
    for (int cell = 0; cell < 4; ++cell) SetReadOnly(Thickness + cell, cell != input);
    auto* typed = static_cast<QLineEdit*>(Control(Thickness + input));
    typed->setFocus();
    typed->selectAll();
}

// ---------------------------------------------------------------- choices and buttons

void TThicknessDlg::CmThicknessUnit(int cell)
{
    material.SetUnit(cell | (material.GetUnit() & ThicknessUnit::Mm));
    ShowThicknesses();
    ShowInputCell();
}

void TThicknessDlg::CmDimension()
{
    material.SetUnit(GetInputCell() | (IsChecked(LargeUnits) ? ThicknessUnit::Mm : 0));
    ShowThicknesses();
}

void TThicknessDlg::CmState()
{
    if (IsChecked(Solid) == material.IsSolid()) return;    // a second click must not cost the typed density
    IsChecked(Solid) ? material.SetSolid() : material.SetGas();
    RecalcDensity();
}

void TThicknessDlg::CmPeriodicTable(int row)
{
    TPTDlg table(Here());
    table.exec();
    if (table.ChosenElementZ() == 0) return;
    material.SetIngredientZ(row, table.ChosenElementZ());
    ShowIngredient(row);
    RecalcDensity();
}

void TThicknessDlg::CmCalculateDensity()
{
    struct GasState { double temperature_K = 293.15, pressure_Torr = 760; };
    static LastChoice<GasState> offered;
    double density_gcm3 = 0, densityAt760_gcm3 = 0;
    if (!TGasDenDlg(Here(), material, offered->temperature_K, offered->pressure_Torr, density_gcm3, densityAt760_gcm3).exec())
        return;
    material.SetDensity(density_gcm3);
    SetNumber(Density, "%.5g", density_gcm3);
    ShowThicknesses(GetInputCell());
}

// ---------------------------------------------------------------- the end

void TThicknessDlg::done(int result)
{
    if (result == Accepted) {
        MaterialDialogAccepted() = true;
        commands.Post(RedrawViews);
    } else if (snapshot) {
        snapshot->Restore();
        if (Optics().recalculations != recalculations) RecalculateOptics();    // lenses followed the layer taken back
        commands.Post(CheckRates);
        commands.Post(RedrawViews);
    } else {
        material = backup;
    }
    if (snapshot) snapshot->Release();
    Dialog::done(result);
}
