#include "dialogs/optics/dob.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "dialogs/optics/blockcalibrationdlg.h"
#include "nucdata/reglage.h"
#include "platform/options.h"
#include "transport/transmission.h"
#include "ui/icons.h"
#include "ui/windowtools.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>

TDOB::TDOB(Host host, BLOCK_Optic& block, int features, int selectedRow)
    : TOpticBlockDlg(host, block), selectedRow(selectedRow), features(features)
{
    std::swap(refusal, refusalCaption);
}

void TDOB::Start()
{
    SetReadOnly(BlockCharge, !Options().chargeStatesOn);
    if (features & HasCalibration) ReadCalibrationFile();
    TOpticBlockDlg::Start();
    Control(Value + selectedRow)->setFocus();
}

bool TDOB::IsElement() const { return block.GetSEMethod() == ElementMode::Element; }

bool TDOB::IsLinked() const { return !block.GetCosyFileName().empty(); }

// ---------------------------------------------------------------- the reference rows

QList<Row> TDOB::ReferenceRows(const std::vector<ReferenceRow>& rows)
{
    rowCount = int(rows.size());
    firstSelectable = rows[0].alwaysTyped;
    std::vector<const char*> labels;
    for (int r = firstSelectable; r < rowCount; ++r) labels.push_back(rows[r].label);
    const QList<Row> selectors = LiveChoice(Selector + firstSelectable, labels,
                                            {[this] { return selectedRow - firstSelectable; },
                                             [this](double place) {
                                                 selectedRow = firstSelectable + int(place);
                                                 UpdateReferenceRow();
                                                 Control(Value + selectedRow)->setFocus();
                                             }});

    QList<Row> lines;
    for (int r = 0; r < rowCount; ++r) {
        lines << Row{r < firstSelectable ? Cell(rows[r].label) : selectors[r - firstSelectable][0],
                     LiveCell(Value + r, Real, rows[r].format, rows[r].value), Label(Unit + r, rows[r].unit),
                     Beside({ToolButton(Plus + 2 * r, "plus", "Raise by the tweak percentage"),
                             ToolButton(Minus + 2 * r, "minus", "Lower by the tweak percentage")})};
        for (const int sign : {+1, -1})
            On((sign > 0 ? Plus : Minus) + 2 * r, [=, this] {
                EnterValue(Value + r, GetCellValue(Value + r) * (1 + sign * 0.01 * Options().TweakPercent));
            });
    }
    auto* warning = Label(WarningPicture);
    warning->setPixmap(Icon("warning").pixmap(fontMetrics().height() * 3 / 2));
    warning->setToolTip("A cell of this dialog has an invalid value");
    KeepPlaceWhenHidden(warning);
    const auto isTweak = [](double percent) { return percent > 0 && percent < 50; };
    return lines << Row{"Tweak", LiveCell(Tweak, Positive, "%.3f", Options().TweakPercent, isTweak), "%", warning};
}

Live TDOB::ByCalibration(CalibrationTable::Column column, Live fieldRead)
{
    return {[=, this] { return calibration.Lookup(CalibrationTable::FieldRead, column, fieldRead.get()); },
            [=, this](double value) { fieldRead.set(calibration.Lookup(column, CalibrationTable::FieldRead, value)); }};
}

void TDOB::ReadCalibrationFile()
{
    using enum CalibrationTable::Column;
    ReadBlockCalibration(user, block, calibration, {Current, FieldRead, FieldSet});
    // Only a table tells the set field and the current.
    ShowRow(Selector + 2, calibration.GetColumns() > 2);
    ShowRow(Selector + 3, !calibration.IsEmpty());
    if (Control(Value + selectedRow)->isHidden() && selectedRow > 1) selectedRow = firstSelectable;
}

void TDOB::CmCalibrationFile()
{
    if (!TBlockCalibrationDlg(Here(), block).exec()) return;
    snapshot.KeepCalibration();
    selectedRow = firstSelectable;
    ReadCalibrationFile();
}

void TDOB::UpdateControls()
{
    for (int r = 0; r < rowCount; ++r) {
        const bool typed = r == selectedRow || r < firstSelectable;
        SetReadOnly(Value + r, !typed);
        Enable(Plus + 2 * r, typed);
        Enable(Minus + 2 * r, typed);
    }
    if (Has(AllowRemote)) Show(AllowRemote, IsElement() && !IsLinked());
    if (Has(LinkPicture)) Show(LinkPicture, IsLinked());
}

// ---------------------------------------------------------------- charge, mode and neighbours

QList<Row> TDOB::CommonRows()
{
    const Live charge([this] { return block.GetZmQ(); }, [this](double typed) { ApplyBlockCharge(int(typed)); });
    LiveCell(BlockCharge, Digits, "%.0f", charge)->setMaxLength(3);
    QList<Row> lines = {{Beside({"Setting Charge state for the Block (Z-Q)", Control(BlockCharge)})}, {NeighbourBox()}};
    if (features & (HasModes | HasRemoteSwitch))
        LiveBox(AllowRemote, "Allow remote matrices calculation", block.remotePermission);
    if (features & HasModes) lines << Row{ModeBox()};
    if (features & HasRemoteSwitch) lines << Row{Control(AllowRemote)};

    QList<QWidget*> tools = {AcceptancesButton(), OpticalMatrixButton(), GeneralSettingsButton()};
    if (features & HasCalibration)
        tools << ActionButton(CalibrationFile, "C&alibration file", "calibration", [this] { CmCalibrationFile(); });
    if (!(features & TunesAlone))
        tools << ActionButton(OtherBlocks, "Calculate other optic blocks", "tune", [this] { CalculateOtherBlocks(); });
    auto* grid = new QGridLayout;
    grid->setSpacing(7);
    for (int i = 0; i < tools.size(); ++i) grid->addWidget(tools[i], i / 2, i % 2);
    return lines << Row{grid};
}

QWidget* TDOB::NeighbourBox()
{
    // The setting fragment comes from the stripper or the target when no magnet is before this one.
    const BLOCK* previous = FindTunedUpstream(block.GetPrevEnabled());
    if (!previous) previous = Blocks().Stripper().GetThickness() > 0 ? &Blocks().Stripper() : Blocks().First();
    const auto nameOf = [](const BLOCK& b) { return QString::fromStdString(b.GetName()).replace("&", "&&"); };

    auto* line = new QHBoxLayout;
    QPushButton* button = ActionButton(FromPrevious, "", BlockIcon(*previous), [this] { CalcFromSettingFragment(); });
    button->setText(nameOf(*previous));
    if (!(features & TunesAlone)) line->addWidget(new QLabel("Previous"));
    line->addWidget(button, 1);
    if (!(features & TunesAlone)) {
        const BLOCK* const next = FindTunedDownstream(block.GetNextEnabled());
        button =
            ActionButton(FromNext, "none", next ? BlockIcon(*next) : "", [this] { GetBlockSettingForFragment(block); });
        if (next) button->setText(nameOf(*next));
        button->setEnabled(next);
        line->addWidget(new QLabel("Next"));
        line->addWidget(button, 1);
    }
    auto* box = new QGroupBox("Calculate the Values using the Setting fragment from");
    box->setLayout(line);
    return box;
}

void TDOB::SetTuningButton(const char* text, const char* icon)
{
    auto* button = static_cast<QPushButton*>(Control(FromPrevious));
    button->setText(text);
    button->setIcon(Icon(icon));
    static_cast<QGroupBox*>(button->parentWidget())->setTitle("Calculate the Values using the Setting fragment");
}

QWidget* TDOB::ModeBox()
{
    auto* link = Label(LinkPicture);
    link->setPixmap(Icon("link").pixmap(fontMetrics().height() * 3 / 2));
    link->setToolTip("The matrix comes from a COSY file");
    const QList<Row> modes =
        LiveChoice(SectionMode, {"S-block (Section)", "E-block (Element)"},
                   {[this] { return IsElement(); }, [this](double mode) { SetSectionElementMode(ElementMode(mode)); }});
    QWidget* const box = Group("Section-Element construction property",
                               {{modes[0][0], modes[1][0],
                                 Beside({ToolButton(ModeHelp, "help", "About sections and elements"), link})},
                                {Control(AllowRemote)}});
    On(ModeHelp, [this] { user.OpenPage(ManualPage("9_8/SE_blocks.pdf")); });
    return box;
}

void TDOB::ApplyBlockCharge(int electrons)
{
    block.SetZmQ(std::min(electrons, SettingFragment().GetZ() - 1));
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
}

void TDOB::SetSectionElementMode(ElementMode mode)
{
    block.SetCalculatedMatrix(mode);
    elementHasChanged = true;
    if (mode == ElementMode::Element)
        user.Show(Box::Note,
                  "This block is set as Element!\nIts matrix CAN be calculated by means of the code\n"
                  "Common purpose block legnth is set by the code.",
                  "\"E\"-block mode selected!");
    else
        user.Show(Box::Note,
                  "This block is set as Section!\nIts matrix CANNOT be calculated here.\n"
                  "Check block legnth, quad numbers!",
                  "\"S\"-block mode selected!");
}

Live TDOB::SizeOfElement(Live value)
{
    return value.Then([this] { elementHasChanged = true; });
}

void TDOB::UpdateOwnMatrix() { block.UpdateMatrix(); }

void TDOB::FollowElement()
{
    if (!std::exchange(elementHasChanged, false) || !IsElement() || IsLinked()) return;
    block.ClearHigherOrders();
    UpdateOwnMatrix();
    block.SetMatrixUnits(OpticsUnits::Mm);
}

bool TDOB::CmOpticalMatrix()
{
    FollowElement();
    return TOpticBlockDlg::CmOpticalMatrix();
}

void TDOB::CalcFromSettingFragment() { TuneBlockForFragment(block); }

// From here both ways, nearest first, so that each block finds its neighbour already set.
void TDOB::CalculateOtherBlocks()
{
    snapshot.TakeOthers();
    for (BLOCK_Optic* b = &block; (b = FindTunedUpstream(b->GetPrevEnabled()));) GetBlockSettingForFragment(*b);
    RetuneTunedBlocks(block.GetNextEnabled());
    commands.Run(RefreshSetup);
    commands.Post(RedrawViews);
}

// ---------------------------------------------------------------- the end

void TDOB::Warn()
{
    if (const char* warning = GetWarning()) user.Show(Box::Note, warning, Attention);
}

void TDOB::reject()
{
    TOpticBlockDlg::reject();
    Warn();
}

bool TDOB::MayAccept()
{
    Warn();
    FollowElement();
    block.referenceRow = selectedRow;
    return true;
}
