/*
 * Matrix algebra for ion optics: general matrices stored row by row, and on top of them beams, 6 x
 * 6 maps, second-order maps and single terms of higher order. Coordinates run x, a, y, b, l, d, so
 * the even indices are lengths and are the ones that change between cm and mm. Each matrix carries
 * a flag for its units, but products and transports do not compare flags: the operands have to be
 * in the same units beforehand. The Transport functions at the end send a ray through maps, and
 * ComposeSecondOrder joins two elements into one.
 */
#include "beamline/optics/matrix.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdio>
#include <numeric>

// Sizes below 1 become 1, so element (0, 0) exists. The elements start at zero, which Multiply and
// Inverse rely on. Their number is taken from the corrected members, which therefore have to be
// declared before them.
MATRIX::MATRIX(int rows, int columns, OpticsUnits units)
    : rows(std::max(rows, 1)), columns(std::max(columns, 1)), units(units), elements(size_t(this->rows) * this->columns)
{
}

void MATRIX::SetUnit()
{
    // A matrix that is not square is left as it was.
    if (rows != columns) return;
    Zero();
    for (int i = 0; i < rows; ++i) (*this)(i, i) = 1;
}

void MATRIX::Zero() { std::fill(elements.begin(), elements.end(), 0.0); }

MATRIX MATRIX::Add(const MATRIX& other) const
{
    MATRIX sum = *this;
    sum.AddInPlace(other);
    return sum;
}

MATRIX MATRIX::Subtract(const MATRIX& other) const
{
    MATRIX difference = *this;
    difference.SubtractInPlace(other);
    return difference;
}

MATRIX MATRIX::Scale(double factor) const
{
    MATRIX scaled = *this;
    scaled.ScaleInPlace(factor);
    return scaled;
}

MATRIX MATRIX::Divide(double divisor) const
{
    MATRIX divided = *this;
    // Zero counts as 0.1, so the elements come out ten times as large instead of infinite.
    if (divisor == 0) divisor = 0.1;
    for (double& e : divided.elements) e /= divisor;
    return divided;
}

MATRIX MATRIX::Multiply(const MATRIX& right) const
{
    // Like the other asserts here, it is gone in builds with NDEBUG, so the caller has to see to
    // matching sizes.
    assert(columns == right.rows);
    MATRIX product(rows, right.columns, units);
    for (int i = 0; i < rows; ++i) {
        double* out = &product(i, 0);
        // The loop over k is outside the one over j so that both matrices are read along their
        // rows. The units are those of the left factor.
        for (int k = 0; k < columns; ++k) {
            const double left = (*this)(i, k);
            const double* in = &right.elements[size_t(k) * right.columns];
            for (int j = 0; j < right.columns; ++j) out[j] += left * in[j];
        }
    }
    return product;
}

MATRIX MATRIX::Transpose() const
{
    MATRIX turned(columns, rows, units);
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j) turned(j, i) = (*this)(i, j);
    return turned;
}

void MATRIX::AddInPlace(const MATRIX& other)
{
    assert(rows == other.rows && columns == other.columns);
    for (size_t i = 0; i < elements.size(); ++i) elements[i] += other.elements[i];
}

void MATRIX::SubtractInPlace(const MATRIX& other)
{
    assert(rows == other.rows && columns == other.columns);
    for (size_t i = 0; i < elements.size(); ++i) elements[i] -= other.elements[i];
}

void MATRIX::ScaleInPlace(double factor)
{
    for (double& e : elements) e *= factor;
}

void MATRIX::ScaleRow(int row, double factor)
{
    // Indices out of range are ignored; SetUnits counts on that when a matrix has fewer than six
    // rows or columns.
    if (row < 0 || row >= rows) return;
    for (int j = 0; j < columns; ++j) (*this)(row, j) *= factor;
}

void MATRIX::ScaleColumn(int column, double factor)
{
    if (column < 0 || column >= columns) return;
    for (int i = 0; i < rows; ++i) (*this)(i, column) *= factor;
}

// Adds the contributions of the coordinates in quadrature, as for independent half-widths, so no
// sign survives: factors 1 and 2 on sizes 3 and 2 give sqrt(9 + 16) = 5.
void MATRIX::TransportSizes(const MATRIX& m, const MATRIX& beam)
{
    assert(m.columns == beam.rows);
    // Gathered apart from *this, which may be the beam or the map itself.
    MATRIX sizes(m.rows, beam.columns, units);
    for (int i = 0; i < m.rows; ++i)
        for (int j = 0; j < beam.columns; ++j) {
            double sum = 0;
            for (int k = 0; k < m.columns; ++k) {
                const double part = m(i, k) * beam(k, j);
                sum += part * part;
            }
            sizes(i, j) = std::sqrt(sum);
        }
    *this = sizes;
}

// A first-order element is output per input: rows of lengths are multiplied, columns of lengths
// divided. From cm to mm the x per x stays the same, and 0.1 cm/mrad becomes 1 mm/mrad. For order
// 2 the matrix belongs to the one output named by coordinate. With any other order only the flag
// changes.
void MATRIX::SetUnits(OpticsUnits to, int order, int coordinate)
{
    if (units == to) return;
    units = to;
    const double f = to == OpticsUnits::Mm ? 10 : 0.1;
    if (order == 1) {
        for (int i = 0; i < 6; i += 2) ScaleRow(i, f);
        // A single column holds coordinates and not ratios; dividing it would undo the step
        // before.
        if (columns > 1)
            for (int j = 0; j < 6; j += 2) ScaleColumn(j, 1 / f);
    } else if (order == 2) {
        if (coordinate % 2 == 0) ScaleInPlace(f);
        for (int i = 0; i < 6; i += 2) {
            // Both inputs count, so x per x² is divided twice and multiplied once: 1 per cm
            // becomes 0.1 per mm.
            ScaleRow(i, 1 / f);
            ScaleColumn(i, 1 / f);
        }
    }
}

// Brings the matrix to upper triangular form by subtracting rows, which keeps the determinant.
// Each exchange of rows turns its sign, and the result tells whether the number of exchanges was
// even (1) or odd (-1).
int MATRIX::ForwardEliminate()
{
    int sign = 1;
    for (int i = 0; i < std::min(rows, columns - 1); ++i) {
        int pivot = i;
        while (pivot < rows && (*this)(pivot, i) == 0) ++pivot;
        // Nothing to eliminate in this column; the zero left on the diagonal makes the determinant
        // 0.
        if (pivot == rows) continue;
        if (pivot != i) {
            // Left of column i both rows hold zeros already.
            for (int k = i; k < columns; ++k) std::swap((*this)(i, k), (*this)(pivot, k));
            sign = -sign;
        }
        for (int j = i + 1; j < rows; ++j) {
            const double f = (*this)(j, i) / (*this)(i, i);
            if (f == 0) continue;
            for (int k = i; k < columns; ++k) (*this)(j, k) -= f * (*this)(i, k);
            (*this)(j, i) = 0;
        }
    }
    return sign;
}

// The mirror image of ForwardEliminate: from the last column to the second, looking upwards for
// the pivot, which leaves a square matrix lower triangular.
int MATRIX::BackEliminate()
{
    int sign = 1;
    for (int i = std::min(rows, columns) - 1; i > 0; --i) {
        int pivot = i;
        while (pivot >= 0 && (*this)(pivot, i) == 0) --pivot;
        if (pivot < 0) continue;
        if (pivot != i) {
            for (int k = 0; k <= i; ++k) std::swap((*this)(i, k), (*this)(pivot, k));
            sign = -sign;
        }
        for (int j = 0; j < i; ++j) {
            const double f = (*this)(j, i) / (*this)(i, i);
            if (f == 0) continue;
            for (int k = 0; k <= i; ++k) (*this)(j, k) -= f * (*this)(i, k);
            (*this)(j, i) = 0;
        }
    }
    return sign;
}

double MATRIX::Determinant() const
{
    MATRIX work = *this;
    // Starts from the sign of the row exchanges. For the rows (0, 2) and (3, 4) one exchange gives
    // the diagonal 3, 2 and so -6.
    double determinant = work.ForwardEliminate();
    for (int i = 0; i < std::min(rows, columns); ++i) determinant *= work(i, i);
    return determinant;
}

MATRIX MATRIX::Inverse() const
{
    MATRIX inverse(rows, columns, units);
    // No inverse exists: the result is all zeros, and the caller has to check for that. Only a
    // determinant of exactly 0 counts.
    if (rows != columns || Determinant() == 0) return inverse;
    // Gauss and Jordan, with the largest element of the column as pivot
    MATRIX work = *this;
    // The steps that turn work into the unit matrix turn the unit matrix into the inverse, so each
    // one is done on both.
    inverse.SetUnit();
    for (int i = 0; i < rows; ++i) {
        int pivot = i;
        for (int j = i + 1; j < rows; ++j)
            if (std::abs(work(j, i)) > std::abs(work(pivot, i))) pivot = j;
        for (int k = 0; k < columns; ++k) {
            std::swap(work(i, k), work(pivot, k));
            std::swap(inverse(i, k), inverse(pivot, k));
        }
        // Read before the row is scaled, which sets this very element to 1.
        const double scale = 1 / work(i, i);
        work.ScaleRow(i, scale);
        inverse.ScaleRow(i, scale);
        for (int j = 0; j < rows; ++j) {
            // A copy, because the first subtractions below overwrite the element.
            const double f = work(j, i);
            if (j == i || f == 0) continue;
            for (int k = 0; k < columns; ++k) {
                work(j, k) -= f * work(i, k);
                inverse(j, k) -= f * inverse(i, k);
            }
        }
    }
    return inverse;
}

double MATRIX::Sum() const { return std::accumulate(elements.begin(), elements.end(), 0.0); }

// The length of the first column's x and y; it needs at least three rows.
double MATRIX::Norm2of13() const { return std::hypot((*this)(0, 0), (*this)(2, 0)); }

VECTOR::VECTOR(const MATRIX& column) : MATRIX(column) { assert(columns == 1); }

// The same for the angles a and b, which needs at least four elements.
double VECTOR::Norm2() const { return std::hypot(elements[1], elements[3]); }

OPTICAL_MATRIX::OPTICAL_MATRIX(const MATRIX& m) : MATRIX(m) { assert(rows == 6 && columns == 6); }

OPTICAL_MATRIX DriftMatrix(double length_m)
{
    OPTICAL_MATRIX drift;
    // One metre is one mm per mrad, so the length goes in without a factor for a map in mm.
    drift(0, 1) = drift(2, 3) = length_m;
    return drift;
}

void SecondOrderMap::Clear(OpticsUnits units)
{
    for (OPTICAL_MATRIX& output : *this) {
        output.Zero();
        // Zeros need no conversion, so setting the flag is enough.
        output.SetUnitsFlag(units);
    }
}

void SecondOrderMap::SetUnits(OpticsUnits to)
{
    // The index goes along because only an output that is a length gets the extra factor.
    for (int i = 0; i < 6; ++i) (*this)[i].SetUnits(to, 2, i);
}

BEAM::BEAM(double x, double a, double y, double b, double l, double d) : VECTOR(6) { elements = {x, a, y, b, l, d}; }

BEAM& BEAM::operator=(const MATRIX& column)
{
    assert(column.GetRows() == 6 && column.GetColumns() == 1);
    MATRIX::operator=(column);
    return *this;
}

// Makes the links between the six cards consistent and returns how many corrections that took.
// Links count from 1 and have to point at each other: card 0 with link 2 needs card 1 with link 1.
// The flag marks cards whose pair has been accepted.
int BEAM::NormalizeCardWords()
{
    int changes = 0;
    const auto reset = [&](BeamCardWord& card) {
        card.Reset();
        ++changes;
    };
    for (BeamCardWord& card : cards) {
        // Marks from an earlier call would make a card pass as already paired.
        card.SetFlag(false);
        if (!card.IsLinked() && !card.IsUnlinked()) reset(card);
    }
    for (int i = 0; i < 6; ++i) {
        BeamCardWord& card = cards[i];
        if (card.IsUnlinked()) {
            // An unlinked card may not name a partner.
            if (card.GetLink() == 0) continue;
            card.SetLink(0);
            ++changes;
            continue;
        }
        if (!card.GetFlag()) {    // the first of a pair
            const int partner = card.GetLink() - 1;
            // The partner has to come later, as earlier cards have been dealt with, and has to be
            // free and link back. Otherwise this card alone is reset, and the other is judged when
            // its turn comes.
            if (partner <= i || partner > 5 || cards[partner].GetFlag() || !cards[partner].IsLinked() ||
                cards[partner].GetLink() != i + 1) {
                reset(card);
                continue;
            }
            card.SetFlag(true);
            cards[partner].SetFlag(true);
            if (cards[partner].GetParam2() != card.GetParam2()) {
                // The first card of a pair decides the shape for both.
                cards[partner].SetParam2(card.GetParam2());
                ++changes;
            }
        }
        const int projection = card.GetParam2() == 0 ? 3 : 2;    // an ellipse projects as an ellipse, the others flat
        if (card.GetParam1() != projection) {
            card.SetParam1(projection);
            ++changes;
        }
    }
    return changes;
}

double Vector3::NormXY() const { return std::hypot(x, y); }

// Takes the sign of x, and is positive for x = 0.
double Vector3::SignedNormXY() const { return x < 0 ? -NormXY() : NormXY(); }

double Vector3::Norm() const { return std::sqrt(x * x + y * y + z * z); }

// Returns the length from before: (3, 4, 0) set to 10 becomes (6, 8, 0) and gives 5. A zero vector
// has no direction and stays as it is.
double Vector3::Normalize(double length)
{
    const double norm = Norm();
    if (norm > 0) ScaleInPlace(length / norm);
    return norm;
}

Vector3 Vector3::Cross(const Vector3& v) const
{
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
}

// Unit vector with theta measured from the z axis and phi around it, counted from x.
void Vector3::SetFromAngles(double theta_rad, double phi_rad)
{
    const double transverse = std::sin(theta_rad);
    Set(transverse * std::cos(phi_rad), transverse * std::sin(phi_rad), std::cos(theta_rad));
}

// In mrad. The floor for z avoids a division by zero; vectors that point sideways or backwards
// therefore come out near 1571 in size, unless the transverse part is tiny.
double Vector3::AngleOf(double transverse) const { return 1000 * std::atan(transverse / std::max(z, 1e-10)); }

void HighOrderElement::Init(int newOrder, int newOutput, OpticsUnits newUnits, const std::array<int, 6>& indices,
                            double value)
{
    *this = {newOrder, newOutput, indices, newUnits, value};
}

bool HighOrderElement::SameIndices(const HighOrderElement& other) const
{
    // Units and coefficient do not count, but the order of the indices does: x*a and a*x are taken
    // as different.
    return order == other.order && output == other.output && index == other.index;
}

void HighOrderElement::Parse(const std::string& text)
{
    *this = {};
    // Nine numbers: order, output, six indices, coefficient. "3 0 0 0 1 0 0 0 0.5" adds 0.5 * x² *
    // a to x; with order 3 only the first three indices are used.
    const int count = std::sscanf(text.c_str(), "%d %d %d %d %d %d %d %d %lf", &order, &output, &index[0], &index[1],
                                  &index[2], &index[3], &index[4], &index[5], &coefficient);
    // Numbers from a file become array indices.
    const auto isCoordinate = [](int i) { return i >= 0 && i < 6; };
    // The unused indices have to be in range too. Order -1 marks a term that
    // TransportWithHighOrder skips.
    if (count < 9 || order > 6 || !isCoordinate(output) || !std::all_of(index.begin(), index.end(), isCoordinate))
        order = -1;
}

void HighOrderElement::SetUnits(OpticsUnits to)
{
    if (units == to) return;
    units = to;
    const double f = to == OpticsUnits::Mm ? 10 : 0.1;
    // One factor for the output and one back for each length among the inputs: from cm to mm, x²a
    // in x gets 10 / 10 / 10 = 0.1.
    if (output % 2 == 0) coefficient *= f;
    for (int i = 0; i < std::min(order, 6); ++i)
        if (index[i] % 2 == 0) coefficient /= f;
}

// The motion swings in a focusing plane and grows in a defocusing one; x is the phase, already
// real in both cases.
double CosOrCosh(double x, bool focusing) { return focusing ? std::cos(x) : std::cosh(x); }

double SinOrSinh(double x, bool focusing) { return focusing ? std::sin(x) : std::sinh(x); }

// Without a first-order map the result is the second-order part alone. Only j >= k is read, so an
// element off the diagonal has to hold the whole coefficient of its product.
VECTOR TransportFirstSecond(const VECTOR& ray, const SecondOrderMap& second, const MATRIX* first)
{
    VECTOR out = first ? VECTOR(first->Multiply(ray)) : VECTOR(6, ray.GetUnitsFlag());
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j)
            for (int k = 0; k <= j; ++k) out[i] += second[i](j, k) * ray[j] * ray[k];
    return out;
}

VECTOR TransportWithHighOrder(const VECTOR& ray, const std::vector<HighOrderElement>& higher,
                              const SecondOrderMap& second, const MATRIX* first, int maxOrder)
{
    VECTOR out = TransportFirstSecond(ray, second, first);
    if (maxOrder <= 2) return out;
    for (const HighOrderElement& term : higher) {
        // Terms of order 1 or 2 in the list are not left out; they come on top of the two maps.
        if (term.order > maxOrder || term.order < 0 || term.output < 0) continue;
        double product = term.coefficient;
        // Built from the incoming ray and not from out, so the order of the terms does not matter.
        for (int i = 0; i < term.order; ++i) product *= ray[term.index[i]];
        out[term.output] += product;
    }
    return out;
}

void ComposeSecondOrder(const MATRIX& first2, const SecondOrderMap& second2, const MATRIX& first1,
                        const SecondOrderMap& second1, OPTICAL_MATRIX& first, SecondOrderMap& second)
{
    // Collected apart, and first is written after the loops, so the outputs may be the same
    // objects as the inputs.
    SecondOrderMap result;
    result.Clear(second2[0].GetUnitsFlag());
    for (int i = 0; i < 6; ++i) {
        // the curvature that the ray brings along, carried on by the first order
        for (int m = 0; m < 6; ++m)
            if (first2(i, m) != 0)
                for (int j = 0; j < 6; ++j)
                    for (int k = 0; k <= j; ++k) result[i](j, k) += first2(i, m) * second1[m](j, k);
        // products of the coordinates behind the first element
        for (int p = 0; p < 6; ++p)
            for (int q = 0; q <= p; ++q) {
                const double t = second2[i](p, q);
                if (t == 0) continue;
                for (int j = 0; j < 6; ++j) {
                    // Two ways lead to each mixed product, and the lower triangle holds their sum.
                    // If x behind the first element is x + 2a, then x² gives 4 for x*a (1 * 2 + 2
                    // * 1) and 4 for a², which the line after this loop counts once.
                    for (int k = 0; k < j; ++k)
                        result[i](j, k) += t * (first1(p, j) * first1(q, k) + first1(p, k) * first1(q, j));
                    result[i](j, j) += t * first1(p, j) * first1(q, j);
                }
            }
    }
    first = first2.Multiply(first1);
    second = std::move(result);
}

// Expects maps in SI units and overwrites them; a second call would convert again. A drift of 2 m
// has 2 m/rad, which becomes 2 * 0.001 / 0.01 = 0.2 cm/mrad.
void ConvertFromSI(OPTICAL_MATRIX& first, SecondOrderMap& second)
{
    // One cm, mrad or % in SI units.
    constexpr double unit[6] = {0.01, 0.001, 0.01, 0.001, 0.01, 0.01};
    // Removes rounding residue, so that elements that ought to vanish are exactly 0.
    const auto tidy = [](double x) { return std::abs(x) < 1e-10 ? 0.0 : x; };
    for (int i = 0; i < 6; ++i) {
        for (int j = 0; j < 6; ++j) {
            first(i, j) = tidy(first(i, j) * unit[j] / unit[i]);
            for (int k = 0; k <= j; ++k) second[i](j, k) = tidy(second[i](j, k) * unit[j] * unit[k] / unit[i]);
        }
        // Only the flag is set, since the numbers are in cm already; SetUnits would scale them
        // once more.
        second[i].SetUnitsFlag(OpticsUnits::Cm);
    }
    first.SetUnitsFlag(OpticsUnits::Cm);
}
