/*
 * Reads JSON text into a tree of CJSON values and writes such a tree back. Parse brings the text
 * to UTF-8 and runs the nlohmann event parser over it, and JsonReader turns the events into nodes;
 * Print and PrintUnformatted walk the tree through Write. A node owns its children, so deleting
 * the root frees the tree. Numbers are held twice, as a double and as a 64-bit integer, so that
 * long whole numbers keep their last digits.
 */
#include "files/markup/CJSON.h"

#include "base/TCodePageHelper.h"
#include "files/codecs/UTF8.h"

#include <nlohmann/json.hpp>

#include <charconv>
#include <climits>
#include <cmath>
#include <limits>

namespace {

// The 257th open object or list makes Parse fail. Write and the destructor recurse once per level,
// so this bounds the stack that a parsed document can take.
constexpr size_t kMaxLevels = 256;

// Valid UTF-8 passes unchanged. One bad byte is enough for the whole text, its valid part too, to
// be converted.
std::string A_UTF8(std::string_view t) {
    return UTF8::ValidPart(t) == t.size() ? std::string(t)
                                          : TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, 1), 65001);
}

void WriteText(std::string& out, const std::string& t) {
    out += '"';
    for (char c : t) {
        switch (c) {
            case '"':
                out += "\\\"";
                break;
            case '\\':
                out += "\\\\";
                break;
            case '\n':
                out += "\\n";
                break;
            case '\r':
                out += "\\r";
                break;
            case '\t':
                out += "\\t";
                break;
            default:
                if (static_cast<unsigned char>(c) >= ' ')
                    out += c;
                else
                    out += "\\u00", out += c < 16 ? '0' : '1', out += "0123456789abcdef"[c & 15];
        }
    }
    out += '"';
}

void WriteNumber(std::string& out, double d, long long whole) {
    // Room for the largest double in fixed notation, which has 309 digits, and its sign.
    char text[400];
    std::to_chars_result end{text, {}};
    const double quantity = std::fabs(d);
    if (!std::isfinite(d)) {
        out += "null";  // JSON has no word for it
        return;
    }
    // The order of the cases matters. Whole numbers come first; beyond an int, `whole` supplies
    // digits that a double lacks: 9007199254740993 is stored as the double 9007199254740992, but
    // `whole` converts to that same double and is written exactly. Larger whole numbers get their
    // digits from the double. Of the fractions, 0.0000005 becomes 5.000000e-07 and 2.5 becomes
    // 2.5000000.
    if (quantity <= INT_MAX && std::fabs(std::round(d) - d) <= std::numeric_limits<double>::epsilon())
        end = std::to_chars(text, std::end(text), std::llround(d));
    else if (quantity < 9e18 && d == std::floor(d) && static_cast<double>(whole) == d)
        end = std::to_chars(text, std::end(text), whole);
    else if (d == std::floor(d))
        end = std::to_chars(text, std::end(text), d, std::chars_format::fixed, 0);
    else if (quantity < 1e-6 || quantity > 1e9)
        end = std::to_chars(text, std::end(text), d, std::chars_format::scientific, 6);
    else
        end = std::to_chars(text, std::end(text), d, std::chars_format::fixed, 7);
    out.append(text, end.ptr);
}

}  // namespace

// Gets the parser's events and builds the tree below a value.
class JsonReader : public nlohmann::json_sax<nlohmann::json> {
public:
    explicit JsonReader(CJSON& root) : root_(root) {}

    bool null() override { return Set(CJSON::Tipo::Null); }
    bool boolean(bool v) override { return Set(v ? CJSON::Tipo::True : CJSON::Tipo::False); }
    bool number_integer(number_integer_t v) override { return SetNumber(static_cast<double>(v), v); }
    bool number_unsigned(number_unsigned_t v) override {
        // integer_ is signed, so what lies above its range stays at the largest value; number_
        // still holds the magnitude.
        return SetNumber(static_cast<double>(v), v > LLONG_MAX ? LLONG_MAX : static_cast<long long>(v));
    }
    bool number_float(number_float_t v, const string_t&) override {
        // Converting a double outside the range of long long is undefined, hence the limits a
        // little inside 2^63.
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
    // Kept until the event of the member's value, where Set takes it.
    bool key(string_t& v) override { return key_ = std::move(v), true; }
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception&) override {
        return false;
    }

private:
    // Makes the node for an event: the root while nothing is open, else a new child of the
    // innermost open object or list. Taking the key also empties it, so in {"a":[1]} the list is
    // named "a" and the 1 has no name.
    bool Set(CJSON::Tipo type) {
        if (openPlaces_.empty()) {
            last_ = &root_;
        } else {
            auto& children = openPlaces_.back()->children_;
            last_ = children.emplace_back(std::make_unique<CJSON>()).get();
            last_->name_ = std::exchange(key_, {});
        }
        last_->kind_ = type;
        return true;
    }
    bool SetNumber(double d, long long whole) {
        Set(CJSON::Tipo::Numero);
        last_->number_ = d;
        last_->integer_ = whole;
        return true;
    }
    bool Abre(CJSON::Tipo type) {
        // A false return ends the parsing, and Parse then drops what was built.
        if (openPlaces_.size() == kMaxLevels) return false;
        Set(type);
        openPlaces_.push_back(last_);
        return true;
    }

    CJSON& root_;
    CJSON* last_ = nullptr;
    // The plain pointers stay valid while children are added: a growing children_ moves its
    // unique_ptrs, not the nodes they own.
    std::vector<CJSON*> openPlaces_;
    std::string key_;
};

CJSON::~CJSON() = default;

// name_ is left alone, so a member that is parsed anew keeps its name in its parent.
void CJSON::Vacia() {
    kind_ = Tipo::Null;
    text_.clear();
    children_.clear();
    number_ = 0;
    integer_ = 0;
}

bool CJSON::Parse(const DString& text) {
    std::string_view t(text.c_str(), text.strlen());
    std::string converted;
    const int cp = text.GetCodepage();
    // t becomes a view of `converted`, which therefore has to live until the parser is done.
    if (cp != 65001 && cp != 1)
        t = converted = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, cp), 65001);
    else if (UTF8::ValidPart(t) < t.size())
        t = converted = A_UTF8(t);
    Vacia();
    JsonReader reader(*this);
    // The parser also fails on anything but blanks after the value. The tree may be half built by
    // then, so it is emptied again.
    if (nlohmann::json::sax_parse(t.begin(), t.end(), &reader)) return true;
    Vacia();
    return false;
}

const CJSON* CJSON::GetObjectItem(const char* name) const {
    if (kind_ == Tipo::Object && name)
        for (const auto& child : children_)
            if (child->name_ == name) return child.get();
    return nullptr;
}
CJSON* CJSON::GetObjectItem(const char* name) {
    return const_cast<CJSON*>(std::as_const(*this).GetObjectItem(name));
}

int CJSON::GetArraySize() const { return static_cast<int>(children_.size()); }

const CJSON* CJSON::GetArrayItem(int i) const {
    return i >= 0 && i < GetArraySize() ? children_[i].get() : nullptr;
}
CJSON* CJSON::GetArrayItem(int i) { return const_cast<CJSON*>(std::as_const(*this).GetArrayItem(i)); }

const char* CJSON::GetValueString() const { return kind_ == Tipo::Texto ? text_.c_str() : ""; }

const char* CJSON::GetObjectValueString(const char* name) const {
    const CJSON* item = GetObjectItem(name);
    return item ? item->GetValueString() : nullptr;
}

bool CJSON::GetObjectValueTrue(const char* name) const {
    const CJSON* item = GetObjectItem(name);
    return item && item->kind_ == Tipo::True;
}

int CJSON::GetObjectValueInt(const char* name) const {
    // Limits instead of wrapping: 3000000000 reads as 2147483647.
    return static_cast<int>(std::clamp<long long>(GetObjectValueInt64(name), INT_MIN, INT_MAX));
}

long long CJSON::GetObjectValueInt64(const char* name) const {
    const CJSON* item = GetObjectItem(name);
    // Nodes that aren't numbers hold 0 here, so a text "12" reads as 0 as well.
    return item ? item->integer_ : 0;
}

double CJSON::GetObjectValueDouble(const char* name) const {
    const CJSON* item = GetObjectItem(name);
    return item ? item->number_ : 0;
}

CJSON* CJSON::CreateObject() {
    CJSON* fresh = new CJSON;
    fresh->kind_ = Tipo::Object;
    return fresh;
}

CJSON* CJSON::CreateArray() {
    CJSON* fresh = new CJSON;
    fresh->kind_ = Tipo::Lista;
    return fresh;
}

CJSON* CJSON::CreateNumber(double value) {
    CJSON* fresh = new CJSON;
    fresh->SetNumber(value);
    return fresh;
}

void CJSON::SetNumber(double value) {
    kind_ = Tipo::Numero;
    number_ = value;
    // NaN is tested first, since its comparisons are all false and it would reach the cast.
    // Fractions are cut towards zero: -2.7 gives -2.
    integer_ = std::isnan(value)  ? 0
               : value >= 9.2e18  ? LLONG_MAX
               : value <= -9.2e18 ? LLONG_MIN
                                  : static_cast<long long>(value);
}

// Takes ownership, so the item must come from new and have no other owner. An existing member of
// that name is not replaced; the new one goes behind it.
void CJSON::AddItemToObject(const char* name, CJSON* nowItsOwn) {
    if (!nowItsOwn) return;
    nowItsOwn->name_ = A_UTF8(name ? name : "");
    children_.emplace_back(nowItsOwn);
}

void CJSON::AddItemToArray(CJSON* nowItsOwn) {
    if (nowItsOwn) children_.emplace_back(nowItsOwn);
}

// The reference stays good after later additions, because the node has its own place on the heap.
CJSON& CJSON::Nuevo(const char* name, Tipo type) {
    CJSON* fresh = new CJSON;
    fresh->kind_ = type;
    AddItemToObject(name, fresh);
    return *fresh;
}

void CJSON::AddStringToObject(const char* name, const char* value) {
    Nuevo(name, Tipo::Texto).text_ = A_UTF8(value ? value : "");
}
void CJSON::AddNumberToObject(const char* name, double value) { Nuevo(name, Tipo::Numero).SetNumber(value); }
void CJSON::AddTrueToObject(const char* name) { Nuevo(name, Tipo::True); }
void CJSON::AddNullToObject(const char* name) { Nuevo(name, Tipo::Null); }

void CJSON::Write(std::string& out, int level, bool format) const {
    switch (kind_) {
        case Tipo::Null:
            out += "null";
            break;
        case Tipo::False:
            out += "false";
            break;
        case Tipo::True:
            out += "true";
            break;
        case Tipo::Numero:
            WriteNumber(out, number_, integer_);
            break;
        case Tipo::Texto:
            WriteText(out, text_);
            break;
        case Tipo::Lista:
        case Tipo::Object: {
            // With `format`, objects that have members are spread over lines and lists stay on
            // one: {"a":[1,2]} gives a line "{", then "a": [1, 2] behind two blanks, then "}".
            const bool object = kind_ == Tipo::Object, lines = object && format && !children_.empty();
            out += object ? '{' : '[';
            for (size_t i = 0; i < children_.size(); ++i) {
                if (i > 0) out += format && !object ? ", " : ",";
                if (lines) out += '\n', out.append(2 * level + 2, ' ');
                if (object) WriteText(out, children_[i]->name_), out += format ? ": " : ":";
                // Lists count as a level too, so an object inside one is indented deeper than the
                // list's own line.
                children_[i]->Write(out, level + 1, format);
            }
            if (lines) out += '\n', out.append(2 * level, ' ');
            out += object ? '}' : ']';
        }
    }
}

bool CJSON::Print(DString& text) const {
    std::string out;
    Write(out, 0, true);
    out += '\n';
    text.Anyade(out.data(), static_cast<int>(out.size()));
    return true;
}

bool CJSON::PrintUnformatted(DString& text) const {
    std::string out;
    Write(out, 0, false);
    text.Anyade(out.data(), static_cast<int>(out.size()));
    return true;
}
