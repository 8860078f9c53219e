// Feeds damaged files to the readers of data: databases, maps, masses, cross sections, calibrations, degrader profiles.
// Built and run as readers_fuzz.

#include "beamline/blocks/block_delay.h"
#include "beamline/blocks/calibrationtable.h"
#include "beamline/blocks/curvedprofile.h"
#include "evaporation/abrasionablation.h"
#include "fuzzfolder.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "platform/dbase.h"

#include <sstream>

static void UseDatabase(const std::string& path)
{
    DBF file;
    file.path = path;
    // Anything but 0 means that the file was refused, and then there is nothing to use.
    if (d_open(file) != 0) return;
    // The count comes from the damaged file and may be huge, so 20 records are enough. Records and
    // fields are numbered from 1.
    for (int record = 1; record <= std::min(file.count, 20); ++record) {
        for (int field = 1; field <= file.FieldCount(); ++field) d_gettext(file, record, field);
    }
    d_find(file, 82126, true);
    d_sorting(file);
    d_delrec(file);
    d_copy(file);
}

// Reads a profile and, if it is accepted, writes it and reads the result into a new object. A
// refused sample is no find; an accepted one that cannot be read back ends the process, which the
// fuzzer reports.
template <class Profile>
static void UseProfile(const std::string& text)
{
    Profile profile;
    std::istringstream in(text);
    std::string error;
    if (profile.Read(in, error) != 1) return;
    std::ostringstream out;
    profile.Write(out);
    std::istringstream again(out.str());
    if (Profile().Read(again, error) != 1) std::abort();    // what is saved can be read
}

// The first byte chooses the reader.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // Without a first byte there is no reader to choose, and size - 1 below would wrap around.
    if (size == 0) return 0;
    const std::string text(reinterpret_cast<const char*>(data + 1), size - 1), path = WriteSample(text);
    std::string problems;
    // The remainder sends each byte value to one of the cases: 16 gives 7, the curved profile. A
    // further reader needs a larger divisor as well as its case.
    switch (data[0] % 9) {
        case 0: UseDatabase(path); break;
        case 1: IsotopeMap().Read(path); break;
        case 2: s_me_table().Read(path, &problems); break;
        case 3: CSfile().ReadText(text); break;
        case 4: DifCcross().ReadFile(path); break;
        case 5: ReadInitialSet(path, problems); break;
        case 6: {
            CalibrationTable table;
            // An empty result of Read means no error; the lookup is tried on accepted tables
            // alone.
            if (table.Read(path).empty()) table.Lookup(CalibrationTable::Column(0), CalibrationTable::Column(1), 1.5);
            EfficiensyRegionFile().SetFileName(path, true);
            break;
        }
        case 7: UseProfile<CurvedProfile>(text); break;
        case 8: UseProfile<CustomShape>(text); break;
    }
    return 0;
}
