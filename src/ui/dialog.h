#pragma once

#include "platform/user.h"
#include "ui/commands.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

class QCheckBox;
class QComboBox;
class QLabel;
class QLayout;
class QLineEdit;
class QListWidget;
class QPlainTextEdit;
class QPushButton;
class QRadioButton;
class QSlider;
class QTabWidget;
class QToolButton;
class QTreeWidget;

// What a cell accepts: characters as they are, "0-9" and "a-z" as ranges.
inline constexpr char Digits[] = "0-9";
inline constexpr char Positive[] = "0-9. ";
inline constexpr char Signed[] = "0-9.+ -";
inline constexpr char Real[] = "0-9.eE+ -";
inline constexpr char Anything[] = "";

// A place in a dialog: a text, a control, or rows again.
struct Cell {
    Cell(const char* text);
    Cell(const QString& text);
    Cell(QWidget* control) : widget(control) {}
    Cell(QLayout* rows) : inner(rows) {}
    QWidget* widget = nullptr;
    QLayout* inner = nullptr;
};
using Row = QList<Cell>;

QLayout* Rows(const QList<Row>& rows);                          // columns align, hidden rows close up
QWidget* Group(const QString& title, const QList<Row>& rows);   // with a titled frame around them
QLayout* Beside(const QList<Cell>& cells);                      // next to each other at their own widths, free space behind
QLayout* InLine(const QList<Row>& rows);                        // rows of a cell each, say of Choice(), side by side
QWidget* Gap();                                                 // an empty cell

// Addresses of manual pages, by file name or by the number of the command or dialog they explain. "" when the settings
// name no manual; User::OpenPage then says so.
std::string ManualPage(const std::string& page);
std::string HelpTopic(int number);

// Width of a window whose title bar shows the whole title.
int GetTitleWidth(const QString& title);

// A dialog whose controls are known by number, to its own code and to the tests.
class Dialog : public QDialog {
public:
    enum { Ok = 1, Cancel = 2, Help = 9 };

    QWidget* Control(int id) const { return controls.at(id); }
    bool Has(int id) const { return controls.count(id) > 0; }
    int GetTopic() const { return topic; }                      // of the manual: the command that opened it; 0: none

    // Texts, numbers and marks as they stand now. A list answers with its chosen line, a slider with its position.
    std::string Text(int id) const;
    double Number(int id) const;
    double Value(int id) const;                                 // the same, but NoValue for an empty or malformed cell
    bool IsChecked(int id) const;
    int Chosen(int id) const;                                   // line of a list, table or combo box, page; -1: none

    // Setters are silent: what On() was given runs for the user's own doing only.
    void SetText(int id, const std::string& text);
    void SetNumber(int id, const char* format, double value);   // without needless zeros
    void SetValue(int id, const char* format, double value);    // the same, but blank for NoValue
    void Check(int id, bool checked = true);
    void Choose(int id, int line);
    void SetLines(int id, const std::vector<std::string>& lines);   // of a list or combo box; the first is chosen
    void Show(int id, bool visible = true);
    void ShowRow(int id, bool visible = true);                  // with its label, its unit and all else beside it
    void Enable(int id, bool enabled = true) { Control(id)->setEnabled(enabled); }
    void SetReadOnly(int id, bool readOnly = true);

    void Stay();                                                // modeless; made with new
    void accept() override;                                     // checks every cell, then stores all, then closes
    void done(int result) override;                             // its timers end with it
    void setVisible(bool visible) override;                     // at the size that its texts need by now

protected:
    Dialog(Host, const std::string& title);
    Host Here() { return {this, user, commands}; }              // for the dialogs that this one opens
    void Arrange(const QList<Row>& rows,
                 QDialogButtonBox::StandardButtons = QDialogButtonBox::Ok | QDialogButtonBox::Cancel);

    // Controls. Any other widget joins with Add().
    template <class W> W* Add(int id, W* control)
    {
        controls[id] = control;
        return control;
    }
    QLabel* Label(int id, const char* text = "");
    QLineEdit* Edit(int id, const char* characters = Real, int longest = 30);
    QLineEdit* WholeNumber(int id, int from, int to);           // OK refuses what lies outside
    QRadioButton* Radio(int id, const char* text);
    QCheckBox* CheckBox(int id, const char* text);
    QPushButton* Button(int id, const char* text, const char* icon = "");
    QToolButton* ToolButton(int id, const char* icon, const char* hint);
    QComboBox* ComboBox(int id, const std::vector<std::string>& lines = {});
    QListWidget* ListBox(int id, const std::vector<std::string>& lines = {});
    QTreeWidget* Table(int id, const std::vector<std::string>& columns);
    QSlider* Slider(int id, int from, int to);
    QTabWidget* Pages(int id, const std::vector<std::pair<std::string, QList<Row>>>& pages);

    // Cells that show a setting now and store it on OK.
    Row NumberRow(int id, const char* label, const char* unit, const char* format, double& value,
                  double from = -HUGE_VAL, double to = HUGE_VAL);
    Row WholeRow(int id, const char* label, const char* unit, int& value, int from, int to);
    Row TextRow(int id, const char* label, std::string& value, int longest = 100);
    template <class T> QCheckBox* SettingBox(int id, const char* text, T& value)
    {
        auto* box = CheckBox(id, text);
        Check(id, value != T{});
        Store([=, this, &value] { value = static_cast<T>(IsChecked(id)); });
        return box;
    }
    // Radio buttons with the numbers first, first + 1 ...; the setting is the place of the checked one.
    template <class T> QList<Row> Choice(int first, const std::vector<const char*>& texts, T& value)
    {
        QList<Row> rows;
        const int count = static_cast<int>(texts.size());
        for (int i = 0; i < count; ++i) rows << Row{ChoiceButton(first, i, texts[i], static_cast<int>(value) == i)};
        Store([=, this, &value] {
            for (int i = 0; i < count; ++i)
                if (IsChecked(first + i)) value = static_cast<T>(i);
        });
        return rows;
    }

    void On(int id, std::function<void()>);                     // the user typed, clicked or chose
    template <class D> void On(int id, void (D::*act)())
    {
        On(id, [=, this] { (static_cast<D*>(this)->*act)(); });
    }
    void OnDoubleClick(int id, std::function<void()>);          // on a line of a list or table
    void OnHelp(int topic) { On(Help, [=, this] { user.OpenPage(HelpTopic(topic)); }); }
    void Require(std::function<bool()> good, const char* text = "Check cells!", const char* caption = "Error!");
    bool PassChecks();                                          // false: the user was told
    bool HoldNumbers() const;                                   // all cells for them in which the user can type
    void Limit(int id, double from, double to, const char* text = "Check cells!");    // of a cell that is not grey
    void Store(std::function<void()> store) { stores.push_back(std::move(store)); }   // runs on OK, after all checks
    template <class... T> void RestoreOnCancel(T&... edited)
    {
        auto restore = [now = std::tie(edited...), before = std::tuple<T...>(edited...)]() mutable { now = before; };
        connect(this, &QDialog::rejected, restore);
    }

    User& user;
    Commands& commands;
    int topic;

private:
    struct Condition {
        std::function<bool()> good;
        std::string text, caption;
    };
    void FitSize();                                             // to what is shown
    QSize GetRoom() const;                                      // on the screen
    QRadioButton* ChoiceButton(int first, int place, const char* text, bool checked);

    std::map<int, QWidget*> controls;
    std::map<int, class QButtonGroup*> choices;
    std::vector<Condition> checks;
    std::vector<QLineEdit*> numberCells;
    std::vector<std::function<void()>> stores;
};
