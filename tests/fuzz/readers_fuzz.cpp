// Feeds damaged files to all readers of the experiment. With Clang:
//
//     cmake -B build/fuzz -G Ninja -DCMAKE_CXX_COMPILER=clang++ -DKOVA_FUZZ=ON
//     cmake --build build/fuzz --target readers_fuzz
//     build/fuzz/tests/fuzz/readers_fuzz FOLDER_WITH_SAMPLES
//
// A find becomes a case in tests/experiment.

#include "beamline/blocks/block_compound.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/optionsfile.h"
#include "fuzzfolder.h"
#include "scripteduser.h"

// The first byte chooses the reader.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0) return 0;
    CreateDefaultSetup();
    const std::string text(reinterpret_cast<const char*>(data + 1), size - 1);
    ScriptedUser user;
    switch (data[0] % 6) {
        case 0:
        case 1: ReadDocumentFile(user, {"", {10, 0, 6}, text}, FilePart::Document); break;
        case 2: ReadDocumentFile(user, {"", {10, 0, 6}, text}, FilePart::Configuration); break;
        case 3: ReadOldFormatFile(user, {"", {5, 0, 0}, text}, FilePart::Document); break;
        case 4: ReadAppendedBlocks(user, {"", {10, 0, 6}, text}, &Blocks().Stripper()); break;
        case 5: ReadOptionsFile(WriteSample(text));
    }
    // What was read is written; that must read back without a complaint about a value. From then on every save is the
    // same: the first one rounds to the digits of the file.
    const auto saveAndLoad = [&] {
        const std::string whole = MakeDocumentText(FilePart::Document);
        const std::string written = whole.substr(whole.find("\r\n["));    // without the date
        user.heard.clear();
        if (ReadDocumentFile(user, {"", {10, 0, 6}, written}, FilePart::Document) < 0) std::abort();
        for (const char* fault : {" is not a number", " is less than ", " is more than "}) {
            if (!user.heard.empty() && user.heard[0].find(fault) != std::string::npos) std::abort();
        }
        return written;
    };
    saveAndLoad();
    if (saveAndLoad() != saveAndLoad()) std::abort();
    return 0;
}
