#pragma once

// How many tables of user cross sections are open. While there is one, the question for the range of a model run does
// not offer to type a value.
inline int& UserCSDialogOpen()
{
    static int count = 0;
    return count;
}
