#include "beamline/slitlimits.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr double NoOpening_mm = 1e-7;    // a smaller one is no opening

void Uncross(double& left, double& right, CrossingRule rule)
{
    if (rule == CrossingRule::Swap) std::swap(left, right);
    if (rule == CrossingRule::MoveLeft) left = right - 1;
    if (rule == CrossingRule::MoveRight) right = left + 1;
}

// The bounds may not even meet, so that the aperture keeps an opening.
void UncrossBounds(double& left, double& right, CrossingRule rule, CrossingRule whenEqual)
{
    if (left == right && rule == CrossingRule::Swap) rule = whenEqual;
    if (left >= right) Uncross(left, right, rule);
}
}    // namespace

void SlitLimits::Init(double newLeft, double newRight, bool newUse)
{
    symmetric = false;
    show = useAperture = true;
    use = newUse;
    leftBound = -50;
    rightBound = 50;
    SetSlits(newLeft, newRight, false);
}

bool SlitLimits::SetSlits(double newLeft, double newRight, bool joint, CrossingRule rule)
{
    const double givenLeft = newLeft, givenRight = newRight;
    if (newLeft > newRight) Uncross(newLeft, newRight, rule);
    if (joint && -newLeft == newRight) symmetric = true;
    bool unlinked = false;
    if (rule != CrossingRule::AsGiven) {
        const double low = std::min(leftBound, rightBound), high = std::max(leftBound, rightBound);
        newLeft = std::clamp(newLeft, low, high);
        newRight = std::clamp(newRight, low, high);
        if (symmetric && -newLeft != newRight) {
            symmetric = false;
            unlinked = true;
        }
    }
    left = newLeft;
    right = newRight;
    return unlinked || left != givenLeft || right != givenRight;
}

bool SlitLimits::Reclamp(CrossingRule rule)
{
    return SetSlits(left, right, symmetric, rule == CrossingRule::AsGiven ? rule : CrossingRule::Swap);
}

bool SlitLimits::SetLeft(double value, CrossingRule rule)
{
    if (!symmetric) return SetSlits(value, right, false, rule);
    return SetHalfOpening(value, rule) || value > 0;
}

bool SlitLimits::SetRight(double value, CrossingRule rule)
{
    if (!symmetric) return SetSlits(left, value, false, rule);
    return SetHalfOpening(value, rule) || value < 0;
}

bool SlitLimits::SetHalfOpening(double value, CrossingRule rule)
{
    const bool tooSmall = std::abs(value) < NoOpening_mm;
    right = tooSmall ? 1 : std::abs(value);
    left = -right;
    return Reclamp(rule) || tooSmall;
}

bool SlitLimits::SetLeftBound(double value, CrossingRule rule)
{
    const double other = rightBound;
    leftBound = value;
    UncrossBounds(leftBound, rightBound, rule, CrossingRule::MoveRight);
    if (symmetric) {
        if (leftBound > -NoOpening_mm) leftBound = -1;
        rightBound = -leftBound;
    }
    return Reclamp(rule) || leftBound != value || rightBound != other;
}

bool SlitLimits::SetRightBound(double value, CrossingRule rule)
{
    const double other = leftBound;
    rightBound = value;
    UncrossBounds(leftBound, rightBound, rule, CrossingRule::MoveLeft);
    if (symmetric) {
        if (rightBound < NoOpening_mm) rightBound = 1;
        leftBound = -rightBound;
    }
    return Reclamp(rule) || rightBound != value || leftBound != other;
}

bool SlitLimits::SetSymmetricBounds(double value, CrossingRule rule)
{
    const bool tooSmall = value < NoOpening_mm;
    rightBound = tooSmall ? 10 : value;
    leftBound = -rightBound;
    return Reclamp(rule) || tooSmall;
}

bool SlitLimits::SetSymmetric(bool on, CrossingRule rule)
{
    symmetric = on;
    if (!on) return false;
    const SlitLimits before = *this;
    rightBound = std::max(std::abs(leftBound), std::abs(rightBound));
    leftBound = -rightBound;
    SetHalfOpening(GetHalfWidth(), rule);
    return before.leftBound != leftBound || before.rightBound != rightBound || before.left != left ||
           before.right != right;
}

void SlitLimits::CenterAt(double x)
{
    symmetric = false;
    const double half = GetHalfWidth();
    SetSlits(x - half, x + half, false);
}

void SlitLimits::SetWidth(double width)
{
    const double center = GetCenter(), half = std::abs(width) / 2;
    SetSlits(center - half, center + half, symmetric);
}

void SlitLimits::Invert()
{
    std::swap(left, right);
    std::swap(leftBound, rightBound);
    for (double* end : {&left, &right, &leftBound, &rightBound}) *end = -*end;
}

void SlitLimits::AssignFrom(const SlitLimits& other) { *this = other; }

void SlitLimits::CopyFrom(const SlitLimits& other)
{
    *this = other;
    SetSlits(left, right, symmetric);
}
