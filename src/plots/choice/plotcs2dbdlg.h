#pragma once

#include "plots/choice/plotcsdlg.h"

// Nuclear data over the chart: one data set or the difference of two. With external colours, OK loads ChosenIsotopes().
class TPlotCS2DB_Dlg : public TPlotCS2Dlg {
public:
    enum {
        Extrapolate = 7032, DecayFilter = 7164, SourceGroup = 7220, Internal = 7221, External = 7222, IsoFile = 7223,
        IsoListFile = 7224, IsoGroup = 7225, IsoListGroup = 7226, OneSet = 7290, Difference = 7291, FirstList = 7292,
        SecondList = 7293, DataGroup = 7294
    };

    TPlotCS2DB_Dlg(Host host, DataKind kind, PlotTypeChoice& choice, PlotTypeRange& range, DataSetChoice& data);

private:
    QWidget* DataBox();
    QWidget* SourceBox();
    void ParityChanged() override;
    void DimensionChanged() override;
    bool CheckOwnChoices() override;
    void StoreChoices();
    void DataSetModeChanged();
    void UpdateAllMethodsEntry();
    void SourceChanged();
    void ChooseFile(int button, std::string& file, const char* filter);

    const DataKind dataKind;
    const int slot;    // in the remembered values
    DataSetChoice& data;
};
