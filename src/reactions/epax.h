#pragma once

#include <memory>
#include <vector>

class Celement;
class Compound;
class User;

// Production cross sections (mb).

// Codes of the option "EPAX Cross Section": the abrasion-ablation model and the versions of the empirical
// parametrisation of fragmentation.
enum CrossSectionMethod { AbrasionAblationMethod = 0, EPAX_100 = 1, EPAX_215 = 2, EPAX_215_user = 3, EPAX_31a = 4 };

// What the user may change in version 2.15; these are the published values.
struct EpaxCoefficients {
    double norm = 1, neutronPower = 1.65, protonPower[3] = {1.788, 0.004721, -1.303e-5};
    bool operator==(const EpaxCoefficients&) const = default;
};

// Fragments of one projectile on one target nucleus by one version. All that depends on the mass alone is worked out
// once, so that a whole chart costs little more than an exponential per nucleus. It holds for projectiles from about argon
// to bismuth above 100 MeV/u, and knows neither pick-up nor the fission of heavy fragments.
class EpaxTable {
public:
    EpaxTable(int method, int projectileZ, int projectileA, double targetA, const EpaxCoefficients& coefficients = {});
    double Get(int z, int a) const;    // 0 for nuclei that are no fragments

private:
    struct Mass {
        double height, slope, centre, neutronPower, protonPower;
        double tailStart, tailHeight, tailSlope;    // the proton-rich side ends in an exponential
        double stableZ;
    };
    std::vector<Mass> masses;
    int projectileZ, projectileN;
    double chargeExcess;      // projectile charge above the valley of stability
    bool version3;
};

// Charge at which a fragment mass is made most often, after Suemmerer et al., Phys. Rev. C 42 (1990) 2546.
double EPAX1ChargeDispersion(int projectileA, int projectileZ, int fragmentA);

// Answers the cross section of any nucleus for the reaction mechanism and method of the options.
class EPAX {
public:
    explicit EPAX(User* owner = nullptr);    // with an owner long model runs show a gauge and may ask for their range
    ~EPAX();

    // For the beam on the target. Method -1 is that of the options. byMechanism false: fragmentation whatever the options
    // say; ISOL gives 1.
    double CrossSection(int z, int a, int method = -1, bool byMechanism = true);
    double CrossSectionOfNucleus(const Celement& nucleus, int method = -1, bool byMechanism = true);

    // Fragmentation of another nucleus in another material, as in a production target down the line.
    double CrossSectionForProjectile(const Celement& fragment, const Celement& projectile, const Compound& material);

private:
    double Fragmentation(int method, const Celement& projectile, const Compound& material, int z, int a);

    struct Cache;
    std::unique_ptr<Cache> cache;
    User* owner;
};

// The calculator that the program shares, and the user for whom it asks.
EPAX& CrossSections();
void SetCrossSectionOwner(User* owner);
