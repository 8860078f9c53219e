#pragma once

#include "montecarlo/files/inputrays.h"
#include "montecarlo/line/raytarget.h"
#include "montecarlo/line/rayvalues.h"
#include "platform/options.h"
#include "transport/calculatednucleus.h"
#include "transport/productiontarget.h"

#include <map>

// The Monte Carlo transmission of one nucleus: single rays from the target to the last block that the two axes of a
// plot, the gates and the ray file ask about.
//
//     MC_TransPlot record(nucleus, Mechanism::Fragmentation, {RayQuantity::X, block, block, block}, ...);
//     record.Prepare();
//     if (record.TransportRay(x, y) > 0) ...
//
// It keeps the gates and options that it found, and counts passages and losses in the blocks. So it must not be used
// once the line has changed.
class MC_TransPlot {
public:
    // With input rays the ions are those of the program's input-rays file, whatever the nucleus.
    MC_TransPlot(const Ccalc& nucleus, int mechanism, const TransPlot_component& x, const TransPlot_component& y,
                 const s_RayFileData* rayFile = nullptr, bool inputRays = false);

    enum Preparation { Product = 1, PrimaryBeam = 2, InputFile = 100, NoInputFile = -100 };
    // Ions of a source, and secondary products that were not calculated, stay unprepared without an error.
    int Prepare();
    bool IsPrepared() const { return prepared; }
    void Rewind() { inputFile.Rewind(); }
    int GetInputRayCount() const { return int(inputFile.GetRays().size()); }

    // RayCode::Arrived with the values of the two axes, or another RayCode.
    int TransportRay(double& x, double& y);

    const Ccalc& GetNucleus() const { return nucleus; }
    double GetProduction() const { return production_pps; }    // known after Prepare; 1 for input rays
    const BLOCK* GetLastBlock() const { return blocks[lastStep]; }
    bool EndsInside() const { return roles[lastStep].mayStop; }    // the last block; else behind it
    const std::array<o_gate, GateCount>& GetGates() const { return gates; }
    const std::vector<BLOCK*>& GetBlocks() const { return blocks; }    // of the steps, the stripper first

    // ---- the last ray. It is known behind the steps from the first to the last one reached.
    int GetFirstStep() const { return firstStep; }
    int GetLastReached() const { return reached; }    // below the first: none, or a gate rejected it
    bool HasPassed(int step) const { return step >= firstStep && step <= passed; }
    const Ray& GetRay(int step) const { return rays[step]; }
    const RayStep& GetStep(int step) const { return line->steps[step]; }
    double GetValue(int quantity, int step) const;

    // Energy that it left along the block of a deposition axis, with the quantity of the other axis there.
    struct Deposit {
        double from_mm, to_mm, energy_MeV, other;
    };
    const std::vector<Deposit>& ScanEnergyDeposition();

private:
    struct Line {
        RayIon ion;
        std::vector<RayStep> steps = {};
    };
    enum { AxisX, AxisY, FirstGate, ProbeCount = FirstGate + GateCount };

    void FindLastStep(const s_RayFileData* rayFile);
    void FindProduction();
    void AddLine(RayIon ion);
    int PrepareInputRays();
    void PrepareSecondary(int stage);

    int StartAtTarget(Ray& ray);
    int StartAtSecondaryTarget(Ray& ray);
    int StartFromFile(Ray& ray);
    int Walk(Ray& ray);
    int ApplyGates(int step);
    double Measure(int probe);
    double GetPlotValue(int axis);

    Ccalc nucleus;
    int mechanism;
    bool inputRays;
    std::array<o_gate, GateCount> gates;
    std::vector<BLOCK*> blocks;
    std::vector<RayStep::Role> roles;
    std::vector<unsigned> gatesAt;    // a bit for each gate that is tested behind the step
    int firstStep = 0, lastStep = 0;
    int depositionAxis = -1;

    std::array<RayProbe, ProbeCount> probes;
    std::array<int, ProbeCount> sharedWith;    // the first probe that measures the same
    double blur[2];                            // spreads whole numbers on the two axes
    bool signedRadius, rewinds, usesSpreads;
    double bunchWidth_ns;
    LossCounters* gateCounters;
    RayRandom& random = RayStream();

    bool prepared = false;
    double production_pps = 0;
    std::optional<RayTarget> target;
    std::optional<D2matrix_MC> secondary;
    RayCharges secondaryCharges;
    int secondaryCharge = 0;
    InputRays inputFile;
    std::map<int, Line> lines;    // by ion

    // of the last ray
    Line* line = nullptr;
    std::vector<Ray> rays;
    int reached = -1, passed = -1;
    std::array<double, ProbeCount> measured;
    unsigned isMeasured = 0;
    std::vector<Deposit> deposits;
};
