// A million objects into our lists and over them, beside std::vector of the same things: heap objects for
// VectorP and VectorS, which keep their place in memory, objects side by side for the block of VectorQ.
#include "base/Vectors.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <memory>
#include <vector>

namespace {

constexpr int kHowMany = 1000000;

struct Punto {
    double x = 0, y = 0, z = 0;
    Punto() = default;
    explicit Punto(int i) : x(i), y(i + 1), z(i + 2) {}
};

using Apart = std::vector<std::unique_ptr<Punto>>;
using Together = std::vector<Punto>;
struct WithoutBlock : VectorQ<Punto> {};

void Fill(Apart& v) {
    for (int i = 0; i < kHowMany; i++) v.push_back(std::make_unique<Punto>(i));
}
void Fill(Together& v) {
    for (int i = 0; i < kHowMany; i++) v.emplace_back() = Punto(i);
}
void Fill(VectorP<Punto>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade(new Punto(i));
}
void Fill(VectorS<Punto>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade(Punto(i));
}
void Fill(VectorQ<Punto>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade() = Punto(i);
}

double Suma(const Apart& v) {
    double s = 0;
    for (std::size_t i = 0; i < v.size(); i++) s += v[i]->x + v[i]->y;
    return s;
}
double Suma(const Together& v) {
    double s = 0;
    for (std::size_t i = 0; i < v.size(); i++) s += v[i].x + v[i].y;
    return s;
}
template <class Lista>
double Suma(const Lista& v) {
    double s = 0;
    for (int i = 0; i < v.Numero(); i++) s += v[i].x + v[i].y;
    return s;
}

template <class Lista>
Lista Nueva() {
    if constexpr (std::is_same_v<Lista, VectorQ<Punto>>)
        return Lista(10, 10, true, true);
    else
        return Lista();
}

template <class Lista>
void Into(benchmark::State& estado) {
    for (auto _ : estado) {
        Lista v = Nueva<Lista>();
        Fill(v);
        benchmark::DoNotOptimize(v);
    }
}

template <class Lista>
void Over(benchmark::State& estado) {
    Lista v = Nueva<Lista>();
    Fill(v);
    for (auto _ : estado) benchmark::DoNotOptimize(Suma(v));
}

template <class Lista>
void Each(benchmark::State& estado) {
    Lista v = Nueva<Lista>();
    Fill(v);
    for (auto _ : estado) {
        double s = 0;
        for (const Punto& p : v) s += p.x + p.y;
        benchmark::DoNotOptimize(double(s));
    }
}

BENCHMARK(Into<Apart>)->Name("into/vector of pointers")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorP<Punto>>)->Name("into/VectorP")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorS<Punto>>)->Name("into/VectorS")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<Together>)->Name("into/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorQ<Punto>>)->Name("into/VectorQ")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<Apart>)->Name("over/vector of pointers")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorP<Punto>>)->Name("over/VectorP")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorS<Punto>>)->Name("over/VectorS")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<Together>)->Name("over/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorQ<Punto>>)->Name("over/VectorQ")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<WithoutBlock>)->Name("over/VectorQ of separate objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Each<Together>)->Name("range-for/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Each<VectorQ<Punto>>)->Name("range-for/VectorQ")->Unit(benchmark::kMillisecond);

// Memory once taken stays with the program, or the first list would pay for all that follow.
[[maybe_unused]] const int memoria = mallopt(M_MMAP_THRESHOLD, 1 << 30) + mallopt(M_TRIM_THRESHOLD, 1 << 30);

}  // namespace
