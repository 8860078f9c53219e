#pragma once

#include "calculators/decay/decaydialog.h"

// Half-life for the emission of a light nucleus.
class TClusterRADlg : public DecayDialog {
public:
    enum { QCluster = 7270, OverBarrier, ClusterName = 7950, ResidueName, ChooseCluster, Table = 7961, Excitation };
    explicit TClusterRADlg(Host host);
    void accept() override;

private:
    QWidget* ReferenceTable();
    void OnNucleusValid() override;

    Celement cluster;    // reaches the options with OK
};
