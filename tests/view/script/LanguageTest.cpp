/*
 * Pins down the script language itself: operators, flow, error texts, error lines and cancelling.
 * Most cases are a script and its expected text, passed to X or Run; the rest drive a TVarnoScript
 * directly, where Run wraps a callable that calls Ejecuta.
 */
#include <random>
#include <thread>

#include "script/TVarnoScriptGrammarParser.h"
#include "view/script/WithScripts.h"

namespace {

using Language = WithScripts;
using Cases = std::vector<std::pair<std::string, std::string>>;

// The count must not be negative; zero gives an empty text.
std::string Repeated(const std::string& text, int times) {
    std::string all;
    while (times--) all += text;
    return all;
}

TEST_F(Language, EachOperatorHasALevelOfItsOwn) {
    // Sums bind tighter than differences and products tighter than quotients: 10 - 2 + 3 is 10 - 5
    // = 5, and 8 / 2 * 2 is 8 / 4 = 2. x++ yields the new value: x becomes 6, then y and x are 7,
    // and the sum is 14. Texts are copied on assignment, so adding 'q' to a leaves x alone.
    for (const auto& [script, value] :
         Cases{{"x = 2 + 3 * 4", "14"},
               {"x = 8 / 2 * 2", "2"},
               {"x = 10 - 2 + 3", "5"},
               {"x=-1", "-1"},
               {"x = (7 % 3)", "1"},
               {"x = 0.1 + .2 == 0.3", "1"},
               {"x = !0.5 && 2 >= 2", "1"},
               {"x = 3; x *= 2; y = x++; x += y", "14"},
               {"x = 'n='; x << 3 << 2.5; x << 5 / 2", "n=32.52.500000000000000"},
               {R"(x = "a" 'b\'\q' /* c */ + "d")", "ab'd"},
               {"a = 'p'; x = a; a << 'q'; x << 'r'; x << a", "prpq"},
               {"x = 'b' > 'a'", "1"}})
        EXPECT_EQ(X(script), value) << script;
}

TEST_F(Language, FlowAndFunctions) {
    // A condition looks at the whole part of a number, so 0.9 is false. "return a" hands back the
    // variable, which the second call has set to 2 before the sum is made, hence 4; "return (a +
    // 0)" hands back a value, hence 1 + 2 = 3.
    for (const auto& [script, value] :
         Cases{{"x = 0; for (i = 0; i < 4; i++) x = x + i", "6"},
               {"x = 0; do { x++; } while (x < 3)", "3"},
               {"x = 0; if (0.9) { x = 1; } else if ('') { x = 2; } else if (VarnoGPS) x = 3", "3"},
               {"x = 0; if (0x10) x = 1", "1"},
               {"function f(a) { return a; }; x = f(1) + f(2)", "4"},
               {"function f(a) { while (1) { return (a + 0); }; }; x = f(1) + f(2)", "3"},
               {"function f(a, b) { x = a - b; }; f(5, 2)", "3"}})
        EXPECT_EQ(X(script), value) << script;
    EXPECT_EQ(Run("VarnoScript.Echo('a'); while (1) VarnoScript.Exit(); VarnoScript.Echo('b');"), "a");
}

TEST_F(Language, ErrorsHaveTheirTexts) {
    // The remainder operator needs brackets around it, so 7 % 3 alone is an error. Limits on depth
    // and length turn endless recursion and growth into messages; 400 brackets per call stay below
    // the bracket limit, so there the call limit has to act in time.
    for (const auto& [script, message] :
         Cases{{"a==-1;", "Syntax Error: Unknown symbol: ==-"},
               {"x = 1e5;", "Syntax Error"},
               {"x = (1};", "Syntax Error"},
               {"x = 'open;", "Syntax Error"},
               {"x = 7 % 3;", "Syntax Error"},
               {"x = 'a' == 1;", "Syntax Error"},
               {"1 2;", "Syntax Error in 1 2"},
               {"x = (1 % 0);", "Division by zero"},
               {"if (1) { x = 1 };", "A semicolon is missing"},
               {"while (1) for (i = 0; i < 2; i++) d = i;", "Internal VarnoScript Grammar Error"},
               {"return 1;", "Undef Error in TVarnoScriptBase::Ejecuta"},
               {"f(1);", "Alone Functions not allowed"},
               {"function f(a) { }; f();", "Wrong number of variables in call to declfunction"},
               {"x = nobody;", "Unknown variable 'nobody' "},
               {"a = b = 1;", "Unknown variable 'b' "},
               {"x = VarnoGPS.Selected();", "Value not accepted in assign."},
               {"Monitor.Step(1);", "Too few parameters in call to 'Step' "},
               {"function f() { f(); }; f();", "Too many nested calls"},
               {"function f() { x = " + Repeated("(", 400) + "f()" + Repeated(")", 400) + "; }; f();",
                "Too many nested calls"},
               {"x = " + Repeated("(", 501) + "1" + Repeated(")", 501) + ";", "Too many nested brackets"},
               {Repeated("if (1) ", 600) + "x = 1;", "Too many nested brackets"},
               {"x = 'a'; while (1) x << x;", "Text too long"}})
        EXPECT_EQ(Run(script), "!" + message) << script.substr(0, 60);
}

TEST_F(Language, ErrorsKnowTheirLine) {
    for (const auto& [text, line] : std::vector<std::pair<const char*, int>>{
             {"x = 1;\n\nx = 'open;\n", 3},
             {"x = 1; // a\r\nif (x) {\r\nx = (2;\r\n};", 4},
             {"x = 1;\nx = {\n2;\n", 2},
             {"for (i = 0;\n i < 2; i++) {\n x = 1;\n x = nobody;\n};", 4},
             {"function f() {\n return (1); };\nx = f()\n + nobody;", 3},
             {"/* a\n b */ while (nobody) { };", 2}}) {
        TVarnoScript script(*view);
        EXPECT_FALSE(script.Run([&] { return script.Ejecuta(text, error); }, error));
        EXPECT_EQ(script.FailedLine(), line) << text;
    }
}

TEST_F(Language, AnyWordsEndInAResultOrAnError) {
    const char* words[] = {"a",  "b", "f",  "1",  "0x",   "'t'", "(",      ")",        "{",     "}",
                           "[",  "]", ";",  ";",  ",",    ".",   "=",      "<<",       "-",     "!",
                           "++", "%", "+=", "if", "else", "for", "return", "function", "Count", "Coord"};
    TVarnoScript script(*view);
    std::mt19937 random(1);
    EXPECT_TRUE(script.Run(
        [&] {
            for (int i = 0; i < 20000; i++) {
                std::string text = "a = 1; b = VarnoGPS.new('TCoord'); function f(a) { return a; }; ";
                for (auto n = random() % 9; n--;) text.append(words[random() % std::size(words)]).append(" ");
                DString failure;
                // A script of random words may fail, but then it must say why. The fixed seed
                // makes every run try the same texts.
                if (!script.Ejecuta((text + ";").c_str(), failure) && !failure.strlen()) return false;
            }
            return true;
        },
        error));
}

TEST_F(Language, ACancelEndsALoopAndASleep) {
    for (const char* text : {"while (1) { };", "VarnoScript.Sleep(1000000);"}) {
        TVarnoScript script(*view);
        EXPECT_FALSE(script.Run(
            [&] {
                // The thread is joined when the callable returns, after Ejecuta has ended, so it
                // cannot outlive the script. Cancelling makes Run return false with an empty
                // error.
                const std::jthread user([monitor = script.monitor] {
                    std::this_thread::sleep_for(std::chrono::milliseconds(30));
                    monitor->Cancelar();
                });
                return script.Ejecuta(text, error);
            },
            error));
        EXPECT_STREQ(error, "");
    }
}

}  // namespace
