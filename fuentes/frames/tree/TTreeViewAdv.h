#pragma once
#include <functional>
#include <memory>
#include <vector>

#include <wx/timer.h>

#include "drawing/TFontIG.h"
#include "elements/lifetime/RefElemento.h"
#include "vcl/controls/TextControls.h"
#include "vcl/lists/TreeView.h"
#include "vcl/painting/TPaintBox.h"

// A tree of elements that paints itself: rows of any height with a check box, an icon and a tool button.
//
// It stands in for a plain tree of the control layer, which it hides. What happens in it reaches the handlers
// of the plain tree, with the same points; the nodes of those events lead here by BuscaNodeVCL. The callbacks
// say how each row looks. Main thread only.

class TScrollBar;
class TTreeViewAdv;

// A node belongs to the one above it.
class TTreeNodeAdv {
public:
    enum { Fila = 0, Texto = 2 };       // parts, for DisplayRect
    enum { SinCheck, Marcado, Vacio };  // of the check box

    TTreeNodeAdv* iGetParent() const;  // null for those at the top
    TElementoGPS* iGetData() const { return elemento_; }
    const DString& iGetText() const { return texto_; }
    void iSetText(const DString& texto);
    const std::vector<std::unique_ptr<TTreeNodeAdv>>& Hijos() const { return hijos_; }
    int Indice() const;  // among its brothers

    // The rows above and below it, whether or not they are scrolled away; null at the ends.
    TTreeNodeAdv* GetPrevVisible() const;
    TTreeNodeAdv* GetNextVisible() const;
    TTreeNodeAdv* GetNextChild(const TTreeNodeAdv* hijo) const;  // of this one's children
    TRectIG DisplayRect(int parte) const;  // in the paint box; all 0 when it isn't shown
    bool Expandido() const { return expandido_; }
    void Expand(bool abre = true);  // asks and tells the plain tree's handlers

    void Set_Check(int estado);
    int Check() const { return check_; }
    bool con_hijos = false;      // can be opened: its children are added then, or are there
    bool herramienta = false;    // has a tool button
    bool por_describir = false;  // OnDescribe is asked for all this once the node is listed

private:
    friend class TTreeViewAdv;
    TTreeNodeAdv(TTreeViewAdv& arbol, TTreeNodeAdv* padre) : arbol_(arbol), padre_(padre) {}
    TTreeNode& Plano();  // stands for it in the plain tree's events

    TTreeViewAdv& arbol_;
    TTreeNodeAdv* padre_;
    RefElemento elemento_;
    DString texto_;
    std::vector<std::unique_ptr<TTreeNodeAdv>> hijos_;
    std::unique_ptr<TTreeNode> plano_;
    int check_ = SinCheck;
    int mostrados_ = 0;  // children that are listed; more wait behind a line that says so
    bool expandido_ = false;
};

class TTreeViewAdv : public TvclObject {
public:
    TTreeViewAdv();
    ~TTreeViewAdv() override;
    void Init(TTreeView& plano);  // makes its paint box and scroll bar beside the plain tree
    void ActivaAdv(bool pintado);

    // How rows look. `estado`: 1 selected, 2 under the mouse. OnDrawItemAdv answers whether it has painted
    // the row; the brush is that of its background.
    std::function<bool(IDC& dc, TTreeNodeAdv& n, int estado, const TRectIG& fila, const TRectIG& texto,
                       TColorIG& fondo)>
        OnDrawItemAdv;
    std::function<void(TTreeNodeAdv& n)> OnDescribe;
    std::function<int(TTreeNodeAdv& n)> OnGetItemHeight;                // -1: the usual one
    std::function<TDibIG*(TTreeNodeAdv& n, int& icono)> OnGetNodeIcon;  // a picture, or a number in the skin
    std::function<int(TTreeNodeAdv& n)> OnGetDrawItemMode;              // 1 icons, 2 check boxes
    std::function<void(TTreeNodeAdv& n, bool exclusivo)> OnChecked;     // exclusivo: Ctrl was held
    std::function<void(TTreeNodeAdv& n, int boton)> OnToolClick;
    std::function<void(IDC& dc, const TRectIG& area)> OnPostDraw;

    // Nodes. The top ones have no parent (null).
    TTreeNodeAdv* Anyade(TTreeNodeAdv* padre, const DString& texto, TElementoGPS* e);
    void Vacia(TTreeNodeAdv* padre);  // deletes its children
    const std::vector<std::unique_ptr<TTreeNodeAdv>>& Raices() const { return raiz_->hijos_; }
    TTreeNodeAdv* GetNodeAt(int x, int y);
    TTreeNodeAdv* BuscaNodeVCL(const TTreeNode* plano) const;
    void Cambiado();  // heights, children or what is open: rows are placed anew

    // Selection
    int iGetSelectionCount() const { return int(seleccion_.size()); }
    const std::vector<TTreeNodeAdv*>& Seleccion() const { return seleccion_; }
    bool Seleccionado(const TTreeNodeAdv* n) const;
    void iSetSelected(TTreeNodeAdv* n, bool avisa, bool anyade = false);  // and shows it; null: none
    TTreeNodeAdv* Foco() const { return foco_; }
    void Muestra(TTreeNodeAdv* n);  // opens what is above it, and scrolls there

    TTreeNodeAdv* iGetTopItemA();  // the first row in sight
    void iSetTopItemA(TTreeNodeAdv* n);
    void Edita(TTreeNodeAdv* n);  // its text, in place
    void BeginDrag(const DString& texto);
    void Invalidate();
    void SetFocus();
    TControl* GetVControl() const;  // the one that shows the tree
    TPaintBox* Caja() const { return caja_; }
    bool Tecla(int tecla, TShiftState teclas);  // true: it was for the tree

    static constexpr int pagina = 500;  // so many children are listed at a time
    bool seleccion_multiple = true, solo_lectura = false, animaciones = true;
    bool expandido_defecto = false;  // new nodes are open
    int opacidad = 128;              // of the selection, up to 255
    DString texto_mas = "%d";        // of the line that stands for children not listed yet
    TFontIG f_titulo, f_texto;       // of high rows, and of all others

private:
    friend class TTreeNodeAdv;
    struct TFila {
        TTreeNodeAdv* nodo;  // of the line for more children: the one above them
        int y, alto, nivel;
        bool mas;
    };
    struct TSitios {  // of the parts of a row
        TRectIG fila, flecha, check, icono, texto, boton;
    };

    void Coloca();
    void Coloca_Hijos(TTreeNodeAdv& n, int nivel, int& y);
    int Busca_Fila(const TTreeNodeAdv* n);
    int Fila_En(int y);
    TSitios Sitios(const TFila& f) const;
    bool Abierto(const TTreeNodeAdv& n) const { return n.expandido_ || (&n == anima_ && cerrando_); }
    void Actu_Scroll();
    void Desplaza(int y);
    void Olvida(const TTreeNodeAdv& n);

    void Pinta(TvclObject*);
    void Pinta_Fila(IDC& dc, const TFila& f, int dy);
    void OnBarra(TvclObject*);
    void OnMouseDown(TvclObject*, TMouseButton boton, TShiftState teclas, int x, int y);
    void OnMouseMove(TvclObject*, TShiftState teclas, int x, int y);
    void OnMouseUp(TvclObject*, TMouseButton boton, TShiftState teclas, int x, int y);
    void OnMouseLeave(TvclObject*);
    void OnDblClick(TvclObject*);
    void OnContextPopup(TvclObject*, const TPointIG& p, bool& hecho);
    void OnDragOver(TvclObject*, TvclObject* origen, int x, int y, TDragState estado, bool& acepta);
    void OnDragDrop(TvclObject*, TvclObject* origen, int x, int y);
    void OnEndDrag(TvclObject*, TvclObject* destino, int x, int y);
    void OnEditExit(TvclObject*) { Acaba_Edicion(true); }
    void OnEditKey(TvclObject*, unsigned short& tecla, TShiftState);
    void Acaba_Edicion(bool guarda);
    void Muestra_Entero(TTreeNodeAdv* n);
    void Raton(eTipoEventos tipo, TShiftState teclas, int x, int y);  // to the plain tree
    bool Avisa(eTipoEventos tipo, TTreeNodeAdv* n, const DString& texto = {});
    void Pulsa(TTreeNodeAdv& n, TShiftState teclas);
    void Empieza_Animacion(TTreeNodeAdv& n, bool cierra);
    double Avance() const;  // of the animation, from 0 to 1

    TTreeView* plano_ = nullptr;
    wxWeakRef<TPaintBox> caja_;
    wxWeakRef<TScrollBar> barra_;
    wxWeakRef<TEdit> edit_;
    std::unique_ptr<TTreeNodeAdv> raiz_;
    std::vector<TFila> filas_;
    bool colocadas_ = false;
    bool por_pintar_ = false;  // the window knows it
    int scroll_ = 0, alto_ = 0;

    std::vector<TTreeNodeAdv*> seleccion_;
    TTreeNodeAdv *foco_ = nullptr, *ancla_ = nullptr, *encima_ = nullptr;
    TTreeNodeAdv* al_soltar_ = nullptr;   // becomes the only selected one, unless it is dragged
    TTreeNodeAdv* por_editar_ = nullptr;  // was clicked again
    TTreeNodeAdv *editado_ = nullptr, *boton_pulsado_ = nullptr;
    TPointIG raton_;

    TTreeNodeAdv* anima_ = nullptr;  // whose children slide in or out
    bool cerrando_ = false;
    bool derecho_en_vacio_ = false;  // pressed below the last node: the selected one's menu isn't meant
    double inicio_ = 0;
    wxTimer reloj_, reloj_edicion_;
};
