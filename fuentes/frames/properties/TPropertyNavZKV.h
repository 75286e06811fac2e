#pragma once
#include "base/DString.h"
#include "drawing/TFontIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// The bar above a property table: the element's name, and arrows to the elements before and behind it.
// Paints itself; its owner hands over what the mouse does, and shows the other element.
class TPropertyNavZKV {
public:
    TPropertyNavZKV();
    void SetNav(int indice, int numero);  // the element is the first (1) to the last of so many
    void Clear();
    void Paint(IDC& dc);

    // These answer whether the bar is to be painted again.
    bool MouseDown(const TPointIG& p);
    bool MouseMove(const TPointIG& p);
    bool MouseUp(const TPointIG& p, int& paso);  // -1 to the previous element, 1 to the next one, 0
    bool MouseLeave();

    DString nombre;

private:
    enum EZona { Desactivada = 0, Fuera = 1, Izquierda = 3, Derecha = 4 };
    EZona BuscaZonaXY(const TPointIG& p) const;
    void Pinta_Flecha(IDC& dc, const TRectIG& r, EZona zona, bool desactivada) const;

    int indice_ = 0, numero_ = 0;
    int pulsada_ = 0, encima_ = 0;
    bool primero_ = false, ultimo_ = false, boton_abajo_ = false;
    TRectIG r_izq_, r_der_;
    TFontIG f_nombre_, f_texto_;
};
