// Road networks on made grids of streets, 100 m apart with a little jitter. The argument is the streets each
// way.
#include <benchmark/benchmark.h>

#include <boost/graph/compressed_sparse_row_graph.hpp>
#include <boost/graph/dijkstra_shortest_paths.hpp>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/creation/TRedCreator.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The same x and y give the same place each time, which is what makes crossing streets meet in a
// common vertex. The jitter is a remainder below 1000 times 2e-7, so under 0.0002 degrees or some
// 22 m; the unsigned product may wrap, which is well defined. For x = 1, y = 0 the remainder is
// 761, and the longitude 9 + 0.0009 + 0.0001522.
TPuntoCoord Junction(int x, int y) {
    const auto jitter = [](unsigned a, unsigned b) {
        return (a * 2654435761u + b * 40503u * a + b * 97u) % 1000 * 2e-7;
    };
    return TPuntoCoord(TPuntoGrados(9 + x * 0.0009 + jitter(x, y), 1 + y * 0.0009 + jitter(y + 7, x)));
}

struct Town {
    explicit Town(int count) {
        constexpr int kLinksOfLine = 10, kStreet = 6;
        // Static, so the data files are read for the first town only, whatever its size.
        static const bool kReady [[maybe_unused]] = [&] {
            TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "", "/tmp");
            return TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error);
        }();
        Config->Rutas.Algorithm_Shortest_Route = 0;
        // The far corner is one step beyond the last junction, which is count - 1.
        const TRectCoord rect(Junction(0, 0), Junction(count, count));
        TProyeccion mercator;
        mercator.Set_Proyeccion(PROY_Mercator);
        TMapaVectorial& vectors = *map->Crea_Mapa_Vectorial("town.mpv", error, &rect, &mercator);
        // The lines below carry this same layer number, and through it the road class.
        vectors.features.capas.AddLayer(kStreet).clase_ruta = ROAD_Street;
        // The first count streets run along x, the others along y. Each is cut into lines of at
        // most ten links, and a line starts at the vertex where the one before ended, so the
        // street stays connected. With count = 100 the last piece goes from 90 to 99. The test
        // first + 1 < count prevents a piece of a single vertex, as 101 junctions would give at
        // first = 100.
        for (int street = 0; street < 2 * count; street++)
            for (int first = 0; first + 1 < count; first += kLinksOfLine) {
                TPolilineaCoords& line = vectors.features.NewFeature();
                line.capa_id = kStreet;
                for (int k = first; k <= std::min(first + kLinksOfLine, count - 1); k++)
                    line.AddVertex(street < count ? Junction(k, street) : Junction(street - count, k));
            }
        vectors.Crea_Rects(nullptr);
        maps.Anyade_Chart(map, error, nullptr, nullptr);
        // Comes last: the network is made from the lines, so they must all be in the map.
        Create();
    }

    TRedMapa& Network() { return map->vectorMap->GetRedesMapa()->GetRedFastTrack(); }
    void Create() {
        TMonitorProc monitor;
        TRedCreator().Crea_InformacionRed(*map, Network(), monitor, {.useIntersections = true}, error);
    }

    // Builds a town at the first request for its size and keeps it to the end of the process, so
    // benchmarks of the same size share it. try_emplace constructs it in place, and only if
    // absent; a std::map never moves its nodes, so the references handed out stay good.
    static Town& Of(int count) {
        static auto& towns = *new std::map<int, Town>;
        return towns.try_emplace(count, count).first->second;
    }

    DString error;
    TCjtoCharts maps{nullptr};
    // Declared after maps, whose address it takes.
    TMapa* map = new TMapa(&maps);
};

void Creating(benchmark::State& state) {
    Town& town = Town::Of(int(state.range()));
    for (auto _ : state) town.Create();
}
// 100 streets each way make 10,000 junctions and 316 make 99,856, so the second size is ten times
// the first.
BENCHMARK(Creating)->Arg(100)->Arg(316)->Unit(benchmark::kMillisecond);

// Items are settled nodes; here a node is settled once for each way to it that leads on.
void Search(benchmark::State& state) {
    Town& town = Town::Of(int(state.range()));
    TRedMapaRedes networks(town.maps);
    int64_t settled = 0;
    for (auto _ : state) {
        const TRedMapaRedes::Use use(networks);
        networks.InitPreCalc(false, town.Network(), town.Network());
        TArbolCamino2 search(networks, RoutingRules());
        // The loop doesn't stop at any particular node: it asks for the next until kNoNode, so the
        // search runs until it is exhausted.
        search.SetOrigen(0, town.Network().NodeCount() - 1, {.factor = 2});
        while (search.Obten_Siguiente_Nodo() != kNoNode) settled++;
    }
    state.SetItemsProcessed(settled);
}
BENCHMARK(Search)->Arg(1000)->Unit(benchmark::kMillisecond);

void SearchOfBoost(benchmark::State& state) {
    TRedMapa& network = Town::Of(int(state.range())).Network();
    std::vector<std::pair<int, int>> edges;
    struct Edge {
        float metres;
    };
    std::vector<Edge> metres;
    std::vector<float> distances(network.NodeCount());
    TNodoMapa3 view;
    // Boost's edges_are_sorted asks for edges ordered by source, which the rising node gives; the
    // order among one node's neighbours is free, so counting i down does no harm. Each length is
    // pushed together with its edge, because the graph matches the two lists by position.
    for (int node = 0; node < network.NodeCount(); node++)
        for (int i = network.GetNodo3(node, view); i-- > 0;)
            edges.emplace_back(node, view.vecinos_node(i)), metres.push_back({float(view.vecinos_dist(i))});
    const boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, Edge> graph(
        boost::edges_are_sorted, edges.begin(), edges.end(), metres.begin(), network.NodeCount());
    std::vector<size_t> before(network.NodeCount());
    // Wraps a vector as a map from vertex to value. It only refers to the vector, and Boost sets
    // the initial distances and predecessors itself at each run, so both vectors can be used
    // again.
    const auto byNode = [&](auto& values) {
        return boost::make_iterator_property_map(values.begin(), get(boost::vertex_index, graph));
    };
    for (auto _ : state)
        boost::dijkstra_shortest_paths(graph, vertex(0, graph),
                                       boost::weight_map(get(&Edge::metres, graph))
                                           .distance_map(byNode(distances))
                                           .predecessor_map(byNode(before)));
    // Dijkstra settles a node once, so the items are the nodes times the turns.
    state.SetItemsProcessed(state.iterations() * network.NodeCount());
}
BENCHMARK(SearchOfBoost)->Arg(1000)->Unit(benchmark::kMillisecond);

// Placing both ends, a search over a few blocks, and its legs: no dearer in a town 100 times as large.
void ShortRequest(benchmark::State& state) {
    Town& town = Town::Of(int(state.range()));
    for (auto _ : state) {
        TRuta route;
        route.nombre = "route";
        TDadesCamiCurt request;
        // Eight blocks each way, some 1.6 km along the streets. Both junctions exist in either
        // size of town, and being counted from the same corner they are the same places in both.
        request.Punto_Inicio = Junction(40, 40), request.Punto_Fin = Junction(48, 48);
        // Moves one end along each axis, so that the ends don't sit exactly on the junctions and
        // have to be placed on the network.
        request.Punto_Inicio.lon += 2000, request.Punto_Fin.lat += 2000;
        request.Ruta = &route;
        if (!town.maps.BuscaTramoVectorial(request)) state.SkipWithError(request.Texto_Error);
    }
}
BENCHMARK(ShortRequest)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
