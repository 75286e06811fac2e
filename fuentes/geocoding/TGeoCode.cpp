/*
 * Fills, copies, merges, prints and stores addresses and places. Tables of member pointers drive
 * much of it: copying, merging and changing the code page walk over one list of texts, while the
 * stored line is written and read by another, so that both directions agree on the order of the
 * fields. Typed text and parameters are parsed into the same members, which A_StrTot turns back
 * into one readable line.
 */
#include "geocoding/TGeoCode.h"

#include "drawing/symbols/TCacheBMP.h"
#include "files/translations/TDiccionarioZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "waypoints/TBaliza.h"

namespace {

using G = TGeoCode;

constexpr DString G::*kAllTexts[] = {&G::country,  &G::city,   &G::regions,      &G::district,
                                     &G::street,   &G::prefix, &G::street_short, &G::suffix,
                                     &G::poi_name, &G::source, &G::name,         &G::category,
                                     &G::postcode, &G::phone,  &G::short_name,   &G::crossing};

// The fields of a stored line. The position and two numbers stand where no text is named.
constexpr DString G::*kLineTexts[] = {
    nullptr,      nullptr,      &G::country, &G::city, &G::street, &G::prefix, &G::street_short, &G::suffix,
    &G::postcode, &G::poi_name, &G::phone,   nullptr,  &G::name,   &G::source, &G::short_name};
// A line that ends after `name`, at index 12, still has the 13 fields needed; `source` and
// `short_name` may be absent.
constexpr int kPositionField = 0, kKindField = 1, kNumberField = 11, kLeastFields = 13;
constexpr char kFieldEnds[] = "|\r\n";

DString InProgramPage(DString text) {
    text.ChangeCodepage(DString().GetCodepage());
    return text;
}

DString Trimmed(DString text) {
    text.Saca_EspaciosTabs_AntesDespues();
    return text;
}

}  // namespace

TGeoCode::TGeoCode() : TElementoGPS(OBJ_Address, nullptr) {}

// Builds an empty address first, as the assignment leaves `itinerary_time`, `road_flag` and
// `direction` alone: a copy starts with -1, 0 and 0 there.
TGeoCode::TGeoCode(const TGeoCode& other) : TGeoCode() { *this = other; }

// Written member by member, so a new member must be added here, or to kAllTexts if it is a text,
// or copies lose it. The symbol's pointer is shared, not duplicated.
TGeoCode& TGeoCode::operator=(const TGeoCode& other) {
    nombre = other.nombre;
    position = other.position;
    for (const auto text : kAllTexts) this->*text = other.*text;
    for (const auto number : {&G::kind, &G::segment_id, &G::area_index, &G::pk, &G::streetnum, &G::number_low,
                              &G::number_high, &G::poi_type, &G::poi_detail})
        this->*number = other.*number;
    pk_metres = other.pk_metres, distance = other.distance;
    speed_limit = other.speed_limit, bearing = other.bearing;
    symbol = other.symbol, symbolKnown_ = other.symbolKnown_;
    route_end_flag = other.route_end_flag;
    return *this;
}

TGeoCode& TGeoCode::operator=(const TBaliza& waypoint) {
    name = short_name = waypoint.GetSubString(TBaliza::Name);
    if (const char* description = waypoint.GetSubString(TBaliza::Description); *description)
        name << ' ' << description;
    position = waypoint.Coord;
    kind = FromWaypoint;
    nombre = waypoint.GetFullPath();
    if (waypoint.padre) source = waypoint.padre->nombre;
    return *this;
}

TBaliza& TBaliza::operator=(const TGeoCode& address) {
    DString text;
    address.A_StrCurt(text);
    SetSubString(Name, text);
    Coord = address.position;
    return *this;
}

void TGeoCode::Vacia() {
    // Assigning an empty address resets what operator= covers, after the parts to be kept were
    // copied into it; the three members it skips are reset by hand below.
    TGeoCode empty;
    empty.nombre = nombre, empty.position.alt = position.alt;
    empty.postcode = postcode, empty.phone = phone, empty.short_name = short_name;
    *this = empty;
    itinerary_time = -1;
    road_flag = direction = 0;
}

// ---- Texts

void TGeoCode::GetCompleteStreet(DString& text) const {
    // Built apart from `text`, which may be `street` itself, as when Lee_Str_wptg calls this.
    // Prefix "Calle" and bare name "Mayor" give "Calle Mayor"; a full street wins over its parts.
    DString whole = street;
    if (!whole.strlen()) {
        whole = prefix.strlen() ? DString(prefix) << ' ' << street_short : street_short;
        if (suffix.strlen()) whole << ' ' << suffix;
    }
    text = whole;
}

// The separator stands between the parts, never at the end.
bool TGeoCode::A_StrTot(DString& text, bool withRange, const char* separator) const {
    DString line, part;
    const auto add = [&](const DString& next) {
        if (!next.strlen()) return;
        line.AddCommaSical(separator ? separator : "  ");
        line << InProgramPage(next);
    };
    add(country);
    add(district);
    // City "Wells" with postcode 9490 becomes "Wells (9490)"; after a district it stands in
    // brackets as a whole, "(Wells, 9490)".
    part = city;
    if (district.strlen()) {
        if (postcode.strlen()) part << ", " << postcode;
        part.Inserta("(", 0);
        part << ')';
    } else if (city.strlen() && postcode.strlen()) {
        part << " (" << postcode << ')';
    }
    add(part);
    GetCompleteStreet(part);
    add(part);
    if (streetnum > 0)
        add(DString() << streetnum);
    else if (withRange && number_low > 0)
        add(DString("[") << number_low << '-' << number_high << ']');
    if (street.strlen() && A_StrPk(part)) add(part);
    add(poi_name);
    if (!line.strlen()) add(name);
    if (!line.strlen() && position.Rellenado()) position.Coord_a_String(line);
    text = line;
    return text.strlen();
}

// Post 12 with 45.7 metres gives "12+045"; unknown metres, -1, count as 0. Without a post the
// metres alone are given in kilometres: 1500 gives 1.5.
bool TGeoCode::A_StrPk(DString& text) const {
    constexpr float kLeastMetres = 0.0001f;
    text = "";
    if (pk > 0)
        text.Dsprintf("%d+%03d", pk, std::max(TruncInt(pk_metres), 0));
    else if (pk_metres > kLeastMetres)
        text << pk_metres / 1000;
    return text.strlen();
}

bool TGeoCode::IsMoreMarker() const {
    return !position.Rellenado() && (city == kMoreMarker || street == kMoreMarker || poi_name == kMoreMarker);
}

void TGeoCode::ChangeCodepage(int codepage) {
    for (const auto text : kAllTexts)
        if ((this->*text).strlen()) (this->*text).ChangeCodepage(codepage);
}

void TGeoCode::Guarda_Str_wptg(DString& line) const {
    for (int i = 0; i < std::ssize(kLineTexts); i++) {
        DString field;
        if (i == kPositionField) {
            if (position.Rellenado()) position.Graba_Str(field, " ", PROY_LatLon);
        } else if (!kLineTexts[i]) {
            field << (i == kKindField ? kind : streetnum);
        } else if (kLineTexts[i] != &G::street || !street_short.strlen()) {
            // A street with a bare name is left empty in the line, because Lee_Str_wptg puts it
            // together again from its parts.
            field = InProgramPage(this->*kLineTexts[i]);
        }
        for (const char end : std::string_view(kFieldEnds)) field.Sustituye(end, ' ');
        line << field << '|';
    }
}

bool TGeoCode::Lee_Str_wptg(const char* line) {
    DString text = line;
    const TPalabrasStr fields(text, kFieldEnds, -1, true);
    if (fields.Numero < kLeastFields) return false;
    if (!position.Lee_Str(fields[kPositionField], " ", PROY_LatLon)) position = TPuntoCoord();
    kind = DString(fields[kKindField]).atoi();
    streetnum = DString(fields[kNumberField]).atoi();
    for (int i = 0; i < std::min<int>(fields.Numero, std::size(kLineTexts)); i++)
        if (kLineTexts[i]) this->*kLineTexts[i] = DString(fields[i]);
    // GetCompleteStreet returns a street that the line gave in full, and otherwise joins the
    // parts.
    if (street_short.strlen()) GetCompleteStreet(street);
    return true;
}

void TGeoCode::Lee_StrParams(const DString& text) {
    TDiccionarioZKV values;
    values.Lee_Lineas(text, ";\r\n");
    Vacia();
    country = values["country"], city = values["city"], postcode = values["postcode"];
    street = values["street"], street_short = values["street_short"];
    prefix = values["prefix"], suffix = values["suffix"];
    // The check keeps a missing post at -1. A post of 12.7 gives 12, and `pk_metres` stays unset.
    if (const DString post = values["pk"]; post.strlen()) pk = TruncInt(post.atof(true));
    streetnum = values["streetnum"].atoi();
}

// The order is town, street, number. A town alone returns before `kind` is set, and members
// without a field keep their values, since nothing is cleared here.
bool TGeoCode::ParseString(const DString& text) {
    const TPalabrasStr fields(text, "|;,\r\n", -1, true);
    if (!fields.Numero) return false;
    city = Trimmed(fields[0]);
    if (fields.Numero == 1) return true;
    street = Trimmed(fields[1]);
    if (fields.Numero > 2) streetnum = DString(fields[2]).atoi();
    kind = FreeText;
    return true;
}

// ---- As an element

TDibIG* TGeoCode::CalculaSimbolo() {
    // A failed load is remembered too, through `symbolKnown_`, so a picture that isn't there isn't
    // sought at each call. Since `kind` picks the picture, changing it calls for ForgetSymbol.
    if (!symbolKnown_ && !symbol) {
        const char* picture = kind == Historic ? "Historic.png" : kind == Home ? "Home.png" : "favorites.png";
        SetSymbol(CacheBMP->Carga_DIB_nomfitx(TCacheBMP::GetFitxZipSymbols("geocodes.zip") << picture, false,
                                              true));
    }
    return symbol;
}

void TGeoCode::Nom__Elemento(DString& text) {
    text = kind == Home ? DString(PtrIdiomaDef->MovingMap[109]) : name;  // "Home"
}

bool TGeoCode::Incre_Extremos(TRectCoord& rect) {
    rect.Incrementa(position, 0, true);
    return true;
}

// Position and kind stay those of `address`. Empty texts and numbers of 0 or less in `other` count
// as unknown and overwrite nothing.
void FusionaGeocodes(TGeoCode& address, const TGeoCode& other) {
    for (const auto text : kAllTexts)
        if (text != &G::short_name && text != &G::crossing && (other.*text).strlen())
            address.*text = other.*text;
    for (const auto number : {&G::segment_id, &G::area_index, &G::pk, &G::streetnum})
        if (other.*number > 0) address.*number = other.*number;
}

void ReordenaPoisDist(VectorI<TGeoCode>& places) {
    // A selection sort that stops once the places to be kept are in order: of 200, it picks the
    // nearest 50 times, and the last 150 are dropped afterwards. An unknown distance, -1, comes
    // before the known ones.
    for (int i = 0; i < std::min(places.Numero(), kMostNearPlaces); i++) {
        int nearest = i;
        for (int j = i + 1; j < places.Numero(); j++)
            if (places[j].distance < places[nearest].distance) nearest = j;
        places.Desplaza(nearest, i);
    }
    while (places.Numero() > kMostNearPlaces) places.EliminaUltim();
}
