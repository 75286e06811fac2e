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

static constexpr int kUtf8 = 65001, kUtf16 = 1200, kUtf16Reversed = 1201;

static bool IsBlank(int c) { return c == ' ' || c == '\t'; }
static bool IsEnd(int c) { return c == '\n' || c == '\r' || c == 0 || c == 255; }
static bool IsOther(int end, int c) {
    return c == (end == '\n' ? '\r' : '\n');
}  // the second byte of one line end

static std::string_view Trim(std::string_view t, bool atFront) {
    while (!t.empty() && IsBlank(t.back())) t.remove_suffix(1);
    while (atFront && !t.empty() && IsBlank(t.front())) t.remove_prefix(1);
    return t;
}

#ifdef __SSE2__
// One bit for each of 16 bytes that may end a line: 255, those up to CR, and ";".
static uint64_t Doubtful(const unsigned char* p) {
    const __m128i v = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
    const __m128i oneMore = _mm_sub_epi8(v, _mm_set1_epi8(-1));
    const __m128i low = _mm_cmpeq_epi8(_mm_min_epu8(oneMore, _mm_set1_epi8('\r' + 1)), oneMore);
    return _mm_movemask_epi8(_mm_or_si128(low, _mm_cmpeq_epi8(v, _mm_set1_epi8(';'))));
}
#endif

// The first byte that ends a line, or the ";" of a comment.
static inline const unsigned char* FindEnd(const unsigned char* p, const unsigned char* end,
                                           bool upToComment) {
    const unsigned char comment = upToComment ? ';' : 0;
#ifdef __SSE2__
    for (; end - p >= 64; p += 64) {
        uint64_t whichOnes =
            Doubtful(p) | Doubtful(p + 16) << 16 | Doubtful(p + 32) << 32 | Doubtful(p + 48) << 48;
        for (; whichOnes; whichOnes &= whichOnes - 1) {
            const unsigned char* q = p + __builtin_ctzll(whichOnes);
            if (IsEnd(*q) || *q == comment) return q;
        }
    }
#endif
    while (p < end && !IsEnd(*p) && *p != comment) ++p;
    return p;
}

unsigned char TFicheroZKV::FgetcSlowly() {
    if (mode_ & MF_Text) SkipMark();
    return cur_ < end_ || Rellena() ? *cur_++ : 255;
}

// Pushing back

void TFicheroZKV::DropGivenBack() {
    if (!givingBack_) return;
    start_ = parked_.ini, cur_ = parked_.cur, end_ = parked_.fin, limit_ = parked_.limit,
    base_ = parked_.base;
    givingBack_ = false;
}

void TFicheroZKV::PushText(std::string text) {
    if (givingBack_) text.append(cur_, end_);
    DropGivenBack();
    FlushWindow();
    parked_ = {start_, cur_, end_, limit_, base_};
    base_ = std::max<long long>(PosActual64() - static_cast<long long>(text.size()), 0);
    givenBack_ = std::move(text);
    start_ = cur_ = limit_ = reinterpret_cast<unsigned char*>(givenBack_.data());
    end_ = start_ + givenBack_.size();
    givingBack_ = true;
}

void TFicheroZKV::Unget(char c) {
    if (!open_) return;
    if (cur_ > start_ && cur_[-1] == static_cast<unsigned char>(c))
        --cur_;
    else
        PushText(std::string(1, c));
}

// Goes back to the start of the line that was just read, when this is its whole text: then positions stay
// those of the file.
bool TFicheroZKV::RepeatLine(std::string_view t) {
    const long long from = lineStart_ - base_, length = cur_ - start_ - from;
    while (!t.empty() && IsEnd(t.back())) t.remove_suffix(1);
    if (givingBack_ || from < 0 || length < static_cast<long long>(t.size())) return false;
    const std::string_view readTime(reinterpret_cast<const char*>(start_ + from), length);
    const std::string_view rest = readTime.substr(t.size());
    if (!readTime.starts_with(t) || rest.find_first_not_of(" \t\r\n") != rest.npos) return false;
    cur_ = start_ + from;
    linePos_ = lineStart_;
    if (!rest.empty()) --lines_;
    return true;
}

void TFicheroZKV::Unget(const char* text) {
    std::string t = text ? text : "";
    if (!open_ || t.empty()) return;
    const bool afterLine = PosActual64() == linePos_;
    if (afterLine && RepeatLine(t)) return;
    if (afterLine && !IsEnd(t.back())) t += '\n';
    for (size_t i = 0; i < t.size(); ++i)
        if (t[i] == '\n' || (t[i] == '\r' && t[i + 1] != '\n')) --lines_;
    PushText(std::move(t));
    if (afterLine) linePos_ = PosActual64();
}

// Byte-order marks

void TFicheroZKV::SkipMark() {
    if (PosActual64() != 0 || givingBack_ || (cur_ == end_ && !Rellena())) return;
    auto starts = [this](std::string_view mark, int codepage) {
        if (end_ - cur_ < static_cast<long long>(mark.size()) ||
            std::memcmp(cur_, mark.data(), mark.size()) != 0)
            return false;
        cur_ += mark.size();
        linePos_ = PosActual64();
        Codepage = codepage;
        return true;
    };
    mark_ = starts("\xEF\xBB\xBF", kUtf8) || starts("\xFF\xFE", kUtf16) || starts("\xFE\xFF", kUtf16Reversed);
}

bool TFicheroZKV::Lee_BOM() {
    SkipMark();
    return mark_;
}

bool TFicheroZKV::Guarda_BOM(int codepage) {
    return codepage == kUtf8 && PosActual64() == 0 && Write("\xEF\xBB\xBF", 3);
}

// Lines

// Takes bytes up to the first that ends a line, at most `room` of them. -> that byte, which is taken too, -1
// at the end of the file. The bytes stay valid until the next one is read.
int TFicheroZKV::Stretch(std::string_view& t, size_t room, bool upToComment) {
    bool split = false;
    for (;;) {
        const unsigned char* end = FindEnd(cur_, end_, upToComment);
        t = {reinterpret_cast<const char*>(cur_), static_cast<size_t>(end - cur_)};
        cur_ += t.size();
        const bool ended = cur_ < end_;
        if (split || !ended) {
            if (!split) gathered_.clear();
            split = true;
            gathered_.append(t.substr(0, room - std::min(room, gathered_.size())));
            t = gathered_;
        }
        if (ended) {
            t = t.substr(0, room);
            return *cur_++;
        }
        if (!Rellena()) return -1;
    }
}

// A line has ended with this byte: CR LF counts once.
void TFicheroZKV::EndLine(int end) {
    if (end == '\n' || end == '\r') {
        ++lines_;
        if ((cur_ < end_ || Rellena()) && IsOther(end, *cur_)) ++cur_;
    }
    linePos_ = PosActual64();
}

void TFicheroZKV::Deliver(DString& line, std::string_view t) {
    line.Set(t.data(), static_cast<int>(t.size()));
    if (Codepage != 0 && Codepage != DUString::default_codepage)
        line.SetCodepage(Codepage, DUString::default_codepage);
}

// The usual line: one that the window holds, with its end.
template <bool withComment>
bool TFicheroZKV::WholeLine(DString& line, int room) {
    const unsigned char* end = FindEnd(cur_, end_, withComment);
    if (end_ - end < 2 || end - cur_ > room || (*end != '\n' && *end != '\r') || PosActual64() == 0)
        return false;
    const std::string_view t =
        Trim({reinterpret_cast<const char*>(cur_), static_cast<size_t>(end - cur_)}, true);
    if (withComment && (t.empty() || t == "VOID")) return false;
    Deliver(line, t);
    lineStart_ = base_ + (reinterpret_cast<const unsigned char*>(t.data()) - start_);
    cur_ += end - cur_ + 1 + IsOther(end[0], end[1]);
    linePos_ = PosActual64();
    ++lines_;
    return true;
}

int TFicheroZKV::get_linea(DString& line, int max) {
    const int room = max > 0 ? max - 1 : 19999;
    if (Codepage != kUtf16 && Codepage != kUtf16Reversed && WholeLine<true>(line, room)) return lines_;
    SkipMark();
    if (Codepage == kUtf16 || Codepage == kUtf16Reversed) {
        while (LineUtf16(line)) {
            const std::string_view whole = line.c_str();
            const std::string t(Trim(whole.substr(0, whole.find(';')).substr(0, room), true));
            line = t == "VOID" ? "" : t.c_str();
            if (!t.empty()) return lines_;
        }
        return lines_;
    }
    for (;;) {
        while (cur_ < end_ || Rellena()) {
            if (IsEnd(*cur_))
                EndLine(*cur_++);
            else if (IsBlank(*cur_))
                ++cur_;
            else
                break;
        }
        std::string_view t;
        const int number = lines_ + 1;
        lineStart_ = PosActual64();
        int end = Stretch(t, room, true);
        t = Trim(t, false);
        const bool has = !t.empty();
        Deliver(line, t == "VOID" ? "" : t);
        if (end == ';') end = Stretch(t, 0, false);
        EndLine(end);
        if (has || end < 0) return number;
    }
}

bool TFicheroZKV::get_linea_CR(DString& line) {
    if (Codepage != kUtf16 && Codepage != kUtf16Reversed && WholeLine<false>(line, INT_MAX)) return true;
    SkipMark();
    if (Codepage == kUtf16 || Codepage == kUtf16Reversed) {
        if (!LineUtf16(line)) return false;
        line.Saca_EspaciosTabs_AntesDespues();
        return true;
    }
    std::string_view t;
    lineStart_ = PosActual64();
    int end = Stretch(t, INT_MAX, false);
    std::string clean;
    if (end == 0 || end == 255) {
        clean = t;
        while (end == 0 || end == 255) {
            end = Stretch(t, INT_MAX, false);
            clean += t;
        }
        t = clean;
    }
    const bool has = end >= 0 || !t.empty();
    Deliver(line, Trim(t, true));
    EndLine(end);
    return has;
}

bool TFicheroZKV::LineUtf16(DString& line) {
    auto read = [this](char16_t& c) {
        unsigned char u[2];
        if (ReadUpTo(u, 2) != 2) return false;
        c = Codepage == kUtf16 ? u[0] | u[1] << 8 : u[0] << 8 | u[1];
        return true;
    };
    std::u16string t;
    char16_t c = 0;
    bool something = false;
    while (read(c) && c != '\n' && c != '\r') {
        something = true;
        if (c) t += c;
        c = 0;
    }
    if (c == '\n' || c == '\r') {
        something = true;
        ++lines_;
        const long long pos = PosActual64();
        char16_t other;
        if (!read(other) || other != (c == '\n' ? '\r' : '\n')) Posicionate64(pos);
    }
    DString got;
    got.Lee_Unicode(t.data(), static_cast<int>(t.size()));
    line = got;
    return something;
}

void TFicheroZKV::Lee_Todo_Str(DString& text) {
    SkipMark();
    text = "";
    const long long n = FileSize64() - PosActual64() + (givingBack_ ? end_ - cur_ : 0);
    if (n <= 0 || n > INT_MAX - 16) return;
    text.Incre_A(static_cast<int>(n), false);
    text.SetCodepage(Codepage == kUtf16Reversed ? kUtf16 : Codepage);
    while (cur_ < end_ || Rellena()) {
        if (Codepage == kUtf16Reversed)
            for (unsigned char* p = cur_; p + 1 < end_; p += 2) std::swap(p[0], p[1]);
        text.Anyade(reinterpret_cast<const char*>(cur_), static_cast<int>(end_ - cur_));
        cur_ = end_;
    }
}
