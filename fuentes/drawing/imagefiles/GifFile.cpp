/*
 * Decodes the first picture of a GIF held in memory into a bitmap of 8 bits, or of 32 when the
 * picture has a transparent colour. Both entry functions build a GifReader, whose span shrinks as
 * giflib takes bytes through ReadBytes. ReadHeader must come first: it finds the picture and the
 * transparent index, on which the depth and the later colours depend. ReadGif then checks the size
 * with CanHold before it creates the bitmap, and ReadPixels fills the rows. A failed or stopped
 * run leaves the bitmap empty.
 */
#include <gif_lib.h>

#include <array>
#include <cstring>

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/PngJpeg.h"

namespace {
constexpr int kPaletteSize = 256;

// Reads a file in memory up to the pixels of its first picture.
class GifReader {
public:
    // DGifOpen reads the first bytes at once through this object, so rest_ must be set by then. If
    // it fails, gif_ stays null and openError_ says why.
    GifReader(std::span<const uint8_t> file, DString& error) : rest_(file), error_(error) {
        gif_ = DGifOpen(this, ReadBytes, &openError_);
    }
    ~GifReader() {
        if (gif_) DGifCloseFile(gif_, nullptr);
    }
    GifReader(const GifReader&) = delete;
    GifReader& operator=(const GifReader&) = delete;

    bool ReadHeader(ImageData& data) {
        GifRecordType record = UNDEFINED_RECORD_TYPE;
        while (gif_ && DGifGetRecordType(gif_, &record) && record == EXTENSION_RECORD_TYPE)
            if (!ReadExtension()) break;
        // A failed extension leaves record at EXTENSION_RECORD_TYPE and a file that didn't open
        // leaves it undefined, so both end here. A picture with neither its own nor a shared
        // colour map is refused too, since Palette counts on one.
        if (record != IMAGE_DESC_RECORD_TYPE || !DGifGetImageDesc(gif_) || !Colours()) return Fail();
        data = {gif_->Image.Width, gif_->Image.Height, transparent_ == NO_TRANSPARENT_COLOR ? 8 : 32};
        return (data.width > 0 && data.height > 0) || Fail();
    }

    // What is left can hold so many pixels: a code of at least three bits stands for 4096 at most.
    bool CanHold(const ImageData& data) const {
        // 32768 / 3 gives 10922 pixels per byte, so a picture of 1000 x 1000 needs at least 92
        // bytes more. The product is taken in 64 bits, as two int sides could overflow.
        constexpr int64_t kMostPerByte = 4096 * 8 / 3;
        return int64_t{data.width} * data.height <= std::ssize(rest_) * kMostPerByte;
    }

    bool ReadPixels(TDibIG& dib, TMonitorProc* monitor) {
        struct Pass {
            int first, step;
        };
        // With 10 rows the interlaced passes fill rows 0 and 8, then 4, then 2 and 6, then 1, 3,
        // 5, 7 and 9.
        static constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kPlain[] = {{0, 1}};
        const std::array<uint32_t, kPaletteSize> palette = Palette();
        const bool indexed = dib.Bits_Per_Pixel() == 8;
        if (indexed) dib.mem->SetPalette(palette.data(), kPaletteSize);
        std::vector<GifPixelType> row(size_t(gif_->Image.Width));
        TMonitorProc::Start(monitor, gif_->Image.Height);
        for (const Pass pass : gif_->Image.Interlace ? std::span<const Pass>(kInterlaced) : kPlain)
            for (int y = pass.first; y < gif_->Image.Height; y += pass.step) {
                if (monitor && !monitor->Incre()) return false;
                if (!DGifGetLine(gif_, row.data(), int(row.size()))) return Fail();
                if (indexed)
                    std::memcpy(dib.mem->Row(y), row.data(), row.size());
                else
                    ToColours(row, palette, dib.mem->Row(y));
            }
        return true;
    }

private:
    static int ReadBytes(GifFileType* gif, GifByteType* to, int wanted) {
        std::span<const uint8_t>& rest = static_cast<GifReader*>(gif->UserData)->rest_;
        const size_t count = std::min(size_t(wanted), rest.size());
        std::copy_n(rest.begin(), count, to);
        rest = rest.subspan(count);
        return int(count);
    }

    bool ReadExtension() {
        int kind;
        GifByteType* block;
        if (!DGifGetExtension(gif_, &kind, &block)) return false;
        GraphicsControlBlock control;
        if (kind == GRAPHICS_EXT_FUNC_CODE && block && DGifExtensionToGCB(block[0], block + 1, &control))
            transparent_ = control.TransparentColor;
        // The sub-blocks must be read to their end, a null block, before the next record type can
        // be asked for.
        while (block)
            if (!DGifGetExtensionNext(gif_, &block)) return false;
        return true;
    }

    const ColorMapObject* Colours() const {
        return gif_->Image.ColorMap ? gif_->Image.ColorMap : gif_->SColorMap;
    }

    std::array<uint32_t, kPaletteSize> Palette() const {
        // Has 256 entries whatever the file declares, zero where it gives no colour, so that any
        // byte can serve as an index.
        std::array<uint32_t, kPaletteSize> palette{};
        for (int i = 0; i < std::min(Colours()->ColorCount, kPaletteSize); i++) {
            const GifColorType& c = Colours()->Colors[i];
            palette[size_t(i)] = TColorIG(c.Blue, c.Green, c.Red).color;
        }
        return palette;
    }

    void ToColours(std::span<const GifPixelType> row, const std::array<uint32_t, kPaletteSize>& palette,
                   uint8_t* to) const {
        for (const GifPixelType index : row) {
            std::memcpy(to, &palette[index], 3);
            to[3] = index == transparent_ ? 0 : 255;
            to += 4;
        }
    }

    bool Fail() {
        // giflib has no text when nothing failed, as with a file that ends properly before any
        // picture; the fixed text stands in then.
        const char* text = GifErrorString(gif_ ? gif_->Error : openError_);
        error_ = text ? text : "The GIF file has no picture";
        return false;
    }

    std::span<const uint8_t> rest_;
    DString& error_;
    GifFileType* gif_ = nullptr;
    int openError_ = 0, transparent_ = NO_TRANSPARENT_COLOR;
};
}  // namespace

bool ReadGifHeader(std::span<const uint8_t> file, ImageData& data, DString& error) {
    return GifReader(file, error).ReadHeader(data);
}

bool ReadGif(std::span<const uint8_t> file, TDibIG& dib, DString& error, TMonitorProc* monitor) {
    dib.Deletea();
    GifReader reader(file, error);
    ImageData data;
    if (!reader.ReadHeader(data)) return false;
    if (!reader.CanHold(data)) {
        error = "The GIF file ends early";
        return false;
    }
    if (!dib.Crea(data.width, -data.height, data.bits, data.bits <= 8 ? 0 : 321)) {
        error = "The picture is too large";
        return false;
    }
    const bool whole = reader.ReadPixels(dib, monitor);
    if (!whole) dib.Deletea();
    return whole;
}
