/*
 * Turns RGBA pixels into the bytes of a GIF file in memory, with one palette for the whole
 * picture. EncodeGif drops more and more low bits until Quantise fits the colours into that
 * palette; then giflib compresses the indexes and hands its output to Append, which gathers it in
 * a string.
 */
#include "charts/web/GifWriter.h"

#include <gif_lib.h>

#include <array>
#include <cstdint>
#include <map>
#include <vector>

namespace {

constexpr int kColours = 256, kBits = 8, kTransparent = 0, kHalfOpaque = 128;

struct Indexed {
    std::array<GifColorType, kColours> palette{};
    std::vector<GifPixelType> pixels;
};

// Colours that differ only in their lowest bits become the first of them. False: they are still too many.
bool Quantise(std::string_view rgba, int droppedBits, Indexed& out) {
    // Index 0 is kept for transparent pixels, so the first colour gets 1, and the 256th distinct
    // key ends the pass.
    std::map<int, GifPixelType> indexes;
    out.pixels.clear();
    for (size_t at = 0; at + 3 < rgba.size(); at += 4) {
        const GifColorType colour{uint8_t(rgba[at]), uint8_t(rgba[at + 1]), uint8_t(rgba[at + 2])};
        if (uint8_t(rgba[at + 3]) < kHalfOpaque) {
            out.pixels.push_back(kTransparent);
            continue;
        }
        // With two bits dropped, 200 and 203 both give 50 and share an entry, while 204 gives 51.
        const int key =
            colour.Red >> droppedBits << 16 | colour.Green >> droppedBits << 8 | colour.Blue >> droppedBits;
        const auto [entry, isNew] = indexes.try_emplace(key, GifPixelType(indexes.size() + 1));
        if (indexes.size() == kColours) return false;
        if (isNew) out.palette[entry->second] = colour;
        out.pixels.push_back(entry->second);
    }
    return true;
}

int Append(GifFileType* gif, const GifByteType* bytes, int count) {
    static_cast<std::string*>(gif->UserData)->append(reinterpret_cast<const char*>(bytes), size_t(count));
    return count;
}

}  // namespace

std::string EncodeGif(int width, int height, std::string_view pixels) {
    Indexed picture;
    // Ends at eight dropped bits at the latest, when every key is 0.
    for (int dropped = 0; !Quantise(pixels, dropped, picture);) dropped++;
    std::string file;
    int error = 0;
    GifFileType* const gif = EGifOpen(&file, Append, &error);
    if (!gif) return {};
    EGifSetGifVersion(gif, true);
    const ColorMapObject palette{kColours, kBits, false, picture.palette.data()};
    const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 0, kTransparent};
    GifByteType extension[4];
    const int size = int(EGifGCBToExtension(&control, extension));
    const bool written = EGifPutScreenDesc(gif, width, height, kBits, kTransparent, &palette) &&
                         EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, size, extension) &&
                         EGifPutImageDesc(gif, 0, 0, width, height, false, nullptr) &&
                         EGifPutLine(gif, picture.pixels.data(), int(picture.pixels.size()));
    // The close stands first in the condition, so that it also runs after a failed write and `gif`
    // is released.
    return EGifCloseFile(gif, &error) && written ? file : std::string();
}
