/*
 * Dialogs that gather the layout of a nuclide plot in layers: kind of chain and variable, limits
 * and parity, dimension, cross-section method. Handlers write into the caller's choice and range
 * while the dialog is open; what the next dialog starts with is copied on Store, except the
 * dimension, which is noted at once. The overrides of KindChanged, ChainValueChanged and
 * DimensionChanged call the one below first. Constructors run these handlers once the controls
 * exist, because they read buttons and cells to bring labels, enabled states and method into
 * agreement.
 */
#include "plots/choice/plotcsdlg.h"

#include "nucdata/collision/csfile.h"
#include "platform/options.h"
#include "platform/text.h"
#include "reactions/mechanismnames.h"

#include <QtWidgets>

namespace {

struct ChainKind {
    const char* text;
    int defaultAxis;
    const char* name;
    int lowest;
};

// The first five rows follow the order of the axis buttons, so KindChanged can compare a kind with
// an axis directly. The empty texts belong to the three sums; LabelSums fills them in, so a dialog
// with nine kinds has to call it.
constexpr ChainKind ChainKinds[Axis::Count] = {
    {"Isotopes,  Z=const", Axis::A, "Z", 1},
    {"Isobars,  A=const", Axis::Z, "A", 1},
    {"Isotones,  N=const", Axis::Z, "N", 0},
    {"Isospin,  N-Z=const", Axis::Z, "(N-Z)", -100},
    {"N-2Z=const", Axis::Z, "(N-2Z)", -200},
    {"<N>/ Z", Axis::Z, "Z", 1},
    {"", Axis::Z, "Z", 1},
    {"", Axis::A, "A", 1},
    {"", Axis::N, "N", 0}};

constexpr int HighestChain = 330;
constexpr int AxisCount = 5;
// The minus sign is for the isospin kinds. The lowest limit, -200, just fits the four characters
// of a cell.
constexpr char WholeSigned[] = "0-9-";

bool IsSummary(int kind) { return kind >= Axis::MeanN; }

}  // namespace

// ---------------------------------------------------------------- kind and axis

TPlotCS0Dlg::TPlotCS0Dlg(Host host, const std::string& title, PlotTypeChoice& choice, Kinds kinds)
    : Dialog(host, title), choice(choice), kindCount(static_cast<int>(kinds))
{
    // The dialog before may have offered more kinds. With five of them a remembered 7 has no
    // button here, so GetChainKind() supplies the kind.
    choice.kind = last.kind < kindCount ? last.kind : last.GetChainKind();
    choice.axis = last.axis;

    std::vector<const char*> texts;
    for (int kind = 0; kind < kindCount; ++kind) texts.push_back(ChainKinds[kind].text);
    RadioGroup(KindGroup, "Plot type", Kind, texts, choice.kind);
    if (kinds == Kinds::Nine) LabelSums("sum(CS);  ");
    RadioGroup(AxisGroup, "function of ", AxisButton,
               {"Z (protons)", "A (nucleons)", "N (neutrons)", "N-Z (isospin)", "N-2Z"}, choice.axis);
    if (choice.axisHidden) Show(AxisGroup, false);

    for (int kind = 0; kind < kindCount; ++kind) On(Kind + kind, &TPlotCS0Dlg::KindChanged);
    for (int axis = 0; axis < AxisCount; ++axis) On(AxisButton + axis, [&choice, axis] { choice.axis = axis; });
    // Handlers run after the constructor has returned and refer to the caller's object, which must
    // therefore outlive the dialog.
    Store([this, &choice] { last.kind = choice.kind, last.axis = choice.axis; });
}

QWidget* TPlotCS0Dlg::RadioGroup(int id, const char* title, int first, const std::vector<const char*>& texts,
                                 int checked)
{
    QList<Row> rows;
    for (const char* text : texts) rows << Row{Radio(first + int(rows.size()), text)};
    QWidget* group = Add(id, Group(title, rows));
    // A remembered place outside the group moves to the nearest end: 5 in a group of two checks
    // the second button.
    Check(first + std::clamp(checked, 0, int(rows.size()) - 1));
    return group;
}

int TPlotCS0Dlg::FindChecked(int first, int count) const
{
    for (int i = 0; i < count; ++i)
        if (IsChecked(first + i)) return i;
    return 0;
}

void TPlotCS0Dlg::LabelSums(const std::string& before)
{
    for (int kind : {Axis::SumZ, Axis::SumA, Axis::SumN})
        SetText(Kind + kind, before + ChainKinds[kind].name + "=const");
}

void TPlotCS0Dlg::ChooseKind(int kind)
{
    // Button and choice change together, since KindChanged reads the kind back from the button.
    Check(Kind + kind);
    choice.kind = kind;
}

// What is constant along a chain cannot be its variable.
void TPlotCS0Dlg::KindChanged()
{
    const int kind = choice.kind = FindChecked(Kind, kindCount);
    // For isobars, kind 1, the A button is disabled and an axis of A falls back to Z, while an
    // axis of N stays. The mean and the sums have a fixed variable, so the table decides and all
    // five buttons are disabled.
    for (int axis = 0; axis < AxisCount; ++axis) Enable(AxisButton + axis, !IsSummary(kind) && axis != kind);
    if (choice.axis == kind || IsSummary(kind)) choice.axis = ChainKinds[kind].defaultAxis;
    Check(AxisButton + choice.axis);
}

// ---------------------------------------------------------------- one chain

TPlotCS1Dlg::TPlotCS1Dlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range)
    : TPlotCS1Dlg(host, "Choose a Plot Type ", choice, range, Kinds::Five)
{
    Arrange({{Control(KindGroup), Control(AxisGroup)}, {Beside({Control(ChainLabel), Control(ChainValue)})}});
    choice.twoDimensional = false;
    KindChanged();
    // One chain is a range whose ends coincide.
    Store([&range] { range.last = range.first; });
}

TPlotCS1Dlg::TPlotCS1Dlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range, Kinds kinds)
    : TPlotCS0Dlg(host, title, choice, kinds), range(range)
{
    range.first = LastChains().first;
    Label(ChainLabel);
    Edit(ChainValue, WholeSigned, 4);
    SetText(ChainValue, std::to_string(range.first));
    On(ChainValue, &TPlotCS1Dlg::ChainValueChanged);
}

void TPlotCS1Dlg::KindChanged()
{
    TPlotCS0Dlg::KindChanged();
    UpdateChainLabels();
}

void TPlotCS1Dlg::ChainValueChanged() { range.first = static_cast<int>(Number(ChainValue)); }
std::string TPlotCS1Dlg::GetChainName() const { return ChainKinds[choice.kind].name; }
void TPlotCS1Dlg::UpdateChainLabels() { SetText(ChainLabel, GetChainName() + " = "); }

bool TPlotCS1Dlg::CheckChainCell(int id)
{
    const int lowest = ChainKinds[choice.kind].lowest;
    // A disabled cell passes whatever it holds. For isotopes 0 is refused, the range being 1 to
    // 330, while N-Z takes -100.
    if (!Control(id)->isEnabled() || FindNumberFault(Text(id), lowest, HighestChain).empty()) return true;
    user.Show(Box::Error, Format("Value is not in the range %d to %d.", lowest, HighestChain), "Error!");
    Control(id)->setFocus();
    return false;
}

void TPlotCS1Dlg::accept()
{
    if (CheckChainCell(ChainValue)) Dialog::accept();
}

// ---------------------------------------------------------------- several chains

TPlotCS2Dlg::TPlotCS2Dlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range, Kinds kinds)
    : TPlotCS1Dlg(host, title, choice, range, kinds)
{
    range.last = LastChains().last;
    range.method = last.method;
    range.parity = last.parity;

    Add(ChainGroup, Group("Chains", {{Control(ChainLabel), Control(ChainValue)},
                                     {Label(ChainMaxLabel), Edit(ChainMax, WholeSigned, 4)}}));
    SetText(ChainMax, std::to_string(range.last));
    Add(ParityGroup, Group("Parity", {{Radio(Parity, "All"), Radio(Parity + 1, "Odd"), Radio(Parity + 2, "Even")}}));
    Check(Parity + range.parity);
    RadioGroup(DimensionGroup, "Dimension of the plot", OneDimensional, {"ONE-dimensional", "TWO-dimensional"},
               last.dimension);
    Button(NZChart, "NZ chart", "isotopes");

    On(ChainMax, &TPlotCS2Dlg::ChainValueChanged);
    for (int parity = 0; parity < 3; ++parity) On(Parity + parity, &TPlotCS2Dlg::ParityChanged);
    for (int id : {OneDimensional, TwoDimensional}) On(id, &TPlotCS2Dlg::DimensionChanged);
    On(NZChart, &TPlotCS2Dlg::CmNZChart);
    Store([this, &range] {
        LastChains().first = range.first, LastChains().last = range.last;
        last.method = range.method, last.parity = range.parity;
    });
}

void TPlotCS2Dlg::Compose(const QList<Row>& above, const QList<Row>& below)
{
    QLayout* chains =
        Rows({{Control(ChainGroup)}, {Control(ParityGroup)}, {Control(DimensionGroup)}, {Control(NZChart)}});
    QList<Row> rows = above;
    rows << Row{Rows({{Control(KindGroup), Control(AxisGroup), chains}})} << below;
    Arrange(rows);
    // A virtual call in a constructor reaches no further than the class under construction, so
    // each derived constructor calls Compose() itself, once its own controls exist. The kind goes
    // first because the method rule for the limits depends on it, and the dimension last because
    // its rule depends on the limits.
    KindChanged();
    ChainValueChanged();
    DimensionChanged();
}

void TPlotCS2Dlg::EnableChainControls(bool on)
{
    // Disabling a group box disables the cells inside it, and CheckChainCell then lets them pass.
    for (int id : std::initializer_list<int>{KindGroup, AxisGroup, ChainGroup, ParityGroup, DimensionGroup, NZChart})
        Enable(id, on);
}

void TPlotCS2Dlg::SetDimension(int dimension) { Check(OneDimensional + dimension); }

void TPlotCS2Dlg::ChainValueChanged()
{
    TPlotCS1Dlg::ChainValueChanged();
    range.last = static_cast<int>(Number(ChainMax));
    ParityChanged();
}

void TPlotCS2Dlg::UpdateChainLabels()
{
    SetText(ChainLabel, GetChainName() + "min = ");
    SetText(ChainMaxLabel, GetChainName() + "max = ");
}

void TPlotCS2Dlg::ParityChanged()
{
    // A single chain leaves nothing to select from. All is checked before the buttons are read, so
    // range.parity cannot keep an old 1 or 2.
    if (range.IsSingleChain()) Check(Parity);
    range.parity = FindChecked(Parity, 3);
    for (int parity : {1, 2}) Enable(Parity + parity, !range.IsSingleChain());
}

void TPlotCS2Dlg::DimensionChanged()
{
    last.dimension = choice.twoDimensional = IsChecked(TwoDimensional);
    SetText(AxisGroup, choice.twoDimensional ? "Vertical Axis" : "function of");
}

// Isotones from N = 0 to 200 with Z as the vertical axis make up the chart. The kind is set before
// KindChanged() runs: a sum still checked there would send TPlotCSnewDlg back to one dimension. Z
// survives as the axis because it differs from N.
void TPlotCS2Dlg::CmNZChart()
{
    Check(Parity);
    SetDimension(1);
    ChooseKind(Axis::N);
    choice.axis = Axis::Z;
    SetText(ChainValue, "0");
    SetText(ChainMax, "200");
    KindChanged();
    ChainValueChanged();
    DimensionChanged();
}

void TPlotCS2Dlg::accept()
{
    // Both cells are checked before the limits are compared, and equal limits are accepted.
    // TPlotCS1Dlg::accept() is passed over, as its check is already made here.
    if (!CheckChainCell(ChainValue) || !CheckChainCell(ChainMax)) return;
    if (range.first > range.last) user.Show(Box::Error, "Upper Limit < Lower Limit", "Error!");
    else if (CheckOwnChoices()) Dialog::accept();
}

// ---------------------------------------------------------------- cross-section methods

TPlotCSnewDlg::TPlotCSnewDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, int methodSet)
    : TPlotCSnewDlg(host, "Choose a Plot Type of Cross-section Calculations", choice, range, methodSet)
{
    Compose({}, {{Rows({MethodRow()})}});
    if (methodSet == NoMethods) HideMethods();
}

TPlotCSnewDlg::TPlotCSnewDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range,
                             int methodSet, Kinds kinds)
    : TPlotCS2Dlg(host, title, choice, range, kinds), defaultMethod(methodSet == Mechanism::Fragmentation ? 4 : 0)
{
    std::vector<std::string> lines = {methodSet == Mechanism::FusionResidue ? FusionMethodName : " "};
    if (methodSet == Mechanism::Fragmentation) {
        const char* const papers[] = {"", ":  K.Summerer et al., PRC 42 (1990) 2546",
                                      ":  K.Summerer, B.Blank, PRC 61 (2000) 034607", ":  PRC 61 (2000) 034607",
                                      ":  K.Summerer, PRC 86 (2012) 014601"};
        lines.clear();
        for (int i = 0; i < 5; ++i) lines.push_back(std::string(CrossSectionMethodNames[i]) + papers[i]);
    }
    // Taken before the optional lines are added, so it counts the models alone.
    range.modelCount = int(lines.size());
    const auto append = [&](bool listed, const char* line) {
        if (listed) lines.push_back(line);
        return listed ? int(lines.size()) - 1 : -1;
    };
    const CSfile& file = UserCrossSections();
    const bool fileInUse = file.ShowCSinPlot == 1 && Options().CrossSection_FitFile == 1;
    range.userFileLine = append(fileInUse && file.CountEntries(Options().mechanism) > 0, "User CS file");
    // Tested after the user file is added, since one model and that file are already two methods
    // to show together.
    range.allMethodsLine = append(lines.size() > 1 && !range.noAllMethods, "All methods");
    lastMethod = int(lines.size()) - 1;

    // The dialog owns both from the start, even if a derived one leaves MethodRow() out of its
    // layout.
    Label(ListLabel, "Method")->setParent(this);
    ComboBox(MethodList, lines)->setParent(this);
    Enable(MethodList, lastMethod > 0);
    SelectMethod(lastMethod);
    if (range.noAllMethods) SetDimension(0);
    On(MethodList, [this, &range] { range.method = Chosen(MethodList); });
}

void TPlotCSnewDlg::HideMethods()
{
    Show(ListLabel, false);
    Show(MethodList, false);
}

void TPlotCSnewDlg::SelectMethod(int line) { Choose(MethodList, range.method = line); }

// Sums are curves, and there is room for all methods among them.
void TPlotCSnewDlg::KindChanged()
{
    TPlotCS2Dlg::KindChanged();
    const bool summary = IsSummary(choice.kind);
    for (int id : {OneDimensional, TwoDimensional}) Enable(id, !summary);
    if (summary) SetDimension(0), SelectMethod(lastMethod);
    DimensionChanged();
}

// One chain compares the methods, several chains show one method.
void TPlotCSnewDlg::ChainValueChanged()
{
    TPlotCS2Dlg::ChainValueChanged();
    if (IsSummary(choice.kind)) return;
    // Limits 5 and 5 select lastMethod, and widening them to 5 and 8 goes back to defaultMethod.
    // Another method picked by hand stays.
    if (range.first == range.last) SelectMethod(lastMethod);
    else if (range.method == lastMethod) SelectMethod(defaultMethod);
}

void TPlotCSnewDlg::DimensionChanged()
{
    TPlotCS2Dlg::DimensionChanged();
    // For a map of several chains even a method picked by hand gives way.
    if (choice.twoDimensional && range.first != range.last) SelectMethod(defaultMethod);
}

// Settles what the handlers leave open: going from a sum to isotopes with limits 5 and 10 does not
// touch the method, so lastMethod may still be selected on OK. The choice is corrected rather than
// refused, hence the constant true.
bool TPlotCSnewDlg::CheckOwnChoices()
{
    const bool crowded = choice.twoDimensional || range.first != range.last;
    if (crowded && range.method == lastMethod && !IsSummary(choice.kind)) SelectMethod(defaultMethod);
    return true;
}
