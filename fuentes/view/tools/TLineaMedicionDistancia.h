#pragma once
#include <memory>

#include "elements/TElementoGPS.h"
#include "geo/plane/TRectIG.h"
#include "geo/positions/TPuntoCoord.h"

class TRuta;

// The measuring line of the map view, with a box that tells its length and bearing. It is an element, so that
// it can be selected, shown in the properties, and dragged by its ends or its box.
class TLineaMedicionDistancia : public TElementoGPS {
public:
    enum State { Idle = -1, Armed, Measuring, Finished };
    enum Part { StartPoint = 1, EndPoint, Box };

    TLineaMedicionDistancia();
    ~TLineaMedicionDistancia() override;

    State state = Idle;
    TPuntoCoord start, end;
    const std::unique_ptr<TRuta> route;  // of two waypoints, once it is finished

    void Start() { state = Armed; }
    void Cancel() { state = Idle; }
    void Init(const TPuntoCoord& first);
    bool MoviendoMouse(const TPuntoCoord& place);  // true: the end has followed
    void Fin(IDCcoord& dc, const TPuntoCoord& last);
    void Obten_Str(DString& text, bool withPoints) const;

    void Pinta(IDCcoord& dc) { Pinta_Elemento(dc, nullptr, nullptr); }
    void PintaMouseMove(IDCcoord& dc, const TPointIG& mouse);  // the rubber line, while it is measured
    bool Localiza(IDCcoord& dc, const TPointIG& pixel, int& part) const;

    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override;
    void Nom__Elemento(DString& text) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool Incre_Extremos(TRectCoord& area) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) const override;
    int GetComandaCampo(TEnumCampo field, DString& param) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void Cambia_Datums_Todo(int from, int to) override;
    void TeModifique(TeModifiqueParam* = nullptr) override;
    int Dragable(int kind, int) override { return kind == 1; }
    bool Desplaza_a(TPuntoCoord& place, int part, EMoveFlags flags) override;
    void Pinta_Drag(IDCcoord& dc, const TPointIG& pixel, int part, int) override;

private:
    void CreaRuta();
    void Pinta_Cuadro_Datos(IDCcoord& dc, const TPointIG& a, const TPointIG& b, bool atAnchor);

    TPuntoCoord anchor_;  // of the box
    TRectIG box_;         // as it was last painted; empty: it wasn't
    bool fillingRoute_ = false;
};
