#pragma once

// While the dialog of the Monte Carlo transmission is open, no other line may take the place of the present one.
inline bool& MonteCarloDialogOpen()
{
    static bool open = false;
    return open;
}
