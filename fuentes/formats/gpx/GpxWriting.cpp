#include "formats/gpx/GpxWriting.h"

#include <algorithm>

#include "base/TMonitorProc.h"
#include "formats/FileWork.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlNames.h"
#include "formats/gpx/XmlSink.h"
#include "formats/trk/TrkHeader.h"
#include "geo/plane/TRectIGd.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr const char* kGpx = "http://www.topografix.com/GPX/1/1";
constexpr const char* kSchemaInstance = "http://www.w3.org/2001/XMLSchema-instance";
constexpr const char* kPointExtension = "http://www.garmin.com/xmlschemas/TrackPointExtension/v1";
constexpr const char* kGpxSchemas =
    "http://www.topografix.com/GPX/1/1 http://www.topografix.com/GPX/1/1/gpx.xsd "
    "http://www.garmin.com/xmlschemas/GpxExtensions/v3 http://www.garmin.com/xmlschemas/GpxExtensionsv3.xsd "
    "http://www.garmin.com/xmlschemas/TrackPointExtension/v1 "
    "http://www.garmin.com/xmlschemas/TrackPointExtensionv1.xsd";
constexpr const char* kTcx = "http://www.garmin.com/xmlschemas/TrainingCenterDatabase/v2";
constexpr const char* kTcxSchemas =
    "http://www.garmin.com/xmlschemas/TrainingCenterDatabase/v2 "
    "http://www.garmin.com/xmlschemas/TrainingCenterDatabasev2.xsd";

constexpr int kDegreeDecimals = 6;
constexpr double kZeroCelsius = 273.15;

void AddLink(TItemXML& parent, const char* address, const char* text) {
    TItemXML& link = *parent.NewItem("link");
    link.AddStr("href", address, true);
    link.AddStr("text", text);
}

// Points as "trkpt", "Trackpoint" and "CoursePoint". Those without a position are left out.
class PointWriter {
public:
    explicit PointWriter(XmlSink& xml) : xml_(xml) {}

    bool Locate(const TPuntVol& point) { return positions_.Get(point.Coord, longitude_, latitude_); }

    // These write the point that was located.
    void GpxPoint(const TPuntVol& point) {
        xml_.Open("trkpt");
        xml_.Attribute("lat", Fixed(latitude_, kDegreeDecimals));
        xml_.Attribute("lon", Fixed(longitude_, kDegreeDecimals));
        if (const float altitude = point.Altura(source_); IsAltitude(altitude))
            xml_.Value("ele", xml_.Scratch().Shortest(altitude).View());
        Time("time", point);
        if (const TBaliza* waypoint = StoredWaypoint(point)) {
            if (const char* name = waypoint->GetSubString(TBaliza::Name); *name) xml_.Text("cmt", name);
            if (const char* symbol = waypoint->GetSubString(TBaliza::Symbol); *symbol)
                xml_.Text("sym", symbol);
        }
        if (point.Estado.satellites >= 0) xml_.Value("sat", Fixed(point.Estado.satellites, 0));
        Guarda_Subitem_GPX_Extensions(point);
        xml_.Close();
    }

    void TcxPoint(const TPuntVol& point) {
        xml_.Open("Trackpoint");
        Time("Time", point);
        TcxPosition();
        if (const float altitude = point.Altura(source_); IsAltitude(altitude))
            xml_.Value("AltitudeMeters", Fixed(altitude, 6));
        xml_.Value("DistanceMeters", Fixed(std::max(point.DistAcum, 0.0), 2));
        xml_.Close();
    }

    void CoursePoint(const TPuntVol& point, int type, const DString& name) {
        xml_.Open("CoursePoint");
        xml_.Text("Name", name);
        Time("Time", point);
        TcxPosition();
        xml_.Value("PointType", TGarminIcons::Busca_GarminCourseTCX_Str(type));
        xml_.Close();
    }

private:
    std::string_view Fixed(double value, int decimals) {
        return xml_.Scratch().Fixed(value, decimals).View();
    }

    void Time(const char* name, const TPuntVol& point) {
        if (HasTime(point)) xml_.Value(name, xml_.Scratch().IsoTime(point.Temps).View());
    }

    void TcxPosition() {
        xml_.Open("Position");
        xml_.Value("LatitudeDegrees", Fixed(latitude_, kDegreeDecimals));
        xml_.Value("LongitudeDegrees", Fixed(longitude_, kDegreeDecimals));
        xml_.Close();
    }

    void Guarda_Subitem_GPX_Extensions(const TPuntVol& point) {
        if (!point.TieneTemperatura() && !point.TieneHRMPulso() && !point.TieneRPMCadencia()) return;
        xml_.Open("extensions");
        xml_.Open("gpxtpx:TrackPointExtension");
        if (point.TieneTemperatura())
            xml_.Value("gpxtpx:atemp", Fixed(point.GetTemperatura() - kZeroCelsius, 2));
        if (point.TieneHRMPulso()) xml_.Value("gpxtpx:hr", Fixed(point.GetHRMPulso(), 0));
        if (point.TieneRPMCadencia()) xml_.Value("gpxtpx:cad", Fixed(point.GetRPMCadencia(), 0));
        xml_.Close();
        xml_.Close();
    }

    XmlSink& xml_;
    const ExportedPositions positions_;
    const AltitudeSource source_ = ChosenAltitudeSource();
    double longitude_ = 0, latitude_ = 0;
};

// Goes on in the open segment, which may be `filled` already, and ends the last one. Each break and each
// section of the user's starts another.
bool Guarda_GPX_TrkSeg(XmlSink& xml, std::span<const TPuntVol> points, bool filled, StepCounter& progress) {
    PointWriter writer(xml);
    bool starts = false;
    for (const TPuntVol& point : points) {
        starts |= !point.Estado.joined || point.DatosTramo();
        if (writer.Locate(point)) {
            if (std::exchange(starts, false) & std::exchange(filled, true)) xml.Close(), xml.Open("trkseg");
            writer.GpxPoint(point);
        }
        if (!xml.Ok() || !progress.Step()) return false;
    }
    if (!filled) xml.Content("");  // a recording goes on before the end tag
    xml.Close();
    return true;
}

// The children of a "trk".
bool WriteTrack(XmlSink& xml, const TVolGPS& track, const TStringNomFitx& name, StepCounter& progress) {
    TItemXML texts;
    texts.AddStr("name", NameForFile(name));
    if (track.comentarios.strlen()) texts.AddStr("desc", track.comentarios);
    if (track.enlace.strlen()) AddLink(texts, track.enlace, track.enlace);
    AddEntered(*texts.NewItem("extensions"), EnteredRecords(track));
    for (int i = 0; i < texts.Numero(); i++) xml.Item(texts[i]);
    xml.Open("trkseg");
    return Guarda_GPX_TrkSeg(xml, track.puntos.Bloque(), false, progress);
}

bool WriteWaypoints(XmlSink& xml, const TBalizasBase& waypoints, DString& note, StepCounter& progress) {
    for (const TBaliza& waypoint : waypoints) {
        TItemXML parent;
        if (!waypoint.Guarda_GPX(parent, "wpt", note) || !progress.Step()) return false;
        for (int i = 0; i < parent.Numero(); i++) xml.Item(parent[i]);
    }
    return true;
}

bool WriteElement(XmlSink& xml, TElementoGPS& element, DString& note, StepCounter& progress) {
    if (element.Tipo() == OBJ_Balizas)
        return WriteWaypoints(xml, static_cast<TBalizas&>(element), note, progress);
    if (element.Tipo() == OBJ_Ruta) {
        TItemXML route("rte");
        if (!static_cast<TRuta&>(element).Guarda_GPX(route, nullptr)) return false;
        xml.Item(route);
        return true;
    }
    xml.Open("trk");
    if (!WriteTrack(xml, static_cast<TVolGPS&>(element), element.nombre, progress)) return false;
    xml.Close();
    return true;
}

bool EndDocument(XmlFileSink& xml, bool complete, DString& error, const TMonitorProc* monitor) {
    return complete ? xml.Finish() : TMonitorProc::HayStop(monitor) && FailAsCancelled(error);
}

}  // namespace

void Anyade_Items_GPX_Varno(TItemXML& gpx) {
    gpx.AddStr("xmlns", kGpx, true);
    gpx.AddStr("creator", "VarnoGPS", true);
    gpx.AddStr("version", "1.1", true);
    gpx.AddStr("xmlns:xsi", kSchemaInstance, true);
    gpx.AddStr("xsi:schemaLocation", kGpxSchemas, true);
    gpx.AddStr("xmlns:gpxtpx", kPointExtension, true);
}

void Anyade_Items_GPX_Varno(TItemXML& gpx, const TTempsUTC& time, const TRectIGd& bounds) {
    Anyade_Items_GPX_Varno(gpx);
    TItemXML& metadata = *gpx.NewItem("metadata");
    AddLink(metadata, HostAddress(HOST_Web), "VarnoGPS");
    metadata.AddStr("time", Set_Temps_GPX(time));
    XmlTreeSink xml(metadata);
    const auto limit = [&](const char* name, double degrees) {
        xml.Attribute(name, xml.Scratch().Fixed(degrees, kDegreeDecimals).View());
    };
    xml.Open("bounds");
    limit("maxlat", std::max(bounds.top, bounds.bottom));
    limit("maxlon", bounds.right);
    limit("minlat", std::min(bounds.top, bounds.bottom));
    limit("minlon", bounds.left);
}

bool TGestorGPXvarno::Guarda_GPX(const TStringNomFitx& name, VectorP<TElementoGPS>& elements, DString& error,
                                 TMonitorProc* monitor) {
    int steps = 0;
    for (TElementoGPS& element : elements)
        steps +=
            element.Tipo() == OBJ_Track ? static_cast<TVolGPS&>(element).NumeroPuntos() : element.Numero();
    StepCounter progress(monitor, steps);
    DString note;
    const bool saved = SaveFile(name, kWritePlainText, error, [&](TFicheroZKV& file) {
        TItemXML root("gpx");
        Anyade_Items_GPX_Varno(root);
        XmlFileSink xml(file);
        xml.OpenLike(root);
        bool complete = true;
        for (const TTipoObjetoGPS kind : {OBJ_Balizas, OBJ_Ruta, OBJ_Track})  // as the schema wants them
            for (TElementoGPS& element : elements)
                complete = complete && (element.Tipo() != kind || WriteElement(xml, element, note, progress));
        return EndDocument(xml, complete, error, monitor);
    });
    if (saved && note.strlen()) AddNote(error, note.c_str() + note.Vista().starts_with('@'));
    return saved;
}

void TVolGPS::Guarda_GPX(TItemXML& trk) const {
    XmlTreeSink xml(trk);
    StepCounter progress(nullptr, 0);
    WriteTrack(xml, *this, nombre, progress);
}

bool TVolGPS::Guarda_GPX(TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    return WriteGpxTrackDocument(file, *this, true, error, monitor);
}

bool WriteGpxTrackDocument(TFicheroZKV& file, TVolGPS& track, bool withMetadata, DString& error,
                           TMonitorProc* monitor) {
    TItemXML root("gpx");
    if (withMetadata) {
        TRectCoord extent;
        TRectIGd bounds;
        TTempsUTC now;
        track.Incre_Extremos(extent);
        extent.Exporta_LatLon84(bounds);
        now.Set_Ahora();
        Anyade_Items_GPX_Varno(root, now, bounds);
    } else {
        Anyade_Items_GPX_Varno(root);
    }
    XmlFileSink xml(file);
    StepCounter progress(monitor, track.NumeroPuntos());
    xml.OpenLike(root);
    xml.Open("trk");
    const bool complete =
        WriteTrack(xml, track, file.IsFilePersistent() ? file.Nombre() : track.nombre, progress);
    return EndDocument(xml, complete, error, monitor);
}

// It goes on behind the last whole point, also in a file that was cut.
bool AppendToGpx(TFicheroZKV& file, const TVolGPS& track, int first) {
    constexpr long long kLongestTail = 4096;
    const long long start = std::max(file.FileSize64() - kLongestTail, 0LL);
    std::string tail(size_t(file.FileSize64() - start), '\0');
    if (!file.LeeBytesPos(start, tail.data(), std::ssize(tail))) return false;
    size_t end = tail.rfind("</trkseg>");
    const size_t point = tail.rfind("</trkpt>");
    if (point != tail.npos && (end == tail.npos || point > end)) end = point + std::strlen("</trkpt>");
    if (end == tail.npos) return false;
    end = tail.find_last_not_of(" \r\n", end - 1) + 1;

    if (!file.Posicionate64(start + static_cast<long long>(end)) || !(RecordText() << kLineEnd).WriteTo(file))
        return false;

    XmlFileSink xml(file, {"gpx", "trk", "trkseg"});
    StepCounter progress(nullptr, 0);
    if (first == 0) xml.Close(), xml.Open("trkseg");
    return Guarda_GPX_TrkSeg(xml, track.puntos.Bloque().subspan(size_t(first)), first > 0, progress) &&
           xml.Finish() && file.SetEndOfFile();
}

bool WriteCourse(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    XmlFileSink xml(file);
    xml.Open("TrainingCenterDatabase");
    xml.Attribute("xmlns", kTcx);
    xml.Attribute("xmlns:xsi", kSchemaInstance);
    xml.Attribute("xsi:schemaLocation", kTcxSchemas);
    xml.Open("Courses");
    xml.Open("Course");
    xml.Text("Name", file.Nombre().nom_fitx_sinext());
    xml.Open("Lap");
    xml.Value("TotalTimeSeconds", xml.Scratch().Fixed(track.Duracion(), 2).View());
    xml.Value("DistanceMeters", xml.Scratch().Fixed(std::max(track.Distancia_Total(), 0.0), 2).View());
    xml.Value("Intensity", "Active");
    xml.Close();

    PointWriter writer(xml);
    StepCounter progress(monitor, track.NumeroPuntos());
    xml.Open("Track");
    for (const TPuntVol& point : track.puntos) {
        if (writer.Locate(point)) writer.TcxPoint(point);
        if (!xml.Ok() || !progress.Step()) return EndDocument(xml, false, error, monitor);
    }
    xml.Close();

    int type = 0;
    DString name;
    for (const TPuntVol& point : track.puntos)
        if (point.Hay_Icono_Course_Garmin(type, name) && HasTime(point) && writer.Locate(point))
            writer.CoursePoint(point, type, name);
    return xml.Finish();
}

bool TPuntVol::Hay_Icono_Course_Garmin(int& type, DString& name) const {
    const TBaliza* waypoint = StoredWaypoint(*this);
    if (!waypoint) return false;
    TStringNomFitx symbol = waypoint->GetSubString(TBaliza::Symbol);
    if (symbol.strstr("garmintrack") < 0 && symbol.strstr("garmin_edge") < 0) return false;
    symbol.Sustituye('!', '/');
    type = symbol.nom_fitx_sinext().atoi();
    name = waypoint->GetSubString(TBaliza::Name);
    return true;
}
