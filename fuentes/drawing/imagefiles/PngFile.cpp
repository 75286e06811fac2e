/*
 * Converts between PNG files in memory and bitmaps by way of libpng. A TPNG lives for one reading
 * or writing and hands its own address to the library, so the callbacks find the input span, the
 * output vector and the error text there. Reading and writing run in Protected, to which a failure
 * jumps back. Read_Header must run before the bitmap is created, since it settles size and depth
 * after conversion; DecodePng then sets the palette, reads the rows, and empties the bitmap on
 * failure.
 */
#include <png.h>

#include <csetjmp>
#include <cstring>

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/PngJpeg.h"

namespace {
// One run of the library. It reports errors by a jump, so what runs inside Protected holds no object that
// needs its destructor.
struct TPNG {
    png_structp png = nullptr;
    png_infop info = nullptr;
    std::span<const uint8_t> file;
    std::vector<uint8_t>* out = nullptr;
    DString& error;
    bool reading;

    TPNG(DString& error, bool reading) : error(error), reading(reading) {
        auto fail = [](png_structp p, png_const_charp text) {
            static_cast<TPNG*>(png_get_error_ptr(p))->error = text;
            png_longjmp(p, 1);
        };
        auto warn = [](png_structp, png_const_charp) {};
        png = reading ? png_create_read_struct(PNG_LIBPNG_VER_STRING, this, fail, warn)
                      : png_create_write_struct(PNG_LIBPNG_VER_STRING, this, fail, warn);
        if (png) info = png_create_info_struct(png);
    }
    ~TPNG() {
        if (reading)
            png_destroy_read_struct(&png, &info, nullptr);
        else
            png_destroy_write_struct(&png, &info);
    }
    TPNG(const TPNG&) = delete;
    TPNG& operator=(const TPNG&) = delete;
};

template <class F>
[[gnu::noinline]] bool Protected(TPNG& p, F f) {
    // info is null when either create call failed, and then there may be no jump buffer to ask
    // for. The frame of setjmp must still be alive when an error jumps, so f runs in here.
    if (!p.info || setjmp(png_jmpbuf(p.png))) return false;
    return f();
}

void Read_Bytes(png_structp png, png_bytep to, size_t n) {
    auto& p = *static_cast<TPNG*>(png_get_io_ptr(png));
    // png_error doesn't return, so a short file never reaches the copy.
    if (n > p.file.size()) png_error(png, "The PNG file is cut off");
    std::memcpy(to, p.file.data(), n);
    p.file = p.file.subspan(n);
}

// Reads up to the pixels and asks for them as bitmaps hold them.
void Read_Header(TPNG& p, ImageData& data, bool& interlaced) {
    png_set_read_fn(p.png, &p, Read_Bytes);
    png_read_info(p.png, p.info);
    int type = png_get_color_type(p.png, p.info), depth = png_get_bit_depth(p.png, p.info);
    bool transparent = png_get_valid(p.png, p.info, PNG_INFO_tRNS);
    // Conversions have to be asked for between png_read_info and png_read_update_info. A tRNS
    // chunk becomes an alpha channel, and greys of 1, 2 or 4 bits grow to 8.
    if (transparent || (type == PNG_COLOR_TYPE_GRAY && depth < 8)) png_set_expand(p.png);
    if (transparent || type == PNG_COLOR_TYPE_GRAY_ALPHA) png_set_gray_to_rgb(p.png);
    if (depth == 16) png_set_scale_16(p.png);
    // Gives each pixel of 2 bits a byte of its own; palette pixels of 1 and 4 bits stay packed.
    if (depth == 2) png_set_packing(p.png);
    png_set_bgr(p.png);
    interlaced = png_set_interlace_handling(p.png) > 1;
    png_read_update_info(p.png, p.info);
    data.width = int(png_get_image_width(p.png, p.info));
    data.height = int(png_get_image_height(p.png, p.info));
    // Asked after the update, so these are the converted values: 16-bit grey with alpha has 4
    // channels of 8 bits, which makes 32, while an opaque palette file of 4 bits stays at 1 x 4.
    data.bits = png_get_channels(p.png, p.info) * png_get_bit_depth(p.png, p.info);
}

// The palette of a file, or greys.
void Set_Palette(TPNG& p, TDibIG& dib) {
    png_colorp colours;
    int n = 0;
    if (!png_get_PLTE(p.png, p.info, &colours, &n) ||
        png_get_color_type(p.png, p.info) != PNG_COLOR_TYPE_PALETTE)
        return;
    uint32_t palette[256] = {};
    for (int i = 0; i < n; i++)
        palette[i] = TColorIG(colours[i].blue, colours[i].green, colours[i].red).color;
    dib.mem->SetPalette(palette, n);
}
}  // namespace

bool ReadPngHeader(std::span<const uint8_t> file, ImageData& data, DString& error) {
    TPNG p(error, true);
    p.file = file;
    bool interlaced;
    return Protected(p, [&] { return Read_Header(p, data, interlaced), true; });
}

bool DecodePng(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor) {
    dib.Deletea();
    TPNG p(error, true);
    p.file = file;
    ImageData data;
    bool interlaced = false;
    if (!Protected(p, [&] { return Read_Header(p, data, interlaced), true; })) return false;
    if (!dib.Crea(data.width, -data.height, data.bits, data.bits <= 8 ? 0 : 321)) {
        error = "The picture is too large";
        return false;
    }
    if (data.bits <= 8) Set_Palette(p, dib);
    // The rows of an interlaced file are gone through 7 times, so they aren't counted, and the
    // monitor isn't asked between them.
    TMonitorProc::Start(monitor, interlaced ? 1 : data.height);
    bool whole = Protected(p, [&] {
        // Each pass runs through all rows and adds its pixels to those of earlier passes, so the
        // same memory must be given again each time.
        for (int pass = interlaced ? 7 : 1; pass > 0; pass--)
            for (int y = 0; y < data.height; y++) {
                if (!interlaced && monitor && !monitor->Incre()) return false;
                png_read_row(p.png, dib.mem->Row(y), nullptr);
            }
        png_read_end(p.png, nullptr);
        return true;
    });
    if (!whole) dib.Deletea();
    return whole;
}

bool SavePng(const TDibIG& dib, std::vector<uint8_t>& file, DString& error, TMonitorProc* monitor) {
    int bits = dib.Bits_Per_Pixel();
    // These depths are refused before anything is written, and error isn't set.
    if (!dib.GetBits() || bits == 16 || bits == 48) return false;
    TPNG p(error, false);
    p.out = &file;
    const TDibMem16& mem = *dib.mem;
    TMonitorProc::Start(monitor, mem.Rows());
    return Protected(p, [&] {
        png_set_write_fn(
            p.png, &p,
            [](png_structp png, png_bytep bytes, size_t n) {
                auto& out = *static_cast<TPNG*>(png_get_io_ptr(png))->out;
                // Appends, and file isn't emptied first: what it held stays in front, and a failed
                // run leaves the part written so far.
                out.insert(out.end(), bytes, bytes + n);
            },
            nullptr);
        int type = bits <= 8    ? PNG_COLOR_TYPE_PALETTE
                   : bits == 24 ? PNG_COLOR_TYPE_RGB
                                : PNG_COLOR_TYPE_RGB_ALPHA;
        // The depth counts per channel: bitmaps of 24 and 32 bits give 8, while palette bitmaps
        // keep their own.
        png_set_IHDR(p.png, p.info, png_uint_32(mem.width), png_uint_32(mem.Rows()), std::min(bits, 8), type,
                     PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        if (bits <= 8) {
            png_color colours[256];
            int n = 1 << bits;  // pixels may name any of them
            for (int i = 0; i < n; i++) {
                TColorIG c = mem.palette[size_t(i)];
                colours[i] = {png_byte(c.Blue()), png_byte(c.Green()), png_byte(c.Red())};
            }
            png_set_PLTE(p.png, p.info, colours, n);
        }
        png_write_info(p.png, p.info);
        png_set_bgr(p.png);
        for (int i = 0; i < mem.Rows(); i++) {
            if (monitor && !monitor->Incre()) return false;
            // PNG stores the top row first, so a bitmap of positive height, which holds the bottom
            // row first, is read backwards: 2, 1, 0 for three rows.
            png_write_row(p.png, mem.Row(mem.height < 0 ? i : mem.Rows() - 1 - i));
        }
        png_write_end(p.png, nullptr);
        return true;
    });
}
