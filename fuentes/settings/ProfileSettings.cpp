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
        places_[0] = Place(modo, Vehicle(modo), false);
        places_[1] = Place(modo, 0, true);
    };
    // The vehicle is read at a place of its own, so that comes first.
    store.Listen(UseProfiles, compute);
    store.Listen(modo, compute);
    store.Listen(vehicle, compute);
}

int ProfileConfig::Place(int modo, int vehicle, bool same) const {
    if (!uses_->GetValor()) return kPlaceWithoutProfiles;
    return std::clamp(modo, 0, 1) * 4 + (same ? 0 : std::clamp(vehicle, 0, 3));
}

int ProfileConfig::Vehicle(int modo) const { return vehicle_->GetValor(modo, 0); }

// The values of a line. Eight separators or more tell each one's place; else empty ones don't count, and the
// first one stands for those that are missing.
static std::vector<std::string_view> Split(std::string_view linea, char separator) {
    std::vector<std::string_view> v;
    const bool complete = std::ranges::count(linea, separator) >= ProfileConfig::kNum;
    while (!linea.empty() && v.size() < ProfileConfig::kNum) {
        const size_t fin = std::min(linea.find(separator), linea.size());
        if (fin || complete) v.push_back(linea.substr(0, fin));
        linea.remove_prefix(std::min(fin + 1, linea.size()));
    }
    v.resize(ProfileConfig::kNum, v.empty() ? "" : v.front());
    return v;
}

template <class T>
TnumConfigRtng<T>::TnumConfigRtng(ProfileConfig& profile, const char* sec, const char* clave,
                                  TConfiguracion& store, const char* defecto, bool same)
    : TvarConfig(true, sec, clave, store), profile_(profile), same_(same), default_(defecto) {
    Split(defecto);
}

template <class T>
static T Numero(const char* texto) {
    if constexpr (std::is_integral_v<T>)
        return static_cast<T>(strtol(texto, nullptr, 10));
    else
        return static_cast<T>(Datof(texto));
}

template <class T>
void TnumConfigRtng<T>::Split(const char* linea) {
    const auto values = ::Split(linea, ',');
    for (size_t i = 0; i < values.size(); ++i) values_[i] = Numero<T>(std::string(values[i]).c_str());
}

template <class T>
DString TnumConfigRtng<T>::Line() const {
    DString t;
    t.SetPrecision_Floats(7);
    for (const auto& v : values_) t << v.load() << ',';
    return t;
}

template <class T>
void TnumConfigRtng<T>::SetValorStr(const char* texto, bool write) {
    if (write)
        Change(Numero<T>(texto));
    else
        Split(texto);
}

template <class T>
void TnumConfigRtng<T>::GetValorStr(DString& texto) {
    texto = "";
    texto.SetPrecision_Floats(7);
    texto << GetValor();
}

template <class T>
void TnumConfigRtng<T>::ResetValor() {
    const ChangeScope change(*this);
    ReadVal2();
    const DString before = Line();
    Split(default_);
    if (Line() != before) Write(default_);
}

template <class T>
void TnumConfigRtng<T>::Change(T valor) {
    const ChangeScope change(*this);
    const int place = profile_.Place(same_);
    const T before = Value(place);
    if (!(before < valor) && !(valor < before)) return;
    values_[place] = valor;
    Write(Line());
}

template class TnumConfigRtng<int>;
template class TnumConfigRtng<float>;

TstringConfigRtng::TstringConfigRtng(ProfileConfig& profile, const char* sec, const char* clave,
                                     TConfiguracion& store, const char* defecto, bool same)
    : TvarConfig(true, sec, clave, store), profile_(profile), same_(same), default_(defecto) {
    Split(defecto);
}

void TstringConfigRtng::Split(const char* linea) {
    const auto values = ::Split(linea, '|');
    for (size_t i = 0; i < values.size(); ++i)
        values_[i].Set(values[i].data(), static_cast<int>(values[i].size()));
}

DString TstringConfigRtng::Line() const {
    DString t;
    for (const DString& v : values_) t << v << '|';
    return t;
}

DString TstringConfigRtng::d_str() const {
    const ChangeScope change(*this);
    return DString(c_str());
}

void TstringConfigRtng::SetValorStr(const char* texto, bool write) {
    const ChangeScope change(*this);
    if (!write) return Split(texto);
    DString nuevo(texto);
    nuevo.Sustituye('|', '/');
    DString& valor = Value(profile_.Place(same_));
    if (valor == nuevo) return;
    valor = nuevo;
    Write(Line());
}

void TstringConfigRtng::ResetValor() {
    const ChangeScope change(*this);
    ReadVal2();
    const DString before = Line();
    Split(default_);
    if (Line() != before) Write(default_);
}

void SetBitConfig(TintConfigRtng& v, int bit, int valor) {
    v = valor ? v.GetValor() | bit : v.GetValor() & ~bit;
}
