#pragma once

#include "plots/choice/plotcsdlg.h"

// Plot-type dialogs that add one choice to the chains.

// The two check boxes of the odd-even corrections, for either base.
template <class Base> class WithOddEven : public Base {
public:
    enum { Neutron = 7160, Proton = 7161, OddEvenGroup = 7163 };

protected:
    using Base::Base;
    QWidget* OddEvenBox(const char* title, OddEvenChoice& oddEven);
};

// Q values and differences of binding energies.
class TPlotCS2QgDlg : public WithOddEven<TPlotCS2Dlg> {
public:
    TPlotCS2QgDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, OddEvenChoice& oddEven);
};

// Cross sections against them: curves of one method.
class TPlotCS_SystematicsDlg : public WithOddEven<TPlotCSnewDlg> {
public:
    TPlotCS_SystematicsDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range, OddEvenChoice& oddEven,
                           int methodSet);

private:
    bool CheckOwnChoices() override { return true; }
};

// One quantity out of a list, which PlotTypeRange::method returns.
class QuantityPlotDlg : public TPlotCS2Dlg {
protected:
    QuantityPlotDlg(Host host, const std::string& title, PlotTypeChoice& choice, PlotTypeRange& range,
                    const char* label, const std::vector<std::string>& quantities, int& remembered);
};

// A column of ResultColumns().
class TPlotCStransDlg : public QuantityPlotDlg {
public:
    TPlotCStransDlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range);

private:
    void CmNZChart() override;
};

// One of ConvolutionCharacteristicNames.
class TPlotCS_VelocityConvolution_Dlg : public QuantityPlotDlg {
public:
    TPlotCS_VelocityConvolution_Dlg(Host host, PlotTypeChoice& choice, PlotTypeRange& range);
};
