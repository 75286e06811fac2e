#include "files/ini/TTextoIni.h"

#include <algorithm>

#include "base/DString.h"

static constexpr std::string_view separador_lineas = "\u2028";

size_t TTextoIni::Hash::operator()(const Clave& c) const {
    const std::hash<std::string_view> hash;
    return hash(c.clave) * 31 + hash(c.seccion);
}

static bool SinControles(std::string_view t) {
    return std::none_of(t.begin(), t.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; });
}

static std::string EnUTF8(std::string_view linea) {
    if (std::none_of(linea.begin(), linea.end(), [](char c) { return c < 0; })) return std::string(linea);
    DString t(linea.data(), static_cast<int>(linea.size()), 1);
    t.ChangeCodepage(65001);
    return t.c_str();
}

// "key = value" becomes "key=value"; in "key= value" the blank is the value's. Answers the key's length.
static size_t TightenAroundEquals(std::string& line, size_t equals) {
    constexpr char Blanks[] = " \t";
    const size_t length = equals ? line.find_last_not_of(Blanks, equals - 1) + 1 : 0;
    if (length == equals) return length;
    const size_t value = std::min(line.find_first_not_of(Blanks, equals + 1), line.size());
    line.replace(length, value - length, "=");
    return length;
}

TTextoIni::TTextoIni(std::string_view texto) {
    if (texto.starts_with("\xEF\xBB\xBF")) texto.remove_prefix(3);
    claves_.reserve(texto.size() / 32);
    decltype(secciones_)::pointer seccion = nullptr;
    while (!texto.empty()) {
        const size_t fin = std::min(texto.find_first_of("\r\n"), texto.size());
        Linea& linea = lineas_.emplace_back(EnUTF8(texto.substr(0, fin)));
        texto.remove_prefix(fin);
        texto.remove_prefix(texto.starts_with("\r\n") ? 2 : texto.empty() ? 0 : 1);

        const std::string& t = linea.texto;
        if (t.starts_with('[') && t.find(']') != t.npos) {
            seccion = &*secciones_.try_emplace(t.substr(1, t.find(']') - 1), std::prev(lineas_.end())).first;
        } else if (const size_t igual = t.find('='); seccion && igual != t.npos && !t.starts_with(';')) {
            linea.seccion = &seccion->first;
            linea.largo_clave = TightenAroundEquals(linea.texto, igual);
            if (claves_.insert(&linea).second)
                seccion->second = std::prev(lineas_.end());
            else
                linea.seccion = nullptr;
        }
    }
}

const char* TTextoIni::Lee(std::string_view seccion, std::string_view clave, std::string& hueco) const {
    const auto i = claves_.find(Clave{seccion, clave});
    if (i == claves_.end()) return nullptr;
    const size_t inicio = clave.size() + 1;
    size_t p = (*i)->texto.find(separador_lineas, inicio);
    if (p == std::string::npos) return (*i)->texto.c_str() + inicio;
    hueco = (*i)->texto.substr(inicio);
    for (p -= inicio; p != std::string::npos; p = hueco.find(separador_lineas, p))
        hueco.replace(p, separador_lineas.size(), "\r\n");
    return hueco.c_str();
}

bool TTextoIni::Pon(std::string_view seccion, std::string_view clave, std::string_view valor) {
    if (!SinControles(seccion) || !SinControles(clave) || seccion.find(']') != seccion.npos ||
        clave.find('=') != clave.npos || seccion.empty() || clave.empty() || clave.starts_with('[') ||
        clave.starts_with(';'))
        return false;

    std::string linea;
    linea.reserve(clave.size() + valor.size() + 1);
    linea.append(clave).append(1, '=');
    for (size_t i = 0; i < valor.size(); ++i) {
        if (valor[i] != '\r' && valor[i] != '\n')
            linea += valor[i];
        else if (valor[i] == '\r' || i == 0 || valor[i - 1] != '\r')
            linea += separador_lineas;
    }

    if (const auto i = claves_.find(Clave{seccion, clave}); i != claves_.end()) {
        if ((*i)->texto == linea) return false;
        (*i)->texto = std::move(linea);
        changes.values[{std::string(seccion), std::string(clave)}] = valor;
        return true;
    }
    auto s = secciones_.find(std::string(seccion));
    if (s == secciones_.end()) {
        lineas_.emplace_back("[" + std::string(seccion) + "]");
        s = secciones_.emplace(seccion, std::prev(lineas_.end())).first;
    }
    s->second = lineas_.insert(std::next(s->second), Linea{std::move(linea), &s->first, clave.size()});
    claves_.insert(&*s->second);
    changes.values[{std::string(seccion), std::string(clave)}] = valor;
    return true;
}

std::string TTextoIni::Texto() const {
    size_t n = 0;
    for (const Linea& l : lineas_) n += l.texto.size() + 2;
    std::string t;
    t.reserve(n);
    for (const Linea& l : lineas_) t.append(l.texto).append("\r\n");
    return t;
}
