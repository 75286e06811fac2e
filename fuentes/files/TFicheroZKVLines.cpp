#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstring>
#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "base/TCodePageHelper.h"
#include "files/TFicheroZKV.h"

// Reading texts: characters, lines and the byte-order mark.

static constexpr int utf8 = 65001, utf16 = 1200, utf16_alreves = 1201;

static bool EsBlanco(int c) { return c == ' ' || c == '\t'; }
static bool EsFin(int c) { return c == '\n' || c == '\r' || c == 0 || c == 255; }
static bool EsOtro(int fin, int c) {
    return c == (fin == '\n' ? '\r' : '\n');
}  // the second byte of one line end

static std::string_view Recorta(std::string_view t, bool por_delante) {
    while (!t.empty() && EsBlanco(t.back())) t.remove_suffix(1);
    while (por_delante && !t.empty() && EsBlanco(t.front())) t.remove_prefix(1);
    return t;
}

#ifdef __SSE2__
// One bit for each of 16 bytes that may end a line: 255, those up to CR, and ";".
static uint64_t Dudosos(const unsigned char* p) {
    const __m128i v = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
    const __m128i uno_mas = _mm_sub_epi8(v, _mm_set1_epi8(-1));
    const __m128i bajos = _mm_cmpeq_epi8(_mm_min_epu8(uno_mas, _mm_set1_epi8('\r' + 1)), uno_mas);
    return _mm_movemask_epi8(_mm_or_si128(bajos, _mm_cmpeq_epi8(v, _mm_set1_epi8(';'))));
}
#endif

// The first byte that ends a line, or the ";" of a comment.
static inline const unsigned char* BuscaFin(const unsigned char* p, const unsigned char* fin,
                                            bool hasta_comentario) {
    const unsigned char comentario = hasta_comentario ? ';' : 0;
#ifdef __SSE2__
    for (; fin - p >= 64; p += 64) {
        uint64_t cuales = Dudosos(p) | Dudosos(p + 16) << 16 | Dudosos(p + 32) << 32 | Dudosos(p + 48) << 48;
        for (; cuales; cuales &= cuales - 1) {
            const unsigned char* q = p + __builtin_ctzll(cuales);
            if (EsFin(*q) || *q == comentario) return q;
        }
    }
#endif
    while (p < fin && !EsFin(*p) && *p != comentario) ++p;
    return p;
}

unsigned char TFicheroZKV::FgetcLento() {
    if (modo_ & MF_Texto) SaltaMarca();
    return cur_ < fin_ || Rellena() ? *cur_++ : 255;
}

// Pushing back

void TFicheroZKV::Suelta_Devuelto() {
    if (!devolviendo_) return;
    ini_ = espera_.ini, cur_ = espera_.cur, fin_ = espera_.fin, tope_ = espera_.tope, base_ = espera_.base;
    devolviendo_ = false;
}

void TFicheroZKV::Empuja(std::string texto) {
    if (devolviendo_) texto.append(cur_, fin_);
    Suelta_Devuelto();
    Vacia_Ventana();
    espera_ = {ini_, cur_, fin_, tope_, base_};
    base_ = std::max<long long>(PosActual64() - static_cast<long long>(texto.size()), 0);
    devuelto_ = std::move(texto);
    ini_ = cur_ = tope_ = reinterpret_cast<unsigned char*>(devuelto_.data());
    fin_ = ini_ + devuelto_.size();
    devolviendo_ = true;
}

void TFicheroZKV::Unget(char c) {
    if (!abierto_) return;
    if (cur_ > ini_ && cur_[-1] == static_cast<unsigned char>(c))
        --cur_;
    else
        Empuja(std::string(1, c));
}

// Goes back to the start of the line that was just read, when this is its whole text: then positions stay
// those of the file.
bool TFicheroZKV::Repite_Linea(std::string_view t) {
    const long long desde = ini_linea_ - base_, largo = cur_ - ini_ - desde;
    while (!t.empty() && EsFin(t.back())) t.remove_suffix(1);
    if (devolviendo_ || desde < 0 || largo < static_cast<long long>(t.size())) return false;
    const std::string_view leido(reinterpret_cast<const char*>(ini_ + desde), largo);
    const std::string_view resto = leido.substr(t.size());
    if (!leido.starts_with(t) || resto.find_first_not_of(" \t\r\n") != resto.npos) return false;
    cur_ = ini_ + desde;
    pos_linea_ = ini_linea_;
    if (!resto.empty()) --lineas_;
    return true;
}

void TFicheroZKV::Unget(const char* texto) {
    std::string t = texto ? texto : "";
    if (!abierto_ || t.empty()) return;
    const bool tras_linea = PosActual64() == pos_linea_;
    if (tras_linea && Repite_Linea(t)) return;
    if (tras_linea && !EsFin(t.back())) t += '\n';
    for (size_t i = 0; i < t.size(); ++i)
        if (t[i] == '\n' || (t[i] == '\r' && t[i + 1] != '\n')) --lineas_;
    Empuja(std::move(t));
    if (tras_linea) pos_linea_ = PosActual64();
}

// Byte-order marks

void TFicheroZKV::SaltaMarca() {
    if (PosActual64() != 0 || devolviendo_ || (cur_ == fin_ && !Rellena())) return;
    auto empieza = [this](std::string_view marca, int codepage) {
        if (fin_ - cur_ < static_cast<long long>(marca.size()) ||
            std::memcmp(cur_, marca.data(), marca.size()) != 0)
            return false;
        cur_ += marca.size();
        pos_linea_ = PosActual64();
        Codepage = codepage;
        return true;
    };
    marca_ =
        empieza("\xEF\xBB\xBF", utf8) || empieza("\xFF\xFE", utf16) || empieza("\xFE\xFF", utf16_alreves);
}

bool TFicheroZKV::Lee_BOM() {
    SaltaMarca();
    return marca_;
}

bool TFicheroZKV::Guarda_BOM(int codepage) {
    return codepage == utf8 && PosActual64() == 0 && Escribe("\xEF\xBB\xBF", 3);
}

// Lines

// Takes bytes up to the first that ends a line, at most `cabe` of them. -> that byte, which is taken too, -1
// at the end of the file. The bytes stay valid until the next one is read.
int TFicheroZKV::Tramo(std::string_view& t, size_t cabe, bool hasta_comentario) {
    bool partido = false;
    for (;;) {
        const unsigned char* fin = BuscaFin(cur_, fin_, hasta_comentario);
        t = {reinterpret_cast<const char*>(cur_), static_cast<size_t>(fin - cur_)};
        cur_ += t.size();
        const bool acaba = cur_ < fin_;
        if (partido || !acaba) {
            if (!partido) acumulado_.clear();
            partido = true;
            acumulado_.append(t.substr(0, cabe - std::min(cabe, acumulado_.size())));
            t = acumulado_;
        }
        if (acaba) {
            t = t.substr(0, cabe);
            return *cur_++;
        }
        if (!Rellena()) return -1;
    }
}

// A line has ended with this byte: CR LF counts once.
void TFicheroZKV::FinLinea(int fin) {
    if (fin == '\n' || fin == '\r') {
        ++lineas_;
        if ((cur_ < fin_ || Rellena()) && EsOtro(fin, *cur_)) ++cur_;
    }
    pos_linea_ = PosActual64();
}

void TFicheroZKV::Entrega(DString& linea, std::string_view t) {
    linea.Pon(t.data(), static_cast<int>(t.size()));
    if (Codepage != 0 && Codepage != DUString::default_codepage)
        linea.SetCodepage(Codepage, DUString::default_codepage);
}

// The usual line: one that the window holds, with its end.
template <bool con_comentario>
bool TFicheroZKV::LineaEntera(DString& linea, int cabe) {
    const unsigned char* fin = BuscaFin(cur_, fin_, con_comentario);
    if (fin_ - fin < 2 || fin - cur_ > cabe || (*fin != '\n' && *fin != '\r') || PosActual64() == 0)
        return false;
    const std::string_view t =
        Recorta({reinterpret_cast<const char*>(cur_), static_cast<size_t>(fin - cur_)}, true);
    if (con_comentario && (t.empty() || t == "VOID")) return false;
    Entrega(linea, t);
    ini_linea_ = base_ + (reinterpret_cast<const unsigned char*>(t.data()) - ini_);
    cur_ += fin - cur_ + 1 + EsOtro(fin[0], fin[1]);
    pos_linea_ = PosActual64();
    ++lineas_;
    return true;
}

int TFicheroZKV::get_linea(DString& linea, int max) {
    const int cabe = max > 0 ? max - 1 : 19999;
    if (Codepage != utf16 && Codepage != utf16_alreves && LineaEntera<true>(linea, cabe)) return lineas_;
    SaltaMarca();
    if (Codepage == utf16 || Codepage == utf16_alreves) {
        while (LineaUTF16(linea)) {
            const std::string_view toda = linea.c_str();
            const std::string t(Recorta(toda.substr(0, toda.find(';')).substr(0, cabe), true));
            linea = t == "VOID" ? "" : t.c_str();
            if (!t.empty()) return lineas_;
        }
        return lineas_;
    }
    for (;;) {
        while (cur_ < fin_ || Rellena()) {
            if (EsFin(*cur_))
                FinLinea(*cur_++);
            else if (EsBlanco(*cur_))
                ++cur_;
            else
                break;
        }
        std::string_view t;
        const int numero = lineas_ + 1;
        ini_linea_ = PosActual64();
        int fin = Tramo(t, cabe, true);
        t = Recorta(t, false);
        const bool hay = !t.empty();
        Entrega(linea, t == "VOID" ? "" : t);
        if (fin == ';') fin = Tramo(t, 0, false);
        FinLinea(fin);
        if (hay || fin < 0) return numero;
    }
}

bool TFicheroZKV::get_linea_CR(DString& linea) {
    if (Codepage != utf16 && Codepage != utf16_alreves && LineaEntera<false>(linea, INT_MAX)) return true;
    SaltaMarca();
    if (Codepage == utf16 || Codepage == utf16_alreves) {
        if (!LineaUTF16(linea)) return false;
        linea.Saca_EspaciosTabs_AntesDespues();
        return true;
    }
    std::string_view t;
    ini_linea_ = PosActual64();
    int fin = Tramo(t, INT_MAX, false);
    std::string limpia;
    if (fin == 0 || fin == 255) {
        limpia = t;
        while (fin == 0 || fin == 255) {
            fin = Tramo(t, INT_MAX, false);
            limpia += t;
        }
        t = limpia;
    }
    const bool hay = fin >= 0 || !t.empty();
    Entrega(linea, Recorta(t, true));
    FinLinea(fin);
    return hay;
}

bool TFicheroZKV::LineaUTF16(DString& linea) {
    auto lee = [this](char16_t& c) {
        unsigned char u[2];
        if (LeeHasta(u, 2) != 2) return false;
        c = Codepage == utf16 ? u[0] | u[1] << 8 : u[0] << 8 | u[1];
        return true;
    };
    std::u16string t;
    char16_t c = 0;
    bool algo = false;
    while (lee(c) && c != '\n' && c != '\r') {
        algo = true;
        if (c) t += c;
        c = 0;
    }
    if (c == '\n' || c == '\r') {
        algo = true;
        ++lineas_;
        const long long pos = PosActual64();
        char16_t otra;
        if (!lee(otra) || otra != (c == '\n' ? '\r' : '\n')) Posicionate64(pos);
    }
    DString leida;
    leida.Lee_Unicode(t.data(), static_cast<int>(t.size()));
    linea = leida;
    return algo;
}

void TFicheroZKV::Lee_Todo_Str(DString& texto) {
    SaltaMarca();
    texto = "";
    const long long n = FileSize64() - PosActual64() + (devolviendo_ ? fin_ - cur_ : 0);
    if (n <= 0 || n > INT_MAX - 16) return;
    texto.Incre_A(static_cast<int>(n), false);
    texto.SetCodepage(Codepage == utf16_alreves ? utf16 : Codepage);
    while (cur_ < fin_ || Rellena()) {
        if (Codepage == utf16_alreves)
            for (unsigned char* p = cur_; p + 1 < fin_; p += 2) std::swap(p[0], p[1]);
        texto.Anyade(reinterpret_cast<const char*>(cur_), static_cast<int>(fin_ - cur_));
        cur_ = fin_;
    }
}
