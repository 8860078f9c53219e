#pragma once

#include "ui/commands.h"

enum { OpenKinematicsCalculator = 8899, OpenLabCmConverter = 19001 };

void BindKinematicsCalculators(Host host);
