/*
 * Keeps the settings of the peak search in an ini file and fits its windows to the axes of a
 * spectrum. ForEachKey ties each setting to its section and key, and both Read and Write go
 * through it. Widths are in channels in the file and in axis units in memory: Write divides by
 * channel, and after Read, where channel is 1, KeepChannels scales them to an axis.
 */
#include "spectra/search/searchsettings.h"

#include "platform/paths.h"
#include "platform/profile.h"
#include "platform/text.h"
#include "spectra/spectrum.h"

#include <algorithm>
#include <cmath>
#include <utility>

void SearchWindow::KeepChannels(const SpectrumAxis& axis)
{
    const double width = std::abs(axis.step);
    // exchange returns the old width while storing the new one: sigma 10 at 1 per channel becomes
    // 5 at 0.5, still ten channels.
    if (width > 0) sigma *= width / std::exchange(channel, width);
}

void SearchWindow::ClampTo(const SpectrumAxis& axis)
{
    min = min == -Open ? axis.min : std::max(min, axis.min);
    max = max == Open ? axis.max : std::min(max, axis.max);
    // A window wholly outside the axis opens again: on an axis from 0 to 100, 200 to 300 has min
    // reset here, and -50 to -10 has max reset by the next line.
    if (max < min) min = axis.min;
    if (max < min) max = axis.max;
}

std::string SettingText(double value)
{
    int decimals = 3;
    while (decimals < 12 && std::abs(std::remainder(value * std::pow(10., decimals), 1)) > 1e-6) ++decimals;
    return Format("%.*f", decimals, value);
}

template <class Settings, class F> static void ForEachKey(Settings& s, F visit)
{
    visit("Sizes", "xmin", s.x.min), visit("Sizes", "xmax", s.x.max), visit("Sizes", "xsigma", s.x.sigma);
    visit("Sizes", "ymin", s.y.min), visit("Sizes", "ymax", s.y.max), visit("Sizes", "ysigma", s.y.sigma);
    visit("Search", "minbipeak", s.minbipeak), visit("Search", "bi_step", s.bi_step);
    visit("Search", "stepave", s.stepave), visit("Search", "level", s.level), visit("Search", "siglevel", s.siglevel);
    visit("Search", "sigave", s.sigave), visit("Search", "piklev", s.piklev), visit("Search", "coefsi", s.coefsi);
    visit("Search", "SubstractBackground", s.subtractBackground), visit("Search", "Nrun", s.nextRunNumber);
}

std::string PeakSearchSettings::GetPath() { return Paths().userDir + "bi.ini"; }

PeakSearchSettings PeakSearchSettings::Read()
{
    const ProfileFile file = ProfileFile::Load(GetPath());
    PeakSearchSettings settings;
    ForEachKey(settings, [&]<class T>(const char* section, const char* key, T& value) {
        // The bound keeps the cast within int; a missing or larger number leaves the default.
        if (const std::optional<double> number = file.GetNumber(section, key); number && std::abs(*number) < 2e9)
            value = static_cast<T>(*number);
    });
    // Of the windows only sigma is kept from the file; the limits just read are dropped.
    for (SearchWindow* window : {&settings.x, &settings.y}) *window = {.sigma = window->sigma};
    return settings;
}

bool PeakSearchSettings::Write() const
{
    ProfileFile file = ProfileFile::Load(GetPath());
    PeakSearchSettings inChannels = *this;
    for (SearchWindow* window : {&inChannels.x, &inChannels.y}) window->sigma /= window->channel;
    ForEachKey(inChannels, [&]<class T>(const char* section, const char* key, const T& value) {
        file.Set(section, key, std::is_integral_v<T> ? std::to_string(static_cast<int>(value)) : SettingText(value));
    });
    return file.Save(GetPath());
}
