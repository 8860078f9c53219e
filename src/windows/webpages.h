#pragma once

#include <string>

class Celement;
class User;

// Pages of outside services. Another site can be set in the section "Internet" of the settings of the program. Where none
// is known, User::OpenPage says so.

// Address of a page: the site of the key with the page behind it, "" without a site.
std::string LinkAddress(const std::string& key, const std::string& page);

void OpenElementDataPageZ(User& user, const Celement& nucleus);     // all isotopes of the element
void OpenNuclideDataPageZN(User& user, const Celement& nucleus);    // a chart of nuclides, centred on it
void OpenNuclideInfoPageZN(User& user, const Celement& nucleus);
void OpenNuclideTablePageZA(User& user, const Celement& nucleus);
void OpenChemistryPage(User& user, const Celement& nucleus);        // the element in a periodic table
