#include "platform/websites.h"

#include "platform/paths.h"
#include "platform/profile.h"
#include "platform/text.h"

#include <algorithm>

const std::vector<WebSite>& KnownSites()
{
    static const std::vector<WebSite> sites = {
        {"NuclearData", "https://www.nndc.bnl.gov/"},
        {"NuclideInfo", "https://wwwndc.jaea.go.jp/"},
        {"TableOfIsotopes", "http://nucleardata.nuclear.lu.se/"},
        {"AtomicSpectra", "https://physics.nist.gov/"},
        {"Encyclopedia", "https://en.wikipedia.org/"},
        {"PeriodicTable", "https://environmentalchemistry.com/"},
        {"HomePage", ""},
        {"KnowledgeBase", ""},
        {"Contact", ""},
        {"RatesServer", ""},
        {"BeamListZARL", ""},
        {"BeamListEurope", ""},
        {"BeamListRIKEN", ""},
        {"IsotopeDiscovery", ""},
        {"MassTables", ""},
        {"ThreeBodyKinematics", ""},
        {"PartnerFusion", ""},
        {"PartnerFission", ""},
        {"PartnerEvaporation", ""}};
    return sites;
}

std::string LinkAddress(const std::string& key, const std::string& page)
{
    const auto known = std::ranges::find_if(KnownSites(), [&](const WebSite& site) { return site.key == key; });
    const char* const otherwise = known == KnownSites().end() ? "" : known->address;
    return PageAddress(ReadProfileText("Internet", key, otherwise, Paths().userDir + "kovapp.ini"), page);
}
