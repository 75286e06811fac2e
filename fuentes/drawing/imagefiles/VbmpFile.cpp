// The program's own picture files: compressed pixels, transparency and a text.
#include <cstdlib>
#include <cstring>

#include "drawing/bitmaps/TDibIG.h"
#include "files/TFicheroZKV.h"
#include "files/codecs/Compression.h"
#include "files/codecs/DeflateLimit.h"

namespace {
constexpr char kSignature[] = "VarnoGPS Bitmap file";
// sizeof counts the closing zero, which isn't in the file: 20 characters remain.
constexpr int kSignatureSize = sizeof kSignature - 1;
constexpr short kMethod = 1;

struct VbmpHeader {
    short version = 0;
    int width = 0, height = 0, bits = 0, plane = 0;
};

// Leaves the file just behind the plane field, where Lee_VBMP goes on with the fields that depend
// on the version.
bool Read_Header(TFicheroZKV& file, VbmpHeader& h) {
    char signature[kSignatureSize];
    if (!file.LeeTokenBin(signature, kSignatureSize) || std::memcmp(signature, kSignature, kSignatureSize))
        return false;
    file >> h.version >> h.width >> h.height >> h.bits >> h.plane;
    return h.version >= 1 && h.version <= 3 && !file.eof();
}

// A block is its size, its packed size, and a zlib stream.
struct VbmpBlock {
    int size = 0, packed = 0;

    // Both sizes come from the file, so they are checked against what is left of it before Unpack
    // allocates or writes anything.
    bool Read(TFicheroZKV& file) {
        file >> size >> packed;
        return packed >= 0 && packed <= file.FileSize64() - file.PosActual64() && CanUnzipTo(packed, size);
    }
    bool Unpack(TFicheroZKV& file, void* to) const {
        auto bytes = std::make_unique_for_overwrite<unsigned char[]>(size_t(packed));
        // The stream must give exactly the promised size; a shorter result counts as damage.
        int room = size;
        return file.LeeTokenBin(bytes.get(), packed) &&
               Desenzipa_MEM_MEM_Adv(kMethod, bytes.get(), packed, to, room) && room == size;
    }
    static bool Write(TFicheroZKV& file, const void* bytes, int size) {
        int packed = 0;
        FileBuffer out = Enzipa_MEM_MEM_Adv(kMethod, bytes, size, packed);
        if (!out) return false;
        file << size << packed;
        return file.PonTokenBin(out.get(), packed);
    }
};
}  // namespace

bool TDibIG::Guarda_VBMP(TFicheroZKV& file, DString& error, const DString* text) const {
    if (!GetBits()) return false;
    bool words = mem->bits == 16, plain = words && transparency && !premultiplied;
    // The pixels go out as one block, so rows with another stride are first laid out anew. That,
    // and the multiplying by alpha, happens in a copy because this picture is const.
    if (plain || mem->row_bytes != ScanBytes(mem->width, mem->bits)) {
        TDibIG copy;  // 16 bits are always read as multiplied by their alpha
        if (!copy.Asigna(*this)) return false;
        if (plain) copy.Set_PreMultiplied();
        return copy.Guarda_VBMP(file, error, text);
    }
    // 16 bits give version 1, or 2 with a text; other depths give 3, which has both the text size
    // and the premultiplied flag.
    short version = words ? (text ? 2 : 1) : 3;
    file.PonTokenBin(kSignature, kSignatureSize);
    file << version << mem->width << mem->height << mem->bits << (transparency ? 8 : 0) << short(656)
         << kMethod;
    // The size includes the closing zero, so an empty text gives 1 and no text gives 0.
    if (version > 1) file << (text ? text->strlen() + 1 : 0);
    if (version == 3) file << premultiplied;
    if (!VbmpBlock::Write(file, GetBits(), BitsSize())) return false;
    if (transparency) {
        // The length is that of 16 bits at any depth; zeros fill what the plane doesn't need.
        std::vector<uint8_t> plane(&transparency[0],
                                   &transparency[size_t(AlphaLineBytes()) * size_t(mem->Rows())]);
        plane.resize(std::max(plane.size(), size_t(BitsSize() / 2)));
        if (!VbmpBlock::Write(file, plane.data(), int(plane.size()))) return false;
    }
    return !text || file.PonTokenBin(text->c_str(), text->strlen() + 1);
}

bool TDibIG::Lee_VBMP(TFicheroZKV& file, DString& error, DString* text) {
    Deletea();
    VbmpHeader h;
    if (!Read_Header(file, h)) return false;
    short ignored, method;
    int text_size = 0;
    file >> ignored >> method;
    if (h.version > 1) file >> text_size;
    // Versions 1 and 2 don't store the flag, and this is what they mean; version 3 overwrites it.
    premultiplied = true;
    if (h.version == 3) file >> premultiplied;
    VbmpBlock block, plane;
    bool palette = h.bits > 0 && h.bits <= 8;  // the files have none: greys
    // Gathered in one lambda so that a failure at any step ends in the same place, which empties
    // the half-filled picture. The order matters: the block's sizes are checked before Crea, and
    // the pixels exist before Unpack fills them.
    auto read = [&] {
        if (text_size < 0 || !block.Read(file) || !Crea(h.width, h.height, h.bits, palette ? 0 : 565) ||
            block.size != mem->Size() || !block.Unpack(file, GetBits()))
            return false;
        if (h.plane) {
            if (!plane.Read(file)) return false;
            std::vector<uint8_t> bytes(static_cast<size_t>(plane.size));
            if (!plane.Unpack(file, bytes.data())) return false;
            // A plane of nothing but zeros is taken as no transparency, and no alpha buffer is
            // made.
            if (std::any_of(bytes.begin(), bytes.end(), [](uint8_t b) { return b; })) {
                CreaAlphaBuffer();
                if (!transparency) return false;
                size_t size = size_t(AlphaLineBytes()) * size_t(mem->Rows());
                // The stored plane may be longer than the buffer, as Guarda_VBMP pads it, or
                // shorter; the smaller size is copied.
                std::memcpy(transparency.get(), bytes.data(), std::min(size, bytes.size()));
            }
        }
        // Compared with the rest of the file first, so that a damaged size can't ask for a huge
        // string.
        if (text_size > file.FileSize64() - file.PosActual64()) return false;
        std::string words(static_cast<size_t>(text_size), '\0');
        if (!file.LeeTokenBin(words.data(), text_size)) return false;
        // Going through c_str drops the closing zero that was stored. The bytes are read even when
        // the caller wants no text, so a cut-off one is still noticed.
        if (text) *text = words.c_str();
        return true;
    };
    if (!read()) {
        Deletea();
        error = "The picture is damaged or cut off";
        return false;
    }
    if (mem->bits == 16 && !transparency) premultiplied = false;  // by nothing
    return true;
}

// Stops after the header, so damaged pixels go unnoticed here. The three results stay untouched on
// failure.
bool TDibIG::Lee_Cabecera_File_VBMP(const TStringNomFitx& name, int& width, int& height, int& bits) {
    TFicheroZKV file;
    VbmpHeader h;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) || !Read_Header(file, h))
        return false;
    width = h.width, height = h.height, bits = h.bits;
    return true;
}
