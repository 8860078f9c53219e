#include "utilities/physical/physcalculdlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/lastchoice.h"
#include "dialogs/materials/thicknessdlg.h"
#include "experiment/windowsettings.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/fusion/fusionenergies.h"
#include "transport/chargestates.h"
#include "ui/icons.h"
#include "ui/picture.h"
#include "ui/windowtools.h"
#include "windows/blockdialogs.h"
#include "windows/followsetup.h"

#include <QtWidgets>

namespace {

constexpr int UnitOffset = 10;

const Compound& MaterialOf(const BLOCK* block) { return static_cast<const BLOCK_Compound*>(block)->material; }

}  // namespace

double& TPhysCalculDlg::LastBrho()
{
    struct Typed { double brho_Tm = 1; };
    static LastChoice<Typed> last;
    return last->brho_Tm;
}

TPhysCalculDlg::TPhysCalculDlg(Host host)
    : TCN1Dlg(host, SettingFragment(), "Physical calculator", ChartButton::InPlace, Derived())
{
    using namespace IonInput;
    setWindowFlags(Qt::Window);    // stays open for long, and must not always cover the chart
    TPhysCalculDlg::OnNewNucleus();
    given.rangeMaterial = WindowOptions().calculatorRange;
    if (const std::vector<BLOCK*> last = ListFinalMaterials(); !last.empty()) {
        given.layer = MaterialOf(last.front());
        if (!(given.layer.GetThickness() > 0)) given.layer.SetThickness(100, ThicknessUnit::Micron);
    }

    QList<Row> kinematics, methods;
    for (int input = Energy; input <= Gamma; ++input) kinematics << InputRow(input);
    kinematics << Row{"Ion mass =", Label(IonMass), "amu"};
    for (const char* name : {"Energy loss", "Charge states", "Energy straggling", "Angular straggling"})
        methods << Row{name, Label(Method + int(methods.size()))};
    QWidget* equilibrium = Add(EquilibriumGroup, Group("", {ResultRow(EquilibriumThickness, "Thickness", "mg/cm2"),
                                                            ResultRow(MeanCharge, "Charge State <Q>", ""),
                                                            ResultRow(ChargeWidth, "dQ (sigma)", ""),
                                                            {Label(ChargeWarning)}}));
    Arrange({{Rows({{NucleusBox("Ion")}, {Group("Kinematics", kinematics)}}),
              Rows({{RangeBox(), LayerBox()}, {Group("Calculation method of", methods), equilibrium}, {BlockTable()}})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    findChild<QDialogButtonBox*>()->addButton(Button(Print, "Print", "print"), QDialogButtonBox::ActionRole);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    Tint(this, {213, 213, 255}, {85, 0, 0});

    auto* inputs = new QButtonGroup(this);
    for (int input = 0; input < Count; ++input) inputs->addButton(static_cast<QRadioButton*>(Control(InputChoice + input)));
    OnHelp(18876);
    On(Print, [this] { PrintDialog(*this, user); });
    FollowSetup(this, [this] { Recalculate(); });

    Check(InputChoice + active);
    SetText(InputCell + active, Format("%.4f", brho_Tm));
    SetNumber(RestEnergy, "%.3f", 0);
    SelectInput(active);
    ShowNucleus();
}

Row TPhysCalculDlg::InputRow(int input)
{
    const IonQuantity& quantity = IonQuantities[input];
    Row row = {Radio(InputChoice + input, quantity.label)};
    if (input == IonInput::AfterBlock) {
        row << ComboBox(InputCell + input);
        KeepPlaceWhenHidden(Control(InputCell + input));
    } else
        row << Edit(InputCell + input, quantity.characters, 20) << Label(InputUnit + input, quantity.unit);
    On(InputChoice + input, [=, this] { SelectInput(input); });
    On(InputCell + input, &TPhysCalculDlg::Recalculate);
    return row;
}

Row TPhysCalculDlg::ResultRow(int id, const char* label, const char* unit)
{
    return {label, Label(id), Label(id + 100, unit)};
}

QWidget* TPhysCalculDlg::RangeBox()
{
    const auto pair = [this](int id, const char* label, const char* more) {
        return QList<Row>{{label, Label(id), Label(id + UnitOffset)}, {more, Label(id + 1), Label(id + 1 + UnitOffset)}};
    };
    QList<Row> rows = {{Beside({Button(RangeButton, "Range and Energy Loss to"), Label(RangeMaterial)})},
                       InputRow(IonInput::RangeByMass), InputRow(IonInput::RangeByLength)};
    rows << pair(RangeStraggling, "dRange (sigma)", "") << Row{"Energy Remain.", Edit(RestEnergy, "0-9.eE+ ", 20), "MeV/u"}
         << pair(RestThickness, "Material thickness", "for energy rest");
    On(RestEnergy, &TPhysCalculDlg::Recalculate);
    On(RangeButton, [this] {
        // A range that was typed belongs to the old material and unit: the energy stays.
        const double energy_MeVu = ReadEnergy();
        if (!TThicknessDlg(Here(), given.rangeMaterial, "Range to", TThicknessDlg::MaterialOnly).exec()) return;
        for (int input : {IonInput::RangeByMass, IonInput::RangeByLength})
            SetValue(InputCell + input, "%.6g", IonFigures(given, energy_MeVu).inputs[input]);
        Recalculate();
    });
    return Group("Range", rows);
}

QWidget* TPhysCalculDlg::LayerBox()
{
    QWidget* box = Group("Layer", {{Beside({Button(LayerButton, "after/into"), Label(LayerMaterial)})},
                                   InputRow(IonInput::EnergyBehind),
                                   ResultRow(Loss, "Energy Loss", "MeV"),
                                   ResultRow(EnergyStraggling, "Energy Strag.(sigma)", "MeV/u"),
                                   ResultRow(AngularStraggling, "Angular Strag.(sigma)", "mrad (plane)"),
                                   ResultRow(LateralSpread, "Lateral spread (sigma)", "microns"),
                                   ResultRow(BareBrho, "Brho (for Q=Z)", "Tm")});
    On(LayerButton, [this] {
        TThicknessDlg(Here(), given.layer, "Choose material").exec();
        Recalculate();
    });
    return box;
}

QWidget* TPhysCalculDlg::BlockTable()
{
    QTreeWidget* table = Table(BlockList, {"Block", "Z \\ Thickness", "MeV/u", "MeV", "MeV", "<Q>"});
    int column = 2;
    for (const char* hint : {"Energy behind the block", "Total energy behind the block", "Energy loss in the block",
                             "Mean charge behind the block"})
        table->headerItem()->setToolTip(column++, hint);
    table->header()->setSectionResizeMode(QHeaderView::Stretch);
    for (int wide : {0, 1}) table->header()->setSectionResizeMode(wide, QHeaderView::ResizeToContents);
    TintList(table, {220, 230, 249}, {50, 0, 100});
    OnDoubleClick(BlockList, [this] { EditBlockMaterial(); });
    return Group("Block list: energy behind each block, in all, and lost in it", {{table}});
}

// It comes with the charge that it has behind the target.
void TPhysCalculDlg::OnNewNucleus()
{
    Creglage ion(nucleus);
    TakeChargesOfLine(ion);
    nucleus.SetQ(ion.GetCharge(0));
}

void TPhysCalculDlg::SelectInput(int input)
{
    active = input;
    for (int other = 0; other < IonInput::Count; ++other)
        if (other != IonInput::AfterBlock) SetReadOnly(InputCell + other, other != active);
    Show(InputCell + int(IonInput::AfterBlock), active == IonInput::AfterBlock);
    if (active == IonInput::AfterBlock) Recalculate();
}

double TPhysCalculDlg::ReadEnergy()
{
    if (active == IonInput::AfterBlock) return CalcEnergyAfterBlock(nucleus, *after.Find());
    const int cell = InputCell + active;
    // Nothing is as fast as light, or lighter than at rest.
    const double fastest = active == IonInput::Beta ? 1 : active == IonInput::Velocity ? 29.9792458 : HUGE_VAL;
    if (Number(cell) >= fastest || (active == IonInput::Gamma && Number(cell) < 1)) {
        SetText(cell, active == IonInput::Gamma ? "1" : "0.10");
        static_cast<QLineEdit*>(Control(cell))->selectAll();
    }
    return HasValue(Value(cell)) ? IonQuantities[active].toEnergy(given, Value(cell)) : 0;
}

void TPhysCalculDlg::Recalculate()
{
    after.Follow(ListBlocksOfKnownEnergy());
    const bool isIon = GetNucleusState() != -1;
    if (isIon) given.ion = nucleus;
    given.restEnergy_MeVu = Value(RestEnergy);
    const double energy_MeVu = isIon ? ReadEnergy() : 0;
    const IonFigures figures(given, energy_MeVu);

    for (int input = 0; input < IonInput::Count; ++input)
        if (input != active && input != IonInput::AfterBlock)
            SetValue(InputCell + input, IonQuantities[input].format, figures.inputs[input]);
    if (HasValue(figures.inputs[IonInput::Brho])) brho_Tm = figures.inputs[IonInput::Brho];
    SetValue(IonMass, "%.4f", isIon ? nucleus.GetIonMassAtOwnQ() : NoValue);
    const OptionRecord& options = Options();
    int id = Method;
    for (int method : {options.energyLossMethod, options.chargeModel, options.energyStragglingMethod, options.angularStragglingMethod})
        SetText(id++, std::to_string(method));
    ShowMatter(figures);
    UpdateBlockTable(energy_MeVu);
}

void TPhysCalculDlg::ShowMatter(const IonFigures& figures)
{
    SetText(RangeMaterial, given.rangeMaterial.GetTitle(-1));
    for (int i : {0, 1}) {
        const int unit = i ? given.GetLengthUnit() : given.GetMassUnit();
        SetValue(RangeStraggling + i, "%.5g", given.InUnit(figures.rangeStraggling_mgcm2, unit));
        SetValue(RestThickness + i, "%.5g", given.InUnit(figures.restThickness_mgcm2, unit));
        for (int id : {InputUnit + int(IonInput::RangeByMass), RangeStraggling + UnitOffset, RestThickness + UnitOffset})
            SetText(id + i, given.rangeMaterial.GetUnitName(0, unit));
    }
    SetText(LayerMaterial, given.layer.GetTitle(1));
    SetValue(Loss, "%.5g", figures.loss_MeV);
    SetValue(EnergyStraggling, "%.5g", figures.energyStraggling_MeVu);
    SetValue(AngularStraggling, "%.5g", figures.angularStraggling_mrad);
    SetValue(LateralSpread, "%.5g", figures.lateralSpread_um);
    SetValue(BareBrho, "%.4f", figures.bareBrho_Tm);
    SetText(EquilibriumGroup, "Equilibrium values for material \"" + given.layer.GetTitle(-1) + "\"");
    SetValue(MeanCharge, "%.2f", figures.meanCharge);
    SetValue(ChargeWidth, "%.2f", figures.chargeWidth);
    const std::string warning = GetChargeModelWarning(figures.inputs[IonInput::Energy]);
    SetText(ChargeWarning, warning.empty() ? "\n" : warning);    // its two lines keep their place
    SetValue(EquilibriumThickness, "%.5g", figures.equilibriumThickness_mgcm2);
    if (figures.equilibriumThickness_mgcm2 == 0) SetText(EquilibriumThickness, "***");
}

void TPhysCalculDlg::UpdateBlockTable(double energy_MeVu)
{
    auto* table = static_cast<QTreeWidget*>(Control(BlockList));
    const int chosen = std::max(Chosen(BlockList), 0);
    table->clear();
    const std::vector<BLOCK*> blocks = ListFinalMaterials();
    const std::vector<LayerPassage> passages = PassLayers(given.ion, energy_MeVu, blocks);
    for (size_t i = 0; i < blocks.size(); ++i) {
        const LayerPassage& row = passages[i];
        QStringList texts;
        for (const std::string& text : {blocks[i]->GetName(), MaterialOf(blocks[i]).GetTitle(!blocks[i]->IsFaradayCup()),
                                        ValueText("%.5g", row.energy_MeVu), ValueText("%.5g", row.total_MeV),
                                        ValueText("%.5g", row.loss_MeV), ValueText("%.2f", row.meanCharge)})
            texts << QString::fromStdString(text);
        (new QTreeWidgetItem(table, texts))->setIcon(0, Icon(BlockIcon(*blocks[i])));
    }
    Choose(BlockList, std::min(chosen, table->topLevelItemCount() - 1));
}

void TPhysCalculDlg::EditBlockMaterial()
{
    Recalculate();    // the line may have changed a moment ago
    const std::vector<BLOCK*> blocks = ListFinalMaterials();
    if (const int row = Chosen(BlockList); row >= 0 && blocks[row]->GetKind() == BlockKind::Material)
        EditBlock(Here(), *blocks[row]);
    Recalculate();
}

void TPhysCalculDlg::done(int result)
{
    LastBrho() = brho_Tm;
    WindowOptions().calculatorRange = given.rangeMaterial;
    TCN1Dlg::done(result);
}
