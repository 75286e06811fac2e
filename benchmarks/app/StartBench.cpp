/*
 * Times the program from its launch until a strip near the top of its first window shows at least
 * 50 colours; closing it is left out of the clock.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "support/RunningProgram.h"

// From the command to the painted window; at most a second.
static void Start(benchmark::State& state) {
    for (auto _ : state) {
        RunningProgram p;
        // The test for no windows comes first, as the second one needs Windows()[0].
        while (p.Windows().empty() ||
               RunningProgram::Colours(p.Windows()[0].x, p.Windows()[0].y + 30, 400, 40) < 50) {
        }
        state.PauseTiming();
        p.Close();
        if (p.WaitForExit() != 0) state.SkipWithError("the program didn't end well");
        state.ResumeTiming();
    }
}
BENCHMARK(Start)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(5);
