#pragma once

#include "beamline/setuprevision.h"

#include <optional>
#include <string>
#include <type_traits>

// What a tool remembers of its last use, to begin with it the next time. It belongs to the document and, where the key
// tells them, to the beam, the target and the fragment that it was made for. With others it begins as in a new program.
//
//     static LastChoice<BatchSettings, GetReactionKey> last;
//     if (last->Z1 == 0) propose a rectangle of nuclei

inline unsigned GetDocumentKey() { return DocumentNumber(); }

struct ReactionKey {
    unsigned document;
    int mechanism, beamZ, beamN;
    double energy_MeVu;
    std::string target;    // its formula
    bool operator==(const ReactionKey&) const = default;
};
ReactionKey GetReactionKey();

struct FragmentKey {
    ReactionKey reaction;
    int Z, N;    // of the setting fragment
    bool operator==(const FragmentKey&) const = default;
};
FragmentKey GetFragmentKey();

// Where only the tool knows the key, it says it each time.
template <class Choice, class Key>
class ChoiceByKey {
public:
    Choice& For(Key now)
    {
        if (madeFor != now) {
            choice = {};
            madeFor = std::move(now);
        }
        return choice;
    }

private:
    Choice choice{};
    std::optional<Key> madeFor;
};

template <class Choice, auto getKey = &GetDocumentKey>
class LastChoice {
public:
    Choice& operator*() { return kept.For(getKey()); }
    Choice* operator->() { return &**this; }

private:
    ChoiceByKey<Choice, std::invoke_result_t<decltype(getKey)>> kept;
};
