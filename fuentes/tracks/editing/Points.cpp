// Adding, moving and removing the points of a track.
#include "elements/lifetime/TThreadBlockElem.h"
#include "geo/positions/Distances.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TrackTools.h"

namespace {

constexpr double kSamePlace = 2;  // metres, for two readings of one moment

int Add(TVolGPS& track, TPuntVol&& point, int at, bool notify) {
    // Made before the insertion, while the number of points is still the old one. An index that
    // does not exist means the end.
    const PointsReplaced change(track, track.PuntoExiste(at) ? at : track.NumeroPuntos(), 0, 1);
    const int i = track.puntos.Anyade(std::move(point), at);
    const bool appended = i == track.NumeroPuntos() - 1;
    track.con_posiciones = true;
    // The quiet way just marks the track for recalculation; telling it is left to the caller.
    if (!notify) {
        track.recalcular = true;
        track.Cache().Changed(false);
    } else if (appended) {
        UpdateAppended(track);
    } else {
        change.Tell();
    }
    return i;
}

// -1: the track has it already.
int PlaceInTime(const TVolGPS& track, const TPuntVol& point) {
    const int count = track.NumeroPuntos();
    if (!count || point.Temps < 1 || point.Temps - track.puntos.Last().Temps >= kSameMoment) return count;
    // A position between two points is rounded up to the one that follows: 1.4 gives 2. If that
    // one is clearly later, the new point goes before it. Else both are of one moment: within 2 m
    // it is the same reading, farther off it goes in behind.
    const int i = std::min(int(std::ceil(track.Posicion_TiempoFd(point.Temps, true))), count - 1);
    const TPuntVol& other = track.puntos[i];
    if (other.Temps - point.Temps >= kSameMoment) return i;
    return Distancia(other.Coord, point.Coord) < kSamePlace ? -1 : i + 1;
}

int AddInTime(TVolGPS& track, TPuntVol& point, int max_gap) {
    TThreadBlockElem block(track, true, "TVolGPS::Anyade_Punto_Temps");
    const int at = PlaceInTime(track, point);
    if (at < 0) return -1;
    // With a `max_gap` of 60 and points at 100 and 300, a new one at 250 comes 150 s after the
    // first and is not joined to it; the one at 300 follows by 50 s and is joined. With 0 the
    // flags stay.
    if (max_gap > 0 && at > 0 && point.Temps - track.puntos[at - 1].Temps >= max_gap)
        point.Estado.joined = false;
    if (max_gap > 0 && track.PuntoExiste(at))
        track.puntos[at].Estado.joined = track.puntos[at].Temps - point.Temps < max_gap;
    return Add(track, std::move(point), at, true);
}

double TimeOfInserted(const TVolGPS& track, int at, const TPuntoCoord& position) {
    if (!track.NumeroPuntos()) {
        TTemps64_UTC now;
        now.Set_Ahora();
        return now;
    }
    if (at == 0) return track.puntos[0].Temps;
    if (!track.PuntoExiste(at)) return track.puntos.Last().Temps;
    const TPuntVol &before = track.puntos[at - 1], &after = track.puntos[at];
    const double behind = Distancia(position, before.Coord), ahead = Distancia(position, after.Coord);
    // Without usable distances the time of the point before is taken, which also avoids a division
    // by zero.
    if (behind < 0 || ahead < 0 || behind + ahead < 0.001) return before.Temps;
    // By the share of the way: 30 m behind and 10 m ahead, between the times 100 and 200, give
    // 175.
    return std::lerp(before.Temps.segs, after.Temps.segs, behind / (behind + ahead));
}

// What a point that goes leaves to the next one that stays.
struct Inheritance {
    bool gap = false;
    std::unique_ptr<TDatosTramoTrack> section;
    TPuntVol fix;  // the last one, for its place and time
    bool fix_goes = false;

    // False for a row that repeats an earlier place; the fix remembered so far then stays.
    bool IsFix(const TPuntVol& point, bool goes) {
        if (RepeatsPlaceEarlier(point, fix)) return false;
        fix.Coord = point.Coord, fix.Temps = point.Temps, fix_goes = goes;
        return true;
    }
    // Over a run of points that go, a single gap is enough to leave one, and of several sections
    // the last counts.
    void From(TPuntVol& point) {
        IsFix(point, true);
        gap |= !point.Estado.joined;
        if (point.DatosTramo()) section = point.TakeSectionData();
    }
    void To(TPuntVol& point) {
        // A row of sensors stands for its fix.
        if (!IsFix(point, false) && std::exchange(fix_goes, false)) point.Temps = fix.Temps;
        if (std::exchange(gap, false)) point.Estado.joined = false;
        // A point's own section data goes before what it would inherit, which is dropped in either
        // case.
        if (section && !point.DatosTramo()) point.SetSectionData(std::move(section));
        section.reset();
    }
};

void FinishRemoval(TVolGPS& track) {
    track.CancelaFirmaIGC_Borrando();
    track.TeModifique();
}

}  // namespace

// ---- Adding

int TVolGPS::Anyade_Punto(TPuntVol& point, int at, bool notify) {
    // Takes over the point, which must come from `new`: its contents move into the track, and what
    // is left is deleted on return.
    const std::unique_ptr<TPuntVol> given(&point);
    return Add(*this, std::move(point), at, notify);
}

int TVolGPS::Anyade_Punto_cp(const TPuntVol& point, int at, bool notify) {
    return Add(*this, TPuntVol(this, point), at, notify);
}

bool TVolGPS::Anyade_Punt(TPuntVol& point, bool, bool recalculate) {
    TThreadBlockElem block(*this, true, "TVolGPS::Anyade_Punt");
    CancelaFirmaIGC_ModifPuntos();
    Anyade_Punto(point, -1, recalculate);
    return true;
}

int TVolGPS::Anyade_Punto_Temps(TPuntVol& point, int max_gap) {
    const int i = AddInTime(*this, point, max_gap);
    // Ownership passes just on success: with -1 the caller still has the point.
    if (i >= 0) delete &point;
    return i;
}

int TVolGPS::Anyade_Punto_Temps_cp(const TPuntVol& point, int max_gap) {
    TPuntVol copy(this, point);
    const int i = AddInTime(*this, copy, max_gap);
    copy.padre = nullptr;
    return i;
}

bool TVolGPS::Anyade_Datos_Ultimo_Punto(const TPuntVol& reading) {
    // A reading of the same moment fills in what the last point lacks and leaves the values it
    // has; the result is then true. Another moment can still lend its altitude, but gives false.
    if (!puntos.Numero() || reading.Temps < 1) return false;
    TPuntVol& last = puntos.Last();
    if (std::abs(reading.Temps - last.Temps) >= kSameMoment) {
        if (last.Altura() < 1 && reading.Altura() >= 0) last.SetAltura(reading.Altura());
        return false;
    }
    if (last.Estado.heading == TFlagsPunt::kNoHeading) last.Estado.heading = reading.Estado.heading;
    if (last.Estado.satellites < 1 && reading.Estado.satellites > 0)
        last.Estado.satellites = reading.Estado.satellites;
    if (last.VelSuelo <= 0 && reading.VelSuelo > 0) last.VelSuelo = reading.VelSuelo;
    if (last.AlturaGPS < 1 && reading.AlturaGPS >= 1) last.AlturaGPS = reading.AlturaGPS;
    if (last.AlturaBaro < 1 && reading.AlturaBaro >= 1) last.AlturaBaro = reading.AlturaBaro;
    return true;
}

int TVolGPS::Inserta_Punto(int at, const TPuntoCoord& position, bool notify) {
    TPuntVol point(this);
    point.Coord = position;
    // The time comes first, as the altitudes below are looked up by it.
    point.Temps = TimeOfInserted(*this, at, position);
    TDatosPuntoTrack there;
    there.wanted = TDatosPuntoTrack::kGpsAltitude | TDatosPuntoTrack::kBaroAltitude;
    if (position.alt >= -999)
        point.SetAltura(position.alt);
    else if (at > 0 && puntos.Existe(at) && Datos_Por_Tiempo(TTemps(point.Temps), there))  // between two
        point.SetAlturaGPSBaro(there.gps_altitude, there.baro_altitude);
    // The old first point becomes the second and is joined to the new one.
    if (at == 0 && puntos.Numero()) puntos[0].Estado.joined = true;
    return Add(*this, std::move(point), at, notify);
}

int TVolGPS::Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS*, DString& message,
                        unsigned short) {
    message = "";
    const int count = puntos.Numero();
    const bool was_past_end = index == count;
    // `index` is the point to add behind, with -1 for the start, and comes back as that of the new
    // point. With 5 points, 2 becomes 3 and gives true; 5 is past the end, so the point is
    // appended as 5 and the result is false.
    index = std::clamp<long long>(index, -1, count - 1);
    TPuntVol point(this);
    point.Coord = position;
    index = Add(*this, std::move(point), int(index + 1), true);
    if (puntos.Numero() >= 2 && IsEndMark(puntos[0])) puntos[0].Baliza()->bits.visible = false;
    return index != 0 && !was_past_end;
}

void TVolGPS::Crea_Sin_Track(const TTempsUTC& start, const TDifTemps& duration) {
    // Two points at the default place, there to carry the start and the end time.
    for (double offset : {0.0, duration.segs}) {
        TPuntVol& point = puntos.Anyade();
        point.Set_Coord_PorDefecto();
        point.Temps = start.Segs1970() + offset;
    }
    sin_track = true;
    TeModifique();
}

// ---- Moving

// A point with a waypoint stays: the waypoint moves along the track.
bool TVolGPS::Desplaza_a(TPuntoCoord& position, int i, EMoveFlags flags) {
    constexpr float kSnap = 10;  // metres
    if (!puntos.Existe(i)) return false;
    // A try changes nothing. It does not tell whether a waypoint would find a point near enough;
    // the real move can still give false.
    if (flags & DESPL_Try) return true;
    const PointsReplaced change(*this, i, 1, 1);
    if (puntos[i].Baliza() && !IsEndMark(puntos[i])) {
        const int target = Localiza_Punto(0, position, kSnap);
        if (target < 0) return false;
        if (IsEndMark(puntos[target])) puntos[target].QuitaContenedor();
        TPuntVol::MueveContenedor(puntos[i], puntos[target]);
    } else {
        puntos[i].Set_Pos(position);
        return change.Tell(), true;
    }
    TeModifique();
    return true;
}

// ---- Exchanging

// Points that stay in number are copied, so that who refers to them finds the new values.
void ExchangePoints(TVolGPS& track, int first, int count, PointBlock& others) {
    // Works as a swap: `others` ends up with what the track had, so a second call with the new
    // count brings it back.
    const PointsReplaced change(track, first, count, others.Numero());
    {
        TThreadBlockElem block(track, true, "ExchangePoints");
        track.ClearWaypoints();
        PointBlock& points = track.puntos;
        // With a count of 3 and 5 others, three are exchanged by value, two are spliced in behind
        // them, and `others` keeps three. With 5 and 3, the last two of the track move to
        // `others`.
        const int both = std::min(count, others.Numero());
        for (int i = 0; i < both; i++) {
            const TPuntVol leaving(nullptr, points[first + i]);
            points[first + i] = others[i];
            others[i] = leaving;
        }
        PointBlock coming(nullptr);
        for (int i = both; i < others.Numero(); i++) coming.Anyade(std::move(others[i]));
        others.Erase(both, others.Numero());
        for (int i = both; i < count; i++) others.Anyade(std::move(points[first + i]));
        points.Erase(first + both, first + count);
        if (coming.Numero()) points.Splice(first + both, coming);
    }
    change.Tell();
}

// ---- Removing

int TVolGPS::RemovePoints(const std::function<bool(int)>& goes) {
    TThreadBlockElem block(*this, true, "TVolGPS::RemovePoints");
    ClearWaypoints();
    recalcular = true;
    cache_->Changed(false);
    Inheritance inheritance;
    TPuntVol* const points = puntos.begin();
    // Inheritance relies on the points being asked about once each, in ascending order. Waypoints
    // are not rescued here: MoveWaypointsOff has to run before. Telling the track is left to the
    // caller.
    return puntos.EraseIf([&](int i) {
        const bool leaves = goes(i);
        leaves ? inheritance.From(points[i]) : inheritance.To(points[i]);
        return leaves;
    });
}

std::unique_ptr<TPuntVol> TVolGPS::Elimina_Punto(int i, bool notify, bool destroy) {
    if (!puntos.Existe(i)) return nullptr;
    const PointsReplaced change(*this, i, 1, 0);
    // Has to be known before the point goes. With 100 points in the file, removing point 120
    // touches nothing saved, and the IGC signature stays.
    const bool was_saved = !ultimo_guardado.Es_Valido() || i < cache_->points_in_file;
    TPuntVol& point = puntos[i];
    if (puntos.Existe(i + 1)) {
        Inheritance inheritance;
        inheritance.From(point);
        inheritance.To(puntos[i + 1]);
    }
    // ListWaypoints made the track its parent. It leaves the list and belongs to its point again,
    // to be destroyed or returned with it.
    if (point.Baliza()) Saca_Hijo_Destr(*point.Baliza()), point.Baliza()->SetPadre(&point);
    std::unique_ptr<TPuntVol> taken = puntos.Elimina_sinDelete(i);
    if (!notify) recalcular = true, cache_->Changed(false);
    if (destroy) taken.reset();
    if (notify && was_saved) CancelaFirmaIGC_Borrando();
    if (notify) change.Tell();
    return taken;
}

bool TVolGPS::Elimina_SubObjeto(int i) {
    if (!puntos.Existe(i)) return false;
    const auto goes = [i](int k) { return k == i; };
    // Once a waypoint has moved, a second point has changed as well, so the whole track is told
    // instead of one place.
    if (!MoveWaypointsOff(*this, goes)) return Elimina_Punto(i, true), true;
    RemovePoints(goes);
    FinishRemoval(*this);
    return true;
}

// A plan keeps its speed where the line closes up.
static int RemoveStretches(TVolGPS& track, const PointFilter& goes) {
    // The speed has to be read before the line closes up, and the waypoints moved while the
    // indexes still fit `goes`.
    const double speed = SteadySpeed(track);
    MoveWaypointsOff(track, goes);
    const int count = track.RemovePoints(goes);
    FinishRemoval(track);
    if (speed > 0 && track.NumeroPuntos()) Retime(track, 0, track.NumeroPuntos() - 1, speed);
    return count;
}

int TVolGPS::DeleteSelectedPoints() {
    const auto selected = [](const TPuntVol& point) { return point.Estado.selected; };
    // Without this, an empty selection would still cancel the signature and mark the track as
    // changed.
    if (std::ranges::none_of(puntos, selected)) return 0;
    return RemoveStretches(*this, [&](int i) { return selected(puntos[i]); });
}

void TVolGPS::Elimina_Inicio(int count) {
    // Waypoints on these points go with them, as in Elimina_Final.
    RemovePoints([=](int i) { return i < count; });
    FinishRemoval(*this);
}

void TVolGPS::Elimina_Final(int first) {
    RemovePoints([=](int i) { return i >= first; });
    FinishRemoval(*this);
}

void TVolGPS::Elimina_Subtrack(const TIntervalSubtrack& interval) {
    RemoveStretches(*this, [&](int i) { return InInterval(interval, i); });
}

void TVolGPS::Borra_Despues_de(const TTempsUTC& t) {
    const int first = NPunt_Vol(t);
    if (first >= 0 && puntos[first].Temps > t.Segs1970()) Elimina_Final(first);
}

void TVolGPS::Eliminar_Repetidos() {
    // Each is compared with the next, so the last of a run stays: A A A B keeps the third A and B.
    RemovePoints([&](int i) { return puntos.Existe(i + 1) && puntos[i].Coord == puntos[i + 1].Coord; });
    TeModifique();
}

void TVolGPS::VerificaComentarios() {
    constexpr int kMostWaypoints = 1000;
    const auto count = std::ranges::count_if(puntos, [](const TPuntVol& p) { return p.Baliza() != nullptr; });
    // Waypoints are dropped altogether if there are more than 1000 or one on each point: 1200 of
    // 5000 go, 300 of 300 go, 300 of 5000 stay.
    if (!count || (count <= kMostWaypoints && count < puntos.Numero())) return;
    // The list is emptied first, as it refers to waypoints that the loop takes off.
    ClearWaypoints();
    for (TPuntVol& point : puntos) point.QuitaContenedor();
    recalcular = true;
}
