#pragma once
#include "files/io/TFicheroThreaded.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "vectormaps/fast/TLevelVectorialFast.h"

class RoofPictures;
struct MapPlane;

// An open MPVF file: levels of detail whose cells are read as they come into sight
// (docs/fast-vector-maps.md).
//
// It can't be edited, but its layers can be restyled and hidden. A feature is named by two keys: its level
// and its place in the cell (bits 0 to 7, and above), and the cell's column and row (16 bits each); as a
// sub-object's index the second stands in the upper half. The two searches for roads may run on any thread
// while it is painted.
class TMapaVectorialFast : public TMapaVectorialBase {
public:
    enum WhichRoads { ROADS_All, ROADS_WithName, ROADS_Busy };
    struct RoadHit {
        HeldCell cell;
        int feature = -1, segment = 0;
        TPuntoCoord place;  // the nearest on the road
    };

    explicit TMapaVectorialFast(TElementoGPS* parent);
    ~TMapaVectorialFast() override;

    // ---- Opening (MpvfHeader.cpp). The file stays open ----
    bool Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                      TPolilineaCoords& border, bool forIndex) override;
    bool Lee_Vectores(const TStringNomFitx& file, const TProyeccion&, int, DString& error,
                      TMonitorProc* monitor, const char*) override;
    bool Lee_VLAY(const TStringNomFitx& file, DString& error) override;
    bool SetLanguage() override;

    // ---- What it is (TMapaVectorialFast.cpp) ----
    bool EsFast() const override { return true; }
    bool EsVacia() const override { return false; }
    bool PuedeExportarTrozo() const override { return false; }
    bool HayPOIs() const override { return true; }
    bool Pintable3D(bool asScene) const override;
    bool Modificado() const override { return false; }
    void TeModifique(TeModifiqueParam*) override {}
    void Cambia_Datums_Todo(int from, int to) override;  // its points are converted as they are used
    bool Incre_Extremos(TRectCoord& rect) override { return rect.Incrementa(extent_); }
    double Escala_Mpix() const override;
    void Set_Escala_Mpix(double) override {}
    float GetFarZoomLevel() const override;
    int GetNumLevels() const override { return int(levels_.size()); }
    const TProyeccion& Proyeccion_Display() const override { return projection_; }
    const TProyeccion& Proyeccion_Base() const override { return projection_; }
    long long Memoria_Estimada(bool) override;
    static long long Memoria_Usada_Cache() { return CacheCeldasMPVF().Memoria_Usada_Cache(); }
    bool CreaTrozo(TMapaVectorialBase&, const TRectCoord&, bool, DString& error, TMonitorProc*) override;
    TLevelVectorialFast& Level(int i) { return *levels_.at(i); }

    TCapasPolilineasMain* GetCapas() override { return layers_; }
    void Elimina_Capa(TCapaPolilineas* layer, bool) override;
    bool TieneHijos() const override { return true; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;

    void Pinta(IDCcoord& idc, int what, int& level) override;
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) override;

    // ---- Addresses and points of interest (FastMapAddresses.cpp); results are in the program's code page
    // ----
    bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                          unsigned short, float, float heading) override;
    int Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                         DString& next, const TPuntoCoord& reference) override;
    void GetProximityPOIS(const TPuntoCoord& point, int category, const DString&, VectorP<TGeoCode>& places,
                          VectorP<TElementoGPS>&, TMonitorProc* monitor) override;

    // ---- Searches (FastMapSearches.cpp). Tolerances are metres; negative: the user's pixels ----
    void Localiza_Polilinea(const TPuntoCoord& point, TDatosBuscarPunto& search, float tolerance,
                            float scale) override;
    // until the next
    bool Busca_Objetos_en(const TPuntoCoord& point, float scale, VectorP<TElementoGPS>& found) override;
    void Hint_Elemento(THintElementoParams& params) override;
    bool Busca_Elemento_Capa(int layerId, TRectCoord& found, TElementoGPS*& first,
                             TMonitorProc* monitor) override;
    void PolilineaFast_to_PolilineaCoord(const TDibVect& cell, int feature, TPolilineaCoords& out) const;
    // Over all cells within the radius. `heading`: radians, negative for none.
    bool NearestRoad(const TPuntoCoord& point, double radius, double heading, RoadHit& hit,
                     WhichRoads which = ROADS_All);
    // The whole road of that id, followed from cell to cell from those between a and b.
    bool Extract_PolylineId(int level, const TPuntoCoord& a, const TPuntoCoord& b, int id,
                            TPolilineaCoords& road);

    // ---- Its road networks (roads/FastMapRoads.cpp) ----
    TRedesMapa* GetRedesMapa() override { return networks_.get(); }
    bool HayInfoRed() const override;
    bool GetNetCategory(const TPuntoCoord& point, int& category) override;
    // In degrees, from a file that isn't opened as a map; infinite: it has no roads.
    static double DistanceToJunction(const TStringNomFitx& file, const TPuntoCoord& point);

private:
    struct Country {
        std::vector<std::pair<DString, int>> names;  // with the numbers of their languages
    };
    struct FoundFeature {
        HeldCell cell;  // null: none
        int feature = -1;
    };

    bool OpenFile(const TStringNomFitx& name, DString& error, TPolilineaCoords& border);
    bool ReadPlace(DString& error);
    bool ReadIdentity(DString& error, TPolilineaCoords& border);
    bool Lee_Lista_Paises();
    bool ReadIcons(bool forIndex);
    bool ReadLayers(DString& error, TMonitorProc* monitor, bool forIndex);
    bool ReadSections(DString& error, TMonitorProc* monitor, bool forIndex);
    bool ReadAddressIndex(TMonitorProc* monitor, bool forIndex);
    bool ReadNetworks(DString& error, TMonitorProc* monitor, bool forIndex);
    void AddRoadHint(const FoundFeature& road, DString& hint);
    void PaintForbiddenTurns(IDCcoord& idc, const FoundFeature& road);
    bool ReadLevels();
    void OpenRoofPictures();
    bool Damaged(DString& error) const;

    MapPlane Plane() const;
    int LevelForScale(double metresPerPixel) const;
    bool PaintLevel(IDCcoord& idc, int level, bool lastResort);
    FoundFeature FeatureOf(long long index);
    DString ProgramText(std::string_view stored) const;

    using PoiTest = std::function<bool(const TDibVect&, const TPolilineaFast&)>;
    void DescribeFeature(const TDibVect& cell, int feature, TGeoCode& address) const;
    bool RoadAddress(const TPuntoCoord& point, double radius, double heading, bool withArea,
                     TGeoCode& address);
    FoundFeature Localiza_POI(const TPuntoCoord& point, double radius, const PoiTest& wanted);
    // Layer, name and place of those that are listed already. The index knows a place only roughly, so that
    // two branches of a chain may seem to lie at the same one.
    using ListedPlaces = std::set<std::tuple<int, std::string, double, double>>;
    bool PoiAddress(const TPuntoCoord& point, double radius, bool byName, TGeoCode& address,
                    ListedPlaces* listed = nullptr);
    bool ToOwnCountry(DString& country) const;
    void AddArea(const RoadHit& hit, TGeoCode& address);
    TGeoCode AddressNear(const TPuntoCoord& place);
    DString CountryOf(const TGeoCode& place);
    std::vector<DString> TownsOfVillage(const TGeoCode& query, const TPuntoCoord& reference);
    bool CompletePlace(TGeoCode& place, const TGeoCode& query, bool placing, const TPuntoCoord& reference,
                       ListedPlaces& listed);
    void SetIconPOIsGeocodes(TGeoCode& place);
    std::vector<bool> LayersOfCategory(int category) const;
    void GetProximityPOIS_2(const TPuntoCoord& point, const std::vector<bool>& layers, int rings,
                            TMonitorProc* monitor, const PoiTest& visit);
    std::vector<std::pair<int, TPuntoCoord>> NamelessPlaces(const std::vector<int>& layers,
                                                            const TPuntoCoord& around);
    std::vector<std::pair<int, DString>> KindsOfPlaces() const;
    bool EvGetPoiRect(const TRectCoordi& rect, const DString& name, TPuntoCoord& point);
    void PaintHouseNumbers(IDCcoord& idc, const FoundFeature& road);

    TFicheroThreaded file_;
    int version_ = 0, codepage_ = 0, codingMode_ = CellFormat::Unframed;
    TProyeccion projection_;
    TRectCoord extent_;
    TRectIGd projectedRect_;
    double nominalScale_ = 0;
    std::vector<Country> countryNames_;
    TCapasPolilineasMain* layers_;  // its own, or one of GestorCapas
    std::vector<std::unique_ptr<TLevelVectorialFast>> levels_;
    int forcedLevel_ = 0;                         // 0: by the scale
    std::unique_ptr<RoofPictures> roofPictures_;  // null: none
    std::vector<HeldCell> inSight_;               // those of the last picture stay in the cache
    std::unique_ptr<TPolilineaCoords> picked_;
    std::unique_ptr<TRedesMapa> networks_;
};
