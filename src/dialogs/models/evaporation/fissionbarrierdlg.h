#pragma once

#include "dialogs/models/modeldialog.h"
#include "windows/choosers/cnsdlg.h"

// The model of the fission barrier and its factor, with the barrier that every model gives for the nucleus.
class TFissionBarrierDlg : public ModelDialog<TCNSDlg> {
public:
    enum {
        Factor = 1745, Barrier, PlotMap,
        Model = 1750, ModelBarrier = 1760    // + BarrierModel
    };

    TFissionBarrierDlg(Host host, Celement& nucleus);

private:
    void CmPlotMap();
    void Recalculate() override;
    void OnNucleusValid() override { Recalculate(); }
    void OnNucleusInvalid() override { Recalculate(); }
};

// Opens it for the nucleus that fissions: the compound nucleus of fusion, otherwise the projectile. That becomes the
// current nucleus. True after OK.
bool EditFissionBarrier(Host host);
