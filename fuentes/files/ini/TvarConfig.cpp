#include "files/ini/TvarConfig.h"

#include <charconv>

#include "files/ini/TConfiguracion.h"

// Settings that live in memory only share one lock.
static std::recursive_mutex& CerrojoSinAlmacen() {
    static std::recursive_mutex& c = *new std::recursive_mutex;  // outlives every setting
    return c;
}

TvarConfig::Cambio::Cambio(const TvarConfig& v) : almacen_(v.Almacen) {
    if (almacen_)
        almacen_->Entra();
    else
        CerrojoSinAlmacen().lock();
}

TvarConfig::Cambio::~Cambio() {
    if (almacen_)
        almacen_->Sale();
    else
        CerrojoSinAlmacen().unlock();
}

TvarConfig::TvarConfig(bool ligado, const char* sec, const char* clave, TConfiguracion& almacen)
    : Almacen(ligado ? &almacen : nullptr) {
    if (!ligado) return;
    Sec = sec;
    Clave = clave;
    almacen.Registra(this);
}

TvarConfig::~TvarConfig() {
    if (Almacen) Almacen->Olvida(this);
}

void TvarConfig::SetValorStr(const char*, bool) {}
void TvarConfig::GetValorStr(DString& texto) { texto = ""; }
void TvarConfig::ReInit() { Leido = false; }

void TvarConfig::ReadVal2() const {
    if (!SinLeer()) return;
    const Cambio cambio(*this);
    if (!SinLeer() || leyendo_) return;
    leyendo_ = true;  // while the value is taken over, it may ask for itself
    std::string hueco;
    const char* texto = Almacen ? Almacen->Lee(Sec, Clave, hueco) : nullptr;
    if (texto) const_cast<TvarConfig*>(this)->SetValorStr(texto, false);
    leyendo_ = false;
    Leido.store(true, std::memory_order_release);
}

void TvarConfig::Escribe(const char* texto) {
    const Cambio cambio(*this);
    if (!Almacen) return;
    Almacen->Escribe(Sec, Clave, texto);
    Almacen->Cambiado(*this);
}

template <class T>
void TnumConfig<T>::SetValorStr(const char* texto, bool escribir) {
    if (escribir)
        Cambia(DeTexto(texto));
    else
        valor_ = DeTexto(texto);
}

template <class T>
void TnumConfig<T>::GetValorStr(DString& texto) {
    ATexto(GetValor(), texto);
}

template <class T>
void TnumConfig<T>::Cambia(T valor) {
    const Cambio cambio(*this);
    valor = Limita(valor);
    if (GetValor() == valor) return;
    valor_ = valor;
    DString texto;
    ATexto(valor, texto);
    Escribe(texto);
}

template class TnumConfig<int>;
template class TnumConfig<bool>;
template class TnumConfig<float>;
template class TnumConfig<double>;

// Fixed notation whatever the locale.
static void PonDecimales(double valor, int decimales, DString& texto) {
    char t[400];
    *std::to_chars(t, t + sizeof t - 1, valor, std::chars_format::fixed, decimales).ptr = 0;
    texto = t;
}

int TintConfig::DeTexto(const char* texto) const {
    const int base = texto[0] == '0' && (texto[1] | 32) == 'x' ? 16 : 10;
    return static_cast<int>(strtoll(texto, nullptr, base));
}
void TintConfig::ATexto(int valor, DString& texto) const { texto = valor; }
int TintConfigRange::Limita(int valor) const {
    return Min == 0 && Max == 0 ? valor : std::max(Min, std::min(valor, Max));
}
void TcolorConfig::ATexto(int valor, DString& texto) const {
    texto.Dsprintf("0x%08X", static_cast<unsigned>(valor));
}
bool TboolConfig::DeTexto(const char* texto) const { return strtol(texto, nullptr, 10) != 0; }
void TboolConfig::ATexto(bool valor, DString& texto) const { texto = valor ? "1" : "0"; }
float TfloatConfig::DeTexto(const char* texto) const { return static_cast<float>(Datof(texto)); }
void TfloatConfig::ATexto(float valor, DString& texto) const { PonDecimales(valor, 10, texto); }
double TDifTempsConfig::DeTexto(const char* texto) const { return Datof(texto); }
void TDifTempsConfig::ATexto(double valor, DString& texto) const { PonDecimales(valor, 3, texto); }

TstringConfig::TstringConfig(bool ligado, const char* sec, const char* clave, TConfiguracion& almacen,
                             const char* defecto)
    : TvarConfig(ligado, sec, clave, almacen), Valor(defecto), defecto_(defecto) {}

const char* TstringConfig::cc_str() const {
    if (SinLeer()) ReadVal2();
    return Valor.c_str();
}

DString TstringConfig::d_str() const {
    const Cambio cambio(*this);
    return DString(cc_str());
}

bool TstringConfig::operator==(const char* texto) const {
    const Cambio cambio(*this);
    return strcmp(cc_str(), texto ? texto : "") == 0;
}

void TstringConfig::SetValorStr(const char* texto, bool escribir) {
    const Cambio cambio(*this);
    if (escribir) ReadVal2();
    if (Valor == texto) return;
    Valor = texto;
    if (escribir) Escribe(Valor);
}

void TstringConfig::GetValorStr(DString& texto) { texto = d_str(); }
void TstringConfig::ResetValor() { SetValorStr(defecto_, true); }

DString& DString::operator=(const TstringConfig& valor) { return *this = valor.d_str(); }

TTempsConfig::TTempsConfig(bool ligado, const char* sec, const char* clave, TConfiguracion& almacen,
                           const TTemps& defecto)
    : TvarConfig(ligado, sec, clave, almacen), valor_(defecto), defecto_(defecto) {}

TTempsConfig& TTempsConfig::operator=(const TTemps& valor) {
    const Cambio cambio(*this);
    if (ReadValT() == valor) return *this;
    valor_ = valor;
    DString texto;
    GetValorStr(texto);
    Escribe(texto);
    return *this;
}

TTemps TTempsConfig::ReadValT() const {
    const Cambio cambio(*this);
    ReadVal2();
    return valor_;
}

void TTempsConfig::SetValorStr(const char* texto, bool escribir) {
    TTemps valor;
    valor.Lee_Fecha_aaaa_mm_dd_hora(texto, "-: ");
    if (escribir)
        *this = valor;
    else
        valor_ = valor;
}

void TTempsConfig::GetValorStr(DString& texto) { ReadValT().A_str_aaaa_mm_dd_hora(texto); }
