// Waypoints as items of GPX and KML files.
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "files/markup/TItemXML.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackAltitudes.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlNames.h"
#include "geo/projections/DateLine.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizasBase.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/files/WaypointLines.h"

namespace {

// GPX and KML positions are in this datum. The -1 passed beside it in conversions stands for the
// datum in which the list keeps its coordinates.
constexpr int kWgs84 = 0;

// What other programs have written of it, each where it stood; and its style and files.
void AddExtensions(const TBaliza& waypoint, TItemXML& item, const TStringNomFitx& file) {
    // Style and attachment lines share one text and thus one item; when both are empty no
    // extensions item is made for them.
    DString own = StyleLines(waypoint, file);
    if (waypoint.Contenedor && waypoint.Contenedor->fitxers.Numero())
        waypoint.Contenedor->Guarda_TRK(own, false, file, nullptr);
    if (own.strlen()) AddEntered(*item.NewItem("extensions"), own);
    auto* const kept = waypoint.Contenedor ? waypoint.Contenedor->extensiones.get() : nullptr;
    if (!kept) return;
    for (TExtensionGPXcont& extension : *kept) {
        if (!extension.Item() || IsNoteOnReading(extension.etiqueta.View())) continue;
        const bool child = IsKeptGpxChild(extension.etiqueta.View());
        // Kept children go straight into the waypoint's item, while each other extension gets an
        // extensions item of its own. ArrangeGpxItem, called later, puts the item in order.
        TItemXML& copy = *(child ? item : *item.NewItem("extensions")).NewItem("");
        extension.Item()->CloneTo(copy);
        DeclarePrefixes(copy);
    }
}

// Null means that there is no container, no such tag or no item in it, so callers need a single
// test.
const TItemXML* Noted(const TBaliza& waypoint, const char* tag) {
    TExtensionGPXcont* const kept = waypoint.Contenedor ? waypoint.Contenedor->Busca_ExtGPXtag(tag) : nullptr;
    return kept ? kept->Item() : nullptr;
}

// As its file had it, unless it has another one since. Where there was none, the usual one isn't written.
const char* SymbolInGpx(const TBaliza& waypoint) {
    const char* const symbol = waypoint.GetSubString(TBaliza::Symbol);
    // The parent may be missing or of another kind. The cast then gives null, and only the kept
    // symbol can tell that there was none.
    const auto* const list = dynamic_cast<const TBalizasBase*>(waypoint.padre);
    const TItemXML* const kept = Noted(waypoint, "sym");
    const bool hadNone = (list && list->defaultSymbols) || (kept && !kept->Value.strlen());
    // The empty text makes the caller leave out the item. It applies only while the symbol is
    // still the configured default; one chosen since is written.
    if (hadNone && Config->Balizas.Simbolo.d_str() == symbol) return "";
    // The kept text is translated as it was on reading. If that still gives the current symbol,
    // the file gets back its own spelling.
    if (kept && !std::strcmp(GarminIcons.Busca_StrIconMapsource(kept->Value), symbol)) return kept->Value;
    return GarminIcons.MapSourceText(symbol);
}

void AddLink(const TBaliza& waypoint, TItemXML& item) {
    const char* const url = waypoint.GetURL();
    if (!*url) return;
    TItemXML& link = *item.NewItem("link");
    if (const TItemXML* kept = Noted(waypoint, kFirstLink); kept && kept->Numero()) {
        // The kept address goes through SetURL on a scratch waypoint, so that both sides of the
        // comparison have had the same treatment. If they agree, the whole link is copied, with
        // the parts that a waypoint has no field for.
        TBaliza asRead;
        asRead.SetURL((*kept)[0]["href"]);
        if (!std::strcmp(asRead.GetURL(), url)) return (*kept)[0].CloneTo(link);
    }
    const char* const text = waypoint.GetSubString(TBaliza::LinkText);
    link.AddStr("href", url, true);
    // Without a label the address serves as one. Reading ignores a label that equals the address,
    // so this doesn't turn into a link text of its own.
    link.AddStr("text", *text ? text : url);
}

DString Decimal(double number, int decimals) {
    DString text;
    text.SetPrecision_Floats(decimals);
    return text << number;
}

// False for what is no such angle.
bool TakeDegrees(const char* text, double limit, int32_t& units) {
    const double degrees = Datof(text, true);
    // A digit is required, so that empty text or a bare word isn't taken for an angle. The negated
    // comparison also refuses a value that is not a number. With a limit of 90, "91" is refused
    // and units stays as it was.
    if (!std::strpbrk(text, "0123456789") || !(std::abs(degrees) <= limit)) return false;
    units = DegreesToUnits(degrees);
    return true;
}

// The result is a flag to be combined into found, or 0 when the text was refused.
int TakeLatitude(const char* text, TPuntoCoord& p) {
    return TakeDegrees(text, 90, p.lat) ? TBaliza::FoundLatitude : 0;
}
int TakeLongitude(const char* text, TPuntoCoord& p) {
    constexpr double kNearlyFullTurn = 359.999;  // some programs count eastwards only
    // The limit lets through a longitude such as 350, which is the same place as -10; the next
    // step brings it within half a turn.
    if (!TakeDegrees(text, kNearlyFullTurn, p.lon)) return 0;
    p = WithinHalfTurn(p);
    return TBaliza::FoundLongitude;
}

void TakeAltitude(const char* text, TPuntoCoord& p) {
    // Text without digits, or a height of a million kilometres or more, leaves the altitude as it
    // was. "0" does count as an altitude.
    if (const double metres = Datof(text); HasDigits(text) && std::abs(metres) < 1e9) p.alt = float(metres);
}

void TakeExtension(TBaliza& waypoint, TItemXML& item, long long begin, long long end, bool& extended) {
    DString symbol;
    // An extension may itself name a symbol. It comes back through the last argument and replaces
    // the one that the waypoint had.
    waypoint.CreateContenedor()->Anyade_Extension_GPX(item, begin, end, extended, symbol);
    if (symbol.strlen()) waypoint.SetSubString(TBaliza::Symbol, symbol);
}

// Reads back what AddExtensions wrote as one text: the style lines first, then those starting with
// 'a', which go to the container.
void ReadOwn(TBaliza& waypoint, const TItemXML& entered) {
    TakeToldPoint(waypoint, entered);
    ReadStyleLines(waypoint, entered.Value);
    const TPalabrasStr lines(entered.Value, "\r\n");
    for (int i = 0; i < lines.Numero; i++)
        if (*lines[i] == 'a') waypoint.Lee_Linea_Contenedor(lines[i]);
}

}  // namespace

void AddWaypointItem(TItemXML& parent, const char* itemName, const TBaliza& waypoint,
                     const TStringNomFitx& file) {
    // The seventh decimal of a degree is about 1 cm on the ground.
    constexpr int kDegreeDecimals = 7;
    // A waypoint without a position adds nothing to the parent, and the caller isn't told.
    if (!waypoint.Coord.Rellenado()) return;
    TPuntoCoord position = waypoint.Coord;
    position.Convierte_Datum(-1, kWgs84);
    TItemXML& item = *parent.NewItem(itemName);
    const auto add = [&](const char* name, const char* text) {
        if (*text) item.AddStr(name, text);
    };
    item.AddStr("lat", Decimal(position.Lat(), kDegreeDecimals), true);
    item.AddStr("lon", Decimal(position.Lon(), kDegreeDecimals), true);
    if (waypoint.HasAltitude()) add("ele", ToText(RecordText().Shortest(waypoint.Coord.alt).View()));
    // A date that couldn't be understood on reading is written back as it stood, but only while
    // the waypoint has no time of its own.
    if (waypoint.Temps >= 1)
        add("time", ToText(RecordText().IsoTime(waypoint.Temps).View()));
    else if (const TItemXML* const date = Noted(waypoint, kOldDate))
        add("time", date->Value);
    add("name", waypoint.nombre);
    add("cmt", waypoint.GetSubString(TBaliza::GpxComment));
    add("desc", waypoint.GetSubString(TBaliza::Description));
    AddLink(waypoint, item);
    add("sym", SymbolInGpx(waypoint));
    add("type", waypoint.GetSubString(TBaliza::GpxType));
    // With a file name given, a waypoint that came as two items gets its extensions without that
    // name; TakeApart receives it instead, once the item is complete and in order.
    const bool cameAsTwo = file.strlen() && CameAsTwo(waypoint);
    AddExtensions(waypoint, item, cameAsTwo ? TStringNomFitx() : file);
    ArrangeGpxItem(item);
    if (cameAsTwo) TakeApart(item, waypoint, file);
}

bool TBaliza::Guarda_GPX(TItemXML& parent, const char* itemName, DString&) const {
    AddWaypointItem(parent, itemName, *this);
    return true;
}

// Takes one child of a waypoint item, from GPX or KML. Flags add up in found over the calls, and
// plain is cleared by a symbol or a link element. Some children depend on those read before them,
// so they must be passed in the order of the file.
void TBaliza::Lee_SubItem_GPX(TItemXML& item, int& found, bool& plain, bool& extended, long long begin,
                              long long end) {
    const std::string_view name = item.Nombre.View();
    const char* text = item.Value;
    if (name == "lat") {
        found |= TakeLatitude(text, Coord);
    } else if (name == "lon") {
        found |= TakeLongitude(text, Coord);
    } else if (name == "ele") {
        TakeAltitude(text, Coord);
    } else if (name == "name") {
        nombre = text;
        found |= FoundName;
    } else if (name == "time") {
        // Text that gives no valid time is kept under its own tag, from which AddWaypointItem
        // writes it again.
        if (const double time = ParseIsoTime(item.Value); time > 0) {
            Temps = time;
        } else if (*text) {
            TItemXML date(kOldDate);
            date.Value = item.Value;
            TakeExtension(*this, date, 0, 0, extended);
        }
    } else if (name == "cmt") {
        // A comment also serves as description until there is a real one. With cmt "Well" both are
        // "Well"; a later desc "Old well" replaces only the description.
        if (!*GetSubString(Description)) SetSubString(Description, text);
        SetSubString(GpxComment, text);
    } else if ((name == "desc" || name == "description") && *text) {
        // The comment is copied out before the description is set and put back afterwards, so that
        // it outlasts the change.
        const DString comment = GetSubString(GpxComment);
        SetSubString(Description, text);
        if (comment.strlen()) SetSubString(GpxComment, comment);
    } else if (name == "sym") {
        SetSubString(Symbol, GarminIcons.Busca_StrIconMapsource(text));
        // If translating the symbol back doesn't give the same text, the original is kept for
        // SymbolInGpx to write.
        if (std::strcmp(GarminIcons.MapSourceText(GetSubString(Symbol)), text))
            TakeExtension(*this, item, begin, end, extended);  // the same in other letters
        plain = false;
    } else if (name == "type") {
        SetSubString(GpxType, text);
    } else if (name == "link" && *GetURL()) {
        TakeExtension(*this, item, begin, end, extended);  // a further one
    } else if (name == "link" || name == "url") {
        if (const char* url = name == "url" ? text : item["href"]; *url) SetURL(url);
        const char* const label = item["text"];
        if (*label && std::strcmp(label, GetURL())) SetSubString(LinkText, label);
        // The whole link is kept when saving from the fields alone would change it: they hold no
        // type, and a missing label would be written as the address.
        if (name == "link" && *GetURL() && (!*label || *item["type"])) {
            TItemXML first(kFirstLink);
            item.CloneTo(*first.NewItem(""));
            TakeExtension(*this, first, begin, end, extended);
        }
        plain = plain && name == "url";
    } else if (name == "urlname" && *GetURL()) {
        SetSubString(LinkText, text);
    } else if (name == "extensions") {
        // Our own item is read into the waypoint, attributes are passed over, and each other child
        // is kept as a separate extension.
        for (int i = 0; i < item.Numero(); i++)
            if (item[i].Nombre == kEnteredTag)
                ReadOwn(*this, item[i]);
            else if (!item[i].IsAttribute)
                TakeExtension(*this, item[i], begin, end, extended);
    } else if (name == "Point") {
        // KML puts longitude first: "2.17,41.38,12" is longitude 2.17, latitude 41.38 and 12
        // metres.
        const TPalabrasStr numbers(DString{item["coordinates"]}, ", \t\r\n");
        found |= TakeLongitude(numbers[0], Coord) | TakeLatitude(numbers[1], Coord);
        TakeAltitude(numbers[2], Coord);
    } else if (name == kEnteredTag) {
        ReadOwn(*this, item);
    } else if ((name.find(':') != name.npos || IsKeptGpxChild(name)) && !item.IsAttribute) {
        TakeExtension(*this, item, begin, end, extended);
    }
}

bool TBalizasBase::Lee_GPX_wpt(TItemXML& root, const char* itemName, DString&, long long begin,
                               long long end) {
    // Every waypoint gets this flag as its plain argument, so a single symbol or link element
    // clears it for the whole list. SymbolInGpx reads it when saving.
    defaultSymbols = true;
    for (int i = 0; i < root.Numero(); i++) {
        TItemXML& item = root[i];
        if (item.Nombre == "name" && !std::strcmp(itemName, "Placemark")) nombre = item.Value;
        if (item.Nombre != itemName) continue;
        auto waypoint = std::make_unique<TBaliza>();
        int found = 0;
        bool extended = false;
        for (int k = 0; k < item.Numero(); k++)
            waypoint->Lee_SubItem_GPX(item[k], found, defaultSymbols, extended, begin, end);
        // Both halves of the position are needed. An item with only a latitude is dropped and the
        // reading goes on with the next.
        if ((found & TBaliza::FoundPosition) != TBaliza::FoundPosition) continue;
        // The datum can be converted only now, since latitude and longitude arrive as separate
        // children.
        waypoint->Coord.Convierte_Datum(kWgs84, -1);
        Anyade(*waypoint.release(), -1, false);
    }
    return true;
}

bool TBalizasBase::Guarda_GPX_wpt(TItemXML& root, const char* itemName, DString& note,
                                  TMonitorProc* monitor) const {
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, Numero());
    // The first failure or a cancel ends the loop, and the items already added stay in root.
    for (const TBaliza& waypoint : *this)
        if (!waypoint.Guarda_GPX(root, itemName, note) || (monitor && !monitor->Incre())) return false;
    return true;
}
