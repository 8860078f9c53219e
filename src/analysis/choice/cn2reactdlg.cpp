#include "analysis/choice/cn2reactdlg.h"

#include "beamline/block.h"
#include "beamline/lastchoice.h"
#include "platform/options.h"
#include "reactions/mechanismnames.h"
#include "transport/calculatednucleus.h"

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

QWidget* TCN2reactDlg::ReactionBox()
{
    ComboBox(Reaction);
    RefillReactions();
    On(Reaction, &TCN2reactDlg::ReadReactionChoice);
    return Group("Reaction", {{Control(Reaction)}});
}

// An ion source makes everything itself. Beside all other reactions stand the production targets behind the stripper.
void TCN2reactDlg::RefillReactions()
{
    const int own = ReactionOf(fragment);
    reactions.clear();
    if (own == Mechanism::Isol) reactions.push_back(own);
    else {
        for (int code = 0; code < Mechanism::Isol; ++code) reactions.push_back(code);
        for (int n = 1; n < std::min(GetChargeChangeIndex(nullptr), 4); ++n) reactions.push_back(Mechanism::Isol + n);
    }
    std::vector<std::string> lines;
    for (const int code : reactions) lines.push_back(ReactionMechanismNames[code]);
    SetLines(Reaction, lines);

    // A choice that was made for another document, or beside another reaction, does not outlive it.
    static ChoiceByKey<bool, std::pair<unsigned, int>> chosen;
    const bool holds = std::exchange(chosen.For({DocumentNumber(), own}), true);
    ChooseReaction(holds && std::ranges::count(reactions, reactionChoice) > 0 ? reactionChoice : own);
    TCN2reactDlg::ReadReactionChoice();
}

void TCN2reactDlg::ChooseReaction(int mechanism)
{
    Choose(Reaction, int(std::ranges::find(reactions, mechanism) - reactions.begin()));
}

void TCN2reactDlg::OnOtherReaction(int mechanism)
{
    RefillReactions();
    ChooseReaction(mechanism);
    ReadReactionChoice();
}

void TCN2reactDlg::ReadReactionChoice() { reactionChoice = reactions[Chosen(Reaction)]; }
