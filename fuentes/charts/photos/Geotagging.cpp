#include "charts/photos/Geotagging.h"

#include <cmath>

#include "base/TMonitorProc.h"
#include "charts/photos/TFotos.h"
#include "elements/attachments/TContenedor.h"
#include "files/folders/TIteradorFitx.h"
#include "geo/positions/Distances.h"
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

// A photo, and the point of the track that it goes to.
struct Attachment {
    const TFoto* photo;
    int point;
    TPuntoCoord formerPlace;  // of the photo
    TPuntVol former;          // keeps the waypoint of that place on the way
};

// Between two recordings one may have been anywhere, as before the first and after the last.
bool IsRecorded(const TVolGPS& track, double along) {
    constexpr double kLongestRest = 4 * 3600;  // seconds; the watch pauses while one eats
    const int before = int(along), after = before + 1;
    if (along - before < kAtPoint || !track.PuntoExiste(after) || track.puntos[after].Estado.joined)
        return true;
    return track.puntos.TimeAt(after) - track.puntos.TimeAt(before) <= kLongestRest;
}

// The waypoint that only marks where the photo was taken goes along, with its name. One of another place,
// such as a hut, stays there without the photo.
void TakeOff(Attachment& photo, TPuntVol& point) {
    TContenedor* const files = point.GetContenedor();
    const TFitxCont* const file = files ? files->F_Busca_Fichero(photo.photo->nombre) : nullptr;
    if (!file) return;
    const TRkBaliza& waypoint = *point.Baliza();
    const bool alone = files->fitxers.Numero() == 1 && waypoint.InioFin == TRkBaliza::Plain;
    const TPuntoCoord& place = photo.formerPlace;
    if (alone && !photo.former.Baliza() && place.Rellenado() && Distancia(waypoint.Coord, place) < kSamePlace)
        return TPuntVol::MueveContenedor(point, photo.former);
    files->fitxers.EliminaP(file);
    if (alone && !PointComment(point).strlen() && !*waypoint.GetSubString(TBaliza::Description))
        point.QuitaContenedor();
}

// Each photo hangs at one point of the track. All leave first: one may go where another one was.
void Attach(TVolGPS& track, std::vector<Attachment>& photos) {
    for (int i = 0; i < track.NumeroPuntos(); i++)
        for (Attachment& photo : photos) {
            if (!track.puntos[i].Baliza()) break;
            if (photo.point != i) TakeOff(photo, track.puntos[i]);
        }
    for (Attachment& photo : photos) {
        TPuntVol& point = track.puntos[photo.point];
        const DString caption = PointComment(photo.former);
        TPuntVol::MueveContenedor(photo.former, point);
        TContenedor* const files = point.CreateContenedor();
        if (!files->F_Busca_Fichero(photo.photo->nombre))
            files->Anyade_Archivo(photo.photo->nombre, caption, TipoCont_Default);
    }
}

void Geotag(TDades& run, TFoto& photo, std::vector<Attachment>& attachments) {
    TVolGPS& track = *run.track;
    TTempsUTC moment;
    if (!run.WhenTaken(photo, moment)) return void(run.undated++);
    const double along = track.Posicion_TiempoF(moment, false);
    TDatosPuntoTrack there;
    if (along < 0 || !IsRecorded(track, along) || !track.Datos_Por_Tiempo(moment, there)) {
        run.outside.push_back(&photo);
        return;
    }
    if (run.attach) {
        const int index = std::min(int(std::ceil(along - kAtPoint)), track.NumeroPuntos() - 1);
        const TPuntVol& point = track.puntos[index];
        there.position = point.Coord;
        there.position.alt = point.Altura();
        attachments.push_back({&photo, index, photo.position, TPuntVol(&track)});
        run.attached++;
    }
    if (!run.place) return;
    if (!track.Vuelo_con_Alturas()) there.position.alt = kNoAltitude;
    photo.Desplaza_a(there.position, -1, DESPL_Normal);
    run.placed++;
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
    if (DString error; file.Inserta_Hijo(*waypoint, atEnd, error)) (void)waypoint.release();
}

}  // namespace

bool TDades::WhenTaken(const TFoto& photo, TTempsUTC& moment) const {
    TTempsLocal taken;
    if (DString error; !photo.exif.GetDate(taken, error)) return false;
    if (const auto zone = photo.exif.GetTimeZone(); zone && !offset)
        Pasa_a_UTC(taken, moment, *zone);
    else
        moment = TypedMoment(*track, taken + offset.value_or(0));
    return true;
}

void unir(TDades& run, TMonitorProc* monitor) {
    run.placed = run.attached = run.undated = 0;
    run.outside.clear();
    TMonitorProc::Start(monitor, int(run.photos.size()));
    if (run.track->NumeroPuntos() < 2) return;
    std::vector<Attachment> attachments;
    for (TFoto* photo : run.photos) {
        Geotag(run, *photo, attachments);
        if (monitor && !monitor->Incre()) break;
    }
    if (attachments.empty()) return;
    Attach(*run.track, attachments);
    run.track->TeModifique();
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
        if (entry.es_extension("jpg") && tags.Abre(entry, error) && tags.GetCoordinates(place, error))
            AddWaypoint(*file, entry, place);
    }
    return file;
}
