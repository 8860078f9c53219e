#pragma once

#include "nucdata/element.h"
#include "ui/dialog.h"

struct DBF;

// What the dialogs of both databases share: they show a nucleus with its record, and step through the chart of nuclides
// or through the file.
class TRecordDlg : public Dialog {
public:
    enum {
        Mass = 16670, Symbol = 16671, Name = 26670, Protons = 16672, Neutrons = 16674, Status = 16675, Key = 16681,
        Record = 16662,
        Previous = 16660, Next = 16661, ZDown = 16677, ZUp = 16678, NDown = 16679, NUp = 16680, Find = 16676,
        AddRecord = 16696, DeleteRecord = 16663, ShowStructure = 16695, Save = 16693
    };

protected:
    // The field with the proton number; the mass number is in field 2 of both.
    TRecordDlg(Host host, const std::string& title, DBF& database, int protonField);

    QWidget* NucleusBox();
    static QLayout* Columns(const QList<QWidget*>& left, const QList<QWidget*>& right);
    virtual void ShowNucleus();                      // with its record, 0: the first that there is
    virtual bool MayLeave() { return true; }         // the nucleus: false when the user wants to stay
    virtual int FirstKey() const = 0;                // where the records of the nucleus would stand

    void GoToRecord(int wanted);
    void Step(int direction);                        // to the next record of the file or the one before
    bool IsWritable() const;
    bool MayDelete();                                // asks first
    bool WriteRecord();                              // tells when that fails
    void WriteStructure(const char* listing);        // into a file of the program, and shows it

    Celement nucleus;
    DBF& database;
    int record = 0;

private:
    void Move(int dZ, int dN);
    void FindNucleus();

    int protonField;
};
