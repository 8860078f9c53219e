#pragma once

// Tells the panes which dialogs edit the optical blocks.
void BindOpticsDialogs();
