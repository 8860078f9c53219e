#include "windows/blockdialogs/blockoptiondlg.h"

#include "beamline/blocks/block_drift.h"
#include "experiment/savable.h"

#include <QtWidgets>

TBlockOptionDlg::TBlockOptionDlg(Host host, BLOCK& block)
    : Dialog(host, "General Block Settings"), block(block), length_m(block.GetLength(true))
{
    using enum BlockKind;
    const BlockKind kind = block.GetKind();
    auto* optic = dynamic_cast<BLOCK_Optic*>(&block);
    auto* drift = dynamic_cast<BLOCK_Drift*>(&block);
    const bool element = optic && optic->GetSEMethod() == ElementMode::Element;
    const bool beamLine = drift && drift->GetMode() == DriftMode::BeamLine;
    const bool after = !element && (beamLine || kind == Dipole || kind == Wien || kind == ElecDip || kind == GasFS
                                    || kind == CompDip || kind == RFsepar);
    const bool before = after && !beamLine && kind != RFsepar;
    const bool ratio = kind == RFsepar || (kind == Wien && optic->GetSEMethod() == ElementMode::Section);

    Arrange({{"Type of Block", Label(TypeName, BlockKinds[int(kind)].longName)},
             {"Block Name", Edit(BlockName, Anything, 50)},
             {Gap(), CheckBox(AutomaticName, "Let call automatically")},
             {"Block Length", Edit(BlockLength, Positive, 15), "m"},
             {Group("Distances from the target to",
                    {{"beginning of block", Label(Beginning), "m"}, {"end of block", Label(End), "m"}})},
             {Group("Quadruples number, just for the spectrometer scheme",
                    {{"in the beginning", WholeNumber(QuadsBefore, 0, 20),
                      CheckBox(HideBefore, "Don't plot, leave empty space")},
                     {"at the end", WholeNumber(QuadsAfter, 0, 20),
                      CheckBox(HideAfter, "Don't plot, leave empty space")}})},
             {"Wien filter length coefficient:\nWien/Block ratio ( 0 < k < 1)", Edit(FilterRatio, Positive)}});

    SetText(BlockName, block.GetName());
    Check(AutomaticName, !block.IsNameGiven());
    SetNumber(BlockLength, "%.4f", length_m);
    Enable(BlockLength, optic && optic->HasOwnOptics());
    SetNumber(Beginning, "%.4f", block.GetUpstreamLength());
    for (int id : {int(QuadsBefore), int(HideBefore)}) Enable(id, before);
    for (int id : {int(QuadsAfter), int(HideAfter)}) Enable(id, after);
    ShowRow(FilterRatio, ratio);
    SetReadOnly(FilterRatio, kind == RFsepar);
    if (optic) {
        SetText(QuadsBefore, std::to_string(optic->quadsBefore));
        SetText(QuadsAfter, std::to_string(optic->quadsAfter));
        Check(HideBefore, optic->hideQuadsBefore);
        Check(HideAfter, optic->hideQuadsAfter);
        SetNumber(FilterRatio, "%.4f", optic->fieldLengthCoefficient);
    }

    On(AutomaticName, &TBlockOptionDlg::ApplyName);
    On(BlockLength, [this] {
        length_m = Number(BlockLength);
        ShowLengthAndQuads();
    });
    for (int i = 0; i < 2; ++i) {
        quads[i] = Text(QuadsBefore + i);
        On(QuadsBefore + i, [=, this] {
            quads[i] = Text(QuadsBefore + i);
            if (!(length_m > 0)) ShowLengthAndQuads();
        });
    }
    connect(this, &QDialog::rejected, [&block, name = block.GetName(), given = block.IsNameGiven()] {
        block.SetName(given ? name : "", given);
    });
    Require([this] { return length_m <= LongestBlock_m; });
    Store([=, this, &block, shownRatio = Text(FilterRatio)] {
        ApplyName();
        if (!optic) return;
        if (length_m != block.GetLength(true)) block.SetLength(length_m);
        optic->quadsBefore = static_cast<int>(Number(QuadsBefore));
        optic->quadsAfter = static_cast<int>(Number(QuadsAfter));
        optic->hideQuadsBefore = IsChecked(HideBefore);
        optic->hideQuadsAfter = IsChecked(HideAfter);
        if (Text(FilterRatio) != shownRatio) optic->fieldLengthCoefficient = std::clamp(Number(FilterRatio), 0.1, 1.0);
    });
    connect(this, &QDialog::accepted, this, [this] {
        commands.Post(RefreshMechanism);
        commands.Post(CheckRates);
    });
    ApplyName();
    ShowLengthAndQuads();
}

void TBlockOptionDlg::ApplyName()
{
    const bool automatic = IsChecked(AutomaticName);
    SetReadOnly(BlockName, automatic);
    block.SetName(automatic ? "" : Text(BlockName), !automatic);
    if (automatic) SetText(BlockName, block.GetName());
}

// A block without a length has no room for quadrupoles. They come back with one: whoever types 0.5 passes through 0.
void TBlockOptionDlg::ShowLengthAndQuads()
{
    SetNumber(End, "%.3f", block.GetUpstreamLength() + length_m);
    if (!Control(QuadsAfter)->isEnabled()) return;
    for (int i = 0; i < 2; ++i) SetText(QuadsBefore + i, length_m > 0 ? quads[i] : "0");
}
