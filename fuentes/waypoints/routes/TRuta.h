#pragma once
#include "tracks/TTrackRutaBase.h"
#include "waypoints/routes/TRutaOnRoad.h"

class TAlternativasRuta;
struct TPuntoUTM;

// A route: waypoints in the order in which they are to be reached.
//
// Leg i is straight, or follows the polyline of waypoint i. Its "points" are the waypoints, each followed by
// the vertices of its polyline. Inserting, deleting and reordering by hand drop the road path. Distances from
// the start are kept: who changes a polyline or the road path himself calls ForgetDistances. Metres, seconds
// and radians.
class TRuta : public TTrackRutaBase {
public:
    enum EFaiMode : int { NoFai = 0, FaiTriangle = 1 };
    // for a hint; other negative indexes -(i + 1) name leg i
    static constexpr long long kWholeRoute = -30000;

    // The program knows its own routes by these, and shows a text for them.
    static constexpr const char* kNavigationName = "NavigationRoute.rte";
    static constexpr const char* kItineraryName = "ItineraryRoute.rte";

    explicit TRuta(TElementoGPS* parent = nullptr);
    ~TRuta() override;
    TRuta& operator=(const TRuta& other);  // all but the other routes
    void Swap(TRuta& other);               // waypoints and road path

    int number = -1;         // in a device or file
    int width = 3;           // pixels
    float widthMetres = -1;  // negative: none
    int faiMode = NoFai;
    bool contestTriangle = false;
    bool readFromOzi = false;
    TTempsUTC declarationTime;  // of a flight's task
    DString taskId;
    std::unique_ptr<TRutaOnRoad> roadPath;   // null unless it was computed on the roads
    std::vector<const TBaliza*> movedNames;  // aren't in their usual place, as it was last painted
    // further ones of its file, for the collection to take; may be null
    std::unique_ptr<VectorP<TRuta>> otherRoutes;

    // ---- Measures (RouteMeasures.cpp) ----
    void ForgetDistances() const { fromStart_.clear(); }
    double Distancia_Triangilo_Fai_Restando() const;  // less the cylinders
    double Area_Signed() const;                       // positive clockwise
    double Area() const;
    float Altura_Max() const;  // these three leave out waypoints without altitude; 0 when none has one
    float Altura_Min() const;
    float Ascension_Acumulada() const;
    float Rumbo_Tramo(int i) const;                // of the leg that ends at waypoint i
    vector2D Vector_Director(int i, int k) const;  // metres from waypoint i + k to i
    // The nearest leg, and where it has a polyline the two vertices beside the position; else those are -1.
    bool Localiza_Punto_Ruta(const TPuntoCoord& position, int& leg, int& vertex, int& next);
    void SetTemps(const TTempsUTC& start);  // of a road route's waypoints

    // ---- Editing (RouteEditing.cpp) ----
    void Anyade_coord(const TPuntoCoord& position, const char* name);
    void Anyade_utm(const TPuntoUTM& position, const char* name);
    void PrepararNuevoWpt(TBaliza& waypoint);  // name and symbol, where it has none
    // Takes it over as the way from waypoint i on; null: straight. `snap` moves both waypoints onto its ends.
    void Inserta_Polilinea(TPolilineaCoords* path, int i, bool snap);
    TPolilineaCoords* GetPolilineaCoords();  // a line of its own, for who measures; made when first asked for
    bool Inserta_Waypoint_Coord(const TPuntoCoord& position);  // into the nearest leg
    void Elimina_Baliza(int i);
    bool Elimina_Baliza_Fusionando(int i);  // an inner one; its two legs become one, in the road path too
    virtual void Inversion_Total();
    virtual void Invierte_Balizas(int a, int b);              // exchanges two
    void Restrasa_Punto_Ruta(int i, double metres, int = 0);  // back towards the one before
    // Adds a waypoint after `index`, which then names it, or moves that one. `from`, if any, gives the place.
    void Click_Crecer_Ruta(IDCcoord& dc, long long& index, const TPuntoCoord& position, const TBaliza* from,
                           bool move);
    void SetColor(TColorIG colour);

    // ---- Painting (RoutePainting.cpp) ----
    void Pinta_(IDCcoord& dc, TTElementoGPS_Sels* sels, int first = 0, int last = -1, bool symbols = true);
    void Pinta_Flecha(IDC& dc, const TPointIG& a, const TPointIG& b) const;
    void Pinta_Linea_Over1(IDCcoord& dc, int index, const TPointIG& pointer, const TBaliza* target, bool show,
                           bool moving);
    void Pinta_Cursor(IDCcoord& dc, int index, TAlternativasRuta* = nullptr);

    // ---- Files (files/RouteFiles.cpp) ----
    bool Lee_RTE(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly);
    bool Guarda_RTE(TFicheroZKV& file, DString& error, TMonitorProc* monitor);
    bool Guarda_RTE_Magellan(const TStringNomFitx& file, DString& error);
    bool Guarda_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Guarda_GPX(TItemXML& rte, TMonitorProc* monitor) const;
    bool Lee_GPX_gpx(TItemXML& gpx, DString& error);  // its first route
    bool Lee_GPX_rte(TItemXML& rte, DString& error);
    bool Lee_SubItem_GPX(TItemXML& item);  // true: it was the name
    void Guarda_Ruta_IGC_C(TFicheroZKV& file, const TTempsLocal& flightDate) const;
    void Lee_Ruta_IGC_C(const DString& line, bool first);

    // ---- As a line ----
    bool EsRuta() const override { return true; }
    bool EsRutaOnRoad() const override { return roadPath != nullptr; }
    TRuta* GetRutaOnRoad() override { return roadPath ? this : nullptr; }
    bool Vuelo_con_Alturas() override { return !roadPath; }
    int NumeroPuntos() const override;
    bool PuntoExiste(int) const override { return true; }
    bool BuscaTramoPunto(int point, int& leg, int& inLeg) const override;
    double Distancia_entre_wpt(int from, int to) const override;
    double Distancia_Total() const override { return Distancia_entre_wpt(0, Numero() - 1); }
    double Distancia_Total_Hasta(int point) const override;
    double Distancia_Total_Hasta_2(int leg, int inLeg) const override;
    int Posicion_Distancia(double metres) const override;
    bool RutaPolilinea() const override { return HayPolilinea_Tras_wpt(0); }
    bool HayPolilinea_Tras_wpt(int i) const override { return Existe(i) && (*this)[i].Polilinea; }
    bool Localiza_Punto_Polilinea(int leg, const TPuntoCoord& position, TDatosBuscarPunto& search) override;
    bool Extrapola_Posicion(float index, float distance, TPuntoCoord& position, float& heading) override;
    bool Incre_Extremos_2(TRectCoord& r, int first, int last) override;
    TTempsUTC Hora__Salida() const override;
    TTempsUTC Hora__Llegada() const override;
    bool Datos_Por_Tiempo(const TTempsUTC& t, TDatosPuntoTrack& data) override;
    void Rew_Previus(TTempsUTC& t) override;
    void FF_Next(TTempsUTC& t) override;
    bool CalculaTiempos_Ruta(int leg, double toNext, TDifTemps& next, TDifTemps& end, float speed,
                             float) const override;
    DString Comentario_Tramo_2(int i, int) override;
    TDibIG* Imagen_Tramo_2(int i, int, int& fromWaypoint) override;
    bool Retorna_Extremos_Campo(TEnumCampo field, double& min, double& max, bool, int, int) override;
    bool Retorna_Val_Campo_Punto_2(TEnumCampo field, int i, int inLeg, TValCampo& value,
                                   TParamsRetValCampo& p) override;
    virtual bool Retorna_Val_Campo_Baliza(int i, TEnumCampo field, TValCampo& value, TParamsRetValCampo& p);

    // ---- As an element ----
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override {
        Pinta_(dc, sels);
    }
    void Pinta_Drag(IDCcoord& dc, const TPointIG& pointer, int index, int mode) override;
    void Hint_Elemento(THintElementoParams& p) override;
    void ApoyaSuelo(TAltServer& heights, int* missing) override;
    void Vacia() override;
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
               const char* options) override;
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr,
                     const char* options = nullptr) override;
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    bool Clonate(TParamsClonate& p) const override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    bool Modificado() const override;  // never the way that only the program has made and named
    void Set_Default_New_Name() override;
    void Nom__Elemento(DString& text) override;
    bool UnLoad() override;
    bool Visible_Modificable() override { return true; }
    bool Incre_Extremos(TRectCoord& r) override;
    TElementoGPS* GetSubObjeto(int i) override { return ElemN(i); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) override;
    int Dragable(int kind, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool alsoRoutes) override;
    int Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS* model, DString&,
                   unsigned short) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    bool Elimina_SubObjeto(int i) override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    int PuedeCopiarCortarPegarBorrar() override;
    size_t MemoriaUsada() override;
    bool GetElemTime(TTempsUTC& t) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Retorna_Val_Campo_Punto(TEnumCampo field, int i, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

private:
    // What lies before a waypoint.
    struct Progress {
        double metres;
        int points;
    };

    void ListChanged() override { ForgetDistances(); }
    const std::vector<Progress>& FromStart() const;
    int LegAtTime(const TTempsUTC& t) const;
    bool AlongLeg(int leg, double metres, TPuntoCoord& position, float& heading);
    void StyleLeg(TPolilineaCoords& path) const;
    void StyleLegs();
    void MeasureLegs();
    void InsertByHand(TBaliza& waypoint, int position);
    void CloseFaiTriangle();
    bool Lee_OZI(const DString& firstLine, TFicheroZKV& file, DString& error);
    bool Lee_RTE_Magellan(const DString& firstLine, TFicheroZKV& file, DString& error);
    bool Lee_GPX(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool Lee_TXT(const TStringNomFitx& file, DString& error);
    bool Guarda_RTE(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    bool BecomeFirstOf(VectorP<TRuta>& routes);

    mutable std::vector<Progress> fromStart_;  // empty while it is due
    std::unique_ptr<TPolilineaCoords> measuringLine_;
    TPuntoCoord rememberedStart_;
};
