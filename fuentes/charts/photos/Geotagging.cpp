/*
 * Finds where photos were taken by setting their time against a recorded track, and turns photos
 * that have a position into waypoints. For `unir`, WhenTaken gives the moment in UTC and Geotag
 * looks it up in the track, counts the outcome in `run`, and places the photo, notes an
 * attachment, or both. Attaching takes two steps: Geotag moves a photo from its former points into
 * a pin of its own, and Attach hangs up the pins after the loop. The two functions at the end need
 * no track.
 */
#include "charts/photos/Geotagging.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "base/TMonitorProc.h"
#include "charts/photos/TFotos.h"
#include "elements/attachments/TContenedor.h"
#include "files/folders/TIteradorFitx.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr double kAtPoint = 0.000001;  // of the way to the next one
constexpr float kNoAltitude = -9999;
constexpr double kSamePlace = 1;  // metres; the photo's file and the track's round it

// Between two recordings one may have been anywhere, as before the first and after the last.
bool IsRecorded(const TVolGPS& track, double along) {
    constexpr double kLongestRest = 4 * 3600;  // seconds; the watch pauses while one eats
    // `along` is the index of a point plus the part of the way to the next. At 12.4, with five
    // hours between points 12 and 13, the answer is no, and Geotag lists the photo in `outside`.
    const int before = int(along), after = before + 1;
    if (along - before < kAtPoint || !track.PuntoExiste(after) || track.puntos[after].Estado.joined)
        return true;
    return track.puntos.TimeAt(after) - track.puntos.TimeAt(before) <= kLongestRest;
}

std::vector<int> PointsWithFiles(const TVolGPS& track) {
    std::vector<int> points;
    for (int i = 0; i < track.NumeroPuntos(); i++)
        if (track.puntos[i].TieneHijos()) points.push_back(i);
    return points;
}

// Null: it doesn't hang there, or somebody hung it there himself, such as at a hut.
const TFitxCont* WhereItStands(const TFoto& photo, TPuntVol& point) {
    const TFitxCont* const file =
        point.Baliza() ? point.GetContenedor()->F_Busca_Fichero(photo.nombre) : nullptr;
    if (!file || file->IsByTime()) return file;
    // Older tracks don't tell it.
    return photo.Tiene_Coordenadas() && Distancia(point.Coord, photo.position) <= kSamePlace ? file : nullptr;
}

// A file that was opened again has given it the usual symbol.
bool SaysNothing(const TRkBaliza& waypoint) {
    const DString symbol = waypoint.GetSubString(TBaliza::Symbol);
    return waypoint.InioFin == TRkBaliza::Plain && !waypoint.TieneHijos() && !waypoint.nombre.strlen() &&
           !*waypoint.GetSubString(TBaliza::Description) &&
           (!symbol.strlen() || symbol == Config->Balizas.Simbolo.d_str());
}

// What else stands there, such as a hut, stays when its photos go.
bool IsOnlyForPhotos(const TPuntVol& point) {
    if (!point.Baliza() || IsEndMark(point)) return true;
    if (!point.TieneHijos()) return SaysNothing(*point.Baliza());
    // Attach marks photos this way just where nothing else stood, so further ones at the same
    // point still find it free. One file with another mark makes the waypoint somebody's own.
    for (const TFitxCont& file : point.Baliza()->Contenedor->fitxers)
        if (file.accion != ATTACHMENT_ByTimeAlone) return false;
    return true;
}

// A photo on its way to a point of the track, with the waypoint that was made for it.
struct Attachment {
    int to;
    TPuntVol pin;
};

// By a wrong clock it stood elsewhere. Its waypoint goes along with the last photo there.
void TakeOff(const TFoto& photo, TPuntVol& point, TPuntVol& pin) {
    const TFitxCont* const file = WhereItStands(photo, point);
    if (!file) return;
    TContenedor& files = *point.GetContenedor();
    // Moves the waypoint whole, so that a name or description given to it travels with its only
    // photo.
    if (!pin.Baliza() && files.fitxers.Numero() == 1 && IsOnlyForPhotos(point))
        return TPuntVol::MueveContenedor(point, pin);
    // Something else stays here, so just the file's entry goes along, copied before EliminaP
    // because `file` points into this list. A pin filled from an earlier point keeps what it has.
    if (!pin.Baliza()) *pin.CreateContenedor()->Anyade_Archivo({}, "", TipoCont_Default) = *file;
    files.fitxers.EliminaP(file);
    if (SaysNothing(*point.Baliza())) point.QuitaContenedor();
}

void Attach(TPuntVol& pin, TPuntVol& point) {
    // Asked before anything changes, since it decides both the mark and where the texts go.
    const bool alone = IsOnlyForPhotos(point);
    TFitxCont& photo = pin.GetContenedor()->fitxers[0];
    photo.tipo_fitx = TipoCont_Foto;
    photo.accion = alone ? ATTACHMENT_ByTimeAlone : ATTACHMENT_ByTime;
    if (alone && !point.TieneHijos()) {
        point.QuitaContenedor();  // the flag of an end
        return TPuntVol::MueveContenedor(pin, point);
    }
    TRkBaliza& other = *point.Baliza();
    // A caption fills a gap in a waypoint made for photos. Otherwise it goes into the photo's
    // comment, so a hut keeps its name and the caption isn't lost.
    for (const int text : {TBaliza::Name, TBaliza::Description}) {
        const DString caption = pin.Baliza()->GetSubString(text);
        if (!caption.strlen()) continue;
        if (alone && !*other.GetSubString(text))
            other.SetSubString(text, caption);
        else
            photo.comentario.AddCommaSical(", "), photo.comentario << caption;
    }
    *point.CreateContenedor()->Anyade_Archivo({}, "", TipoCont_Default) = photo;
    pin.QuitaContenedor();
}

void Geotag(TDades& run, TFoto& photo, const std::vector<int>& pointsWithFiles,
            std::deque<Attachment>& attachments) {
    TVolGPS& track = *run.track;
    TTempsUTC moment;
    if (!run.WhenTaken(photo, moment)) return void(run.undated++);
    const double along = track.Posicion_TiempoF(moment, false);
    TDatosPuntoTrack there;
    // Returns before TakeOff, so a photo that doesn't fit the track stays where it hangs.
    if (along < 0 || !IsRecorded(track, along) || !track.Datos_Por_Tiempo(moment, there)) {
        run.outside.push_back(&photo);
        return;
    }
    if (run.attach) {
        // Rounds up to the next point, 12.4 to 13, but leaves 12.0000005 at 12.
        const int index = std::min(int(std::ceil(along - kAtPoint)), track.NumeroPuntos() - 1);
        const TPuntVol& point = track.puntos[index];
        // The photo gets the point's own position instead of one between two points, by which
        // WhereItStands can recognize it later.
        there.position = point.Coord;
        there.position.alt = point.Altura();
        run.attached++;
        // One that hangs at the right point already is left alone, though counted in `attached`.
        if (!point.TieneHijos() || !point.Baliza()->Contenedor->F_Busca_Fichero(photo.nombre)) {
            TPuntVol& pin = attachments.emplace_back(index, TPuntVol(&track)).pin;
            for (const int i : pointsWithFiles) TakeOff(photo, track.puntos[i], pin);
            if (!pin.Baliza()) pin.CreateContenedor()->Anyade_Archivo(photo.nombre, "", TipoCont_Foto);
        }
    }
    if (!run.place || (run.keepPlaces && photo.Tiene_Coordenadas())) return;
    if (!track.Vuelo_con_Alturas()) there.position.alt = kNoAltitude;
    photo.Desplaza_a(there.position, -1, DESPL_Normal);
    run.placed++;
}

// Positive: the moment is later than that time of day.
double FromTimeOfDay(const TTempsUTC& moment, double seconds) {
    constexpr double kDay = 24 * 3600;
    // The shortest way round the clock, from -12 to 12 hours: 23:50 against 00:10 gives -20
    // minutes, not 23 hours 40.
    return std::remainder(moment.Segs1970() - seconds, kDay);
}

// The satellites' time tells in which zone the clock was. Indoors it may be old, which at home is no other
// zone.
TTempsUTC InZoneOf(const TTempsUTC& moment, double satellites) {
    constexpr double kMinute = 60, kBetweenZones = 30 * kMinute, kGrace = 5 * kMinute, kOldest = 55 * kMinute;
    const double later = FromTimeOfDay(moment, satellites);
    if (later > -kGrace && later < kOldest) return moment;
    // Shifts by half hours until the moment lies from 5 minutes before the satellites' time to
    // less than 25 after. Two hours 3 minutes late gives floor(128 / 30) = 4 half hours, leaving 3
    // minutes; 58 minutes early gives -2, leaving 2 minutes late.
    return moment - TDifTemps(std::floor((later + kGrace) / kBetweenZones) * kBetweenZones);
}

std::unique_ptr<TBalizas> FileNamedAfter(const TStringNomFitx& folder) {
    auto file = std::make_unique<TBalizas>();
    file->Set_Default_New_Name();
    if (folder.nom_fitx_ext().strlen()) file->nombre.Set_nom_fitx_sinext(folder.nom_fitx_ext());
    file->bits.nuevo = true;
    return file;
}

void AddWaypoint(TBalizas& file, const TStringNomFitx& photo, const TPuntoCoord& place) {
    auto waypoint = std::make_unique<TBaliza>();
    waypoint->nombre = photo.nom_fitx_sinext();
    waypoint->Coord = place;
    waypoint->CreateContenedor()->Anyade_Archivo(photo, "", TipoCont_Default);
    TParamsInsertaHijo atEnd;
    // Once inserted, the waypoint belongs to the file. If that fails, the unique_ptr deletes it
    // and the photo gets none.
    if (DString error; file.Inserta_Hijo(*waypoint, atEnd, error)) (void)waypoint.release();
}

}  // namespace

bool TDades::WhenTaken(const TFoto& photo, TTempsUTC& moment) const {
    TTempsLocal taken;
    if (DString error; !photo.exif.GetDate(taken, error)) return false;
    const auto satellites = photo.exif.GetSatelliteSeconds();
    const auto typed = [&](const TTempsLocal& time) {
        const TTempsUTC there = TypedMoment(*track, time);
        return satellites ? InZoneOf(there, *satellites) : there;
    };
    if (const auto zone = photo.exif.GetTimeZone())
        Pasa_a_UTC(taken, moment, *zone);
    else
        moment = typed(taken);
    if (!offset) return true;
    const TTempsUTC corrected = typed(taken + *offset);
    const auto distance = [&](const TTempsUTC& time) { return std::abs(FromTimeOfDay(time, *satellites)); };
    // Without satellites the correction counts. With them it has to come at least as near to their
    // time as the uncorrected moment, so a photo whose clock was right isn't shifted. The first
    // test also keeps `distance` from reading a missing value.
    if (!satellites || distance(corrected) <= distance(moment)) moment = corrected;
    return true;
}

bool TDades::AnyAttached() const {
    // Asks as TakeOff does, so files that somebody hung up himself don't count.
    return std::ranges::any_of(PointsWithFiles(*track), [&](int i) {
        return std::ranges::any_of(
            photos, [&](const TFoto* photo) { return WhereItStands(*photo, track->puntos[i]); });
    });
}

void unir(TDades& run, TMonitorProc* monitor) {
    run.placed = run.attached = run.undated = 0;
    run.outside.clear();
    TMonitorProc::Start(monitor, int(run.photos.size()));
    if (run.track->NumeroPuntos() < 2) return;
    // Gathered once: until Attach runs, points can only lose files, so the list misses none.
    const std::vector<int> pointsWithFiles = run.attach ? PointsWithFiles(*run.track) : std::vector<int>();
    std::deque<Attachment> attachments;
    for (TFoto* photo : run.photos) {
        Geotag(run, *photo, pointsWithFiles, attachments);
        // Stopping still leads to the loop below. Entries already taken off the track are held by
        // their pins, and returning here would lose them.
        if (monitor && !monitor->Incre()) break;
    }
    // All have left by now: one may go where another one was.
    for (Attachment& photo : attachments) Attach(photo.pin, run.track->puntos[photo.to]);
    // Positions go into the photos, so placing alone doesn't modify the track.
    if (run.attached) run.track->TeModifique();
}

std::unique_ptr<TBalizas> WaypointsOfPhotos(const TFotos& folder) {
    auto file = FileNamedAfter(folder.nombre);
    for (const auto& photo : folder.Photos())
        if (photo->Tiene_Coordenadas()) AddWaypoint(*file, photo->nombre, photo->position);
    return file;
}

std::unique_ptr<TBalizas> WaypointsOfPhotoFiles(const TStringNomFitx& folder) {
    auto file = FileNamedAfter(folder);
    for (TIteradorFitx entry(folder); entry.Siguiente();) {
        TJpegExif tags;
        TPuntoCoord place;
        DString error;
        // A file without readable tags or a position is passed over, and its error with it.
        if (entry.es_extension("jpg") && tags.Abre(entry, error) && tags.GetCoordinates(place, error))
            AddWaypoint(*file, entry, place);
    }
    return file;
}
