#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "plugins/TIFF/TiffFile.h"

// How the samples of one picture of a file lie, once decoded.
struct SampleLayout {
    static constexpr int kMostUsed = 4;

    explicit SampleLayout(const TiffFile& file);
    bool operator==(const SampleLayout&) const = default;

    int photometric, bits, samples, format;
    bool separatePlanes;
    bool alpha = false, premultiplied = false;  // of the sample after the colours
    bool rendered = false;  // the library turns it into RGBA, and the other members tell of that

    int Colours() const { return photometric == PHOTOMETRIC_RGB ? 3 : 1; }
    int UsedPlanes() const { return separatePlanes ? Colours() + alpha : 1; }
    bool Valid() const;
};

using PlaneRows = std::array<const uint8_t*, SampleLayout::kMostUsed>;  // one row of each plane that is used

// Turns a file's samples into the pixels of a bitmap: 1, 4 or 8 bits with a palette, or 24 or 32, blue first.
class PixelConverter {
public:
    explicit PixelConverter(const TiffFile& file);

    const SampleLayout& Layout() const { return layout_; }
    int Depth() const { return depth_; }
    const std::vector<uint32_t>& Palette() const { return palette_; }

    // Signed, real and very wide samples say nothing of their range: what is shown to Measure is stretched
    // from black to white.
    bool NeedsRange() const { return layout_.format != SAMPLEFORMAT_UINT || layout_.bits > 16; }
    void Measure(const PlaneRows& rows, uint32_t width);

    // Pixel `first + i` of the bitmap's row `out`, which was zeros, comes from column `columns[i]`.
    void Convert(const PlaneRows& rows, std::span<const uint32_t> columns, uint8_t* out, size_t first) const;
    // The colours of these columns, whatever the depth: alpha, red, green and blue from the highest byte
    // down.
    void Colours(const PlaneRows& rows, std::span<const uint32_t> columns, uint32_t* out) const;

private:
    // Its bytes are what the bitmap shows.
    bool HasPlainBytes() const { return layout_.bits == 8 && !layout_.separatePlanes && !NeedsRange(); }
    void ReadPalette(const TiffFile& file);
    uint64_t Raw(const PlaneRows& rows, uint32_t column, int sample) const;
    double Value(uint64_t raw) const;
    uint8_t Brightness(uint64_t raw) const;
    uint32_t Index(const PlaneRows& rows, uint32_t column) const;
    void PutColour(const PlaneRows& rows, uint32_t column, uint8_t* out) const;

    SampleLayout layout_;
    int depth_;
    std::vector<uint32_t> palette_, colours_;  // for the host; for every index
    double lowest_ = 0, highest_ = -1;
};
