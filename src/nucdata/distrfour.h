#pragma once

#include <memory>
#include <vector>

#include "numerics/distribution/distribution2.h"

class BLOCK;
class Celement;

// What belongs together along the beam: every component knows its value at each point of a common abscissa. Component
// "d" and "u" are the deviations downwards and upwards.
enum DistrFourComponent {
    e4I,                        // intensity
    e4P, e4E,                   // momentum (MeV/c), energy (MeV/u)
    e4X, e4Y, e4AX, e4AY,       // positions and angles
    e4Pd, e4Pu, e4Ed, e4Eu,
    e4dXd, e4dXu, e4dYd, e4dYu,
    DistrFourCount
};

// A family of quantities of one ion against one of them, the argument. Another argument re-expresses them all, for
// example the intensity against the energy instead of the momentum.
class distrFour {
public:
    // Kind 0 and 2 take the components e4P to e4AY as argument, kind 1 e4P, e4E, e4X, e4AY and the deviations. Kind 2
    // has the number of points of the materials behind the target.
    explicit distrFour(int count = DistrFourCount, int kind = 0);
    distrFour(const distrFour& other);
    distrFour& operator=(const distrFour& other);
    ~distrFour();
    void Assign(const distrFour& other) { *this = other; }

    distribution2& operator[](int k) { return components[k]; }
    const distribution2& operator[](int k) const { return components[k]; }
    int GetCount() const { return static_cast<int>(components.size()); }
    int GetKind() const { return kind; }
    int GetPointCount() const { return pointCount; }    // intervals of every component

    int GetArgumentIndex() const { return argument; }
    void SetArgumentIndex(int k) { argument = k; }    // without re-expressing anything
    void SetArgument(int k, bool regrid);             // nothing happens when the kind does not allow it

    // Puts all components on an even grid of the argument over the range with intensity, unless they are there already.
    // false: there is no intensity. The number is not used.
    bool Regrid(int = 3);
    void ClearSetFlag() { regridded = false; }    // the next Regrid does its work in any case
    bool IsRegridded() const { return regridded; }

    // Puts all on an even grid of the argument, along straight lines. Beyond the present range there are no ions, or they go on
    // without end.
    void LayOut(double first, double last, bool withoutEnd = false);

    void MapToArgument();     // all take the abscissae of the argument component
    void ResetArgument();     // the argument component shows itself
    bool SortAll();           // by abscissa; true when all had to be sorted
    void ClearAll();          // zeros, but for the argument
    void Reset();             // new empty components with the present number of points
    bool HasIntensity() const;
    double GetWidth(int k) const;    // rms width of the intensity, measured in component k

    void CombineComponent1(bool clamp);    // momentum and its deviations from the energy
    void CombineComponent2(bool clamp);    // energy and its deviations from the momentum

    // Copies another set and keeps the number of points of this one. 1, or NoValue when the components differ in number.
    double Merge(const distrFour& other);

    Celement& GetNucleus() { return *nucleus; }
    const Celement& GetNucleus() const { return *nucleus; }
    void SetNucleus(const Celement& ion);

    BLOCK* block = nullptr;    // for plots: where along the line the set is to be filled

private:
    std::vector<distribution2> components;
    int kind;
    int pointCount;
    int argument = e4P;
    bool regridded = false;
    std::unique_ptr<Celement> nucleus;

    void CreateComponents(int count);
    bool MayBeArgument(int k) const;
};
