/*
 * Turns RTF into rich-text markup or, with `html` set, into HTML; two functions at the end turn
 * size and colour codes back into RTF control words. Transform takes token after token from
 * LeeToken and hands groups to LeeBlok, control words to LeeRTFtag and text to AddText, which all
 * append to `output`. In HTML, open_ holds the tags now open, and reopen_ those that the next
 * paragraph must open again.
 */
#include "elements/richtext/TRFTtoVarnoRichTextFormatParser.h"

#include <charconv>

#include "base/TCodePageHelper.h"
#include "elements/richtext/RichTextCodes.h"

namespace {

using Parser = TRFTtoVarnoRichTextFormatParser;
constexpr int kLargestSize = 400;  // half points

// The number of a control word such as "\fs24".
std::optional<int> Argument(std::string_view word, std::string_view name) {
    if (!word.starts_with(name)) return {};
    int number = 0;
    const char* end = word.data() + word.size();
    const auto read = std::from_chars(word.data() + name.size(), end, number);
    // The rest of the word must be a number to its end: "\fs24" gives 24 for "\fs", while "\fs"
    // alone gives nothing.
    return read.ec == std::errc() && read.ptr == end ? std::optional(number) : std::nullopt;
}

// Replaces each code that begins so by what `replace` makes of its value.
template <class Replace>
void ReplaceCodes(DString& text, std::string_view code, Replace replace) {
    // `all` looks into `text`, which therefore must not change before the last line.
    const std::string_view all = text.View();
    DString result("", -1, text.OwnCodepage());
    size_t done = 0;
    // In "x\fontsize:++;y" the value is "++", and copying goes on at "y". A code without a
    // semicolon ends the search, and the rest is copied as it stands.
    for (size_t at = 1, end; (at = all.find(code, at)) != all.npos && (end = all.find(';', at)) != all.npos;
         done = at = end + 1)
        result.Anyade(all.data() + done, at - done)
            << replace(all.substr(at + code.size(), end - at - code.size()));
    text = std::move(result.Anyade(all.data() + done, all.size() - done));
}

}  // namespace

bool Parser::Transform() {
    std::string_view rest = rtf.View(), token;
    if (!rest.starts_with('{')) {
        error = "Error 1";
        return false;
    }
    // Without its first brace the document is read token by token; with it, LeeToken would return
    // the whole as one group.
    rest.remove_prefix(1);
    nextImage_ = baseSize_ = 0;
    paragraphOpen_ = false;
    colour_ = size_ = kUsual;
    colours_.clear();
    for (;;) {
        switch (LeeToken(rest, token)) {
            case Token::Error:
                return false;
            case Token::Group:
                // Either end of the document comes as a group that doesn't begin with a brace;
                // what follows it is ignored.
                if (!token.starts_with('{')) return true;
                LeeBlok(token);
                break;
            case Token::ControlWord:
                LeeRTFtag(token);
                break;
            case Token::Text:
                AddText(token);
        }
    }
}

// The end of the text is an empty group, that of the document the group "}".
Parser::Token Parser::LeeToken(std::string_view& rest, std::string_view& token) {
    const auto take = [&](size_t length, Token kind) {
        // substr stops at the end of the text, so a length of npos takes all that is left, and 1
        // takes nothing from an empty rest.
        token = rest.substr(0, length);
        rest.remove_prefix(token.size());
        return kind;
    };
    if (rest.empty() || rest[0] == '}') return take(1, Token::Group);
    if (rest[0] == '{') {
        for (size_t i = 0, depth = 0; i < rest.size(); i++) {
            // "{a{b}c}d" comes back to depth 0 at the seventh character, so inner groups stay
            // within the token.
            depth += (rest[i] == '{') - (rest[i] == '}');
            if (!depth) return take(i + 1, Token::Group);
        }
        error = "Error, '}' not found";
        return Token::Error;
    }
    if (rest[0] != '\\') return take(rest.find_first_of("\\{}"), Token::Text);
    if (rest.size() > 1 && (rest[1] == '\\' || rest[1] == '{' || rest[1] == '}')) {
        // The backslash goes, and the character behind it becomes a text of its own.
        rest.remove_prefix(1);
        return take(1, Token::Text);
    }
    if (rest.size() > 3 && rest[1] == '\'') {  // a letter by its number
        constexpr int kWestern = 1252, kUtf8 = 65001;
        // "\'e9" is the number 0xE9, which Windows-1252 has as é; in UTF-8 it takes two bytes.
        const char letter = static_cast<char>(DString(rest.data() + 2, 2).ahextoi());
        rest.remove_prefix(4);
        TCodePageHelper::Convierte({&letter, 1}, kWestern, kUtf8, letter_);
        // The token looks into letter_ and holds until the next such letter, so it has to be used
        // at once, as AddText does.
        token = letter_;
        return Token::Text;
    }
    size_t end = 1;
    while (end < rest.size() && (std::isalnum(static_cast<unsigned char>(rest[end])) || rest[end] == '_'))
        end++;
    return take(end, Token::ControlWord);
}

void Parser::LeeBlok(std::string_view group) {
    // A group has at least its two braces, so the length can't fall below 0.
    std::string_view rest = group.substr(1, group.size() - 2), first;
    LeeToken(rest, first);
    if (first == "\\colortbl") return ReadColours(rest);
    // Pictures aren't read from the RTF: the first such group takes the first of `images`, and so
    // on, so they must be in the document's order. Once they run out, a group leaves nothing.
    if ((first != "\\pict" && first != "\\object") || !images.Existe(nextImage_)) return;
    const DString name = images[nextImage_++].nom_fitx_ext();
    output << (html ? "<img src=\"" : "\\image:") << name << (html ? "\" />\r\n" : ";");
}

void Parser::ReadColours(std::string_view rest) {
    std::optional<int> red, green, blue;
    for (std::string_view word; !rest.empty() && LeeToken(rest, word) != Token::Error;) {
        if (const auto value = Argument(word, "\\red")) red = value;
        if (const auto value = Argument(word, "\\green")) green = value;
        if (const auto value = Argument(word, "\\blue")) blue = value;
        // A colour is complete when all three parts have been seen. The empty entry with which a
        // table usually begins has none and isn't stored.
        if (!red || !green || !blue) continue;
        colours_.emplace_back(*red, *green, *blue);
        red = green = blue = std::nullopt;
    }
}

void Parser::AddText(std::string_view text) {
    DString plain(text.data(), static_cast<int>(text.size()));
    // Line ends in RTF source mean nothing; "\par" is what ends a paragraph.
    plain.Elimina_Caracteres_Todos("\r\n");
    if (!plain.strlen()) return;
    if (!html) return richtext::AppendText(output, plain.View());
    OpenPar();
    // First the ampersands, or the one in "&lt;" would be replaced as well.
    plain.Sustituye("&", "&amp;");
    plain.Sustituye("<", "&lt;");
    output << plain;
}

void Parser::LeeRTFtag(std::string_view word) {
    static constexpr struct {
        std::string_view word;
        const char *tag, *code;
    } kStyles[] = {{"\\b", "<B>", "\\b;"},        {"\\b0", "</B>", "\\-b;"}, {"\\ul", "<U>", "\\u;"},
                   {"\\ulnone", "</U>", "\\-u;"}, {"\\i", "<I>", "\\i;"},    {"\\i0", "</I>", "\\-i;"}};
    for (const auto& style : kStyles) {
        // Compared whole, so "\b" doesn't match "\b0" or "\blue".
        if (word != style.word) continue;
        if (!html)
            output << style.code;
        else
            style.tag[1] == '/' ? PopTag(style.tag) : PushTag(style.tag);
    }
    if (word == "\\par" && !html) output << "\\n;\r\n";
    if (word == "\\par" && paragraphOpen_) {
        // Tags must not reach over the end of a paragraph; OpenPar brings them back in the next
        // one.
        PopAllTags();
        output << "</p>\r\n";
        paragraphOpen_ = false;
    }
    if (const auto number = Argument(word, "\\fs")) {
        const int size = std::min(*number, kLargestSize);
        // The first size counts as the usual one. After "\fs24", "\fs48" is a size of its own and
        // another "\fs24" is the usual again.
        if (!baseSize_) baseSize_ = size;
        SetFont(size == baseSize_ ? kUsual : size, colour_);
    }
    // "\cf1" is colours_[0], as the table's empty entry isn't stored; "\cf0" becomes -1, which has
    // no colour.
    if (const auto number = Argument(word, "\\cf")) SetFont(size_, *number - 1);
}

void Parser::SetFont(int size, int colour) {
    // Both are stored before anything is written, since PushTagFont and ColourText read them.
    const bool otherSize = std::exchange(size_, size) != size,
               otherColour = std::exchange(colour_, colour) != colour;
    if (html) {
        if (otherSize || otherColour) PushTagFont();
        return;
    }
    if (otherColour) output << "\\color:" << (ColourText().strlen() ? ColourText() : DString("reset")) << ';';
    if (!otherSize) return;
    // Counted from the base, not from the size before: with base 24, size 32 is a reset and then
    // eight plus signs.
    output << "\\fontsize:reset;";
    // as Parse_fontSize_vRTF counts them
    if (size != kUsual) richtext::AppendSizeSteps(output, size - baseSize_);
}

DString Parser::ColourText() const {
    // An index outside the table gives an empty text, which callers take for the usual colour.
    if (colour_ < 0 || colour_ >= std::ssize(colours_)) return {};
    const TColorIG& colour = colours_[colour_];
    return DString().Dsprintf("#%02X%02X%02X", colour.Red(), colour.Green(), colour.Blue());
}

// ---- HTML

DString GetTagStr(const DString& tag) {
    // Both "<font size=...>" and "</font>" have the name "font", by which PopTag pairs them.
    const int start = tag[1] == '/' ? 2 : 1, end = tag.strchrs(start, " >");
    return tag.SubString(start, end < 0 ? INT_MAX : end);
}

DString CreaTagCierre(const DString& name) { return DString("</") << name << '>'; }

void Parser::OpenPar() {
    // Set before RePushTags, whose PushTag calls OpenPar again; that call must find the paragraph
    // open and return.
    if (std::exchange(paragraphOpen_, true)) return;
    output << "<p>";
    RePushTags();
}

void Parser::PushTag(const DString& tag) {
    OpenPar();
    const DString name = GetTagStr(tag);
    // Closes an open tag of the same name, so no name is open twice.
    PopTag(CreaTagCierre(name));
    open_.push_back({tag, name});
    output << tag;
}

// Tags inside it are closed before, and opened again behind it.
void Parser::PopTag(const DString& tag) {
    const DString name = GetTagStr(tag);
    const auto named = [&](const TTag& open) { return open.name == name; };
    // A style switched off between two paragraphs must not come back in the next.
    std::erase_if(reopen_, named);
    if (std::ranges::none_of(open_, named)) return;
    std::vector<TTag> inner;
    for (; !named(open_.back()); open_.pop_back())
        output << CreaTagCierre(inner.emplace_back(open_.back()).name);
    open_.pop_back();
    output << tag;
    for (const TTag& again : inner) PushTag(again.text);
}

void Parser::PopAllTags() {
    // Innermost first, which is the order in which the tags must be closed.
    reopen_.assign(open_.rbegin(), open_.rend());
    open_.clear();
    for (const TTag& tag : reopen_) output << CreaTagCierre(tag.name);
}

void Parser::RePushTags() {
    // Taken out of reopen_ first, because PushTag leads to PopTag, which erases from it.
    for (const TTag& tag : std::exchange(reopen_, {})) PushTag(tag.text);
}

void Parser::PushTagFont() {
    OpenPar();
    // One font tag carries both colour and size, so a change of either replaces it.
    PopTag("</font>");
    if (colour_ == kUsual && size_ == kUsual) return;
    DString tag = "<font";
    if (ColourText().strlen()) tag << " color=\"" << ColourText() << '"';
    if (size_ != kUsual) tag << " size=\"" << size_ / 3 << '"';
    PushTag(tag << '>');
}

// ---- From codes to control words

void Parse_fontSize_vRTF(DString& text, int baseSize) {
    long size = baseSize;
    ReplaceCodes(text, "\\fontsize:", [&](std::string_view value) {
        // The size runs on from code to code: from base 24, "++" gives 26, then "-" gives 25, and
        // "reset" 24 again.
        size = value == "reset" ? baseSize
                                : size + std::ranges::count(value, '+') - std::ranges::count(value, '-');
        // The blank ends the control word, or a digit in the text behind would join the number.
        return DString("\\fs") << size << ' ';
    });
}

// Changes the codes in `text` and returns the colour table they refer to, empty if no colour is
// used.
DString Parse_Colors_vRTF(DString& text) {
    std::vector<int> colours;  // 0xRRGGBB
    ReplaceCodes(text, "\\color:", [&](std::string_view value) -> DString {
        if (value == "reset") return "\\cf0 ";
        if (value.starts_with('#')) value.remove_prefix(1);
        const int colour = DString(value.data(), static_cast<int>(value.size())).ahextoi();
        const auto index = std::ranges::find(colours, colour) - colours.begin();
        // A colour gets its number where it first appears, from 1 on, and keeps it when it comes
        // again.
        if (index == std::ssize(colours)) colours.push_back(colour);
        return DString("\\cf") << index + 1 << ' ';
    });
    DString table;
    for (const int colour : colours)
        table << "\\red" << (colour >> 16 & 255) << "\\green" << (colour >> 8 & 255) << "\\blue"
              << (colour & 255) << ';';
    // The lone semicolon is entry 0, to which "\cf0" goes back.
    return colours.empty() ? table : DString("{\\colortbl ;") << table << '}';
}
