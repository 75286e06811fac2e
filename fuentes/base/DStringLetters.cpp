/*
 * Changes a text's letters, its code page and its coding. Letter changes hand the bytes, the code
 * page and a function for one letter to TCodePageHelper, and what it answers becomes the length.
 * Codings that lengthen a text build a new one; decodings write over their own bytes, as the place
 * written never passes the place read.
 */
#include <algorithm>
#include <string>

#include "base/DString.h"
#include "base/TCodePageHelper.h"

// Letters, code pages and codings of texts.

namespace {

using Helper = TCodePageHelper;

// The alphabet of the codes that go to the servers, which must use the same.
constexpr char kCode5Alphabet[] = "0123456789ABCDEFGHIJKLMNOPQRSTUV";

constexpr char kHexDigits[] = "0123456789ABCDEF";

int HexValue(char c) {
    if (Disdigit(c)) return c - '0';
    // Folds the case, so 'A' (0x41) and 'a' (0x61) both give 10. A zero byte becomes a blank and
    // answers -1, which ends Hex2Cod5's loop.
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// The byte that two digits at t mean, -1 when they are none.
int Byte_Hex(const char* t) {
    const int high = HexValue(t[0]), low = high < 0 ? -1 : HexValue(t[1]);
    return low < 0 ? -1 : high * 16 + low;
}

template <class Condition>
std::string Encode(std::string_view t, Condition stays) {
    std::string s;
    s.reserve(t.size() + t.size() / 8);
    for (char c : t) {
        // A char may be negative, so the shifted value is masked to four bits: byte 0xC3 gives
        // "%C3".
        if (stays(c))
            s += c;
        else
            s += {'%', kHexDigits[c >> 4 & 15], kHexDigits[c & 15]};
    }
    return s;
}

}  // namespace

// ---- Letters

void DString::ChangeLetters(char32_t (*letter)(char32_t)) {
    const std::span<char> t = Characters();
    if (!t.empty())
        FixLength(Helper::ChangeLetters(t.data(), static_cast<int>(t.size()), GetCodepage(), letter));
}

int DString::A_Mayusculas(bool) {
    ChangeLetters(Helper::Upper);
    return strlen();
}

int DString::A_Minusculas(bool) {
    ChangeLetters(Helper::Lower);
    return strlen();
}

// Puts one letter for one: 'é' becomes 'e', but 'ß' and 'æ' stay. ExpandeEnyesStrassenEtc writes
// those as two.
void DString::SimplificaAcentosEnyesEtc(bool) { ChangeLetters(Helper::WithoutAccent); }

void DString::UpperAt(int pos, int cp) {
    const int length = Helper::CharacterBytes(text_ + pos, strlen() - pos, cp);
    Helper::ChangeLetters(text_ + pos, length, cp, Helper::Upper, true);
}

void DString::Primera_Letra_Mayusculas() {
    if (!Characters().empty()) UpperAt(0, Helper::ReadingPage(View(), GetCodepage()));
}

// All is lowered first, so that only beginnings end up as capitals: "SANT-JOAN" becomes
// "Sant-Joan".
void DString::ProperCase() {
    A_Minusculas();
    const int cp = Helper::ReadingPage(View(), GetCodepage());
    for (int i = 0, n = strlen(); i < n; ++i)
        if (i == 0 || text_[i - 1] == ' ' || text_[i - 1] == '-') UpperAt(i, cp);
}

void DString::ExpandeEnyesStrassenEtc() {
    const std::u16string u = Helper::A_UTF16(View(), GetCodepage());
    std::u16string expanded;
    for (char16_t c : u) {
        if (const char* pair = Helper::Expanded(c))
            expanded.append(pair, pair + 2);
        else
            expanded += c == u'ª' ? u'a' : c == u'º' ? u'o' : c;
    }
    // Without such letters the text keeps its bytes and isn't converted back.
    if (expanded == u) return;
    const std::string s = Helper::FromUtf16(expanded, GetCodepage());
    Asigna(s.data(), static_cast<int>(s.size()));
}

// ---- Code pages

void DString::SetCodepage(int cp) {
    // This changes only which page the bytes are read in, not the bytes. 0 means no page of its
    // own; numbers that don't fit 16 bits end there too.
    const auto own = static_cast<uint16_t>(cp > 0 && cp != 2 && cp <= UINT16_MAX ? cp : 0);
    if (own == OwnCodepage()) return;
    const int length = strlen();
    Reserve(0);
    Cab().codepage = own;
    FixLength(length);
}

void DString::SetCodepage(int from, int to) {
    SetCodepage(from);
    ChangeCodepage(to);
}

// When Convierte answers false the bytes stay, yet the text still takes the new page.
void DString::ChangeCodepage(int cp) {
    std::string s;
    if (Helper::Convierte(View(), GetCodepage(), cp, s)) Asigna(s.data(), static_cast<int>(s.size()));
    SetCodepage(cp);
}

void DString::Lee_Unicode(const char16_t* t, int n) {
    // Stops at n units or at a zero, whichever comes first. A negative n never equals the length,
    // so only the zero ends it; null gives an empty text.
    int length = 0;
    while (t && length != n && t[length]) ++length;
    const std::string s = Helper::FromUtf16({t, static_cast<size_t>(length)}, GetCodepage());
    Asigna(s.data(), static_cast<int>(s.size()));
}

// ---- Codings

void DString::CodificaComasRet() {
    *this = Encode(View(), [](char c) { return c != ',' && c != '\r' && c != '\n' && c != '%'; }).c_str();
}

// What is no coding stays, but for a "%" at the very end.
void DString::DescodificaComasRet() {
    const std::span<char> t = Characters();
    char* out = t.data();
    for (size_t i = 0; i < t.size(); ++i) {
        // With fewer than two bytes after it a '%' can't begin a code and is left out. This also
        // keeps Byte_Hex within the text.
        if (t[i] == '%' && i + 2 >= t.size()) continue;
        // "%2C" gives 44, a comma. "%00" gives 0 and "%zz" gives -1; both stay as written, so no
        // zero byte gets into the text.
        const int byte = t[i] == '%' ? Byte_Hex(&t[i + 1]) : 0;
        *out++ = byte > 0 ? static_cast<char>(byte) : t[i];
        if (byte > 0) i += 2;
    }
    if (!t.empty()) FixLength(static_cast<int>(out - t.data()));
}

// A '%' stays, so a "%20" already in the text isn't coded a second time.
void DString::URLEncode() {
    *this = Encode(View(), [](char c) { return static_cast<signed char>(c) >= 0 && c != ' '; }).c_str();
}

void DString::Codifica_String_url(bool keepSlash, bool keepUtf8) {
    // 65001 is UTF-8. In any other page, bytes from 0x80 up are coded even with keepUtf8.
    const bool heights = keepUtf8 && GetCodepage() == 65001;
    *this = Encode(View(), [=](char c) {
                if (static_cast<signed char>(c) < 0) return heights;
                return Disdigit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || (c == '/' && keepSlash) ||
                       c == '-' || c == '.' || c == '_' || c == '~';
            }).c_str();
}

DString DString::Hexadecimal(const void* data, int n) {
    DString s;
    s.rellena('0', 2 * std::max(n, 0));
    for (int i = 0; i < n; ++i) {
        const int b = static_cast<const unsigned char*>(data)[i];
        s.text_[2 * i] = kHexDigits[b >> 4];
        s.text_[2 * i + 1] = kHexDigits[b & 15];
    }
    return s;
}

DString DString::PasaHexL(int n) const {
    // The most bytes that may be read, to which a larger n is cut. A negative n takes the text's
    // own length.
    const int has = !text_ ? 0 : Cab().settled == kAllSettled ? Cab().largo : Cab().capacity;
    return Hexadecimal(c_str(), n < 0 ? strlen() : std::min(n, has));
}

void DString::PasaHex(int n) { *this = PasaHexL(n).c_str(); }

bool DString::SacaHex(int& n) {
    const std::string_view t = View();
    // All digits are checked before anything is written, so after false both the text and n are as
    // before.
    if (t.size() % 2 || !std::all_of(t.begin(), t.end(), [](char c) { return HexValue(c) >= 0; }))
        return false;
    n = static_cast<int>(t.size() / 2);
    const std::span<char> bytes = Characters();
    // Byte i comes from digits 2i and 2i + 1, so no digit is overwritten before it is read.
    for (int i = 0; i < n; ++i) bytes[i] = static_cast<char>(Byte_Hex(&bytes[2 * i]));
    if (n == 0) return true;
    FixLength(n);
    // The bytes may hold a zero: "410042" has one at place 1, while n still counts three.
    if (const void* zero = std::memchr(text_, 0, n))
        Writable(static_cast<char*>(const_cast<void*>(zero)) - text_);
    return true;
}

void Hex2Cod5(const char* hex, DString& out) {
    std::string s;
    int rest = 0, bits = 0;
    for (; hex && HexValue(*hex) >= 0; ++hex) {
        rest = rest << 4 | HexValue(*hex);
        bits += 4;
        // Four bits come in and five go out, so at most one letter is due each time. "FF" gives
        // 31, 'V', and leaves three bits, 111; filled up with zeros they are 28, 'S'.
        if (bits < 5) continue;
        bits -= 5;
        s += kCode5Alphabet[rest >> bits & 31];
    }
    if (bits > 0) s += kCode5Alphabet[rest << (5 - bits) & 31];
    // Assigned only at the end, so `hex` may point into `out`.
    out = s.c_str();
}

bool String_to_Cod5Str(const char* t, DString& out, int n) {
    Hex2Cod5(DString::Hexadecimal(t, n >= 0 ? n : t ? static_cast<int>(std::strlen(t)) : 0), out);
    return true;
}
