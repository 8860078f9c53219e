/*
 * Binds the controls of a dialog to the numbers of an optical block through pairs of functions,
 * one that reads and one that writes. What the user enters goes through the writer into the block;
 * Refresh() then lets the derived dialog renew its results, sets the switches again and rewrites
 * the cells whose block value has moved. The snapshot taken at construction is what reject()
 * returns to, and confirmed sub-dialogs note in it what has to survive that. Both accept() and
 * reject() release it at the end.
 */
#include "dialogs/optics/opticblockdlg.h"

#include "beamline/blocks/block_ed.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "experiment/savable.h"
#include "nucdata/reglage.h"
#include "platform/text.h"
#include "windows/blockdialogs.h"
#include "windows/blockdialogs/blockoptiondlg.h"

#include <QtWidgets>

Live Live::Then(std::function<void()> follow) const
{
    return {get, [set = set, follow](double value) { set(value), follow(); }};
}

Live Live::Times(double factor) const
{
    // The factor must not be zero. With 1000 a length of 0.25 m reads 250, and typing 300 stores
    // 0.3.
    return {[get = get, factor] { return factor * get(); }, [set = set, factor](double value) { set(value / factor); }};
}

TOpticBlockDlg::TOpticBlockDlg(Host host, BLOCK_Optic& block, const std::string& titleStart)
    : Dialog(host, titleStart + block.GetName()), block(block), snapshot(block), titleStart(titleStart)
{}

void TOpticBlockDlg::Start()
{
    // This reaches the UpdateControls() of the derived class, so its controls must exist by now.
    // From the constructor of this base the override would not be called.
    Refresh();
    KeepPresentMap();
}

void TOpticBlockDlg::KeepPresentMap()
{
    keptMatrix = block.matrix;
    keptSecond = block.second;
}

// ---------------------------------------------------------------- cells

QLineEdit* TOpticBlockDlg::LiveCell(int id, const char* characters, const char* format, Live value, Test possible)
{
    QLineEdit* const edit = Edit(id, characters);
    // The remembered values begin as NAN, which equals nothing, so the first Refresh() fills the
    // cell. An id serves one cell, as emplace leaves an existing entry unchanged.
    cells.emplace(id, NumberCell{format, std::move(value), possible ? possible : [](double) { return true; }});
    On(id, [=, this] { ReadCell(id); });
    return edit;
}

void TOpticBlockDlg::ReadCell(int id)
{
    NumberCell& cell = cells.at(id);
    bool isNumber = false;
    const double typed = QString::fromStdString(Text(id)).toDouble(&isNumber);
    cell.refused = !isNumber || !cell.possible(typed);
    if (!cell.refused) {
        cell.live.set(cell.value = typed);
        // The setter may store something else than was typed. Refresh() compares with what the
        // block really holds, and so leaves the typed text alone.
        cell.ofBlock = cell.live.get();
    }
    Refresh();
}

void TOpticBlockDlg::WriteCell(int id, double value)
{
    NumberCell& cell = cells.at(id);
    SetNumber(id, cell.format, value);
    // A number that its format would swallow is written again with five digits: 0.004 in %.2f
    // reads 0.00, misses by more than the default 1 % and becomes 0.004. Up to 1e-12 it may stay
    // zero.
    if (std::abs(Number(id) - value) > mostRounding * std::abs(value) && std::abs(value) > 1e-12)
        SetNumber(id, "%.5g", value);
    cell.value = value;
    cell.ofBlock = cell.live.get();
    cell.refused = false;
}

double TOpticBlockDlg::GetCellValue(int id) const { return cells.at(id).value; }

void TOpticBlockDlg::EnterValue(int id, double value)
{
    cells.at(id).live.set(value);
    WriteCell(id, value);
    Refresh();
}

bool TOpticBlockDlg::IsOpenToTyping(int id) const
{
    const auto* edit = static_cast<QLineEdit*>(Control(id));
    // Asked relative to the dialog, because before the dialog itself is shown, as during Start(),
    // isVisible() would be false for all its cells.
    return edit->isEnabledTo(this) && edit->isVisibleTo(this) && !edit->isReadOnly();
}

int TOpticBlockDlg::FindBadCell() const
{
    // The map is ordered, so the lowest id among the bad cells wins. Grey, hidden and read-only
    // cells cannot hold up OK. As 0 means none, no cell may have that id.
    for (const auto& [id, cell] : cells)
        if (IsOpenToTyping(id) && (cell.refused || !cell.possible(cell.value))) return id;
    return 0;
}

bool TOpticBlockDlg::CheckCells()
{
    const int bad = FindBadCell();
    if (!bad) return true;
    user.Show(Box::Error, refusal, refusalCaption);
    Control(bad)->setFocus();
    static_cast<QLineEdit*>(Control(bad))->selectAll();
    return false;
}

void TOpticBlockDlg::Refresh()
{
    // Comes first, since it decides what is grey or hidden, and the loop over the cells asks for
    // that.
    UpdateControls();
    for (const auto& show : switches) show();
    for (const auto& [id, cell] : cells) {
        const double value = cell.live.get();
        const bool same = std::abs(value - cell.ofBlock) <= 1e-13 * std::abs(value);
        // A refused text stays while its cell is open and the block value is unchanged, so the
        // user can correct it. Once the cell is closed, the block's value replaces it.
        if (!same || (cell.refused && !IsOpenToTyping(id))) WriteCell(id, value);
    }
    if (Has(WarningPicture)) Show(WarningPicture, FindBadCell());
}

// ---------------------------------------------------------------- switches, lists and buttons

QCheckBox* TOpticBlockDlg::LiveBox(int id, const char* text, Live value)
{
    QCheckBox* const box = CheckBox(id, text);
    On(id, [=, this] { value.set(IsChecked(id)), Refresh(); });
    switches.push_back([=, this] { Check(id, value.get() != 0); });
    return box;
}

QList<Row> TOpticBlockDlg::LiveChoice(int first, const std::vector<const char*>& texts, Live value)
{
    QList<Row> rows;
    // The group keeps these buttons exclusive among themselves wherever the layout puts them, so
    // two choices can share a box.
    auto* together = new QButtonGroup(this);
    for (int i = 0; i < int(texts.size()); ++i) {
        QRadioButton* const button = Radio(first + i, texts[i]);
        together->addButton(button);
        rows << Row{button};
        On(first + i, [=, this] {
            // A click on the present choice must not run the setter and whatever follows it.
            if (value.get() != i) value.set(i);
            Refresh();
        });
    }
    // A number beyond the texts checks the nearest button: of six texts, 7 shows the last one,
    // first + 5. The block keeps its 7 until the user clicks.
    switches.push_back(
        [=, this, last = int(texts.size()) - 1] { Check(first + std::clamp(int(value.get()), 0, last)); });
    return rows;
}

QComboBox* TOpticBlockDlg::LiveList(int id, const std::vector<std::string>& lines, Live value)
{
    QComboBox* const list = ComboBox(id, lines);
    On(id, [=, this] { value.set(Chosen(id)), Refresh(); });
    switches.push_back([=, this] { Choose(id, int(value.get())); });
    return list;
}

BLOCK& TOpticBlockDlg::GetTargetBlock(const ClassCalculateForBlock& record) const
{
    BLOCK* const target = record.FindTargetBlock();
    return target ? *target : block;
}

QComboBox* TOpticBlockDlg::TargetBlockList(int id, ClassCalculateForBlock& record, std::function<void()> follow)
{
    // Both lists are filled in the same order, so the line chosen is the index of its block. The
    // chain is read once, here, while the record is used by reference and must outlive the
    // controls.
    std::vector<const BLOCK*> blocks;
    std::vector<std::string> names;
    for (const BLOCK* b = &block; b; b = b->GetNextEnabled()) {
        blocks.push_back(b);
        names.push_back(b->GetName());
    }
    const Live place([=, this, &record] { return std::ranges::find(blocks, &GetTargetBlock(record)) - blocks.begin(); },
                     [=, &record](double line) { record.SetTargetBlock(blocks[size_t(line)]); });
    return LiveList(id, names, place.Then(std::move(follow)));
}

QPushButton* TOpticBlockDlg::ActionButton(int id, const char* text, const char* icon, std::function<void()> act)
{
    QPushButton* const button = Button(id, text, icon);
    button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    On(id, [=, this] { act(), Refresh(); });
    return button;
}

void TOpticBlockDlg::OnHelpPage(const char* page)
{
    On(Help, [=, this] { user.OpenPage(ManualPage(page)); });
}

// ---------------------------------------------------------------- dialogs whose results outlast Cancel

QPushButton* TOpticBlockDlg::AcceptancesButton()
{
    return ActionButton(Acceptances, "&Cut(Slits) && Acceptances", "slits", [this] {
        if (EditSlits(Here(), block)) KeepSlits();
    });
}

QPushButton* TOpticBlockDlg::GeneralSettingsButton()
{
    return ActionButton(GeneralSettings, "&General setting of block", "settings", [this] {
        if (!TBlockOptionDlg(Here(), block).exec()) return;
        snapshot.KeepGeneralSettings();
        setWindowTitle(QString::fromStdString(titleStart + block.GetName()));
    });
}

QPushButton* TOpticBlockDlg::OpticalMatrixButton()
{
    return ActionButton(OpticalMatrix, "&Optical matrix", "matrix", [this] { CmOpticalMatrix(); });
}

bool TOpticBlockDlg::HasKeptMap() const
{
    const auto same = [](OPTICAL_MATRIX now, const OPTICAL_MATRIX& kept, int order, int output) {
        // The copy takes the units of the kept matrix, so a mere switch between mm and cm does not
        // count as a new map, and the block is not touched.
        now.SetUnits(kept.GetUnitsFlag(), order, output);
        for (int i = 0; i < 36; ++i)
            if (std::abs(now(i / 6, i % 6) - kept(i / 6, i % 6)) > 1e-9) return false;
        return true;
    };
    for (int i = 0; i < 6; ++i)
        if (!same(block.second[i], keptSecond[i], 2, i)) return false;
    return same(block.matrix, keptMatrix, 1, 0);
}

// A map that was calculated from the cells goes with them, also when the user has confirmed it since.
bool TOpticBlockDlg::CmOpticalMatrix()
{
    // Has to be asked before the dialog opens, because confirming there may replace the map.
    const bool independent = HasKeptMap();
    if (!EditOpticalMatrix(Here(), block)) return false;
    if (independent) {
        snapshot.KeepMatrix();
        if (auto* deflector = dynamic_cast<BLOCK_ED*>(&block)) snapshot.Keep([=] { deflector->UpdateEnergyMatrix(); });
        KeepPresentMap();
    }
    return true;
}

// ---------------------------------------------------------------- the end

bool TOpticBlockDlg::AskRecalculate()
{
    return user.Show(Box::YesNo,
                     "Some dialog cells has been edited, but the Matrix was not recalculated.\n"
                     "Dou you want to recalculate?",
                     "Recalculate?") == Answer::Yes;
}

void TOpticBlockDlg::accept()
{
    if (!CheckCells() || !MayAccept()) return;
    // Sound cells can still make a block that cannot be: a current a negative field, a lens an endless matrix.
    RecalculateOptics();
    if (const std::string faults = FindUnsavable(block); !faults.empty()) {
        // The inner parentheses make a std::string first; two plain character pointers could not
        // be added. The dialog stays open and the snapshot is still held, so Cancel works after
        // this refusal.
        user.Show(Box::Error, refusal + ("\n\n" + FirstLine(faults)), refusalCaption);
        return;
    }
    block.SetMatrixUnits(OpticsUnits::Mm);
    snapshot.Release();
    QDialog::accept();
}

void TOpticBlockDlg::reject()
{
    // The block comes back first, because the charges, the optics and the setup are then renewed
    // from what it holds.
    snapshot.Restore();
    snapshot.Release();
    AssignChargeSections();
    SettingFragment().SetChargesFromStrippers();
    RecalculateOptics();
    commands.Run(RefreshSetup);
    Dialog::reject();
}
