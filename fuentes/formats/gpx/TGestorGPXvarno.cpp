/*
 * Reads GPS documents into new elements, writes elements in the format that the file's extension
 * names, and guesses from raw text what a file holds. Reading fills a list of its own first.
 * There, empty remains of a damaged file are dropped, a lone waypoint file may be merged into its
 * route or track, and tracks are recalculated, before the elements pass to the caller's list.
 * Merging looks for a partner for each waypoint and changes an element only when all have one. The
 * guesses by kind share one table of tag beginnings.
 */
#include "formats/gpx/TGestorGPXvarno.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "files/archives/Zip.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/GpxReading.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/kml/KmlFiles.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// A second element of the kind ends the search, as `std::exchange` then hands back the first. Two
// tracks thus give null just as none does.
template <class Element>
Element* OnlyOne(VectorP<TElementoGPS>& elements, TTipoObjetoGPS kind) {
    TElementoGPS* found = nullptr;
    for (TElementoGPS& element : elements)
        if (element.Tipo() == kind && std::exchange(found, &element)) return nullptr;
    return static_cast<Element*>(found);
}

constexpr int kTexts[] = {TBaliza::Description, TBaliza::Symbol,  TBaliza::Url,
                          TBaliza::GpxComment,  TBaliza::GpxType, TBaliza::LinkText};

// An empty text contradicts nothing. "Lake" and "" agree, but "Lake" and "lake" don't: case counts
// here, unlike in the names that TakeAll compares.
bool Contradict(const TBaliza& a, const TBaliza& b) {
    return std::ranges::any_of(kTexts, [&](int text) {
        const char *one = a.GetSubString(text), *other = b.GetSubString(text);
        return *one && *other && std::strcmp(one, other);
    });
}

// All are stops of the route, which then take what is known of them; or none.
bool TakeAll(TRuta& route, const TBalizas& waypoints) {
    const auto key = [](const TBaliza& waypoint) {
        DString name = waypoint.GetSubString(TBaliza::Name);
        name.A_Mayusculas();
        return std::tuple(waypoint.Coord.lon, waypoint.Coord.lat, std::string(name.View()));
    };
    // A route may pass the same stop twice, under one key. Each stop leaves the map once it is
    // matched, so two equal waypoints need two equal stops.
    std::multimap<std::invoke_result_t<decltype(key), const TBaliza&>, TBaliza*> stops;
    std::vector<std::pair<TBaliza*, const TBaliza*>> found;
    for (TBaliza& stop : route) stops.emplace(key(stop), &stop);
    for (const TBaliza& waypoint : waypoints) {
        const auto stop = stops.find(key(waypoint));
        if (stop == stops.end() || Contradict(*stop->second, waypoint)) return false;
        found.emplace_back(stop->second, &waypoint);
        stops.erase(stop);
    }
    // Only here is the route changed, when every waypoint has its stop. A `false` above leaves it
    // as it was.
    int order = 0;
    for (const auto& [stop, waypoint] : found) JoinListing(*stop, *waypoint, order++);
    return true;
}

// All of them, each to a point of its own; or none. It is the nearest, unless the file tells another. Ways
// there and back have two points at one place: times tell them apart, else what the file says of them.
bool AttachAll(TVolGPS& track, const TBalizas& waypoints) {
    std::vector<int> points;
    // Points chosen for earlier waypoints. Nothing is attached to them before the second loop, so
    // StoredWaypoint alone would let one point be chosen twice.
    std::unordered_set<int> taken;
    for (const TBaliza& waypoint : waypoints) {
        const auto [number, place] = ToldPoint(waypoint, track);
        float radius = 0;
        // The place that the file tells goes first. If no point of the track is found there, the
        // waypoint itself is the base of the search.
        int nearest = track.Localiza_Punto(0, place, kOnePlace);
        if (nearest < 0) nearest = track.BalizaAsociable(waypoint, radius);
        if (nearest < 0) return false;
        const auto free = [&](bool ofItsTime) {
            const auto suits = [&](int i) {
                const TPuntVol& point = track.puntos[i];
                return !StoredWaypoint(point) && !taken.contains(i) &&
                       (!ofItsTime || std::abs(point.Temps - waypoint.Temps) < kSameMoment);
            };
            return NearestPoint(track, track.puntos[nearest].Coord, kOnePlace, suits, number);
        };
        // A waypoint whose time fits no free point still gets one by place alone. If a track
        // passes a place at 10:00 and at 11:00, a waypoint of 11:00 takes the later point, even if
        // it is listed first.
        int point = free(true);
        if (point < 0) point = free(false);
        if (point < 0) return false;
        taken.insert(point);
        points.push_back(point);
    }
    // `points` runs parallel to `waypoints`. KeepListing works on the point's waypoint, so
    // attaching comes first.
    for (int i = 0; i < waypoints.Numero(); i++) {
        TPuntVol& point = track.puntos[points[i]];
        point.Asocia_Baliza(waypoints[i]);
        KeepListing(point, waypoints[i], i);
    }
    track.recalcular = true;
    return true;
}

// False means cancelled. The last check catches a stop that came during the final track, after
// which the loop doesn't ask again.
bool RecalculateTracks(VectorP<TElementoGPS>& elements, TMonitorProc* monitor) {
    for (TElementoGPS& element : elements) {
        if (element.Tipo() != OBJ_Track) continue;
        if (TMonitorProc::HayStop(monitor)) return false;
        static_cast<TVolGPS&>(element).Recalculate(true, false, true, monitor);
    }
    return !TMonitorProc::HayStop(monitor);
}

// Tag beginnings that betray a kind, separated by "|". Null: the kind isn't looked for in KML.
struct Scent {
    TTipoObjetoGPS kind;
    const char *inGpx, *inKml;
};
// The GPX patterns are open at the end, so "<trk" meets "<trkpt", too. Those for KML end in ">" or
// a blank, which keeps longer tag names out. Smell_GPX_Adv takes a pattern's number for its row,
// so each row needs exactly one GPX pattern.
constexpr Scent kScents[] = {
    {OBJ_Track, "<trk", "<LineString>|<LineString |<gx:Track>|<gx:Track "},
    {OBJ_WaypointFile, "<wpt", "<Point>|<Point "},
    {OBJ_Route, "<rte", nullptr},
};

}  // namespace

bool TGestorGPXvarno::Lee(const TStringNomFitx& file, const TStringNomFitx& source,
                          VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor,
                          const char* extension, const char* options) {
    // A given `extension` replaces the file's own. Whatever is neither KML, KMZ, TCX nor CRS is
    // read as GPX.
    const auto is = [&](const char* format) {
        return extension ? !Dstrcmpi(extension, format) : file.es_extension(format);
    };
    const bool kml = is("kml") || is("kmz");
    VectorP<TElementoGPS> read;
    DString message;
    const XmlOutcome outcome = kml ? ReadKml(file, is("kmz"), source, read, message, monitor)
                                   : ReadGpx(file, is("tcx") || is("crs") ? XmlDialect::Tcx : XmlDialect::Gpx,
                                             read, message, monitor);
    damaged = outcome == XmlOutcome::Cut;
    for (int i = read.Numero() - 1; damaged && i >= 0; i--)  // the damage may lie before its first point
        if (read[i].Tipo() == OBJ_Track && !static_cast<TVolGPS&>(read[i]).NumeroPuntos()) read.Elimina(i);
    bool ok = outcome != XmlOutcome::Failed;
    // What was read so far is kept. Without the monitor, the stop that was already asked for can't
    // end the recalculation below as well and turn the result into a failure.
    if (kml && ok && TMonitorProc::HayStop(monitor)) {  // only the wait for its links was cancelled
        if (!read.Numero()) ok = FailAsCancelled(message);
        monitor = nullptr;
    }
    // A whole file without data is a success with a note, a cut one a failure.
    if (ok && read.Numero() == 0) {
        // "VarnoGPS could not read any useful data from %s"
        const DString nothing = DString().Dsprintf(PtrIdiomaDef->Vuelos[20506], file.c_str());
        if (damaged)
            ok = false, message = nothing;
        else
            AddNote(message, nothing);
    }
    // Merging comes before the recalculation and is told to do none itself, so tracks are worked
    // out once, with their waypoints attached.
    if (ok && merge && !kml) Fusiona_Trk_Wpts(read, false);
    if (ok && !options && !RecalculateTracks(read, monitor)) ok = FailAsCancelled(message);

    // This runs after a failure or a cancellation, too, so the caller gets whatever was read.
    for (TElementoGPS& element : read) {
        element.bits.modificado = false;
        element.bits.nuevo = element.bits.nuevo || kml || damaged;
        elements.Anyade(element);
    }
    // The caller's list owns the elements from here on, so they are let go without being deleted.
    read.Vacia(false);
    if (message.strlen()) error = message;
    return ok;
}

bool TGestorGPXvarno::Guarda(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
                             TMonitorProc* monitor) {
    if (file.es_extension("gpx")) return Guarda_GPX(file, elements, error, monitor);
    if (file.es_extension("kml")) return Guarda_KML(file, elements, error, monitor);
    if (file.es_extension("kmz")) return SaveKmz(file, elements, error, monitor);
    // "%s can't hold waypoints, routes and tracks together..."
    error.Dsprintf(PtrIdiomaDef->DudazUZI[20234], file.nom_fitx_ext().c_str());
    return false;
}

void TGestorGPXvarno::Fusiona_Trk_Wpts(VectorP<TElementoGPS>& elements, bool recalculate) {
    const auto* waypoints = OnlyOne<TBalizas>(elements, OBJ_WaypointFile);
    if (!waypoints) return;
    auto* route = OnlyOne<TRuta>(elements, OBJ_Route);
    auto* track = OnlyOne<TVolGPS>(elements, OBJ_Track);
    // The route is tried first, the track only if the route can't take them all. If neither can,
    // the waypoint file stays in the list.
    if (!(route && TakeAll(*route, *waypoints)) && !(track && AttachAll(*track, *waypoints))) return;
    elements.EliminaP(waypoints);
    if (track && recalculate) track->Recalculate();
}

// Within a chunk the order of the patterns decides, not their place in the file: for "a|b", a
// chunk with b before a gives 1. A file that can't be opened gives 0, as one without a match does.
int TGestorGPXvarno::Smell_GPX(const TStringNomFitx& name, const char* patterns) {
    if (name.es_extension("kmz")) return Smell_StrInZIP(name, "kml", patterns);
    constexpr size_t kChunk = 65536;
    TFicheroZKV file;
    if (!file.Abre(name, kReadText)) return 0;
    const DString list = patterns;
    const TPalabrasStr wanted(list, "|");
    std::string chunk;
    // As many bytes stay from the last chunk as the whole list has, which is no less than its
    // longest pattern. "<trk|<wpt" keeps 9, so "<t" at the end of one chunk still meets "rk" at
    // the start of the next.
    while (!file.eof()) {
        // a pattern may lie across
        chunk.erase(0, chunk.size() - std::min(chunk.size(), list.View().size()));
        const size_t kept = chunk.size();
        chunk.resize(kept + kChunk);
        const long long count = file.ReadUpTo(chunk.data() + kept, kChunk);
        if (count <= 0) break;
        chunk.resize(kept + size_t(count));
        for (int i = 0; i < wanted.Numero; i++)
            if (chunk.find(wanted[i]) != chunk.npos) return i + 1;
    }
    return 0;
}

// A kind without a row, or a route in KML, gives false without opening the file.
bool TGestorGPXvarno::Smell_GPX(const TStringNomFitx& file, TTipoObjetoGPS kind) {
    const auto scent = std::ranges::find(kScents, kind, &Scent::kind);
    if (scent == std::end(kScents)) return false;
    if (file.es_extension("gpx")) return Smell_GPX(file, scent->inGpx) > 0;
    return (file.es_extension("kml") || file.es_extension("kmz")) && scent->inKml &&
           Smell_GPX(file, scent->inKml) > 0;
}

// Adds one kind at most, even if the file holds several.
bool TGestorGPXvarno::Smell_GPX_Adv(const TStringNomFitx& file, VectorS<TTipoObjetoGPS>& kinds, TRectCoord&) {
    if (!file.es_extension("gpx")) return false;
    DString patterns;
    for (const Scent& scent : kScents) patterns << scent.inGpx << "|";
    if (const int found = Smell_GPX(file, patterns.c_str())) kinds.Anyade(kScents[found - 1].kind);
    return kinds.Numero() > 0;
}
