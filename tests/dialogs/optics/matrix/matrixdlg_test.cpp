/*
 * Checks that the matrix dialogs change a block's map just where the user typed, loaded or
 * imported something, and leave it alone on Cancel or a failed read. The tests queue file names
 * and answers in the scripted user first, then press buttons, then compare the block or the whole
 * saved text. Blocks and the beam stay in mm while a dialog may show cm, so many expected values
 * differ from the typed ones by a factor of ten.
 */
#include "../designtest.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "dialogs/optics/matrix/calculatormatrixdlg.h"
#include "platform/files.h"
#include "windows/blockdialogs/accdlg.h"

namespace {

using B = TBlockOpticMatrixDlg;
using C = TCalculatorMatrixDlg;

struct MatrixDialog : DesignTest {
    // Each call overwrites the same m.txt, so a test has one such content at a time.
    std::string File(const std::string& text)
    {
        WriteWholeFile(folder + "/files/m.txt", text);
        return folder + "/files/m.txt";
    }
    void Import(B& dialog, Answer keepLink)
    {
        // Names and answers must be queued before the press, because the questions come up while
        // the click is still being handled.
        user.names = {File(*ReadWholeFile(SourceFolder() + "examples/sector90.cosy"))};
        user.answers = {keepLink};
        Press(dialog, B::ImportCosy);
    }
};

TEST_F(MatrixDialog, OnlyTypedCellsChange)
{
    BLOCK_D& magnet = Dipole(2);
    // Has more digits than its cell shows. A dialog that read its own text back would store
    // 1234.5679, and the exact comparison below would notice.
    magnet.matrix(0, 1) = 1234.56789;
    magnet.SetSecondOrder(true);
    magnet.second[0](1, 1) = 3.14159e-9;
    RecalculateOptics();
    // Taken after the recalculation, so that the later differences can come from the dialog alone.
    const BlockMap before(magnet);
    B dialog(host, magnet, BeamEmittance());
    for (int id : {B::Global, B::Local}) Press(dialog, id);
    Press(dialog, B::Centimetres);
    EXPECT_EQ(dialog.Text(B::CellOf(0, 1)), "123.45679");
    EXPECT_EQ(dialog.Text(B::ColumnUnit), "/[cm]");
    Type(dialog, B::CellOf(1, 0), "1e11");    // more than a document holds
    Press(dialog, B::Ok);
    EXPECT_NE(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(magnet.matrix(1, 0), before.first(1, 0));
    Type(dialog, B::CellOf(1, 0), "0.5");
    // Has to be armed before the press that opens the modal dialog, since that press does not
    // return until the dialog is closed.
    NextDialog<TSecondOrderMatrixDlg>([](TSecondOrderMatrixDlg& second) {
        EXPECT_FALSE(IsWritable(second, B::CellOf(0, 1)));
        Type(second, B::CellOf(0, 0), "2");    // cm / cm2
        Press(second, Dialog::Ok);
    });
    Press(dialog, B::LocalSecond);
    Press(dialog, B::Ok);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            if (i != 1 || j != 0) { EXPECT_EQ(magnet.matrix(i, j), before.first(i, j)); }
            if (i != 0 || j != 0) { EXPECT_EQ(magnet.second[0](i, j), before.second[0](i, j)); }
        }
    // 0.5 per cm is 0.05 per mm, and the 2 cm / cm2 typed in the second-order dialog is likewise
    // 0.2 per mm.
    EXPECT_DOUBLE_EQ(magnet.matrix(1, 0), 0.05);
    EXPECT_DOUBLE_EQ(magnet.second[0](0, 0), 0.2);
    EXPECT_EQ(BeamEmittance().GetUnitsFlag(), OpticsUnits::Mm);
}

TEST_F(MatrixDialog, TypedGlobalGivesTheLocalMatrixThatMakesIt)
{
    // The local matrix is the typed global one times the inverse of the map in front. These two
    // elements keep that inverse from being trivial, so a dialog that skipped it would fail.
    Dipole(1).matrix(0, 1) = 0.7;
    Dipole(1).matrix(1, 5) = 4;
    RecalculateOptics();
    B dialog(host, Dipole(2), BEAM(3, 4, 0, 0, 0, 0));
    Press(dialog, B::Global);
    Press(dialog, B::Centimetres);
    EXPECT_FALSE(IsWritable(dialog, B::CellOf(0, 0)));
    Type(dialog, B::CellOf(0, 0, 1), "1");
    Type(dialog, B::CellOf(0, 1, 1), "0.1");
    Type(dialog, B::CellOf(0, 5, 1), "-2.5");
    EXPECT_EQ(dialog.Text(B::BeamSize), "0.5");    // 3 mm and 4 mm in quadrature
    Press(dialog, B::Local);
    NextDialog<TOpticMatrixAndBeamDlg>([](TOpticMatrixAndBeamDlg& line) {
        // The typed -25 mm/% plus those 60 is 35. The dialog opens before OK, so it must already
        // work with the typed map, and it shows mm although its parent shows cm.
        EXPECT_EQ(line.Text(B::CellOf(0, 5)), "35");    // the two dipoles behind add 60 mm/%
    });
    Press(dialog, B::SpectrometerMatrix);
    Press(dialog, B::Ok);
    EXPECT_NEAR(Dipole(2).cumulative(0, 0), 1, 1e-12);
    EXPECT_NEAR(Dipole(2).cumulative(0, 1), 1, 1e-12);
    // -2.5 cm/% as typed, stored in mm.
    EXPECT_NEAR(Dipole(2).cumulative(0, 5), -25, 1e-12);

    Dipole(1).matrix(2, 2) = 0;    // forgets y
    RecalculateOptics();
    // With y lost in front, that map has no inverse and no local matrix could produce a typed
    // global one, so the choice is grey.
    EXPECT_FALSE(B(host, Dipole(2), BeamEmittance()).Control(B::Global)->isEnabled());
}

TEST_F(MatrixDialog, ImportLoadAndCancel)
{
    BLOCK_D& magnet = Dipole(1);
    B first(host, magnet, BeamEmittance());
    Import(first, Answer::Yes);
    EXPECT_TRUE(first.IsChecked(B::Centimetres) && first.IsChecked(B::SecondOrder));
    EXPECT_EQ(first.Text(B::CellOf(0, 5)), "3");
    Press(first, B::LocalView);
    EXPECT_TRUE(first.findChild<QPlainTextEdit*>()->toPlainText().contains("TRANSFORM 3"));
    Press(first, B::Ok);
    EXPECT_EQ(magnet.GetCosyFileName(), "m.txt");
    EXPECT_EQ(magnet.GetOpticsOrder(), 3);
    // The 3 shown in cm is 30 in the block.
    EXPECT_NEAR(magnet.matrix(0, 5), 30, 1e-5);

    // Nothing that fails or is given up touches the map.
    const std::string imported = SavedText();
    B second(host, magnet, BeamEmittance());
    // An empty name stands for a file question given up. The list is built before the first pass,
    // so m.txt, the name the magnet is linked to, holds the broken text throughout.
    for (const std::string& name : {std::string(), folder + "/missing", File("6 0\n1 2 3\n 0.1 x 100000\n")}) {
        user.answers = {Answer::Yes};
        // One name for Load and one for the import.
        user.names = {name, name};
        Press(second, B::Load);
        Press(second, B::ImportCosy);
    }
    EXPECT_TRUE(LastHeard().starts_with("Line 3 "));
    Press(second, B::Ok);
    EXPECT_EQ(SavedText(), imported);

    // Cancel drops the edits but not the file written by Save; the fourth dialog loads that file
    // and must get 3e-7 back exactly, and first order with it.
    B third(host, magnet, BeamEmittance());
    for (int id : {B::Link, B::NoSecondOrder}) Press(third, id);
    Type(third, B::CellOf(0, 0), "3e-7");
    user.names = {folder + "/typed.mat"};
    Press(third, B::Save);
    Press(third, B::Cancel);
    EXPECT_EQ(SavedText(), imported);

    B fourth(host, magnet, BeamEmittance());
    user.answers = {Answer::Yes};
    user.names = {folder + "/typed.mat"};
    Press(fourth, B::Load);
    // A lone minus is how a negative number begins, so the cell accepts it and OK has to object,
    // leaving the dialog open for the correction.
    Type(fourth, B::CellOf(1, 1), "-");
    Press(fourth, B::Ok);
    EXPECT_EQ(LastHeard(), "Check cells! | Error!");
    Type(fourth, B::CellOf(1, 1), "1");
    Press(fourth, B::Ok);
    EXPECT_EQ(magnet.matrix(0, 0), 3e-7);
    EXPECT_EQ(magnet.GetOpticsOrder(), 1);
}

TEST_F(MatrixDialog, CalculatedMatricesAreReadOnly)
{
    // The dialog is a temporary that is gone after the answer, so each call sees the block as it
    // is at that moment.
    const auto writable = [&](BLOCK_Optic& block, int column = 0) {
        return IsWritable(B(host, block, BeamEmittance()), B::CellOf(0, column));
    };
    for (BlockKind kind :
         {BlockKind::Rotate, BlockKind::Shift, BlockKind::RFbuncher, BlockKind::Solenoid, BlockKind::Drift})
        EXPECT_FALSE(writable(Append<BLOCK_Optic>(kind))) << int(kind);
    auto& quadrupole = Append<BLOCK_Drift>(BlockKind::Drift);
    quadrupole.SetElementType(DriftMode::Multipole);
    EXPECT_TRUE(writable(quadrupole));
    // Column 2 would mix y into x, and column 5 is the dispersion.
    EXPECT_FALSE(writable(quadrupole, 2));
    EXPECT_FALSE(writable(quadrupole, 5));
    quadrupole.automatic = AutoUpdate::KeepField;
    EXPECT_FALSE(writable(quadrupole));

    B dialog(host, quadrupole, BeamEmittance());
    Import(dialog, Answer::No);    // would be overwritten at once
    EXPECT_EQ(dialog.Text(B::CellOf(0, 0)), "1");
    // With the link kept the import is accepted, although the cells cannot be typed into.
    Import(dialog, Answer::Yes);
    Press(dialog, B::Ok);
    EXPECT_NEAR(quadrupole.matrix(0, 1), 3, 1e-6);
}

TEST_F(MatrixDialog, InverseOutlivesItsDialogAndWienOffersTheCoefficient)
{
    // Parent of both dialogs. It outlives the inner block, so once the Wien dialog is gone the
    // search below can find just the inverse.
    QWidget window;
    double coefficient = 1.5e-4;
    {
        TWienMatrixDlg dialog({&window, user, commands}, DriftMatrix(2), coefficient);
        EXPECT_EQ(dialog.Text(TWienMatrixDlg::Coefficient), "1.5e-4");
        for (int id : {int(B::Inverse), int(TWienMatrixDlg::AcceptCoefficient), int(B::Cancel)}) Press(dialog, id);
        EXPECT_EQ(dialog.result(), QDialog::Rejected);
    }
    // Cancel wins over the coefficient accepted before it.
    EXPECT_EQ(coefficient, NoValue);
    const auto* inverse = dynamic_cast<TOpticMatrixSimpleDlg*>(window.findChild<QDialog*>());
    ASSERT_TRUE(inverse);
    EXPECT_EQ(inverse->windowTitle(), "Inverse Wien Filter Matrix");
    EXPECT_EQ(inverse->Text(B::CellOf(0, 1)), "-2");
}

TEST_F(MatrixDialog, Calculator)
{
    C dialog(host);
    // Reads the upper left 2 x 2 corner, also when the matrix is larger.
    const auto shown = [&] {
        return dialog.Text(C::CellOf(0, 0)) + " " + dialog.Text(C::CellOf(0, 1)) + " " +
               dialog.Text(C::CellOf(1, 0)) + " " + dialog.Text(C::CellOf(1, 1));
    };
    Type(dialog, C::Size, "1");
    EXPECT_EQ(dialog.Text(C::Size), "");
    EXPECT_TRUE(dialog.Control(C::CellOf(2, 2))->isHidden());
    // The first line gives the size, the rows follow. The determinant is 0 * 6 - 2 * 4 = -8.
    user.names = {File("2 0\n0 2\n4 6\n")};
    Press(dialog, C::Load);
    EXPECT_EQ(dialog.Text(C::Determinant), "-8.00000");
    // The memory holds the unit matrix. Both triangular forms keep the determinant: 4 * -2 and
    // -1.33333 * 6 are -8.
    const struct { int button; const char* result; } cases[] = {
        {C::Transpose, "0 4 2 6"}, {C::Inverse, "-0.75 0.25 0.5 0"}, {C::UpperTriangular, "4 6 0 -2"},
        {C::LowerTriangular, "-1.33333 0 4 6"}, {C::AddMemory, "1 2 4 7"}, {C::SubtractMemory, "-1 2 4 5"},
        {C::ExchangeMemory, "1 0 0 1"}, {C::MultiplyMemory, "0 2 4 6"}, {C::ZeroMatrix, "0 0 0 0"},
        {C::UnitMatrix, "1 0 0 1"}};
    for (const auto& c : cases) {
        Press(dialog, c.button);
        EXPECT_EQ(shown(), c.result) << c.button;
        // Brings back 0 2 4 6 for the next case. After the exchange it must restore the memory
        // too, or the product that follows would be 8 12 24 44 instead of 0 2 4 6.
        Press(dialog, C::Undo);
        EXPECT_FALSE(dialog.Control(C::Undo)->isEnabled());
    }
    // Division by 0 is refused, division by 1e-3 gives 0 2000 4000 6000. The last dialog gets no
    // typing: it must offer 1e-3 again, which leads back to 0 2 4 6.
    for (auto [button, typed] : {std::pair{C::DivideCoefficient, "0"}, {C::DivideCoefficient, "1e-3"},
                                 {C::MultiplyCoefficient, nullptr}}) {
        NextDialog<TAccLimitDlg>([typed = typed](TAccLimitDlg& number) {
            if (typed) Type(number, TAccLimitDlg::Value, typed);
            Press(number, Dialog::Ok);
        });
        Press(dialog, button);
    }
    EXPECT_EQ(LastHeard(), "Division to 0! | Error");
    EXPECT_EQ(shown(), "0 2 4 6");

    // The rows are evenly spaced, so the determinant is 0 on paper, but these decimals are not
    // exact in binary. The inverse must be refused even if rounding leaves a tiny remainder.
    user.names = {File("3 0\n.1 .2 .3\n.4 .5 .6\n.7 .8 .9\n")};
    for (int id : {int(C::Load), int(C::MultiplyMemory), int(C::Inverse)}) Press(dialog, id);
    EXPECT_EQ(LastHeard(), "It is impossible to create the inverse matrix! | Determinant is equal to 0!");
    EXPECT_EQ(shown(), "0.1 0.2 0.4 0.5");
}

}    // namespace
