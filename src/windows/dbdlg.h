#pragma once

#include "nucdata/element.h"
#include "ui/dialog.h"

// "Databases": browser and editor of the nuclide database and of the user's mass excesses.
class TDBDlg : public Dialog {
public:
    enum {
        Source = 16667, Mass = 16670, Symbol = 16671, Protons = 16672, Neutrons = 16674, Status = 16675, Name = 26670,
        Key = 16681, Record = 16662, Hint = 16697, HalfLifeLabel = 16668, HalfLifeErrorLabel = 26671,
        HalfLife = 16682, HalfLifeError = 26669, Unit = 16683,
        FirstValue = 16684, FirstError = 16284, ValueCount = 9,    // mass excess, binding energy, ..., S1p
        FirstModel = 18120,                                        // half-lives of four sources
        Previous = 16660, Next = 16661, ZDown = 16677, ZUp = 16678, NDown = 16679, NUp = 16680, Find = 16676,
        AddRecord = 16696, DeleteRecord = 16663, ShowStructure = 16695, Save = 16693, Calculations = 16664,
        Discovery = 16666
    };
    explicit TDBDlg(Host host);
    void reject() override;    // asks about unsaved masses first

private:
    QWidget* EnergyBox();
    QWidget* HalfLifeBox();
    bool FromUserFile() const { return source == 1; }

    void ShowNucleus();
    void ShowDatabaseRecord();
    void ShowUserValues();
    void ShowUnitLabels();
    void ShowModelHalfLives();
    void ChangeSource();
    void Move(int dZ, int dN);
    void GoToRecord(int step);
    void FindNucleus();
    void ReadUserValue();
    bool MayLeaveValue();
    bool SaveUserFile();
    void SaveRecord();
    void CmSave();
    void CmAddRecord();
    void CmDeleteRecord();
    void CmShowStructure();

    Celement nucleus;
    int source = 0;           // 0 nuclide database, 1 user's file
    int record = 0;           // of the nucleus, 0: none
    bool modified = false;    // a value of the user's file was typed and not saved
    double savedValue = 0, savedError = 0;
};

// "Calculations": masses and energies of a nucleus by a method to choose.
class TDBcalculDlg : public Dialog {
public:
    enum { Method = 16665, FirstValue = 16684 };
    TDBcalculDlg(Host host, const Celement& nucleus);

private:
    void Calculate();
    const Celement& nucleus;
};

// "About Half-life Calculations": where the models of half-lives come from.
class TDatabaseAboutDlg : public Dialog {
public:
    explicit TDatabaseAboutDlg(Host host);
};
