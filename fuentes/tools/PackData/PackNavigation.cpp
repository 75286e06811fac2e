/*
 * Draws two zips of PNG pictures, by day and by night, from one SVG, and packs one tar of MP3
 * phrases for each language column of a table. Draw renders the whole SVG once per symbol it
 * finds, and PackVoices sends a column's phrases through Speak and hands the results to Tar. The
 * packer at the end reads the SVG once for both looks, then does the voices.
 */
#include <cstdio>
#include <numeric>
#include <regex>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The pictures of turn instructions, by day and by night, and the packs of the voice that speaks them.

namespace {

using namespace words;
using Entries = std::vector<std::pair<std::string, std::string>>;

const Path kPictures = "navigation/pictures.svg", kVoices = "navigation/voices.txt";

Entries Draw(Packing& p, const std::string& svg, const std::string& look) {
    const std::string side = "128", start = svg.substr(0, svg.rfind("</svg>"));
    // An id that begins with an underscore is passed over, so such a symbol gets no picture of its
    // own.
    const std::regex symbol("<symbol id=\"([^_\"][^\"]*)\"");
    Entries drawn;
    for (std::sregex_iterator found(svg.begin(), svg.end(), symbol), end; found != end; ++found) {
        const std::string name = (*found)[1];
        std::string shown = start + "<use href=\"#" + name + "\"/></svg>";
        // The class goes in at the first space of the text, so that space must be inside the svg
        // element's own tag, with no XML declaration before it.
        shown.insert(shown.find(' '), " class=\"" + look + "\"");
        drawn.emplace_back(name + ".png", p.Convert(shown, {"rsvg-convert", "-w", side, "-h", side}));
    }
    return drawn;
}

std::string Tar(const Entries& entries) {
    constexpr size_t kBlock = 512, kModeAt = 100, kSizeAt = 124, kTimeAt = 136, kSumAt = 148, kKindAt = 156,
                     kMagicAt = 257;
    std::string tar;
    for (const auto& [name, bytes] : entries) {
        std::string head(kBlock, '\0');
        const auto put = [&](size_t at, const std::string& text) { head.replace(at, text.size(), text); };
        const auto putOctal = [&](size_t at, int digits, size_t value) {
            std::snprintf(&head[at], digits + 1, "%0*zo", digits, value);
        };
        // The sum field holds spaces until the sum is taken, as tar demands. The length of 8 keeps
        // the NUL inside the magic, where a plain literal would end.
        put(0, name), put(kModeAt, "0000644"), put(kSumAt, "        "), put(kKindAt, "0"),
            put(kMagicAt, {"ustar\0"
                           "00",
                           8});
        putOctal(kSizeAt, 11, bytes.size()), putOctal(kTimeAt, 11, 0);
        putOctal(kSumAt, 6,
                 std::accumulate(head.begin(), head.end(), size_t{0},
                                 [](size_t sum, unsigned char c) { return sum + c; }));
        // Contents are filled up to whole blocks: 600 bytes get 424 zeros, while 512 get none
        // because of the outer remainder.
        tar += head + bytes + std::string((kBlock - bytes.size() % kBlock) % kBlock, '\0');
    }
    return tar + std::string(2 * kBlock, '\0');
}

// Without a pause at the end, so that the next phrase follows closely.
std::string Speak(Packing& p, const std::string& phrase, const std::string& voice) {
    const std::string wave =
        p.Convert(phrase, {"espeak-ng", "-v", voice, "-s", "155", "-z", "--stdin", "--stdout"});
    return p.Convert(wave, {"lame", "--quiet", "-b", "48", "-t", "-", "-"});
}

void PackVoices(Packing& p) {
    const std::vector<PackLine> lines = p.Lines(kVoices);
    const std::vector<std::string> languages = Split(lines.at(0).text, '|');
    // The first line heads the columns with a code and a voice, and its first cell is unused. A
    // row with a wrong number of cells is met in the first language, before any tar is written.
    for (size_t column = 1; column < languages.size(); column++) {
        const std::vector<std::string> codeAndVoice = Split(languages[column], ' ');
        Entries spoken;
        for (const PackLine& line : std::vector(lines.begin() + 1, lines.end())) {
            const std::vector<std::string> cells = Split(line.text, '|');
            if (cells.size() != languages.size())
                return p.Error(kVoices, line.number, "each language needs its words");
            spoken.emplace_back(cells[0] + ".mp3", Speak(p, cells[column], codeAndVoice.back()));
        }
        p.Write("symbols/sounds/store/" + codeAndVoice.front() + "1.tar", Tar(spoken));
    }
}

const Packer packer("Navigation", {"navigation"}, [](Packing& p) {
    const std::string svg = p.Read(kPictures);
    p.WriteZip("symbols/navigation.zip", Draw(p, svg, "day"));
    p.WriteZip("symbols/navigation_night.zip", Draw(p, svg, "night"));
    PackVoices(p);
});

}  // namespace
