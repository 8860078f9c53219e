/*
 * Gives the program's options new values by way of a collected copy: each key of the options file
 * picks a field in it, the field's type decides the new value, and the program takes the copy back
 * at the end.
 */
#pragma once

#include "experiment/storedoptions.h"

#include <cmath>

// Another value that the key may have.
inline void ChangeOption(const OptionKey& key, StoredOptions& stored)
{
    if (const auto* of = std::get_if<FieldOf<int>>(&key.field)) {
        int& value = (*of)(stored);
        // At the upper limit it steps down: with high 5, 4 becomes 5 but 5 becomes 4.
        value = value + 1 <= key.high ? value + 1 : value - 1;
    } else if (const auto* of = std::get_if<FieldOf<double>>(&key.field)) {
        double& value = (*of)(stored);
        const double more = std::abs(value) < 1e-3 ? value * 2 : value * 1.25 + 0.5;
        // 4 becomes 5.5 if high allows it, else 2. Zero stays zero when doubled or halved, so the
        // next line makes it 1.
        value = more != value && more <= key.high ? more : value / 2;
        if (value == 0) value = 1;
    } else if (const auto* of = std::get_if<FieldOf<Colour>>(&key.field)) {
        (*of)(stored) = {1, 2, 3};
    } else if (const auto* of = std::get_if<FieldOf<DateDMY>>(&key.field)) {
        (*of)(stored) = {29, 2, 2024};
    } else {
        std::get<FieldOf<std::string>>(key.field)(stored) = "Z9";
    }
}

// Every option of the program off its default.
inline void ChangeEveryOption()
{
    StoredOptions changed = CollectStoredOptions();
    for (const OptionSection& section : OptionsFileSections()) {
        for (const OptionKey& key : section.keys) {
            const bool isFixed = key.low == key.high;    // one value only, or never read
            if (!isFixed) ChangeOption(key, changed);
        }
    }
    // Set after the loop, so 0 stands whatever the loop made of it.
    changed.options.EquilThickness = 0;
    ApplyStoredOptions(changed);
}
