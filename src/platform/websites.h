#pragma once

#include <string>
#include <vector>

// Sites that buttons and menu entries lead to. The user's file "kovapp.ini" has their addresses in its section "Internet",
// and keeps an empty key for each that is not known.

struct WebSite {
    const char* key;
    const char* address;    // "" where the user has to set it
};
const std::vector<WebSite>& KnownSites();

// Address of a page: the site of the key with the page behind it, "" without a site.
std::string LinkAddress(const std::string& key, const std::string& page);
