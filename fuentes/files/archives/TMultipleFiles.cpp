#include "files/archives/ArchiveReader.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/io/ByteSources.h"
#include "files/io/DiskPath.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

// Other globals open files before main begins.
__attribute__((init_priority(200))) TMultipleFiles vMultipleFiles;

namespace {

constexpr size_t MAX_CONOCIDOS = 16;
constexpr long long MAX_EN_MEMORIA = 1 << 26;

// A part of a file.
class FuenteTrozo : public TFuenteBytes {
public:
    FuenteTrozo(std::unique_ptr<TFuenteBytes> todo, long long pos, long long tamanyo)
        : todo_(std::move(todo)), pos_(pos), tamanyo_(tamanyo) {}

    long long Tamanyo() override { return tamanyo_; }
    long long Lee(long long pos, void* buf, long long n) override {
        n = std::min(n, tamanyo_ - pos);
        return n > 0 ? todo_->Lee(pos_ + pos, buf, n) : 0;
    }

private:
    const std::unique_ptr<TFuenteBytes> todo_;
    const long long pos_, tamanyo_;
};

std::unique_ptr<TFuenteBytes> Trozo(const TStringNomFitx& fichero, long long pos, long long tamanyo,
                                    DString& error) {
    int motivo = 0;
    auto todo = Abre_Fuente_Disco(Ruta_Disco(fichero), TFicheroZKV::MF_Lee, motivo);
    if (todo) return std::make_unique<FuenteTrozo>(std::move(todo), pos, tamanyo);
    error << fichero << ": " << std::strerror(motivo);
    return nullptr;
}

// By its first bytes; whether it is whole shows when it is read.
bool Es_Archivo(const std::string& ruta) {
    int motivo;
    char inicio[262] = {};
    const auto fuente = Abre_Fuente_Disco(ruta, TFicheroZKV::MF_Lee, motivo);
    return fuente && fuente->Lee(0, inicio, sizeof inicio) > 0 &&
           (std::string_view(inicio, 4) == "PK\3\4" || std::string_view(inicio, 4) == "PK\5\6" ||
            std::string_view(inicio, 14) == "VarnoGPS.MULTI" || std::string_view(inicio + 257, 5) == "ustar");
}

}  // namespace

bool TMultipleFiles::Activo() const {
    std::lock_guard cierre(cerrojo_);
    return !conocidos_.empty();
}

void TMultipleFiles::Vacia() {
    std::lock_guard cierre(cerrojo_);
    conocidos_.clear();
}

bool TMultipleFiles::Separa(const TStringNomFitx& nombre, TStringNomFitx& archivo, DString& resto) {
    const std::string todo = nombre.c_str();
    // From the right, to the first part that exists: all before a folder are folders.
    for (size_t i = todo.find_last_of("/\\!"); i != todo.npos && i > 0;
         i = todo.find_last_of("/\\!", i - 1)) {
        const std::string ruta = Ruta_Disco(todo.substr(0, i).c_str());
        std::error_code ec;
        const fs::file_type tipo = fs::status(ruta, ec).type();
        if (tipo == fs::file_type::not_found || tipo == fs::file_type::none) continue;
        if (tipo != fs::file_type::regular || !Es_Archivo(ruta)) return false;
        std::string entrada = todo.substr(i + 1);
        std::replace(entrada.begin(), entrada.end(), '\\', '/');
        entrada.erase(0, entrada.find_first_not_of('/'));
        archivo = ruta.c_str();
        resto = entrada.c_str();
        return true;
    }
    return false;
}

std::shared_ptr<const TDirectorioArchivo> TMultipleFiles::Directorio(const TStringNomFitx& archivo,
                                                                     DString* error) {
    const std::string ruta = Ruta_Disco(archivo);
    std::error_code ec;
    const long long tamanyo = static_cast<long long>(fs::file_size(ruta, ec));
    const long long fecha = ec ? 0 : fs::last_write_time(ruta, ec).time_since_epoch().count();
    std::lock_guard cierre(cerrojo_);
    auto i =
        std::find_if(conocidos_.begin(), conocidos_.end(), [&](const Conocido& c) { return c.ruta == ruta; });
    if (i != conocidos_.end() && !ec && i->tamanyo == tamanyo && i->fecha == fecha) {
        conocidos_.splice(conocidos_.begin(), conocidos_, i);
        return conocidos_.front().directorio;
    }
    if (i != conocidos_.end()) conocidos_.erase(i);

    LectorArchivo lector;
    DString motivo;
    if (!lector.Abre(ruta.c_str(), motivo)) {
        if (error) *error << motivo;
        return nullptr;
    }
    conocidos_.push_front({ruta, tamanyo, fecha, lector.Directorio()});
    if (conocidos_.size() > MAX_CONOCIDOS) conocidos_.pop_back();
    return lector.Directorio();
}

bool TMultipleFiles::Busca(const TStringNomFitx& nombre, TStringNomFitx& archivo, TEntradaArchivo& entrada) {
    TStringNomFitx donde;
    DString resto;
    if (!Separa(nombre, donde, resto)) return false;
    const auto directorio = Directorio(donde);
    const TEntradaArchivo* hallada = directorio ? directorio->Busca(resto) : nullptr;
    if (!hallada) return false;
    archivo = donde;
    entrada = *hallada;
    return true;
}

bool TMultipleFiles::Abre_Lector(const TStringNomFitx& nombre, LectorArchivo& lector, TStringNomFitx& archivo,
                                 TEntradaArchivo& entrada, DString& error) {
    DString resto;
    if (!Separa(nombre, archivo, resto)) {
        error << nombre << ": no such file in an archive";
        return false;
    }
    const auto directorio = Directorio(archivo, &error);
    if (!directorio) return false;
    const TEntradaArchivo* hallada = directorio->Busca(resto);
    if (!hallada || hallada->EsCarpeta()) {
        error << archivo << " has no file " << resto;
        return false;
    }
    entrada = *hallada;
    return lector.Abre(archivo, error, directorio);
}

std::unique_ptr<TFuenteBytes> TMultipleFiles::Abre(const TStringNomFitx& nombre, DString& error,
                                                   TMonitorProc* monitor) {
    LectorArchivo lector;
    TStringNomFitx archivo;
    TEntradaArchivo e;
    if (!Abre_Lector(nombre, lector, archivo, e, error)) return nullptr;
    if (e.Pos >= 0) return Trozo(archivo, e.Pos, e.Tamanyo, error);

    if (e.Tamanyo <= MAX_EN_MEMORIA) {
        if (!lector.AbreEntrada(e, error)) return nullptr;
        TBuferFitx bytes(new unsigned char[e.Tamanyo + 1]);
        for (long long hecho = 0, n; (n = lector.Lee(&bytes[hecho], e.Tamanyo - hecho)) > 0;) hecho += n;
        if (!lector.CierraEntrada(error)) return nullptr;
        return std::make_unique<TFuenteMemoria>(std::move(bytes), e.Tamanyo);
    }

    if (!lector.AbreEntrada(e, error)) return nullptr;
    if (const long long sitio = lector.Sitio(); sitio >= 0) return Trozo(archivo, sitio, e.Tamanyo, error);
    const TStringNomFitx temporal = Nombre_Temporal();
    if (!lector.Extrae(e, temporal, error, monitor)) return nullptr;
    auto fuente = Trozo(temporal, 0, e.Tamanyo, error);
    std::error_code ec;
    fs::remove(temporal.c_str(), ec);  // the open file stays until it is closed
    return fuente;
}

bool TMultipleFiles::Extrae(const TStringNomFitx& nombre, const TStringNomFitx& destino, DString& error,
                            TMonitorProc* monitor) {
    LectorArchivo lector;
    TStringNomFitx archivo;
    TEntradaArchivo entrada;
    return Abre_Lector(nombre, lector, archivo, entrada, error) &&
           lector.Extrae(entrada, destino, error, monitor);
}
