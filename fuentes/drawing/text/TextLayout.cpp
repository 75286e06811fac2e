/*
 * Turns one text into letters with positions, grouped in lines. SetText has the marks parsed into
 * items, and a setter walks through these, each step answering which item comes next: usually the
 * following one, but after a wrap the one behind the last break, so that some items are placed
 * twice. The pen, the current line and its last break begin afresh with each line, while a
 * floating picture's indent carries over to the lines beside it. Letters are first set in reading
 * order; lines with right-to-left letters are reordered and measured again once all lines stand.
 */
#include "drawing/text/TextLayout.h"

#include <algorithm>

#include "base/TCodePageHelper.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/text/RichTextTags.h"
#include "drawing/text/RightToLeft.h"

namespace {

using TRenderer = TPDAUIEngineFontRendererTTF;
using TLetter = TTextLayout::TLetter;
using TLine = TTextLayout::TLine;

constexpr int kDots = 3;              // at the end of a cut text
constexpr int kRoomBesideImage = 50;  // less isn't worth beginning a line there

// Good for one text, as Set moves the result out. The items are only referred to, so their
// TRichText must outlive the setter.
class TSetter {
public:
    TSetter(TRenderer& renderer, const TPDAUIEngineFont& font, TRichText& source, int length, int format,
            int max_width, int max_lines)
        : renderer_(renderer),
          font_(font),
          items_(source.items),
          length_(length),
          format_(format),
          max_width_(max_width),
          max_lines_(max_lines) {
        // The metrics have to be there before the first StartLine, which takes the line's height
        // from them.
        out_.styles = std::move(source.styles);
        for (auto& s : out_.styles) s.metrics = &renderer.GetOrCreateCachedSize(s.size, s.bold, s.italic);
        ReadImages(source.images);
    }

    TTextLayout Set(bool rich) {
        out_.rich = rich;
        StartLine(0);
        // After a cut Place answers the same item again, so it is cut_ that ends the loop.
        for (size_t i = 0; i < items_.size() && !cut_;) i = Place(i);
        Finish();
        for (TLine& line : out_.lines) TurnLine(line);
        return std::move(out_);
    }

private:
    // A place where the line may end: behind items_[item].
    struct TBreak {
        // The line's measures as they were at the break: letters behind it may have made the line
        // higher before Wrap takes them back.
        size_t item;
        int letters, width, height, descent, spaces;
    };

    bool Breaks() const { return format_ & TextFormat::kBreakLines; }
    const TTextLayout::TStyle& StyleOf(const TRichItem& item) const { return out_.styles[item.style]; }
    int Letters() const { return int(out_.letters.size()) - line_.first; }

    void ReadImages(const std::vector<std::vector<DString>>& images) {
        for (const auto& f : images) {
            // Added even when no picture can be had, because items find theirs by index;
            // PlaceImage passes over an entry without a dib.
            TTextLayout::TImage& image = out_.images.emplace_back();
            if (!renderer_.manager || max_width_ <= 0) continue;
            image.dib = renderer_.manager->GetImage(f[0]);
            if (!image.dib) continue;
            const auto number = [](const DString& t, int otherwise) {
                const int n = t.atoi();
                return n > 0 ? n : otherwise;
            };
            image.width = number(f[1], image.dib->Width());
            image.height = number(f[2], std::abs(image.dib->Height()));
            image.floating = f[3] == "left";
            image.gap = number(f[4], 10);
            image.gap_below = number(f[5], 5);
            image.rotation = f[6].atof();
            // Too wide a picture shrinks in proportion: 800 x 600 in a width of 400 becomes 400 x
            // 300. The product is taken in 64 bits so that it can't overflow.
            if (image.width > max_width_) {
                image.height = int(int64_t{image.height} * max_width_ / image.width);
                image.width = max_width_;
            }
        }
    }

    // The first item's style gives the initial height and descent, so that an empty line has them,
    // too. Behind the last item the last style serves, hence there must be at least one.
    void StartLine(size_t item) {
        line_ = {};
        line_.first = int(out_.letters.size());
        line_.top = y_;
        const auto& metrics =
            *out_.styles[item < items_.size() ? items_[item].style : out_.styles.size() - 1].metrics;
        line_.height = metrics.line_height;
        line_.descent = metrics.descender;
        pen_ = 0;
        previous_ = 0;
        at_start_ = true;
        break_.reset();
        if (!image_bottom_) return;
        // With a picture down to 65 and lines of 20, those at 20, 40 and 60 are indented; the one
        // at 80 is past it and ends the flow.
        if (y_ < image_bottom_ && (max_width_ <= 0 || image_indent_ + kRoomBesideImage <= max_width_)) {
            pen_ = image_indent_;
            return;
        }
        // Too little room beside the picture: the line moves below it.
        line_.top = y_ = max_i(y_, image_bottom_);
        image_bottom_ = 0;
    }

    // The caller sets line_.width beforehand. The order matters: StartLine clears line_ and takes
    // the new top from y_.
    void EndLine(size_t next, bool ended, int bottom) {
        line_.count = Letters();
        line_.ended = ended;
        out_.lines.push_back(line_);
        y_ = bottom;
        number_++;
        StartLine(next);
    }

    // Moves the pen to where the letter begins, and answers how far it goes on from there.
    int Begin(const TRichItem& item, const TRenderer::TCachedChar& glyph, int& pen) {
        const auto& style = StyleOf(item);
        TRenderer::ApplyAutoKern(previous_, item.character, 0, pen, style.bold);
        previous_ = item.character;
        if (item.character == U'\t') {
            at_start_ = false;
            // A tab goes to the next multiple of four widths of "a", even from a pen that is on
            // one: with a step of 28, both 28 and 30 lead to 56. The pen itself moves, so the
            // advance is 0.
            const int letter = renderer_.GetOrCreateCachedChar(*style.metrics, U'a').width;
            const int step = 4 * (letter > 0 ? letter : style.metrics->pixel_size);
            pen = max_i(pen / step + 1, 1) * step;
            return 0;
        }
        // Takes off the blank left of the glyph, so that the ink of the line's first letter begins
        // right at the margin.
        if (at_start_) pen -= glyph.left;
        at_start_ = false;
        return glyph.advance + (font_.bordered ? 2 : 0);
    }

    void Put(const TRichItem& item, TRenderer::TCachedChar* glyph, int x, int advance) {
        out_.letters.push_back({glyph, x, advance, item.style, item.image, item.character, item.source});
    }

    // Puts an item on the line, or begins another line; answers which item comes next.
    size_t Place(size_t i) {
        const TRichItem& item = items_[i];
        if (item.character == 0) return PlaceImage(i);
        if (item.character == U'\n') {
            if (Breaks()) {
                line_.width = pen_;
                EndLine(i + 1, true, y_ + line_.height);
            } else {
                // The feed doesn't end the line here, but still counts towards max_lines_.
                number_++;
            }
            return i + 1;
        }

        auto& metrics = *StyleOf(item).metrics;
        TRenderer::TCachedChar& glyph = renderer_.GetOrCreateCachedChar(metrics, item.character);
        // A copy, since the letter may yet go to another line. The kerning state that Begin
        // changes is reset by StartLine in that case.
        int x = pen_;
        const int advance = Begin(item, glyph, x);
        if (max_width_ > 0) {
            const bool last_line = max_lines_ > 0 && number_ >= max_lines_ - 1;
            // A line keeps at least one letter, however narrow the width; without that, Wrap would
            // answer the same item for ever.
            if (x + advance > max_width_ && Breaks() && !last_line && Letters() > 0) return Wrap(i);
            if (x + glyph.ink_width > max_width_ && format_ & TextFormat::kEllipsis &&
                (max_lines_ <= 0 ? break_.has_value()
                                 : Breaks() && (last_line || (!break_ && x + 5 > length_)))) {
                Cut(i, x);
                return i;
            }
        }
        Put(item, &glyph, x, advance);
        pen_ = x + advance;
        out_.width = max_i(out_.width, pen_);
        line_.height = max_i(line_.height, metrics.line_height);
        line_.descent = min_i(line_.descent, metrics.descender);
        if (item.character == U' ') line_.spaces++;
        // The check against 128 comes before the cast to char, which would turn U+0120 into a
        // space.
        if (format_ & (TextFormat::kBreakLines | TextFormat::kEllipsis) && item.character < 128 &&
            std::string_view(" ()+-.:[]_").find(char(item.character)) != std::string_view::npos) {
            const bool space = item.character == U' ';
            // A space stays among the letters of a line that ends at it, but counts neither in its
            // width nor among the spaces to widen. Other characters, such as a hyphen, count in
            // full.
            break_ = {i, Letters(), space ? x : pen_, line_.height, line_.descent, line_.spaces - space};
        }
        return i + 1;
    }

    // The item doesn't fit: the line ends at the last place where it may, or right here.
    size_t Wrap(size_t i) {
        size_t next = i;
        // The letters behind the break are dropped here and set again on the next line, where
        // kerning and left edge differ.
        if (break_) {
            next = break_->item + 1;
            out_.letters.resize(size_t(line_.first + break_->letters));
            line_.width = break_->width;
            line_.height = break_->height;
            line_.descent = break_->descent;
            line_.spaces = break_->spaces;
        } else {
            line_.width = pen_;
            // A space that would begin the next line is swallowed.
            if (items_[i].character == U' ') next++;
        }
        EndLine(next, false, y_ + line_.height);
        return next;
    }

    // An inline picture makes its line higher. A floating one leaves the height alone and indents
    // the lines that follow, until image_bottom_.
    size_t PlaceImage(size_t i) {
        const TRichItem& item = items_[i];
        const TTextLayout::TImage& image = out_.images[item.image];
        if (!image.dib || pen_ > max_width_) return i + 1;
        const int advance = image.width + (image.floating ? image.gap : 0);
        Put(item, nullptr, pen_, advance);
        pen_ += advance;
        out_.width = max_i(out_.width, min_i(pen_, max_width_));
        if (!image.floating) {
            line_.height = max_i(line_.height, image.height);
            at_start_ = false;
            return i + 1;
        }
        image_bottom_ = y_ + image.height + image.gap_below;
        // Kept apart from image_bottom_, which is cleared once the flow ends: the text's height
        // has to include the picture even if few lines stand beside it.
        lowest_ = max_i(lowest_, image_bottom_);
        image_indent_ = advance;
        // With a width of 200, a picture of 150 and a gap of 10, only 40 are left, so the next
        // line begins below. Clearing image_bottom_ in the same call keeps StartLine from
        // indenting it.
        if (pen_ + kRoomBesideImage >= max_width_ && Breaks()) {
            line_.width = break_ ? break_->width : 0;
            EndLine(i + 1, false, std::exchange(image_bottom_, 0));
        }
        return i + 1;
    }

    // Ends the text with "..." at item i, or as many letters before it as the dots need room.
    void Cut(size_t i, int x) {
        const TRichItem& item = items_[i];
        auto& metrics = *StyleOf(item).metrics;
        TRenderer::TCachedChar& dot = renderer_.GetOrCreateCachedChar(metrics, U'.');
        const int advance = dot.advance + (font_.bordered ? 2 : 0);
        const int room = max_width_ - 3 * advance - font_.padding_ellipsis;
        const int letters = int(out_.letters.size());
        // Steps back until the dots fit. With a width of 100, dots of 4 and no padding, room is
        // 88: from x = 97 over letters at 90 and 84, two go and the dots stand at 84, 88 and 92.
        // If six letters aren't enough, nothing is removed.
        for (int back = 0; back <= min_i(6, Letters()); back++) {
            const int at = back ? out_.letters[letters - back].x : x;
            if (at >= room) continue;
            x = at;
            out_.letters.resize(size_t(letters - back));
            break;
        }
        for (int k = 0; k < kDots; k++, x += advance)
            Put({U'.', item.style, 0, item.source}, &dot, x, advance);
        // Finish makes this the line's width.
        pen_ = TRenderer::GetIsScreenRightToLeft() ? x : max_width_;
        out_.width = max_i(out_.width, min_i(x, max_width_));
        cut_ = true;
    }

    void Finish() {
        if (format_ & TextFormat::kTightLine)
            line_.height =
                out_.styles[out_.letters.empty() ? 0 : out_.letters.back().style].metrics->pixel_size;
        line_.width = pen_;
        line_.count = Letters();
        // Stored even when empty, so a layout has at least one line; HeightOf relies on that.
        out_.lines.push_back(line_);
        out_.height = max_i(y_ + line_.height, lowest_);
    }

    // Puts a line that was set in the order of reading into that of display, and measures it again.
    void TurnLine(TLine& line) {
        std::span<TLetter> letters(out_.letters.data() + line.first, size_t(line.count));
        if (!line.ended && line.count && letters.back().character == U' ')  // where the line was wrapped
            letters = letters.first(letters.size() - 1);
        if (std::ranges::none_of(letters,
                                 [](const TLetter& l) { return DUString::IsRightToLeft(l.character); }))
            return;
        // Where the ink begins, which undoes the shift by Begin; the new first glyph is shifted by
        // its own blank below.
        const int left = letters[0].x + (letters[0].glyph ? letters[0].glyph->left : 0);
        const std::vector<TLetter> read(letters.begin(), letters.end());
        // Pictures take part in the reordering as spaces.
        std::u32string text;
        for (const TLetter& l : read) text += l.glyph ? l.character : U' ';
        // The dots of a cut go with the letters before them.
        const size_t dots = cut_ && &line == &out_.lines.back() ? text.size() - kDots : text.size();
        const size_t before = dots ? text.find_last_not_of(U' ', dots - 1) : text.npos;
        const bool borrowed = before != text.npos && DUString::IsRightToLeft(text[before]);
        // A Hebrew letter in place of each dot makes them move along with the right-to-left run
        // before them.
        for (size_t i = dots; borrowed && i < text.size(); i++) text[i] = U'\u05D0';
        auto shown = letters.begin();
        // Writes over the span while reading from the copy, so no more characters may come back
        // than went in.
        for (const TShownCharacter& c : HebrewizeText(text, TRenderer::GetIsScreenRightToLeft())) {
            TLetter& l = *shown++ = read[size_t(c.source)];
            // Dots keep their own glyph, or the borrowed letter would be drawn.
            if (!l.glyph || l.character == c.character || size_t(c.source) >= dots) continue;
            l.character = c.character;
            l.glyph = &renderer_.GetOrCreateCachedChar(*out_.styles[l.style].metrics, c.character);
        }
        int pen = left;
        // Neighbours have changed, so kerning, tabs and the left edge are worked out anew;
        // pictures keep their advance.
        previous_ = 0;
        at_start_ = true;
        for (TLetter& l : letters) {
            if (l.glyph) {
                l.advance = Begin({l.character, l.style, l.image, l.source}, *l.glyph, pen);
            } else {
                at_start_ = false;
            }
            l.x = pen;
            pen += l.advance;
        }
        line.width = max_i(line.width, pen);
        out_.width = max_i(out_.width, pen);
    }

    TRenderer& renderer_;
    const TPDAUIEngineFont& font_;
    const std::vector<TRichItem>& items_;
    const int length_, format_, max_width_, max_lines_;
    TTextLayout out_;

    TLine line_;
    int pen_ = 0, y_ = 0;
    int number_ = 0;  // of lines before this one
    char32_t previous_ = 0;
    bool at_start_ = true;
    bool cut_ = false;
    std::optional<TBreak> break_;
    int image_bottom_ = 0, image_indent_ = 0;  // 0: no text flows around a picture
    int lowest_ = 0;
};

}  // namespace

// For n beyond the last line this is that line's bottom, which a floating picture may exceed,
// whereas -1 includes the picture.
int TTextLayout::HeightOf(int n) const {
    if (n < 0 || n >= int(lines.size())) return n < 0 ? height : lines.back().top + lines.back().height;
    return n ? lines[size_t(n) - 1].top + lines[size_t(n) - 1].height : 0;
}

TTextLayout SetText(TPDAUIEngineFontRendererTTF& renderer, const TPDAUIEngineFont& font,
                    std::u16string_view text, bool rich, int format, int max_width, int max_lines) {
    TRichText source(text, font, rich);
    return TSetter(renderer, font, source, int(text.size()), format, max_width, max_lines).Set(rich);
}
