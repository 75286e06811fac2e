#include "files/archives/TZipWrite.h"

#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/archives/ZipCallbacks.h"
#include "files/io/TFicheroZKVdatos.h"

#include <minizip/zip.h>
#include <zlib.h>

#include <climits>
#include <unordered_set>

struct TZipWrite::Obra {
    TFicheroZKV fichero;
    zipFile zip = nullptr;
    std::unordered_set<std::string> nombres;
    bool fallo = false;

    ~Obra() {
        if (zip) zipClose(zip, nullptr);
        fichero.CierraEx(false);
    }
};

TZipWrite::TZipWrite() = default;
TZipWrite::~TZipWrite() = default;

bool TZipWrite::Create(const TStringNomFitx& destino, DString& error) {
    obra_ = std::make_unique<Obra>();
    const int modo = TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario | TFicheroZKV::MF_Seguro;
    if (obra_->fichero.Abre(destino, modo, &error)) {
        zlib_filefunc64_def funciones = Funciones_Zip(obra_->fichero);
        obra_->zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &funciones);
        if (obra_->zip) return true;
        error << "Can't create " << destino;
    }
    obra_ = nullptr;
    return false;
}

bool TZipWrite::AddFile(const char* entrada, const TStringNomFitx& fichero, DString& error,
                        TMonitorProc* monitor) {
    TFicheroZKV origen;
    return origen.Abre(fichero, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error, monitor) &&
           Anyade(entrada, origen, error, monitor);
}

bool TZipWrite::AddFile(const char* entrada, const void* datos, int n, DString& error) {
    TFicheroZKVdatos origen(TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, datos, n);
    return Anyade(entrada, origen, error, nullptr);
}

bool TZipWrite::Anyade(const char* entrada, TFicheroZKV& origen, DString& error, TMonitorProc* monitor) {
    if (!obra_ || obra_->fallo) {
        error << "No archive has been created";
        return false;
    }
    DString nombre = entrada;
    nombre.ChangeCodepage(65001);
    if (!Limpia_Nombre_Entrada(nombre) || !obra_->nombres.insert(nombre.c_str()).second) {
        error << "Bad name for a file in an archive, or given twice: " << nombre;
        return false;
    }
    zip_fileinfo info{};
    info.dosDate = 1 << 21 | 1 << 16;  // 1980-01-01
    constexpr uLong hecho_en = 3 << 8 | 20, nombre_utf8 = 1 << 11;
    const bool enorme = origen.FileSize64() >= UINT_MAX;
    bool bien =
        zipOpenNewFileInZip4_64(obra_->zip, nombre, &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
                                nullptr, 0, hecho_en, nombre_utf8, enorme) == ZIP_OK;
    const long long total = origen.FileSize64() - origen.PosActual64();
    long long hecho = 0;
    std::vector<char> bloque(1 << 18);
    while (bien) {
        const long long n = origen.LeeHasta(bloque.data(), static_cast<long long>(bloque.size()));
        if (n == 0) break;
        hecho += n;
        bien = zipWriteInFileInZip(obra_->zip, bloque.data(), static_cast<unsigned>(n)) == ZIP_OK &&
               !TMonitorProc::HayStop(monitor);
    }
    bien = zipCloseFileInZip(obra_->zip) == ZIP_OK && bien && hecho == total;
    if (bien) return true;
    // What is half written can't be taken back.
    obra_->fallo = true;
    if (TMonitorProc::HayStop(monitor))
        error << "Operation canceled";
    else
        error << "Can't copy into the archive: " << nombre;
    return false;
}

bool TZipWrite::CloseCreate(DString* error) {
    if (!obra_) return false;
    const std::unique_ptr<Obra> obra = std::move(obra_);
    if (zipClose(std::exchange(obra->zip, nullptr), nullptr) != ZIP_OK) obra->fallo = true;
    if (!obra->fallo) return obra->fichero.CierraEx(true, error);
    if (error) *error << "Can't write " << obra->fichero.Nombre();
    return false;
}
