// Feeds damaged files to the readers of spectra and peak lists, and what they accept to the search and the writers.
// Built and run as readers_fuzz.

#include "spectra/files/formats.h"
#include "spectra/search/peaklist.h"

#include <cstdint>
#include <cstdlib>

// The first byte chooses the reader.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const G_spectre files[] = {{1, "a.txt"}, {1, "a.spa"}, {1, "a.1d"}, {1, "a.root"}, {2, "a.txt"},
                                      {2, "a.spa"}, {2, "a.2d"}, {2, "a.root"}, {2, "a.grd"}};
    if (size == 0) return 0;
    const std::string_view content(reinterpret_cast<const char*>(data + 1), size - 1);
    const size_t reader = data[0] % (std::size(files) + 1);
    if (reader == std::size(files)) {
        std::string problem;
        ReadPeakList(content, problem);
        return 0;
    }
    const auto [spectrum, message] = ParseSpectrum(files[reader], content);
    if (!spectrum && message.empty()) std::abort();
    if (!spectrum || spectrum->counts.size() > 4096) return 0;
    const PeakSearchResult result = *RunPeakSearch(*spectrum, {});
    WriteResultList(*spectrum, result);
    const Spectrum model = MakeModelSpectrum(*spectrum, result);
    int saturated = 0;
    WriteAscii(model), WriteZarlAscii(model), WriteRootMacro(model, "a"), WriteGanil(model, nullptr, saturated);
    return 0;
}
