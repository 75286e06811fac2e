/*
 * Looks for the bounds element in the first 4096 bytes of an OSM file and turns its four
 * attributes into a rectangle, or gives nothing if one is missing or implausible.
 */
#include "vectormaps/ExtractBounds.h"

#include <charconv>
#include <fstream>

#include "base/TStringNomFitx.h"

std::optional<TRectCoord> ExtractBounds(const TStringNomFitx& file) {
    constexpr size_t kHead = 4096;
    if (!file.es_extension("OSM")) return {};
    std::string head(kHead, '\0');
    std::ifstream stream(file.c_str(), std::ios::binary);
    stream.read(head.data(), kHead);
    // A file that can't be opened leaves no text, and so no bounds.
    head.resize(size_t(stream.gcount()));
    const size_t begin = head.find("<bounds "), end = head.find('>', begin);
    if (begin == head.npos || end == head.npos) return {};
    const std::string_view element = std::string_view(head).substr(begin, end - begin);
    const auto degrees = [&](std::string_view name) {
        const size_t at = element.find(name);
        // Stays so if the attribute is missing or no number.
        double value = NAN;
        if (at != element.npos) {
            // For minlat that is 6 + 2 characters on; the number ends at the closing quote.
            const char* const first =
                element.data() + at + name.size() + 2;  // behind the equals sign and quote
            if (first < element.data() + element.size())
                std::from_chars(first, element.data() + element.size(), value);
        }
        return value;
    };
    const double south = degrees("minlat"), west = degrees("minlon"), north = degrees("maxlat"),
                 east = degrees("maxlon");
    // Put as a negation, so that NAN is refused, too.
    if (!(south >= -90 && south < north && north <= 90 && west >= -180 && west < east && east <= 180))
        return {};
    TRectCoord bounds;
    bounds.Importa_LatLon84(west, south, east, north);
    return bounds;
}
