#include "files/archives/TArchivoMultiple.h"

#include "base/TMonitorProc.h"
#include "base/TTemps.h"
#include "files/TFicheroZKV.h"
#include "files/archives/MultiFileFormat.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/TFicheroZKVdatos.h"

#include <zlib.h>

#include <unordered_map>

using namespace FormatoMultiple;

bool Limpia_Nombre_Entrada(DString& nombre) {
    std::string limpio;
    const std::string t = nombre.c_str();
    if (t.empty() || t[0] == '/' || t[0] == '\\' || (t.size() > 1 && t[1] == ':')) return false;
    for (size_t i = 0; i < t.size();) {
        const size_t fin = std::min(t.find_first_of("/\\", i), t.size());
        const std::string parte = t.substr(i, fin - i);
        i = fin + 1;
        if (parte == "..") return false;
        for (unsigned char c : parte)
            if (c < ' ' || c == 127) return false;
        if (parte.empty() || parte == ".") continue;
        limpio += parte;
        if (fin < t.size()) limpio += '/';
    }
    if (limpio.empty()) return false;
    nombre = DString(limpio.c_str(), -1, nombre.GetCodepage());
    return true;
}

static double Ahora() {
    TTempsUTC t;
    t.Set_Ahora();
    return t.Segs1970();
}

struct TArchivoMultipleWrite::Obra {
    TFicheroZKV fichero;
    std::vector<TEntradaArchivo> entradas;
    std::unordered_map<std::string, size_t> sitio;  // by the name in capitals

    // The entry of that name, new or again.
    TEntradaArchivo& Entrada(const DString& nombre) {
        std::string clave = nombre.c_str();
        for (char& c : clave)
            if (c >= 'a' && c <= 'z') c -= 32;
        const auto [i, nueva] = sitio.try_emplace(clave, entradas.size());
        if (nueva) entradas.emplace_back();
        return entradas[i->second];
    }
};

TArchivoMultipleWrite::TArchivoMultipleWrite() = default;

TArchivoMultipleWrite::~TArchivoMultipleWrite() {
    if (obra_) obra_->fichero.CierraEx(false);
}

bool TArchivoMultipleWrite::Create(const TStringNomFitx& destino, DString& error, int version) {
    if (obra_) obra_->fichero.CierraEx(false);
    obra_ = std::make_unique<Obra>();
    TFicheroZKV& f = obra_->fichero;
    const int modo = TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario | TFicheroZKV::MF_Seguro;
    if (version != VERSION) error << destino << ": unknown archive version " << version;
    if (version != VERSION || !f.Abre(destino, modo, &error)) {
        obra_ = nullptr;
        return false;
    }
    f.PonTokenBin(MARCA, sizeof MARCA);
    f << version << 0 << 0LL;
    return true;
}

bool TArchivoMultipleWrite::Anyade(DString& nombre, TFicheroZKV& origen, double fecha, DString& error,
                                   TMonitorProc* monitor) {
    if (!obra_) {
        error << "No archive has been created";
        return false;
    }
    if (!Limpia_Nombre_Entrada(nombre) || nombre.strlen() > 65535) {
        error << "Bad name for a file in an archive: " << nombre;
        return false;
    }
    TFicheroZKV& f = obra_->fichero;
    const long long inicio = f.PosActual64(), total = origen.FileSize64() - origen.PosActual64();
    std::vector<char> bloque(1 << 18);
    uLong crc = 0;
    long long hecho = 0;
    while (const long long n = origen.LeeHasta(bloque.data(), static_cast<long long>(bloque.size()))) {
        crc = crc32_z(crc, reinterpret_cast<Bytef*>(bloque.data()), n);
        hecho += n;
        if (!f.PonTokenBin(bloque.data(), n) || TMonitorProc::HayStop(monitor)) break;
    }
    if (hecho != total) {
        error << (TMonitorProc::HayStop(monitor) ? "Operation canceled" : "Can't copy into the archive: ");
        if (!TMonitorProc::HayStop(monitor)) error << nombre;
        f.Posicionate64(inicio);
        return false;
    }
    TEntradaArchivo& e = obra_->Entrada(nombre);
    e.Nombre = nombre;
    e.Pos = inicio;
    e.Tamanyo = total;
    e.Crc32 = static_cast<uint32_t>(crc);
    e.Fecha = Fecha_Fija >= 0 ? Fecha_Fija : static_cast<long long>(fecha);
    return true;
}

bool TArchivoMultipleWrite::AddFile(const TStringNomFitx& fichero, TStringNomFitx& guardado, DString& error,
                                    TMonitorProc* monitor, bool) {
    TFicheroZKV origen;
    if (!origen.Abre(fichero, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, &error, monitor)) return false;
    TTemps fecha;
    TFitxUtils::Obten_Fecha(fichero, fecha);
    DString nombre = guardado.strlen() > 0 ? DString(guardado) : fichero.nom_fitx_ext();
    if (!Anyade(nombre, origen, fecha.Segs1970(), error, monitor)) return false;
    guardado = nombre;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entrada, const void* datos, int n, TStringNomFitx& guardado,
                                    DString& error, TMonitorProc* monitor, bool) {
    TFicheroZKVdatos origen(TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, datos, n);
    DString nombre = entrada;
    if (!Anyade(nombre, origen, Ahora(), error, monitor)) return false;
    guardado = nombre;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entrada, TFicheroZKV& abierto, const char* carpeta,
                                    DString& error, TMonitorProc* monitor, bool) {
    DString nombre = carpeta;
    if (nombre.strlen() > 0) nombre << "/";
    nombre << entrada;
    return Anyade(nombre, abierto, Ahora(), error, monitor);
}

bool TArchivoMultipleWrite::CloseCreate(DString* error) {
    if (!obra_) return false;
    const std::unique_ptr<Obra> obra = std::move(obra_);
    TFicheroZKV& f = obra->fichero;
    std::string indice;
    auto pon = [&indice](auto v) { indice.append(reinterpret_cast<const char*>(&v), sizeof v); };
    pon(static_cast<int32_t>(obra->entradas.size()));
    for (const TEntradaArchivo& e : obra->entradas) {
        pon(static_cast<uint16_t>(e.Nombre.strlen()));
        indice.append(e.Nombre.c_str(), e.Nombre.strlen() + 1);
        pon(static_cast<int64_t>(e.Pos)), pon(static_cast<int64_t>(e.Tamanyo)), pon(e.Crc32),
            pon(static_cast<int64_t>(e.Fecha));
    }
    pon(static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(indice.data()), indice.size())));
    const long long pos = f.PosActual64();
    f.PonTokenBin(indice.data(), static_cast<long long>(indice.size()));
    f.SetEndOfFile();
    f.Posicionate64(sizeof MARCA + 2 * sizeof(int32_t));
    f << pos;
    return f.CierraEx(true, error);
}
