/*
 * Carries what GPX elements hold beyond the program's own fields from reading to writing, so that
 * a file saved again keeps it. For tracks, routes and waypoints the items are stored as extensions
 * in the element's Contenedor and copied back by AddKeptGpx, with ArrangeGpxItem restoring the
 * schema's order. Track points use one compact string instead: KeptPointText sorts XML pieces by
 * their place, and WriteExtensions puts current sensor values into the marked gaps. Notes under
 * reserved tags (listing, joined texts, ways on, told point) are made while reading and compared
 * while writing, to tell what was changed in between.
 */
#include "formats/gpx/KeptGpx.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "elements/attachments/TContenedor.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "formats/FileWork.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/XmlNames.h"
#include "formats/gpx/XmlSink.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double kZeroCelsius = 273.15;
// A point stores its heading in steps of two degrees: 270 is held as 135, and 271 would come back
// as 270.
constexpr int kDegreesPerHeading = 2;

// Around a sensor value in a kept text: its tag, and the value as it was.
constexpr char kTag = 0x01, kValue = 0x02, kValueEnd = 0x03;

// In the order of the schema. Those of version 1.0 stand among the others.
constexpr std::string_view kOrder[] = {
    "ele",  "time", "course", "speed", "magvar",  "geoidheight",   "name",  "cmt",
    "desc", "src",  "link",   "url",   "urlname", "number",        "sym",   "type",
    "fix",  "sat",  "hdop",   "vdop",  "pdop",    "ageofdgpsdata", "dgpsid"};
// Ranked one behind unknown names, so the other children of a route or track come before its
// points or segments.
constexpr std::string_view kBehindOthers[] = {"rtept", "trkseg"};

// Sort key for a child: -1 for attributes, 0 to 22 for the names in kOrder, 23 for unknown names
// and 24 for rtept and trkseg. A name that isn't found gives the end of kOrder, which is how it
// gets 23.
int RankOf(const TItemXML& item) {
    const std::string_view name = item.Nombre.View();
    if (item.IsAttribute) return -1;
    const auto* row = std::ranges::find(kOrder, name);
    return int(row - kOrder) + (std::ranges::find(kBehindOthers, name) != std::end(kBehindOthers));
}

// ---- Sensors

struct Sensor {
    // Compared without its prefix, so another program's prefix for the same name finds the same
    // row.
    const char* tag;  // as the program writes it
    // Whether the point holds a value. For some rows this depends on the number: a ground speed of
    // 0 counts as none.
    bool (*has)(const TPuntVol&);
    // get and set work in the unit of the file and convert to that of the point. A temperature of
    // 20 is stored as 293.15 and read back less 273.15.
    double (*get)(const TPuntVol&);
    void (*set)(TPuntVol&, double);
    // Digits behind the point when a value is written anew. A text that is kept as it was doesn't
    // follow this.
    int decimals;
};

using P = TPuntVol;
// In the order of Garmin's schema.
constexpr Sensor kSensors[] = {
    {"gpxtpx:atemp", [](const P& p) { return p.TieneTemperatura(); },
     [](const P& p) { return p.GetTemperatura() - kZeroCelsius; },
     [](P& p, double v) { p.SetTemperatura(float(v + kZeroCelsius)); }, 2},
    {"gpxtpx:hr", [](const P& p) { return p.TieneHRMPulso(); },
     [](const P& p) { return double(p.GetHRMPulso()); }, [](P& p, double v) { p.SetHRMPulso(int(v)); }, 0},
    {"gpxtpx:cad", [](const P& p) { return p.TieneRPMCadencia(); },
     [](const P& p) { return double(p.GetRPMCadencia()); }, [](P& p, double v) { p.SetRPMCadencia(int(v)); },
     0},
    {"gpxtpx:speed", [](const P& p) { return p.VelSuelo > 0; }, [](const P& p) { return double(p.VelSuelo); },
     [](P& p, double v) { p.VelSuelo = float(v); }, 2},
    {"gpxtpx:course", [](const P& p) { return p.Estado.heading != TFlagsPunt::kNoHeading; },
     [](const P& p) { return double(p.Estado.heading * kDegreesPerHeading); },
     [](P& p, double v) {
         // Values outside 0 to 360 leave the heading as it was. 360 itself wraps to 0, so it
         // doesn't pass FitsAPoint and its text is kept.
         if (v >= 0 && v <= 360) p.Estado.heading = uint8_t(int(v) % 360 / kDegreesPerHeading);
     },
     0},
    {"gpxtpx:rpmvel", [](const P& p) { return p.TieneRPMVelocidad(); },
     [](const P& p) { return double(p.GetRPMVelocidad()); },
     [](P& p, double v) { p.SetRPMVelocidad(float(v)); }, 2},
};

// Finds the row for a tag, whatever its prefix, after turning the three other names into ours:
// "heartrate" becomes "hr". Null for a tag that is no sensor.
const Sensor* SensorOf(std::string_view tag) {
    constexpr std::pair<std::string_view, std::string_view> kOtherNames[] = {
        {"cadence", "cad"}, {"heartrate", "hr"}, {"temp", "atemp"}};
    std::string_view name = WithoutPrefix(tag);
    for (const auto& [other, ours] : kOtherNames)
        if (name == other) name = ours;
    const auto* found =
        std::ranges::find(kSensors, name, [](const Sensor& sensor) { return WithoutPrefix(sensor.tag); });
    return found == std::end(kSensors) ? nullptr : found;
}

// Speeds and courses have one unit only within Garmin's element.
const Sensor* SensorIn(const TItemXML& parent, const TItemXML& item) {
    const Sensor* sensor = SensorOf(item.Nombre.View());
    const std::string_view name = WithoutPrefix(item.Nombre.View());
    const bool anywhere = name != "speed" && name != "course";
    return anywhere || WithoutPrefix(parent.Nombre.View()) == "TrackPointExtension" ? sensor : nullptr;
}

bool IsNamespace(const TItemXML& item) { return item.IsAttribute && item.Nombre.View().starts_with("xmlns"); }

// Not so -35 °C, a pulse of 0, or a course to the degree.
bool FitsAPoint(const Sensor& sensor, std::string_view text) {
    // Allows for the rounding of float and of two decimals, but not for a whole unit lost: a pulse
    // of 150.5 is stored as 150, misses by 0.5 and is kept as text.
    constexpr double kRounded = 0.06;
    TPuntVol point;
    const double value = ParseReal(text);
    sensor.set(point, value);
    return sensor.has(point) && std::abs(sensor.get(point) - value) < kRounded;
}

// True if an extension can be dropped after reading, because the point's fields give back its
// values. One unknown attribute, one value that doesn't fit or one unknown tag anywhere below
// makes the whole tree worth keeping. Tags under our other names, such as "heartrate", also count
// as not understood.
bool IsUnderstood(const TItemXML& parent, const TItemXML& item) {
    if (item.Nombre == kEnteredTag || IsNamespace(item)) return true;
    if (item.IsAttribute) return false;
    if (item.Value.strlen())
        if (const Sensor* sensor = SensorIn(parent, item);
            !sensor || WithoutPrefix(sensor->tag) != WithoutPrefix(item.Nombre.View()) ||
            !FitsAPoint(*sensor, item.Value.View()))
            return false;  // so its own name stays, too
    for (int i = 0; i < item.Numero(); i++)
        if (!IsUnderstood(item, item[i])) return false;
    return true;
}

// With a parent, the sensor values are marked.
void AppendXml(std::string& text, const TItemXML& item, const TItemXML* parent) {
    const std::string_view name = item.Nombre.View(), value = item.Value.View();
    // Just a leaf with a value is marked. Its attributes are not part of the mark, which holds the
    // tag and the escaped value; WriteExtensions later puts the tags around it again.
    if (parent && item.Numero() == 0 && !value.empty() && SensorIn(*parent, item)) {
        ((text += kTag) += name) += kValue;
        AppendEscapedXml(text, value);
        text += kValueEnd;
        return;
    }
    (text += '<') += name;
    for (int i = 0; i < item.Numero(); i++) {
        if (!item[i].IsAttribute) continue;
        ((text += ' ') += item[i].Nombre.View()) += "=\"";
        AppendEscapedXml(text, item[i].Value.View());
        text += '"';
    }
    text += '>';
    // The parent is handed down only when marking is wanted, so a null at the top leaves the whole
    // tree as plain XML.
    for (int i = 0; i < item.Numero(); i++)
        if (!item[i].IsAttribute) AppendXml(text, item[i], parent ? &item : nullptr);
    AppendEscapedXml(text, value);
    ((text += "</") += name) += '>';
}

// One value, unless the point has none. What still means the same stays as it was.
void AppendSensor(RecordText& text, const Sensor& sensor, const TPuntVol& point, std::string_view tag,
                  std::string_view former) {
    // The former text is read into an empty point, so it's compared with the present value after
    // the same rounding.
    TPuntVol asRead;
    if (!former.empty()) sensor.set(asRead, ParseReal(former));
    const bool has = sensor.has(point), had = !former.empty() && sensor.has(asRead);
    // Nothing is written if the point has no value and there was none before, or if the former one
    // had fitted and so must have been removed since. A former text that no point can hold, such
    // as a pulse of 0, passes on and is written as it was.
    if (!has && (had || former.empty())) return;
    text << '<' << tag << '>';
    // With a former "150.0" and a pulse still at 150, both sides give 150 and "150.0" is written
    // again. If the pulse is now 155, the text becomes "155".
    if (!has || (had && sensor.get(asRead) == sensor.get(point)))
        text << former;
    else
        text.Fixed(sensor.get(point), sensor.decimals);
    text << "</" << tag << '>';
}

}  // namespace

// ---- Items

void KeepGpx(TBalizasBase& element, const TItemXML& item) {
    // Works on a clone, as the entered tag is taken out of it and the caller's item must stay
    // whole.
    TItemXML kept;
    item.CloneTo(kept);
    if (item.Nombre == "extensions") {
        bool any = false;
        // Runs from the end, because Elimina moves up the items behind the one it removes.
        // Extensions left with nothing but attributes aren't kept.
        for (int i = kept.Numero() - 1; i >= 0; i--)
            if (kept[i].Nombre == kEnteredTag)
                kept.Elimina(i);
            else
                any |= !kept[i].IsAttribute;
        if (!any) return;
    }
    constexpr long long kFromFile = 0;  // and so kept as text
    DString symbol;
    bool added = false;
    element.CreateContenedor(nullptr)->Anyade_Extension_GPX(kept, kFromFile, kFromFile, added, symbol);
}

// The kept item of that name, or null if there is none. It still belongs to the element's
// container, so it's gone once that extension is removed.
const TItemXML* KeptGpx(const TBalizasBase& element, const char* name) {
    TExtensionGPXcont* kept = element.Contenedor ? element.Contenedor->Busca_ExtGPXtag(name) : nullptr;
    return kept ? kept->Item() : nullptr;
}

// The name that came from the GPX text, or an empty one if there was none or the element has been
// renamed since. A rename shows in a file name without an absolute path that is no longer what
// NameFromFile makes of the kept name.
DString GivenGpxName(const TBalizasBase& element, const TStringNomFitx& file) {
    const TItemXML* name = KeptGpx(element, "name");
    const bool renamed = !name || (!file.Path_Absoluto() && file != NameFromFile(name->Value));
    return renamed ? DString() : name->Value;
}

// A short name goes before the one from the file. May be empty, unlike NameInGpx, which falls back
// on the file name.
DString TitleOrGpxName(const TVolGPS& track) {
    return track.nombre_corto.strlen() ? track.nombre_corto : GivenGpxName(track, track.nombre);
}

void KeepGpxName(TBalizasBase& element, const DString& name) {
    TItemXML item;
    item.Nombre = "name";
    item.Value = name;
    KeepGpx(element, item);
}

// What to write as the name: the one that was given if it still holds, else one made from the file
// name.
DString NameInGpx(const TBalizasBase& element, const TStringNomFitx& file) {
    const DString given = GivenGpxName(element, file);
    return given.strlen() ? given : NameForFile(file);
}

DString NameInGpx(const TVolGPS& track, const TStringNomFitx& file) {
    if (track.nombre_corto.strlen()) return track.nombre_corto;
    // The cast picks the overload for the base class; without it this one would call itself
    // without end.
    return NameInGpx(static_cast<const TBalizasBase&>(track), file);
}

// Has to come before KeepGpxName when a name is replaced, so that the old item isn't left beside
// the new one.
void ForgetGpxName(TBalizasBase& element) {
    if (TExtensionGPXcont* name = element.Contenedor ? element.Contenedor->Busca_ExtGPXtag("name") : nullptr)
        element.Contenedor->extensiones->EliminaP(name);
}

bool IsNamedAsFile(const TBalizasBase& element) {
    const TItemXML* const name = element.IsFile() ? KeptGpx(element, "name") : nullptr;
    return name && name->Value == NameForFile(element.nombre);
}

// Keeps the file's name as if it had been given, for a GPX file without a name of its own. A name
// that is there stays.
void NoteNameInFile(TBalizasBase& element) {
    if (element.nombre.es_extension("GPX") && !KeptGpx(element, "name"))
        KeepGpxName(element, NameForFile(element.nombre));
}

// While this object lives, an element that is named as its file carries the name of the target
// file, so the document is written with the new name. Nothing is done, and former_ stays empty, if
// the target is the same file or the name was a different one.
NameOfNewFile::NameOfNewFile(TBalizasBase& element, const TStringNomFitx& target)
    : element_(element), target_(target) {
    if (target.View() == element.nombre.View() || !IsNamedAsFile(element)) return;
    former_ = NameForFile(element.nombre);
    ForgetGpxName(element), KeepGpxName(element, NameForFile(target));
}

// Puts the former name back unless the element has taken over the target as its own file name by
// now. So a save that failed, or one that wrote a copy, leaves the element as it was.
NameOfNewFile::~NameOfNewFile() {
    if (former_.strlen() && element_.nombre.View() != target_.View())
        ForgetGpxName(element_), KeepGpxName(element_, former_);
}

namespace {

template <class Use>
void ForEachFurther(const TBalizasBase& element, Use use) {
    if (!element.Contenedor || !element.Contenedor->extensiones) return;
    for (TExtensionGPXcont& kept : *element.Contenedor->extensiones)
        if (kept.etiqueta != "name" && kept.etiqueta != "gpx" && kept.Item()) use(*kept.Item());
}

}  // namespace

// Copies the kept items below an element that is being written. "name" and "gpx" are passed over:
// the first is written from its present value, the second is there for its namespaces.
void AddKeptGpx(TItemXML& parent, const TBalizasBase& element) {
    const TItemXML* const document = KeptGpx(element, "gpx");
    ForEachFurther(element, [&](const TItemXML& item) {
        TItemXML& copy = *parent.NewItem("");
        item.CloneTo(copy);
        // Within extensions the prefixes are declared on the single children, not on the wrapper,
        // since ArrangeGpxItem may move the children into another one or drop the wrapper.
        if (copy.Nombre != "extensions") return DeclarePrefixes(copy, document);
        for (int i = 0; i < copy.Numero(); i++)
            if (!copy[i].IsAttribute) DeclarePrefixes(copy[i], document);
    });
}

bool HasKeptGpx(const TBalizasBase& element) {
    bool any = false;
    ForEachFurther(element, [&](const TItemXML&) { any = true; });
    return any;
}

// Puts the declarations of the list's document into the waypoint's own items, so these stay
// readable when the waypoint leaves the list. Without a kept document nothing changes.
void TakeNamespaces(TBaliza& waypoint, const TBalizasBase& list) {
    const TItemXML* const document = KeptGpx(list, "gpx");
    if (!document || !waypoint.Contenedor || !waypoint.Contenedor->extensiones) return;
    for (TExtensionGPXcont& kept : *waypoint.Contenedor->extensiones)
        if (kept.Item()) DeclarePrefixes(*kept.Item(), document);
}

// ---- Waypoints of lines

namespace {

constexpr char kJoined[] = "joined", kOrderKept[] = "n";

void Note(TBaliza& waypoint, TItemXML& item) {
    bool added = false;
    DString symbol;
    waypoint.CreateContenedor(nullptr)->Anyade_Extension_GPX(item, 0, 0, added, symbol);
}

const TItemXML* ListingOf(const TBaliza& waypoint) {
    TExtensionGPXcont* kept = waypoint.Contenedor ? waypoint.Contenedor->Busca_ExtGPXtag(kListed) : nullptr;
    return kept ? kept->Item() : nullptr;
}

const TItemXML* ChildNamed(const TItemXML& item, const char* name) {
    for (int i = 0; i < item.Numero(); i++)
        if (item[i].Nombre == name) return &item[i];
    return nullptr;
}

// Calls use(name, child) for the children, and for those of the extensions in their place.
template <class Use>
void ForEachPart(const TItemXML& item, Use use) {
    for (int i = 0; i < item.Numero(); i++) {
        if (item[i].Nombre != "extensions") use(std::string(item[i].Nombre.View()), item[i]);
        for (int k = 0; item[i].Nombre == "extensions" && k < item[i].Numero(); k++)
            use("extensions/" + std::string(item[i][k].Nombre.View()), item[i][k]);
    }
}

// Each part's name with its XML, for comparing two elements part by part. Repeated children, such
// as two links, are joined under one name and so compared as a whole.
std::map<std::string, std::string> PartsOf(const TItemXML& item) {
    std::map<std::string, std::string> parts;
    ForEachPart(
        item, [&](const std::string& name, const TItemXML& part) { AppendXml(parts[name], part, nullptr); });
    return parts;
}

// The lines of our own in an element, with the attached files named from another place.
DString SeenFrom(const TStringNomFitx& file, const DString& lines) {
    // Lines that describe attachments are taken in by this container; the others are passed on
    // unchanged. Guarda_TRK then writes the attachments behind them, as named from `file`.
    TContenedor attached(nullptr);
    DString text;
    const TPalabrasStr each(lines, "\r\n");
    for (int i = 0; i < each.Numero; i++)
        if (const DString line = each[i]; !attached.Lee_Linea_WPT_TRK_IGC(line)) text << line << "\r\n";
    attached.Guarda_TRK(text, false, file, nullptr);
    return text;
}

constexpr char kTimeOfWaypoint[] = "waypoint", kTimeOfPoint[] = "point";

DString IsoText(double time) { return ToText(RecordText().IsoTime(time).View()); }

}  // namespace

// Notes the waypoint's place in the list, its listed time and the time of the point it was put on.
// TakeListedTime needs both times to restore the first. The point must have a waypoint.
void KeepListing(TPuntVol& point, const TBaliza& listed, int order) {
    TItemXML listing(kListed);
    listing.AddInt(kOrderKept, order);
    listing.AddStr(kTimeOfWaypoint, IsoText(listed.Temps));
    listing.AddStr(kTimeOfPoint, IsoText(point.Temps));
    TBaliza& waypoint = *point.Baliza();
    // An earlier listing is removed first, so that the lookups by tag can't meet an outdated one.
    if (IsListed(waypoint))
        waypoint.Contenedor->extensiones->EliminaP(waypoint.Contenedor->Busca_ExtGPXtag(kListed));
    Note(waypoint, listing);
}

// Makes one stop of a listed waypoint and a route point, and notes three states for TakeApart: the
// two as they came and the joined one. The order counts: "rtept" must be taken before the gaps in
// the stop are filled, and "joined" after that. Texts the stop already has win over the listed
// ones.
void JoinListing(TBaliza& stop, const TBaliza& listed, int order) {
    TItemXML both(kListed);
    both.AddInt(kOrderKept, order);
    AddWaypointItem(both, "wpt", listed);
    AddWaypointItem(both, "rtept", stop);
    for (const int text : {TBaliza::Description, TBaliza::Symbol, TBaliza::Url, TBaliza::GpxComment,
                           TBaliza::GpxType, TBaliza::LinkText})
        if (!*stop.GetSubString(text)) stop.SetSubString(text, listed.GetSubString(text));
    if (stop.Temps < 1) stop.Temps = listed.Temps;
    // A container is copied only if the stop has none, so attachments of its own aren't
    // overwritten.
    if (listed.Contenedor && !stop.Contenedor) *stop.CreateContenedor() = *listed.Contenedor;
    AddWaypointItem(both, kJoined, stop);
    Note(stop, both);
}

bool IsListed(const TBaliza& waypoint) {
    return waypoint.Contenedor && waypoint.Contenedor->Busca_ExtGPXtag(kListed);
}

// Position in the list of the file. A waypoint without a listing gets INT_MAX and thus sorts
// behind the listed ones.
int ListedOrder(const TBaliza& waypoint) {
    const TItemXML* const listing = ListingOf(waypoint);
    return listing ? ParseInt((*listing)[kOrderKept]) : INT_MAX;
}

bool CameAsTwo(const TBaliza& waypoint) {
    const TItemXML* const listing = ListingOf(waypoint);
    return listing && ChildNamed(*listing, kJoined);
}

// Turns the item of a joined stop back into the "wpt" or "rtept" it came from, while keeping later
// edits. The stop must have a listing; if nothing came under the item's name, the item stays as it
// is.
void TakeApart(TItemXML& item, const TBaliza& stop, const TStringNomFitx& file) {
    const TItemXML& listing = *ListingOf(stop);
    const TItemXML* const came = ChildNamed(listing, item.Nombre);
    if (!came) return;
    const auto now = PartsOf(item), before = PartsOf(*ChildNamed(listing, kJoined));
    TItemXML result(item.Nombre), extensions("extensions");
    const auto takeFrom = [&](const TItemXML& source, bool whatChanged) {
        ForEachPart(source, [&](const std::string& name, const TItemXML& part) {
            const auto is = now.find(name), was = before.find(name);
            // A part is the same if it's missing now and was missing after the joining, or if it's
            // there both times with equal XML.
            const bool same =
                is == now.end() ? was == before.end() : was != before.end() && is->second == was->second;
            if (same == whatChanged) return;
            TItemXML& copy = *(name.starts_with("extensions/") ? extensions : result).NewItem("");
            part.CloneTo(copy);
            if (copy.Nombre == kEnteredTag) copy.Value = SeenFrom(file, copy.Value);
        });
    };
    // Unchanged parts come from what was read, changed ones from the present item. If the wpt had
    // a symbol and the rtept none, the joined stop has it too; left untouched, it goes back to the
    // wpt alone. A new description differs from "joined" and so goes into both. A part deleted
    // since is found in neither pass.
    takeFrom(*came, false);
    takeFrom(item, true);
    if (extensions.Numero()) result.AddItem(new TItemXML(std::move(extensions)));
    ArrangeGpxItem(result);
    item = std::move(result);
}

// True if each part of the copy is in the waypoint with equal XML, leaving out time and elevation.
// It goes one way: the waypoint may well have more.
bool TellsNoMore(const TBaliza& copy, const TBaliza& waypoint) {
    TItemXML both;
    AddWaypointItem(both, "wpt", copy);
    AddWaypointItem(both, "wpt", waypoint);
    // One of them gave no item, so there's nothing to compare.
    if (both.Numero() < 2) return false;
    const auto known = PartsOf(both[1]);
    return std::ranges::all_of(PartsOf(both[0]), [&](const auto& part) {
        const auto other = known.find(part.first);
        return part.first == "time" || part.first == "ele" ||
               (other != known.end() && other->second == part.second);
    });
}

// An empty "sym" among the notes marks a waypoint that came without a symbol.
void NoteWithoutSymbol(TBaliza& waypoint) {
    TItemXML none("sym");
    Note(waypoint, none);
}

bool IsNoteOnReading(std::string_view extension) {
    return extension == kListed || extension == kOnPoint || extension == kFirstLink || extension == kWayOn ||
           extension == kOldDate || extension == "sym";
}

namespace {

constexpr std::string_view kWithWayOn = "RoutePointExtension", kPointOfWay = "rpt";  // with any prefix

// The stop and the next one, as text. The last stop of a route gives its own place alone.
DString PlacesOfLeg(const TRuta& route, int stop) {
    DString places;
    for (int i = stop; i <= stop + 1 && route.Existe(i); i++)
        places << route[i].Coord.lon << ' ' << route[i].Coord.lat << ' ';
    return places;
}

}  // namespace

// Notes the two ends of a leg for stops whose kept extensions hold a way to the next one. To be
// called while the route still is as it was read, since DropOldWayOn takes these places as the
// ones the way belongs to.
void NoteWaysOn(TRuta& route) {
    for (int i = 0; i < route.Numero(); i++) {
        const TContenedor* const attached = route[i].Contenedor.get();
        if (!attached || !attached->extensiones) continue;
        bool hasWay = false;
        for (const TExtensionGPXcont& kept : *attached->extensiones)
            hasWay |= kept.etiqueta.View().ends_with(kWithWayOn);
        if (!hasWay) continue;
        TItemXML places(kWayOn);
        places.Value = PlacesOfLeg(route, i);
        Note(route[i], places);
    }
}

// Removes the points of a kept way if the stop or its next one has moved, or if another stop now
// follows: the places then differ from the noted text. Without a note the item stays as it is.
void DropOldWayOn(TItemXML& rtept, const TRuta& route, int stop) {
    TContenedor* const attached = route[stop].Contenedor.get();
    TExtensionGPXcont* const noted = attached ? attached->Busca_ExtGPXtag(kWayOn) : nullptr;
    if (!noted || !noted->Item() || noted->Item()->Value == PlacesOfLeg(route, stop)) return;
    // Goes through the tree from the end, as removing shifts the later items. What else the
    // extension holds is left in place.
    const auto drop = [](auto& self, TItemXML& item) -> void {
        for (int i = item.Numero() - 1; i >= 0; i--)
            item.Nombre.View().ends_with(kWithWayOn) && item[i].Nombre.View().ends_with(kPointOfWay)
                ? item.Elimina(i)
                : self(self, item[i]);
    };
    drop(drop, rtept);
}

// True if a waypoint holds no more than the notes made on reading and children kept from GPX. A
// file, an alert or some other extension makes it false, and no container at all makes it true.
bool HasOnlyKeptTexts(const TBaliza& waypoint) {
    const TContenedor* attached = waypoint.Contenedor.get();
    if (!attached) return true;
    if (!attached->extensiones || attached->fitxers.Numero() || attached->avisos.Numero()) return false;
    for (const TExtensionGPXcont& kept : *attached->extensiones)
        if (!IsNoteOnReading(kept.etiqueta.View()) && !IsKeptGpxChild(kept.etiqueta.View())) return false;
    return true;
}

// Gives the waypoint its listed time again if the point still has the time it had when the listing
// was noted. They are compared as ISO text. If the point's time was changed, the waypoint keeps
// its present one.
void TakeListedTime(TBaliza& waypoint, const TPuntVol& point) {
    const TItemXML* const listing = ListingOf(waypoint);
    const TItemXML* const time = listing ? ChildNamed(*listing, kTimeOfWaypoint) : nullptr;
    if (time && IsoText(point.Temps) == (*listing)[kTimeOfPoint]) waypoint.Temps = ParseIsoTime(time->Value);
}

// Writes into the wpt which track point it belongs to, as "number/count/latitude/longitude", in an
// attribute of the entered tag. The two coordinates are left out if the position can't be
// exported.
void TellPoint(TItemXML& wpt, const TVolGPS& track, const TPuntVol& point) {
    const int number = track.puntos.Busca_Numero(&point);
    float radius = 0;
    // Nothing is told if the place alone leads back to this point: the search at the nearest
    // point's coordinates has to give the same number. Where a track passes one place twice it may
    // give the other pass.
    const int nearest = track.BalizaAsociable(*point.Baliza(), radius);
    if (nearest >= 0 && track.Localiza_Punto(0, track.puntos[nearest].Coord, kOnePlace, true) == number)
        return;
    constexpr int kDecimals = 6;  // as the point itself
    RecordText told;
    told << number << '/' << track.NumeroPuntos();
    if (double longitude, latitude; ExportedPositions().Get(point.Coord, longitude, latitude))
        (told << '/').Fixed(latitude, kDecimals) << '/', told.Fixed(longitude, kDecimals);
    // Arranging moves the children into new items, so the entered tag is looked up again
    // afterwards instead of being held by pointer.
    if (!wpt.Busca_Item(kEnteredTag)) AddEntered(*wpt.NewItem("extensions"), ""), ArrangeGpxItem(wpt);
    wpt.Busca_Item(kEnteredTag)->AddStr(kOnPoint, ToText(told.View()), true);
}

void TakeToldPoint(TBaliza& waypoint, const TItemXML& entered) {
    TItemXML told(kOnPoint);
    told.Value = entered[kOnPoint];
    if (told.Value.strlen()) Note(waypoint, told);
}

// Reads the note back as a point number for the track at hand, with the place if it was told.
// Without a note the result is a PointTold as it's first made.
PointTold ToldPoint(const TBaliza& waypoint, const TVolGPS& track) {
    PointTold point;
    TExtensionGPXcont* const told =
        waypoint.Contenedor ? waypoint.Contenedor->Busca_ExtGPXtag(kOnPoint) : nullptr;
    if (!told || !told->Item()) return point;
    const TPalabrasStr words(told->Item()->Value, "/");
    // The number is scaled to the present count, which may differ from that in the file: "120/400"
    // in a track of 200 points gives 0.3 and so point 60. A count of 0 or less is taken as 1, and
    // the share is held between 0 and 1.
    const double share = double(ParseInt(words[0])) / std::max(ParseInt(words[1]), 1);
    point.number = int(std::lround(std::clamp(share, 0.0, 1.0) * track.NumeroPuntos()));
    if (words.Numero > 3)
        ImportPosition(DatumShift(kWgs84, kInternalDatum), ParseReal(words[3]), ParseReal(words[2]),
                       point.place);
    return point;
}

bool IsGpx10(const TItemXML* document) { return document && !std::strcmp((*document)["version"], "1.0"); }

// Names of the schema that have to be kept as items because they aren't among the seven understood
// ones. Names outside the schema give false as well.
bool IsKeptGpxChild(std::string_view name) {
    constexpr std::string_view kUnderstood[] = {"ele", "time", "name", "cmt", "desc", "sym", "type"};
    return std::ranges::find(kOrder, name) != std::end(kOrder) &&
           std::ranges::find(kUnderstood, name) == std::end(kUnderstood);
}

// The texts may hold several elements side by side, so they're read within a root made for that
// purpose. If they can't be parsed, nothing is added.
void AddXml(TItemXML& parent, const DString& texts) {
    if (!texts.strlen()) return;
    TItemXML root("kept");
    DString ignored;
    if (!TGestorXML().Lee_Str(DString("<kept>") << texts << "</kept>", root, ignored)) return;
    for (int i = 0; i < root.Numero(); i++) parent.AddItem(new TItemXML(std::move(root[i])));
}

// Sorts the children into the schema's order and fits them to the version. For 1.0 a link becomes
// url and urlname, and extensions lose their wrapper; otherwise further extensions are merged into
// the first. The children are moved out and put back, so pointers to them taken before don't hold
// afterwards.
void ArrangeGpxItem(TItemXML& item, const TItemXML* document) {
    const bool version10 = IsGpx10(document);
    std::vector<std::unique_ptr<TItemXML>> children;
    TItemXML* extensions = nullptr;
    const auto add = [&](TItemXML&& child) {
        // Held by pointer, so `extensions` stays valid while the vector grows.
        children.push_back(std::make_unique<TItemXML>(std::move(child)));
        return children.back().get();
    };
    for (int i = 0; i < item.Numero(); i++) {
        TItemXML& child = item[i];
        const bool isExtensions = child.Nombre == "extensions";
        if (version10 && child.Nombre == "link") {
            TItemXML url("url"), text("urlname");
            url.Value = child["href"];
            text.Value = child["text"];
            add(std::move(url));
            // The text of a link is left out when it's empty or just repeats the address.
            if (text.Value.strlen() && text.Value != (*children.back()).Value) add(std::move(text));
        } else if (isExtensions && (version10 || extensions)) {
            for (int k = 0; k < child.Numero(); k++)
                extensions ? extensions->AddItem(new TItemXML(std::move(child[k])))
                           : void(add(std::move(child[k])));
        } else {
            TItemXML* const added = add(std::move(child));
            if (isExtensions) extensions = added;
        }
    }
    // Stable, so children of equal rank, such as several links or unknown names, keep their order.
    std::ranges::stable_sort(children, {}, [](const auto& child) { return RankOf(*child); });
    while (item.Numero()) item.Elimina(item.Numero() - 1);
    for (auto& child : children) item.AddItem(child.release());
}

// ---- Points

KeptPointText::KeptPointText(std::string_view kept) : any_(IsIn(kept)) {
    // Splits a stored text into its pieces again, so that more can be added before Take joins
    // them.
    for (size_t i = 0; i < pieces_.size(); i++) pieces_[i] = Piece(kept, Place(BeforeComment + i));
}

// Sorts a child of a track point into the piece for its place. Extensions the point's fields can
// give back are dropped; others are kept child by child, with the sensor values marked.
void KeptPointText::Add(const TItemXML& child) {
    const std::string_view name = child.Nombre.View();
    const auto piece = [&](Place place) -> std::string& {
        any_ = true;
        return pieces_[size_t(place - BeforeComment)];
    };
    if (name == "extensions") {
        if (IsUnderstood(child, child)) return;
        for (int i = 0; i < child.Numero(); i++)
            if (!child[i].IsAttribute && child[i].Nombre != kEnteredTag)
                AppendXml(piece(Extensions), child[i], &child);
        return;
    }
    // A comment or symbol that isn't a waypoint's stands where that would.
    const int rank = RankOf(child);
    // Compares with the position in kOrder: "desc" is 8, behind "cmt" at 7 but not behind "sym" at
    // 14, and so goes to BeforeSymbol. "hdop" at 18 is past "sat" and goes to BehindSatellites.
    const auto upTo = [&](std::string_view known) {
        return rank <= std::ranges::find(kOrder, known) - kOrder;
    };
    const Place place = upTo("cmt")                     ? BeforeComment
                        : upTo("sym")                   ? BeforeSymbol
                        : upTo("sat")                   ? BeforeSatellites
                        : rank < int(std::size(kOrder)) ? BehindSatellites
                                                        : Foreign;
    AppendXml(piece(place), child, place == Foreign ? &child : nullptr);
}

// Replaces the noted colour, while the other Add methods append to their piece.
void KeptPointText::AddColour(TColorIG colour) {
    any_ = true;
    pieces_[GivenColour - BeforeComment] = std::to_string(colour.color);
}

void KeptPointText::AddPower(int watts) {
    any_ = true;
    pieces_[Extensions - BeforeComment] += "<power>" + std::to_string(watts) + "</power>";
}

void KeptPointText::AddOfSegment(const TItemXML& extensions) {
    any_ = true;
    AppendXml(pieces_[OfSegment - BeforeComment], extensions, nullptr);
}

// True if the section's colour isn't the one noted from the file. Without a note, any colour of a
// section counts as chosen.
bool HasChosenColour(const TPuntVol& point) {
    const TDatosTramoTrack* section = point.DatosTramo();
    return section && section->Color != kNoColour &&
           KeptPointText::Piece(KeptText(point), KeptPointText::GivenColour) !=
               std::to_string(section->Color.color);
}

// Notes kNoColour as the given one, so a section colour that came from the file counts as chosen
// from now on.
void ForgetGivenColour(TPuntVol& point) {
    if (HasChosenColour(point)) return;
    KeptPointText kept(KeptText(point));
    kept.AddColour(kNoColour);
    SetKeptText(point, kept.Take());
}

// Joins the pieces, each behind the character of its place, and leaves the object empty for the
// next point. Empty pieces get no character.
std::string KeptPointText::Take() {
    std::string text;
    if (!std::exchange(any_, false)) return text;
    for (size_t i = 0; i < pieces_.size(); i++) {
        if (pieces_[i].empty()) continue;
        (text += char(BeforeComment + i)) += pieces_[i];
        pieces_[i].clear();
    }
    return text;
}

std::string_view KeptPointText::Piece(std::string_view kept, Place place) {
    if (!IsIn(kept)) return {};
    const size_t at = kept.find(place);
    if (at == kept.npos) return {};
    kept.remove_prefix(at + 1);
    // A piece ends at the next place character. So kTag, kValue and kValueEnd, which stand inside
    // pieces, must stay out of the range from BeforeComment to End.
    const auto* const end = std::ranges::find_if(kept, [](char c) { return c >= BeforeComment && c < End; });
    return kept.substr(0, size_t(end - kept.begin()));
}

// Sets the point's fields from the sensor values at any depth below the parent. If a sensor comes
// twice, the later one wins.
void TakeSensorValues(TPuntVol& point, const TItemXML& parent) {
    for (int i = 0; i < parent.Numero(); i++) {
        const TItemXML& item = parent[i];
        if (item.IsAttribute) continue;
        TakeSensorValues(point, item);
        const Sensor* sensor = item.Value.strlen() ? SensorIn(parent, item) : nullptr;
        if (sensor) sensor->set(point, ParseReal(item.Value.View()));
    }
}

// The short way for a point with nothing kept: Garmin's element with the values it has. Version
// 1.0 gets no extensions around it.
static void WriteSensors(XmlSink& xml, const TPuntVol& point, bool version10) {
    if (!version10) xml.Open("extensions");
    xml.Open("gpxtpx:TrackPointExtension");
    for (const Sensor& sensor : kSensors)
        if (sensor.has(point))
            xml.Value(sensor.tag, xml.Scratch().Fixed(sensor.get(point), sensor.decimals).View());
    xml.Close();
    if (!version10) xml.Close();
}

// Writes the foreign elements, then the extensions with the kept ones, sensors not yet written and
// `own`. Marked values are replaced by those of the point, so edits show up inside the kept XML.
void WriteExtensions(XmlSink& xml, const TPuntVol& point, std::string_view kept, std::string_view own,
                     bool version10) {
    const bool any = std::ranges::any_of(kSensors, [&](const Sensor& sensor) { return sensor.has(point); });
    if (kept.empty() && own.empty()) return any ? WriteSensors(xml, point, version10) : void();
    RecordText text;
    // One bit for each row of kSensors, set once a sensor was met in a kept text, so it isn't
    // written a second time below.
    unsigned written = 0;
    const auto bit = [](const Sensor& sensor) { return 1u << (&sensor - kSensors); };
    const auto add = [&](std::string_view rest) {
        for (size_t at; (at = rest.find(kTag)) != rest.npos;) {
            const size_t value = rest.find(kValue, at), end = rest.find(kValueEnd, value);
            const std::string_view tag = rest.substr(at + 1, value - at - 1);
            // There's a row for this tag, as AppendXml marks a value only where it found one.
            const Sensor& sensor = *SensorOf(tag);
            text << rest.substr(0, at);
            AppendSensor(text, sensor, point, tag, rest.substr(value + 1, end - value - 1));
            written |= bit(sensor);
            rest.remove_prefix(end + 1);
        }
        text << rest;
    };
    const auto write = [&] {
        if (text.Size()) xml.Raw(text.View());
        text.Clear();
    };
    // Foreign elements are siblings of the extensions, so they're written out before those are
    // opened.
    add(KeptPointText::Piece(kept, KeptPointText::Foreign));
    write();
    add(KeptPointText::Piece(kept, KeptPointText::Extensions));
    // The length tells whether a sensor was added: Garmin's element is opened with the first one
    // and closed only if the text has grown. With a pulse in the kept text and a temperature added
    // later, it holds just the temperature.
    const size_t before = text.Size();
    for (const Sensor& sensor : kSensors) {
        if ((written & bit(sensor)) || !sensor.has(point)) continue;
        if (text.Size() == before) text << "<gpxtpx:TrackPointExtension>";
        AppendSensor(text, sensor, point, sensor.tag, {});
    }
    if (text.Size() > before) text << "</gpxtpx:TrackPointExtension>";
    text << own;
    // Sensors removed since may leave nothing to write; this avoids an empty extensions element.
    if (!text.Size()) return;
    if (!version10) xml.Open("extensions");
    write();
    if (!version10) xml.Close();
}
