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
};

}  // namespace

MaterialChoiceDlg::MaterialChoiceDlg(Host host, const std::string& title, BLOCK* first, BLOCK*& block)
    : Dialog(host, title)
{
    BlockLines lines;
    lines.Add(first, &BLOCK::IsMaterialBlock);
    Arrange({{"Choose material"}, {ComboBox(Material, lines.names)}});
    Control(Material)->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Store(
        [this, lines, &block] { block = Chosen(Material) >= 0 ? lines.blocks[Chosen(Material)] : &Blocks().Target(); });
}

TInputNumberDlg::TInputNumberDlg(Host host, BLOCK*& block)
    : MaterialChoiceDlg(host, "Materials", Blocks().Stripper().GetNextEnabled(), block)
{
    const int count = static_cast<QComboBox*>(Control(Material))->count();
    Choose(Material, lastChoice = std::min(std::max(lastChoice, 0), count - 1));
    Store([this] { lastChoice = Chosen(Material); });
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
    Choose(Keep, lastKeep = std::min(lastKeep, int(lines.names.size()) - 1));
    Store([this, lines, &keep, &angleVaries] {
        keep = lines.blocks[lastKeep = Chosen(Keep)];
        angleVaries = IsChecked(AngleVaries);
    });
}
