#include "settings/ProfileSettings.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "files/ini/TConfiguracion.h"

static constexpr int lugar_sin_perfiles = 6;

void TPerfilConfig::Une(TConfiguracion& almacen, const TintConfig& UseProfiles, const TintConfig& modo,
                        const TintConfigRtngMode& vehiculo) {
    usa_ = &UseProfiles;
    vehiculo_ = &vehiculo;
    const auto calcula = [this, &modo] {
        lugares_[0] = Lugar(modo, Vehiculo(modo), false);
        lugares_[1] = Lugar(modo, 0, true);
    };
    // The vehicle is read at a place of its own, so that comes first.
    almacen.Escucha(UseProfiles, calcula);
    almacen.Escucha(modo, calcula);
    almacen.Escucha(vehiculo, calcula);
}

int TPerfilConfig::Lugar(int modo, int vehiculo, bool mismo) const {
    if (!usa_->GetValor()) return lugar_sin_perfiles;
    return std::clamp(modo, 0, 1) * 4 + (mismo ? 0 : std::clamp(vehiculo, 0, 3));
}

int TPerfilConfig::Vehiculo(int modo) const { return vehiculo_->GetValor(modo, 0); }

// The values of a line. Eight separators or more tell each one's place; else empty ones don't count, and the
// first one stands for those that are missing.
static std::vector<std::string_view> Parte(std::string_view linea, char separador) {
    std::vector<std::string_view> v;
    const bool completa = std::ranges::count(linea, separador) >= TPerfilConfig::Num;
    while (!linea.empty() && v.size() < TPerfilConfig::Num) {
        const size_t fin = std::min(linea.find(separador), linea.size());
        if (fin || completa) v.push_back(linea.substr(0, fin));
        linea.remove_prefix(std::min(fin + 1, linea.size()));
    }
    v.resize(TPerfilConfig::Num, v.empty() ? "" : v.front());
    return v;
}

template <class T>
TnumConfigRtng<T>::TnumConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave,
                                  TConfiguracion& almacen, const char* defecto, bool mismo)
    : TvarConfig(true, sec, clave, almacen), perfil_(perfil), mismo_(mismo), defecto_(defecto) {
    Parte(defecto);
}

template <class T>
static T Numero(const char* texto) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<T>(strtol(texto, nullptr, 10));
    else
        return static_cast<T>(Datof(texto));
}

template <class T>
void TnumConfigRtng<T>::Parte(const char* linea) {
    const auto valores = ::Parte(linea, ',');
    for (size_t i = 0; i < valores.size(); ++i) valores_[i] = Numero<T>(std::string(valores[i]).c_str());
}

template <class T>
DString TnumConfigRtng<T>::Linea() const {
    DString t;
    t.SetPrecision_Floats(7);
    for (const auto& v : valores_) t << v.load() << ',';
    return t;
}

template <class T>
void TnumConfigRtng<T>::SetValorStr(const char* texto, bool escribir) {
    if (escribir)
        Cambia(Numero<T>(texto));
    else
        Parte(texto);
}

template <class T>
void TnumConfigRtng<T>::GetValorStr(DString& texto) {
    texto = "";
    texto.SetPrecision_Floats(7);
    texto << GetValor();
}

template <class T>
void TnumConfigRtng<T>::ResetValor() {
    const Cambio cambio(*this);
    ReadVal2();
    const DString antes = Linea();
    Parte(defecto_);
    if (Linea() != antes) Escribe(defecto_);
}

template <class T>
void TnumConfigRtng<T>::Cambia(T valor) {
    const Cambio cambio(*this);
    const int lugar = perfil_.Lugar(mismo_);
    const T antes = Valor(lugar);
    if (!(antes < valor) && !(valor < antes)) return;
    valores_[lugar] = valor;
    Escribe(Linea());
}

template class TnumConfigRtng<int>;
template class TnumConfigRtng<float>;

TstringConfigRtng::TstringConfigRtng(TPerfilConfig& perfil, const char* sec, const char* clave,
                                     TConfiguracion& almacen, const char* defecto, bool mismo)
    : TvarConfig(true, sec, clave, almacen), perfil_(perfil), mismo_(mismo), defecto_(defecto) {
    Parte(defecto);
}

void TstringConfigRtng::Parte(const char* linea) {
    const auto valores = ::Parte(linea, '|');
    for (size_t i = 0; i < valores.size(); ++i)
        valores_[i].Pon(valores[i].data(), static_cast<int>(valores[i].size()));
}

DString TstringConfigRtng::Linea() const {
    DString t;
    for (const DString& v : valores_) t << v << '|';
    return t;
}

DString TstringConfigRtng::d_str() const {
    const Cambio cambio(*this);
    return DString(c_str());
}

void TstringConfigRtng::SetValorStr(const char* texto, bool escribir) {
    const Cambio cambio(*this);
    if (!escribir) return Parte(texto);
    DString nuevo(texto);
    nuevo.Sustituye('|', '/');
    DString& valor = Valor(perfil_.Lugar(mismo_));
    if (valor == nuevo) return;
    valor = nuevo;
    Escribe(Linea());
}

void TstringConfigRtng::ResetValor() {
    const Cambio cambio(*this);
    ReadVal2();
    const DString antes = Linea();
    Parte(defecto_);
    if (Linea() != antes) Escribe(defecto_);
}

void SetBitConfig(TintConfigRtng& v, int bit, int valor) {
    v = valor ? v.GetValor() | bit : v.GetValor() & ~bit;
}
