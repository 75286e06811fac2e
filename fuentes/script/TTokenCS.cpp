/*
 * Holds the value side of the script language: how a token stores a number, text or object, and
 * how it turns back into text. The setters change a token's kind together with its value, and the
 * getters throw when the kind doesn't fit. A number either keeps the spelling it had in the script
 * or has an empty text and is printed on demand, so the setter for numbers has to clear the text.
 * Long texts are shared between copies until two of them grow apart.
 */
#include "script/TTokenCS.h"

#include <charconv>
#include <climits>
#include <cmath>
#include <stdexcept>

namespace {

constexpr int kDecimals = 15;

std::string WithDecimals(double value) {
    // The longest double has 309 digits before the point; with sign, point and 15 decimals that
    // makes 326.
    char digits[400];
    return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, kDecimals).ptr};
}

DString Of(std::string_view text) { return DString(text.empty() ? "" : text.data(), int(text.size())); }

std::string_view PrintedName(ETokenCS kind) {
    static constexpr std::pair<ETokenCS, const char*> kNames[] = {{TK_OpenParen, "("},
                                                                  {TK_CloseParen, ")"},
                                                                  {TK_Semicolon, ";"},
                                                                  {TK_OpenBrace, "{"},
                                                                  {TK_CloseBrace, "}"},
                                                                  {TK_OpenIndex, "["},
                                                                  {TK_CloseIndex, "]"},
                                                                  {TK_Dot, "."},
                                                                  {TK_Comma, ","},
                                                                  {TK_Block, "{}"},
                                                                  {TK_Group, "()"},
                                                                  {TK_Index, "[]"},
                                                                  {TK_Statement, ""},
                                                                  {TK_Item, ""},
                                                                  {TK_For, "for"},
                                                                  {TK_While, "while"},
                                                                  {TK_If, "if"},
                                                                  {TK_Else, "else"},
                                                                  {TK_Do, "do"},
                                                                  {TK_Return, "return"},
                                                                  {TK_Function, "function decl"},
                                                                  {TK_Functions, "functions"}};
    for (const auto& [named, name] : kNames)
        if (named == kind) return name;
    return kind == TK_Append || kind == TK_ShiftRight ? "" : OperatorText(kind);
}

}  // namespace

std::string_view OperatorText(ETokenCS kind) {
    // In the order of ETokenCS from TK_Minus on, because the kind is the index: TK_Append is 30,
    // TK_Minus 16, and entry 14 is "<<". A new operator needs its place in both.
    static constexpr std::string_view kTexts[] = {"-",  "+",  "*",  "/",  "%",  "&&", "||", "++",
                                                  "--", "=",  "+=", "-=", "*=", "/=", "<<", ">>",
                                                  "!",  "==", ">",  "<",  ">=", "<=", "!="};
    return kind >= TK_Minus && kind <= TK_NotEqual ? kTexts[kind - TK_Minus] : "";
}

int Saturated(double value) {
    // Clamped before the cast, which is undefined for a double outside of int. 3e9 gives
    // 2147483647, -2.7 gives -2.
    return std::isnan(value) ? 0 : int(std::clamp<double>(value, INT_MIN, INT_MAX));
}

void ScriptText::Append(std::string_view more) {
    if (more.empty()) return;
    Verifica(more.size() <= kLongest - size_, "Text too long");
    // Only a copy that reaches the end of the shared bytes may grow them; the others keep their
    // own size and don't see the addition. With b copied from a = "ab", b.Append("c") makes the
    // bytes "abc"; a.Append("d") then finds 3 bytes instead of 2 and moves to its own "abd".
    if (!bytes_ || bytes_->size() != size_) {
        auto own = std::make_shared<std::string>(View());
        own->append(more);  // which may lie in the old bytes
        bytes_ = std::move(own);
    } else {
        bytes_->append(more);
    }
    size_ = bytes_->size();
}

const TTokenCS& TTokenCS::operator[](int i) const {
    Verifica(!children.empty(), "Internal VarnoScript Grammar Error");
    // A bad index, even a negative one, which turns into a huge size_t, throws std::out_of_range;
    // Ejecuta catches it as an undefined error.
    return children.at(size_t(i));
}

void TTokenCS::SetAsDouble(double value) {
    constexpr double kAllDigitsKept = 8;  // from here on, 15 decimals tell any two numbers apart
    // Rounds through the printed form, so that a number equals what its text says: 0.1 + 0.2
    // becomes 0.3. Whole numbers, large ones and NaN stay as they are.
    if (std::abs(value) < kAllDigitsKept && value != std::trunc(value)) {
        const std::string digits = WithDecimals(value);
        std::from_chars(digits.data(), digits.data() + digits.size(), value);
    }
    kind = TK_Number;
    number = value;
    text = {};
    object = nullptr;
}

void TTokenCS::SetAsString(ScriptText value) {
    kind = TK_String;
    text = std::move(value);
    object = nullptr;
}

void TTokenCS::SetAsPointer(std::shared_ptr<ScriptObject> value) {
    kind = TK_Reference;
    text = {};
    object = std::move(value);
}

double TTokenCS::AsDouble() const {
    Verifica(kind == TK_Number, kNoNumber);
    return number;
}

int TTokenCS::AsInteger() const { return Saturated(AsDouble()); }

DString TTokenCS::AsString() const {
    Verifica(kind == TK_String, kNoString);
    return text.Copy();
}

int TTokenCS::WrittenInteger() const {
    const std::string_view written = text.View();
    // The hexadecimal branch doesn't check the kind, so callers make sure that it is a number.
    if (written.size() < 3 || written[1] != 'x') return AsInteger();
    unsigned value = UINT_MAX >> 1;  // stays when it is too long
    // All 32 bits are accepted: "0xFFFFFFFF" gives -1, while "0x100000000" leaves the preset
    // 2147483647.
    std::from_chars(written.data() + 2, written.data() + written.size(), value, 16);
    return int(value);
}

std::string TTokenCS::Text() const {
    if (object) return "$" + std::to_string(object->Handle());
    return kind == TK_Number && text.Empty() ? WithDecimals(number) : std::string(text.View());
}

DString TTokenCS::StrTk(bool withValue) const {
    return Of(std::string(PrintedName(kind)) + (withValue ? Text() : ""));
}

DString TTokenCS::StrUnCompile() const {
    constexpr int kLongestMessage = 2000;
    DString written = StrTk(true);
    // While a group is evaluated its children are found through source. The length is tested
    // before each child, so a message can end somewhat beyond the limit.
    for (const TTokenCS& child : source ? source->children : children)
        if (written.strlen() < kLongestMessage)
            written << (written.strlen() ? " " : "") << child.StrUnCompile();
    return written;
}
