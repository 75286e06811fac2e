#pragma once
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/TMapaVectorialBase.h"

class TFicheroThreaded;
class TRuta;

// A drawing that is held whole in memory: polygons, lines and points with their layers. Outlines of map
// products, airspaces and the user's own vector maps are such zones.
//
// Its own file is ZNA, or MPV for a map (docs/map-formats.md); it also reads DBX, OpenAir and GML files.
// Coordinates are on the internal datum once it is read. A failed read leaves it empty, and a failed write
// leaves the old file.
class TZonaMapa : public TMapaVectorialBase {
public:
    explicit TZonaMapa(TElementoGPS* parent, TTipoObjetoGPS type = OBJ_MapZone);
    ~TZonaMapa() override;

    // ---- Files (ZoneFile.cpp) ----
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override;
    bool Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                      TPolilineaCoords& border, bool forIndex) override;
    bool GravateComo(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    bool Exporta_Vectorial(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                           TProyeccion projection, int exportDatum);
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool NombreElemNatural() const override { return !RequierePreguntarProy(nombre); }
    bool RequierePreguntarProy(const TStringNomFitx& file) const override;

    // ---- Its content (TZonaMapa.cpp) ----
    void Vacia() override;
    bool EsVacia() const override { return !features.Numero(); }
    bool VectorialEditable() const override { return true; }
    int Numero() const override { return features.Numero(); }
    TElementoGPS* ElemN(int i) override { return features.lineas.Existe(i) ? &features[i] : nullptr; }
    long long Numero_Puntos(float scale) const;  // those painted at that scale; 0: all
    TCapasPolilineasMain* GetCapas() override { return &features.capas; }
    TCapasPolilineas* GetNiveles() override {
        return features.niveles.TieneHijos() ? &features.niveles : nullptr;
    }
    long long Memoria_Estimada(bool recompute) override;
    void Importa_Poligono_Ruta(const TRuta& route);
    // for the road networks of its file; null: it has no use for them
    virtual TRedesMapa* CreaRed() { return nullptr; }
    void Append(const TZonaMapa& other);
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) override;
    void TeModifique(TeModifiqueParam* param = nullptr) override;
    bool Modificado() const override;
    void TeGuarde() override;
    void Cambia_Datums_Todo(int from, int to) override;

    // ---- Extent, scale and projection ----
    void Crea_Rects(TMonitorProc* monitor) override;
    bool Incre_Extremos(TRectCoord& rect) override;
    double Escala() const;  // pixels per metre
    double Escala_Mpix() const override;
    void Set_Escala_Mpix(double metresPerPixel) override;
    bool TieneEscalaImpuesta() const override;
    const TProyeccion& Proyeccion_Display() const override { return features.proyeccion; }
    const TProyeccion& Proyeccion_Base() const override { return features.proyeccion; }
    void Set_Proyeccion_Display(const TProyeccion& projection) override { features.proyeccion = projection; }
    void Reproyecta(const TProyeccion& projection) override;

    // ---- Painting and searching ----
    void Pinta(IDCcoord& idc, int what, int& level) override;
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) override;
    void Hint_Elemento(THintElementoParams& params) override;
    void Localiza_Polilinea(const TPuntoCoord& point, TDatosBuscarPunto& search, float tolerance,
                            float scale) override;
    bool Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) override;

    // ---- Addresses (ZoneAddresses.cpp) ----
    bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                          unsigned short projection, float scale, float) override;
    int Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                         DString& next, const TPuntoCoord& reference) override;

    // ---- In the data tree ----
    bool TieneHijos() const override { return true; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;

    TCjtoPolilineasCoords features{this};
    TRectCoord extent;         // of the features; before they are read, what the header says
    TPolilineaCoords outline;  // may be empty

protected:
    // By the extension; any but "ZNA" for its own format.
    bool ReadFile(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                  bool forIndex);

    double imposedScale_ = 0;  // pixels per metre; 0: none

private:
    bool Lee__ZNA(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                  bool forIndex);
    bool ReadHeader(TFicheroZKV& file, EProyeccion& form, DString& error, TMonitorProc* monitor,
                    bool forIndex);
    bool ReadPlace(TFicheroZKV& file, EProyeccion& form, DString& error);
    bool ReadLayers(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool forIndex);
    bool Lee_Poligonos(TFicheroZKV& file, EProyeccion form, TMonitorProc* monitor);
    bool ReadNetworks(TFicheroThreaded& file, int fileDatum, TMonitorProc* monitor);
    bool ReadForeign(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly);
    void ReadAddressIndex(TFicheroZKV& file, const TStringNomFitx& name);
    bool WriteAddressIndex(TFicheroZKV& file, DString& error);
    void WriteHeader(TFicheroZKV& file, int version);
    bool Guarda_Poligonos(TFicheroZKV& file, int version, TMonitorProc* monitor) const;

    mutable double computedScale_ = 0;
    unsigned memoryEstimate_ = 0;
    int fileVersion_ = 0;
    // Of the file, written back as read.
    uint8_t flagB_ = 0;
    bool flagC_ = true;
};
