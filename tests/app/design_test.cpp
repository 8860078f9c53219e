// A physicist builds his own separator through the menu and the dialogs.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/blocks/block_wedge.h"
#include "dialogs/materials/blocks/targetdlg.h"
#include "dialogs/materials/blocks/wedgedlg.h"
#include "dialogs/materials/degrader/curvedwedgedlg.h"
#include "dialogs/optics/beam/beamdlg.h"
#include "dialogs/optics/design/setupquaddlg.h"
#include "dialogs/optics/design/spectrometerdlg.h"
#include "dialogs/optics/magnets/brhodlg.h"
#include "dialogs/optics/magnets/dipoletransportdlg.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "platform/files.h"
#include "platform/text.h"
#include "transport/registry.h"

#include "drive.h"
#include "examplesetup.h"
#include "savedtext.h"
#include "testexperiment.h"

#include <random>

namespace {

using S = TSpectrometerDlg;
using F = TSetupQuadDlg;
using M = TBlockOpticMatrixDlg;

// Choose() hands these numbers to Commands. Open and SaveAs take their file name from user.names,
// which must be filled before.
constexpr int Open = 24332, SaveAs = 24334, Beam = 18842, Target = 18843, Fragment = 18847, Design = 19706,
              FastEditing = 28881, Tune = 19901, OneNucleus = 18869, Area = 18870, BrhoPlot = 18883;

// A plain int, so that it can be added to the control numbers InputUnit and Thickness.
constexpr int MgCm2 = ThicknessUnit::MgCm2;

// Fills the dialog that opens next and confirms it.
template <class D> void Confirm(std::function<void(D&)> fill)
{
    // Only registers the handler, so it must come before the press or command that opens the
    // dialog. The handler runs after Confirm() has returned and therefore holds its own copy of
    // fill. For a dialog opened from another one, Confirm() is called again inside the outer fill.
    NextDialog<D>([fill](D& dialog) {
        fill(dialog);
        Press(dialog, Dialog::Ok);
        EXPECT_EQ(dialog.result(), QDialog::Accepted) << dialog.windowTitle().toStdString();
    });
}

void TypeNucleus(TCNSDlg& dialog, const char* mass, const char* element)
{
    Type(dialog, TCNSDlg::Element, element);
    Type(dialog, TCNSDlg::MassNumber, mass);
}

// The frame is declared last and so is destroyed first, while the user, the commands and the
// recent files that it and the main window were given still exist.
struct OwnSeparator : TestExperiment {
    OwnSeparator()
    {
        CreateDefaultSetup();
        recent.SetSettingsFile(folder + "/kovapp.ini");
        frame.setCentralWidget(new TMainWindow(frame, user, commands, recent));
        commands.Run(RefreshAll);
    }
    void Choose(int command) { commands.Action(command)->trigger(); }
    // The handler is registered first because trigger() runs the command at once, and the dialog
    // opens within that call.
    template <class D> void Choose(int command, std::function<void(D&)> fill)
    {
        Confirm<D>(fill);
        Choose(command);
    }
    // Clears the modified mark, so that the changes of earlier steps do not count as unsaved when
    // the next document is opened.
    void OpenFile(const std::string& path)
    {
        Experiment().isModified = false;
        user.names = {path};
        Choose(Open);
    }
    // The answer is laid ready before the press, as the question comes up during it.
    void Delete(S& design, int row)
    {
        Pick(design, S::List, row);
        user.answers = {Answer::Yes};
        Press(design, S::Delete);
    }
    // Rows 0 and 1 stay. Going from the last row down keeps the remaining row numbers valid: of
    // six blocks the rows 5, 4, 3 and 2 go. The press on After makes the blocks inserted next
    // follow one another in the order of the calls.
    void DeleteAll(S& design)
    {
        for (int row = CountBlocks() - 1; row >= 2; --row) Delete(design, row);
        Press(design, S::After);
    }
    static void Insert(S& design, BlockKind kind) { Press(design, S::Insert + int(kind)); }
    // A press toggles a box, so each is pressed only if its state is the wrong one. A half width
    // of "30" gives slits from -30 to 30; the second box is switched off in either case.
    static void SetSlits(F& fast, int row, const char* halfWidth)    // in x; null: none
    {
        Pick(fast, F::List, row);
        if (fast.IsChecked(F::UseSlits) != bool(halfWidth)) Press(fast, F::UseSlits);
        if (fast.IsChecked(F::UseSlits + 1)) Press(fast, F::UseSlits + 1);
        if (!halfWidth) return;
        Type(fast, F::Slit, (std::string("-") + halfWidth).c_str());
        Type(fast, F::Slit + 1, halfWidth);
    }
    // The old rates are cleared first, so the sum holds 42S alone.
    double Rate()
    {
        commands.Run(ClearRates);
        Choose<TCNSDlg>(OneNucleus, [](TCNSDlg& dialog) { TypeNucleus(dialog, "42", "S"); });
        return CalculatedNuclei().rateSum;
    }
    // The share of 42S in the rate of the whole area between the corners 46Ar and 37Si; 1 would
    // mean that nothing else arrives. Rate() goes first and its value is kept, because the area
    // calculation gives rateSum a new meaning. The second corner has its own dialog, whose handler
    // is registered before the first one is confirmed.
    double Purity()
    {
        const double rate = Rate();
        Choose<TCNSDlg>(Area, [](TCNSDlg& dialog) {
            TypeNucleus(dialog, "46", "Ar");
            Confirm<TCNSDlg>([](TCNSDlg& corner) { TypeNucleus(corner, "37", "Si"); });
        });
        return rate / CalculatedNuclei().rateSum;
    }

    const std::string example = SourceFolder() + "examples/ca48_wedge.kpp";
    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
};

// Barber's rule: object, centre of curvature and image of a sector magnet lie on one line.
TEST_F(OwnSeparator, OneSectorMagnet)
{
    Choose<TBeamDlg>(Beam, [](TBeamDlg& beam) {
        TypeNucleus(beam, "48", "Ca");
        Type(beam, TBeamDlg::EnergyCell, "140");
    });
    Choose<TThicknessDlg>(Target, [](TThicknessDlg& target) {
        Type(target, TThicknessDlg::Symbol, "Be");
        Press(target, TThicknessDlg::InputUnit + MgCm2);
        Type(target, TThicknessDlg::Thickness + MgCm2, "700");
    });
    Choose<S>(Design, [&](S& design) {
        DeleteAll(design);
        for (BlockKind kind : {BlockKind::Drift, BlockKind::Dipole, BlockKind::Drift}) {
            Insert(design, kind);
            if (kind == BlockKind::Drift) Type(design, S::Length, "3");
        }
        // The handlers are nested as the dialogs are: the one for the magnet is registered before
        // the double click on row 3, the dipole between the drifts, and the one for its matrix
        // before the press on MatrixCalculations.
        Confirm<TBrhoDlg>([](TBrhoDlg& magnet) {
            Press(magnet, TBrhoDlg::ElementModeButton);
            Type(magnet, TBrhoDlg::Angle, "90");
            Type(magnet, TBrhoDlg::Radius, "3");
            Confirm<TDipoleTransportDlg>([](Dialog& matrix) { Press(matrix, TDipoleTransportDlg::Calculate); });
            Press(magnet, TBrhoDlg::MatrixCalculations);
        });
        DoubleClick(design, S::List, 3);
    });
    // This list does not begin with the two fixed blocks of the design list: row 1 is the dipole
    // and row 2 the drift behind it, where the image lies.
    Choose<F>(FastEditing, [](F& fast) {
        SetSlits(fast, 1, nullptr);
        SetSlits(fast, 2, "30");
    });
    Choose<TCNSDlg>(Fragment, [](TCNSDlg& dialog) { TypeNucleus(dialog, "42", "S"); });
    Choose(Tune);
    // With 90 degrees, a radius of 3 m and drifts of 3 m the image is as large as the object and
    // inverted, hence -1, and its place does not depend on the starting angle, hence 0. The
    // dispersion is 3 (1 - cos 90°) + 3 sin 90° = 6 m, or 60 mm for each percent of momentum.
    EXPECT_NEAR(Optics().matrix(0, 0), -1, 1e-6);
    EXPECT_NEAR(Optics().matrix(0, 1), 0, 1e-6);
    EXPECT_NEAR(Optics().matrix(0, 5), 60, 1e-6);
    // The rigidity is the momentum divided by 299.792 times the charge: 19,968 / (299.792 x 16) =
    // 4.163 Tm.
    EXPECT_NEAR(GetFirstTunedSetting(), 4.163, 0.003);    // where most single ions of 42S leave the target: 19,968 MeV/c
    const double rate = Rate();

    user.names = {folder + "/files/own.kpp"};
    Choose(SaveAs);
    OpenFile(folder + "/files/own.kpp");
    EXPECT_NEAR(Rate() / rate, 1, 1e-4);

    // The example also accepts +-0.5 % in momentum.
    const OptionRecord options = Options();
    // Both are copied before OpenFile() replaces them and put back afterwards, so that the two
    // separators are compared with the same beam emittance and options.
    const BEAM emittance = BeamEmittance();
    OpenFile(example);
    Options() = options;
    BeamEmittance() = emittance;
    commands.Run(RefreshAll);
    // Without block 4 and without slits at the last dipole, the momentum slits decide here as they
    // do in the own separator: 30 mm at 60 mm per percent let 0.5 % pass to either side.
    Choose<S>(Design, [&](S& design) { Delete(design, 4); });
    Choose<F>(FastEditing, [](F& fast) { SetSlits(fast, 3, nullptr); });
    Choose(Tune);
    EXPECT_NEAR(rate / Rate(), 1, 0.02);
}

TEST_F(OwnSeparator, TheExampleBuiltAnew)
{
    OpenFile(example);
    Choose(Tune);    // as the other one below
    const double rate = Rate(), purity = Purity();
    ASSERT_LT(purity, 0.995) << "the area must hold the contaminants";

    Choose<S>(Design, [&](S& design) {
        DeleteAll(design);
        for (int n = 0; n < 4; ++n) {
            // The wedge goes in before the third dipole. Behind the two fixed blocks and two
            // dipoles it gets row 4, which editWedge opens later.
            if (n == 2) Insert(design, BlockKind::Wedge);
            Insert(design, BlockKind::Dipole);
            Type(design, S::Length, "8.75");
        }
    });
    Choose<F>(FastEditing, [](F& fast) {
        for (int n = 0; n < 4; ++n) {
            SetSlits(fast, n, n == 1 ? "30" : n == 3 ? "5" : nullptr);
            Confirm<M>([n](M& matrix) {
                // i ^ 1 pairs 0 with 1 and 2 with 3. Each dipole thus inverts x and y with their
                // angles and mixes neither plane's place with its angle.
                for (int i = 0; i < 4; ++i) {
                    Type(matrix, M::CellOf(i, i), "-1");
                    Type(matrix, M::CellOf(i, i ^ 1), "0");
                }
                // Each dipole inverts the dispersion gathered so far and adds its own: 30, then
                // -30 - 30 = -60, then 60 - 30 = 30, then -30 + 30 = 0. The slits of 30 after the
                // second dipole therefore cut at 0.5 % of momentum, and the dispersion is gone at
                // the end.
                Type(matrix, M::CellOf(0, 5), n == 0 || n == 3 ? "30" : "-30");
            });
            Press(fast, F::OpticalMatrix);
        }
    });
    Choose(Tune);
    // Tunes after each visit, because the energy lost in the wedge changes the settings of the
    // magnets behind it. The angle is thus calculated in the second visit with the line already
    // tuned to the thickness from the first.
    const auto editWedge = [&](std::function<void(TWedgeDlg&)> fill) {
        Choose<S>(Design, [&](S& design) {
            Confirm<TWedgeDlg>(fill);
            DoubleClick(design, S::List, 4);
        });
        Choose(Tune);
    };
    editWedge([](TWedgeDlg& wedge) {
        Type(wedge, TWedgeDlg::Symbol, "Al");
        Press(wedge, TWedgeDlg::InputUnit + MgCm2);
        Type(wedge, TWedgeDlg::Thickness + MgCm2, "450");
    });
    editWedge([](TWedgeDlg& wedge) {
        Press(wedge, TWedgeDlg::Profile);
        Confirm<TCurvedWedgeDlg>([](TCurvedWedgeDlg& angle) {
            const int blocks = static_cast<QComboBox*>(angle.Control(TCurvedWedgeDlg::TargetBlock))->count();
            // The last entry of the list is chosen by its count, whatever number of blocks the
            // dialog offers.
            Pick(angle, TCurvedWedgeDlg::TargetBlock, blocks - 1);
            Press(angle, TCurvedWedgeDlg::FixFormula);
        });
        Press(wedge, TWedgeDlg::CalculateWedgeAngle);
    });
    EXPECT_NEAR(static_cast<BLOCK_Wedge*>(FindBlockOfKind(BlockKind::Wedge, 1))->GetAngle(), -0.88, 0.03);
    EXPECT_NEAR(Rate() / rate, 1, 0.02);
    const double again = Purity();
    EXPECT_NEAR(again / purity, 1, 0.02);
    // Compares the contaminants themselves, which the ratio of two purities near 1 would hide:
    // 0.97 against 0.98 is only 1 % off, but 0.03 against 0.02 is 50 %. The assertion that purity
    // is below 0.995 keeps the divisor from vanishing.
    EXPECT_NEAR((1 - again) / (1 - purity), 1, 0.1);
}

// Multiplies the matrices of the enabled optical blocks in beam order, up to the first enabled
// Faraday cup, and compares the product with the global matrix. The tolerance grows with the
// largest element met on the way, since large values that cancel later leave their rounding errors
// behind.
void ExpectGlobalMatrixIsTheProduct()
{
    OPTICAL_MATRIX product;
    double largest = 1;
    for (BLOCK* b = Blocks().First(); b && !(b->IsFaradayCup() && b->IsEnabled()); b = b->GetNext()) {
        if (b->IsEnabled() && b->IsOptical()) product = static_cast<BLOCK_Optic*>(b)->matrix.Multiply(product);
        for (int i = 0; i < 36; ++i) largest = std::max(largest, std::abs(product(i / 6, i % 6)));
    }
    for (int i = 0; i < 36; ++i) ASSERT_NEAR(Optics().matrix(i / 6, i % 6), product(i / 6, i % 6), 1e-9 * largest) << i;
}

// What is derived from a rounded setting, as the current of a solenoid from its field, may differ in its last digit.
void ExpectSameSettings(const std::string& read, const std::string& written)
{
    // Without an equals sign find() gives npos, and npos + 1 is 0, so the number is then read from
    // the start of the line.
    const auto value = [](const std::string& line) { return std::atof(line.c_str() + line.find('=') + 1); };
    LineReader again(read);
    for (LineReader first(written); first.Next();) {
        ASSERT_TRUE(again.Next());
        const bool rounded = first.line.starts_with("Current ") || first.line.starts_with("BfieldMax ");
        if (rounded) ASSERT_NEAR(value(again.line), value(first.line), 1e-6 * std::abs(value(first.line)));
        else ASSERT_EQ(again.line, first.line);
    }
    // The loop notices a text that ends too early, this line one that goes on too long.
    EXPECT_FALSE(again.Next());
}

// Other runs with --gtest_random_seed.
TEST_F(OwnSeparator, ChangedAtRandom)
{
    // The same seed repeats the same steps. any() gives 0 to count - 1, so its count must not be
    // 0; typeAnywhere therefore looks whether there are cells first.
    std::mt19937 dice(GTEST_FLAG_GET(random_seed));
    const auto any = [&](int count) { return int(dice() % count); };
    const auto typeAnywhere = [&](QDialog& dialog) {
        QList<QLineEdit*> cells = dialog.findChildren<QLineEdit*>();
        cells.removeIf([](QLineEdit* cell) { return !cell->isVisible() || !cell->isEnabled() || cell->isReadOnly(); });
        if (!cells.empty()) {
            QLineEdit* cell = cells[any(cells.size())];
            cell->selectAll();
            SendKey(cell, Qt::Key_1, QString::number(1 + any(9)));
        }
        if (any(3)) dialog.accept();
    };
    OpenFile(example);
    frame.show();
    Rate();
    const auto windows = [] { return std::ranges::count_if(QApplication::topLevelWidgets(), &QWidget::isVisible); };
    const auto before = windows();
    // This plot stays open during all changes, so that it too is painted when the events are
    // processed after a step.
    Choose(BrhoPlot);
    ASSERT_EQ(windows(), before + 1);
    std::vector<std::string> documents;
    int kinds = 0;
    const auto step = [&](S& design) {
        Pick(design, S::List, any(CountBlocks()));
        const bool free = design.Chosen(S::List) >= 2;
        switch (any(9)) {
            case 0: case 1: case 2:
                Press(design, S::Before + any(2));
                // Goes through the kinds from 2 upwards in turn instead of throwing dice. The
                // outer loop runs at least eight rounds and on until kinds has reached
                // BlockKindCount - 2, so each of these kinds is inserted at least once unless a
                // failure ends it sooner.
                Insert(design, BlockKind(2 + kinds++ % (BlockKindCount - 2)));
                break;
            case 3: Delete(design, design.Chosen(S::List)); break;
            case 4: Press(design, S::Up + any(2)); break;
            case 5:
                Press(design, S::AutoName);
                // The press may have switched automatic names either on or off; a name is typed
                // only where they are now off.
                if (!design.IsChecked(S::AutoName)) Type(design, S::Name, any(2) ? "Dipole 1" : "F2");
                break;
            case 6: if (free) Press(design, S::Enabled); break;
            default:
                NextDialog<QDialog>(typeAnywhere);
                Press(design, S::EditButton);
        }
        QCoreApplication::processEvents();    // the panes and plots are painted
        ExpectGlobalMatrixIsTheProduct();
    };
    for (int round = 0; (round < 8 || kinds < BlockKindCount - 2) && !HasFailure(); ++round) {
        SCOPED_TRACE(round);
        Choose<S>(Design, [&](S& design) {
            for (int i = 0; i < 6; ++i) {
                step(design);
                documents.push_back(MakeDocumentText(FilePart::Configuration));
            }
        });
        Choose(Tune);
        EXPECT_GE(Rate(), 0);
    }
    for (const std::string& text : documents) {
        WriteWholeFile(folder + "/step.kcn", text);
        ASSERT_EQ(ReadDocumentFile(user, *OpenDocument(folder + "/step.kcn"), FilePart::Configuration), 0);
        // The comparison starts at the first section; what stands before it in the written text is
        // left out.
        ExpectSameSettings(SavedText(FilePart::Configuration), text.substr(text.find("\r\n[")));
    }
}

}    // namespace
