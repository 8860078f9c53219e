#pragma once

#include <string>

// Linear relation between the channel of a detector and a physical value, kept in both directions.
class Calibration {
public:
    explicit Calibration(std::string name = "PhysValue") : name(std::move(name)) {}

    void SetDirect(double slope, double offset);     // value = slope * channel + offset
    void SetInverse(double slope, double offset);    // channel = slope * value + offset
    void SetName(std::string text) { name = std::move(text); }
    void Assign(const Calibration& other) { *this = other; }
    bool operator==(const Calibration&) const = default;

    int GetMode() const { return direct; }    // 1 when the direct pair was given last; documents keep that one
    double GetSlope() const { return slope; }
    double GetOffset() const { return offset; }
    double GetInverseSlope() const { return inverseSlope; }
    double GetInverseOffset() const { return inverseOffset; }
    const std::string& GetName() const { return name; }
    double ToChannel(double value) const { return inverseSlope * value + inverseOffset; }
    double ToValue(double channel) const { return slope * channel + offset; }

private:
    bool direct = true;
    double slope = 1, offset = 0, inverseSlope = 1, inverseOffset = 0;
    std::string name;
};
