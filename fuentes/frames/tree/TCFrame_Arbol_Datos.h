#pragma once
#include <functional>
#include <set>
#include <string>

#include "elements/lifetime/RefElemento.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "vcl/toolkit/DesktopTheme.h"

class TFrame_Arbol_Datos;
class TTreeNodeAdv;
class TVisor_VarnoGPS;

// The data panel: the tree of all open data, or of any element that somebody gives it.
//
// It keeps its nodes in step with the elements and the selection in step with the window. Main thread only.
class TCFrame_Arbol_Datos : public TFrameFlotante {
public:
    ~TCFrame_Arbol_Datos() override;
    void Construct() override;
    void Closing() override;
    void RememberOpenNodes();  // for the next start
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 4; }
    void GetRecomendedSizes(int& width, int& height) override { width = ScaledForText(310), height = 400; }
    TFrame* GetFrame() override;

    // Before Construct or Init: who hears which element was selected, instead of the whole window.
    std::function<void(TElementoGPS*)> onSelectionChange;
    bool multipleSelection = true, solo_lectura = false;  // solo_lectura: names can't be changed

    void Init(TVisor_VarnoGPS* view, TElementoGPS* root);  // null: all open data
    void Selecciona_Elemento(TElementoGPS& e);             // and shows it

    void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) override;
    void Set_Seleccionado(TElementoGPS& e, long long sub) override;
    void InvalidateAll(const TTipoInvalidate*) override;
    void Actu_Paneles_Nocturno() override;
    bool DropFiles(TDragDropDataZKV& data) override;
    bool DragOver(TDragDropDataZKV& data) override;
    bool ExecKeyDownUp(int& key, bool pressed) override;  // with the bits of Keys.h

    // For the frame
    bool StartDrag(TTreeNodeAdv& n, bool ctrl);  // whether its element may be dragged
    void OnSelChange(TTreeNodeAdv* n);
    void OnExpanding(TTreeNodeAdv& n, bool& allow);
    void OnExpanded(TTreeNodeAdv& n);
    void OnCollapsed(TTreeNodeAdv& n);
    void OnContextMenu(const TPointIG& p);
    void OnMouseDblClk();
    TTreeNodeAdv* Busca_Nodo(const TElementoGPS* e) const;  // null: it isn't listed (yet)
    static TTreeNodeAdv* Busca_Nodo_Hijo(const TTreeNodeAdv& n, const TElementoGPS* e);
    void Regenera_Todo();
    void Anyade_Hijos_Nodo(TTreeNodeAdv& n);  // makes a node's children anew
    void AseguraSeleccionado();               // commands act on the marked rows from now on
    static void Get_Nom__Elemento(TElementoGPS& e, DString& name);
    static void TellIfLocked(const TElementoGPS* e);  // why what lies in a read-only file can't be changed

    RefElemento fuente;  // what is being dragged
    TTreeNodeAdv* sourceNode = nullptr;
    bool copia = false;
    bool alt = false;                  // held with a key of the tree: nothing is reordered
    TTreeNodeAdv* reorders = nullptr;  // it will stand beside this one
    TTreeNodeAdv* destino = nullptr;   // or go into this one
    TFrame_Arbol_Datos* frame = nullptr;

private:
    TElementoGPS* Root() const;
    void FillNode(TTreeNodeAdv& n, TElementoGPS& e) const;  // text, check box and so on
    void Actualiza(TTreeNodeAdv* n);                        // what lies below it; null: all
    TTreeNodeAdv* Anyade(TTreeNodeAdv* parent, TElementoGPS& e);
    void ListChildren(TElementoGPS& e, VectorP<TElementoGPS>& children, bool mayWait);
    void TakeSelectionOfView();
    void KeepSelection(const std::function<void()>& change);  // of nodes that are made anew
    void SelectSeveral(const VectorP<TElementoGPS>& several);
    bool IsChosen() const;
    void ForgetDrag();
    void Move(int steps);
    void ReadOpenPlaces();
    void AsAtLastEnd(const TTreeNodeAdv& n, TElementoGPS& e);
    static std::string Place(const TTreeNodeAdv& n);

    TVisor_VarnoGPS* view_ = nullptr;
    RefElemento root_;
    std::set<std::string> openPlaces_;  // places that were open, and haven't been listed yet
    bool ofAll_ = true;                 // shows all open data
    int listing_ = 0;                   // lists are being read
    bool changed_ = false;              // something has, meanwhile
};
