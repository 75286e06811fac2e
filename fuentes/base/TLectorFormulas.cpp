/*
 * Parses formulas by recursive descent and turns them into steps in postfix order, which Evaluate
 * runs on a small stack. InitFormulaVars keeps the steps and collects the variables, so that
 * values can be put into Vars and Lee_Escalar_Vars called repeatedly without parsing again.
 * ReadScalar and ReadComponents compile and evaluate at once, refuse variables, and leave their
 * result untouched on failure.
 */
#include "base/TLectorFormulas.h"

#include <charconv>
#include <cmath>

namespace {

constexpr int kMaxDepth = 100;  // brackets within brackets, and values waiting on the stack

struct Operator {
    std::string_view sign;
    int strength;
    double (*f)(double, double);
};

// A sign is weaker than a power but stronger than a product: -2^2 is -4, while -2*3 negates the 2
// first.
constexpr int kSignStrength = 6, kPowerStrength = 7;

// Longer signs stand before those that they begin with.
constexpr Operator kOperators[] = {
    {"||", 1, [](double a, double b) -> double { return a != 0 || b != 0; }},
    {"|", 1, [](double a, double b) -> double { return a != 0 || b != 0; }},
    {"&&", 2, [](double a, double b) -> double { return a != 0 && b != 0; }},
    {"&", 2, [](double a, double b) -> double { return a != 0 && b != 0; }},
    {"==", 3, [](double a, double b) -> double { return a == b; }},
    {"=", 3, [](double a, double b) -> double { return a == b; }},
    {"!=", 3, [](double a, double b) -> double { return a != b; }},
    {"<>", 3, [](double a, double b) -> double { return a != b; }},
    {"<=", 3, [](double a, double b) -> double { return a <= b; }},
    {"<", 3, [](double a, double b) -> double { return a < b; }},
    {">=", 3, [](double a, double b) -> double { return a >= b; }},
    {">", 3, [](double a, double b) -> double { return a > b; }},
    {"+", 4, [](double a, double b) { return a + b; }},
    {"-", 4, [](double a, double b) { return a - b; }},
    {"*", 5, [](double a, double b) { return a * b; }},
    {"/", 5, [](double a, double b) { return a / b; }},
    {"^", kPowerStrength, [](double a, double b) { return std::pow(a, b); }},
};

// Each row of the table sets just one of the two pointers; `two` also tells Nombre to demand a
// second argument.
struct Function {
    const char* name;
    double (*one)(double);
    double (*two)(double, double) = nullptr;
};

constexpr Function kFunctions[] = {
    {"abs", [](double a) { return std::fabs(a); }},
    {"sqrt", [](double a) { return std::sqrt(a); }},
    {"exp", [](double a) { return std::exp(a); }},
    {"ln", [](double a) { return std::log(a); }},
    {"log", [](double a) { return std::log(a); }},
    {"log10", [](double a) { return std::log10(a); }},
    {"sin", [](double a) { return std::sin(a); }},
    {"cos", [](double a) { return std::cos(a); }},
    {"tan", [](double a) { return std::tan(a); }},
    {"asin", [](double a) { return std::asin(a); }},
    {"acos", [](double a) { return std::acos(a); }},
    {"atan", [](double a) { return std::atan(a); }},
    {"int", [](double a) { return std::trunc(a); }},
    {"floor", [](double a) { return std::floor(a); }},
    {"ceil", [](double a) { return std::ceil(a); }},
    {"round", [](double a) { return std::round(a); }},
    {"atan2", nullptr, [](double a, double b) { return std::atan2(a, b); }},
    {"pow", nullptr, [](double a, double b) { return std::pow(a, b); }},
    {"mod", nullptr, [](double a, double b) { return std::fmod(a, b); }},
    {"min", nullptr, [](double a, double b) { return std::fmin(a, b); }},
    {"max", nullptr, [](double a, double b) { return std::fmax(a, b); }},
};

// Bytes above 127 count, so UTF-8 letters can be part of a name. Digits don't, as a name can't
// begin with one.
bool IsOfName(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || static_cast<signed char>(c) < 0;
}

}  // namespace

// Turns a text into steps for a stack. Without a list for them, variables are errors.
class TLectorFormulas::Compiler {
public:
    // Only a view of the text is kept, so the text must outlive the compiler.
    Compiler(std::string_view text, VectorS<Var>* vars) : t_(text), vars_(vars) {}

    std::vector<Paso> pasos;

    // Anything left behind the expression is an error, as in "2 3".
    bool Everything() { return Expression(1) && Siguiente() == '\0'; }

    // What is weaker than `strength` is left to the caller.
    bool Expression(int strength) {
        // Each level leaves at most one value waiting, a left operand or a first argument, so this
        // limit also bounds the stack in Evaluate. The count isn't lowered on failure, which ends
        // the whole parse.
        if (++depth_ > kMaxDepth) return false;
        if (!Value()) return false;
        while (const Operator* op = ReadOperator(strength)) {
            // Asking for more strength on the right groups from the left: 10-4-3 is 3. A power
            // accepts its own strength again and groups from the right: 2^3^2 is 2^9, 512.
            if (!Expression(op->strength == kPowerStrength ? kPowerStrength : op->strength + 1)) return false;
            pasos.push_back({.two = op->f});
        }
        --depth_;
        return true;
    }

    bool Come(char c) {
        if (Siguiente() != c) return false;
        ++i_;
        return true;
    }

    char Siguiente() {
        while (i_ < t_.size() && (t_[i_] == ' ' || t_[i_] == '\t')) ++i_;
        return i_ < t_.size() ? t_[i_] : '\0';
    }

private:
    const Operator* ReadOperator(int strength) {
        Siguiente();
        for (const Operator& op : kOperators) {
            if (!t_.substr(i_).starts_with(op.sign)) continue;
            // The sign isn't consumed, so a caller that accepts weaker ones reads it again.
            if (op.strength < strength) return nullptr;
            i_ += op.sign.size();
            return &op;
        }
        return nullptr;
    }

    bool Value() {
        const char c = Siguiente();
        if (Come('-')) return WithSign([](double a) { return -a; });
        if (Come('!')) return WithSign([](double a) -> double { return a == 0; });
        if (Come('+')) return Expression(kSignStrength);
        if (Come('(')) return Expression(1) && Come(')');
        if (IsOfName(c)) return Nombre();
        Paso number;
        // Takes "." as the decimal sign whatever the locale is, and reads "1.5e3" whole.
        const auto [end, error] = std::from_chars(t_.data() + i_, t_.data() + t_.size(), number.valor);
        if (error != std::errc()) return false;
        i_ = end - t_.data();
        pasos.push_back(number);
        return true;
    }

    bool WithSign(double (*f)(double)) {
        if (!Expression(kSignStrength)) return false;
        pasos.push_back({.one = f});
        return true;
    }

    bool Nombre() {
        const size_t start = i_;
        while (i_ < t_.size() && (IsOfName(t_[i_]) || Disdigit(t_[i_]))) ++i_;
        const DString name(t_.data() + start, static_cast<int>(i_ - start));
        // A bracket makes the name a function, found in any case of letters; an unknown one fails
        // and never becomes a variable.
        if (Come('(')) {
            for (const Function& f : kFunctions) {
                if (name.Strcmpi(f.name) != 0) continue;
                if (!Expression(1) || (f.two && !(Come(',') && Expression(1))) || !Come(')')) return false;
                pasos.push_back({.one = f.one, .two = f.two});
                return true;
            }
            return false;
        }
        if (!vars_) return false;
        int i = 0;
        while (i < vars_->Numero() && (*vars_)[i].nombre != name) ++i;
        // A new name goes to the end, where i already points. A repeated one shares its entry:
        // "a+b*a" uses the indices 0, 1, 0.
        if (i == vars_->Numero()) vars_->Anyade(Var{name});
        pasos.push_back({.variable = i});
        return true;
    }

    std::string_view t_;
    size_t i_ = 0;
    int depth_ = 0;
    VectorS<Var>* vars_;
};

// "2+3*4" arrives as 2 3 4 * +, and the stack goes from 2 3 4 to 2 12 to 14. Without steps, as
// after a formula that failed, the result is 0.
double TLectorFormulas::Evaluate(const std::vector<Paso>& steps, const VectorS<Var>& vars) {
    double stack[kMaxDepth + 1];
    double* p = stack;  // behind the top
    for (const Paso& step : steps) {
        if (step.two) {
            --p;
            p[-1] = step.two(p[-1], *p);
        } else if (step.one) {
            p[-1] = step.one(p[-1]);
        } else {
            *p++ = step.variable < 0 ? step.valor : vars[step.variable].valor;
        }
    }
    return p == stack ? 0 : p[-1];
}

bool TLectorFormulas::InitFormulaVars(const char* formula) {
    // The steps refer to variables by index, so Vars must keep its order and size until the next
    // call; only the values may change.
    Vars.Vacia();
    Compiler c(formula ? formula : "", &Vars);
    const bool ok = c.Everything();
    // Removes the names that were collected before the error.
    if (!ok) Vars.Vacia();
    steps_ = ok ? std::move(c.pasos) : std::vector<Paso>();
    return ok;
}

double TLectorFormulas::Lee_Escalar_Vars() const { return Evaluate(steps_, Vars); }

bool TLectorFormulas::ReadScalar(const char* formula, double& v) {
    Compiler c(formula ? formula : "", nullptr);
    if (!c.Everything()) return false;
    v = Evaluate(c.pasos, {});
    return true;
}

// Adds up triples in brackets, component by component: "[1,2,3]-[0,1,0]" gives 1, 1, 3.
bool TLectorFormulas::ReadComponents(const DString& t, double (&v)[3]) {
    DString clean(t);
    clean.Elimina_Caracteres_Todos(" \t");
    Compiler c(clean.View(), nullptr);
    double sum[3] = {};
    do {
        const double sign = c.Come('-') ? -1 : 1;
        if (sign > 0) c.Come('+');
        for (int i = 0; i < 3; ++i) {
            // Each component is evaluated by itself, so the steps of the one before must go.
            c.pasos.clear();
            if (!c.Come(i == 0 ? '[' : ',') || !c.Expression(1)) return false;
            sum[i] += sign * Evaluate(c.pasos, {});
        }
        if (!c.Come(']')) return false;
    } while (c.Siguiente());
    // Written only once the whole text has been read.
    std::copy(sum, sum + 3, v);
    return true;
}
