#pragma once
#include <bit>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "files/codecs/Compression.h"

class TMonitorProc;
class TTemps;
struct TDifTemps;

// Where the bytes of a file come from and go to: a file on disk, an entry of an archive,
// a transfer. A `TFicheroZKV` owns one and asks it for large blocks; positions may jump.
// It serves one thread at a time.
class TFuenteBytes {
public:
    virtual ~TFuenteBytes() = default;
    virtual long long Tamanyo() = 0;
    // The number of bytes read, fewer than n only at the end; -1 for an error.
    virtual long long Lee(long long pos, void* buf, long long n) = 0;
    // All bytes or false; behind the end the file grows. Sources that are only read leave these two.
    virtual bool Escribe(long long /*pos*/, const void* /*buf*/, long long /*n*/) { return false; }
    virtual bool Corta(long long /*tam*/) { return false; }
    // Called once. False adds the reason: then nothing was kept. Without `guardar` nothing is to be kept.
    virtual bool Cierra(bool guardar, DString& error) { return (void)guardar, (void)error, true; }
};

// One open file of any kind, for one thread at a time.
//
// Names: a plain file; an entry of an archive ("A/E", "A\E", "A!E" or "A!/E", read only); "http://..." and
// "https://..." (the whole reply); "FTP1:..." through the registered session.
// Numbers in files are little-endian. Text tokens never depend on the locale.
// Saving over an existing file fills NAME.$$$ and moves it over the old one when all is written, so the old
// file stays whole whatever happens before. The destructor saves too, unless a write failed or an exception
// is on its way; only `CierraEx` tells whether it worked.
class TFicheroZKV {
public:
    // The bits of a mode. Everyday ones: 9, 10 read, write text; 17, 18 binary; 20 append binary;
    // 137, 145 change in place; 146 create, reading and writing; 266, 274 safe saving.
    // 1024, 4096, 8192 are accepted and mean nothing.
    enum : int {
        MF_Lee = 1,      // an existing file
        MF_Escribe = 2,  // a new one, or in place of the old one
        MF_Anyade = 4,   // at the end, created when missing
        MF_Texto = 8,    // tokens as text
        MF_Binario = 16,
        MF_EnSitio = 128,   // read and write: with MF_Lee the content stays, with MF_Escribe it goes
        MF_Seguro = 256,    // on the disk before it takes the old one's place
        MF_Version = 512,   // an int32 stands first: `Version`
        MF_SinBOM = 16384,  // no byte-order mark
    };

    TFicheroZKV() = default;
    virtual ~TFicheroZKV();
    TFicheroZKV(const TFicheroZKV&) = delete;
    TFicheroZKV& operator=(const TFicheroZKV&) = delete;

    bool Abre(const TStringNomFitx& nombre, int modo, DString* error = nullptr, TMonitorProc* = nullptr);
    // False: not all could be written, or no file was open. Without `guardar` the old file stays, and a new
    // one goes.
    bool CierraEx(bool guardar = true, DString* error = nullptr);
    bool Abierto() const { return abierto_; }
    int Modo() const { return modo_; }
    const TStringNomFitx& Nombre() const { return nombre_; }
    bool IsFilePersistent() const { return persistente_; }  // can be opened again by its name

    // Size and position, in bytes. The 32-bit forms answer at most 2147483647.
    int FileSize();
    long long FileSize64();
    int PosActual() const;
    long long PosActual64() const { return base_ + (cur_ - ini_); }
    bool eof();  // nothing is left to read
    bool Posicionate(int pos) { return Posicionate64(pos); }
    bool Posicionate64(long long pos);  // beyond the end only where one writes: the gap reads as zeros
    bool Skip(long long n) { return Posicionate64(PosActual64() + n); }
    bool SetEndOfFile();  // cuts at the position

    // Blocks; false when not all n bytes were moved. A monitor is started anew, counts every `paso` bytes and
    // may cancel.
    bool LeeTokenBin(void* buf, long long n, TMonitorProc* = nullptr, int paso = 0);
    bool PonTokenBin(const void* buf, long long n, TMonitorProc* = nullptr, int paso = 0);
    long long LeeHasta(void* buf, long long n);               // as many as there are -> how many
    bool LeeBytesPos(long long pos, void* buf, long long n);  // goes there first
    // From this position to that of the other file.
    bool CopyFileData(TFicheroZKV& destino, long long n, TMonitorProc* = nullptr, bool = false);
    // Moves the bytes from `ini` to `fin` (-1: the end) by `despl`, in blocks. Towards the start, the room
    // left at the end is filled with zeros.
    bool MoveBytesEnd(long long ini, long long despl, int bloque, long long fin = -1);

    // Opens the archive that holds this file, at the file's first byte. Negative, and nothing opened, when it
    // is in none or can't be read in place.
    long long GetMultipleFilePos(const TStringNomFitx& nombre, long long& tam);

    static void ComposeStringError(DString& error, int modo, const TStringNomFitx& nombre,
                                   TMonitorProc* = nullptr);

    // Lines. They come trimmed and in the program's code page.
    // get_linea: the next one that says something, without its comment (";..."), at most max - 1 bytes; "" at
    // the end, and for a line "VOID". It answers the line's number.
    int get_linea(DString& linea, int max = -1);
    bool get_linea_CR(DString& linea);  // the next one, maybe empty; false at the end
    void Lee_Todo_Str(DString& texto);  // the whole rest as it is
    unsigned char fgetc() { return cur_ < fin_ ? *cur_++ : FgetcLento(); }  // 255 at the end
    void Unget(char c);             // read again first, the last pushed first
    void Unget(const char* texto);  // right after a line was read, this is a line too
    bool Lee_BOM();                 // skips a byte-order mark at the start and takes its code page
    bool Guarda_BOM(int codepage);  // only for 65001 and at position 0
    int fprintf(const char* formato, ...) __attribute__((format(printf, 2, 3)));  // bytes written, -1

    // Tokens. Binary: numbers in their own width; a text as its length (`AnchoLongitud` bytes, at most 32767
    // with 2), its bytes and a zero; times as 28 bytes. Text: decimal, floats with one decimal, each followed
    // by `Separador` unless that is 0. `long` has 8 bytes here and 4 in the files, so it isn't taken.
    void SetModoToken(bool binario);
    TFicheroZKV& operator<<(bool v) { return Pon(static_cast<unsigned char>(v)); }
    TFicheroZKV& operator<<(char v);
    TFicheroZKV& operator<<(signed char v) { return Pon(v); }
    TFicheroZKV& operator<<(unsigned char v) { return Pon(v); }
    TFicheroZKV& operator<<(short v) { return Pon(v); }
    TFicheroZKV& operator<<(unsigned short v) { return Pon(v); }
    TFicheroZKV& operator<<(int v) { return Pon(v); }
    TFicheroZKV& operator<<(unsigned v) { return Pon(v); }
    TFicheroZKV& operator<<(long long v) { return Pon(v); }
    TFicheroZKV& operator<<(unsigned long long v) { return Pon(v); }
    TFicheroZKV& operator<<(float v) { return Pon(v); }
    TFicheroZKV& operator<<(double v) { return Pon(v); }
    TFicheroZKV& operator<<(const char* v);
    TFicheroZKV& operator<<(const CDString& v) { return PonTexto(v.c_str(), v.strlen()); }
    TFicheroZKV& operator<<(const TTemps& v);
    TFicheroZKV& operator<<(const TDifTemps& v);
    TFicheroZKV& operator<<(long) = delete;
    TFicheroZKV& operator<<(unsigned long) = delete;
    template <class T>
    TFicheroZKV& operator<<(const T*) = delete;

    // At the end of the file values are 0 and texts empty.
    TFicheroZKV& operator>>(bool& v);
    TFicheroZKV& operator>>(char& v);
    TFicheroZKV& operator>>(signed char& v) { return Coge(v); }
    TFicheroZKV& operator>>(unsigned char& v) { return Coge(v); }
    TFicheroZKV& operator>>(short& v) { return Coge(v); }
    TFicheroZKV& operator>>(unsigned short& v) { return Coge(v); }
    TFicheroZKV& operator>>(int& v) { return Coge(v); }
    TFicheroZKV& operator>>(unsigned& v) { return Coge(v); }
    TFicheroZKV& operator>>(long long& v) { return Coge(v); }
    TFicheroZKV& operator>>(unsigned long long& v) { return Coge(v); }
    TFicheroZKV& operator>>(float& v) { return Coge(v); }
    TFicheroZKV& operator>>(double& v) { return Coge(v); }
    TFicheroZKV& operator>>(DString& v);
    TFicheroZKV& operator>>(TTemps& v);
    TFicheroZKV& operator>>(TDifTemps& v);
    TFicheroZKV& operator>>(long&) = delete;
    TFicheroZKV& operator>>(unsigned long&) = delete;

    char Separador = ' ';
    int AnchoLongitud = 2;
    int Codepage = 0;  // what the file's texts are written in; 0: no conversion, 1: the 8-bit page
    int Version = 0;
    void SetVersion(int version);  // writes it too in a file that begins with one

    // Sees every block before it is written, and may change it; 0 fails the write. Null: disconnected.
    int (*FuncOut)(void* datos, char* buf, int n) = nullptr;
    void* DatosFuncOut = nullptr;

protected:
    // Takes over a source that is open already; `nombre` is only for messages.
    void Abre_Fuente(std::unique_ptr<TFuenteBytes> fuente, int modo, const TStringNomFitx& nombre = {});
    bool Vacia_Ventana();  // writes what is still to be written

    std::unique_ptr<TFuenteBytes> fuente_;

private:
    template <class T>
    TFicheroZKV& Pon(T v);
    template <class T>
    TFicheroZKV& Coge(T& v);
    TFicheroZKV& PonNumero(long long v);
    TFicheroZKV& PonNumero(unsigned long long v);
    TFicheroZKV& PonNumero(double v);
    TFicheroZKV& PonTexto(const char* t, long long n);
    std::string Palabra();
    long long CogeEntero();
    double CogeReal();

    std::unique_ptr<TFuenteBytes> Busca_Fuente(const TStringNomFitx& nombre, int modo, DString& error,
                                               TMonitorProc*);
    void Mueve_Ventana(long long pos);
    bool Rellena();  // false: nothing is left to read
    bool Escribe(const void* p, long long n);
    bool EscribeLento(const char* p, long long n);
    void Escrito(long long n);  // behind the position stand new bytes
    void Falla(const char* motivo);
    void Empuja(std::string texto);
    void Suelta_Devuelto();
    bool Repite_Linea(std::string_view t);
    unsigned char FgetcLento();
    void SaltaMarca();
    template <bool con_comentario>
    bool LineaEntera(DString& linea, int cabe);
    int Tramo(std::string_view& t, size_t cabe, bool hasta_comentario);
    void FinLinea(int fin);
    bool LineaUTF16(DString& linea);
    void Entrega(DString& linea, std::string_view t);

    // The window: bytes of the file in memory, [ini_, fin_), with the position at cur_; one may write up to
    // tope_. ini_ stands at base_ in the file; [suc0_, suc1_) has still to be written.
    unsigned char *ini_ = nullptr, *cur_ = nullptr, *fin_ = nullptr, *tope_ = nullptr;
    unsigned char *suc0_ = nullptr, *suc1_ = nullptr;
    long long base_ = 0;
    TBuferFitx ventana_;

    // Texts pushed back are a window of their own; the file's one waits here meanwhile.
    struct Espera {
        unsigned char *ini, *cur, *fin, *tope;
        long long base;
    } espera_{};
    std::string devuelto_;
    bool devolviendo_ = false;

    std::string acumulado_;  // a line that began in an earlier window
    int lineas_ = 0;
    // where the text of the last line read began, and where it ended
    long long ini_linea_ = -1, pos_linea_ = 0;

    bool abierto_ = false, persistente_ = false, marca_ = false, fallo_ = false;
    int modo_ = 0, excepciones_ = 0;
    DString motivo_;  // of the first failed write
    TStringNomFitx nombre_;
};

// The parts that run once a number.

inline void TFicheroZKV::Escrito(long long n) {
    if (!suc1_) suc0_ = suc1_ = cur_;
    if (cur_ < suc0_) suc0_ = cur_;
    cur_ += n;
    if (cur_ > suc1_) suc1_ = cur_;
    if (cur_ > fin_) fin_ = cur_;
}

inline bool TFicheroZKV::Escribe(const void* p, long long n) {
    if (tope_ - cur_ < n || FuncOut) return EscribeLento(static_cast<const char*>(p), n);
    if (n) std::memcpy(cur_, p, n);
    Escrito(n);
    return true;
}

template <class T>
TFicheroZKV& TFicheroZKV::Pon(T v) {
    static_assert(std::endian::native == std::endian::little);
    if (!(modo_ & MF_Texto))
        Escribe(&v, sizeof v);
    else if constexpr (std::is_floating_point_v<T>)
        PonNumero(static_cast<double>(v));
    else if constexpr (std::is_signed_v<T>)
        PonNumero(static_cast<long long>(v));
    else
        PonNumero(static_cast<unsigned long long>(v));
    return *this;
}

template <class T>
TFicheroZKV& TFicheroZKV::Coge(T& v) {
    if (modo_ & MF_Texto) {
        if constexpr (std::is_floating_point_v<T>)
            v = static_cast<T>(CogeReal());
        else
            v = static_cast<T>(CogeEntero());
    } else if (fin_ - cur_ >= static_cast<long long>(sizeof v)) {
        std::memcpy(&v, cur_, sizeof v);
        cur_ += sizeof v;
    } else if (!LeeTokenBin(&v, sizeof v)) {
        v = 0;
    }
    return *this;
}

// Fetches a URL whole; the network room fills it in.
extern std::function<bool(const char* url, TBuferFitx& datos, int& n, DString& error, TMonitorProc*)>
    AbreHTTP;
