#pragma once

// Matrices and vectors of the ion optics.
//
// Phase space has six coordinates, always in this order:
//   0 x  horizontal position     1 a  horizontal angle (mrad)
//   2 y  vertical position       3 b  vertical angle (mrad)
//   4 l  path-length difference  5 d  momentum deviation (%)
// The positions x, y and l are in mm along the beam line, and in cm in matrix files and in what the element formulas
// give; every matrix knows which.
//
// A second-order map has one matrix for each output coordinate i: T[i](j, k) with j >= k is the full coefficient of
// x_j x_k. Elements above the diagonal stay 0.

#include <array>
#include <cstdint>
#include <string>
#include <vector>

enum class OpticsUnits { Mm = 0, Cm = 1 };

class MATRIX {
public:
    MATRIX(int rows, int columns, OpticsUnits units = OpticsUnits::Mm);

    double& operator()(int row, int column) { return elements[size_t(row) * columns + column]; }
    double operator()(int row, int column) const { return elements[size_t(row) * columns + column]; }
    int GetRows() const { return rows; }
    int GetColumns() const { return columns; }
    OpticsUnits GetUnitsFlag() const { return units; }
    void SetUnitsFlag(OpticsUnits flag) { units = flag; }    // only says so, converts nothing

    void SetUnit();    // the unit matrix; nothing for a matrix that is not square
    void Zero();

    MATRIX Add(const MATRIX& other) const;
    MATRIX Subtract(const MATRIX& other) const;
    MATRIX Scale(double factor) const;
    MATRIX Divide(double divisor) const;    // 0 counts as 0.1
    MATRIX Multiply(const MATRIX& right) const;
    MATRIX Transpose() const;
    MATRIX Inverse() const;    // zeros when the determinant is 0
    void AddInPlace(const MATRIX& other);
    void SubtractInPlace(const MATRIX& other);
    void ScaleInPlace(double factor);
    void ScaleRow(int row, double factor);
    void ScaleColumn(int column, double factor);

    // Becomes the beam half-widths behind the matrix m; the contributions of the coordinates add in quadrature.
    void TransportSizes(const MATRIX& m, const MATRIX& beam);

    // Converts a first-order matrix or a vector (order 1), or the second-order matrix of one output coordinate (order 2).
    void SetUnits(OpticsUnits to, int order = 1, int coordinate = 0);

    // Gaussian elimination as the matrix calculator shows it. Both return -1 for an odd number of row exchanges, else 1.
    int ForwardEliminate();
    int BackEliminate();
    double Determinant() const;

    double Sum() const;
    double Norm2of13() const;    // radial offset sqrt(x^2 + y^2) of a beam vector

protected:
    int rows, columns;
    OpticsUnits units;
    std::vector<double> elements;    // row by row
};

class VECTOR : public MATRIX {
public:
    explicit VECTOR(int n, OpticsUnits units = OpticsUnits::Mm) : MATRIX(n, 1, units) {}
    VECTOR(const MATRIX& column);

    double& operator[](int i) { return elements[i]; }
    double operator[](int i) const { return elements[i]; }
    double Norm2() const;    // total angle sqrt(a^2 + b^2) of a beam vector
};

// 6 x 6, the unit matrix when new.
class OPTICAL_MATRIX : public MATRIX {
public:
    explicit OPTICAL_MATRIX(OpticsUnits units = OpticsUnits::Mm) : MATRIX(6, 6, units) { SetUnit(); }
    OPTICAL_MATRIX(const MATRIX& m);
};

// Of a path without fields. m is mm/mrad.
OPTICAL_MATRIX DriftMatrix(double length_m);

// The six matrices of a second-order map, all 0 when new.
struct SecondOrderMap : std::array<OPTICAL_MATRIX, 6> {
    SecondOrderMap() { Clear(OpticsUnits::Mm); }
    void Clear(OpticsUnits units);
    void SetUnits(OpticsUnits to);
};

// How one coordinate of the beam is drawn: alone, or as one axis of a two-dimensional shape with a partner.
class BeamCardWord {
public:
    uint32_t GetWord() const { return word; }
    void SetWord(uint32_t value) { word = value; }
    void Reset() { word = 1; }

    int GetKind() const { return Get(0, 4); }      // 1 alone, 2 with a partner; others are invalid
    int GetParam1() const { return Get(4, 4); }    // distribution method: 0 Gaussian, 1 cut at 1 sigma, 2 rectangle, 3 ellipse
    int GetParam2() const { return Get(8, 4); }    // Monte Carlo: 0 ellipse, 1 rectangle, 2 hollow ellipse, 3 hollow rectangle
    int GetLink() const { return Get(12, 3); }     // the partner, 1 to 6; 0 none
    bool GetFlag() const { return Get(15, 1); }    // done: working mark of those who go through the pairs
    void SetKind(int value) { Set(0, 4, value); }
    void SetParam1(int value) { Set(4, 4, value); }
    void SetParam2(int value) { Set(8, 4, value); }
    void SetLink(int value) { Set(12, 3, value); }
    void SetFlag(bool value) { Set(15, 1, value); }

    bool IsLinked() const { return GetKind() == 2; }
    bool IsUnlinked() const { return GetKind() == 1; }
    void SetUnlinked() { SetKind(1); }

private:
    int Get(int shift, int bits) const { return int(word >> shift & ((1u << bits) - 1)); }
    void Set(int shift, int bits, int value)
    {
        const uint32_t mask = ((1u << bits) - 1) << shift;
        word = (word & ~mask) | (uint32_t(value) << shift & mask);
    }
    uint32_t word = 1;
};

// Half-widths of a beam, or one ray, in the six coordinates.
class BEAM : public VECTOR {
public:
    BEAM() : VECTOR(6) {}
    BEAM(double x, double a, double y, double b, double l, double d);
    BEAM& operator=(const MATRIX& column);    // the values alone, the card words stay

    std::array<BeamCardWord, 6> cards;
    void ResetCardWords() { cards = {}; }
    int NormalizeCardWords();    // makes the pairs consistent; the number of changes
};

// Direction or position of a ray in space.
class Vector3 {
public:
    Vector3(double x = 0, double y = 0, double z = 0) : x(x), y(y), z(z) {}
    double x, y, z;

    double GetX() const { return x; }
    double GetY() const { return y; }
    double GetZ() const { return z; }
    void Set(double newX, double newY, double newZ) { *this = Vector3(newX, newY, newZ); }
    double NormXY() const;
    double SignedNormXY() const;    // with the sign of x
    double Norm() const;
    double Normalize(double length);    // scales to the length; the norm before (0: left alone)
    Vector3 Cross(const Vector3& v) const;
    Vector3 Scaled(double factor) const { return {factor * x, factor * y, factor * z}; }
    void ScaleInPlace(double factor) { *this = Scaled(factor); }
    void AddInPlace(const Vector3& v) { Set(x + v.x, y + v.y, z + v.z); }
    void SetFromAngles(double theta_rad, double phi_rad);

    // Angles to the axis in mrad: of x, of y, of the transverse length, of the transverse length with the sign of x.
    double GetAngle1() const { return AngleOf(x); }
    double GetAngle2() const { return AngleOf(y); }
    double GetAngle3() const { return AngleOf(NormXY()); }
    double GetAngle4() const { return AngleOf(SignedNormXY()); }
    double AngleOf(double transverse) const;
};

// One term of order three or more: coefficient * product of the coordinates index[0 .. order-1], added to one output.
struct HighOrderElement {
    int order = 0;    // -1: the text was incomplete
    int output = 0;
    std::array<int, 6> index = {};
    OpticsUnits units = OpticsUnits::Mm;
    double coefficient = 0;

    void Init(int newOrder, int newOutput, OpticsUnits newUnits, const std::array<int, 6>& indices, double value);
    bool SameIndices(const HighOrderElement& other) const;
    void Parse(const std::string& text);    // order, output, six indices (from 0) and the coefficient, in mm
    void SetUnits(OpticsUnits to);
};

double CosOrCosh(double x, bool focusing);
double SinOrSinh(double x, bool focusing);

// A ray (six coordinates) behind a map. Without a first order only the higher terms are given.
VECTOR TransportFirstSecond(const VECTOR& ray, const SecondOrderMap& second, const MATRIX* first);
VECTOR TransportWithHighOrder(const VECTOR& ray, const std::vector<HighOrderElement>& higher,
                              const SecondOrderMap& second, const MATRIX* first, int maxOrder);

// Element 1 followed by element 2. The matrices must be in the same units.
void ComposeSecondOrder(const MATRIX& first2, const SecondOrderMap& second2, const MATRIX& first1,
                        const SecondOrderMap& second1, OPTICAL_MATRIX& first, SecondOrderMap& second);

// From metres, radians and momentum fraction to cm, mrad and %. What is left below 1e-10 becomes 0.
void ConvertFromSI(OPTICAL_MATRIX& first, SecondOrderMap& second);
