// Heights from the open elevation models.
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/operations/RouteLine.h"
#include "elements/GroundHeights.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The job takes a plain function and an untyped pointer, so the work travels through Datos. That
// points to this function's own parameter and is valid only until it returns. Callers read their
// results right afterwards.
void RunHeightJob(std::function<void(TMonitorProc*)> work, int waitMs = 0) {
    TProcesosLentos job;
    job.Func = [](void* data, DString&, TMonitorProc* monitor) {
        (*static_cast<decltype(work)*>(data))(monitor);
        return true;
    };
    job.Datos = &work;
    job.Texto = PtrIdiomaDef->DudazUZI[37];  // "Ground altitude"
    job.Titulo = PtrIdiomaDef->ProgramName();
    job.WaitMs = waitMs;
    job.ShowError = true;
    job.Ejecuta();
}

struct TakenHeights {
    int points = 0, missing = 0;
};

TakenHeights TakeGroundHeights(TVolGPS& track, GroundHeights& ground, bool asAltitudes,
                               TMonitorProc* monitor) {
    constexpr int kPointsOfStep = 4096;
    // One step for each 4096 points, plus one for the rest: 10000 points give 3 steps.
    TMonitorProc::Start(monitor, track.NumeroPuntos() / kPointsOfStep + 1);
    int seen = 0;
    TakenHeights taken;
    track.BeginGroundOfModels();
    for (TPuntVol& point : track.puntos) {
        // If the user stops the job, the loop ends, but the points already done keep their new
        // heights and stay counted.
        if (monitor && ++seen % kPointsOfStep == 0 && !monitor->Incre()) break;
        const std::optional<float> height = ground.Below(point.Coord);
        if (!height) {
            // Only points that have a position count as missing; the others appear in neither
            // number.
            taken.missing += point.Coord.Rellenado();
            continue;
        }
        taken.points++;
        point.AlturaSuelo = *height, point.Estado.painted_ground = false;
        if (asAltitudes) point.SetAltura(*height);
    }
    return taken;
}

}  // namespace

// Without slow, the answer comes at once from HeightNow and no job is started. The caller's
// unknown value comes back when there are no models.
float TDatos_VarnoGPS::Altura_Suelo(const TPuntoCoord& p, bool slow, float unknown) {
    constexpr int kWaitMs = 2000;
    if (!HasGround()) return unknown;
    if (!slow) return ground->HeightNow(p, unknown);
    float height = unknown;
    RunHeightJob([&](TMonitorProc* monitor) { height = ground->HeightAt(p, unknown, monitor); }, kWaitMs);
    return height;
}

bool TDatos_VarnoGPS::HasGround() const { return ground && ground->HasModels(); }

bool TDatos_VarnoGPS::Calcula_Altura_Suelo(TElementoGPS* e, TAltServer* server, DString& message,
                                           bool markChanged, bool overwrite) {
    auto* track = dynamic_cast<TVolGPS*>(e);
    if (!track) {
        // Elements other than tracks take their heights from the server. They return false and
        // leave the message alone, even though they were changed.
        if (!e || !server) return false;
        e->ApoyaSuelo(*server, nullptr);
        e->TeModifique();
        return false;
    }
    TakenHeights taken;
    // A track without altitudes gets those of the ground even if overwriting wasn't asked for.
    const bool asAltitudes = overwrite || !track->Vuelo_con_Alturas();
    if (HasGround())
        RunHeightJob(
            [&](TMonitorProc* monitor) { taken = TakeGroundHeights(*track, *ground, asAltitudes, monitor); });
    // Also reached when no model is open, as the job is then not run and the count stays 0.
    if (!taken.points)
        return message = PtrIdiomaDef->Menu[1191], false;  // "No open elevation model covers..."
    track->EndGroundOfModels();
    if (markChanged) track->TeModifique();
    // Figures are computed anew only if the altitudes themselves changed, not for ground heights
    // alone.
    if (asAltitudes) track->recalcular = true, track->Recalculate();
    message = PtrIdiomaDef->Vuelos[117];  // "The ground altitudes have been computed."
    // With 970 heights taken and 30 missing, the message says 30 of 1000.
    if (taken.missing)                    // "At %d of %d points the open elevation models have no height..."
        message << "\n\n"
                << DString().Dsprintf(PtrIdiomaDef->Relieves[22604], taken.missing,
                                      taken.missing + taken.points);
    return true;
}

bool TDatos_VarnoGPS::Calcula_Alturas_Ruta(TRuta& route) {
    if (!HasGround()) return false;
    // Waypoints are only ever raised: one at 500 over ground at 620 goes to 620, while one at 800
    // stays.
    for (TBaliza& waypoint : route)
        if (const std::optional<float> height = ground->Below(waypoint.Coord))
            waypoint.Coord.alt = std::max(waypoint.Coord.alt, *height);
    TPolilineaCoords& line = *route.GetPolilineaCoords();
    line.Vacia();
    for (int leg = 0; leg + 1 < route.Numero(); leg++) {
        // A leg that has its own polyline gets no ground profile.
        if (route[leg].Polilinea) continue;
        const int first = line.puntos.Numero();
        ground->AppendProfile(route[leg].Coord, route[leg + 1].Coord, line);
        // The first point of each profile carries the number of its leg, so that the leg can be
        // told from the line. A profile that added no points gets no tag.
        if (line.puntos.Numero() > first) line.puntos[first].SetAux(kFirstWaypointTag + leg);
    }
    line.VerticesChanged();
    return true;
}

bool TDatos_VarnoGPS::CalculaAlturasWaypoints(TBalizasBase& file, DString&) {
    if (!HasGround()) return true;
    bool changed = false;
    // Unlike for a route, the ground height replaces the old one even if it is lower. The exchange
    // returns the old value, so the file is marked as changed only if some height really differs.
    for (TBaliza& waypoint : file)
        if (const std::optional<float> height = ground->Below(waypoint.Coord))
            changed |= std::exchange(waypoint.Coord.alt, *height) != *height;
    if (changed) file.TeModifique();
    return true;
}
