#include "files/TFicheroZKV.h"

#include <sys/stat.h>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <exception>

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/io/ByteSources.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"

// Opening, closing, the window over the file, and blocks of bytes.

std::function<bool(const char*, TBuferFitx&, int&, DString&, TMonitorProc*)> AbreHTTP;

static constexpr long long tam_ventana = 65536;

static bool EsHTTP(const char* nombre) {
    return Dstrncmpi(nombre, "http://", 7) == 0 || Dstrncmpi(nombre, "https://", 8) == 0;
}

TFicheroZKV::~TFicheroZKV() {
    if (abierto_) CierraEx(std::uncaught_exceptions() <= excepciones_);
}

void TFicheroZKV::ComposeStringError(DString& error, int modo, const TStringNomFitx& nombre, TMonitorProc*) {
    const std::string ruta = Ruta_Disco(nombre);
    struct stat st;
    const bool existe = stat(ruta.c_str(), &st) == 0;
    const char* formato = TIdiomaDefGPS::DudazUZI[50];  // "File not found: %s"
    if (!existe && !(modo & (MF_Escribe | MF_Anyade)) && std::strstr(formato, "%s")) {
        error << DString().Dsprintf(formato, nombre.c_str());
        return;
    }
    error << "Can't open file " << nombre;
    if (existe && S_ISDIR(st.st_mode))
        error << ": it is a folder";
    else if (existe && modo & (MF_Escribe | MF_Anyade | MF_EnSitio) && Solo_Lectura(ruta.c_str()))
        error << ": it is read-only";
}

std::unique_ptr<TFuenteBytes> TFicheroZKV::Busca_Fuente(const TStringNomFitx& nombre, int modo,
                                                        DString& error, TMonitorProc* monitor) {
    const bool solo_lee = !(modo & (MF_Escribe | MF_Anyade | MF_EnSitio));
    DString motivo, remoto;
    if (EsHTTP(nombre.c_str())) {
        TBuferFitx datos;
        int n = 0;
        if (solo_lee && AbreHTTP && AbreHTTP(nombre.c_str(), datos, n, motivo, monitor))
            return std::make_unique<TFuenteMemoria>(std::move(datos), n);
        if (!solo_lee) motivo = "it can only be read";
    } else if (TFicheroZKV_FTP::SmellFTPPath_ZKV(nombre, &remoto)) {
        if (auto fuente = TFicheroZKV_FTP::Abre(remoto.c_str(), modo, motivo, monitor)) return fuente;
    } else {
        const std::string ruta = Ruta_Disco(nombre);
        int numero = 0;
        if (auto fuente = Abre_Fuente_Disco(ruta, modo, numero)) return fuente;
        motivo = numero == EWOULDBLOCK ? "it is being written" : std::strerror(numero);
        if (numero == ENOENT || numero == ENOTDIR) {
            const TStringNomFitx completo(ruta.c_str());
            TStringNomFitx archivo;
            DString entrada;
            if (vMultipleFiles.Separa(completo, archivo, entrada)) {
                motivo = solo_lee ? "" : "files inside archives can only be read";
                if (solo_lee)
                    if (auto fuente = vMultipleFiles.Abre(completo, motivo, monitor)) return fuente;
            } else if (solo_lee) {
                ComposeStringError(error, modo, nombre, monitor);
                return nullptr;
            }
        }
    }
    error << "Can't open file " << nombre;
    if (motivo.strlen()) error << ": " << motivo;
    return nullptr;
}

bool TFicheroZKV::Abre(const TStringNomFitx& nombre, int modo, DString* error, TMonitorProc* monitor) {
    DString motivo;
    std::unique_ptr<TFuenteBytes> fuente;
    if (abierto_)
        motivo = " file already oppened.";
    else
        fuente = Busca_Fuente(nombre, modo, motivo, monitor);
    if (!fuente) {
        if (error) *error << motivo;
        return false;
    }
    Abre_Fuente(std::move(fuente), modo, nombre);
    persistente_ = !EsHTTP(nombre.c_str());
    if (modo & MF_Anyade) Posicionate64(FileSize64());
    const bool nuevo = modo & (MF_Escribe | MF_Anyade) && PosActual64() == 0;
    if (modo & MF_Version && modo & MF_Lee)
        *this >> Version;
    else if (nuevo && modo & MF_Texto && !(modo & MF_SinBOM))
        Guarda_BOM(TCodePageHelper::Normaliza(0));
    return true;
}

void TFicheroZKV::Abre_Fuente(std::unique_ptr<TFuenteBytes> fuente, int modo, const TStringNomFitx& nombre) {
    fuente_ = std::move(fuente);
    modo_ = modo;
    nombre_ = nombre;
    if (!ventana_) ventana_ = std::make_unique_for_overwrite<unsigned char[]>(tam_ventana);
    ini_ = ventana_.get();
    tope_ = modo & (MF_Escribe | MF_Anyade | MF_EnSitio) ? ini_ + tam_ventana : ini_;
    Mueve_Ventana(0);
    suc0_ = suc1_ = nullptr;
    if (marca_) Codepage = 0;  // it was the last file's
    devolviendo_ = persistente_ = marca_ = fallo_ = false;
    lineas_ = Version = 0;
    ini_linea_ = -1;
    pos_linea_ = 0;
    motivo_ = "";
    excepciones_ = std::uncaught_exceptions();
    abierto_ = true;
}

bool TFicheroZKV::CierraEx(bool guardar, DString* error) {
    if (!abierto_) return false;
    Suelta_Devuelto();
    Vacia_Ventana();
    DString motivo = motivo_;
    const bool bien = fuente_->Cierra(guardar && !fallo_, motivo) && !(guardar && fallo_);
    fuente_ = nullptr;
    abierto_ = false;
    ini_ = cur_ = fin_ = tope_ = nullptr;
    base_ = 0;
    if ((!bien || fallo_) && error) {
        *error << "Error writing file " << nombre_;
        if (motivo.strlen()) *error << ": " << motivo;
    }
    return bien;
}

// The window

void TFicheroZKV::Falla(const char* motivo) {
    if (!fallo_) motivo_ = motivo;
    fallo_ = true;
}

void TFicheroZKV::Mueve_Ventana(long long pos) {
    base_ = pos;
    cur_ = fin_ = ini_;
}

bool TFicheroZKV::Vacia_Ventana() {
    if (!suc1_) return !fallo_;
    errno = 0;
    if (!fuente_->Escribe(base_ + (suc0_ - ini_), suc0_, suc1_ - suc0_))
        Falla(errno ? std::strerror(errno) : "");
    suc0_ = suc1_ = nullptr;
    return !fallo_;
}

bool TFicheroZKV::Rellena() {
    if (devolviendo_) {
        Suelta_Devuelto();
        if (cur_ < fin_) return true;
    }
    if (!abierto_ || !Vacia_Ventana()) return false;
    const long long pos = PosActual64(), n = fuente_->Lee(pos, ini_, tam_ventana);
    if (n == 0) return false;  // the window stays as it was
    Mueve_Ventana(pos);
    if (n > 0) fin_ = ini_ + n;
    return n > 0;
}

bool TFicheroZKV::EscribeLento(const char* p, long long n) {
    if (!abierto_ || n < 0 || !(modo_ & (MF_Escribe | MF_Anyade | MF_EnSitio))) return false;
    Suelta_Devuelto();
    if (n >= tam_ventana && !FuncOut) {
        const long long pos = PosActual64();
        if (!Vacia_Ventana()) return false;
        errno = 0;
        if (!fuente_->Escribe(pos, p, n)) Falla(errno ? std::strerror(errno) : "");
        Mueve_Ventana(pos + n);
        return !fallo_;
    }
    while (n > 0) {
        if (cur_ == tope_) {
            if (!Vacia_Ventana()) return false;
            Mueve_Ventana(PosActual64());
        }
        const long long k = std::min<long long>(n, tope_ - cur_);
        std::memcpy(cur_, p, k);
        if (FuncOut && !FuncOut(DatosFuncOut, reinterpret_cast<char*>(cur_), static_cast<int>(k))) {
            Falla("refused");
            return false;
        }
        Escrito(k);
        p += k, n -= k;
    }
    return !fallo_;
}

// Size and position

long long TFicheroZKV::FileSize64() {
    if (!abierto_) return 0;
    const long long en_fuente = fuente_->Tamanyo();
    return suc1_ ? std::max(en_fuente, base_ + (suc1_ - ini_)) : en_fuente;
}

int TFicheroZKV::FileSize() { return static_cast<int>(std::min<long long>(FileSize64(), INT_MAX)); }
int TFicheroZKV::PosActual() const { return static_cast<int>(std::min<long long>(PosActual64(), INT_MAX)); }

bool TFicheroZKV::eof() {
    if (cur_ < fin_) return false;
    Suelta_Devuelto();
    return cur_ == fin_ && PosActual64() >= FileSize64();
}

bool TFicheroZKV::Posicionate64(long long pos) {
    if (!abierto_ || pos < 0) return false;
    Suelta_Devuelto();
    if (pos == 0) lineas_ = 0;
    // A text read from the start looks for its mark there, and does so when the window is empty.
    if (pos >= base_ && pos <= base_ + (fin_ - ini_) && !(pos == 0 && modo_ & MF_Texto)) {
        cur_ = ini_ + (pos - base_);
        return true;
    }
    const long long fin = modo_ & (MF_Escribe | MF_Anyade | MF_EnSitio) ? pos : std::min(pos, FileSize64());
    if (!Vacia_Ventana()) return false;
    Mueve_Ventana(fin);
    return fin == pos;
}

bool TFicheroZKV::SetEndOfFile() {
    if (!abierto_) return false;
    Suelta_Devuelto();
    const long long pos = PosActual64();
    if (!Vacia_Ventana()) return false;
    Mueve_Ventana(pos);
    return fuente_->Corta(pos);
}

// Blocks

long long TFicheroZKV::LeeHasta(void* buf, long long n) {
    char* p = static_cast<char*>(buf);
    long long falta = n;
    while (falta > 0) {
        if (cur_ == fin_) {
            Suelta_Devuelto();
            if (cur_ == fin_ && falta >= tam_ventana && abierto_ && Vacia_Ventana()) {
                const long long pos = PosActual64(), k = fuente_->Lee(pos, p, falta);
                Mueve_Ventana(pos + std::max(k, 0LL));
                return n - falta + std::max(k, 0LL);
            }
            if (cur_ == fin_ && !Rellena()) break;
        }
        const long long k = std::min<long long>(falta, fin_ - cur_);
        std::memcpy(p, cur_, k);
        cur_ += k, p += k, falta -= k;
    }
    return n - falta;
}

// Runs `f` over blocks of `paso` bytes, each one step of the monitor.
template <class F>
static bool Por_Pasos(long long n, TMonitorProc* monitor, int paso, F f) {
    if (!monitor) return f(0, n);
    const long long bloque = paso > 0 ? paso : tam_ventana;
    if (monitor->HayStop()) return false;
    monitor->Start(static_cast<int>(std::min<long long>((n + bloque - 1) / bloque, INT_MAX)));
    for (long long i = 0; i < n; i += bloque)
        if (!f(i, std::min(bloque, n - i)) || !monitor->Incre()) return false;
    return true;
}

bool TFicheroZKV::LeeTokenBin(void* buf, long long n, TMonitorProc* monitor, int paso) {
    return Por_Pasos(n, monitor, paso,
                     [&](long long i, long long k) { return LeeHasta(static_cast<char*>(buf) + i, k) == k; });
}

bool TFicheroZKV::PonTokenBin(const void* buf, long long n, TMonitorProc* monitor, int paso) {
    return Por_Pasos(n, monitor, paso,
                     [&](long long i, long long k) { return Escribe(static_cast<const char*>(buf) + i, k); });
}

bool TFicheroZKV::LeeBytesPos(long long pos, void* buf, long long n) {
    return Posicionate64(pos) && LeeTokenBin(buf, n);
}

bool TFicheroZKV::CopyFileData(TFicheroZKV& destino, long long n, TMonitorProc* monitor, bool) {
    const int paso = 1 << 18;
    const auto bloque = std::make_unique_for_overwrite<char[]>(paso);
    auto copia = [&](long long, long long k) {
        return LeeTokenBin(bloque.get(), k) && destino.PonTokenBin(bloque.get(), k);
    };
    if (monitor) return Por_Pasos(n, monitor, paso, copia);
    for (; n > 0; n -= paso)
        if (!copia(0, std::min<long long>(n, paso))) return false;
    return true;
}

bool TFicheroZKV::MoveBytesEnd(long long ini, long long despl, int bloque, long long fin) {
    if (fin < 0) fin = FileSize64();
    if (!abierto_ || ini < 0 || ini > fin || ini + despl < 0) return false;
    const long long paso = bloque > 0 ? bloque : tam_ventana;
    std::vector<char> buf(std::min(paso, fin - ini));
    auto mueve = [&](long long pos, long long n) {
        return LeeBytesPos(pos, buf.data(), n) && Posicionate64(pos + despl) && PonTokenBin(buf.data(), n);
    };
    if (despl > 0) {
        for (long long resto = fin - ini; resto > 0; resto -= std::min(paso, resto))
            if (!mueve(ini + std::max(resto - paso, 0LL), std::min(paso, resto))) return false;
        return true;
    }
    for (long long pos = ini; pos < fin; pos += paso)
        if (!mueve(pos, std::min(paso, fin - pos))) return false;
    buf.assign(std::min(paso, -despl), 0);
    if (!Posicionate64(fin + despl)) return false;
    for (long long resto = -despl; resto > 0; resto -= paso)
        if (!PonTokenBin(buf.data(), std::min(paso, resto))) return false;
    return true;
}

long long TFicheroZKV::GetMultipleFilePos(const TStringNomFitx& nombre, long long& tam) {
    TStringNomFitx archivo;
    TEntradaArchivo entrada;
    if (abierto_ || !vMultipleFiles.Busca(nombre, archivo, entrada) || entrada.Pos < 0) return -1;
    if (!Abre(archivo, MF_Lee | MF_Binario) || !Posicionate64(entrada.Pos)) return -1;
    tam = entrada.Tamanyo;
    return entrada.Pos;
}
