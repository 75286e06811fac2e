#include "formats/gpx/GpxReading.h"

#include <optional>

#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "files/markup/TGestorXML.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/SportNames.h"
#include "formats/TrackPoints.h"
#include "formats/trk/TrkHeader.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBalizas.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double kZeroCelsius = 273.15;

// Fills a track with points, from the attributes and children of their items.
class PointReader {
public:
    void StartSegment(const TVolGPS& track) { startsSegment_ = track.NumeroPuntos() > 0; }

    TPuntVol& Add(TVolGPS& track) {
        TPuntVol& point = track.puntos.Anyade();
        point.Coord.alt = kMissingAltitude;
        latitude_ = longitude_ = std::nullopt;
        if (std::exchange(startsSegment_, false)) {
            point.CreateDatosTramo().Color = TColoresIG::Siguiente_Color_Predeterminado_NoW();
            point.Estado.joined = false;
        }
        return point;
    }

    void TakeGpx(TPuntVol& point, const TItemXML& item) {
        const std::string_view name = item.Nombre.Vista(), value = item.Valor.Vista();
        if (value.empty()) return;
        if (name == "lat") return Place(point, latitude_, value);
        if (name == "lon") return Place(point, longitude_, value);
        if (name == "ele") return point.SetAlturaGPS(float(ParseReal(value)));
        if (name == "time") return void(point.Temps = ParseIsoTime(item.Valor));
        if (name == "sat") return void(point.Estado.satellites = int8_t(ParseInt(value)));
        if (name == "cmt") return point.CreateBaliza().SetSubString(TBaliza::Name, item.Valor);
        if (name == "sym") return point.CreateBaliza().SetSubString(TBaliza::Symbol, item.Valor);
    }

    // Of any item below "extensions".
    static void Lee_Subitem_GPX_Extensions(TPuntVol& point, const TItemXML& item) {
        for (int i = 0; i < item.Numero(); i++) Lee_Subitem_GPX_Extensions(point, item[i]);
        const std::string_view name = WithoutPrefix(item.Nombre.Vista()), value = item.Valor.Vista();
        if (value.empty()) return;
        if (name == "hr") return point.SetHRMPulso(ParseInt(value));
        if (name == "cad") return point.SetRPMCadencia(ParseInt(value));
        if (name == "atemp") return point.SetTemperatura(float(ParseReal(value) + kZeroCelsius));
        if (name == "rpmvel") point.SetRPMVelocidad(float(ParseReal(value)));
    }

    // Of the children of "Position" and "HeartRateBpm" too.
    void TakeTcx(TPuntVol& point, const TItemXML& item) {
        const std::string_view name = item.Nombre.Vista(), value = item.Valor.Vista();
        if (value.empty()) return;
        if (name == "Time") return void(point.Temps = ParseIsoTime(item.Valor));
        if (name == "LatitudeDegrees") return Place(point, latitude_, value);
        if (name == "LongitudeDegrees") return Place(point, longitude_, value);
        if (name == "AltitudeMeters") return void(point.Coord.alt = float(ParseReal(value)));
        if (name == "DistanceMeters") return void(point.DistAcum = ParseReal(value));
        if (name == "Value") return point.SetHRMPulso(ParseInt(value));
        if (name == "Cadence") return point.SetRPMCadencia(ParseInt(value));
    }

private:
    void Place(TPuntVol& point, std::optional<double>& coordinate, std::string_view degrees) {
        coordinate = ParseReal(degrees);
        if (latitude_ && longitude_) ImportPosition(shift_, *longitude_, *latitude_, point.Coord);
    }

    const TCambioDatum shift_{kWgs84, kInternalDatum};
    std::optional<double> latitude_, longitude_;
    bool startsSegment_ = false;
};

// A turn or a place of a TCX course, which belongs to the track's point of that time.
struct TGarminCoursePoint {
    TVolGPS* track;
    double time = 0;
    DString name;
    int type = 0;

    void Lee_SubItem_XML(const TItemXML& item) {
        if (item.Nombre == "Time") time = ParseIsoTime(item.Valor);
        if (item.Nombre == "Name") name = item.Valor;
        if (item.Nombre == "PointType") type = TGarminIcons::Busca_GarminCourseTCX_ID(item.Valor);
    }

    void Link() const {
        const int index = time > 0 ? track->Posicion_TiempoI(TTemps(time), false) : -1;
        if (track->PuntoExiste(index))
            track->puntos[index].Asocia_Icono_Descr("garmin_edge.zip", DString() << type, name);
    }
};

// One reading of a file. The parser's object for an item is the role that it plays, and each role stands for
// the latest element of its kind: so no nesting of tags can lead to an element that has gone or moved.
class TEstadoLecturaGPX {
public:
    TEstadoLecturaGPX(XmlDialect dialect, VectorP<TElementoGPS>& elements)
        : dialect_(dialect), elements_(elements) {}

    XmlOutcome Read(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
        TGestorXML parser;
        parser.Usuario = this;
        parser.EvNewItem = EvOnNewItemCJT;
        parser.EvNewProp = EvOnNewPropCJT;
        parser.EvEndItem = EvOnEndItemCJT;
        TItemXML rest;
        const char* root = dialect_ == XmlDialect::Gpx ? "gpx" : "TrainingCenterDatabase";
        const XmlOutcome outcome = ParseXml(parser, file, root, rest, error, monitor);
        if (outcome != XmlOutcome::Failed) Finish();
        return outcome;
    }

private:
    enum Role : intptr_t { None, Track, Point, Sensors, Route, Waypoint, CoursePoint };

    static Role RoleOf(void* object) { return Role(reinterpret_cast<intptr_t>(object)); }

    static void* EvOnNewItemCJT(void* user, void* parent, const TItemXML& tag) {
        auto& self = *static_cast<TEstadoLecturaGPX*>(user);
        const std::string_view name = tag.Nombre.Vista();
        const bool gpx = self.dialect_ == XmlDialect::Gpx;
        return reinterpret_cast<void*>(gpx ? self.OpenGpx(RoleOf(parent), name)
                                           : self.OpenTcx(RoleOf(parent), name));
    }

    static int EvOnNewPropCJT(void* user, void* object, TItemXML& item, bool&, long long begin,
                              long long end) {
        static_cast<TEstadoLecturaGPX*>(user)->Take(RoleOf(object), item, begin, end);
        return 0;
    }

    static void EvOnEndItemCJT(void* user, void* object) {
        auto& self = *static_cast<TEstadoLecturaGPX*>(user);
        if (RoleOf(object) == Track) self.track_->puntos.Compacta();
        if (RoleOf(object) == Waypoint) self.EndWaypoint();
    }

    Role OpenGpx(Role parent, std::string_view name) {
        if (parent == Point) return name == "extensions" ? Sensors : None;
        if (parent == Sensors) return Sensors;
        if (point_) return None;
        if (parent == Track && name == "trkpt") return StartPoint();
        if (parent == Track && name == "trkseg") return StartSegment();
        if (parent == Route && name == "rtept") return StartWaypoint(*route_);
        if (name == "trk") return StartTrack();
        if (name == "rte") return route_ = &Append<TRuta>(), Route;
        if (name != "wpt") return None;
        if (!waypoints_) waypoints_ = &Append<TBalizas>();
        return StartWaypoint(*waypoints_);
    }

    Role OpenTcx(Role parent, std::string_view name) {
        if (parent == Point) return name == "Position" || name == "HeartRateBpm" ? Point : None;
        if (point_) return None;
        if (name == "Activity" || name == "Course") return StartTrack();
        if (parent != Track) return None;
        if (name == "Trackpoint") return StartPoint();
        if (name == "Lap") return StartSegment();
        if (name == "CoursePoint") return coursePoints_.push_back({track_, 0, {}, 0}), CoursePoint;
        return name == "Track" ? Track : None;
    }

    void Take(Role role, TItemXML& item, long long begin, long long end) {
        switch (role) {
            case Point:
                if (dialect_ == XmlDialect::Gpx) return points_.TakeGpx(*point_, item);
                return points_.TakeTcx(*point_, item);
            case Sensors:
                return PointReader::Lee_Subitem_GPX_Extensions(*point_, item);
            case Track:
                if (!std::exchange(point_, nullptr)) track_->Lee_SubItem_XML(item, dialect_);
                return;
            case Route:
                if (item.Nombre == "rtept") return EndWaypoint();
                if (route_->Lee_SubItem_GPX(item)) route_->nombre = NameFromFile(route_->nombre);
                return;
            case Waypoint:
                if (bool extended = false; waypoint_)
                    waypoint_->Lee_SubItem_GPX(item, found_, plainSymbols_, extended, begin, end);
                return;
            case CoursePoint:
                return coursePoints_.back().Lee_SubItem_XML(item);
            case None:
                return;
        }
    }

    template <class Element>
    Element& Append() {
        auto element = std::make_unique<Element>();
        elements_.Anyade(element.get());
        made_.push_back(element.get());
        return *element.release();
    }

    Role StartTrack() {
        track_ = &Append<TVolGPS>();
        *track_->Category(CAMPO_CategoryActivity) = kActivityWalking;  // unless its user has said more
        return StartSegment();
    }

    Role StartSegment() { return points_.StartSegment(*track_), Track; }

    Role StartPoint() {
        point_ = &points_.Add(*track_);
        return Point;
    }

    Role StartWaypoint(TBalizasBase& list) {
        waypoint_ = std::make_unique<TBaliza>(&list);
        list_ = &list;
        found_ = 0;
        return Waypoint;
    }

    void EndWaypoint() {
        std::unique_ptr<TBaliza> waypoint = std::move(waypoint_);
        if (!waypoint || (found_ & TBaliza::FoundPosition) != TBaliza::FoundPosition) return;
        waypoint->Coord.Convierte_Datum(kWgs84, kInternalDatum);
        list_->Anyade(*waypoint.release(), -1, false);
    }

    void Finish() {
        if (point_) track_->puntos.EliminaUltim();  // the file ends within it
        for (TElementoGPS* element : made_) {
            if (element->Tipo() != OBJ_Track) continue;
            auto& track = static_cast<TVolGPS&>(*element);
            track.VerificaCamposExtra();
            track.VerificaComentarios();
        }
        for (const TGarminCoursePoint& coursePoint : coursePoints_) coursePoint.Link();
        if (!waypoints_) return;
        waypoints_->defaultSymbols = plainSymbols_;
        waypoints_->EndReadGPX();
    }

    const XmlDialect dialect_;
    VectorP<TElementoGPS>& elements_;
    std::vector<TElementoGPS*> made_;

    TVolGPS* track_ = nullptr;
    TPuntVol* point_ = nullptr;  // while its item is open; nothing else starts meanwhile
    PointReader points_;
    std::vector<TGarminCoursePoint> coursePoints_;

    TRuta* route_ = nullptr;
    TBalizas* waypoints_ = nullptr;
    std::unique_ptr<TBaliza> waypoint_;  // joins `list_` once it is whole
    TBalizasBase* list_ = nullptr;
    int found_ = 0;
    bool plainSymbols_ = true;
};

bool EndsWithRoot(TFicheroZKV& file, const char* root) {
    constexpr long long kTail = 1024;
    const long long start = std::max(file.FileSize64() - kTail, 0LL);
    std::string tail(size_t(file.FileSize64() - start), '\0');
    if (!file.LeeBytesPos(start, tail.data(), std::ssize(tail))) return true;
    std::erase(tail, '\0');  // of UTF-16
    return tail.find(std::string("/") + root + ">") != tail.npos;
}

}  // namespace

XmlOutcome ParseXml(TGestorXML& parser, const TStringNomFitx& name, const char* root, TItemXML& tree,
                    DString& error, TMonitorProc* monitor) {
    TFicheroZKV file;
    DString reason;
    if (file.Abre(name, kReadText, &reason, monitor) && parser.Lee(file, tree, reason, monitor))
        return XmlOutcome::Whole;
    if (TMonitorProc::HayStop(monitor)) return FailAsCancelled(error), XmlOutcome::Failed;
    if (!file.Abierto() || EndsWithRoot(file, root)) return error = reason, XmlOutcome::Failed;
    NoteEarlyEnd(error, name);
    return XmlOutcome::Cut;
}

XmlOutcome ReadGpx(const TStringNomFitx& file, XmlDialect dialect, VectorP<TElementoGPS>& elements,
                   DString& error, TMonitorProc* monitor) {
    return TEstadoLecturaGPX(dialect, elements).Read(file, error, monitor);
}

bool TVolGPS::Lee_SubItem_XML(const TItemXML& item, XmlDialect dialect) {
    if (item.Nombre == (dialect == XmlDialect::Gpx ? "type" : "Sport")) TakeSport(*this, item.Valor.Vista());
    if (dialect != XmlDialect::Gpx) return false;
    if (item.Nombre == "link") enlace = item["href"];
    if (item.Nombre == "extensions") ReadEnteredRecords(*this, item[kEnteredTag], nombre);
    if (item.Nombre == "desc") return comentarios = item.Valor, true;
    if (item.Nombre != "name") return false;
    if (!nombre.strlen()) nombre = NameFromFile(item.Valor);
    return true;
}

bool TVolGPS::Lee_GPX(TItemXML& trk, DString&) {
    PointReader reader;
    const auto readPoint = [&](const TItemXML& item) {
        if (item.Nombre != "trkpt" || !*item["lat"] || !*item["lon"]) return;
        TPuntVol& point = reader.Add(*this);
        for (int i = 0; i < item.Numero(); i++) {
            reader.TakeGpx(point, item[i]);
            if (item[i].Nombre == "extensions") PointReader::Lee_Subitem_GPX_Extensions(point, item[i]);
        }
    };
    for (int i = 0; i < trk.Numero(); i++) {
        if (Lee_SubItem_XML(trk[i], XmlDialect::Gpx) || trk[i].Nombre != "trkseg") continue;
        reader.StartSegment(*this);
        for (int k = 0; k < trk[i].Numero(); k++) readPoint(trk[i][k]);
    }
    VerificaCamposExtra();
    recalcular = true;
    Recalculate();
    return true;
}
