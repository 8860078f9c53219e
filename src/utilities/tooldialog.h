#pragma once

#include "ui/dialog.h"

// Base of the set-up utilities. Their cells write into variables of the dialog as the user types, they have buttons of
// their own in place of OK and Cancel.
class ToolDialog : public Dialog {
protected:
    using Dialog::Dialog;
    using Act = std::function<void()>;

    // The rows, and below them buttons that lead elsewhere on the left and those that end the work on the right.
    void Arrange(const QList<Row>& rows, const QList<Cell>& left, const QList<Cell>& right);
    using Dialog::Arrange;

    QPushButton* Action(int id, const char* text, const char* icon, Act act);
    QPushButton* DefaultAction(int id, const char* text, const char* icon, Act act);    // Enter presses it
    Act Checked(Act act);      // only while the cells hold what they should; otherwise the user is led to the bad one
    QPushButton* QuitButton();
    QLabel* Figure(int id);    // a result, with room for any number

    // Controls that follow a variable; after the user has changed it they call the function, if there is one. The variable
    // stays while its cell holds no number: see HoldNumbers().
    QLineEdit* NumberCell(int id, const char* characters, const char* format, double& value, Act changed = {});
    QList<Row> Radios(int first, const std::vector<const char*>& texts, int& value, Act changed = {});
    QComboBox* List(int id, const std::vector<std::string>& lines, int& chosen, Act changed = {});
    template <class T> QCheckBox* Switch(int id, const char* text, T& value, Act changed = {})
    {
        QCheckBox* box = CheckBox(id, text);
        Follow(id, [=, this, &value] { Check(id, value); }, [=, this, &value] { value = IsChecked(id); }, changed);
        return box;
    }
    void FillCells();    // all of these show their variables again

    // A file of settings, whose name is kept relative to the user's folder "files" and changes only when reading or
    // writing succeeds. These get a whole path and return "" or what the user is told.
    using FileWork = std::function<std::string(const std::string& path)>;
    struct SettingsFile {
        const char* filter;
        std::string& name;
        FileWork read, write;
    };
    bool LoadFile(const SettingsFile& file);
    bool SaveFileAs(const SettingsFile& file);
    void LoadAtOpening(const SettingsFile& file);    // a missing file is passed over in silence
    void SaveAndLeave(const SettingsFile& file);     // asks when there is no name
    // "Save file as" and "Load file"; the name is remembered for the next start of the program.
    QLayout* FileButtons(const SettingsFile& file, int saveAs, Act saved, int load, Act loaded);

private:
    bool UseFile(const std::string& name, std::string& current, const FileWork& work);
    void Follow(int id, Act show, Act read, Act changed);
    std::vector<Act> fillers;
};
