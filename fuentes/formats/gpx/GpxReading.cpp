/*
 * Turns GPX and TCX documents into tracks, routes and waypoint lists. The XML parser calls back as
 * items open, deliver their contents and end; opening an item gives it a role, and what it
 * delivers goes to the current element of that role. PointReader fills the points and splits
 * tracks into sections; a point is complete when its own item reaches the track. What needs whole
 * tracks, such as placing course points by time, waits for Finish. Lee_GPX feeds the same
 * PointReader from a tree that has already been read, without the callbacks.
 */
#include "formats/gpx/GpxReading.h"

#include <algorithm>
#include <optional>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/SportNames.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/GpxWriting.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlNames.h"
#include "formats/trk/TrkHeader.h"
#include "formats/trk/TrkPoints.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/TBalizas.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Fills a track with points, from the attributes and children of their items.
class PointReader {
public:
    // Only raises a flag, which the next point takes down, so an empty segment makes no section.
    // The first segment of a track needs no mark, as nothing comes before it.
    void StartSegment(const TVolGPS& track) { startsSegment_ = track.NumeroPuntos() > 0; }
    void StartLap(const TVolGPS& track) {
        // Must be read before it is set again below: EndTcxPoint takes the flag down at the lap's
        // first new point, so one that is still up means that none came.
        afterRest_ = startsLap_;  // the lap before has no points
        lapStart_ = track.NumeroPuntos();
        startsLap_ = lapStart_ > 0;
        // Cleared by the first lap of a track, when there are no points yet; later laps leave it,
        // so one measured point counts for the whole track.
        measured_ &= startsLap_;
        lapLength_ = 0;
    }

    // The lap itself, or what it tells before its points. In a pool some watches measure whole laps only:
    // then its points share that length by their times.
    void TakeLap(TVolGPS& track, const TItemXML& item) {
        if (item.Nombre == "DistanceMeters") lapLength_ = ParseReal(item.Value.View());
        // The lap's length comes before its points, but the "Lap" item itself after them, and only
        // then can the length be shared out.
        if (item.Nombre != "Lap" || measured_ || lapStart_ >= track.NumeroPuntos()) return;
        const double before = lapStart_ > 0 ? track.puntos[lapStart_ - 1].DistAcum : 0;
        const double start = track.puntos[lapStart_].Temps, seconds = track.puntos.Last().Temps - start;
        for (int i = lapStart_; i < track.NumeroPuntos(); i++) {
            TPuntVol& point = track.puntos[i];
            // If the lap before ended at 400 m and this one has 50 m in 100 s, a point at 25 s
            // gets 400 + 0.25 * 50 = 412.5. A lap without duration gives its whole length to each
            // of its points.
            const double share = seconds > 0 ? std::clamp((point.Temps - start) / seconds, 0.0, 1.0) : 1;
            point.DistAcum = before + share * lapLength_;
        }
    }

    TPuntVol& Add(TVolGPS& track) {
        TPuntVol& point = track.puntos.Anyade();
        point.Coord.alt = kMissingAltitude;
        // Otherwise the latitude of this point could be paired with the longitude of the one
        // before.
        latitude_ = longitude_ = std::nullopt;
        if (std::exchange(startsSegment_, false)) {
            const TColorIG colour = TColoresIG::Siguiente_Color_Predeterminado_NoW();
            point.CreateSectionData().Color = colour;
            // Noted as a colour that was picked here, so that it can be told from one that the
            // file gives.
            kept_.AddColour(colour);
            point.Estado.joined = false;
        }
        return point;
    }

    // Whatever is understood returns early; what reaches the end is kept as text with the point.
    // "extensions" do both: their values are taken and the whole item is kept as well.
    void TakeGpx(TPuntVol& point, const TItemXML& item) {
        const std::string_view name = item.Nombre.View(), value = item.Value.View();
        if (name == "extensions") {
            TakeSensorValues(point, item);
            TakeOwn(point, DString(item[kEnteredTag]));
            return kept_.Add(item);
        }
        if (name == "lat") return Place(point, latitude_, value);
        if (name == "lon") return Place(point, longitude_, value);
        // After "lat" and "lon", which are attributes themselves. An item without a value still
        // counts if it has children.
        if (item.IsAttribute || (value.empty() && !item.Numero())) return;
        if (name == "ele") {
            if (HasDigits(value)) point.SetAlturaGPS(float(ParseReal(value)));
            return;
        }
        if (name == "time") return void(point.Temps = ParseIsoTime(item.Value));
        if (name == "sat") return void(point.Estado.satellites = int8_t(ParseInt(value)));
        if (name == "cmt") return point.CreateWaypoint().SetSubString(TBaliza::Name, item.Value);
        if (name == "sym")
            return point.CreateWaypoint().SetSubString(TBaliza::Symbol,
                                                       GarminIcons.Busca_StrIconMapsource(item.Value));
        if (name == kEnteredTag) return TakeOwn(point, item.Value);
        if (name.find(':') != name.npos) TakeSensorValues(point, item);  // as in version 1.0
        kept_.Add(item);
    }

    // The collector is shared by all points, so it has to be emptied into each one before the next
    // begins.
    void EndPoint(TPuntVol& point) { SetKeptText(point, kept_.Take()); }

    // The last point is complete. A lap is a section that begins where the one before ends.
    void EndTcxPoint(TVolGPS& track) {
        const int last = track.NumeroPuntos() - 1;
        // A distance below 0 means that none was given. Once this is set, TakeLap no longer
        // spreads lap lengths over the track.
        measured_ |= track.puntos[last].DistAcum >= 0 || track.puntos[last].Coord.Rellenado();
        if (last < 1) return;
        const TPuntVol &first = track.puntos[0], &before = track.puntos[last - 1];
        TPuntVol& point = track.puntos[last];
        // A lap that begins with the time and place of the track's very first point repeats the
        // recording. With 10, 20, 30 s already there, its 10, 20 and 30 are dropped and 40 is the
        // first to stay. The lap's flag survives the dropped points, so the section begins at 40.
        if (startsLap_ && !repeats_)
            repeats_ = point.Temps > 0 && point.Temps == first.Temps && point.Coord == first.Coord;
        // Some watches write the whole recording into each lap.
        if (repeats_ && point.Temps <= before.Temps) return track.puntos.EliminaUltim();
        repeats_ = false;
        if (!std::exchange(startsLap_, false)) return;
        // Taken before anything is inserted, since growing the list can move the points that
        // `before` and `point` refer to. What is attached to the old point must not appear twice.
        TPuntVol copy(&track, before);
        copy.QuitaContenedor();
        constexpr double kRest = 60;
        // The copy goes in front of the new point, so the two sections touch. After a pause they
        // stay apart: with the last point at 100 s, one at 160 s still gets the copy, one at 161 s
        // starts the section itself.
        TPuntVol& start = afterRest_ || point.Temps - before.Temps > kRest
                              ? point
                              : track.puntos[track.puntos.Anyade(std::move(copy), last)];
        start.Estado.joined = false;
        start.CreateSectionData().Color = TColoresIG::Siguiente_Color_Predeterminado_NoW();
    }

    // Extensions of the segment, which follow its points. False: it has none.
    bool EndSegment(TVolGPS& track, const TItemXML& extensions) const {
        // A flag that is still up means that this segment has had no point, and the last one
        // belongs to the segment before.
        if (track.NumeroPuntos() == 0 || startsSegment_) return false;
        TPuntVol& last = track.puntos.Last();
        // The text of that point was stored when it ended, so it is taken up again and extended,
        // not replaced.
        KeptPointText kept(KeptText(last));
        kept.AddOfSegment(extensions);
        SetKeptText(last, kept.Take());
        return true;
    }

    // Of the children of "Position" and "HeartRateBpm" too.
    void TakeTcx(TPuntVol& point, const TItemXML& item) {
        const std::string_view name = item.Nombre.View(), value = item.Value.View();
        if (name == "Extensions") return TakeSensors(point, item);
        // Also drops "Position" and "HeartRateBpm" themselves, which arrive after their children
        // and have no text of their own. "Value" can be read as the pulse because those two are
        // the only children of a point that share its role.
        if (value.empty()) return;
        if (name == "Time") return void(point.Temps = ParseIsoTime(item.Value));
        if (name == "LatitudeDegrees") return Place(point, latitude_, value);
        if (name == "LongitudeDegrees") return Place(point, longitude_, value);
        if (name == "AltitudeMeters" && HasDigits(value)) point.Coord.alt = float(ParseReal(value));
        if (name == "DistanceMeters") return void(point.DistAcum = ParseReal(value));
        if (name == "Value") return point.SetHRMPulso(ParseInt(value));
        if (name == "Cadence") return point.SetRPMCadencia(ParseInt(value));
    }

private:
    // Lines as a TRK file has them behind the point: its section, and what is attached.
    void TakeOwn(TPuntVol& point, const DString& text) {
        const TPalabrasStr lines(text, "\r\n");
        for (int i = 0; i < lines.Numero; i++) {
            const DString line = lines[i];
            if (line[0] == kJoinedSection) point.Estado.joined = true;
            if (line[0] == 't') {
                TrkPointReader::Lee_de_TRK_Extra(line.View(), point);
                // Takes back the colour that Add noted for the start of the section.
                kept_.AddColour(kNoColour);  // this one was chosen
            }
            if (line[0] == 'A') point.Lee_Contenedor(line, point.padre, true);
        }
    }

    // The cadence of a run stands apart from that of a ride. Watches measure the speed better than their
    // positions, of which some repeat. Only Garmin's own element has it in m/s.
    void TakeSensors(TPuntVol& point, const TItemXML& parent) {
        // Goes down through all levels, since programs nest these values differently. The parent
        // is passed along because its name decides about the speed.
        for (int i = 0; i < parent.Numero(); i++) {
            const TItemXML& item = parent[i];
            const std::string_view name = WithoutPrefix(item.Nombre.View()), value = item.Value.View();
            if (name == "RunCadence" && !value.empty()) point.SetRPMCadencia(ParseInt(value));
            if (name == "Speed" && WithoutPrefix(parent.Nombre.View()) == "TPX" && HasDigits(value))
                point.VelSuelo = float(ParseReal(value));
            if (name == "Watts" && !value.empty()) kept_.AddPower(ParseInt(value));
            TakeSensors(point, item);
        }
    }

    // The two coordinates come one at a time and in either order; the position is set only when
    // both are there, as the change of datum needs the pair.
    void Place(TPuntVol& point, std::optional<double>& coordinate, std::string_view degrees) {
        if (!HasDigits(degrees)) return;                       // "NaN", as some write a point without a fix
        const bool comma = degrees.find(',') != degrees.npos;  // of a program that follows its country
        coordinate = comma ? Datof(std::string(degrees).c_str(), true) : ParseReal(degrees);
        if (latitude_ && longitude_) ImportPosition(shift_, *longitude_, *latitude_, point.Coord);
    }

    const DatumShift shift_{kWgs84, kInternalDatum};
    std::optional<double> latitude_, longitude_;
    KeptPointText kept_;
    bool startsSegment_ = false, startsLap_ = false, afterRest_ = false, repeats_ = false;
    int lapStart_ = 0;
    double lapLength_ = 0;
    bool measured_ = false;  // a point of the track tells its position or distance
};

// A track whose points all have a waypoint shows none: their texts stay in the file.
void DropTooManyWaypoints(TVolGPS& track) {
    // The texts are collected first, because VerificaComentarios may remove the waypoints that
    // hold them. Afterwards they go back only to points that have lost theirs, so that nothing is
    // told twice.
    std::vector<std::pair<int, std::string>> texts;
    for (int i = 0; i < track.NumeroPuntos(); i++) {
        const TBaliza* waypoint = track.puntos[i].Baliza();
        if (!waypoint) continue;
        // Starts from what the point already keeps, so the name and symbol are added to it.
        KeptPointText kept(KeptText(track.puntos[i]));
        const auto keep = [&](const char* name, const char* text) {
            TItemXML item(name);
            item.Value = text;
            if (*text) kept.Add(item);
        };
        keep("cmt", waypoint->GetSubString(TBaliza::Name));
        keep("sym", GarminIcons.MapSourceText(waypoint->GetSubString(TBaliza::Symbol)));
        texts.emplace_back(i, kept.Take());
    }
    track.VerificaComentarios();
    for (const auto& [i, text] : texts)
        if (!track.puntos[i].Baliza()) SetKeptText(track.puntos[i], text);
}

// A turn or a place of a TCX course, which belongs to the track's point of that time.
struct TGarminCoursePoint {
    TVolGPS* track;
    double time = 0;
    DString name, notes;
    int type = 0;

    void Lee_SubItem_XML(const TItemXML& item) {
        if (item.Nombre == "Time") time = ParseIsoTime(item.Value);
        if (item.Nombre == "Name") name = item.Value;
        if (item.Nombre == "Notes") notes = item.Value;
        if (item.Nombre == "PointType") type = TGarminIcons::Busca_GarminCourseTCX_ID(item.Value);
    }

    // Works only once the track is complete, as it searches by time. A course point without a
    // time, or with one that finds no point, is left out.
    void Link() const {
        const int index = time > 0 ? track->Posicion_TiempoI(TTemps(time), false) : -1;
        if (!track->PuntoExiste(index)) return;
        track->puntos[index].Asocia_Icono_Descr("garmin_edge.zip", DString() << type, name);
        // Relies on the line above, which has given the point its waypoint.
        track->puntos[index].Baliza()->SetSubString(TBaliza::Description, notes);
    }
};

// One reading of a file. The parser's object for an item is the role that it plays, and each role stands for
// the latest element of its kind: so no nesting of tags can lead to an element that has gone or moved.
class TEstadoLecturaGPX {
public:
    TEstadoLecturaGPX(XmlDialect dialect, VectorP<TElementoGPS>& elements, bool headerOnly)
        : dialect_(dialect), elements_(elements), headerOnly_(headerOnly) {}

    XmlOutcome Read(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
        // Set before parsing, since files attached to points are looked up while they are being
        // read.
        source_.nombre = file;
        TGestorXML parser;
        parser.User = this;
        parser.EvNewItem = EvOnNewItemCJT;
        parser.EvNewProp = EvOnNewPropCJT;
        parser.EvEndItem = EvOnEndItemCJT;
        const auto rest = std::make_shared<TItemXML>();
        const char* root = dialect_ == XmlDialect::Gpx ? "gpx" : "TrainingCenterDatabase";
        // Stays Whole when HeaderRead ends the parsing: stopping after the header is wanted and is
        // not a defect of the file.
        XmlOutcome outcome = XmlOutcome::Whole;
        try {
            outcome = ParseXml(parser, file, root, *rest, error, monitor);
            // Of another format whatever can be read is shown, but nothing is saved over it.
            if (outcome == XmlOutcome::Whole && Dstrcmpi(rest->Nombre, root)) outcome = XmlOutcome::Cut;
        } catch (const HeaderRead&) {
        }
        if (outcome == XmlOutcome::Failed) return outcome;
        Finish(rest);
        // Waypoints without a position are not in the elements, so a file that was read whole
        // still counts as cut: saving it would lose them.
        if (!unplaced_ || headerOnly_) return outcome;
        NoteUnplacedWaypoints(error, file, unplaced_);
        return XmlOutcome::Cut;
    }
    ~TEstadoLecturaGPX() {
        // The elements outlive this object, and their parent is a member of it. Each becomes a
        // file of its own here, whichever way the reading ended.
        for (TBalizasBase* element : made_) element->padre = nullptr, element->isFile = true;
    }

private:
    // Travels through the parser as its object pointer and is never dereferenced. None is 0, and
    // so the null pointer.
    enum Role : intptr_t { None, Track, Segment, Point, Route, Waypoint, CoursePoint };
    // Thrown to leave the parser from within a callback; Read catches it.
    struct HeaderRead {};

    // Meanwhile the elements lie in it, so that attached files are found beside it.
    struct FileBeingRead : TElementoGPS {
        FileBeingRead() : TElementoGPS(OBJ_None, nullptr) {}
        bool IsFile() const override { return true; }
    };

    static Role RoleOf(void* object) { return Role(reinterpret_cast<intptr_t>(object)); }

    static void* EvOnNewItemCJT(void* user, void* parent, const TItemXML& tag) {
        auto& self = *static_cast<TEstadoLecturaGPX*>(user);
        const std::string_view name = tag.Nombre.View();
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
        // A point of a route is also ended when its item reaches the route. Whichever comes second
        // finds no waypoint and does nothing.
        if (RoleOf(object) == Waypoint) self.EndWaypoint();
    }

    Role OpenGpx(Role parent, std::string_view name) {
        // While a point is open nothing below it gets a role, so its children reach it as whole
        // items, and a point nested in another cannot start.
        if (parent == Point || point_) return None;
        if ((parent == Track || parent == Segment) && name == "trkpt") return StartPoint();
        if (parent == Track && name == "trkseg") return StartSegment(), Segment;
        if (parent == Route && name == "rtept") return StartWaypoint(*route_);
        if (name == "trk") return StartTrack();
        if (name == "rte") return route_ = &Append<TRuta>(), Route;
        if (name != "wpt") return None;
        // All loose waypoints of the file share one list, made when the first appears.
        if (!waypoints_) waypoints_ = &Append<TBalizas>();
        return StartWaypoint(*waypoints_);
    }

    Role OpenTcx(Role parent, std::string_view name) {
        if (parent == Point) return name == "Position" || name == "HeartRateBpm" ? Point : None;
        if (point_) return None;
        if (name == "Activity") return StartTrack();
        if (name == "Course") return StartTrack(), courses_.push_back(track_), Track;
        if (parent != Track) return None;
        if (name == "Trackpoint") return StartPoint();
        // Laps share the role of their track: its points go on in the same list, and the lap's own
        // items reach TakeLap.
        if (name == "Lap") return points_.StartLap(*track_), Track;
        // Only noted here with its track; its item fills it afterwards, and Finish places it.
        if (name == "CoursePoint") return coursePoints_.push_back({track_, 0, {}, {}, 0}), CoursePoint;
        return name == "Track" ? Track : None;
    }

    void Take(Role role, TItemXML& item, long long begin, long long end) {
        switch (role) {
            case Point:
                if (dialect_ == XmlDialect::Gpx) return points_.TakeGpx(*point_, item);
                return points_.TakeTcx(*point_, item);
            case Track:
            case Segment:
                // Extensions of a segment without points go on to the track below, as there is no
                // point to keep them.
                if (role == Segment && item.Nombre == "extensions" && points_.EndSegment(*track_, item))
                    return;
                if (!point_) {
                    if (dialect_ == XmlDialect::Tcx) points_.TakeLap(*track_, item);
                    return void(track_->Lee_SubItem_XML(item, dialect_));
                }
                // With a point open, the next item to reach the track is that point itself, now
                // complete. The pointer is cleared first, so that new items can open and Finish
                // does not take the point for an unfinished one.
                points_.EndPoint(*std::exchange(point_, nullptr));
                if (dialect_ == XmlDialect::Tcx) points_.EndTcxPoint(*track_);
                // One complete point is enough for the header. A file without track points is read
                // to its end.
                if (headerOnly_) throw HeaderRead();
                return;
            case Route:
                if (item.Nombre == "rtept") return EndWaypoint();
                route_->Lee_SubItem_GPX(item);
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
        element->padre = &source_;
        // A parent for the time of reading only, so that the element knows the folder. The list of
        // made elements lets the destructor undo this.
        element->isFile = false;
        elements_.Anyade(element.get());
        made_.push_back(element.get());
        return *element.release();
    }

    Role StartTrack() {
        track_ = &Append<TVolGPS>();
        *track_->Category(CAMPO_CategoryActivity) = kActivityWalking;  // unless its user has said more
        // A track starts with a segment of its own, as TCX has no segments. This also clears a
        // flag that an empty last segment of the track before has left up.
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
        // Moved out first, which makes a second call harmless and frees a waypoint that is left
        // out.
        std::unique_ptr<TBaliza> waypoint = std::move(waypoint_);
        if (!waypoint) return;
        // Compared with the whole mask, because one coordinate alone would already be non-zero.
        if ((found_ & TBaliza::FoundPosition) != TBaliza::FoundPosition) return void(unplaced_++);
        waypoint->Coord.Convierte_Datum(kWgs84, kInternalDatum);
        list_->Anyade(*waypoint.release(), -1, false);
    }

    // A planned course has times only because the format wants them, and is known by its fixed
    // start. They are set to 0 so that they do not pass for a recording.
    static void ForgetPlannedTimes(TVolGPS& track) {
        if (!track.NumeroPuntos() || track.puntos[0].Temps != kStartOfPlannedCourse) return;
        for (TPuntVol& point : track.puntos) point.Temps = 0;
    }

    void Finish(const std::shared_ptr<const TItemXML>& document) {
        // Its pointer is still set only if its item never arrived, so the last point may lack its
        // position or time.
        if (point_) track_->puntos.EliminaUltim();  // the file ends within it
        for (TBalizasBase* element : made_) {
            if (dialect_ == XmlDialect::Gpx) KeepGpx(*element, *document);
            if (element->Tipo() == OBJ_Route) NoteWaysOn(static_cast<TRuta&>(*element));
            if (element->Tipo() != OBJ_Track) continue;
            auto& track = static_cast<TVolGPS&>(*element);
            track.VerificaCamposExtra();
            // Before the course points are linked, so their waypoints do not count among those
            // that may be dropped.
            DropTooManyWaypoints(track);
        }
        // Before the planned times are forgotten below, since course points find their place by
        // time.
        for (const TGarminCoursePoint& coursePoint : coursePoints_) coursePoint.Link();
        for (TVolGPS* course : courses_) {
            ForgetPlannedTimes(*course);
            if (course->nombre_corto == NameForFile(source_.nombre))
                course->nombre_corto = "";  // as we write it
        }
        if (!waypoints_) return;
        waypoints_->defaultSymbols = plainSymbols_;
        waypoints_->EndReadGPX();
    }

    const XmlDialect dialect_;
    VectorP<TElementoGPS>& elements_;
    const bool headerOnly_;
    std::vector<TBalizasBase*> made_;
    FileBeingRead source_;

    TVolGPS* track_ = nullptr;
    TPuntVol* point_ = nullptr;  // while its item is open; nothing else starts meanwhile
    PointReader points_;
    std::vector<TVolGPS*> courses_;
    std::vector<TGarminCoursePoint> coursePoints_;

    TRuta* route_ = nullptr;
    TBalizas* waypoints_ = nullptr;
    std::unique_ptr<TBaliza> waypoint_;  // joins `list_` once it is whole
    TBalizasBase* list_ = nullptr;
    int found_ = 0;
    int unplaced_ = 0;  // waypoints that are left out
    bool plainSymbols_ = true;
};

}  // namespace

XmlOutcome ParseXml(TGestorXML& parser, const TStringNomFitx& name, const char* root, TItemXML& tree,
                    DString& error, TMonitorProc* monitor) {
    TFicheroZKV file;
    // Kept apart from the caller's error, which gets it only if the file did not open. When
    // something could be read, a note replaces the parser's own message.
    DString reason;
    parser.DropPrefix = true;
    if (file.Abre(name, kReadText, &reason, monitor) && parser.Lee(file, tree, reason, monitor))
        return XmlOutcome::Whole;
    // Asked first, since a stop also makes the reading fail and would otherwise pass for a damaged
    // file.
    if (TMonitorProc::HayStop(monitor)) return FailAsCancelled(error), XmlOutcome::Failed;
    // The root element was closed properly, so the document is complete and only what follows it
    // was unreadable.
    if (parser.Ended && !Dstrcmpi(tree.Nombre, root)) {
        // "What follows the end of %s has been left out."
        AddNote(error, DString().Dsprintf(PtrIdiomaDef->Vuelos[20509], name.nom_fitx_ext().c_str()));
        return XmlOutcome::Cut;
    }
    if (!file.Abierto()) return error = reason, XmlOutcome::Failed;
    NoteEarlyEnd(error, name);
    return XmlOutcome::Cut;
}

XmlOutcome ReadGpx(const TStringNomFitx& file, XmlDialect dialect, VectorP<TElementoGPS>& elements,
                   DString& error, TMonitorProc* monitor, bool headerOnly) {
    return TEstadoLecturaGPX(dialect, elements, headerOnly).Read(file, error, monitor);
}

// True tells Lee_GPX that the item is finished; false lets it go on, which it needs to read the
// points of a "trkseg".
bool TVolGPS::Lee_SubItem_XML(const TItemXML& item, XmlDialect dialect) {
    if (item.Nombre == (dialect == XmlDialect::Gpx ? "type" : "Sport")) TakeSport(*this, item.Value.View());
    if (dialect == XmlDialect::Tcx) {
        if (item.Nombre == "Name") nombre_corto = item.Value;
        if (item.Nombre == "Notes")
            comentarios.AddCommaSical("\n"), comentarios << item.Value;  // also of laps
    }
    if (dialect != XmlDialect::Gpx || item.Nombre == "trkseg") return false;
    if (item.Nombre == "desc") return comentarios = item.Value, true;
    if (item.Nombre == "name") {
        // Kept as written besides being read, since the track's own name is a converted form and
        // may have been set before.
        KeepGpx(*this, item);
        if (!nombre.strlen()) nombre = NameFromFile(item.Value);
        return true;
    }
    // The first link wins. It may stand as the "href" of a "link" or as the text of a "url"; other
    // items leave it empty.
    if (!enlace.strlen())
        enlace = item.Nombre == "link" ? item["href"] : item.Nombre == "url" ? item.Value.c_str() : "";
    if (item.Nombre == kEnteredTag) return ReadEnteredRecords(*this, item.Value, nombre), false;
    if (item.Nombre == "extensions") {
        ReadEnteredRecords(*this, item[kEnteredTag], nombre);
        // We write both alike: if they differ, another program has changed the type since.
        if (const TItemXML* type = KeptGpx(*this, "type"); type && !TellsActivity(type->Value.View(), *this))
            TakeSport(*this, type->Value.View());
    }
    if (!item.IsAttribute) KeepGpx(*this, item);
    return false;
}

bool TVolGPS::Lee_GPX(TItemXML& trk, DString&) {
    PointReader reader;
    const auto readPoint = [&](const TItemXML& item) {
        // Checked before a point is added, so an item without coordinates leaves no empty point in
        // the track.
        if (item.Nombre != "trkpt" || !*item["lat"] || !*item["lon"]) return;
        TPuntVol& point = reader.Add(*this);
        for (int i = 0; i < item.Numero(); i++) reader.TakeGpx(point, item[i]);
        reader.EndPoint(point);
    };
    for (int i = 0; i < trk.Numero(); i++) {
        if (Lee_SubItem_XML(trk[i], XmlDialect::Gpx) || trk[i].Nombre != "trkseg") continue;
        reader.StartSegment(*this);
        for (int k = 0; k < trk[i].Numero(); k++)
            trk[i][k].Nombre == "extensions" ? void(reader.EndSegment(*this, trk[i][k]))
                                             : readPoint(trk[i][k]);
    }
    VerificaCamposExtra();
    recalcular = true;
    Recalculate();
    return true;
}
