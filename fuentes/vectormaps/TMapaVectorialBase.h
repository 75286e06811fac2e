#pragma once
#include <memory>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "polylines/layers/MapOfLayers.h"

class TCapaPolilineas;
class TCapasPolilineas;
class TCapasPolilineasMain;
class TCjtoPolilineasCoords;
class TGeoCode;
class TIndiceGeoCodesMPVF;
class TPolilineaCoords;
class TRedesMapa;
struct TDatosBuscarPunto;

// Walks over the polylines of one layer: see GetFirstPolyline.
struct TPolylineInterator {
    TPolylineInterator();
    ~TPolylineInterator();

    TPolilineaCoords* polyline = nullptr;     // the current one
    std::unique_ptr<TPolilineaCoords> owned;  // holds it, for maps that make it for the walk
    int index = -1, cell = -1;
    TCapaPolilineas* layer = nullptr;
    int value = 0;
};

// The vector data of a map, of any kind: what a map element asks of it without knowing which.
//
// Lee_Cabecera reads enough to place the map, Lee_Vectores the rest. Scales are metres per pixel. The
// defaults are those of a map that can't be edited and has neither roads nor addresses.
class TMapaVectorialBase : public TElementoGPS, public MapOfLayers {
public:
    TMapaVectorialBase(TTipoObjetoGPS type, TElementoGPS* parent);
    ~TMapaVectorialBase() override;

    // ---- Reading ----
    // `border` gets the map's outline, when it has one. `forIndex`: it will never be painted.
    virtual bool Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                              TPolilineaCoords& border, bool forIndex) = 0;
    virtual bool Lee_Vectores(const TStringNomFitx& file, const TProyeccion& projection, int fileDatum,
                              DString& error, TMonitorProc* monitor, const char* options);
    virtual bool Lee_VLAY(const TStringNomFitx& file, DString& error);  // the styles of its layers
    virtual bool SetLanguage();  // false: it lacks the program's, and takes its first one

    // ---- What it is ----
    virtual bool EsVacia() const = 0;
    virtual bool EsFast() const { return false; }
    virtual bool VectorialEditable() const { return false; }
    virtual bool Puede_Canviar_Datum() const { return true; }
    virtual bool Puede_Multi_Capas() const { return true; }
    virtual bool PuedeExportarTrozo() const { return true; }
    virtual bool Pintable3D(bool /*asScene*/) const { return paintable3D; }
    virtual long long Memoria_Estimada(bool recompute) = 0;

    // ---- Scale and projection ----
    virtual double Escala_Mpix() const = 0;
    virtual void Set_Escala_Mpix(double metresPerPixel) = 0;
    virtual bool TieneEscalaImpuesta() const { return false; }
    virtual float GetFarZoomLevel() const { return -1; }
    virtual int GetNumLevels() const { return -1; }
    virtual const TProyeccion& Proyeccion_Display() const = 0;
    virtual const TProyeccion& Proyeccion_Base() const = 0;
    virtual void Set_Proyeccion_Display(const TProyeccion&) {}
    virtual void Reproyecta(const TProyeccion&) {}
    virtual void Crea_Rects(TMonitorProc*) {}

    // `level`: as TMapa::levelToDraw.
    virtual void Pinta(IDCcoord& idc, int what, int& level) = 0;

    // ---- Layers and polylines ----
    TMapaVectorialBase* VectorData() override { return this; }
    virtual TCapasPolilineasMain* GetCapas() = 0;
    virtual TCapasPolilineas* GetNiveles() { return nullptr; }
    virtual TCjtoPolilineasCoords* GetPolilineas() { return nullptr; }  // of a map held in memory
    virtual void Elimina_Capa(TCapaPolilineas* /*layer*/, bool /*withPolylines*/) {}
    virtual void ResetPtrCapas() {}  // its layers were replaced
    virtual void ExportaCapa(TCjtoPolilineasCoords& /*target*/, int /*layerId*/, TMonitorProc*) {}
    virtual bool Busca_Elemento_Capa(int /*layerId*/, TRectCoord& /*extent*/, TElementoGPS*& /*first*/,
                                     TMonitorProc*) {
        return false;
    }
    virtual bool GetFirstPolyline(TCapaPolilineas* /*layer*/, int /*value*/, TPolylineInterator&) {
        return false;
    }
    virtual bool GetNextPolyline(TPolylineInterator&) { return false; }
    virtual void Localiza_Polilinea(const TPuntoCoord&, TDatosBuscarPunto&, float /*tolerance*/,
                                    float /*scale*/) {}
    bool Punto_Interior(const TPuntoCoord&, float) override { return false; }
    // This empty map becomes the part of another one inside the rectangle.
    virtual bool CreaTrozo(TMapaVectorialBase& /*source*/, const TRectCoord&, bool /*save*/,
                           DString& /*error*/, TMonitorProc*) {
        return false;
    }
    TStringNomFitx GetPathIcons() override;
    void SetPathIcons(const TStringNomFitx& path);

    // ---- Roads, addresses and points of interest ----
    virtual bool HayInfoRed() const { return false; }
    virtual bool HayPOIs() const { return false; }
    virtual bool HayPOIsIndex() const;
    virtual bool HayInfoGeocoding() const;
    virtual bool GetAdvGeocodingCaps() const;  // its address index has areas
    virtual TRedesMapa* GetRedesMapa() { return nullptr; }
    virtual bool GetNetCategory(const TPuntoCoord&, int& /*category*/) { return false; }
    virtual bool Selecciona_Elemento_Red(const TPuntoCoord&, int) { return false; }
    virtual bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                                  unsigned short projection, float scale, float heading) = 0;
    virtual int Geocode_a_Coords(const TGeoCode& /*address*/, VectorP<TGeoCode>& /*results*/, int /*flags*/,
                                 int /*limit*/, DString& /*error*/, const TPuntoCoord& /*near*/) {
        return 0;  // the number found
    }
    void ClearGeocodeCache();
    const char16_t* GetCountryKeyboard() const;                            // null without an address index
    void GetCategoriesPOIS(int flags, VectorP<TElementoGPS>& categories);  // appends, and sorts by name
    virtual void GetProximityPOIS(const TPuntoCoord&, int /*category*/, const DString& /*text*/,
                                  VectorP<TGeoCode>&, VectorP<TElementoGPS>&, TMonitorProc*) {}

    DString description, secondText;
    int datum = -1;  // of its coordinates; -1: none
    int flags = 0;   // MapKind; bit 0: its road network is valid
    bool noEditableZones = false;
    bool paintable3D = false;
    bool automaticLabels = true;
    bool wantsRects = true;  // Crea_Rects does its work, and the map element takes its extent from it
    std::unique_ptr<TIndiceGeoCodesMPVF> addressIndex;  // null: none

    TTempsUTC creationDate;
    double creationValue = 0;
    DString creationText;

    int internationalId = 0, seriesId = 0;
    VectorS<DString> languages{0, 5};
    int language = 0;                       // among them
    VectorS<DString> countries{0, 4};       // in its first language
    VectorS<DString> localCountries{0, 4};  // in `language`
};

// The features of a map's layer. `target` null: into a copy of that layer.
bool Copia_Polilineas_Por_Capa(TMapaVectorialBase* map, TCapaPolilineas* source, TCjtoPolilineasCoords* set,
                               TCapaPolilineas* target);
