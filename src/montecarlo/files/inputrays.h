#pragma once

#include <optional>
#include <string>
#include <vector>

// Files of ions that leave the target (".inrays"), one to a line:
//
//     Z N q   X dX   X' dX'   Y dY   Y' dY'   E dE   [t dt]
//
// Lines that begin with "!" or ";" are comments. Other lines that are no such ion are skipped.

struct InputRay {
    struct Value {
        double value = 0, spread = 0;    // one sigma
    };
    int Z = 16, N = 16, charge = 16;
    Value x_mm, a_mrad, y_mm, b_mrad, energy_MeVu{10, 0}, time_ns;
};
std::optional<InputRay> ParseInputRay(std::string line);

class InputRays {
public:
    bool Read(const std::string& path);    // false: it cannot be opened, and there are no rays

    const std::vector<InputRay>& GetRays() const { return rays; }
    int GetCommentCount() const { return comments; }
    int GetLineCount() const { return lines; }

    // The next one. Behind the last comes the first again, or null.
    const InputRay* ReadInputRay(bool recycle);
    void Rewind() { next = 0; }

private:
    std::vector<InputRay> rays;
    size_t next = 0;
    int comments = 0, lines = 0;
};

int CountInputRays(const std::string& path);    // -1 when the file cannot be opened
std::string GetInputRaysPath();                 // of the program; "" for none
