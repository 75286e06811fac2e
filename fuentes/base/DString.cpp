#include "base/DString.h"

#include <locale.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <stdexcept>
#include <string>
#include <string_view>
#include <system_error>

#include "base/TCodePageHelper.h"

namespace {

constexpr int utf16 = 1200;
constexpr int ceros_final = 4;  // a UTF-16 text ends with two, even when it was cut within a character

const char* No_Null(const char* t) { return t ? t : ""; }

// The memory for n characters, filling what the allocator gives out anyway.
size_t Tamanyo(long long n, size_t cabecera) {
    if (n > INT_MAX - 64) throw std::length_error("a text is longer than 2 GB");
    return (cabecera + n + ceros_final + 7) / 16 * 16 + 8;
}

}  // namespace

// ---- Memory

void DString::Libera(char* texto) {
    if (texto) std::free(texto - sizeof(Cabecera));
}

// Makes the block hold n characters at least; all else stays.
void DString::Crece(long long n) {
    const Cabecera vieja = texto_ ? Cab() : Cabecera{0, 0, todo_firme, 0, 1, false};
    const size_t bytes =
        Tamanyo(std::max(n, std::min(vieja.capacidad * 2LL, INT_MAX - 64LL)), sizeof(Cabecera));
    void* bloque = std::realloc(texto_ ? texto_ - sizeof(Cabecera) : nullptr, bytes);
    if (!bloque) throw std::bad_alloc();
    const bool nuevo = !texto_;
    texto_ = static_cast<char*>(bloque) + sizeof(Cabecera);
    Cab() = vieja;
    Cab().capacidad = static_cast<int>(bytes - sizeof(Cabecera) - ceros_final);
    if (nuevo) {
        std::memset(texto_, 0, ceros_final);
    } else if (vieja.limpio) {
        std::memset(texto_ + vieja.capacidad, 0, Cab().capacidad - vieja.capacidad + ceros_final);
    }
}

void DString::Fija_Largo(int n) {
    Cabecera& c = Cab();
    // Who was handed one character may have written a whole text from there on.
    if (c.firme != todo_firme) c.largo += static_cast<int>(std::strlen(texto_ + c.largo));
    if (c.limpio && n < c.largo) std::memset(texto_ + n, 0, c.largo - n);
    c.largo = n;
    c.firme = todo_firme;
    std::memset(texto_ + n, 0, ceros_final);
}

char* DString::Reserva(int n) {
    if (texto_ && Cab().firme != todo_firme) Fija_Largo(strlen());
    if (!texto_ || n > Cab().capacidad) Crece(n);
    return texto_;
}

void DString::Asigna(const char* t, int n) {
    if (!texto_ && n == 0) return;
    if (!texto_ || n > Cab().capacidad) Crece(n);  // then t is no part of this text, which is shorter
    std::memmove(texto_, t, n);
    Fija_Largo(n);
}

char& DString::Abre(long long i) {
    static thread_local char fuera;
    if (i < 0) return fuera = '\0';
    if (!texto_ || i >= Cab().capacidad) Crece(i + 1);
    Cabecera& c = Cab();
    if (!c.limpio) {
        std::memset(texto_ + c.largo, 0, c.capacidad + ceros_final - c.largo);
        c.limpio = true;
    }
    const int pos = static_cast<int>(i);
    if (c.codepage == utf16) {
        c.largo = std::max(c.largo, pos + 1);
    } else {
        c.firme = std::min({c.firme, c.largo, pos});
        c.largo = std::max(c.largo, pos + 1);
    }
    return texto_[pos];
}

char& DString::Ultimo_Caracter() { return Escribible(std::max(strlen() - 1, 0)); }

void DString::Incre_A(int n, bool conserva) {
    if (texto_ && !conserva) Fija_Largo(0);
    if (n > 0) Reserva(n);
}

int DString::memsize() const { return texto_ ? Cab().capacidad + ceros_final : 0; }

// ---- Construction and assignment

DString::DString(const char* t, int n, int cp) {
    Asigna(t, TCodePageHelper::Largo(t, n, cp));
    SetCodepage(cp);
}

DString::DString(const CDString& t) { *this = t; }

DString& DString::operator=(const char* t) {
    if (texto_ && Cab().codepage == utf16) Cab().codepage = 0;
    Asigna(No_Null(t), static_cast<int>(std::strlen(No_Null(t))));
    return *this;
}

DString& DString::operator=(const CDString& t) {
    if (&t == this) return *this;
    Asigna(t.c_str(), t.strlen());
    SetCodepage(t.Codepage_Propia());
    return *this;
}

DString& DString::operator=(DString&& t) noexcept {
    if (&t == this) return *this;
    const int8_t decimales = texto_ ? Cab().decimales : 1;
    if (t.texto_ || decimales == 1) {
        Libera(texto_);
        texto_ = t.texto_;
        t.texto_ = nullptr;
        if (texto_) Cab().decimales = decimales;
    } else {
        Fija_Largo(0);
        Cab().codepage = 0;
    }
    return *this;
}

// ---- Appending

namespace {

[[noreturn]] void Demasiado_Largo() { throw std::length_error("a text is longer than 2 GB"); }

}  // namespace

// Where n more characters can be written at once, behind the last one; null when there is no such room.
// Crece_Hasta then ends the text.
inline char* DString::Hueco(size_t n) const {
    if (!texto_) return nullptr;
    const Cabecera& c = Cab();
    const bool cabe = c.firme == todo_firme && static_cast<size_t>(c.capacidad - c.largo) >= n;
    return cabe && c.codepage != utf16 ? texto_ + c.largo : nullptr;
}

inline void DString::Crece_Hasta(char* fin) {
    std::memset(fin, 0, ceros_final);
    Cab().largo = static_cast<int>(fin - texto_);
}

// false: no room, nothing done
inline bool DString::Pega(const char* t, size_t n) {
    char* fin = Hueco(n);
    if (!fin) [[unlikely]]
        return false;
    std::memcpy(fin, t, n);
    Crece_Hasta(fin + n);
    return true;
}

DString& DString::Anyade(const char* t, size_t n) {
    return n == 0 || Pega(t, n) ? *this : Anyade_Lento(t, n);
}

DString& DString::Anyade_Lento(const char* t, size_t n) {
    if (n == 0) return *this;
    if (texto_ && t >= texto_ && t <= texto_ + Cab().capacidad) {
        const std::string copia(t, n);
        return Anyade_Lento(copia.data(), n);
    }
    const int largo = strlen();
    if (n > static_cast<size_t>(INT_MAX - largo)) Demasiado_Largo();
    const int nuevo = largo + static_cast<int>(n);
    std::memcpy(Reserva(nuevo) + largo, t, n);
    Fija_Largo(nuevo);
    return *this;
}

DString& DString::Anyade_Texto(const char* t, size_t n) {
    if (Pega(t, n)) return *this;
    return Codepage_Propia() == utf16 ? *this << DString(t, static_cast<int>(n)) : Anyade_Lento(t, n);
}

DString& DString::Pon(const char* t, int n) {
    if (!texto_ || Cab().limpio || n > Cab().capacidad) {
        Asigna(t, n);
        if (texto_) Cab().codepage = 0;
        return *this;
    }
    std::memmove(texto_, t, n);  // once a line, for files of any size
    Crece_Hasta(texto_ + n);
    Cab().codepage = 0;
    return *this;
}

DString& DString::operator<<(const CDString& t) {
    const int propia = Codepage_Propia(), suya = t.Codepage_Propia();
    if (propia == suya || (propia != utf16 && suya != utf16)) return Anyade(t.c_str(), t.strlen());
    DString convertido(t);
    convertido.ChangeCodepage(propia);
    return Anyade(convertido.c_str(), convertido.strlen());
}

DString& DString::operator<<(char c) {
    char* fin = Hueco(1);
    if (!fin || !c) [[unlikely]]
        return Anyade_Texto(&c, c ? 1 : 0);
    *fin = c;
    Crece_Hasta(fin + 1);
    return *this;
}

// Writes a number of at most `sitio` characters at the end.
template <class... Formato>
DString& DString::Anyade_Numero(int sitio, Formato... formato) {
    char* fin = Hueco(sitio);
    if (!fin) [[unlikely]] {
        if (Codepage_Propia() == utf16) return *this << DString().Anyade_Numero(sitio, formato...);
        const int largo = strlen();
        if (sitio > INT_MAX - largo) Demasiado_Largo();
        fin = Reserva(largo + sitio) + largo;
    }
    Crece_Hasta(std::to_chars(fin, fin + sitio, formato...).ptr);
    return *this;
}

DString& DString::operator<<(int n) { return Anyade_Numero(11, n); }
DString& DString::operator<<(unsigned n) { return Anyade_Numero(10, n); }
DString& DString::operator<<(long long n) { return Anyade_Numero(20, n); }
DString& DString::operator<<(unsigned long long n) { return Anyade_Numero(20, n); }

DString& DString::operator<<(double n) {
    const int propios = texto_ ? Cab().decimales : 1;
    const int decimales = propios < 0 ? 6 : propios;
    const int enteras = std::fabs(n) < 1e15 ? 16 : 310;
    return Anyade_Numero(enteras + decimales + 2, n, std::chars_format::fixed, decimales);
}

void DString::SetPrecision_Floats(int decimales) {
    if (!texto_) Crece(0);
    Cab().decimales = static_cast<int8_t>(std::clamp(decimales, -1, 100));
}

// ---- Whole texts

// Formats into the text. Its own characters may be among the arguments. The decimal point is "." whatever
// locale the toolkit has set.
DString& DString::Formatea(const char* f, va_list args) {
    static const locale_t neutro = newlocale(LC_ALL_MASK, "C", nullptr);
    char buf[512];
    va_list otra_vez;
    va_copy(otra_vez, args);
    const locale_t antes = uselocale(neutro);
    const int n = std::vsnprintf(buf, sizeof buf, f, args);
    std::string largo;
    if (n >= static_cast<int>(sizeof buf)) {
        largo.resize(n);
        std::vsnprintf(largo.data(), n + 1, f, otra_vez);
    }
    uselocale(antes);
    va_end(otra_vez);
    if (texto_ && Cab().codepage == utf16) Cab().codepage = 0;
    Asigna(largo.empty() ? buf : largo.data(), std::max(n, 0));
    return *this;
}

DString& DString::Dsprintf(const char* f, ...) {
    va_list args;
    va_start(args, f);
    Formatea(f, args);
    va_end(args);
    return *this;
}

DString& DString::Dsnprintf(const char* f, ...) {
    va_list args;
    va_start(args, f);
    Formatea(f, args);
    va_end(args);
    return *this;
}

DString& DString::itoa(int n) {
    char buf[12];
    *std::to_chars(buf, buf + 11, n).ptr = '\0';
    return *this = buf;
}

void DString::Print_Float_NoZeros(double n) { Print_Float_Cifras(n, 15); }

void DString::Print_Float_Cifras(double n, int cifras) {
    const int enteras =
        n == 0 || !std::isfinite(n) ? 1 : static_cast<int>(std::floor(std::log10(std::fabs(n)))) + 1;
    const int decimales = std::clamp(cifras - enteras, 0, 350);
    char buf[720];
    char* fin = std::to_chars(buf, buf + sizeof buf, n, std::chars_format::fixed, decimales).ptr;
    if (decimales > 0 && std::isfinite(n)) {
        while (fin[-1] == '0') --fin;
        if (fin[-1] == '.') --fin;
    }
    const char* ini = fin - buf == 2 && buf[0] == '-' && buf[1] == '0' ? buf + 1 : buf;
    Asigna(ini, static_cast<int>(fin - ini));
}

void DString::rellena(char c, int n) {
    n = c ? std::max(n, 0) : 0;
    if (!texto_ && n == 0) return;
    std::memset(Reserva(n), c, n);
    Fija_Largo(n);
}

void DString::RandomText(int n) {
    rellena('0', n);
    unsigned char azar[256];
    for (int i = 0; i < n;) {
        const int trozo = std::min<int>(n - i, sizeof azar);
        if (getentropy(azar, trozo) != 0)
            throw std::system_error(errno, std::generic_category(), "getentropy");
        for (int j = 0; j < trozo; ++j, ++i) texto_[i] = "0123456789KLMNOP"[azar[j] & 15];
    }
}

// ---- Editing

// The characters, to be changed in place by who then calls Fija_Largo, and their number.
std::span<char> DString::Caracteres() {
    return texto_ ? std::span<char>(Reserva(0), Cab().largo) : std::span<char>();
}

template <class Condicion>
void DString::Quita_Si(Condicion quita) {
    const std::span<char> t = Caracteres();
    const auto fin = std::remove_if(t.begin(), t.end(), quita);
    if (fin != t.end()) Fija_Largo(static_cast<int>(fin - t.begin()));
}

void DString::Inserta(const char* t, int pos) {
    const std::string nuevo(No_Null(t));
    const int largo = strlen(), n = static_cast<int>(nuevo.size());
    if (n == 0) return;
    pos = std::clamp(pos, 0, largo);
    Anyade(nuevo.data(), n);
    std::memmove(texto_ + pos + n, texto_ + pos, largo - pos);
    std::memcpy(texto_ + pos, nuevo.data(), n);
}

void DString::Elimina(int pos, int n) {
    const std::span<char> t = Caracteres();
    const long long largo = t.size(), desde = std::clamp<long long>(pos, 0, largo);
    const long long hasta = std::clamp<long long>(static_cast<long long>(pos) + n, desde, largo);
    if (desde == hasta) return;
    std::memmove(texto_ + desde, texto_ + hasta, largo - hasta);
    Fija_Largo(static_cast<int>(largo - (hasta - desde)));
}

void DString::SkipFirsts(int n) { Elimina(0, n); }

void DString::Reverse() {
    const std::string antes(Vista());
    const int n = static_cast<int>(antes.size()), cp = TCodePageHelper::Pagina_Lectura(antes, GetCodepage());
    char* fin = Caracteres().data() + n;
    for (int i = 0, largo; i < n; i += largo) {
        largo = TCodePageHelper::Bytes_Caracter(antes.data() + i, n - i, cp);
        std::memcpy(fin -= largo, antes.data() + i, largo);
    }
}

bool DString::Elimina_Caracter(char c) {
    const int i = strchr(c);
    if (i >= 0) Elimina(i);
    return i >= 0;
}

void DString::Elimina_Caracter_Todos(char c) {
    Quita_Si([c](char x) { return x == c; });
}

void DString::Elimina_Caracteres_Todos(const char* conjunto) {
    const std::string cuales(No_Null(conjunto));
    Quita_Si([&](char x) { return cuales.find(x) != cuales.npos; });
}

void DString::Elimina_Caracteres_128() {
    Quita_Si([](char x) { return static_cast<signed char>(x) < 0; });
}

void DString::Elimina_Frase(const char* t) { Sustituye(t, ""); }
void DString::Elimina_Umpersand() { Elimina_Caracter_Todos('&'); }

int DString::Sustituye(char a, char b, int inicio) {
    if (a == b || a == '\0') return 0;
    int cuantos = 0;
    const std::span<char> t = Caracteres();
    for (size_t i = std::max(inicio, 0); i < t.size(); ++i)
        if (t[i] == a) t[i] = b, ++cuantos;
    if (b == '\0' && cuantos > 0) Fija_Largo(static_cast<int>(std::strlen(texto_)));
    return cuantos;
}

int DString::Sustituye(const char* a, const char* b, bool palabra, bool ignora_caso) {
    std::string buscado(No_Null(a));
    const std::string nuevo(No_Null(b));
    const std::string_view texto = Vista();
    if (buscado.empty() || buscado == nuevo || texto.empty()) return 0;
    std::string en_mayusculas;
    std::string_view donde = texto;
    if (ignora_caso) {
        const int cp = TCodePageHelper::Pagina_Lectura(texto, GetCodepage());
        en_mayusculas = texto;
        for (std::string* t : {&en_mayusculas, &buscado})
            TCodePageHelper::Cambia_Letras(t->data(), static_cast<int>(t->size()), cp,
                                           TCodePageHelper::Mayuscula, true);
        donde = en_mayusculas;
    }
    std::string sale;
    int cuantos = 0;
    size_t copiado = 0;
    for (size_t i = 0; (i = donde.find(buscado, i)) != donde.npos;) {
        const size_t fin = i + buscado.size();
        if (palabra && !Es_Palabra_Entera(texto, i, fin)) {
            ++i;
            continue;
        }
        sale.append(texto, copiado, i - copiado).append(nuevo);
        copiado = i = fin;
        ++cuantos;
    }
    if (cuantos == 0) return 0;
    sale.append(texto, copiado);
    Asigna(sale.data(), static_cast<int>(sale.size()));
    return cuantos;
}

void DString::AddCommaSical(const char* sep) {
    if (strlen() > 0) *this << sep;
}

// ---- Trimming

void DString::Recorta(std::string_view conjunto) {
    const std::string_view t = Vista();
    const size_t ini = t.find_first_not_of(conjunto);
    if (ini == t.npos) return Asigna("", 0);
    const size_t fin = t.find_last_not_of(conjunto) + 1;
    if (ini > 0 || fin < t.size()) Asigna(t.data() + ini, static_cast<int>(fin - ini));
}

void DString::Saca_Espacios_AntesDespues() { Recorta(" "); }
void DString::Saca_EspaciosTabs_AntesDespues() { Recorta(" \t"); }
void DString::Saca_Returns_AntesDespues() { Recorta("\r\n"); }

bool DString::Saca_Comillas(int comilla) {
    const char c = comilla ? static_cast<char>(comilla) : '"';
    Saca_Espacios_AntesDespues();
    const int n = strlen();
    if (n < 2 || Caracter(n - 1) != c) return false;
    const bool ambas = Caracter(0) == c;
    Asigna(texto_ + ambas, n - 1 - ambas);
    return ambas;
}

bool DString::Saca_Parententesis() {
    const int fin = strchr_inv(')');
    if (fin <= 0) return false;
    const bool abre = Caracter(0) == '(';
    Asigna(texto_ + abre, fin - abre);
    return abre;
}
