#include "base/TRegistra.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <mutex>
#include <string>

#include "base/TTemps.h"

namespace {

constexpr long kMaxLog = 499997;
constexpr int kMaxErrors = 19;

constinit std::mutex logLock;

bool IsAnyOf(std::string_view nombre, std::initializer_list<std::string_view> keys) {
    std::string lowerCase(nombre);
    std::ranges::transform(lowerCase, lowerCase.begin(), [](unsigned char c) { return std::tolower(c); });
    return std::ranges::any_of(keys,
                               [&](std::string_view c) { return lowerCase.find(c) != std::string::npos; });
}

// Long, of letters and digits without an order that a person would choose: the key of a service stands in its
// paths too.
bool LooksLikeKey(std::string_view piece) {
    constexpr size_t kShort = 20;
    const auto has = [&](auto es) {
        return std::ranges::any_of(piece, [&](unsigned char c) { return es(c) != 0; });
    };
    return piece.size() >= kShort && piece.find('.') == piece.npos &&
           has([](int c) { return std::isdigit(c); }) && has([](int c) { return std::isalpha(c); });
}

// An address without user, password and keys. One without its server begins at its query.
std::string WithoutKeys(std::string_view direccion) {
    constexpr std::string_view kHidden = "***", kServerSeparator = "://";
    const size_t scheme = direccion.find(kServerSeparator);
    const size_t inicio = scheme == direccion.npos ? 0 : scheme + kServerSeparator.size();
    const size_t path = std::min(direccion.find_first_of(inicio ? "/?#" : "?", inicio), direccion.size());
    const size_t atSign = inicio ? direccion.substr(0, path).rfind('@') : direccion.npos;
    std::string clean(direccion.substr(0, atSign == direccion.npos ? path : inicio));
    if (atSign != direccion.npos) (clean += kHidden) += direccion.substr(atSign, path - atSign);
    std::string_view nombre;
    for (size_t i = path; i < direccion.size();) {
        const char separator = direccion[i++];
        const size_t fin = std::min(direccion.find_first_of("/?#&;=", i), direccion.size());
        const std::string_view piece = direccion.substr(i, fin - i);
        const bool isSecret =
            (separator == '=' && IsAnyOf(nombre, {"key", "token", "pass", "pwd", "secret", "sig", "auth",
                                                  "sid", "session", "user", "usr", "login", "register"})) ||
            LooksLikeKey(piece);
        (clean += separator) += isSecret && !piece.empty() ? kHidden : piece;
        if (separator != '=') nombre = piece;
        i = fin;
    }
    return clean;
}

void HideKeys(std::string& linea) {
    constexpr char kLimits[] = " \t\r\n\"'<>";
    if (linea.find("://") == linea.npos && linea.find('?') == linea.npos) return;
    for (size_t i = 0; (i = linea.find_first_not_of(kLimits, i)) != linea.npos;) {
        const size_t fin = std::min(linea.find_first_of(kLimits, i), linea.size());
        const std::string clean = WithoutKeys(std::string_view(linea).substr(i, fin - i));
        linea.replace(i, fin - i, clean);
        i += clean.size();
    }
}

}  // namespace

// Used by other globals before main and after it.
__attribute__((init_priority(200))) TRegistraGPS RegistraGPS("varnogps.log");

TRegistra::~TRegistra() {
    if (open_) std::fclose(open_);
}

bool TRegistra::Abre() {
    namespace fs = std::filesystem;
    if (open_ && length_ <= kMaxLog) return true;

    TStringNomFitx nombre = file_;
    if (nombre.npath().strlen() == 0) {
        if (TStringNomFitx::Ret_Path_AppData().strlen() == 0) return false;
        nombre.Set_Path_AppData();
    }
    if (open_) std::fclose(open_);
    std::error_code error;
    const auto largo = fs::file_size(nombre.c_str(), error);
    length_ = error ? 0 : long(largo);
    if (length_ > kMaxLog) {
        TStringNomFitx old = nombre;
        old.Cambia_Ext("OLD");
        fs::rename(nombre.c_str(), old.c_str(), error);
        length_ = 0;
    }
    open_ = std::fopen(nombre.c_str(), "abe");
    if (open_) std::setvbuf(open_, nullptr, _IONBF, 0);
    return open_;
}

void TRegistra::Reg(const char* t, bool withTime) {
    std::string linea;
    if (withTime) {
        TTempsLocal now;
        now.Set_Ahora();
        DString hour;
        now.A_str_aaaa_mm_dd_hora(hour);
        linea = std::string(hour) + ' ';
    }
    if (t) linea += t;
    HideKeys(linea);
    while (linea.ends_with('\n') || linea.ends_with('\r')) linea.pop_back();
    linea += '\n';

    std::lock_guard guard(logLock);
    if (Abre()) length_ += long(std::fwrite(linea.data(), 1, linea.size(), open_));
}

void TRegistraGPS::ErrorComm(const char* mensaje, const char* detail) {
    if (!mensaje || !*mensaje) return;
    DString linea = "COMM Error: ";
    linea << mensaje << " " << detail;
    {
        std::lock_guard guard(logLock);
        if (errors_ >= kMaxErrors || linea == last_) return;
        errors_++;
        last_ = linea;
    }
    Reg(linea);
}

void RegistraComun(const char* t, bool withTime) { RegistraGPS(t, withTime); }
