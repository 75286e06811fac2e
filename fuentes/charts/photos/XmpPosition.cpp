#include "charts/photos/XmpPosition.h"

#include <algorithm>
#include <string>

#include "files/TFicheroZKV.h"

using namespace std::string_view_literals;

namespace {

constexpr auto kXmpHeader = "http://ns.adobe.com/xap/1.0/\0"sv;
constexpr std::string_view kProperties[] = {"exif:GPSLatitude", "exif:GPSLongitude", "exif:GPSAltitude",
                                            "exif:GPSAltitudeRef"};

// The end of a property whose name begins at `at`: an element or an attribute. 0: it is neither.
size_t EndOfProperty(std::string_view packet, size_t at, std::string_view name) {
    const size_t value = at + name.size() + 1;
    if (at == 0 || value >= packet.size()) return 0;
    if (packet[value - 1] == '>' && packet[at - 1] == '<') {
        const std::string closing = "</" + std::string(name) + ">";
        const size_t end = packet.find('<', value);
        return end != packet.npos && packet.substr(end).starts_with(closing) ? end + closing.size() : 0;
    }
    const char quote = packet[value];
    if (packet[value - 1] != '=' || (quote != '"' && quote != '\'')) return 0;
    return packet.find(quote, value + 1) + 1;
}

void AddProperties(std::string_view packet, long long place, std::vector<FilePart>& found) {
    for (const std::string_view name : kProperties)
        for (size_t at = 0; (at = packet.find(name, at)) != packet.npos; at++)
            if (const size_t end = EndOfProperty(packet, at, name)) {
                const size_t start = at - (packet[at - 1] == '<');
                found.push_back({place + int(start), int(end - start)});
            }
}

}  // namespace

std::vector<FilePart> XmpPositions(TFicheroZKV& jpeg) {
    constexpr uint8_t kPrefix = 0xFF, kApp1 = 0xE1, kEndOfImage = 0xD9, kStartOfScan = 0xDA;
    std::vector<FilePart> found;
    uint8_t head[4];
    for (long long at = 2; jpeg.LeeBytesPos(at, head, sizeof head) && head[0] == kPrefix;) {
        const int size = head[2] << 8 | head[3];
        if (head[1] == kPrefix) {  // a fill byte
            at++;
            continue;
        }
        if (head[1] == kStartOfScan || head[1] == kEndOfImage || size < 2) break;
        std::string packet(head[1] == kApp1 ? size_t(size) - 2 : 0, '\0');
        if (jpeg.LeeTokenBin(packet.data(), std::ssize(packet)) && packet.starts_with(kXmpHeader))
            AddProperties(packet, at + std::ssize(head), found);
        at += size + 2;
    }
    std::ranges::sort(found, {}, &FilePart::start);
    return found;
}
