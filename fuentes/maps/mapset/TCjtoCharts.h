#pragma once
#include <atomic>
#include <map>
#include <memory>
#include <vector>

#include "elements/TElementoGPS.h"
#include "maps/element/TMapa.h"

class TAlternativasRuta;
class TIndiceMapas;
class TListaGeoCodes;
class TRedMapa;
class TRedMapaRedes;
class TRelieves;
class TThreadDetallado;
class TThreadRouting;
struct TDadesCamiCurt;

// One painting of all maps.
struct TParamsPintarCharts {
    bool clearBackground = true;
    bool halftone = true;  // enlarged images are smoothed
    TMonitorProc* monitor = nullptr;
    int forcedUnderlayMode = -1;  // for vector maps over raster maps; -1: as it comes
    int what = PAINT_All;
    int pendingWork = 0;  // out: not 0 while cells or heights are still to come
};

// What a map is asked for when one is sought for routes or addresses.
enum RoutingData : int { ROUTING_Roads = 0, ROUTING_Pois = 2, ROUTING_Addresses = 3, ROUTING_PoiIndex = 4 };

// The open maps of the document, which it owns.
//
// They stand in two orders. The load order decides which is the primary one, whose projection the view takes.
// The display order, front first, decides what is painted over what and which map answers for a place; it
// holds the elevation maps too, behind all others. When all maps are closed an empty one stays, until the
// next is added. The lists change on the main thread only.
class TCjtoCharts : public TElementoGPS {
public:
    explicit TCjtoCharts(TElementoGPS* parent);
    ~TCjtoCharts() override;

    // ---- Adding and closing (TCjtoCharts.cpp) ----
    // Loads its content. True: the set owns it; false: it is still the caller's.
    bool Anyade_Chart(TMapa* map, DString& error, TMonitorProc* monitor, const char* options);
    bool Cierra__Chart(TMapa* map, bool askToSave);  // deletes it; false: the user refused
    bool Elimina_Mapas_Extra(int kind);              // makes room for one more
    void Vacia() override;
    void Cierra_Todos_Nuevo();
    void Cierra_Todos_NoRutables();
    void Cierra_Todos_Rutables();
    bool Saca_Hijo(TElementoGPS& child) override;
    void Actu_Relieves();
    void Anula_MultiMapas();

    TMapa* CargaMapa(const TStringNomFitx& file);  // through `openMap`; null when that fails
    void CargaTodosMapas();                        // those of the index, as many as may be open
    void Carga_Mapa_Mundial();
    TMapa* WorldMap() const { return worldMap_.get(); }  // the image of the 3D globe; may be null
    TMapa* GetMapa_VarnoPortDrawing();                   // that scripts draw on; made at first need
    TMapa* Crea_Hipermapa();

    // ---- Order ----
    int Numero() const override { return maps_.Numero(); }
    TMapa* ElemN(int i) override { return maps_.Existe(i) ? &maps_[i] : nullptr; }  // in load order
    const VectorP<TMapa>& OpenMaps() const { return maps_; }
    const std::vector<TMapa*>& DisplayOrder() const { return displayOrder_; }
    TMapa* MapaDelantero() const { return displayOrder_.empty() ? nullptr : displayOrder_.front(); }
    void Pon_Delante(TMapa* map);
    void Pon_Detras(TMapa* map);
    void Alternar_Mapas();
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    TMapa* Primario();
    void Set_Primario(TMapa* map);
    void Verifica_Primario();
    void Nom_Primario(DString& name);

    // ---- Questions about all maps (MapLookups.cpp) ----
    bool HayChart() const { return maps_.Numero() > 0; }
    bool EsVacio() const;
    bool HayVectoriales() const { return NumeroVectoriales() > 0; }
    int NumeroVectoriales() const;
    int NumeroVectorialesEditables() const;
    TMapa* GetVectorialEditable();
    bool HayRasters() const;
    bool HayRastersNoDems() const { return HayRasters(); }
    bool HayMapasPintables3D() const;
    bool HayVectorialesPintables3D() const;
    bool Permites_Zonas_Editables() const;
    double Escala_Dib();  // pixels per metre
    double Escala_Dib_Mejor(int mode) const;
    long long Memoria_Total_Usada();
    bool Incre_Extremos(TRectCoord& rect) override;
    void Cambia_Datums_Todo(int from, int to) override;
    void LanguageChanged();

    // ---- Finding a map; null, or -1, when there is none ----
    int Busca_Chart_Tipo(int kind) const;
    TMapa* Busca_Mapa(const TStringNomFitx& file);
    TMapa* Busca_Mapa_nomfitx(const char* name);  // without folder; or "/routingmap"
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    // `tolerance` in metres. With `elementId` a vector map only counts where it has a line.
    static constexpr int kOnlyTiledMaps = 1;  // of `flags`
    TMapa* Busca_Mapa_En(const TPuntoCoord& point, float tolerance, unsigned short projection,
                         long long* elementId, int flags);
    TColorIG GetColor(const TPuntoCoord& point, IDCcoord& idc);
    TPolilineaCoords* BuscaPolilinea(const TPuntoCoord& point, float tolerance, unsigned short projection,
                                     float scale, bool withPoints);
    TMapaVectorialBase* Busca_MapaRed_En(const TPuntoCoord& point, float tolerance);
    TMapa* GetRoutingMapM_byCountry(const DString& country);
    TMapa* GetDefaultRoutingMapM(int data);  // RoutingData
    TMapaVectorialBase* GetDefaultRoutingMap();
    bool HayMapasParaRouting(int data) const;

    // ---- Addresses and points of interest ----
    bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                          unsigned short projection, float tolerance, float scale);
    // The number of places found, or -1. Closed maps of the country are asked, too; only that of a chosen
    // address is opened.
    int Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                         DString& error, const TPuntoCoord& near);
    TMapa* OpenMapOf(const TGeoCode& address);  // null when it is open, or unknown
    // Closed maps are read to be asked. Who asks again and again keeps this meanwhile, so that it happens
    // once.
    using AskedMaps = std::map<std::string, TMapa>;
    std::shared_ptr<AskedMaps> KeepAskedMaps();
    bool HayMapasGeocodes() const { return HayMapasParaRouting(ROUTING_Addresses); }
    void ClearGeocodeCache();
    // Of the first marine chart that answers there; as those of TMapa.
    bool Lee_POIs_En_Coord(const TPuntoCoord& point, TBalizas& found, int readMode);
    bool Lee_Profundidad_En_Coord(const TPuntoCoord& point, double& shallowest, double& deepest);
    void GetCategoriesPOIS(int flags, const TPuntoCoord& point, const DString& mapName,
                           VectorP<TElementoGPS>& categories);
    void GetProximityPOIS(const TPuntoCoord& point, int category, const DString& mapName,
                          VectorP<TGeoCode>& addresses, VectorP<TElementoGPS>& elements,
                          TMonitorProc* monitor);

    // ---- Routes along the roads (in routing/search). On the main thread, or in a slow job ----
    bool BuscaTramoVectorial(TDadesCamiCurt& request);  // false: with its error text, unless cancelled
    // The nearest node or point of a road within `distance2`, in squared degrees, and the ways from there;
    // these may be null. `node` is kept when it is that near; -1: none.
    bool BuscaPuntoVectorial(const TPuntoCoord& point, int node, double distance2, bool onlyNodes,
                             TPuntoCoord& onRoad, TAlternativasRuta* ways);
    bool RefreshItinerary(TListaGeoCodes& itinerary, const TPuntoCoord& start, float heading,
                          TMonitorProc* monitor);
    TRedMapaRedes& GetRedes();  // the main thread's
    void DescargaCeldasRouting();
    TRedMapa* GetRedIdInternacional(int id, int series);   // of an open map, or null
    TMapa* CargaMapa_idInternacional(int id, int series);  // opens it when the index has it
    // Computes many routes and writes a report (docs/routing.md). False: cancelled, or it can't be written.
    bool QualityControl(TMapa& map, TMonitorProc& monitor);
    bool QualityControl(TMonitorProc& monitor);  // across all open maps
    // The view makes these when it first needs them.
    std::unique_ptr<TThreadRouting> routingThread;
    std::unique_ptr<TThreadDetallado> detailThread;

    // ---- Painting (PaintAllMaps.cpp) ----
    void Pinta(IDCcoord& idc, TParamsPintarCharts& params, TParamsSubTDib* request = nullptr);
    std::vector<TMapa*> GetChartsPintar() const;  // the visible ones, front first; layers for hyper maps
    int Numero2() const { return int(GetChartsPintar().size()); }
    // True while maps still load. Both figures are per cent; `download` -1: none. It also reloads, in the
    // background, the maps whose period is over.
    bool EstadoProcesos(double& progress, DString& names, double& download, bool& reloading);
    void ActuVisNocturna();
    void CancelaFiltros();
    void ReloadMapTiles();
    bool EsSoloGrises() const;
    bool GetBitsPaletas(int& bitsPerPixel, int& colourCount, uint32_t (&palette)[256]) const;
    bool GetRectIGd_Mapas(TRectIGd& rect, IDCcoord& idc, bool onScreen) const;
    std::vector<TMapa*> GetChartsRemote() const;

    // ---- In the data tree (MapSetFields.cpp) ----
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    void ObtenHijos_y_Index(VectorP<TElementoGPS>& children, const TPuntoCoord& point);
    bool TieneHijos() const override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    void Propiedades_Charts(DString& text);
    bool Visible_Modificable() override { return true; }
    void Visible_Modificado() override;
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

    // The view's: opens a file as a map of this set, or answers null.
    TMapa* (*openMap)(void* context, const TStringNomFitx& file, const char* options) = nullptr;
    void* openMapContext = nullptr;
    // The document's; they may be null.
    TRelieves* reliefs = nullptr;
    TIndiceMapas* mapIndex = nullptr;

private:
    bool IsOpen(const TMapa* map) const { return maps_.Busca_Numero(map) >= 0; }
    int PrimaryPosition() const;
    void Remove(TMapa* map);
    void DisplayOrderChanged();

    VectorP<TMapa> maps_{5, 5};
    std::vector<TMapa*> displayOrder_;
    TMapa* explicitPrimary_ = nullptr;  // an elevation map that the user made the primary one
    TMapa* drawingMap_ = nullptr;
    std::unique_ptr<TMapa> worldMap_;
    std::unique_ptr<TRedMapaRedes> networks_;
    std::weak_ptr<AskedMaps> askedMaps_;       // by their files
    std::atomic<bool> openingItself_ = false;  // then no map is closed to make room
};
