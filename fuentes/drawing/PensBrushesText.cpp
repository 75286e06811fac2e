/*
 * Keeps the context's current pen, brush, font and text settings and passes them to whichever
 * target is active: OpenGL, the software rasterizer or, for pens, a device. Setters store the
 * value in the context and then translate it for the target, since drawing and measuring read the
 * stored fields later. Text goes to the desktop text object or through the font callbacks, and
 * falls back to OpenGL when these draw nothing. Pens and brushes pass through GetValidColor, which
 * keeps them apart from `avoid_color`.
 */
#include "base/TCodePageHelper.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/StrokeMask.h"
#include "drawing/software/TRasterizerZKV.h"
#include "drawing/text/TPDAUIEngineFont.h"

namespace {

constexpr unsigned char BrushPatternsRas16[][8] = {
    {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}, {0x00, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF},
    {0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE}, {0xFE, 0xFD, 0xFB, 0xF7, 0xEF, 0xDF, 0xBF, 0x7F},
    {0xFE, 0x7F, 0xBF, 0xDF, 0xEF, 0xF7, 0xFB, 0xFD}, {0x00, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE, 0xFE},
    {0xFE, 0x7D, 0xBB, 0xD7, 0xEF, 0xD7, 0xBB, 0x7D},
};

// Ids of created fonts start here: index 2 in FontsStock is id 12. Lower ids stay free for the
// fixed fonts in SetFontStock.
constexpr int kFirstStockFont = 10;
constexpr int kFirstPicture = 14, kAfterPictures = 1234;  // of the line styles that are only pictures

// As the software draws it along lines; null: none.
std::shared_ptr<const LinePicture> PictureOfLine(const TDibIG* dib) {
    const int width = dib ? dib->Width() : 0, height = dib ? std::abs(dib->Height()) : 0;
    if (width <= 0 || height <= 0) return nullptr;
    auto picture = std::make_shared<LinePicture>(LinePicture{width, height, dib->is_mask, {}});
    const uint8_t* free = dib->transparency.get();
    std::vector<uint8_t> ofPixels;
    const auto* const symbol = dynamic_cast<const TDibIGyMask*>(dib);
    const bool keyed = symbol && symbol->keyed;  // a pattern has no background
    // Alphas within the pixels count only if one of them isn't 0. With an interval from 0 to 0 the
    // bitmap is taken as having none, and `ink` below becomes 255.
    if (int least = 0, most = 0; !free && !keyed && dib->GetIntervalAlphas(least, most) && (least || most)) {
        ofPixels.resize(size_t(dib->AlphaLineBytes()) * size_t(height));
        dib->Rellena_alphas(ofPixels.data(), true);
        // `free` now points into `ofPixels`, which therefore has to live until the loop is done.
        free = ofPixels.data();
    }
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // Turns the picture top row first: with a height of 10, y = 0 reads row 9, with a
            // height of -10 it reads row 0.
            const int row = dib->Height() < 0 ? y : height - 1 - y;
            TColorIG colour = dib->GetPixel(x, row);
            // Those from BMP files and palettes are blue first without saying so.
            if (dib->Bits_Per_Pixel() > 16 && !dib->blue_first) colour.Invierte_Rojo_Azul();
            // Ink is coverage. In a mask dark means covered, so grey 0 gives 255; `free` holds
            // transparency, so 255 there gives 0.
            const int ink = dib->is_mask ? 255 - colour.MediaGrisQuick()
                            : free       ? 255 - free[row * dib->AlphaLineBytes() + x]
                                         : 255;
            // Undoes the premultiplication: at ink 128 a channel of 64 is scaled by about 1.99 to
            // 127. Ink 0 is left out, as it would divide by zero.
            if (dib->premultiplied && ink > 0) colour.MultiplicaPor(255.f / float(ink));
            picture->pixels.push_back(uint32_t(std::clamp(ink, 0, 255)) << 24 | (PixelOf(colour) & 0xffffff));
        }
    return picture;
}

DString ToText(const wchar_t* text, int length) {
    std::u16string t;
    for (uint32_t c : std::wstring_view(text, size_t(length))) {
        // Splits a code point above 0xFFFF into a surrogate pair: 0x1F600 >> 10 is 0x7D, which
        // gives 0xD83D, and its low ten bits give 0xDE00. Where wchar_t has 16 bits, the units
        // pass through unchanged.
        if (c > 0xFFFF) t += char16_t(0xD7C0 + (c >> 10));
        t += char16_t(c > 0xFFFF ? 0xDC00 | (c & 0x3FF) : c);
    }
    return DUString(t).Texto(65001);
}

}  // namespace

const uint8_t* GetBrushPatternRas16(int style) {
    // Styles count from 1, so style 1 is the first row. Style 0 and those out of range give null,
    // which ApplyBrush stores as no hatch.
    return style >= 1 && style <= int(std::size(BrushPatternsRas16)) ? BrushPatternsRas16[style - 1]
                                                                     : nullptr;
}

// ---- Pens and brushes ----

TColorIG IDC::GetValidColor(const TColorIG& color, bool adjust) const {
    // Only the low 24 bits are compared, so a colour that differs from `avoid_color` just in its
    // top byte is still replaced. Dark ones are then lightened and light ones darkened, a channel
    // of 250 to 200.
    if (!adjust || avoid_color == kNoColour || (color.color ^ avoid_color.color) & 0xFFFFFF) return color;
    TColorIG visible = color;
    if (visible.MediaGrisQuick() < 129)
        visible.SumaPor(50);
    else
        visible.MultiplicaPor(0.8f);
    return visible;
}

// Tells which styles are kept in `ext_style` rather than given to the target. OpenGL has only 6
// and 7, and only if `extended`; otherwise `extended` plays no part, and style 8 is left to the
// rasterizer if there is one.
bool IDC::es_estiloEx(int style, bool extended) const {
    if (style == kInnerStyle) return true;
    if (InOpenGL()) return extended && (style == 6 || style == 7);
    return style >= 6 && style <= 11 && !(style == 8 && rasterizer);
}

void IDC::SetPen(const TColorIG& color, int new_width, int style, TDibIG* pattern, bool extended) {
    const TColorIG valid = GetValidColor(color, style == 0 && !pen_pattern);
    ext_style = es_estiloEx(style, extended) ? style : 0;
    if (ext_style) style = 0;
    new_width = max_i(new_width, StandardIDCStyles.GetMinSize(style));
    IDCOpenGL* gl = InOpenGL();
    // Software skips a pen that is already set, which saves building the line picture again. With
    // OpenGL the call always goes through.
    if (!gl && valid == pen_color && new_width == pen_width && style == pen_style && pattern == pen_pattern)
        return;

    pen_color = valid;
    pen_width = new_width;
    pen_style = style;
    pen_pattern = pattern;
    if (gl) {
        if (!pattern && style) pen_pattern = StandardIDCStyles.GetDibLineStyleId(style, new_width);
        gl->SetPen(valid, new_width, style, pen_pattern, brush_color);
    } else if (rasterizer) {
        rasterizer->SetPenColor(valid);
        // Width in dense pixels: at density 2 a width of 3 becomes 6, and 0 is raised to 1 and
        // becomes 2. At density 1 a width of 0 stays 0.
        rasterizer->SetLineWidth(max_i(new_width, density > 1) * density);
        rasterizer->SetLineStyle(style);
        if (!pattern && style >= kFirstPicture && style < kAfterPictures)
            pattern = StandardIDCStyles.GetDibLineStyleId(style, new_width);
        // Set even when null, since the picture of the pen before would otherwise stay on.
        // `pen_pattern` keeps the caller's pointer, not the one looked up here, so the comparison
        // above works with what callers pass.
        rasterizer->line_picture = PictureOfLine(pattern);
    } else if (device) {
        device->SetPen(valid, new_width, style);
    }
}

void IDC::SetPen(const TPenIG& pen, int) {
    if (!FastCliping()) return;
    SetPen(pen.color, pen.width, pen.style, pen.pattern, pen.ext_in_opengl);
    if (pen.fill_color != kNoColour) SetBrush(pen.fill_color);
    // nothing between the two lines
    else if (ext_style)
        brush_color = kNoColour;
}

void IDC::ApplyBrush(const TColorIG& color, int style) {
    // Stored for every target, because SetPen hands `brush_color` on to OpenGL and
    // SetBkColor_from_Brush reads it.
    brush_color = color;
    if (IDCOpenGL* gl = InOpenGL()) {
        gl->SetBrush(color, GetBrushPatternRas16(style), style);
    } else if (rasterizer) {
        rasterizer->SetBrushColor(color);
        rasterizer->hatch = GetBrushPatternRas16(style);
    }
}

void IDC::SetBrush(const TColorIG& color, int) { ApplyBrush(GetValidColor(color, true), 0); }

void IDC::SetBrush(const TBrushIG& brush, int) {
    ApplyBrush(GetValidColor(brush.color, brush.style == 0), brush.style);
}

void IDC::SetHatchBrush(const TColorIG& color, int style) {
    // In software a hatch keeps exactly the colour given; only OpenGL adjusts it, and then just
    // for style 0.
    ApplyBrush(InOpenGL() ? GetValidColor(color, style == 0) : color, style);
}

void IDC::SetBrushOrg(const TPointIG& origin) {
    if (!InOpenGL() && rasterizer) rasterizer->SetBrushOrg(origin);
}

void IDC::RestoreAll() {
    RestorePen();
    RestoreBrush();
    ClearLabels();
}

void IDC::RestorePen() {
    if (!rasterizer) return;
    rasterizer->SetLineStyle(0);
    rasterizer->line_picture = nullptr;
    // The rasterizer was changed here without touching `pen_style` or `pen_pattern`, which SetPen
    // compares before it skips a pen.
    ForgetPen();
}

void IDC::RestoreBrush() {
    if (rasterizer) rasterizer->hatch = nullptr;
}

// ---- Fonts ----

void IDC::SetFontFunctionCallbacks(TFontsDraw draw, TFontsGetTextExtent extent, TFontsSetFont set_font,
                                   TFontsGetCharBitmap char_bitmap, void* engine) {
    // The four callbacks share `engine`: each call through them passes it as the first argument.
    f1_fonts = draw;
    f2_fonts_GetTextExtent = extent;
    f3_fonts_SetFont = set_font;
    f4_fonts_GetCharBitmap = char_bitmap;
    data_fonts = engine;
}

void IDC::SelectFont(const char* face, int size, int weight, bool bold, bool underline) {
    font_name = face;
    font_size = size;
    font_bold = weight != 0;
    font_underline = underline;
    if (f3_fonts_SetFont && fonts_enabled)
        f3_fonts_SetFont(data_fonts, 1, font_name, size, bold, font_orientation, underline);
}

void IDC::SetFont(const char* face, int size, int, int, int, int weight, bool, bool underline,
                  float orientation) {
    // Has to come before SelectFont, which hands `font_orientation` to the engine.
    SetFontOrientation(orientation);
    SelectFont(face, size, weight, weight == 33, underline);
}

void IDC::SetFont(const LOGFONTW& font, bool) {
    // LOGFONT counts in tenths of a degree, so 900 is a quarter turn, kept here as -90. Any other
    // angle is treated as horizontal.
    font_orientation = font.lfOrientation == 900 ? -90 : 0;
    SelectFont(font.GetName(), font.lfHeight, font.lfWeight, font.lfWeight != 0, font.lfUnderline);
}

void IDC::SetFont(const TFontIG& font) {
    // A LOGFONT height may be negative, hence the absolute value: -12 at a scale of 1.5 gives 18.
    SelectFont(font.GetName(), std::abs(int(GetFontScreenScale() * float(font.lfHeight))), font.lfWeight,
               font.lfWeight != 0, font.lfUnderline);
}

void IDC::SetFontStock(int id) {
    if (id == 1) SetFont(FontUltaLittle);
    if (id == 2) SetFont(FontLittle);
    if (id == 3) SetFont(FontMedium);
    // Ids that belong to neither group leave the current font as it is.
    if (const TFontIGStock* font = GetStockFont(id)) SetFont(*font);
}

int IDC::CreateStockFont(const char* face, int size, int scale, bool bold, float factor) {
    scale = max_i(scale, 1);
    for (int i = 0; i < FontsStock.Numero(); i++) {
        const TFontIGStock& font = FontsStock[i];
        if (font.size == size && font.created_scale == scale && font.bold == bold && font.name == face)
            return i + kFirstStockFont;
    }
    auto font = std::make_unique<TFontIGStock>();
    font->Create(face, size, scale, bold, factor);
    font->name = face;
    font->size = size;
    font->bold = bold;
    // FontsStock takes over the released pointer, and the returned id is what SetFontStock and
    // GetStockFont expect.
    return FontsStock.Anyade(font.release()) + kFirstStockFont;
}

TFontIGStock* IDC::GetStockFont(int id) {
    return id >= kFirstStockFont && FontsStock.Existe(id - kFirstStockFont)
               ? &FontsStock[id - kFirstStockFont]
               : nullptr;
}

// ---- Text ----

void IDC::SetTextColor(const TColorIG& color) {
    text_color = color;
    if (IDCOpenGL* gl = InOpenGL()) gl->SetColor(color);
}

void IDC::SetBkColor(const TColorIG& color) {
    if (rasterizer) rasterizer->SetBkColor(color);
    text_bk_color = color;
}

int IDC::SetBkMode(int mode) {
    // Mode 4 means a transparent background and any other value an opaque one.
    // SetBkColor_from_Brush relies on that with its 5.
    if (rasterizer) rasterizer->transparent_back = mode == 4;
    opaque_text = mode != 4;
    return 0;
}

void IDC::SetBkColor_from_Brush() {
    SetBkMode(5);
    SetBkColor(brush_color);
}

void IDC::SetTextAlign(int align) {
    text_align = align;
    if (IDCOpenGL* gl = InOpenGL()) gl->SetTextAlign(align);
}

bool IDC::WithDesktopText() const {
    // Text turned by 90 is left to the engine; the other orientations may use the desktop text,
    // provided the font is kPanelFace.
    constexpr int kDownwards = 90;
    return desktop_text && !InOpenGL() && font_orientation != kDownwards && font_name == kPanelFace;
}

TSizeIG IDC::GetTextExtent(const char* text, int length, int codepage) {
    if (WithDesktopText()) return desktop_text->Measure(*this, DString(text, length, codepage), -1);
    TSizeIG size;
    if (f2_fonts_GetTextExtent && fonts_enabled) {
        const DString t(text, length, codepage);
        size = f2_fonts_GetTextExtent(data_fonts, t, t.strlen(), font_size * density, font_orientation,
                                      font_bold);
        // The engine measures at the dense size, and the result is rounded up so that no text is
        // cut: 101 pixels at density 2 are 51. A negative width means no answer and leads on to
        // OpenGL.
        if (size.cx >= 0) return {(size.cx + density - 1) / density, (size.cy + density - 1) / density};
    }
    if (IDCOpenGL* gl = InOpenGL()) return gl->GetTextExtent(text, length);
    return size;
}

bool IDC::DrawWithEngine(const DString& text, TRectIG& rect, int format, int length) {
    if (WithDesktopText() && !text.View().starts_with('\\')) {  // marked-up texts are the engine's
        // When only measuring, `rect` keeps its left top and takes the size of the text, wrapped
        // at the old width if kBreakLines is set.
        if (!(format & TextFormat::kOnlyMeasure)) return desktop_text->Draw(*this, text, rect, format), true;
        rect = {TPointIG(rect.left, rect.top),
                desktop_text->Measure(*this, text, format & TextFormat::kBreakLines ? rect.Ancho() : -1)};
        return true;
    }
    TRectIG pixels = Dense(rect);
    // `pixels` and the font size are dense already, so density is 1 while the engine draws through
    // this context; otherwise they would be scaled twice. Callers check `f1_fonts` before they
    // come here.
    const int k = std::exchange(density, 1);
    const bool drawn =
        f1_fonts(data_fonts, *this, text_color, opaque_text ? &text_bk_color : nullptr, text, pixels, format,
                 font_size * k, font_orientation, length, font_name, font_bold);
    density = k;
    // Back to logical units, the far edges rounded up so that the rectangle still covers the text:
    // at k = 2 a right edge of 101 gives 51.
    rect = {pixels.left / k, pixels.top / k, (pixels.right + k - 1) / k, (pixels.bottom + k - 1) / k};
    return drawn;
}

void IDC::TextOut(int x, int y, const char* text, int codepage) {
    if (!text || !*text) return;
    const TSizeIG size = GetTextExtent(text, -1, codepage);
    TRectIG rect(TPointIG(x, y), size);
    // A label that isn't accepted ends the call, and nothing is drawn.
    if (!InsertLabel(rect)) return;
    if (f1_fonts && fonts_enabled) {
        // Moves the box against the anchor: with x = 100 and a width of 40, alignment 2 starts at
        // 60 and alignment 6 at 80.
        if (text_align == 2) rect.Desplaza(-size.cx, 0);
        if (text_align == 6) rect.Desplaza(-size.cx / 2, 0);
        // Turns the box upwards around its left top: 40 by 10 at (100, 50) becomes 100 to 110
        // across and 10 to 50 down.
        if (font_orientation == -90)
            rect = {rect.left, rect.top - rect.Ancho(), rect.left + rect.Alto(), rect.top};
        if (DrawWithEngine(DString(text, -1, codepage), rect, 0, -1)) return;
    }
    if (IDCOpenGL* gl = InOpenGL()) {
        vector3D p(x, y, 0);
        gl->Pinta_Texto_3D(p, text, false);
    }
}

void IDC::DrawTextA(const char* text, int length, TRectIG& rect, int format, int codepage) {
    if (!text || !*text) return;
    // A length of 0 or less stands for the whole text. If the engine can't draw it, OpenGL gets
    // the unformatted text at the left top.
    if (f1_fonts && fonts_enabled &&
        DrawWithEngine(DString(text, length > 0 ? length : -1, codepage), rect, format, length))
        return;
    if (IDCOpenGL* gl = InOpenGL()) {
        vector3D p(rect.left, rect.top, 0);
        gl->Pinta_Texto_3D(p, text, false);
    }
}

void IDC::DrawTextW(const wchar_t* text, int length, TRectIG& rect, int format) {
    if (!f1_fonts || !text) return;
    // The length counts wchar_t units, and a negative one means up to the terminating zero.
    if (length < 0) length = int(std::wcslen(text));
    DrawWithEngine(ToText(text, length), rect, format, length);
}

TDibIGyMask* IDC::GetFontCharBitmap(wchar_t c, TRectIG& rect, int& advance, int& offset) {
    // Null also when no callback is set, so callers have to check the result.
    return f4_fonts_GetCharBitmap
               ? f4_fonts_GetCharBitmap(data_fonts, font_name, c, font_size, rect, advance, offset)
               : nullptr;
}
