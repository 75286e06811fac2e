/*
 * Turns the stored record of a map cell into a bitmap and back, and makes the half-size pictures
 * from which coarser levels are built. A record begins with its kind: Lee_Raster hands the rest to
 * the reader for that kind, and Guarda_Raster packs the pixels and writes the same fields in the
 * same order, so the two sides must change together. The size a record claims is checked against
 * the tile before its pixels are unpacked. In CreaSubCelda 16-bit pixels count as heights and are
 * sampled, while others are averaged as colours.
 */
#include "maps/rmap/TCeldaRaster.h"

#include "base/TRegistra.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "files/io/ByteReader.h"
#include "files/io/TFicheroZKVdatos.h"

namespace {

constexpr int kMaxLoggedErrors = 10;
constexpr int64_t kMaxBytesPerPixel = 300, kAlwaysTriedBytes = 100;
constexpr int16_t kHole = 32766;  // in heights: no source gave this one

// Returns false so that a reader can set the message and fail in one statement. The count is
// shared by all threads: the first ten refusals reach the log, later ones only fill `error`.
bool Refuse(DString& error, const DString& text) {
    static std::atomic<int> logged = 0;
    error = text;
    if (logged++ < kMaxLoggedErrors) RegistraComun(text, true);
    return false;
}

bool Damaged(DString& error) { return Refuse(error, "ErrorCreandoBMP en RMAP"); }

// Gathers the low bytes of 16-bit samples in the first half, the high ones in the second. Its own inverse.
void Shuffle(std::span<uint8_t> bytes) {
    // Rounded down to an even number, so bytes beyond the last full group of four stay where they
    // are. Bytes 0 1 2 3 4 5 6 7 become 0 4 2 6 1 5 3 7: the low ones come first, but not in the
    // order of the samples.
    const size_t half = bytes.size() / 4 * 2;
    for (size_t i = 1; i < half; i += 2) std::swap(bytes[i], bytes[half + i - 1]);
}

std::span<uint8_t> BytesOf(TDibIG& dib) { return {dib.GetBits(), size_t(dib.BitsSize())}; }

// The height comes in 64 bits so that the absolute value of the smallest int can't overflow. Its
// sign only tells the order of rows.
bool FitsTile(int width, int64_t height, const RmapCellFormat& format) {
    return width >= 0 && width <= format.tile.cx && std::abs(height) <= format.tile.cy;
}

bool ReadBmp(ByteReader& record, const RmapCellFormat& format, TDibIG& dib, DString& error) {
    constexpr int kSizeOffset = 18;
    const std::span<const uint8_t> bytes = record.Bytes(int64_t(record.Left()));
    ByteReader header(bytes);
    // A BMP file holds its width and height from byte 18 on. They are read ahead of the real
    // decoding so that an oversized picture is refused first.
    header.Seek(kSizeOffset);
    const int width = header.I32(), height = header.I32();
    if (!header.Ok() || !FitsTile(width, height, format)) return Damaged(error);
    TFicheroZKVdatos file(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, bytes.data(), int(bytes.size()));
    return dib.Read_BMP_FicheroZKV(file, true, error);
}

bool ReadJpeg(ByteReader& record, const RmapCellFormat& format, TDibIG& dib, DString& error) {
    const std::span<const uint8_t> bytes = record.Bytes(record.I32());
    ImageData header;
    if (!record.Ok()) return Damaged(error);
    if (!ReadJpegHeader(bytes, header, error)) return false;
    return FitsTile(header.width, header.height, format) ? DecodeJpeg(bytes, dib, error) : Damaged(error);
}

bool ReadRows(int kind, ByteReader& record, const RmapCellFormat& format, TDibIG& dib, DString& error) {
    const int width = record.I32(), storedHeight = record.I32();
    const std::span<const uint8_t> bytes = record.Bytes(record.I32());
    if (!record.Ok() || !FitsTile(width, storedHeight, format)) return Damaged(error);
    const int height = format.forceTopDown ? -std::abs(storedHeight) : storedHeight;
    const int64_t length = int64_t(bytes.size());
    // The length is tested before Create, so an absurd record costs no bitmap. A cell of 10 x 10
    // pixels may take 30000 bytes packed; the floor of 100 bytes leaves room for the overhead of
    // tiny cells. The product is made in 64 bits.
    if (length > std::max(kMaxBytesPerPixel * width * std::abs(height), kAlwaysTriedBytes) ||
        !format.pixels.Create(dib, width, height))
        return Damaged(error);

    if (kind == CELL_Dem9) {
        const bool decoded = format.pixels.bits == 16 && DrawingHooks.DecodificaDEM9 &&
                             DrawingHooks.DecodificaDEM9(bytes.data(), int(length), dib);
        return decoded || Refuse(error, "Error decompressing DEM9");
    }
    // `size` goes in as the room in the bitmap and must come out the same: data that unpacks to
    // fewer bytes is refused too, since the rest of the pixels would be undefined.
    int size = dib.BitsSize();
    if (!Desenzipa_MEM_MEM(bytes.data(), int(length), dib.GetBits(), size) || size != dib.BitsSize()) {
        error = "Error unpacking a cell of the RMAP";
        return false;
    }
    // Must mirror Pack, which shuffles under the same condition; at other depths this kind holds
    // plain zlib data.
    if (kind == CELL_ZlibShuffled && format.pixels.bits == 16) Shuffle(BytesOf(dib));
    return true;
}

// A kind without a packer here, such as CELL_Automatic or CELL_Ecw, ends with no bytes and so with
// false. Several failures leave `error` empty; Guarda_Raster then supplies the text.
bool Pack(int kind, TDibIG& dib, std::vector<uint8_t>& payload, DString& error) {
    if (kind == CELL_Jpeg) return SaveJpeg(dib, payload, error);
    if (kind == CELL_Dem9) return DrawingHooks.CompressDem9 && DrawingHooks.CompressDem9(dib, payload);

    int size = 0;
    FileBuffer bytes;
    if (kind == CELL_Bmp) {
        TFicheroZKVdatos file(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, dib.BitsSize());
        if (dib.Save_BMP_FicheroZKV(file, true)) bytes = file.Cierra_Retornando_Ptr(size);
    } else if (kind == CELL_Zlib || kind == CELL_ZlibShuffled) {
        // Done in place to spare a copy, so after packing `dib` holds shuffled bytes and no longer
        // readable heights.
        if (kind == CELL_ZlibShuffled && dib.Bits_Per_Pixel() == 16) Shuffle(BytesOf(dib));
        bytes = Enzipa_MEM_MEM(dib.GetBits(), dib.BitsSize(), size);
    }
    if (bytes) payload.assign(bytes.get(), bytes.get() + size);
    return bytes != nullptr;
}

// Low byte first, whatever the machine: 300 gives 2C 01 00 00.
void AppendInt(std::vector<uint8_t>& bytes, int value) {
    for (int shift = 0; shift < 32; shift += 8) bytes.push_back(uint8_t(value >> shift));
}

std::span<int16_t> Samples(const TDibIG& dib, int y) {
    return {reinterpret_cast<int16_t*>(dib.mem->Row(y)), size_t(dib.Width())};
}

// First half of a pair: whatever is not written afterwards is still kHole when CloseHoles runs. A
// source height of 32766 is therefore taken for a hole as well.
void FillWithHoles(TDibIG& dib) {
    for (int y = 0; y < dib.mem->Rows(); y++) std::ranges::fill(Samples(dib, y), kHole);
}

// Each takes the height at its left.
void CloseHoles(TDibIG& dib) {
    for (int y = 0; y < dib.mem->Rows(); y++) {
        // Starts again at zero for each row, so holes at the left edge become 0: hole, 5, hole, 7
        // turns into 0, 5, 5, 7.
        int16_t left = 0;
        for (int16_t& sample : Samples(dib, y)) left = sample = sample == kHole ? left : sample;
    }
}

void SampleHeights(const TDibIG* const (&upper)[4], const TSizeIG& tile, TDibIG& result) {
    FillWithHoles(result);
    for (int y = 0; y < result.mem->Rows(); y++) {
        const int row = 2 * y % tile.cy;
        const std::span<int16_t> out = Samples(result, y);
        for (int x = 0; x < result.Width(); x++) {
            // With tiles of 256, x = 130 and y = 10 look at pixel 260, 20 of the joined picture:
            // cell 1 (top right), column 4, row 20. The result may be no larger than one tile, or
            // the index would leave the array.
            const TDibIG& from = *upper[2 * y / tile.cy * 2 + 2 * x / tile.cx];
            const int column = 2 * x % tile.cx;
            if (from.Bits_Per_Pixel() == 16 && column < from.Width() && row < from.mem->Rows())
                out[size_t(x)] = Samples(from, row)[size_t(column)];
        }
    }
    CloseHoles(result);
}

// Row y of the four cells, `width` pixels long; transparent white where there is none.
void ReadJoinedRow(const TDibIG* const (&upper)[4], const TSizeIG& tile, int y, int width,
                   std::vector<uint32_t>& row) {
    std::ranges::fill(row, 0x00FFFFFF);
    for (int side = 0; side < 2; side++) {
        const TDibIG& from = *upper[y / tile.cy * 2 + side];
        // Negative or zero for the right cell when the joined width ends within the left one. With
        // tiles of 256 and a width of 300, the right cell gives at most 44 pixels.
        const int count = std::min(from.Width(), width - side * tile.cx);
        if (from.GetBits() && count > 0 && y % tile.cy < from.mem->Rows())
            ReadColours(from, 0, y % tile.cy, std::span(row).subspan(size_t(side * tile.cx), size_t(count)));
    }
    if (width % 2) row[size_t(width)] = row[size_t(width - 1)];
}

uint32_t Mean(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    // Two channels are summed at once, each in a lane of 16 bits; four times 255 plus 2 is 1022,
    // so no sum spills into the next. The added 2 rounds to nearest: 1, 2, 2, 2 give 9 / 4 = 2.
    // The mask then drops bits shifted down from the upper lane.
    constexpr uint32_t kEven = 0x00FF00FF, kHalf = 0x00020002;
    const auto sum = [&](int shift) {
        return (a >> shift & kEven) + (b >> shift & kEven) + (c >> shift & kEven) + (d >> shift & kEven) +
               kHalf;
    };
    return (sum(0) >> 2 & kEven) | (sum(8) >> 2 & kEven) << 8;
}

void AverageColours(const TDibIG* const (&upper)[4], const TSizeIG& tile, TSizeIG covered, TDibIG& result) {
    std::vector<uint32_t> first(2 * size_t(result.Width())), second(first.size());
    for (int y = 0; y < result.mem->Rows(); y++) {
        ReadJoinedRow(upper, tile, 2 * y, covered.cx, first);
        // With 5 rows covered, the last pass (y = 2) reads row 4 twice. Without the limit, row 5
        // could fall beyond the lower cells.
        ReadJoinedRow(upper, tile, std::min(2 * y + 1, covered.cy - 1), covered.cx, second);
        auto* out = reinterpret_cast<uint32_t*>(result.mem->Row(y));
        for (size_t x = 0; x < first.size(); x += 2)
            out[x / 2] = Mean(first[x], first[x + 1], second[x], second[x + 1]);
    }
}

}  // namespace

bool TCeldaRaster::Lee_Raster(const RmapCellFormat& format, DString& error) {
    ByteReader record(datos_crudos);
    const int kind = record.I32();
    bool read;
    if (kind == CELL_Bmp)
        read = ReadBmp(record, format, dib, error);
    else if (kind == CELL_Jpeg)
        read = ReadJpeg(record, format, dib, error);
    else if (kind == CELL_Zlib || kind == CELL_ZlibShuffled || kind == CELL_Dem9)
        read = ReadRows(kind, record, format, dib, error);
    else
        read = Refuse(error, DString("ErrorCreandoBMP en RMAP: tipo incorrecto ") << kind);

    // The order of rows is set in one place for every kind. A reader may fail after it has created
    // the bitmap, so a failure empties `dib` rather than leave half-read pixels.
    if (read)
        dib.SetYDirection(format.bottomUp);
    else
        dib.Deletea();
    return read;
}

bool TCeldaRaster::Guarda_Raster(int kind, const RmapCellFormat& format, DString& error) {
    const PixelFormat pixels = kind == CELL_Jpeg ? PixelFormat() : format.pixels;
    if (!pixels.Matches(dib)) {
        TDibIG converted;
        if (ConvertPixels(dib, pixels, converted)) dib.Swap(converted);
        dib.premultiplied = false;
    }
    std::vector<uint8_t> payload;
    // Matching is tested again because a failed conversion leaves `dib` as it was.
    if (!pixels.Matches(dib) || !Pack(kind, dib, payload, error)) {
        if (!error.strlen()) error = DString("Error packing a cell of kind ") << kind;
        return false;
    }

    // The old record is replaced only now, so a failure above leaves it intact.
    datos_crudos.clear();
    AppendInt(datos_crudos, kind);
    // Rows carry width, height and length ahead of the data, 16 bytes with the kind. JPEG data
    // tells its own size and needs only the length; a BMP has neither, as ReadBmp takes all that
    // is left.
    if (kind != CELL_Bmp && kind != CELL_Jpeg) {
        AppendInt(datos_crudos, dib.Width());
        AppendInt(datos_crudos, dib.Height());
    }
    if (kind != CELL_Bmp) AppendInt(datos_crudos, int(payload.size()));
    datos_crudos.insert(datos_crudos.end(), payload.begin(), payload.end());
    return true;
}

bool TCeldaRaster::CreaSubCelda(const TDibIG* const (&upper)[4], TSizeIG covered,
                                const RmapCellFormat& format) {
    const bool heights = format.pixels.bits == 16;
    // Rounded up, so that an odd side keeps its last pixel: 5 rows give 3.
    const int rows = (covered.cy + 1) / 2;
    if (!PixelFormat{.bits = heights ? 16 : 32}.Create(dib, (covered.cx + 1) / 2,
                                                       format.bottomUp ? rows : -rows))
        return false;
    if (heights)
        SampleHeights(upper, format.tile, dib);
    else
        AverageColours(upper, format.tile, covered, dib);
    return true;
}

void TCeldaRaster::CreaSubCelda2(const TDibIG* const (&tiles)[4], TDibIG& result) {
    constexpr int kHalfTile = 64;
    // The tiles run down the columns here, unlike in CreaSubCelda: 0 and 2 lie side by side, 0 and
    // 1 above each other. `quarters` follows the same order.
    const int width = (tiles[0]->Width() + tiles[2]->Width()) / 2;
    const int height = (std::abs(tiles[0]->Height()) + std::abs(tiles[1]->Height())) / 2;
    if (!PixelFormat{.bits = 16}.Create(result, width, -height)) return;
    FillWithHoles(result);
    const int x = std::min(width, kHalfTile), y = std::min(height, kHalfTile);
    const TRectIG quarters[] = {{0, 0, x, y}, {0, y, x, height}, {x, 0, width, y}, {x, y, width, height}};
    // With a first tile 128 wide and no right-hand one, the width is 64 and so is x; the right
    // quarters have no width and are skipped.
    for (int i = 0; i < 4; i++)
        if (quarters[i].Ancho() > 0 && quarters[i].Alto() > 0)
            result.StretchDIBits(quarters[i], {0, 0, tiles[i]->Width(), std::abs(tiles[i]->Height())},
                                 *tiles[i]);
    CloseHoles(result);
}
