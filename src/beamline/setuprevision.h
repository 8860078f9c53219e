#pragma once

// Grows whenever the set-up changes or another one is loaded. Who keeps pointers to blocks, or figures taken from them,
// keeps this number with them.
inline unsigned& SetupRevision()
{
    static unsigned revision = 0;
    return revision;
}

// Another one for each document that is opened.
inline unsigned& DocumentNumber()
{
    static unsigned number = 0;
    return number;
}
