#pragma once
#include <array>
#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

#include "drawing/text/GlyphAtlas.h"
#include "drawing/text/TPDAUIEngineFontManager.h"

class DUString;
class TGlyphPainter;
struct TTextLayout;

// A family of TrueType fonts: one regular face, and bold, italic and bold italic ones where there are files.
//
// Letters are measured when a text is set, and rendered when they are drawn first; both are kept, as are the
// layouts of recent texts. Characters that the font lacks come from another one.
class TPDAUIEngineFontRendererTTF : public TPDAUIEngineFontManager::TFontRenderer {
public:
    struct TFace;  // an open font file
    struct TGlyphs;

    // A character in one pixel size. Pixels; the bearings lead from the pen to the picture's left edge and up
    // to its first row.
    struct TCachedChar {
        char32_t character = 0;
        int ink_width = 0, advance = 0;
        int left = 0, top = 0;
        int width = 0, rows = 0;  // of the picture
        TFace* face = nullptr;    // where it comes from; null: it has no picture
        int pixel_size = 0;

        // Made when they are needed first. 255 is full ink; rows are filled up to RowBytes.
        static constexpr int RowBytes(int width) { return (width + 7) & ~7; }
        std::vector<uint8_t> ink;
        std::vector<uint8_t> halo;  // a pixel wider on all sides
        TGlyphAtlas::TPlace ink_place, halo_place;
        std::unique_ptr<TDibIGyMask> bitmap;
    };

    // A size that texts ask for, in one face.
    struct TCachedSize {
        int size = 0;                     // as asked for
        int pixel_size = 0;               // the smallest from 9 on whose lines are as high, at most 300
        int ascender = 0, descender = 0;  // the latter negative
        int underline_position = 0, underline_thickness = 0;
        int line_height = 0;
        TFace* face = nullptr;
        TGlyphs* glyphs = nullptr;
    };

    // Tells whether texts run from right to left, and the sizes below which nothing is drawn.
    using TGetFontConfig = void (*)(void* data, int& smallest, bool& right_to_left, int& smallest_rtl);
    static inline TGetFontConfig GetFontConfig = nullptr;
    static inline void* GetFontConfigData = nullptr;
    static bool GetIsScreenRightToLeft();
    static int GetScreenScale() { return 1; }
    static bool FuncionNoSeComoLlamarla(const TPDAUIEngineFont& font);  // too small to be drawn

    // The file may also lie in the folder "base" beside its own, or in the second folder.
    TPDAUIEngineFontRendererTTF(const TStringNomFitx& file, const TStringNomFitx& folder,
                                const TStringNomFitx& second_folder);
    ~TPDAUIEngineFontRendererTTF() override;

    int Adjust(const TPDAUIEngineFont&) override { return 0; }
    TSizeIG Measure(const TPDAUIEngineFont& font, const DString& text, int max_width, int format) override;
    TSizeIG MeasureW(const TPDAUIEngineFont& font, const DUString& text, int max_width, int format);
    int MeasureRequiredFontSize(const TPDAUIEngineFont& font, const DString& text, const TRectIG& rect,
                                int format, int max_lines) override;
    int MesureLinesHeight(const TPDAUIEngineFont& font, const DString& text, int lines,
                          int max_width) override;
    // False: the font is too small, or the text empty. (TextDrawing.cpp)
    bool Draw(IDC& dc, const TPDAUIEngineFont& font, const TColorIG& color, const TColorIG* background,
              const DString& text, TRectIG& rect, int format, int max_lines) override;
    long long GetDebugMemoryUsed() const override;
    TDibIGyMask* GetFontCharBitmap(wchar_t c, int size, TRectIG& rect, int& advance, int& offset) override;

    // ---- For layout and drawing ----

    TCachedSize& GetOrCreateCachedSize(int size, bool bold, bool italic);
    TCachedSize& GetOrCreateCachedSize(const TPDAUIEngineFont& font) {
        return GetOrCreateCachedSize(font.size, font.bold, font.italic);
    }
    TCachedChar& GetOrCreateCachedChar(const TCachedSize& size, char32_t c);
    bool HasCharacter(char32_t c) const { return FaceWith(c) != nullptr; }
    static void Render(TCachedChar& c);      // fills `ink`
    static void RenderHalo(TCachedChar& c);  // ... and `halo`
    // Letters that look better a little closer, or farther apart.
    static void ApplyAutoKern(char32_t previous, char32_t c, int, int& pen_x, bool bold);

    // `corner`: the top left one of the letter's place on a line of this size.
    static void DrawCharacter(TGlyphPainter& painter, const TCachedSize& size, TCachedChar& c,
                              const TPointIG& corner, const TColorIG& color, bool halo = false);

    // The text in lines. It stays valid until the next text is set.
    const TTextLayout& PrepareText(const TPDAUIEngineFont& font, const DString& text, int format,
                                   int max_width, int max_lines);

    TGlyphAtlas atlas;
    bool loaded = false;  // there is a regular face
    TStringNomFitx folder;

private:
    struct TLayouts;

    TFace* FaceFor(bool bold, bool italic) const;
    std::unique_ptr<TFace> Open(const TStringNomFitx& file);
    static bool Missing(const TFace& face, char32_t c);
    TFace* FaceWith(char32_t c) const;  // null: none of the family

    void* library_ = nullptr;
    std::array<std::unique_ptr<TFace>, 4> faces_;  // regular, bold, italic, both
    std::unique_ptr<TLayouts> layouts_;
};
