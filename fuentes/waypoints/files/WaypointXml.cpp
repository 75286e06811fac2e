// Waypoints as items of GPX and KML files.
#include "base/TMonitorProc.h"
#include "elements/attachments/TContenedor.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/XmlNames.h"
#include "waypoints/TBalizasBase.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/files/WaypointLines.h"

namespace {

constexpr int Wgs84 = 0;

constexpr std::pair<std::string_view, const char*> Namespaces[] = {
    {"groundspeak", "http://www.groundspeak.com/cache/1/0/1"},
    {"gpxx", "http://www.garmin.com/xmlschemas/GpxExtensions/v3"},
    {"wptx1", "http://www.garmin.com/xmlschemas/WaypointExtension/v1"}};

void CollectPrefixes(const TItemXML& item, std::set<std::string>& prefixes) {
    const std::string_view name = item.Nombre.Vista();
    if (const size_t colon = name.find(':'); colon != name.npos && !name.starts_with("xml"))
        prefixes.emplace(name.substr(0, colon));
    for (int i = 0; i < item.Numero(); i++) CollectPrefixes(item[i], prefixes);
}

// The root of the file that it came from may have declared them.
void DeclarePrefixes(TItemXML& item) {
    std::set<std::string> prefixes;
    CollectPrefixes(item, prefixes);
    for (const std::string& prefix : prefixes) {
        const std::string attribute = "xmlns:" + prefix;
        const auto* known = std::ranges::find(Namespaces, prefix, [](const auto& row) { return row.first; });
        if (!*item[attribute.c_str()])
            item.AddStr(attribute.c_str(),
                        known != std::end(Namespaces) ? known->second : ("urn:x-gpx:" + prefix).c_str(), true,
                        0);
    }
}

void AddExtensions(const TBaliza& waypoint, TItemXML& item) {
    const DString style = StyleLines(waypoint);
    auto* const kept = waypoint.Contenedor ? waypoint.Contenedor->extensiones.get() : nullptr;
    if (!style.strlen() && (!kept || !kept->Numero())) return;
    TItemXML& extensions = *item.NewItem("extensions");
    if (style.strlen()) AddEntered(extensions, style);
    if (!kept) return;
    for (TExtensionGPXcont& extension : *kept) {
        if (!extension.Item()) continue;
        TItemXML& copy = *extensions.NewItem("");
        extension.Item()->CloneTo(copy);
        DeclarePrefixes(copy);
    }
}

DString Decimal(double number, int decimals) {
    DString text;
    text.SetPrecision_Floats(decimals);
    return text << number;
}

// False for what is no such angle.
bool TakeDegrees(const char* text, double limit, int32_t& units) {
    const double degrees = Datof(text);
    if (!std::strpbrk(text, "0123456789") || !(std::abs(degrees) <= limit)) return false;
    units = Grados_a_Unidades(degrees);
    return true;
}

int TakeLatitude(const char* text, TPuntoCoord& p) {
    return TakeDegrees(text, 90, p.lat) ? TBaliza::FoundLatitude : 0;
}
int TakeLongitude(const char* text, TPuntoCoord& p) {
    return TakeDegrees(text, 180, p.lon) ? TBaliza::FoundLongitude : 0;
}

void TakeAltitude(const char* text, TPuntoCoord& p) {
    if (const double metres = Datof(text); *text && std::abs(metres) < 1e9) p.alt = float(metres);
}

void TakeExtension(TBaliza& waypoint, TItemXML& item, long long begin, long long end, bool& extended) {
    DString symbol;
    waypoint.CreateContenedor()->Anyade_Extension_GPX(item, begin, end, extended, symbol);
    if (symbol.strlen()) waypoint.SetSubString(TBaliza::Symbol, symbol);
}

}  // namespace

bool TBaliza::Guarda_GPX(TItemXML& parent, const char* itemName, DString& note) const {
    constexpr int DegreeDecimals = 7;
    if (!Coord.Rellenado()) return true;
    TPuntoCoord position = Coord;
    position.Convierte_Datum(-1, Wgs84);
    TItemXML& item = *parent.NewItem(itemName);
    const auto add = [&](const char* name, const char* text) {
        if (*text) item.AddStr(name, text);
    };
    item.AddStr("lat", Decimal(position.Lat(), DegreeDecimals), true);
    item.AddStr("lon", Decimal(position.Lon(), DegreeDecimals), true);
    if (HasAltitude()) add("ele", Decimal(Coord.alt, 1));
    if (Temps >= 1) add("time", Set_Temps_GPX(TTemps(Temps)));
    add("name", nombre);
    add("cmt", GetSubString(GpxComment));
    add("desc", GetSubString(Description));
    if (*GetURL()) {
        TItemXML& link = *item.NewItem("link");
        link.AddStr("href", GetURL(), true);
        link.AddStr("text", *GetSubString(LinkText) ? GetSubString(LinkText) : GetURL());
    }
    add("sym", GarminIcons.MapSourceText(GetSubString(Symbol)));
    add("type", GetSubString(GpxType));
    AddExtensions(*this, item);
    if (TieneHijos() && !note.strlen()) note << "@" << PtrIdiomaDef->Balizas[WT_AttachmentsNotInGpx];
    return true;
}

void TBaliza::Lee_SubItem_GPX(TItemXML& item, int& found, bool& plain, bool& extended, long long begin,
                              long long end) {
    const std::string_view name = item.Nombre.Vista();
    const char* text = item.Valor;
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
        if (TTemps time; Lee_Temps_GPX(text, time)) Temps = time;
    } else if (name == "cmt") {
        if (!*GetSubString(Description)) SetSubString(Description, text);
        SetSubString(GpxComment, text);
    } else if ((name == "desc" || name == "description") && *text) {
        const DString comment = GetSubString(GpxComment);
        SetSubString(Description, text);
        if (comment.strlen()) SetSubString(GpxComment, comment);
    } else if (name == "sym") {
        SetSubString(Symbol, GarminIcons.Busca_StrIconMapsource(text));
        plain = false;
    } else if (name == "type") {
        SetSubString(GpxType, text);
    } else if (name == "link" || name == "url") {
        if (const char* url = name == "url" ? text : item["href"]; *url) SetURL(url);
        if (const char* label = item["text"]; *label && std::strcmp(label, GetURL()))
            SetSubString(LinkText, label);
        plain = plain && name == "url";
    } else if (name == "urlname") {
        SetSubString(LinkText, text);
    } else if (name == "extensions") {
        for (int i = 0; i < item.Numero(); i++)
            if (item[i].Nombre == kEnteredTag)
                ReadStyleLines(*this, item[i].Valor);
            else if (!item[i].EsAtributo)
                TakeExtension(*this, item[i], begin, end, extended);
    } else if (name == "Point") {
        const TPalabrasStr numbers(DString{item["coordinates"]}, ", \t\r\n");
        found |= TakeLongitude(numbers[0], Coord) | TakeLatitude(numbers[1], Coord);
        TakeAltitude(numbers[2], Coord);
    } else if (name.find(':') != name.npos && !item.EsAtributo) {
        TakeExtension(*this, item, begin, end, extended);
    }
}

bool TBalizasBase::Lee_GPX_wpt(TItemXML& root, const char* itemName, DString&, long long begin,
                               long long end) {
    defaultSymbols = true;
    for (int i = 0; i < root.Numero(); i++) {
        TItemXML& item = root[i];
        if (item.Nombre == "name" && !std::strcmp(itemName, "Placemark")) nombre = item.Valor;
        if (item.Nombre != itemName) continue;
        auto waypoint = std::make_unique<TBaliza>();
        int found = 0;
        bool extended = false;
        for (int k = 0; k < item.Numero(); k++)
            waypoint->Lee_SubItem_GPX(item[k], found, defaultSymbols, extended, begin, end);
        if ((found & TBaliza::FoundPosition) != TBaliza::FoundPosition) continue;
        waypoint->Coord.Convierte_Datum(Wgs84, -1);
        Anyade(*waypoint.release(), -1, false);
    }
    return true;
}

bool TBalizasBase::Guarda_GPX_wpt(TItemXML& root, const char* itemName, DString& note,
                                  TMonitorProc* monitor) const {
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, Numero());
    for (const TBaliza& waypoint : *this)
        if (!waypoint.Guarda_GPX(root, itemName, note) || (monitor && !monitor->Incre())) return false;
    return true;
}
