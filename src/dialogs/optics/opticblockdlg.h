#pragma once

#include "beamline/blocksnapshot.h"
#include "beamline/optics/magnetreport.h"
#include "beamline/optics/matrix.h"
#include "ui/attention.h"
#include "ui/dialog.h"

// A value of a block as a control sees it: a member of any type of number, or two functions.
struct Live {
    template <class T>
    Live(T& member)
        requires std::is_arithmetic_v<T> || std::is_enum_v<T>
        : get([&member] { return double(member); }), set([&member](double value) { member = T(value); })
    {
    }
    Live(std::function<double()> get, std::function<void(double)> set) : get(std::move(get)), set(std::move(set)) {}

    Live Then(std::function<void()> follow) const;    // what else happens when the user has changed it
    Live Times(double factor) const;                  // in another unit

    std::function<double()> get;
    std::function<void(double)> set;
};

// Base of the dialogs of all optical blocks. They edit their block live:
// - A control changes its value when the user types or clicks, and shows it anew when something else has changed it.
//   Nothing is ever read back from a cell, so no digit is lost to a format.
// - What is no number, or an impossible one, does not reach the block, and OK refuses it.
// - Cancel brings the whole block back, but for what was confirmed in a dialog of its own.
// A derived dialog arranges its controls and calls Start() at the end of its constructor.
class TOpticBlockDlg : public Dialog {
public:
    enum { WarningPicture = 18515, OpticalMatrix = 18520, Acceptances = 18590, GeneralSettings = 18592 };
    void accept() override;
    void reject() override;
    bool KeepsSomething() const { return snapshot.KeepsSomething(); }    // also after Cancel

protected:
    using Test = std::function<bool(double)>;
    static bool IsPositive(double value) { return value > 0; }
    static constexpr auto WithHelp = QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help;

    TOpticBlockDlg(Host host, BLOCK_Optic& block, const std::string& titleStart = "");
    virtual void Start();

    QLineEdit* LiveCell(int id, const char* characters, const char* format, Live value, Test possible = {});
    QCheckBox* LiveBox(int id, const char* text, Live value);
    // Radio buttons with the numbers first, first + 1 ...; the value is the place of the checked one.
    QList<Row> LiveChoice(int first, const std::vector<const char*>& texts, Live value);
    QComboBox* LiveList(int id, const std::vector<std::string>& lines, Live value);
    // This block and the enabled ones behind it, to choose the one for which it is calculated.
    QComboBox* TargetBlockList(int id, ClassCalculateForBlock& record, std::function<void()> follow = [] {});
    BLOCK& GetTargetBlock(const ClassCalculateForBlock& record) const;
    // A button that fills its column. All controls follow what it has done.
    QPushButton* ActionButton(int id, const char* text, const char* icon, std::function<void()> act);
    QPushButton* AcceptancesButton();
    QPushButton* OpticalMatrixButton();
    QPushButton* GeneralSettingsButton();
    void OnHelpPage(const char* page);

    void Refresh();                             // after any change of the block
    virtual void UpdateControls() {}            // results, and what is grey or hidden
    double GetCellValue(int id) const;          // as it was typed, or with all digits where the dialog wrote it
    void EnterValue(int id, double value);      // as if it were typed
    bool CheckCells();                          // tells the user when one is bad
    virtual bool MayAccept() { return true; }   // the dialog's own checks and questions, after that of the cells
    bool AskRecalculate();                      // cells were edited since the matrix was calculated

    virtual bool CmOpticalMatrix();             // true: confirmed
    virtual void KeepSlits() { snapshot.KeepSlits(); }
    void KeepPresentMap();                      // notes that it is the one which Cancel would leave

    BLOCK_Optic& block;
    BlockSnapshot snapshot;
    double mostRounding = 0.01;                 // a value that its format would miss by more gets further digits
    const char *refusal = "Check cells!", *refusalCaption = "Error!";

private:
    struct NumberCell {
        const char* format;
        Live live;
        Test possible;
        double value = NAN;      // that the cell stands for
        double ofBlock = NAN;    // at that time
        bool refused = false;    // what is typed there has not reached the block
    };
    void ReadCell(int id);
    void WriteCell(int id, double value);
    bool IsOpenToTyping(int id) const;
    int FindBadCell() const;
    bool HasKeptMap() const;

    const std::string titleStart;
    std::map<int, NumberCell> cells;
    std::vector<std::function<void()>> switches;    // each shows the value of one
    OPTICAL_MATRIX keptMatrix;
    SecondOrderMap keptSecond;
};
