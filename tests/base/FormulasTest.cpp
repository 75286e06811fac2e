/*
 * Runs the formula reader on texts with known results, through its static calls for one number or
 * three components and through an object that keeps a formula with variables. Each refused text is
 * also checked to leave the caller's value as it was.
 */
#include "base/TLectorFormulas.h"

#include <gtest/gtest.h>

namespace {

// Powers group from the right and bind tighter than the sign: 2^3^2 is 2^9 = 512 and -2^2 is -4.
// Differences and quotients group from the left, and comparisons give 1 or 0, so "!0 + 1.5e1" is 1
// + 15.
TEST(TLectorFormulas, Calculates) {
    const std::pair<const char*, double> cases[] = {
        {"1+2*3", 7},       {"(1+2)*3", 9},  {"2^3^2", 512},           {"-2^2", -4},       {"2^-1", 0.5},
        {"10-4-3", 3},      {"8/4/2", 1},    {"1 < 2 & 3 >= 4", 0},    {"1=1 | 1/0", 1},   {"2 <> 2", 0},
        {"!0 + 1.5e1", 16}, {"Sqrt(16)", 4}, {"max(1, min(5, 3))", 3}, {"int(-2.7)", -2},  {"round(2.5)", 3},
        {"atan2(0, 1)", 0}, {"- -3", 3},     {"log10(1000)", 3},       {"1 == 1 != 0", 1},
    };
    for (auto [formula, result] : cases) {
        double v = -99;
        EXPECT_TRUE(TLectorFormulas::ReadScalar(formula, v)) << formula;
        EXPECT_DOUBLE_EQ(v, result) << formula;
    }
    // So many open parentheses must end in a refusal, not in a recursion that uses up the stack.
    const std::string deep(100000, '(');
    for (const char* bad :
         {"", "1+", "(1", "1)", "x", "sqrt(1,2)", "max(1)", "nada(1)", "1 2", "*3", deep.c_str()}) {
        double v = 5;
        EXPECT_FALSE(TLectorFormulas::ReadScalar(bad, v)) << std::string(bad).substr(0, 20);
        EXPECT_EQ(v, 5);
    }
}

TEST(TLectorFormulas, TakesVariables) {
    TLectorFormulas f;
    ASSERT_TRUE(f.InitFormulaVars("TIPO_VIA = 3 & (POBLACIÓN > 1000 | TIPO_VIA < 0)"));
    ASSERT_EQ(f.Vars.Numero(), 2);
    // TIPO_VIA stands twice in the formula but gets a single entry, and entries follow the order
    // of first appearance.
    EXPECT_EQ(f.Vars[0].nombre, "TIPO_VIA");
    EXPECT_EQ(f.Vars[1].nombre, "POBLACIÓN");
    f.Vars[0].valor = 3;
    EXPECT_EQ(f.Lee_Escalar_Vars(), 0);
    f.Vars[1].valor = 2000;
    EXPECT_EQ(f.Lee_Escalar_Vars(), 1);
    EXPECT_FALSE(f.InitFormulaVars("TIPO_VIA ="));
    // A formula that fails also drops the variables of the one before, and evaluating then gives
    // 0.
    EXPECT_EQ(f.Vars.Numero(), 0);
    EXPECT_EQ(f.Lee_Escalar_Vars(), 0);
}

TEST(TLectorFormulas, ReadsVectors) {
    double v[3] = {7, 7, 7};
    EXPECT_TRUE(TLectorFormulas::ReadComponents("[1, 2*3, -1] + [ 1,1,1 ]-[0,0,(2)]", v));
    // Vectors are added part by part: 1+1-0 = 2, 6+1-0 = 7 and -1+1-2 = -2.
    EXPECT_EQ(v[0], 2);
    EXPECT_EQ(v[1], 7);
    EXPECT_EQ(v[2], -2);
    for (const char* bad : {"", "1,2,3", "[1,2]", "[1,2,3", "[1,2,3]x", "[1,2,3]+"}) {
        EXPECT_FALSE(TLectorFormulas::ReadComponents(bad, v)) << bad;
        EXPECT_EQ(v[2], -2);
    }
}

}  // namespace
