#pragma once

// What to do when the left end comes to lie right of the right one.
enum class CrossingRule {
    Swap = 0,
    AsGiven = 1,      // nothing; the slits may also leave the aperture
    MoveLeft = 2,     // the left end goes 1 mm left of the right one
    MoveRight = 3
};

// The slits of a block in one plane and the aperture around them, in mm. In the vertical plane left is the bottom and
// right the top. In symmetric mode both stay centred on the axis. Setters return true when they had to change something
// besides storing the given value.
class SlitLimits {
public:
    SlitLimits(double left = -20, double right = 20, bool use = true) { Init(left, right, use); }
    void Init(double left, double right, bool use);

    double GetLeft() const { return left; }
    double GetRight() const { return right; }
    double GetLeftBound() const { return leftBound; }
    double GetRightBound() const { return rightBound; }
    double GetCenter() const { return (left + right) / 2; }
    double GetWidth() const { return right > left ? right - left : left - right; }
    double GetHalfWidth() const { return GetWidth() / 2; }

    bool SetSlits(double left, double right, bool symmetric, CrossingRule rule = CrossingRule::Swap);
    bool SetLeft(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetRight(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetHalfOpening(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetLeftBound(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetRightBound(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetSymmetricBounds(double value, CrossingRule rule = CrossingRule::Swap);
    bool SetSymmetric(bool on, CrossingRule rule = CrossingRule::Swap);
    bool IsSymmetric() const { return symmetric; }
    void CenterAt(double x);          // leaves symmetric mode
    void SetWidth(double width);      // keeps the centre

    double Reflect(double x) const { return leftBound + rightBound - x; }    // about the centre of the aperture
    void Invert();                                                          // x to -x
    void AssignFrom(const SlitLimits& other);    // as they are
    void CopyFrom(const SlitLimits& other);      // kept within the aperture

    bool IsUsed() const { return use; }    // the slits cut the beam
    void SetUsed(bool on) { use = on; }
    void Enable() { use = true; }
    void Disable() { use = false; }
    bool IsApertureUsed() const { return useAperture; }    // the aperture cuts it
    void SetApertureUsed(bool on) { useAperture = on; }
    bool IsShown() const { return show; }    // drawn in the plots
    void SetShown(bool on) { show = on; }

private:
    bool symmetric = false;
    bool show = true, use = true, useAperture = true;
    double leftBound = -50, rightBound = 50;
    double left = -20, right = 20;

    bool Reclamp(CrossingRule rule);
};
