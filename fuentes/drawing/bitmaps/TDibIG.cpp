/*
 * Keeps a bitmap as a block of rows, with a palette up to 8 bits and an optional alpha plane
 * beside 16-bit pixels, and creates, reads, writes and copies it. Crea makes the block;
 * conversions elsewhere fill a second bitmap and hand it over through TakePixels, so the source
 * stays readable until the end. Crea, FlipY and TakePixels drop the texture made from the old
 * pixels, while the pixel setters leave it alone. Without a block, sizes come from the texture and
 * pixel reads go to the strips.
 */
#include "drawing/bitmaps/TDibIG.h"

#include <cstdlib>
#include <cstring>

#include "drawing/imagefiles/TJpegExifBase.h"
#include "drawing/opengl/TTexturasCondenadas.h"

namespace {
TBytesDib Zeros(int64_t size) {
    // Sizes above INT32_MAX give null just as failed memory does, so callers need a single test.
    return TBytesDib(size <= INT32_MAX ? static_cast<uint8_t*>(Memory::NewZeros(size_t(size))) : nullptr);
}

// Finds the strip that holds row y, which then counts from its start.
const TDibIG* Strip_At(const VectorP<TDibIG>& strips, int& y) {
    // With strips of 100 rows, y = 130 finds the second strip and leaves y at 30. Past the last
    // strip the answer is null.
    for (const TDibIG& strip : strips) {
        int height = std::abs(strip.Height());
        if (y < height) return &strip;
        y -= height;
    }
    return nullptr;
}

bool Inside(const TDibMem16* mem, int x, int y) {
    return mem && mem->pixels && x >= 0 && y >= 0 && x < mem->width && y < mem->Rows();
}
}  // namespace

bool TDibMem16::Create(int new_width, int new_height, int new_bits) {
    width = new_width, height = new_height, bits = new_bits;
    pixels = nullptr;
    // INT32_MIN is refused because it has no positive counterpart to serve as the number of rows.
    if (width < 0 || bits < 1 || bits > 64 || height == INT32_MIN) return false;
    // Rows are padded to 4 bytes: 5 pixels of 24 bits are 120 bits, hence 16 bytes. The 64-bit
    // product keeps a huge width from overflowing before the test.
    if (((int64_t{width} * bits + 31) >> 5) * 4 > INT32_MAX) return false;
    row_bytes = ScanBytes(width, bits);
    pixels = Zeros(Size());
    return pixels != nullptr;
}

void TDibMem16::SetPalette(const uint32_t* colors, int count) {
    num_colors = std::clamp(count, 0, 256);
    // Room for 256 entries, zeroed, is made whatever the count, so an index read from an 8-bit
    // pixel cannot leave the array.
    palette = std::make_unique<uint32_t[]>(256);
    if (colors) std::copy_n(colors, num_colors, palette.get());
}

TDibIG::~TDibIG() { TDibIG::Deletea(); }

void TDibIG::DeleteExif() {
    if (owns_exif) delete exif;
    exif = nullptr;
    // Back to owning, because the next record may be the copy that Asigna makes, which has to be
    // deleted here.
    owns_exif = true;
}

void TDibIG::Deletea_Textura() {
    // In another rendering context the name may mean another texture.
    if (texture.name && texture.generation == auto_idgl) ZkvOpenGL_DeleteTexture(texture.name);
    texture = {};
}

void TDibIG::Deletea() {
    mem = nullptr;
    transparency = nullptr;
    twice = nullptr;
    Deletea_Textura();
    keep_depth = 0;
    premultiplied = false;
    DeleteExif();
}

void TDibIG::SetPtrNULLs() {
    // Lets go of the pixels and the alpha plane without freeing them, for when other code is to
    // free them; only the block's header and palette are destroyed.
    if (mem) (void)mem->pixels.release();
    mem = nullptr;
    (void)transparency.release();
    texture = {};
    exif = nullptr;
    owns_exif = true;
    premultiplied = is_mask = blue_first = false;
    keep_depth = format = 0;
    listener = nullptr;
}

void TDibIG::Calc_rgbOrder(int code) { blue_first = (mem && mem->bits <= 15) || code == 321; }

bool TDibIG::Crea(int width, int height, int bits, int count, const uint32_t* palette, bool) {
    Deletea_Textura();
    // A block of the same size and depth is reused as it is, with its old pixels, palette, alpha
    // plane and byte order. Callers that need zeros or the palette they passed must set them
    // afterwards.
    if (mem && mem->pixels && mem->width == width && mem->height == height && mem->bits == bits) return true;
    transparency = nullptr;
    mem = std::make_unique<TDibMem16>();
    if (!mem->Create(width, height, bits)) {
        mem = nullptr;
        return false;
    }
    if (bits <= 8) {
        // The count has two uses: the number of colours up to 8 bits, and above that a code for
        // the byte order, where 321 means blue first.
        if (count <= 0) count = 1 << bits;
        mem->SetPalette(palette, count);
        if (!palette) Crea_Paleta_Grises();
    }
    format = short(count);
    Calc_rgbOrder(count);
    return true;
}

bool TDibIG::Crea3(int width, int height, int bits, int count, const uint32_t* palette, uint8_t* pixels,
                   int row, bool) {
    Deletea_Textura();
    transparency = nullptr;
    mem = std::make_unique<TDibMem16>();
    mem->width = width, mem->height = height, mem->bits = bits;
    mem->row_bytes = row > 0 ? row : ScanBytes(width, bits);
    // The block becomes owner of the caller's pixels, so they must come from memory its deleter
    // can free, and must hold row_bytes for every row. Nothing is checked here, unlike in Crea.
    mem->pixels.reset(pixels);
    mem->SetPalette(palette, count);
    format = short(count);
    Calc_rgbOrder(count);
    return true;
}

bool TDibIG::Es_Ok(int flags) const {
    // Bit 2 accepts a texture or a block, bit 1 a block alone.
    if (flags & 2 && (texture.name || texture.width)) return true;
    return flags & 3 && mem;
}

bool TDibIG::IsPower2() const {
    // A power of two has a single bit set, so 64 & 63 is 0 while 96 & 95 leaves 64.
    auto power = [](unsigned n) { return n && !(n & (n - 1)); };
    return texture.name || (power(unsigned(Width())) && power(unsigned(std::abs(Height()))));
}

int TDibIG::Width() const { return mem ? mem->width : texture.width; }

int TDibIG::Height() const { return mem ? mem->height : texture.height; }

int TDibIG::Bits_Per_Pixel() const { return mem ? mem->bits : 0; }

const uint32_t* TDibIG::GetPallete() const { return mem && mem->bits <= 8 ? mem->palette.get() : nullptr; }

int TDibIG::GetNumColorsPallete() const {
    if (!mem) return 0;
    // Returns the value that Crea expects as its count, so passing it on gives the new bitmap the
    // same byte order or number of colours.
    if (mem->bits > 16) return blue_first ? 321 : 123;
    return mem->bits <= 8 ? mem->num_colors : 0;
}

long long TDibIG::MemoriaUsada() const {
    TCriticalSectionZKVEntra lock(crit_dib);
    long long size = sizeof *this, area = 1LL * TDibIG::Width() * std::abs(TDibIG::Height());
    if (texture.name) size += texture.bytes;
    if (transparency) size += area;
    if (mem) size += area * 2;  // at any depth: limits of caches are set in this measure
    return size + nom_fitx.memsize();
}

void TDibIG::SetLineSizeBytes(int n) {
    if (!GetBits() || n < 0 || n == mem->row_bytes) return;
    int64_t rows = mem->Rows();
    TBytesDib pixels = Zeros(n * rows);
    if (!pixels) return;
    // Longer rows end in zeros and shorter ones are cut. The width does not change, so n must
    // still hold a full row of pixels.
    size_t kept = size_t(std::min(n, mem->row_bytes));
    for (int64_t y = 0; y < rows; y++) std::memcpy(&pixels[size_t(y * n)], mem->Row(y), kept);
    mem->pixels = std::move(pixels);
    mem->row_bytes = n;
}

void TDibIG::SetYDirection(bool bottom_up, int height) {
    // A positive height means bottom-up; zero stands for the bitmap's own height.
    if (GetBits() && bottom_up != ((height ? height : mem->height) > 0)) FlipY();
}

void TDibIG::FlipY() {
    if (!GetBits()) return;
    // Rows change places from both ends, and an odd middle one stays. As the sign of the height
    // changes too, the picture looks the same and only its storage order differs.
    auto flip = [rows = mem->Rows()](uint8_t* bytes, int64_t row) {
        for (int64_t a = 0, b = rows - 1; a < b; a++, b--)
            std::swap_ranges(bytes + a * row, bytes + (a + 1) * row, bytes + b * row);
    };
    flip(GetBits(), mem->row_bytes);
    if (transparency) flip(transparency.get(), AlphaLineBytes());
    mem->height = -mem->height;
    Deletea_Textura();
}

// ---- Pixels

int NColors(int bits) {
    if (bits == 1 || bits == 4 || bits == 8) return 1 << bits;
    return bits == 16 || bits == 24 || bits == 32 ? 0 : -1;
}

int GetColorIndexLine(const uint8_t* row, int x, int bits) {
    switch (bits) {
        case 1:
            // The leftmost pixel sits in the highest bit: x = 10 reads byte 1 shifted right by 5.
            // With 4 bits, even x takes the high half of the byte.
            return row[x >> 3] >> (7 - (x & 7)) & 1;
        case 4:
            return x & 1 ? row[x >> 1] & 15 : row[x >> 1] >> 4;
        case 8:
            return row[x];
        case 16:
            return row[2 * x] | row[2 * x + 1] << 8;
    }
    return 0;
}

TColorIG TDibIG::GetPixel(int x, int y) const {
    if (!mem && y >= 0) {
        const TDibIG* strip = Strip_At(strips, y);
        return strip ? strip->GetPixel(x, y) : TColorIG();
    }
    if (!Inside(mem.get(), x, y)) return {};
    int bits = mem->bits;
    const uint8_t* row = mem->Row(y);
    if (bits == 16) {
        int v = GetColorIndexLine(row, x, 16);
        // Each channel moves to the top of its byte with the low bits zero, so full red, 0xF800,
        // reads as 248 and not 255.
        return {v >> 8 & 0xF8, v >> 3 & 0xFC, v << 3 & 0xF8};
    }
    if (bits == 24 || bits == 32) {
        const uint8_t* p = row + int64_t{x} * (bits / 8);
        return blue_first ? TColorIG(p[2], p[1], p[0]) : TColorIG(p[0], p[1], p[2]);
    }
    if (!GetPallete()) return {};
    TColorIG color = mem->palette[GetColorIndexLine(row, x, bits)];
    // Palette entries hold blue in the lowest byte, so the ends are exchanged to give the order
    // used for colours.
    color.Invierte_Rojo_Azul();
    return color;
}

int TDibIG::GetPixelIndex(int x, int y) const {
    if (!mem && y >= 0) {
        const TDibIG* strip = Strip_At(strips, y);
        return strip ? strip->GetPixelIndex(x, y) : 0;
    }
    return Inside(mem.get(), x, y) ? GetColorIndexLine(mem->Row(y), x, mem->bits) : 0;
}

void TDibIG::SetPixel(int x, int y, int value) {
    if (!Inside(mem.get(), x, y)) return;
    uint8_t* row = mem->Row(y);
    switch (mem->bits) {
        case 1: {
            int bit = 0x80 >> (x & 7);
            // Pixels below 8 bits share a byte, so the neighbours' bits are read and written back
            // unchanged.
            row[x >> 3] = uint8_t(value ? row[x >> 3] | bit : row[x >> 3] & ~bit);
            break;
        }
        case 4: {
            uint8_t& pair = row[x >> 1];
            pair = uint8_t(x & 1 ? (pair & 0xF0) | (value & 15) : (pair & 15) | value << 4);
            break;
        }
        case 8:
            row[x] = uint8_t(value);
            break;
        case 16:
            row[2 * x] = uint8_t(value), row[2 * x + 1] = uint8_t(value >> 8);
            break;
    }
}

void TDibIG::SetPixel(int x, int y, const TColorIG& color, int alpha) {
    if (!Inside(mem.get(), x, y)) return;
    int bits = mem->bits;
    if (bits == 16) {
        SetPixel(x, y, color.Col16bits(565));
        // A negative alpha leaves the plane's value as it was.
        if (transparency && alpha >= 0) transparency[int64_t{y} * AlphaLineBytes() + x] = uint8_t(alpha);
    } else if (bits == 24 || bits == 32) {
        uint8_t* p = mem->Row(y) + int64_t{x} * (bits / 8);
        p[0] = uint8_t(color.Blue()), p[1] = uint8_t(color.Green()), p[2] = uint8_t(color.Red());
        if (bits == 32) p[3] = uint8_t(alpha);
    }
}

void TDibIG::SetAllPixels(const TColorIG& color) {
    for (TDibIG& strip : strips) strip.SetAllPixels(color);
    if (strips.Numero() || !GetBits()) return;
    int bits = mem->bits;
    if (bits == 32) {
        std::fill_n(reinterpret_cast<uint32_t*>(GetBits()), BitsSize() / 4, color.color);
    } else if (bits == 16) {
        std::fill_n(reinterpret_cast<uint16_t*>(GetBits()), BitsSize() / 2, color.Col16bits(565));
    } else if (bits == 24 || bits == 48) {
        size_t size = size_t(mem->width) * 3;
        uint8_t* row = mem->Row(0);
        for (size_t i = 0; i < size && mem->height; i += 3)
            row[i] = uint8_t(color.Blue()), row[i + 1] = uint8_t(color.Green()),
            row[i + 2] = uint8_t(color.Red());
        // The first row is filled once and then copied to the others; padding bytes are not
        // touched.
        for (int y = 1; y < mem->Rows(); y++) std::memcpy(mem->Row(y), row, size);
    }
}

void TDibIG::SetAllIndexs(int index) {
    if (!mem) return;
    for (int y = 0; y < mem->Rows(); y++)
        for (int x = 0; x < mem->width; x++) SetPixel(x, y, index);
}

void TDibIG::SetAllBytes8(int byte) {
    if (GetBits()) std::memset(GetBits(), byte, size_t(BitsSize()));
}

void TDibIG::SetAllAlphas(int alpha) {
    if (Bits_Per_Pixel() != 32 || !GetBits()) return;
    uint8_t* bytes = GetBits();
    for (int64_t i = 3, n = BitsSize(); i < n; i += 4) bytes[i] = uint8_t(alpha);
}

void TDibIG::SetColorIndex(int index, const TColorIG& color) {
    if (GetPallete() && index >= 0 && index < 256)
        mem->palette[index] = TColorIG(color.Blue(), color.Green(), color.Red()).color;
}

// ---- Copying

bool TDibIG::Asigna(const TDibIG& other, bool) {
    if (&other == this) return GetBits() != nullptr;
    DeleteExif();
    transparency = nullptr;
    if (!other.GetBits()) {
        Deletea_Textura();
        mem = nullptr;
        return false;
    }
    const TDibMem16& from = *other.mem;
    if (!Crea(from.width, from.height, from.bits, other.TDibIG::GetNumColorsPallete(),
              other.TDibIG::GetPallete()))
        return false;
    // Crea may have kept an old block with its old palette, so the colours are copied again.
    if (from.bits <= 8) mem->SetPalette(from.palette.get(), from.num_colors);
    // Row lengths can differ after SetLineSizeBytes or Crea3, so rows are copied one by one, up to
    // the shorter length.
    size_t row = size_t(std::min(mem->row_bytes, from.row_bytes));
    for (int y = 0; y < from.Rows(); y++) std::memcpy(mem->Row(y), from.Row(y), row);
    if (other.transparency) {
        int64_t size = int64_t{AlphaLineBytes()} * from.Rows();
        transparency = Zeros(size);
        if (!transparency) return false;
        std::memcpy(transparency.get(), other.transparency.get(), size_t(size));
    }
    premultiplied = other.premultiplied;
    nom_fitx = other.nom_fitx;
    is_mask = other.is_mask;
    blue_first = other.blue_first;
    // A copy is taken so that both bitmaps can delete their own record; DeleteExif above has
    // already marked this one as owner.
    if (other.exif) exif = other.exif->CopyFrom().release();
    return true;
}

void TDibIG::Swap(TDibIG& other) {
    std::swap(nom_fitx, other.nom_fitx);
    std::swap(mem, other.mem);
    std::swap(transparency, other.transparency);
    std::swap(texture, other.texture);
    std::swap(is_mask, other.is_mask);
    std::swap(exif, other.exif);
    std::swap(owns_exif, other.owns_exif);
    std::swap(blue_first, other.blue_first);
    strips.Swap(other.strips);
    std::swap(twice, other.twice);
}

void TDibIG::TakePixels(TDibIG& result) {
    // The byte order comes along with the pixels, since they would be misread without it. The
    // premultiplied mark, name and EXIF record stay, so callers that change the first set it
    // themselves.
    Deletea_Textura();
    mem = std::move(result.mem);
    transparency = std::move(result.transparency);
    blue_first = result.blue_first;
    strips.Vacia();
}

void TDibIG::Aplica_Filtro(TFiltroDib* filter) {
    // An output depth of 0 from the filter means nothing is done. The pixels are replaced only if
    // the filter succeeds.
    if (!filter || !GetBits() || !filter->Bits_Per_Pixel_Salida(*this)) return;
    TDibIG result;
    if (filter->Aplica_Filtro(*this, result, nullptr, 1.0, nullptr, 1, nullptr)) TakePixels(result);
}
