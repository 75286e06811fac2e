// Copying, splitting, joining, reversing and retiming tracks.
#include "base/MessageBoxCodes.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/igc/IgcSignature.h"
#include "geo/positions/Distances.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/flight/WindPass.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Ten minutes. The comparison is strict, so a gap of exactly 600 s is no pause.
constexpr double kLongPause = 600;  // seconds
// Speeds below this are refused before anything is divided by them, and SteadySpeed never takes a
// lower bound beneath it.
constexpr double kLeastSpeed = 0.0001;
constexpr int kLeastPiece = 250;  // points

// All but its links and blocks.
void CopyFlags(TElementoGPS::TBits& to, const TElementoGPS::TBits& from) {
    to.nuevo = from.nuevo, to.autoguardar = from.autoguardar, to.visible = from.visible;
    to.expandido = from.expandido, to.solo_lectura = from.solo_lectura, to.modificado = from.modificado;
    to.protegido = from.protegido, to.save_prohibido = from.save_prohibido;
}

// Replaces the content of `track` by the points `first` to `last`, both included, without
// recalculating. A `last` that doesn't exist, such as -1, means up to the end, and `first` is
// brought into range: of 10 points, 12 to -1 gives point 9 alone. An empty source gives an empty
// track.
void CopyTrack(TVolGPS& track, const TVolGPS& other, int first, int last) {
    TThreadBlockElem block(track, true, "TVolGPS::Asigna_Vuelo");
    track.ClearWaypoints();
    track.puntos.Vacia();
    if (!other.PuntoExiste(last)) last = other.NumeroPuntos() - 1;
    first = std::max(std::min(first, last), 0);
    track.puntos.Insert(0, other.puntos.Block().subspan(first, last + 1 - first));
    if (first > 0)  // a sensor row there stands for its fix
        track.puntos[0].Temps = other.puntos[other.puntos.RowBeside(first + 1, -1)].Temps;

    CopyFlags(track.bits, other.bits);
    track.nombre = other.nombre;
    // Only these two base parts are assigned, as a plain assignment of the whole would also touch
    // the points and links handled one by one here.
    static_cast<TrackHeader&>(track) = other;
    static_cast<TrackTotals&>(track) = other;
    track.extremos = other.extremos;
    if (other.Contenedor)
        *track.CreateContenedor(nullptr) = *other.Contenedor;
    else
        track.Contenedor.reset();
    // The totals just copied are those of the whole source, so they don't fit a part until it has
    // been recalculated.
    track.recalcular = true;
    track.Cache().Changed(false);
}

// Needs `i` >= 1. The absolute value makes a jump back in time count as well.
bool IsLongPause(const PointBlock& points, int i) {
    return std::abs(points.TimeAt(i) - points.TimeAt(i - 1)) > kLongPause;
}

bool IsInterruption(const PointBlock& points, int i) {
    return !points[i].Estado.joined && IsLongPause(points, i);
}

// Each break stays between its two stretches, each section's data with its points.
void ReverseMarks(TVolGPS& track) {
    // `joined` tells whether a point is connected with the one before it. On the way back that
    // link belongs to the other of the two points, so the flags move down by one. With A B | C D
    // they are 0 1 0 1, become 1 0 1 0, and read 0 1 0 1 again for D C | B A.
    PointBlock& points = track.puntos;
    const bool first_joined = points[0].Estado.joined;
    for (int i = 1; i < points.Numero(); i++) points[i - 1].Estado.joined = points[i].Estado.joined;
    points.Last().Estado.joined = first_joined;

    if (FindPoint(track, TrackBox::kSectionStart, 1, INT_MAX) >= 0) track.SetHdrTramo0();
    // Section data sits at a section's first point and has to go to its last, which comes first
    // after the reversal. With sections from 0 and 4 in 10 points, the data of 4 goes to 9 and
    // that of 0 to 3. Going downwards, the loop never meets data that it has already moved.
    for (int i = points.Numero() - 1, end = i; i >= 0; i--) {
        if (!points[i].DatosTramo()) continue;
        points[end].SetSectionData(points[i].TakeSectionData());
        end = i - 1;
    }
}

// So that once all is reversed, each of them stands behind its fix again, and is as much earlier.
void TurnSensorRows(PointBlock& points) {
    const std::vector<bool> rows = FindSensorRows(points);
    // Each round handles one fix with the sensor rows behind it. Their times are mirrored at the
    // fix: with a fix at 100, rows at 101 and 102 get 99 and 98. When Reverse mirrors all times,
    // they are 1 and 2 s later than the fix again.
    for (int fix = 0, end = 0; fix < std::ssize(rows); fix = end) {
        const double time = points[fix].Temps;
        for (end = fix + 1; end < std::ssize(rows) && rows[end]; end++)
            points[end].Temps = time + (time - points[end].Temps);
        if (end == fix + 1) continue;
        // The group is turned here and once more with the whole track, so its inner order
        // survives.
        std::reverse(points.begin() + fix, points.begin() + end);
        TPuntVol &start = points[fix], &turned = points[end - 1];
        // The fix is now last in its group. What ties the group to the point before it, and any
        // section data, must move to the row now in front, where ReverseMarks expects them.
        start.Estado.joined = turned.Estado.joined, turned.Estado.joined = true;
        if (turned.DatosTramo()) start.SetSectionData(turned.TakeSectionData());
    }
}

// Goes through a mark, since replacing directly would turn the first word's replacements back
// again: "left, right" becomes "\1, right", then "\1, left", then "right, left".
void SwapWords(DString& text, const char* a, const char* b) {
    constexpr const char* kMark = "\1";
    text.Sustituye(a, kMark, true), text.Sustituye(b, a, true), text.Sustituye(kMark, b);
}

// A turn to the left is one to the right on the way back. Courses number their pictures, and say it in words,
// too; the turns of road routes have the names of streets.
void TurnCue(TPuntVol& point) {
    static const int kLeft = GarminIcons.Busca_GarminCourseTCX_ID("Left"),
                     kRight = GarminIcons.Busca_GarminCourseTCX_ID("Right");
    TBaliza* const cue = point.Baliza();
    if (!cue) return;
    const std::string picture = cue->GetSubString(TBaliza::Symbol);
    // Without a folder the search gives npos, and adding 1 wraps round to 0: the whole text is
    // then the file name.
    const size_t start = picture.find_last_of("/\\") + 1;
    const auto isOfRoute = [&](std::string_view side) {
        return picture.compare(start, side.size(), side) == 0;
    };
    int type = 0;
    DString name;
    if (point.Hay_Icono_Course_Garmin(type, name) && (type == kLeft || type == kRight)) {
        // Read before the new icon is set and written after it, so that the swapped text is what
        // remains in the end.
        DString notes = cue->GetSubString(TBaliza::Description);
        for (DString* text : {&name, &notes})
            SwapWords(*text, "left", "right"), SwapWords(*text, "Left", "Right");
        point.Asocia_Icono_Descr("garmin_edge.zip", DString() << (type == kLeft ? kRight : kLeft), name);
        cue->SetSubString(TBaliza::Description, notes);
    } else if (const bool isLeft = isOfRoute("left"); isLeft || isOfRoute("right")) {
        // Only the word at the start of the file name is exchanged: "left_2.png" would become
        // "right_2.png", in the same folder.
        const std::string side = isLeft ? "left" : "right", other = isLeft ? "right" : "left";
        cue->SetSubString(TBaliza::Symbol, std::string(picture).replace(start, side.size(), other).c_str());
        cue->Verifica_Carga_DIB();
    }
}

// Turns the points and all that depends on direction, but leaves recalculating, signature and
// notification to the caller. Fewer than two points stay as they are.
void Reverse(TVolGPS& track) {
    constexpr int kHalfTurn = 90;  // in the steps of a heading
    if (track.NumeroPuntos() < 2) return;
    TThreadBlockElem block(track, true, "TVolGPS::Invertir");
    track.recalcular = true;
    track.distancias_leidas = false;
    // Times and length must be read before anything moves, as every point is mirrored against them
    // below.
    const double start = track.puntos.TimeAt(0), end = track.puntos.TimeOf(track.puntos.Last());
    const double length = track.puntos.Last().DistAcum;
    ForgetUnknownAltitudes(track.puntos);
    // The order matters: the sensor rows first bring flags and section data to the front of each
    // group, then ReverseMarks moves these, and only then are the points themselves turned.
    TurnSensorRows(track.puntos);
    ReverseMarks(track);
    track.puntos.Invierte();
    for (TPuntVol& point : track.puntos) {
        // The track keeps its start and end: from 100 to 400 s, a point at 150 gets 350. In a
        // dated track, points with a time before 1990 have no usable date and keep it.
        if (track.sin_fecha || point.Temps >= kYear1990) point.Temps = start + (end - point.Temps);
        point.DistAcum = length - point.DistAcum;
        if (point.Baliza()) point.Baliza()->Temps = point.Temps;
        TurnCue(point);
        // A climb becomes a sink of the same size; values of -100 and below are left alone.
        if (point.Vario > -100) point.Vario = -point.Vario;
        uint8_t& heading = point.Estado.heading;
        // Headings count in steps of 2 degrees, 180 to the circle. So 135 (270 degrees) becomes
        // 225 % 180 = 45 (90 degrees).
        if (heading != TFlagsPunt::kNoHeading) heading = uint8_t((heading + kHalfTurn) % (2 * kHalfTurn));
    }
}

// Without places the points themselves know how far it is.
double MetresTo(const TPuntVol& point, const TPuntVol& before) {
    const bool placed = before.Coord.Rellenado() || point.Coord.Rellenado();
    // Never negative, so that times calculated from it can't run backwards.
    return std::max(placed ? Distancia(before.Coord, point.Coord) : point.DistAcum - before.DistAcum, 0.0);
}

}  // namespace

// ---- Steady speed

double SteadySpeed(const TVolGPS& track) {
    constexpr double kRounding = 1, kShare = 0.001;  // seconds, and of the time so far: files round places
    const double duration = track.Duracion();
    if (track.sin_fecha || duration <= 0) return 0;
    // Each point narrows the range of speeds that could explain all times so far; once it is empty
    // there is no steady speed. 100 m after 10 s, with 1.01 s of slack, allow 9.08 to 11.12 m/s.
    // 200 m after 40 s then allow at most 5.13, so the result is 0.
    double metres = 0, least = kLeastSpeed, most = INFINITY;
    for (int i = 1; i < track.NumeroPuntos(); i++) {
        metres += MetresTo(track.puntos[i], track.puntos[i - 1]);
        const double seconds = track.puntos[i].Temps - track.puntos[0].Temps;
        const double slack = kRounding + kShare * seconds;
        least = std::max(least, metres / (seconds + slack));
        // Within the slack the time might as well be zero, which sets no upper limit and would
        // give a useless divisor.
        if (seconds > slack) most = std::min(most, metres / (seconds - slack));
        if (!(least <= most)) return 0;
    }
    return metres / duration;
}

// Needs existing points and a speed above zero. The time of `first` stays and the others follow
// from it, each from the one before.
void Retime(TVolGPS& track, int first, int last, double speed) {
    // Kept because the loop overwrites it. If the stretch ended at 300 s and now ends at 250, all
    // points behind it move by -50.
    const double former_end = track.puntos[last].Temps;
    double time = track.puntos[first].Temps;
    for (int i = first + 1; i <= last; i++) {
        time += MetresTo(track.puntos[i], track.puntos[i - 1]) / speed;
        track.puntos[i].Temps = time;
        track.puntos[i].VelSuelo = 0;  // the recorded one would hide the new
    }
    ShiftTimes(track, last + 1, time - former_end);
}

void ShiftTimes(TVolGPS& track, int first, double seconds) {
    // `first` may be the number of points: then nothing is shifted, but the steps below still run.
    // Retime relies on this.
    for (TPuntVol& point : track.puntos.Block().subspan(first)) point.Temps += seconds;
    // Runs over all points and not just the shifted ones, since Retime has also changed times
    // before `first`.
    for (TPuntVol& point : track.puntos)
        if (point.Baliza()) point.Baliza()->Temps = point.Temps;
    track.TeModifique();
}

// ---- Copies

bool TVolGPS::Clonate(TParamsClonate& p) const {
    constexpr int kCheapToRecalculate = 100000;  // points; a larger copy waits until it is asked
    if (p.tipo != OBJ_Track) return false;
    TVolGPS& copy = *static_cast<TVolGPS*>(p.destino);
    if (&copy == this) return true;
    // Points that the destination recorded after the last one of this copy. CopyTrack empties the
    // destination, so they are set aside first and put back behind the restored points.
    PointBlock since(nullptr);
    if (was_live && p.all && puntos.Numero())  // an undo, which the recording needn't pay for
        since.Insert(
            0, copy.puntos.Block().subspan(size_t(FirstAfter(copy.puntos, puntos.TimeOf(puntos.Last())))));
    CopyTrack(copy, *this, 0, -1);
    copy.puntos.Splice(copy.puntos.Numero(), since);
    // Remembers whether the source was recording. If this copy is later cloned back, that decides
    // whether newer points are kept.
    copy.was_live = en_vivo;
    copy.color = color;
    copy.tarea = tarea ? std::make_unique<TRuta>(&copy) : nullptr;
    if (tarea) {
        copy.tarea->padre = nullptr;
        *copy.tarea = *tarea;
        // Set after the assignment, so that the route belongs to the copy whatever the assignment
        // brings along.
        copy.tarea->padre = &copy;
    }
    // With `all` the copy is always recalculated, otherwise only below 100000 points; the flag set
    // by CopyTrack keeps the rest pending.
    if (puntos.Numero() && (p.all || puntos.Numero() < kCheapToRecalculate)) copy.Recalculate();
    return true;
}

// Given the track itself, it only removes the points outside the range, with a negative `last`
// meaning up to the end. From another track it takes the points and most of the header, but keeps
// its own short name and numbers.
void TVolGPS::Asigna_Vuelo(const TVolGPS& other, int first, int last, bool recalculate) {
    if (&other == this) {
        RemovePoints([=](int i) { return i < first || (last >= 0 && i > last); });
    } else {
        // A copy, because CopyTrack overwrites the whole header.
        const TrackHeader own = *this;
        CopyTrack(*this, other, first, last);
        nombre_corto = own.nombre_corto;
        ForgetGpxName(*this);
        num_vuelo = own.num_vuelo, indice_libro = own.indice_libro;
        salida_resumen = llegada_resumen = {};
    }
    CancelaFirmaIGC_Borrando();
    NotifyLater(*this);
    if (recalculate) Recalculate();
}

bool TVolGPS::Crosses(const TIntervalSubtrack& interval) const {
    // By distance only the start counts, so the interval may end beyond the track. By time,
    // touching is enough: a track from 10:00 to 11:00 crosses an interval that starts at 11:00.
    if (interval.by_distance) return Distancia_Total() >= interval.start_distance;
    return Hora__Salida() <= interval.time.fin && Hora__Llegada() >= interval.time.ini;
}

bool TVolGPS::Crea_Subvuelo(TVolGPS& part, const TIntervalSubtrack& interval) const {
    if (!Crosses(interval)) return false;
    // A position between two points goes up to the next one, at both ends: 7.2 gives 8. By time,
    // the part can therefore end one point behind the interval.
    const auto point_at = [&](double distance, const TTemps64_UTC& time) {
        return interval.by_distance ? Posicion_Distancia(distance)
                                    : int(std::ceil(Posicion_TiempoFd(time, true)));
    };
    part.Asigna_Vuelo(*this, point_at(interval.start_distance, interval.time.ini),
                      point_at(interval.end_distance, interval.time.fin));
    // After the assignment, which brings the name of the whole track.
    part.nombre = NameOfPart(*this);
    return part.NumeroPuntos() > 0;
}

// ---- Splitting

void TVolGPS::Corta_Track(int i, TVolGPS& rest) {
    if (!puntos.Existe(i)) return;
    // The rest has to be taken before the end is removed. Both tracks keep point `i`, so no gap
    // opens between them.
    rest.Asigna_Vuelo(*this, i);
    Elimina_Final(i + 1);
}

bool TVolGPS::Hay_Interrupciones() const {
    // The limits match those of the loop in Parte_en_Vuelos, so that both find the same breaks. A
    // pause right before one of the last two points is ignored.
    for (int i = 1; i < puntos.Numero() - 2; i++)
        if (IsInterruption(puntos, i)) return true;
    return false;
}

bool TVolGPS::Parte_en_Vuelos(int mode, VectorP<TVolGPS>& pieces, int size) const {
    const int last = puntos.Numero() - 1;
    const auto add = [&](int from, int to) -> TVolGPS& {
        auto piece = std::make_unique<TVolGPS>();
        piece->Asigna_Vuelo(*this, from, to);
        // Numbered by the pieces already in the list: into an empty one go "-1", "-2" and so on.
        piece->nombre.StrcatNom(DString("-") << pieces.Numero() + 1);
        piece->bits.nuevo = true;
        return pieces[pieces.Anyade(piece.release())];
    };
    if (mode == kSplitBySize) {
        if (size < kLeastPiece || puntos.Numero() < size) return false;
        // Neighbours share a point, hence the step of `size` - 1. 600 points in pieces of 250 give
        // 0 to 249, 249 to 498 and 498 to 599.
        for (int first = 0; first < last; first += size - 1) add(first, std::min(first + size - 1, last));
    } else if (mode == kSplitAtPauses || mode == kSplitIntoFlights) {
        const auto ends = mode == kSplitAtPauses ? IsLongPause : IsInterruption;
        int first = 0;
        // The exchange hands over the old start and sets the new one. Breaks at 40 and 90 of 120
        // points give 0 to 39, 40 to 89 and, after the loop, 90 to 119. Without a break the whole
        // track is the only piece.
        for (int i = 1; i < last - 1; i++)
            if (ends(puntos, i)) add(std::exchange(first, i), i - 1);
        add(first, last);
    } else {
        for (const TTramoTrack& section : *tramos) add(section.first, section.last).Cancela_Tramos(false);
    }
    return true;
}

// ---- Importing

void ImportPoints(TVolGPS& track, const TVolGPS& other, int first, int last, int at, bool reversed,
                  bool headers) {
    const int end = other.NumeroPuntos() - 1;
    if (end < 0) return;
    // Unlike in CopyTrack, a `last` of -1 means point 0 here and not the end.
    first = std::clamp(first, 0, end), last = std::clamp(last, 0, end);
    if (first > last) return;
    TVolGPS copy;
    // With `reversed` the range counts along the turned track. Of 10 points, 2 to 4 are the
    // original 5 to 7, which come out as 7, 6, 5.
    CopyTrack(copy, other, reversed ? end - last : first, reversed ? end - first : last);
    copy.color = other.color;
    // Before the turning, which moves section data along with its points.
    if (headers) track.SetHdrTramo0(), copy.SetHdrTramo0();
    if (reversed) Reverse(copy);
    TakePoints(track, copy, at);
}

void TakePoints(TVolGPS& track, TVolGPS& other, int at) {
    if (!other.NumeroPuntos()) return;
    TThreadBlockElem block(track, true, "TVolGPS::Importa_Puntos");
    // Whichever part comes second starts a new stretch, so that the two aren't connected by a
    // line: the own points if the others go in front, else the others.
    PointBlock& later = at == 0 ? track.puntos : other.puntos;
    if (later.Numero()) later[0].Estado.joined = false;
    ForgetUnknownAltitudes(later);
    track.puntos.Splice(at, other.puntos);
    // Both column limits are included, hence the 1 in the width.
    for (const TCampoPuntVol& field : other.campos_punto)
        track.campos_punto.Anyade(field.Campo, field.ColFin - field.ColIni + 1);
    track.extra.i_record = "";
    track.distancias_leidas = false;
    track.recalcular = true;
    track.CancelaFirmaIGC_ModifPuntos();
}

void TVolGPS::Importa_Puntos(const TVolGPS& other, int first, int last, bool at_end, bool reversed,
                             bool headers) {
    if (!other.NumeroPuntos()) return;
    ImportPoints(*this, other, first, last, at_end ? -1 : 0, reversed, headers);
    LeeHdrTramo0();
    TeModifique();
}

void TVolGPS::Importa_Puntos_Merge(const TVolGPS& other) {
    // Pointers are sorted instead of points. The sorting is stable, so points of equal time keep
    // their order.
    std::vector<const TPuntVol*> coming;
    for (const TPuntVol& point : other.puntos) coming.push_back(&point);
    const auto time_of = [](const TPuntVol* point) { return point->Temps.segs; };
    if (!TimesRise(other)) std::ranges::stable_sort(coming, {}, time_of);

    PointBlock copies(this);
    copies.Num_Maximo(other.NumeroPuntos());
    std::vector<int> before;
    // Index of the first own point that isn't clearly earlier than the coming one. It only moves
    // forward, which is why the coming points must be in order. With own times 10 and 20 and
    // coming 10, 15, 15, 25 (all further apart than kSameMoment), the 10 and the second 15 are
    // dropped; 15 goes before index 1 and 25 before 2, the end.
    int next = 0;
    for (const TPuntVol* point : coming) {
        while (next < puntos.Numero() && point->Temps - puntos[next].Temps >= kSameMoment) next++;
        if (next < puntos.Numero() && puntos[next].Temps - point->Temps < kSameMoment) continue;
        if (copies.Numero() && point->Temps - copies.Last().Temps < kSameMoment) continue;
        copies.Anyade() = *point;
        // Counted in the own points as they are before the merging, one entry for each copy.
        before.push_back(next);
    }
    {
        TThreadBlockElem block(*this, true, "TVolGPS::Importa_Puntos_Merge");
        puntos.Merge(copies, before);
    }
    distancias_leidas = false;
    TeModifique();
}

// Beside the altitude that the point has. One equal to that was never measured.
static void TakePressureAltitude(TPuntVol& point, const TDatosPuntoTrack& there) {
    const float own = point.Altura();
    // A pressure altitude that differs from the GPS one counts as measured and stays.
    if (point.AlturaBaro > -999 && point.AlturaBaro != point.AlturaGPS) return;
    if (point.AlturaGPS <= -999 && own > -999) point.SetAlturaGPS(own);
    // Without a pressure altitude the other track's GPS altitude takes its place.
    point.SetAlturaBaro(there.baro_altitude > -999 ? there.baro_altitude : there.gps_altitude);
}

void TVolGPS::Importa_Alturas_De(TVolGPS& other, bool altitudes, bool pressure_altitudes) {
    using Data = TDatosPuntoTrack;
    other.Recalculate();
    const bool own_air_speeds = HasOwnAirSpeeds(other);
    Data there;
    there.wanted = Data::kAirSpeed | Data::kGpsAltitude | Data::kBaroAltitude | Data::kHeartRate;
    for (TPuntVol& point : puntos) {
        if (!other.Datos_Por_Tiempo(TTemps(point.Temps), there)) break;
        // Points outside the other recording keep their values, rather than getting those of its
        // nearest end.
        if (there.beyond_end || point.Temps < other.puntos[0].Temps) continue;  // it wasn't recording
        if (altitudes)
            point.SetAlturaGPSBaro(there.gps_altitude, there.baro_altitude);
        else if (pressure_altitudes)
            TakePressureAltitude(point, there);
        // Speeds that the other track didn't measure itself are stored as derived, so they can't
        // pass for measured ones.
        if (own_air_speeds)
            point.SetAirSpeed(there.air_speed);
        else
            point.SetDerivedAirSpeed(there.air_speed);
        if (!point.TieneHRMPulso()) point.SetHRMPulso(int(there.heart_rate));
    }
    CancelaFirmaIGC_PropsPiloto();
    TeModifique();
}

// ---- Order, place and time

void TVolGPS::Invertir() {
    if (puntos.Numero() < 2) return;
    Reverse(*this);
    CancelaFirmaIGC_Borrando();
    TeModifique();
}

void TVolGPS::Cambiar_Punto_Inicio(int i) {
    if (i <= 0 || !puntos.Existe(i)) return;
    const double duration = Duracion();
    // The new first point may lie inside a section whose data sits further ahead. It gets a copy,
    // as the points that move to the end still need the original.
    const TDatosTramoTrack* section = puntos[Punto_Inicio_Tramo(i)].DatosTramo();
    if (section && !puntos[i].DatosTramo())
        puntos[i].SetSectionData(std::make_unique<TDatosTramoTrack>(*section));
    // The points before `i` are now passed after the others. In a round from 0 to 100 s the old
    // start gets 100, the time of the old end, so times still rise after the rotation.
    for (TPuntVol& point : puntos.Block().first(i)) point.Temps += duration;
    ForgetUnknownAltitudes(puntos);
    puntos[0].Estado.joined = true;  // it closes the round
    puntos.Rotate(i);
    distancias_leidas = false;
    CancelaFirmaIGC_ModifPuntos();
    TeModifique();
}

bool TVolGPS::Desplaza_Todo(const vector2D& metres, float gps, float baro, const TDifTemps& time) {
    if (gps != 0 || baro != 0) ForgetUnknownAltitudes(puntos);
    // The pressure altitude moves only if the track has one.
    for (TPuntVol& point : puntos) point.Desplaza_Todo(metres, gps, con_altura_baro ? baro : 0, time);
    tiempos_reales = false;
    CancelaFirmaIGC_ModifPuntos();
    TeModifique();
    return true;
}

void TVolGPS::Cambia_Datums_Todo_R(int from, int to, bool notify) {
    // Must be asked before the conversion, since it depends on the points as they were signed.
    const bool staysSigned = signed_points && StaysAsSigned(*this);
    for (TPuntVol& point : puntos) point.Cambia_Datums_Todo(from, to);
    if (staysSigned) KeepSignedText(DString(texto_firmado).View());  // the same places in other numbers
    if (tarea) tarea->Cambia_Datums_Todo(from, to);
    recalcular = true;
    cache_->Changed(false);
    if (notify) TeModifique();
}

void TVolGPS::Pasa_GPS_a_UTC() {
    constexpr double kLeapSeconds = 13;
    // GPS time knows no leap seconds and runs ahead of UTC: 12:00:13 becomes 12:00:00.
    for (TPuntVol& point : puntos) point.Temps -= kLeapSeconds;
    recalcular = true;
}

void TVolGPS::Asigna_Fecha_Velocidad(const TTempsUTC& start, double speed) {
    CancelaFirmaIGC_ModifPuntos();
    if (!puntos.Numero() || speed < kLeastSpeed) return;
    // Retime starts from this time and changes only the points behind it, so time and speed of the
    // first are set here.
    puntos[0].Temps = start;
    puntos[0].VelSuelo = 0;
    Retime(*this, 0, puntos.Numero() - 1, speed);
}

bool TVolGPS::PreguntaModificarTiempos() const {
    const char* question = PtrIdiomaDef->Vuelos[223];  // "The track has times. Replace them?"
    // Asks only if there are times to lose: a track without a date, or no longer than a second,
    // passes without a question.
    return sin_fecha || Duracion() <= 1 ||
           ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_YesNo) == ANSWER_Yes;
}

void TVolGPS::ModificaVelocidadTramo(int first, int last, float speed) {
    // -1 for both ends means the whole track; any other range needs two different existing points
    // in rising order.
    const bool whole = first == -1 && last == -1;
    if (speed < kLeastSpeed || (!whole && (first >= last || first < 0 || !puntos.Existe(last)))) return;
    // Both questions come before the first change, so a refusal leaves the track as it was.
    if (!PreguntaModificarTiempos() || !Pregunta_Firma_Editable(true)) return;
    CancelaFirmaIGC_ModifPuntos();
    if (!whole) return Retime(*this, first, last, speed);
    // A dated track keeps its start, one without a date starts now.
    TTempsUTC start = Hora__Salida();
    if (sin_fecha) start.Set_Ahora();
    Asigna_Fecha_Velocidad(start, speed);
}
