/*
 * Turns a KML document, and those it links to, into tracks, waypoint files and maps. Each document
 * has its own KmlReader, which parses it and then walks the item tree level by level; a link makes
 * another reader, one deeper, with a list of its own. Styles, visited places, drawing orders and
 * the user's wish to stop are shared by all readers through Reading. Elements are appended in the
 * order they are met, and sorted by drawing order once the whole reading is over.
 */
#include <filesystem>
#include <optional>
#include <set>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/kml/KmlDocument.h"
#include "formats/kml/KmlFiles.h"
#include "net/http/HttpTransfer.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr int kDeepestLink = 5;

// Where a document lies, and so what its references mean.
struct Place {
    TStringNomFitx base;  // the folder or archive that links don't leave; empty on the web
    std::string path;     // of the document below it, or its address
    bool zipped = false;

    bool OnWeb() const { return !base.strlen(); }

    TStringNomFitx File() const {
        if (OnWeb()) return path.c_str();
        // A path that climbs out of the archive means the folder in which the archive lies:
        // "../a.png" from "trip.kmz" is the "a.png" beside it. Other paths in an archive come out
        // as "trip.kmz!/a.png".
        if (zipped && path.starts_with("../")) return DString(base.Obten_Carpeta()) << path.c_str() + 3;
        return DString(base) << (zipped ? "!/" : "") << path.c_str();
    }

    // Of the file that the reference names, wherever that is.
    Place Beside(std::string_view reference) const {
        if (IsWebAddress(reference)) return {{}, std::string(reference)};
        // Replaces what follows the last slash of the document's own address.
        if (OnWeb()) return {{}, path.substr(0, path.rfind('/') + 1).append(reference)};
        std::string relative(reference);
        std::ranges::replace(relative, '\\', '/');
        // From "files/doc.kml", the reference "..\img\a.png" becomes "img/a.png". A "../" that is
        // left at the front leads above the base, which File and IsAllowed deal with.
        return {base, (std::filesystem::path(path).parent_path() / relative).lexically_normal(), zipped};
    }

    bool IsAllowed() const {
        TStringNomFitx joined;
        return OnWeb() || JoinInside(base, path, joined);
    }
};

Place PlaceOfFile(const TStringNomFitx& file) {
    if (IsWebAddress(file.View())) return {{}, file.c_str()};
    const TStringNomFitx folder = file.Obten_Carpeta();
    // An empty base would mean a place on the web, so a bare file name gets "./".
    return {folder.strlen() ? folder : TStringNomFitx("./"), file.nom_fitx_ext().c_str()};
}

// Its "doc.kml", else its last document.
std::optional<Place> PlaceInArchive(const TStringNomFitx& archive) {
    VectorS<DString> entries;
    GetListaZip(archive, entries);
    std::optional<Place> place;
    for (const DString& entry : entries) {
        // Archives packed on macOS hold companion entries below "__MACOSX", which can bear the
        // same extension but aren't documents.
        if (!TStringNomFitx(entry).es_extension("kml") || entry.strstr("__MACOSX") >= 0) continue;
        place = Place{archive, entry.c_str(), true};
        // The whole entry name is compared, so a "doc.kml" in a folder of the archive doesn't end
        // the search; it counts like other documents.
        if (entry.Strcmpi("doc.kml") == 0) break;
    }
    return place;
}

// Takes a null item, so that lookups can be chained without a test between them. The result points
// into the item and mustn't outlive it.
std::string_view TextBelow(const TItemXML* item, const char* name) {
    const TItemXML* found = item ? item->Busca_Item(name) : nullptr;
    return found ? Trimmed(found->Value.View()) : std::string_view();
}

struct TStyleKML {
    TStringNomFitx icon;
    std::optional<TColorIG> lineColour;
    std::string sameAs;  // of a style map: the reference to its normal style
};

// What the children of a placemark have told so far.
struct Placemark {
    TStyleKML style;
    std::optional<TPuntoCoord> position;
    std::unique_ptr<TVolGPS> track;
    // Only noted while the children are read, as the geometry that it gives times to may come
    // after it.
    const TItemXML* flightInfo = nullptr;
};

// A line that follows another starts after a break.
void AddLine(Placemark& placemark, KmlDocument::Line& line, const char* sectionName = nullptr) {
    // The code below needs a first point to mark.
    if (line.points.Numero() == 0) return;
    // What was drawn on the ground has 0 m everywhere.
    if (std::ranges::all_of(line.points.Block(), [](const TPuntVol& point) { return point.Coord.alt == 0; }))
        for (TPuntVol& point : line.points) point.Coord.alt = kMissingAltitude;
    if (placemark.track) {
        // Must be set before Splice hands the points to the track. The line that begins the track
        // gets neither break nor section name.
        line.points[0].Estado.joined = false;
        if (sectionName) line.points[0].CreateSectionData().Nombre = sectionName;
    } else {
        placemark.track = std::make_unique<TVolGPS>();
    }
    placemark.track->puntos.Splice(-1, line.points);
}

// Scoring programs for flights keep the times beside the line.
void SetTimes(TVolGPS& track, const TItemXML& flightInfo) {
    const double start = ParseIsoTime(DString(flightInfo["time_of_first_point"]));
    if (start <= 0) return;
    const DString list = flightInfo["SecondsFromTimeOfFirstPoint"];
    const TPalabrasStr offsets(list, " \t\r\n");
    // Offsets count from the first point: "0 4 9" gives start, start + 4 and start + 9. The index
    // runs on through all lines of the placemark, and a surplus of either offsets or points is
    // left alone.
    for (int i = 0; i < std::min(offsets.Numero, track.NumeroPuntos()); i++)
        track.puntos[i].Temps = start + ParseInt(offsets[i]);
}

// What all documents of one reading share.
struct Reading {
    TMonitorProc* monitor;
    std::unordered_map<std::string, TStyleKML> styles;
    std::set<std::string> visited;
    std::unordered_map<const TElementoGPS*, double> drawOrders;  // of the pictures
    bool followsLinks = true;  // until the user cancels that: all that is here is read to its end
};

class KmlReader {
public:
    KmlReader(Reading& reading, Place place, int depth, VectorP<TElementoGPS>& elements, DString& error)
        : reading_(reading), place_(std::move(place)), depth_(depth), elements_(elements), error_(error) {}

    XmlOutcome Read(const TStringNomFitx& source) {
        // Entered before the document is read, so that one which links back to itself, directly or
        // through others, isn't read again.
        reading_.visited.insert(place_.File().c_str());
        const XmlOutcome outcome = document_.Read(place_.File(), error_, reading_.monitor);
        const bool read = outcome != XmlOutcome::Failed && Lee_Items_KML(document_.root, source);
        return read ? outcome : XmlOutcome::Failed;
    }

private:
    // Goes over a level twice. The first pass reads placemarks and overlays and records the
    // styles, so that these are known before the second pass enters the folders below. False gives
    // up the whole document, with the reason in error_.
    bool Lee_Items_KML(const TItemXML& level, const TStringNomFitx& source) {
        std::unique_ptr<TBalizas> waypoints;
        for (int i = 0; i < level.Numero(); i++) {
            const TItemXML& child = level[i];
            // Once the user has cancelled the following of links, the monitor's stop has been used
            // up for that and must no longer end the reading.
            if (reading_.followsLinks && TMonitorProc::HayStop(reading_.monitor))
                return FailAsCancelled(error_);
            if (child.Nombre == "Placemark" && !Lee_Placemark(child, waypoints)) return false;
            if (child.Nombre == "GroundOverlay") ReadOverlay(child);
            Lee_Style_Global_KML(child);
        }
        if (waypoints) {
            waypoints->nombre = source;
            waypoints->CompactaQ();
            elements_.Anyade(waypoints.release());
        }
        for (int i = 0; i < level.Numero(); i++) {
            const TItemXML& child = level[i];
            const bool isLevel = child.Nombre == "Folder" || child.Nombre == "Document";
            if (isLevel && !Lee_Items_KML(child, NameFromFile(DString(child["name"])))) return false;
            if (child.Nombre == "NetworkLink") FollowLink(child, source);
        }
        return true;
    }

    // ---- Styles

    TStyleKML Lee_Style_KML(const TItemXML& item) const {
        TStyleKML style;
        // KML writes colours as alpha, blue, green, red. The mask drops the alpha: "ff0000ff", an
        // opaque red, becomes 0x0000FF, with red in the lowest byte.
        if (const std::string_view colour = TextBelow(item.Busca_Item("LineStyle"), "color"); !colour.empty())
            style.lineColour = uint32_t(ToText(From(colour, colour.starts_with('#'))).ahextoi()) & 0xFFFFFF;
        const TItemXML* iconStyle = item.Busca_Item("IconStyle");
        std::string_view icon = TextBelow(iconStyle, "href");
        // Without a "href", the text of "Icon" itself is taken as the reference.
        if (icon.empty()) icon = TextBelow(iconStyle, "Icon");
        // Painting a symbol fetches nothing from the web.
        if (const Place place = place_.Beside(icon); !icon.empty() && !place.OnWeb())
            style.icon = Picture(icon);
        return style;
    }

    void Lee_Style_Global_KML(const TItemXML& item) {
        // emplace keeps the first style of an id; a later one with the same id, also from a linked
        // document, doesn't replace it.
        if (item.Nombre == "Style") reading_.styles.emplace(item["id"], Lee_Style_KML(item));
        if (item.Nombre == "gx:CascadingStyle") reading_.styles.emplace(item["kml:id"], Lee_Style_KML(item));
        if (item.Nombre != "StyleMap") return;
        for (int i = 0; i < item.Numero(); i++) {
            if (Trimmed(item[i]["key"]) != "normal") continue;
            TStyleKML style = Lee_Style_KML(item[i]);
            style.sameAs = Trimmed(item[i]["styleUrl"]);
            // The reference in `sameAs` is stored unresolved and looked up when a placemark uses
            // the map, so the style that it names may follow the map.
            reading_.styles.emplace(item["id"], style);
        }
    }

    bool Busca_Style_Global_KML(std::string_view reference, TStyleKML& style) const {
        // Only references within the shared table are resolved, written "#id". Otherwise `style`
        // is left as it was.
        if (!reference.starts_with('#')) return false;
        const auto found = reading_.styles.find(std::string(reference.substr(1)));
        if (found == reading_.styles.end()) return false;
        style = found->second;
        return true;
    }

    // The reference may be an address, with "%20" for blanks, or name the picture's place on another
    // computer.
    TStringNomFitx Picture(std::string_view reference) const {
        const Place beside = place_.Beside(reference);
        if (beside.OnWeb()) return beside.File();
        const DString named = ToText(reference);
        // PathOf is given an address in either case, so a bare reference gets the file scheme in
        // front.
        const DString address = IsFileAddress(reference) ? named : ToText(kFileScheme) << named;
        TStringNomFitx found;
        // Tried in this order: the place that the reference names, whatever the case of its
        // letters; then a search by the path taken from the address; last one by the reference as
        // written. If none finds a file, the named place is returned, so the caller must expect a
        // file that isn't there.
        return FindInAnyCase(beside.File(), found) ||
                       FindNamedFile(place_.File(), PathOf(address).View(), found) ||
                       FindNamedFile(place_.File(), reference, found)
                   ? found
                   : beside.File();
    }

    // ---- Placemarks

    bool Lee_Placemark(const TItemXML& item, std::unique_ptr<TBalizas>& waypoints) {
        Placemark placemark;
        for (int i = 0; i < item.Numero(); i++) {
            const TItemXML& child = item[i];
            if (child.Nombre == "Style") placemark.style = Lee_Style_KML(child);
            if (child.Nombre == "Metadata") placemark.flightInfo = child.Busca_Item("FsInfo");
            if (child.Nombre == "styleUrl" &&
                Busca_Style_Global_KML(Trimmed(child.Value.View()), placemark.style))
                Busca_Style_Global_KML(std::string(placemark.style.sameAs), placemark.style);
            if (!ReadGeometry(child, placemark, false)) {
                error_ = "Error in <coordinates> tag";
                return false;
            }
        }
        if (placemark.track) {
            const DString name = ToText(Trimmed(item["name"]));
            placemark.track->nombre = NameFromFile(name);
            if (name.strlen()) KeepGpxName(*placemark.track, name);
            placemark.track->comentarios = item["description"];
            if (placemark.style.lineColour) placemark.track->color = *placemark.style.lineColour;
            if (placemark.flightInfo) SetTimes(*placemark.track, *placemark.flightInfo);
            elements_.Anyade(placemark.track.release());
        } else if (placemark.position) {
            // Made at the first place of a level, so that a level without places adds no empty
            // waypoint file.
            if (!waypoints) waypoints = std::make_unique<TBalizas>();
            TBaliza& waypoint = waypoints->Anyade();
            waypoint.Coord = *placemark.position;
            waypoint.SetAllSubStrings(item["name"], item["description"], placemark.style.icon);
            if (const TItemXML* link = item.Busca_Item("atom:link")) waypoint.SetURL((*link)["href"]);
        }
        return true;
    }

    // False: it has a bad tuple. A line on its own keeps the points before that.
    bool ReadGeometry(const TItemXML& item, Placemark& placemark, bool amongOthers) {
        const std::string_view name = WithoutPrefix(item.Nombre.View());
        if (name == "Polygon") return Lee_Polygon_KML(item, placemark);
        if (name == "MultiGeometry" || name == "MultiTrack") {
            // Parts are read with `amongOthers` set: a bad tuple in one of them fails the
            // placemark, and with it the document, where a single line would just end early.
            for (int i = 0; i < item.Numero(); i++)
                if (!ReadGeometry(item[i], placemark, true)) return false;
        } else if (TPuntoCoord position; name == "Point") {
            // A point that can't be read is no error; the placemark goes without a position. Of
            // several good ones the last counts.
            if (document_.ReadTuple(item["coordinates"], position) && position.Rellenado())
                placemark.position = position;
            if (placemark.position && position.alt == 0) placemark.position->alt = kMissingAltitude;
        } else if (KmlDocument::Line* line = document_.LineOf(item)) {
            AddLine(placemark, *line);
            return !line->badTuple || !amongOthers;
        }
        // Names, descriptions and other children that are no geometry end here too, as
        // Lee_Placemark passes in all of them.
        return true;
    }

    bool Lee_Polygon_KML(const TItemXML& polygon, Placemark& placemark) {
        // Inner boundaries, the holes, are not read. Unlike a line on its own, a ring with a bad
        // tuple is an error even when it stands alone.
        const TItemXML* outline = polygon.Busca_Item("outerBoundaryIs");
        const TItemXML* ring = outline ? outline->Busca_Item("LinearRing") : nullptr;
        KmlDocument::Line* line = ring ? document_.LineOf(*ring) : nullptr;
        if (line) AddLine(placemark, *line, polygon["id"]);
        return !line || !line->badTuple;
    }

    // ---- Other files

    void ReadOverlay(const TItemXML& overlay) {
        const std::string_view picture = TextBelow(overlay.Busca_Item("Icon"), "href");
        if (!KmlOverlays.read || picture.empty() ||
            (place_.Beside(picture).OnWeb() && TElemsIO::Unattended::Now()))
            return;
        std::unique_ptr<TElementoGPS> map = KmlOverlays.read(overlay, Picture(picture));
        if (!map) return;
        // Noted under the element's address, which release() doesn't change, for PutUppermostFirst
        // to find.
        reading_.drawOrders[map.get()] = ParseReal(overlay["drawOrder"]);
        elements_.Anyade(map.release());
    }

    void FollowLink(const TItemXML& link, const TStringNomFitx& source) {
        std::string_view reference = TextBelow(link.Busca_Item("Link"), "href");
        if (reference.empty()) reference = TextBelow(link.Busca_Item("Url"), "href");
        if (reference.empty() || TElemsIO::Unattended::Now()) return;

        std::optional<Place> target = place_.Beside(reference);
        // The first document has depth 0, so those of depth 1 to 5 are read, and links in the last
        // of these are refused. A refused link, like an archive without a document, leaves
        // `target` empty and ends in the note below.
        if (depth_ == kDeepestLink || !target->IsAllowed())
            target.reset();
        else if (!target->OnWeb() && target->File().es_extension("kmz"))
            target = PlaceInArchive(target->File());
        // No note here: what the link leads to has been read already, or tried.
        if (target && reading_.visited.contains(target->File().c_str())) return;

        VectorP<TElementoGPS> linked;
        DString message;
        // The linked document fills a list and a message of its own. Unless it was read whole,
        // both are dropped, and none of its elements reach the result.
        if (target && reading_.followsLinks &&
            KmlReader(reading_, *target, depth_ + 1, linked, message).Read(source) == XmlOutcome::Whole) {
            for (TElementoGPS& element : linked) elements_.Anyade(element);
            // The elements belong to elements_ now; false empties the list without destroying
            // them.
            linked.Vacia(false);
            if (message.strlen()) AddNote(error_, NoteText(message));
            return;
        }
        // If a stop ended the wait, the links that remain aren't tried either: they come straight
        // here and get their notes, while the rest of the document is read on.
        reading_.followsLinks &= !TMonitorProc::HayStop(reading_.monitor);
        // "The link %s wasn't followed."
        AddNote(error_, DString().Dsprintf(PtrIdiomaDef->Vuelos[20503], ToText(reference).c_str()));
    }

    Reading& reading_;
    const Place place_;
    const int depth_;
    VectorP<TElementoGPS>& elements_;
    DString& error_;
    KmlDocument document_;
};

// KML lays a picture over those of a lower order, such as a detail over the overview. Of maps here the first
// one lies on top.
void PutUppermostFirst(VectorP<TElementoGPS>& elements, const Reading& reading) {
    if (reading.drawOrders.empty()) return;
    const auto order = [&](const TElementoGPS* element) {
        const auto found = reading.drawOrders.find(element);
        // Tracks, waypoints and pictures without an entry count as 0, so a picture of a negative
        // order goes behind them.
        return found == reading.drawOrders.end() ? 0 : found->second;
    };
    std::vector<TElementoGPS*> sorted;
    for (TElementoGPS& element : elements) sorted.push_back(&element);
    // Highest order first: 0, 1, 5 becomes 5, 1, 0. The sort is stable, so elements of equal order
    // keep the sequence in which they were read.
    std::ranges::stable_sort(sorted, std::greater(), order);
    // `sorted` holds the sole pointers for a moment, so the list must be emptied without
    // destroying its elements.
    elements.Vacia(false);
    for (TElementoGPS* element : sorted) elements.Anyade(element);
}

}  // namespace

XmlOutcome ReadKml(const TStringNomFitx& file, bool zipped, const TStringNomFitx& source,
                   VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor) {
    const std::optional<Place> place = zipped ? PlaceInArchive(file) : PlaceOfFile(file);
    if (!place) {
        error = "kml file not found";
        return XmlOutcome::Failed;
    }
    Reading reading{monitor, {}, {}, {}, true};
    const XmlOutcome outcome = KmlReader(reading, *place, 0, elements, error).Read(source);
    if (outcome == XmlOutcome::Failed || !KmlOverlays.finish) return outcome;
    // Done after all links are read, as orders apply across documents, and before `finish`, which
    // gets the elements with the uppermost map in front.
    PutUppermostFirst(elements, reading);
    return KmlOverlays.finish(elements, error, monitor) ? outcome : XmlOutcome::Failed;
}
