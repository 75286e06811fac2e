/*
 * Holds the text of an ini file as lines and finds values in it by section and key, so that
 * comments, blank lines and their order outlast a change. lines_ owns the text; keys_ holds
 * pointers to its lines, and each keyed line points to its section's name in sections_. Both
 * containers must therefore keep their elements in place as they grow. Set and MarkChanged also
 * record values in `changes`, and Texto joins the lines again.
 */
#include "files/ini/IniText.h"

#include <algorithm>

#include "base/DString.h"

// Stands for a line break within a value, which would otherwise end the line. Set writes it, and
// Lee turns it back.
static constexpr std::string_view kLineSeparator = "\u2028";

size_t IniText::Hash::operator()(const Key& c) const {
    const std::hash<std::string_view> hash;
    return hash(c.clave) * 31 + hash(c.section);
}

static bool WithoutControls(std::string_view t) {
    // Without the cast, bytes from 0x80 on would be negative where char is signed, and accented
    // letters would count as controls.
    return std::none_of(t.begin(), t.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; });
}

static std::string InUtf8(std::string_view line) {
    // Plain ASCII is the same in UTF-8 and needs no conversion.
    if (std::none_of(line.begin(), line.end(), [](char c) { return c < 0; })) return std::string(line);
    DString t(line.data(), static_cast<int>(line.size()), 1);
    t.ChangeCodepage(65001);
    return t.c_str();
}

// "key = value" becomes "key=value"; in "key= value" the blank is the value's. Answers the key's length.
static size_t TightenAroundEquals(std::string& line, size_t equals) {
    constexpr char kBlanks[] = " \t";
    // In "key = value" the sign is at 4, the key's length is 3 and the value starts at 6, so three
    // characters become "=". In "key= value" both are 3, and the line stays as it is.
    const size_t length = equals ? line.find_last_not_of(kBlanks, equals - 1) + 1 : 0;
    if (length == equals) return length;
    const size_t value = std::min(line.find_first_not_of(kBlanks, equals + 1), line.size());
    line.replace(length, value - length, "=");
    return length;
}

IniText::IniText(std::string_view text, Doubled doubled) {
    // With the byte order mark left in, a section on the first line wouldn't start with "[".
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    keys_.reserve(text.size() / 32);
    decltype(sections_)::pointer section = nullptr;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        Line& line = lines_.emplace_back(InUtf8(text.substr(0, end)));
        text.remove_prefix(end);
        // "\r\n" ends one line, as does either character alone. At the end of the text there is
        // nothing left to remove.
        text.remove_prefix(text.starts_with("\r\n") ? 2 : text.empty() ? 0 : 1);

        const std::string& t = line.texto;
        if (t.starts_with('[') && t.find(']') != t.npos) {
            // A section that occurs again keeps its first entry, so its later keys join the
            // earlier ones.
            section = &*sections_.try_emplace(t.substr(1, t.find(']') - 1), std::prev(lines_.end())).first;
        } else if (const size_t equal = t.find('='); section && equal != t.npos && !t.starts_with(';')) {
            line.section = &section->first;
            // The length must be set before the search below, which hashes the line by its key.
            line.keyLength = TightenAroundEquals(line.texto, equal);
            if (const auto former = keys_.find(&line); former != keys_.end()) {
                if (doubled == FIRST_Counts) {
                    // A line without a section is out of the search but stays in the text.
                    line.section = nullptr;
                    continue;
                }
                Line* const outdated = *former;
                // Taken out while its section is still set, since the set's hash is made from it.
                keys_.erase(former);
                outdated->section = nullptr;
            }
            keys_.insert(&line);
            section->second = std::prev(lines_.end());
        }
    }
}

// The result points into the line or, if the value has line breaks, into `gap`, so it holds until
// either changes. A missing key gives null, an empty value an empty text.
const char* IniText::Lee(std::string_view section, std::string_view key, std::string& gap) const {
    const auto i = keys_.find(Key{section, key});
    if (i == keys_.end()) return nullptr;
    const size_t start = key.size() + 1;
    size_t p = (*i)->texto.find(kLineSeparator, start);
    if (p == std::string::npos) return (*i)->texto.c_str() + start;
    gap = (*i)->texto.substr(start);
    for (p -= start; p != std::string::npos; p = gap.find(kLineSeparator, p))
        gap.replace(p, kLineSeparator.size(), "\r\n");
    return gap.c_str();
}

bool IniText::Set(std::string_view section, std::string_view key, std::string_view value) {
    // Refuses names that would read back as something else: "]" ends a section early, "=" ends a
    // key, and a leading "[" or ";" makes the line a header or a comment.
    if (!WithoutControls(section) || !WithoutControls(key) || section.find(']') != section.npos ||
        key.find('=') != key.npos || section.empty() || key.empty() || key.starts_with('[') ||
        key.starts_with(';'))
        return false;

    std::string line;
    line.reserve(key.size() + value.size() + 1);
    line.append(key).append(1, '=');
    for (size_t i = 0; i < value.size(); ++i) {
        // "\r\n" gives one separator, as its "\n" adds nothing after the "\r"; "\n\n" gives two.
        if (value[i] != '\r' && value[i] != '\n')
            line += value[i];
        else if (value[i] == '\r' || i == 0 || value[i - 1] != '\r')
            line += kLineSeparator;
    }

    // The new text begins with the same key, so the line's hash stays valid while it is in the
    // set. An equal text answers false, as nothing changed.
    if (const auto i = keys_.find(Key{section, key}); i != keys_.end()) {
        if ((*i)->texto == line) return false;
        (*i)->texto = std::move(line);
        changes.values[{std::string(section), std::string(key)}] = value;
        return true;
    }
    auto s = sections_.find(std::string(section));
    if (s == sections_.end()) {
        lines_.emplace_back("[" + std::string(section) + "]");
        s = sections_.emplace(section, std::prev(lines_.end())).first;
    }
    // A new key goes after the section's last one, ahead of blank lines or comments that follow,
    // and becomes the last itself.
    s->second = lines_.insert(std::next(s->second), Line{std::move(line), &s->first, key.size()});
    keys_.insert(&*s->second);
    changes.values[{std::string(section), std::string(key)}] = value;
    return true;
}

// Records current values as changes without touching the text. An empty beginning takes in the
// whole section.
bool IniText::MarkChanged(std::string_view section, std::string_view beginning) {
    bool any = false;
    for (const Line* line : keys_) {
        if (*line->section != section || !line->texto.starts_with(beginning)) continue;
        const std::string& text = line->texto;
        changes.values[{*line->section, text.substr(0, line->keyLength)}] = text.substr(line->keyLength + 1);
        any = true;
    }
    return any;
}

std::string IniText::Texto() const {
    size_t n = 0;
    for (const Line& l : lines_) n += l.texto.size() + 2;
    std::string t;
    t.reserve(n);
    // Each line ends in "\r\n" here, whatever ended it when it was read.
    for (const Line& l : lines_) t.append(l.texto).append("\r\n");
    return t;
}
