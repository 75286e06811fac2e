/*
 * Converts between JPEG files in memory and bitmaps by way of libjpeg. Both readers share
 * JpegReader, whose Read_Header opens the bytes and picks the output colours: 8-bit greys or
 * 24-bit blue-green-red, with four-ink pictures mixed down row by row. Decoding and encoding run
 * in Protected, and JpegErrors stores the library's message in the caller's error and jumps back
 * there. Crea and the row of inks are kept outside those stretches. DecodeJpeg empties the bitmap
 * on failure, and SaveJpeg converts palette bitmaps in a copy.
 */
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <jpeglib.h>  // needs cstdio

#include <jerror.h>  // needs jpeglib

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/PngJpeg.h"

namespace {
constexpr int kQuality = 90;
constexpr int kMaxScans = 500;  // no camera writes as many; a damaged file may claim any number
// Comes to 2,097,152,000 bytes, just under the 2,147,483,647 that a 32-bit long can hold.
constexpr long kMaxMemory = 2000L << 20;

// Errors leave the library by a jump, so what runs inside Protected holds no object that needs its
// destructor.
struct JpegErrors : jpeg_error_mgr {
    jmp_buf out;
    DString& error;

    explicit JpegErrors(DString& error) : error(error) {
        // Fills the table with the library's defaults, so it has to come before the handlers
        // replaced below.
        jpeg_std_error(this);
        error_exit = [](j_common_ptr info) {
            auto& e = *static_cast<JpegErrors*>(info->err);
            char text[JMSG_LENGTH_MAX];
            e.format_message(info, text);
            e.error = text;
            std::longjmp(e.out, 1);
        };
        // Harmless oddities are many. Missing data is none of them.
        emit_message = [](j_common_ptr info, int level) {
            // Negative levels are warnings. These four mean that data ended early or can't be
            // decoded, so they become errors and end the run; other messages are dropped.
            int code = info->err->msg_code;
            if (level < 0 && (code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER ||
                              code == JWRN_HUFF_BAD_CODE || code == JWRN_ARITH_BAD_CODE))
                info->err->error_exit(info);
        };
        output_message = [](j_common_ptr) {};
    }
};

template <class F>
[[gnu::noinline]] bool Protected(JpegErrors& e, F f) {
    // setjmp returns 0 at first and 1 when error_exit jumps back. Its frame must still be alive at
    // that moment, so f runs in here. A false from f itself comes from a monitor that stopped the
    // work.
    if (setjmp(e.out)) return false;
    return f();
}

struct JpegReader {
    jpeg_decompress_struct info{};
    jpeg_progress_mgr progress{};
    JpegErrors errors;

    explicit JpegReader(DString& error) : errors(error) {
        info.err = &errors;
        progress.progress_monitor = [](j_common_ptr common) {
            auto* info = reinterpret_cast<j_decompress_ptr>(common);
            if (info->input_scan_number > kMaxScans) ERREXIT(common, JERR_EOI_EXPECTED);
        };
    }
    ~JpegReader() { jpeg_destroy_decompress(&info); }
    JpegReader(const JpegReader&) = delete;
    JpegReader& operator=(const JpegReader&) = delete;

    void Read_Header(std::span<const uint8_t> file) {
        jpeg_create_decompress(&info);
        // mem exists only after the create call, and a progress pointer set before it would be
        // lost, as that call clears the struct apart from err and client_data.
        info.mem->max_memory_to_use = kMaxMemory;
        info.progress = &progress;
        jpeg_mem_src(&info, file.data(), static_cast<unsigned long>(file.size()));
        jpeg_read_header(&info, TRUE);
        if (info.jpeg_color_space == JCS_GRAYSCALE)
            info.out_color_space = JCS_GRAYSCALE;
        else if (info.num_components == 4)
            info.out_color_space = JCS_CMYK;
        else
            info.out_color_space = JCS_EXT_BGR;
    }
    // Four inks count as 24 bits too, since Row_CMYK writes three bytes per pixel.
    int Bits() const { return info.out_color_space == JCS_GRAYSCALE ? 8 : 24; }
};

// Printers' colours, which most programs store inverted and say so with a mark of their own.
void Row_CMYK(const uint8_t* from, uint8_t* to, int n, bool inverted) {
    for (int i = 0; i < n; i++, from += 4, to += 3) {
        auto mix = [&](int ink) {
            // Both ways end with 255 for no ink: inverted values 200 and 128 give 200 * 128 / 255
            // = 100, and so do plain values 55 and 127.
            int a = inverted ? ink : 255 - ink, k = inverted ? from[3] : 255 - from[3];
            return uint8_t(a * k / 255);
        };
        to[0] = mix(from[2]), to[1] = mix(from[1]), to[2] = mix(from[0]);
    }
}
}  // namespace

bool ReadJpegHeader(std::span<const uint8_t> file, ImageData& data, DString& error) {
    JpegReader reader(error);
    if (!Protected(reader.errors, [&] { return reader.Read_Header(file), true; })) return false;
    data = {int(reader.info.image_width), int(reader.info.image_height), reader.Bits()};
    return true;
}

bool DecodeJpeg(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor,
                int reduction) {
    dib.Deletea();
    JpegReader reader(error);
    jpeg_decompress_struct& info = reader.info;
    bool whole = Protected(reader.errors, [&] {
        reader.Read_Header(file);
        info.scale_num = 1, info.scale_denom = unsigned(reduction);
        jpeg_start_decompress(&info);
        return true;
    });
    if (!whole) return false;
    // Taken from the library, which rounds up: 1001 pixels at a reduction of 8 give 126.
    int width = int(info.output_width), height = int(info.output_height);
    if (!dib.Crea(width, -height, reader.Bits(), reader.Bits() == 8 ? 0 : 321)) {
        error = "The picture is too large";
        return false;
    }
    std::vector<uint8_t> inks(info.out_color_space == JCS_CMYK ? size_t(width) * 4 : 0);
    TMonitorProc::Start(monitor, height);
    whole = Protected(reader.errors, [&] {
        while (info.output_scanline < info.output_height) {
            JSAMPROW rows[8];
            // A height of 20 asks for 8, 8 and 4 rows, but the library may deliver fewer at a
            // time, so both the progress and the next y come from output_scanline.
            int y = int(info.output_scanline), n = std::min(8, height - y);
            if (!inks.empty()) {
                rows[0] = inks.data();
                jpeg_read_scanlines(&info, rows, 1);
                Row_CMYK(inks.data(), dib.mem->Row(y), width, info.saw_Adobe_marker);
            } else {
                for (int i = 0; i < n; i++) rows[i] = dib.mem->Row(y + i);
                jpeg_read_scanlines(&info, rows, JDIMENSION(n));
            }
            if (monitor && !monitor->Incre(int(info.output_scanline) - y)) return false;
        }
        jpeg_finish_decompress(&info);
        return true;
    });
    if (!whole) dib.Deletea();
    return whole;
}

bool SaveJpeg(const TDibIG& dib, std::vector<uint8_t>& file, DString& error, TMonitorProc* monitor) {
    TDibIG copy;
    const TDibIG* from = &dib;
    bool grey = dib.Bits_Per_Pixel() <= 8 && dib.EsSoloGrises();
    if (dib.Bits_Per_Pixel() <= 8) {
        if (!copy.Asigna(dib)) return false;
        grey ? copy.ConvertDIB_Grises() : copy.ConvertDIB_Bits(24);
        from = &copy;
    }
    int bits = from->Bits_Per_Pixel();
    if (!from->GetBits() || (bits != 24 && bits != 32 && !grey)) return false;
    const TDibMem16& mem = *from->mem;
    JpegErrors errors(error);
    jpeg_compress_struct info{};
    info.err = &errors;
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    TMonitorProc::Start(monitor, mem.Rows());
    bool whole = Protected(errors, [&] {
        jpeg_create_compress(&info);
        jpeg_mem_dest(&info, &bytes, &size);
        info.image_width = JDIMENSION(mem.width), info.image_height = JDIMENSION(mem.Rows());
        info.input_components = bits / 8;
        info.in_color_space = grey ? JCS_GRAYSCALE : bits == 24 ? JCS_EXT_BGR : JCS_EXT_BGRX;
        // The defaults depend on the input colour space set above, and the quality has to follow
        // them, as they would reset it.
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, kQuality, TRUE);
        jpeg_start_compress(&info, TRUE);
        for (int i = 0; i < mem.Rows(); i++) {
            if (monitor && !monitor->Incre()) return false;
            // The file wants the top row first. With a positive height the bottom row is stored
            // first, so the rows are taken backwards.
            JSAMPROW row = mem.Row(mem.height < 0 ? i : mem.Rows() - 1 - i);
            jpeg_write_scanlines(&info, &row, 1);
        }
        jpeg_finish_compress(&info);
        return true;
    });
    jpeg_destroy_compress(&info);
    if (whole) file.assign(bytes, bytes + size);
    std::free(bytes);
    return whole;
}
