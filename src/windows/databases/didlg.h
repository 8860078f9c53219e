#pragma once

#include "windows/databases/recorddlg.h"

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
class TDIDlg : public TRecordDlg {
public:
    enum { Ray = 16130, RayCount = 16131, FirstValue = 16100, FirstError = 16101 };    // each next one two further
    explicit TDIDlg(Host host);
    void done(int result) override;    // the list of isomers follows the changes

private:
    int FirstKey() const override { return nucleus.GetA() * 1000000 + nucleus.GetZ() * 10000; }
    void ShowNucleus() override;
    void CmSave();
    void CmAddRecord();
    void CmDeleteRecord();
};
