#include "files/markup/HtmlText.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

// What a tag leaves in the text.
enum Trace { kNothing, kBlank, kNewLine, kNoText, kUnknown };

constexpr std::pair<Trace, std::string_view> kTags[] = {
    {kNothing,
     " a abbr b big body cite code col colgroup em font head html i iframe img link meta s small span strike "
     "strong sub sup tbody tfoot thead tt u video "},
    {kBlank, " td th "},
    {kNewLine,
     " address article blockquote br caption center dd div dl dt figcaption figure footer h1 h2 h3 h4 h5 h6 "
     "header hr li ol p pre section table tr ul "},
    {kNoText, " script style title "}};

Trace TraceOf(std::string_view tag) {  // from behind its bracket on
    constexpr size_t kLongestName = 10;
    if (tag.starts_with('!')) return tag.starts_with("!--") ? kNothing : kUnknown;
    if (tag.starts_with('/')) tag.remove_prefix(1);
    tag = tag.substr(0, kLongestName + 1);
    std::string name = " ";
    for (const char c : tag.substr(0, tag.find_first_of(" \t\r\n/>")))
        name += c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c;
    name += ' ';
    if (name.size() <= 2) return kUnknown;
    for (const auto& [trace, names] : kTags)
        if (names.find(name) != names.npos) return trace;
    return kUnknown;
}

}  // namespace

void DecodeEntities(std::string& text) {
    for (const auto& [entity, letter] : {std::pair{"&lt;", "<"},
                                         {"&gt;", ">"},
                                         {"&quot;", "\""},
                                         {"&#39;", "'"},
                                         {"&apos;", "'"},
                                         {"&nbsp;", " "},
                                         {"&amp;", "&"}})
        for (size_t at = 0; (at = text.find(entity, at)) != text.npos; at++)
            text.replace(at, std::string_view(entity).size(), letter);
}

DString TextOfHtml(const DString& text) {
    const std::string_view page = text.View();
    std::string plain;
    Trace gap = kNothing;  // before the next letter
    size_t copied = 0;
    const auto copy = [&](size_t end) {
        for (const char c : page.substr(copied, end - copied)) {
            if (kBlanks.find(c) != kBlanks.npos) {
                gap = std::max(gap, kBlank);
                continue;
            }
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
    if (!any) return text;
    copy(page.size());
    DecodeEntities(plain);
    return {plain.c_str(), int(plain.size()), text.GetCodepage()};
}
