#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "base/TTemps.h"
#include "files/TFicheroZKV.h"

// Numbers, texts and times, as bytes or as words.

void TFicheroZKV::SetTokenMode(bool binary) {
    mode_ = (mode_ & ~(MF_Text | MF_Binary)) | (binary ? MF_Binary : MF_Text);
}

void TFicheroZKV::SetVersion(int version) {
    Version = version;
    if (!(mode_ & MF_Version) || !(mode_ & (MF_Write | MF_Append | MF_InPlace))) return;
    const long long pos = PosActual64();
    Posicionate64(0);
    Write(&version, sizeof version);
    if (pos > PosActual64()) Posicionate64(pos);
}

int TFicheroZKV::fprintf(const char* format, ...) {
    char shortened[1024];
    va_list args, other;
    va_start(args, format);
    va_copy(other, args);
    const int n = std::vsnprintf(shortened, sizeof shortened, format, args);
    va_end(args);
    bool ok = n >= 0;
    if (n < static_cast<int>(sizeof shortened)) {
        ok = ok && Write(shortened, n);
    } else {
        std::string length(n + 1, '\0');
        std::vsnprintf(length.data(), length.size(), format, other);
        ok = Write(length.data(), n);
    }
    va_end(other);
    return ok ? n : -1;
}

// Writing

TFicheroZKV& TFicheroZKV::PutText(const char* t, long long n) {
    if (mode_ & MF_Text) {
        Write(t, n);
        if (Separador) Write(&Separador, 1);
        return *this;
    }
    const long long room = LengthWidth == 1 ? 255 : LengthWidth == 4 ? 0x7fffffff : 32767;
    const int length = static_cast<int>(std::min(n, room));
    Write(&length, LengthWidth == 1 || LengthWidth == 4 ? LengthWidth : 2);
    Write(t, length);
    Write("", 1);
    return *this;
}

TFicheroZKV& TFicheroZKV::PutNumber(long long v) {
    char t[24];
    return PutText(t, std::to_chars(t, std::end(t), v).ptr - t);
}

TFicheroZKV& TFicheroZKV::PutNumber(unsigned long long v) {
    char t[24];
    return PutText(t, std::to_chars(t, std::end(t), v).ptr - t);
}

TFicheroZKV& TFicheroZKV::PutNumber(double v) {
    char t[330];
    return PutText(t, std::to_chars(t, std::end(t), v, std::chars_format::fixed, 1).ptr - t);
}

TFicheroZKV& TFicheroZKV::operator<<(char v) {
    Write(&v, 1);
    if (mode_ & MF_Text && Separador) Write(&Separador, 1);
    return *this;
}

TFicheroZKV& TFicheroZKV::operator<<(const char* v) { return PutText(v ? v : "", v ? std::strlen(v) : 0); }

TFicheroZKV& TFicheroZKV::operator<<(const TDifTemps& v) { return *this << v.segs; }

TFicheroZKV& TFicheroZKV::operator<<(const TTemps& v) {
    if (mode_ & MF_Text) {
        DString t;
        v.A_str_GPX(t);
        return *this << t;
    }
    return *this << 0 << v.Dia << v.Mes << v.Anyo << v.Hora << v.Minuto << v.Segundo;
}

// Reading

std::string TFicheroZKV::Word() {
    SkipMark();
    auto separates = [](unsigned char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    while ((cur_ < end_ || Rellena()) && separates(*cur_)) ++cur_;
    std::string t;
    while ((cur_ < end_ || Rellena()) && !separates(*cur_)) t += static_cast<char>(*cur_++);
    if (cur_ < end_) ++cur_;
    return t;
}

long long TFicheroZKV::TakeInteger() {
    const std::string t = Word();
    if (!t.empty() && t[0] != '-') {
        unsigned long long n = 0;
        std::from_chars(t.data() + (t[0] == '+'), t.data() + t.size(), n);
        return static_cast<long long>(n);
    }
    long long n = 0;
    std::from_chars(t.data(), t.data() + t.size(), n);
    return n;
}

double TFicheroZKV::TakeReal() { return Datof(Word().c_str()); }

TFicheroZKV& TFicheroZKV::operator>>(bool& v) {
    unsigned char c;
    FetchValue(c);
    v = c != 0;
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(char& v) {
    if (mode_ & MF_Text)
        v = Word()[0];
    else if (ReadUpTo(&v, 1) != 1)
        v = 0;
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(DString& v) {
    if (mode_ & MF_Text) {
        Deliver(v, Word());
        return *this;
    }
    unsigned n = 0;
    const bool ok = LeeTokenBin(&n, LengthWidth == 1 || LengthWidth == 4 ? LengthWidth : 2);
    std::string t;
    const long long near = end_ - cur_;  // asking for the file's size would cost a system call each time
    if (ok && (n < near || n < FileSize64() - PosActual64())) {
        t.resize(n);
        LeeTokenBin(t.data(), n);
        Skip(1);
    } else {
        Posicionate64(FileSize64());  // a damaged length: nothing behind it makes sense
    }
    Deliver(v, t);
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(TDifTemps& v) { return *this >> v.segs; }

TFicheroZKV& TFicheroZKV::operator>>(TTemps& v) {
    if (mode_ & MF_Text) {
        Lee_Temps_GPX(Word().c_str(), v);
        return *this;
    }
    int nothing;
    return *this >> nothing >> v.Dia >> v.Mes >> v.Anyo >> v.Hora >> v.Minuto >> v.Segundo;
}
