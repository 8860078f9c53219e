#include "windows/webpages.h"

#include "nucdata/element.h"
#include "platform/paths.h"
#include "platform/profile.h"
#include "platform/text.h"
#include "platform/user.h"

// Public services of nuclear data and chemistry.
static const char* KnownSite(const std::string& key)
{
    static constexpr struct { std::string_view key; const char* site; } sites[] = {
        {"NuclearData", "https://www.nndc.bnl.gov/"},
        {"NuclideInfo", "https://wwwndc.jaea.go.jp/"},
        {"TableOfIsotopes", "http://nucleardata.nuclear.lu.se/"},
        {"AtomicSpectra", "https://physics.nist.gov/"},
        {"Encyclopedia", "https://en.wikipedia.org/"},
        {"PeriodicTable", "https://environmentalchemistry.com/"}};
    for (auto& [known, site] : sites)
        if (known == key) return site;
    return "";
}

std::string LinkAddress(const std::string& key, const std::string& page)
{
    return PageAddress(ReadProfileText("Internet", key, KnownSite(key), Paths().userDir + "kovapp.ini"), page);
}

void OpenElementDataPageZ(User& user, const Celement& nucleus)
{
    user.OpenPage(LinkAddress("NuclearData", Format("nudat2/wcbyz.jsp?z=%d", nucleus.GetZ())));
}

void OpenNuclideDataPageZN(User& user, const Celement& nucleus)
{
    user.OpenPage(LinkAddress("NuclearData", Format("nudat2/reCenter.jsp?z=%d&n=%d", nucleus.GetZ(), nucleus.GetN())));
}

void OpenNuclideInfoPageZN(User& user, const Celement& nucleus)
{
    user.OpenPage(LinkAddress("NuclideInfo", Format("cgi-bin/nuclinfo2010?%d,%d", nucleus.GetZ(), nucleus.GetA())));
}

void OpenNuclideTablePageZA(User& user, const Celement& nucleus)
{
    user.OpenPage(LinkAddress("TableOfIsotopes", Format("toi/nuclide.asp?iZA=%d%04d", nucleus.GetZ(), nucleus.GetA())));
}

void OpenChemistryPage(User& user, const Celement& nucleus)
{
    user.OpenPage(LinkAddress("PeriodicTable", "yogi/periodic/" + Trim(nucleus.GetSymbol()) + ".html"));
}
