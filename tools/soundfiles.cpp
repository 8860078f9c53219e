// Makes the short tones that mark events:
//
//     soundfiles <program folder>

#include "tools/table.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int Rate_Hz = 22050;

// Writes the lowest `count` bytes, least significant first, as WAV files need: 22050 in four bytes
// becomes 22 56 00 00 in hexadecimal.
void Append(std::string& bytes, unsigned value, int count)
{
    for (; count > 0; --count, value >>= 8) bytes += char(value & 0xFF);
}

// Notes one after the other, each like a struck bar: a fast start, then fading.
std::string Sound(const std::vector<double>& notes_Hz, double note_s)
{
    // The samples are made first because the header needs their size.
    std::string samples;
    const int length = int(note_s * Rate_Hz);
    for (const double note_Hz : notes_Hz) {
        for (int i = 0; i < length; ++i) {
            const double time_s = double(i) / Rate_Hz;
            const double phase = 2 * std::numbers::pi * note_Hz * time_s;
            // Rises within 5 ms and fades to e^-4, about 2 %, while the last factor brings the end
            // down to zero, so that notes join without a click.
            const double loudness = std::min(time_s / 0.005, 1.0) * std::exp(-4 * time_s / note_s) * (1 - double(i) / length);
            const double wave = std::sin(phase) + 0.3 * std::sin(2 * phase) + 0.1 * std::sin(4 * phase);
            // The overtones add up to at most 1.4, so samples stay within 12600 and fit 16 bits.
            // The conversion to unsigned keeps the low two bytes of negative values right.
            Append(samples, unsigned(int(9000 * loudness * wave)), 2);
        }
    }
    std::string file = "RIFF";
    // What follows this field: 4 bytes of "WAVE", 24 of the format chunk, 8 of the data header,
    // then the samples.
    Append(file, unsigned(36 + samples.size()), 4);
    file += "WAVEfmt ";
    Append(file, 16, 4);             // length of the format
    Append(file, 1, 2);              // plain samples
    Append(file, 1, 2);              // one channel
    Append(file, Rate_Hz, 4);
    Append(file, 2 * Rate_Hz, 4);    // bytes per second
    Append(file, 2, 2);              // bytes per sample
    Append(file, 16, 2);             // bits per sample
    file += "data";
    Append(file, unsigned(samples.size()), 4);
    return file + samples;
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc != 2) Fail("soundfiles <program folder>");
    constexpr double C = 523.25, D = 587.33, E = 659.26, F = 698.46, G = 783.99, A = 880;
    struct Event {
        const char* file;
        std::vector<double> notes_Hz;
        double note_s;
    };
    // Doubling a frequency goes up an octave, halving goes down one. At 0.16 s a note has 3528
    // samples.
    const Event events[] = {
        {"welcome.wav", {C, E, G, 2 * C}, 0.16}, {"later.wav", {G, E, C}, 0.18},      {"break.wav", {A / 2, A / 4}, 0.12},
        {"optimum.wav", {C, G, 2 * C}, 0.15},    {"monkey.wav", {E, C, E, C}, 0.09},  {"laughter.wav", {G, F, E, D, C}, 0.08},
        {"trans0.wav", {D, D / 2}, 0.15},        {"brho1.wav", {C, D}, 0.14},         {"brho2.wav", {D, C}, 0.14},
        {"blin.wav", {2 * C}, 0.3},
    };
    for (const Event& event : events) {
        WriteFile(std::string(argv[1]) + "/bin/" + event.file, Sound(event.notes_Hz, event.note_s));
    }
}
