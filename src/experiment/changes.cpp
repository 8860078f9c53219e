#include "experiment/changes.h"

ChangeFlags& ChangedOptions()
{
    static ChangeFlags flags;
    return flags;
}

void MarkChanged(int bit) { ChangedOptions().first |= 1u << bit; }

void MarkChanged2(int bit) { ChangedOptions().second |= 1u << bit; }
