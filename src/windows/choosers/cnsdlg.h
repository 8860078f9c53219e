#pragma once

#include "nucdata/reglage.h"
#include "ui/dialog.h"

// Dialogs about one nucleus. They edit a copy, check it after every change and write it back on OK, also into
// CurrentNucleus().
//
//     if (TCNSDlg(host, nucleus, "Residue", ChartButton::None).exec() == QDialog::Accepted) ...
//
// A derived dialog arranges the controls itself and begins with ShowNucleus():
//
//     TAlphaDecayDlg(Host host, Celement& nucleus) : TCNSDlg(host, nucleus, "Alpha decay", ChartButton::InPlace, Derived())
//     {
//         Arrange({{NucleusBox()}, ...});
//         ShowNucleus();
//     }
//     void OnNucleusValid() override { ... }
enum class ChartButton {
    Ends = 0,       // closes the dialog with the result PickWanted; the caller lets the user pick and opens it again
    InPlace = 1,    // the dialog steps aside and comes back with the nucleus
    None = 10
};

class TCNSDlg : public Dialog {
public:
    enum {
        MassNumber = 530, Element = 531, ProtonNumber = 532, Charge = 533, Status = 536,
        TableOfNuclides = 535, TableOfNuclidesInPlace = 9665,
        ZDown = 9660, ZUp = 9661, NDown = 9662, NUp = 9663
    };
    enum { PickWanted = 2 };    // result of exec()

    TCNSDlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart = ChartButton::Ends);

    // As last checked: -1 for an invalid entry, 0 a nucleus that does not exist, otherwise its code of the isotope map.
    int GetNucleusState() const { return isotopeCode; }
    const Celement& GetNucleus() const { return nucleus; }

protected:
    struct Derived {};
    TCNSDlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart, Derived);

    QWidget* NucleusBox(const char* title = "Nucleus");    // all controls of the nucleus in a frame
    void ShowNucleus();                                    // writes the cells, then checks
    void ShowNucleusControls(bool show);

    virtual void CheckNucleus(bool refuse = false);
    virtual void Apply();
    virtual void OnNucleusValid() {}                       // recalculate and show results here
    virtual void OnNucleusInvalid() {}
    virtual QList<Row> MoreNucleusRows() { return {}; }
    virtual void OnNewNucleus() {}                         // another element; it is fully stripped

    Celement nucleus;
    Celement& callerNucleus;
    int isotopeCode = -1;
    int lowestCharge = 1;

private:
    void ReadMassNumber();
    void ReadElement();
    void ReadProtonNumber();
    void FollowElement();
    void Step(int dZ, int dN);
    void PickOnChart();
    bool IsTypedTaken() const;

    ChartButton chart;
    QWidget* box = nullptr;
};

// The same with the charge of the ion. Another element or isotope is fully stripped again.
class TCN1Dlg : public TCNSDlg {
public:
    TCN1Dlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart = ChartButton::Ends);

protected:
    TCN1Dlg(Host host, Celement& nucleus, const std::string& title, ChartButton chart, Derived);
    void SetCharge(int charge);    // at most Z
    QList<Row> MoreNucleusRows() override;
};

// A setting fragment: the nucleus with its charge in every section of the line.
class TCN2Dlg : public TCNSDlg {
public:
    enum { SetCharges = 5691, Charges = 5692 };
    TCN2Dlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart = ChartButton::Ends);

protected:
    TCN2Dlg(Host host, Creglage& fragment, const std::string& title, ChartButton chart, Derived);
    QWidget* ChargeBox();          // to place with NucleusBox()
    void RefillChargeCombo();
    void ShowFragment(const Creglage& other);    // in place of the one shown, say that of another document
    void CheckNucleus(bool refuse = false) override;
    void Apply() override;
    virtual void OnOtherReaction(int) {}    // makes the nucleus that was typed: the beam, or its first product

    Creglage fragment;
    Creglage& callerFragment;
};

// Edits the charges of a setting fragment block by block; true when the user confirmed. Set by the dialogs of optics.
std::function<bool(Host, Creglage&)>& ChargeStatesDialog();
