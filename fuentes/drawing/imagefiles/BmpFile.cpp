/*
 * Reads and writes uncompressed BMP pictures, either as whole files or inside a larger file
 * without the file header. Reading runs Read_Header and then Read_Picture on the same file
 * position, so each must consume exactly its own part. Both answer null for success or an error
 * text, and an empty text means that the monitor cancelled. Read_BMP_FicheroZKV turns that into
 * the caller's message and empties the bitmap on failure. Pictures are stored top row first after
 * reading, whereas saving writes the rows as they lie in memory and lets the sign of the height
 * tell their direction.
 */
#include <cstdlib>
#include <cstring>

#include "base/TMonitorProc.h"
#include "drawing/bitmaps/TDibIG.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"

namespace {
constexpr int kModeRead = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kModeWrite = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;
constexpr int kFileHeader = 14, kInfoHeader = 40, kOldHeader = 16, kNewestHeader = 124;
constexpr int kProgressStep = 10000;
constexpr uint16_t kSignature = 'B' | 'M' << 8;
constexpr int kUncompressed = 0, kWithMasks = 3;

struct BmpHeader {
    int offset = 0;  // from behind the file header to the pixels; 0: right behind the colour table
    int size = 0;    // of the information header
    int width = 0, height = 0, bits = 0;
    int compression = 0;
    unsigned colors = 0;
};

// The error text, or null.
const char* Read_Header(TFicheroZKV& file, bool with_file_header, BmpHeader& h) {
    if (with_file_header) {
        uint16_t signature = 0, reserved;
        unsigned size, offset;
        file >> signature >> size >> reserved >> reserved >> offset;
        if (signature != kSignature || file.eof()) return " 1";
        if (offset > INT32_MAX) return "Could not read DIB bits";
        // Counted from behind the file header, so that it compares directly with the sizes read
        // later: 54 in the file becomes 40, the end of a plain information header.
        h.offset = offset ? int(offset) - kFileHeader : 0;
    }
    if (!file.LeeTokenBin(&h.size, 4)) return " 2";
    if (h.size != kOldHeader && h.size != kInfoHeader) return " 3";
    // The old header fills only the first 12 of these bytes. The zeros behind them then read as
    // uncompressed and as no colour count.
    uint8_t rest[kInfoHeader - 4] = {};
    if (!file.LeeTokenBin(rest, h.size - 4)) return " Invalid PM 1.x DIB Header";
    uint16_t planes, bits;
    std::memcpy(&h.width, rest, 4);
    std::memcpy(&h.height, rest + 4, 4);
    std::memcpy(&planes, rest + 8, 2);
    std::memcpy(&bits, rest + 10, 2);
    std::memcpy(&h.compression, rest + 12, 4);
    std::memcpy(&h.colors, rest + 28, 4);
    h.bits = bits;
    return planes == 1 ? nullptr : "Invalid number of planes in DIB";
}

// Reads what follows the information header. The error text, or null.
const char* Read_Picture(TFicheroZKV& file, const BmpHeader& h, TDibIG& dib, TMonitorProc* monitor) {
    if (NColors(h.bits) < 0) return "Invalid number of bits in DIB";
    if (h.compression != kUncompressed && h.compression != kWithMasks)
        return " Compressed DIBs are not supported";
    bool words555 = false;
    int64_t table_size = 0;
    // Masks are read when the offset leaves room for their 12 bytes: with a header of 40, from 52
    // on. Without an offset they are taken to be there.
    if (h.compression == kWithMasks && (!h.offset || h.offset >= h.size + 12)) {  // some writers forget them
        uint32_t masks[3];
        if (!file.LeeTokenBin(masks, sizeof masks)) return "Could not read DIB color table";
        table_size = sizeof masks;
        // The red mask decides the layout: 0x7C00 marks words of 5-5-5 bits, which are repacked
        // once all rows are in.
        words555 = h.bits == 16 && masks[0] == 0x7C00;
        if (!words555 && masks[0] != (h.bits == 16 ? 0xF800u : 0xFF0000u))
            return " Unknown order of colours in DIB";
    }

    // A count of 0 means all colours of the depth, and none above 8 bits. Entries of 3 bytes leave
    // the top byte of the zeroed palette at 0. Colours beyond 256 are skipped but still count
    // towards the position of the pixels.
    int64_t count = h.colors ? h.colors : unsigned(NColors(h.bits)), entry = h.size == kOldHeader ? 3 : 4;
    uint32_t palette[256] = {};
    for (int64_t i = 0; i < std::min<int64_t>(count, 256); i++)
        if (!file.LeeTokenBin(&palette[i], entry)) return "Could not read DIB color table";
    if (count > 256 && !file.Skip((count - 256) * entry)) return "Could not read DIB color table";
    table_size += count * entry;
    // Bytes between table and pixels are passed over. At 8 bits with 256 colours the table ends at
    // 40 + 1024 = 1064; an offset of 1066 skips 2.
    if (int64_t gap = h.offset - h.size - table_size; h.offset && gap > 0) file.Skip(gap);

    TDibMem16 size;
    size.width = h.width, size.height = h.height;
    // These limits keep the arithmetic below in range: INT32_MIN has no positive counterpart for
    // Rows, and the bits of a row must fit an int.
    if (h.width <= 0 || !h.height || h.height == INT32_MIN || int64_t{h.width} * h.bits > INT32_MAX)
        return "  Error allocating memory for the bitmap.";
    size.row_bytes = TDibIG::ScanBytes(h.width, h.bits);
    // Comparing with what is left of the file comes before Crea, so a damaged header with a huge
    // size doesn't ask for memory.
    if (size.Size() > file.FileSize64() - file.PosActual64()) return "Could not read DIB bits";
    if (!dib.Crea(h.width, -size.Rows(), h.bits, h.bits <= 8 ? int(std::min<int64_t>(count, 256)) : 0,
                  palette))
        return "  Error allocating memory for the bitmap.";

    TMonitorProc::Start(monitor, int(size.Size() / kProgressStep));
    int64_t done = 0;
    for (int y = 0; y < size.Rows(); y++) {
        // A positive height means that the file starts with the bottom row: of 3 rows, the first
        // one read goes to row 2 in memory.
        if (!file.LeeTokenBin(dib.mem->Row(h.height < 0 ? y : size.Rows() - 1 - y), size.row_bytes))
            return "Could not read DIB bits";
        // Progress counts whole steps crossed, not rows: with rows of 4000 bytes the first two add
        // 0 and the third, reaching 12000, adds 1.
        int64_t before = done / kProgressStep;
        done += size.row_bytes;
        if (monitor && !monitor->Incre(int(done / kProgressStep - before))) return "";
    }
    if (words555)
        for (int y = 0; y < size.Rows(); y++) {
            auto* row = reinterpret_cast<uint16_t*>(dib.mem->Row(y));
            // Red and green move up one bit and blue stays, which leaves the lowest of the six
            // green bits 0: 0x7FFF becomes 0xFFDF.
            for (int x = 0; x < h.width; x++) row[x] = uint16_t((row[x] & 0x7FE0) << 1 | (row[x] & 0x1F));
        }
    return nullptr;
}
}  // namespace

bool TDibIG::Read_BMP_FicheroZKV(TFicheroZKV& file, bool with_header, DString& error, TMonitorProc* monitor) {
    Deletea();
    BmpHeader header;
    const char* problem = Read_Header(file, with_header, header);
    if (!problem) problem = Read_Picture(file, header, *this, monitor);
    if (!problem) return true;
    Deletea();
    // Read_Header has refused these sizes with " 3"; a header of 108 bytes gets the translated
    // advice instead, one of 200 keeps the code.
    const bool newer = header.size > kInfoHeader && header.size <= kNewestHeader;
    // After a cancel the text is empty, and the caller's error stays as it came.
    if (*problem) error = DString("Error reading the BMP file.");
    if (newer)
        error << " "
              << PtrIdiomaDef->DudazUZI[22601];  // "It is of a newer kind. Save the picture as PNG, ..."
    else
        error << problem;
    return false;
}

bool TDibIG::ReadFile_BMP(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    TFicheroZKV file;
    return file.Abre(name, kModeRead, &error, monitor) && Read_BMP_FicheroZKV(file, true, error, monitor);
}

// Looks at the headers only, so true doesn't promise that the depth or compression can be read.
// The height keeps the file's sign, and the results are untouched on failure.
bool TDibIG::Lee_Cabecera_File_BMP(const TStringNomFitx& name, int& width, int& height, int& bits) {
    TFicheroZKV file;
    BmpHeader header;
    if (!file.Abre(name, kModeRead) || Read_Header(file, true, header)) return false;
    width = header.width, height = header.height, bits = header.bits;
    return true;
}

bool TDibIG::Save_BMP_FicheroZKV(TFicheroZKV& file, bool with_header, TMonitorProc* monitor) const {
    if (!GetBits() || NColors(mem->bits) < 0) return false;
    int colors = mem->bits <= 8 ? mem->num_colors : 0, row = ScanBytes(mem->width, mem->bits);
    int size = row * mem->Rows(), offset = kFileHeader + kInfoHeader + 4 * colors;
    // The type of each value sets its width: 2 + 4 + 4 + 4 = 14 bytes, the int 0 filling both
    // reserved words. The shorts below do the same for planes and depth.
    if (with_header) file << kSignature << unsigned(offset) + unsigned(size) << 0 << offset;
    file << kInfoHeader << mem->width << mem->height << short(1) << short(mem->bits);
    file << 0 << size << 0 << 0 << colors << 0;
    if (!file.PonTokenBin(mem->palette.get(), 4 * colors)) return false;
    // Rows already padded to 32 bits go out as one block.
    if (row == mem->row_bytes) return file.PonTokenBin(GetBits(), size, monitor, kProgressStep);
    for (int y = 0; y < mem->Rows(); y++) {
        // Unpadded rows are filled up: 3 pixels of 24 bits are 9 bytes of their own and 3 of
        // zeros. When rows lie farther apart than needed, the surplus is left out.
        int own = std::min(row, mem->row_bytes), padding = 0;
        if (!file.PonTokenBin(mem->Row(y), own) || !file.PonTokenBin(&padding, row - own)) return false;
    }
    return true;
}

bool TDibIG::SaveFile_BMP(const TStringNomFitx& name, TMonitorProc* monitor) const {
    TFicheroZKV file;
    if (!GetBits() || !file.Abre(name, kModeWrite, nullptr, monitor)) return false;
    bool whole = Save_BMP_FicheroZKV(file, true, monitor);
    // CierraEx stands first so that the file is closed after a failed write too; a failure in
    // closing also makes the result false.
    return file.CierraEx(whole) && whole;
}
