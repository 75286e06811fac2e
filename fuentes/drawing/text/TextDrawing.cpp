/*
 * Draws a text into a drawing context, or only measures it, using the layouts and letters of the
 * TrueType renderer. Draw gets a layout from PrepareText, finds the line to start at and hands
 * both to a TDrawing. There Place must come first, as it fills the list of placed letters from
 * which Paint and PaintImages work. Paint goes through a TGlyphPainter, which may turn the text,
 * while pictures go straight to the context once that painter has ended. The list is shared by all
 * drawings, so only one can be under way at a time.
 */
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/text/GlyphPainter.h"
#include "drawing/text/TCursorTTF.h"
#include "drawing/text/TextLayout.h"

namespace {

using TRenderer = TPDAUIEngineFontRendererTTF;
using TLayout = TTextLayout;

// Whether a letter of this colour needs a dark surrounding.
bool IsLight(const TColorIG& c) { return c.Red() > 125 && c.Green() > 125 && c.Blue() > 125; }

// One text on its way into a drawing context: its letters, placed, in the frame of the painter.
class TDrawing {
public:
    // Points into the layout, so it is valid only as long as that is.
    struct TPlaced {
        const TLayout::TLetter* letter;
        const TLayout::TStyle* style;
        int x, top, advance;  // the line's top for letters of this size
        TColorIG color;
    };

    // Keeps references to the context, the font and the layout. No other text may be set before
    // the drawing is done, since that can invalidate the layout.
    TDrawing(IDC& dc, const TPDAUIEngineFont& font, const TLayout& text, const TRectIG& box, int format,
             int max_lines, const TColorIG& color)
        : dc_(dc),
          font_(font),
          text_(text),
          box_(box),
          format_(format),
          max_lines_(max_lines),
          color_(color) {}

    void Place(int top) {
        placed_.clear();
        int lines = int(text_.lines.size());
        if (max_lines_ > 0) lines = min_i(lines, max_lines_);
        for (int i = 0; i < lines; i++) {
            const TLayout::TLine& line = text_.lines[size_t(i)];
            // A line needs at least three pixels in the box: with a bottom of 100, one that starts
            // at 97 is placed, and one at 98 ends the loop.
            if (top + line.top + 3 > box_.bottom) break;
            PlaceLine(line, top + line.top);
        }
        // The place behind the last letter, where the cursor can stand after the text. Without
        // letters it is the start of the box.
        end_ = {placed_.empty() ? box_.left : placed_.back().x + placed_.back().advance,
                placed_.empty() ? top : placed_.back().top};
    }

    // Goes layer by layer over the whole text, not letter by letter, so that no shadow or halo
    // covers a neighbouring letter.
    void Paint(TGlyphPainter& painter) {
        PaintBackgrounds(painter);
        if (font_.shadowed)
            for (const TPlaced& p : placed_) Letter(painter, p, IsLight(p.color) ? 0x323232 : 0xE1E1E1, 1);
        if (font_.bordered)
            for (const TPlaced& p : placed_)
                Letter(painter, p, IsLight(p.color) ? TColoresIG::Black : TColoresIG::White, 0, true);
        for (const TPlaced& p : placed_) Letter(painter, p, p.color, 0);
        if (font_.orientation == 0) Underline(painter);
    }

    void PaintImages() {
        for (const TPlaced& p : placed_)
            if (!p.letter->glyph) PaintImage(p, text_.images[p.letter->image]);
    }

private:
    void PlaceLine(const TLayout::TLine& line, int top) {
        // Negative if the line is wider than the box; right alignment then starts left of the box,
        // and centring overlaps on both sides.
        const int room = box_.right - box_.left - line.width;
        TLayout::TAlign align = TLayout::AsGiven;
        // A mark in the text goes before the format's flags, and the line's first letter decides
        // for the whole line.
        if (line.count) align = text_.styles[text_.letters[size_t(line.first)].style].align;
        if (align == TLayout::AsGiven)
            align = format_ & TextFormat::kJustify  ? TLayout::Justify
                    : format_ & TextFormat::kRight  ? TLayout::Right
                    : format_ & TextFormat::kCenter ? TLayout::Center
                                                    : TLayout::Left;
        int x = box_.left + (align == TLayout::Right ? room : align == TLayout::Center ? room / 2 : 0);
        int wider = 0, first_wider = 0;  // what spaces get
        // A line that `ended` isn't stretched. The first space also takes the remainder: a room of
        // 17 over 5 spaces gives 5 once and 3 four times.
        if (align == TLayout::Justify && !line.ended && line.spaces > 0 && room > 0) {
            wider = room / line.spaces;
            first_wider = wider + room % line.spaces;
        }
        for (int i = 0; i < line.count; i++) {
            const TLayout::TLetter& l = text_.letters[size_t(line.first + i)];
            if (x + l.x > box_.right && !(format_ & TextFormat::kBreakLines)) break;
            const TLayout::TStyle& style = text_.styles[l.style];
            TPlaced p{&l, &style, x + l.x, top, l.advance, style.color.value_or(color_)};
            if (text_.rich && l.glyph && line.height != style.metrics->line_height)  // on the common baseline
                p.top += line.height - style.metrics->line_height + line.descent - style.metrics->descender;
            // The extra room goes into the space's own advance, so that backgrounds and underlines
            // run on without a gap, and into `x` for the letters that follow.
            if (l.character == U' ' && wider + first_wider) {
                const int more = std::exchange(first_wider, wider);
                p.advance += more;
                x += more;
            }
            placed_.push_back(p);
        }
    }

    static void Letter(TGlyphPainter& painter, const TPlaced& p, const TColorIG& color, int shift,
                       bool halo = false) {
        if (p.letter->glyph)
            TRenderer::DrawCharacter(painter, *p.style->metrics, *p.letter->glyph,
                                     {p.x + shift, p.top + shift}, color, halo);
    }

    // As wide as the ink, not the advance; PaintBackgrounds takes only the other three edges from
    // it and uses the advance for the width.
    TRectIG Cell(const TPlaced& p) const {
        const int width = p.letter->glyph ? p.letter->glyph->ink_width : text_.images[p.letter->image].width;
        const int height = p.letter->glyph ? p.style->size : text_.images[p.letter->image].height;
        return {p.x, p.top, p.x + width, p.top + height};
    }

    // What lies behind the letters, by their marks and by the selection.
    void PaintBackgrounds(TGlyphPainter& painter) {
        const bool tell = format_ & TextFormat::kTellCursor;
        if (!tell && !text_.rich) return;
        bool selected = false;
        TColorIG selection;
        // Has to come before the first CalcCursor. The letters are then reported in their placed
        // order, and `selected` and `selection` carry the answer from one call to the next.
        if (tell) TCursorTTF::InitCalcCursor();
        for (const TPlaced& p : placed_) {
            const TRectIG cell = Cell(p);
            if (tell)
                TCursorTTF::CalcCursor(p.letter->source, p.letter->character, cell, p.advance, selected,
                                       selection);
            // The selection hides a background from the text's marks.
            if (selected || p.style->background)
                painter.Rectangle({cell.left, cell.top, cell.left + p.advance, cell.bottom},
                                  selected ? selection : *p.style->background);
        }
        // Reports the end of the text as a cell without width, also when no letter was placed, so
        // that this position is covered too.
        if (tell)
            TCursorTTF::CalcCursor(text_.length, 0, {end_.x, end_.y, end_.x, end_.y + font_.size}, 0,
                                   selected, selection);
    }

    void Underline(TGlyphPainter& painter) {
        for (const TPlaced& p : placed_) {
            if (!p.style->underline || !p.letter->glyph) continue;
            const TRenderer::TCachedSize& m = *p.style->metrics;
            const int y = p.top + m.ascender - m.underline_position;
            // As long as the advance, so neighbouring letters get one unbroken line. A thickness
            // of 0, as small sizes can have, still gives one pixel.
            painter.Rectangle({p.x, y, p.x + p.advance, y + max_i(m.underline_thickness, 1)}, p.color);
        }
    }

    void PaintImage(const TPlaced& p, const TLayout::TImage& image) {
        if (p.x > box_.right || !image.dib) return;
        int width = image.width, height = image.height;
        if (const int room = box_.right - p.x; room < width) {
            // Shrinks in proportion to the room that is left: 200 by 100 with a room of 50 becomes
            // 50 by 25. The product is formed in 64 bits, so it can't overflow.
            height = int(int64_t{height} * room / width);
            width = room;
        }
        const TRectIG target(p.x, p.top, p.x + width, p.top + height);
        // The height of a bitmap may be negative, as a sign of its row order, but the source
        // rectangle needs its size.
        const TRectIG source(0, 0, image.dib->Width(), std::abs(image.dib->Height()));
        if (image.rotation <= 0) {
            dc_.StretchDIBits(target, source, *image.dib, 0x21);
            return;
        }
        const TMatriz3RodAdv turn(target, source, float(image.rotation));
        TAdvStetchDIBitsData options;
        options.flags = 0x21;
        options.matriz = &turn;
        dc_.StretchDIBits_Adv(target, source, *image.dib, &options);
    }

    IDC& dc_;
    const TPDAUIEngineFont& font_;
    const TLayout& text_;
    const TRectIG box_;
    const int format_, max_lines_;
    const TColorIG color_;
    TPointIG end_;
    static inline std::vector<TPlaced> placed_;  // kept for its memory
};

}  // namespace

void TRenderer::DrawCharacter(TGlyphPainter& painter, const TCachedSize& size, TCachedChar& c,
                              const TPointIG& corner, const TColorIG& color, bool halo) {
    if (c.width <= 0 || c.character == U'\t') return;
    // Counts from the size that was asked for, not from the ascender. With size 20, descender -4
    // and top 13, the picture starts 3 pixels below the corner.
    const int x = corner.x + c.left, y = corner.y + size.size + size.descender - c.top;
    halo ? painter.Halo(c, x, y, color) : painter.Ink(c, x, y, color);
}

bool TRenderer::Draw(IDC& dc, const TPDAUIEngineFont& font, const TColorIG& color, const TColorIG* background,
                     const DString& given, TRectIG& rect, int format, int max_lines) {
    using namespace TextFormat;
    if (FuncionNoSeComoLlamarla(font) || !given.strlen()) return false;
    // Declared out here because `text` may refer to it until the end. It stays empty if nothing is
    // simplified, and then the given text is used.
    DString simple;
    if (font.simplify_characters && given.GetCodepage() != 1200) {
        simple = given;
        simple.SimplificaAcentosEnyesEtc();
    }
    const DString& text = simple.strlen() ? simple : given;

    const bool turned = font.orientation == 90 || font.orientation == -90;
    // Turned text runs along the rectangle's height, so it is set with the sides exchanged.
    const int width = turned ? rect.Alto() : rect.Ancho(), height = turned ? rect.Ancho() : rect.Alto();
    const TTextLayout* layout = &PrepareText(font, text, format, width, max_lines);
    if (format & kOnlyMeasure) {
        // Only the right and bottom edges change, with the sides exchanged back for turned text.
        rect.right = rect.left + (turned ? layout->height : layout->width);
        rect.bottom = rect.top + (turned ? layout->width : layout->height);
        return true;
    }

    // The text's own frame: that of the context, or turned about the middle of the rectangle.
    const TPointIG centre = rect.Centro();
    TRectIG box = rect;
    // A rectangle 20 wide and 100 high about (50, 60) gives a box 100 by 20 from (0, 50), which
    // the painter turns about that same centre.
    if (turned) box = {TPointIG(centre.x - width / 2, centre.y - height / 2), TSizeIG{width, height}};
    int top = box.top;
    if (format & kMiddleVertical) {
        if (turned) {
            top += (height - layout->HeightOf(-1)) / 2;
        } else if (format & kBreakLines) {
            const int free = height - layout->HeightOf(max_lines > 0 ? max_lines : -1);
            // With a limit of lines, a text more than one pixel too high stays at the top, so that
            // it runs over only below.
            if (max_lines <= 0 || free >= -1) top += free / 2;
        } else {
            // A single line is centred by its font size: 20 in a height of 30 starts 6 pixels
            // down.
            top += (height - font.size) / 2 + 1;
        }
    } else if (format & kBottom && !turned) {
        if (!(format & kBreakLines))
            top += height - layout->lines[0].height;
        else if (max_lines > 0)
            top += height - layout->HeightOf(max_lines);
    }
    // Centring would cut off both ends of a text that is too wide. It starts at the left instead
    // and is set again with an ellipsis if it had none; the old layout mustn't be used after that.
    if (!turned && format & kCenter && layout->width > width && layout->lines.size() <= 3) {
        format &= ~kCenter;
        if (!(format & kEllipsis)) layout = &PrepareText(font, text, format |= kEllipsis, width, max_lines);
    }

    TRectIG clip = rect;
    // Halos reach one pixel beyond the letters.
    if (font.bordered) clip.Inflate(1, 1);
    TDrawing drawing(dc, font, *layout, box, format, max_lines, color);
    drawing.Place(top);
    {
        // The inner block ends the painter before the pictures are drawn.
        TGlyphPainter painter(dc, atlas, clip, font.orientation, centre);
        if (background) painter.Rectangle(box, *background);
        if (font.orientation == 0 || turned) drawing.Paint(painter);
    }
    if (!layout->images.empty()) {
        // PaintImage fits a picture only to the right edge, so the clipping keeps it within the
        // others.
        dc.PushClipRect(rect);
        drawing.PaintImages();
        dc.PopClipRect();
    }
    return true;
}
