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

TvarConfig::TvarConfig(bool linked, const char* sec, const char* key, TConfiguracion& store)
    : Store(linked ? &store : nullptr) {
    if (!linked) return;
    Sec = sec;
    Key = key;
    store.Register(this);
}

TvarConfig::~TvarConfig() {
    if (Store) Store->Forget(this);
}

void TvarConfig::SetValorStr(const char*, bool) {}
void TvarConfig::GetValorStr(DString& text) { text = ""; }
void TvarConfig::ReInit() { WasRead = false; }

void TvarConfig::ReadVal2() const {
    if (!IsUnread()) return;
    const ChangeScope change(*this);
    if (!IsUnread() || reading_) return;
    const Meanwhile noOther(reading_, true);  // while the value is taken over, it may ask for itself
    std::string gap;
    const char* text = Store ? Store->Lee(Sec, Key, gap) : nullptr;
    if (text) const_cast<TvarConfig*>(this)->SetValorStr(text, false);
    WasRead.store(true, std::memory_order_release);
}

void TvarConfig::Write(const char* text) {
    const ChangeScope change(*this);
    if (!Store) return;
    Store->Write(Sec, Key, text);
    Store->Changed(*this);
}

template <class T>
void TnumConfig<T>::SetValorStr(const char* text, bool write) {
    if (write)
        Change(FromText(text));
    else
        value_ = FromText(text);
}

template <class T>
void TnumConfig<T>::GetValorStr(DString& text) {
    ToText(GetValor(), text);
}

template <class T>
void TnumConfig<T>::Change(T value) {
    const ChangeScope change(*this);
    value = Limit(value);
    if (GetValor() == value) return;
    value_ = value;
    DString text;
    ToText(value, text);
    Write(text);
}

template class TnumConfig<int>;
template class TnumConfig<bool>;
template class TnumConfig<float>;
template class TnumConfig<double>;

// Fixed notation whatever the locale.
static void SetDecimals(double value, int decimals, DString& text) {
    char t[400];
    *std::to_chars(t, t + sizeof t - 1, value, std::chars_format::fixed, decimals).ptr = 0;
    text = t;
}

int TintConfig::FromText(const char* text) const {
    const int base = text[0] == '0' && (text[1] | 32) == 'x' ? 16 : 10;
    return static_cast<int>(strtoll(text, nullptr, base));
}
void TintConfig::ToText(int value, DString& text) const { text = value; }
int TintConfigRange::Limit(int value) const {
    return Min == 0 && Max == 0 ? value : std::max(Min, std::min(value, Max));
}
void TcolorConfig::ToText(int value, DString& text) const {
    text.Dsprintf("0x%08X", static_cast<unsigned>(value));
}
bool TboolConfig::FromText(const char* text) const { return strtol(text, nullptr, 10) != 0; }
void TboolConfig::ToText(bool value, DString& text) const { text = value ? "1" : "0"; }
float TfloatConfig::FromText(const char* text) const { return static_cast<float>(Datof(text)); }
void TfloatConfig::ToText(float value, DString& text) const { SetDecimals(value, 10, text); }
double TDifTempsConfig::FromText(const char* text) const { return Datof(text); }
void TDifTempsConfig::ToText(double value, DString& text) const { SetDecimals(value, 3, text); }

TstringConfig::TstringConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                             const char* fallback)
    : TvarConfig(linked, sec, key, store), Value(fallback), default_(fallback) {}

const char* TstringConfig::cc_str() const {
    if (IsUnread()) ReadVal2();
    return Value.c_str();
}

DString TstringConfig::d_str() const {
    const ChangeScope change(*this);
    return DString(cc_str());
}

bool TstringConfig::operator==(const char* text) const {
    const ChangeScope change(*this);
    return strcmp(cc_str(), text ? text : "") == 0;
}

void TstringConfig::SetValorStr(const char* text, bool write) {
    const ChangeScope change(*this);
    if (write) ReadVal2();
    if (Value == text) return;
    Value = text;
    if (write) Write(Value);
}

void TstringConfig::GetValorStr(DString& text) { text = d_str(); }
void TstringConfig::ResetValor() { SetValorStr(default_, true); }

DString& DString::operator=(const TstringConfig& value) { return *this = value.d_str(); }

TTempsConfig::TTempsConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                           const TTemps& fallback)
    : TvarConfig(linked, sec, key, store), value_(fallback), default_(fallback) {}

TTempsConfig& TTempsConfig::operator=(const TTemps& value) {
    const ChangeScope change(*this);
    if (ReadValT() == value) return *this;
    value_ = value;
    DString text;
    GetValorStr(text);
    Write(text);
    return *this;
}

TTemps TTempsConfig::ReadValT() const {
    const ChangeScope change(*this);
    ReadVal2();
    return value_;
}

void TTempsConfig::SetValorStr(const char* text, bool write) {
    TTemps value;
    value.Lee_Fecha_aaaa_mm_dd_hora(text, "-: ");
    if (write)
        *this = value;
    else
        value_ = value;
}

void TTempsConfig::GetValorStr(DString& text) { ReadValT().A_str_aaaa_mm_dd_hora(text); }
