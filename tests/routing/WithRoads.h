/*
 * Draws a small road map in metres, turns it into a routing network and asks for routes on it.
 * Road opens a map on first use and adds lines to it, Build makes the network from the lines drawn
 * so far, and Find searches the open maps and leaves its result in `route`, which Metres and
 * Instructions read. Drawing and building go to `map`; setting that to null makes the next Road
 * begin another map.
 */
#pragma once
#include <gmock/gmock.h>

#include "base/TMonitorProc.h"
#include "document/WithDocument.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/creation/TRedCreator.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/network/TRedesMapa.h"
#include "routing/search/TDadesCamiCurt.h"
#include "vectormaps/TMapaVectorial.h"

using testing::ElementsAre;

// A vector map on which roads are drawn, in metres east and north of `origin`, and routes on it.
class WithRoads : public WithDocument {
protected:
    using Spot = vector2D;
    // The values are layer ids: NewMap adds a layer under each and Road writes one into the line,
    // so a new name here needs a row in NewMap as well.
    enum Layer : int { Motorway = 1, MainRoad = 2, Street = 6, Roundabout = 12, Footpath = 22, Ferry = 26 };
    static constexpr int kByCar = ROUTE_Tolls | ROUTE_Highways | ROUTE_Ferries | ROUTE_Backroads;

    void SetUp() override {
        WithDocument::SetUp();
        Config->Mapa.MapsMaxNumber = 10;
        Config->Rutas.Params_Shortest_Route = kByCar;
        Config->Rutas.Algorithm_Shortest_Route = 0;
    }

    TCjtoCharts& Maps() { return document->Mapas(); }
    TMapaVectorial& Vectors() { return *map->GetMapaVectorialEd(); }
    TRedMapa& Network(bool fast = false) { return map->vectorMap->GetRedesMapa()->GetRed(fast); }

    // A degree of longitude shrinks with the cosine of the latitude, taken at the origin, so this
    // holds near it only. At 47.1 north a degree is about 75,700 m wide: 100 m east adds some
    // 0.00132 degrees, 100 m north some 0.0009.
    TPuntoCoord At(Spot spot) const {
        constexpr double kMetresPerDegree = 111194.93;
        return Place(origin.x + spot.x / kMetresPerDegree / std::cos(origin.y * std::numbers::pi / 180),
                     origin.y + spot.y / kMetresPerDegree);
    }

    void NewMap() {
        map = new TMapa(&Maps());
        const TRectCoord rect(At({-100, -100}), At({100, 100}));
        TProyeccion mercator;
        mercator.Set_Proyeccion(PROY_Mercator);
        ASSERT_TRUE(map->Crea_Mapa_Vectorial((raiz / "roads.mpv").c_str(), error, &rect, &mercator));
        for (const auto& [id, category, kmh] : {std::tuple(Motorway, ROAD_Highway, 120),
                                                {MainRoad, ROAD_Street, 80},
                                                {Street, ROAD_Street, 30},
                                                {Roundabout, ROAD_Roundabout, 30},
                                                {Footpath, ROAD_Walking, 5},
                                                {Ferry, ROAD_Ferry, 20}}) {
            TCapaPolilineas& layer = Vectors().features.capas.AddLayer(id);
            // From km/h to metres per second: 120 becomes 33.3.
            layer.clase_ruta = uint8_t(category), layer.velocidad = float(kmh / 3.6);
        }
        ASSERT_TRUE(Maps().Anyade_Chart(map, error, nullptr, nullptr)) << error.c_str();
    }

    TPolilineaCoords& Road(const char* name, const std::vector<Spot>& spots, int layer = Street,
                           int oneWay = 0) {
        if (!map) NewMap();
        TPolilineaCoords& line = Vectors().features.NewFeature();
        for (const Spot spot : spots) line.AddVertex(At(spot));
        line.nombre = name, line.capa_id = layer, line.sentido = int8_t(oneWay), line.nivel = 0;
        return line;
    }

    // Streets `step` apart, `count` each way, from the origin on.
    void Grid(int count, double step) {
        // The first `count` rounds draw rows, the rest columns, with a vertex at each crossing.
        // Grid(3, 100) draws Row 1 at y = 100 for i = 1 and Column 1 at x = 100 for i = 4.
        for (int i = 0; i < 2 * count; i++) {
            std::vector<Spot> spots;
            for (int k = 0; k < count; k++)
                spots.push_back(i < count ? Spot(k, i) * step : Spot(i - count, k) * step);
            Road(DString(i < count ? "Row " : "Column ") << i % count, spots);
        }
    }

    void Build(TRedCreator::Options options = {.useIntersections = true}, TRedCreator&& creator = {}) {
        Vectors().Crea_Rects(nullptr);
        ASSERT_TRUE(creator.Crea_InformacionRed(*map, Network(options.level == 1), monitor, options, error))
            << error.c_str();
    }

    // Of two maps that meet at x = 0; side: -1 draws the western one, 1 the other. Link joins them.
    std::array<TRedMapa*, 2> BuildBothSides(const std::function<void(int side)>& draw) {
        struct WithBorder : TRedCreator {
            void Calcula_Extremos_Frontera(LineEnds& ends, RoadPieces&, TMonitorProc&) override {
                // These are degrees of longitude, and 1e-6 of them is under 0.1 m here. The 9.5
                // has to match origin.x, or no line end counts as lying on the border.
                for (TExtremoLinea& end : ends) end.international = std::abs(end.position.x - 9.5) < 1e-6;
            }
        };
        std::array<TRedMapa*, 2> networks{};
        for (const int side : {-1, 1}) {
            // Makes the first Road in `draw` open a new map; a `draw` without roads would leave
            // Build with a null pointer.
            map = nullptr;
            draw(side);
            Build({.useIntersections = true}, WithBorder());
            networks[side > 0] = &Network();
        }
        return networks;
    }
    static void Link(const std::array<TRedMapa*, 2>& networks) {
        for (const int i : {0, 1}) {
            // The ids are 2 and 3, so 3 - i is the other network's: 3 for i = 0, 2 for i = 1.
            // Should several twins lie close enough, the last one stays.
            networks[i]->idInternacional = 2 + i;
            for (TNodoMapaEx& border : networks[i]->borderNodes)
                for (const TNodoMapaEx& twin : networks[!i]->borderNodes)
                    if (Distancia(networks[i]->GetNodoCoords(border.node),
                                  networks[!i]->GetNodoCoords(twin.node)) < 1)
                        border.idInternacional = 3 - i, border.otherNode = twin.node;
        }
    }

    void OpenMap(const TStringNomFitx& file) {
        map = new TMapa(&Maps());
        ASSERT_TRUE(map->Lee(file, error, &monitor) && Maps().Anyade_Chart(map, error, &monitor, nullptr))
            << error.c_str();
    }

    // Only the saved map is open afterwards.
    TStringNomFitx SaveAndReopen(const char* name) {
        const TStringNomFitx file = (raiz / name).c_str();
        EXPECT_TRUE(map->GravateComo(file, error, &monitor, "")) << error.c_str();
        // Lines and networks fetched earlier belong to the map replaced here, so fetch them again
        // after the call.
        Maps().Vacia();
        OpenMap(file);
        return file;
    }

    bool Find(const TPuntoCoord& from, const TPuntoCoord& to, float heading = -1, int detailed = 0) {
        TDadesCamiCurt request;
        request.Punto_Inicio = from, request.Punto_Fin = to, request.Rumbo_Inicio = heading;
        request.Puntos_Detalle = detailed;
        request.Ruta = &route, request.Monitor = &monitor;
        const bool found = Maps().BuscaTramoVectorial(request);
        error = request.Texto_Error;
        return found;
    }
    bool Find(Spot from, Spot to, float heading = -1, int detailed = 0) {
        return Find(At(from), At(to), heading, detailed);
    }

    double Metres(Spot from, Spot to, float heading = -1) {
        return Find(from, to, heading) ? route.Distancia_Total() : -1;
    }

    // Between its first and last waypoint.
    std::vector<int> Instructions() const {
        // Index 0 and the last are left out: four waypoints give two symbols, two or fewer give
        // none.
        std::vector<int> symbols;
        for (int i = 1; i < route.Numero() - 1; i++) symbols.push_back(route[i].Codigo);
        return symbols;
    }

    vector2D origin{9.5, 47.1};
    TMapa* map = nullptr;
    TRuta route;
    TMonitorProc monitor;
};
