/*
 * Reads and writes bitmap rows of different depths by way of one common form, 32-bit colours with
 * alpha. ReadColours unpacks a row and RowWriter packs it for the target depth, on white where
 * alpha can't be kept; ConvertPixels joins the two row by row. PixelFormat creates a bitmap of a
 * given depth and palette, or tells whether one has them already. WithPixelsAround converts
 * nothing: it copies raw bytes, and so takes only neighbours of the same format.
 */
#include "maps/raster/CellPixels.h"

#include <unordered_map>

namespace {

constexpr uint32_t kOpaqueBits = 0xFF000000, kWhite = 0xFFFFFF;
constexpr int kBlueFirst = 321, kPacked565 = 565;

// The top bits of each channel are repeated in its empty low bits, so that 0xFFFF becomes 0xFFFFFF
// and not 0xF8FCF8.
uint32_t From565(uint32_t v) {
    const uint32_t c = (v & 0x1F) << 3 | (v << 5 & 0xFC00) | (v << 8 & 0xF80000);
    return c | (c >> 5 & 0x070007) | (c >> 6 & 0x000300);
}

uint16_t To565(uint32_t c) { return uint16_t((c >> 8 & 0xF800) | (c >> 5 & 0x07E0) | (c >> 3 & 0x001F)); }

template <class Change>
uint32_t EachChannel(uint32_t c, Change change) {
    return change(c & 0xFF) | change(c >> 8 & 0xFF) << 8 | change(c >> 16 & 0xFF) << 16;
}

// With alpha 128 a stored 64 becomes 64 * 255 / 128 = 127. The limit of 255 keeps a channel
// greater than its alpha from spilling into the next one. Alpha 0 is left alone, as it would
// divide by zero.
uint32_t Unmultiplied(uint32_t c) {
    const uint32_t alpha = c >> 24;
    if (alpha == 0 || alpha == 255) return c;
    return (c & kOpaqueBits) | EachChannel(c, [&](uint32_t v) { return std::min(v * 255 / alpha, 255u); });
}

// Black with alpha 128 becomes 255 - 255 * 128 / 255 = 127, and with alpha 0 any colour becomes
// white. The alpha byte of the result is 0.
uint32_t OnWhite(uint32_t c) {
    const uint32_t alpha = c >> 24;
    return alpha == 255 ? c & kWhite
                        : EachChannel(c, [&](uint32_t v) { return 255 - (255 - v) * alpha / 255; });
}

// Writes rows of colours into a bitmap.
class RowWriter {
public:
    explicit RowWriter(TDibIG& dib) : dib_(dib) {}

    void Write(int y, std::span<const uint32_t> colours) {
        uint8_t* row = dib_.mem->Row(y);
        const int bits = dib_.mem->bits;
        // At 32 bits the alpha is stored as it comes; the depths below are laid on white first.
        if (bits == 32) return void(std::memcpy(row, colours.data(), colours.size_bytes()));
        for (size_t x = 0; x < colours.size(); x++) {
            const uint32_t c = OnWhite(colours[x]);
            // The low three bytes of a colour stand in memory as blue, green, red, which is the
            // order of a 24-bit pixel.
            if (bits == 24)
                std::memcpy(row + 3 * x, &c, 3);
            else if (bits == 16)
                reinterpret_cast<uint16_t*>(row)[x] = To565(c);
            else
                dib_.SetPixelIndex(int(x), y, Index(c));
        }
    }

private:
    // Each colour goes to IndexColorPal once per writer; its repeats are answered from the table.
    int Index(uint32_t colour) {
        const auto [known, isNew] = indexes_.try_emplace(colour);
        if (isNew) known->second = dib_.IndexColorPal(colour, true);
        return known->second;
    }

    TDibIG& dib_;
    std::unordered_map<uint32_t, int> indexes_;
};

}  // namespace

void ReadColours(const TDibIG& dib, int x, int y, std::span<uint32_t> colours) {
    const TDibMem16& pixels = *dib.mem;
    const uint8_t* row = pixels.Row(y);
    const size_t first = size_t(x), count = colours.size();
    switch (pixels.bits) {
        case 48:  // words: red, green, blue
            for (size_t i = 0; i < count; i++) {
                // Only the high byte of each word is taken; the low ones, p[0], p[2] and p[4], are
                // dropped.
                const uint8_t* p = row + 6 * (first + i);
                colours[i] = kOpaqueBits | p[1] << 16 | p[3] << 8 | p[5];
            }
            break;
        case 32:
            std::memcpy(colours.data(), row + 4 * first, colours.size_bytes());
            break;
        case 24:
            for (size_t i = 0; i < count; i++) {
                const uint8_t* p = row + 3 * (first + i);
                colours[i] = kOpaqueBits | p[2] << 16 | p[1] << 8 | p[0];
            }
            break;
        case 16:
            for (size_t i = 0; i < count; i++) {
                // The separate table holds transparency, the reverse of alpha: 0 is opaque and 255
                // gives alpha 0. Without a table the pixel is opaque.
                const uint32_t seeThrough =
                    dib.transparency ? dib.transparency[size_t(y) * dib.AlphaLineBytes() + first + i] : 0;
                colours[i] =
                    (255 - seeThrough) << 24 | From565(reinterpret_cast<const uint16_t*>(row)[first + i]);
            }
            break;
        default:
            for (size_t i = 0; i < count; i++)
                colours[i] = kOpaqueBits | pixels.palette[GetColorIndexLine(row, x + int(i), pixels.bits)];
    }
    if (dib.premultiplied)
        for (uint32_t& c : colours) c = Unmultiplied(c);
}

TColorIG ColourAt(const TDibIG& dib, int x, int y) {
    if (!dib.GetBits()) return dib.GetPixel(x, y);
    if (x < 0 || y < 0 || x >= dib.mem->width || y >= dib.mem->Rows()) return {};
    uint32_t c;
    ReadColours(dib, x, y, {&c, 1});
    return TColorIG(int(c >> 16), int(c >> 8), int(c));
}

bool PixelFormat::Matches(const TDibIG& dib) const {
    // Matching bitmaps may have their raw pixels copied into each other, which would lose or
    // misread a premultiplied alpha or a transparency table.
    if (dib.Bits_Per_Pixel() != bits || dib.premultiplied || (bits == 16 && dib.transparency)) return false;
    if (bits > 8 || !palette) return true;
    // The count is tested first, so that the comparison stays within the entries that this depth
    // can have.
    return colourCount <= 1 << bits && std::equal(palette, palette + colourCount, dib.GetPallete());
}

bool PixelFormat::Create(TDibIG& dib, int width, int height) const {
    // RowWriter stores colours that aren't multiplied by alpha, so a mark from earlier contents
    // must go.
    dib.premultiplied = false;
    if (bits > 8) return dib.Crea(width, height, bits, bits == 16 ? kPacked565 : kBlueFirst);
    dib.mem = nullptr;  // the same size again would keep the old palette
    return dib.Crea(width, height, bits, palette ? colourCount : 0, palette);
}

bool ConvertPixels(const TDibIG& source, const PixelFormat& format, TDibIG& result) {
    // The signed height is passed on, so row y of the source is row y of the result in either
    // direction. `result` must be another bitmap than `source`, as it is created before the first
    // row is read.
    if (!source.GetBits() || !format.Create(result, source.Width(), source.Height())) return false;
    RowWriter writer(result);
    std::vector<uint32_t> row(size_t(source.Width()));
    for (int y = 0; y < source.mem->Rows(); y++) {
        ReadColours(source, 0, y, row);
        writer.Write(y, row);
    }
    return true;
}

void FillWhite(TDibIG& dib) {
    if (!dib.GetBits() || !dib.Height()) return;
    // The alpha of kWhite is 0: a 32-bit bitmap stores that as transparent, while OnWhite turns it
    // into plain white for the others.
    const std::vector<uint32_t> row(size_t(dib.Width()), kWhite);
    RowWriter(dib).Write(0, row);
    for (int y = 1; y < dib.mem->Rows(); y++)
        std::memcpy(dib.mem->Row(y), dib.mem->Row(0), size_t(dib.mem->row_bytes));
}

std::unique_ptr<TDibIG> WithPixelsAround(const CellsAround& cells) {
    constexpr size_t kSide = 3, kMiddle = 4;
    const TDibIG& image = *cells[kMiddle];
    const int bits = image.Bits_Per_Pixel(), width = image.Width();
    if ((bits != 8 && bits != 16 && bits != 24) || !image.GetBits() || image.transparency) return nullptr;
    const int rows = image.mem->Rows(), pixel = bits / 8;
    auto larger = std::make_unique<TDibIG>();
    // An image of 256 x 256 becomes 258 x 258. A negative height stays negative, -256 becoming
    // -258, so that the direction of the rows is kept.
    if (!larger->Crea(width + 2, image.Height() < 0 ? -rows - 2 : rows + 2, bits, image.format,
                      image.GetPallete()))
        return nullptr;

    const PixelFormat format{bits, image.GetPallete(), image.GetNumColorsPallete()};
    const auto usable = [&](size_t place) {
        const TDibIG* const cell = cells[place];
        return cell && cell->GetBits() && format.Matches(*cell) ? cell : nullptr;
    };
    for (int y = -1; y <= rows; y++) {
        // Band 0 lies before the image, 1 beside it and 2 after it; band * 3 plus the column is
        // the place in `cells`.
        const size_t band = y < 0 ? 0 : y < rows ? 1 : 2;
        // The row that touches the middle cell: the last of a cell before it, the first of one
        // after it.
        const auto rowOf = [&](const TDibIG& cell) {
            return cell.mem->Row(band == 0 ? cell.mem->Rows() - 1 : band == 2 ? 0 : y);
        };
        const TDibIG *const left = usable(band * kSide), *const right = usable(band * kSide + 2),
                            *const own = usable(band * kSide + 1);
        // Where no cell is usable, or its width differs, the nearest row of the image itself is
        // repeated.
        const uint8_t* const row =
            own && own->Width() == width ? rowOf(*own) : image.mem->Row(std::clamp(y, 0, rows - 1));
        uint8_t* const out = larger->mem->Row(y + 1);
        const auto copy = [&](int x, const uint8_t* from, int count) {
            std::memcpy(out + x * pixel, from, size_t(count * pixel));
        };
        // A cell at the side may have fewer rows than the image; past its last one the edge pixel
        // of the row is repeated.
        const auto reaches = [&](const TDibIG* cell) { return cell && (band != 1 || y < cell->mem->Rows()); };
        copy(1, row, width);
        copy(0, reaches(left) ? rowOf(*left) + (left->Width() - 1) * pixel : row, 1);
        copy(width + 1, reaches(right) ? rowOf(*right) : row + (width - 1) * pixel, 1);
    }
    return larger;
}
