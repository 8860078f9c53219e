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
    void FollowThickness();    // derives the defect anew from the value that the user gave
    void TakeDefect();         // after he has given one in another dialog

private:
    void ShowDefectUnit();
    bool IsDefectPossible() const;
    int GetDefectCell(bool typed) const;

    Ctarget& layer;
    // In its own unit. A thickness that is being typed may for a moment be smaller; the layer then forgets its defect.
    double givenDefect;
    const char* defectFormat = nullptr;    // none: the defect is not shown
};
