#pragma once

#include "ui/dialog.h"

struct BeamTime;

// How long the facility runs, and how many events make a new isotope.
class TVEDOisoDlg : public Dialog {
public:
    enum { Days = 101, Events = 102 };
    TVEDOisoDlg(Host host, BeamTime& time);
};
