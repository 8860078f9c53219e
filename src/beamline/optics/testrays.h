#pragma once

// A fast estimate of an ion at any block: a bundle of four rays around the mean energy is carried through the line.

#include "nucdata/reglage.h"
#include "platform/novalue.h"

#include <array>
#include <functional>

class BLOCK;
class MATRIX;

// Rays at E - dE, E + dE, E - 3 dE, E + 3 dE, and what widens the beam besides its energy.
class PhysLine {
public:
    PhysLine(const Creglage& ion, double halfX_mm, double halfY_mm, double energy_MeVu, double width_MeVu);

    struct TestRay {
        std::array<double, 4> place = {};    // x, a, y, b in mm and mrad; the angles are those that the optics gives
        double energy_MeVu = 0;
    };
    TestRay rays[4];
    double energySpread_MeVu = 0;    // around the energy of every ray

    void SetIon(const Creglage& newIon, double energy_MeVu, double width_MeVu);
    const Creglage& GetIon() const { return ion; }
    Creglage& GetIon() { return ion; }
    void SetEnergies(double energy_MeVu, double width_MeVu);
    void ChangeEnergies(double energy_MeVu, double width_MeVu);    // moves and stretches them all to this width
    void Shift(int coordinate, double by);        // of all rays
    void Widen(int plane, double width_mm);       // the spread around every ray, in quadrature

    double GetMomentum(int i) const;
    double GetMeanEnergy() const { return (rays[0].energy_MeVu + rays[1].energy_MeVu) / 2; }
    double GetEnergyWidth() const;
    double GetLowEnergy() const;
    double GetHighEnergy() const { return GetMeanEnergy() + GetEnergyWidth(); }
    double GetMean(int plane) const;
    double GetWidth(int plane) const;
    double GetSpread(int plane) const;    // its part that the rays do not show, mm

    // Through a block, by the deviation of a momentum (%) in it.
    void Transport(const MATRIX& own, const std::function<double(double)>& deviation);
    void ApplySlits(const BLOCK& block);

    double& Position(int i, int plane) { return rays[i].place[2 * plane]; }
    double Position(int i, int plane) const { return rays[i].place[2 * plane]; }

private:
    void TransportSpread(const MATRIX& own, const std::function<double(double)>& deviation);

    Creglage ion;
    double spread[4][4] = {};    // covariances of x, a, y, b around every ray
};

// A question to the line. The caller fills the first part; the answers are NoValue where they were not computed.
struct TestRayRequest {
    const Creglage* ion = nullptr;
    int mode = 0;                // 9, 10, 11: produced by a reaction in the 1st, 2nd or 3rd charge-changing block
    double energy_MeVu = -1;     // behind the target; negative: from the calculation
    double width_MeVu = -1;
    int bunch = 0;               // RF periods added to reduced times
    BLOCK* dE = nullptr;         // detectors, null for none
    BLOCK* dE2 = nullptr;
    BLOCK* TKE = nullptr;
    BLOCK* x = nullptr;
    BLOCK* x2 = nullptr;
    BLOCK* y = nullptr;
    BLOCK* tofStart = nullptr;
    BLOCK* tofStop = nullptr;
    BLOCK* energyBlock = nullptr;    // where the ion itself is asked for

    struct Value {
        double mean = NoValue, width = NoValue;    // width: one standard deviation
    };
    Value totalEnergy_MeV;           // at TKE, as the next one
    Value range;                     // in the material, in the unit that it is shown in
    Value loss_MeV, loss2_MeV;       // at dE, dE2
    double lossWidthEvenLayer_MeV = NoValue;    // without the different paths of the rays
    Value tof_ns;                    // at tofStop, reduced by the RF where that is measured; as all until A/Q
    double rawTof_ns = NoValue, timeResolution_ns = NoValue, tofSpread_ns = NoValue;
    double beta = NoValue, betaSpread = NoValue, betaResolution = NoValue;
    double massToCharge = NoValue, massMinus2Q = NoValue, massMinus3Q = NoValue, massToChargeWidth = NoValue;
    Value positionX_mm, positionX2_mm, positionY_mm;
    Value energyThere_MeVu;          // at energyBlock, as all that follows
    double brho_Tm = NoValue, betaThere = NoValue;
    double energyStraggling_MeVu = NoValue, angularStraggling_mrad = NoValue;    // of all materials passed
    double survival = NoValue;       // of nuclear reactions
    double lastEnergyStraggling_MeVu = NoValue, lastAngularStraggling_mrad = NoValue, lastSurvival = NoValue;

    void ClearTableRange();          // the blocks
};

void TraceTestRays(TestRayRequest& request);

// How a nucleus arrives at a block with a radio-frequency field: at its entrance, before the field acts. The times count
// from the target, whatever the plots measure them against. Slow (E - dE), mean and fast (E + dE) ions; all 0 when the
// nucleus does not get there.
struct RFArrival {
    double energy_MeVu[3] = {};
    double time_ns[3] = {};
    bool Arrives() const { return energy_MeVu[1] > 0; }
};
// Of the request only the ion and its start count.
RFArrival CalcRFArrival(const BLOCK& block, TestRayRequest request);
inline RFArrival CalcRFArrival(const BLOCK& block, const Creglage& ion)
{
    TestRayRequest request;
    request.ion = &ion;
    return CalcRFArrival(block, request);
}
