/*
 * Shows the figures of a reaction as tables in modal dialogs that open one another. Open builds
 * the common frame: buttons for the three nuclei, the table, then the rows a derived dialog adds
 * below. The first dialog owns the reaction and passes it on by reference, so it stays alive while
 * the nested dialogs run.
 */
#include "calculators/reactions/characteristicsdlg.h"

#include "calculators/figures.h"
#include "dialogs/models/modeldialog.h"
#include "nucdata/matter/range.h"
#include "nucdata/reglage.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <QtWidgets>

static constexpr int DatabaseCommand = 18909;

void CharacteristicsDialog::Open(const ReactionNew& reaction, const std::vector<Characteristic>& table,
                                 const QList<Row>& below)
{
    const auto participant = [&](int id, const Participant& nucleus, const char* mark) {
        QWidget* button = Button(id, (nucleus.GetName() + mark).c_str());
        On(id, [this, &reaction, &nucleus] { TParticipant_Dlg(Here(), reaction, nucleus).exec(); });
        return button;
    };
    Row headings;
    for (const char* text : {"parameter  ", "value", "dimension", "definition", "reference", "formula"})
        headings << Heading(new QLabel(text));
    QList<Row> lines = {headings};
    // Value labels take consecutive ids from 7610. The longest table here has 20 lines and ends at
    // 7629; a 41st line would reach Energy at 7650.
    int id = FirstValue;
    for (const Characteristic& line : table) {
        lines << Row{line.parameter,  Figure(Label(id)),         line.unit,
                     line.definition, Reference(line.reference), line.formula};
        SetText(id++, HasValue(line.value) ? ValueText(line.format, line.value) : "unknown");
    }
    auto* grid = static_cast<QGridLayout*>(Rows(lines));
    grid->setSpacing(4);
    grid->setHorizontalSpacing(18);

    const QList<Row> rows = {{Beside({participant(ProjectileButton, reaction.projectile, ""), "+",
                                      participant(TargetButton, reaction.target, ""), "->",
                                      participant(CompoundButton, reaction.compound, "*")})},
                             {Group("", {{grid}})}};
    Arrange(rows + below, QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
}

T_REACTION_CHARACTERISTICS_Dlg::T_REACTION_CHARACTERISTICS_Dlg(Host host)
    : CharacteristicsDialog(host, "Reaction Characteristics")
{
    QPushButton* button = Button(ShowForEnergy, "Show characteristics for particle energy", "calculator");
    Open(reaction, GetReactionCharacteristics(reaction), {{Beside({Edit(Energy, Anything, 20), "MeV / A", button})}});
    // Must follow Open, which ends by calling NoDefaultButton.
    button->setDefault(true);
    SetNumber(Energy, "%.3f", reaction.energy_MeVu);
    On(ShowForEnergy, &T_REACTION_CHARACTERISTICS_Dlg::CmShowForEnergy);
}

void T_REACTION_CHARACTERISTICS_Dlg::CmShowForEnergy()
{
    const double typed = Value(Energy);
    if (!HasValue(typed)) return void(user.Show(Box::Error, "Check cells!", "Error!"));
    // An energy below 0.001 or beyond the end of the range grid is pulled to the nearer limit, and
    // the field then shows the value used: 0 becomes 0.001.
    const double energy_MeVu = std::clamp(typed, 0.001, RangeEnergyGrid.back());
    if (energy_MeVu != typed) SetNumber(Energy, "%.3f", energy_MeVu);
    // The nested dialog takes its energy figures while it is being built, so the energy is set
    // first.
    reaction.SetEnergy(energy_MeVu);
    T_RCE_Dlg(Here(), reaction).exec();
}

T_RCE_Dlg::T_RCE_Dlg(Host host, const ReactionNew& reaction)
    : CharacteristicsDialog(host, "Reaction Characteristics from Energy")
{
    Open(reaction, GetEnergyCharacteristics(reaction));
}

TParticipant_Dlg::TParticipant_Dlg(Host host, const ReactionNew& reaction, const Participant& nucleus)
    : CharacteristicsDialog(host, nucleus.GetName())
{
    Open(reaction, GetParticipantCharacteristics(nucleus), {{Beside({Button(Database, "Database", "text")})}});
    On(Database, [this, &nucleus] {
        // The command is run without naming a nucleus, so the current one is set before it starts.
        CurrentNucleus().SetBare(nucleus);
        commands.Run(DatabaseCommand);
    });
}
