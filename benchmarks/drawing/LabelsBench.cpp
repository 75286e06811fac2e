/*
 * Compares DcLabels with a plain search when many label rectangles compete for room. Both
 * benchmarks offer the same list in the same order on every pass, and report how many found a
 * place.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "drawing/PlacedLabels.h"

// The texts of a full map: as many as are asked for, on a screen with room for fewer.

namespace {

std::vector<TRectIG> Texts(int n) {
    // The fixed seed makes the list repeatable for a given count.
    std::mt19937 random(1);
    std::vector<TRectIG> texts;
    for (int i = 0; i < n; i++)
        texts.emplace_back(TPointIG(int(random() % 3840), int(random() % 2160)),
                           TSizeIG{20 + int(random() % 80), 14});
    return texts;
}

void Labels(benchmark::State& state) {
    const std::vector<TRectIG> texts = Texts(int(state.range(0)));
    DcLabels labels;
    for (auto _ : state) {
        // Without emptying, later passes would meet the labels of the pass before.
        labels.Vacia();
        for (const TRectIG& text : texts) benchmark::DoNotOptimize(labels.Inserta(text));
    }
    state.counters["placed"] = labels.Numero();
}

void LabelsPlainLoop(benchmark::State& state) {
    const std::vector<TRectIG> texts = Texts(int(state.range(0)));
    std::vector<TRectIG> kept;
    for (auto _ : state) {
        kept.clear();
        for (const TRectIG& text : texts) {
            TRectIG common;
            // A text stays only if it meets none of those kept earlier, so the first comer wins
            // and the search grows with the number kept.
            if (std::ranges::none_of(kept,
                                     [&](const TRectIG& r) { return Interseccion_Rect(r, text, common); }))
                kept.push_back(text);
        }
    }
    state.counters["placed"] = double(kept.size());
}

}  // namespace

BENCHMARK(Labels)->Arg(50)->Arg(1000)->Arg(20000)->Unit(benchmark::kMicrosecond);
BENCHMARK(LabelsPlainLoop)->Arg(50)->Arg(1000)->Arg(20000)->Unit(benchmark::kMicrosecond);
