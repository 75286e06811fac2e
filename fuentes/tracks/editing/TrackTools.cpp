/*
 * Joins several tracks into one, adds recordings to a track, matches the clock of one track to
 * another's and turns a track into a route. Joining checks all tracks first, then goes one of two
 * ways: by time, if the caller wants it, all are dated and at least one was recorded, else by
 * linking the nearest ends. Either way the points, notes and files gather in tracks[0], while the
 * others stay in the list and can still be saved. Whether a track counts as recorded or drawn
 * decides whose times and direction are kept.
 */
#include "tracks/editing/TrackTools.h"

#include <span>

#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Tracks = VectorP<TVolGPS>;

// When it was drawn says nothing beside the times of another one.
void ForgetDrawingTime(const TVolGPS& drawn, std::span<TPuntVol> its_points) {
    // Only a track with a date but no duration gets past this: one without a date or with a real
    // recording keeps its times.
    if (drawn.sin_fecha || IsRecorded(drawn)) return;
    for (TPuntVol& point : its_points) point.Temps = {};
}

// `at`: before that point; -1: behind all.
void Insert(TVolGPS& base, const TVolGPS& other, int at, bool reversed, bool keep_sections) {
    // Taken before the import, which makes the track longer: 30 points put behind 100 are then
    // found at 100 to 129.
    const int start = at < 0 ? base.NumeroPuntos() : at;
    AddNotesAndFiles(base, other, at != 0);
    ImportPoints(base, other, 0, INT_MAX, at, reversed, keep_sections);
    ForgetDrawingTime(other, base.puntos.Block().subspan(size_t(start), size_t(other.NumeroPuntos())));
}

// Before others are added to it.
void SettleTimeOfFirst(Tracks& tracks) {
    // Among drawn tracks alone, the first one keeps its time; a single recorded one is enough to
    // clear it.
    for (const TVolGPS& track : tracks)
        if (IsRecorded(track)) return ForgetDrawingTime(tracks[0], tracks[0].puntos.Block());
}

bool IsDated(const TPuntVol& point) { return point.Temps >= kYear1990; }

// How far the time jumps back between two pieces; not above 0.
double JumpBack(std::span<const TPuntVol> before, std::span<const TPuntVol> after) {
    // Points without a date are skipped on both sides. If one piece ends at 5000 s and the next
    // begins at 4000 s, the answer is -1000; a step forward, or a side without dates, gives 0.
    const auto first = std::ranges::find_if(after, IsDated);
    if (first == after.end()) return 0;
    const auto last = std::ranges::find_if(before.rbegin(), before.rend(), IsDated);
    return last == before.rend() ? 0.0 : std::min<double>(first->Temps - last->Temps, 0);
}

void ShiftDated(std::span<TPuntVol> piece, double seconds) {
    for (TPuntVol& point : piece) {
        if (IsDated(point)) point.Temps += seconds;
        // A waypoint holds a time of its own, which has to follow that of its point.
        if (point.Baliza()) point.Baliza()->Temps = point.Temps;
    }
}

// The first track keeps its direction. It also begins the whole where the ends meet, as in a round tour.
void JoinNearestEnds(Tracks& tracks, bool keep_sections) {
    struct Link {
        // Which end of the chain is met, and which end of the track that joins it.
        bool at_end, its_end;
    };
    struct Piece {
        const TVolGPS* track;
        bool reversed;
        // In a reversed piece the last point is the start, so callers can think in the direction
        // of the chain.
        TPuntoCoord Place(bool end) const {
            return (end != reversed ? track->puntos.Last() : track->puntos[0]).Coord;
        }
    };
    // Of ends that are as near, as those of a round tour, the first counts.
    constexpr Link kLinks[] = {{true, false}, {false, true}, {true, true}, {false, false}};
    constexpr double kSamePlace = 150;  // metres

    // Of thousands of ends, the nearest ones are found by the chords between them.
    const auto on_sphere = [](const TPuntoCoord& place) {
        // Without a position the gap becomes NaN, which is never less than another, so such an end
        // can't win. If none wins, the first track that waits goes to the end of the chain.
        vector3D v{NAN, NAN, NAN};
        if (place.Rellenado()) v.Set_Polar(1, place.Lon() * M_PI / 180, place.Lat() * M_PI / 180);
        return v;
    };
    struct Waiting {
        const TVolGPS* track;
        vector3D start, end;
    };
    std::vector<Piece> chain{{&tracks[0], false}};
    std::vector<Waiting> waiting;
    for (int i = 1; i < tracks.Numero(); i++) {
        const Piece piece{&tracks[i], false};
        waiting.push_back({piece.track, on_sphere(piece.Place(false)), on_sphere(piece.Place(true))});
    }
    while (!waiting.empty()) {
        size_t winner = 0;
        Link best = kLinks[0];
        double least = INFINITY;
        const vector3D start = on_sphere(chain.front().Place(false)),
                       end = on_sphere(chain.back().Place(true));
        for (size_t k = 0; k < waiting.size(); k++) {
            for (const Link& link : kLinks) {
                const vector3D& its = link.its_end ? waiting[k].end : waiting[k].start;
                // On the unit sphere a longer chord means a longer way, so the squares are enough
                // to compare and no distance on the ground is needed.
                const double gap = ((link.at_end ? end : start) - its).norma2();
                if (gap < least) least = gap, winner = k, best = link;
            }
        }
        // Equal ends meet only if the track is turned: when its end is nearest to the chain's end,
        // it must run backwards to go on from there. Its start at the chain's end needs no turn.
        const Piece next{waiting[winner].track, best.at_end == best.its_end};
        chain.insert(best.at_end ? chain.end() : chain.begin(), next);
        waiting.erase(waiting.begin() + ptrdiff_t(winner));
    }

    SettleTimeOfFirst(tracks);
    auto first = std::ranges::find(chain, &tracks[0], &Piece::track);
    const double opening = Distancia(chain.back().Place(true), chain.front().Place(false));
    double longest = 0;  // a short way that leads on has its ends near each other, too
    for (const Piece& piece : chain)
        longest = std::max(longest, Distancia(piece.Place(false), piece.Place(true)));
    // With 100 m between the ends and pieces that span 80 m and 60 m, the limit is min(150, 80) =
    // 80, so this isn't a round tour. A negative distance doesn't count as a meeting.
    const bool is_round = opening >= 0 && opening <= std::min(kSamePlace, longest);
    // A ring can be opened anywhere; turned like this, no piece is left ahead of the first track.
    if (is_round) std::rotate(chain.begin(), first, chain.end()), first = chain.begin();
    // They may be of any time, as plans are: each goes on where the one before it ends.
    const auto append = [=](TVolGPS& base, const Piece& piece) {
        // The old length marks where the new piece begins. The block is asked for again after the
        // insertion, as growing may move the points.
        const size_t count = base.puntos.Block().size();
        Insert(base, *piece.track, -1, piece.reversed, keep_sections);
        const std::span<TPuntVol> all = base.puntos.Block();
        // A piece that would begin 1000 s before the end of what is there moves 1000 s later; one
        // that begins after it keeps its times.
        ShiftDated(all.subspan(count), -JumpBack(all.first(count), all.subspan(count)));
    };
    for (auto piece = first + 1; piece != chain.end(); piece++) append(tracks[0], *piece);
    TVolGPS ahead;  // in one go: each by itself would move all that are there already
    for (auto piece = chain.begin(); piece != first; piece++) append(ahead, *piece);
    // Here the sign is the other way: what lies ahead moves back, so the times of the first track
    // stay as they are. If it ended at 5000 s and that track begins at 3000 s, it moves by -2000
    // s.
    ShiftDated(ahead.puntos.Block(), JumpBack(ahead.puntos.Block(), tracks[0].puntos.Block()));
    if (keep_sections) tracks[0].SetHdrTramo0();
    AddNotesAndFiles(tracks[0], ahead, false);
    TakePoints(tracks[0], ahead, 0);
}

// Of a track with times: points without one take that of the point before them, those at the start the first.
void FillTimes(TVolGPS& track) {
    int first = 0;
    while (first < track.NumeroPuntos() && !IsDated(track.puntos[first])) first++;
    // Without a single date there is nothing to fill in from, and the points stay as they are.
    if (first == track.NumeroPuntos()) return;
    auto time = track.puntos[first].Temps;
    for (TPuntVol& point : track.puntos) {
        if (IsDated(point)) time = point.Temps;
        point.Temps = time;
    }
}

// Must be asked before the tracks are joined, while each still has its own signature and ends.
bool IsOneSignedRecording(const Tracks& in_order) {
    constexpr double kLongestPause = 600;  // seconds
    for (int i = 0; i < in_order.Numero(); i++) {
        if (in_order[i].Tipo_Firma() != TVolGPS::kOwnSignature) return false;
        if (i > 0 && in_order[i].puntos[0].Temps - in_order[i - 1].puntos.Last().Temps > kLongestPause)
            return false;
    }
    return true;
}

// Beside the track whose end is nearest to one of its own. `starts`: the first point of each.
void InsertDrawn(TVolGPS& base, const TVolGPS& drawn, std::vector<int>& starts, bool keep_sections) {
    constexpr double kWorthTurning = 150;  // metres nearer
    const PointBlock &all = base.puntos, &its = drawn.puntos;
    const auto gap = [](const TPuntVol& a, const TPuntVol& b) {
        const double metres = Distancia(a.Coord, b.Coord);
        return metres >= 0 ? metres : INFINITY;
    };
    const int count = all.Numero();
    int at = count;
    bool turned = false;
    double least = INFINITY;
    // Weighs one place, in both directions, by the nearer of the points before and behind it.
    // Turning costs 150 m: 200 m as drawn wins against 60 m reversed, which counts as 210.
    const auto compare = [&](int place) {
        for (const bool reversed : {false, true}) {
            double metres = INFINITY;
            if (place > 0) metres = gap(all[place - 1], reversed ? its.Last() : its[0]);
            if (place < count) metres = std::min(metres, gap(reversed ? its[0] : its.Last(), all[place]));
            metres += reversed ? kWorthTurning : 0;
            if (metres < least) least = metres, at = place, turned = reversed;
        }
    };
    // The place behind all comes first and only a smaller gap replaces it, so it also serves for a
    // track without positions.
    compare(count);
    for (const int start : starts) compare(start);

    Insert(base, drawn, at, turned, keep_sections);
    // Starts at or behind the new piece move by its length: with 30 points put in at 100, {0, 100,
    // 250} becomes {0, 130, 280}. Its own start is added, so the next drawn track can go beside
    // it.
    for (int& start : starts) start += start >= at ? its.Numero() : 0;
    starts.push_back(at);
}

// What was recorded keeps its times and direction, and the first of it holds the result.
bool JoinInTime(Tracks& tracks, bool keep_sections, DString& error) {
    // Until they are put back below, only these plain pointers hold the tracks, so there must be
    // no return in between. The caller's list stays in the new order even when the joining fails.
    std::vector<TVolGPS*> order;
    while (tracks.Numero()) order.push_back(tracks.Eliminado_Objeto(0));
    // False sorts before true, so the recorded tracks come first, by their start, and the drawn
    // ones follow.
    std::ranges::stable_sort(order, {}, [](const TVolGPS* track) {
        return std::pair(!IsRecorded(*track), track->puntos.TimeAt(0));
    });
    for (TVolGPS* track : order) tracks.Anyade(track);

    const int recorded = int(std::ranges::count_if(order, [](TVolGPS* track) { return IsRecorded(*track); }));
    for (int i = 1; i < recorded; i++) {
        const PointBlock &before = tracks[i - 1].puntos, &next = tracks[i].puntos;
        // Comparing neighbours is enough, as they are sorted by start. One may begin in the very
        // second in which the other ends.
        if (before.TimeOf(before.Last()) <= next.TimeAt(0)) continue;
        error.Dsprintf(PtrIdiomaDef->Vuelos[234],  // "%s and %s overlap in time"
                       tracks[i - 1].FileOrName().c_str(), tracks[i].FileOrName().c_str());
        return false;
    }
    // Found out now, because the insertions change tracks[0]; the signing itself waits until the
    // last change to the points is done.
    const bool sign = recorded == tracks.Numero() && IsOneSignedRecording(tracks);
    std::vector<int> starts{0};
    for (int i = 1; i < recorded; i++) {
        starts.push_back(tracks[0].NumeroPuntos());
        Insert(tracks[0], tracks[i], -1, false, keep_sections);
    }
    // Drawn tracks come last, since their place depends on the recorded ones that are already
    // there.
    for (int i = recorded; i < tracks.Numero(); i++) InsertDrawn(tracks[0], tracks[i], starts, keep_sections);
    FillTimes(tracks[0]);
    if (sign) tracks[0].Firma_Vuelo_VarnoGPS();
    return true;
}

void CopyFilesAndSymbol(const TPuntVol& point, TBaliza& waypoint) {
    if (!point.Baliza() || IsEndMark(point)) return;
    const TRkBaliza& own = *point.Baliza();
    if (*own.GetSubString(TBaliza::Symbol))
        waypoint.SetSubString(TBaliza::Symbol, own.GetSubString(TBaliza::Symbol));
    if (!own.Contenedor || !own.Contenedor->fitxers.Numero()) return;
    TContenedor& files = *waypoint.CreateContenedor(nullptr);
    files = *own.Contenedor;
    // A logo among the files replaces the symbol copied above.
    if (const TFitxCont* logo = files.F_Busca_Tipo(TipoCont_Logo, false))
        waypoint.SetSubString(TBaliza::Symbol, logo->nombre);
}

}  // namespace

bool Une_Tracks(VectorP<TVolGPS>& tracks, DString& error, bool save_others, bool by_time,
                bool keep_sections) {
    if (tracks.Numero() < 2) {
        error = PtrIdiomaDef->Vuelos[243];  // "Choose at least two tracks."
        return false;
    }
    bool recorded = false;
    for (TVolGPS& track : tracks) {
        if (!track.NumeroPuntos()) {
            // "%s has no points"
            error.Dsprintf(PtrIdiomaDef->Vuelos[20401], track.FileOrName().c_str());
            return false;
        }
        track.Recalculate();
        by_time &= !track.sin_fecha;
        recorded |= IsRecorded(track);
    }
    // Dates alone aren't enough: without a recording there is no course of time to sort the others
    // into.
    by_time &= recorded;
    if (!by_time)
        JoinNearestEnds(tracks, keep_sections);
    else if (!JoinInTime(tracks, keep_sections, error))
        return false;

    TVolGPS& result = tracks[0];
    // JoinInTime has done this already, before it signed; doing it again would touch signed
    // points.
    if (!by_time) FillTimes(result);
    result.TeModifique();
    result.nombre.StrcatNom(DString(" ") << PtrIdiomaDef->Vuelos[20214]);  // "joined"
    result.bits.nuevo = true;
    // Index 0 is the result and is left out.
    for (int i = tracks.Numero() - 1; save_others && i > 0; i--)
        ElemsIO.Guarda_Elemento_Preguntando(tracks[i], true);
    return true;
}

void AddNotes(DString& own, const DString& its, bool at_end) {
    if (!own.strlen()) own = its;
    // Notes that are already contained, or empty ones, add nothing, so joining copies of a track
    // doesn't repeat its text.
    if (own.View().find(its.View()) == std::string_view::npos)
        own = at_end ? DString(own) << "\n" << its : DString(its) << "\n" << own;
}

void AddFiles(TContenedor& files, const TContenedor& other) {
    // Files are told apart by name: of two with the same one, the track's own stays.
    for (const TFitxCont& file : other.fitxers)
        if (!files.F_Busca_Fichero(file.nombre)) *files.Anyade_Archivo({}, nullptr, TipoCont_Default) = file;
}

void AddNotesAndFiles(TVolGPS& track, const TVolGPS& other, bool at_end) {
    AddNotes(track.comentarios, other.comentarios, at_end);
    if (other.Contenedor && other.Contenedor->fitxers.Numero())
        AddFiles(*track.CreateContenedor(nullptr), *other.Contenedor);
}

bool IsRecorded(const TVolGPS& track) { return !track.sin_fecha && track.Duracion() != 0; }

// Passes points at exactly that time, and answers the number of points when none is later.
int FirstAfter(const PointBlock& points, double time) {
    int next = 0;
    while (next < points.Numero() && points.TimeAt(next) <= time) next++;
    return next;
}

// Before that point; -1: behind all, also when their times overlap.
static int PlaceInTime(const PointBlock& points, const PointBlock& other) {
    const int next = FirstAfter(points, other.TimeAt(0));
    // Between points at 20 s and 30 s, a recording from 22 s to 28 s fits; one from 22 s to 35 s
    // doesn't and goes behind all. One that starts before the first point goes in front.
    const bool fits = next < points.Numero() && other.TimeOf(other.Last()) <= points.TimeAt(next);
    return next == 0 || fits ? next : -1;
}

// What lies behind a piece that is put between goes on as it was.
static void SplitSection(TVolGPS& track, int at) {
    track.SetHdrTramo0();
    TPuntVol& start = track.puntos[at];
    start.Estado.joined = false;
    // It begins a section already and keeps its own data; otherwise it gets a copy, so that later
    // changes to one section don't reach the other.
    if (start.DatosTramo()) return;
    const TDatosTramoTrack& section = *track.puntos[track.Punto_Inicio_Tramo(at)].DatosTramo();
    start.SetSectionData(std::make_unique<TDatosTramoTrack>(section));
}

void AddRecording(TVolGPS& track, const TVolGPS& other) {
    const int at = PlaceInTime(track.puntos, other.puntos);
    // Has to come before the import, after which this index belongs to the new points. In front of
    // or behind all, no section is cut.
    if (at > 0) SplitSection(track, at);
    AddNotesAndFiles(track, other, at != 0);
    ImportPoints(track, other, 0, INT_MAX, at, false, true);
    track.TeModifique();
}

TStringNomFitx NameOfPart(const TVolGPS& track) {
    TStringNomFitx name = track.nombre;
    name.StrcatNom(DString(" ") << PtrIdiomaDef->Vuelos[20215]);  // "part"
    name.Cambia_Ext("trk");
    return name;
}

bool Autoajusta_Temps_Tracks(const TVolGPS& reference, TVolGPS& track, bool apply) {
    constexpr double kShortestFlight = 300, kTolerance = 60;  // seconds
    TVolGPS first, second;
    // The stops are cut from copies, so both tracks keep all their points.
    first.Asigna_Vuelo(reference), second.Asigna_Vuelo(track);
    first.Elimina_Parado_Despegue_Aterrizaje(false), second.Elimina_Parado_Despegue_Aterrizaje(false);
    const double a = first.Duracion(), b = second.Duracion();
    // Trimmed flights of 3600 s and 3640 s count as the same one, 3600 s and 3700 s don't. The
    // least duration also makes sure that both have a first point below.
    if (std::min(a, b) < kShortestFlight || std::abs(a - b) > kTolerance) return false;
    const double shift = first.puntos[0].Temps - second.puntos[0].Temps;
    // Both clocks are right: who carries two devices doesn't start them in the same second.
    if (!apply || std::abs(shift) <= kTolerance) return true;
    // The whole track moves, with the stops that were cut only from the copy.
    for (TPuntVol& point : track.puntos) point.Temps += shift;
    track.recalcular = true;
    return true;
}

void Convierte_Track_a_Ruta(const TVolGPS& track, TRuta& route, EAlgoritmoTrackRuta algorithm, double count,
                            TMonitorProc&) {
    std::vector<bool> kept(track.NumeroPuntos());
    TVolPolilinea line(const_cast<TVolGPS&>(track));  // only read
    // With a count below 3 no point is marked, and the route has only the start, the end and the
    // points that have a comment.
    if (count >= 3) TReductorPuntosTrack(line).Choose(TruncInt(count), kept);

    // The end is the last point with a position. If there is none, this becomes -1 and the route
    // is left empty.
    int last = track.NumeroPuntos() - 1, number = 0;
    while (last >= 0 && !track.puntos[last].Coord.Rellenado()) last--;
    route.ClearWaypoints();
    std::unique_ptr<TPolilineaCoords> path;
    for (int i = 0; i <= last; i++) {
        const TPuntVol& point = track.puntos[i];
        if (!point.Coord.Rellenado()) continue;
        TPuntoCoord place = point.Coord;
        place.alt = point.Altura();
        // Added before it is known whether a waypoint follows here, so that each leg also includes
        // the point where it ends.
        if (path) path->puntos.Anyade() = place;

        const bool is_start = !route.Numero();
        DString name = PointComment(point);
        // Kept points with a name of their own are counted too, so the numbers may skip: 1, a
        // named one, 3.
        number += kept[i] && !is_start;
        if (kept[i] && !name.strlen()) name << number;
        if (i == last) name = PtrIdiomaDef->Vuelos[13];  // "End"
        // Comes after the end, so a track with a single position gets a start.
        if (is_start) name = PtrIdiomaDef->Vuelos[12];   // "Start"
        if (!name.strlen()) continue;

        route.Anyade_coord(place, name);
        CopyFilesAndSymbol(point, route[route.Numero() - 1]);
        // The route takes over the leg, which begins at the waypoint before the new one: with two
        // waypoints, at index 0.
        if (path) route.Inserta_Polilinea(path.release(), route.Numero() - 2, false);
        if (algorithm == TRACKRUTA_WaypointsOnly) continue;
        path = std::make_unique<TPolilineaCoords>(&route);
        path->puntos.Anyade() = place;
    }
    route.TeModifique();
}
