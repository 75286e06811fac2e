/*
 * Turns a plug-in's "key=value" lines into settings for one map. Lee splits the text, and Apply
 * finds the key in two tables of member pointers or handles it by name. Keys that match nothing
 * are skipped, and limits are applied after the last line, so the order of the lines doesn't
 * affect them.
 */
#include "mapindex/host/TAdvancedDatosDibPlugIn.h"

namespace {

using Options = TAdvancedDatosDibPlugIn;

// Two keys may share a member, as both spellings of the border flag do.
constexpr std::pair<std::string_view, bool Options::*> kFlags[] = {
    {"constant_palete", &Options::constantPalette},
    {"cache_it", &Options::cache},
    {"cache_multithread", &Options::multithread},
    {"cache_canRecell", &Options::canRecell},
    {"reload", &Options::reload},
    {"barritas", &Options::progressBars},
    {"cutsborder", &Options::cutsBorder},
    {"cutsburder", &Options::cutsBorder},
    {"cache_disk", &Options::diskCache},
    {"copyright", &Options::copyright}};

constexpr std::pair<std::string_view, int Options::*> kNumbers[] = {
    {"cache_dx", &Options::cellWidth},      {"cache_dy", &Options::cellHeight},
    {"pixelformat", &Options::pixelFormat}, {"num_levels", &Options::levels},
    {"numcolors", &Options::colours},       {"concurrent", &Options::parallelZones}};

void Apply(Options& options, std::string_view key, const DString& value) {
    for (const auto& [name, flag] : kFlags)
        if (key == name) options.*flag = value.atoi() != 0;
    for (const auto& [name, number] : kNumbers)
        if (key == name) options.*number = value.atoi();
    if (key == "cache_quality") options.quality = value.atof();
    if (key == "copyrightdata") options.copyrightText = value;

    const TPalabrasStr items(value, ",");
    // A palette line replaces the colours so far, whereas scales from several lines add up.
    if (key == "palette") options.palette.clear();
    for (int i = 0; i < items.Numero; i++) {
        if (key == "palette") options.palette.push_back(uint32_t(DString(items[i]).ahextoi()));
        if (key == "layer_scales") options.layerScales.push_back(Datof(items[i]));
    }
}

}  // namespace

void TAdvancedDatosDibPlugIn::Lee(const DString& text) {
    if (!text.strlen()) return;
    layerScales.clear();
    const TPalabrasStr lines(text, "\r\n");
    for (int i = 0; i < lines.Numero; i++)
        if (const char* equals = std::strchr(lines[i], '=')) Apply(*this, {lines[i], equals}, equals + 1);
    parallelZones = std::clamp(parallelZones, 0, kMostParallelZones);
    // The count can't exceed the colours given: numcolors=256 with 16 palette entries becomes 16.
    colours = std::clamp(colours, 0, int(palette.size()));
}
