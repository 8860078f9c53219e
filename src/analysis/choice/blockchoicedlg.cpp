#include "analysis/choice/blockchoicedlg.h"

#include "beamline/blocks/block_compound.h"

#include <QtWidgets>

namespace {

struct BlockLines {
    std::vector<BLOCK*> blocks;
    std::vector<std::string> names;

    void Add(BLOCK* first, bool (BLOCK::*isWanted)() const)
    {
        for (BLOCK* b = first; b; b = b->GetNextEnabled())
            if (b->IsEnabled() && (b->*isWanted)()) blocks.push_back(b), names.push_back(b->GetName());
    }
    int Find(unsigned identity) const    // the first line for a block that is not there
    {
        const auto found = std::ranges::find_if(blocks, [=](const BLOCK* b) { return b && b->GetIdentity() == identity; });
        return found == blocks.end() ? 0 : int(found - blocks.begin());
    }
};

}  // namespace

MaterialChoiceDlg::MaterialChoiceDlg(Host host, const std::string& title, BLOCK* first, BLOCK*& block, unsigned* last)
    : Dialog(host, title)
{
    BlockLines lines;
    lines.Add(first, &BLOCK::IsMaterialBlock);
    Arrange({{"Choose material"}, {ComboBox(Material, lines.names)}});
    Control(Material)->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    if (last) Choose(Material, lines.Find(*last));
    Store([=, this, &block] {
        block = Chosen(Material) >= 0 ? lines.blocks[Chosen(Material)] : &Blocks().Target();
        if (last) *last = block->GetIdentity();
    });
}

static unsigned lastPassedMaterial = 0;

TInputNumberDlg::TInputNumberDlg(Host host, BLOCK*& block)
    : MaterialChoiceDlg(host, "Materials", Blocks().Stripper().GetNextEnabled(), block, &lastPassedMaterial)
{
}

TInputAfterMaterialDlg::TInputAfterMaterialDlg(Host host, BLOCK*& block)
    : MaterialChoiceDlg(host, "Charge Distribution plot AFTER:", Blocks().First(), block)
{
}

TOptimalPlotDlg::TOptimalPlotDlg(Host host, BLOCK*& keep, bool& angleVaries)
    : Dialog(host, "Optimal target calculation mode")
{
    BlockLines lines{{nullptr}, {"no keep value"}};
    lines.Add(Blocks().Stripper().GetNextEnabled(), &BLOCK::IsTuned);
    Arrange({{"Keep value", ComboBox(Keep, lines.names)},
             {Radio(ThicknessVaries, "Thickness - varying,  Inclination angle - const")},
             {Radio(AngleVaries, "Inclination angle - varying,  Thickness - const")}});
    Check(ThicknessVaries);
    static unsigned last = 0;
    Choose(Keep, lines.Find(last));
    Store([this, lines, &keep, &angleVaries] {
        keep = lines.blocks[Chosen(Keep)];
        last = keep ? keep->GetIdentity() : 0;
        angleVaries = IsChecked(AngleVaries);
    });
}
