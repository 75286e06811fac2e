// A million objects into our lists and over them, beside std::vector of the same things: heap objects for
// VectorP and VectorS, which keep their place in memory, objects side by side for the block of VectorQ.
#include "base/Vectors.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <memory>
#include <vector>

namespace {

constexpr int kHowMany = 1000000;

// Sum adds x and y, which is 2i + 1 for object i, so a full list gives 1,000,000 squared, 1e12,
// which a double holds exactly. The sums don't read z; it just makes the object larger.
struct Point {
    double x = 0, y = 0, z = 0;
    Point() = default;
    explicit Point(int i) : x(i), y(i + 1), z(i + 2) {}
};

using Apart = std::vector<std::unique_ptr<Point>>;
using Together = std::vector<Point>;
// A type of its own, so that New gives it the default constructor; Fill still takes it as the
// VectorQ<Point> it derives from.
struct WithoutBlock : VectorQ<Point> {};

void Fill(Apart& v) {
    for (int i = 0; i < kHowMany; i++) v.push_back(std::make_unique<Point>(i));
}
void Fill(Together& v) {
    // Made empty and then assigned, the same two steps as in the Fill of VectorQ, so that the two
    // rows compare alike.
    for (int i = 0; i < kHowMany; i++) v.emplace_back() = Point(i);
}
void Fill(VectorP<Point>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade(new Point(i));
}
void Fill(VectorS<Point>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade(Point(i));
}
void Fill(VectorQ<Point>& v) {
    for (int i = 0; i < kHowMany; i++) v.Anyade() = Point(i);
}

// The two overloads for std::vector win over the template below, which needs Numero(). This one
// has a pointer to follow for each object.
double Sum(const Apart& v) {
    double s = 0;
    for (std::size_t i = 0; i < v.size(); i++) s += v[i]->x + v[i]->y;
    return s;
}
double Sum(const Together& v) {
    double s = 0;
    for (std::size_t i = 0; i < v.size(); i++) s += v[i].x + v[i].y;
    return s;
}
template <class Lista>
double Sum(const Lista& v) {
    // Here v[i] is used as a Point whatever the list stores, so one body serves VectorP, VectorS
    // and VectorQ.
    double s = 0;
    for (int i = 0; i < v.Numero(); i++) s += v[i].x + v[i].y;
    return s;
}

template <class Lista>
Lista New() {
    // The test is for the exact type, so WithoutBlock goes to the other branch although it derives
    // from VectorQ<Point>. With a plain if, the call with four arguments would have to compile for
    // the other lists too.
    if constexpr (std::is_same_v<Lista, VectorQ<Point>>)
        return Lista(10, 10, true, true);
    else
        return Lista();
}

template <class Lista>
void Into(benchmark::State& estado) {
    // The list is made and destroyed within the pass, so freeing the million objects counts as
    // well as adding them.
    for (auto _ : estado) {
        Lista v = New<Lista>();
        Fill(v);
        benchmark::DoNotOptimize(v);
    }
}

template <class Lista>
void Over(benchmark::State& estado) {
    // Filled once, before the clock starts, so that only the walk is timed.
    Lista v = New<Lista>();
    Fill(v);
    for (auto _ : estado) benchmark::DoNotOptimize(Sum(v));
}

template <class Lista>
void Each(benchmark::State& estado) {
    Lista v = New<Lista>();
    Fill(v);
    for (auto _ : estado) {
        double s = 0;
        for (const Point& p : v) s += p.x + p.y;
        // A copy of the sum is handed over, not s itself, so that the compiler may keep s in a
        // register during the loop.
        benchmark::DoNotOptimize(double(s));
    }
}

BENCHMARK(Into<Apart>)->Name("into/vector of pointers")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorP<Point>>)->Name("into/VectorP")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorS<Point>>)->Name("into/VectorS")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<Together>)->Name("into/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Into<VectorQ<Point>>)->Name("into/VectorQ")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<Apart>)->Name("over/vector of pointers")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorP<Point>>)->Name("over/VectorP")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorS<Point>>)->Name("over/VectorS")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<Together>)->Name("over/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<VectorQ<Point>>)->Name("over/VectorQ")->Unit(benchmark::kMillisecond);
BENCHMARK(Over<WithoutBlock>)->Name("over/VectorQ of separate objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Each<Together>)->Name("range-for/vector of objects")->Unit(benchmark::kMillisecond);
BENCHMARK(Each<VectorQ<Point>>)->Name("range-for/VectorQ")->Unit(benchmark::kMillisecond);

// Memory once taken stays with the program, or the first list would pay for all that follow.
[[maybe_unused]] const int memoria = mallopt(M_MMAP_THRESHOLD, 1 << 30) + mallopt(M_TRIM_THRESHOLD, 1 << 30);

}  // namespace
