#pragma once
#include <functional>

#include "base/Vectors.h"
#include "drawing/TFontIG.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/plane/TRectIG.h"

// A table of properties that paints itself: one row a field, with its name on the left and its value on the
// right of a splitter, in groups that fold.
//
// It knows neither windows nor documents. The owner adds the rows depth first, calls Done, paints the table
// into a paint box, hands over what mouse and keys do there, and acts on the answers. Places are pixels of
// the paint box; those of rows are right from one painting to the next change.

class IDC;
struct TColorIG;
enum TEnumCampo : int;

enum EZonasPropertyItem {
    ZPI_Fuera = 0,
    ZPI_Nombre = 1,  // or the row outside of the other zones
    ZPI_Valor = 2,
    ZPI_Flecha = 3,  // of a group
    ZPI_Borrar = 4,
    ZPI_Check = 5,
    ZPI_Editar = 6,  // also the face of a button row
};

// What a release of the mouse asks for.
enum EAccionPropiedad { AP_Ninguna = 0, AP_Check = 1, AP_Editar = 2, AP_Borrar = 3, AP_Enlace = 4 };

class TPropertyItemZKV {
public:
    // Paints a value that is no text.
    using TPinta = std::function<void(TEnumCampo campo, TElementoGPS* e, IDC& dc, const TRectIG& r,
                                      const TColorIG& fondo, const TColorIG& tinta)>;

    DString nombre, valor;
    DString texto_completo;  // behind a shortened one, as hint of the value
    DString texto_visible;   // shown instead of `valor`
    DString hint;            // of the name
    TEnumCampo campo{};
    int alto_fila = -1, alto_linea = -1;  // -1: as usual
    int nivel = 0;
    bool editable = false, expandido = false;
    bool borrable = false;  // its value can be cleared
    bool boton = false, titulo = false, enlace = false;
    bool name_cut = false;   // when it was last painted
    bool con_valor = false;  // there is a value to show
    RefElemento elemento;
    TPinta pinta;
    int check = 0;   // 1 ticked, 2 not, 0 no check box
    int oculto = 0;  // 1: the value is hidden until it is clicked, 2: it was

    DString GetValue() const;  // what is shown as the value
    EZonasPropertyItem PuntoInterior(const TPointIG& p) const;

    TRectIG r_fila, r_valor, r_flecha, r_borrar, r_check{0, 0, 0, -10000}, r_editar;
    TPropertyItemZKV *siguiente = nullptr, *hijo = nullptr, *padre = nullptr;  // set by Done
};

class TPropertyTableZKV {
public:
    TPropertyTableZKV();

    TPropertyItemZKV& AddItem(int nivel);
    void Done();  // after the last row
    void Clear();
    VectorP<TPropertyItemZKV>& Items() { return items_; }

    void Paint(IDC& dc);
    void Resize(const TRectIG& r);  // the splitter goes to the middle

    // These answer whether the table is to be painted again. expande: 1 a group was opened, -1 closed.
    bool MouseDown(const TPointIG& p, TEnumCampo& campo, int& expande);
    bool MouseMove(const TPointIG& p, bool pulsado, int& cursor);  // cursor: 1 moves the splitter, 2 a link
    bool MouseUp(const TPointIG& p, TEnumCampo& campo, int& accion);
    bool MouseLeave();
    bool MouseWheel(int giro);
    bool KeyArrow(int paso);  // selects another row, and scrolls to it

    bool SetSelected(TEnumCampo campo);  // opens the groups around it; false: no such row
    TEnumCampo GetSelected() const;      // -1: none
    bool GetSelectedEx(TEnumCampo& campo, TRectIG& valor, RefElemento& e) const;  // where its value stands
    const TPropertyItemZKV* Seleccionada() const { return sel_; }
    DString GetSelValue() const;
    bool IsSelectEditable() const;  // in place

    void DoShowHint(DString& texto) const;  // of what is under the mouse
    bool Item_Visible(const TPropertyItemZKV& item) const;
    TColorIG Color_Background() const;

    int scroll = 0;     // pixels above the first one seen
    int contenido = 0;  // height of all rows, known after painting

private:
    struct Fila;  // the row that is being painted
    void Coloca(IDC& dc, TPropertyItemZKV& item, int y, Fila& f) const;
    void Pinta_Fila(IDC& dc, TPropertyItemZKV& item, int& y);
    void Pinta_Nombre(IDC& dc, TPropertyItemZKV& item, Fila& f);
    void Pinta_Valor(IDC& dc, TPropertyItemZKV& item, const Fila& f);
    void Pinta_Botones(IDC& dc, TPropertyItemZKV& item, Fila& f);
    void Pinta_Marco(IDC& dc, const TPropertyItemZKV& item, const TRectIG& fila, int& y);
    bool Pulsada(const TPropertyItemZKV& item, EZonasPropertyItem zona) const;
    TPropertyItemZKV* Busca_XY(const TPointIG& p, EZonasPropertyItem& zona);
    bool En_Divisor(const TPointIG& p) const { return std::abs(p.x - divisor_) <= 3; }

    VectorP<TPropertyItemZKV> items_{100, 100};
    VectorP<TPropertyItemZKV> antes_{100, 100};  // before Clear: they know where rows stand
    int divisor_ = 100;
    bool moviendo_divisor_ = false;
    bool divisor_elegido_ = false;  // the user has put it there
    int nivel_max_ = 0;             // 0: no groups
    bool marco_ = false;            // a frame around rows has begun
    int marco_y_ = 0;
    int scroll_pintado_ = 0;  // the rows' places are those of this one
    TRectIG cliente_;
    TPropertyItemZKV *sel_ = nullptr, *encima_ = nullptr;
    EZonasPropertyItem zona_encima_ = ZPI_Fuera;
    EZonasPropertyItem pulsada_ = ZPI_Fuera;  // what the button went down on, in the selected row
    TFontIG f_nombre_, f_grupo_, f_valor_, f_enlace_;
};
