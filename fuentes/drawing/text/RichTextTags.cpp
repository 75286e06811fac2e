/*
 * Turns a marked text into single characters with numbered styles. The constructor walks the text
 * and hands each mark to Mark, which changes style_ or adds a character or a picture. Add stores
 * style_ only when something is shown after a change, so several marks in a row make one style.
 * The opening "\varnorichtext;" is itself read as an unknown mark and thus shows nothing.
 */
#include "drawing/text/RichTextTags.h"

#include <algorithm>

#include "base/TCodePageHelper.h"

namespace {

constexpr std::u16string_view kBegin = u"\\varnorichtext;";

DString Text(std::u16string_view t) { return DUString(std::u16string(t)).Texto(65001); }

// What stands behind the mark's first ":".
DString Value(std::u16string_view mark) { return Text(mark.substr(mark.find(u':') + 1, 50)); }

std::optional<TColorIG> Color(std::u16string_view mark) {
    const DString value = Value(mark);
    if (value == "reset") return {};
    TColorIG color;
    color.DecodeFromString(value);
    color.SetAlpha(0);
    return color;
}

}  // namespace

bool IsTextVarnoRich(std::u16string_view text) { return text.starts_with(kBegin); }

bool IsTextVarnoRich(const DString& text) {
    const int codepage = text.GetCodepage();
    if (codepage != 1200) return text.strncmp("\\varnorichtext;") == 0;
    return IsTextVarnoRich(TCodePageHelper::A_UTF16(text.View(), codepage));
}

void TRichText::Add(char32_t c, int source) {
    // Indices have 16 bits: once 0xFFFF styles are there, later characters keep the last one.
    // changed_ starts as true, so the first character always finds a style.
    if (changed_ && (styles.empty() || styles.size() < 0xFFFF)) styles.push_back(style_);
    changed_ = false;
    items.push_back({c, uint16_t(styles.size() - 1), 0, source});
}

void TRichText::Mark(std::u16string_view mark, int source) {
    using TLayout = TTextLayout;
    const auto set = [&](auto& field, auto value) {
        field = value;
        changed_ = true;
    };
    if (mark == u"b" || mark == u"-b") return set(style_.bold, mark == u"b");
    if (mark == u"i" || mark == u"-i") return set(style_.italic, mark == u"i");
    if (mark == u"u" || mark == u"-u") return set(style_.underline, mark == u"u");
    if (mark == u"n") return Add(U'\n', source);
    if (mark == u"t") return Add(U'\t', source);
    if (mark == u"\\") return Add(U'\\', source);
    if (mark == u"center") return set(style_.align, TLayout::Center);
    if (mark == u"right") return set(style_.align, TLayout::Right);
    if (mark == u"left") return set(style_.align, TLayout::Left);
    if (mark == u"justify") return set(style_.align, TLayout::Justify);
    if (mark.starts_with(u"color:")) return set(style_.color, Color(mark));
    if (mark.starts_with(u"bgcolor:")) return set(style_.background, Color(mark));
    if (mark.starts_with(u"fontsize:")) {
        const DString value = Value(mark);
        // The length of the value is the step from the present size: at 18, "++" gives 20. A
        // result of 0 or less changes nothing, and 2000 is the upper limit.
        const int n = int(mark.substr(9, 50).size());
        const int size = value == "reset"  ? font_size_
                         : value[0] == '+' ? style_.size + n
                         : value[0] == '-' ? style_.size - n
                                           : value.atoi();
        if (size > 0) set(style_.size, min_i(size, 2000));
        return;
    }
    if (mark.starts_with(u"image:")) {
        if (images.size() == 0xFFFF) return;
        mark.remove_prefix(6);
        std::vector<DString> fields;
        for (size_t end; (end = mark.find(u'|')) != mark.npos; mark.remove_prefix(end + 1))
            fields.push_back(Text(mark.substr(0, end)));
        fields.push_back(Text(mark));
        // Makes it seven fields in every case: "a.png|20" gets five empty ones, and whatever
        // exceeds seven is cut.
        fields.resize(7);
        Add(0, source);
        items.back().image = uint16_t(images.size());
        images.push_back(std::move(fields));
    }
}

TRichText::TRichText(std::u16string_view text, const TPDAUIEngineFont& font, bool rich)
    : font_size_(font.size) {
    style_.size = font.size;
    style_.bold = font.bold;
    style_.italic = font.italic;
    style_.underline = font.underline;
    items.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        const int source = int(i);
        char32_t c = text[i];
        if (rich && c == u'\\') {
            // A doubled backslash is a mark without ";". Either way i must stop on the mark's last
            // character, which the loop's i++ then passes: from 0, both "\\" and "\b;" have end 2,
            // but i becomes 1 for the first and 2 for the second.
            const bool doubled = i + 1 < text.size() && text[i + 1] == u'\\';
            const size_t end = doubled ? i + 2 : text.find(u';', i + 1);
            if (end == text.npos) break;
            Mark(text.substr(i + 1, end - i - 1), source);
            i = end - doubled;
            continue;
        }
        // Two surrogates make one character: 0xD83D and 0xDE00 give 0x1F600. Its source stays the
        // place of the first half.
        if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00)
            c = 0x10000 + ((c & 0x3FF) << 10 | (text[++i] & 0x3FF));
        // A 0 must not get through, as it stands for a picture among the items.
        if (c != 0 && c != 3 && c != 13) Add(c, source);
    }
    // A text that shows nothing still gets one style, that of its last marks.
    if (styles.empty()) styles.push_back(style_);
}
