#include "analysis/choice/cn2reactdlg.h"

#include "beamline/block.h"
#include "beamline/setuprevision.h"
#include "platform/options.h"
#include "reactions/mechanismnames.h"

#include <QtWidgets>

TCN2reactDlg::TCN2reactDlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart)
    : TCN2reactDlg(host, fragment, title, chart, Derived())
{
    Arrange({{NucleusBox()}, {ChargeBox()}, {ReactionBox()}});
    ShowNucleus();
}

TCN2reactDlg::TCN2reactDlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart, Derived)
    : TCN2Dlg(host, fragment, title, chart, Derived())
{
}

// The list has no line for ISOL; the production targets behind the stripper follow in its place.
QWidget* TCN2reactDlg::ReactionBox()
{
    // A choice that was made for another document, or for another reaction of the set-up, does not outlive it.
    static std::pair<unsigned, int> ofSetup;
    const std::pair now(DocumentNumber(), Options().mechanism);
    if (std::exchange(ofSetup, now) != now || reactionChoice < 0) reactionChoice = Options().mechanism;
    std::vector<std::string> lines(ReactionMechanismNames, ReactionMechanismNames + Mechanism::Isol);
    for (int n = 1; n < std::min(GetChargeChangeIndex(nullptr), 4); ++n)
        lines.push_back(ReactionMechanismNames[Mechanism::Isol + n]);
    const int line = reactionChoice - (reactionChoice > Mechanism::Isol);
    ComboBox(Reaction, lines);
    Choose(Reaction, line < int(lines.size()) ? line : 0);
    TCN2reactDlg::ReadReactionChoice();
    On(Reaction, &TCN2reactDlg::ReadReactionChoice);
    return Group("Reaction", {{Control(Reaction)}});
}

void TCN2reactDlg::ReadReactionChoice() { reactionChoice = Chosen(Reaction) + (Chosen(Reaction) >= Mechanism::Isol); }
