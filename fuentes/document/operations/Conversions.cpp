// One kind of data out of another.
#include "base/MessageBoxCodes.h"
#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/operations/RouteLine.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/KeptGpx.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/guidance/NavigationSymbols.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Used until a leg gives its own speed, and in place of a speed that is zero or negative.
constexpr double kDefaultSpeed = 10;      // m/s
constexpr double kSamePlaceWithin = 0.9;  // metres

// Appends points to a track, with the time that it takes to get there.
class TrackWalker {
public:
    TrackWalker(TVolGPS& track, TTemps64_UTC start) : track_(track), time_(start) {}

    // Answers the point at `place`. A place within 0.9 metres of the last point adds nothing and
    // gives back that point, so a waypoint lying on the end of a path does not double it, and no
    // time passes.
    TPuntVol& GoTo(const TPuntoCoord& place, double speed) {
        if (track_.NumeroPuntos()) {
            const double distance = Distancia(track_.puntos.Last().Coord, place);
            if (distance <= kSamePlaceWithin) return track_.puntos.Last();
            // A distance of 500 metres at 25 m/s adds 20 seconds; with a speed of 0 the default
            // applies and it adds 50. The first point skips this and keeps the start time.
            time_ += distance / (speed > 0 ? speed : kDefaultSpeed);
        }
        TPuntVol& point = track_.puntos.Anyade();
        point.Set_Pos(place);
        point.Temps = time_;
        return point;
    }

private:
    TVolGPS& track_;
    TTemps64_UTC time_;
};

// What the user has named, or added something to: no mere point of the line, nor a turn.
bool IsPlace(TRuta& route, int i) {
    const TStringNomFitx& name = route[i].nombre;
    // A waypoint with a container counts whatever its name is; without one it needs a name that is
    // neither empty nor a default one.
    return StopFrom(route, i) == i && (route[i].GetContenedor(-1) || (name.strlen() && !IsDefaultName(name)));
}

// For each waypoint it first goes to the waypoint itself, then along its own path, then along the
// measured terrain up to the next one. The order of these steps sets the order and the times of
// the track's points.
void WalkWaypoints(TRuta& route, TVolGPS& track, TTemps64_UTC start) {
    TrackWalker walker(track, start);
    double speed = kDefaultSpeed;
    auto terrain = route.GetPolilineaCoords()->Vertices();  // of the straight legs, if it was measured
    for (int i = 0; i < route.Numero(); i++) {
        TBaliza& waypoint = route[i];
        TPuntVol& reached = walker.GoTo(waypoint.Coord, speed);
        // `GoTo` may have given back an earlier point that has a waypoint already; the first one
        // keeps it.
        if (!reached.Baliza() && IsPlace(route, i)) {
            reached.Asocia_Baliza(waypoint);
            KeepListing(reached, waypoint, i);
        }
        // Set after reaching the waypoint, so it holds for the way onwards from here. A waypoint
        // without an entry keeps the speed of the one before.
        if (route.roadPath && route.roadPath->Existe(i)) speed = (*route.roadPath)[i].leg.speed;
        if (const TPolilineaCoords* path = waypoint.Polilinea.get())
            for (TPuntoCoord vertex : path->Vertices()) {
                // In a path whose waypoint has no altitude, 0 is taken as unknown and not as sea
                // level. `vertex` is a copy, so the route's own path does not change.
                if (!waypoint.HasAltitude() && vertex.alt == 0) vertex.alt = TBaliza::kNoAltitude;
                walker.GoTo(vertex, speed);
            }
        // Takes the vertices up to, but not including, the first one tagged for a later waypoint:
        // at `i` = 2 it stops at a tag of `kFirstWaypointTag` + 3. The span shrinks from the
        // front, so a vertex is used once.
        for (; !terrain.empty() && terrain[0].Aux() <= kFirstWaypointTag + i; terrain = terrain.subspan(1))
            walker.GoTo(terrain[0], speed);
    }
}

void FollowRoadLine(TRuta& route, TVolGPS& track) {
    // All points share this one date, so the track carries no times along the road.
    const TTemps64_UTC undated = TTemps(1962, 3, 23, 23, 11, 23);
    for (const TPuntoCoord& vertex : route.GetPolilineaCoords()->Vertices()) {
        TPuntVol& point = track.puntos.Anyade();
        point.Set_Pos(vertex);
        point.Temps = undated;
        // The tag holds the waypoint's index: `kFirstWaypointTag` + 2 starts a section named after
        // waypoint 2. Vertices with a smaller tag give a negative number and stay plain points.
        if (const int64_t waypoint = vertex.Aux() - kFirstWaypointTag;
            waypoint >= 0 && waypoint < route.Numero())
            point.CreateSectionData().Nombre = route[int(waypoint)].GetSubString(TBaliza::Name);
    }
}

}  // namespace

bool HasPaths(const TRuta& route) {
    for (const TBaliza& waypoint : route)
        if (waypoint.Polilinea) return true;
    return false;
}

void TDatos_VarnoGPS::Convierte_Ruta_a_Track(TRuta& route, TVolGPS& track, bool) {
    TTemps64_UTC now;
    now.Set_Ahora();
    track.puntos.Vacia();
    // The road line serves only when no waypoint has a path of its own and the line has points.
    // Otherwise the paths have to be walked one by one, or they would be lost.
    if (route.EsRutaOnRoad() && !HasPaths(route) && route.GetPolilineaCoords()->puntos.Numero())
        FollowRoadLine(route, track);
    else
        WalkWaypoints(route, track, now);
    track.color = route.color;
    // A name that the track already has is kept; otherwise a route file "Tour.rte" gives
    // "Tour.trk".
    if (!track.nombre.strlen()) track.nombre = route.nombre.nom_fitx_sinext() << ".trk";
    DString message;
    if (Registro.EsVarnoGPS_Ulsen()) Calcula_Altura_Suelo(&track, nullptr, message, false, false);
    // Comes last because the points, and perhaps their altitudes, have just been replaced.
    track.RecalculateTodo();
}

void MakeProfile(TDatos_VarnoGPS& document, TRuta& route, TVolGPS& track) {
    document.Convierte_Ruta_a_Track(route, track);
    // Without a road path there are no leg speeds, so the times rest on the default speed alone.
    // They are cleared, and the track is calculated again because the first calculation used them.
    if (route.roadPath) return;
    for (TPuntVol& point : track.puntos) point.Temps = {};
    track.RecalculateTodo();
}

void TDatos_VarnoGPS::Convierte_Track_a_Ruta(TVolGPS& track, EAlgoritmoTrackRuta algorithm,
                                             double tolerance) {
    auto route = std::make_unique<TRuta>(&Rutas());
    TMonitorProc monitor;
    ::Convierte_Track_a_Ruta(track, *route, algorithm, tolerance, monitor);
    route->TeModifique();
    // The route is handed over once it is complete; if the conversion throws, it is freed and the
    // collection stays unchanged.
    Rutas().Anyade(*route.release());
}

void TDatos_VarnoGPS::Convierte_Ruta_a_Waypoints(TRuta& route, TBalizas& file) {
    for (const TBaliza& waypoint : route) file.Anyade() = waypoint;
    file.TeModifique();
}

// Looks for each waypoint from the point where the one before was found, so the track must pass
// them in the route's order. If one is not reached, the answer is false and `part` is left alone.
bool TDatos_VarnoGPS::Extrae_Subtrack_por_Ruta(TVolGPS& track, TRuta& route, TVolGPS& part) {
    constexpr float kFallbackRadius = 300;
    constexpr int kFirstWithin = 1;
    const float chosen = Config->Rutas.Radio_Default_Balizas_Ruta;
    int first = -1, last = 0;
    for (const TBaliza& waypoint : route) {
        const float own = waypoint.Radio.AsFloat();
        // The radius is the waypoint's own if it is at least 1, else the setting if that is, else
        // 300: an own radius of 0 with a setting of 0.5 gives 300.
        last = track.Localiza_Punto(last, waypoint.Coord,
                                    own >= 1      ? own
                                    : chosen >= 1 ? chosen
                                                  : kFallbackRadius,
                                    kFirstWithin);
        if (last < 0) return false;
        if (first < 0) first = last;
    }
    // Catches a route without waypoints, for which the loop never sets `first`.
    if (first < 0) return false;
    part.Asigna_Vuelo(track, first, last, true);
    return true;
}

void TDatos_VarnoGPS::Exporta_Waypoints_Termicas(TVolGPS& track) {
    const char* title = PtrIdiomaDef->ProgramName();
    TBalizas& file = *Balizas().BalizasUserC();
    // An empty file is filled without asking. Otherwise Yes adds to it, No replaces its contents,
    // and another answer gives up with nothing changed.
    if (file.Numero()) {
        DString question = PtrIdiomaDef->Balizas[33];  // "Add them to the waypoints of %s?"
        question.Sustituye("%s", file.nombre.nom_fitx_ext());
        const int answer = MessageBoxGPS(question, title, MB_YesNoCancel | MB_Question);
        if (answer != ANSWER_Yes && answer != ANSWER_No) return;
        // Replacing empties the file, so it is refused while the file has unsaved changes or
        // belongs to a set.
        if (answer == ANSWER_No && (file.Modificado() || IsMemberOfSet(file))) {
            // "Save or close that waypoint file first."
            MessageBoxGPS(PtrIdiomaDef->Balizas[34], title, MB_Information);
            return;
        }
        if (answer == ANSWER_No) file.Vacia();
    }
    // Holds both for a file that was empty from the start and for one just emptied above: either
    // is treated as a new one, with its own name and without automatic saving.
    if (!file.Numero()) {
        file.nombre = DString(PtrIdiomaDef->Vuelos[186]) << ".wpt";  // "Thermals"
        file.bits.nuevo = true;
        file.bits.autoguardar = false;
    }
    track.Calcula_Balizas_Termicas(file);
    Modificado_Objetos(false, &file);
    Invalidate(nullptr);
    // "The thermals have been added as waypoints."
    MessageBoxGPS(PtrIdiomaDef->Vuelos[193], title, MB_Information);
}

void TDatos_VarnoGPS::tracks_RecalculaTodos() {
    VectorP<TVolGPS> tracks(10, 10, false);
    ObtenTodosElems_Trk(tracks);
    for (TVolGPS& track : tracks) {
        // Marks the track as due before `Recalculate` is called on it.
        track.recalcular = true;
        track.Recalculate(true, true, true);
    }
}

// The sets do nothing: their members are converted by the collections that show them.
bool TDatos_VarnoGPS::Cambia_Datums_Todo(int from, int to) {
    for (const DocumentCollection& c : collections_)
        if (c.node) c.node->Cambia_Datums_Todo(from, to);
    if (marinePois_) marinePois_->Cambia_Datums_Todo(from, to);
    return true;
}
