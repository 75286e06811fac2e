#include "files/markup/CJSON.h"

#include "base/TCodePageHelper.h"
#include "files/codecs/UTF8.h"

#include <nlohmann/json.hpp>

#include <charconv>
#include <climits>
#include <cmath>
#include <limits>

namespace {

constexpr size_t kMaxLevels = 256;

std::string A_UTF8(std::string_view t) {
    return UTF8::ValidPart(t) == t.size() ? std::string(t)
                                          : TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, 1), 65001);
}

void WriteText(std::string& salida, const std::string& t) {
    salida += '"';
    for (char c : t) {
        switch (c) {
            case '"':
                salida += "\\\"";
                break;
            case '\\':
                salida += "\\\\";
                break;
            case '\n':
                salida += "\\n";
                break;
            case '\r':
                salida += "\\r";
                break;
            case '\t':
                salida += "\\t";
                break;
            default:
                if (static_cast<unsigned char>(c) >= ' ')
                    salida += c;
                else
                    salida += "\\u00", salida += c < 16 ? '0' : '1', salida += "0123456789abcdef"[c & 15];
        }
    }
    salida += '"';
}

void WriteNumber(std::string& salida, double d, long long whole) {
    char texto[400];
    std::to_chars_result fin{texto, {}};
    const double magnitud = std::fabs(d);
    if (!std::isfinite(d)) {
        salida += "null";  // JSON has no word for it
        return;
    }
    if (magnitud <= INT_MAX && std::fabs(std::round(d) - d) <= std::numeric_limits<double>::epsilon())
        fin = std::to_chars(texto, std::end(texto), std::llround(d));
    else if (magnitud < 9e18 && d == std::floor(d) && static_cast<double>(whole) == d)
        fin = std::to_chars(texto, std::end(texto), whole);
    else if (d == std::floor(d))
        fin = std::to_chars(texto, std::end(texto), d, std::chars_format::fixed, 0);
    else if (magnitud < 1e-6 || magnitud > 1e9)
        fin = std::to_chars(texto, std::end(texto), d, std::chars_format::scientific, 6);
    else
        fin = std::to_chars(texto, std::end(texto), d, std::chars_format::fixed, 7);
    salida.append(texto, fin.ptr);
}

}  // namespace

// Gets the parser's events and builds the tree below a value.
class JsonReader : public nlohmann::json_sax<nlohmann::json> {
public:
    explicit JsonReader(CJSON& raiz) : root_(raiz) {}

    bool null() override { return Set(CJSON::Tipo::Null); }
    bool boolean(bool v) override { return Set(v ? CJSON::Tipo::True : CJSON::Tipo::False); }
    bool number_integer(number_integer_t v) override { return SetNumber(static_cast<double>(v), v); }
    bool number_unsigned(number_unsigned_t v) override {
        return SetNumber(static_cast<double>(v), v > LLONG_MAX ? LLONG_MAX : static_cast<long long>(v));
    }
    bool number_float(number_float_t v, const string_t&) override {
        return SetNumber(v, v >= 9.2e18 ? LLONG_MAX : v <= -9.2e18 ? LLONG_MIN : static_cast<long long>(v));
    }
    bool string(string_t& v) override {
        Set(CJSON::Tipo::Texto);
        last_->text_ = std::move(v);
        return true;
    }
    bool binary(binary_t&) override { return false; }
    bool start_object(size_t) override { return Abre(CJSON::Tipo::Object); }
    bool start_array(size_t) override { return Abre(CJSON::Tipo::Lista); }
    bool end_object() override { return openPlaces_.pop_back(), true; }
    bool end_array() override { return openPlaces_.pop_back(), true; }
    bool key(string_t& v) override { return key_ = std::move(v), true; }
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception&) override {
        return false;
    }

private:
    bool Set(CJSON::Tipo tipo) {
        if (openPlaces_.empty()) {
            last_ = &root_;
        } else {
            auto& hijos = openPlaces_.back()->children_;
            last_ = hijos.emplace_back(std::make_unique<CJSON>()).get();
            last_->name_ = std::exchange(key_, {});
        }
        last_->kind_ = tipo;
        return true;
    }
    bool SetNumber(double d, long long whole) {
        Set(CJSON::Tipo::Numero);
        last_->number_ = d;
        last_->integer_ = whole;
        return true;
    }
    bool Abre(CJSON::Tipo tipo) {
        if (openPlaces_.size() == kMaxLevels) return false;
        Set(tipo);
        openPlaces_.push_back(last_);
        return true;
    }

    CJSON& root_;
    CJSON* last_ = nullptr;
    std::vector<CJSON*> openPlaces_;
    std::string key_;
};

CJSON::~CJSON() = default;

void CJSON::Vacia() {
    kind_ = Tipo::Null;
    text_.clear();
    children_.clear();
    number_ = 0;
    integer_ = 0;
}

bool CJSON::Parse(const DString& texto) {
    std::string_view t(texto.c_str(), texto.strlen());
    std::string converted;
    const int cp = texto.GetCodepage();
    if (cp != 65001 && cp != 1)
        t = converted = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, cp), 65001);
    else if (UTF8::ValidPart(t) < t.size())
        t = converted = A_UTF8(t);
    Vacia();
    JsonReader reader(*this);
    if (nlohmann::json::sax_parse(t.begin(), t.end(), &reader)) return true;
    Vacia();
    return false;
}

const CJSON* CJSON::GetObjectItem(const char* nombre) const {
    if (kind_ == Tipo::Object && nombre)
        for (const auto& hijo : children_)
            if (hijo->name_ == nombre) return hijo.get();
    return nullptr;
}
CJSON* CJSON::GetObjectItem(const char* nombre) {
    return const_cast<CJSON*>(std::as_const(*this).GetObjectItem(nombre));
}

int CJSON::GetArraySize() const { return static_cast<int>(children_.size()); }

const CJSON* CJSON::GetArrayItem(int i) const {
    return i >= 0 && i < GetArraySize() ? children_[i].get() : nullptr;
}
CJSON* CJSON::GetArrayItem(int i) { return const_cast<CJSON*>(std::as_const(*this).GetArrayItem(i)); }

const char* CJSON::GetValueString() const { return kind_ == Tipo::Texto ? text_.c_str() : ""; }

const char* CJSON::GetObjectValueString(const char* nombre) const {
    const CJSON* item = GetObjectItem(nombre);
    return item ? item->GetValueString() : nullptr;
}

bool CJSON::GetObjectValueTrue(const char* nombre) const {
    const CJSON* item = GetObjectItem(nombre);
    return item && item->kind_ == Tipo::True;
}

int CJSON::GetObjectValueInt(const char* nombre) const {
    return static_cast<int>(std::clamp<long long>(GetObjectValueInt64(nombre), INT_MIN, INT_MAX));
}

long long CJSON::GetObjectValueInt64(const char* nombre) const {
    const CJSON* item = GetObjectItem(nombre);
    return item ? item->integer_ : 0;
}

double CJSON::GetObjectValueDouble(const char* nombre) const {
    const CJSON* item = GetObjectItem(nombre);
    return item ? item->number_ : 0;
}

CJSON* CJSON::CreateObject() {
    CJSON* nuevo = new CJSON;
    nuevo->kind_ = Tipo::Object;
    return nuevo;
}

CJSON* CJSON::CreateArray() {
    CJSON* nuevo = new CJSON;
    nuevo->kind_ = Tipo::Lista;
    return nuevo;
}

CJSON* CJSON::CreateNumber(double valor) {
    CJSON* nuevo = new CJSON;
    nuevo->SetNumber(valor);
    return nuevo;
}

void CJSON::SetNumber(double valor) {
    kind_ = Tipo::Numero;
    number_ = valor;
    integer_ = std::isnan(valor)  ? 0
               : valor >= 9.2e18  ? LLONG_MAX
               : valor <= -9.2e18 ? LLONG_MIN
                                  : static_cast<long long>(valor);
}

void CJSON::AddItemToObject(const char* nombre, CJSON* nowItsOwn) {
    if (!nowItsOwn) return;
    nowItsOwn->name_ = A_UTF8(nombre ? nombre : "");
    children_.emplace_back(nowItsOwn);
}

void CJSON::AddItemToArray(CJSON* nowItsOwn) {
    if (nowItsOwn) children_.emplace_back(nowItsOwn);
}

CJSON& CJSON::Nuevo(const char* nombre, Tipo tipo) {
    CJSON* nuevo = new CJSON;
    nuevo->kind_ = tipo;
    AddItemToObject(nombre, nuevo);
    return *nuevo;
}

void CJSON::AddStringToObject(const char* nombre, const char* valor) {
    Nuevo(nombre, Tipo::Texto).text_ = A_UTF8(valor ? valor : "");
}
void CJSON::AddNumberToObject(const char* nombre, double valor) {
    Nuevo(nombre, Tipo::Numero).SetNumber(valor);
}
void CJSON::AddTrueToObject(const char* nombre) { Nuevo(nombre, Tipo::True); }
void CJSON::AddNullToObject(const char* nombre) { Nuevo(nombre, Tipo::Null); }

void CJSON::Write(std::string& salida, int nivel, bool formato) const {
    switch (kind_) {
        case Tipo::Null:
            salida += "null";
            break;
        case Tipo::False:
            salida += "false";
            break;
        case Tipo::True:
            salida += "true";
            break;
        case Tipo::Numero:
            WriteNumber(salida, number_, integer_);
            break;
        case Tipo::Texto:
            WriteText(salida, text_);
            break;
        case Tipo::Lista:
        case Tipo::Object: {
            const bool objeto = kind_ == Tipo::Object, lineas = objeto && formato && !children_.empty();
            salida += objeto ? '{' : '[';
            for (size_t i = 0; i < children_.size(); ++i) {
                if (i > 0) salida += formato && !objeto ? ", " : ",";
                if (lineas) salida += '\n', salida.append(2 * nivel + 2, ' ');
                if (objeto) WriteText(salida, children_[i]->name_), salida += formato ? ": " : ":";
                children_[i]->Write(salida, nivel + 1, formato);
            }
            if (lineas) salida += '\n', salida.append(2 * nivel, ' ');
            salida += objeto ? '}' : ']';
        }
    }
}

bool CJSON::Print(DString& texto) const {
    std::string salida;
    Write(salida, 0, true);
    salida += '\n';
    texto.Anyade(salida.data(), static_cast<int>(salida.size()));
    return true;
}

bool CJSON::PrintUnformatted(DString& texto) const {
    std::string salida;
    Write(salida, 0, false);
    texto.Anyade(salida.data(), static_cast<int>(salida.size()));
    return true;
}
