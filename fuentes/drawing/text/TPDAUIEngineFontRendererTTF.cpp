/*
 * Opens TrueType families through FreeType, measures and renders their characters, and turns texts
 * into layouts that are kept for later frames. A text goes through PrepareText, which looks for a
 * kept layout and otherwise converts, shapes and sets the text. GetOrCreateCachedSize picks a face
 * and its pixel size, and GetOrCreateCachedChar measures a character there; Render and RenderHalo
 * make the pixels later, when they are asked for. A face holds only one pixel size and one loaded
 * glyph at a time, so code that touches FreeType has to call SetPixelSize first. Layouts point to
 * cached letters, which therefore must keep their addresses.
 */
#include "drawing/text/TPDAUIEngineFontRendererTTF.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <memory_resource>

#include "base/TCodePageHelper.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/text/RichTextTags.h"
#include "drawing/text/RightToLeft.h"
#include "drawing/text/TextLayout.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"

using TRenderer = TPDAUIEngineFontRendererTTF;

// All characters of a face in one pixel size.
struct TRenderer::TGlyphs {
    TCachedChar* common[256] = {};
    std::unordered_map<char32_t, TCachedChar*> others;
    // Owns the characters; the two tables above only point into it. A deque doesn't move its
    // elements when it grows at the end, so pointers to them stay valid.
    std::deque<TCachedChar> all;
};

// One open font file, with the sizes and letters made from it. Both maps hand out addresses of
// their values, which an unordered_map keeps in place even when it rehashes.
struct TRenderer::TFace {
    ~TFace() {
        // The body of a destructor runs before the members go, so FreeType lets go of the face
        // while `bytes` still exists.
        if (ft) FT_Done_Face(ft);
    }
    bool SetPixelSize(int n) {
        // FreeType returns 0 for success. After a failure `pixel_size` keeps its old value, so the
        // next call with the wanted size tries again instead of taking it for set.
        if (n != pixel_size && FT_Set_Pixel_Sizes(ft, 0, FT_UInt(n))) return false;
        pixel_size = n;
        return true;
    }

    std::vector<uint8_t> bytes;  // of the file, which FreeType reads from here
    FT_Face ft = nullptr;
    int pixel_size = 0;  // in force
    std::unordered_map<int, TCachedSize> sizes;
    std::unordered_map<int, TGlyphs> glyphs;  // by pixel size
};

namespace {

constexpr int kSmallestPixels = 9, kLargestPixels = 300;

// Marks that steer the direction and the form of others, and show nothing themselves.
bool IsInvisible(char32_t c) {
    // Asked only when the chosen face lacks the character: such a mark then gets an empty entry
    // instead of the box for missing characters.
    return c < 32 || (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF;
}

// All that a kept layout depends on. `text` is only a view: during a search it points into the
// caller's string, and TLayoutTable::Add redirects it to a copy.
struct TLayoutKey {
    std::string_view text;
    int codepage, size, width, lines, bits;
    bool operator==(const TLayoutKey&) const = default;

    size_t Hash() const {
        // The fields may overlap here, as a width of -1 fills 32 bits, and the codepage is left
        // out. That costs at most a collision, because a match is decided by comparing whole keys.
        const uint64_t numbers = uint64_t(uint32_t(size)) << 40 ^ uint64_t(uint32_t(width)) << 20 ^
                                 uint64_t(uint32_t(lines)) << 8 ^ uint32_t(bits);
        return std::hash<std::string_view>()(text) ^ numbers * 0x9E3779B97F4A7C15u;
    }
};

struct TSetText {
    size_t hash;
    TLayoutKey key;
    TTextLayout layout;
};

// A hash table that is only ever emptied as a whole. Texts lie in the order in which they came, which is
// about that in which the next frame asks for them.
class TLayoutTable {
public:
    static constexpr size_t kMost = 8192;

    TLayoutTable() { texts_.reserve(kMost); }

    // The text that was found last, or the one that came after it.
    TSetText* Next(const TLayoutKey& key) {
        // Compares keys without computing a hash. If a frame asks for texts 4, 5, 6 in the order
        // of the last one, each is found at `last_ + 1`, and `last_` moves along.
        for (const size_t i : {last_, last_ + 1})
            if (i < texts_.size() && texts_[i].key == key) return &texts_[last_ = i];
        return nullptr;
    }
    TSetText* Find(size_t hash, const TLayoutKey& key) {
        // Linear probing, up to the first free slot. With at most 8192 texts in 16384 slots there
        // is always a free one, so the loop ends.
        for (size_t i = hash; const uint32_t slot = slots_[i % slots_.size()]; i++) {
            // The low 14 bits of a slot hold the text's index plus 1, the rest a part of its hash.
            // If the upper parts differ, the XOR is 16384 or more, and the text needn't be touched
            // at all.
            if ((slot ^ Tag(hash)) >= 2 * kMost) continue;
            TSetText& t = texts_[slot % (2 * kMost) - 1];
            if (t.hash != hash || !(t.key == key)) continue;
            last_ = size_t(&t - texts_.data());
            return &t;
        }
        return nullptr;
    }
    // The caller must have checked Full() and that the key isn't in the table yet; neither is
    // tested here.
    TSetText& Add(TSetText&& text) {
        size_t i = text.hash;
        while (slots_[i % slots_.size()]) i++;
        TSetText& t = texts_.emplace_back(std::move(text));
        // The key still views foreign memory, so its letters are copied before the caller's string
        // can go. The extra byte keeps the request above zero for an empty text.
        char* letters = static_cast<char*>(letters_->allocate(t.key.text.size() + 1, 1));
        t.key.text = {letters, t.key.text.copy(letters, t.key.text.size())};
        // The size after the insertion is the index plus 1, so the first text gets 1 and 0 remains
        // the sign of a free slot.
        slots_[i % slots_.size()] = Tag(t.hash) | uint32_t(texts_.size());
        return t;
    }
    bool Full() const { return texts_.size() >= kMost; }

private:
    // The multiplication moves the hash bits above the 14 that the index needs; what exceeds 32
    // bits falls away.
    static uint32_t Tag(size_t hash) { return uint32_t(hash >> 40) * uint32_t(2 * kMost); }

    // which text, with a part of its hash; 0: free
    std::vector<uint32_t> slots_ = std::vector<uint32_t>(2 * kMost);
    // The constructor reserves room for kMost texts, so adding one doesn't reallocate, and
    // references to layouts hold. Moving the whole table passes on the same buffer, which keeps
    // them valid too.
    std::vector<TSetText> texts_;  // never moved
    size_t last_ = 0;
    // Behind a pointer because a monotonic_buffer_resource can't be moved, while the table is. It
    // frees nothing singly; all letters go together with the table.
    std::unique_ptr<std::pmr::monotonic_buffer_resource> letters_ =
        std::make_unique<std::pmr::monotonic_buffer_resource>();  // of all keys
};

}  // namespace

// The layouts of recent texts. What wasn't asked for while the newer half filled up is forgotten.
struct TRenderer::TLayouts {
    // Null: it isn't known, and Keep takes it.
    const TTextLayout* Find(const TLayoutKey& key) {
        // From cheap to dear: the neighbour of the last hit, then the hash table, then the older
        // half. A text found in the older half moves to the newer one and so survives the next
        // change of halves.
        if (const TSetText* known = recent.Next(key)) return &known->layout;
        const size_t hash = key.Hash();
        if (const TSetText* known = recent.Find(hash, key)) return &known->layout;
        TSetText* former = older.Find(hash, key);
        if (!former) return nullptr;
        TSetText text = std::move(*former);
        // The entry stays in its slot, since freeing it would cut the probe chains that run
        // through it. Its key is unchanged, but the stored hash no longer matches.
        former->hash = ~hash;  // never found again
        return &Add(std::move(text));
    }
    const TTextLayout& Keep(const TLayoutKey& key, TTextLayout layout) {
        // Such a layout isn't entered in the tables, so it is set anew each time it is asked for.
        // The next one with pictures overwrites it.
        if (!layout.images.empty()) return single = std::move(layout);  // pictures may change
        return Add({key.Hash(), key, std::move(layout)});
    }
    const TTextLayout& Add(TSetText text) {
        if (!recent.Full()) return recent.Add(std::move(text)).layout;
        TLayoutTable fresh;
        // The reference outlives the move into `recent`, because the moved vector keeps its
        // buffer. The assignment below destroys the oldest table, so the copying of the key has to
        // come first.
        const TTextLayout& layout = fresh.Add(std::move(text)).layout;  // its key may lie in the oldest
        older = std::exchange(recent, std::move(fresh));
        return layout;
    }

    TLayoutTable recent, older;
    TTextLayout single;
    int fonts = 0;  // how many there were
};

// ---- Opening a family ----

std::unique_ptr<TRenderer::TFace> TRenderer::Open(const TStringNomFitx& path) {
    // On each early return the unique_ptr frees what was read so far, and the destructor skips a
    // face that wasn't opened.
    auto face = std::make_unique<TFace>();
    TFicheroZKV f;
    if (!f.Abre(path, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return nullptr;
    const long long size = f.FileSize64();
    if (size <= 0 || size > INT_MAX) return nullptr;
    face->bytes.resize(size_t(size));
    if (!f.LeeTokenBin(face->bytes.data(), size)) return nullptr;
    // FreeType doesn't copy the data, so `bytes` must be neither resized nor freed as long as the
    // face is open.
    if (FT_New_Memory_Face(static_cast<FT_Library>(library_), face->bytes.data(), FT_Long(size), 0,
                           &face->ft))
        return nullptr;
    file_names.Anyade(path.nom_fitx_ext());
    return face;
}

// Looks for the file where it was wanted, then in "../base" from there, then in the second folder.
// Without a regular face the constructor returns early and `loaded` stays false; missing styles
// are no failure, as FaceFor falls back on others.
TRenderer::TPDAUIEngineFontRendererTTF(const TStringNomFitx& wanted, const TStringNomFitx& folder,
                                       const TStringNomFitx& second_folder)
    : folder(folder), layouts_(std::make_unique<TLayouts>()) {
    file = wanted;
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) {
        file = wanted;
        file.Set_Path(wanted.npath());
        file.cd("../base");
    }
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) {
        if (!second_folder.strlen()) return;
        file = wanted;
        file.Set_Path(second_folder);
        if (!TFitxUtils::Verifica_Existencia_Archivo(file)) return;
    }

    FT_Library library;
    if (FT_Init_FreeType(&library)) return;
    // Stored before the first face is opened, as Open needs it, and the destructor then frees the
    // library even if opening fails.
    library_ = library;
    faces_[0] = Open(file);
    if (!faces_[0]) return;

    static constexpr const char* kSuffixes[3][5] = {{"_bold", "BD", "-Bold", "Bold", " Bold"},
                                                    {"_italic", "i", "-Italic", "Oblique", "-Oblique"},
                                                    {"_bold_italic", "bi", "-BoldItalic", "BoldOblique"}};
    DString plain = file.nom_fitx_ext();
    // "X-Regular" has to lose its ending first, so that the suffixes lead to "X-Bold" and not to
    // "X-Regular-Bold".
    plain.Elimina_Frase("-Regular");
    for (int style = 0; style < 3; style++)
        for (const char* suffix : kSuffixes[style]) {
            // The third row has only four suffixes, so its fifth is null. The first file that can
            // be opened settles a style; one that exists but fails leaves the next suffix its
            // turn.
            if (!suffix || faces_[style + 1]) break;
            TStringNomFitx other = file;
            other.Set_nom_fitx_ext(plain);
            other.StrcatNom(suffix);
            if (TFitxUtils::Verifica_Existencia_Archivo(other)) faces_[style + 1] = Open(other);
        }

    name = file.nom_fitx_ext();
    if (const int dot = name.strchr('.'); dot >= 0) name = name.SubString(0, dot);
    loaded = true;
}

TRenderer::~TPDAUIEngineFontRendererTTF() {
    // The order matters: FT_Done_FreeType also discards faces that are still open, so they must be
    // closed before it and not afterwards by the members' own destructors.
    layouts_.reset();
    for (auto& face : faces_) face.reset();
    if (library_) FT_Done_FreeType(static_cast<FT_Library>(library_));
}

// ---- Sizes and characters ----

TRenderer::TFace* TRenderer::FaceFor(bool bold, bool italic) const {
    // Best match first, with 0 for "doesn't apply". Bold italic takes face 3, else italic, else
    // bold; the regular face remains for the rest.
    const int wanted[] = {bold && italic ? 3 : 0, italic ? 2 : 0, bold ? 1 : 0};
    for (const int i : wanted)
        if (i && faces_[i]) return faces_[i].get();
    return faces_[0].get();
}

TRenderer::TCachedSize& TRenderer::GetOrCreateCachedSize(int size, bool bold, bool italic) {
    TFace& face = *FaceFor(bold, italic);
    TCachedSize& s = face.sizes[size];
    // A new entry has no face yet, which marks it as not filled in.
    if (s.face) return s;

    // Bisects for the smallest pixel size whose lines reach `size`. If a face has lines of 18 at
    // 15 pixels and 20 at 16, asking for 20 gives 16. A size that can't be set counts as too
    // large, and if none reaches the height, 300 remains.
    int low = kSmallestPixels, high = kLargestPixels;
    while (low < high) {
        const int middle = (low + high) / 2;
        if (!face.SetPixelSize(middle) || face.ft->size->metrics.height / 64 >= size)
            high = middle;
        else
            low = middle + 1;
    }
    // The last size tried may have been another one, and the metrics below must belong to `low`.
    face.SetPixelSize(low);
    const FT_Size_Metrics& m = face.ft->size->metrics;
    const bool small = size <= 20;
    s.size = size;
    s.pixel_size = low;
    s.ascender = int(m.ascender / 64);
    s.descender = int(m.descender / 64);
    s.underline_position = face.ft->underline_position / (small ? 128 : 64);
    // Whole numbers throughout: 150 gives 2, and 1 in a small size; 50 gives 1, and 0 in a small
    // size, which TextDrawing.cpp draws as one pixel.
    s.underline_thickness = face.ft->underline_thickness < 64 ? 1 : face.ft->underline_thickness / 64;
    if (small) s.underline_thickness /= 2;
    s.line_height = size + 1;
    s.face = &face;
    // Filed by pixel size, so asked sizes that lead to the same pixel size share their letters.
    s.glyphs = &face.glyphs[low];
    return s;
}

// FreeType answers 0, the index of the missing glyph, for characters that the face doesn't map.
bool TRenderer::Missing(const TFace& face, char32_t c) { return !FT_Get_Char_Index(face.ft, c); }

TRenderer::TFace* TRenderer::FaceWith(char32_t c) const {
    for (const auto& face : faces_)
        if (face && !Missing(*face, c)) return face.get();
    return nullptr;
}

// Measures a character on first use, without rendering it. The entry is filed before anything can
// fail, so a failure is remembered as a letter without face and advance, and isn't tried again.
TRenderer::TCachedChar& TRenderer::GetOrCreateCachedChar(const TCachedSize& size, char32_t c) {
    TGlyphs& glyphs = *size.glyphs;
    TCachedChar*& known = c < 256 ? glyphs.common[c] : glyphs.others[c];
    if (known) return *known;

    TCachedChar& g = glyphs.all.emplace_back();
    known = &g;
    g.character = c;
    TFace* face = size.face;
    // The search goes from the chosen face to the rest of the family, then to a font that the
    // manager names. `g.face` may thus belong to another renderer, though the letter is kept here
    // and in this size's pixels.
    if (Missing(*face, c)) {
        if (IsInvisible(c)) return g;
        TFace* other = FaceWith(c);
        if (!other && manager)
            if (auto* font = dynamic_cast<TRenderer*>(manager->FontWith(c, this))) other = font->FaceWith(c);
        if (other) face = other;  // else the box that stands for missing characters
    }
    if (!face->SetPixelSize(size.pixel_size) ||
        FT_Load_Glyph(face->ft, FT_Get_Char_Index(face->ft, c), FT_LOAD_NO_BITMAP) ||
        face->ft->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return g;

    const FT_GlyphSlot slot = face->ft->glyph;
    FT_BBox box;
    FT_Outline_Get_CBox(&slot->outline, &box);
    // FreeType counts in 64ths of a pixel. Rounding outwards makes the picture hold the whole
    // outline: from -10 to 130, `left` is -1, the right edge 3 and the width 4. The shift rounds
    // down below zero too, where a division by 64 would give 0.
    const auto floor = [](FT_Pos p) { return int(p >> 6); };
    const auto ceil = [](FT_Pos p) { return int((p + 63) >> 6); };
    g.ink_width = int(slot->metrics.width / 64);
    g.advance = int(slot->advance.x / 64);
    g.left = floor(box.xMin);
    g.top = ceil(box.yMax);
    g.width = ceil(box.xMax) - g.left;
    g.rows = g.top - floor(box.yMin);
    g.face = face;
    g.pixel_size = size.pixel_size;
    return g;
}

void TRenderer::Render(TCachedChar& g) {
    if (!g.ink.empty() || !g.face || g.width <= 0 || g.rows <= 0) return;
    const int row = TCachedChar::RowBytes(g.width);
    // Filled with zeros before the glyph is loaded. If loading fails, the letter stays blank but
    // no longer counts as unrendered.
    g.ink.resize(size_t(row) * g.rows);
    FT_Face face = g.face->ft;
    if (!g.face->SetPixelSize(g.pixel_size) ||
        FT_Load_Glyph(face, FT_Get_Char_Index(face, g.character), FT_LOAD_NO_BITMAP | FT_LOAD_RENDER))
        return;
    const FT_Bitmap& b = face->glyph->bitmap;
    // Where the bitmap lies in the picture that was measured from the outline. The two may differ,
    // so the loops run only over the part they share.
    const int dx = face->glyph->bitmap_left - g.left, dy = g.top - face->glyph->bitmap_top;
    const int columns = min_i(g.width - dx, int(b.width)), rows = min_i(g.rows - dy, int(b.rows));
    for (int y = max_i(0, -dy); y < rows; y++) {
        const uint8_t* line = b.buffer + ptrdiff_t{y} * b.pitch;
        uint8_t* out = &g.ink[size_t(y + dy) * row + dx];
        // One-bit bitmaps hold their leftmost pixel in the highest bit: for x = 10 it is byte 1,
        // shifted by 5. Each bit becomes 0 or 255, while grey values are copied as they are.
        for (int x = max_i(0, -dx); x < columns; x++)
            out[x] = b.pixel_mode == FT_PIXEL_MODE_MONO ? (line[x >> 3] >> (7 - (x & 7)) & 1) * 255 : line[x];
    }
}

void TRenderer::RenderHalo(TCachedChar& g) {
    Render(g);
    if (!g.halo.empty() || g.ink.empty()) return;
    const int ink_row = TCachedChar::RowBytes(g.width), row = TCachedChar::RowBytes(g.width + 2);
    // Reads 0 outside the picture, as the halo's border looks up to two pixels beyond it.
    const auto ink = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < g.width && y < g.rows ? g.ink[size_t(y) * ink_row + x] : 0;
    };
    g.halo.resize(size_t(row) * (g.rows + 2));
    for (int y = 0; y < g.rows + 2; y++)
        for (int x = 0; x < g.width + 2; x++) {
            // What four letters, one pixel off in each direction, leave free.
            const float free = float(255 - ink(x - 2, y - 1)) * float(255 - ink(x, y - 1)) *
                               float(255 - ink(x - 1, y - 2)) * float(255 - ink(x - 1, y));
            // Halo pixel (x, y) lies over ink pixel (x - 1, y - 1). One full neighbour leaves
            // nothing free and gives 255; two of 128 leave 127 * 127 / 255 = 63.25, which gives
            // 192.
            g.halo[size_t(y) * row + x] = uint8_t(255 - free / (255.f * 255 * 255) + 0.5f);
        }
}

void TRenderer::ApplyAutoKern(char32_t previous, char32_t c, int, int& pen_x, bool bold) {
    if (previous >= 128 || c >= 128) return;
    // Pairs of letters, one after the other.
    static constexpr auto has = [](std::string_view pairs, char a, char b) {
        // Steps by two, so a pair counts only from an even position. Each string must keep an even
        // length, or the pairs behind it fall apart.
        for (size_t i = 0; i < pairs.size(); i += 2)
            if (pairs[i] == a && pairs[i + 1] == b) return true;
        return false;
    };
    // Built once, at the first call, so that a lookup replaces the search through the strings. In
    // the regular table "os" moves the pen by 1 and "vo" by -1.
    static const auto kShifts = [] {
        std::array<std::array<std::array<int8_t, 128>, 128>, 2> t{};
        for (int a = 0; a < 128; a++)
            for (int b = 0; b < 128; b++) {
                const char x = char(a), y = char(b);
                t[0][a][b] = int8_t(has("esoseg"
                                        "rsodaced"
                                        "ocecadrc"
                                        "as2373rd"
                                        "ogpdPS",
                                        x, y) -
                                    has("voso", x, y));
                t[1][a][b] = int8_t(has("mamemorarerdrccaSeCa", x, y) - has("cadook", x, y));
            }
        return t;
    }();
    pen_x += kShifts[bold][previous][c];
}

// ---- Measuring ----

bool TRenderer::GetIsScreenRightToLeft() {
    int smallest = 0, smallest_rtl = 0;
    bool right_to_left = false;
    if (GetFontConfig) GetFontConfig(GetFontConfigData, smallest, right_to_left, smallest_rtl);
    return right_to_left;
}

bool TRenderer::FuncionNoSeComoLlamarla(const TPDAUIEngineFont& font) {
    int smallest = 0, smallest_rtl = 0;
    bool right_to_left = false;
    if (GetFontConfig) GetFontConfig(GetFontConfigData, smallest, right_to_left, smallest_rtl);
    // With a smallest size of 6 and 2 more for right to left, sizes up to 8 aren't drawn, or up to
    // 10 in that direction. Without a callback the limit is 2.
    return font.size <= 2 + smallest + (right_to_left ? smallest_rtl : 0);
}

const TTextLayout& TRenderer::PrepareText(const TPDAUIEngineFont& font, const DString& text, int format,
                                          int max_width, int max_lines) {
    using namespace TextFormat;
    const std::string_view bytes = text.View();
    const bool rich = bytes.starts_with('\\') || text.OwnCodepage() == 1200 ? IsTextVarnoRich(text) : false;
    // Other flags don't influence the layout. Dropping them, and width and lines where they don't
    // count, lets more calls share one kept layout.
    format &= kBreakLines | kEllipsis | kTightLine;
    if (!(format & (kBreakLines | kEllipsis)) && !rich) max_width = -1, max_lines = -1;  // it doesn't count
    // Letters may come from other renderers of the manager, so a changed number of them discards
    // all layouts, along with the references handed out before.
    if (manager && layouts_->fonts != manager->renderers.Numero()) {
        layouts_ = std::make_unique<TLayouts>();
        layouts_->fonts = manager->renderers.Numero();
    }
    const bool right_to_left = GetIsScreenRightToLeft();
    const int bits = font.bold | font.italic << 1 | font.underline << 2 | font.bordered << 3 |
                     right_to_left << 4 | !!(format & kBreakLines) << 5 | !!(format & kEllipsis) << 6 |
                     !!(format & kTightLine) << 7 | font.padding_ellipsis << 8;
    const TLayoutKey key{bytes, text.OwnCodepage(), font.size, max_width, max_lines, bits};
    if (const TTextLayout* known = layouts_->Find(key)) return *known;

    std::u16string wide =
        TCodePageHelper::A_UTF16(bytes, TCodePageHelper::ReadingPage(bytes, text.GetCodepage()));
    const size_t length = wide.size();
    // ArabizeText works in place and returns by how much the text gets shorter. The length from
    // before is kept in the layout, as Draw reports the text's end to the cursor with it.
    wide.resize(length - size_t(ArabizeText(wide)));
    TTextLayout layout = SetText(*this, font, wide, rich, format, max_width, max_lines);
    layout.length = int(length);
    return layouts_->Keep(key, std::move(layout));
}

TSizeIG TRenderer::Measure(const TPDAUIEngineFont& font, const DString& text, int max_width, int format) {
    if (FuncionNoSeComoLlamarla(font)) return {};
    const TTextLayout& t = PrepareText(font, text, format, max_width, -1);
    // Text turned by a quarter is set in its own frame, so width and height change places.
    return font.orientation == 90 || font.orientation == -90 ? TSizeIG{t.height, t.width}
                                                             : TSizeIG{t.width, t.height};
}

TSizeIG TRenderer::MeasureW(const TPDAUIEngineFont& font, const DUString& text, int max_width, int format) {
    return Measure(font, text.Texto(65001), max_width, format);
}

// Tries sizes from 300 downwards: one that doesn't fit is halved, one that fits grows by half the
// last step. If 100 is the limit, it goes 300, 150, 75, 112, 56, 84. It ends when the step comes
// to 0; `best` is the answer only after 64 rounds.
int TRenderer::MeasureRequiredFontSize(const TPDAUIEngineFont& font, const DString& text, const TRectIG& rect,
                                       int format, int max_lines) {
    int size = kLargestPixels, previous = 0, best = 0;
    for (int steps = 0; steps < 64; steps++) {
        const TTextLayout& t =
            PrepareText(TPDAUIEngineFont(font, size), text, format, rect.Ancho(), max_lines);
        const bool fits = t.width - 1 <= rect.Ancho() && t.height <= rect.Alto();
        if (fits && size == kLargestPixels) return size;
        if (fits) best = max_i(best, size);
        const int next = fits ? size + std::abs(size - previous) / 2 : size / 2;
        if (next == size) return size;
        previous = std::exchange(size, next);
    }
    return best;
}

int TRenderer::MesureLinesHeight(const TPDAUIEngineFont& font, const DString& text, int lines,
                                 int max_width) {
    return PrepareText(font, text, TextFormat::kBreakLines, max_width, lines).HeightOf(lines);
}

TDibIGyMask* TRenderer::GetFontCharBitmap(wchar_t c, int size, TRectIG& rect, int& advance, int& offset) {
    const TCachedSize& s = GetOrCreateCachedSize(size, false, false);
    TCachedChar& g = GetOrCreateCachedChar(s, char32_t(c));
    const int bearing = max_i(g.left, 0);  // the letter's own space before it
    // Starts at 1 to leave a border for the halo. The rectangle and the other results are filled
    // on each call, the bitmap only on the first.
    rect = {1, 1, bearing + g.width + 1, g.rows + 1};
    advance = g.advance;
    offset = s.ascender - g.top;
    if (!g.bitmap) {
        RenderHalo(g);
        const TRectIG halo = IDC::HaloOfLetter(rect);
        // Rounds up to a power of two, so 21 becomes 32.
        const auto power = [](int n) { return int(std::bit_ceil(unsigned(n))); };
        g.bitmap = std::make_unique<TDibIGyMask>();
        g.bitmap->TDibIG::Crea(power(halo.right + 1), -power(halo.bottom + 1), 8);
        g.bitmap->SetAllBytes8(255);
        g.bitmap->is_mask = true;
        uint8_t* bits = g.bitmap->GetBits();
        // Writes inverted values, so full ink is 0 on a ground of 255. The source has no columns
        // for the bearing, so these are skipped; a row's length follows from the width that is
        // left, which for the halo must be the letter's plus 2.
        const auto copy = [&](const std::vector<uint8_t>& from, const TRectIG& to) {
            const int width = to.Ancho() - bearing, left = to.left + bearing;
            const int row = g.bitmap->LineSizeBytes(), from_row = TCachedChar::RowBytes(width);
            for (int y = 0; bits && !from.empty() && y < to.Alto(); y++)
                for (int x = 0; x < width; x++)
                    bits[(y + to.top) * row + x + left] = uint8_t(255 - from[size_t(y) * from_row + x]);
        };
        copy(g.ink, rect), copy(g.halo, halo);
    }
    return g.bitmap.get();
}

long long TRenderer::GetDebugMemoryUsed() const {
    // Counts the letters with their pixels and the sizes; the files' bytes and the kept layouts
    // aren't included.
    long long bytes = sizeof *this;
    for (const auto& face : faces_) {
        if (!face) continue;
        bytes += (long long)(face->sizes.size() * sizeof(TCachedSize));
        for (const auto& [size, glyphs] : face->glyphs)
            for (const TCachedChar& g : glyphs.all)
                bytes += (long long)(sizeof g + g.ink.size() + g.halo.size()) +
                         (g.bitmap ? g.bitmap->MemoriaUsada() : 0);
    }
    return bytes;
}
