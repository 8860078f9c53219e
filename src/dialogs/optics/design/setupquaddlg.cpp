/*
 * Lists the optical blocks behind the stripper and writes changes of limits, shapes and fit flags
 * straight into the selected block. ShowSelectedBlock sets the switches first and the limit cells
 * after them, because the cells depend on the switches. Typing goes through LimitEdited, ticking
 * through Switched; both raise refreshPending, and the refresh of the program is asked for later,
 * for instance before a plot. The cell ids carry meaning: their offsets give group, plane and
 * side, so the free functions depend on the numbers in the header.
 */
#include "dialogs/optics/design/setupquaddlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "dialogs/optics/design/quadcolumns.h"
#include "dialogs/optics/drifts/multipoledlg.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "platform/text.h"
#include "ui/windowtools.h"
#include "windows/blockdialogs.h"

#include <QtWidgets>

using D = TSetupQuadDlg;

// 0 is x and 1 is y. Slit and aperture cells come four to a group, two for each plane: 302 gives 2
// / 2 % 2 = 1, and 305 gives 5 / 2 % 2 = 0. Acceptance has one cell for each plane.
static int PlaneOf(int cell) { return cell >= D::Acceptance ? cell - D::Acceptance : (cell - D::Slit) / 2 % 2; }

static double GetLimit(const BLOCK& block, int cell)
{
    const BLOCK_Component& plane = block.planes[PlaneOf(cell)];
    const bool right = cell % 2;
    if (cell >= D::Acceptance) return plane.angularAcceptance_mrad;
    if (cell >= D::Aperture) return right ? plane.slits.GetRightBound() : plane.slits.GetLeftBound();
    return right ? plane.slits.GetRight() : plane.slits.GetLeft();
}

// Must sort the cells as GetLimit does, because LimitEdited reads back what was stored and
// compares it with what was typed.
static void SetLimit(BLOCK_Component& plane, int cell, double value)
{
    const bool right = cell % 2;
    const CrossingRule rule = right ? CrossingRule::MoveLeft : CrossingRule::MoveRight;    // the other end gives way
    if (cell >= D::Acceptance) plane.angularAcceptance_mrad = value;
    else if (cell >= D::Aperture)
        right ? plane.slits.SetRightBound(value, rule) : plane.slits.SetLeftBound(value, rule);
    else right ? plane.slits.SetRight(value, rule) : plane.slits.SetLeft(value, rule);
}

TSetupQuadDlg::TSetupQuadDlg(Host host)
    : TBlockListDlg(host, "Optics settings (fast editing)",
                    {{"Block", 68, false}, {"Given Name", 62, false}, {"Start(m)", 45, false}, {"Length(m)", 50, false},
                     {"B0(kG)/\n*U", 50, false}, {"Br(Tm)cor/\n*real", 72, false}, {"DriftM/\n*Angle", 60, false},
                     {"Rapp(cm)/\n*R(m)", 73, true}, {"Leff(m)/\n*Ldip(m)", 80, true}, {"2 nd\norder", 50, true},
                     {"CalcMatr/\n*Z-Q", 70, true}, {"AngAcc,\nApps,Slits", 80, true}, {"COSY | Fit", 55, true},
                     {"SE", 25, true}})
{
    auto* block = new QHBoxLayout;
    block->addWidget(BlockBox(), 1);
    block->addLayout(Buttons());
    auto* limits = new QHBoxLayout;
    limits->addWidget(LimitBox("Angular acceptance (mrad)", Acceptance, UseAcceptance, AcceptanceShape));
    limits->addWidget(LimitBox("Inside Aperture (mm)", Aperture, UseAperture, ApertureShape));
    limits->addWidget(LimitBox("Slits (mm) after this BLOCK", Slit, UseSlits, SlitShape));
    auto* all = new QVBoxLayout;
    all->addWidget(BlockTable(10), 1);
    all->addLayout(block);
    all->addLayout(limits);
    ArrangeList(all, QDialogButtonBox::Ok | QDialogButtonBox::Help);
    // There is no Cancel, since the blocks already hold the changes.
    SetText(Ok, "Quit");
    On(Help, [this] { user.OpenPage(ManualPage("9_2/9_2_85/9_2_91_slits.pdf")); });
    On(List, [this] { RefreshProgram(); });
    FillBlockList(0);
}

void TSetupQuadDlg::done(int result)
{
    refreshPending = true;
    TBlockListDlg::done(result);
}

// ---------------------------------------------------------------- layout

QWidget* TSetupQuadDlg::BlockBox()
{
    QList<Row> rows = {{"Block type", Label(KindName)}};
    rows << BlockRows("Automatic", "%.5f");
    rows.back() << Beside({Label(QuadrupoleLabel, "Q"), CheckBox(FitQuadrupole, "Use in the FIT process"),
                                 Label(SextupoleLabel, "  S"), CheckBox(FitSextupole, "")});
    for (int id = FitQuadrupole; id <= SextupoleLabel; ++id) KeepPlaceWhenHidden(Control(id));
    for (int id : {FitQuadrupole, FitSextupole}) On(id, [=, this] { Switched(id); });
    return Group("Selected block", rows);
}

QLayout* TSetupQuadDlg::Buttons()
{
    auto* grid = new QGridLayout;
    const auto add = [&](int id, const char* text, const char* icon, int row, int column) {
        grid->addWidget(Button(id, text, icon), row, column);
    };
    add(EditButton, "Selected Block Edit", "settings", 0, 0);
    add(MultipoleEdit, "Mutlipole Edit", "quadrupole", 1, 0);
    add(Cuts, "Cuts (Acceptances)", "slits", 2, 0);
    add(OpticalMatrix, "Optical Matrix", "matrix", 3, 0);
    add(MatrixPlot, "Matrix Plot", "plot", 0, 1);
    add(SigmaPlot, "Beam-Sigma Plot", "envelope", 1, 1);
    add(MatrixView, "View", "text", 2, 1);

    On(EditButton, [this] { EditSelectedBlock(); });
    On(Cuts, [this] { RunBlockDialog([this](BLOCK& block) { return EditSlits(Here(), block); }); });
    On(OpticalMatrix, [this] {
        RunBlockDialog([this](BLOCK& block) { return EditOpticalMatrix(Here(), static_cast<BLOCK_Optic&>(block)); });
    });
    // The cast needs a drift; ShowFitFlags enables this button for a multipole only, which is one.
    On(MultipoleEdit, [this] {
        RunBlockDialog([this](BLOCK& block) { return TMultipoleDlg(Here(), static_cast<BLOCK_Drift&>(block)).exec(); });
    });
    for (auto [id, command] : {std::pair{MatrixPlot, 18882}, {SigmaPlot, 18880}, {MatrixView, 18881}}) {
        Enable(id, commands.IsAllowed(command));
        On(id, [this, command = command] {
            RefreshProgram();
            commands.Run(command);
        });
    }
    return grid;
}

QWidget* TSetupQuadDlg::LimitBox(const char* title, int first, int use, int shape)
{
    const bool angles = first == Acceptance;
    QList<Row> rows = {angles ? Row{" "} : Row{Gap(), "min", "max", Gap()}};
    for (int plane = 0; plane < 2; ++plane) {
        Row row = {angles ? (plane ? "Vertical ±" : "Horizontal ±") : (plane ? "Y =" : "X =")};
        for (int side = 0; side < (angles ? 1 : 2); ++side) {
            // Has to agree with PlaneOf and GetLimit: the upper y cell of the aperture is 304 + 2
            // * 1 + 1 = 307, the vertical acceptance 308 + 1 = 309.
            const int id = first + (angles ? plane : 2 * plane + side);
            QLineEdit* cell = Edit(id, angles ? Positive : Signed, 9);
            row << cell;
            On(id, [=, this] { LimitEdited(id); });
            connect(cell, &QLineEdit::editingFinished, this, [=, this] {
                // Nothing happens if no key changed this cell. Otherwise the next key starts from
                // the plane as it is now, and a number that differs from the stored one gives way
                // to it. An empty or unreadable cell stays as it is.
                if (!typing || typing->id != id) return;
                typing.reset();
                if (ReadNumber(Trim(Text(id))) && GetLimit(*GetSelected(), id) != Number(id)) ShowLimits();
            });
        }
        rows << (row << CheckBox(use + plane, "Use"));
    }
    rows << Row{Beside({"Shape", Radio(shape, "Rectangle"), Radio(shape + 1, "Ellipse")})};
    for (int id : {use, use + 1, shape, shape + 1}) On(id, [=, this] { Switched(id); });
    return Group(title, rows);
}

// ---------------------------------------------------------------- what is shown

std::vector<BLOCK*> TSetupQuadDlg::FindBlocks() const
{
    std::vector<BLOCK*> optical;
    // The stripper is merely the start and gets no row. The assignment inside the condition moves
    // on and ends the loop at the first null.
    for (BLOCK* b = &Blocks().Stripper(); (b = FindOpticalDownstream(b->GetNextEnabled(), true));) optical.push_back(b);
    return optical;
}

std::vector<std::string> TSetupQuadDlg::DescribeBlock(BLOCK& block) const
{
    std::vector<std::string> texts = DescribeOptics(static_cast<BLOCK_Optic&>(block));
    texts.insert(texts.begin(), {GetRowLabel(block), block.GetName()});
    return texts;
}

bool TSetupQuadDlg::HasDialog(BlockKind kind) const
{
    return kind != BlockKind::Shift && kind != BlockKind::RFbuncher && kind != BlockKind::Delay;
}

void TSetupQuadDlg::ShowPositions(const BLOCK& block) { SetNumber(ExitPosition, "%.4f", block.GetExitPosition()); }

void TSetupQuadDlg::ShowFitFlags(const BLOCK* block)
{
    // The Q box has two meanings: for a constraint it shows whether that is active, for a
    // multipole or an electric quadrupole it shows field parameter 0. Switched splits the two
    // cases in the same way.
    const bool multipole = block && IsMultipole(*block), constraint = block && block->GetKind() == BlockKind::Fit;
    Enable(MultipoleEdit, multipole);
    Show(FitQuadrupole, multipole || constraint || (block && IsElectricQuadrupole(*block)));
    for (int id : {FitSextupole, QuadrupoleLabel, SextupoleLabel}) Show(id, multipole);
    if (!block) return;
    const auto& optic = static_cast<const BLOCK_Optic&>(*block);
    Check(FitQuadrupole, constraint ? static_cast<const BLOCK_Fit&>(optic).active : optic.GetFieldParam(0));
    Check(FitSextupole, optic.GetFieldParam(1));
}

void TSetupQuadDlg::ShowSelectedBlock(BLOCK* block)
{
    // The kept plane belongs to the block selected before; left in place, the next key could copy
    // its slits into the new block.
    typing.reset();
    ShowBlockRows(block);
    ShowFitFlags(block);

    using enum BlockKind;
    const BlockKind kind = block ? block->GetKind() : Fit;
    const bool cuts = kind != Fit && kind != Rotate && kind != Shift && kind != Delay;
    Enable(EditButton, block);
    for (int id : {Cuts, OpticalMatrix}) Enable(id, cuts);

    // Fills one group of switches, and may change the block: an ellipse with x in use but not y
    // becomes a rectangle, hence the refresh. With neither plane in use the ellipse stays. A null
    // shape stands for no block and shows the rectangle.
    const auto show = [&](int use, int shapeId, int* shape, bool x, bool y) {
        if (shape && *shape == 1 && x != y) {    // an ellipse needs both planes
            *shape = 0;
            refreshPending = true;
        }
        for (int i = 0; i < 2; ++i) {
            Check(use + i, i ? y : x);
            Enable(use + i, cuts);
            Enable(shapeId + i, block);
        }
        Check(shapeId + (shape && *shape == 1));
    };
    if (block) {
        const auto& [x, y] = block->planes;
        show(UseAcceptance, AcceptanceShape, &static_cast<BLOCK_Optic*>(block)->acceptanceShape, x.useAngularAcceptance,
             y.useAngularAcceptance);
        show(UseAperture, ApertureShape, &block->apertureShape, x.slits.IsApertureUsed(), y.slits.IsApertureUsed());
        show(UseSlits, SlitShape, &block->slitShape, x.slits.IsUsed(), y.slits.IsUsed());
    } else {
        show(UseAcceptance, AcceptanceShape, nullptr, false, false);
        show(UseAperture, ApertureShape, nullptr, false, false);
        show(UseSlits, SlitShape, nullptr, false, false);
    }
    ShowLimits();
}

void TSetupQuadDlg::ShowLimits(int except)
{
    const BLOCK* block = GetSelected();
    // Runs over the ids 300 to 309 without a gap. The default 0 for except matches none of them,
    // so each cell is rewritten.
    for (int id = Slit; id < Acceptance + 2; ++id) {
        const int use = id >= Acceptance ? UseAcceptance : id >= Aperture ? UseAperture : UseSlits;
        const bool used = IsChecked(use + PlaneOf(id));
        Enable(id, used);
        if (id == except) continue;
        // Aperture limits are shown even when out of use; slits and acceptances go blank.
        SetText(id, block && (used || use == UseAperture) ? NumberText("%.1f", GetLimit(*block, id)) : " ");
    }
}

// ---------------------------------------------------------------- changes

// The way to 100 leads over 1 and 10, and an aperture of 1 mm would close the slits for good.
void TSetupQuadDlg::LimitEdited(int id)
{
    BLOCK& block = *GetSelected();
    BLOCK_Component& plane = block.planes[PlaneOf(id)];
    // Kept at the first key in a cell. Each key then restarts from it: for 100 the aperture is set
    // to 1, 10 and 100, each time on the slits as they were at the start.
    if (!typing || typing->id != id) typing = Typing{id, plane.slits, plane.angularAcceptance_mrad};
    plane.slits = typing->slits;
    plane.angularAcceptance_mrad = typing->acceptance_mrad;
    const std::optional<double> typed = ReadNumber(Trim(Text(id)));
    // Without a readable number, as after clearing the cell, the plane stays at the kept values.
    if (typed) SetLimit(plane, id, *typed);
    refreshPending = true;

    // A slit beyond its aperture is put right at once. What more digits may still mend waits for the end of the typing.
    const double stored = GetLimit(block, id);
    // The same sign and a larger amount mean too far out: with 60 typed and 40 stored, this cell
    // is rewritten as well. If the stored amount is the larger one, the text is left alone, since
    // further digits may reach it.
    const bool beyond = typed && id < Aperture && *typed * stored > 0 && std::abs(*typed) > std::abs(stored);
    ShowLimits(beyond ? 0 : id);
}

void TSetupQuadDlg::Switched(int id)
{
    auto& block = static_cast<BLOCK_Optic&>(*GetSelected());
    const bool on = IsChecked(id);
    // Each of these groups has two neighbouring ids, so the difference to the first is the plane
    // or the shape, 0 or 1. What matches none of the tests below is a slit switch.
    const auto isOf = [id](int first) { return id == first || id == first + 1; };
    if (id == FitQuadrupole && block.GetKind() == BlockKind::Fit) static_cast<BLOCK_Fit&>(block).active = on;
    else if (id == FitQuadrupole) block.bFit.use = on;
    else if (id == FitSextupole) block.sFit.use = on;
    else if (isOf(AcceptanceShape)) block.acceptanceShape = id - AcceptanceShape;
    else if (isOf(ApertureShape)) block.apertureShape = id - ApertureShape;
    else if (isOf(SlitShape)) block.slitShape = id - SlitShape;
    else if (isOf(UseAcceptance)) block.planes[id - UseAcceptance].useAngularAcceptance = on;
    else if (isOf(UseAperture)) block.planes[id - UseAperture].slits.SetApertureUsed(on);
    else {
        SlitLimits& slits = block.planes[id - UseSlits].slits;
        slits.SetUsed(on);
        slits.SetShown(on);    // slits that cut must not be missing from the panes and plots
    }
    refreshPending = true;
    // Filling the list again at the same row renews its texts and the controls below, where
    // ShowSelectedBlock takes back an ellipse chosen with one plane in use.
    FillBlockList(Chosen(List));
    Control(List)->setFocus();
}
