#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "base/TTemps.h"
#include "files/TFicheroZKV.h"

// Numbers, texts and times, as bytes or as words.

void TFicheroZKV::SetModoToken(bool binario) {
    modo_ = (modo_ & ~(MF_Texto | MF_Binario)) | (binario ? MF_Binario : MF_Texto);
}

void TFicheroZKV::SetVersion(int version) {
    Version = version;
    if (!(modo_ & MF_Version) || !(modo_ & (MF_Escribe | MF_Anyade | MF_EnSitio))) return;
    const long long pos = PosActual64();
    Posicionate64(0);
    Escribe(&version, sizeof version);
    if (pos > PosActual64()) Posicionate64(pos);
}

int TFicheroZKV::fprintf(const char* formato, ...) {
    char corto[1024];
    va_list args, otra;
    va_start(args, formato);
    va_copy(otra, args);
    const int n = std::vsnprintf(corto, sizeof corto, formato, args);
    va_end(args);
    bool bien = n >= 0;
    if (n < static_cast<int>(sizeof corto)) {
        bien = bien && Escribe(corto, n);
    } else {
        std::string largo(n + 1, '\0');
        std::vsnprintf(largo.data(), largo.size(), formato, otra);
        bien = Escribe(largo.data(), n);
    }
    va_end(otra);
    return bien ? n : -1;
}

// Writing

TFicheroZKV& TFicheroZKV::PonTexto(const char* t, long long n) {
    if (modo_ & MF_Texto) {
        Escribe(t, n);
        if (Separador) Escribe(&Separador, 1);
        return *this;
    }
    const long long cabe = AnchoLongitud == 1 ? 255 : AnchoLongitud == 4 ? 0x7fffffff : 32767;
    const int largo = static_cast<int>(std::min(n, cabe));
    Escribe(&largo, AnchoLongitud == 1 || AnchoLongitud == 4 ? AnchoLongitud : 2);
    Escribe(t, largo);
    Escribe("", 1);
    return *this;
}

TFicheroZKV& TFicheroZKV::PonNumero(long long v) {
    char t[24];
    return PonTexto(t, std::to_chars(t, std::end(t), v).ptr - t);
}

TFicheroZKV& TFicheroZKV::PonNumero(unsigned long long v) {
    char t[24];
    return PonTexto(t, std::to_chars(t, std::end(t), v).ptr - t);
}

TFicheroZKV& TFicheroZKV::PonNumero(double v) {
    char t[330];
    return PonTexto(t, std::to_chars(t, std::end(t), v, std::chars_format::fixed, 1).ptr - t);
}

TFicheroZKV& TFicheroZKV::operator<<(char v) {
    Escribe(&v, 1);
    if (modo_ & MF_Texto && Separador) Escribe(&Separador, 1);
    return *this;
}

TFicheroZKV& TFicheroZKV::operator<<(const char* v) { return PonTexto(v ? v : "", v ? std::strlen(v) : 0); }

TFicheroZKV& TFicheroZKV::operator<<(const TDifTemps& v) { return *this << v.segs; }

TFicheroZKV& TFicheroZKV::operator<<(const TTemps& v) {
    if (modo_ & MF_Texto) {
        DString t;
        v.A_str_GPX(t);
        return *this << t;
    }
    return *this << 0 << v.Dia << v.Mes << v.Anyo << v.Hora << v.Minuto << v.Segundo;
}

// Reading

std::string TFicheroZKV::Palabra() {
    SaltaMarca();
    auto separa = [](unsigned char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    while ((cur_ < fin_ || Rellena()) && separa(*cur_)) ++cur_;
    std::string t;
    while ((cur_ < fin_ || Rellena()) && !separa(*cur_)) t += static_cast<char>(*cur_++);
    if (cur_ < fin_) ++cur_;
    return t;
}

long long TFicheroZKV::CogeEntero() {
    const std::string t = Palabra();
    if (!t.empty() && t[0] != '-') {
        unsigned long long n = 0;
        std::from_chars(t.data() + (t[0] == '+'), t.data() + t.size(), n);
        return static_cast<long long>(n);
    }
    long long n = 0;
    std::from_chars(t.data(), t.data() + t.size(), n);
    return n;
}

double TFicheroZKV::CogeReal() { return Datof(Palabra().c_str()); }

TFicheroZKV& TFicheroZKV::operator>>(bool& v) {
    unsigned char c;
    Coge(c);
    v = c != 0;
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(char& v) {
    if (modo_ & MF_Texto)
        v = Palabra()[0];
    else if (LeeHasta(&v, 1) != 1)
        v = 0;
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(DString& v) {
    if (modo_ & MF_Texto) {
        Entrega(v, Palabra());
        return *this;
    }
    unsigned n = 0;
    const bool bien = LeeTokenBin(&n, AnchoLongitud == 1 || AnchoLongitud == 4 ? AnchoLongitud : 2);
    std::string t;
    const long long cerca = fin_ - cur_;  // asking for the file's size would cost a system call each time
    if (bien && (n < cerca || n < FileSize64() - PosActual64())) {
        t.resize(n);
        LeeTokenBin(t.data(), n);
        Skip(1);
    } else {
        Posicionate64(FileSize64());  // a damaged length: nothing behind it makes sense
    }
    Entrega(v, t);
    return *this;
}

TFicheroZKV& TFicheroZKV::operator>>(TDifTemps& v) { return *this >> v.segs; }

TFicheroZKV& TFicheroZKV::operator>>(TTemps& v) {
    if (modo_ & MF_Texto) {
        Lee_Temps_GPX(Palabra().c_str(), v);
        return *this;
    }
    int nada;
    return *this >> nada >> v.Dia >> v.Mes >> v.Anyo >> v.Hora >> v.Minuto >> v.Segundo;
}
