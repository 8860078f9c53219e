#pragma once

#include "ui/dialog.h"

class Ctarget;

// A dialog on a layer of matter, which may show its thickness defect. The defect goes into the layer as it is typed.
class LayerDialog : public Dialog {
public:
    enum { DefectInPercent = 13634, DefectInMicron = 13635, MicronDefect = 13636, PercentDefect = 13637 };

protected:
    LayerDialog(Host host, const std::string& title, Ctarget& layer);

    QWidget* DefectGroup(const char* title, const char* format);
    void ShowDefect(int exceptCell = 0);

private:
    void ShowDefectUnit();

    Ctarget& layer;
    const char* defectFormat = nullptr;    // none: the defect is not shown
};
