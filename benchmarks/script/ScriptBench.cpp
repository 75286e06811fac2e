// Scripts at two sizes each: the time is to grow as they do. The loop's yardstick is the same one in python3.
#include <benchmark/benchmark.h>

#include "view/script/WithScripts.h"

namespace {

// Uses a GoogleTest fixture outside its runner. Nobody else calls SetUp and TearDown, so the
// constructor and destructor do; the empty TestBody is there because the base class leaves it pure
// virtual.
struct Program : WithScripts {
    Program() { SetUp(); }
    ~Program() override { TearDown(); }
    void TestBody() override {}
    using WithScripts::Run;
};

void Script(benchmark::State& state, const char* text) {
    Program program;
    // The size reaches the script as its variable n. The whole text goes to Run at each turn, and
    // a text that comes back non-empty is the failure.
    const std::string whole = "n = " + std::to_string(state.range(0)) + ";" + text;
    for (auto _ : state)
        if (const std::string failure = program.Run(whole); !failure.empty())
            state.SkipWithError(failure.c_str());
}

// Here the size is the length of the text and not a number of turns. The statement has 33
// characters, so 10,000 takes 304 of them.
void LongScript(benchmark::State& state) {
    std::string text;
    while (std::ssize(text) < state.range(0)) text += "if (n > 1) { x = (n + 2) * 3; };\n";
    Script(state, text.c_str());
}

// A million turns, as in the larger Loop. The time includes starting the interpreter.
void PythonLoop(benchmark::State& state) {
    for (auto _ : state)
        if (system("python3 -c 'def f(a): return a + 1\ns = 0\nfor i in range(1000000): s = s + f(i)'"))
            state.SkipWithError("no python3");
}

// Two sizes, 100 times apart, one run each.
void Sizes(benchmark::internal::Benchmark* b) {
    b->Arg(10'000)->Arg(1'000'000)->Iterations(1)->UseRealTime()->MeasureProcessCPUTime()->Unit(
        benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Script, Loop,
                  "function f(a) { return (a + 1); }; s = 0; for (i = 0; i < n; i++) s = s + f(i);")
    ->Apply(Sizes);
BENCHMARK(PythonLoop)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Script, Append, "s = ''; for (i = 0; i < n; i++) s << i;")->Apply(Sizes);
BENCHMARK_CAPTURE(Script, Track,
                  "t = VarnoGPS.CreateTrack();"
                  "for (i = 0; i < n; i++) { p = t.CreateNewTrackPoint(); p.Coord.lat = 10 + i / n; };"
                  "for (i = 0; i < t.Count(); i++) x = t[i].Coord.lat;")
    ->Apply(Sizes);
// Makes n / 10 waypoints, so 1000 and 100,000.
BENCHMARK_CAPTURE(Script, Waypoints,
                  "f = VarnoGPS.CreateWpts();"
                  "for (i = 0; i < n / 10; i++) { w = f.CreateWpt(); w.Coord.lat = 10 + i / n; };"
                  "for (i = 0; i < f.Count(); i++) x = f[i].Coord.lat;")
    ->Apply(Sizes);
BENCHMARK(LongScript)->Apply(Sizes);

}  // namespace
