#include <algorithm>
#include <charconv>
#include <limits>
#include <string>
#include <string_view>

#include "base/DString.h"
#include "base/TCodePageHelper.h"
#include "base/TLectorFormulas.h"
#include "base/Vectors.h"

namespace {

std::string_view De(const char* t) { return t ? t : ""; }
int Position(size_t i) { return i == std::string_view::npos ? -1 : static_cast<int>(i); }

char AsciiUpper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

std::string InUpperCase(std::string_view t) {
    std::string s(t);
    s.resize(TCodePageHelper::ChangeLetters(s.data(), static_cast<int>(s.size()), 0, TCodePageHelper::Upper));
    return s;
}

int CompareWithoutCase(std::string_view a, std::string_view b) {
    const size_t n = std::min(a.size(), b.size());
    size_t i = 0;
    for (; i < n && static_cast<signed char>(a[i] | b[i]) >= 0; ++i)
        if (const int d = AsciiUpper(a[i]) - AsciiUpper(b[i])) return d;
    a.remove_prefix(i), b.remove_prefix(i);
    return a.empty() || b.empty() ? !a.empty() - !b.empty() : InUpperCase(a).compare(InUpperCase(b));
}

}  // namespace

int CDString::GetCodepage() const { return OwnCodepage() ? OwnCodepage() : DUString::default_codepage; }

int CDString::Cuenta_Caracter(char c) const {
    const std::string_view t = View();
    return static_cast<int>(std::count(t.begin(), t.end(), c));
}

bool CDString::is_numeric() const {
    std::string_view t = View();
    if (!t.empty() && (t[0] == '-' || t[0] == '+')) t.remove_prefix(1);
    const bool digits = std::any_of(t.begin(), t.end(), Disdigit);
    return digits && t.find_first_not_of("0123456789.") == t.npos && t.find('.') == t.rfind('.');
}

DString CDString::GetNextChar(int pos) const {
    const int n = strlen();
    if (pos < 0 || pos >= n) return DString();
    const char* t = c_str() + pos;
    return DString(t, TCodePageHelper::CharacterBytes(t, n - pos, GetCodepage()), OwnCodepage());
}

// ---- Searching

int CDString::strstr(const char* t) const { return Position(View().find(De(t))); }
int CDString::search(const char* t) const { return strstr(t); }
int CDString::search(const BMString& p) const { return p.Busca(c_str(), strlen()); }
int CDString::strchr(char c) const { return Position(View().find(c)); }
int CDString::strchr(int inicio, char c) const { return Position(View().find(c, std::max(inicio, 0))); }
int CDString::strchr_inv(char c) const { return Position(View().rfind(c)); }

int CDString::strchrs(int inicio, const char* conjunto) const {
    return Position(View().find_first_of(De(conjunto), std::max(inicio, 0)));
}

int CDString::strstrpos(const char* patron, int inicio, bool word, bool capitals, bool withoutAccents,
                        int cp) const {
    const std::string_view texto = View(), lookedFor = De(patron);
    const size_t desde = std::max(inicio, 0);
    if (lookedFor.empty() || desde >= texto.size()) return -1;

    // Letters keep their order but not always their length: what was found is counted back in letters.
    std::string changed;
    std::string_view where = texto.substr(desde);
    cp = TCodePageHelper::ReadingPage(where, cp ? cp : GetCodepage());
    if (capitals || withoutAccents) {
        changed = where;
        const auto change = [&](char32_t (*letter)(char32_t)) {
            const int n = static_cast<int>(changed.size());
            changed.resize(TCodePageHelper::ChangeLetters(changed.data(), n, cp, letter));
        };
        if (capitals) change(TCodePageHelper::Upper);
        if (withoutAccents) change(TCodePageHelper::WithoutAccent);
        where = changed;
    }
    for (size_t i = 0; (i = where.find(lookedFor, i)) != where.npos; ++i) {
        if (word && !IsWholeWord(where, i, i + lookedFor.size())) continue;
        if (word && i == 0 && !IsWholeWord(texto, desde, texto.size())) continue;  // its left side
        if (where.size() == texto.size() - desde) return static_cast<int>(desde + i);
        size_t real = desde;
        for (size_t k = 0; k < i;) {
            k += TCodePageHelper::CharacterBytes(&where[k], static_cast<int>(where.size() - k), cp);
            real += TCodePageHelper::CharacterBytes(&texto[real], static_cast<int>(texto.size() - real), cp);
        }
        return static_cast<int>(real);
    }
    return -1;
}

bool CDString::IsWholeWord(std::string_view t, size_t desde, size_t hasta) {
    const auto isOfWord = [](char c) {
        return Disdigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
    };
    return !(desde > 0 && isOfWord(t[desde - 1])) && !(hasta < t.size() && isOfWord(t[hasta]));
}

int CDString::Obten_Siguiente_Palabra(const char* seps) const {
    const std::string_view t = View();
    const size_t i = t.find_first_of(De(seps));
    return i == t.npos ? -1 : Position(t.find_first_not_of(De(seps), i));
}

BMString::BMString(const char* patron) : pattern_(patron) {
    const int n = pattern_.strlen();
    std::fill(std::begin(jump_), std::end(jump_), n);
    for (int i = 0; i < n - 1; ++i) jump_[static_cast<unsigned char>(pattern_.c_str()[i])] = n - 1 - i;
}

int BMString::Busca(const char* t, int n) const {
    const int largo = pattern_.strlen();
    if (largo == 0) return 0;
    for (int fin = largo; fin <= n; fin += jump_[static_cast<unsigned char>(t[fin - 1])])
        if (std::memcmp(t + fin - largo, pattern_.c_str(), largo) == 0) return fin - largo;
    return -1;
}

// ---- Comparing

int CDString::Strcmp(const char* t) const { return std::strcmp(c_str(), t ? t : ""); }
int CDString::Strcmpi(const char* t) const { return Dstrcmpi(c_str(), t); }

int CDString::strncmp(const char* t, int n) const {
    if (!t) t = "";
    if (n >= 0) return std::strncmp(c_str(), t, n);
    return strlen() == 0 ? -1 : std::strncmp(c_str(), t, std::strlen(t));
}

int Dstrcmpi(const char* a, const char* b) { return CompareWithoutCase(De(a), De(b)); }

int Dstrncmpi(const char* a, const char* b, int n) {
    if (n < 0) n = static_cast<int>(std::min(De(a).size(), De(b).size()));
    const auto beginning = [n](const char* t) {
        return std::string_view(t ? t : "", t ? ::strnlen(t, n) : 0);
    };
    return CompareWithoutCase(beginning(a), beginning(b));
}

// ---- Parts

DString CDString::SubString(int desde, int hasta) const {
    hasta = std::min(hasta, strlen());
    if (desde < 0 || desde >= hasta) return DString("", 0, OwnCodepage());
    return DString(c_str() + desde, hasta - desde, OwnCodepage());
}

DString CDString::Mid(int inicio, int n) const {
    return SubString(inicio, n > INT_MAX - std::max(inicio, 0) ? INT_MAX : inicio + n);
}

DString CDString::Mid2(int primero, int ultimo) const {
    return SubString(primero, ultimo == -1 || ultimo == INT_MAX ? INT_MAX : ultimo + 1);
}

DString CDString::GetParam(const char* clave, const char* fin) const {
    const std::string_view t = View(), mark = De(fin);
    size_t i = t.find(De(clave));
    if (i == t.npos) return DString();
    i += De(clave).size();
    const size_t j = mark.empty() ? t.npos : t.find(mark, i);
    return SubString(static_cast<int>(i), j == t.npos ? INT_MAX : static_cast<int>(j));
}

DString CDString::GetUrlParam(const char* clave) const { return GetParam(clave, "&"); }

// ---- Numbers

// Numbers beyond 32 bits lose what stands above, as colours and flags written without sign need it.
int CDString::atoi() const { return static_cast<int>(atoi64()); }

long long CDString::atoi64() const {
    const char* t = c_str();
    if (t[0] == '0' && (t[1] == 'x' || t[1] == 'X'))
        return static_cast<long long>(std::strtoull(t, nullptr, 16));
    return std::strtoll(t, nullptr, 10);
}

int CDString::ahextoi() const { return static_cast<int>(std::strtoull(c_str(), nullptr, 16)); }
double CDString::atof(bool comma) const { return Datof(c_str(), comma); }

double CDString::atof_formula() const {
    double v;
    return !is_numeric() && TLectorFormulas::ReadScalar(c_str(), v) ? v : atof();
}

bool Disdigit(char c) { return c >= '0' && c <= '9'; }

double Datof(const char* t, bool comma) {
    if (!t) return 0;
    while (*t == ' ' || *t == '\t' || *t == '\r' || *t == '\n') ++t;
    const bool isNegative = *t == '-';
    if (*t == '-' || *t == '+') ++t;

    const char* fin = t;
    while (Disdigit(*fin)) ++fin;
    const char* punto = *fin == '.' || (comma && *fin == ',') ? fin : nullptr;
    if (punto)
        while (Disdigit(*++fin)) {
        }
    if (fin - t == (punto ? 1 : 0)) return 0;  // no digit
    bool small = false;
    if (*fin == 'e' || *fin == 'E') {
        const char* exponent = fin + 1;
        small = *exponent == '-';
        if (*exponent == '-' || *exponent == '+') ++exponent;
        if (Disdigit(*exponent))
            for (fin = exponent; Disdigit(*fin);) ++fin;
    }

    double v = 0;
    std::string con_punto;
    if (punto && *punto == ',') {
        con_punto.assign(t, fin)[punto - t] = '.';
        t = con_punto.data(), fin = t + con_punto.size();
    }
    if (std::from_chars(t, fin, v).ec == std::errc::result_out_of_range)
        v = small ? 0 : std::numeric_limits<double>::infinity();
    return isNegative ? -v : v;
}

// ---- Splitting

bool CDString::Separa_en_Dos_Por(DString& left, DString& right, char sep) const {
    const int i = strchr(sep);
    if (i <= 0 || strlen() < 3) return false;
    DString primero = SubString(0, i), second = SubString(i + 1);
    left = std::move(primero);
    right = std::move(second);
    return true;
}

bool CDString::Separa_Por_Asignacion(DString& clave, DString& valor) const {
    return Separa_en_Dos_Por(clave, valor, '=');
}

bool CDString::Separa_En_Palabras(const char* seps, VectorS<DString>& v, int max, bool vacias, int cp) const {
    const DString copia(*this);  // the text may itself stand in the list
    const std::string separadores(De(seps));
    const std::string_view t = copia.View();
    v.Vacia();
    for (size_t ini = 0; ini < t.size();) {
        if (!vacias) ini = t.find_first_not_of(separadores, ini);
        if (ini == t.npos) break;
        size_t fin = t.size();
        if (max <= 0 || v.Numero() < max - 1) {
            bool quotes = false;
            for (fin = ini; fin < t.size(); ++fin) {
                if (t[fin] == '"') quotes = !quotes;
                if (!quotes && separadores.find(t[fin]) != separadores.npos) break;
            }
        }
        v.Anyade(DString(t.data() + ini, static_cast<int>(fin - ini), cp));
        ini = fin + 1;
    }
    return true;
}

bool CDString::Separa_En_Palabras_SinEspacios(const char* seps, VectorS<DString>& v, int max, int cp) const {
    Separa_En_Palabras(seps, v, max, false, cp);
    for (int i = v.Numero() - 1; i >= 0; --i) {
        v[i].Saca_Espacios_AntesDespues();
        if (v[i].strlen() == 0) v.Elimina(i);
    }
    return true;
}

TPalabrasStr::TPalabrasStr(DString& t, const char* seps, int max, bool vacias) { Lee(t, seps, max, vacias); }

TPalabrasStr::TPalabrasStr(const DString& t, const char* seps, int max, bool vacias) : copy_(t) {
    Lee(copy_, seps, max, vacias);
}

int TPalabrasStr::Lee(DString& t, const char* seps, int max, bool vacias) {
    Vacia();
    const std::string_view separadores = De(seps);
    const int n = t.strlen();
    char* p = n > 0 ? &t[0] : nullptr;
    for (int ini = 0; ini < n;) {
        const auto separates = [&](int i) { return separadores.find(p[i]) != separadores.npos; };
        while (!vacias && ini < n && separates(ini)) ++ini;
        if (ini == n) break;
        int fin = n;
        if (max <= 0 || Numero < max - 1)
            for (fin = ini; fin < n && !separates(fin);) ++fin;
        if (fin < n) p[fin] = '\0';
        if (Numero < kNumNear)
            near_[Numero] = p + ini;
        else
            more_.push_back(p + ini);
        ++Numero;
        ini = fin + 1;
    }
    return Numero;
}

const char* TPalabrasStr::operator[](int i) const {
    if (i < 0 || i >= Numero) return "";
    return i < kNumNear ? near_[i] : more_[i - kNumNear];
}

void TPalabrasStr::Vacia() {
    Numero = 0;
    more_.clear();
}
