/*
 * Builds plot-type dialogs on top of the chain dialogs, adding either the odd-even check boxes or
 * a list of quantities. Each constructor makes its extra controls and hands them to Compose(),
 * which places them below the chains and applies the rules. The place of a line in a quantity list
 * is the value returned in range.method, so the lists must keep the order of the tables they are
 * made from.
 */
#include "plots/choice/systematicsdlg.h"

#include "beamline/calcblock.h"
#include "platform/text.h"

#include <QtWidgets>

namespace {

// Works inside the base initializer: the TPlotCSnewDlg constructor reads the flag while it fills
// the method list, so setting it in the derived body would come too late.
PlotTypeRange& WithoutAllMethods(PlotTypeRange& range)
{
    range.noAllMethods = true;
    return range;
}

std::vector<std::string> ListResultColumns()
{
    std::vector<std::string> lines;
    for (int i = 0; i < ResultColumns().GetCount(); ++i) {
        const ResultColumn& column = ResultColumns()[i];
        std::string text = (column.owner.empty() ? "" : column.owner + " - ") + column.title;
        if (i == LineColumn::Reaction) text = "Global ISOTOPE transmission for all reactions [%]";
        if (i == LineColumn::TotalTransmission) text = "Total  ION  transmission for selected reaction [%]";
        lines.push_back(Format("%02d  ", i) + text);
    }
    return lines;
}

std::vector<std::string> ListCharacteristics()
{
    std::vector<std::string> lines;
    // The printed number starts at 1 but the returned place at 0: the line "01" gives method 0.
    for (const char* name : ConvolutionCharacteristicNames)
        lines.push_back(Format("%02d :   %s", int(lines.size()) + 1, name));
    return lines;
}

}  // namespace

// The template is defined here and not in the header, so another file cannot instantiate it for a
// further base by itself. When the corrections do not apply, both boxes start unchecked and the
// group is disabled, whatever was remembered.
template <class Base> QWidget* WithOddEven<Base>::OddEvenBox(const char* title, OddEvenChoice& oddEven)
{
    oddEven.neutron = oddEven.applies && this->last.oddEvenNeutron;
    oddEven.proton = oddEven.applies && this->last.oddEvenProton;
    QWidget* box = this->Add(OddEvenGroup, Group(title, {{this->SettingBox(Neutron, "neutron", oddEven.neutron),
                                                          this->SettingBox(Proton, "proton", oddEven.proton)}}));
    box->setEnabled(oddEven.applies);
    this->Store([this, &oddEven] {
        this->last.oddEvenNeutron = oddEven.neutron;
        this->last.oddEvenProton = oddEven.proton;
    });
    return box;
}

TPlotCS2QgDlg::TPlotCS2QgDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, OddEvenChoice& oddEven)
    : WithOddEven(host, "Choose a Plot Type ", choice, range, Kinds::Five)
{
    Compose({}, {{OddEvenBox("Odd-even corrections", oddEven)}});
}

TPlotCS_SystematicsDlg::TPlotCS_SystematicsDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range,
                                               OddEvenChoice& oddEven, int methodSet)
    : WithOddEven(host, "Choose a Plot Type of Cross-Section Calculations vs. Systematics", choice,
                  WithoutAllMethods(range), methodSet, Kinds::Five)
{
    Compose({}, {{OddEvenBox("Odd-even corrections or systematics", oddEven)}, {Rows({MethodRow()})}});
    // The base has already chosen one dimension because noAllMethods is set. The chart button goes
    // too, since it would switch to two.
    Show(DimensionGroup, false);
    Show(NZChart, false);
}

QuantityPlotDlg::QuantityPlotDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range,
                                 const char* label, const std::vector<std::string>& quantities, int& remembered)
    : TPlotCS2Dlg(host, title, choice, range, Kinds::Nine)
{
    LabelSums("sum(value); ");
    for (int kind = Axis::MeanN; kind < Axis::Count; ++kind) Enable(Kind + kind, false);
    // The mean and the sums are listed but disabled, so a remembered one is replaced by isotopes.
    // This precedes Compose(), which reads the checked button.
    if (choice.kind >= Axis::MeanN) ChooseKind(Axis::Z);
    ComboBox(MethodList, quantities)->setMaxVisibleItems(25);
    // A remembered line past the end becomes the last one: 12 in a list of ten gives 9.
    Choose(MethodList, std::min(remembered, int(quantities.size()) - 1));
    Compose({}, {{Label(ListLabel, label)}, {Control(MethodList)}});
    // The list has no handler of its own, so range.method receives the chosen line only here.
    Store([this, &range, &remembered] { last.method = remembered = range.method = Chosen(MethodList); });
}

TPlotCStransDlg::TPlotCStransDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range)
    : QuantityPlotDlg(host, "Choose a Plot Type", choice, range, "transmission characteristic to draw a plot",
                      ListResultColumns(), LastPlotChoices().resultColumn)
{
}

void TPlotCStransDlg::CmNZChart()
{
    QuantityPlotDlg::CmNZChart();
    // Works because line i of the list describes column i.
    Choose(MethodList, LineColumn::AllReactionsRate);
}

TPlotCS_VelocityConvolution_Dlg::TPlotCS_VelocityConvolution_Dlg(Host host, PlotTypeChoice& choice,
                                                                 PlotTypeRange& range)
    : QuantityPlotDlg(host, "Fragment momentum distribution :  <Convolution> method", choice, range,
                      "Convolution method characteristic to draw a plot", ListCharacteristics(), LastPlotChoices().characteristic)
{
}
