#pragma once

#include "nucdata/tables/nuclideaxes.h"

#include <string>
#include <vector>

// How a plot over many nuclei is laid out: which chains of the chart of nuclides, against what. The dialogs of
// plots/choice fill these records; a fit or a test fills them itself.

struct PlotTypeChoice {
    int kind = Axis::Z;             // what is constant along a chain, or one of the sums from Axis::MeanN on
    int axis = Axis::A;             // the variable along the chain; the vertical axis of a map
    bool twoDimensional = false;    // a map in place of curves
    bool axisHidden = false;        // given: the dialog does not ask for the axis
};

struct PlotTypeRange {
    int first = 0, last = 0;        // values of the constant of the chains, both included
    int parity = 0;                 // 0 all of them, 1 odd, 2 even
    int method = 0;                 // line of the list: cross-section method, result column or characteristic
    bool noAllMethods = false;      // given: no line "All methods", and no map

    // What the list of cross-section methods held: so many models, then these two lines; -1 where there was none.
    int modelCount = 1, userFileLine = -1, allMethodsLine = -1;

    bool IsSingleChain() const { return first >= last; }
    bool WantsAllMethods() const { return method == allMethodsLine; }
    AxisRange GetAxisRange() const { return {first, last, 0, parity}; }
};

// ---------------------------------------------------------------- fusion

enum class FusionEnergyAxis { BeamPerNucleon = 0, Beam, CentreOfMass, Excitation, Recoil };

struct FusionPlotChoice {
    bool energyDependence = false;      // excitation function; otherwise chains at the energy of the set-up
    bool residue = false;               // that of one residue as well; only with energyDependence
    bool oneBarn = false;               // for the residue, fusion counts as 1 barn at all energies
    bool showFissionChannels = true;
    bool writeFile = false;             // Paths().excitationFunctionFile
    FusionEnergyAxis energyAxis = FusionEnergyAxis::CentreOfMass;
    double low = 0, high = 0;           // of that energy: MeV/u for the first axis, otherwise MeV
};

// ---------------------------------------------------------------- fission

enum class FissionPlotMode { CrossSections, TKE };
enum class FissionItem { TKE = 0, TXE, dA_in, dN_in, dZ_in, dA_out, dN_out, dZ_out };
inline constexpr const char* FissionItemNames[8] = {"TKE",   "TXE",    "dA_in",  "dN_in",
                                                    "dZ_in", "dA_out", "dN_out", "dZ_out"};

struct FissionPlotChoice {
    bool initial = false;               // cross sections before the fragments emit light particles
    FissionItem item = FissionItem::TKE;
    bool bothFragments = false;         // the item summed over the two

    static constexpr int AllRegions = 3;
    int region = AllRegions;            // abrasion-fission: 0 low, 1 middle, 2 high excitation

    bool manual = false;                // Coulomb fission at the next two values, not by electromagnetic excitation
    double excitation_MeV = 0;
    double differential_mbMeV = 0;

    // Of the nucleus that fissions, as the dialogs of Coulomb fission and fusion-fission calculate them.
    double crossSection_mb = 0, meanExcitation_MeV = 0, barrier_MeV = 0;
};

// ---------------------------------------------------------------- systematics

struct OddEvenChoice {
    bool applies = true;                // given: false for the plots of binding-energy differences
    bool neutron = false, proton = false;
};

inline constexpr const char* ConvolutionCharacteristicNames[10] = {"v/v0: mean", "v/v0: peak", "FWHM*g",    "sigma*g",
                                                                   "sigma",      "PsigmaL*g",  "PsigmaR*g", "Asymmetry",
                                                                   "SepEnergy",  "tau"};

// ---------------------------------------------------------------- nuclear data

enum class DataKind { Masses = 0, FissionBarriers, HalfLives, AlphaHalfLives, FissionHalfLives };

struct DataSetChoice {
    bool difference = false;            // first set minus second; for half-lives: the second list in place of the first
    int firstSet = 0, secondSet = 0;    // lines of ListDataSets; the one behind the last is "All methods"
    bool extrapolateOffered = true;     // given
    bool extrapolate = false;           // masses: estimates where tables end; half-lives: unbound nuclei too
    int decayFilter = 0;                // 0 all nuclei, otherwise the isotope code + 1
    bool externalColours = false;       // a map shows ChosenIsotopes() with Paths().decayModeListFile
};

std::vector<std::string> ListDataSets(DataKind kind, bool secondList = false);
