#pragma once

#include "platform/options.h"

#include <cstdint>
#include <cstdio>
#include <string>

class MC_TransPlot;

// Writes a line for each ray while a run goes on: the chosen fields at the chosen locations.
class RayFileWriter {
public:
    // Opens the file and writes its head, which names the nucleus and the blocks of the record.
    RayFileWriter(const std::string& path, const s_RayFileData& settings, const MC_TransPlot& record);
    RayFileWriter(const RayFileWriter&) = delete;
    ~RayFileWriter() { Close(); }

    bool IsOpen() const { return file != nullptr; }
    // The last ray of the record; one that did not arrive only when all rays are asked for.
    void Add(const MC_TransPlot& record, bool arrived);
    bool IsComplete() const { return count >= settings.rayCount; }
    double GetPercent() const { return 100.0 * count / settings.rayCount; }
    int Close();    // returns the number of lines that could not be written; an older file stays when there are any

private:
    void WriteHead(const MC_TransPlot& record);
    double GetField(const MC_TransPlot& record, int field, int step) const;
    void Flush();

    s_RayFileData settings;
    char separator;
    std::string target, place;    // another file while an older one is there
    std::FILE* file = nullptr;
    std::string waiting;
    int count = 0, lost = 0;
};

// Brings counts, codes and places of stored settings into their ranges.
s_RayFileData RepairRayFileSettings(s_RayFileData settings);
