#pragma once

// A reader and a writer for each format of spectrumfile.h. Readers say what is wrong without the name of the file.

#include "spectra/files/spectrumfile.h"

SpectrumReading ReadAscii1D(std::string_view text);
SpectrumReading ReadAscii2D(std::string_view text);
SpectrumReading ReadZarlAscii(std::string_view text);
SpectrumReading ReadRootMacro(std::string_view text, int dimension);
SpectrumReading ReadSurpher(std::string_view bytes);
SpectrumReading ReadGanil(std::string_view bytes, int dimension);

std::string WriteAscii(const Spectrum& spectrum);
std::string WriteZarlAscii(const Spectrum& spectrum);
std::string WriteRootMacro(const Spectrum& spectrum, const std::string& name);
std::string WriteSurpher(const Spectrum& spectrum);
std::string WriteGanil(const Spectrum& spectrum, int* nextRunNumber, int& saturated);

// ---- what they share

inline SpectrumReading Refuse(std::string why) { return {{}, std::move(why)}; }
// What is wrong with a size that a file claims, "" when nothing is. Asked before memory is taken.
std::string FindSizeFault(double columns, double rows);
std::string TellBadLine(int number, const char* why);    // that ends the reading

// Takes the next number off a line. Blanks, tabs, commas, brackets and "|" separate. False: no finite number follows.
bool TakeNumber(std::string_view& line, double& value);
bool TakeQuoted(std::string_view& line, std::string& text);    // between the next two double quotes
std::string CountText(double count);    // six digits, and all those of a large one
