/*
 * Turns HTML into readable text. TextOfHtml goes from tag to tag, asks TraceOf what each one
 * leaves behind, and copies the letters between them with runs of blanks merged. DecodeEntities,
 * which also serves by itself, comes last, so that a decoded "<" isn't taken for a tag.
 */
#include "files/markup/HtmlText.h"

#include <libxml/HTMLparser.h>

#include <algorithm>
#include <charconv>
#include <utility>

#include "base/TCodePageHelper.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

// What a tag leaves in the text.
enum Trace { kNothing, kBlank, kNewLine, kNoText, kUnknown };

// TraceOf looks for a name with a blank on both sides, so that "b" isn't found inside
// "blockquote". Names added here need both blanks, also where two literals join.
constexpr std::pair<Trace, std::string_view> kTags[] = {
    {kNothing,
     " !doctype a abbr acronym area audio b bdo big blink body button cite code col colgroup del dfn em "
     "embed font head html i iframe img input ins kbd label link map mark marquee meta nobr o:p object "
     "param picture q s samp small source span strike strong sub sup tbody tfoot thead tt u var video wbr "},
    {kBlank, " td th "},
    {kNewLine,
     " address article blockquote br caption center dd dir div dl dt fieldset figcaption figure footer form "
     "h1 h2 h3 h4 h5 h6 header hr legend li menu ol p pre section table tr ul "},
    {kNoText, " script style title "}};

Trace TraceOf(std::string_view tag) {  // from behind its bracket on
    constexpr size_t kLongestName = 10;
    if (tag.starts_with("!--") || tag.starts_with("?xml")) return kNothing;
    if (tag.starts_with('/')) tag.remove_prefix(1);
    // Keeps one letter more than the longest name, so "blockquotes" doesn't pass for "blockquote".
    tag = tag.substr(0, kLongestName + 1);
    std::string name = " ";
    for (const char c : tag.substr(0, tag.find_first_of(" \t\r\n/>")))
        name += c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c;
    name += ' ';
    // No name at all, as in "a < b": the bracket is text.
    if (name.size() <= 2) return kUnknown;
    for (const auto& [trace, names] : kTags)
        if (names.find(name) != names.npos) return trace;
    return kUnknown;
}

// What stands between "&" and ";". 0: it is no letter.
char32_t LetterOf(const std::string& entity) {
    constexpr char32_t kNoBreakSpace = 0xA0;
    char32_t letter = 0;
    if (!entity.starts_with('#')) {
        const auto* const known = htmlEntityLookup(reinterpret_cast<const xmlChar*>(entity.c_str()));
        letter = known ? known->value : 0;
    } else {
        const bool hexadecimal = entity.find_first_of("xX") == 1;
        const char* const digits = entity.c_str() + 1 + hexadecimal;
        const char* const end = entity.c_str() + entity.size();
        uint32_t number = 0;
        const auto read = std::from_chars(digits, end, number, hexadecimal ? 16 : 10);
        // The number must fill the whole entity: "#x41" gives "A", while "#12a" or one too big for
        // 32 bits gives nothing.
        if (read.ec == std::errc() && read.ptr == end) letter = number;
        // Many pages count these as Windows does, and browsers read them so.
        if (letter >= 0x80 && letter < kNoBreakSpace)
            letter = TCodePageHelper::A_UTF16(std::string(1, char(letter)), 1252)[0];
    }
    // Halves of surrogate pairs and numbers beyond Unicode are no letters.
    const bool exists = letter < 0xD800 || (letter > 0xDFFF && letter <= 0x10FFFF);
    return letter == kNoBreakSpace ? ' ' : exists ? letter : 0;
}

std::string Encoded(char32_t letter, int codepage) {
    const char32_t beyond = letter - 0x10000;
    std::u16string units(1, char16_t(letter));
    // Letters beyond 16 bits need a surrogate pair: 0x1F600 leaves 0xF600, which gives 0xD83D and
    // 0xDE00.
    if (letter > 0xFFFF) units = {char16_t(0xD800 + (beyond >> 10)), char16_t(0xDC00 + (beyond & 0x3FF))};
    return TCodePageHelper::FromUtf16(units, codepage);
}

}  // namespace

void DecodeEntities(std::string& text, int codepage) {
    constexpr size_t kLongest = 10;  // between its marks
    std::string decoded;
    size_t copied = 0;
    for (size_t at = 0; (at = text.find('&', at)) != text.npos; at++) {
        // One more than the limit, to make room for the ";". The short window also keeps a lone
        // "&" from searching far ahead.
        const std::string_view entity = std::string_view(text).substr(at + 1, kLongest + 1);
        const size_t length = entity.find(';');
        const char32_t letter = length == entity.npos ? 0 : LetterOf(std::string(entity.substr(0, length)));
        if (!letter) continue;
        decoded.append(text, copied, at - copied).append(Encoded(letter, codepage));
        // Goes on behind the ";", so nothing is decoded twice: "&amp;lt;" becomes "&lt;".
        at += length + 1;
        copied = at + 1;
    }
    if (copied) text = decoded.append(text, copied);
}

DString TextOfHtml(const DString& text) {
    const std::string_view page = text.View();
    std::string plain;
    // std::max picks the stronger gap, which relies on the order kNothing, kBlank, kNewLine in
    // Trace.
    Trace gap = kNothing;  // before the next letter
    size_t copied = 0;
    const auto copy = [&](size_t end) {
        for (const char c : page.substr(copied, end - copied)) {
            if (kBlanks.find(c) != kBlanks.npos) {
                gap = std::max(gap, kBlank);
                continue;
            }
            // Gaps are written when a letter follows, so the text neither begins nor ends with
            // one.
            if (!plain.empty() && gap != kNothing) plain += gap == kNewLine ? '\n' : ' ';
            gap = kNothing;
            plain += c;
        }
    };
    bool any = false;
    for (size_t open = 0; (open = page.find('<', open)) != page.npos;) {
        const Trace trace = TraceOf(page.substr(open + 1));
        if (trace == kUnknown) {
            open++;
            continue;
        }
        const std::string_view closing = page.substr(open, 4) == "<!--" ? "-->" : ">";
        const size_t end = page.find(closing, open);
        // A tag that isn't closed stays as text, with all that follows.
        if (end == page.npos) break;
        any = true;
        copy(open);
        copied = end + closing.size();
        if (trace != kNoText)
            gap = std::max(gap, trace);
        else if (page[open + 1] != '/')
            copied = std::min(page.find("</", copied), page.size());
        open = copied;
    }
    // Without a known tag it is taken for plain text, and its entities stay as they are too.
    if (!any) return text;
    copy(page.size());
    DecodeEntities(plain, text.GetCodepage());
    return {plain.c_str(), int(plain.size()), text.GetCodepage()};
}
