#ifndef BASE_DSTRING_H  // precompiled: after a change of comments the compiler cache would defeat "#pragma
                        // once"
#define BASE_DSTRING_H
#include <climits>
#include <compare>
#include <concepts>
#include <cstdarg>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

class wxString;
class BMString;
class DString;
class TstringConfig;
template <class T>
class VectorS;

// The program's text: bytes, ended by a zero, with the code page they are written in.
//
// `CDString` is what one can read of a text, and what functions take that only read one. `DString` is the
// text itself. The object is a single pointer; no memory is held by a text that was never filled.
//
// Positions are 0-based and count bytes, -1 means "absent". A null `const char*` reads as "". Arguments may
// point into the text that they change. Numbers are read and written with "." whatever the locale.
// Code pages: 0 is the program's own (`DUString::default_codepage`), 1 the 8-bit page, 1200 UTF-16,
// 65001 UTF-8; see TCodePageHelper.h. Only UTF-16 texts may hold zero bytes.
class CDString {
public:
    static const char* Get_str_null() { return empty_; }  // the shared empty text, never written to

    const char* c_str() const { return text_ ? text_ : empty_; }
    operator const char*() const { return c_str(); }
    std::string_view View() const { return {c_str(), static_cast<size_t>(strlen())}; }
    explicit operator bool() const = delete;  // `if (text)` would ask for the pointer; use strlen()
    int strlen() const;
    int GetCodepage() const;  // the program's page when the text has none
    int OwnCodepage() const { return text_ ? Cab().codepage : 0; }                                // 0 then
    char operator[](std::integral auto i) const { return Character(static_cast<long long>(i)); }  // 0 outside
    int Cuenta_Caracter(char c) const;
    bool is_numeric() const;             // a whole number or decimal, with an optional sign
    DString GetNextChar(int pos) const;  // the character at pos, all its bytes

    // Searching: the position of the first match.
    int strstr(const char* t) const;
    int search(const char* t) const;
    int search(const BMString& p) const;
    int strchr(char c) const;
    int strchr(int start, char c) const;
    int strchr_inv(char c) const;                   // the last one
    int strchrs(int start, const char* set) const;  // any character of a set
    // The text, not the pattern, is turned to capitals and stripped of accents before comparing: give the
    // pattern in capitals. `cp` 0 is the text's own page.
    int strstrpos(const char* pattern, int start = 0, bool word = false, bool capitals = false,
                  bool withoutAccents = false, int cp = 0) const;
    int Obten_Siguiente_Palabra(const char* seps) const;  // what follows the first run of separators

    // Comparing: by unsigned bytes; "" is below anything else.
    int Strcmp(const char* t) const;
    int Strcmpi(const char* t) const;              // whatever the case, as Dstrcmpi
    int strncmp(const char* t, int n = -1) const;  // the first n bytes; n < 0: 0 when the text begins with t
    bool operator==(const char* t) const { return Strcmp(t) == 0; }
    bool operator==(const CDString& t) const { return View() == t.View(); }
    std::strong_ordering operator<=>(const char* t) const { return Strcmp(t) <=> 0; }
    std::strong_ordering operator<=>(const CDString& t) const { return Strcmp(t.c_str()) <=> 0; }

    // Parts of the text.
    DString SubString(int from, int end = INT_MAX) const;      // `end` is excluded
    DString Mid(int start, int n) const;                       // at most n characters
    DString Mid2(int first, int last) const;                   // both included; last -1: to the end
    DString GetParam(const char* key, const char* end) const;  // what stands between; "" without the key
    DString GetUrlParam(const char* key) const;                // up to the next "&"

    // Numbers: what the text begins with, 0 when that is none.
    int atoi() const;  // "0x.." is read as hexadecimal
    long long atoi64() const;
    int ahextoi() const;                    // with or without "0x"; 8 digits may give a negative number
    double atof(bool comma = false) const;  // as Datof
    double atof_formula() const;            // a number or a formula such as "2*(3+1)"

    // Splitting. The first two need a text of 3 characters or more whose separator isn't the first one;
    // else they answer false and leave both texts as they were.
    bool Separa_en_Dos_Por(DString& left, DString& right, char sep) const;
    bool Separa_Por_Asignacion(DString& key, DString& value) const;  // at "="
    // At any of the separators, but not between double quotes, which stay in the words. `withEmpty` keeps
    // empty words, though never one after a final separator. Once `v` holds `max` words, the last one takes
    // the rest, its separator included; below 1: no limit. `cp` is the code page given to the words.
    bool Separa_En_Palabras(const char* seps, VectorS<DString>& v, int max = -1, bool withEmpty = false,
                            int cp = 0) const;
    bool Separa_En_Palabras_SinEspacios(const char* seps, VectorS<DString>& v, int max = -1,
                                        int cp = 0) const;  // no empty words, each one trimmed

protected:
    // Stands in memory before the characters.
    struct Header {
        int capacity;       // characters that fit, without the final zero
        int largo;          // length, or how far writable characters were handed out
        int settled;        // where one must begin to count the length; kAllSettled while it is known
        uint16_t codepage;  // 0: the program's
        int8_t decimals;    // negative: 6
        bool clean;         // all behind `largo` is zero
    };
    static constexpr int kAllSettled = INT_MAX;

    CDString() = default;
    CDString(const CDString&) = delete;
    CDString& operator=(const CDString&) = delete;
    ~CDString() = default;

    // Whether no letter, digit or "_" touches the stretch.
    static bool IsWholeWord(std::string_view t, size_t from, size_t end);
    Header& Cab() const { return reinterpret_cast<Header*>(text_)[-1]; }
    char Character(long long i) const;

    alignas(8) static constexpr char empty_[8] = {};
    char* text_ = nullptr;
};

class DString : public CDString {
public:
    DString() = default;
    DString(const char* t, int n = -1, int cp = 0);  // at most n bytes; n < 0: up to the zero
    DString(const CDString&);
    DString(const DString& t) : DString(static_cast<const CDString&>(t)) {}
    DString(DString&& t) noexcept { text_ = t.text_, t.text_ = nullptr; }
    DString(const wxString&);  // UTF-8, in the program's page
    ~DString() { Free(text_); }
    operator wxString() const;

    // The decimals set for numbers stay. Another text brings its code page.
    DString& operator=(const char*);
    DString& operator=(const CDString&);
    DString& operator=(const DString& t) { return *this = static_cast<const CDString&>(t); }
    DString& operator=(DString&&) noexcept;
    DString& operator=(const wxString&);
    DString& operator=(const TstringConfig&);                         // in files/
    DString& operator=(std::same_as<int> auto n) { return itoa(n); }  // exactly int: 'c' is no number

    DString& operator<<(const char* t) { return t ? AppendText(t, std::strlen(t)) : *this; }
    DString& operator<<(const CDString&);
    DString& operator<<(const wxString&);
    DString& operator<<(char);
    DString& operator<<(std::same_as<bool> auto b) { return *this << (b ? '1' : '0'); }  // no pointers
    DString& operator<<(short n) { return *this << static_cast<int>(n); }
    DString& operator<<(int);
    DString& operator<<(unsigned);
    DString& operator<<(long n) { return *this << static_cast<long long>(n); }
    DString& operator<<(unsigned long n) { return *this << static_cast<unsigned long long>(n); }
    DString& operator<<(long long);
    DString& operator<<(unsigned long long);
    DString& operator<<(float n) { return *this << static_cast<double>(n); }
    DString& operator<<(double);               // fixed notation, 1 decimal unless told otherwise
    void SetPrecision_Floats(int decimals);    // for this text; negative: 6
    DString& Anyade(const char* t, size_t n);  // appends n bytes
    DString& Set(const char* t, int n);        // becomes n bytes, in the program's page

    // Writable characters. Writing at or behind the end lengthens the text, writing 0 cuts it. What is handed
    // out stays valid until the text is changed in another way. Reading `t[i]` of a text that isn't const
    // counts as writing, after which strlen() has to count: keep it out of the conditions of long loops.
    using CDString::operator[];
    char& operator[](std::integral auto i) { return Writable(static_cast<long long>(i)); }
    char& Ultimo_Caracter();                // of an empty text: its final zero
    void Incre_A(int n, bool keep = true);  // makes room for n characters; false: empties the text
    int memsize() const;                    // bytes allocated for characters

    // Replace the text.
    DString& Dsprintf(const char* f, ...) __attribute__((format(printf, 2, 3)));
    DString& Dsnprintf(const char* f, ...) __attribute__((format(printf, 2, 3)));  // the same
    DString& itoa(int n);
    void Print_Float_NoZeros(double);             // no zeros at the end, no bare point
    void Print_Float_Cifras(double, int digits);  // significant figures
    void rellena(char c, int n);                  // n times c
    void RandomText(int n);                       // out of 0-9 and K-P

    void Inserta(const char* t, int pos);
    void Elimina(int pos, int n = 1);
    void SkipFirsts(int n);
    void Reverse();                 // by characters, not bytes
    bool Elimina_Caracter(char c);  // the FIRST one only; false when absent
    void Elimina_Caracter_Todos(char c);
    void Elimina_Caracteres_Todos(const char* set);
    void Elimina_Caracteres_128();      // bytes above 127
    void Elimina_Frase(const char* t);  // every one
    void Elimina_Umpersand();           // the "&" that marks a menu's key
    // Replace every occurrence, left to right, and answer how many. `word`: whole words only.
    int Sustituye(char a, char b, int start = 0);
    int Sustituye(const char* a, const char* b, bool word = false, bool ignoreCase = false);
    void AddCommaSical(const char* sep = ",");  // appends it unless the text is empty

    // Trimming at both ends.
    void Saca_Espacios_AntesDespues();      // blanks
    void Saca_EspaciosTabs_AntesDespues();  // blanks and tabs
    void Saca_Returns_AntesDespues();       // line ends
    bool Saca_Comillas(int quote = 0);      // blanks, then the quotes around (0: double); false unless both
    bool Saca_Parententesis();  // cuts at the last ")", then drops a leading "("; false unless both

    // Letters, by the text's code page. The first two answer the length.
    int A_Mayusculas(bool = true);
    int A_Minusculas(bool = true);
    void Primera_Letra_Mayusculas();
    void ProperCase();                            // capitals at the start and after " " and "-", rest small
    void SimplificaAcentosEnyesEtc(bool = true);  // "é" -> "e", "ñ" -> "n"
    void ExpandeEnyesStrassenEtc();               // "ß" -> "ss", "æ" -> "ae", "ª" -> "a"

    void SetCodepage(int cp);            // says what the bytes are
    void SetCodepage(int from, int to);  // they are `from`: turn them into `to`
    void ChangeCodepage(int cp);         // turns them into cp
    void Lee_Unicode(const char16_t* t, int n = -1);

    // Codings.
    void CodificaComasRet();  // "," "%" and line ends as "%XX", for fields of a line
    void DescodificaComasRet();
    void URLEncode();  // blanks and bytes above 127 as "%XX"
    void Codifica_String_url(bool keepSlash = true, bool keepUtf8 = true);  // all but A-Za-z0-9-._~
    void PasaHex(int n = -1);  // the first n bytes as capital hexadecimal digits; -1: all
    DString PasaHexL(int n = -1) const;
    static DString Hexadecimal(const void* data, int n);  // the same for n bytes of any kind
    bool SacaHex(int& n);  // back to n bytes, zeros among them; false: no such text, unchanged

private:
    static void Free(char* text);
    void GrowRoom(long long n);  // makes the block hold n characters at least
    char* Reserve(int n);        // the same, and the length is known then
    void FixLength(int n);       // ends the text there
    void Asigna(const char* t, int n);
    char& Writable(long long i);
    char& Abre(long long i);  // the same, where more than a pointer is to be done
    DString& AppendText(const char* t, size_t n);
    bool Glue(const char* t, size_t n);
    DString& AppendSlowly(const char* t, size_t n);
    char* Gap(size_t n) const;
    void GrowTo(char* end);
    std::span<char> Characters();
    DString& Format(const char* f, va_list args);
    template <class... FormatArgs>
    DString& AppendNumber(int place, FormatArgs... format);
    template <class Condition>
    void RemoveIf(Condition removes);
    void Trim(std::string_view set);
    void ChangeLetters(char32_t (*letter)(char32_t));
    void UpperAt(int pos, int cp);
};

// A prepared pattern, for searching many texts for the same one.
class BMString {
public:
    explicit BMString(const char* pattern);
    int Busca(const char* t, int n) const;  // position in the n bytes at t, -1

private:
    DString pattern_;
    int jump_[256];
};

// The words of a text, cut in place: the separators in the text become zeros, and it must outlive the words.
// A const text is copied instead. Without `withEmpty` runs of separators count once. With `max` > 0 the last
// word keeps the rest of the text.
class TPalabrasStr {
public:
    int Numero = 0;

    TPalabrasStr() = default;
    TPalabrasStr(DString& t, const char* seps, int max = -1, bool withEmpty = false);
    TPalabrasStr(const DString& t, const char* seps, int max = -1, bool withEmpty = false);
    TPalabrasStr(const TPalabrasStr&) = delete;
    TPalabrasStr& operator=(const TPalabrasStr&) = delete;
    int Lee(DString& t, const char* seps, int max = -1, bool withEmpty = false);  // -> Numero
    const char* operator[](int i) const;                                          // "" outside
    void Vacia();

private:
    static constexpr int kNumNear = 50;
    const char* near_[kNumNear];
    std::vector<const char*> more_;  // the words behind those
    DString copy_;
};

// The number that a text begins with. Blanks are skipped. With `comma` the first of "." and "," is the
// decimal point, else only ".". Exponents are read.
double Datof(const char* t, bool comma = false);
bool Disdigit(char c);
int Dstrcmpi(const char* a, const char* b);          // order of the two texts in capitals
int Dstrncmpi(const char* a, const char* b, int n);  // of their first n bytes; n < 0: of the shorter one's

// Short codes of letters and digits, 5 bits each, as the servers know them.
bool String_to_Cod5Str(const char* t, DString& out, int n = -1);
void Hex2Cod5(const char* hex, DString& out);

// The parts that run most often.

inline int CDString::strlen() const {
    if (!text_) return 0;
    const Header& c = Cab();
    if (c.settled == kAllSettled) return c.largo;
    return c.settled + static_cast<int>(std::strlen(text_ + c.settled));
}

inline char CDString::Character(long long i) const {
    if (!text_ || i < 0) return '\0';
    const Header& c = Cab();
    return i < (c.settled == kAllSettled ? c.largo : c.capacity) ? text_[i] : '\0';
}

inline char& DString::Writable(long long i) {
    if (text_ && i >= 0) {
        Header& c = Cab();
        if (c.settled != kAllSettled && i < c.capacity) {
            if (i < c.settled) c.settled = static_cast<int>(i);
            if (i >= c.largo) c.largo = static_cast<int>(i) + 1;
            return text_[i];
        }
    }
    return Abre(i);
}

#endif
