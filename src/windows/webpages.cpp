/*
 * Builds page paths from the numbers or the symbol of a nucleus and opens them at a site found by
 * its key. The functions for a nucleus go through OpenSite, which hands the address to
 * OpenPageOrTell; an empty address ends in a note that names the missing key.
 */
#include "windows/webpages.h"

#include "nucdata/element.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/user.h"
#include "platform/websites.h"

void OpenSite(User& user, const std::string& key, const std::string& page)
{
    OpenPageOrTell(user, LinkAddress(key, page), key);
}

void OpenPageOrTell(User& user, const std::string& address, const std::string& key)
{
    if (!address.empty()) return user.OpenPage(address);
    user.Show(Box::Note,
              "No address is set for this page.\nTo set one, write a line\n" + key
                  + "=https://...\ninto the section [Internet] of the file\n" + Paths().userDir + "kovapp.ini",
              "Help");
}

void OpenElementDataPageZ(User& user, const Celement& nucleus)
{
    OpenSite(user, "NuclearData", Format("nudat2/wcbyz.jsp?z=%d", nucleus.GetZ()));
}

void OpenNuclideDataPageZN(User& user, const Celement& nucleus)
{
    OpenSite(user, "NuclearData", Format("nudat2/reCenter.jsp?z=%d&n=%d", nucleus.GetZ(), nucleus.GetN()));
}

void OpenNuclideInfoPageZN(User& user, const Celement& nucleus)
{
    OpenSite(user, "NuclideInfo", Format("cgi-bin/nuclinfo2010?%d,%d", nucleus.GetZ(), nucleus.GetA()));
}

// The mass number is padded to four digits, so that Z and A stay separable in one number: Z = 92
// and A = 238 give 920238.
void OpenNuclideTablePageZA(User& user, const Celement& nucleus)
{
    OpenSite(user, "TableOfIsotopes", Format("toi/nuclide.asp?iZA=%d%04d", nucleus.GetZ(), nucleus.GetA()));
}

void OpenChemistryPage(User& user, const Celement& nucleus)
{
    OpenSite(user, "PeriodicTable", "yogi/periodic/" + Trim(nucleus.GetSymbol()) + ".html");
}
