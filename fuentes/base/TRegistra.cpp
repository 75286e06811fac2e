#include "base/TRegistra.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <mutex>
#include <string>

#include "base/TTemps.h"

namespace {

constexpr long maximo_log = 499997;
constexpr int maximo_errores = 19;

constinit std::mutex cierre_log;

bool Es_Alguna(std::string_view nombre, std::initializer_list<std::string_view> claves) {
    std::string minusculas(nombre);
    std::ranges::transform(minusculas, minusculas.begin(), [](unsigned char c) { return std::tolower(c); });
    return std::ranges::any_of(claves,
                               [&](std::string_view c) { return minusculas.find(c) != std::string::npos; });
}

// Long, of letters and digits without an order that a person would choose: the key of a service stands in its
// paths too.
bool Parece_Clave(std::string_view trozo) {
    constexpr size_t corta = 20;
    const auto hay = [&](auto es) {
        return std::ranges::any_of(trozo, [&](unsigned char c) { return es(c) != 0; });
    };
    return trozo.size() >= corta && trozo.find('.') == trozo.npos &&
           hay([](int c) { return std::isdigit(c); }) && hay([](int c) { return std::isalpha(c); });
}

// An address without user, password and keys. One without its server begins at its query.
std::string Sin_Claves(std::string_view direccion) {
    constexpr std::string_view tapado = "***", separador_servidor = "://";
    const size_t esquema = direccion.find(separador_servidor);
    const size_t inicio = esquema == direccion.npos ? 0 : esquema + separador_servidor.size();
    const size_t camino = std::min(direccion.find_first_of(inicio ? "/?#" : "?", inicio), direccion.size());
    const size_t arroba = inicio ? direccion.substr(0, camino).rfind('@') : direccion.npos;
    std::string limpia(direccion.substr(0, arroba == direccion.npos ? camino : inicio));
    if (arroba != direccion.npos) (limpia += tapado) += direccion.substr(arroba, camino - arroba);
    std::string_view nombre;
    for (size_t i = camino; i < direccion.size();) {
        const char separador = direccion[i++];
        const size_t fin = std::min(direccion.find_first_of("/?#&;=", i), direccion.size());
        const std::string_view trozo = direccion.substr(i, fin - i);
        const bool secreto =
            (separador == '=' && Es_Alguna(nombre, {"key", "token", "pass", "pwd", "secret", "sig", "auth",
                                                    "sid", "session", "user", "usr", "login", "register"})) ||
            Parece_Clave(trozo);
        (limpia += separador) += secreto && !trozo.empty() ? tapado : trozo;
        if (separador != '=') nombre = trozo;
        i = fin;
    }
    return limpia;
}

void Tapa_Claves(std::string& linea) {
    constexpr char limites[] = " \t\r\n\"'<>";
    if (linea.find("://") == linea.npos && linea.find('?') == linea.npos) return;
    for (size_t i = 0; (i = linea.find_first_not_of(limites, i)) != linea.npos;) {
        const size_t fin = std::min(linea.find_first_of(limites, i), linea.size());
        const std::string limpia = Sin_Claves(std::string_view(linea).substr(i, fin - i));
        linea.replace(i, fin - i, limpia);
        i += limpia.size();
    }
}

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
    Tapa_Claves(linea);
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
