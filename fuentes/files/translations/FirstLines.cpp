#include "files/translations/FirstLines.h"

#include "files/translations/TIdiomaDef.h"

DString FirstLines(const std::vector<DString>& lines) {
    constexpr size_t kMost = 5;
    const size_t shown = lines.size() > kMost + 1 ? kMost : lines.size();
    DString text;
    for (size_t i = 0; i < shown; i++) text << (i ? "\r\n" : "") << lines[i];
    if (shown == lines.size()) return text;
    // "and %d more"
    return text << "\r\n" << DString().Dsprintf(PtrIdiomaDef->DudazUZI[20233], int(lines.size() - shown));
}
