#include "dialogs/optics/dob.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/optics/lineoptics.h"
#include "nucdata/reglage.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "transport/transmission.h"
#include "ui/icons.h"
#include "windows/blockdialogs.h"
#include "windows/blockdialogs/blockoptiondlg.h"

#include <QtWidgets>

// What Cancel brings back. A change to element mode replaces the maps of the block, so they are kept as well.
struct TDOB::Saved {
    int ZmQ;
    ElementMode mode;
    OPTICAL_MATRIX matrix;
    SecondOrderMap second;
    std::vector<HighOrderElement> higherOrders;
};

static BLOCK* FindPrevious(BLOCK& block)
{
    if (BLOCK* tuned = FindTunedUpstream(block.GetPrevEnabled())) return tuned;
    if (Blocks().Stripper().GetThickness() > 0) return &Blocks().Stripper();
    return &Blocks().Target();
}

TDOB::TDOB(Host host, BLOCK_Optic& block, std::vector<ReferenceRow> rows, int features)
    : Dialog(host, block.GetName()), block(block), rows(std::move(rows)), selectedRow(block.referenceRow),
      features(features), previousBlock(FindPrevious(block)), nextBlock(FindTunedDownstream(block.GetNextEnabled())),
      saved(new Saved{block.GetZmQ(), block.GetSEMethod(), block.matrix, block.second, block.higherOrders})
{
    if (selectedRow < 0 || selectedRow >= static_cast<int>(this->rows.size())) selectedRow = 0;
}

// ---------------------------------------------------------------- layout

QList<Row> TDOB::ReferenceRows()
{
    QList<Row> lines;
    auto* together = new QButtonGroup(this);
    for (int r = 0; r < static_cast<int>(rows.size()); ++r) {
        auto* selector = Radio(Selector + r, rows[r].label);
        together->addButton(selector);
        lines << Row{selector, Edit(Value + r), Label(Unit + r, rows[r].unit),
                     Beside({ToolButton(Plus + 2 * r, "plus", "Raise by the tweak percentage"),
                             ToolButton(Minus + 2 * r, "minus", "Lower by the tweak percentage")})};
        On(Selector + r, &TDOB::UpdateReferenceRow);
        On(Value + r, [=, this] { ReadRowValue(r); });
        On(Plus + 2 * r, [=, this] { ApplyTweak(r, +1); });
        On(Minus + 2 * r, [=, this] { ApplyTweak(r, -1); });
    }
    auto* warning = Label(WarningPicture);
    const int side = fontMetrics().height() * 3 / 2;
    warning->setPixmap(Icon("warning").pixmap(side));
    warning->setToolTip("A cell of this dialog has an invalid value");
    QSizePolicy place = warning->sizePolicy();
    place.setRetainSizeWhenHidden(true);
    warning->setSizePolicy(place);
    lines << Row{"Tweak", Edit(Tweak, Positive), "%", warning};
    On(Tweak, &TDOB::ReadTweak);
    return lines;
}

QList<Row> TDOB::CommonRows()
{
    QList<Row> lines;
    lines << Row{Beside({"Setting Charge state for the Block (Z-Q)", Edit(BlockCharge, Digits, 3)})};
    On(BlockCharge, &TDOB::ApplyBlockCharge);

    auto wide = [](QPushButton* button) {
        button->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Fixed);
        return button;
    };
    lines << Row{Group("Calculate the Values using the Setting fragment from",
                       {{"Previous", wide(Button(FromPrevious, "", BlockIcon(*previousBlock))), "Next",
                         wide(Button(FromNext, "", nextBlock ? BlockIcon(*nextBlock) : ""))}})};
    SetText(FromPrevious, previousBlock->GetName());
    SetText(FromNext, nextBlock ? nextBlock->GetName() : "none");
    Enable(FromNext, nextBlock);
    On(FromPrevious, &TDOB::CalcFromSettingFragment);
    On(FromNext, &TDOB::CalcFromNextBlock);

    if (features & HasModes) {
        auto* link = Label(LinkPicture);
        link->setPixmap(Icon("link").pixmap(fontMetrics().height() * 3 / 2));
        link->setToolTip("The matrix comes from a COSY file");
        lines << Row{Group("Section-Element construction property",
                           {{Radio(SectionMode, "S-block (Section)"), Radio(ElementModeButton, "E-block (Element)"),
                             Beside({ToolButton(ModeHelp, "help", "About sections and elements"), link})},
                            {CheckBox(AllowRemote, "Allow remote matrices calculation")}})};
        On(SectionMode, &TDOB::SetSectionElementMode);
        On(ElementModeButton, &TDOB::SetSectionElementMode);
        On(ModeHelp, [this] { user.OpenPage(ManualPage("9_8/SE_blocks.pdf")); });
    }

    QList<Cell> tools = {wide(Button(Acceptances, "&Cut(Slits) && Acceptances", "slits")),
                         wide(Button(OpticalMatrix, "&Optical matrix", "matrix"))};
    if (features & HasCalibration) tools << wide(Button(CalibrationFile, "C&alibration file", "calibration"));
    tools << wide(Button(GeneralSettings, "&General setting of block", "settings"))
          << wide(Button(OtherBlocks, "Calculate other optic blocks", "tune"));
    auto* grid = new QGridLayout;
    grid->setSpacing(7);
    for (int i = 0; i < tools.size(); ++i) grid->addWidget(tools[i].widget, i / 2, i % 2);
    lines << Row{grid};
    On(GeneralSettings, &TDOB::CmGeneralSettings);
    On(OtherBlocks, &TDOB::CalculateOtherBlocks);
    On(Acceptances, [this] { EditSlits(Here(), this->block); });
    for (int later : {int(OpticalMatrix), int(CalibrationFile)})
        if (Has(later)) Enable(later, false);
    return lines;
}

void TDOB::Start()
{
    SetNumber(Tweak, "%.3f", Options().TweakPercent);
    SetText(BlockCharge, std::to_string(block.GetZmQ()));
    SetReadOnly(BlockCharge, !Options().chargeStatesOn);
    if (features & HasModes) {
        Check(AllowRemote, block.remotePermission);
        Check(block.GetSEMethod() == ElementMode::Element ? ElementModeButton : SectionMode);
        Store([this] { block.remotePermission = IsChecked(AllowRemote); });
    }
    if (features & HasCalibration) ReadCalibrationFile();
    Check(Selector + selectedRow);
    ShowReferenceValue();
    UpdateModeControls();
    ReadTweak();
    UpdateReferenceRow();
    ReadRowValue(selectedRow);

    Require([this] { return !tweakInvalid && !valueInvalid; }, "Error!", "Check cells!");
    Store([this] { block.referenceRow = selectedRow; });
}

// ---------------------------------------------------------------- the reference row

void TDOB::ShowReferenceValue()
{
    SetNumber(Value + selectedRow, rows[selectedRow].format, GetReferenceValue(selectedRow));
}

void TDOB::UpdateReferenceRow()
{
    for (int r = 0; r < static_cast<int>(rows.size()); ++r) {
        const bool selected = IsChecked(Selector + r);
        if (selected) selectedRow = r;
        SetReadOnly(Value + r, !selected);
        Enable(Plus + 2 * r, selected);
        Enable(Minus + 2 * r, selected);
    }
    Control(Value + selectedRow)->setFocus();
}

void TDOB::ReadRowValue(int row)
{
    if (valueInvalid || row != selectedRow) return;
    rows[row].value = Number(Value + row);
    FollowReference();
}

void TDOB::SetRowValue(int row, double value)
{
    rows[row].value = value;
    if (row != selectedRow) SetNumber(Value + row, rows[row].format, value);
}

void TDOB::ApplyTweak(int row, int sign)
{
    SetNumber(Value + row, rows[row].format, rows[row].value * (1 + sign * 0.01 * Options().TweakPercent));
    ReadRowValue(row);
}

void TDOB::ReadTweak()
{
    const double percent = Number(Tweak);
    const bool good = percent > 0 && percent < 50;
    if (good) Options().TweakPercent = percent;
    SetInvalid(tweakInvalid, !good);
}

void TDOB::SetInvalid(bool& flag, bool invalid)
{
    flag = invalid;
    Show(WarningPicture, valueInvalid || tweakInvalid || extraInvalid);
}

void TDOB::ReadCalibrationFile()
{
    calibration.Clear();
    const std::string& name = block.GetCalibrationFileName();
    if (!name.empty()) {
        const std::string problem = calibration.Read(name);
        if (!problem.empty()) user.Show(Box::Error, problem, AbsolutePath(name, Paths().userDir + "calibrations"));
    }
    // Only a table tells the set field and the current.
    for (int r = 2; r < static_cast<int>(rows.size()); ++r)
        ShowRow(Selector + r, calibration.GetColumns() >= (r == 2 ? 3 : 2));
}

// ---------------------------------------------------------------- charge, mode and neighbours

static void UpdateChargeStates()
{
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
}

void TDOB::ApplyBlockCharge()
{
    block.SetZmQ(std::min(static_cast<int>(Number(BlockCharge)), SettingFragment().GetZ() - 1));
    UpdateChargeStates();
}

void TDOB::SetSectionElementMode()
{
    const ElementMode old = block.GetSEMethod();
    const ElementMode mode = IsChecked(SectionMode) ? ElementMode::Section : ElementMode::Element;
    block.SetCalculatedMatrix(mode);
    if (mode != old && mode == ElementMode::Element)
        user.Show(Box::Note,
                  "This block is set as Element!\nIts matrix CAN be calculated by means of the code\n"
                  "Common purpose block legnth is set by the code.",
                  "\"E\"-block mode selected!");
    if (mode != old && mode == ElementMode::Section)
        user.Show(Box::Note,
                  "This block is set as Section!\nIts matrix CANNOT be calculated here.\n"
                  "Check block legnth, quad numbers!",
                  "\"S\"-block mode selected!");
    UpdateModeControls();
}

void TDOB::UpdateModeControls()
{
    if (!(features & HasModes)) return;
    const bool linked = !block.GetCosyFileName().empty();
    Show(AllowRemote, block.GetSEMethod() == ElementMode::Element && !linked);
    Show(LinkPicture, linked);
}

void TDOB::CalcFromSettingFragment()
{
    TuneBlockForFragment(block);
    ShowReferenceValue();
    ReadRowValue(selectedRow);
}

void TDOB::CalcFromNextBlock()
{
    GetBlockSettingForFragment(block);
    ShowReferenceValue();
    ReadRowValue(selectedRow);
}

// From here both ways, nearest first, so that each block finds its neighbour already set.
void TDOB::CalculateOtherBlocks()
{
    for (BLOCK_Optic* b = &block; (b = FindTunedUpstream(b->GetPrevEnabled()));) GetBlockSettingForFragment(*b);
    RetuneTunedBlocks(block.GetNextEnabled());
    commands.Run(RefreshSetup);
    commands.Post(RedrawViews);
}

void TDOB::CmGeneralSettings()
{
    if (TBlockOptionDlg(Here(), block).exec()) setWindowTitle(QString::fromStdString(block.GetName()));
    UpdateModeControls();
}

// ---------------------------------------------------------------- the end

void TDOB::reject()
{
    block.SetZmQ(saved->ZmQ);
    UpdateChargeStates();
    block.StoreSEMethod(saved->mode);
    block.matrix = saved->matrix;
    block.second = saved->second;
    block.higherOrders = saved->higherOrders;
    RecalculateOptics();
    Dialog::reject();
}
