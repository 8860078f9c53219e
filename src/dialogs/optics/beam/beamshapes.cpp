// How the beam fills its emittance: each coordinate by itself, or two of them together as an ellipse or a rectangle.

#include "dialogs/optics/beam/beamdlg.h"
#include "ui/windowtools.h"

#include <QtWidgets>

Row TBeamDlg::ShapeCells(int row)
{
    const Row cells = {
        ComboBox(Shape1D + row, {"Gaussian", "Gauss.(cut @ 1sigma)", "Rectangle uniform", "Ellipse uniform (proj.)"}),
        CheckBox(Mode2D + row, ""),
        ComboBox(Shape2D + row, {"Ellipse uniform", "Rectangle uniform", "Ellipse hollow", "Rectangle hollow"}),
        ComboBox(Partner + row, {" ", "X", "T", "Y", "P", "L", "D"})};
    for (int id : {Shape1D, Shape2D}) Control(id + row)->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    for (const Cell& cell : cells) KeepPlaceWhenHidden(cell.widget);
    On(Shape1D + row, [=, this] { emittance.cards[row].SetParam1(Chosen(Shape1D + row)); });
    On(Mode2D + row, [=, this] { SwitchMode2D(row); });
    On(Shape2D + row, [=, this] { ChooseShape2D(row); });
    On(Partner + row, [=, this] { ChoosePartner(row); });
    return cells;
}

void TBeamDlg::FindLeaders()
{
    for (int i = 0; i < 6; ++i) follows[i] = emittance.cards[i].GetLink() > 0 && emittance.cards[i].GetLink() <= i;
}

void TBeamDlg::ShowShapes()
{
    for (int i = 0; i < 6; ++i) {
        BeamCardWord& card = emittance.cards[i];
        const bool paired = card.IsLinked();
        if (paired) card.SetParam1(card.GetParam2() == 0 ? 3 : 2);    // what the shape is seen as from the side
        Choose(Shape1D + i, request.emittance ? card.GetParam1() : -1);
        Check(Mode2D + i, paired);
        Choose(Shape2D + i, card.GetParam2());
        Choose(Partner + i, card.GetLink());
        Enable(Shape1D + i, request.emittance && !paired);
        Show(Mode2D + i, request.emittance);
        for (int id : {Shape2D, Partner}) Show(id + i, paired);
        for (int id : {Mode2D, Shape2D, Partner}) Enable(id + i, !follows[i]);
    }
}

void TBeamDlg::Unlink(int row)
{
    if (const int partner = emittance.cards[row].GetLink() - 1; partner >= 0) {
        emittance.cards[partner].SetUnlinked();
        emittance.cards[partner].SetLink(0);
        follows[partner] = false;
    }
    emittance.cards[row].SetLink(0);
}

void TBeamDlg::SwitchMode2D(int row)
{
    if (!IsChecked(Mode2D + row)) Unlink(row);
    emittance.cards[row].SetKind(IsChecked(Mode2D + row) ? 2 : 1);
    ShowShapes();
}

void TBeamDlg::ChooseShape2D(int row)
{
    BeamCardWord& card = emittance.cards[row];
    card.SetParam2(Chosen(Shape2D + row));
    if (card.GetLink()) emittance.cards[card.GetLink() - 1].SetParam2(card.GetParam2());
    ShowShapes();
}

void TBeamDlg::ChoosePartner(int row)
{
    BeamCardWord& card = emittance.cards[row];
    const int link = Chosen(Partner + row);
    if (link == card.GetLink()) return;
    Unlink(row);
    if (link == row + 1) {
        user.Show(Box::Error, "You can not link a parameter with itself!", "Error!");
    } else if (link > 0) {
        BeamCardWord& partner = emittance.cards[link - 1];
        if (partner.IsLinked() && partner.GetLink()) {
            user.Show(Box::Error, "This parameter has been already link by another one!", "Error!");
        } else {
            card.SetLink(link);
            partner.SetKind(2);
            partner.SetParam2(card.GetParam2());
            partner.SetLink(row + 1);
            follows[link - 1] = true;
        }
    }
    ShowShapes();
}

bool TBeamDlg::CorrectShapes()
{
    if (emittance.NormalizeCardWords() == 0) return true;
    FindLeaders();
    ShowShapes();
    user.Show(Box::Note, "Beam emittance shapes have been corrected by KOVA++!", "Please check modified shapes");
    return false;
}
