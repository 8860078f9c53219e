/*
 * Holds the parts of the model dialogs that do not depend on their base class: undoing edits,
 * announcing changes and making labels. EditedSettings works through closures that refer to the
 * remembered variables, so these must outlive it.
 */
#include "dialogs/models/modeldialog.h"

#include "experiment/changes.h"
#include "platform/text.h"

#include <algorithm>

bool EditedSettings::IsChanged() const
{
    return std::ranges::any_of(settings, [](const auto& entry) { return entry.second.isChanged(); });
}

void EditedSettings::Restore() const
{
    // Puts back each remembered value, changed or not.
    for (const auto& [address, setting] : settings) setting.restore();
}

void AnnounceModelChange(Commands& commands)
{
    constexpr int ClearSecondaryReactions = 19057;
    for (int command : {int(RefreshMechanism), int(CheckRates), ClearSecondaryReactions}) commands.Run(command);
}

void FinishModelDialog(Commands& commands, bool changed, bool makeDefault, int optionsSection)
{
    // Independent of a change: the present settings can be made the default without an edit.
    if (makeDefault) MarkChanged(optionsSection);
    if (changed) AnnounceModelChange(commands);
}

// Infinite bounds leave only the form of the text to be judged, not its size.
bool IsNumberText(const std::string& text) { return FindNumberFault(Trim(text), -HUGE_VAL, HUGE_VAL).empty(); }

QLabel* Formula(const char* html)
{
    QString text = QString::fromUtf8(html);
    // Exponents reach above the line, where a label cuts them off.
    if (text.contains("<sup>"))
        text = "<table cellspacing=0><tr><td style='padding:2px 0'>" + text + "</td></tr></table>";
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::RichText);
    return label;
}

QLabel* Reference(const char* text)
{
    auto* label = new QLabel(QString::fromUtf8(text));
    label->setTextFormat(Qt::PlainText);
    QFont font = label->font();
    font.setPointSizeF(0.88 * font.pointSizeF());
    label->setFont(font);
    return label;
}

QLabel* Heading(QLabel* label)
{
    QFont font = label->font();
    font.setBold(true);
    label->setFont(font);
    return label;
}
