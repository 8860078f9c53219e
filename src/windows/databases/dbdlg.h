#pragma once

#include "windows/databases/recorddlg.h"

// "Databases": browser and editor of the nuclide database and of the user's mass excesses.
class TDBDlg : public TRecordDlg {
public:
    enum {
        Source = 16667, Hint = 16697, HalfLifeLabel = 16668, HalfLifeErrorLabel = 26671,
        HalfLife = 16682, HalfLifeError = 26669, Unit = 16683,
        FirstValue = 16684, FirstError = 16284, ValueCount = 9,    // mass excess, binding energy, ..., S1p
        FirstModel = 18120,                                        // half-lives: measured, beta, alpha, proton
        Calculations = 16664, Discovery = 16666
    };
    explicit TDBDlg(Host host);
    void reject() override;    // asks about an unsaved mass first

private:
    QWidget* EnergyBox();
    QWidget* HalfLifeBox();
    bool FromUserFile() const { return source == 1; }
    int FirstKey() const override { return nucleus.GetCode(); }

    void ShowNucleus() override;
    void ShowDatabaseRecord();
    void ShowUserValues(bool typing = false);
    void ShowEnergy(int row, int massSource);
    void ShowUnitLabels();
    void ShowModelHalfLives();

    void ChangeSource();
    void ShowSource();
    void EditUserValue();
    bool MayLeave() override;
    void StoreUserValue(double value, double error);
    bool SaveUserFile();
    bool SaveRecord();
    bool CheckEnergies();    // tells of a cell that holds neither a number nor a star
    void CmSave();
    void CmAddRecord();
    void CmDeleteRecord();
    void ShowDiscovery();

    // Of the nucleus, as rates are calculated with them.
    struct InForce {
        double mass_MeV, halfLife_s;
        bool isKnown;    // estimates of other masses lean on it
        bool operator==(const InForce&) const = default;
    };
    InForce GetValuesInForce() const;
    void ClearRatesUnless(const InForce& same);

    int source;               // 0 nuclide database, 1 user's file
    bool modified = false;    // a value of the user's file was typed and not saved
    double savedValue = 0, savedError = 0;
};

// "Calculations": masses and energies of a nucleus by a method to choose.
class TDBcalculDlg : public Dialog {
public:
    enum {
        Method = 16665, Mass = 16670, Symbol = 16671, Protons = 16672, Neutrons = 16674, Status = 16675, FirstValue = 16684
    };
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
