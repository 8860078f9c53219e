#pragma once

#include "plots/choice/lastplotchoices.h"
#include "ui/dialog.h"

// The dialogs that lay out a plot over the chart of nuclides. They begin with what the last of them was left with.
//
//     PlotTypeChoice choice;
//     PlotTypeRange range;
//     if (TPlotCSnewDlg(host, choice, range, Options().mechanism).exec()) ...
//
// A derived dialog makes its own controls and ends its constructor with Compose().

// The kind of chain and the variable along it.
class TPlotCS0Dlg : public Dialog {
public:
    enum { KindGroup = 7052, Kind = 7053, AxisGroup = 7140, AxisButton = 7141 };

protected:
    enum class Kinds { Five = 5, Nine = 9 };    // with the mean and the sums over a chain
    TPlotCS0Dlg(Host host, const std::string& title, PlotTypeChoice& choice, Kinds kinds);

    virtual void KindChanged();
    void ChooseKind(int kind);
    void LabelSums(const std::string& before);    // "sum(CS);  " makes "sum(CS);  Z=const" ...
    int FindChecked(int first, int count) const;    // place among the buttons; 0 when none is checked
    QWidget* RadioGroup(int id, const char* title, int first, const std::vector<const char*>& texts, int checked);

    PlotChoices& last = LastPlotChoices();
    PlotTypeChoice& choice;
    const int kindCount;
};

// One chain.
class TPlotCS1Dlg : public TPlotCS0Dlg {
public:
    enum { ChainGroup = 7149, ChainValue = 7150, ChainLabel = 7151 };

    TPlotCS1Dlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range);
    void accept() override;

protected:
    TPlotCS1Dlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range, Kinds kinds);

    void KindChanged() override;
    virtual void ChainValueChanged();
    virtual void UpdateChainLabels();
    std::string GetChainName() const;
    bool CheckChainCell(int id);    // tells the user when it holds no chain of this kind

    PlotTypeRange& range;
};

// Several chains, as curves or as a map.
class TPlotCS2Dlg : public TPlotCS1Dlg {
public:
    enum {
        DimensionGroup = 3660, OneDimensional = 3661, TwoDimensional = 3662, NZChart = 7148, ChainMax = 7157,
        ChainMaxLabel = 7158, MethodList = 7162, ParityGroup = 7190, Parity = 7191, ListLabel = 7194
    };

    void accept() override;

protected:
    TPlotCS2Dlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range, Kinds kinds);

    // Places the controls of the chains between those of the derived dialog, and applies the rules.
    void Compose(const QList<Row>& above, const QList<Row>& below = {});
    void EnableChainControls(bool on);
    void SetDimension(int dimension);

    void ChainValueChanged() override;    // either limit
    void UpdateChainLabels() override;
    virtual void ParityChanged();
    virtual void DimensionChanged();
    virtual void CmNZChart();
    virtual bool CheckOwnChoices() { return true; }    // on OK, once the limits are good
};

// Cross sections, with the list of their methods.
class TPlotCSnewDlg : public TPlotCS2Dlg {
public:
    // The method set is the reaction mechanism: fragmentation and fusion have lists of their own.
    static constexpr int NoMethods = -777;
    TPlotCSnewDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, int methodSet);

protected:
    TPlotCSnewDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range, int methodSet,
                  Kinds kinds = Kinds::Nine);
    Row MethodRow() { return {Control(ListLabel), Control(MethodList)}; }
    void HideMethods();

    void KindChanged() override;
    void ChainValueChanged() override;
    void DimensionChanged() override;
    bool CheckOwnChoices() override;

private:
    void SelectMethod(int line);

    int defaultMethod, lastMethod = 0;
};
