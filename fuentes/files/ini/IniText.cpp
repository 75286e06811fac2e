#include "files/ini/IniText.h"

#include <algorithm>

#include "base/DString.h"

static constexpr std::string_view kLineSeparator = "\u2028";

size_t IniText::Hash::operator()(const Key& c) const {
    const std::hash<std::string_view> hash;
    return hash(c.clave) * 31 + hash(c.section);
}

static bool WithoutControls(std::string_view t) {
    return std::none_of(t.begin(), t.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; });
}

static std::string InUtf8(std::string_view linea) {
    if (std::none_of(linea.begin(), linea.end(), [](char c) { return c < 0; })) return std::string(linea);
    DString t(linea.data(), static_cast<int>(linea.size()), 1);
    t.ChangeCodepage(65001);
    return t.c_str();
}

// "key = value" becomes "key=value"; in "key= value" the blank is the value's. Answers the key's length.
static size_t TightenAroundEquals(std::string& line, size_t equals) {
    constexpr char kBlanks[] = " \t";
    const size_t length = equals ? line.find_last_not_of(kBlanks, equals - 1) + 1 : 0;
    if (length == equals) return length;
    const size_t value = std::min(line.find_first_not_of(kBlanks, equals + 1), line.size());
    line.replace(length, value - length, "=");
    return length;
}

IniText::IniText(std::string_view texto, Doubled doubled) {
    if (texto.starts_with("\xEF\xBB\xBF")) texto.remove_prefix(3);
    keys_.reserve(texto.size() / 32);
    decltype(sections_)::pointer section = nullptr;
    while (!texto.empty()) {
        const size_t fin = std::min(texto.find_first_of("\r\n"), texto.size());
        Line& linea = lines_.emplace_back(InUtf8(texto.substr(0, fin)));
        texto.remove_prefix(fin);
        texto.remove_prefix(texto.starts_with("\r\n") ? 2 : texto.empty() ? 0 : 1);

        const std::string& t = linea.texto;
        if (t.starts_with('[') && t.find(']') != t.npos) {
            section = &*sections_.try_emplace(t.substr(1, t.find(']') - 1), std::prev(lines_.end())).first;
        } else if (const size_t equal = t.find('='); section && equal != t.npos && !t.starts_with(';')) {
            linea.section = &section->first;
            linea.keyLength = TightenAroundEquals(linea.texto, equal);
            if (const auto former = keys_.find(&linea); former != keys_.end()) {
                if (doubled == FIRST_Counts) {
                    linea.section = nullptr;
                    continue;
                }
                Line* const outdated = *former;
                keys_.erase(former);
                outdated->section = nullptr;
            }
            keys_.insert(&linea);
            section->second = std::prev(lines_.end());
        }
    }
}

const char* IniText::Lee(std::string_view section, std::string_view clave, std::string& hueco) const {
    const auto i = keys_.find(Key{section, clave});
    if (i == keys_.end()) return nullptr;
    const size_t inicio = clave.size() + 1;
    size_t p = (*i)->texto.find(kLineSeparator, inicio);
    if (p == std::string::npos) return (*i)->texto.c_str() + inicio;
    hueco = (*i)->texto.substr(inicio);
    for (p -= inicio; p != std::string::npos; p = hueco.find(kLineSeparator, p))
        hueco.replace(p, kLineSeparator.size(), "\r\n");
    return hueco.c_str();
}

bool IniText::Set(std::string_view section, std::string_view clave, std::string_view valor) {
    if (!WithoutControls(section) || !WithoutControls(clave) || section.find(']') != section.npos ||
        clave.find('=') != clave.npos || section.empty() || clave.empty() || clave.starts_with('[') ||
        clave.starts_with(';'))
        return false;

    std::string linea;
    linea.reserve(clave.size() + valor.size() + 1);
    linea.append(clave).append(1, '=');
    for (size_t i = 0; i < valor.size(); ++i) {
        if (valor[i] != '\r' && valor[i] != '\n')
            linea += valor[i];
        else if (valor[i] == '\r' || i == 0 || valor[i - 1] != '\r')
            linea += kLineSeparator;
    }

    if (const auto i = keys_.find(Key{section, clave}); i != keys_.end()) {
        if ((*i)->texto == linea) return false;
        (*i)->texto = std::move(linea);
        changes.values[{std::string(section), std::string(clave)}] = valor;
        return true;
    }
    auto s = sections_.find(std::string(section));
    if (s == sections_.end()) {
        lines_.emplace_back("[" + std::string(section) + "]");
        s = sections_.emplace(section, std::prev(lines_.end())).first;
    }
    s->second = lines_.insert(std::next(s->second), Line{std::move(linea), &s->first, clave.size()});
    keys_.insert(&*s->second);
    changes.values[{std::string(section), std::string(clave)}] = valor;
    return true;
}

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
    for (const Line& l : lines_) t.append(l.texto).append("\r\n");
    return t;
}
