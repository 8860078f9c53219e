#pragma once

#include "ui/attention.h"
#include "ui/dialog.h"
#include "ui/windowtools.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

// The settings that a dialog edits, as they were when it opened.
class EditedSettings {
public:
    template <class T> void Remember(T& value)    // again for the same one: its present value counts
    {
        settings[&value] = {[&value, before = value] { value = before; },
                            [&value, before = value] { return !(value == before); }};
    }
    bool IsChanged() const;
    void Restore() const;
    void Restore(const void* one) const { settings.at(one).restore(); }

private:
    struct Setting {
        std::function<void()> restore;
        std::function<bool()> isChanged;
    };
    std::map<const void*, Setting> settings;
};

// A model has changed: stored rates and secondary reactions are wrong, and the views follow.
void AnnounceModelChange(Commands& commands);

// What follows the OK of a dialog: "Make default" marks its section of the options file, a change is announced.
void FinishModelDialog(Commands& commands, bool changed, bool makeDefault, int optionsSection);

bool IsNumberText(const std::string& text);
QLabel* Formula(const char* html);      // typeset text
QLabel* Reference(const char* text);    // to the literature, or a hint: in smaller letters
QLabel* Heading(QLabel* label);         // in bold letters

// Base of the dialogs of models, over Dialog or TCNSDlg. Its cells write their settings while the user types, so that
// what the dialog shows and plots is what the rates would be made of. Cancel puts back those settings and no others;
// OK after a change clears the rates, whoever has opened the dialog.
template <class Base = Dialog>
class ModelDialog : public Base {
public:
    enum { MakeDefault = 10519 };

protected:
    // optionsSection: the bit of MarkChanged.
    template <class... Arguments>
    ModelDialog(int optionsSection, Host host, Arguments&&... arguments)
        : Base(host, std::forward<Arguments>(arguments)...)
    {
        QObject::connect(this, &QDialog::accepted, this, [=, this] {
            FinishModelDialog(this->commands, IsChanged(), this->IsChecked(MakeDefault), optionsSection);
        });
        QObject::connect(this, &QDialog::rejected, this, [this] {
            if (!edited.IsChanged()) return;
            edited.Restore();
            this->commands.Run(RefreshMechanism);    // a dialog opened from here may have had the views drawn
        });
    }

    // Greys, and shows results; after everything the user does.
    virtual void Recalculate() {}
    virtual bool IsChanged() const { return edited.IsChanged(); }

    void Arrange(QList<Row> rows, QDialogButtonBox::StandardButtons more = QDialogButtonBox::Help)
    {
        rows << Row{this->CheckBox(MakeDefault, "Make default")};
        Base::Arrange(rows, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | more);
    }

    // A cell that nobody types in leaves its setting with all digits. What is no number counts as 0 until OK
    // refuses it.
    QLineEdit* LiveNumber(int id, const char* characters, const char* format, double& value, double lowest = -HUGE_VAL)
    {
        QLineEdit* edit = this->Edit(id, characters, 12);
        edit->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);    // its unit stays beside it
        this->SetNumber(id, format, value);
        edited.Remember(value);
        const auto malformed = std::make_shared<bool>(false);
        this->On(id, [=, this, &value] {
            *malformed = !IsNumberText(this->Text(id));
            value = std::max(std::isfinite(this->Number(id)) ? this->Number(id) : 0, lowest);
            Recalculate();
        });
        // OK does not look at cells that have turned grey.
        this->Store([=, this, &value] { if (*malformed && !IsNumberText(this->Text(id))) edited.Restore(&value); });
        return edit;
    }

    QCheckBox* LiveBox(int id, const char* text, int& value)
    {
        QCheckBox* box = this->CheckBox(id, text);
        box->setChecked(value != 0);
        Follow(id, value, [=] { return box->isChecked(); });
        return box;
    }

    QComboBox* LiveList(int id, const std::vector<std::string>& lines, int& value)
    {
        QComboBox* list = this->ComboBox(id, lines);
        list->setCurrentIndex(value);
        Follow(id, value, [=] { return list->currentIndex(); });
        return list;
    }

    // Radio buttons, a row each; the setting is the place of the checked one.
    QList<Row> LiveChoice(const std::vector<std::pair<int, const char*>>& buttons, int& value)
    {
        auto* together = new QButtonGroup(this);
        QList<Row> rows;
        for (const auto& [id, text] : buttons) {
            QRadioButton* button = this->Radio(id, text);
            together->addButton(button);
            button->setChecked(value == rows.size());
            Follow(id, value, [place = int(rows.size())] { return place; });
            rows << Row{button};
        }
        return rows;
    }

    QPushButton* ActionButton(int id, const char* text, const char* icon, std::function<void()> act)
    {
        QPushButton* button = this->Button(id, text, icon);
        this->On(id, std::move(act));
        return button;
    }
    void OnManualPage(int id, const char* page)
    {
        this->On(id, [=, this] { this->user.OpenPage(ManualPage(page)); });
    }

    // A result with all its decimals, so that a column of them stands still.
    void ShowResult(int id, const char* format, double value)
    {
        this->SetText(id, QString::asprintf(format, value).toStdString());
    }
    void EnableAll(std::initializer_list<int> ids, bool enabled)
    {
        for (int id : ids) this->Enable(id, enabled);
    }

    EditedSettings edited;

private:
    void Follow(int id, int& value, std::function<int()> read)
    {
        edited.Remember(value);
        this->On(id, [=, this, &value] {
            value = read();
            Recalculate();
        });
    }
};
