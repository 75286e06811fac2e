// The waypoints at the points of a track, and what the data tree shows below it.
#include <climits>
#include <cmath>

#include "base/ErrorTexts.h"
#include "base/TRegistroUsuario.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "formats/gpx/KeptGpx.h"
#include "geo/positions/Distances.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TrackTools.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Crea_Pk_Punt writes this in front of the number and Calcula_Pk_Punt looks for it, so both have
// to use the same spelling, with the space.
constexpr const char* kPostPrefix = "PK ";
constexpr int kBehindOthers = INT_MAX;  // in the list of a GPX file
constexpr double kFarAlong = 100;       // metres to the next point of a drawn line

// An end mark counts as free because it gives way to a real waypoint: MoveWaypoint clears the
// point before it puts the other there.
bool IsFree(const TPuntVol& point) { return !point.Baliza() || IsEndMark(point); }

// The point that a waypoint near the line gets: the nearest free one, or where that lies farther along, as on
// drawn lines, a new one. An undo makes none: that which it had is free.
int PointFor(TVolGPS& track, const TBaliza& waypoint, double radius) {
    TPuntoCoord passage;
    double away = radius;
    const bool returns = waypoint.padre == &track;
    // For an undo no leg is looked for, which rules out a new point below. Otherwise `away`
    // shrinks from the radius to the distance between the waypoint and the line.
    const int leg = returns ? -1 : NearestLeg(track, waypoint.Coord, away, passage);
    // With a leg found, a free point may lie about 100 m along the line from the passage: for a
    // waypoint 30 m off the line the search goes out to hypot(30, 100), some 104 m. For an undo,
    // the number that the waypoint had decides between two passages of one place.
    const int i = NearestPoint(
        track, waypoint.Coord, leg < 0 ? radius : std::hypot(away, kFarAlong),
        [&](int k) { return IsFree(track.puntos[k]); }, returns ? waypoint.Codigo : 0);
    if (i >= 0 || leg < 0) return i;
    // `leg` is the end of the leg, so the new point goes in before it and takes over its index.
    return track.Inserta_Punto(leg, passage, true);
}

// The index of its point, or -1 with the reason.
int AttachWaypoint(TVolGPS& track, const TBaliza& waypoint, DString& message) {
    float radius;
    track.BalizaAsociable(waypoint, radius);
    const int i = PointFor(track, waypoint, radius);
    if (i < 0) {
        message.Dsprintf(PtrIdiomaDef->Menu[705], TruncInt(radius));  // "... no free point within %d m"
        return -1;
    }
    track.puntos[i].Asocia_Baliza(waypoint);
    // What the user brings is more than a note on the point, unless an undo brings back what was one.
    if (waypoint.padre != &track) KeepListing(track.puntos[i], waypoint, kBehindOthers);
    // This means the point's own waypoint, not the one handed in, which the callers delete or take
    // out of their set after success.
    SettleLinks(*track.puntos[i].Baliza(), track);
    const int metres = TruncInt(Distancia(waypoint.Coord, track.puntos[i].Coord));
    AddNote(message = "", DString().Dsprintf(PtrIdiomaDef->Menu[704], metres));  // "... %d m away"
    return i;
}

// From the points that go to others; -1: there is none.
std::vector<std::pair<int, int>> NewPlaces(const TVolGPS& track, const PointFilter& goes, float reach = 0) {
    // Only a plan: the track stays as it is.
    std::vector<std::pair<int, int>> places;
    // Points already promised, so that two waypoints do not end on one. If 3 and 4 go and 5 is
    // nearest to both, 3 gets 5 and 4 has to look farther.
    std::set<int> taken;
    for (int i = 0; (i = FindPoint(track, TrackBox::kWaypoint, i, INT_MAX)) >= 0; i++) {
        const TPuntVol& point = track.puntos[i];
        if (!goes(i) || IsFree(point)) continue;
        float radius;
        track.BalizaAsociable(*point.Baliza(), radius);
        const auto stays = [&](int k) { return !goes(k) && !taken.contains(k) && IsFree(track.puntos[k]); };
        // `reach` can widen the radius but not narrow it.
        const int to = NearestPoint(track, point.Baliza()->Coord, std::max(radius, reach), stays, i);
        places.emplace_back(i, to);
        if (to >= 0) taken.insert(to);
    }
    return places;
}

// On success the waypoint handed in is deleted and `p.copied` shows the one on the track. On
// failure it still belongs to the caller, and the message says why.
bool InsertWaypoint(TVolGPS& track, TBaliza& waypoint, TParamsInsertaHijo& p, DString& message) {
    const int i = AttachWaypoint(track, waypoint, message);
    if (i < 0) return false;
    delete &waypoint;
    track.TeModifique();
    p.copied = track.puntos[i].Baliza();
    return true;
}

// The others stay in the set.
bool InsertWaypoints(TVolGPS& track, TBalizas& set, DString& message) {
    const int count = set.Numero();
    // An attached waypoint leaves the set and the next one moves to its index, so `i` advances
    // just after a failure.
    for (int i = 0; i < set.Numero();)
        if (AttachWaypoint(track, set[i], message) >= 0)
            set.Elimina(i);
        else
            i++;
    if (set.Numero() == count) return false;
    // "The waypoints near the track have been attached to it."
    AddNote(message = "", PtrIdiomaDef->Menu[706]);
    track.TeModifique();
    return true;
}

// With a position, as by an undo, it goes there; else by its time.
bool InsertPoint(TVolGPS& track, TPuntVol& point, TParamsInsertaHijo& p) {
    int i = -1;
    if (p.pos >= 0) {
        TPuntVol* heir = track.PuntoExiste(p.pos) ? &track.puntos[p.pos] : nullptr;
        // The reverse of a removal, where the next point inherits the gap and the section of the
        // one that goes. When the point comes back, the heir is joined to it again and gives up a
        // section of the same colour. This has to precede the insertion, which deletes `point` and
        // after which `heir` may be another point.
        if (heir && !point.Estado.joined && point.Temps <= heir->Temps) heir->Estado.joined = true;
        if (heir && point.DatosTramo() && heir->DatosTramo() &&
            heir->DatosTramo()->Color == point.DatosTramo()->Color)
            heir->SetSectionData(nullptr);
        i = track.Anyade_Punto(point, p.pos);
    } else if (!track.sin_fecha && !track.duracion_nula && point.Temps > 1) {
        // A gap of 0 leaves the joined flags alone. If the track already has this moment at this
        // place, the result is -1 and the caller keeps the point.
        i = track.Anyade_Punto_Temps(point, 0);
    }
    if (i >= 0) p.copied = &track.puntos[i];
    return i >= 0;
}

enum class Joined { ByTimes, ByEnds, Not };

// Those of one outing go by their times. Pieces of old tours may make a new one: where they meet otherwise
// the user is asked. What two devices recorded at one time makes no track, nor does what is in it already.
Joined HowToJoin(const TVolGPS& track, const TVolGPS& other) {
    constexpr double kLongestPause = 43200, kClocksDiffer = 300;  // seconds
    const auto meet = [](const TPuntVol& end, const TPuntVol& start) {
        constexpr double kSamePlace = 150;  // metres
        return Distancia(end.Coord, start.Coord) < kSamePlace;
    };
    const PointBlock &own = track.puntos, &its = other.puntos;
    const double start = its.TimeAt(0), end = its.TimeOf(its.Last()), ownEnd = own.TimeOf(own.Last());
    // The other track is placed by its start: `next` is 0 if it begins before the whole track, and
    // the number of points if it begins after the last.
    const int next = FirstAfter(own, start);
    const bool isLast = next == own.Numero();
    // The pauses on either side of the other track, infinite where there is no own point. A
    // negative `after` means that it runs on beyond the next own point, so the two interleave.
    const double before = next ? start - own.TimeAt(next - 1) : HUGE_VAL,
                 after = isLast ? HUGE_VAL : own.TimeAt(next) - end;
    const double overlap = std::min(ownEnd, end) - std::max<double>(own.TimeAt(0), start);
    // A small overlap passes as clocks that differ. Own 10:00 to 11:00 and other 10:58 to 12:00
    // overlap by 120 s, under the 300, and go by their times; from 10:50 on it is 600 s, and they
    // are refused. Half the duration is the limit for short tracks: 4 minutes recorded wholly
    // within the first overlap by 240 s, more than 120.
    if (after < 0)
        return overlap < std::min(kClocksDiffer, (end - start) / 2) ? Joined::ByTimes : Joined::Not;
    // Inside a gap of the track, a meeting at one side is enough. Before or after the track, a
    // pause under twelve hours is; one of the two pauses is infinite there, so the minimum is the
    // real one.
    if (next && !isLast ? meet(own[next - 1], its[0]) || meet(its.Last(), own[next])
                        : std::min(before, after) < kLongestPause)
        return Joined::ByTimes;
    const bool follows = meet(own.Last(), its[0]), leads = meet(its.Last(), own[0]);
    // The question comes just where the places contradict the times: the other is later, yet ends
    // where this track starts and does not start where it ends, or the mirror case.
    if (isLast ? follows || !leads : leads || !follows) return Joined::ByTimes;
    // "Join the tracks in the order of their times?..."
    const int answer = ElemsIO.MessageBoxIO(PtrIdiomaDef->Vuelos[21907], PtrIdiomaDef->ProgramName(),
                                            MB_YesNo | MB_Question);
    return answer == ANSWER_Yes ? Joined::ByTimes : Joined::ByEnds;
}

bool InsertTrack(TVolGPS& track, TVolGPS& other, DString& message) {
    if (&other == &track) return false;
    track.Recalculate(), other.Recalculate();
    // Unless both are recorded there are no times to go by, so the ends decide and the user is not
    // asked.
    const Joined how = IsRecorded(track) && IsRecorded(other) ? HowToJoin(track, other) : Joined::ByEnds;
    if (how == Joined::ByTimes) return AddRecording(track, other), SettleLinks(track, track), true;
    if (how == Joined::Not) {
        message.Dsprintf(PtrIdiomaDef->Vuelos[234],  // "%s and %s overlap in time..."
                         track.FileOrName().c_str(), other.FileOrName().c_str());
        return false;
    }
    VectorP<TVolGPS> both(2, 2, false);
    both.Anyade(track), both.Anyade(other);
    // The track keeps its name and its state as new or not, whatever Une_Tracks makes of them.
    // They are put back even when it fails.
    const TStringNomFitx name = track.nombre;
    const bool was_new = track.bits.nuevo;
    const bool joined = Une_Tracks(both, message, false, false, true);
    track.nombre = name, track.bits.nuevo = was_new;
    SettleLinks(track, track);
    return joined;
}

// The files of a section have the track as their parent.
TContenedor* SectionFilesWith(const TVolGPS& track, const TElementoGPS& e) {
    for (TTramoTrack& section : *track.tramos)
        if (TContenedor* files = section.GetContenedor(); files && files->Busca_Elemento_GPS(e)) return files;
    return nullptr;
}

}  // namespace

int PointOnLine(TVolGPS& track, double position) {
    // For 2.25 `after` is 3 and `nearer` is 2, and the other candidate is 2 * 3 - 1 - 2 = 3. For
    // 2.75 the order is 3, then 2. An end mark counts as a waypoint here, unlike in IsFree.
    const int after = int(std::ceil(position)), nearer = int(std::lround(position));
    const TPuntoCoord place = PlaceOnLine(track, position);
    for (const int i : {nearer, 2 * after - 1 - nearer})
        if (!track.puntos[i].Baliza() && Distancia(place, track.puntos[i].Coord) < kFarAlong) return i;
    return track.Inserta_Punto(after, place, true);
}

// The inn stands where it stood.
static void MoveWaypoint(TPuntVol& from, TPuntVol& to) {
    // `from` must have a waypoint. Its place and time are saved before the move and put back after
    // it, so that just the point it hangs on changes.
    TBaliza& waypoint = *from.Baliza();
    const TPuntoCoord place = waypoint.Coord;
    const TTemps64_UTC time = waypoint.Temps;
    to.QuitaContenedor();
    TPuntVol::MueveContenedor(from, to);
    waypoint.Coord = place, waypoint.Temps = time;
}

bool MoveWaypointsOff(TVolGPS& track, const PointFilter& goes, float reach) {
    bool any = false;
    // The plan is complete before the first move, so the moves cannot disturb the choice. A
    // waypoint without a new place stays on its point and goes with it.
    for (const auto& [from, to] : NewPlaces(track, goes, reach))
        if (to >= 0) MoveWaypoint(track.puntos[from], track.puntos[to]), any = true;
    return any;
}

void MoveWaypointToNearest(TPuntVol& from, TVolGPS& piece) {
    if (IsFree(from)) return;
    const TPuntoCoord place = from.Baliza()->Coord;
    TPuntVol* nearest = nullptr;
    // No radius limits this search. Of equally near points the first wins; if none is free, the
    // waypoint stays where it is.
    for (TPuntVol& point : piece.puntos)
        if (IsFree(point) && (!nearest || Distancia(place, point.Coord) < Distancia(place, nearest->Coord)))
            nearest = &point;
    if (nearest) MoveWaypoint(from, *nearest);
}

std::pair<int, int> WithNewPlaces(const TVolGPS& track, int first, int end, float reach) {
    std::pair range(first, end);
    // Nothing is moved here. For 10 and 20, which mean points 10 to 19, a waypoint on 19 that
    // would go to 21 widens the range to 10 and 22.
    for (const auto& [from, to] : NewPlaces(
             track, [=](int i) { return i >= first && i < end; }, reach))
        if (to >= 0) range = {std::min(range.first, to), std::max(range.second, to + 1)};
    return range;
}

DString WaypointsThatGo(const TVolGPS& track, const PointFilter& goes) {
    DString names;
    for (const auto& [from, to] : NewPlaces(track, goes)) {
        if (to >= 0) continue;
        const DString name = PointComment(track.puntos[from]);
        names.AddCommaSical(", ");
        names << (name.strlen() ? name.c_str() : PtrIdiomaDef->Balizas[1000]);  // "Waypoint"
    }
    return names;
}

// ---- The list of waypoints

void PlaceEndMarks(TVolGPS& track, int first_changed, int last_changed) {
    const int last = track.NumeroPuntos() - 1;
    // Points outside the range are not looked at: when the track grows at its end, the former last
    // point must be in it, or it keeps its mark.
    for (int i = first_changed; i <= std::min(last, last_changed); i++) {
        TPuntVol& point = track.puntos[i];
        const bool at_end = i == 0 || i == last;
        if (!at_end && !point.Baliza()) continue;
        if (!at_end) {
            // A mark that is no longer at an end goes. A waypoint that still bears the kind of an
            // end, but is no mere mark, stays as a plain one and is shown.
            if (IsEndMark(point))
                point.QuitaContenedor();
            else if (std::exchange(point.Baliza()->InioFin, TRkBaliza::Plain) != TRkBaliza::Plain)
                point.Baliza()->bits.visible = true;  // the user has made it his own
        } else if (point.Baliza() ? IsEndMark(point) : !track.en_vivo) {
            // A user's own waypoint at an end is left alone. While the track is live no new mark
            // is made, but an existing one is kept up. A track of one point gets the start mark.
            TRkBaliza& mark = point.CreateWaypoint();
            if (mark.InioFin != (i == 0 ? TRkBaliza::Start : TRkBaliza::End)) mark.SetInioFin(i == 0);
            MoveWaypointToPoint(point);
        }
    }
}

void ListWaypoints(TVolGPS& track, int first_changed) {
    if (first_changed == 0) track.ClearWaypoints();
    // The list is in the order of the points, so those to be renewed are at its end. With
    // waypoints at 3, 8 and 12 and a change from 8 on, 12 and 8 are dropped, 3 stays, and the loop
    // below enters what it finds from 8 on.
    while (track.Numero() && track[track.Numero() - 1].Codigo >= first_changed)
        track.Elimina(track.Numero() - 1);
    for (int i = first_changed; (i = FindPoint(track, TrackBox::kWaypoint, i, INT_MAX)) >= 0; i++) {
        TBaliza& waypoint = *track.puntos[i].Baliza();
        // The loop above compares this number next time, and PointFor uses it to find the old
        // place again.
        waypoint.Codigo = i;
        waypoint.SetPadre(&track);
        track.Anyade(waypoint, -1, false);
    }
}

TBaliza* TVolGPS::RetoraBalizaPunto(int i) const { return puntos.Existe(i) ? puntos[i].Baliza() : nullptr; }

TBaliza* TVolGPS::Crea_PuntoRoadbook(int i) {
    puntos[i].Asocia_Icono_Descr("1", "");
    TeModifique();
    return RetoraBalizaPunto(i);
}

void TVolGPS::Crea_Pk_Punt(int i, double km) {
    // The distance is kept as text in the comment, such as "PK 12.5", and Calcula_Pk_Punt reads it
    // back from there.
    puntos[i].Asocia_Icono_Descr("internal", "pktrk", DString(kPostPrefix) << km);
    NotifyLater(*this);
}

double TVolGPS::Calcula_Pk_Punt(int i) const {
    // Goes back from `i` to the nearest post. Waypoints with other comments, and posts with a
    // number below -0.5, are passed over.
    for (int post = i; (post = FindPoint(*this, TrackBox::kWaypoint, 0, post, true)) >= 0; post--) {
        const DString comment = PointComment(puntos[post]);
        if (comment.strncmp(kPostPrefix) != 0) continue;
        const double km = Datof(comment.c_str() + std::strlen(kPostPrefix));
        if (km >= -0.5)
            return km + (Distancia_Total_Hasta(i) - Distancia_Total_Hasta(std::max(post - 1, 0))) / 1000;
    }
    // Without a post the count starts at the first point: 3400 m from there give 3.4.
    return (Distancia_Total_Hasta(i) - Distancia_Total_Hasta(0)) / 1000;
}

bool TVolGPS::Asocia_Icono(const TDibIGyMask& icon, long long i, const TPuntoCoord& position) {
    return !EsSoloLectura() && i >= 0 && i < puntos.Numero() &&
           puntos[int(i)].Asocia_Icono(icon, -1, position);
}

// ---- Children

TContenedor* TVolGPS::GetContenedor(int i) {
    // An index that is no point, such as -1, means the track's own files; null if it has none.
    return puntos.Existe(i) ? puntos[i].GetContenedor() : Contenedor.get();
}

bool TVolGPS::TieneHijos() const {
    return tramos->Numero() || Numero() || (Contenedor && Contenedor->fitxers.Numero()) ||
           (tarea && EsModoProto());
}

int TVolGPS::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (p && p->puntos) {
        children.Num_Maximo(children.Numero() + puntos.Numero());
        for (TPuntVol& point : puntos) children.Anyade(point);
        return puntos.Numero();
    }
    CatchUp(*this);
    if (tarea && EsModoProto()) children.Anyade(tarea.get());
    // Where there are sections, they take the place of the plain list of waypoints, and
    // `recursive` puts the children of each right behind it.
    if (!tramos->Numero()) return TBalizasBase::ObtenHijos_Adv(children, p);
    for (TTramoTrack& section : *tramos) {
        children.Anyade(section);
        if (p && p->recursive) section.ObtenHijos_Adv(children, p);
    }
    if (Contenedor)
        for (TFitxCont& file : Contenedor->fitxers) children.Anyade(file);
    return children.Numero();
}

// Only addresses are compared: `e` may be gone.
bool TVolGPS::Busca_Elemento_GPS(const TElementoGPS& e) const {
    // Nothing may be called on `e` in here, not even Tipo().
    if (&e == this) return true;
    TThreadBlockElem block(*this, false, "TVolGPS::Busca_Elemento_GPS");
    if (puntos.Busca_Numero(&e) >= 0 || &e == tarea.get() || TBalizasBase::Busca_Elemento_GPS(e)) return true;
    for (const TTramoTrack& section : *tramos)
        if (&section == &e) return true;
    return SectionFilesWith(*this, e);
}

int TVolGPS::Dragable(int kind, int i) {
    enum { kOnMap = 1, kAsFile = 2 };
    if (kind == kOnMap && puntos.Existe(i)) return puntos[i].Dragable(kOnMap, -1);
    if (!IsFile()) return 1;
    return kind == kAsFile && !bits.save_prohibido ? kAsFile : 0;
}

bool TVolGPS::Aceptas_Drag(TElementoGPS& e, bool drop) {
    if (EsSoloLectura()) return false;
    switch (e.Tipo()) {
        case OBJ_AttachedFile:
            return true;
        case OBJ_Track:
        case OBJ_Waypoint:
        case OBJ_WaypointFile:
        case OBJ_Photo:
        case OBJ_Multiple:
            return drop;
        case OBJ_TrackSection:
            return drop && !Registro.EsVarnoGPS_Ulsen();
        default:
            return false;
    }
}

bool TVolGPS::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& message) {
    // This comes before the test of `copia`, so files can come in as copies, too; the other kinds
    // refuse that.
    if (child.Tipo() == OBJ_AttachedFile) return CreateContenedor(nullptr)->Inserta_Hijo(child, p, message);
    if (p.copia) return false;
    switch (child.Tipo()) {
        case OBJ_Track:
            return InsertTrack(*this, static_cast<TVolGPS&>(child), message);
        case OBJ_Waypoint:
            return InsertWaypoint(*this, static_cast<TBaliza&>(child), p, message);
        case OBJ_WaypointFile:
            return InsertWaypoints(*this, static_cast<TBalizas&>(child), message);
        case OBJ_TrackPoint:
            return InsertPoint(*this, static_cast<TPuntVol&>(child), p);
        case OBJ_Attachments:
            // The position has served to choose the point. It is reset so that the point is not
            // handed an index of the track.
            return puntos.Existe(p.pos) && puntos[std::exchange(p.pos, -1)].Inserta_Hijo(child, p, message);
        default:
            return false;
    }
}

bool TVolGPS::Saca_Hijo(TElementoGPS& child) {
    if (child.Tipo() == OBJ_AttachedFile) {
        TContenedor* files = SectionFilesWith(*this, child);
        return files ? files->Saca_Hijo(child) : TBalizasBase::Saca_Hijo(child);
    }
    for (TPuntVol& point : puntos)
        if (point.Baliza() == &child) {
            // Done while the waypoint still hangs on its point, through which it is reached here.
            TakeNamespaces(*point.Baliza(), *this);
            FreeLinks(child, *this);
            return point.Saca_Hijo(child), TeModifique(), true;
        }
    return false;
}

void TVolGPS::Saca_Hijo_Destr(TElementoGPS& child) {
    // Takes the waypoint out of the list and leaves the points as they are. The type is tested
    // first because the cast relies on it.
    const int i = child.Tipo() == OBJ_Waypoint ? Busca(static_cast<TBaliza*>(&child)) : -1;
    if (i >= 0) Elimina(i);
}
