#pragma once

#include <string>
#include <vector>

// Turns an input deck of the beam-optics code TRANSPORT into a line of blocks.

struct TransportElement {
    int type = 0, subType = 0;
    bool active = true;
    std::string text, label;    // as it stands in the deck; its name
    double values[10];    // NoValue where none was given; the first is the type code
};

struct TransportDeck {
    std::string title;
    std::vector<TransportElement> elements;
    std::vector<std::string> skipped;    // what has no place in the line, for the user
};

// Returns what is wrong with the text, or "" and the deck.
std::string ReadTransportDeck(const std::string& text, TransportDeck& deck);

// Replaces everything behind the stripper by the elements of the deck and sets the beam from its BEAM element. Kinds of
// elements that have no block here are added to the skipped ones.
void BuildFromTransport(TransportDeck& deck);
