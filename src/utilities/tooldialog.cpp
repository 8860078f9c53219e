#include "utilities/tooldialog.h"

#include "experiment/optionsfile.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "ui/buttonline.h"

#include <QtWidgets>

void ToolDialog::Arrange(const QList<Row>& rows, const QList<Cell>& left, const QList<Cell>& right)
{
    Arrange(rows, QDialogButtonBox::NoButton);
    AddButtonLine(*this, left, right);
}

QPushButton* ToolDialog::Action(int id, const char* text, const char* icon, Act act)
{
    QPushButton* button = Button(id, text, icon);
    On(id, std::move(act));
    return button;
}

ToolDialog::Act ToolDialog::Checked(Act act)
{
    return [this, act = std::move(act)] { if (PassChecks()) act(); };
}

QPushButton* ToolDialog::DefaultAction(int id, const char* text, const char* icon, Act act)
{
    QPushButton* button = Action(id, text, icon, std::move(act));
    button->setParent(this);    // only a button that knows its dialog becomes its default
    button->setDefault(true);
    return button;
}

QPushButton* ToolDialog::QuitButton() { return Action(Cancel, "Quit", "cancel", [this] { reject(); }); }

QLabel* ToolDialog::Figure(int id)
{
    QLabel* label = Label(id);
    label->setMinimumWidth(fontMetrics().horizontalAdvance("-8.88e+88"));
    label->setTextFormat(Qt::PlainText);
    return label;
}

void ToolDialog::Follow(int id, Act show, Act read, Act changed)
{
    show();
    fillers.push_back(std::move(show));
    On(id, [read, changed] {
        read();
        if (changed) changed();
    });
}

QLineEdit* ToolDialog::NumberCell(int id, const char* characters, const char* format, double& value, Act changed)
{
    QLineEdit* cell = Edit(id, characters, 25);
    cell->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    cell->setFixedWidth(fontMetrics().horizontalAdvance("-8.888e+88") + 14);
    const auto read = [=, this, &value] { if (HasValue(Value(id))) value = Value(id); };
    Follow(id, [=, this, &value] { SetValue(id, format, value); }, read, changed);
    return cell;
}

QList<Row> ToolDialog::Radios(int first, const std::vector<const char*>& texts, int& value, Act changed)
{
    const QList<Row> rows = Choice(first, texts, value);
    for (int i = 0; i < rows.size(); ++i)
        Follow(first + i, [=, this, &value] { if (value == i) Check(first + i); }, [=, &value] { value = i; }, changed);
    return rows;
}

QComboBox* ToolDialog::List(int id, const std::vector<std::string>& lines, int& chosen, Act changed)
{
    QComboBox* list = ComboBox(id, lines);
    list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    Follow(id, [=, this, &chosen] { Choose(id, chosen); }, [=, this, &chosen] { chosen = Chosen(id); }, changed);
    return list;
}

void ToolDialog::FillCells()
{
    for (const Act& show : fillers) show();
}

bool ToolDialog::UseFile(const std::string& name, std::string& current, const FileWork& work)
{
    if (name.empty()) return false;
    const std::string path = AbsolutePath(name, Paths().filesDir), fault = work(path);
    if (fault.empty()) current = RelativePath(path, Paths().filesDir);
    else user.Show(Box::Error, fault, ExtractFileName(path, true));
    return fault.empty();
}

bool ToolDialog::LoadFile(const SettingsFile& file)
{
    return UseFile(user.OpenName(file.filter, AbsolutePath(file.name, Paths().filesDir)), file.name, file.read);
}

bool ToolDialog::SaveFileAs(const SettingsFile& file)
{
    if (!PassChecks()) return false;
    return UseFile(user.SaveName(file.filter, AbsolutePath(file.name, Paths().filesDir)), file.name, file.write);
}

void ToolDialog::LoadAtOpening(const SettingsFile& file)
{
    if (!QFileInfo(QString::fromStdString(AbsolutePath(file.name, Paths().filesDir))).isFile()) return;
    // What was refused must not be saved over.
    if (!UseFile(file.name, file.name, file.read)) file.name.clear();
}

void ToolDialog::SaveAndLeave(const SettingsFile& file)
{
    if (!PassChecks()) return;
    if (file.name.empty() ? SaveFileAs(file) : UseFile(file.name, file.name, file.write)) done(Accepted);
}

QLayout* ToolDialog::FileButtons(const SettingsFile& file, int saveAs, Act saved, int load, Act loaded)
{
    const auto remember = [this](const Act& then) {
        if (const std::string problem = WriteAppIni(); !problem.empty()) user.Show(Box::Error, problem, "Error!");
        then();
    };
    return Beside({Action(saveAs, "Save file as", "save", [=, this] { if (SaveFileAs(file)) remember(saved); }),
                   Action(load, "Load file", "open", [=, this] { if (LoadFile(file)) remember(loaded); })});
}
