#pragma once

#include <string>
#include <string_view>

class Compound;

// Limits of the chart of nuclides that all tables cover.
constexpr int MaxZ = 200;
constexpr int MaxN = 500;

// Element data, indexed by Z = 0 (the neutron) to 200. Up to Z = 100 the weights and densities are evaluated ones.
extern const double ElementWeights[MaxZ + 1];           // u
extern const double ElementDensitySolid[MaxZ + 1];      // g/cm3, of the liquid for elements that are gases
extern const double ElementDensityGas[MaxZ + 1];        // g/cm3, at 20 C and 1 atm
std::string_view ElementSymbol(int Z);                  // two characters, "H " for hydrogen; any Z
std::string_view ElementName(int Z);                    // "Hydrogen"; the symbol from Z = 119 on

// A nucleus or ion as a value: what every calculation passes around. Z = 0 and N = 0 is a photon.
class Celement {
public:
    // Zero decides what a Z below 1 means: with the strict flag hydrogen, without it a neutron or photon.
    // A charge of 0 or less is the bare ion; a negative N takes the standard isotope (0 without the strict flag).
    Celement() : Celement(1, 0) {}
    Celement(int Z, int N, int Q = -1, bool strict = true) : strict(strict) { Set(Z, N, Q); }
    explicit Celement(const Compound& material) { SetFromMaterial(material); }

    void Set(int Z, int N, int Q = -1);
    void SetFromCode(int code) { Set(code / 1000, code % 1000); }    // Z x 1000 + N
    void SetFromMaterial(const Compound& material);                  // its main ingredient
    void Assign(const Celement& other) { *this = other; }

    // Reads "238U", "U", "12C6+", "u 35": a number after the symbol is the charge. An unknown symbol gives Z = 1.
    void Parse(std::string_view text);

    int GetZ() const { return z; }
    int GetN() const { return n; }
    int GetA() const { return z + n; }
    int GetQ() const { return q; }
    double GetZReal() const { return z; }
    double GetNDouble() const { return n; }
    double GetADouble() const { return z + n; }
    double GetQReal() const { return q; }
    int GetCode() const { return z * 1000 + n; }
    void SetQ(double charge) { q = static_cast<int>(charge); }

    Celement& SetStrictFlag(bool on) { strict = on; return *this; }
    bool GetStrictFlag() const { return strict; }

    bool IsOddZ() const { return z % 2 != 0; }
    bool IsEvenZ() const { return z % 2 == 0; }
    bool IsOddN() const { return n % 2 != 0; }
    bool IsEvenN() const { return n % 2 == 0; }
    int GetParityClass() const { return 2 * (z % 2) + n % 2; }    // 0 even-even, 1 odd N, 2 odd Z, 3 odd-odd

    bool IsSameNucleus(const Celement& other) const { return z == other.z && n == other.n; }
    bool IsSameIon(const Celement& other) const { return IsSameNucleus(other) && q == other.q; }
    bool Is(int A, int Z) const { return z == Z && z + n == A; }
    bool IsGamma() const { return z == 0 && n == 0; }
    bool IsBeam() const;    // the same nucleus as the projectile

    // Masses (u) from the mass tables of the program; 0 for a photon.
    double GetMassExcess() const;           // MeV
    double GetAtomicMass() const;           // with all electrons
    double GetIonMass(int charge) const;    // without the electrons removed, their binding taken into account
    double GetIonMassAtOwnQ() const { return GetIonMass(q); }
    double GetNuclearMass() const { return GetIonMass(z); }

    // Standard mass of the element (u), or the one given; materials compute with it. Setting it also sets N.
    double GetElementMass() const { return elementMass; }
    void SetElementMass(double mass_u);

    // Text of the nucleus. Format 0 " 4He", 1 with the charge "238U92+", 7 the symbol alone; from 10 on the same
    // for plots, with raised parts between "$". A suffix appends the reaction: 0 to 11 its long name, 100 to 111
    // the short one, 777 "[beam]".
    virtual std::string GetName(int format = 0, bool keepBlank = false, int suffix = -1) const;
    std::string GetSymbol() const { return GetName(7); }

private:
    int z = 1;
    int n = 0;
    int q = 1;
    bool strict = true;
    double elementMass = 0;
};
