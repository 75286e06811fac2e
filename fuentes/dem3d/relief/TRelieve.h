#pragma once
#include <memory>

#include "dem3d/grid/Tdem.h"
#include "maps/element/TMapa.h"

class TRelieves;

// An open elevation model: a map that shows the grid which it owns, and hands most questions to it.
//
// One without a grid answers no heights and can't be saved. `wait`: for tiles that are still being read;
// without it the answer may be a coarser height, or `unknown`.
class TRelieve : public TMapa {
public:
    explicit TRelieve(TElementoGPS* parent = nullptr);
    ~TRelieve() override;

    // ---- Files ----
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
               const char* options) override;
    bool Lee_DEM(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                 const char* options);
    bool GravateComo(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                     const char* options) override;
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool RequierePreguntarProy(const TStringNomFitx& file) const override { return file.es_extension("TXT"); }
    bool NombreElemNatural() const override { return !nombre.es_extension("TXT"); }
    void Vacia() override;
    bool Es_Vacio() const override { return !grid; }
    bool Modificado() const override { return bits.modificado || (grid && grid->Modificado()); }
    void TeGuarde() override;

    // ---- The terrain ----
    float MeanCell() const { return grid ? grid->meanCell : 0; }
    float Calcula_Altura_Punto(const TPuntoCoord& point, float unknown, bool wait,
                               TMonitorProc* monitor) const;
    bool Punto_Pertenece(const TPuntoCoord& point, bool withMargin, bool excludeHoles) const;
    void Obten_Extremos_Alturas(float& low, float& high);
    bool Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const;
    bool Exporta_subDEM(const TRectCoordi& rect, Tdem& target, int budget, TMonitorProc* monitor,
                        DString& error) const;
    void Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line, double spacing,
                     bool aboveLine) const;
    void Apoya_Polilinea(TPolilineaCoords& line) const;
    // down to sea level inside it
    void Modifica_Alturas_Zona(TPolilineaCoords& polygon, TMonitorProc* monitor);
    size_t MemoriaUsada() override { return size_t(Memoria_Total_Usada()); }
    long long Memoria_Total_Usada() const { return grid && grid->InMemory() ? grid->Tamanyo_Memoria() : 0; }
    bool Editable() const { return false; }
    bool Pendiente_Regenerar() const { return false; }

    // ---- As a map and an element ----
    TRelieve* AsRelieve() override { return this; }
    bool Crea__TDib(DString& error, bool inBackground, TMonitorProc* monitor, const char* options) override;
    void Pinta_Vect(IDCcoord& idc, const Tdem::Covers& another);
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* params, TTElementoGPS_Sels* selection) override;
    void Cambia_Datums_Todo(int from, int to) override;
    using TMapa::Incre_Extremos;
    bool Incre_Extremos(TRectCoord& rect) override { return grid && grid->Incre_Extremos(rect); }
    void Nom__Elemento(DString& text) override;
    void Hint_Elemento(THintElementoParams& params) override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Retorna_Val_Campo_Coord(TEnumCampo field, const TPuntoCoord* point, TValCampo& value,
                                 TParamsRetValCampo& params);
    bool Aceptas_Drag(TElementoGPS&, bool) override { return false; }
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

    std::unique_ptr<Tdem> grid;     // may be null
    TRelieves* listedIn = nullptr;  // the set that asks it for heights

private:
    void DropGrid();
};
