// What every element costs, beside the plain way to do the same: track points by the million, links between
// elements, blocks on them from several threads, the selected ones while painting, and copies kept for undo.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "elements/ElementFactory.h"
#include "elements/TElementoGPS.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "elements/undo/TUndoEditElementoGPS.h"

namespace {

constexpr int kMillion = 1000000;

using Datos = std::array<double, 20>;

// An element with 20 numbers of its own, 160 bytes. Declaring the moves removes the implicit
// copies, so a point can be moved when its vector grows, but Track::Clonate has to make new points
// and copy datos.
struct ElementPoint : TElementoGPS {
    Datos datos{};
    explicit ElementPoint(TElementoGPS* track = nullptr) : TElementoGPS(OBJ_TrackPoint, track) {}
    ElementPoint(ElementPoint&&) noexcept = default;
    ElementPoint& operator=(ElementPoint&&) noexcept = default;
};

// The same bytes without a base class: four pointers take the room of TElementoGPS, so both
// vectors move equal amounts of memory.
struct PlainPoint {
    std::array<void*, 4> header{};
    Datos datos{};
    explicit PlainPoint(TElementoGPS* track = nullptr) { header[0] = track; }
};
// The comparison is fair only while the sizes match. If TElementoGPS grows or shrinks, header must
// change with it.
static_assert(sizeof(ElementPoint) == sizeof(PlainPoint));

struct Track : TElementoGPS {
    std::vector<ElementPoint> puntos;
    explicit Track(TElementoGPS* padre = nullptr) : TElementoGPS(OBJ_Track, padre) {}
    // This body runs before puntos is destroyed, so each point has lost its parent by the time its
    // own destructor runs and does not refer to a track that is half gone.
    ~Track() override {
        for (ElementPoint& p : puntos) p.padre = nullptr;
    }
    // The destination must already be a Track, as the cast is unchecked. Its old points are
    // dropped, and the new ones get the destination as their parent, not this track; only datos is
    // carried over. Reserving first means that no point is moved while the copy is filled.
    bool Clonate(TParamsClonate& p) const override {
        auto& a = static_cast<Track&>(*p.destino);
        a.puntos.clear();
        a.puntos.reserve(puntos.size());
        for (const ElementPoint& punto : puntos) a.puntos.emplace_back(&a).datos = punto.datos;
        return true;
    }
    // Counts the points in use, not the spare capacity of the vector nor the Track object itself.
    size_t MemoriaUsada() override { return puntos.size() * sizeof(ElementPoint); }
};

// A million track points, made one by one and freed.
void PointsOfATrack(benchmark::State& estado) {
    for (auto _ : estado) {
        Track t;
        // Nothing is reserved, so the time includes moving the points each time the vector grows,
        // as in PointsPlain.
        for (int i = 0; i < kMillion; i++) t.puntos.emplace_back(&t);
    }
}
void PointsPlain(benchmark::State& estado) {
    for (auto _ : estado) {
        std::vector<PlainPoint> v;
        for (int i = 0; i < kMillion; i++) v.emplace_back();
        benchmark::DoNotOptimize(v.data());
    }
}

struct Elemento : TElementoGPS {
    Elemento() : TElementoGPS(OBJ_Other, nullptr) {}
};

// 100,000 pairs, made and dropped one by one.
constexpr int kPairs = 100000;
// The elements are made once, outside the loop; only linking and the calls to Deleted are timed.
// Deleted is called for the a side alone, while the multimap below has to erase both directions
// itself.
void LinksOfElements(benchmark::State& estado) {
    std::vector<Elemento> a(kPairs), b(kPairs);
    for (auto _ : estado) {
        for (int i = 0; i < kPairs; i++) TTablaLinksElemGPS::Linka(&a[i], &b[i]);
        for (int i = 0; i < kPairs; i++) TTablaLinksElemGPS::Deleted(&a[i]);
    }
}
void LinksMultimap(benchmark::State& estado) {
    std::vector<Elemento> a(kPairs), b(kPairs);
    for (auto _ : estado) {
        std::unordered_multimap<const TElementoGPS*, TElementoGPS*> m;
        for (int i = 0; i < kPairs; i++) {
            // Two entries a pair, so that either element leads to the other.
            m.emplace(&a[i], &b[i]);
            m.emplace(&b[i], &a[i]);
        }
        for (int i = 0; i < kPairs; i++) {
            m.erase(&a[i]);
            m.erase(&b[i]);
        }
    }
}

// One block an operation of some 20 µs, each eighth for writing; all threads on one element, or each on its
// own.
void DoWork() {
    double s = 1;
    for (int i = 0; i < 10000; i++) benchmark::DoNotOptimize(s += s * 1e-9);
}
// One element and one lock for each of the 8 threads; the thread index goes straight into these
// arrays, so more threads need larger ones.
Elemento elements[8];
std::shared_mutex locks[8];

void BlocksOfElements(benchmark::State& estado) {
    // Argument 0 sends all threads to the first element, where they contend; argument 1 gives each
    // thread its own.
    const int which = estado.range(0) ? estado.thread_index() : 0;
    int n = 0;
    for (auto _ : estado) {
        // n is local to each thread: its operations 0, 8, 16 and so on block for writing, the
        // other seven of each eight for reading. The block lasts until the end of the pass, so it
        // covers DoWork.
        const TThreadBlockElem blocked(elements[which], n++ % 8 == 0);
        DoWork();
    }
}
void BlocksSharedMutex(benchmark::State& estado) {
    std::shared_mutex& m = locks[estado.range(0) ? estado.thread_index() : 0];
    int n = 0;
    for (auto _ : estado) {
        if (n++ % 8 == 0) {
            const std::unique_lock guard(m);
            DoWork();
        } else {
            const std::shared_lock guard(m);
            DoWork();
        }
    }
}

// One painting of 100,000 waypoints, 10,000 of them selected.
struct Selection {
    std::vector<Elemento> all{100000};
    VectorP<TElementoGPS> multi{10000, 10, false};
    Selection() {
        // Takes indices 0, 10, 20 up to 99,990, which makes 10,000. multi refers to elements
        // inside all, so all must not be resized afterwards.
        for (size_t i = 0; i < all.size(); i += 10) multi.Anyade(&all[i]);
    }
};
void SelectionMask(benchmark::State& estado) {
    Selection s;
    for (auto _ : estado) {
        // Made anew each pass, so whatever GetSelMask prepares for this object is paid for in the
        // timing, just as SelectionSet pays for filling its set.
        TTElementoGPS_Sels sels;
        sels.multi = &s.multi;
        int n = 0;
        for (const Elemento& e : s.all) n += sels.GetSelMask(&e, -1);
        benchmark::DoNotOptimize(n);
    }
}
void SelectionSet(benchmark::State& estado) {
    Selection s;
    for (auto _ : estado) {
        std::unordered_set<const TElementoGPS*> sels;
        for (const TElementoGPS& e : s.multi) sels.insert(&e);
        int n = 0;
        for (const Elemento& e : s.all) n += sels.contains(&e);
        benchmark::DoNotOptimize(n);
    }
}

// Ten edits of a track of a million points. "kept" is what undo holds then, in sizes of the track.
void UndoOfATrack(benchmark::State& estado) {
    // The factory is global. It gives a Track whatever type is asked for, which fits Clonate's
    // cast, and it is set back to null at the end so that it does not outlast this benchmark.
    ElementFactory = [](TTipoObjetoGPS, TElementoGPS* padre) -> TElementoGPS* { return new Track(padre); };
    Elemento raiz;
    Track t(&raiz);
    for (int i = 0; i < kMillion; i++) t.puntos.emplace_back(&t);
    for (auto _ : estado) {
        TUndoEditElementoGPS undo;
        for (int i = 0; i < 10; i++) undo.Empila(t, TUndoEditElementoGPS::MODIFIES, false);
        estado.counters["kept"] = undo.Numero();
    }
    // Detaches the track from raiz before the two locals are destroyed.
    t.padre = nullptr;
    ElementFactory = nullptr;
}
void UndoPlainCopies(benchmark::State& estado) {
    const std::vector<PlainPoint> t(kMillion);
    for (auto _ : estado) {
        std::vector<std::vector<PlainPoint>> copies(5);
        // Ten copies go into five places, so copy 5 replaces copy 0, and five remain. Each new
        // copy is complete before the old one is freed, so up to seven tracks exist at once,
        // counting t.
        for (int i = 0; i < 10; i++) copies[size_t(i) % 5] = std::vector<PlainPoint>(t);
        estado.counters["kept"] = double(copies.size());
    }
}

BENCHMARK(PointsOfATrack)->Unit(benchmark::kMillisecond);
BENCHMARK(PointsPlain)->Unit(benchmark::kMillisecond);
BENCHMARK(LinksOfElements)->Unit(benchmark::kMillisecond);
BENCHMARK(LinksMultimap)->Unit(benchmark::kMillisecond);
// Wall time is reported because threads waiting for a block use little processor time.
BENCHMARK(BlocksOfElements)->ArgName("own")->Arg(0)->Arg(1)->Threads(8)->UseRealTime();
BENCHMARK(BlocksSharedMutex)->ArgName("own")->Arg(0)->Arg(1)->Threads(8)->UseRealTime();
BENCHMARK(SelectionMask)->Unit(benchmark::kMillisecond);
BENCHMARK(SelectionSet)->Unit(benchmark::kMillisecond);
BENCHMARK(UndoOfATrack)->Unit(benchmark::kMillisecond);
BENCHMARK(UndoPlainCopies)->Unit(benchmark::kMillisecond);

}  // namespace
