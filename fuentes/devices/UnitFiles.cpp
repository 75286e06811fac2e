/*
 * Finds, reads and writes tracks, waypoints and routes on units that show up as mounted disks.
 * Reading goes through ReadFromUnit, which notes unreadable files in the monitor and takes the
 * folder off the element's name. Writing picks a free name with FreeName, saves a copy under it
 * and ends in Require, which adds the file to the monitor's sentFiles or throws. FreeName consults
 * that shared list and the disk, so each file has to be written and recorded before the next name
 * is chosen.
 */
#include "devices/UnitFiles.h"

#include <algorithm>
#include <climits>
#include <fstream>

#include "base/ErrorTexts.h"
#include "base/System.h"
#include "devices/TEventoGPSMonitor.h"
#include "devices/ports/TPuertoCom.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/sentences/TErrorPr.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Whether nothing else than such an element is lost with that file: a unit may keep all kinds in one folder.
bool MayTakeThePlace(const TElementoGPS& element, const TStringNomFitx& known) {
    if (!element.nombre.strlen()) {  // single places go under the name of the first, as others may have done
        // A name borrowed from a first place proves little, so the places in that file must all be
        // among those being sent. A file that can't be read, or an element that isn't a TBalizas,
        // means no.
        const auto* const places = dynamic_cast<const TBalizas*>(&element);
        TBalizas there;
        if (DString error; !places || !there.Lee(known, error) || !places->Contiene(there)) return false;
    }
    if (!known.es_extension("gpx")) return true;
    std::ifstream file(known.c_str(), std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    const auto count = [&](std::string_view mark) {
        int found = 0;
        for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at++) found++;
        return found;
    };
    // Routes and tracks are counted by their closing tags, because "<rte" would also match
    // "<rtept" and "<trk" would match "<trkpt". A file that can't be opened gives 0 for all three,
    // and so a refusal below.
    const int waypoints = count("<wpt"), routes = count("</rte>"), tracks = count("</trk>");
    const TTipoObjetoGPS kind = element.Tipo();
    const auto* const track = dynamic_cast<const TVolGPS*>(&element);
    const bool hasPlaces = track && std::ranges::any_of(track->puntos, StoredWaypoint);
    // A file with one track and 3 waypoints gives way only to a track that holds waypoints itself;
    // a file with 2 tracks gives way to nothing, since one of them would be lost.
    return kind == OBJ_Track   ? tracks == 1 && !routes && (!waypoints || hasPlaces)
           : kind == OBJ_Route ? routes == 1 && !tracks && !waypoints
                               : waypoints && !routes && !tracks;
}

// Tries "Lago", "Lago-2", "Lago-3" and so on until no file has that name in any letter case. The
// first taken name that could be replaced is kept in `known`, which stays empty if there is none.
// Only the folder is created here, so nothing reserves the name until the file is written.
SentFile FreeName(const TElementoGPS& element, const char* fallback, const TStringNomFitx& folder,
                  const char* extension, const TEventoGPSMonitor& monitor) {
    const DString own = element.nombre.nom_fitx_sinext();
    const DString stem = PlainFileName(own.strlen() ? own.c_str() : fallback);
    TFitxUtils::Crea_Carpeta(folder);
    SentFile sent;
    for (int number = 1;; number++) {
        DString name = stem;
        if (number > 1) name << "-" << number;
        TStringNomFitx taken;
        // Starts from the folder again on each turn, as `<<` appends.
        sent.file = folder;
        sent.file << (name << "." << extension);
        if (!FindInAnyCase(sent.file, taken)) return sent;
        // Those that are sent together may have one name.
        const bool isNew = std::ranges::any_of(monitor.sentFiles, [&](const SentFile& other) {
            return other.file == taken || other.known == taken;
        });
        // A file of this same sending is no older copy: of two routes named "Lago", the second
        // mustn't claim the file of the first, nor the one that the first already claims.
        if (!sent.known.strlen() && !isNew && MayTakeThePlace(element, taken)) sent.known = taken;
    }
}

// Only files that were written get into sentFiles. The writer's own error text is preferred, and
// the general one stands in when it is empty.
void Require(bool written, const SentFile& sent, const DString& error, TEventoGPSMonitor& monitor) {
    if (written) return monitor.sentFiles.push_back(sent);
    // "%s cannot be written."
    const DString cannot = DString().Dsprintf(PtrIdiomaDef->Comunicaciones[22112], sent.file.c_str());
    throw_TErrorPr(true, error.strlen() ? error : cannot, "");  // "%s cannot be written"
}

}  // namespace

TStringNomFitx RootOfVolume(const char* volume) {
    return MountPointOf(std::strchr(volume, '/') ? VolumeOfPath(volume).c_str() : volume);
}

std::vector<TStringNomFitx> UnitRoots(const TPuertoCom& port) {
    // A volume set for the port is the only candidate. Otherwise each mounted one is, in reverse
    // order, because each goes in at the front.
    if (const DString& volume = port.Config_Puerto.texto; volume.strlen()) return {RootOfVolume(volume)};
    VectorS<MountedVolume> volumes;
    ListMountedVolumes(volumes);
    std::vector<TStringNomFitx> roots;
    for (const MountedVolume& volume : volumes) roots.insert(roots.begin(), volume.raiz);
    return roots;
}

// Builds the path part by part and takes each part as the disk spells it: "garmin/gpx" becomes
// "Garmin/GPX" where the folders have those names. Checking the whole text first isn't enough,
// since a folder met on the way may be a link that leads out, so each step is checked again. After
// false, `path` is not to be used.
bool PathOnUnit(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& path) {
    if (!JoinInside(folder, relative, path)) return false;
    VectorS<DString> parts;
    DString(relative.data(), int(relative.size())).Separa_En_Palabras("/\\", parts);
    path = folder;
    for (const DString& part : parts) {
        if (part == ".") continue;
        TStringNomFitx next = path;
        FindInAnyCase(TStringNomFitx(next << part), next);
        // `path` is both the start and the result, so the start goes in as a copy.
        if (!JoinInside(TStringNomFitx(path), next.nom_fitx_ext().View(), path)) return false;  // a link
    }
    return true;
}

bool FindOnUnit(const TStringNomFitx& folder, std::string_view relative, TStringNomFitx& file) {
    return PathOnUnit(folder, relative, file) && TFitxUtils::Verifica_Existencia_Archivo(file);
}

std::vector<TStringNomFitx> FilesOnUnit(const TStringNomFitx& folder, const char* extension,
                                        bool subfolders) {
    std::vector<TStringNomFitx> files;
    WalkFolder(folder, subfolders, false, [&](const TStringNomFitx& file, bool isFolder) {
        if (!isFolder && !file.extension().Strcmpi(extension)) files.push_back(file);
        return false;
    });
    return files;
}

void NoteUnreadable(const TStringNomFitx& file, TEventoGPSMonitor& monitor) {
    // "%s cannot be read, and has been skipped."
    monitor.AddNote(DString().Dsprintf(PtrIdiomaDef->Comunicaciones[22106], file.c_str()));
}

// False from Lee drops the file. True with an error text, on an element marked as new, means that
// a part was read: it is kept, and the text is noted. Cancelling throws before the file is
// touched.
bool ReadFromUnit(TElementoGPS& element, const TStringNomFitx& file, TEventoGPSMonitor& monitor) {
    monitor.ThrowIfCancelled();
    DString error;
    if (!element.Lee(file, error, nullptr)) return NoteUnreadable(file, monitor), false;
    if (element.bits.nuevo && error.strlen()) monitor.AddNote(NoteText(error));  // some of it is missing
    element.nombre = file.nom_fitx_sinext();  // saving it mustn't write to the unit
    // Set only now, since the test above needs the flag as Lee left it.
    element.bits.nuevo = true;
    return true;
}

void ReadRoutesFromUnit(const TStringNomFitx& file, VectorP<TRuta>& routes, TEventoGPSMonitor& monitor) {
    auto route = std::make_unique<TRuta>();
    if (!ReadFromUnit(*route, file, monitor)) return;
    // Taken off before the first route is handed over, so that it doesn't carry the others along.
    const auto others = std::move(route->otherRoutes);
    // An empty first route is dropped, but the others still follow.
    if (route->Numero()) routes.Anyade(route.release());
    while (others && others->Numero()) {
        // Takes from the front until none is left, which keeps their order. ReadFromUnit changed
        // only the first route's name, so the folder comes off the others here.
        TRuta& other = routes[routes.Anyade(others->Eliminado_Objeto(0))];
        other.nombre = other.nombre.nom_fitx_ext();
    }
}

void WriteToUnit(const TVolGPS& track, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor) {
    const SentFile sent = FreeName(track, "Track", folder, extension, monitor);
    // The title and the listings go into a copy, so that the caller's track keeps its own.
    TVolGPS copy;
    copy.Asigna_Vuelo(track);
    copy.nombre_corto = TitleOrGpxName(track);
    copy.bits.save_prohibido = track.bits.save_prohibido;
    for (TPuntVol& point : copy.puntos)  // a unit shows only what is listed beside the track
        if (const TBaliza* note = StoredWaypoint(point); note && note->nombre.strlen() && !IsListed(*note))
            KeepListing(point, *note, INT_MAX);
    DString error;
    // GravateComo runs before Require is entered, and `error` goes by reference, so Require sees
    // the text that the writer left.
    Require(copy.GravateComo(sent.file, error), sent, error, monitor);
}

void WriteToUnit(const TBalizasBase& waypoints, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor) {
    // Serves only when the list itself has no name: the first waypoint's name, or "Waypoints" if
    // the list or that name is empty.
    const char* first = waypoints.Numero() ? waypoints[0].GetSubString(TBaliza::Name) : "";
    const SentFile sent = FreeName(waypoints, *first ? first : "Waypoints", folder, extension, monitor);
    TBalizas copy;
    copy.Anyade(waypoints);
    DString error;
    Require(copy.GravateComo(sent.file, error), sent, error, monitor);
}

void WriteToUnit(const TRuta& route, const TStringNomFitx& folder, const char* extension,
                 TEventoGPSMonitor& monitor) {
    const SentFile sent = FreeName(route, "Route", folder, extension, monitor);
    TRuta copy;
    copy = route;
    const DString name = NameInGpx(route, route.nombre);  // it may have been renamed within its file
    // The earlier GPX name is dropped before the current one is stored. The file name couldn't
    // stand in for it, as FreeName may have added a number.
    ForgetGpxName(copy), KeepGpxName(copy, name);
    copy.nombre = sent.file;
    DString error;
    Require(sent.file.es_extension("rte") ? copy.Guarda_RTE_Magellan(sent.file, error)
                                          : copy.GravateComo(sent.file, error),
            sent, error, monitor);
}
