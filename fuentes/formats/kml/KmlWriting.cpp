/*
 * Writes tracks, routes and waypoint lists as one KML document, either plain or zipped as a KMZ.
 * Both public functions go through SaveDocument, which counts the steps for the monitor and runs a
 * KmlWriter on the open file. The writer streams XML through one sink: OpenFolder, OpenPlacemark
 * and OpenLine return with elements still open, and their callers close them by count, so each
 * number given to Close has to match the Opens before it. A stop or a failed sink sets stopped_,
 * which cuts the counted loops short but still lets the closing calls run.
 */
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "files/archives/TZipWrite.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/PlacedTexts.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlSink.h"
#include "formats/kml/KmlFiles.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/routes/TRuta.h"

namespace {

class KmlWriter {
public:
    KmlWriter(TFicheroZKV& file, TMonitorProc* monitor, int steps) : xml_(file), progress_(monitor, steps) {}

    bool Write(const TStringNomFitx& name, VectorP<TElementoGPS>& elements) {
        xml_.Open("kml");
        xml_.Attribute("xmlns", "http://www.opengis.net/kml/2.2");
        xml_.Attribute("xmlns:atom", "http://www.w3.org/2005/Atom");
        xml_.Open("Document");
        xml_.Text("name", name.nom_fitx_ext());
        for (TElementoGPS& element : elements) {
            if (element.Tipo() == OBJ_Track) AddTrack(static_cast<TVolGPS&>(element));
            if (element.Tipo() == OBJ_WaypointFile || element.Tipo() == OBJ_Route)
                AddFolder(static_cast<TBalizasBase&>(element));
        }
        // Document and kml are still open at this point; no Close here matches them, and
        // FinishOurs ends the output. After a stop it isn't called at all.
        return !stopped_ && xml_.FinishOurs();
    }

private:
    // True while writing may go on. stopped_ is sticky: once it is set, the || chain ends there
    // and no further step is counted.
    bool GoesOn() { return !(stopped_ = stopped_ || !xml_.Ok() || !progress_.Step()); }

    // Adds one "longitude,latitude[,altitude]" tuple, in KML's order, followed by end: a space
    // inside a line, nothing for a single point. A position that positions_ can't give is left out
    // whole, so a line simply skips that point.
    void Coord_a_StrKml(const TPuntoCoord& position, float altitude, const char* end) {
        constexpr int kDecimals = 15;
        double longitude = 0, latitude = 0;
        if (!positions_.Get(position, longitude, latitude)) return;
        RecordText& text = xml_.Scratch();
        (text.Fixed(longitude, kDecimals) << ',').Fixed(latitude, kDecimals);
        if (IsAltitude(altitude)) text << ',' << TruncInt(altitude);
        xml_.Content((text << end).View());
    }

    void AnyadePlacemark_Wpt(const TBaliza& waypoint) {
        xml_.Open("Placemark");
        DString name = waypoint.GetSubString(TBaliza::Name);
        // A nameless waypoint borrows the name of its first attached file; TieneHijos guards the
        // access to fitxers[0].
        if (!name.strlen() && waypoint.TieneHijos())
            name = waypoint.Contenedor->fitxers[0].nombre.nom_fitx_ext();
        xml_.Text("name", name);
        if (const char* url = waypoint.GetURL(); *url) {
            TItemXML link("atom:link");
            link.AddStr("href", url, true);
            xml_.Item(link);
        }
        xml_.Text("description", waypoint.GetSubString(TBaliza::Description));
        xml_.Open("Point");
        xml_.Open("coordinates");
        Coord_a_StrKml(waypoint.Coord, waypoint.Coord.alt, "");
        // Closes coordinates, Point and Placemark.
        Close(3);
    }

    void AddFolder(const TBalizasBase& list) {
        OpenFolder(list.nombre.nom_fitx_ext());
        for (const TBaliza& waypoint : list)
            if (GoesOn()) AnyadePlacemark_Wpt(waypoint);
        // A route is written twice in its folder: as waypoints, then as a line through them. The
        // line isn't counted as progress, because SaveDocument allows one step for each waypoint.
        if (list.Tipo() == OBJ_Route) {
            OpenPlacemark(static_cast<const TRuta&>(list), NameInGpx(list, list.nombre), nullptr);
            OpenLine();
            for (const TBaliza& waypoint : list) Coord_a_StrKml(waypoint.Coord, waypoint.Coord.alt, " ");
            Close(3);
        }
        xml_.Close();
    }

    // One line for each stretch between two breaks.
    void AddTrack(TVolGPS& track) {
        const std::span<const TPuntVol> points = track.puntos.Block();
        // A point that isn't joined to the one before starts a new line, except the very first.
        // The test compares addresses, so it needs references into this same block, not copies.
        const auto starts = [&](const TPuntVol& point) {
            return !point.Estado.joined && &point != points.data();
        };
        const bool broken = std::ranges::any_of(points, starts);
        const AltitudeSource source = ChosenAltitudeSource();
        const bool in_the_air = track.Vuelo_con_Alturas() && IsFlight(track);
        OpenPlacemark(track, NameInGpx(track, track.nombre), track.comentarios);
        if (broken) xml_.Open("MultiGeometry");
        OpenLine(in_the_air);
        for (const TPuntVol& point : points) {
            if (!GoesOn()) break;
            // Ends coordinates and LineString and opens the next pair. With joined flags 0 1 1 0 1
            // the track becomes two lines, of three and two points.
            if (starts(point)) Close(2), OpenLine(in_the_air);
            Coord_a_StrKml(point.Coord, FilledAltitude(point, source), " ");
        }
        // Closes coordinates, LineString and Placemark, plus MultiGeometry when it was opened: 3
        // or 4 elements.
        Close(3 + broken);
        AddWaypointsOf(track);
    }

    void AddWaypointsOf(const TVolGPS& track) {
        bool any = false;
        for (const TPuntVol& point : track.puntos)
            if (const TBaliza* waypoint = StoredWaypoint(point)) {
                // The folder is opened at the first waypoint found, so a track without waypoints
                // leaves no empty folder.
                if (!std::exchange(any, true)) OpenFolder(NameInGpx(track, track.nombre));
                AnyadePlacemark_Wpt(*waypoint);
            }
        if (any) xml_.Close();
    }

    void OpenFolder(const DString& name) {
        xml_.Open("Folder");
        xml_.Text("name", name);
    }

    void OpenPlacemark(const TTrackRutaBase& line, const DString& name, const char* description) {
        constexpr uint32_t kOpaque = 0xFF000000;
        xml_.Open("Placemark");
        xml_.Text("name", name);
        if (description) xml_.Text("description", description);
        xml_.Open("Style");
        xml_.Open("LineStyle");
        // KML colours are written aabbggrr. Setting the top byte makes the line opaque and also
        // guarantees eight digits without padding: 0x0000FF becomes ff0000ff.
        xml_.Value("color", DString().Dsprintf("%x", line.color.color | kOpaque).View());
        Close(2);
    }

    void OpenLine(bool in_the_air = false) {
        xml_.Open("LineString");
        xml_.Value("tessellate", "1");
        if (in_the_air) xml_.Value("altitudeMode", "absolute");  // else it lies on the ground
        xml_.Open("coordinates");
    }

    void Close(int elements) {
        while (elements-- > 0) xml_.Close();
    }

    XmlFileSink xml_;
    StepCounter progress_;
    const ExportedPositions positions_;
    bool stopped_ = false;
};

// target is the file written, name the title inside the document. They differ for a KMZ, where
// target is a temporary file.
bool SaveDocument(const TStringNomFitx& target, const TStringNomFitx& name, VectorP<TElementoGPS>& elements,
                  DString& error, TMonitorProc* monitor) {
    int steps = 0;
    for (TElementoGPS& element : elements)
        steps +=
            element.Tipo() == OBJ_Track ? static_cast<TVolGPS&>(element).NumeroPuntos() : element.Numero();
    return SaveFile(target, kWritePlainText, error, [&](TFicheroZKV& file) {
        PlacedTexts written(elements);
        // Write returns the same false for a stop and for a failed sink, so the monitor is asked
        // before the failure is reported as a cancellation.
        return KmlWriter(file, monitor, steps).Write(name, written.elements) ||
               (TMonitorProc::HayStop(monitor) && FailAsCancelled(error));
    });
}

}  // namespace

bool Guarda_KML(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
                TMonitorProc* monitor) {
    return SaveDocument(file, file, elements, error, monitor);
}

bool SaveKmz(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
             TMonitorProc* monitor) {
    const TStringNomFitx document = GestorArchivosTemporales.Nuevo("kml");
    bool saved = SaveDocument(document, file, elements, error, monitor);
    if (saved) {
        TZipWrite zip;
        DString reason;
        // The chain ends at the first step that fails, and reason is then appended to the message.
        // A failure in SaveDocument skips this block and keeps its own error.
        saved = zip.Create(file, reason) && zip.AddFile("doc.kml", document, reason, monitor) &&
                zip.CloseCreate(&reason);
        // "The file %s can't be written."
        if (!saved) error.Dsprintf(PtrIdiomaDef->DudazUZI[51], file.c_str()) << "\n" << reason;
    }
    // Reached on success and on failure alike, and only after the archive has taken in the
    // document.
    GestorArchivosTemporales.Fin(document);
    return saved;
}
