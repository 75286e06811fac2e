/*
 * Manages the memory and length of a byte text whose object is one pointer into a heap block, with
 * a Header just before the characters. A change makes room with Reserve or GrowRoom, writes the
 * bytes, then records the end with FixLength or GrowTo. Appending first tries the room already
 * there and otherwise takes a slower path. Once Abre hands out a writable character, largo may no
 * longer be the length, until FixLength settles it. Growing may move the block, so pointers into
 * the text don't outlive it.
 */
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

constexpr int kUtf16 = 1200;
constexpr int kFinalZeros = 4;  // a UTF-16 text ends with two, even when it was cut within a character

const char* No_Null(const char* t) { return t ? t : ""; }

// The memory for n characters, filling what the allocator gives out anyway.
size_t BytesFor(long long n, size_t header) {
    // The margin of 64 keeps the capacity within an int after rounding.
    if (n > INT_MAX - 64) throw std::length_error("a text is longer than 2 GB");
    // Rounds up to 8 more than a multiple of 16. With a 16-byte header, n = 4 gets 24 bytes and n
    // = 5 gets 40, a capacity of 20.
    return (header + n + kFinalZeros + 7) / 16 * 16 + 8;
}

}  // namespace

// ---- Memory

void DString::Free(char* text) {
    if (text) std::free(text - sizeof(Header));
}

// Makes the block hold n characters at least; all else stays.
void DString::GrowRoom(long long n) {
    const Header old = text_ ? Cab() : Header{0, 0, kAllSettled, 0, 1, false};
    // Doubling spares a text built by many small appends a copy each time; the cap lets a very
    // large one still grow up to the limit.
    const size_t bytes = BytesFor(std::max(n, std::min(old.capacity * 2LL, INT_MAX - 64LL)), sizeof(Header));
    void* block = std::realloc(text_ ? text_ - sizeof(Header) : nullptr, bytes);
    // A failed realloc leaves the old block alone and text_ is not yet replaced, so the text
    // survives the exception.
    if (!block) throw std::bad_alloc();
    const bool fresh = !text_;
    text_ = static_cast<char*>(block) + sizeof(Header);
    Cab() = old;
    Cab().capacity = static_cast<int>(bytes - sizeof(Header) - kFinalZeros);
    if (fresh) {
        std::memset(text_, 0, kFinalZeros);
    } else if (old.clean) {
        // A clean text promises zeros up to the end of its block, but the part that realloc added
        // may hold anything.
        std::memset(text_ + old.capacity, 0, Cab().capacity - old.capacity + kFinalZeros);
    }
}

// Needs a block with room for n characters. Afterwards the length is known again.
void DString::FixLength(int n) {
    Header& c = Cab();
    // Who was handed one character may have written a whole text from there on.
    if (c.settled != kAllSettled) c.largo += static_cast<int>(std::strlen(text_ + c.largo));
    // Cutting a clean text from 10 to 4 characters clears bytes 4 to 9, so that no leftovers
    // reappear when the length is counted later.
    if (c.clean && n < c.largo) std::memset(text_ + n, 0, c.largo - n);
    c.largo = n;
    c.settled = kAllSettled;
    std::memset(text_ + n, 0, kFinalZeros);
}

char* DString::Reserve(int n) {
    // Settled even when no room is needed, because callers go on to use largo.
    if (text_ && Cab().settled != kAllSettled) FixLength(strlen());
    if (!text_ || n > Cab().capacity) GrowRoom(n);
    return text_;
}

void DString::Asigna(const char* t, int n) {
    if (!text_ && n == 0) return;
    if (!text_ || n > Cab().capacity) GrowRoom(n);  // then t is no part of this text, which is shorter
    // The source may be part of this very text, as when Trim keeps its middle, so the two can
    // overlap.
    std::memmove(text_, t, n);
    FixLength(n);
}

// Takes the cases that Writable can't: no block yet, a position outside it, or a length that is
// still settled.
char& DString::Abre(long long i) {
    static thread_local char outside;
    // A negative index gets a spare character of the thread, so writing to it changes no text.
    if (i < 0) return outside = '\0';
    if (!text_ || i >= Cab().capacity) GrowRoom(i + 1);
    Header& c = Cab();
    if (!c.clean) {
        // From now on the length is found by looking for a zero, and a write may leave a gap, so
        // all behind the end must be zero first.
        std::memset(text_ + c.largo, 0, c.capacity + kFinalZeros - c.largo);
        c.clean = true;
    }
    const int pos = static_cast<int>(i);
    if (c.codepage == kUtf16) {
        // UTF-16 holds zero bytes, so counting would stop too early; the length reaches the
        // highest position handed out instead.
        c.largo = std::max(c.largo, pos + 1);
    } else {
        // Counting starts at the lowest position that may have become zero. With "abc" and
        // position 5, settled becomes 3 and largo 6, and strlen() answers 3 while position 3 is
        // still zero.
        c.settled = std::min({c.settled, c.largo, pos});
        c.largo = std::max(c.largo, pos + 1);
    }
    return text_[pos];
}

char& DString::Ultimo_Caracter() { return Writable(std::max(strlen() - 1, 0)); }

void DString::Incre_A(int n, bool keep) {
    if (text_ && !keep) FixLength(0);
    if (n > 0) Reserve(n);
}

int DString::memsize() const { return text_ ? Cab().capacity + kFinalZeros : 0; }

// ---- Construction and assignment

DString::DString(const char* t, int n, int cp) {
    Asigna(t, TCodePageHelper::Length(t, n, cp));
    SetCodepage(cp);
}

DString::DString(const CDString& t) { *this = t; }

DString& DString::operator=(const char* t) {
    // The new bytes end at their first zero, so they can't be UTF-16; an 8-bit or UTF-8 page
    // stays.
    if (text_ && Cab().codepage == kUtf16) Cab().codepage = 0;
    Asigna(No_Null(t), static_cast<int>(std::strlen(No_Null(t))));
    return *this;
}

DString& DString::operator=(const CDString& t) {
    if (&t == this) return *this;
    Asigna(t.c_str(), t.strlen());
    SetCodepage(t.OwnCodepage());
    return *this;
}

// Takes over the other's block, but keeps the decimals of this text, which live in the header.
DString& DString::operator=(DString&& t) noexcept {
    if (&t == this) return *this;
    const int8_t decimals = text_ ? Cab().decimals : 1;
    if (t.text_ || decimals == 1) {
        Free(text_);
        text_ = t.text_;
        t.text_ = nullptr;
        if (text_) Cab().decimals = decimals;
    } else {
        // The other has no block, yet the decimals set here need one, so this block is emptied
        // instead of freed.
        FixLength(0);
        Cab().codepage = 0;
    }
    return *this;
}

// ---- Appending

namespace {

[[noreturn]] void ThrowTooLong() { throw std::length_error("a text is longer than 2 GB"); }

}  // namespace

// Where n more characters can be written at once, behind the last one; null when there is no such room.
// GrowTo then ends the text.
inline char* DString::Gap(size_t n) const {
    if (!text_) return nullptr;
    const Header& c = Cab();
    // Refusing UTF-16 sends AppendText and AppendNumber to the branch where they convert; a
    // pending length is refused because largo may not be the end.
    const bool room = c.settled == kAllSettled && static_cast<size_t>(c.capacity - c.largo) >= n;
    return room && c.codepage != kUtf16 ? text_ + c.largo : nullptr;
}

inline void DString::GrowTo(char* end) {
    std::memset(end, 0, kFinalZeros);
    Cab().largo = static_cast<int>(end - text_);
}

// false: no room, nothing done
inline bool DString::Glue(const char* t, size_t n) {
    char* end = Gap(n);
    if (!end) [[unlikely]]
        return false;
    std::memcpy(end, t, n);
    GrowTo(end + n);
    return true;
}

DString& DString::Anyade(const char* t, size_t n) {
    return n == 0 || Glue(t, n) ? *this : AppendSlowly(t, n);
}

DString& DString::AppendSlowly(const char* t, size_t n) {
    if (n == 0) return *this;
    // Reserve may move the block and leave t dangling, so a source within this text is copied
    // first.
    if (text_ && t >= text_ && t <= text_ + Cab().capacity) {
        const std::string copy(t, n);
        return AppendSlowly(copy.data(), n);
    }
    const int length = strlen();
    if (n > static_cast<size_t>(INT_MAX - length)) ThrowTooLong();
    const int fresh = length + static_cast<int>(n);
    std::memcpy(Reserve(fresh) + length, t, n);
    FixLength(fresh);
    return *this;
}

DString& DString::AppendText(const char* t, size_t n) {
    if (Glue(t, n)) return *this;
    return OwnCodepage() == kUtf16 ? *this << DString(t, static_cast<int>(n)) : AppendSlowly(t, n);
}

DString& DString::Set(const char* t, int n) {
    // A text that isn't clean has a known length, since Abre cleans before it unsettles; that is
    // why the short way below can leave settled alone.
    if (!text_ || Cab().clean || n > Cab().capacity) {
        Asigna(t, n);
        if (text_) Cab().codepage = 0;
        return *this;
    }
    std::memmove(text_, t, n);  // once a line, for files of any size
    GrowTo(text_ + n);
    Cab().codepage = 0;
    return *this;
}

DString& DString::operator<<(const CDString& t) {
    const int own = OwnCodepage(), theirs = t.OwnCodepage();
    // Bytes are converted only when exactly one side is UTF-16. A text without a block counts as
    // page 0, so UTF-16 appended to it is converted too.
    if (own == theirs || (own != kUtf16 && theirs != kUtf16)) return Anyade(t.c_str(), t.strlen());
    DString converted(t);
    converted.ChangeCodepage(own);
    return Anyade(converted.c_str(), converted.strlen());
}

DString& DString::operator<<(char c) {
    char* end = Gap(1);
    if (!end || !c) [[unlikely]]
        return AppendText(&c, c ? 1 : 0);
    *end = c;
    GrowTo(end + 1);
    return *this;
}

// Writes a number of at most `place` characters at the end.
template <class... FormatArgs>
DString& DString::AppendNumber(int place, FormatArgs... format) {
    char* end = Gap(place);
    if (!end) [[unlikely]] {
        if (OwnCodepage() == kUtf16) return *this << DString().AppendNumber(place, format...);
        const int length = strlen();
        if (place > INT_MAX - length) ThrowTooLong();
        end = Reserve(length + place) + length;
    }
    GrowTo(std::to_chars(end, end + place, format...).ptr);
    return *this;
}

// The place must cover the longest output, as AppendNumber doesn't check whether to_chars ran out:
// -2147483648 takes 11 characters.
DString& DString::operator<<(int n) { return AppendNumber(11, n); }
DString& DString::operator<<(unsigned n) { return AppendNumber(10, n); }
DString& DString::operator<<(long long n) { return AppendNumber(20, n); }
DString& DString::operator<<(unsigned long long n) { return AppendNumber(20, n); }

DString& DString::operator<<(double n) {
    const int own = text_ ? Cab().decimals : 1;
    const int decimals = own < 0 ? 6 : own;
    // Below 1e15 there are 15 whole digits, or 16 after rounding: 999999999999999.875 without
    // decimals becomes 1000000000000000. The largest double has 309. The 2 added below are for
    // sign and point.
    const int wholeDigits = std::fabs(n) < 1e15 ? 16 : 310;
    return AppendNumber(wholeDigits + decimals + 2, n, std::chars_format::fixed, decimals);
}

void DString::SetPrecision_Floats(int decimals) {
    // The setting lives in the header, so even an unfilled text needs a block for it.
    if (!text_) GrowRoom(0);
    Cab().decimals = static_cast<int8_t>(std::clamp(decimals, -1, 100));
}

// ---- Whole texts

// Formats into the text. Its own characters may be among the arguments. The decimal point is "." whatever
// locale the toolkit has set.
DString& DString::Format(const char* f, va_list args) {
    static const locale_t kNeutralLocale = newlocale(LC_ALL_MASK, "C", nullptr);
    char buf[512];
    va_list again;
    // The first vsnprintf uses up args, so a second pass needs its own copy.
    va_copy(again, args);
    const locale_t before = uselocale(kNeutralLocale);
    const int n = std::vsnprintf(buf, sizeof buf, f, args);
    std::string length;
    // The answer leaves out the final zero: 511 characters fit in buf, 512 need the second pass.
    if (n >= static_cast<int>(sizeof buf)) {
        length.resize(n);
        std::vsnprintf(length.data(), n + 1, f, again);
    }
    uselocale(before);
    va_end(again);
    if (text_ && Cab().codepage == kUtf16) Cab().codepage = 0;
    // A negative answer, meaning that formatting failed, empties the text.
    Asigna(length.empty() ? buf : length.data(), std::max(n, 0));
    return *this;
}

DString& DString::Dsprintf(const char* f, ...) {
    va_list args;
    va_start(args, f);
    Format(f, args);
    va_end(args);
    return *this;
}

DString& DString::Dsnprintf(const char* f, ...) {
    va_list args;
    va_start(args, f);
    Format(f, args);
    va_end(args);
    return *this;
}

DString& DString::itoa(int n) {
    char buf[12];
    *std::to_chars(buf, buf + 11, n).ptr = '\0';
    return *this = buf;
}

void DString::Print_Float_NoZeros(double n) { Print_Float_Cifras(n, 15); }

// The digits before the point decide how many follow it. With 3 digits, 0.012345 has wholeDigits
// -1, hence 4 decimals and "0.0123"; 12345 gets no decimals and stays whole.
void DString::Print_Float_Cifras(double n, int digits) {
    const int wholeDigits =
        n == 0 || !std::isfinite(n) ? 1 : static_cast<int>(std::floor(std::log10(std::fabs(n)))) + 1;
    const int decimals = std::clamp(digits - wholeDigits, 0, 350);
    char buf[720];
    char* end = std::to_chars(buf, buf + sizeof buf, n, std::chars_format::fixed, decimals).ptr;
    // Without decimals the zeros at the end belong to the number: 100 must not become 1.
    if (decimals > 0 && std::isfinite(n)) {
        while (end[-1] == '0') --end;
        if (end[-1] == '.') --end;
    }
    // A negative zero comes out as "-0" and loses its sign.
    const char* start = end - buf == 2 && buf[0] == '-' && buf[1] == '0' ? buf + 1 : buf;
    Asigna(start, static_cast<int>(end - start));
}

void DString::rellena(char c, int n) {
    // A zero character empties the text, as does a count of 0 or less.
    n = c ? std::max(n, 0) : 0;
    if (!text_ && n == 0) return;
    std::memset(Reserve(n), c, n);
    FixLength(n);
}

void DString::RandomText(int n) {
    rellena('0', n);
    unsigned char random[256];
    for (int i = 0; i < n;) {
        // getentropy refuses more than 256 bytes at once.
        const int piece = std::min<int>(n - i, sizeof random);
        if (getentropy(random, piece) != 0)
            throw std::system_error(errno, std::generic_category(), "getentropy");
        for (int j = 0; j < piece; ++j, ++i) text_[i] = "0123456789KLMNOP"[random[j] & 15];
    }
}

// ---- Editing

// The characters, to be changed in place by who then calls FixLength, and their number.
std::span<char> DString::Characters() {
    return text_ ? std::span<char>(Reserve(0), Cab().largo) : std::span<char>();
}

template <class Condition>
void DString::RemoveIf(Condition removes) {
    const std::span<char> t = Characters();
    const auto end = std::remove_if(t.begin(), t.end(), removes);
    if (end != t.end()) FixLength(static_cast<int>(end - t.begin()));
}

void DString::Inserta(const char* t, int pos) {
    // Copied first, because t may point into the text that is about to move.
    const std::string fresh(No_Null(t));
    const int length = strlen(), n = static_cast<int>(fresh.size());
    if (n == 0) return;
    pos = std::clamp(pos, 0, length);
    // Appending only makes the room and sets the length. "abcd" with "XY" at 1 becomes "abcdXY",
    // then "abcbcd" once the tail has moved, then "aXYbcd".
    Anyade(fresh.data(), n);
    std::memmove(text_ + pos + n, text_ + pos, length - pos);
    std::memcpy(text_ + pos, fresh.data(), n);
}

void DString::Elimina(int pos, int n) {
    const std::span<char> t = Characters();
    const long long length = t.size(), from = std::clamp<long long>(pos, 0, length);
    // A stretch that starts before the text is cut to what lies inside: pos -2 and n 3 remove just
    // the first byte. The sum is a long long, so a huge n can't overflow.
    const long long end = std::clamp<long long>(static_cast<long long>(pos) + n, from, length);
    if (from == end) return;
    std::memmove(text_ + from, text_ + end, length - end);
    FixLength(static_cast<int>(length - (end - from)));
}

void DString::SkipFirsts(int n) { Elimina(0, n); }

void DString::Reverse() {
    const std::string before(View());
    const int n = static_cast<int>(before.size()), cp = TCodePageHelper::ReadingPage(before, GetCodepage());
    char* end = Characters().data() + n;
    for (int i = 0, length; i < n; i += length) {
        // The length must be from 1 to n - i, or the loop would stand still or write before the
        // start.
        length = TCodePageHelper::CharacterBytes(before.data() + i, n - i, cp);
        std::memcpy(end -= length, before.data() + i, length);
    }
}

bool DString::Elimina_Caracter(char c) {
    const int i = strchr(c);
    if (i >= 0) Elimina(i);
    return i >= 0;
}

void DString::Elimina_Caracter_Todos(char c) {
    RemoveIf([c](char x) { return x == c; });
}

void DString::Elimina_Caracteres_Todos(const char* set) {
    // Copied, since the set may lie in the text that is being closed up.
    const std::string whichOnes(No_Null(set));
    RemoveIf([&](char x) { return whichOnes.find(x) != whichOnes.npos; });
}

void DString::Elimina_Caracteres_128() {
    RemoveIf([](char x) { return static_cast<signed char>(x) < 0; });
}

void DString::Elimina_Frase(const char* t) { Sustituye(t, ""); }
void DString::Elimina_Umpersand() { Elimina_Caracter_Todos('&'); }

int DString::Sustituye(char a, char b, int start) {
    if (a == b || a == '\0') return 0;
    int howMany = 0;
    const std::span<char> t = Characters();
    for (size_t i = std::max(start, 0); i < t.size(); ++i)
        if (t[i] == a) t[i] = b, ++howMany;
    // Replacing by zero cuts the text at the first match, though the answer counts the matches
    // behind it too.
    if (b == '\0' && howMany > 0) FixLength(static_cast<int>(std::strlen(text_)));
    return howMany;
}

int DString::Sustituye(const char* a, const char* b, bool word, bool ignoreCase) {
    std::string lookedFor(No_Null(a));
    const std::string fresh(No_Null(b));
    const std::string_view text = View();
    if (lookedFor.empty() || lookedFor == fresh || text.empty()) return 0;
    std::string inUpperCase;
    std::string_view where = text;
    if (ignoreCase) {
        const int cp = TCodePageHelper::ReadingPage(text, GetCodepage());
        // Matches are found in this copy but cut out of the original by position, so the change of
        // letters must leave every character at its place.
        inUpperCase = text;
        for (std::string* t : {&inUpperCase, &lookedFor})
            TCodePageHelper::ChangeLetters(t->data(), static_cast<int>(t->size()), cp, TCodePageHelper::Upper,
                                           true);
        where = inUpperCase;
    }
    std::string out;
    int howMany = 0;
    size_t copied = 0;
    for (size_t i = 0; (i = where.find(lookedFor, i)) != where.npos;) {
        const size_t end = i + lookedFor.size();
        if (word && !IsWholeWord(text, i, end)) {
            // Goes on by one byte only, as a whole word may begin within the refused match.
            ++i;
            continue;
        }
        out.append(text, copied, i - copied).append(fresh);
        // The search continues behind the match in the old text, so replacements are never
        // searched: "aaa" with "aa" turned into "b" gives "ba" and 1.
        copied = i = end;
        ++howMany;
    }
    if (howMany == 0) return 0;
    out.append(text, copied);
    Asigna(out.data(), static_cast<int>(out.size()));
    return howMany;
}

void DString::AddCommaSical(const char* sep) {
    if (strlen() > 0) *this << sep;
}

// ---- Trimming

void DString::Trim(std::string_view set) {
    const std::string_view t = View();
    const size_t start = t.find_first_not_of(set);
    if (start == t.npos) return Asigna("", 0);
    const size_t end = t.find_last_not_of(set) + 1;
    // A text with nothing to trim is not written to.
    if (start > 0 || end < t.size()) Asigna(t.data() + start, static_cast<int>(end - start));
}

void DString::Saca_Espacios_AntesDespues() { Trim(" "); }
void DString::Saca_EspaciosTabs_AntesDespues() { Trim(" \t"); }
void DString::Saca_Returns_AntesDespues() { Trim("\r\n"); }

bool DString::Saca_Comillas(int quote) {
    const char c = quote ? static_cast<char>(quote) : '"';
    Saca_Espacios_AntesDespues();
    const int n = strlen();
    if (n < 2 || Character(n - 1) != c) return false;
    const bool both = Character(0) == c;
    // The final quote goes even when the first is absent: abc" becomes abc and the answer is
    // false.
    Asigna(text_ + both, n - 1 - both);
    return both;
}

bool DString::Saca_Parententesis() {
    const int end = strchr_inv(')');
    if (end <= 0) return false;
    const bool open = Character(0) == '(';
    // "(a+b)*2" becomes "a+b" and answers true; "a)b" becomes "a" and answers false.
    Asigna(text_ + open, end - open);
    return open;
}
