#include "nucdata/tables/shell.h"

#include <cstdio>

#include <algorithm>
#include <cstdlib>

namespace {

struct Orbital {
    int n, l, twoJ;
};

constexpr Orbital FillingOrder[] = {
    {1, 0, 1},  {1, 1, 3},  {1, 1, 1},  {1, 2, 5},  {2, 0, 1},  {1, 2, 3},  {1, 3, 7},  {2, 1, 3},  {1, 3, 5},
    {2, 1, 1},  {1, 4, 9},  {1, 4, 7},  {2, 2, 5},  {2, 2, 3},  {3, 0, 1},  {1, 5, 11}, {1, 5, 9},  {2, 3, 7},
    {2, 3, 5},  {3, 1, 3},  {3, 1, 1},  {1, 6, 13}, {2, 4, 9},  {3, 2, 5},  {1, 6, 11}, {2, 4, 7},  {4, 0, 1},
    {3, 2, 3},  {1, 7, 15}, {1, 7, 13}, {2, 5, 11}, {2, 5, 9},  {3, 3, 7},  {3, 3, 5},  {4, 1, 3},  {4, 1, 1},
    {1, 8, 17}, {1, 8, 15}, {2, 6, 13}, {2, 6, 11}, {3, 4, 9},  {3, 4, 7},  {4, 2, 5},  {4, 2, 3},  {5, 0, 1},
    {1, 9, 19}, {1, 9, 17}, {2, 7, 15}, {2, 7, 13}, {3, 5, 11}, {3, 5, 9},  {4, 3, 7},  {4, 3, 5},  {5, 1, 3},
    {5, 1, 1}};

}  // namespace

std::string SubLevel::GetText() const
{
    char text[40];
    std::snprintf(text, sizeof text, "%d %c %d/2     [%d/%d]", n, "spdfghijlmn"[l], twoJ, place, GetCapacity());
    return text;
}

std::optional<SubLevel> Shell::GetLevelOfNucleon(int number)
{
    if (number < 1 || number > 200) return {};
    int filled = 0;
    for (const Orbital& orbital : FillingOrder) {
        const int capacity = orbital.twoJ + 1;
        if (number <= filled + capacity) {
            return SubLevel{orbital.n, orbital.l, orbital.twoJ, filled + capacity, number - filled};
        }
        filled += capacity;
    }
    return {};
}

int Shell::CountValence(int number)
{
    int least = number;
    for (int magic : {2, 8, 20, 28, 50, 82, 126, 184}) least = std::min(least, std::abs(number - magic));
    return least;
}
