#include "calculators/reactions/fusiondialog.h"

#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "platform/novalue.h"
#include "reactions/fusion/fusionenergies.h"
#include "ui/windowtools.h"

void FusionDialog::Open(QList<Row> rows)
{
    rows.prepend({Group("Reaction", {{Figure(Heading(Label(Reaction)), 45)},
                                     {Rows({{"Q-value of reaction =", Figure(Label(QValue)), "MeV"},
                                            {"Fusion max.barrier =", Figure(Label(Barrier)), "MeV"},
                                            {"Fusion radius =", Figure(Label(Radius)), "fm"}})}})});
    Arrange(rows, QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
}

void FusionDialog::ShowReaction(const ThinTargetFusion& fusion, double beam_MeVu, double radius_fm)
{
    const C_fusion_compound& compound = fusion.GetCompound();
    const bool known = HasValue(compound.GetQValue());
    SetText(Reaction, fusion.GetLine(beam_MeVu));
    ShowFigure(*this, QValue, "%.3f", compound.GetQValue());
    ShowFigure(*this, Barrier, "%.2f", known ? compound.GetBarrierHeight() : NoValue);
    ShowFigure(*this, Radius, "%.2f", known ? radius_fm : NoValue);
}
