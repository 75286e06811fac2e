#pragma once
#include <string_view>
#include <vector>

#include "base/DString.h"
#include "base/Vectors.h"

struct vector3D;

// Reads and evaluates formulas such as "2*(TYPE+1)^2 > 10 & LANES = 2".
//
// From weak to strong: | &, the comparisons = <> < <= > >= (also == and !=), + -, * /, a leading - or !, ^.
// Tests give 1 or 0, anything but 0 counts as true. Functions, in any case: abs sqrt exp ln log log10 sin cos
// tan asin acos atan (radians) atan2 pow mod min max int floor ceil round. Every other name is a variable.
class TLectorFormulas {
public:
    struct Var {
        DString nombre;
        int columna = -1;  // for the caller: where the value comes from
        double valor = 0;
    };
    VectorS<Var> Vars;

    bool InitFormulaVars(const char* formula);  // false, without variables, when it makes no sense
    double Lee_Escalar_Vars() const;  // with the values that the variables have now; 0 without formula

    static bool ReadScalar(const char* formula, double& v);  // a formula without variables
    // "[x,y,z]", sums and differences of them, each part a formula. Any other text leaves v as it is. -> true
    static bool Lee_Vector(const DString& t, vector3D& v, bool = false);
    static bool ReadComponents(const DString& t, double (&v)[3]);  // the same; false for other texts

private:
    struct Paso {  // puts a value on the stack, or works on the top ones
        double valor = 0;
        int variable = -1;
        double (*one)(double) = nullptr;
        double (*two)(double, double) = nullptr;
    };
    class Compiler;
    static double Evaluate(const std::vector<Paso>& steps, const VectorS<Var>& vars);

    std::vector<Paso> steps_;
};
