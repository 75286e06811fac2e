// From one end of the Liechtenstein extract to the other, by car: places, route and instructions.
#include <benchmark/benchmark.h>
#include <routino.h>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/creation/TRedCreator.h"
#include "routing/network/TRedesMapa.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "support/TestFolder.h"
#include "vectormaps/TMapaVectorial.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr struct { double lon, lat; } kBalzers{9.5025, 47.0665}, kRuggell{9.5265, 47.2385};

// Throws, and nothing here catches it, so a set-up step that reports failure stops the run and no
// half-made network is timed.
void Check(bool ok, const char* error) {
    if (!ok) throw std::runtime_error(error);
}

// The extract as a fast map with its network, and as the other router's database.
struct Extract {
    // Runs once, at the first Get(). The extract is unpacked to XML, from which planetsplitter
    // makes Routino's database in the same folder; the program then reads that XML, builds its
    // network, saves the result and loads it again from the saved file. Both routers thus start
    // from the same roads.
    Extract() {
        DString error;
        const std::string osm = folder.Ruta() + "/all.osm";
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.Ruta().c_str(), folder.Ruta().c_str(), "",
                                   folder.Ruta().c_str());
        Check(TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error), error);
        ListaMapasPlugIn->Init("", "", error);
        // The && of the shell passes on a failure of either tool, so one status covers both.
        Check(std::system(("osmium cat " BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf -o " + osm +
                           " && planetsplitter --dir=" + folder.Ruta() +
                           " --tagging=/usr/share/routino/tagging.xml " + osm + " >/dev/null")
                              .c_str()) == 0,
              "osmium or planetsplitter failed");
        const TStringNomFitx converted = folder / "all.mpvf";
        TMonitorProc monitor;
        {
            // The inner block ends this map's life before its saved copy is read, so the search
            // works on the file as loaded and not on what the conversion left in memory.
            TMapa map(&maps);
            Check(map.Lee(osm.c_str(), error, &monitor) && map.Crea__TDib(error, false, nullptr, nullptr),
                  error);
            map.vectorMap->Crea_Rects(nullptr);
            // The && makes the order certain: the map is saved only after its network was built,
            // so the file read back below holds it.
            Check(TRedCreator().Crea_InformacionRed(map, map.vectorMap->GetRedesMapa()->GetRed(false),
                                                    monitor, {.useIntersections = true}, error) &&
                      map.GravateComo(converted, error, &monitor, ""),
                  error);
        }
        // Must stay alive as long as maps, which is asked for routes later, so it is not a local
        // object.
        auto* map = new TMapa(&maps);
        Check(map->Lee(converted, error, &monitor) && maps.Anyade_Chart(map, error, &monitor, nullptr),
              error);
    }
    // The reference is to an object on the heap that is never deleted: it is built by the first
    // benchmark that asks, shared by both, and has no part in the destruction of statics at exit.
    static Extract& Get() {
        static auto& extract = *new Extract;
        return extract;
    }

    TestFolder folder;
    TCjtoCharts maps{nullptr};
};

void AcrossTheExtract(benchmark::State& state) {
    Extract& extract = Extract::Get();
    Config->Rutas.Params_Shortest_Route = ROUTE_Tolls | ROUTE_Highways | ROUTE_Ferries | ROUTE_Backroads;
    double metres = 0;
    for (auto _ : state) {
        // Route and request are new at each turn, so no turn finds the result of the one before.
        TRuta route;
        TDadesCamiCurt request;
        request.Punto_Inicio.SetDegrees(kBalzers.lon, kBalzers.lat);
        request.Punto_Fin.SetDegrees(kRuggell.lon, kRuggell.lat);
        request.Ruta = &route;
        if (!extract.maps.BuscaTramoVectorial(request)) state.SkipWithError(request.Texto_Error);
        metres = route.Distancia_Total();
    }
    // Both benchmarks report the length of their route, which shows whether they were timed on
    // comparable answers.
    state.counters["km"] = metres / 1000;
}

void AcrossTheExtract_Routino(benchmark::State& state) {
    // Extract::Get() has to come first, since its constructor makes the database loaded here. That
    // cost falls outside the loop.
    Routino_Database* database = Routino_LoadDatabase(Extract::Get().folder.Ruta().c_str(), nullptr);
    // Routino's parsers return zero on success, hence the negations; so does
    // Routino_ValidateProfile below, which must pass before the profile is used for a route.
    Check(database && !Routino_ParseXMLProfiles("/usr/share/routino/profiles.xml") &&
              !Routino_ParseXMLTranslations("/usr/share/routino/translations.xml"),
          "Routino didn't start");
    Routino_Profile* car = Routino_GetProfile("motorcar");
    Routino_Translation* english = Routino_GetTranslation("en");
    Check(!Routino_ValidateProfile(database, car), "Routino's profile doesn't fit");
    double km = 0;
    for (auto _ : state) {
        // Latitude comes first here, while SetDegrees above takes longitude first.
        Routino_Waypoint* ends[2] = {Routino_FindWaypoint(database, car, kBalzers.lat, kBalzers.lon),
                                     Routino_FindWaypoint(database, car, kRuggell.lat, kRuggell.lon)};
        // The HTML list asks for the instructions as a linked list in memory, so that they are
        // part of the time here too.
        Routino_Output* route = Routino_CalculateRoute(
            database, car, english, ends, 2, ROUTINO_ROUTE_QUICKEST | ROUTINO_ROUTE_LIST_HTML, nullptr);
        if (!route) state.SkipWithError("no route");
        // Distances add up along the list, so the value left after the last point is the whole
        // route's, in km.
        for (const Routino_Output* point = route; point; point = point->next) km = point->dist;
        Routino_DeleteRoute(route);
        // The waypoints are plain allocated blocks, separate from the route, so each is freed by
        // itself.
        for (Routino_Waypoint* end : ends) free(end);
    }
    state.counters["km"] = km;
}

BENCHMARK(AcrossTheExtract)->Unit(benchmark::kMillisecond);
BENCHMARK(AcrossTheExtract_Routino)->Unit(benchmark::kMillisecond);

}  // namespace
