/*
 * Turns decoded TIFF samples of many layouts into pixels of 1, 4, 8, 24 or 32 bits. SampleLayout
 * settles from the tags how samples lie; PixelConverter derives the output depth from it and
 * builds a colour table for pictures of one sample per colour. Convert and Colours take short cuts
 * for plain bytes, and otherwise get each sample through Raw and, unless it is an index, scale it
 * in Brightness. Where values need a range, Measure must have gone over the rows before, since
 * Brightness relies on the lowest and highest it found.
 */
#include "plugins/TIFF/Pixels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

// Multiplying a grey by kGreyStep puts it into all three colour bytes: 0x80 becomes 0x808080.
constexpr uint32_t kFull = 255, kGreyStep = 0x010101;

template <class T>
T Load(const uint8_t* row, size_t index) {
    T value;
    // Copied, since a row needn't be aligned for T. The index counts samples, not bytes.
    std::memcpy(&value, row + index * sizeof value, sizeof value);
    return value;
}

int DepthOf(const SampleLayout& layout) {
    // A fourth sample beside three colours gives 32 bits even if it isn't known as alpha;
    // PutColour then writes it as opaque. Rendered pictures have four samples too, but go out with
    // 24 bits.
    if (layout.alpha || (layout.samples == 4 && layout.Colours() == 3 && !layout.rendered)) return 32;
    if (layout.Colours() == 3) return 24;
    if (layout.bits == 1) return 1;
    if (layout.photometric != PHOTOMETRIC_PALETTE) return 8;
    // Indices of more than 8 bits don't fit a palette picture, so their colours are written out
    // instead.
    return layout.bits <= 4 ? 4 : layout.bits <= 8 ? 8 : 24;
}

std::vector<uint32_t> ColourMap(const TiffFile& file, size_t count) {
    std::vector<uint32_t> colours(count);
    uint16_t *red, *green, *blue;
    // Without a colour map every entry stays black.
    if (!TIFFGetField(file, TIFFTAG_COLORMAP, &red, &green, &blue)) return colours;
    const auto wide = [count](const uint16_t* values) {
        return *std::max_element(values, values + count) > kFull;
    };
    // Values are meant to use all 16 bits, and 65535 >> 8 gives 255. A map with nothing above 255
    // holds 8 bit values already, and shifting would turn it black.
    const int shift = wide(red) || wide(green) || wide(blue) ? 8 : 0;
    for (size_t i = 0; i < count; i++)
        colours[i] = red[i] >> shift << 16 | green[i] >> shift << 8 | blue[i] >> shift;
    return colours;
}

}  // namespace

SampleLayout::SampleLayout(const TiffFile& file)
    : photometric(file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC)),
      bits(file.Field<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1)),
      samples(file.Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1)),
      format(file.Field<uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT)),
      separatePlanes(file.Field<uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE) {
    const int compression = file.Field<uint16_t>(TIFFTAG_COMPRESSION);
    if (photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG && !separatePlanes) {
        // The JPEG decoder then delivers RGB itself. The setting belongs to the handle, so a newly
        // opened one must pass through here before it is read, as it does in TiffLevel::Decode.
        TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        photometric = PHOTOMETRIC_RGB;
    }
    if (format == SAMPLEFORMAT_VOID) format = SAMPLEFORMAT_UINT;
    // Kinds numbered above the palette, such as CMYK or Lab, are left to libtiff's RGBA reader.
    // From here on the fields describe its output and not the file.
    if (photometric > PHOTOMETRIC_PALETTE) {
        rendered = true;
        photometric = PHOTOMETRIC_RGB, bits = 8, samples = 4, format = SAMPLEFORMAT_UINT,
        separatePlanes = false;
        return;
    }
    uint16_t extraCount = 0, *extras = nullptr;
    if (samples > Colours() && TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &extraCount, &extras) &&
        extraCount > 0) {
        // Only the first extra sample can be alpha; it comes right after the colours, where
        // PutColour reads it.
        premultiplied = extras[0] == EXTRASAMPLE_ASSOCALPHA;
        alpha = premultiplied || extras[0] == EXTRASAMPLE_UNASSALPHA;
    }
}

bool SampleLayout::Valid() const {
    if (samples < Colours() || bits < 1) return false;
    if (format == SAMPLEFORMAT_IEEEFP)
        return (bits == 32 || bits == 64) && photometric != PHOTOMETRIC_PALETTE;
    if (format != SAMPLEFORMAT_UINT && format != SAMPLEFORMAT_INT) return false;
    // A palette ends at 16 bits, which already means a table of 65536 colours.
    return bits <= 16 || (bits == 32 && photometric != PHOTOMETRIC_PALETTE);
}

PixelConverter::PixelConverter(const TiffFile& file) : layout_(file), depth_(DepthOf(layout_)) {
    if (layout_.Valid() && layout_.Colours() == 1) ReadPalette(file);
}

void PixelConverter::ReadPalette(const TiffFile& file) {
    if (layout_.photometric == PHOTOMETRIC_PALETTE) {
        colours_ = ColourMap(file, size_t(1) << layout_.bits);
    } else {
        // Index yields 0 or 1 for single bits and a brightness up to 255 for other greys, so the
        // table has 2 or 256 entries.
        const uint32_t brightest = layout_.bits == 1 ? 1 : kFull;
        for (uint32_t i = 0; i <= brightest; i++) colours_.push_back(i * kFull / brightest * kGreyStep);
        // Here 0 is white, so the table runs backwards while the samples stay as they are.
        if (layout_.photometric == PHOTOMETRIC_MINISWHITE) std::ranges::reverse(colours_);
    }
    if (depth_ > 8) return;
    // Of the black entries at the end the first stays.
    palette_ = colours_;
    // Red, black, white, black, black is cut to red, black, white. A table that starts with black
    // isn't cut.
    const size_t firstBlack = std::ranges::find(palette_, 0u) - palette_.begin();
    while (firstBlack > 0 && palette_.size() - 1 > firstBlack && palette_.back() == 0) palette_.pop_back();
}

uint64_t PixelConverter::Raw(const PlaneRows& rows, uint32_t column, int sample) const {
    const uint8_t* row = rows[layout_.separatePlanes ? sample : 0];
    const size_t index = layout_.separatePlanes ? column : size_t(column) * layout_.samples + sample;
    switch (layout_.bits) {
        case 8:
            return row[index];
        case 16:
            // libtiff has already put the bytes in the machine's order.
            return Load<uint16_t>(row, index);
        case 32:
            return Load<uint32_t>(row, index);
        case 64:
            return Load<uint64_t>(row, index);
    }
    uint64_t value = 0;
    // Other widths are read bit by bit, the highest first: the 4 bit sample at index 3 is bits 12
    // to 15, the low half of byte 1.
    for (size_t bit = index * layout_.bits, end = bit + layout_.bits; bit < end; bit++)
        value = value << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
    return value;
}

double PixelConverter::Value(uint64_t raw) const {
    if (layout_.format == SAMPLEFORMAT_IEEEFP)
        return layout_.bits == 32 ? std::bit_cast<float>(uint32_t(raw)) : std::bit_cast<double>(raw);
    // A set top bit means a negative number: 200 in 8 signed bits is 200 - 256 = -56.
    const bool negative = layout_.format == SAMPLEFORMAT_INT && raw >> (layout_.bits - 1);
    return double(raw) - (negative ? double(uint64_t(1) << layout_.bits) : 0);
}

void PixelConverter::Measure(const PlaneRows& rows, uint32_t width) {
    constexpr double kNoDataBelow = -9998, kNoDataAbove = 1e30;
    for (uint32_t column = 0; column < width; column++) {
        const double value = Value(Raw(rows, column, 0));
        // Put as a negation so that NaN, which fails both comparisons, is skipped too.
        if (!(value > kNoDataBelow && value < kNoDataAbove)) continue;
        // A highest below the lowest means that nothing has been measured yet. The range goes on
        // growing over later calls.
        if (highest_ < lowest_) lowest_ = highest_ = value;
        lowest_ = std::min(lowest_, value);
        highest_ = std::max(highest_, value);
    }
}

uint8_t PixelConverter::Brightness(uint64_t raw) const {
    // From 8 bits up the top byte is taken, so 0x1234 gives 0x12. Fewer bits are stretched: 5 of
    // 15 gives 5 * 255 / 15 = 85.
    if (!NeedsRange())
        return uint8_t(layout_.bits >= 8 ? raw >> (layout_.bits - 8)
                                         : raw * kFull / ((1u << layout_.bits) - 1));
    const double share = (Value(raw) - lowest_) / (highest_ - lowest_);
    // If all values are equal, 0 / 0 gives NaN, which isn't above 0 and so ends as 0. Values
    // outside the range go to 0 or 255.
    return share > 0 ? uint8_t(std::min(share, 1.) * kFull) : 0;
}

uint32_t PixelConverter::Index(const PlaneRows& rows, uint32_t column) const {
    const uint64_t raw = Raw(rows, column, 0);
    return layout_.photometric == PHOTOMETRIC_PALETTE || layout_.bits == 1 ? uint32_t(raw) : Brightness(raw);
}

void PixelConverter::PutColour(const PlaneRows& rows, uint32_t column, uint8_t* out) const {
    if (layout_.Colours() == 3) {
        // Pixels are stored blue, green, red, so sample 0, the red one, goes to byte 2.
        for (int i = 0; i < 3; i++) out[2 - i] = Brightness(Raw(rows, column, i));
    } else {
        const uint32_t colour = colours_[Index(rows, column)];
        for (int i = 0; i < 3; i++) out[i] = uint8_t(colour >> 8 * i);
    }
    if (depth_ < 32) return;
    out[3] = layout_.alpha ? Brightness(Raw(rows, column, layout_.Colours())) : kFull;
    // Colours already multiplied by alpha are divided by it again: 64 at alpha 128 becomes 64 *
    // 255 / 128 = 127. Alpha 0 is left out, as it can't divide, and a colour above its alpha is
    // held at 255.
    if (layout_.premultiplied && out[3])
        for (int i = 0; i < 3; i++) out[i] = uint8_t(std::min(kFull, out[i] * kFull / out[3]));
}

void PixelConverter::Convert(const PlaneRows& rows, std::span<const uint32_t> columns, uint8_t* out,
                             size_t first) const {
    const bool plainBytes = HasPlainBytes();
    const size_t samples = layout_.samples;
    const uint8_t* row = rows[0];
    if (depth_ < 8) {
        size_t bit = first * depth_;
        for (const uint32_t column : columns) {
            // Bits are only ever added, so the caller must hand over a zeroed row. The first pixel
            // takes the high bits: at depth 4, pixel 0 is shifted by 4 and pixel 1 by 0.
            out[bit / 8] |= uint8_t(Index(rows, column) << (8 - depth_ - bit % 8));
            bit += depth_;
        }
        return;
    }
    // first counts pixels, not bytes.
    out += first * depth_ / 8;
    if (depth_ == 8 && plainBytes) {
        // Multiplying by samples steps over any extra ones beside the grey or index.
        for (const uint32_t column : columns) *out++ = row[column * samples];
    } else if (depth_ == 8) {
        for (const uint32_t column : columns) *out++ = uint8_t(Index(rows, column));
    } else if (depth_ == 24 && plainBytes) {
        for (const uint32_t column : columns) {
            const uint8_t* pixel = row + column * samples;
            *out++ = pixel[2], *out++ = pixel[1], *out++ = pixel[0];
        }
    } else {
        for (const uint32_t column : columns) {
            PutColour(rows, column, out);
            out += depth_ / 8;
        }
    }
}

void PixelConverter::Colours(const PlaneRows& rows, std::span<const uint32_t> columns, uint32_t* out) const {
    constexpr uint32_t kOpaque = 0xFF000000;
    const size_t samples = layout_.samples;
    const uint8_t* row = rows[0];
    if (HasPlainBytes() && depth_ == 8) {
        for (const uint32_t column : columns) *out++ = kOpaque | colours_[row[column * samples]];
    } else if (HasPlainBytes() && depth_ == 24) {
        for (const uint32_t column : columns) {
            const uint8_t* pixel = row + column * samples;
            *out++ = kOpaque | pixel[0] << 16 | pixel[1] << 8 | pixel[2];
        }
    } else {
        for (const uint32_t column : columns) {
            *out = kOpaque;
            // At depths below 32 PutColour writes just the three low bytes, so the opaque value
            // set before stays in the top one; at 32 it is replaced.
            PutColour(rows, column, reinterpret_cast<uint8_t*>(out++));
        }
    }
}
