#pragma once
#include <memory>
#include <span>
#include <vector>

#include "dem3d/relief/TRelieve.h"
#include "elements/GroundHeights.h"
#include "geo/index/BoxIndex.h"

class TCjtoCharts;

// The open elevation models: where the whole program asks for the height of the ground.
//
// It owns those that were opened as files, the finest first; behind them come the layers of open maps.
// Indexes count through both, and hold until the next change. The lists change on the main thread; any thread
// may ask meanwhile. A question costs what the models near the place cost. `wait`: as in TRelieve.
class TRelieves : public TElementoGPS, public GroundHeights {
public:
    explicit TRelieves(TElementoGPS* parent, TCjtoCharts* maps = nullptr);
    ~TRelieves() override;

    // ---- The lists (TRelieves.cpp) ----
    bool Anyade(TRelieve* relief, int index = -1);  // takes it over
    void Elimina(int index);                        // one of its own
    void Vacia() override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void SetMapLayers(std::vector<TRelieve*> layers);
    void Forget(TRelieve& gone);
    void Reordena_Petit_Gran();
    void Actu_Lista_Refs();  // also after a model has moved
    void Swap(int a, int b);
    int Numero() const override { return int(all_.size()); }
    int OwnCount() const { return int(own_.size()); }
    bool Existe(int index) const { return index >= 0 && index < Numero(); }
    TRelieve* operator[](int index) const;
    std::span<TRelieve* const> All() const { return all_; }
    TRelieve* Busca_Relieve(const TStringNomFitx& file) const;

    // ---- Heights (Terrain.cpp). The finest model with data at the place answers; -1: none ----
    int Localiza_Relieve_Punto(const TPuntoCoord& point, bool withHidden, bool wait = false) const;
    int Localiza_Relieve_Proy(const vector2D& projected, bool withHidden, int hint) const;
    float Altura__Punto(const TPuntoCoord& point, bool wait, float unknown,
                        TMonitorProc* monitor = nullptr) const;
    // Never waits: `status` and the answer are those of Tdem. `level`: the detail that is wanted, in metres.
    float HeightSoFar(const TPuntoCoord& point, int level, float unknown, int& status) const;
    float HeightAcrossHole(const TPuntoCoord& point, float unknown) const;  // as that of Tdem
    bool Punto_Cubierto(const TPuntoCoord& point) const;
    bool Rect_Cubierto(const TRectCoord&) const { return HasModels(); }
    bool Son_Todos_DEMS() const override;
    void Obten_Extremos_Alturas(float& low, float& high) const;
    bool Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const;
    double Resolucion_Minima_Actual() const;  // the finest cell in metres; -1: no grid
    long long Memoria_Total_Usada() const;

    // ---- Along lines (Terrain.cpp) ----
    // As those of Tdem, but each point is asked of the whole set.
    void Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line, double spacing,
                     bool aboveLine) const;
    void Apoya_Polilinea(TPolilineaCoords& line) const;
    // Where the ray from `start` through `through` first comes down to the ground; both in metres of
    // `projection`.
    bool Calcula_Punto_Colision(const vector3D& start, const vector3D& through, const TProyeccion& projection,
                                TPuntoCoord& hit) const;

    // ---- Merging (Merging.cpp) ----
    // All into one file, whose cells are 2^level times those of the first. `area` null: all of its own
    // models.
    bool Une_DEMS(const TStringNomFitx& target, DString& error, TMonitorProc* monitor, const TRectCoord* area,
                  int level);

    // ---- For the document ----
    bool HasModels() const override { return !all_.empty(); }
    float HeightAt(const TPuntoCoord& point, float unknown, TMonitorProc* monitor) override {
        return Altura__Punto(point, true, unknown, monitor);
    }
    float HeightNow(const TPuntoCoord& point, float unknown) override {
        return Altura__Punto(point, false, unknown);
    }
    void AppendProfile(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line) override {
        Apoya_Linea(from, to, line, 0, false);
    }
    void CancelaFiltros();  // all are coloured and shaded anew

    // ---- As an element: its children are its own models ----
    TRelieve* ElemN(int i) override { return i >= 0 && i < OwnCount() ? own_[size_t(i)].get() : nullptr; }
    bool TieneHijos() const override { return !own_.empty(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString&) override;
    void Cambia_Datums_Todo(int from, int to) override;
    bool Incre_Extremos(TRectCoord& rect) override;
    size_t MemoriaUsada() override { return size_t(Memoria_Total_Usada()); }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;
    bool Visible_Modificable() override { return false; }
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

private:
    void ListsChanged();
    void IndexExtents();
    std::span<const BoxIndex::Id> Near(const TPuntoCoord& point) const;  // ascending; until the next call
    const TRelieve* Answering(const TPuntoCoord& point, bool wait) const;

    TCjtoCharts* maps_;
    std::vector<std::unique_ptr<TRelieve>> own_;
    std::vector<TRelieve*> layers_, all_;
    BoxIndex extents_;      // degrees
    unsigned version_ = 0;  // of `extents_`; no two share it
};
