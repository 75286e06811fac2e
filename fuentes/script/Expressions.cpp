// How an expression becomes its value.
#include <cmath>

#include "script/TVarnoScriptBase.h"

namespace {

// One level for each operator, the tightest first.
constexpr ETokenCS kBinary[] = {
    TK_Times,        TK_Divide,       TK_Plus,     TK_Minus,  TK_Equal,      TK_Greater,    TK_Less,
    TK_GreaterEqual, TK_LessEqual,    TK_NotEqual, TK_Append, TK_ShiftRight, TK_PlusAssign, TK_MinusAssign,
    TK_TimesAssign,  TK_DivideAssign, TK_And,      TK_Or,     TK_Assign,     TK_Remainder};

// Puts a kind in a 64-bit set, so kinds must stay below 64.
constexpr uint64_t Bit(ETokenCS kind) { return uint64_t(1) << kind; }
bool IsName(const TTokenCS& t) { return t.kind == TK_Word || t.kind == TK_DottedWord; }
bool IsNumberOrWord(const TTokenCS& t) { return t.kind == TK_Number || t.kind == TK_Word; }

// A node of the tree as a token to work on; what is below it stays in the tree.
TTokenCS Working(const TTokenCS& node) {
    TTokenCS token(node.kind);
    token.text = node.text;
    token.number = node.number;
    // The token points into the tree instead of copying it, so the tree must outlive it. An empty
    // group gets the pointer too, as its emptiness is tested through it later.
    if (!node.children.empty() || node.kind == TK_Group) token.source = &node;
    return token;
}

// Wraps the left one the first time only: a.b.c ends as one dotted word with three parts, not as
// nested pairs.
void AppendToDotted(TTokenCS& left, TTokenCS right) {
    if (left.kind != TK_DottedWord) {
        constexpr int kUsual = 3;
        TTokenCS dotted(TK_DottedWord);
        dotted.children.reserve(kUsual);
        dotted.Anyade(std::move(left));
        left = std::move(dotted);
    }
    left.Anyade(std::move(right));
}

// Answers for the six comparisons, given how the left one is ordered beside the right one.
bool Compares(ETokenCS op, std::partial_ordering order) {
    // Without an order, as with NaN, only TK_NotEqual holds.
    switch (op) {
        case TK_Equal:
            return order == 0;
        case TK_NotEqual:
            return order != 0;
        case TK_Greater:
            return order > 0;
        case TK_Less:
            return order < 0;
        case TK_GreaterEqual:
            return order >= 0;
        case TK_LessEqual:
            return order <= 0;
        default:
            throw TXErrorScript{kSyntaxError.c_str()};
    }
}

double Calculate(ETokenCS op, double a, double b) {
    switch (op) {
        case TK_Minus:
        case TK_MinusAssign:
            return a - b;
        case TK_Plus:
        case TK_PlusAssign:
            return a + b;
        case TK_Times:
        case TK_TimesAssign:
            return a * b;
        case TK_Divide:
        case TK_DivideAssign:
            return a / b;
        case TK_And:
            return Saturated(a) && Saturated(b);
        case TK_Or:
            return Saturated(a) || Saturated(b);
        case TK_Remainder:
            // An integer remainder by zero is undefined in C++, so it is refused, while the
            // division above follows the floating-point rules.
            Verifica(Saturated(b), kDivisionByZero);
            return double(int64_t(Saturated(a)) % Saturated(b));
        default:
            return Compares(op, a <=> b);
    }
}

void AppendValue(ScriptText& text, const TTokenCS& value) {
    constexpr double kWhole = 1e-9, kLargestWhole = 1e18;
    if (value.kind == TK_String) return text.Append(value.text.View());
    const double nearest = std::round(value.number);
    // A number within 1e-9 of a whole one is written without decimals, so 2.9999999999 gives 3.
    // The limit of 1e18 keeps the conversion within int64_t; NaN fails the test and is written by
    // Text.
    const bool whole = value.kind == TK_Number && std::abs(value.number - nearest) <= kWhole &&
                       std::abs(nearest) < kLargestWhole;
    text.Append(whole ? std::to_string(int64_t(nearest)) : value.Text());
}

}  // namespace

// Reduces the children to one value in a flat list: dots and calls first, then groups, postfix,
// prefixes and the binary operators by level. Operators and their operands shrink to their result,
// so anything but a single token at the end is a syntax error.
TTokenCS TVarnoScriptBase::Ejecuta3_Linea_SimpleM(const TTokenCS& node) {
    if (node.children.empty()) return Working(node);
    const Nesting nested(nesting_);
    Tokens list;
    list.reserve(node.children.size());
    JoinDotsAndCall(node, list);

    // The kinds in the list, so that operators that don't occur cost no pass. It isn't brought up
    // to date later; a stale bit only costs a pass that changes nothing.
    uint64_t present = 0;
    for (TTokenCS& token : list) {
        if (token.kind == TK_Group) {
            Verifica(token.source->Numero(), kSyntaxError);
            token = Ejecuta3_Linea_SimpleM(*token.source);
        }
        present |= Bit(token.kind);
    }
    for (const ETokenCS op : {TK_Increment, TK_Decrement})
        if (present & Bit(op)) ApplyPostfix(list, op);
    if (present & (Bit(TK_Not) | Bit(TK_Minus))) ApplyPrefixes(list);
    // The difference has the bits from TK_Minus up to just below TK_Block, as 32 - 4 = 28 has bits
    // 2 to 4, so one test can spare the whole loop.
    if (present & (Bit(TK_Block) - Bit(TK_Minus)))
        for (const ETokenCS op : kBinary)
            if (present & Bit(op)) ApplyBinary(list, op);
    if (list.size() == 1) return std::move(list[0]);

    TTokenCS left(node.kind);
    left.children = std::move(list);
    throw TXErrorScript{DString(kSyntaxErrorIn.c_str()) << left.StrUnCompile()};
}

void TVarnoScriptBase::JoinDotsAndCall(const TTokenCS& node, Tokens& list) {
    for (auto token = node.children.begin(); token != node.children.end(); ++token) {
        // A dot at the end is refused here, so the step to the token after a dot stays inside the
        // list.
        const bool lacksOperand = (list.empty() && (token->kind == TK_Dot || token->kind == TK_Index)) ||
                                  (token->kind == TK_Dot && token + 1 == node.children.end());
        if (lacksOperand) throw TXErrorScript{DString(kSyntaxError.c_str()) << " " << node.StrUnCompile()};
        if (token->kind == TK_Dot) {
            AppendToDotted(list.back(), Working(*++token));
        } else if (token->kind == TK_Index || token->kind == TK_Call) {
            Verifica(!list.empty(), kSyntaxError);
            // x[2] is called as x.Elem(2). The result takes the name's place, so a further dot,
            // index or call goes on from it.
            if (token->kind == TK_Index) AppendToDotted(list.back(), TTokenCS(TK_Word, "Elem"));
            list.back() = Evalua_Funcion(list.back(), *token);
        } else {
            list.push_back(Working(*token));
        }
    }
}

// With items, each child is an argument of its own; without them the whole node is one expression
// and one argument. The script's own functions are looked for before the others.
TTokenCS TVarnoScriptBase::Evalua_Funcion(const TTokenCS& name, const TTokenCS& arguments) {
    TTokenCS call(TK_Call), result;
    if (arguments.Numero() && arguments[0].kind == TK_Item) {
        call.children.reserve(arguments.children.size());
        for (const TTokenCS& item : arguments.children) call.Anyade(Ejecuta3_Linea_SimpleM(item));
    } else if (arguments.Numero()) {
        call.Anyade(Ejecuta3_Linea_SimpleM(arguments));
    }
    if (const TTokenCS* declaration = Busca_Funcion(name)) return Ejecuta_Funcion_Propia(*declaration, call);
    Ejecuta_Funcion3(name, call, result);
    return result;
}

// Works on a copy, so the caller's name survives and can still be assigned to.
double TVarnoScriptBase::NumberOf(TTokenCS token) {
    if (IsName(token)) Interpreta_Word_Var(token, true);
    Verifica(token.kind == TK_Number, kSyntaxError);
    return token.number;
}

void TVarnoScriptBase::ApplyPostfix(Tokens& list, ETokenCS op) {
    // Closes the gaps in place: kept is the next free spot and never passes i. With x at 5, x++
    // stores 6 and leaves 6 in x's place.
    size_t kept = 0;
    for (size_t i = 0; i < list.size(); i++) {
        if (list[i].kind != op) {
            if (kept++ != i) list[kept - 1] = std::move(list[i]);
            continue;
        }
        Verifica(kept && list[kept - 1].kind == TK_Word, kSyntaxError);
        TTokenCS value, nothing;
        value.SetAsDouble(NumberOf(list[kept - 1]) + (op == TK_Increment ? 1 : -1));
        Ejecuta_Asignacion3(list[kept - 1], value, nothing);
        list[kept - 1] = std::move(value);
    }
    list.resize(kept);
}

void TVarnoScriptBase::ApplyPrefixes(Tokens& list) {
    size_t kept = 0;
    for (size_t i = 0; i < list.size(); i++, kept++) {
        const bool followed = i + 1 < list.size();
        // A minus with a number or plain word before it is left to ApplyBinary: 5 - 3 keeps its
        // operator, while 2 * -3 becomes 2 times the number -3.
        const bool negates = list[i].kind == TK_Minus && followed && IsNumberOrWord(list[i + 1]) &&
                             !(kept && IsNumberOrWord(list[kept - 1]));
        if (negates || (list[i].kind == TK_Not && followed)) {
            const double value = NumberOf(list[++i]);
            list[kept] = {};
            list[kept].SetAsDouble(negates ? 0 - value : !Saturated(value));
        } else if (kept != i) {
            list[kept] = std::move(list[i]);
        }
    }
    list.resize(kept);
}

void TVarnoScriptBase::ApplyBinary(Tokens& list, ETokenCS op) {
    size_t kept = 0;
    for (size_t i = 0; i < list.size(); i++) {
        if (list[i].kind != op) {
            if (kept++ != i) list[kept - 1] = std::move(list[i]);
            continue;
        }
        // The result goes back to the left operand's place and is the next left operand, so equal
        // operators go from left to right: 10 - 4 - 3 gives 6, then 3.
        Verifica(kept && ++i < list.size(), kSyntaxError);
        list[kept - 1] = Operate(op, list[kept - 1], list[i]);
    }
    list.resize(kept);
}

TTokenCS TVarnoScriptBase::Operate(ETokenCS op, TTokenCS& left, TTokenCS& right) {
    TTokenCS result;
    if (op == TK_Assign) return Ejecuta_Asignacion3(left, right, result), result;
    const bool stores = op == TK_Append || (op >= TK_PlusAssign && op <= TK_DivideAssign);
    // Copied before left is replaced by its value, as the name is needed for storing.
    const TTokenCS target = stores ? left : TTokenCS();
    if (IsName(left)) Interpreta_Word_Var(left, true);
    if (IsName(right)) Interpreta_Word_Var(right, true);

    if (left.kind == TK_String && (op == TK_Append || (op == TK_Plus && right.kind == TK_String))) {
        AppendValue(left.text, right);
        result.SetAsString(std::move(left.text));
    } else if (left.kind == TK_String && right.kind == TK_String) {
        result.SetAsInteger(Compares(op, left.text.View() <=> right.text.View()));
    } else {
        Verifica(left.kind == TK_Number && right.kind == TK_Number, kSyntaxError);
        result.SetAsDouble(Calculate(op, left.number, right.number));
    }
    if (!stores) return result;
    TTokenCS nothing;
    Ejecuta_Asignacion3(target, result, nothing);
    // The name comes back rather than the value, so that a second append in a row stores into the
    // same variable.
    return target;
}
