#pragma once

// The beam line: an ordered list of blocks, in beam order. The first two are always the production target and the
// "Stripper after Target"; the spectrometer follows. Blocks() owns them all.
//
//     BLOCK* b = CreateBlock(BlockKind::Dipole);                  // at the end of the line, with its defaults
//     for (BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled()) ...
//     DeleteBlock(b);
//
// Disabled blocks keep their place and number; calculations pass them over.

#include "beamline/losscounters.h"
#include "beamline/slitlimits.h"
#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <array>
#include <initializer_list>
#include <memory>
#include <string>
#include <utility>

class BLOCK;
class BLOCK_Cible;
class BLOCK_Optic;
class BLOCK_Stripper;
class Creglage;
class Compound;
class MATRIX;

enum class BlockKind {
    Target = 0, Stripper, Wedge, Material, FaradayCup, Dipole, Wien, Drift, Rotate, Shift, ElecDip, GasFS, CompDip,
    RFsepar, RFbuncher, Solenoid, Delay, Fit
};
constexpr int BlockKindCount = 18;
constexpr int MostBlocksPerKind = 999;    // of what files bring

enum class BlockCategory {
    Base = 0,
    Material = 1,    // a layer of matter
    Passive = 2,     // optics without a setting of its own
    Tuned = 3        // optics set for one rigidity or velocity; opens a charge-state section
};

struct BlockKindRecord {
    char letter;    // begins the sections of a document and the short label
    const char* longName;
    const char* shortName;
    BlockCategory category;
    int resultColumns;
};
extern const BlockKindRecord BlockKinds[BlockKindCount];
extern const char* const BlockKindNames[BlockKindCount];    // the short names
extern const char* const DriftModeNames[4];

// Left half-maximum point, mean and right half-maximum point of a distribution.
struct DistributionStats {
    double left = 0, mean = 0, right = 0;
};

// A pair that plots and the transmission keep with a block.
struct DoubleRange {
    double low = 0, high = 0;
    void Clear() { *this = {}; }
};

// One plane of a block: what cuts the beam there and how the present ion is spread.
struct BLOCK_Component {
    double spaceFactor = 1;      // transmission of slits and aperture
    double angularFactor = 1;    // and of the angular acceptance
    double angularAcceptance_mrad = 1000;    // half width
    bool useAngularAcceptance = false;
    double positionWidth_mm = 0, angleWidth_mrad = 0;    // of the present ion, one sigma
    DoubleRange range;           // position spread caused by the momentum spread
    SlitLimits slits;

    distribution positionIn{-20, 20, -1, "mm", "ou_S"};     // before the cuts
    distribution positionOut{-20, 20, -1, "mm", "oc_S"};    // behind them
    distribution angle{-1000, 1000, -1, "mrad", "o_A"};
    DistributionStats positionInStats, positionOutStats, angleInStats, angleOutStats;

    void ResetDistributions();    // empty ones over the slits and the acceptance
};

// First and last values of the present fragment across the line, and the slopes between them.
struct MomentumCorrelation {
    double firstX = 0, lastX = 0, firstY = 0, lastY = 0, firstP = 0, lastP = 0;
    double dXdP = 0, dYdP = 0;    // mm per MeV/c, NoValue when the momentum does not vary
};

// What another part of the program keeps with a block. It is destroyed with the block.
struct BlockData {
    virtual ~BlockData() = default;
    virtual void Resize() {}    // the number of points of distributions has changed
};
enum class BlockUser { Transport, MonteCarlo, Plots, Scheme, Count };

// Where a block stands and what hangs on it. A copy of the block has none of it, and an assignment leaves it alone.
struct BlockPlace {
    BlockPlace() { static unsigned made = 0; identity = ++made; }
    BlockPlace(const BlockPlace&) : BlockPlace() {}
    BlockPlace& operator=(const BlockPlace&) { return *this; }

    unsigned identity;
    int number = 0;
    BLOCK* previous = nullptr;
    BLOCK* next = nullptr;
    std::array<std::unique_ptr<BlockData>, int(BlockUser::Count)> data;
};

class BLOCK : private BlockPlace {
public:
    // ---- what it is
    BlockKind GetKind() const { return kind; }
    char GetKindLetter() const { return BlockKinds[int(kind)].letter; }
    const char* GetKindName() const { return BlockKinds[int(kind)].shortName; }
    const char* GetKindLongName() const { return BlockKinds[int(kind)].longName; }
    int GetKindNumber() const { return number; }           // 1 for the first of its kind
    int GetKindNumber(const BLOCK* from) const;            // counted from that block on; null: the number itself
    std::string GetShortLabel() const;                     // "D2"
    unsigned GetIdentity() const { return identity; }      // no other block of the program ever has it
    const std::string& GetName() const { return name; }    // given by the user, or "Dipole 2"
    bool IsNameGiven() const { return nameGiven; }
    void SetName(const std::string& text, bool givenByUser = true);    // up to a line end; "" brings back "Dipole 2"
    bool IsEnabled() const { return enabled; }
    void SetEnabled(bool on);

    bool IsOptical() const { return category == BlockCategory::Passive || category == BlockCategory::Tuned; }
    bool IsTuned() const { return category == BlockCategory::Tuned; }
    bool IsMaterialBlock() const { return category == BlockCategory::Material; }
    bool IsFaradayCup() const { return kind == BlockKind::FaradayCup; }
    bool IsGasFilledSeparator() const { return kind == BlockKind::GasFS; }
    bool IsEmptyDrift() const;           // no length: a place for slits
    bool ChangesChargeState() const;     // a layer of matter in use, in which ions react and change their charge

    // ---- its place in the line; null at the ends
    BLOCK* GetNext() const { return next; }
    BLOCK* GetPrev() const { return previous; }
    BLOCK* GetNextEnabled() const;
    BLOCK* GetPrevEnabled() const;
    BLOCK* GetNextNonFit() const;    // passes over fitting constraints
    BLOCK* GetPrevNonFit() const;
    BLOCK* GetNextActive() const;    // enabled and no fitting constraint
    BLOCK* GetPrevActive() const;
    bool IsBefore(const BLOCK* other) const;    // or at it
    bool IsBehindFaradayCup() const;

    // ---- geometry
    double GetLength(bool evenIfDisabled = false) const;    // m; 0 for material blocks
    virtual void SetLength(double length_m, bool noMatrixUpdate = false);
    double GetUpstreamLength() const;    // position of the entrance along the line, m
    double GetExitPosition() const;
    double GetCumulativeRotation() const { return cumulativeRotation_deg; }    // of the beam, up to this block
    void SetCumulativeRotation(double angle_deg) { cumulativeRotation_deg = angle_deg; }

    // ---- transmission of the last nucleus. With a row, the factors go into the columns of the block, but for that of the
    // flight, which only their product knows.
    double survivalInFlight = 1;           // of decay on the way through an optical block
    virtual double GetTransmission(double* row = nullptr) const;
    virtual void ResetTransmission();      // all factors 1
    virtual void ResetDistributions();     // after a change of slits, acceptances or of the number of points
    void ClearDistributionStats();
    void StoreDistributions(const Creglage& ion);    // statistics of the present distributions
    void StoreCorrelationSlopes();                   // correlation, from the present fragment

    // ---- an ion at the block. Momenta in MeV/c, energies in MeV/u.
    // Its momentum at the entrance, by the setting of the nearest tuned block before the block (with searchDownstream
    // also behind it) and the materials between. Without one the ion leaves the target and the stripper with the
    // energy given, or, when that is negative, with the one of the setting fragment.
    virtual double CalcEnergyAt(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const;
    virtual double CalcEnergyAt2(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const;
    double CalcEnergyAfter(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const;
    double CalcEnergyAfterConverted(const Creglage& ion, double energy_MeVu = -1, bool searchDownstream = false) const;
    // The same as the momentum above, but never by the setting of the block itself.
    double CalcMomentumFromUpstream(const Creglage& ion, double energy_MeVu = -1) const;
    double GetBeamValueAt(int coordinate) const;       // half-width of the primary beam: behind optics, at a layer
    double GetUpstreamDispersion(int plane) const;     // (x|d) or (y|d) of the line before the block, mm/%

    // ---- path of the reference ray inside the block, s in m from the entrance; NoValue outside or when unknown
    double GetTrajectoryPosition(double s_m, int plane) const;    // mm
    double GetTrajectoryAngle(double s_m, int plane) const;       // mrad
    int GetTrajectoryState() const;    // 1 computed now, 2 known; negative: there is none
    void ClearTrajectory() const;

    // ---- slits and distributions. They are those of the last nucleus only as far as it came: ask before drawing them.
    enum class Reach {
        None,       // all of them are left over from an earlier nucleus
        Arrived,    // and ended here; at a layer or a Faraday cup the incoming positions and momenta are its own
        Passed
    } lastWalk = Reach::None;
    bool WasReached() const { return lastWalk != Reach::None; }
    bool WasPassed() const { return lastWalk == Reach::Passed; }
    BLOCK_Component planes[2];    // X, Y
    int slitShape = 0;            // 0 rectangle, 1 ellipse
    int apertureShape = 1;
    distribution momentumIn{0, 10000, -1, "MeV/c", "i_P"};
    distribution momentumOut{0, 10000, -1, "MeV/c", "o_P"};
    DoubleRange momentumWidth;                // below and above the peak, MeV/c
    DistributionStats energyInStats, momentumInStats, energyOutStats, momentumOutStats;
    MomentumCorrelation correlation;

    // ---- Monte Carlo
    LossCounters losses;
    struct ReferenceRay {
        double position_mm[2] = {NoValue, NoValue};
        double angle_mrad[2] = {NoValue, NoValue};
    } referenceRay;    // at the exit

    // ---- its columns in a row of results, -1 before the table of columns is built
    int firstColumn = -1;
    int columnCount = -1;

    // The data of another part of the program, made on first use.
    template <class Data>
    Data& GetData(BlockUser user)
    {
        std::unique_ptr<BlockData>& slot = data[int(user)];
        if (!slot) slot = std::make_unique<Data>();
        return static_cast<Data&>(*slot);
    }
    BlockData* FindData(BlockUser user) const { return data[int(user)].get(); }    // null: not made yet
    // Puts other data in their place, and returns them.
    std::unique_ptr<BlockData> ExchangeData(BlockUser user, std::unique_ptr<BlockData> other)
    {
        return std::exchange(data[int(user)], std::move(other));
    }

protected:
    BLOCK(BlockKind kind, BlockCategory category);
    BLOCK(const BLOCK&) = default;    // only whole blocks of one kind are copied (blocksnapshot.h)
    BLOCK& operator=(const BLOCK&) = default;
    virtual ~BLOCK();

    // The momentum of an ion at this block by the setting of the reference.
    double CarryMomentum(const Creglage& ion, const BLOCK* reference, double energy_MeVu, bool searchDownstream) const;

    virtual double OwnLength() const { return length_m; }    // of an optical block, enabled or not

    // The transmission times further factors; with a row, they go into the columns of the block from the given one on.
    double MultiplyFactors(double transmission, std::initializer_list<double> factors, int column, double* row) const;

    // The values of new blocks: whether slits cut the beam and are drawn.
    void SetSlitsInUse(bool x, bool y);

    BlockCategory category;
    double length_m = 0;

private:
    friend class BlockList;
    BlockKind kind;
    bool enabled = true;
    bool nameGiven = false;
    std::string name;
    double cumulativeRotation_deg = 0;
    // Cubic polynomials of the path in both planes: position (mm) against s (mm).
    mutable double trajectory[2][4] = {{NoValue}, {NoValue}};
};

// Owns the blocks. Moving it puts a whole line aside: BlockList old = std::exchange(Blocks(), BlockList());
class BlockList {
public:
    BlockList();    // target and stripper alone, both of beryllium
    BlockList(BlockList&& other) noexcept;
    BlockList& operator=(BlockList&& other) noexcept;
    ~BlockList();

    BLOCK* First() const { return first; }
    BLOCK* Last() const { return last; }
    BLOCK_Cible& Target() const { return *target; }
    BLOCK_Stripper& Stripper() const { return *stripper; }

    BLOCK* Create(BlockKind kind, const std::string& name, BLOCK* insertAfter);    // null: at the end
    void Delete(BLOCK* block);
    void DeleteSpectrometer();    // all behind the stripper
    void Swap(BLOCK* a, BLOCK* b);
    int RenumberKind(BlockKind kind);    // numbers 1, 2, ... and the names that follow them; returns how many

private:
    BLOCK* first = nullptr;
    BLOCK* last = nullptr;
    BLOCK_Cible* target = nullptr;
    BLOCK_Stripper* stripper = nullptr;

    void LinkBehind(BLOCK* block, BLOCK* before);    // null: at the start
    void Unlink(BLOCK* block);
};

BlockList& Blocks();    // of the program

// A new block with the defaults of its kind behind the given one (null: at the end of the line).
BLOCK* CreateBlock(BlockKind kind, const std::string& name = {}, BLOCK* insertAfter = nullptr);
void DeleteBlock(BLOCK* block);
void SwapBlocks(BLOCK* a, BLOCK* b);

// ---- finding blocks. Walks pass over disabled blocks. With stopAtCup they end at the first Faraday cup.
BLOCK* FindBlockOfKind(BlockKind kind, int n);    // n from 1, enabled or not
BLOCK* FindEnabledBlockOfKind(BlockKind kind, int n);
BLOCK* FindBlockOfKindFrom(const BLOCK* block, BlockKind kind, bool stopAtCup = false);    // the block itself or a later one
BLOCK* FindBlockByLabel(const std::string& label);    // "D2"; null when there is none
BLOCK* FindBlock(unsigned identity);    // null when it is no longer in the line
int CountBlocks();
int CountEnabledBlocks();
BLOCK* EarlierOfTwoBlocks(const BLOCK* a, const BLOCK* b);
BLOCK* LaterOfTwoBlocks(const BLOCK* a, const BLOCK* b);    // the other one when one is null
bool IsInBlockList(const void* block, bool stopAtCup = false);
bool HasSolenoid(bool stopAtCup = false);

// The block itself or the nearest one before or behind it; null also for null.
BLOCK_Optic* FindTunedUpstream(const BLOCK* block);
BLOCK_Optic* FindOpticalUpstream(const BLOCK* block);
BLOCK_Optic* FindTunedDownstream(const BLOCK* block, bool stopAtCup = false);
BLOCK_Optic* FindOpticalDownstream(const BLOCK* block, bool stopAtCup = false);
bool AnyTunedUpstream(const BLOCK* block);
bool AnyOpticalUpstream(const BLOCK* block);
bool AnyTunedDownstream(const BLOCK* block, bool stopAtCup = false);
bool AnyOpticalDownstream(const BLOCK* block, bool stopAtCup = false);
BLOCK_Optic* FindFirstTuned(bool stopAtCup = false);
BLOCK_Optic* FindSecondTuned(bool stopAtCup = false);
double GetFirstTunedSetting();     // rigidity of the first tuned block before a cup, Tm; 0 without one
double GetSecondTunedSetting();
int CountTunedBlocks(bool stopAtCup = false);
int CountTunedBefore(const BLOCK* block);    // behind the stripper
BLOCK_Optic* FindLastOptical();
BLOCK_Optic* FindLastTuned();
BLOCK* FindFirstFaradayCup();
BLOCK* FindEndOfLine();    // the first cup, else the last optical block, else the stripper

const Compound* LayerOf(const BLOCK& block);    // the matter of a block in the way of the beam; null for none

// ---- charge states. Every tuned block opens a section of the line in which the ions keep their charge.
void AssignChargeSections();             // after every change of the line
void AssignChargeStatesFromSetting();    // after every change of the setting fragment

// Materials behind the stripper in which ions react and change their charge, up to the first Faraday cup.
BLOCK* FindChargeChangingBlock(int n);               // n from 0
int GetChargeChangeIndex(const BLOCK* block);        // how many up to this one; 1 + all of them when it is not met
int LimitChargeChangingBlocks();                     // keeps the first three; returns 1 + their number

// ---- lengths and times along the line
double GetPathLengthBetween(const BLOCK* a, const BLOCK* b);       // m, both included; negative backwards, -1 unknown
BLOCK* FindBlockAtPosition(double s_m, double* inside_m = nullptr);    // the optical block there
void ResetBlockTrajectories();

// ---- acceptance of the line
double CalcMomentumAcceptance();    // %, 100 when nothing limits it
// Half-widths (mrad) that the angular acceptances leave at the entrance; element gets the magnification that was used.
bool CalcApertureLimit(double limit_mrad[2], double element[2]);

void ResetAllLossCounters();

// Keeps the name of the block further down for which a wedge, compensating dipole or solenoid is calculated.
class ClassCalculateForBlock {
public:
    explicit ClassCalculateForBlock(BLOCK* owner) : owner(owner) {}
    ClassCalculateForBlock(const ClassCalculateForBlock&) = default;
    ClassCalculateForBlock& operator=(const ClassCalculateForBlock& other)    // the owner stays
    {
        name = other.name;
        return *this;
    }
    const std::string& GetTargetName() const { return name; }    // "" for none
    void SetTargetName(const std::string& text);                 // up to a line end
    bool SetTargetBlock(const BLOCK* block);    // only an enabled block behind the owner is kept
    bool IsTargetBlock(const BLOCK* block) const;
    BLOCK* FindTargetBlock() const;

private:
    BLOCK* owner;
    std::string name;

    bool IsFurtherDown(const BLOCK* block) const;    // enabled and behind the owner
};
