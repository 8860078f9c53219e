/*
 * Lets the user plot one set of nuclear data or the difference of two, and choose where the
 * colours of a map come from. Remembered choices are kept per kind of data, with slot as the
 * index, while the source of the colours is common to them. Handlers keep the lists and file
 * buttons in step with the mode, the dimension and the range. The mode and the source are
 * remembered as soon as they change; the remaining choices wait for StoreChoices.
 */
#include "plots/choice/plotcs2dbdlg.h"

#include "nucdata/tables/isotopemap.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "ui/windowtools.h"

#include <QtWidgets>

// Serves both as the text of the entry and as the key by which UpdateAllMethodsEntry finds it
// again.
static constexpr char AllMethods[] = "All methods";

TPlotCS2DB_Dlg::TPlotCS2DB_Dlg(Host host, DataKind kind, PlotTypeChoice& choice, PlotTypeRange& range,
                               DataSetChoice& data)
    : TPlotCS2Dlg(host, "Choose a Plot Type", choice, range, Kinds::Five),
      dataKind(kind),
      slot(static_cast<int>(kind)),
      data(data)
{
    Compose({{DataBox()}}, {{SourceBox()}});
    Show(Extrapolate, data.extrapolateOffered);
    // Sets the visibility of the lists for the remembered mode, so it needs the controls that
    // DataBox has created.
    DataSetModeChanged();
    for (int id : {OneSet, Difference}) On(id, &TPlotCS2DB_Dlg::DataSetModeChanged);
    for (int id : {Internal, External}) On(id, &TPlotCS2DB_Dlg::SourceChanged);
    On(IsoFile, [this] { ChooseFile(IsoFile, Paths().isotopeMapFile, "Table of Nuclides (*.iso)|*.iso"); });
    On(IsoListFile, [this] {
        ChooseFile(IsoListFile, Paths().decayModeListFile, "Description for Table of Nuclides (*.isolist)|*.isolist");
    });
    Store([this] { StoreChoices(); });
}

QWidget* TPlotCS2DB_Dlg::DataBox()
{
    const bool lives = dataKind == DataKind::HalfLives;
    for (int id : {FirstList, SecondList}) {
        // Half-lives have a different arrangement: the second list is an alternative to the first
        // rather than the set to subtract, so it gets the entry for all methods as well.
        std::vector<std::string> lines = ListDataSets(dataKind, id == SecondList);
        // The second list of a difference names one set.
        if (id == FirstList || lives) lines.push_back(AllMethods);
        ComboBox(id, lines);
        Choose(id, std::min((id == FirstList ? last.firstSet : last.secondSet)[slot], int(lines.size()) - 1));
    }
    std::vector<std::string> modes = {"All modes"};
    modes.insert(modes.end(), std::begin(DecayModeNames), std::end(DecayModeNames));
    const char* const extra = dataKind == DataKind::Masses
                                  ? "Show extrapolated values based on selected LDM for missing data in databases"
                              : dataKind == DataKind::FissionBarriers ? "Empty" : "Include \"unbound\" isotopes";
    QWidget* box = Add(
        DataGroup, Group("Select a data set to plot",
                         {{Radio(OneSet, lives ? "Exper,Beta,Alpha,Proton" : "plot one data set"), Control(FirstList)},
                          {Radio(Difference, lives ? "Exper. or compilation set:\nmin(Beta,Alpha,Proton)"
                                                   : "difference between\ndata sets"),
                           Control(SecondList)},
                          {"Decay mode", ComboBox(DecayFilter, modes)},
                          {CheckBox(Extrapolate, extra)}}));
    // The lists are shown and hidden with the mode; keeping their place stops the layout from
    // jumping.
    for (int id : {FirstList, SecondList}) KeepPlaceWhenHidden(Control(id));
    // The remembered value is 0 or 1 and the two ids are adjacent, so 1 gives 7290 + 1 = 7291,
    // Difference.
    Check(OneSet + last.difference[slot]);
    Check(Extrapolate, last.extrapolate[slot]);
    Choose(DecayFilter, last.decayFilter[slot]);
    return box;
}

QWidget* TPlotCS2DB_Dlg::SourceBox()
{
    Add(IsoGroup, Group("ISO file (external database)", {{Button(IsoFile, "", "open")}}));
    Add(IsoListGroup, Group("ISOLIST file  (description of database)", {{Button(IsoListFile, "", "open")}}));
    // The buttons show only the file name, while Paths() keeps the path that is needed to open the
    // file.
    SetText(IsoFile, ExtractFileName(Paths().isotopeMapFile));
    SetText(IsoListFile, ExtractFileName(Paths().decayModeListFile));
    for (int id : {IsoFile, IsoListFile}) KeepPlaceWhenHidden(Control(id));
    QWidget* box = Add(SourceGroup, Group("2D: Color scale board based on",
        {{Rows({{Radio(Internal, "Internal database values\n or calcualtions")},
                {Radio(External, "External source\n (iso && isolist files)")}}),
          Control(IsoGroup), Control(IsoListGroup)}}));
    Check(Internal + last.source);
    return box;
}

void TPlotCS2DB_Dlg::ParityChanged()
{
    // The base class goes first, since the entry for all methods depends on the range as it stands
    // after the change.
    TPlotCS2Dlg::ParityChanged();
    UpdateAllMethodsEntry();
}

void TPlotCS2DB_Dlg::DimensionChanged()
{
    TPlotCS2Dlg::DimensionChanged();
    UpdateAllMethodsEntry();
    // Whether external files are of use depends on the plot being a map, so the file controls are
    // updated too.
    SourceChanged();
}

void TPlotCS2DB_Dlg::DataSetModeChanged()
{
    last.difference[slot] = data.difference = IsChecked(Difference);
    Show(SecondList, data.difference);
    // For half-lives exactly one list is visible. For other data the first list always stays, and
    // the second joins it for a difference.
    if (dataKind == DataKind::HalfLives) Show(FirstList, !data.difference);
    UpdateAllMethodsEntry();
}

// All data sets fit into one plot only as the curves of one chain.
void TPlotCS2DB_Dlg::UpdateAllMethodsEntry()
{
    // Adds or removes the entry only where the list differs from what is wanted, so it can be
    // called after any change without making duplicates.
    const auto offer = [this](int id, bool inUse) {
        auto* list = static_cast<QComboBox*>(Control(id));
        const bool belongs = inUse && !IsChecked(TwoDimensional) && range.IsSingleChain();
        const int line = list->findText(AllMethods);
        if (belongs && line < 0) list->addItem(AllMethods);
        if (belongs || line < 0) return;
        if (Chosen(id) == line) Choose(id, line - 1);
        list->removeItem(line);
    };
    offer(FirstList, IsChecked(OneSet));
    if (dataKind == DataKind::HalfLives) offer(SecondList, IsChecked(Difference));
}

void TPlotCS2DB_Dlg::SourceChanged()
{
    // The source is remembered even when the plot is not a map; the buttons are then disabled and
    // the files hidden, and the choice takes effect again on return to a map.
    last.source = IsChecked(External);
    for (int id : {Internal, External}) Enable(id, choice.twoDimensional);
    const bool files = last.source && choice.twoDimensional;
    for (int id : {IsoFile, IsoListFile}) Show(id, files);
    for (int id : {IsoGroup, IsoListGroup}) Enable(id, files);
}

void TPlotCS2DB_Dlg::ChooseFile(int button, std::string& file, const char* filter)
{
    const std::string chosen = user.OpenName(filter, AbsolutePath(file, Paths().userBinDir));
    // An empty name means that nothing was chosen, and the old file stays.
    if (chosen.empty()) return;
    file = RelativePath(chosen, Paths().userBinDir);
    SetText(button, ExtractFileName(file));
}

// The files matter only for a map with external colours, so any other choice passes without
// reading them. Otherwise both must be readable, and the first that fails is reported with its
// full path.
bool TPlotCS2DB_Dlg::CheckOwnChoices()
{
    if (!last.source || !choice.twoDimensional) return true;
    const std::string map = AbsolutePath(Paths().isotopeMapFile, Paths().userBinDir),
                      list = AbsolutePath(Paths().decayModeListFile, Paths().userBinDir);
    if (ReadIsotopeMapFile(map) < 0) user.Show(Box::Error, "Can't open ISO-file!", map);
    else if (!ReadWholeFile(list)) user.Show(Box::Error, "Can't open ISOLIST-file!", list);
    else return true;
    return false;
}

void TPlotCS2DB_Dlg::StoreChoices()
{
    last.firstSet[slot] = data.firstSet = Chosen(FirstList);
    last.secondSet[slot] = data.secondSet = Chosen(SecondList);
    last.decayFilter[slot] = data.decayFilter = Chosen(DecayFilter);
    data.externalColours = last.source;
    // Where the option is not offered its box is hidden, so neither the record nor the remembered
    // value is overwritten from it.
    if (data.extrapolateOffered) last.extrapolate[slot] = data.extrapolate = IsChecked(Extrapolate);
}
