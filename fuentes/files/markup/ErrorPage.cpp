/*
 * Finds one short sentence in a reply that holds an error instead of data. SentenceOfErrorPage
 * takes the first line of plain text, a message from JSON, or the first element with text from a
 * list of names, and Plain strips and shortens it. The marks are found by string search, so the
 * page need not be well formed.
 */
#include "files/markup/ErrorPage.h"

#include <algorithm>
#include <utility>

#include "files/markup/HtmlText.h"

namespace {

constexpr size_t kLongest = 200;
constexpr std::string_view kBlanks = " \t\r\n";

// Changes ASCII letters one for one, so a position in the result is valid in the page too;
// ElementText relies on that.
std::string Small(std::string_view text) {
    std::string small(text);
    for (char& c : small)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return small;
}

// What stands in the first element of that name, with or without a prefix; `small`: the page in small
// letters.
std::string_view ElementText(std::string_view page, std::string_view small, std::string_view name) {
    for (size_t at = 0; (at = small.find(name, at)) != small.npos; at += name.size()) {
        const size_t after = at + name.size(), tag = small.rfind('<', at);
        if (tag == small.npos || after >= small.size()) continue;
        const std::string_view prefix = small.substr(tag + 1, at - tag - 1);
        // Accepts "<h1>" and "<ogc:serviceexception code". A closing tag fails by its "/", and
        // "serviceexceptionreport" by the letter after the name.
        if ((!prefix.empty() && (prefix.back() != ':' || prefix.find_first_of("/ >") != prefix.npos)) ||
            (small[after] != '>' && kBlanks.find(small[after]) == kBlanks.npos))
            continue;
        const size_t start = small.find('>', after);
        if (start == small.npos || small[start - 1] == '/') continue;
        const size_t end = small.find("</", start);
        return page.substr(start + 1, end == small.npos ? end : end - start - 1);
    }
    return {};
}

std::string JsonMessage(std::string_view page) {
    for (const std::string_view key : {"\"message\"", "\"error_description\"", "\"error\"", "\"detail\""}) {
        size_t at = page.find(key);
        if (at == page.npos) continue;
        at = page.find_first_not_of(" \t\r\n:", at + key.size());
        // A value that is no text, as in "error": {"code": 5}, is passed over for the next key.
        if (at != page.npos && page[at] == '"')
            return std::string(page.substr(at + 1, page.find('"', at + 1) - at - 1));
    }
    return {};
}

// Without tags and the marks of hidden text, and with each run of blanks as one.
std::string Plain(std::string_view text) {
    std::string plain;
    bool blank = false;
    for (size_t i = 0; i < text.size(); i++) {
        if (text.substr(i).starts_with("<![CDATA[")) {
            i += std::string_view("<![CDATA[").size() - 1;
        } else if (text.substr(i).starts_with("]]>")) {
            i += 2;
        } else if (text[i] == '<') {
            i = std::min(text.find('>', i), text.size());
            blank = true;
        } else if (kBlanks.find(text[i]) != kBlanks.npos) {
            blank = true;
        } else {
            // Written just before a letter, so no blank is left at either end.
            if (std::exchange(blank, false) && !plain.empty()) plain += ' ';
            plain += text[i];
        }
    }
    // After the tags are gone, so that "&lt;b&gt;" stays visible as "<b>".
    DecodeEntities(plain);
    if (plain.size() <= kLongest) return plain;
    // Steps back over UTF-8 continuation bytes to cut before a whole letter.
    size_t end = kLongest;
    while (end > 0 && (plain[end] & 0xC0) == 0x80) end--;
    return plain.substr(0, end) + "...";
}

}  // namespace

bool LooksLikeErrorPage(std::string_view start) {
    if (start.starts_with("\xEF\xBB\xBF")) start.remove_prefix(3);
    const size_t first = start.find_first_not_of(kBlanks);
    return first != start.npos && (start[first] == '<' || start[first] == '{');
}

std::string SentenceOfErrorPage(std::string_view page) {
    if (!LooksLikeErrorPage(page)) return Plain(page.substr(0, page.find_first_of("\r\n")));
    if (page.find('<') == page.npos) return Plain(JsonMessage(page));
    const std::string small = Small(page);
    // From the most specific to the most general; an element that is empty after Plain gives way
    // to the next.
    for (const char* name : {"serviceexception", "exceptiontext", "h1", "title", "body"})
        if (std::string text = Plain(ElementText(page, small, name)); !text.empty()) return text;
    return {};
}
