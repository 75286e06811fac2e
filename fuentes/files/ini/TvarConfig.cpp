#include "files/ini/TvarConfig.h"

#include <charconv>

#include "base/Meanwhile.h"
#include "files/ini/TConfiguracion.h"

// Settings that live in memory only share one lock.
static std::recursive_mutex& LockWithoutStore() {
    static std::recursive_mutex& c = *new std::recursive_mutex;  // outlives every setting
    return c;
}

TvarConfig::ChangeScope::ChangeScope(const TvarConfig& v) : store_(v.Store) {
    if (store_)
        store_->Entra();
    else
        LockWithoutStore().lock();
}

TvarConfig::ChangeScope::~ChangeScope() {
    if (store_)
        store_->Sale();
    else
        LockWithoutStore().unlock();
}

TvarConfig::TvarConfig(bool linked, const char* sec, const char* clave, TConfiguracion& store)
    : Store(linked ? &store : nullptr) {
    if (!linked) return;
    Sec = sec;
    Key = clave;
    store.Register(this);
}

TvarConfig::~TvarConfig() {
    if (Store) Store->Forget(this);
}

void TvarConfig::SetValorStr(const char*, bool) {}
void TvarConfig::GetValorStr(DString& texto) { texto = ""; }
void TvarConfig::ReInit() { WasRead = false; }

void TvarConfig::ReadVal2() const {
    if (!IsUnread()) return;
    const ChangeScope change(*this);
    if (!IsUnread() || reading_) return;
    const Meanwhile noOther(reading_, true);  // while the value is taken over, it may ask for itself
    std::string hueco;
    const char* texto = Store ? Store->Lee(Sec, Key, hueco) : nullptr;
    if (texto) const_cast<TvarConfig*>(this)->SetValorStr(texto, false);
    WasRead.store(true, std::memory_order_release);
}

void TvarConfig::Write(const char* texto) {
    const ChangeScope change(*this);
    if (!Store) return;
    Store->Write(Sec, Key, texto);
    Store->Changed(*this);
}

template <class T>
void TnumConfig<T>::SetValorStr(const char* texto, bool write) {
    if (write)
        Change(FromText(texto));
    else
        value_ = FromText(texto);
}

template <class T>
void TnumConfig<T>::GetValorStr(DString& texto) {
    ToText(GetValor(), texto);
}

template <class T>
void TnumConfig<T>::Change(T valor) {
    const ChangeScope change(*this);
    valor = Limit(valor);
    if (GetValor() == valor) return;
    value_ = valor;
    DString texto;
    ToText(valor, texto);
    Write(texto);
}

template class TnumConfig<int>;
template class TnumConfig<bool>;
template class TnumConfig<float>;
template class TnumConfig<double>;

// Fixed notation whatever the locale.
static void SetDecimals(double valor, int decimals, DString& texto) {
    char t[400];
    *std::to_chars(t, t + sizeof t - 1, valor, std::chars_format::fixed, decimals).ptr = 0;
    texto = t;
}

int TintConfig::FromText(const char* texto) const {
    const int base = texto[0] == '0' && (texto[1] | 32) == 'x' ? 16 : 10;
    return static_cast<int>(strtoll(texto, nullptr, base));
}
void TintConfig::ToText(int valor, DString& texto) const { texto = valor; }
int TintConfigRange::Limit(int valor) const {
    return Min == 0 && Max == 0 ? valor : std::max(Min, std::min(valor, Max));
}
void TcolorConfig::ToText(int valor, DString& texto) const {
    texto.Dsprintf("0x%08X", static_cast<unsigned>(valor));
}
bool TboolConfig::FromText(const char* texto) const { return strtol(texto, nullptr, 10) != 0; }
void TboolConfig::ToText(bool valor, DString& texto) const { texto = valor ? "1" : "0"; }
float TfloatConfig::FromText(const char* texto) const { return static_cast<float>(Datof(texto)); }
void TfloatConfig::ToText(float valor, DString& texto) const { SetDecimals(valor, 10, texto); }
double TDifTempsConfig::FromText(const char* texto) const { return Datof(texto); }
void TDifTempsConfig::ToText(double valor, DString& texto) const { SetDecimals(valor, 3, texto); }

TstringConfig::TstringConfig(bool linked, const char* sec, const char* clave, TConfiguracion& store,
                             const char* defecto)
    : TvarConfig(linked, sec, clave, store), Value(defecto), default_(defecto) {}

const char* TstringConfig::cc_str() const {
    if (IsUnread()) ReadVal2();
    return Value.c_str();
}

DString TstringConfig::d_str() const {
    const ChangeScope change(*this);
    return DString(cc_str());
}

bool TstringConfig::operator==(const char* texto) const {
    const ChangeScope change(*this);
    return strcmp(cc_str(), texto ? texto : "") == 0;
}

void TstringConfig::SetValorStr(const char* texto, bool write) {
    const ChangeScope change(*this);
    if (write) ReadVal2();
    if (Value == texto) return;
    Value = texto;
    if (write) Write(Value);
}

void TstringConfig::GetValorStr(DString& texto) { texto = d_str(); }
void TstringConfig::ResetValor() { SetValorStr(default_, true); }

DString& DString::operator=(const TstringConfig& valor) { return *this = valor.d_str(); }

TTempsConfig::TTempsConfig(bool linked, const char* sec, const char* clave, TConfiguracion& store,
                           const TTemps& defecto)
    : TvarConfig(linked, sec, clave, store), value_(defecto), default_(defecto) {}

TTempsConfig& TTempsConfig::operator=(const TTemps& valor) {
    const ChangeScope change(*this);
    if (ReadValT() == valor) return *this;
    value_ = valor;
    DString texto;
    GetValorStr(texto);
    Write(texto);
    return *this;
}

TTemps TTempsConfig::ReadValT() const {
    const ChangeScope change(*this);
    ReadVal2();
    return value_;
}

void TTempsConfig::SetValorStr(const char* texto, bool write) {
    TTemps valor;
    valor.Lee_Fecha_aaaa_mm_dd_hora(texto, "-: ");
    if (write)
        *this = valor;
    else
        value_ = valor;
}

void TTempsConfig::GetValorStr(DString& texto) { ReadValT().A_str_aaaa_mm_dd_hora(texto); }
