#pragma once
#include "polylines/feature/TPolilineaCoords.h"

// One road that leaves a junction.
struct TAlternativaRuta {
    DString Texto;               // its number, length, name and speed
    TPolilineaCoords Polilinea;  // from the junction on
    TPuntoCoord Nodo_Fin;
    int Id_Nodo = -1;  // of its far end
    int category = 0;  // RoadCategory
    bool preferred = false;
    DString Senyal;  // its signpost

    DString Kilometres() const;  // how long the road is, with more decimals for a short one
    void Pinta(IDCcoord& idc, bool highlighted);
    bool Calcula_PuntFin(IDCcoord& idc, TPointIG& start, TPointIG& tip) const;  // of its arrow; false: none
};

// The roads that leave one place of the road network, for the user to pick one. Each is painted as a thin
// line with an arrow.
class TAlternativasRuta : public TElementoGPS {
public:
    TAlternativasRuta() : TElementoGPS(OBJ_Other, nullptr) {}

    VectorP<TAlternativaRuta> Alternativas{10, 10, true};
    TPuntoCoord Nodo;
    int Senyalado = -1;    // the highlighted one
    int Num_Vias = 0;      // that meet there, also those that may not be taken
    int Via_Origen = -1;   // the node; -1: the place lies on a link
    int Id_Excluido = -1;  // a node that is never preferred

    void Pinta(IDCcoord& idc);
    int Busca(IDCcoord& idc, const TPointIG& pixel) const;       // whose arrow points there; -1: none
    bool Pinta_MouseOver(IDCcoord& idc, const TPointIG& pixel);  // highlights it; true: repaint the view
    void SetSenyaladoPrioritario();
    void Convierte_Datum(int from, int to);

    void Vacia() override;
    void ApoyaSuelo(TAltServer& heights, int* pending) override;
    bool GetCoordsView(int, TPuntoCoord& point, float& heading, bool& unturned, float& speed,
                       EPreferedPosView& place, int, float& zoom) override;
};
