/*
 * Writes tracks, routes and waypoint lists as GPX, a track also as a TCX course, and appends
 * points to a GPX file. GpxDocument settles the root first: namespaces, version, and what is kept
 * of the document that the elements came with. Its Write then streams listed waypoints, elements
 * by kind and the kept remainder through one sink, with a GpxForm carrying the shared choices down
 * to the points. PointWriter holds the position of the point last located, so Locate comes before
 * writing. A refused progress step or a failed sink makes the writers return false with elements
 * still open, and EndDocument turns that into the result.
 */
#include "formats/gpx/GpxWriting.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <tuple>

#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "files/markup/HtmlText.h"
#include "formats/FileWork.h"
#include "formats/PlacedTexts.h"
#include "formats/SportNames.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "formats/gpx/XmlNames.h"
#include "formats/gpx/XmlSink.h"
#include "formats/trk/TrkHeader.h"
#include "formats/trk/TrkPoints.h"
#include "geo/plane/TRectIGd.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr const char* kGpx = "http://www.topografix.com/GPX/1/1";
constexpr const char* kGpx10 = "http://www.topografix.com/GPX/1/0";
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

constexpr const char* kSpeedExtension = "http://www.garmin.com/xmlschemas/TrackPointExtension/v2";

// A step in the sixth decimal is about 0.11 m of latitude, so rounding moves a point by less than
// 6 cm along a meridian.
constexpr int kDegreeDecimals = 6;

void AddLink(TItemXML& parent, const char* address, const char* text) {
    TItemXML& link = *parent.NewItem("link");
    link.AddStr("href", address, true);
    link.AddStr("text", text);
}

// How elements are written into one document.
struct GpxForm {
    const TItemXML* document = nullptr;  // that they came with, or null
    // Computed from `document`, which therefore has to be declared ahead of it. Whoever sets
    // `document` later must set this again, as GpxDocument does.
    bool version10 = IsGpx10(document);
    // Where this is set, GpxPoint leaves out the name and symbol of a waypoint that StandsInList,
    // because WriteListedWaypoints writes it as a "wpt" of its own.
    bool listsWaypoints = false;  // of tracks, before them
    TStringNomFitx file;          // "" where paths are to be whole
};

// A point has room only for the name and symbol of its waypoint.
bool StandsInList(const TBaliza& waypoint, const TPuntVol& point) {
    if (IsListed(waypoint) || IsBeside(waypoint, point)) return true;
    // GpxPoint writes only a name and a symbol, so one of these texts is enough to need a "wpt";
    // otherwise it would be lost.
    for (const int text : {TBaliza::Description, TBaliza::Url, TBaliza::GpxComment, TBaliza::GpxType})
        if (*waypoint.GetSubString(text)) return true;
    // GpxPoint writes the symbol through MapSourceText. One that has no such text would vanish
    // from the point.
    if (const char* symbol = waypoint.GetSubString(TBaliza::Symbol);
        *symbol && !*GarminIcons.MapSourceText(symbol))
        return true;  // a picture
    return waypoint.Contenedor && (waypoint.Contenedor->fitxers.Numero() || waypoint.Contenedor->extensiones);
}

// What its root declares, the elements need not.
void FitIntoDocument(TItemXML& item, const TItemXML* document) {
    // Without a kept document the item stays as it is, and isn't arranged here either.
    if (!document) return;
    const bool isElement = item.Nombre == "wpt" || item.Nombre == "rtept" || item.Nombre == "rte";
    // Backwards, so that removing an item doesn't shift those still to be looked at.
    for (int i = item.Numero() - 1; i >= 0; i--) {
        TItemXML& child = item[i];
        constexpr std::string_view kDeclaration = "xmlns:";
        const std::string_view name = child.Nombre.View();
        // A declaration may go only if the root declares the same prefix; otherwise names below
        // would lose their namespace. For "xmlns:gpxtpx" the root is asked for that attribute, and
        // the child's address must equal the root's or the one that NamespaceOf gives for
        // "gpxtpx".
        const char* const declared = name.starts_with(kDeclaration) ? (*document)[child.Nombre] : "";
        if (*declared &&
            (child.Value == declared || child.Value.View() == NamespaceOf(name.substr(kDeclaration.size()))))
            item.Elimina(i);
        else if (!child.IsAttribute)
            FitIntoDocument(child, document);
    }
    // After the loop, so that the children are already fitted. The loose children of a "trk" have
    // no such parent here, which is why WriteTrack arranges them itself.
    if (isElement) ArrangeGpxItem(item, document);
}

// Points as "trkpt", "Trackpoint" and "CoursePoint". Those without a position are left out.
class PointWriter {
public:
    explicit PointWriter(XmlSink& xml, const GpxForm& form = {}) : xml_(xml), form_(form) {}

    // Fills longitude_ and latitude_, which GpxPoint, CoursePoint and TcxPosition read without
    // checking. False means that the point has no position, and then none of them may be called
    // for it.
    bool Locate(const TPuntVol& point) { return positions_.Get(point.Coord, longitude_, latitude_); }

    // These write the point that was located. `startsNext`: it is the first of a further segment.
    void GpxPoint(const TPuntVol& point, bool startsNext) {
        const std::string_view kept = KeptText(point);
        // The schema fixes the order of a point's children: ele, time, cmt, sym, sat, extensions,
        // with others in between. So the text kept from the original point is put back in pieces,
        // each at its place between the values written anew.
        const auto keep = [&](KeptPointText::Place place) {
            if (const std::string_view piece = KeptPointText::Piece(kept, place); !piece.empty())
                xml_.Raw(piece);
        };
        xml_.Open("trkpt");
        xml_.Attribute("lat", Fixed(latitude_, kDegreeDecimals));
        xml_.Attribute("lon", Fixed(longitude_, kDegreeDecimals));
        if (const float altitude = StoredAltitude(point, source_); IsAltitude(altitude))
            xml_.Value("ele", xml_.Scratch().Shortest(altitude).View());
        if (HasTime(point)) Time("time", point.Temps);
        const TBaliza* waypoint = StoredWaypoint(point);
        // A waypoint that gets its own "wpt" would otherwise be told twice, there and in the
        // point.
        if (waypoint && form_.listsWaypoints && StandsInList(*waypoint, point)) waypoint = nullptr;
        keep(KeptPointText::BeforeComment);
        if (waypoint)
            if (const char* name = waypoint->GetSubString(TBaliza::Name); *name) xml_.Text("cmt", name);
        keep(KeptPointText::BeforeSymbol);
        if (waypoint)
            if (const char* symbol = GarminIcons.MapSourceText(waypoint->GetSubString(TBaliza::Symbol));
                *symbol)
                xml_.Text("sym", symbol);
        keep(KeptPointText::BeforeSatellites);
        // Zero is a count and is written; only a negative one stands for unknown.
        if (point.Estado.satellites >= 0) xml_.Value("sat", Fixed(point.Estado.satellites, 0));
        keep(KeptPointText::BehindSatellites);
        // OwnSection remembers the colour from one point to the next, so it has to run once for
        // each written point, in the order of the track.
        WriteExtensions(xml_, point, kept, OwnSection(point, startsNext), form_.version10);
        xml_.Close();
    }

    // Also one without a position.
    void TcxPoint(const TPuntVol& point, double time) {
        xml_.Open("Trackpoint");
        Time("Time", time);
        // Locates the point itself, unlike the other two: WriteCourse also passes points that have
        // a time but no position, and these get no "Position".
        if (Locate(point)) TcxPosition();
        if (const float altitude = StoredAltitude(point, source_); IsAltitude(altitude))
            xml_.Value("AltitudeMeters", Fixed(altitude, 6));
        // A negative distance is written as 0.
        xml_.Value("DistanceMeters", Fixed(std::max(point.DistAcum, 0.0), 2));
        if (point.TieneHRMPulso()) {
            xml_.Open("HeartRateBpm");
            xml_.Value("Value", Fixed(point.GetHRMPulso(), 0));
            xml_.Close();
        }
        if (point.TieneRPMCadencia()) xml_.Value("Cadence", Fixed(point.GetRPMCadencia(), 0));
        xml_.Close();
    }

    // Needs a Locate that succeeded for the same point. The schema wants this order: name, time,
    // position, type, notes.
    void CoursePoint(double time, int type, const DString& name, const char* notes) {
        xml_.Open("CoursePoint");
        xml_.Text("Name", name);
        Time("Time", time);
        TcxPosition();
        xml_.Value("PointType", TGarminIcons::Busca_GarminCourseTCX_Str(type));
        if (*notes) xml_.Text("Notes", notes);
        xml_.Close();
    }

private:
    // The view is into text that the sink owns, so pass it on at once instead of keeping it across
    // another call.
    std::string_view Fixed(double value, int decimals) {
        return xml_.Scratch().Fixed(value, decimals).View();
    }

    // A time of 0 or less writes no element at all; callers pass 0 for a point without a time.
    void Time(const char* name, double time) {
        if (time > 0) xml_.Value(name, xml_.Scratch().IsoTime(time).View());
    }

    void TcxPosition() {
        xml_.Open("Position");
        xml_.Value("LatitudeDegrees", Fixed(latitude_, kDegreeDecimals));
        xml_.Value("LongitudeDegrees", Fixed(longitude_, kDegreeDecimals));
        xml_.Close();
    }

    // What a new segment alone doesn't say of the section that starts there.
    std::string OwnSection(const TPuntVol& point, bool startsNext) {
        const TDatosTramoTrack* section = point.DatosTramo();
        // The colour stays in force for the points behind, so both fields outlive the call.
        // isRead_ tells whether a reader would know it as well: there is none, or the user chose
        // it. Only then may a later break repeat it.
        if (section) colour_ = section->Color, isRead_ = colour_ == kNoColour || HasChosenColour(point);
        RecordText lines;
        // Both a break and a section open a new "trkseg". This line tells a reader that the track
        // isn't interrupted here, only its section changes.
        if (section && point.Estado.joined) lines << kJoinedSection << kLineEnd;
        // Also true without a section. Widths of 0 or less and a line type below 0 count as not
        // set.
        const bool onlyColour =
            !section || (!section->Nombre.strlen() && section->AnchoPx <= 0 && section->AnchoM <= 0 &&
                         section->TipoLinea < 0 && !section->Contenedor);
        if (!onlyColour || HasChosenColour(point))
            sections_.AddSection(lines, point);
        else if (startsNext && isRead_)  // a mere break, for which a reader would choose a colour
            lines << "t " << colour_.color << kLineEnd;
        // Three outcomes: a section with more than a colour, or with a chosen colour, is written
        // whole; a break inside the track repeats the running colour; anything else yields an
        // empty string. The first point of a track is no break, as `startsNext` is false for it.
        return lines.Size() ? EnteredElement(lines.View()) : std::string();
    }

    XmlSink& xml_;
    // A copy, which has to be declared ahead of sections_, because that is built from form_.file.
    const GpxForm form_;
    const TrkPointWriter sections_{form_.file, PROY_LatLon, TrkPointWriter::kLiveDecimals};
    const ExportedPositions positions_;
    const AltitudeSource source_ = ChosenAltitudeSource();
    double longitude_ = 0, latitude_ = 0;
    TColorIG colour_ = kNoColour;  // of the section; none: the track's
    bool isRead_ = true;           // ... whoever reads the file has it, too
};

// Goes on in the open segment, which may be `filled` already, and ends the last one. Each break and each
// section of the user's starts another.
bool Guarda_GPX_TrkSeg(XmlSink& xml, std::span<const TPuntVol> points, bool filled, const GpxForm& form,
                       StepCounter& progress) {
    PointWriter writer(xml, form);
    const TPuntVol* last = nullptr;
    // The extensions of a segment were kept with the text of its last point and belong behind all
    // points. With no point written yet there is nothing to put back.
    const auto close = [&] {
        const std::string_view kept = last ? KeptText(*last) : std::string_view();
        const std::string_view extensions = KeptPointText::Piece(kept, KeptPointText::OfSegment);
        if (!extensions.empty()) xml.Raw(extensions);
        xml.Close();
    };
    bool starts = false;
    for (const TPuntVol& point : points) {
        // Collected with |= because the point that begins a section may have no position. The next
        // point that has one then opens the segment in its place.
        starts |= !point.Estado.joined || point.DatosTramo();
        if (writer.Locate(point)) {
            // A single &, so that both exchanges run each time; with && a joined first point would
            // leave `filled` false and the next break would be missed. An unfilled segment takes
            // its first point without a new one: starts true, filled false, so next is false. At
            // the next break both are true and a "trkseg" opens.
            const bool next = std::exchange(starts, false) & std::exchange(filled, true);
            if (next) close(), xml.Open("trkseg");
            writer.GpxPoint(point, next);
            last = &point;
        }
        if (!xml.Ok() || !progress.Step()) return false;
    }
    // AppendToGpx searches for "</trkseg>", so a segment without points needs a written end tag,
    // too.
    if (!filled) xml.Content("");  // a recording goes on before the end tag
    close();
    return true;
}

// What the user has changed since doesn't stand there as it was.
void UpdateKept(TItemXML& texts, const TVolGPS& track, const GpxForm& form) {
    const std::string_view sport = SportOf(track);
    bool linked = false, typed = form.version10;  // which has no place for a type
    for (int i = 0; i < texts.Numero();) {
        TItemXML& item = texts[i];
        // GPX 1.1 has the address in the "href" of a "link", GPX 1.0 as the content of "url".
        // Other items leave this empty and aren't compared.
        const char* const link = item.Nombre == "link"  ? item["href"]
                                 : item.Nombre == "url" ? item.Value.c_str()
                                                        : "";
        bool outdated = false;
        // The comparison ends at the first address that equals the track's; those behind it stay
        // as they are.
        if (*link && !std::exchange(linked, true)) outdated = track.enlace != link;
        if (item.Nombre == "type") {
            typed = true;
            // A type that no longer fits is overwritten in its place if the track has a sport, and
            // is removed only if it has none.
            outdated = !TellsActivity(item.Value.View(), track);
            if (outdated && !sport.empty()) {
                item.Value = DString(std::string(sport).c_str());
                outdated = false;
            }
        }
        outdated ? texts.Elimina(i) : void(i++);
        if (*link && outdated) linked = false;
    }
    if (!linked && track.enlace.strlen()) AddLink(texts, track.enlace, track.enlace);
    if (!typed && !sport.empty() && !TellsActivity("", track))
        texts.AddStr("type", DString(std::string(sport).c_str()));
}

// The children of a "trk".
bool WriteTrack(XmlSink& xml, const TVolGPS& track, const TStringNomFitx& name, const GpxForm& form,
                StepCounter& progress) {
    // Collects the items in whatever order is handy: first the kept ones, corrected, then the
    // track's own name, description and records. ArrangeGpxItem sorts them before anything goes to
    // the sink.
    TItemXML texts;
    AddKeptGpx(texts, track);
    UpdateKept(texts, track, form);
    texts.AddStr("name", NameInGpx(track, name));
    if (track.comentarios.strlen()) texts.AddStr("desc", track.comentarios);
    AddEntered(*texts.NewItem("extensions"), EnteredRecords(track, form.file));
    FitIntoDocument(texts, form.document);
    // Needed here also without a document: FitIntoDocument arranges only named elements, and
    // `texts` is a mere holder.
    ArrangeGpxItem(texts, form.document);
    for (int i = 0; i < texts.Numero(); i++) xml.Item(texts[i]);
    // Opened even for a track without points, since Guarda_GPX_TrkSeg expects an open segment and
    // closes it.
    xml.Open("trkseg");
    return Guarda_GPX_TrkSeg(xml, track.puntos.Block(), false, form, progress);
}

// `track` and `point` go together: with a track given, the point is dereferenced. They are given
// for a waypoint that stands on a track, and TellPoint adds what is to be said of that point.
void WriteWaypoint(XmlSink& xml, const TBaliza& waypoint, const GpxForm& form, const TVolGPS* track = nullptr,
                   const TPuntVol* point = nullptr) {
    TItemXML parent;
    AddWaypointItem(parent, "wpt", waypoint, form.file);
    if (track && parent.Numero()) TellPoint(parent[0], *track, *point);
    FitIntoDocument(parent, form.document);
    for (int i = 0; i < parent.Numero(); i++) xml.Item(parent[i]);
}

// The waypoints of the lists that go into the file: a line may have got copies of them.
class WrittenPlaces {
public:
    // Keeps pointers into the lists, so these must neither change nor go while this is in use.
    explicit WrittenPlaces(VectorP<TElementoGPS>& elements) {
        for (TElementoGPS& element : elements)
            if (element.Tipo() == OBJ_WaypointFile)
                for (const TBaliza& waypoint : static_cast<TBalizas&>(element))
                    places_.emplace(KeyOf(waypoint), &waypoint);
    }
    // Several waypoints may share place and name, hence the multimap. The copy is left out if at
    // least one of them already tells all that it does; one with more to tell is still written.
    bool Have(const TBaliza& copy) const {
        const auto [first, end] = places_.equal_range(KeyOf(copy));
        return std::any_of(first, end, [&](const auto& place) { return TellsNoMore(copy, *place.second); });
    }

private:
    using Key = std::tuple<int, int, std::string>;
    // Compares the stored coordinates as whole numbers, without a tolerance: a copy that was moved
    // by one unit or renamed counts as another waypoint.
    static Key KeyOf(const TBaliza& waypoint) {
        return {waypoint.Coord.lon, waypoint.Coord.lat, waypoint.GetSubString(TBaliza::Name)};
    }
    std::multimap<Key, const TBaliza*> places_;
};

// Those of a line that its file lists, too, in its order.
void WriteListedWaypoints(XmlSink& xml, TElementoGPS& element, const WrittenPlaces& others,
                          const GpxForm& form) {
    std::vector<std::pair<const TBaliza*, const TPuntVol*>> listed;  // of a route without a point
    if (element.Tipo() == OBJ_Route)
        for (const TBaliza& stop : static_cast<TRuta&>(element))
            if (IsListed(stop)) listed.emplace_back(&stop, nullptr);
    if (element.Tipo() == OBJ_Track)
        for (const TPuntVol& point : static_cast<TVolGPS&>(element).puntos)
            if (const TBaliza* waypoint = StoredWaypoint(point); waypoint && StandsInList(*waypoint, point))
                listed.emplace_back(waypoint, &point);
    // Stable, so that waypoints with the same order stay as they follow along the line.
    std::ranges::stable_sort(listed, {}, [](const auto& entry) { return ListedOrder(*entry.first); });
    for (const auto& [waypoint, point] : listed) {
        if (!point) {
            WriteWaypoint(xml, *waypoint, form);
        } else {
            // A copy, because it takes on the time of its point and the track must stay unchanged.
            // It is compared only afterwards, in the form in which it would be written.
            TBaliza placed(*waypoint);
            TakeListedTime(placed, *point);
            if (!others.Have(placed))
                WriteWaypoint(xml, placed, form, &static_cast<TVolGPS&>(element), point);
        }
    }
}

bool WriteElement(XmlSink& xml, TElementoGPS& element, const TStringNomFitx& name, const GpxForm& form,
                  StepCounter& progress) {
    // Waypoints count as progress one by one, so a long list can be stopped midway.
    if (element.Tipo() == OBJ_WaypointFile) {
        for (const TBaliza& waypoint : static_cast<TBalizas&>(element)) {
            WriteWaypoint(xml, waypoint, form);
            if (!progress.Step()) return false;
        }
        return true;
    }
    if (element.Tipo() == OBJ_Route) {
        TItemXML route("rte");
        FillRouteItem(route, static_cast<TRuta&>(element), form.file);
        FitIntoDocument(route, form.document);
        xml.Item(route);
        return true;
    }
    // What is neither a list nor a route is cast to a track without a check; GpxDocument::Write
    // passes only these three kinds.
    xml.Open("trk");
    if (!WriteTrack(xml, static_cast<TVolGPS&>(element), name, form, progress)) return false;
    xml.Close();
    return true;
}

bool HasSensors(const TVolGPS& track) {
    return std::ranges::any_of(track.puntos, [](const TPuntVol& point) {
        return point.TieneHRMPulso() || point.TieneRPMCadencia() || point.TieneTemperatura() ||
               point.TieneRPMVelocidad();
    });
}

// Version 2 of the point extension added speed and course to version 1. A known heading counts
// even where the speed is 0.
bool HasSpeeds(const TVolGPS& track) {
    return std::ranges::any_of(track.puntos, [](const TPuntVol& point) {
        return point.VelSuelo > 0 || point.Estado.heading != TFlagsPunt::kNoHeading;
    });
}

// The bounds that the document had, where the elements have outgrown them.
void WidenBounds(TItemXML& root, VectorP<TElementoGPS>& elements) {
    TItemXML* const bounds = root.Busca_Item("bounds");
    if (!bounds) return;
    // Starts inside out, so that the first position sets all four. With no position at all nothing
    // widens: for a "minlat" of 41, (90 - 41) * -1 is -49.
    double west = 180, south = 90, east = -180, north = -90;
    // Takes the position by value, since the change of datum would otherwise alter the element.
    const auto add = [&](TPuntoCoord position) {
        if (!position.Rellenado()) return;
        position.Convierte_Datum(kInternalDatum, kWgs84);
        west = std::min(west, position.Lon()), east = std::max(east, position.Lon());
        south = std::min(south, position.Lat()), north = std::max(north, position.Lat());
    };
    for (TElementoGPS& element : elements) {
        if (auto* track = dynamic_cast<TVolGPS*>(&element))
            for (const TPuntVol& point : track->puntos) add(point.Coord);
        else if (auto* list = dynamic_cast<TBalizasBase*>(&element))
            for (const TBaliza& waypoint : *list) add(waypoint.Coord);
    }
    // `side` is -1 for a lower limit and 1 for an upper one, so bounds only grow. With "minlat" at
    // 41.5, a south of 41.2 gives (41.2 - 41.5) * -1 = 0.3 and is written; 41.7 gives -0.2 and
    // changes nothing. kRounding keeps a limit that differs merely by the rounding to six
    // decimals.
    const auto limit = [&](const char* name, double degrees, int side) {
        constexpr double kRounding = 2e-6;
        for (int i = 0; i < bounds->Numero(); i++)
            if (TItemXML& item = (*bounds)[i];
                item.Nombre == name && (degrees - ParseReal(item.Value.View())) * side > kRounding)
                item.Value = ToText(RecordText().Fixed(degrees, kDegreeDecimals).View());
    };
    limit("minlat", south, -1), limit("minlon", west, -1);
    limit("maxlat", north, 1), limit("maxlon", east, 1);
}

// Tells which elements one document holds, and what it has around them.
class GpxDocument {
public:
    // `file`: that it goes into, "" for none. `name`: of a lone element, which is the file.
    GpxDocument(VectorP<TElementoGPS>& elements, const TStringNomFitx& file, const TStringNomFitx& name,
                TItemXML&& fresh)
        : elements_(elements), name_(name), root_(std::move(fresh)) {
        // The first element with a kept document sets the root for all of them; documents of
        // further elements are not used for it.
        for (TElementoGPS& element : elements)
            if (const auto* list = dynamic_cast<TBalizasBase*>(&element); list && !form_.document)
                form_.document = KeptGpx(*list, "gpx");
        // The default was computed while there was no document.
        form_.version10 = IsGpx10(form_.document);
        form_.listsWaypoints = true;
        form_.file = file;
        // Has to come before the declarations: TakeRoot replaces the fresh root, and whatever had
        // been declared there would be gone.
        if (form_.document) TakeRoot();
        for (TElementoGPS& element : elements) DeclareFor(element);
    }

    bool Write(XmlFileSink& xml, StepCounter& progress) {
        // The root goes out first, so every prefix used further down must be declared by now. It
        // stays open for the elements.
        xml.OpenLike(root_);
        // Built once for all tracks, so that waypoints placed on any of them are checked against
        // every list in the file.
        const WrittenPlaces places(elements_);
        for (TElementoGPS& element : elements_) WriteListedWaypoints(xml, element, places, form_);
        for (const TTipoObjetoGPS kind :
             {OBJ_WaypointFile, OBJ_Route, OBJ_Track})  // as the schema wants them
            for (TElementoGPS& element : elements_)
                if (element.Tipo() == kind && !WriteElement(xml, element, NameFor(element), form_, progress))
                    return false;
        // Kept extensions of the root belong behind the last track.
        for (int i = 0; i < behind_.Numero(); i++) xml.Item(behind_[i]);
        return true;
    }

private:
    // A lone element takes the name that was passed in; among several, each keeps its own.
    const TStringNomFitx& NameFor(const TElementoGPS& element) const {
        return elements_.Numero() == 1 && name_.strlen() ? name_ : element.nombre;
    }

    void TakeRoot() {
        root_ = TItemXML("gpx");
        for (int i = 0; i < form_.document->Numero(); i++) {
            const TItemXML& item = (*form_.document)[i];
            // Extensions and elements with a prefix go behind the tracks, the rest into the root
            // ahead of them. Attributes are exempt: "xsi:schemaLocation" has a colon, too, but
            // belongs to the root.
            const bool behind =
                item.Nombre == "extensions" || (!item.IsAttribute && item.Nombre.strchr(':') >= 0);
            // Cloned, since the document belongs to an element and must survive the writing.
            item.CloneTo(*(behind ? behind_ : root_).NewItem(""));
        }
        const auto complete = [&](const char* attribute, const char* value) {
            if (!*root_[attribute]) root_.AddStr(attribute, value, true, 0);
        };
        complete("version", "1.1");
        complete("xmlns", form_.version10 ? kGpx10 : kGpx);
        WidenBounds(root_, elements_);
    }

    // A prefix that is declared keeps its address, so the first call for it wins.
    void Declare(const std::string& prefix, const char* address) {
        const std::string attribute = "xmlns:" + prefix;
        if (!*root_[attribute.c_str()]) root_.AddStr(attribute.c_str(), address, true, 0);
    }

    // Texts may have come with points of another GPX file; those of other formats aren't written.
    void DeclareIn(std::string_view text, const TItemXML* document) {
        if (!KeptPointText::IsIn(text)) return;
        ForEachPrefix(
            text, [&](const std::string& prefix) { Declare(prefix, NamespaceOf(prefix, document).c_str()); });
    }

    void DeclareFor(TElementoGPS& element) {
        if (element.Tipo() != OBJ_Track) return;
        const auto& track = static_cast<TVolGPS&>(element);
        // Speeds come first because of that: on a root without "gpxtpx", a track with both speeds
        // and heart rate gets version 2, which covers both.
        if (HasSpeeds(track)) Declare("gpxtpx", kSpeedExtension);
        if (HasSensors(track)) Declare("gpxtpx", kPointExtension);
        // The prefixes of the points are looked up in the track's own document, which needn't be
        // the one that gave the root.
        const TItemXML* const document = KeptGpx(track, "gpx");
        for (const TPuntVol& point : track.puntos) DeclareIn(KeptText(point), document);
    }

    VectorP<TElementoGPS>& elements_;
    const TStringNomFitx name_;
    GpxForm form_;
    TItemXML root_, behind_;
};

// Writers give up for two reasons, a stop by the user or a failed write. Only the stop is reported
// here as a cancellation; otherwise `error` is left as it is.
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
    // Taken as the larger and the smaller one, so it doesn't matter which way up the rectangle is.
    limit("maxlat", std::max(bounds.top, bounds.bottom));
    limit("maxlon", bounds.right);
    limit("minlat", std::min(bounds.top, bounds.bottom));
    limit("minlon", bounds.left);
}

bool TGestorGPXvarno::Guarda_GPX(const TStringNomFitx& name, VectorP<TElementoGPS>& elements, DString& error,
                                 TMonitorProc* monitor) {
    // One step for each point of a track and for each entry of the other elements, which sets the
    // scale of the progress.
    int steps = 0;
    for (TElementoGPS& element : elements)
        steps +=
            element.Tipo() == OBJ_Track ? static_cast<TVolGPS&>(element).NumeroPuntos() : element.Numero();
    StepCounter progress(monitor, steps);
    return SaveFile(name, kWritePlainText, error, [&](TFicheroZKV& file) {
        TItemXML root("gpx");
        Anyade_Items_GPX_Varno(root);
        // GpxDocument holds a reference to these elements, so this has to outlive it.
        PlacedTexts written(elements);
        GpxDocument document(written.elements, name,
                             elements.Numero() == 1 ? elements[0].nombre : TStringNomFitx(), std::move(root));
        XmlFileSink xml(file);
        return EndDocument(xml, document.Write(xml, progress), error, monitor);
    });
}

// Builds the children of a "trk" in memory. With an empty form no waypoints are listed, so the
// points themselves carry names and symbols, and paths stay whole.
void TVolGPS::Guarda_GPX(TItemXML& trk) const {
    XmlTreeSink xml(trk);
    StepCounter progress(nullptr, 0);
    WriteTrack(xml, *this, nombre, {}, progress);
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
    VectorP<TElementoGPS> alone(1, 1, false);
    alone.Anyade(track);
    PlacedTexts written(alone);
    const TStringNomFitx name = file.IsFilePersistent() ? file.Nombre() : track.nombre;
    // Without metadata no file is passed on, so paths are written whole; the name serves the title
    // in either case.
    GpxDocument document(written.elements, withMetadata ? name : TStringNomFitx(), name, std::move(root));
    XmlFileSink xml(file);
    StepCounter progress(monitor, track.NumeroPuntos());
    return EndDocument(xml, document.Write(xml, progress), error, monitor);
}

// It goes on behind the last whole point, also in a file that was cut.
bool AppendToGpx(TFicheroZKV& file, const TVolGPS& track, int first) {
    // Only the end of the file is read. If neither end tag stands in these last 4096 bytes,
    // nothing is written and the result is false.
    constexpr long long kLongestTail = 4096;
    const long long start = std::max(file.FileSize64() - kLongestTail, 0LL);
    std::string tail(size_t(file.FileSize64() - start), '\0');
    if (!file.LeeBytesPos(start, tail.data(), std::ssize(tail))) return false;
    size_t end = tail.rfind("</trkseg>");
    const size_t point = tail.rfind("</trkpt>");
    // In a whole file the last "</trkseg>" follows the last point, and writing goes on in front of
    // it. If a point ends behind it, or no segment has ended, the file was cut within a segment,
    // and writing goes on behind that point.
    if (point != tail.npos && (end == tail.npos || point > end)) end = point + std::strlen("</trkpt>");
    if (end == tail.npos) return false;
    // Goes back over blanks and line ends: with "</trkpt>", a line break and "</trkseg>", `end`
    // lands right behind "</trkpt>". Thus the line end written next doesn't add an empty line.
    end = tail.find_last_not_of(" \r\n", end - 1) + 1;

    if (!file.Posicionate64(start + static_cast<long long>(end)) || !(RecordText() << kLineEnd).WriteTo(file))
        return false;

    // The old end tags are overwritten from here on, so the sink starts with these three elements
    // open and Finish writes their end tags again.
    XmlFileSink xml(file, {"gpx", "trk", "trkseg"});
    StepCounter progress(nullptr, 0);
    // None of the track is in the file yet, so its points mustn't join the segment found there.
    if (first == 0) xml.Close(), xml.Open("trkseg");
    // The new end may lie before the old one, and SetEndOfFile cuts off what would be left behind
    // it. The form lists no waypoints, as a "wpt" could no longer go ahead of the tracks: names
    // and symbols stay in their points.
    return Guarda_GPX_TrkSeg(xml, track.puntos.Block().subspan(size_t(first)), first > 0,
                             {.file = file.Nombre()}, progress) &&
           xml.Finish() && file.SetEndOfFile();
}

// "Generic" for most. The turns of a road route are named after their pictures, such as "right_light".
int TypeInCourse(const char* symbol) {
    // A symbol that the table knows comes first. Otherwise a part of the name decides:
    // "right_light" contains "right" and gets the type of "Right". With no match the type is 0.
    if (const int type = TGarminIcons::Busca_GarminCourseTCX_ID(symbol)) return type;
    for (const auto& [part, name] : {std::pair("left", "Left"), {"right", "Right"}, {"strai", "Straight"}})
        if (std::strstr(symbol, part)) return TGarminIcons::Busca_GarminCourseTCX_ID(name);
    return 0;
}

bool WriteCourse(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    // 4 km/h in metres per second, about 1.11.
    constexpr double kWalk = 4 / 3.6;
    const double length = std::max(track.Distancia_Total(), 0.0);
    const bool planned =
        track.sin_fecha || (length > 0 && track.Duracion() <= 0);  // a drawn one has one time
    // A planned course gets times from its distances: a point at 1000 m comes 1000 / (4 / 3.6) =
    // 900 s after the start. In a recorded one, 0 marks a point without a time.
    const auto timeOf = [&](const TPuntVol& point) {
        if (planned) return kStartOfPlannedCourse + std::max(point.DistAcum, 0.0) / kWalk;
        return HasTime(point) ? double(point.Temps) : 0;
    };
    XmlFileSink xml(file);
    xml.Open("TrainingCenterDatabase");
    xml.Attribute("xmlns", kTcx);
    xml.Attribute("xmlns:xsi", kSchemaInstance);
    xml.Attribute("xsi:schemaLocation", kTcxSchemas);
    xml.Open("Courses");
    xml.Open("Course");
    const DString title = TitleOrGpxName(track);
    xml.Text("Name", title.strlen() ? title : DString(file.Nombre().nom_fitx_sinext()));
    xml.Open("Lap");
    xml.Value("TotalTimeSeconds",
              xml.Scratch().Fixed(planned ? length / kWalk : double(track.Duracion()), 2).View());
    xml.Value("DistanceMeters", xml.Scratch().Fixed(length, 2).View());
    xml.Value("Intensity", "Active");
    xml.Close();

    PointWriter writer(xml);
    StepCounter progress(monitor, track.NumeroPuntos());
    xml.Open("Track");
    for (const TPuntVol& point : track.puntos) {
        // A point with only a position or only a time is still written; one with neither is left
        // out.
        if (writer.Locate(point) || HasTime(point)) writer.TcxPoint(point, timeOf(point));
        if (!xml.Ok() || !progress.Step()) return EndDocument(xml, false, error, monitor);
    }
    xml.Close();
    if (track.comentarios.strlen()) xml.Text("Notes", TextOfHtml(track.comentarios));

    VectorP<TElementoGPS> alone(1, 1, false);
    alone.Anyade(track);
    PlacedTexts placed(alone);
    // A second pass over the points, because the schema wants course points behind the track and
    // its notes.
    for (const TPuntVol& point : static_cast<TVolGPS&>(placed.elements[0]).puntos) {
        const TBaliza* waypoint = StoredWaypoint(point);
        // Locate comes last and must succeed, since CoursePoint writes the position that it leaves
        // in the writer.
        if (!waypoint || timeOf(point) == 0 || !writer.Locate(point)) continue;
        int type = 0;
        DString name;
        if (!point.Hay_Icono_Course_Garmin(type, name)) {
            const char* symbol = GarminIcons.MapSourceText(waypoint->GetSubString(TBaliza::Symbol));
            type = TypeInCourse(symbol);
            name = waypoint->GetSubString(TBaliza::Name);
            // A waypoint without a name is called after its symbol, which may be empty as well.
            if (!name.strlen()) name = symbol;
        }
        writer.CoursePoint(timeOf(point), type, name,
                           TextOfHtml(waypoint->GetSubString(TBaliza::Description)));
    }
    return xml.FinishOurs();
}

// For symbols from the two course icon sets, whose file names are the numbers of the types. On
// false, `type` and `name` are untouched, and WriteCourse goes on with its own choice.
bool TPuntVol::Hay_Icono_Course_Garmin(int& type, DString& name) const {
    const TBaliza* waypoint = StoredWaypoint(*this);
    if (!waypoint) return false;
    TStringNomFitx symbol = waypoint->GetSubString(TBaliza::Symbol);
    if (symbol.strstr("garmintrack") < 0 && symbol.strstr("garmin_edge") < 0) return false;
    // With '/' in place of '!', the last part can be taken as a file name: "garmin_edge!12.png"
    // becomes "garmin_edge/12.png", and "12" gives type 12.
    symbol.Sustituye('!', '/');
    type = symbol.nom_fitx_sinext().atoi();
    name = waypoint->GetSubString(TBaliza::Name);
    return true;
}
