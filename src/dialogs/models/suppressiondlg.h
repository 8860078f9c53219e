#pragma once

#include "dialogs/models/modeldialog.h"

// A table of thresholds between 0 and 1 below which something is left out of the calculations.
class SuppressionDlg : public ModelDialog<> {
protected:
    SuppressionDlg(Host host, const char* title, int optionsSection) : ModelDialog(optionsSection, host, title) {}

    QLineEdit* Threshold(int id, double& value);
    void Arrange(const char* explanation, const char* title, const QList<Row>& table);
};

struct TChargeStatesSuppressionDlg : SuppressionDlg {
    enum { FragmentIndividual = 3470, FragmentTotal, BeamIndividual, BeamTotal };
    explicit TChargeStatesSuppressionDlg(Host host);
};

struct TFissionCS_SuppressionDlg : SuppressionDlg {
    enum { Global = 6804, TKE };
    explicit TFissionCS_SuppressionDlg(Host host);
};
