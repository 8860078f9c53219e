/*
 * Keeps a list of entries, each with a function that takes a value out of a settings file and one
 * that puts it in, so one table serves both directions. The chained calls only fill the list; Read
 * and Write run it in the order of the calls, and Then relies on that order to see keys already
 * taken. The entries hold references to the caller's variables, which must outlive the table.
 */
#include "experiment/toolfiles/keytable.h"

#include "beamline/optics/matrix.h"
#include "experiment/materialkeys.h"
#include "nucdata/compound.h"
#include "platform/files.h"
#include "platform/profile.h"
#include "platform/text.h"

#include <cmath>
#include <memory>

static double NumberOf(const std::string& text) { return ReadNumber(text).value_or(0); }

KeyTable& KeyTable::Section(const std::string& name)
{
    section = name;
    return *this;
}

KeyTable& KeyTable::Key(const std::string& key, std::function<std::string(const std::string&)> take,
                        std::function<std::string()> print)
{
    // The section is copied into each function, not reached through this. Later calls of Section
    // leave earlier entries alone, and the table can be returned by value.
    const auto read = [key, take, section = section](const ProfileFile& file) {
        const std::optional<std::string> text = file.Get(section, key);
        const std::string fault = text ? take(*text) : "";
        return fault.empty() ? fault : Format("%s = %.40s: %s", key.c_str(), text->c_str(), fault.c_str());
    };
    const auto write = [key, print, section = section](ProfileFile& file) { file.Set(section, key, print()); };
    entries.push_back({section, read, write});
    return *this;
}

KeyTable& KeyTable::Then(std::function<std::string(const ProfileFile&)> finish)
{
    entries.push_back({section, std::move(finish), [](ProfileFile&) {}});
    return *this;
}

KeyTable& KeyTable::Number(const std::string& key, double& value, const char* format, double low)
{
    const auto take = [&value, low](const std::string& text) -> std::string {
        // Assigned ahead of the checks, so a refused number stays in the variable.
        value = NumberOf(text);
        // Written as a negation so that a NaN is refused too.
        if (!(std::abs(value) <= Largest)) return "is too large";
        return value >= low ? "" : low > 0 ? "must be above 0" : "must not be negative";
    };
    return Key(key, take, [&value, format] { return Format(format, value); });
}

KeyTable& KeyTable::PositiveNumber(const std::string& key, double& value, const char* format)
{
    // Number accepts the limit itself, so 1e-100 rather than 0 is passed to keep 0 out.
    return Number(key, value, format, 1 / Largest);
}

KeyTable& KeyTable::Whole(const std::string& key, int& value, int low, int high)
{
    const auto take = [&value, low, high](const std::string& text) -> std::string {
        // 2.9 gives 2. The range is checked as a double, because converting one that does not fit
        // an int is undefined.
        const double number = std::trunc(NumberOf(text));
        if (!(number >= low && number <= high)) return Format("must be from %d to %d", low, high);
        value = static_cast<int>(number);
        return "";
    };
    return Key(key, take, [&value] { return std::to_string(value); });
}

KeyTable& KeyTable::Flag(const std::string& key, bool& value)
{
    const auto take = [&value](const std::string& text) {
        value = std::trunc(NumberOf(text)) != 0;
        return std::string();
    };
    return Key(key, take, [&value] { return value ? "1" : "0"; });
}

KeyTable& KeyTable::Text(const std::string& key, std::string& value)
{
    const auto take = [&value](const std::string& text) {
        value = text;
        return std::string();
    };
    return Key(key, take, [&value] { return value; });
}

KeyTable& KeyTable::Material(Compound& material)
{
    const auto read = [&material, section = section](const ProfileFile& file) {
        ReadCompoundFromProfile(file, section, material);
        return std::string();
    };
    const auto write = [&material, section = section](ProfileFile& file) {
        WriteCompoundToProfile(file, section, material);
    };
    entries.push_back({section, read, write});
    return *this;
}

KeyTable& KeyTable::Nucleus(Celement& nucleus)
{
    // The entries refer to these two numbers, which are shared so that they live as long as the
    // table. They are copied from nucleus here: a missing key keeps its old value, and Write gives
    // what was bound or read, not a later change of nucleus.
    const auto numbers = std::make_shared<std::pair<int, int>>(nucleus.GetZ(), nucleus.GetN());
    return Whole("Z", numbers->first, 1, MaxZ).Whole("N", numbers->second, 0, MaxN).Then([numbers, &nucleus](auto&) {
        nucleus.Set(numbers->first, numbers->second);
        return std::string();
    });
}

KeyTable& KeyTable::Ion(Cproj& ion, IntensityUnit unit)
{
    struct Numbers {
        Celement nucleus;
        int Q;
        double energy_MeVu, intensity;
    };
    const auto n = std::make_shared<Numbers>(Numbers{ion, ion.GetQ(), ion.energy_MeVu, ion.GetIntensity(unit)});
    Nucleus(n->nucleus).Whole("Q", n->Q, 0, MaxZ);
    PositiveNumber("Energy", n->energy_MeVu, "%.4f").Number("Intensity", n->intensity, "%.4g", 0);
    return Then([n, &ion, unit, section = section](const ProfileFile& file) -> std::string {
        const int Z = n->nucleus.GetZ();
        // Q and Z are known together only here. With an old Q of 10, a file that gives Z = 6 and
        // no Q ends with Q = 6, while one that also states Q = 10 is refused.
        if (n->Q > Z && file.Get(section, "Q")) return Format("Q = %d: must not be above Z = %d", n->Q, Z);
        ion = Cproj(Z, n->nucleus.GetN(), std::min(n->Q, Z), n->energy_MeVu, n->intensity, unit);
        return "";
    });
}

KeyTable& KeyTable::Vector(BEAM& beam)
{
    for (int i = 0; i < 6; ++i) Number({"XTYPLD"[i]}, beam[i], "%.4f");
    return *this;
}

std::string KeyTable::Read(const std::string& path) const
{
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return CannotOpen;
    const ProfileFile file = ProfileFile::Parse(*text);
    for (const Entry& entry : entries)
        if (const std::string fault = entry.read(file); !fault.empty()) return "[" + entry.section + "] " + fault;
    return "";
}

bool KeyTable::Write(const std::string& path) const
{
    ProfileFile file = ProfileFile::Parse("");
    for (const Entry& entry : entries) entry.write(file);
    return file.Save(path);
}
