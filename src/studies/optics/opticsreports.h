#pragma once

#include "beamline/optics/matrixreport.h"

// The optical blocks of the line as lines of text.

// These change nothing. The first is in cm and mrad.
MapReport ListMatrixElements(const std::string& documentName);
MapReport ListQuadsAndDipoles(const std::string& documentName);

// These bring the maps of the blocks up to date, from their linked files or from their fields, and tell what happened.
// The rates calculated before are wrong afterwards.
MapReport UploadCosyLinks(const std::string& programCaption);
MapReport RecalculateEBlocks(const std::string& programCaption);
