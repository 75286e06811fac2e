// Checks a map's road network by computing many routes on it (docs/routing.md).
#include <random>

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/DebugFolder.h"
#include "routing/network/TRedesMapa.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kSummaryWarning = 28001;
constexpr int kSlowRandomSeconds = 5, kSlowListedSeconds = 10;

// All kinds of roads are allowed while it lives.
class TestOptions {
public:
    TestOptions() {
        Config->Rutas.Params_Shortest_Route =
            ROUTE_Tolls | ROUTE_Highways | ROUTE_Ferries | ROUTE_OnFoot | ROUTE_Backroads;
        Config->TiempoReal.Use_TMC_for_Routing = false;
    }
    ~TestOptions() {
        Config->Rutas.Params_Shortest_Route = options_;
        Config->TiempoReal.Use_TMC_for_Routing = useTraffic_;
    }

private:
    // Members are initialised before the constructor's body runs, so these two hold the settings
    // from before the test. The destructor puts them back however Run ends. Until then, other
    // users of Config see the test's options too.
    const int options_ = Config->Rutas.Params_Shortest_Route;
    const bool useTraffic_ = Config->TiempoReal.Use_TMC_for_Routing;
};

// The result of one series of routes. Attempts include the failures, and the retries are sums over
// the routes found, so one route may add several.
struct Tally {
    int attempts = 0, failures = 0, retries = 0, secondRetries = 0, slow = 0;
};

// "Tested %s"
DString Tested(const char* what) { return DString().Dsprintf(PtrIdiomaDef->Menu[22670], what); }

// One check with one report. Run picks where the routes come from, a series passes each pair of
// waypoints through Try, and Report turns its tally into text. The report is written at the end,
// whereas the waypoints are saved by the series themselves.
class QualityCheck {
public:
    QualityCheck(TCjtoCharts& maps, const TStringNomFitx& report, TMonitorProc& monitor)
        : maps_(maps), reportFile_(report), name_(report.nom_fitx_sinext()), monitor_(monitor) {}

    // `network`: for random routes, unless a file lists some; may be null.
    bool Run(TRedMapa* network, DString summary) {
        const TestOptions options;
        // A list of routes replaces the random ones. Without a list, a network gets two series, of
        // 100 and of 1000 routes; the generator runs on between them, so the second doesn't begin
        // with the pairs of the first.
        if (TFitxUtils::Verifica_Existencia_Archivo(DebugFile(DString(name_) << "_TEST_IN.wpt", false)))
            Report(ControlCalidadRouting_TEST_IN(), summary);
        else if (network)
            for (const int count : {100, 1000}) Report(ControlCalidadRouting(*network, count), summary);
        TFicheroZKV file;
        // After a stop no report is written and the result is false, though waypoints saved by
        // then remain. Closing is tested as well, since a write may fail only there.
        if (monitor_.HayStop() || !TFitxUtils::Crea_Carpeta(reportFile_, true) ||
            !file.Abre(reportFile_, file.MF_Write | file.MF_Binary) ||
            !file.PonTokenBin(report_.c_str(), report_.strlen()) || !file.CierraEx())
            return false;
        Warning_VarnoGPS(kSummaryWarning, summary, 1);
        return true;
    }

private:
    void Report(const Tally& t, DString& summary) {
        // The report is still empty at the first series, which tells the colon after the title
        // from the semicolon between series. This has to come before the text is appended.
        summary << (report_.strlen() ? "; " : ": ");
        report_ << "Routing test " << t.attempts << " attempts\r\n\t" << t.failures << " errors\r\n\t"
                << t.retries << " retrys\r\n\t" << t.slow << " slow routes\r\n";
        // "%d routes: %d not found, %d at a second try, %d slow"
        summary << DString().Dsprintf(PtrIdiomaDef->Menu[22671], t.attempts, t.failures, t.retries, t.slow);
    }

    // Names both waypoints after what came of it.
    void Try(TBaliza& start, TBaliza& end, int shownNumber, int slowSeconds, Tally& tally) {
        // Stands in for the statistics of a route that was found but has no road path. Its 100
        // seconds exceed both limits, so such a route counts as slow and with one retry of each
        // kind.
        constexpr RoutingStatistics kOffRoad{.timeTotal = 100, .retriesTotal = 1, .retriesPartial = 1};
        monitor_.Detail = DString().Dsprintf(
            "Testeando #%d ok:%d failed: %d retrysT: %d retrysP: %d slow: %d", shownNumber,
            tally.attempts - tally.failures, tally.failures, tally.retries, tally.secondRetries, tally.slow);
        TRuta route;
        TMonitorProcHijo progress(&monitor_, 1);
        TDadesCamiCurt request;
        request.Punto_Inicio = start.Coord, request.Punto_Fin = end.Coord;
        request.Ruta = &route, request.Monitor = &progress;
        DString outcome;
        if (maps_.BuscaTramoVectorial(request)) {
            const RoutingStatistics& did = route.roadPath ? route.roadPath->statistics : kOffRoad;
            tally.retries += did.retriesTotal, tally.secondRetries += did.retriesPartial;
            if (did.retriesTotal) outcome << " retry" << did.retriesTotal;
            // Fractions are dropped first: with a limit of 5, a route of 5.9 seconds isn't slow,
            // one of 6 is.
            if (int(did.timeTotal) > slowSeconds) tally.slow++, outcome << " slow" << int(did.timeTotal);
        } else {
            tally.failures++;
            outcome = " FAILED";
            for (TBaliza* waypoint : {&start, &end})
                waypoint->SetSubString(TBaliza::Description, request.Texto_Error);
        }
        // Both names carry the number of attempts before this one, so the count may rise only
        // after them. A first random pair that fails becomes "0-start FAILED" and "0-end FAILED",
        // while the monitor showed it as #1.
        start.SetSubString(TBaliza::Name, DString(start.nombre) << tally.attempts << "-start" << outcome);
        end.SetSubString(TBaliza::Name, DString(end.nombre) << tally.attempts << "-end" << outcome);
        tally.attempts++;
    }

    void Save(TBalizas& waypoints, const DString& suffix) {
        // An empty list leaves no file, and a failure to save doesn't change the outcome of the
        // test.
        if (DString ignored; waypoints.Numero())
            waypoints.GravateComo(DebugFile(DString(name_) << suffix, true), ignored);
    }

    Tally ControlCalidadRouting(TRedMapa& network, int count) {
        Tally tally;
        TBalizas tried;
        monitor_.Numero = count, monitor_.Position = 0;
        const auto addRandomNode = [&]() -> TBaliza& {
            TBaliza& waypoint = tried.Anyade();
            try {
                // The network must have nodes, or this divides by zero; QualityControl returns
                // early for one without.
                waypoint.Coord = network.GetNodoCoords(int(random_() % network.NodeCount()));
            } catch (const TXErrorRouting&) {  // without a place its route fails
            }
            return waypoint;
        };
        while (tally.attempts < count && !monitor_.HayStop()) {
            // The start is held by reference while the end is added to the same list, which relies
            // on TBalizas not moving its elements.
            TBaliza& start = addRandomNode();
            Try(start, addRandomNode(), tally.attempts + 1, kSlowRandomSeconds, tally);
        }
        // The count in the name keeps the two series in separate files.
        Save(tried, DString("_") << count << ".wpt");
        return tally;
    }

    Tally ControlCalidadRouting_TEST_IN() {
        Tally tally;
        TBalizas listed(nullptr, TB_TrackOrRoute);  // which keeps their order
        // A list that can't be read is reported as a series of 0 attempts.
        if (DString ignored; !listed.Lee(DebugFile(DString(name_) << "_TEST_IN.wpt", false), ignored))
            return tally;
        monitor_.Numero = listed.Numero() / 2, monitor_.Position = 0;
        // Waypoints are taken in pairs, start and end. Of five, the first four make two routes and
        // the last is left out.
        for (int i = 0; i + 1 < listed.Numero() && !monitor_.HayStop(); i += 2) {
            // The space parts the listed name from what Try appends: "Home" becomes "Home
            // 0-start".
            for (const int end : {i, i + 1})
                listed[end].SetSubString(TBaliza::Name, DString(listed[end].nombre) << " ");
            Try(listed[i], listed[i + 1], tally.attempts, kSlowListedSeconds, tally);
            // The whole list is written again after each pair, so that the results so far are on
            // disk if a later route ends the program.
            Save(listed, "_TEST_OUT.wpt");
        }
        return tally;
    }

    TCjtoCharts& maps_;
    const TStringNomFitx reportFile_;
    const DString name_;
    TMonitorProc& monitor_;
    // Starts from the default seed in each check, so the same network gets the same pairs again
    // and two runs can be compared.
    std::minstd_rand random_;
    DString report_;
};

}  // namespace

bool TCjtoCharts::QualityControl(TMapa& map, TMonitorProc& monitor) {
    TStringNomFitx report = map.nombre;
    report.Cambia_Ext("mpvf_quality");
    report.cd("Quality");
    TRedesMapa* networks = map.vectorMap ? map.vectorMap->GetRedesMapa() : nullptr;
    // Having nothing to test counts as success. A map without networks goes on instead, with null,
    // and is tested only if it has a list.
    if (networks && !networks->GetRedFastTrack().NodeCount()) return true;  // no roads, no test
    return QualityCheck(*this, report, monitor)
        .Run(networks ? &networks->GetRedFastTrack() : nullptr, Tested(map.nombre.nom_fitx_ext()));
}

// With no network given, routes can come only from a list for ALLOPEN. Without one the report is
// empty and the summary is just its title.
bool TCjtoCharts::QualityControl(TMonitorProc& monitor) {
    return QualityCheck(*this, DebugFile("Quality/ALLOPEN.mpvf_quality", false), monitor)
        .Run(nullptr, Tested("ALLOPEN"));
}
