#pragma once

#include <array>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "nucdata/distrfour.h"
#include "nucdata/reglage.h"

class BLOCK_Compound_CS;
class Ccalc;

// Materials down the line in which fragments make new nuclei. What arrives at such a material are parents, what is made
// there are products; each product keeps a link to every parent that makes it. The products are the source of the
// mechanisms 9 to 11.

// How a beam is spread at a material: distributions or, in the fast modes of the options, only their statistics.
class Trans2block {
public:
    enum Slot { XAngle, YAngle, XPosition, YPosition, Energy, SlotCount };    // mrad, mm, MeV/u
    struct Statistics {
        double mean = 0, width = 1, low = 0, high = 0;
    };

    // A full one, of a product as a whole, has distributions also in the Gaussian mode.
    explicit Trans2block(bool full = false);

    std::array<std::optional<distribution>, SlotCount> slots;
    std::array<Statistics, SlotCount> statistics;
    std::optional<distrFour> set;    // correlated with the position; only in the mode "d4"

    // Adds a distribution with the area 1 and keeps its statistics. 1, or -1 for an unknown slot.
    int StoreSlot(const distribution& shape, int slot);
};

// How the ions share out among the points of a set, wherever these lie. The intensity of a parent is that for each step of
// its momentum, and its products keep both.
std::vector<double> CountIons(const distrFour& set);

// A nucleus that reaches the material.
class P2calc : public Creglage {
public:
    P2calc() : Creglage(14, -1) {}
    P2calc(const Creglage& nucleus, int mechanism, int sectionCount)
        : Creglage(nucleus), mechanism(mechanism), sectionCount(sectionCount) {}

    int mechanism = -777;
    int sectionCount = 0;                               // charges that tell two entries apart
    double energyIn_MeVu = 0, energyInSpread_MeVu = 0;
    double energyOut_MeVu = 0, energyOutSpread_MeVu = 0;
    double arriving_pps = 0;
    double rate_pps = 0;                                // behind the material, in all charges
    double width_mm[2] = {0, 0};                        // of the spot, about the place of each momentum
    int productCount = 0;
    double energyAfterTarget_MeVu = 0, energyDeviation_MeVu = 0;
    Trans2block transfer;

    bool operator==(const P2calc& other) const;
};

// One way in which a product is made.
struct P2D {
    const P2calc* parent = nullptr;
    double rate_pps = -1;
    double energy_MeVu = 0, energyWidth_MeVu = 0;
    double crossSection_mb = 0;
    Trans2block transfer;
};

// Two quantities of a product against each other: a position (mm) and the energy (MeV/u).
struct D2matrix {
    D2matrix(int n, double xLow, double xHigh, double yLow, double yHigh);

    int n;                           // intervals of both axes
    std::vector<double> cells;       // (i, j) at i + j (n + 1)
    distribution xAxis, yAxis;

    double& operator()(int i, int j) { return cells[i + j * (n + 1)]; }
    void NormalizeTo(double total);
};

// A product by its energy, over all ways in which it is made.
struct ProductByEnergy {
    distribution energies;            // MeV/u
    std::vector<double> place_mm;     // for each of them the mean position in the plane of the argument
    distribution aside;               // how far ions stand from that place, mm
    distribution places;              // of all energies, mm
};

// All that is known of a product.
class D2calc : public Celement {
public:
    D2calc() : D2calc(Celement(14, -1)) {}
    explicit D2calc(const Celement& nucleus) : Celement(nucleus), transfer(true) {}

    std::vector<P2D> links;
    double width_mm[2] = {0, 0};
    double energy_MeVu = 0, energyWidth_MeVu = 0;
    double crossSection_mb = 0;      // mean, weighted with the rates
    double rate_pps = 0;
    Trans2block transfer;
    std::shared_ptr<const D2matrix> matrix;    // made on request

    int GetCount() const { return static_cast<int>(links.size()); }
    const P2D* GetStrongestLink() const;       // null without links
    void AddLink(P2D link);
    void DropLinks(const P2calc& parent);
    double SumRate();
    double ComputeTotal(bool withMatrix);      // everything above from the links; returns the rate
    ProductByEnergy SumByEnergy(int points) const;    // where the links have sets
    void UpdateTotal() { if (totalled != changes) ComputeTotal(false); }    // after new links

    // A rate that was calculated from these links holds until one of them comes or goes.
    bool HasRate() const { return rated == changes; }
    void KeepRate() { rated = changes; }

private:
    int changes = 0, totalled = 0, rated = 0;  // of the links: all, those in the present totals and in the rate
    distribution& SumSlot(int slot);
    void MergeSets(bool withMatrix);
};

// Draws starting points for single rays of a product.
class D2matrix_MC {
public:
    explicit D2matrix_MC(const D2calc& product);
    struct Ray {
        double x_mm, y_mm, xAngle_mrad, yAngle_mrad, energy_MeVu;
    };
    Ray Sample() const;

private:
    std::shared_ptr<const D2matrix> matrix;
    std::vector<double> cumulative;            // over the cells
    std::array<std::vector<double>, 4> sums;   // over the points of the four distributions
    std::array<distribution, 4> shapes;        // angles and positions
    bool positionIsY;
    double width_mm[2];
};

// Lists whose entries keep their address.
struct P2calcArray : std::deque<P2calc> {
    P2calc& Add(const P2calc& parent) { return emplace_back(parent); }
    P2calc* Find(const P2calc& parent);
};
struct D2calcArray : std::deque<D2calc> {
    D2calc& Add(const D2calc& product) { return emplace_back(product); }
};
struct ProductionTarget {
    P2calcArray parents;
    D2calcArray products;
    void Clear() { products.clear(), parents.clear(); }
};

D2calc* FindD2calcForNucleus(D2calcArray& list, const Celement& nucleus);
double SumP2calcRates(const P2calcArray& list, bool all);    // else only of parents with products
double SumD2calcList(D2calcArray& list);
int CountD2calcList(const D2calcArray& list);                // links
int CountLinksOfParent(const D2calcArray& list, const Creglage& parent, bool withChargeStates, int mechanism = -1);
// The first parent that is this nucleus and came from the mechanism (any when negative).
const P2calc* FindD2calcEntry(const D2calcArray& list, const Celement& parent, int mechanism = -1);

// Makes the products of a parent in the material and adds them to the list. Returns how many.
int TransmitCompoundBlock(D2calcArray& list, const P2calc& parent, BLOCK_Compound_CS& block);
// The daughters calculated: everything up to the projectile.
void ResetSecondaryProductRange();
