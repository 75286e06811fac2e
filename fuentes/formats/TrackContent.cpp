/*
 * Finds out what a track holds beside its positions, as a set of TrackContent bits, and puts such
 * a set into words. ContentOf for a track looks at what belongs to the whole of it and then adds
 * the bits of each point, which in turn include those of a waypoint stored there. Bits are only
 * ever added, except in NamesOf, which drops those that another name covers.
 */
#include "formats/TrackContent.h"

#include "elements/attachments/TContenedor.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/trk/TrkHeader.h"
#include "tracks/TVolGPS.h"
#include "tracks/flight/WindPass.h"

namespace {

// Notes on reading are kept among the extensions but don't count as content.
bool HasExtensions(const TContenedor* attached) {
    if (!attached || !attached->extensiones) return false;
    for (const TExtensionGPXcont& kept : *attached->extensiones)
        if (!IsNoteOnReading(kept.etiqueta.View())) return true;
    return false;
}

// Navigation sounds are passed over: a waypoint or track with nothing else attached counts as
// having no files.
bool HasUsersFiles(const TContenedor* attached) {
    if (!attached) return false;
    for (const TFitxCont& file : attached->fitxers)
        if (!IsNavigationSound(file.nombre)) return true;
    return false;
}

unsigned ContentOf(const TBaliza& waypoint) {
    // Being there is enough for HasWaypoints; the details need a text that isn't empty, or an
    // extension.
    unsigned content = HasWaypoints;
    for (const int text : {TBaliza::Description, TBaliza::Url, TBaliza::GpxComment, TBaliza::GpxType})
        if (*waypoint.GetSubString(text)) content |= HasWaypointDetails;
    if (HasUsersFiles(waypoint.Contenedor.get())) content |= HasFiles;
    if (HasExtensions(waypoint.Contenedor.get())) content |= HasWaypointDetails;
    return content;
}

// A value counts when it is more than the mark for none: a ground speed of 0 is no speed, and an
// altitude must pass IsAltitude.
unsigned ContentOf(const TPuntVol& point) {
    const auto when = [](bool has, unsigned content) { return has ? content : 0u; };
    unsigned content = when(HasTime(point), HasTimes) | when(IsAltitude(point.Altura()), HasAltitudes) |
                       when(point.TieneHRMPulso() || point.TieneRPMCadencia() || point.TieneTemperatura() ||
                                point.TieneRPMVelocidad(),
                            HasSensors) |
                       when(point.VelSuelo > 0, HasSpeeds) | when(HasClimbRate(point), HasClimbRates);
    if (const TDatosTramoTrack* section = point.DatosTramo()) {
        content |= when(section->Nombre.strlen() || HasChosenColour(point), HasSections);
        content |= when(bool(section->Contenedor), HasFiles);
    }
    // End marks are left out by StoredWaypoint. A place is worth a bit only where the waypoint is
    // not exactly at its point, since otherwise the point already tells it.
    if (const TBaliza* waypoint = StoredWaypoint(point))
        content |= ContentOf(*waypoint) | when(IsBeside(*waypoint, point), HasPlaces);
    // Texts of GPX and IGC files share one slot in the point, and IsIn tells them apart, so a
    // point has one kind at most. A GPX text that holds no more than a colour sets no bit.
    const std::string_view kept = KeptText(point);
    const bool gpx = KeptPointText::IsIn(kept);
    return content | when(KeptPointText::HasMoreThanColour(kept), HasGpxTexts) |
           when(!gpx && !kept.empty(), HasIgcTexts);
}

bool HasChosenPen(const TVolGPS& track) {
    // A fresh header has the usual width, so a track that still has it, with no width in metres
    // and no line style, has no pen of its own.
    const TrackHeader usual;
    return track.ancho != usual.ancho || track.ancho_metros > 0 || track.estilo_linea > 0 ||
           track.estilo_fichero.strlen();
}

}  // namespace

unsigned ContentOf(const TVolGPS& track) {
    unsigned content = track.comentarios.strlen() || track.nombre_corto.strlen() ? unsigned(HasNotes) : 0;
    if (HasEnteredDetails(track)) content |= HasDetails;
    if (HasChosenPen(track)) content |= HasPen;
    if (HasUsersFiles(track.Contenedor.get())) content |= HasFiles;
    if (HasKeptGpx(track)) content |= HasGpxTexts;
    if (HasOwnAirSpeeds(track) || HasOwnWinds(track)) content |= HasAirData;
    const ExportedPositions positions;
    bool anyPlaced = false;
    for (int i = 0; i < track.NumeroPuntos(); i++) {
        const TPuntVol& point = track.puntos[i];
        const unsigned ofPoint = ContentOf(point);
        const bool placed = positions.Has(point.Coord);
        anyPlaced |= placed;
        // Some watches note the time of a pause so, and nothing else.
        if (!placed && ofPoint & ~unsigned(HasTimes)) content |= HasUnplaced;
        // The first point has none before it to be joined to, so its mark is no break.
        content |= ofPoint | (i > 0 && !point.Estado.joined ? unsigned(HasBreaks) : 0);
    }
    // Past this line the track has points, but none with a position. It then counts as unplaced
    // even if its points have nothing but times, and its length can't be had from positions, so it
    // is content of its own.
    if (track.NumeroPuntos() == 0 || anyPlaced) return content;
    return content | HasUnplaced | (track.distancia > 0 ? unsigned(HasDistances) : 0);
}

DString NamesOf(unsigned content) {
    constexpr auto kTexts = TIdiomaDefGPS::DudazUZI;
    // "times", "altitudes", "heart rates, cadences and temperatures", "speeds and headings",
    // "airspeeds and winds", "sections", "waypoints", "details of waypoints", "attached files",
    // "notes and titles", "what other programs have written", "points without a position",
    // "climb rates", "distances", "details of the track", "styles"
    constexpr std::pair<unsigned, LanguageText> kNames[] = {{HasTimes, kTexts(20212)},
                                                            {HasAltitudes, kTexts(20213)},
                                                            {HasSensors, kTexts(20214)},
                                                            {HasSpeeds, kTexts(20215)},
                                                            {HasAirData, kTexts(20216)},
                                                            {HasBreaks | HasSections, kTexts(20217)},
                                                            {HasWaypoints, kTexts(20218)},
                                                            {HasWaypointDetails | HasPlaces, kTexts(20219)},
                                                            {HasFiles, kTexts(20220)},
                                                            {HasNotes, kTexts(20221)},
                                                            {HasGpxTexts | HasIgcTexts, kTexts(20222)},
                                                            {HasUnplaced, kTexts(20225)},
                                                            {HasClimbRates, kTexts(20230)},
                                                            {HasDistances, kTexts(20239)},
                                                            {HasDetails, kTexts(20242)},
                                                            {HasPen, kTexts(20224)}};
    DString names;
    // Who reads that waypoints are concerned needn't be told of their details. Times, waypoints
    // and places become "times, waypoints"; places without the waypoints bit are still named.
    if (content & HasWaypoints) content &= ~unsigned(HasWaypointDetails | HasPlaces);
    for (const auto& [part, text] : kNames) {
        if (!(content & part)) continue;
        names.AddCommaSical(", ");
        names << text.c_str();
    }
    return names;
}
