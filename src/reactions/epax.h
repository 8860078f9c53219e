#pragma once

#include <vector>

class Celement;
class Compound;
class User;

// Production cross sections (mb).

// Versions of the empirical parametrisation of fragmentation cross sections, with the codes of the option
// "EPAX Cross Section"; 0 is the abrasion-ablation model.
enum CrossSectionMethod { AbrasionAblation = 0, EPAX_100 = 1, EPAX_215 = 2, EPAX_215_user = 3, EPAX_31a = 4 };

// Fragments of one projectile on one target nucleus by one version. What depends on the mass alone is worked out once,
// so that a whole chart costs little more than an exponential per nucleus.
class EpaxTable {
public:
    EpaxTable(CrossSectionMethod method, int projectileZ, int projectileA, double targetA);
    double Get(int z, int a) const;    // 0 for nuclei that cannot be fragments

private:
    struct Mass {
        double yield, slope, centre, neutronPower, protonPower, tailStart, tailValue, tailSlope, betaStable;
    };
    std::vector<Mass> masses;
    double neutronExcess;
    bool extremeNeutronRich;
};

// Charge at which a fragment mass is made most often, after Suemmerer et al., Phys. Rev. C 42 (1990) 2546.
double EPAX1ChargeDispersion(int projectileA, int projectileZ, int fragmentA);

// Answers the cross section of any nucleus for the reaction mechanism and method of the options.
class EPAX {
public:
    explicit EPAX(User* owner = nullptr);    // with an owner long model runs show a gauge and may ask for their range
    ~EPAX();

    // On the target material with the beam. Method -1 is that of the options. byMechanism false: fragmentation
    // whatever the options say. NoValue when the mechanism has no cross sections of its own.
    double CrossSection(int z, int a, int method = -1, bool byMechanism = true);
    double CrossSectionOfNucleus(const Celement& nucleus, int method = -1, bool byMechanism = true);

    // Fragmentation of another nucleus in another material, as behind a production target down the line.
    double CrossSectionForProjectile(const Celement& fragment, const Celement& projectile, const Compound& material);

private:
    struct Cache;
    Cache* cache;
    User* owner;
};

// The calculator that the program shares.
EPAX& CrossSections();
