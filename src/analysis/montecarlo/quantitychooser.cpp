#include "analysis/montecarlo/quantitychooser.h"

#include "beamline/block.h"
#include "montecarlo/quantities.h"
#include "ui/windowtools.h"

#include <QtWidgets>

static const char* const ButtonTexts[QuantityChooser::ButtonCount] = {
    "X", "X '  (T)", "Y", "Y '  (P)", "dP/P", "Radial  [ f(X,Y) ]", "Angle [ f(X ',Y')]", "Energy", "TKE", "Momentum",
    "Brho", "Erho", "Energy Loss", "Range", "Envelope", "Energy Deposition", "Time of flight", "Length",
    "Velocity", "Ion parameters (M,Z,q...)"};

QuantityChooser::QuantityChooser(Dialog& dialog, int which, const std::function<void(int, QWidget*)>& add,
                                 std::function<void()> changed)
    : dialog(dialog), which(which)
{
    auto* together = new QButtonGroup(&dialog);
    for (int i = 0; i < ButtonCount; ++i) {
        auto* button = new QRadioButton(ButtonTexts[i]);
        together->addButton(button);
        add(Id(FirstQuantity + i), button);
    }
    QObject::connect(together, &QButtonGroup::buttonClicked, &dialog, changed);
    for (const int id : {Block, Start, Stop, Velocity, IonParameter}) {
        auto* list = new QComboBox;
        add(Id(id), list);
        QObject::connect(list, &QComboBox::activated, &dialog, changed);
    }
    auto* rf = new QCheckBox("Cyclotron RF-signal");
    add(Id(RfSignal), rf);
    QObject::connect(rf, &QCheckBox::clicked, &dialog, changed);
    add(Id(PlaceLabel), new QLabel("After BLOCK"));
    for (const int id : {RfSignal, PlaceLabel}) KeepPlaceWhenHidden(dialog.Control(Id(id)));

    std::vector<std::string> velocities;
    for (int q = RayQuantity::Velocity; q <= RayQuantity::VelocityXY; ++q) velocities.push_back(RayQuantities[q].label);
    dialog.SetLines(Id(Velocity), velocities);
    dialog.SetLines(Id(IonParameter), {"Mass (amu)", "A  (mass number)", "Z  (atomic number)", "N  (neutron number)",
                                       "q  (ion charge)", "Z-q", "A/q", "A-2q", "A-3q"});
    FillBlocks();
}

QWidget* QuantityChooser::MakeBox(const char* title, QWidget* besideBlock)
{
    const auto control = [&](int id) { return dialog.Control(Id(id)); };
    const auto withUnit = [&](int i) {
        return Row{control(FirstQuantity + i),
                   i == RayQuantity::Deposition ? "MeV/mm" : RayQuantities[i].unit};
    };
    constexpr int Half = VelocityButton / 2;
    QList<Row> quantities;
    for (int i = 0; i < Half; ++i) quantities << withUnit(i) + withUnit(Half + i);
    Row place{control(PlaceLabel), control(Block)};
    if (besideBlock) place << besideBlock;
    return Group(title, {{Rows({place})},
                         {Rows(quantities)},
                         {Rows({{control(FirstQuantity + VelocityButton), control(Velocity)},
                                {control(FirstQuantity + IonButton), control(IonParameter)}})},
                         {Rows({{"Start", control(Start), Gap()}, {"Stop", control(Stop), control(RfSignal)}})}});
}

int QuantityChooser::GetButton() const
{
    for (int i = 0; i < ButtonCount; ++i)
        if (dialog.IsChecked(Id(FirstQuantity + i))) return i;
    return 0;
}

int QuantityChooser::GetQuantity() const
{
    const int button = GetButton();
    if (button == VelocityButton) return RayQuantity::Velocity + std::max(dialog.Chosen(Id(Velocity)), 0);
    return button == IonButton ? RayQuantity::Mass + std::max(dialog.Chosen(Id(IonParameter)), 0) : button;
}

void QuantityChooser::SetQuantity(int quantity)
{
    if (quantity >= RayQuantity::Mass) dialog.Choose(Id(IonParameter), quantity - RayQuantity::Mass);
    else if (quantity >= RayQuantity::Velocity) dialog.Choose(Id(Velocity), quantity - RayQuantity::Velocity);
    SetButton(quantity >= RayQuantity::Mass ? IonButton : std::min<int>(quantity, VelocityButton));
}

static int FindLine(const std::vector<BLOCK*>& list, const BLOCK* block, int otherwise)
{
    const auto place = std::find(list.begin(), list.end(), block);
    return place != list.end() ? int(place - list.begin()) : std::clamp(otherwise, 0, int(list.size()) - 1);
}

void QuantityChooser::FillBlocks()
{
    const auto fill = [&](int id, const std::vector<BLOCK*>& before, const std::vector<BLOCK*>& now) {
        const int line = dialog.Chosen(id);
        std::vector<std::string> names;
        for (const BLOCK* block : now) names.push_back(block->GetName());
        dialog.SetLines(id, names);
        dialog.Choose(id, FindLine(now, line >= 0 ? before[line] : nullptr, line));
    };
    const std::vector<BLOCK*> oldBlocks = std::exchange(blocks, ListRayBlocks());
    const std::vector<BLOCK*> oldMaterials = std::exchange(materials, ListRayMaterials());
    fill(Id(Block), oldBlocks, blocks);
    fill(Id(Start), oldMaterials, materials);
    fill(Id(Stop), oldMaterials, materials);
}

void QuantityChooser::ChooseBlocks(const BLOCK* block, const BLOCK* start, const BLOCK* stop)
{
    dialog.Choose(Id(Block), FindLine(blocks, block, 0));
    dialog.Choose(Id(Start), FindLine(materials, start, 0));
    dialog.Choose(Id(Stop), FindLine(materials, stop, 0));
}

TransPlot_component QuantityChooser::GetComponent() const
{
    TransPlot_component component(GetQuantity(), blocks[dialog.Chosen(Id(Block))], materials[dialog.Chosen(Id(Start))],
                                  materials[dialog.Chosen(Id(Stop))]);
    component.foldWithRF = dialog.IsChecked(Id(RfSignal));
    return component;
}

void QuantityChooser::Update(bool active, bool blockIsFree, bool into)
{
    const int button = GetButton();
    const bool two = RayQuantity::NeedsTwoBlocks(button), isTime = button == RayQuantity::TimeOfFlight;
    const bool againstRF = isTime && dialog.IsChecked(Id(RfSignal));
    if (againstRF) dialog.Choose(Id(Stop), 0);    // the RF tells when the beam hits the target

    for (int i = 0; i < ButtonCount; ++i) dialog.Enable(Id(FirstQuantity + i), active);
    dialog.SetText(Id(PlaceLabel), into || RayQuantity::IsTakenInside(button) ? "Into block" : "After BLOCK");
    dialog.Show(Id(PlaceLabel), !two);
    dialog.Enable(Id(Block), active && blockIsFree && !two);
    dialog.Enable(Id(Start), active && two);
    dialog.Enable(Id(Stop), active && two && !againstRF);
    dialog.Show(Id(RfSignal), isTime);
    dialog.Enable(Id(RfSignal), active);
    dialog.Enable(Id(Velocity), active && button == VelocityButton);
    dialog.Enable(Id(IonParameter), active && button == IonButton);
}
