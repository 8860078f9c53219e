#pragma once

#include "windows/choosers/cnsdlg.h"

// A setting fragment and the reaction that makes it.
class TCN2reactDlg : public TCN2Dlg {
public:
    enum { Reaction = 5695 };
    static inline int reactionChoice = -1;    // code of the mechanism; follows the list at once, also without OK

    TCN2reactDlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart = ChartButton::Ends);

protected:
    TCN2reactDlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart, Derived);
    QWidget* ReactionBox();    // to place with NucleusBox() and ChargeBox()
    void RefillReactions();    // a modeless dialog lets them follow the set-up
    virtual void ReadReactionChoice();
    void OnOtherReaction(int mechanism) override;

private:
    void ChooseReaction(int mechanism);

    std::vector<int> reactions;    // codes of the lines
};
