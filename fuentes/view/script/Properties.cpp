// What a name behind an object's dot reads and writes.
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "formats/TrackAltitudes.h"
#include "geo/positions/TRectCoord.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/script/TVarnoScript.h"

namespace {

constexpr char kWrongSetting[] = "Wrong Config Property", kNoSetting[] = "Error In Config";
constexpr char kWrongPart[] = "Error in Coord property";

// Looks a name up in a short list, matching case exactly, and gives an empty optional if it is not
// there. The values in the list are all worked out before the search, so they should be cheap and
// free of side effects.
template <class T>
std::optional<T> Named(std::string_view name, std::initializer_list<std::pair<std::string_view, T>> choices) {
    for (const auto& [known, value] : choices)
        if (known == name) return value;
    return {};
}

// Doesn't return for an unknown name but throws an error that includes it. The spellings are what
// scripts must write, "MaximunZoom" among them.
TEnumCampo CampoVarnoScript(std::string_view name) {
    const auto field = Named<TEnumCampo>(name, {{"shortname", CAMPO_WaypointName},
                                                {"symbol", CAMPO_WaypointIcon},
                                                {"Coord", CAMPO_WaypointCoordinates},
                                                {"Associated", CAMPO_WaypointAttachedFiles},
                                                {"ImageName", CAMPO_MapImageFile},
                                                {"Projection", CAMPO_MapProjection},
                                                {"MinimumZoom", CAMPO_MapShowFromScale},
                                                {"MaximunZoom", CAMPO_MapShowUpToScale},
                                                {"Description", CAMPO_LineDescription},
                                                {"ShapeType", CAMPO_LineType},
                                                {"FillColor", CAMPO_LineFillColour},
                                                {"TopAltitude", CAMPO_LineCeiling},
                                                {"BottomAltitude", CAMPO_LineAltitude},
                                                {"Layer", CAMPO_LineLayer},
                                                {"LayerId", CAMPO_LineLayerId}});
    if (!field) ThrowNaming(kUnknownProperty, name);
    return *field;
}

TTokenCS Number(std::optional<double> value, const char* otherwise = "") {
    Verifica(value.has_value(), otherwise);
    TTokenCS token;
    token.SetAsDouble(*value);
    return token;
}

TTokenCS String(const DString& text) { return TTokenCS(TK_String, text.View()); }

bool IsValue(const TElementoGPS& element, TVarVarno::Type type) {
    // OBJ_Other is shared by different classes, broadcast channels among them, so the type alone
    // is not enough and the cast decides.
    const auto* value = element.Tipo() == OBJ_Other ? dynamic_cast<const TVarVarno*>(&element) : nullptr;
    return value && value->type == type;
}

TPuntoCoord& CoordinateOf(TElementoGPS& element) {
    TPuntoCoord* place = element.CoordPtr(-1);
    Verifica(place, kNoCoordinate);
    return *place;
}

TTokenCS ReadExtent(TElementoGPS& element, std::span<const TTokenCS> names) {
    TRectCoord extent;
    Verifica(element.Incre_Extremos(extent), "This object has no rect property");
    Verifica(!names.empty(), "Cannot read Rect directly");
    double west, south, east, north;
    // The script sees the corners in latitude and longitude: lat1 and lon1 are the south-west one,
    // lat2 and lon2 the north-east one.
    extent.Exporta_LatLon84(west, south, east, north);
    return Number(Named<double>(names[0].text.View(), {{"lat1", south},
                                                       {"lon1", west},
                                                       {"lat2", north},
                                                       {"lon2", east},
                                                       {"width", extent.Ancho()},
                                                       {"height", extent.Alto()}}),
                  "Wrong Rect property");
}

void WriteChannel(TBroadCastChannel& channel, std::span<const TTokenCS> names, const TTokenCS& value) {
    Verifica(names.size() == 1, "Error in TBroadcast");
    const DString text = value.AsString();
    // The optional holds a pointer to the chosen member, hence the two stars. A name other than
    // these three is ignored without an error.
    if (const auto place = Named<DString*>(
            names[0].text.View(), {{"Id", &channel.Id}, {"Name", &channel.Name}, {"Web", &channel.Web}}))
        **place = text;
}

// False: the element has no such field.
bool WriteField(TElementoGPS& element, std::string_view name, const TTokenCS& value) {
    const TEnumCampo field = CampoVarnoScript(name);
    Verifica(value.kind == TK_Number || value.kind == TK_String, "Numeric or string property required.");
    TValCampo written;
    written.valor = value.kind == TK_Number ? value.number : 0;
    if (value.kind == TK_String) written.texto = value.text.Copy();
    DString error;
    const bool done = element.Modifica_Campo_Global2(field, written, error);
    // A refusal with an error text is thrown to the script; one without text means the field
    // doesn't exist here and is left to the caller as false.
    Verifica(done || !error.strlen(), error);
    return done;
}

}  // namespace

std::optional<double> TVarnoScript::ReadCoordinate(TPuntoCoord place, std::string_view part) const {
    if (part == "alt") return place.alt;
    vector2D read(0, 0);  // of a place that has none yet
    // The projection is fetched for x and y alone, so lat and lon can be read without asking for
    // one.
    const TProyeccion* const plane = part == "x" || part == "y" ? &Projection() : nullptr;
    if (place.Rellenado()) {
        // Positions are stored in datum -1 and shown in the script's. The place is a copy, so
        // converting it doesn't touch the element.
        place.Convierte_Datum(-1, datum);
        read = {place.Lon(), place.Lat()};
        if (plane) plane->Coords_a_Proyeccion(place, read, datum);
    }
    return Named<double>(part, {{"x", read.x}, {"y", read.y}, {"lon", read.x}, {"lat", read.y}});
}

void TVarnoScript::WriteCoordinate(TPuntoCoord& place, std::string_view part, double value) const {
    constexpr double kPole = 90, kRound = 360;
    if (part == "alt") return void(place.alt = float(value));
    // A write names one part, but a position can only be converted whole, so the other part is
    // read back from the place. Writing x = 500 at (100, 200) projects (500, 200). ReadCoordinate
    // knows all four names asked for here, so its result is never empty.
    const auto wanted = [&](std::string_view name) {
        return name == part ? value : *ReadCoordinate(place, name);
    };
    TPuntoCoord moved;
    if (part == "x" || part == "y") {
        const vector2D projected(wanted("x"), wanted("y"));
        Verifica(std::isfinite(value) && Projection().Proyeccion_a_Coords(projected, moved, datum),
                 kWrongPart);
    } else {
        // Refuses unknown parts as well as values out of range. NaN fails too, because it compares
        // false with any limit.
        Verifica((part == "lat" || part == "lon") && std::abs(value) <= (part == "lat" ? kPole : kRound),
                 kWrongPart);
        moved.SetDegrees(wanted("lon"), wanted("lat"));
    }
    moved.Convierte_Datum(datum, -1);
    // The place changes only here, after every check, so a refused value leaves it as it was. Only
    // the two angles are copied, which keeps the altitude.
    place.lat = moved.lat, place.lon = moved.lon;
}

TTokenCS TVarnoScript::Lee_Propiedad_Obj(TElementoGPS& element, Names names) {
    // A coordinate value is itself the position, so "Coord" is put in for the missing first name
    // and all the names count as the rest: lat on such a value takes the same path as Coord.lat on
    // a waypoint.
    const bool coordinate = IsValue(element, TVarVarno::Coordinate);
    const std::string_view first = coordinate ? "Coord" : names[0].text.View();
    const Names rest = names.subspan(coordinate ? 0 : 1);
    if (IsValue(element, TVarVarno::Rectangle)) {
        const TRectIGd& r = static_cast<TVarVarno&>(element).rect;
        return Number(
            Named<double>(first, {{"x1", r.left}, {"y1", r.bottom}, {"x2", r.right}, {"y2", r.top}}),
            "Wrong property in RectProy");
    }
    if (&element == &view && first == "Config") {
        DString text;
        Verifica(rest.size() == 2, kWrongSetting);
        Verifica(Config->GetValorStr(rest[0].text.Copy(), rest[1].text.Copy(), text), kNoSetting);
        return String(text);
    }
    if (first == "Coord") {
        const TPuntoCoord& place = CoordinateOf(element);
        if (TTokenCS whole; rest.empty()) return SetAsCoordPtr(whole, place), whole;
        Verifica(rest.size() == 1, "Invalid property in Coord");
        if (const auto part = ReadCoordinate(place, rest[0].text.View())) return Number(part);
    }
    if (first == "visible") return Number(bool(element.bits.visible));
    // Rect and the fields are read after Update, except for waypoints and track points. Config,
    // Coord and visible have normally returned before this point.
    if (element.Tipo() != OBJ_Waypoint && element.Tipo() != OBJ_TrackPoint) Update();
    if (first == "Rect") return ReadExtent(element, rest);
    TValCampo value;
    Verifica(element.Retorna_Val_Campo_Global1(CampoVarnoScript(first), value, true, true),
             "Error reading property.");
    return String(value.texto);
}

void TVarnoScript::Modifica_Propiedad_Obj(TElementoGPS& element, Names names, const TTokenCS& value) {
    if (auto* channel = element.Tipo() == OBJ_Other ? dynamic_cast<TBroadCastChannel*>(&element) : nullptr)
        return WriteChannel(*channel, names, value);
    // Called for its exception alone: past this line there is at least one name, which names[0]
    // relies on.
    if (names.empty()) CampoVarnoScript("");
    const bool coordinate = IsValue(element, TVarVarno::Coordinate);
    const std::string_view first = coordinate ? "Coord" : names[0].text.View();
    const Names rest = names.subspan(coordinate ? 0 : 1);
    if (first == "AllChilds") {
        const auto children = Children(element);
        // Goes through a copy of the list, so that a write that alters the element's children
        // can't upset the loop. Each child gets the names after AllChilds, which may start with
        // AllChilds again to reach one level deeper.
        for (TElementoGPS* child : std::vector(children.begin(), children.end()))
            Modifica_Propiedad_Obj(*child, rest, value);
    } else if (first == "Associated") {
        if (element.Tipo() != OBJ_Waypoint) return;
        // Taken before the old container is deleted, so a value that can't be turned into text
        // costs the waypoint nothing. The new line replaces the attachments rather than adding to
        // them.
        const DString line = value.AsString();
        element.DeleteContenedor();
        element.CreateContenedor(&element)->Lee_Linea_WPT_TRK_IGC(line);
        Changed(element);
    } else if (first == "Coord") {
        TPuntoCoord& place = CoordinateOf(element);
        const float altitude = place.alt;
        Verifica(rest.size() <= 1, kWrongPart);
        if (rest.empty()) {
            const TPuntoCoord given = GetAsCoord(value);
            place.lat = given.lat, place.lon = given.lon, place.alt = given.alt;
        } else {
            WriteCoordinate(place, rest[0].text.View(), value.AsDouble());
        }
        // A track point holds its altitude for each source, too, and keeps it when it only moves.
        if (auto* const point = dynamic_cast<TPuntVol*>(&element)) {
            // Moving means a whole coordinate without a valid altitude, or any part but alt. A
            // point at 120 m that is given such a coordinate gets its 120 back; a new altitude
            // goes through SetAltura instead.
            const bool moves = rest.empty() ? !IsAltitude(place.alt) : rest[0].text.View() != "alt";
            moves ? void(place.alt = altitude) : point->SetAltura(place.alt);
        }
        Changed(element);
    } else if (first == "visible") {
        // Only the lowest bit counts: 1 and -1 show the element, 0 and 2 hide it.
        element.bits.visible = value.AsInteger() & 1;
        changed_ = true;
    } else if (WriteField(element, first, value)) {
        Changed(element);
    }
}

void TVarnoScript::Modifica_Config(Names names, const TTokenCS& value) {
    Verifica(names.size() == 2, kWrongSetting);
    const DString section = names[0].text.Copy(), key = names[1].text.Copy();
    OnMainThread([&] {
        DString old;
        // The old value is read only to learn whether the setting exists; if it doesn't, the &&
        // stops before anything is written. A failure here is thrown on the main thread, and
        // OnMainThread carries it back to the script.
        Verifica(Config->GetValorStr(section, key, old) &&
                     view.Config_SetValorStr(section, key, value.Text().c_str()),
                 kNoSetting);
    });
}
