#pragma once
#include "maps/element/TChartBase.h"
#include "polylines/layers/MapOfLayers.h"

class BackgroundReload;
class TBalizas;
class TCamposXML;
class TDibIGformat;
class TGeoCode;
class TManagerTileList;
class TMapaVectorial;
class TRasterFileTilesMultLayer;
class TRelieve;
class TVisorVarnoGPSFormat;

// Where a map's content comes from.
enum RemoteMode : int { REMOTE_None = 0, REMOTE_Zones = 2, REMOTE_WebImage = 3 };

// What TMapa::Pinta paints; the whole mask goes on to the vector map.
inline constexpr int PAINT_Raster = 0x01, PAINT_All = 0xFF;

// A map of any kind: a calibrated image, a vector map, both, or a hyper map made of other maps.
//
// Lee reads the calibration and the headers; Crea__TDib loads the content. Scales named "Mpix" are metres
// per pixel, those named "pixM" pixels per metre. Options are slash words, or null. A worker may read, load
// or save a map while the main thread waits; all else belongs to the main thread.
class TMapa : public TChartBase, public MapOfLayers {
public:
    static constexpr int kOpaque = 255, kMultiply = 257;  // of `opacity`
    static constexpr int kNoColour = -1;
    static constexpr int kNoLevel = -9999;

    explicit TMapa(TElementoGPS* parent = nullptr, TTipoObjetoGPS type = OBJ_Map);
    ~TMapa() override;

    // ---- Kind, name, empty maps (TMapa.cpp) ----
    void PreDelete() override;
    bool IsFile() const override { return true; }
    void Nom__Elemento(DString& text) override;
    DString StrForComparations() const override { return nombre.nom_fitx_ext(); }
    bool Es_Vacio() const override;
    void Cambia_Datums_Todo(int from, int to) override;
    void TeModifique(TeModifiqueParam* param = nullptr) override;
    bool UnLoad() override;
    bool GetProyeccion(TProyeccion& out) override;
    void CalcTipoMapa() override;
    void CalcTipoMapaRouting();
    virtual TRelieve* AsRelieve() { return nullptr; }
    virtual bool EsSoloParaIndice() const { return false; }  // an entry of the map index
    bool Es_Raster() const;
    bool Es_Dem() const { return Tipo() == OBJ_ElevationModel; }
    bool Es_Vectorial() const { return vectorMap != nullptr; }
    bool VectorialEditable() const;
    bool EsRecalibrable() const { return image != nullptr; }
    int ModoChartRemoto() const;  // RemoteMode, or what the image's reader says
    static const char* EmptyMapName();

    void Nuevo();  // an unnamed map without content
    // An empty map over a rectangle. The first fits it into the size at one scale, and chooses a projection
    // for null; the second stretches it; the third goes through three points.
    bool Set_Vacia(const TRectCoord& rect, double width, double height, const TProyeccion* wanted);
    bool Set_Vacia2(const TRectCoord& rect, int width, int height, const TProyeccion& wanted);
    bool Set_Vacia3(const TPuntoCoord& coord1, const vector2D& pixel1, const TPuntoCoord& coord2,
                    const vector2D& pixel2, const TPuntoCoord& coord3, const vector2D& pixel3,
                    const TProyeccion& wanted);

    // ---- Its vector map (MapVectors.cpp) ----
    void SetNewMapaVectorial();  // by the vector file's extension, when there is none
    bool Set_Extremos_Mapa_Vectorial();
    // Made empty for a map without any content; null when its vector map can't be edited.
    TMapaVectorial* GetMapaVectorialEd();
    // A new, empty one, which is saved at once when the name has a folder. Both pointers may be null.
    TMapaVectorial* Crea_Mapa_Vectorial(const TStringNomFitx& file, DString& error, const TRectCoord* rect,
                                        const TProyeccion* wanted);
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) override;
    bool Lee_Vectorial(DString& error, bool inBackground, TMonitorProc* monitor, bool report);
    TStringNomFitx GetPathIcons() override;
    bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                          unsigned short filter, float tolerance, float scale);
    int Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                         DString& error, const TPuntoCoord& near);

    // ---- Calibration, extents and scales (MapGeometry.cpp) ----
    bool Calcula_Coordenadas_Calibracion(DString& error);
    bool Verifica_Proyeccion_Multipunto(DString& error);  // measures `residual`
    // The six numbers of a world file, in its order.
    void Crea_Puntos_De_Matrix(double a, double d, double b, double e, double c, double f, int width,
                               int height);
    bool Crea_Calibracion_Centro(const TPuntoCoord& centre, const TProyeccion& wanted, double metresPerPixel,
                                 int pointDatum, DString& error);
    void Actu_Proyeccion_Calibrando();
    void Calculos_Mundiales();
    // Clockwise from the top left corner, and from the middle of the top edge.
    bool Calcula_extremos(TPuntoCoord (&corners)[4]) const;
    bool Calcula_extremos_centro(TPuntoCoord (&middles)[4]) const;
    bool Incre_Extremos(TRectCoord& rect) override;
    bool Incre_Extremos(TRectIG& screen, IDCcoord& idc) const;  // these two replace the rectangle
    bool Incre_Extremos(TRectIGd& rect, IDCcoord& idc, bool onScreen) const;
    void Get_Extension_Proy(TRectIGd& extent, const TRectIG* pixels = nullptr);
    bool Punto_Interior(const TPuntoCoord& point, float tolerance) override;
    TPolilineaCoords* GetZonaUtil(bool force) const;  // null for a bare frame, unless forced
    float Escala_pixM(const TPuntoCoord* at = nullptr);
    float Escala_Dib_pixM(int mode) const;  // mode 1: for a 3D view
    float Escala_Dib_pixM_C(int mode, const TPuntoCoord* at);
    float Escala_Mpix() const;
    float Get_Angulo_Proy_BMP() const;  // radians
    double Calc_Angulo_Proyeccion() const;

    // ---- Its image (MapImage.cpp) ----
    // Options: "/noimage", "/novisible", "/forceReload", and those of the image's reader.
    virtual bool Crea__TDib(DString& error, bool inBackground, TMonitorProc* monitor, const char* options);
    virtual bool LeeTot(const TStringNomFitx& file, TMonitorProc* monitor);  // Lee, and the content
    bool LeeImagen(bool force, DString& error, TMonitorProc* monitor, const char* options) override;
    bool ContentLoaded() const;
    bool Lee_Raster(DString& error, bool inBackground, TMonitorProc* monitor, const char* options);
    bool Click_Command_Popup_Mapas_Recargar(DString& error);
    // Fetches the image anew, in the background, when its period is over; takes one that has come.
    void ReloadWhenDue();
    void Delete_Dib();
    bool Obten_Path_Dib(TStringNomFitx& path) const;
    TStringNomFitx Pon_Path_Archivo_Mapa(const TStringNomFitx& named) const;  // absolute; any letter case
    void MakeNamesAbsolute();  // of its image and vector files, before its own name changes
    bool AplicaFiltros();
    void RecalcTransparente();
    void Verifica_Bits_Per_Pixel();
    bool ResizeImage(int width, int height, bool resample, DString& error);
    long long Memoria_Estimada();
    long long Memoria_Total_Usada(bool estimate);
    size_t MemoriaUsada() override { return size_t(Memoria_Total_Usada(false)); }
    bool EsSoloGrises() const;
    bool DibPaginable() const;
    TVisorVarnoGPSFormat* GetDib_rmap() const;
    TRasterFileTilesMultLayer* GetDib_tiles() const;
    bool TieneTilesPublic() const;
    TManagerTileList* GetManagerTiles();  // null unless the image is a tiled set
    TElementoGPS* BuscaTile_En(const TPuntoCoord& point, IDCcoord& idc);
    void BuscaTiles_En(const TRectIG& screen, IDCcoord& idc, VectorP<TElementoGPS>& found);

    // ---- Painting (MapPainting.cpp, MapMarks.cpp) ----
    // False: nothing was painted. `params` may be null; it gets what came of the request.
    bool Pinta(IDCcoord& idc, bool halftone, TMonitorProc* monitor, TParamsSubTDib* params,
               int what = PAINT_All);
    bool Pinta_Mapa_Raster(IDCcoord& idc, bool halftone, TMonitorProc* monitor, TParamsSubTDib* params);
    bool Pinta_Mapa_Vectorial(IDCcoord& idc, int what);
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* params, TTElementoGPS_Sels* selection) override;
    void Pinta_Marcos(IDCcoord& idc, int selectionMask);
    void Pinta_Punto_Chart_Ex(IDCcoord& idc, int index, bool byCoordinates);
    int Localiza_Punto_Calibracion(IDCcoord& idc, int tolerance, const TPointIG& point) const;  // -1: none
    bool Visible(double metresPerPixel, double heading) const;
    bool Pintaria_Toda_Pantalla(IDCcoord& idc);
    bool ScreenRect_To_BmpRect(const IDCcoord& idc, const TRectIG& screen, TRectIG& pixels) const;
    struct Transparency {
        bool transparent = false, vector = false, alphaChannel = false;
        int opacity = kOpaque;
    };
    Transparency GetTransparencia() const;
    TColorIG GetColor(const TPuntoCoord& point, TParamsSubTDib* params) const;  // white outside

    // ---- Fields (MapFields.cpp) ----
    void Hint_Elemento(THintElementoParams& params) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Retorna_Val_Campo_Coord(TEnumCampo field, const THintElementoParams& at, TValCampo& value,
                                 TParamsRetValCampo& params);
    void Obten_Campos_Props(TCampos& fields) override;
    bool AnyadeSubCampos(TCampos& fields, TEnumCampo group) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) const override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;

    // ---- Menu and children (MapChildren.cpp) ----
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    void Anyade_Submenu_AdvMultiMap(TVectorComandas& menu, bool in3D, bool inTree) const;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    bool TieneHijos() const override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    TMapa* Busca_Mapa(const TElementoGPS* element) const;  // among its sub-maps
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    bool Aceptas_Drag(TElementoGPS& element, bool ontoVectors) override;
    int Numero() const override;
    TElementoGPS* ElemN(int i) override;
    void ApoyaSuelo(TAltServer& heights, int* count) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long index, const TPuntoCoord& point) override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>& attached) override;
    bool NombreElemNatural() const override;
    bool RequierePreguntarProy(const TStringNomFitx&) const override { return false; }
    bool PuedeSerPrimario() const;
    int PuedeCopiarCortarPegarBorrar() override;
    bool Visible_Modificable() override { return true; }
    void Visible_Modificado() override;
    bool BitsLoaded() override { return true; }
    bool OpenBits(DString&, TMonitorProc*, const char*) override { return false; }
    void CloseBits() override {}

    // ---- Questions to the plug-in of a marine chart, by its image's file (mapindex/host/) ----
    // The point's altitude is the radius. Mode 0 replaces what `found` holds.
    static bool Lee_POIs_En_Coord(const TStringNomFitx& file, const TPuntoCoord& point, TBalizas& found,
                                  int readMode);
    static bool Lee_Profundidad_En_Coord(const TStringNomFitx& file, const TPuntoCoord& point,
                                         double& shallowest, double& deepest);
    bool check_Navionics(const TPuntoCoord& point) const;  // false: a chart without data there
    static bool PlugIn_Init_Params(const TStringNomFitx& file, const char* options);

    // ---- Reading files (mapfiles/) ----
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
               const char* options) override;
    bool Lee_Chart_IMP(const TStringNomFitx& file, DString& error, bool headerOnly, const char* options);
    // From the second line on. Without `projectionKnown` the map can't be used, though the answer is true.
    bool Lee_Chart_IMP2(const TStringNomFitx& name, TFicheroZKV& file, DString& error, bool& projectionKnown,
                        bool headerOnly, const char* options);
    bool Lee_Chart_IMP2_str(const TStringNomFitx& name, const DString& text, DString& error,
                            bool& projectionKnown);
    bool Lee_Chart_OZI(const TStringNomFitx& file, DString& error);
    bool ReadRmapChart(const TStringNomFitx& file, DString& error);
    bool Lee_Chart_PlugIn(const TStringNomFitx& file, DString& error, bool& projectionKnown);
    bool Lee_Hdr_Chart_Vectorial(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Lee_Mapa_HMAP(const TStringNomFitx& file, DString& error, bool headerOnly = false);
    bool Lee_HiperMapLayers(const TItemXML& layers, bool headerOnly, const char* options, DString& error);
    bool Lee_HLayer(const TStringNomFitx& file, bool headerOnly, const char* options, DString& error);
    // Looks beside an image for what calibrates it. Calcula_Coordenadas_Calibracion follows, once the
    // projection is known.
    bool Busca_Calibraciones(const TStringNomFitx& imageName, DString& error);
    bool Lee_Calibracion_TFW(const TStringNomFitx& file, DString& error, int width, int height);
    bool Lee_Calibracion_APRS(const TStringNomFitx& file, DString& error);
    bool Lee_Mapa_Prj(const TStringNomFitx& beside, DString& error);

    // ---- Writing files (mapfiles/). A failure leaves the file of that name as it was. ----
    bool GravateComo(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    bool GravateComo_Raster(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                            const char* options);
    bool GravateComo_Vector(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                            const char* options);
    bool GravateComo_IMP2(const TStringNomFitx& target, DString& error);
    bool GuardaComo_RMAP(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                         const char* options);
    bool GuardaComo_DIB(const TStringNomFitx& target, DString& error, TMonitorProc* monitor);
    bool Gravate_HMAP(const TStringNomFitx& target, DString& error, TMonitorProc* monitor);
    bool Gravate_MAP_ozi(const TStringNomFitx& target, DString& error);
    bool Gravate_TFW(const TStringNomFitx& target, DString& error);
    // The map file's text as `target` is to hold it. `selfContained`: the target is the image too.
    void Guarda_IMP2(TFicheroZKV& file, const TStringNomFitx& target, bool selfContained = false);
    DString Guarda_Calibracion_a_Str(const TStringNomFitx& rmapName);  // for an rmap of that name

    std::unique_ptr<TDibIGformat> image;            // null: not loaded
    std::unique_ptr<TMapaVectorialBase> vectorMap;  // null: none
    TMapaVectorialBase* VectorData() override { return vectorMap.get(); }
    std::unique_ptr<TManagerTileList> tileManager;  // see GetManagerTiles
    std::unique_ptr<TVectorComandas> contextMenu;   // these two come from its file, and may be null
    std::unique_ptr<TCamposXML> properties;
    std::unique_ptr<TItemXML> propertiesXml;  // `properties` as they were read
    bool layersInFile = false;                // its file styles the layers of its vector map
    DString displayName, description;

    // After a change call AplicaFiltros, or for the opacity RecalcTransparente.
    int transparentColour = kNoColour;  // a TColorIG
    uint8_t colourTolerance = 0;
    int opacity = kOpaque;
    bool transparent = false;

    // It shows between these scales, in metres per pixel, and while the view's heading is near; -1: always.
    float coarsestScale = -1, finestScale = -1;
    float coarsestInFile = -1, finestInFile = -1;       // as its own file has them
    float orientation = -1, orientationHalfRange = -1;  // radians
    int levelToDraw = kNoLevel;  // 0 and more: forced; v below 0: level -1 - v was chosen

    double reloadPeriod = 0;  // seconds; 0: never
    TTempsUTC lastLoad;
    // Of the last painting.
    float completion = 1, sourceNumber = -1;
    DString lastMessage;
    unsigned lastPaintTick = 0;

    bool placeholder = false;          // an empty frame, made by Set_Vacia
    bool backdrop = false;             // it came with the program, and only stands behind what the user opens
    int selectedPoint = -1;            // while it is calibrated
    bool openedAutomatically = false;  // by the moving map
    bool failedToOpen = false;         // an entry of the map index that searches pass over

private:
    void TakeImage(std::unique_ptr<TDibIGformat> loaded);
    bool LoadSubMaps(DString& error, bool inBackground, TMonitorProc* monitor);
    bool FrameSubMaps();
    bool LoadDescribedImage(DString& error, const char* options);

    std::unique_ptr<BackgroundReload> reload_;
    bool vectorsLoaded_ = false;
};
