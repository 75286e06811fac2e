#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/DString.h"
#include "base/Vectors.h"
#include "files/codecs/PacketBits.h"
#include "geo/positions/TRectCoordf.h"

class IndexBytes;
class IndexTables;
class TAreaElemGPS;
class TFicheroThreaded;
class TFicheroZKV;
class TGeoCode;
class TMonitorProc;
class TRedMapa;
struct TExtRoutingInfo;

struct LocalizedName {
    DString name, language;
};
using LocalizedNameList = std::vector<LocalizedName>;

// The address index of one vector map: its areas, postcodes, streets with house numbers, and places
// (docs/address-index.md).
//
// Tables are read when a search first needs them. Any thread may search; the index's lock is taken before
// that of the map's file. Queries may be in any code page, results are in the index's. Damage is reported
// once, as a warning, and from then on nothing is found.
class TIndiceGeoCodesMPVF {
public:
    // `network` places house numbers and finds crossings; it isn't owned, and may be null.
    TIndiceGeoCodesMPVF(TRedMapa* network, int codepage, const char* mapName);
    virtual ~TIndiceGeoCodesMPVF();

    // ---- In a map's file, at its position ----
    // Both read `size` bytes at most. The first keeps the file and reads from it later; the second needs it
    // no longer. False appends the reason.
    bool Lee_Fitx(TFicheroThreaded& file, long long size, DString& error);
    bool ReadAtOnce(TFicheroZKV& file, long long size, DString& error);
    void SetPoiSection(long long position);  // after Lee_Fitx; it lies within the same `size`
    // These throw a std::runtime_error. `stats` gets the bytes of each part, and may be null.
    virtual void Guarda_Fitx(TFicheroZKV& file, const FuncStats& stats = nullptr);
    void Guarda_PreListaPaises(TFicheroZKV& file, int mapVersion);

    // ---- From an address to places ----
    // By `poi_name` or `poi_type` if there is one, else by the street, else by district or city, else by the
    // postcode. Without a country all are searched. Appends about `limit` results, and to `next` the
    // characters that may follow what was typed. `flags`: AddressSearchFlags. -> how many match; -1: the town
    // is unknown, or there are no places.
    int Geocode_a_Coords(const TGeoCode& query, VectorP<TGeoCode>& results, int flags, int limit,
                         DString& next, const TPuntoCoord& reference);

    // ---- From a place to its address ----
    bool Coord_a_Geocode(const TPuntoCoord& point, TGeoCode& address);  // its town, or else its region
    // Of a road that passes there, at a fraction of its length. False: no street has that segment; the
    // address still gets a town around the point.
    bool IdTramo_a_Geocode(const TPuntoCoord& point, int segment, double fraction, TGeoCode& address);
    bool GetGeocodesTramo(const TPuntoCoord& point, int segment, TExtRoutingInfo& numbers);

    // ---- Its areas; 0 is the top of all ----
    struct AreaFacts {
        DString name, postcodes;  // in the program's code page
        int level = 0, subAreas = 0;
        TRectCoordf rect;
    };
    AreaFacts DescribeArea(int area);
    std::vector<int> ChildAreas(int area);  // in the order of their names
    int Calcula_ncalles(int area);          // its own; of area 0, all
    TAreaElemGPS& AreaElement();            // the root for the data tree; main thread only

    bool HayPOIs() const;
    bool HasAreas() const;
    int Codepage() const { return codepage_; }
    const std::u16string& Keyboard() const;  // the letters of its country; may be empty
    const char16_t* GetCountryKeyboard() const;
    void ClearGeocodeCache();  // gives back what can be read again
    long long Memoria_Estimada();

    TRedMapa* network;
    VectorS<DString> languageCodes;  // of the areas' names, in the order of first use; only a builder has any
    // Finds the centre of the town of that name; without it, or when it answers false, that of the rectangle
    // serves.
    std::function<bool(const TRectCoordi& rect, const DString& name, TPuntoCoord& centre)> locateTown;
    // The categories of places with what users call them, in all languages. Without it, a search by words
    // knows only the places' own names.
    std::function<std::vector<std::pair<int, DString>>()> kindsOfPlaces;
    // Those of some categories that have no name, around a point: the index lacks them.
    using NamelessPlaces = std::vector<std::pair<int, TPuntoCoord>>;
    std::function<NamelessPlaces(const std::vector<int>& categories, const TPuntoCoord& around)>
        namelessPlaces;

protected:
    void Adopt(std::string section);  // as it would stand at the start of a file
    virtual std::vector<LocalizedNameList> Countries();

private:
    template <class Result, class Search>
    Result Guarded(Result none, Search search);
    int GetLandCodePos(const DString& language) const;
    bool Open(IndexBytes bytes, DString& error);

    const int codepage_;
    const DString mapName_;
    std::recursive_mutex lock_;
    std::unique_ptr<IndexTables> tables_;  // null: empty
    bool damaged_ = false;
    std::unique_ptr<TAreaElemGPS> rootElement_;
};
