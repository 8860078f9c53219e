#include "utilities/unitsdlg.h"

#include "platform/novalue.h"
#include "platform/text.h"

#include <QtWidgets>
#include <numbers>

const std::vector<UnitFamily>& UnitFamilies()
{
    constexpr double e = 1.602176634e-19;    // C, exact
    static const std::vector<UnitFamily> families = {
        {"Energy", {{"MeV", 1}, {"eV", 1e-6}, {"keV", 1e-3}, {"GeV", 1e3}, {"J", 1 / (1e6 * e)}, {"erg", 1e-7 / (1e6 * e)},
                    {"kT at 1 K", 8.617333262e-11}}},
        {"Mass", {{"u", 1}, {"MeV/c²", 1 / 931.494061}, {"g", 1 / 1.66053906660e-24}, {"kg", 1 / 1.66053906660e-27}}},
        {"Length", {{"mm", 1}, {"fm", 1e-12}, {"Å", 1e-7}, {"nm", 1e-6}, {"µm", 1e-3}, {"cm", 10}, {"m", 1e3}, {"inch", 25.4},
                    {"foot", 304.8}}},
        {"Cross section", {{"mb", 1}, {"b", 1e3}, {"µb", 1e-3}, {"nb", 1e-6}, {"pb", 1e-9}, {"fm²", 10}, {"cm²", 1e27}}},
        {"Angle", {{"mrad", 1}, {"rad", 1e3}, {"degree", 1e3 * std::numbers::pi / 180},
                   {"minute", 1e3 * std::numbers::pi / 180 / 60}}},
        {"Magnetic field", {{"T", 1}, {"kG", 0.1}, {"G", 1e-4}, {"mT", 1e-3}}},
        {"Pressure", {{"mbar", 1}, {"Pa", 0.01}, {"Torr", 1013.25 / 760}, {"bar", 1e3}, {"atm", 1013.25}, {"psi", 68.94757293}}},
        {"Time", {{"ns", 1}, {"µs", 1e3}, {"ms", 1e6}, {"s", 1e9}, {"minute", 6e10}, {"hour", 3.6e12}, {"day", 8.64e13},
                  {"year", 3.1556952e16}}},
        {"Activity", {{"Bq", 1}, {"kBq", 1e3}, {"MBq", 1e6}, {"GBq", 1e9}, {"Ci", 3.7e10}, {"mCi", 3.7e7}, {"µCi", 3.7e4}}}};
    return families;
}

TUnitsDlg::TUnitsDlg(Host host) : Dialog(host, "Units Converter")
{
    std::vector<std::string> names;
    for (const UnitFamily& family : UnitFamilies()) names.push_back(family.name);
    QList<Row> rows = {{"Quantity", ComboBox(Quantity, names)}};
    for (int i = 0; i < MostUnits; ++i) {
        rows << Row{Edit(FirstValue + i), Label(FirstUnit + i)};
        On(FirstValue + i, [=, this] { Convert(i); });
    }
    Arrange(rows, QDialogButtonBox::Close);
    On(Quantity, &TUnitsDlg::ShowUnits);
    ShowUnits();
}

void TUnitsDlg::ShowUnits()
{
    const auto& units = Family().units;
    for (int i = 0; i < MostUnits; ++i) {
        const bool used = i < static_cast<int>(units.size());
        ShowRow(FirstValue + i, used);
        if (used) SetText(FirstUnit + i, units[i].first);
    }
    SetText(FirstValue, "1");
    Convert(0);
}

void TUnitsDlg::Convert(int from)
{
    const auto& units = Family().units;
    const double value = Value(FirstValue + from);
    for (int i = 0; i < static_cast<int>(units.size()); ++i)
        if (i != from)
            SetText(FirstValue + i, HasValue(value) ? NumberText("%.7g", value * units[from].second / units[i].second) : "");
}
