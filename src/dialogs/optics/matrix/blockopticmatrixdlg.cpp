/*
 * Edits the map of one block in two tied forms, the local matrix L in `matrices[0]` and the global
 * matrix G in `matrices[1]`, where G is L times the map before the block. A change to either one
 * recalculates the other. `map` carries the higher orders and `link` the name of the COSY file,
 * and both are held by the dialog until Store puts them into the block. Imports, loaded files and
 * typed cells change these working values first and then refresh the display.
 */
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/blocksnapshot.h"
#include "beamline/optics/cosymap.h"
#include "beamline/optics/lineoptics.h"
#include "dialogs/optics/matrix/coordinates.h"
#include "experiment/savable.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "ui/icons.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

bool EditOpticalMatrix(Host host, BLOCK_Optic& block)
{
    return TBlockOpticMatrixDlg(host, block, BeamEmittance()).exec() == QDialog::Accepted;
}

TListWin* ShowMapReport(Host host, const MapReport& report) { return ShowLines(host, report.title, report.lines); }

// A link keeps the fields of a quadrupole from replacing its map.
static bool IsGivenByFields(const BLOCK_Optic& block, bool linked)
{
    // True makes the matrix read-only. A link frees a calculated drift for editing, but not a
    // standard drift, nor another block that calculates its map.
    const BlockKind kind = block.GetKind();
    if (kind == BlockKind::Drift)
        return static_cast<const BLOCK_Drift&>(block).IsStandardDrift() || (IsMapCalculated(block) && !linked);
    return kind == BlockKind::Rotate || kind == BlockKind::Shift || kind == BlockKind::RFbuncher ||
           IsMapCalculated(block);
}

TBlockOpticMatrixDlg::TBlockOpticMatrixDlg(Host host, BLOCK_Optic& block, const BEAM& beam)
    : TOpticMatrixAndBeamDlg(host, block.matrix, beam, "Optical matrix - " + block.GetName(), false, Derived()),
      block(block), before(GetMapBefore(block)), map(block), link(block.GetCosyFileName())
{
    // G takes index 1, behind L. It has to exist before the rows below are built, and FollowLocal
    // gives it its values.
    matrices.push_back(OPTICAL_MATRIX());
    Button(ImportCosy, "Import/link COSY map", "open")->setToolTip("The listing is taken in cm, mrad and %");
    QLayout* left = Rows({{Group("Block (local) matrix  L", {{Rows(MatrixRows(0))}, DeterminantRow(0)})},
                          {Group("Global matrix  G", {{Rows(MatrixAndBeamRows(1))}, DeterminantRow(1)})}});
    QLayout* right = Rows({{Group("Block type", {{Label(Kind, block.GetKindLongName())}})},
                           {ChoiceBox()},
                           {UnitBox()},
                           {SecondOrderBox()},
                           {Group("Second Order GLOBAL matrix", {SecondOrderButtons(GlobalSecond)})},
                           {Button(SpectrometerMatrix, "Spectrometer matrix", "spectrometer")},
                           {Control(ImportCosy)},
                           {Label(LinkLabel, "Link to COSY map")},
                           {CheckBox(Link, "")}});
    Arrange({{left, right}}, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
    OnHelp(1028);
    On(ImportCosy, &TBlockOpticMatrixDlg::CmImportCosy);
    On(SpectrometerMatrix, &TBlockOpticMatrixDlg::CmSpectrometerMatrix);
    // A click on the box drops only the dialog's link; the block keeps its own until Store.
    // ShowAll then hides the box, so a new link comes only through an import.
    On(Link, [this] {
        link.clear();
        ShowAll();
    });
    // FindUnsavable judges a block, so the edited map has to be put into the real one for the
    // test. The snapshot must be taken before that.
    Require([this] {
        const BlockSnapshot trial(this->block);
        GetLocalMap().PutInto(this->block);
        return FindUnsavable(this->block).empty();
    });
    // Map and link are both in the block before the optics is recalculated, and the check of the
    // rates is posted only after that.
    Store([this] {
        GetLocalMap().PutInto(this->block);
        this->block.SetCosyFileName(link);
        RecalculateOptics();
        commands.Post(CheckRates);
    });
    FollowLocal();
    ShowAll();
}

// ---------------------------------------------------------------- layout

QWidget* TBlockOpticMatrixDlg::ChoiceBox()
{
    // It blinks to tell that the two matrices are tied to each other.
    QLabel* blinker = Label(Blinker);
    blinker->setPixmap(Icon("link").pixmap(fontMetrics().height()));
    KeepPlaceWhenHidden(blinker);
    auto* timer = new QTimer(this);
    // isHidden() tells the label's own state whatever its parents do, so the blinking keeps its
    // rhythm. Its place is reserved, so the box does not jump twice a second.
    timer->callOnTimeout([blinker] { blinker->setVisible(blinker->isHidden()); });
    timer->start(500);

    QWidget* box = Group("Matrices", {{Radio(Local, "Block (local)"), Radio(Global, "Global")},
                                      {Beside({"G<sub>i</sub> = L<sub>i</sub> × G<sub>i-1</sub>", blinker})},
                                      {"G - Global, L - Block (Local)"}});
    Check(Local);
    // An edited G is turned into L by removing the map before the block, which a singular map does
    // not allow. Only L can be chosen then.
    if (IsLineSingularBefore(block)) {
        Enable(Global, false);
        Control(Global)->setToolTip("The line before this block is singular: L does not follow from G");
    }
    for (int id : {Local, Global})
        On(id, [=, this] {
            // The ids are consecutive, so the difference is 0 for L and 1 for G, the index into
            // `matrices`.
            activeMatrix = id - Local;
            ShowAll();
        });
    return box;
}

QWidget* TBlockOpticMatrixDlg::SecondOrderBox()
{
    QWidget* box = Group("Second Order LOCAL matrix", {{Radio(NoSecondOrder, "Non"), Radio(SecondOrder, "Exist")},
                                                       SecondOrderButtons(LocalSecond),
                                                       {"only for Monte Carlo transmission"}});
    for (int id : {NoSecondOrder, SecondOrder}) On(id, &TBlockOpticMatrixDlg::UpdateSecondOrderState);
    return box;
}

Row TBlockOpticMatrixDlg::SecondOrderButtons(int first)
{
    const MapFamily family = first == LocalSecond ? MapFamily::Local : MapFamily::Global;
    auto* line = new QHBoxLayout;
    line->setSpacing(3);
    // Ids first to first + 5 open the matrix of one output coordinate each, and first + 6 opens
    // the report. ShowAll hides only the first six.
    for (int k = 0; k <= 6; ++k) {
        QToolButton* button = ToolButton(first + k, "", k < 6 ? CoordinateLabel(k) : "All orders as a report");
        button->setText(k < 6 ? QString::number(k + 1) : "view");
        KeepPlaceWhenHidden(button);
        line->addWidget(button);
        if (k < 6) On(first + k, [=, this] { CmSecondOrder(family, k); });
    }
    On(first + 6, [=, this] {
        // The map is put together at the click, so the report includes edits not yet stored.
        const BlockMap shown = family == MapFamily::Local ? GetLocalMap() : GetGlobalMap();
        ShowMapReport(Here(), MakeBlockMapReport(block.GetName(), family, shown, units));
    });
    return {line};
}

void TBlockOpticMatrixDlg::ShowAll()
{
    const bool linked = !link.empty();
    // Set ahead of the base call, so that the matrices are displayed with the state that fits the
    // current link.
    readOnly = IsGivenByFields(block, linked);
    TOpticMatrixAndBeamDlg::ShowAll();

    Check(map.hasSecond ? SecondOrder : NoSecondOrder);
    for (int id : {NoSecondOrder, SecondOrder}) Enable(id, !readOnly);
    for (int k = 0; k < 6; ++k) {
        Show(LocalSecond + k, map.hasSecond && activeMatrix == 0);
        Show(GlobalSecond + k, map.hasSecond && activeMatrix == 1);
    }
    Show(ImportCosy, activeMatrix == 0);
    // A calculated drift is read-only just until it has a link, so the import that provides the
    // link must stay open for it.
    Enable(ImportCosy, !readOnly || block.GetKind() == BlockKind::Drift);
    // Qt takes a single & in the text of a box as a shortcut mark, so it is doubled: "a&b" goes in
    // as "a&&b" and reads "a&b".
    SetText(Link, QString::fromStdString(ExtractFileName(link, true)).replace("&", "&&").toStdString());
    Check(Link, linked);
    for (int id : {Link, LinkLabel}) Show(id, linked);
}

// ---------------------------------------------------------------- one matrix follows the other

bool TBlockOpticMatrixDlg::IsEditable(int index, int row, int column) const
{
    // These are the dependences of X and Y on the momentum deviation. For a drift they are closed
    // in L only; in G the base class decides.
    const bool dispersion = column == 5 && (row == 0 || row == 2);
    if (index == 0 && dispersion && block.GetKind() == BlockKind::Drift) return false;
    return TOpticMatrixAndBeamDlg::IsEditable(index, row, column);
}

BlockMap TBlockOpticMatrixDlg::GetLocalMap() const
{
    // Typed cells go to `matrices[0]` and leave `map.first` behind, so the first order is always
    // taken from the matrix.
    BlockMap local = map;
    local.first = matrices[0];
    return local;
}

OPTICAL_MATRIX TBlockOpticMatrixDlg::GetLocalFromGlobal() const
{
    // G is brought to mm units first, just as FollowLocal does with L, so that both directions use
    // the same map before the block.
    return DeriveLocalMatrix(InUnits(matrices[1], OpticsUnits::Mm), before.first);
}

void TBlockOpticMatrixDlg::FollowLocal() { matrices[1] = InUnits(matrices[0], OpticsUnits::Mm).Multiply(before.first); }

void TBlockOpticMatrixDlg::CellTyped(int index, int row)
{
    if (index == 0) {
        FollowLocal();
    } else {
        // A row of G depends on the same row of L alone; the others keep all their digits.
        const MATRIX local = InUnits(GetLocalFromGlobal(), matrices[0].GetUnitsFlag());
        // The derived matrix is already in the units of L, so the replaced row fits the five that
        // stay.
        for (int j = 0; j < 6; ++j) matrices[0](row, j) = local(row, j);
    }
    // Only the other matrix is rewritten; the one being typed in is left alone.
    ShowMatrix(1 - index);
    ShowBeam();
}

// ---------------------------------------------------------------- commands

void TBlockOpticMatrixDlg::UpdateSecondOrderState()
{
    // Noted before hasSecond changes, since it decides both the erasing and the message. Choosing
    // "Non" when there was no second order erases nothing and stays silent.
    const bool erased = map.hasSecond && !IsChecked(SecondOrder);
    if (erased) map.ClearHigherOrders();
    map.hasSecond = IsChecked(SecondOrder);
    ShowAll();
    if (erased)
        user.Show(Box::Note, "This block: Second and High order values have been erased.",
                  "Attention: Now this block is 1-st order!");
}

void TBlockOpticMatrixDlg::CmLoadMatrix(int index)
{
    // A file brings the first order only, so consent to lose the rest is asked before anything is
    // read or changed.
    if (map.hasSecond && user.Show(Box::YesNo, "Warning!\nSecond and High order values will be erased.\nContinue?",
                                   "Only 1-st order!") != Answer::Yes)
        return;
    const auto loaded = AskMatrixFile();
    if (!loaded) return;
    // The display takes over the units of the file. A loaded G replaces all six rows of L, unlike
    // a typed cell, which replaces one.
    matrices[index] = *loaded;
    units = loaded->GetUnitsFlag();
    if (index == 0) FollowLocal();
    else matrices[0] = GetLocalFromGlobal();
    Check(NoSecondOrder);
    UpdateSecondOrderState();
    // UpdateSecondOrderState erases only if a second order existed, so the clearing is repeated
    // here to cover the other case.
    map.ClearHigherOrders();
}

void TBlockOpticMatrixDlg::CmSecondOrder(MapFamily family, int output)
{
    using Mode = TSecondOrderMatrixDlg::EditMode;
    const bool local = family == MapFamily::Local;
    MATRIX shown = (local ? map : GetGlobalMap()).second[output];
    shown.SetUnits(units, 2, output);
    MATRIX edited = shown;
    const std::string title =
        Format("Second order matrix: %s  %d (d[%c]/dd)", local ? "local" : "global", output + 1, "XTYFLD"[output]);
    // Second orders can be edited for L alone. Those of G are derived from it and are only shown.
    const Mode mode = local && !readOnly ? Mode::LowerTriangle : Mode::None;
    if (!TSecondOrderMatrixDlg(Here(), edited, output, title, mode).exec() || !local) return;

    // Edits are detected in display units, but written in the units of the stored map. If only
    // cell (3, 1) changed, only that one is replaced, and the rest keep their digits free of
    // rounding by two conversions. Cells above the diagonal are not read.
    MATRIX &own = map.second[output], converted = edited;
    converted.SetUnits(own.GetUnitsFlag(), 2, output);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j <= i; ++j)
            if (edited(i, j) != shown(i, j)) own(i, j) = converted(i, j);
}

void TBlockOpticMatrixDlg::CmImportCosy()
{
    const std::string& folder = Paths().filesDir;
    const std::string name =
        user.OpenName("COSY log file (*.*)|*.*", link.empty() ? folder : AbsolutePath(link, folder));
    if (name.empty()) return;
    const CosyListing listing = ReadCosyFile(name);
    // A negative result ends the import before the link, the map or the units are touched.
    if (listing.result < 0) {
        user.Show(Box::Error, listing.TellFailure(), name);
        return;
    }
    const bool isKept =
        user.Show(Box::YesNo, "Do you want to keep this link for following updates?", "Link ?") == Answer::Yes;
    // Without a link such a block would go back to its own calculated matrix, so the import is
    // refused and the dialog stays as it was.
    if (!isKept && IsMapCalculated(block)) {
        user.Show(Box::Note, "This block calculates its own matrix:\nit takes a COSY map only with the link.", name);
        return;
    }
    // A kept link is stored relative to the files folder. Declining it also drops a link the block
    // had before.
    link = isKept ? RelativePath(name, folder) : "";
    map = listing.map;
    // The first order has to be handed to `matrices[0]` as well, because GetLocalMap reads it from
    // there, and G must follow before the display is refreshed.
    matrices[0] = map.first;
    units = OpticsUnits::Cm;
    FollowLocal();
    ShowAll();
}

void TBlockOpticMatrixDlg::CmSpectrometerMatrix()
{
    units = OpticsUnits::Mm;
    ShowAll();
    // The map after the block times G is the map of the whole line. G is taken in mm units for the
    // product, and this dialog remains in mm afterwards.
    const MATRIX line = GetMapAfter(block).first.Multiply(InUnits(matrices[1], units));
    TOpticMatrixAndBeamDlg(Here(), line, inBeam, "Spectrometer matrix", true).exec();
}
