#include "files/archives/Zip.h"

#include "base/TMonitorProc.h"
#include "files/archives/ArchiveReader.h"
#include "files/archives/TZipWrite.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/DiskPath.h"

#include <archive.h>
#include <archive_entry.h>
#include <zlib.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

std::shared_ptr<const TDirectorioArchivo> Directorio_Zip(const TStringNomFitx& zip,
                                                         DString* error = nullptr) {
    auto directorio = vMultipleFiles.Directorio(zip, error);
    if (!directorio || directorio->Clase() == TDirectorioArchivo::Tipo::Zip) return directorio;
    if (error) *error << zip << ": it is no zip file";
    return nullptr;
}

TStringNomFitx Dentro(const char* carpeta, const char* entrada) {
    TStringNomFitx nombre(carpeta);
    if (nombre.strlen() > 0) nombre.Set_Final_Slash();
    nombre.Texto() << entrada;
    return nombre;
}

// Whether so many bytes fit on the disk that holds the folder.
bool Hay_Sitio(const TStringNomFitx& carpeta, long long bytes, DString& error) {
    long long kb;
    if (!TFitxUtils::Disk_Free(carpeta, kb) || bytes >> 10 <= kb) return true;
    error << "Not enough free space in " << carpeta;
    return false;
}

}  // namespace

bool Es_Extension_Zip(const TStringNomFitx& f) {
    return f.es_extension("zip") || f.es_extension("apk") || f.es_extension("kmz");
}

bool TFicheroZKV_zip::Smell(const TStringNomFitx& f) { return Es_Extension_Zip(f.MainFile()); }

bool GetListaZipZSize(const TStringNomFitx& zip, VectorS<DString>& nombres, VectorS<long long>& tamanyos) {
    const auto directorio = Directorio_Zip(zip);
    if (!directorio) return false;
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        nombres.Anyade(e.Nombre);
        tamanyos.Anyade(e.Tamanyo);
    }
    return !directorio->Entradas().empty();
}

bool GetListaZip(const TStringNomFitx& zip, VectorS<DString>& nombres) {
    VectorS<long long> tamanyos;
    return GetListaZipZSize(zip, nombres, tamanyos);
}

bool GetListaZipZ(const TStringNomFitx& zip, VectorS<DString>& nombres) { return GetListaZip(zip, nombres); }

bool Verifica_ZIP(const TStringNomFitx& zip, TMonitorProc* monitor) {
    DString error;
    LectorArchivo lector;
    const auto directorio = Directorio_Zip(zip);
    if (!directorio || !lector.Abre(zip, error, directorio)) return false;
    std::vector<char> bloque(1 << 18);
    TMonitorProc::Start(monitor, static_cast<int>(directorio->Entradas().size()));
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        if (!lector.AbreEntrada(e, error)) return false;
        while (lector.Lee(bloque.data(), static_cast<long long>(bloque.size())) > 0)
            if (TMonitorProc::HayStop(monitor)) return false;
        if (!lector.CierraEntrada(error)) return false;
        TMonitorProc::Incre(monitor);
    }
    return true;
}

bool Verifica_ZIP_Unzipped(const TStringNomFitx& zip, const char* carpeta) {
    const auto directorio = Directorio_Zip(zip);
    if (!directorio) return false;
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        std::error_code ec;
        if (!fs::exists(Dentro(carpeta, e.Nombre).c_str(), ec)) return false;
    }
    return true;
}

bool Desen_ZIP_Monitor(const TStringNomFitx& zip, const char* carpeta, DString& error, TMonitorProc* monitor,
                       VectorS<DString>* extraidos) {
    const auto directorio = Directorio_Zip(zip, &error);
    LectorArchivo lector;
    if (!directorio || !lector.Abre(zip, error, directorio)) return false;
    if (directorio->Nombre_Malo().strlen() > 0) {
        error << zip << ": unsafe file name " << directorio->Nombre_Malo();
        return false;
    }
    long long total = 0;
    for (const TEntradaArchivo& e : directorio->Entradas()) total += e.Tamanyo;
    if (!Hay_Sitio(Dentro(carpeta, ""), total, error)) return false;
    if (TMonitorProc::HayStop(monitor)) {
        error << "Operation canceled";
        return false;
    }

    TMonitorProc::Start(monitor, static_cast<int>(directorio->Entradas().size()));
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        const TStringNomFitx destino = Dentro(carpeta, e.Nombre);
        if (!TFitxUtils::Crea_Carpeta(destino, !e.EsCarpeta())) {
            error << "Can't create path " << destino;
            return false;
        }
        if (!e.EsCarpeta()) {
            if (!lector.Extrae(e, destino, error, monitor)) return false;
            if (extraidos) extraidos->Anyade(destino);
        }
        if (monitor && !monitor->Incre()) {
            error << "Operation canceled";
            return false;
        }
    }
    return true;
}

bool Desenzipa(const TStringNomFitx& zip, TStringNomFitx& entrada, TStringNomFitx& salida, bool primero) {
    const auto directorio = Directorio_Zip(zip);
    if (!directorio) return false;
    DString nombre = entrada, error;
    nombre.Sustituye('\\', '/');
    const TEntradaArchivo* hallada = directorio->Busca(nombre);
    if (!hallada && primero)
        for (const TEntradaArchivo& e : directorio->Entradas())
            if (!hallada && !e.EsCarpeta()) hallada = &e;
    if (!hallada || hallada->EsCarpeta()) return false;

    const TStringNomFitx guardada = hallada->Nombre;
    TStringNomFitx destino = salida;
    if (destino.strlen() > 0 && std::strchr("/\\", destino[destino.strlen() - 1]))
        destino = Dentro(destino, guardada.nom_fitx_ext());
    LectorArchivo lector;
    if (!lector.Abre(zip, error, directorio) || !lector.Extrae(*hallada, destino, error)) return false;
    entrada = guardada;
    salida = destino;
    return true;
}

bool Enzipa(const TStringNomFitx& zip, const VectorS<TStringNomFitx>& ficheros,
            const VectorS<DString>& entradas) {
    TZipWrite escritor;
    DString error;
    if (ficheros.Numero() != entradas.Numero() || !escritor.Create(zip, error)) return false;
    for (int i = 0; i < ficheros.Numero(); ++i)
        if (!escritor.AddFile(entradas[i], ficheros[i], error)) return false;
    return escritor.CloseCreate();
}

bool Enzipa(const TStringNomFitx& zip, const VectorS<DString>& entradas,
            const VectorS<TStringNomFitx>& ficheros) {
    return Enzipa(zip, ficheros, entradas);
}

bool Enzipa(const TStringNomFitx& zip, const TStringNomFitx& fichero, const char* entrada) {
    VectorS<TStringNomFitx> ficheros;
    VectorS<DString> entradas;
    ficheros.Anyade(fichero);
    entradas.Anyade(DString(entrada));
    return Enzipa(zip, ficheros, entradas);
}

int ExecListaZip(const TStringNomFitx& zip, void* datos,
                 void (*f)(void*, const TStringNomFitx&, const char*, int, const unsigned char*)) {
    constexpr long long MAXIMO = 999999;
    DString error;
    LectorArchivo lector;
    const auto directorio = Directorio_Zip(zip);
    if (!directorio || !lector.Abre(zip, error, directorio)) return 0;
    std::vector<unsigned char> bytes(MAXIMO + 1);
    int numero = 0;
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        if (e.EsCarpeta() || e.Tamanyo > MAXIMO || !lector.AbreEntrada(e, error)) continue;
        long long n = 0;
        while (const long long mas = lector.Lee(&bytes[n], MAXIMO - n)) n += mas;
        if (!lector.CierraEntrada(error)) continue;
        bytes[n] = 0;
        f(datos, zip, e.Nombre, static_cast<int>(n), bytes.data());
        ++numero;
    }
    return numero;
}

bool Smell_StrInZIP(const TStringNomFitx& zip, const char* ext, const char* texto) {
    constexpr long long MAXIMO = 256000;
    DString error;
    LectorArchivo lector;
    const auto directorio = Directorio_Zip(zip);
    if (!directorio || !lector.Abre(zip, error, directorio)) return false;
    std::string bytes(MAXIMO, '\0');
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        if (!TStringNomFitx(e.Nombre).es_extension(ext) || !lector.AbreEntrada(e, error)) continue;
        long long n = 0;
        while (const long long mas = lector.Lee(&bytes[n], MAXIMO - n)) n += mas;
        if (std::string_view(bytes.data(), n).find(texto) != std::string_view::npos) return true;
    }
    return false;
}

namespace {

// A gzip file, unpacked as it is read. Its last bytes prove it whole.
class LectorGZ {
public:
    explicit LectorGZ(const TStringNomFitx& nombre) : gz_(gzopen(Ruta_Disco(nombre).c_str(), "rb")) {
        if (gz_) gzbuffer(gz_, 1 << 17);
    }
    ~LectorGZ() {
        if (gz_) gzclose_r(gz_);
    }
    LectorGZ(const LectorGZ&) = delete;
    LectorGZ& operator=(const LectorGZ&) = delete;

    bool Abierto() const { return gz_ && !gzdirect(gz_); }
    int Lee(void* buf, int n) { return gzread(gz_, buf, n); }  // -1: damaged
    long long Gastado() const { return gzoffset(gz_); }
    bool Entero() {
        int estado;
        gzerror(gz_, &estado);
        return estado == Z_OK || estado == Z_STREAM_END;
    }

private:
    gzFile gz_;
};

}  // namespace

bool Desen_GZ(const TStringNomFitx& gz, const TStringNomFitx& destino) {
    LectorGZ lector(gz);
    TFicheroZKV salida;
    if (!lector.Abierto() || !salida.Abre(destino, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario))
        return false;
    std::vector<char> bloque(1 << 18);
    int n;
    while ((n = lector.Lee(bloque.data(), static_cast<int>(bloque.size()))) > 0 &&
           salida.PonTokenBin(bloque.data(), n)) {
    }
    const bool bien = n == 0 && lector.Entero();
    return salida.CierraEx(bien) && bien;
}

bool Desen_TAR(const TStringNomFitx& tar, const char* entrada, const TStringNomFitx& destino) {
    DString error;
    return vMultipleFiles.Extrae(Dentro(tar, entrada), destino, error);
}

bool Desen_TAR_GZ(const TStringNomFitx& tgz, const char* carpeta, TMonitorProc* monitor) {
    struct Origen {
        LectorGZ gz;
        std::vector<char> bloque;
    } origen{LectorGZ(tgz), std::vector<char>(1 << 18)};
    std::error_code ec;
    if (!origen.gz.Abierto() || !fs::is_directory(Ruta_Disco(carpeta), ec)) return false;
    if (TMonitorProc::HayStop(monitor)) return false;

    const std::unique_ptr<archive, int (*)(archive*)> tar(archive_read_new(), archive_read_free);
    archive_read_support_format_tar(tar.get());
    auto lee = [](archive* a, void* o, const void** datos) -> la_ssize_t {
        Origen& origen = *static_cast<Origen*>(o);
        *datos = origen.bloque.data();
        const int n = origen.gz.Lee(origen.bloque.data(), static_cast<int>(origen.bloque.size()));
        if (n < 0) archive_set_error(a, EIO, "damaged");
        return n;
    };
    if (archive_read_open(tar.get(), &origen, nullptr, lee, nullptr) != ARCHIVE_OK) return false;

    const long long total = TFitxUtils::Tamanyo_Archivo_b(tgz);
    TMonitorProc::Start(monitor, 100);
    archive_entry* cabecera;
    int estado;
    for (int numero = 0;
         (estado = archive_read_next_header(tar.get(), &cabecera)) == ARCHIVE_OK || estado == ARCHIVE_WARN;
         ++numero) {
        const auto tipo = archive_entry_filetype(cabecera);
        if (archive_entry_hardlink(cabecera) || (tipo != AE_IFREG && tipo != AE_IFDIR)) continue;
        const char* guardado = archive_entry_pathname(cabecera);
        DString nombre(guardado), error;
        if (nombre == "." || nombre == "./") continue;
        if (!Limpia_Nombre_Entrada(nombre) || numero > 100000) return false;
        const TStringNomFitx destino = Dentro(carpeta, nombre);
        if (!Hay_Sitio(destino, archive_entry_size(cabecera), error) ||
            !TFitxUtils::Crea_Carpeta(destino, tipo == AE_IFREG))
            return false;
        if (tipo == AE_IFDIR) continue;

        TFicheroZKV salida;
        if (!salida.Abre(destino, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario)) return false;
        const void* datos;
        size_t n;
        la_int64_t pos;
        int trozo;
        bool bien = true;
        while (bien && (trozo = archive_read_data_block(tar.get(), &datos, &n, &pos)) == ARCHIVE_OK) {
            bien = salida.Posicionate64(pos) && salida.PonTokenBin(datos, static_cast<long long>(n));
            if (monitor) {
                const int avance =
                    total > 0 ? static_cast<int>(origen.gz.Gastado() * 100 / total) - monitor->Posicion : 0;
                bien = monitor->Incre(std::max(avance, 0)) && bien;
            }
        }
        // A sparse file may end in a gap, for which no block comes.
        bien = bien && trozo == ARCHIVE_EOF && salida.Posicionate64(archive_entry_size(cabecera)) &&
               salida.SetEndOfFile();
        if (!salida.CierraEx(bien) || !bien) return false;
    }
    // What follows the last file must unpack too: only then is the whole archive good.
    int n = 1;
    while (estado == ARCHIVE_EOF && n > 0)
        n = origen.gz.Lee(origen.bloque.data(), static_cast<int>(origen.bloque.size()));
    return estado == ARCHIVE_EOF && n == 0 && origen.gz.Entero();
}

TZiperReaderT::TZiperReaderT(const TStringNomFitx& ruta, bool anyade_zip, bool conserva_nombre,
                             const char* carpeta) {
    TEntradaArchivo entrada;
    TStringNomFitx nombre = ruta;
    if (!vMultipleFiles.Busca(nombre, nom_zip, entrada)) {
        if (!anyade_zip) return;
        nombre = ruta.npath();
        nombre.Texto() << ".zip/" << ruta.nom_fitx_ext();
        if (!vMultipleFiles.Busca(nombre, nom_zip, entrada)) return;
    }
    if (!carpeta || !*carpeta || std::strcmp(carpeta, ".") == 0) {
        carpeta_ = Dentro(Nombre_Temporal(), "");
    } else {
        DString unica;
        unica.RandomText(10);
        carpeta_ = Dentro(Dentro(carpeta, unica), "");
    }
    const TStringNomFitx guardada = entrada.Nombre;
    nom_fitx = Dentro(carpeta_, guardada.nom_fitx_ext());
    if (!conserva_nombre) nom_fitx.Set_nom_fitx_sinext("temp");
    DString error;
    abierto = TFitxUtils::Crea_Carpeta(carpeta_) && vMultipleFiles.Extrae(nombre, nom_fitx, error);
    if (!abierto) nom_fitx = "";
}

TZiperReaderT::~TZiperReaderT() {
    std::error_code ec;
    if (carpeta_.strlen() > 0) fs::remove_all(carpeta_.c_str(), ec);
}
