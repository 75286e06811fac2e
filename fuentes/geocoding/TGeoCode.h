#pragma once
#include "elements/TElementoGPS.h"
#include "geo/positions/TPuntoCoord.h"

class TBaliza;

// The `flags` of Geocode_a_Coords. Without any, a keystroke only lists names.
enum AddressSearchFlags : int {
    SEARCH_Place = 1,         // the address is a chosen one, and is to be placed
    SEARCH_Positions = 2,     // all that is listed gets its position
    SEARCH_AroundQuery = 8,   // distances count from the query's position, not from the user's
    SEARCH_ByWords = 16,      // where no street or town is called as typed, its words may begin those of one;
                              // those of a place may also begin its category's, and stand in any order
    SEARCH_ByLetters = 32,    // and short ones may leave letters out: "Blvd"
    SEARCH_WholeNames = 64,   // only streets whose last word was typed, at least its beginning
    SEARCH_Branches = 128,    // each branch of a place is listed by itself
    SEARCH_FarStreets = 256,  // a street without its town that isn't around the position may be anywhere
};
// How a street is sought by what people type: each way only where those before it have found nothing.
inline constexpr int kWaysToFindStreets[] = {0, SEARCH_ByWords, SEARCH_ByLetters};
// The `mode` of Coords_a_Geocode. Without any, the nearest road answers.
enum ReverseSearchFlags : int {
    REVERSE_Alert = 4,      // the point of interest right at the position
    REVERSE_PoiByName = 8,  // the one with the address's `poi_name` and `poi_type`
    REVERSE_WithArea = 16,  // also town, postcode and house number
};

// An address or a place: the question and the answer of every address search, and the end of a route.
//
// It is a value: copy it freely. Each text knows its code page. Numbers are -1 where there is none. A list of
// results ends with a marker, whose text is "...", when there are more than were asked for.
class TGeoCode : public TElementoGPS {
public:
    enum Kind : int {
        CurrentPosition = 0,  // stands for wherever the user is
        Address = 1,
        Historic = 4,
        Home = 5,
        FromWaypoint = 7,
        MapPosition = 10,
        FreeText = 11,
        PathFile = 12,  // a route or track
    };
    static constexpr char kMoreMarker[] = "...";
    static constexpr char kAnyCrossing[] = "*";
    static constexpr int kNoRouteFound = -2;  // as `itinerary_time`

    TGeoCode();
    TGeoCode(const TGeoCode& other);
    TGeoCode& operator=(const TGeoCode& other);  // all but `itinerary_time`, `road_flag` and `direction`
    TGeoCode& operator=(const TBaliza& waypoint);
    bool operator==(const TGeoCode& other) const { return position == other.position; }
    void Vacia() override;  // `postcode`, `phone` and `short_name` stay

    TPuntoCoord position;
    int kind = Address;
    DString country, city;
    DString regions;  // the areas above the city, joined by " > "
    DString district;
    DString street;  // in full
    DString postcode;
    DString prefix, street_short, suffix;  // the street's bare name, between the words for its type
    DString poi_name, phone;
    DString source;  // the file name of the map, or the path of the waypoints, that it came from
    DString name;    // as an element
    DString short_name;
    DString category;
    DString crossing;  // a street that crosses `street`
    int segment_id = -1, area_index = -1;
    int pk = -1;  // kilometre post
    int streetnum = -1;
    int number_low = 0, number_high = 0;  // of the whole street
    float pk_metres = -1;                 // past the post
    double distance = -1;                 // metres: from where a search began, or along the itinerary
    int itinerary_time = -1;              // seconds
    double speed_limit = -1;              // m/s
    float bearing = -1;                   // of the road, degrees
    TDibIG* symbol = nullptr;             // the symbol cache's; see CalculaSimbolo
    int poi_type = -1;                    // the id of the place's layer
    int poi_detail = -1;  // found: how many branches the place has; asked again: those branches are listed
    uint8_t route_end_flag = 0;
    uint8_t road_flag = 0;  // in a tunnel
    uint8_t direction = 0;  // one-way: 1 along `bearing`, 255 against it

    // ---- Texts. These replace `text`; false: it is empty ----
    void GetCompleteStreet(DString& text) const;
    bool A_StrTot(DString& text, bool withRange = false, const char* separator = nullptr) const;
    bool A_StrCurt(DString& text) const { return A_StrTot(text); }
    bool A_StrPk(DString& text) const;  // "12+045"
    bool IsMoreMarker() const;
    void ChangeCodepage(int codepage);  // of all its texts

    void Guarda_Str_wptg(DString& line) const;  // appends the fields, each followed by "|"
    bool Lee_Str_wptg(const char* line);        // false: too few fields, and nothing changes
    void Lee_StrParams(const DString& text);    // "city=Vaduz;street=Gewerbeweg;streetnum=4"
    bool ParseString(const DString& text);      // "Vaduz, Gewerbeweg, 4"

    // ---- As an element ----
    TDibIG* CalculaSimbolo();  // null: it has none
    void SetSymbol(TDibIG* cached) { symbol = cached, symbolKnown_ = true; }
    void ForgetSymbol() { symbol = nullptr, symbolKnown_ = false; }  // after a change of `kind`
    TDibIG* GetIcon(int&, TStringNomFitx&) override { return CalculaSimbolo(); }
    void Nom__Elemento(DString& text) override;
    void Hint_Elemento(THintElementoParams& params) override { Nom__Elemento(params.texto); }
    bool Incre_Extremos(TRectCoord& rect) override;
    void Cambia_Datums_Todo(int from, int to) override { position.Convierte_Datum(from, to); }
    TPuntoCoord* CoordPtr(int = -1) override { return &position; }

private:
    bool symbolKnown_ = false;
};

// What `other` knows replaces the same in `address`.
void FusionaGeocodes(TGeoCode& address, const TGeoCode& other);
// The nearest first; only so many stay.
inline constexpr int kMostNearPlaces = 50;
void ReordenaPoisDist(VectorI<TGeoCode>& places);
