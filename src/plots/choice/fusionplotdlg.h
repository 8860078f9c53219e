#pragma once

#include "plots/choice/fissionplotdlg.h"

// Cross sections of fusion: an excitation function, or chains at the energy of the set-up. The caller proposes the
// range of energies in the record; the residue is edited in place.
class TFusionPlotDlg : public FissionChoiceDlg {
public:
    enum {
        EnergyAxisGroup = 7147, ResidueGroup = 7187, OneBarn = 7189, PlotTypeGroup = 7195, EnergyDependence = 7196,
        FixedEnergy = 7197, EnergyMin = 7198, EnergyMax = 7199, Residue = 7280, ResidueYes = 7282, ResidueNo = 7283,
        Points = 7284, FissionChannels = 17194, EnergyAxis = 18210, CreateFile = 18220, File = 18221,
        EnergyTitle = 18224, Calculator = 18225, EnergyUnit = 18231, EnergyGroup = 18238
    };
    TFusionPlotDlg(Host host, Celement& residue, PlotTypeChoice& choice, PlotTypeRange& range,
                   FusionPlotChoice& fusion);

protected:
    // The tag stands for the reaction in the name of the file.
    TFusionPlotDlg(Host host, const std::string& title, const char* tag, Celement& residue, PlotTypeChoice& choice,
                   PlotTypeRange& range, FusionPlotChoice& fusion);
    void ComposeFusion(const QList<Row>& below);

private:
    QWidget* EnergyBox();
    QWidget* ResidueBox();
    void StoreChoices();
    void PlotTypeChanged();
    void EnergyAxisChanged();
    void MakeExcitationFileName();
    void ShowNames();
    void CmResidue();
    void CmExcitationFile();

    const char* tag;
    Celement& residue;
    FusionPlotChoice& fusion;
    FusionEnergyAxis shownAxis = FusionEnergyAxis::CentreOfMass;    // of the range in the cells
};

// The same for fission after fusion. Calculates the last three values of the fission record.
class TFusFissionPlotDlg : public TFusionPlotDlg {
public:
    enum { FusionCrossSection = 7357 };
    TFusFissionPlotDlg(Host host, Celement& residue, PlotTypeChoice& choice, PlotTypeRange& range,
                       FusionPlotChoice& fusion, FissionPlotChoice& fission);
};
