/*
 * Converts texts between code pages with UTF-16 in the middle: A_UTF16 reads bytes, FromUtf16
 * writes them, and Convierte joins the two. A page number first goes through Normalise, and
 * ReadingPage settles those that depend on the bytes. UTF-8 and UTF-16 are handled by hand,
 * one-byte pages by tables that all threads share behind a mutex, and the rest by iconv converters
 * that each thread keeps for itself, as a descriptor carries state. ChangeLetters works within the
 * bytes themselves.
 */
#include "base/TCodePageHelper.h"

#include <iconv.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>

#include "base/DString.h"

int DUString::default_codepage = 65001;

namespace {

constexpr int kUtf16 = 1200, kUtf8 = 65001, kWindows1252 = 1252;

// The first name of a page is the one that is shown.
constexpr std::pair<int, const char*> kNames[] = {
    {kUtf8, "UTF-8"},       {kUtf16, "UTF-16"},     {kUtf16, "UTF-16LE"},   {1201, "UTF-16BE"},
    {12000, "UTF-32LE"},    {12001, "UTF-32BE"},    {65000, "UTF-7"},       {20127, "US-ASCII"},
    {1250, "windows-1250"}, {1251, "windows-1251"}, {1252, "windows-1252"}, {1253, "windows-1253"},
    {1254, "windows-1254"}, {1255, "windows-1255"}, {1256, "windows-1256"}, {1257, "windows-1257"},
    {1258, "windows-1258"}, {874, "windows-874"},   {932, "Shift_JIS"},     {936, "GBK"},
    {936, "GB2312"},        {949, "EUC-KR"},        {950, "Big5"},          {1361, "JOHAB"},
    {54936, "GB18030"},     {51932, "EUC-JP"},      {20866, "KOI8-R"},      {21866, "KOI8-U"},
    {10000, "macintosh"},   {437, "IBM437"},        {737, "IBM737"},        {775, "IBM775"},
    {850, "IBM850"},        {852, "IBM852"},        {855, "IBM855"},        {857, "IBM857"},
    {858, "IBM858"},        {860, "IBM860"},        {861, "IBM861"},        {862, "IBM862"},
    {863, "IBM863"},        {864, "IBM864"},        {865, "IBM865"},        {866, "IBM866"},
    {869, "IBM869"},        {28591, "ISO-8859-1"},  {28591, "Latin1"},      {28592, "ISO-8859-2"},
    {28593, "ISO-8859-3"},  {28594, "ISO-8859-4"},  {28595, "ISO-8859-5"},  {28596, "ISO-8859-6"},
    {28597, "ISO-8859-7"},  {28598, "ISO-8859-8"},  {28599, "ISO-8859-9"},  {28603, "ISO-8859-13"},
    {28605, "ISO-8859-15"},
};

// Languages whose texts Windows didn't write in the Western page.
constexpr std::pair<int, std::string_view> kPagesOfLanguages[] = {{1250, "bs cs hr hu pl ro sk sl sq"},
                                                                  {1251, "be bg kk mk ru sr uk"},
                                                                  {1253, "el"},
                                                                  {1254, "az tr"},
                                                                  {1255, "he"},
                                                                  {1256, "ar fa ur"},
                                                                  {1257, "et lt lv"}};

// Atomic, as one thread may be in ReadingPage while another calls SetCountry.
std::atomic<int> pageOfCountry = kWindows1252;

// How the converter calls a page: by Windows' number where the standard names mean a little less.
std::string IconvName(int cp) {
    const std::string name = TCodePageHelper::CodepageNumToName(cp);
    // 1252 becomes "CP1252", but 28592 "ISO-8859-2" and 1201 "UTF-16BE". A high number without a
    // name still falls back to "CP" and its digits.
    const bool byName = cp == 1201 || cp >= 10000;
    return byName && !name.empty() ? name : "CP" + std::to_string(cp);
}

// Owns one iconv descriptor, hence no copies. Pages that iconv doesn't know leave it unopened, so
// IsOpen must be asked before converting.
class Converter {
public:
    Converter(const char* to, const char* from) : cd_(iconv_open(to, from)) {}
    Converter(const Converter&) = delete;
    Converter& operator=(const Converter&) = delete;
    ~Converter() {
        if (IsOpen()) iconv_close(cd_);
    }
    bool IsOpen() const { return cd_ != reinterpret_cast<iconv_t>(-1); }

    // Converts all of t; what can't be read or written, `unit` bytes at a time, becomes `missing`.
    std::string operator()(std::string_view t, size_t unit, std::string_view missing) {
        std::string out;
        char buf[1024];
        char* from = const_cast<char*>(t.data());
        size_t remaining = t.size();
        // Back to the initial state, so that nothing left over from an earlier text affects this
        // one.
        iconv(cd_, nullptr, nullptr, nullptr, nullptr);
        for (bool end = false; !end;) {
            char* a = buf;
            size_t place = sizeof buf;
            end = remaining == 0;  // then it gives out what it still holds
            const size_t r = iconv(cd_, end ? nullptr : &from, end ? nullptr : &remaining, &a, &place);
            // Kept at once, because append may allocate and change errno.
            const int error = errno;
            out.append(buf, a - buf);
            // E2BIG only means that the buffer is full; the next round goes on where this one
            // stopped.
            if (r != static_cast<size_t>(-1) || error == E2BIG) continue;
            out += missing;
            // Steps over what couldn't be converted, at most to the end, so that the loop moves
            // on: 1 byte when a page is read, 2 when UTF-16 is.
            const size_t n = std::min(remaining, unit);
            from += n, remaining -= n;
        }
        return out;
    }

private:
    iconv_t cd_;
};

// A page whose characters are one byte each, ASCII among them.
struct Page8 {
    char16_t unicode[256];

    // -1 when the page lacks c
    int Byte(char32_t c) const {
        if (c < 128) return static_cast<int>(c);
        // The lower half is ASCII and already answered. The cast cuts off high bits, so the next
        // line also tests the range: U+100E9 would otherwise be found as U+00E9.
        const char16_t* p = std::find(unicode + 128, unicode + 256, static_cast<char16_t>(c));
        return p == unicode + 256 || c > 0xFFFF ? -1 : static_cast<int>(p - unicode);
    }
};

// Decodes each byte on its own to fill the table. Null when iconv lacks the page, when a byte
// gives more than one unit, or when the lower half isn't ASCII; FindPage8's callers then turn to a
// converter.
std::unique_ptr<const Page8> ReadPage8(int cp) {
    Converter conv("UTF-16LE", IconvName(cp).c_str());
    if (!conv.IsOpen()) return nullptr;
    auto p = std::make_unique<Page8>();
    for (int b = 0; b < 256; ++b) {
        const char c = static_cast<char>(b);
        // With an empty `missing`, a byte that iconv rejects gives an empty string and keeps the
        // value set below.
        const std::string u = conv({&c, 1}, 1, {});
        if (u.size() > 2) return nullptr;
        char16_t& letter = p->unicode[b];
        letter = static_cast<char16_t>(b);  // a byte without meaning stands for the control code
        if (u.size() == 2) std::memcpy(&letter, u.data(), 2);
        if (b < 128 && letter != b) return nullptr;
    }
    return p;
}

// These must not reach ReadPage8: a lead byte on its own is rejected by iconv and would pass there
// for a byte without meaning.
bool HasSeveralBytes(int cp) {
    return cp == 932 || cp == 936 || cp == 949 || cp == 950 || cp == 1361 || cp == 1201 || cp == 12000 ||
           cp == 12001 || cp == 51932 || cp == 54936 || cp == 65000;
}

// Null for pages of several bytes a character and for unknown ones. Pages stay until the program ends, as
// texts are still converted after main().
const Page8* FindPage8(int cp) {
    // The last answer of this thread, null included, so that a run of texts in one page doesn't
    // take the lock each time.
    thread_local int last = 0;
    thread_local const Page8* page = nullptr;
    if (cp == last) return page;
    static std::mutex lock;
    // Never deleted, so no destructor removes it at exit. Entries are never erased either, which
    // keeps the pointers handed out valid.
    static auto& pages = *new std::map<int, std::unique_ptr<const Page8>>;
    std::lock_guard keep(lock);
    // A page that can't be a table stays in the map as null, and so is probed only once.
    auto [i, isNew] = pages.try_emplace(cp);
    if (isNew && !HasSeveralBytes(cp)) i->second = ReadPage8(cp);
    last = cp;
    return page = i->second.get();
}

// The converters of this thread, for the other pages.
using Converters = std::map<std::pair<int, bool>, Converter>;
// The key is the page and the direction, true for towards UTF-16. Being a pointer, the map can be
// closed early by DeleteGlobals and made again by FindConverter.
thread_local Converters* converters = nullptr;

void CloseConverters() {
    delete converters;
    converters = nullptr;
}

// Opens the converter at its first use on this thread. One that failed to open is kept as well and
// not tried again. The reference holds until CloseConverters.
Converter& FindConverter(int cp, bool a_unicode) {
    // Constructed when a thread first comes by here; its destructor closes the converters when
    // that thread ends.
    thread_local struct AtEnd {
        ~AtEnd() { CloseConverters(); }
    } atEnd;
    if (!converters) converters = new Converters;
    const std::string page = IconvName(cp);
    return converters
        ->try_emplace({cp, a_unicode}, a_unicode ? "UTF-16LE" : page.c_str(),
                      a_unicode ? page.c_str() : "UTF-16LE")
        .first->second;
}

// One UTF-8 character of n > 0 bytes, -> its length; 0 when it is no valid one.
int ReadUtf8(const char* t, int n, char32_t& c) {
    const auto byte = [t](int i) { return static_cast<unsigned char>(t[i]); };
    const unsigned b = byte(0);
    if (b < 0x80) return c = b, 1;
    // 0x80 to 0xC1 can't begin a character: they are continuation bytes or would begin an overlong
    // form. From 0xF5 on, the value would lie beyond U+10FFFF.
    const int length = b < 0xC2 ? 0 : b < 0xE0 ? 2 : b < 0xF0 ? 3 : b < 0xF5 ? 4 : 0;
    if (length == 0 || length > n) return 0;
    // The mask keeps the payload of the first byte. For C3 A9 it is 0x1F, which leaves 3; then 3
    // << 6 | 0x29 gives 0xE9, "é".
    c = b & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((byte(i) & 0xC0) != 0x80) return 0;
        c = c << 6 | (byte(i) & 0x3F);
    }
    // Refuses overlong forms, surrogates and values beyond U+10FFFF. Two bytes need no test, since
    // their first is at least C2. By now c has been written even if the answer is 0, so callers
    // must go by the length.
    const bool valid = length == 2 || (length == 3 ? c >= 0x800 && (c < 0xD800 || c > 0xDFFF)
                                                   : c >= 0x10000 && c <= 0x10FFFF);
    return valid ? length : 0;
}

// Fills t from its end, six bits a byte; t needs room for 4 bytes.
int WriteUtf8(char32_t c, char* t) {
    if (c < 0x80) return t[0] = static_cast<char>(c), 1;
    const int length = c < 0x800 ? 2 : c < 0x10000 ? 3 : 4;
    for (int i = length - 1; i > 0; --i, c >>= 6) t[i] = static_cast<char>(0x80 | (c & 0x3F));
    // The shift puts the length mark into the low byte: C0 for 2 bytes, E0 for 3, F0 for 4. U+20AC
    // comes out as E2 82 AC.
    t[0] = static_cast<char>((0xF00 >> length) | c);
    return length;
}

bool IsAscii(std::string_view t) {
    return std::all_of(t.begin(), t.end(), [](char c) { return static_cast<signed char>(c) >= 0; });
}

void AppendUtf16(std::u16string& u, char32_t c) {
    if (c >= 0x10000) {
        // 0xD7C0 is 0xD800 less 0x40, which takes the 0x10000 off in the same step: U+1F600 gives
        // D83D, then DE00.
        u += static_cast<char16_t>(0xD7C0 + (c >> 10));
        c = 0xDC00 | (c & 0x3FF);
    }
    u += static_cast<char16_t>(c);
}

// Reads the character at i, which must be inside the text, and moves i behind it. Half a pair
// gives U+FFFD and uses up one unit only, so the next one is read afresh.
char32_t ReadUtf16(std::u16string_view t, size_t& i) {
    const char32_t c = t[i++];
    if ((c & 0xF800) != 0xD800) return c;
    if (c >= 0xDC00 || i == t.size() || (t[i] & 0xFC00) != 0xDC00) return 0xFFFD;
    return 0x10000 + ((c & 0x3FF) << 10 | (t[i++] & 0x3FF));
}

}  // namespace

// 1 and OldTexts pass through unchanged; ReadingPage decides them when reading.
int TCodePageHelper::Normalise(int cp) { return cp > 0 && cp != 2 ? cp : DUString::default_codepage; }

void TCodePageHelper::SetCountry(const char* locale) {
    // Only the language counts: "pl_PL.UTF-8" gives "pl", and so 1250. One that is in no list,
    // such as "de", stays with 1252. The size is tested below because an empty text would be found
    // in each list.
    const std::string_view language = std::string_view(locale ? locale : "").substr(0, 2);
    pageOfCountry = kWindows1252;
    for (auto [page, languages] : kPagesOfLanguages)
        if (language.size() == 2 && languages.find(language) != languages.npos) pageOfCountry = page;
}

int TCodePageHelper::ReadingPage(std::string_view t, int cp) {
    cp = Normalise(cp);
    if (cp != 1 && cp != OldTexts) return cp;
    // The first sequence that isn't valid UTF-8 decides against it: "caf" with E9 is taken for the
    // 8-bit page, with C3 A9 for UTF-8. Empty and plain ASCII texts count as UTF-8.
    const int n = static_cast<int>(t.size());
    char32_t c;
    for (int i = 0, length; i < n; i += length)
        if (!(length = ReadUtf8(t.data() + i, n - i, c)))
            return cp == OldTexts ? int(pageOfCountry) : kWindows1252;
    return kUtf8;
}

int TCodePageHelper::Length(const char* t, int n, int cp) {
    if (!t) return 0;
    // Here a zero inside the n bytes ends the text, too; for UTF-16 a given n is taken as it is.
    if (Normalise(cp) != kUtf16) return static_cast<int>(n < 0 ? std::strlen(t) : ::strnlen(t, n));
    if (n >= 0) return n;
    // Goes by whole units, as the letter "A" is 41 00 and its zero byte must not end the text.
    for (n = 0; t[n] || t[n + 1];) n += 2;
    return n;
}

const char* TCodePageHelper::CodepageNumToName(int cp) {
    cp = Normalise(cp);
    if (cp == 1) cp = kWindows1252;
    for (auto [number, name] : kNames)
        if (number == cp) return name;
    return "";
}

int TCodePageHelper::CodepageNameToNum(const char* name) {
    // "UTF-8", "utf 8" and "UTF_8" all become "utf8"; null becomes an empty text, which ends in 0.
    const auto isSimple = [](const char* t) {
        std::string s;
        for (; t && *t; ++t)
            if (!std::strchr("-_ ", *t)) s += static_cast<char>(Lower(static_cast<unsigned char>(*t)));
        return s;
    };
    const std::string lookedFor = isSimple(name);
    for (auto [number, n] : kNames)
        if (isSimple(n) == lookedFor) return number;
    // "cp1252", "ibm850", "1252"
    const size_t digits = std::min(lookedFor.find_first_of("0123456789"), lookedFor.size());
    const std::string_view prefix(lookedFor.data(), digits);
    int cp = 0;
    if (prefix.empty() || prefix == "cp" || prefix == "ibm" || prefix == "windows")
        std::from_chars(lookedFor.data() + digits, lookedFor.data() + lookedFor.size(), cp);
    // cp is still 0 when no number could be read. 1 and 2 are refused, as they stand for no fixed
    // page of their own.
    return cp > 2 && AbreCodepage(cp) ? cp : 0;
}

bool TCodePageHelper::AbreCodepage(int cp) {
    cp = Normalise(cp);
    // What is opened here stays for the conversion that follows: a table for all threads, a
    // converter for this one.
    return cp == 1 || cp == kUtf8 || cp == kUtf16 || FindPage8(cp) || FindConverter(cp, true).IsOpen();
}

bool TCodePageHelper::AbreCodepage(const TStringNomFitx&, int cp) { return AbreCodepage(cp); }

void TCodePageHelper::Init() {}

void TCodePageHelper::DeleteGlobals() { CloseConverters(); }

std::u16string TCodePageHelper::A_UTF16(std::string_view t, int cp) {
    const int n = static_cast<int>(t.size());
    cp = ReadingPage(t, cp);
    std::u16string u;
    if (cp == kUtf8) {
        u.reserve(n);
        for (int i = 0; i < n;) {
            char32_t c = 0xFFFD;
            const int length = ReadUtf8(t.data() + i, n - i, c);
            AppendUtf16(u, length ? c : 0xFFFD);
            // An invalid byte costs one U+FFFD and one step: E2 82 41 gives two of them and then
            // "A".
            i += std::max(length, 1);
        }
    } else if (const Page8* p = cp == kUtf16 ? nullptr : FindPage8(cp)) {
        u.reserve(n);
        for (char c : t) u += p->unicode[static_cast<unsigned char>(c)];
    } else {
        // Declared outside the block below, because t points into it afterwards.
        std::string bytes;
        if (cp != kUtf16) {
            Converter& conv = FindConverter(cp, true);
            // A page that iconv doesn't know is read as Windows-1252 instead of giving nothing.
            if (!conv.IsOpen()) return A_UTF16(t, kWindows1252);
            // The replacement is U+FFFD in little-endian bytes.
            bytes = conv(t, 1, "\xFD\xFF");
            t = bytes;
        }
        u.resize(t.size() / 2);
        // Copied without swapping, so the code counts on a little-endian machine. An odd last byte
        // is dropped by the division above.
        std::memcpy(u.data(), t.data(), u.size() * 2);
    }
    return u;
}

std::string TCodePageHelper::FromUtf16(std::u16string_view t, int cp) {
    cp = Normalise(cp);
    if (cp == 1) cp = kWindows1252;
    const std::string_view bytes(reinterpret_cast<const char*>(t.data()), t.size() * 2);
    if (cp == kUtf16) return std::string(bytes);
    const Page8* p = cp == kUtf8 ? nullptr : FindPage8(cp);
    if (cp != kUtf8 && !p) {
        Converter& conv = FindConverter(cp, false);
        return conv.IsOpen() ? conv(bytes, 2, "?") : FromUtf16(t, kWindows1252);
    }
    std::string s;
    s.reserve(t.size());
    for (size_t i = 0; i < t.size();) {
        // Takes one or two units, so a pair that a one-byte page lacks becomes a single "?".
        const char32_t c = ReadUtf16(t, i);
        if (p) {
            const int b = p->Byte(c);
            s += b < 0 ? '?' : static_cast<char>(b);
        } else {
            char buf[4];
            s.append(buf, WriteUtf8(c, buf));
        }
    }
    return s;
}

bool TCodePageHelper::Convierte(std::string_view t, int from, int to, std::string& out) {
    // In these pages an ASCII letter takes more than one byte, so even plain ASCII has to be
    // converted.
    const auto isWithoutAscii = [](int cp) {
        return cp == kUtf16 || cp == 1201 || cp == 12000 || cp == 12001;
    };
    to = Normalise(to);
    if (t.empty() || Normalise(from) == to) return false;
    if (!isWithoutAscii(Normalise(from)) && !isWithoutAscii(to) && IsAscii(t)) return false;
    // Asked again now that the bytes are known: a text of page 1 that is valid UTF-8 needs no
    // change when UTF-8 is wanted.
    if (ReadingPage(t, from) == to) return false;
    out = FromUtf16(A_UTF16(t, from), to);
    return true;
}

int TCodePageHelper::CharacterBytes(const char* t, int n, int cp) {
    cp = ReadingPage({t, static_cast<size_t>(n)}, cp);
    char32_t c;
    if (cp == kUtf8) return std::max(ReadUtf8(t, n, c), 1);
    // The second byte of a little-endian unit tells the first half of a pair: 3D D8 00 DE is one
    // character of 4 bytes. A cut-off end never gives more than n.
    if (cp == kUtf16) return std::min(n, n >= 4 && (t[1] & 0xFC) == 0xD8 ? 4 : 2);
    if (static_cast<signed char>(*t) >= 0 || FindPage8(cp)) return 1;
    return HasSeveralBytes(cp) ? std::min(n, 2) : 1;
}

int TCodePageHelper::ChangeLetters(char* t, int n, int cp, char32_t (*letter)(char32_t), bool sameLength) {
    // The short way needs `letter` to turn ASCII into ASCII. UTF-16 is kept out, since the bytes
    // of "A", 41 00, would pass for two ASCII characters.
    if (IsAscii({t, static_cast<size_t>(n)}) && Normalise(cp) != kUtf16) {
        for (char* p = t; p < t + n; ++p) *p = static_cast<char>(letter(static_cast<unsigned char>(*p)));
        return n;
    }
    cp = ReadingPage({t, static_cast<size_t>(n)}, cp);
    const Page8* p = cp == kUtf8 || cp == kUtf16 ? nullptr : FindPage8(cp);
    // Where the next character is written. It never passes `from`, as no character grows, and so
    // unread bytes aren't overwritten.
    int a = 0;
    for (int from = 0, length; from < n; from += length) {
        char32_t c = 0;
        const int utf8Length = cp == kUtf8 ? ReadUtf8(t + from, n - from, c) : 0;
        length = cp == kUtf8 ? std::max(utf8Length, 1) : p ? 1 : CharacterBytes(t + from, n - from, cp);
        char fresh[4];
        // 0 means that the character stays as it is: invalid bytes, UTF-16 pairs, characters of
        // several bytes in iconv's pages, and letters whose change the page lacks.
        int newLength = 0;
        if (cp == kUtf8) {
            if (utf8Length) newLength = WriteUtf8(letter(c), fresh);
        } else if (p) {
            const int b = p->Byte(letter(p->unicode[static_cast<unsigned char>(t[from])]));
            if (b >= 0) fresh[0] = static_cast<char>(b), newLength = 1;
        } else if (cp == kUtf16 && length == 2) {
            char16_t u;
            std::memcpy(&u, t + from, 2);
            u = static_cast<char16_t>(letter(u));
            std::memcpy(fresh, &u, 2);
            newLength = 2;
        } else if (cp != kUtf16 && length == 1 && static_cast<signed char>(t[from]) >= 0) {
            fresh[0] = static_cast<char>(letter(static_cast<unsigned char>(t[from]))), newLength = 1;
        }
        // "é" to "e" in UTF-8 goes from 2 bytes to 1: done normally, left alone with `sameLength`.
        const bool change = newLength > 0 && (sameLength ? newLength == length : newLength <= length);
        const int k = change ? newLength : length;
        std::memmove(t + a, change ? fresh : t + from, k);
        a += k;
    }
    return a;
}

void TCodePageHelper::ToUpperCase(char* t, int from, int n) {
    if (t && from >= 0 && n > 0) ChangeLetters(t + from, n, 0, Upper, true);
}

DUString::DUString(const char* t, int n, int cp) {
    // A null t gives an empty text, since Length answers 0 for it.
    text_ = TCodePageHelper::A_UTF16({t, static_cast<size_t>(TCodePageHelper::Length(t, n, cp))}, cp);
}

int DUString::to_UTF16(char16_t* buf) const {
    // buf must hold wcslen() + 1 units.
    std::copy_n(c_str(), wcslen() + 1, buf);
    return wcslen();
}

DString DUString::Texto(int cp) const {
    const std::string s = TCodePageHelper::FromUtf16(text_, cp);
    return DString(s.data(), static_cast<int>(s.size()), cp);
}

void DUString::insertAt(int i, char16_t c) { text_.insert(text_.begin() + std::clamp(i, 0, wcslen()), c); }

// "A" D83D DE00 first becomes DE00 D83D "A"; the swap then restores the pair, D83D DE00 "A", and
// the extra step passes over it.
void DUString::Reverse(int first, int last) {
    first = std::max(first, 0);
    last = std::min(last, wcslen() - 1);
    if (first >= last) return;
    const auto start = text_.begin() + first, end = text_.begin() + last + 1;
    std::reverse(start, end);
    for (auto i = start; i + 1 < end; ++i)  // pairs that make one character were turned round with the rest
        if ((i[0] & 0xFC00) == 0xDC00 && (i[1] & 0xFC00) == 0xD800) std::iter_swap(i, i + 1), ++i;
}

void DUString::ReverseFrase(int from, int end) {
    from = std::max(from, 0);
    end = std::min(end, wcslen() - 1);
    // With X and Y for Hebrew letters, "XYab" becomes "baYX" here, and the loop turns the run "ba"
    // back: "abYX". Digits and spaces belong to such runs as well.
    Reverse(from, end);
    for (int i = from; i <= end; ++i) {
        const int start = i;
        while (i <= end && !IsRightToLeft(text_[i])) ++i;
        // Does nothing for an empty run, where the end lies before the start.
        Reverse(start, i - 1);
    }
}
