#pragma once

#include "ui/dialog.h"

class Celement;
class Compound;

// An ion and a material for a plot. Both are edited in place, also when the dialog is cancelled.
class IonMaterialDlg : public Dialog {
public:
    enum { Ion = 18401, Material = 18402, IonName = 18403, MaterialName = 18404 };

protected:
    IonMaterialDlg(Host host, const std::string& title, Celement& ion, Compound& material);
    QList<Row> ChoiceRows() { return {{Control(Ion), Control(IonName)}, {Control(Material), Control(MaterialName)}}; }
};

class TAngStrPlotDlg : public IonMaterialDlg {
public:
    TAngStrPlotDlg(Host host, Celement& ion, Compound& material);
};

// OK makes the material 10 thick, in the unit that the plot is to use.
class TURangePlotDlg : public IonMaterialDlg {
public:
    enum { Micron = 18405, MgCm2 = 18406 };
    TURangePlotDlg(Host host, Celement& ion, Compound& material);
};
