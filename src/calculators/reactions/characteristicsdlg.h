#pragma once

#include "calculators/reactions/characteristics.h"
#include "nucdata/compound.h"
#include "nucdata/targetmaterial.h"
#include "reactions/reactionnew.h"
#include "ui/dialog.h"

// Base of the three tables of a reaction. The buttons at the top open those of its nuclei.
class CharacteristicsDialog : public Dialog {
public:
    enum { ProjectileButton = 7600, TargetButton, CompoundButton, FirstValue = 7610 };    // + the line of the table

protected:
    using Dialog::Dialog;
    // The reaction must live as long as the dialog.
    void Open(const ReactionNew& reaction, const std::vector<Characteristic>& table, const QList<Row>& below = {});
};

// The beam on the main element of the target, as they were when the dialog opened.
class T_REACTION_CHARACTERISTICS_Dlg : public CharacteristicsDialog {
public:
    enum { Energy = 7650, ShowForEnergy };
    explicit T_REACTION_CHARACTERISTICS_Dlg(Host host);

private:
    void CmShowForEnergy();

    ReactionNew reaction{TargetMaterial().GetMainIngredient()};
};

class T_RCE_Dlg : public CharacteristicsDialog {
public:
    T_RCE_Dlg(Host host, const ReactionNew& reaction);
};

class TParticipant_Dlg : public CharacteristicsDialog {
public:
    enum { Database = 7660 };
    TParticipant_Dlg(Host host, const ReactionNew& reaction, const Participant& nucleus);
};
