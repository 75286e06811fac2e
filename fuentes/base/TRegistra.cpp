#include "base/TRegistra.h"

#include <filesystem>
#include <mutex>
#include <string>

#include "base/TTemps.h"

namespace {

constexpr long maximo_log = 499997;
constexpr int maximo_errores = 19;

constinit std::mutex cierre_log;

}  // namespace

// Used by other globals before main and after it.
__attribute__((init_priority(200))) TRegistraGPS RegistraGPS("varnogps.log");

TRegistra::~TRegistra() {
    if (abierto_) std::fclose(abierto_);
}

bool TRegistra::Abre() {
    namespace fs = std::filesystem;
    if (abierto_ && largo_ <= maximo_log) return true;

    TStringNomFitx nombre = fichero_;
    if (nombre.npath().strlen() == 0) {
        if (TStringNomFitx::Ret_Path_AppData().strlen() == 0) return false;
        nombre.Set_Path_AppData();
    }
    if (abierto_) std::fclose(abierto_);
    std::error_code error;
    const auto largo = fs::file_size(nombre.c_str(), error);
    largo_ = error ? 0 : long(largo);
    if (largo_ > maximo_log) {
        TStringNomFitx viejo = nombre;
        viejo.Cambia_Ext("OLD");
        fs::rename(nombre.c_str(), viejo.c_str(), error);
        largo_ = 0;
    }
    abierto_ = std::fopen(nombre.c_str(), "abe");
    if (abierto_) std::setvbuf(abierto_, nullptr, _IONBF, 0);
    return abierto_;
}

void TRegistra::Reg(const char* t, bool con_hora) {
    std::string linea;
    if (con_hora) {
        TTempsLocal ahora;
        ahora.Set_Ahora();
        DString hora;
        ahora.A_str_aaaa_mm_dd_hora(hora);
        linea = std::string(hora) + ' ';
    }
    if (t) linea += t;
    while (linea.ends_with('\n') || linea.ends_with('\r')) linea.pop_back();
    linea += '\n';

    std::lock_guard cierre(cierre_log);
    if (Abre()) largo_ += long(std::fwrite(linea.data(), 1, linea.size(), abierto_));
}

void TRegistraGPS::ErrorComm(const char* mensaje, const char* detalle) {
    if (!mensaje || !*mensaje) return;
    DString linea = "COMM Error: ";
    linea << mensaje << " " << detalle;
    {
        std::lock_guard cierre(cierre_log);
        if (errores_ >= maximo_errores || linea == ultimo_) return;
        errores_++;
        ultimo_ = linea;
    }
    Reg(linea);
}

void RegistraComun(const char* t, bool con_hora) { RegistraGPS(t, con_hora); }
