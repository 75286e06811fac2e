#include "settings/ProfileSettings.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "files/ini/TConfiguracion.h"

static constexpr int kPlaceWithoutProfiles = 6;

void ProfileConfig::Join(TConfiguracion& store, const TintConfig& UseProfiles, const TintConfig& modo,
                         const TintConfigRtngMode& vehicle) {
    uses_ = &UseProfiles;
    vehicle_ = &vehicle;
    const auto compute = [this, &modo] {
        places_[0] = Lugar(modo, Vehicle(modo), false);
        places_[1] = Lugar(modo, 0, true);
    };
    // The vehicle is read at a place of its own, so that comes first.
    store.Listen(UseProfiles, compute);
    store.Listen(modo, compute);
    store.Listen(vehicle, compute);
}

int ProfileConfig::Lugar(int modo, int vehicle, bool mismo) const {
    if (!uses_->GetValor()) return kPlaceWithoutProfiles;
    return std::clamp(modo, 0, 1) * 4 + (mismo ? 0 : std::clamp(vehicle, 0, 3));
}

int ProfileConfig::Vehicle(int modo) const { return vehicle_->GetValor(modo, 0); }

// The values of a line. Eight separators or more tell each one's place; else empty ones don't count, and the
// first one stands for those that are missing.
static std::vector<std::string_view> Parte(std::string_view linea, char separator) {
    std::vector<std::string_view> v;
    const bool completa = std::ranges::count(linea, separator) >= ProfileConfig::kNum;
    while (!linea.empty() && v.size() < ProfileConfig::kNum) {
        const size_t fin = std::min(linea.find(separator), linea.size());
        if (fin || completa) v.push_back(linea.substr(0, fin));
        linea.remove_prefix(std::min(fin + 1, linea.size()));
    }
    v.resize(ProfileConfig::kNum, v.empty() ? "" : v.front());
    return v;
}

template <class T>
TnumConfigRtng<T>::TnumConfigRtng(ProfileConfig& perfil, const char* sec, const char* clave,
                                  TConfiguracion& store, const char* defecto, bool mismo)
    : TvarConfig(true, sec, clave, store), profile_(perfil), same_(mismo), default_(defecto) {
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
    for (size_t i = 0; i < valores.size(); ++i) values_[i] = Numero<T>(std::string(valores[i]).c_str());
}

template <class T>
DString TnumConfigRtng<T>::Linea() const {
    DString t;
    t.SetPrecision_Floats(7);
    for (const auto& v : values_) t << v.load() << ',';
    return t;
}

template <class T>
void TnumConfigRtng<T>::SetValorStr(const char* texto, bool escribir) {
    if (escribir)
        Change(Numero<T>(texto));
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
    const ChangeScope cambio(*this);
    ReadVal2();
    const DString antes = Linea();
    Parte(default_);
    if (Linea() != antes) Write(default_);
}

template <class T>
void TnumConfigRtng<T>::Change(T valor) {
    const ChangeScope cambio(*this);
    const int lugar = profile_.Lugar(same_);
    const T antes = Valor(lugar);
    if (!(antes < valor) && !(valor < antes)) return;
    values_[lugar] = valor;
    Write(Linea());
}

template class TnumConfigRtng<int>;
template class TnumConfigRtng<float>;

TstringConfigRtng::TstringConfigRtng(ProfileConfig& perfil, const char* sec, const char* clave,
                                     TConfiguracion& store, const char* defecto, bool mismo)
    : TvarConfig(true, sec, clave, store), profile_(perfil), same_(mismo), default_(defecto) {
    Parte(defecto);
}

void TstringConfigRtng::Parte(const char* linea) {
    const auto valores = ::Parte(linea, '|');
    for (size_t i = 0; i < valores.size(); ++i)
        values_[i].Set(valores[i].data(), static_cast<int>(valores[i].size()));
}

DString TstringConfigRtng::Linea() const {
    DString t;
    for (const DString& v : values_) t << v << '|';
    return t;
}

DString TstringConfigRtng::d_str() const {
    const ChangeScope cambio(*this);
    return DString(c_str());
}

void TstringConfigRtng::SetValorStr(const char* texto, bool escribir) {
    const ChangeScope cambio(*this);
    if (!escribir) return Parte(texto);
    DString nuevo(texto);
    nuevo.Sustituye('|', '/');
    DString& valor = Valor(profile_.Lugar(same_));
    if (valor == nuevo) return;
    valor = nuevo;
    Write(Linea());
}

void TstringConfigRtng::ResetValor() {
    const ChangeScope cambio(*this);
    ReadVal2();
    const DString antes = Linea();
    Parte(default_);
    if (Linea() != antes) Write(default_);
}

void SetBitConfig(TintConfigRtng& v, int bit, int valor) {
    v = valor ? v.GetValor() | bit : v.GetValor() & ~bit;
}
