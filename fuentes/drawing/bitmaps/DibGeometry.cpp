// Scaling, cutting and mirroring of bitmaps.
#include <cstdlib>
#include <cstring>

#include "base/TMonitorProc.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/imagefiles/TJpegExifBase.h"

namespace {
constexpr TColorIG kWhite = TColoresIG::White;

// The source position of each of n results, or -1 outside; `step` source pixels to a result.
std::vector<int> Positions(int n, int start, double step, int limit) {
    std::vector<int> positions(size_t(n), -1);
    for (int i = 0; i < n; i++) {
        // Each position is worked out from i, so errors don't add up. With start 10 and step 0.5
        // four results read 10, 10, 11, 11.
        int p = TruncInt(i * step + start);
        if (p >= 0 && p < limit) positions[size_t(i)] = p;
    }
    return positions;
}

// Width, depth and palette of a picture in one piece or in strips, which are alike; null without pixels.
const TDibMem16* Model(const TDibIG& dib) {
    // For strips the first one speaks for all.
    const TDibIG* first = dib.mem ? &dib : dib.strips.Numero() ? &dib.strips[0] : nullptr;
    return first && first->GetBits() ? first->mem.get() : nullptr;
}

int Rows_Of(const TDibIG& dib) {
    if (dib.mem) return dib.mem->Rows();
    int rows = 0;
    // The height of a strip may be negative, which only tells the direction of its rows.
    for (const TDibIG& strip : dib.strips) rows += std::abs(strip.Height());
    return rows;
}

struct TRowAt {
    // Null when there is no such row. `plane` is the start of the whole plane and `y` the row
    // within this piece, not within the picture; it has 64 bits so that offsets don't overflow.
    const TDibMem16* mem;
    const uint8_t* plane;
    int64_t y;
};

// A row of a picture, in one piece or in strips.
TRowAt Row_At(const TDibIG& dib, int y) {
    // Here y isn't checked, so callers must keep it within the picture; Positions does that with
    // its limit.
    if (dib.mem) return {dib.mem.get(), dib.transparency.get(), y};
    for (const TDibIG& strip : dib.strips) {
        if (!strip.GetBits()) break;
        if (y < strip.mem->Rows()) return {strip.mem.get(), strip.transparency.get(), y};
        // With strips of 100 rows, row 250 ends up as row 50 of the third one.
        y -= strip.mem->Rows();
    }
    return {};
}

template <int SIZE>
void Copy_Row(const uint8_t* from, uint8_t* to, const std::vector<int>& columns) {
    for (int x : columns) {
        // A column of -1 leaves the target as it was, but its place is still passed over.
        if (x >= 0) std::memcpy(to, from + int64_t{x} * SIZE, SIZE);
        to += SIZE;
    }
}

// Copies the given rows and columns of a picture of the same depth to (left, top), with its transparency;
// what has none becomes opaque.
bool Copy_Pixels(const TDibIG& source, TDibIG& dest, int left, int top, const std::vector<int>& rows,
                 const std::vector<int>& columns, TMonitorProc* monitor = nullptr) {
    int bits = dest.mem->bits, size = bits / 8, plane_row = dest.AlphaLineBytes();
    for (int i = 0; i < int(rows.size()); i++) {
        // When the monitor says stop, the rows copied so far remain in `dest`.
        if (monitor && !monitor->Incre()) return false;
        TRowAt at = rows[size_t(i)] < 0 ? TRowAt{} : Row_At(source, rows[size_t(i)]);
        // Rows outside the source are skipped, so `dest` shows there what it was filled with
        // before.
        if (!at.mem || at.mem->bits != bits) continue;
        const uint8_t* from = at.mem->Row(at.y);
        uint8_t* to = dest.mem->Row(top + i) + int64_t{left} * size;
        switch (size) {
            case 0:
                // Below 8 bits several pixels share a byte, so they go one by one. The palette
                // indexes are copied as they are; both palettes have to agree.
                for (int j = 0; j < int(columns.size()); j++)
                    if (int x = columns[size_t(j)]; x >= 0)
                        dest.SetPixel(left + j, top + i, GetColorIndexLine(from, x, bits));
                break;
            case 1:
                Copy_Row<1>(from, to, columns);
                break;
            case 2:
                Copy_Row<2>(from, to, columns);
                break;
            case 3:
                Copy_Row<3>(from, to, columns);
                break;
            case 4:
                Copy_Row<4>(from, to, columns);
                break;
            case 6:
                Copy_Row<6>(from, to, columns);
                break;
        }
        if (!dest.transparency) continue;
        uint8_t* alpha = &dest.transparency[size_t(top + i) * size_t(plane_row) + size_t(left)];
        // Rows of the plane are as long as the width rounded up to even, 6 bytes for 5 pixels. The
        // width must be that of the source piece, not of `dest`.
        if (at.plane)
            Copy_Row<1>(at.plane + at.y * ((at.mem->width + 1) & ~1), alpha, columns);
        else
            std::memset(alpha, 0, columns.size());
    }
    return true;
}

// A plane for 16 bits that are to hold pixels of `source`; their colours are multiplied as in there.
void Add_Plane(TDibIG& dib, const TDibIG& source) {
    // Pixels of 32 bits carry their alpha themselves, so a plane is needed only from 16 bits to 16
    // bits.
    if (!source.transparency || dib.transparency || dib.Bits_Per_Pixel() != 16 ||
        source.Bits_Per_Pixel() != 16)
        return;
    dib.CreaAlphaBuffer();
    dib.premultiplied = source.premultiplied;
}
}  // namespace

bool TDibIG::StretchDIBits(const TRectIG& dest, const TRectIG& rect, const TDibIG& source) {
    const TDibMem16* from = Model(source);
    if (!GetBits() || !from) return false;
    // Top and bottom may come in either order; swapping them doesn't mirror the picture.
    int left = dest.left, top = std::min(dest.top, dest.bottom), from_top = std::min(rect.top, rect.bottom);
    // Nothing is clipped: a rectangle that reaches outside its picture makes the call fail before
    // anything is changed.
    if (left < 0 || top < 0 || dest.right < left || dest.right > mem->width ||
        std::max(dest.top, dest.bottom) > mem->Rows())
        return false;
    if (rect.left < 0 || from_top < 0 || rect.right <= rect.left || rect.right > from->width ||
        rect.top == rect.bottom || std::max(rect.top, rect.bottom) > Rows_Of(source))
        return false;
    int width = dest.Ancho(), height = std::abs(dest.Alto());
    int from_width = rect.Ancho(), from_height = std::abs(rect.Alto());
    // Has to come before the choice of the fast way below, which is open only when neither side
    // has a plane.
    Add_Plane(*this, source);
    Deletea_Textura();

    bool same_depth = from->bits == mem->bits;
    // Same depth and same size: whole rows can be copied. With 8 bits the palette comes along, so
    // pixels of the target outside the rectangle may change colour too.
    if (same_depth && mem->bits >= 8 && source.mem && width == from_width && height == from_height) {
        if (mem->bits == 8)
            std::copy_n(from->palette.get(), std::min(from->num_colors, mem->num_colors), mem->palette.get());
        if (!source.transparency && !transparency) {
            int64_t size = mem->bits / 8;
            for (int y = 0; y < height; y++)
                std::memmove(mem->Row(top + y) + left * size, from->Row(from_top + y) + rect.left * size,
                             size_t(width * size));
            return true;
        }
    }

    std::vector<int> rows = Positions(height, from_top, double(from_height) / height, Rows_Of(source));
    std::vector<int> columns(static_cast<size_t>(width));
    double x = rect.left, step = double(from_width) / width;
    // Nearest pixel, without averaging: 200 columns into 100 read 0, 2, 4 and so on. The step is
    // added up here, and the limit keeps a rounding error from passing the last column.
    for (int& column : columns) column = std::min(TruncInt(x), from->width - 1), x += step;
    if (same_depth) return Copy_Pixels(source, *this, left, top, rows, columns);

    for (int i = 0; i < height; i++) {
        for (int j = 0; j < width; j++) {
            // Between different depths each pixel goes through its colour, which is much slower
            // than copying.
            TColorIG color = source.GetPixel(columns[size_t(j)], rows[size_t(i)]);
            if (mem->bits > 8) {
                SetPixel(left + j, top + i, color, -1);
            } else {
                // The search in the palette expects red and blue the other way round from what
                // GetPixel returns.
                color.Invierte_Rojo_Azul();
                SetPixel(left + j, top + i, IndexColorPal(color.color, true));
            }
        }
    }
    return true;
}

bool TDibIG::Genera_SubTdib_dir(const TRectIG& target, const TRectIG& rect, TDibIG& result, bool,
                                TMonitorProc* monitor) const {
    const TDibMem16* from = Model(*this);
    int width = target.Ancho(), height = target.Alto(), from_width = rect.Ancho(), from_height = rect.Alto();
    if (!from || from_width <= 0 || from_height <= 0) return false;
    // This only reduces. If the target is larger in either direction, both sizes of the source are
    // used: 300 x 100 from 200 x 200 gives 200 x 200.
    if (width > from_width || height > from_height) width = from_width, height = from_height;
    if (width <= 0 || height <= 0) return false;

    const TDibIG& first = mem ? *this : strips[0];
    TDibIG cut;
    if (!cut.Crea(width, from->height < 0 ? -height : height, from->bits, first.TDibIG::GetNumColorsPallete(),
                  from->palette.get()))
        return false;
    cut.blue_first = first.blue_first;
    // White shows wherever `rect` reaches outside the picture, as Copy_Pixels skips those places.
    cut.SetAllPixels(kWhite);
    if (from->bits <= 8) {
        int white = cut.IndexColorPal(0xFFFFFF, true);
        // The index of white is repeated through the byte: 15 * 0x11 fills both halves with 15,
        // and with 1 bit -1 sets all eight pixels while 0 clears them.
        cut.SetAllBytes8(from->bits == 8 ? white : from->bits == 4 ? white * 0x11 : -white);
    }
    Add_Plane(cut, first);
    TMonitorProc::Start(monitor, height);
    bool whole = Copy_Pixels(*this, cut, 0, 0,
                             Positions(height, rect.top, double(from_height) / height, Rows_Of(*this)),
                             Positions(width, rect.left, double(from_width) / width, from->width), monitor);
    // Also after a stop by the monitor, with the rows done so far; only the return value tells the
    // difference.
    result.TakePixels(cut);
    result.premultiplied = first.premultiplied;
    return whole;
}

bool TDibIG::Copia_Trozo(TDibIG& result, const TRectIG& rect) const {
    if (!GetBits() || rect.Ancho() < 0) return false;
    int height = std::abs(rect.Alto()), top = std::min(rect.top, rect.bottom);
    TDibIG cut;
    if (!cut.Crea(rect.Ancho(), mem->height < 0 ? -height : height, mem->bits, GetNumColorsPallete(),
                  GetPallete()))
        return false;
    cut.blue_first = blue_first;
    // The size stays 1 to 1. Parts of `rect` outside the picture are allowed and keep what Crea
    // put there.
    Copy_Pixels(*this, cut, 0, 0, Positions(height, top, 1, mem->Rows()),
                Positions(rect.Ancho(), rect.left, 1, mem->width));
    // Pieces of 16 bits are handed out with 24; other depths pass unchanged.
    cut.ConvertDIB_16_24();
    result.TakePixels(cut);
    return true;
}

bool TDibIG::CropToRect(const TRectIG& rect) {
    if (!GetBits()) return false;
    // Only right and bottom are cut to the picture. A negative left or top makes StretchDIBits
    // refuse, and the picture stays whole.
    TRectIG part(rect.left, rect.top, std::min(rect.right, mem->width), std::min(rect.bottom, mem->Rows()));
    TDibIG cut;
    if (part.Ancho() <= 0 || part.Alto() <= 0 ||
        !cut.Crea(part.Ancho(), mem->height < 0 ? -part.Alto() : part.Alto(), mem->bits,
                  GetNumColorsPallete(), GetPallete()))
        return false;
    cut.blue_first = blue_first;
    if (!cut.StretchDIBits({0, 0, part.Ancho(), part.Alto()}, part, *this)) return false;
    TakePixels(cut);
    SetYDirection(false);
    return true;
}

bool TDibIG::Resize(int width, int height, DString& error, bool stretch) {
    height = std::abs(height);
    int old_width = Width(), old_height = std::abs(Height());
    if (old_width == width && old_height == height) return true;
    // Both bitmaps must store their rows in the same direction; the negative height below means
    // top row first.
    SetYDirection(false);
    TDibIG result;
    if (!result.Crea(width, -height, Bits_Per_Pixel(), GetNumColorsPallete(), GetPallete())) {
        error = "dib.Crea";
        return false;
    }
    result.blue_first = blue_first;
    if (stretch) {
        if (!result.StretchDIBits({0, 0, width, height}, {0, 0, old_width, old_height}, *this)) {
            error = "TDibIG::StretchDIBits fails";
            return false;
        }
    } else {
        if (!GetBits()) {
            error = "!b1 || !b2";
            return false;
        }
        // Without stretching, the common part stays at the top left at its old scale. The plane
        // must exist before the copy, or the transparency would be lost.
        Add_Plane(result, *this);
        Copy_Pixels(*this, result, 0, 0, Positions(std::min(height, old_height), 0, 1, old_height),
                    Positions(std::min(width, old_width), 0, 1, old_width));
    }
    TakePixels(result);
    // The exif data gets both sizes, and only once the new pixels are in place.
    if (exif) exif->Resize(old_width, old_height, width, height);
    return true;
}

void TDibIG::ReduceImageSizeMax(int max, bool by_halves) {
    int width = Width(), height = std::abs(Height());
    if (max < 1 || (width <= max && height <= max)) return;
    // Halving keeps to whole steps and can end well below the limit: 1000 x 600 with max 300 goes
    // to 500 x 300 and then 250 x 150.
    if (by_halves) {
        while (width > max || height > max) width /= 2, height /= 2;
    } else if (height < width) {
        // The same 1000 x 600 becomes 300 x 180 here. The height must be worked out before the
        // width is overwritten, and 64 bits keep the product from overflowing.
        height = int(int64_t{max} * height / width), width = max;
    } else {
        width = int(int64_t{max} * width / height), height = max;
    }
    DString error;
    // Very flat pictures would round to 0: 1000 x 1 with max 100 becomes 100 x 1.
    Resize(std::max(width, 1), std::max(height, 1), error, true);
}

bool TDibIG::ConvertToPower2() {
    if (!GetBits() || mem->bits < 16) return false;
    // The smallest power of two that isn't below n: 300 gives 512, and 256 stays.
    auto power = [](int n) { return int(std::bit_ceil(unsigned(n))); };
    int width = power(mem->width), height = power(mem->Rows());
    if (width == mem->width && height == mem->Rows()) return true;
    TDibIG result;
    if (!result.Crea(width, height, mem->bits, 565)) return false;
    // The picture isn't scaled: its rows are copied to the start of the larger ones, and the space
    // left over keeps this value.
    result.SetAllBytes8(64);
    for (int y = 0; y < mem->Rows(); y++)
        std::memcpy(result.mem->Row(y), mem->Row(y), size_t(mem->row_bytes));
    TakePixels(result);
    return true;
}

void TDibIG::FlipX() {
    // Below 8 bits a pixel isn't a whole number of bytes, so it can't be swapped this way.
    if (!GetBits() || mem->bits < 8) return;
    Deletea_Textura();
    int size = mem->bits / 8;
    for (int y = 0; y < mem->Rows(); y++) {
        uint8_t* a = mem->Row(y);
        // Whole pixels change places from both ends, so the order of their bytes stays; in an odd
        // width the middle one isn't touched.
        for (uint8_t* b = a + int64_t{mem->width - 1} * size; a < b; a += size, b -= size)
            std::swap_ranges(a, a + size, b);
        if (!transparency) continue;
        uint8_t* alpha = &transparency[size_t(y) * size_t(AlphaLineBytes())];
        // Only `width` bytes are turned round. The filler byte of odd widths must stay at the end,
        // or the plane would be one pixel off.
        std::reverse(alpha, alpha + mem->width);
    }
}
