#pragma once
#include "vectormaps/TVectorMapLoader.h"
#include "vectormaps/zones/TZonaMapa.h"

// The vector map that is held whole in memory and can be edited: an MPV file, or what was imported.
//
// To a zone it adds the attribute table beside a shapefile (row i belongs to feature i), queries on it, a
// layer for loose labels, and the cutting of a piece.
class TMapaVectorial : public TZonaMapa {
public:
    explicit TMapaVectorial(TElementoGPS* parent);
    ~TMapaVectorial() override;

    // ---- Files ----
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override;
    bool Lee_Vectores(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum,
                      DString& error, TMonitorProc* monitor, const char* options) override;
    bool GravateComo(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    // With `save` it is written under its own name, its table beside it.
    bool CreaTrozo(TMapaVectorialBase& source, const TRectCoord& rect, bool save, DString& error,
                   TMonitorProc* monitor) override;

    // ---- Its table ----
    // true without one
    bool Abre_DBF(const TStringNomFitx& file, TMonitorProc* monitor, DString& error, bool writable);
    void Actu_Atrubutos_DBF(TMonitorProc* monitor);
    // Shows the features whose rows make the formula odd; empty: all. False: it names no columns of the
    // table.
    bool SetQuery_DBF(const DString& formula, TMonitorProc* monitor);
    DString filter;  // the formula in force

    // ---- Of the file that a plug-in has read ----
    int sourceDatum = -1;  // -1: none, or not known
    TProyeccion sourceProjection;
    DString sourcePrj;  // the text that tells them to other programs

    // ---- Its features ----
    void Calcula_Escala();  // imposes the scale that its features suggest
    void Calcula_Escala_Labels();
    bool TieneGeocodes() const;  // a road has house numbers
    TCjtoPolilineasCoords* GetPolilineas() override { return &features; }
    bool Puede_Multi_Capas() const override { return !nombre.es_extension("shp"); }
    void Elimina_Capa(TCapaPolilineas* layer, bool withPolylines) override;
    bool Busca_Elemento_Capa(int layerId, TRectCoord& found, TElementoGPS*& first, TMonitorProc*) override;
    bool GetFirstPolyline(TCapaPolilineas* layer, int value, TPolylineInterator& cursor) override;
    bool GetNextPolyline(TPolylineInterator& cursor) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord& point) override;
    void ApoyaSuelo(TAltServer& heights, int* pending) override;
    bool Punto_Interior(const TPuntoCoord& point, float tolerance) override;
    void Pinta(IDCcoord& idc, int what, int& level) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;

    double labelScale = 0;  // pixels per metre from which its loose labels fit; 0: it has none

    // ---- Its road networks (roads/EditableMapRoads.cpp) ----
    TRedesMapa* GetRedesMapa() override { return networks_.get(); }
    TRedesMapa* CreaRed() override { return networks_.get(); }
    bool HayInfoRed() const override;
    // Empty ones that are filled aside while the present ones go on serving, and then take their place.
    std::unique_ptr<TRedesMapa> NewNetworks();
    void SetNetworks(std::unique_ptr<TRedesMapa> networks);
    void Vacia_RedM();
    void Vacia() override;
    void Cambia_Datums_Todo(int from, int to) override;
    long long Memoria_Estimada(bool recompute) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Busca_Objetos_en(const TPuntoCoord& point, float radius, VectorP<TElementoGPS>& found) override;

    // ---- While a plug-in keeps its file open, each change goes there at once (ImportedFile.cpp) ----
    bool SaveElement(TElementoGPS* element) override;
    bool DeleteElement(TElementoGPS* element, int interactive) override;
    void TeModifique(TeModifiqueParam* param = nullptr) override;

private:
    bool Import(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum, DString& error,
                TMonitorProc* monitor, const char* options);
    void CloseFile();  // that a plug-in keeps open
    bool TellFile();   // which features came and went; false: not all is written
    std::vector<TPolilineaCoords*> SaveFeatures(std::vector<TPolilineaCoords*> features);
    bool SaveShapefile(const TStringNomFitx& target, DString& error, TMonitorProc* monitor);
    bool ReadTable(const TStringNomFitx& file, TMonitorProc* monitor, DString& error);

    std::unique_ptr<TVectorMapLoader> loader_;  // only while it saves single features
    bool failedToSave_ = false;                 // ... one of which is still to be saved
    std::unique_ptr<TRedesMapa> networks_;
};
