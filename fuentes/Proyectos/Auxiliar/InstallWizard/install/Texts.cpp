/*
 * Looks up texts by key, fills values into them and collects lines without repeats.
 */
#include "install/Texts.h"

namespace downloader {

DString Text(const char* key) { return Catalog ? Catalog(key) : DString(key); }

DString Text(const char* key, std::initializer_list<std::string> values) {
    std::string text = Text(key).c_str();
    size_t at = 0;
    for (const std::string& value : values) {
        while ((at = text.find('%', at)) != text.npos && text.compare(at, 2, "%%") == 0) at += 2;
        if (at == text.npos) break;
        const size_t end = text.find_first_of("sd", at);
        // "%ld KB" with "12" becomes "12 KB". The search goes on behind the value, so a '%' inside
        // it isn't filled in.
        text.replace(at, end == text.npos ? end : end + 1 - at, value);
        at += value.size();
    }
    return text.c_str();
}

void AddLine(DString& text, const DString& line) {
    if (!line.strlen() || text.strstr(line) >= 0) return;
    text.AddCommaSical("\r\n");
    text << line;
}

}  // namespace downloader
