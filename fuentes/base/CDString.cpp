/*
 * Searches, compares, cuts and splits texts, and reads numbers from them. Positions and lengths
 * count bytes, not letters, and a search that finds nothing gives -1. Splitting works in two ways:
 * Separa_En_Palabras copies the words into a list, while TPalabrasStr writes zeros into the text
 * and keeps pointers to its pieces, so it depends on that text staying in place.
 */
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

// A string_view can't be made from a null pointer, so null is read as an empty text.
std::string_view ViewOf(const char* t) { return t ? t : ""; }
int Position(size_t i) { return i == std::string_view::npos ? -1 : static_cast<int>(i); }

char AsciiUpper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

std::string InUpperCase(std::string_view t) {
    std::string s(t);
    // The letters are changed in place, and the text is then cut to the length that ChangeLetters
    // returns.
    s.resize(TCodePageHelper::ChangeLetters(s.data(), static_cast<int>(s.size()), 0, TCodePageHelper::Upper));
    return s;
}

// Plain ASCII is compared byte by byte. From the first byte above 127 in either text, both
// remainders are put in capitals and compared whole. When one text runs out first, the shorter
// sorts first: "ab" against "ABC" leaves "" and "C", which gives -1.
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

// Takes one sign, digits and at most one dot, with at least one digit: "-12.5" and ".5" pass,
// "1e3", "1,5" and " 5" don't.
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
    // Takes all bytes of the character that begins at pos, so pos must not point into the middle
    // of one.
    return DString(t, TCodePageHelper::CharacterBytes(t, n - pos, GetCodepage()), OwnCodepage());
}

// ---- Searching

int CDString::strstr(const char* t) const { return Position(View().find(ViewOf(t))); }
int CDString::search(const char* t) const { return strstr(t); }
int CDString::search(const BMString& p) const { return p.Busca(c_str(), strlen()); }
int CDString::strchr(char c) const { return Position(View().find(c)); }
int CDString::strchr(int start, char c) const { return Position(View().find(c, std::max(start, 0))); }
int CDString::strchr_inv(char c) const { return Position(View().rfind(c)); }

int CDString::strchrs(int start, const char* set) const {
    return Position(View().find_first_of(ViewOf(set), std::max(start, 0)));
}

// The pattern is used as it stands: with capitals or withoutAccents the caller must pass it
// already changed that way, as only the text is converted here.
int CDString::strstrpos(const char* pattern, int start, bool word, bool capitals, bool withoutAccents,
                        int cp) const {
    const std::string_view text = View(), lookedFor = ViewOf(pattern);
    const size_t from = std::max(start, 0);
    if (lookedFor.empty() || from >= text.size()) return -1;

    // Letters keep their order but not always their length: what was found is counted back in letters.
    std::string changed;
    std::string_view where = text.substr(from);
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
        // A hit at the very start of the cut-off part has no left neighbour there, so the whole
        // text is asked. Looking for the word "bc" from 1 in "abc" is refused because of the "a".
        if (word && i == 0 && !IsWholeWord(text, from, text.size())) continue;  // its left side
        if (where.size() == text.size() - from) return static_cast<int>(from + i);
        // Both texts are walked letter by letter up to the hit. If a letter of two bytes became
        // one byte, k moves by 1 and real by 2, so the result fits the original text.
        size_t real = from;
        for (size_t k = 0; k < i;) {
            k += TCodePageHelper::CharacterBytes(&where[k], static_cast<int>(where.size() - k), cp);
            real += TCodePageHelper::CharacterBytes(&text[real], static_cast<int>(text.size() - real), cp);
        }
        return static_cast<int>(real);
    }
    return -1;
}

// Looks only at the bytes just outside from and end; the edges of the text count as borders.
bool CDString::IsWholeWord(std::string_view t, size_t from, size_t end) {
    const auto isOfWord = [](char c) {
        return Disdigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
    };
    return !(from > 0 && isOfWord(t[from - 1])) && !(end < t.size() && isOfWord(t[end]));
}

// Gives the start of the word after the first run of separators: 4 for "ab  cd" with a space, -1
// if nothing follows.
int CDString::Obten_Siguiente_Palabra(const char* seps) const {
    const std::string_view t = View();
    const size_t i = t.find_first_of(ViewOf(seps));
    return i == t.npos ? -1 : Position(t.find_first_not_of(ViewOf(seps), i));
}

BMString::BMString(const char* pattern) : pattern_(pattern) {
    const int n = pattern_.strlen();
    std::fill(std::begin(jump_), std::end(jump_), n);
    // Each byte gets its distance from the pattern's end. The last byte is left out, as its
    // distance of 0 would stop the search from advancing: in "abca", a gets 3, b 2 and c 1.
    for (int i = 0; i < n - 1; ++i) jump_[static_cast<unsigned char>(pattern_.c_str()[i])] = n - 1 - i;
}

int BMString::Busca(const char* t, int n) const {
    const int length = pattern_.strlen();
    if (length == 0) return 0;
    // The text's byte under the pattern's end decides the jump. For "abca" in "xxabca", the "b" at
    // 3 moves end from 4 to 6, where the match gives 2.
    for (int end = length; end <= n; end += jump_[static_cast<unsigned char>(t[end - 1])])
        if (std::memcmp(t + end - length, pattern_.c_str(), length) == 0) return end - length;
    return -1;
}

// ---- Comparing

int CDString::Strcmp(const char* t) const { return std::strcmp(c_str(), t ? t : ""); }
int CDString::Strcmpi(const char* t) const { return Dstrcmpi(c_str(), t); }

int CDString::strncmp(const char* t, int n) const {
    if (!t) t = "";
    if (n >= 0) return std::strncmp(c_str(), t, n);
    // A negative n compares over the length of t, which tests whether the text begins with it.
    return strlen() == 0 ? -1 : std::strncmp(c_str(), t, std::strlen(t));
}

int Dstrcmpi(const char* a, const char* b) { return CompareWithoutCase(ViewOf(a), ViewOf(b)); }

int Dstrncmpi(const char* a, const char* b, int n) {
    // A negative n takes the shorter length, so "Abc" and "ab" count as equal.
    if (n < 0) n = static_cast<int>(std::min(ViewOf(a).size(), ViewOf(b).size()));
    const auto beginning = [n](const char* t) {
        return std::string_view(t ? t : "", t ? ::strnlen(t, n) : 0);
    };
    return CompareWithoutCase(beginning(a), beginning(b));
}

// ---- Parts

DString CDString::SubString(int from, int end) const {
    end = std::min(end, strlen());
    if (from < 0 || from >= end) return DString("", 0, OwnCodepage());
    return DString(c_str() + from, end - from, OwnCodepage());
}

DString CDString::Mid(int start, int n) const {
    // Guards start + n against overflow; SubString cuts the end to the text's length anyway.
    return SubString(start, n > INT_MAX - std::max(start, 0) ? INT_MAX : start + n);
}

// Here last is included: 1 and 2 in "abcd" give "bc". Both -1 and INT_MAX mean up to the end.
DString CDString::Mid2(int first, int last) const {
    return SubString(first, last == -1 || last == INT_MAX ? INT_MAX : last + 1);
}

// Gives what stands between the first key and the next end mark, or the rest of the text if there
// is no mark. The key includes its equals sign: "b=" in "a=1&b=2" gives "2".
DString CDString::GetParam(const char* key, const char* end) const {
    const std::string_view t = View(), mark = ViewOf(end);
    size_t i = t.find(ViewOf(key));
    if (i == t.npos) return DString();
    i += ViewOf(key).size();
    const size_t j = mark.empty() ? t.npos : t.find(mark, i);
    return SubString(static_cast<int>(i), j == t.npos ? INT_MAX : static_cast<int>(j));
}

DString CDString::GetUrlParam(const char* key) const { return GetParam(key, "&"); }

// ---- Numbers

// Numbers beyond 32 bits lose what stands above, as colours and flags written without sign need it.
int CDString::atoi() const { return static_cast<int>(atoi64()); }

long long CDString::atoi64() const {
    const char* t = c_str();
    // Read without sign, so that "0xFFFFFFFF" keeps its bits and atoi makes it -1. Anything else
    // is decimal, even with a leading zero: "010" is 10.
    if (t[0] == '0' && (t[1] == 'x' || t[1] == 'X'))
        return static_cast<long long>(std::strtoull(t, nullptr, 16));
    return std::strtoll(t, nullptr, 10);
}

int CDString::ahextoi() const { return static_cast<int>(std::strtoull(c_str(), nullptr, 16)); }
double CDString::atof(bool comma) const { return Datof(c_str(), comma); }

double CDString::atof_formula() const {
    double v;
    // Plain numbers skip the formula reader. v has no value of its own until ReadScalar succeeds;
    // if it fails, atof reads what it can.
    return !is_numeric() && TLectorFormulas::ReadScalar(c_str(), v) ? v : atof();
}

bool Disdigit(char c) { return c >= '0' && c <= '9'; }

double Datof(const char* t, bool comma) {
    if (!t) return 0;
    while (*t == ' ' || *t == '\t' || *t == '\r' || *t == '\n') ++t;
    // The sign is taken off first because from_chars accepts no plus, and put back at the end,
    // also on infinity.
    const bool isNegative = *t == '-';
    if (*t == '-' || *t == '+') ++t;

    const char* end = t;
    while (Disdigit(*end)) ++end;
    const char* dot = *end == '.' || (comma && *end == ',') ? end : nullptr;
    if (dot)
        while (Disdigit(*++end)) {
        }
    if (end - t == (dot ? 1 : 0)) return 0;  // no digit
    bool small = false;
    if (*end == 'e' || *end == 'E') {
        const char* exponent = end + 1;
        small = *exponent == '-';
        if (*exponent == '-' || *exponent == '+') ++exponent;
        // The exponent counts only if a digit follows, so "5em" is read as 5.
        if (Disdigit(*exponent))
            for (end = exponent; Disdigit(*end);) ++end;
    }

    double v = 0;
    // Declared out here because t may point into it until from_chars has run. That function knows
    // only the dot, so "1,5" is copied as "1.5".
    std::string withDot;
    if (dot && *dot == ',') {
        withDot.assign(t, end)[dot - t] = '.';
        t = withDot.data(), end = t + withDot.size();
    }
    // Out of range leaves v untouched, so the exponent's sign decides: "1e-999" becomes 0, "1e999"
    // infinity.
    if (std::from_chars(t, end, v).ec == std::errc::result_out_of_range)
        v = small ? 0 : std::numeric_limits<double>::infinity();
    return isNegative ? -v : v;
}

// ---- Splitting

bool CDString::Separa_en_Dos_Por(DString& left, DString& right, char sep) const {
    const int i = strchr(sep);
    // The left part can't be empty but the right one can: "ab=" splits, "=ab" doesn't. On false,
    // left and right stay as they were.
    if (i <= 0 || strlen() < 3) return false;
    // Both parts are cut before either is assigned, since left or right may be this very text.
    DString first = SubString(0, i), second = SubString(i + 1);
    left = std::move(first);
    right = std::move(second);
    return true;
}

bool CDString::Separa_Por_Asignacion(DString& key, DString& value) const {
    return Separa_en_Dos_Por(key, value, '=');
}

bool CDString::Separa_En_Palabras(const char* seps, VectorS<DString>& v, int max, bool withEmpty,
                                  int cp) const {
    const DString copy(*this);  // the text may itself stand in the list
    const std::string separators(ViewOf(seps));
    const std::string_view t = copy.View();
    v.Vacia();
    for (size_t start = 0; start < t.size();) {
        if (!withEmpty) start = t.find_first_not_of(separators, start);
        if (start == t.npos) break;
        size_t end = t.size();
        // The last word allowed by max takes the whole rest: "a,b,c" with max 2 gives "a" and
        // "b,c".
        if (max <= 0 || v.Numero() < max - 1) {
            bool quotes = false;
            for (end = start; end < t.size(); ++end) {
                if (t[end] == '"') quotes = !quotes;
                // Separators between quotes don't cut, and the quotes stay in the word. An
                // unclosed quote runs to the end of the text.
                if (!quotes && separators.find(t[end]) != separators.npos) break;
            }
        }
        v.Anyade(DString(t.data() + start, static_cast<int>(end - start), cp));
        start = end + 1;
    }
    return true;
}

bool CDString::Separa_En_Palabras_SinEspacios(const char* seps, VectorS<DString>& v, int max, int cp) const {
    Separa_En_Palabras(seps, v, max, false, cp);
    // Backwards, so that removing a word doesn't shift those still to be visited. As max was
    // applied before, fewer words may remain.
    for (int i = v.Numero() - 1; i >= 0; --i) {
        v[i].Saca_Espacios_AntesDespues();
        if (v[i].strlen() == 0) v.Elimina(i);
    }
    return true;
}

// Cuts the caller's own text, which must outlive this object unchanged. The const form below cuts
// a copy instead.
TPalabrasStr::TPalabrasStr(DString& t, const char* seps, int max, bool withEmpty) {
    Lee(t, seps, max, withEmpty);
}

TPalabrasStr::TPalabrasStr(const DString& t, const char* seps, int max, bool withEmpty) : copy_(t) {
    Lee(copy_, seps, max, withEmpty);
}

int TPalabrasStr::Lee(DString& t, const char* seps, int max, bool withEmpty) {
    Vacia();
    const std::string_view separators = ViewOf(seps);
    const int n = t.strlen();
    char* p = n > 0 ? &t[0] : nullptr;
    for (int start = 0; start < n;) {
        const auto separates = [&](int i) { return separators.find(p[i]) != separators.npos; };
        while (!withEmpty && start < n && separates(start)) ++start;
        if (start == n) break;
        int end = n;
        if (max <= 0 || Numero < max - 1)
            for (end = start; end < n && !separates(end);) ++end;
        // The separator becomes the word's closing zero; the last word uses the text's own. "a,b"
        // thus holds "a" and "b" without copying.
        if (end < n) p[end] = '\0';
        if (Numero < kNumNear)
            near_[Numero] = p + start;
        else
            more_.push_back(p + start);
        ++Numero;
        start = end + 1;
    }
    return Numero;
}

const char* TPalabrasStr::operator[](int i) const {
    // Missing words read as empty, so callers may ask for an index without checking Numero.
    if (i < 0 || i >= Numero) return "";
    return i < kNumNear ? near_[i] : more_[i - kNumNear];
}

void TPalabrasStr::Vacia() {
    // Old pointers may stay in near_, as Numero keeps them out of reach.
    Numero = 0;
    more_.clear();
}
