#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/DString.h"
#include "script/ScriptErrors.h"

// The one node of the script language (docs/scripting.md): a piece of the syntax tree, or a value.

class TVarVarno;

// The numbers show in error messages.
enum ETokenCS : int {
    TK_Null,
    TK_Word,
    TK_Number,
    TK_Raw,  // a run of letters that isn't classified yet; the empty result of an assignment
    TK_OpenParen,
    TK_CloseParen,
    TK_String,
    TK_Semicolon,
    TK_OpenBrace,
    TK_CloseBrace,
    TK_OpenIndex,
    TK_CloseIndex,
    TK_Dot,
    TK_Comma,
    TK_Symbol,
    TK_Reference,  // an object, or a coordinate as "C" and its text
    TK_Minus,
    TK_Plus,
    TK_Times,
    TK_Divide,
    TK_Remainder,
    TK_And,
    TK_Or,
    TK_Increment,
    TK_Decrement,
    TK_Assign,
    TK_PlusAssign,
    TK_MinusAssign,
    TK_TimesAssign,
    TK_DivideAssign,
    TK_Append,
    TK_ShiftRight,
    TK_Not,
    TK_Equal,
    TK_Greater,
    TK_Less,
    TK_GreaterEqual,
    TK_LessEqual,
    TK_NotEqual,
    TK_Block,
    TK_Group,
    TK_Index,
    TK_Statement,
    TK_Item,
    TK_DottedWord,
    TK_Call,
    TK_For = 47,
    TK_While,
    TK_If,
    TK_Else,
    TK_Do,
    TK_Return,
    TK_Function,
    TK_Functions,
};

// Every error of a script, with the text that the user reads.
struct TXErrorScript {
    DString message;
    int line = 0;  // 0: that of the running statement
};
struct TXExitScript {};   // the script ends, successfully
struct ScriptStopped {};  // the user has cancelled it

// Throws the message unless the condition holds.
inline void Verifica(bool condition, const char* message) {
    if (!condition) throw TXErrorScript{message};
}
inline void Verifica(bool condition, const LanguageText& message, int line = 0) {  // looks it up only then
    if (!condition) throw TXErrorScript{message.c_str(), line};
}

// A text that is copied in no time. Copies share their bytes, and the longest one grows in place.
class ScriptText {
public:
    static constexpr size_t kLongest = 256 << 20;  // beyond it, a script error

    ScriptText() = default;
    ScriptText(std::string_view text) { Append(text); }

    std::string_view View() const {
        return bytes_ ? std::string_view(bytes_->data(), size_) : std::string_view();
    }
    DString Copy() const { return DString(size_ ? bytes_->data() : "", int(size_)); }
    bool Empty() const { return !size_; }
    void Append(std::string_view more);

private:
    std::shared_ptr<std::string> bytes_;
    size_t size_ = 0;
};

// What the program gives scripts to hold. It goes with its last reference.
class ScriptObject {
public:
    virtual ~ScriptObject() = default;
    virtual unsigned long long Handle() const = 0;  // as scripts see it, behind a "$"
};

class TTokenCS {
public:
    ETokenCS kind = TK_Null;
    int line = 0;       // of the script, from 1, where it begins; 0 for a value
    ScriptText text;    // empty for a computed number, and for an object: see Text
    double number = 0;  // of TK_Number
    std::vector<TTokenCS> children;
    std::shared_ptr<ScriptObject> object;  // of TK_Reference; null for a coordinate
    const TTokenCS* source = nullptr;      // of a group while it is evaluated: the node with its children
    TVarVarno* variable = nullptr;         // the one whose value this is, while a built-in is called

    TTokenCS() = default;
    explicit TTokenCS(ETokenCS k, std::string_view t = {}) : kind(k), text(t) {}

    int Numero() const { return int(children.size()); }
    bool Existe(int i) const { return i >= 0 && i < Numero(); }
    void Anyade(TTokenCS child) { children.push_back(std::move(child)); }
    const TTokenCS& operator[](int i) const;  // throws for one that isn't there

    void SetAsDouble(double value);  // as far as 15 decimals tell it
    void SetAsInteger(int value) { SetAsDouble(value); }
    void SetAsString(ScriptText value);
    void SetAsPointer(std::shared_ptr<ScriptObject> value);

    // They throw for another kind. Integers saturate.
    double AsDouble() const;
    int AsInteger() const;
    DString AsString() const;
    int WrittenInteger() const;  // of a number; "0x1F" is 31 here, and 0 elsewhere

    std::string Text() const;  // as scripts see it: "3.000000000000000", "$12"
    DString StrTk(bool withValue) const;
    DString StrUnCompile() const;
};

int Saturated(double value);  // towards 0
std::string_view OperatorText(ETokenCS kind);
