#pragma once

#include <string>

class Celement;
class User;

// Opens a page of one of the KnownSites(). Without an address the user is told which key of the settings he has to fill.
void OpenSite(User& user, const std::string& key, const std::string& page);
void OpenPageOrTell(User& user, const std::string& address, const std::string& key);

void OpenElementDataPageZ(User& user, const Celement& nucleus);     // all isotopes of the element
void OpenNuclideDataPageZN(User& user, const Celement& nucleus);    // a chart of nuclides, centred on it
void OpenNuclideInfoPageZN(User& user, const Celement& nucleus);
void OpenNuclideTablePageZA(User& user, const Celement& nucleus);
void OpenChemistryPage(User& user, const Celement& nucleus);        // the element in a periodic table
