#pragma once

#include "montecarlo/gates.h"
#include "ui/dialog.h"

// The controls that choose one quantity of a ray and its place: an axis of the plot, or a gate.
class QuantityChooser {
public:
    // Numbers of the controls; those of a second chooser in the same dialog are higher by 100, its RF box by 1.
    enum {
        PlaceLabel = 8102, Block = 8103, FirstQuantity = 8106, Velocity = 8126, IonParameter = 8127, Start = 8131,
        Stop = 8132, RfSignal = 8245, Second = 100
    };
    static constexpr int VelocityButton = 18, IonButton = 19, ButtonCount = 20;

    // add makes a control known to the dialog; changed runs when the user has chosen something.
    QuantityChooser(Dialog& dialog, int which, const std::function<void(int id, QWidget*)>& add,
                    std::function<void()> changed);
    QWidget* MakeBox(const char* title, QWidget* besideBlock = nullptr);

    int GetButton() const;
    int GetQuantity() const;
    void SetButton(int button) { dialog.Check(Id(FirstQuantity + std::clamp(button, 0, ButtonCount - 1))); }
    void SetQuantity(int quantity);

    // The lists follow the line. A choice stays with its block, or goes to the nearest line.
    void FillBlocks();
    void ChooseBlocks(const BLOCK* block, const BLOCK* start, const BLOCK* stop);
    TransPlot_component GetComponent() const;

    // Greys and hides what the quantity does not need. into: also a quantity behind a block is taken inside it.
    void Update(bool active, bool blockIsFree, bool into);
    int Id(int first) const { return first + which * (first == RfSignal ? 1 : Second); }

private:
    Dialog& dialog;
    int which;
    std::vector<BLOCK*> blocks, materials;
};
