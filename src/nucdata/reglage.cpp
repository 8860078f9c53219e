/*
 * Keeps the setting fragment and the working nucleus, each with one ion charge per charge-state
 * section of the line. The list of charges is sized lazily: CheckChargeCount compares it with the
 * options and refills it with Z when the number of sections has changed, so the methods here call
 * it before they touch the list. Setting a nucleus fills the list with the new Z, and single
 * charges are put in afterwards, by hand, from the strippers or from a text.
 */
#include "nucdata/reglage.h"

#include "nucdata/nucleustext.h"
#include "nucdata/proj.h"
#include "platform/options.h"

#include <algorithm>

Creglage& SettingFragment()
{
    static Creglage fragment(16, 26);
    return fragment;
}

Creglage& CurrentNucleus()
{
    static Creglage nucleus(16, 26);
    return nucleus;
}

void Creglage::SetBare(const Celement& nucleus)
{
    Celement::Assign(nucleus);
    // Comes after the nucleus is taken over, because the limit is the new Z.
    SetAllCharges(GetZ());
}

void Creglage::SetBareZN(int Z, int N, int Q)
{
    Set(Z, N, Q);
    SetAllCharges(GetZ());
}

void Creglage::SetFlag(bool onBeam)
{
    // A fragment that is the beam already keeps its charges, and false changes nothing.
    if (onBeam && !IsBeam()) SetBare(Projectile());
}

void Creglage::SetAllCharges(int charge)
{
    CheckChargeCount();
    // With Z = 20 a charge of 30 becomes 20 and one of 0 becomes 1; for Z = 0 the result is 1.
    std::fill(charges.begin(), charges.end(), std::max(1, std::min(charge, GetZ())));
}

int Creglage::GetStripperCharge(int section) const
{
    const std::vector<int>& electrons = Options().sectionElectrons;
    // Z = 20 with 2 electrons gives 18; with 20 or more electrons nothing would be left, and Z is
    // taken instead.
    const int unbound = section < int(electrons.size()) ? GetZ() - electrons[section] : GetZ();
    return unbound > 0 ? unbound : GetZ();
}

void Creglage::SetChargesFromStrippers()
{
    CheckChargeCount();
    for (size_t i = 0; i < charges.size(); ++i) charges[i] = GetStripperCharge(int(i));
}

int Creglage::GetCharge(int section) const
{
    CheckChargeCount();
    return section >= 0 && section < static_cast<int>(charges.size()) ? charges[section] : GetZ();
}

void Creglage::SetCharge(int section, int charge)
{
    CheckChargeCount();
    // Stored as given, without the limits of SetAllCharges; a section outside the list is ignored.
    if (section >= 0 && section < static_cast<int>(charges.size())) charges[section] = charge;
}

bool Creglage::CheckChargeCount() const
{
    const size_t sections = static_cast<size_t>(std::max(1, Options().chargeSectionCount));
    if (charges.size() == sections) return true;
    // Constructors leave the list empty, so the first call ends here too. Only the count is
    // compared: a change of Z alone does not refill the list.
    charges.assign(sections, GetZ());
    return false;
}

bool Creglage::IsSame(const Creglage& other) const
{
    // Both lists are brought to the present number of sections first, since one of them may still
    // have an old length.
    CheckChargeCount();
    other.CheckChargeCount();
    return IsSameNucleus(other) && charges == other.charges;
}

bool Creglage::ChargesFollowStrippers() const
{
    const OptionRecord& options = Options();
    if (options.chargeStatesOn == 0 || options.plotChargeMode == 1) return true;
    return HasStripperCharges();
}

bool Creglage::HasStripperCharges() const
{
    CheckChargeCount();
    for (size_t i = 0; i < charges.size(); ++i) {
        if (charges[i] != GetStripperCharge(int(i))) return false;
    }
    return true;
}

std::string Creglage::GetName(int format, bool keepBlank, int suffix) const
{
    const int kind = format % 10;
    // Only 2 to 4 and 12 to 14 add charges; format - kind below is then 0 or 10, the plain name or
    // the one for plots.
    if (format >= 20 || kind < 2 || kind > 4) return Celement::GetName(format, keepBlank, suffix);

    CheckChargeCount();
    const std::string raise = format >= 10 ? "$" : "";
    std::string name = Celement::GetName(format - kind, keepBlank, suffix);
    if (suffix > 0) name += ' ';
    const size_t last = charges.size() - 1;
    for (size_t i = 0; i <= last; ++i) {
        if (kind == 4) name += ' ';
        // With charges 20, 19, 18 and 17, kind 2 writes "20+..17+": the dots come once, at the
        // second section, however many are left out. Two sections give "20+19+" without dots.
        if (i == 0 || i == last || kind >= 3) {
            name += raise + std::to_string(charges[i]) + '+' + raise;
        } else if (i == 1) {
            name += raise + ".." + raise;
        }
    }
    return name;
}

void Creglage::Parse(std::string_view text)
{
    NucleusText rest(text);
    int A;
    const int Z = rest.TakeNucleus(A);
    SetStrictFlag(true);
    if (Z == 0) {
        // Without a known element the text becomes hydrogen of the given mass number: "5" gives Z
        // = 1, N = 4, and an empty text gives Z = 1, N = 0.
        SetBareZN(1, std::max(A, 1) - 1);
        return;
    }
    // A missing or too small mass number gives N = Z, so "Ca" is read as 40Ca.
    SetBareZN(Z, A < Z ? Z : A - Z);
    // All charges are Z by now, so sections that the text does not reach keep Z: "48Ca 20+ 19+"
    // with three sections gives 20, 19, 20. A number outside 1 to Z ends the reading in the same
    // way.
    for (int& charge : charges) {
        if (!rest.SkipBelow('0')) return;
        const int given = rest.TakeNumber();
        if (given <= 0 || given > Z) return;
        charge = given;
    }
}
