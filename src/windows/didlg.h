#pragma once

#include "nucdata/element.h"
#include "ui/dialog.h"

// The eleven values of a gamma ray in the isomer database.
struct IsomerField {
    const char* name;
    const char* unit;
    bool hasError;
    const char* filter;       // what its cell accepts
    const char* standard;     // text in a new record
};
constexpr int IsomerFieldCount = 11;
extern const IsomerField IsomerFields[IsomerFieldCount];

// Opens the isomer database that the paths name and builds the list of isomers anew; tells what is wrong with it.
void OpenIsomerDatabase(User& user);

// "Isomer Database": browser and editor, a record for each gamma ray.
class TDIDlg : public Dialog {
public:
    enum {
        Mass = 16670, Symbol = 16671, Protons = 16672, Neutrons = 16674, Status = 16675, Key = 16681, Record = 16662,
        Ray = 16130, RayCount = 16131, FirstValue = 16100, FirstError = 16101,    // each next one two further
        Previous = 16660, Next = 16661, ZDown = 16677, ZUp = 16678, NDown = 16679, NUp = 16680, Find = 16676,
        AddRecord = 16696, DeleteRecord = 16663, ShowStructure = 16695, Save = 16693
    };
    explicit TDIDlg(Host host);
    void done(int result) override;    // the list of isomers follows the changes

private:
    void ShowNucleus(int wantedRay = 1);
    void Move(int dZ, int dN);
    void GoToRecord(int step);
    void ShowRecord(int record);
    void FindNucleus();
    void CmSave();
    void CmAddRecord();
    void CmDeleteRecord();
    void CmShowStructure();

    Celement nucleus;
    int rays = 0;
    int ray = 0;              // the one shown, from 1
};
