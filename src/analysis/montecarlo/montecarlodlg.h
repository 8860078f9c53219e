#pragma once

#include "analysis/choice/cn2reactdlg.h"
#include "analysis/montecarlo/quantitychooser.h"
#include "montecarlo/run/runsetup.h"

#include <QPointer>

class TGraph;

// Sets up Monte Carlo runs and starts them: the nuclei, the two axes, the gates. It is modeless and stays open.
class TCN_MC_Dlg : public TCN2reactDlg {
public:
    enum {
        OneFragment = 8361,
        Calculated,
        Listed,
        FromRays,
        ListFile = 8367,
        RaysFile = 8368,
        Ncalc = 8369,
        NucleusFrame = 8370,
        XAsY = 18284,
        YAsX = 18285,
        GateSwitch = 18211,
        GateSettings,
        GateWindow,
        GateQuantity,
        PerGate = 10,
        EnvelopePicture = 18282,
        DepositionPicture = 18283,
        OpticsOrder = 7390,
        Distribution = 8301,
        RunPlot = 8302,
        MCOptions = 8304,
        ShowPrefragments = 8306,
        RunToFile = 8307,
        AddToPrevious = 8338
    };
    // blockIndex: the block at which the axes begin, 1 for the stripper.
    TCN_MC_Dlg(Host host, int blockIndex);
    ~TCN_MC_Dlg() override;

    void RunMonteCarlo(bool writesRayFile = false);
    void accept() override { RunMonteCarlo(); }
    TGraph* GetPreviousPlot() const;

private:
    QLayout* SourceColumn();
    QLayout* GateRow();
    void AddButtons();
    void ChooseFirstBlocks(int blockIndex);

    IsotopeSource GetSource() const;
    void ReadReactionChoice() override;
    void FollowSource();
    void FollowLine();
    void UpdateComponentControls();
    void ShowGateSummary(int gate);
    void ShowNcalc();
    void ShowFiles();
    void ShowOpticsOrder();

    void CmShowPrefragments();
    void CmDistribution();
    void CmRayFile();

    bool event(QEvent* event) override;

    std::array<QuantityChooser, 2> axes;
    QPointer<QWidget> previousPlot;
    unsigned revision, document;    // of the set-up that the lists show
    bool ended = false;
};
