#pragma once
#include "frames/tree/TTreeViewAdv.h"
#include "vcl/forms/Forms.h"

class TCFrame_Arbol_Datos;
class TDragDropDataZKV;

// The tree of the data panel: how its rows look, and what dragging, dropping and renaming do to the elements.
// The panel makes the nodes and hears of keys, clicks and the selection.
class TFrame_Arbol_Datos : public TFrame {
public:
    TFrame_Arbol_Datos(TControl* parent, TCFrame_Arbol_Datos& panel);
    ~TFrame_Arbol_Datos() override;
    void DeclareControls() override;

    TTreeViewAdv tree;

    void SetExpandedDefault(char open) { tree.openByDefault = open; }
    void TreeViewDatos_SetFocus() { tree.SetFocus(); }
    TControl* GetTreeControl() const { return tree.GetVControl(); }

    // Moves a child by some places among its brothers; can be undone.
    static bool Desplaza_Orden_hijo2(TElementoGPS& parent, TElementoGPS& child, int steps);
    // What is dragged over the tree and dropped on it. The answers say whether it was for the tree.
    bool iDragOver(TDragDropDataZKV& data);
    bool DropFiles(TDragDropDataZKV& data);
    // Moves or copies an element into another one. `several`: more follow, and the caller shows the result.
    bool TreeViewDatosDragDrop2(TElementoGPS& target, TElementoGPS& source, bool several, DString& error);

private:
    bool TreeViewA_OnDrawItemAdv(IDC& dc, TTreeNodeAdv& n, int state, const TRectIG& row, const TRectIG& text,
                                 TColorIG& background);
    static int TreeViewA_OnGetItemHeight(TTreeNodeAdv& n);
    void TreeViewA_OnChecked(TTreeNodeAdv& n, bool exclusive);
    void TreeViewA_OnToolClick(TTreeNodeAdv& n, int button);
    static TDibIG* TreeViewA_OnGetNodeIcon(TTreeNodeAdv& n, int& icon);
    void TreeViewA_OnPostDraw(IDC& dc, const TRectIG& area);

    void TreeViewDatosOldClick(TvclObject*) {}
    void TreeViewDatosOldChange(TvclObject*, TTreeNode* n);
    void TreeViewDatosOldExpanding(TvclObject*, TTreeNode* n, bool& allow);
    void TreeViewDatosOldExpanded(TvclObject*, TTreeNode* n);
    void TreeViewDatosOldCollapsed(TvclObject*, TTreeNode* n);
    void TreeViewDatosOldContextPopup(TvclObject*, const TPointIG& p, bool& done);
    void TreeViewDatosOldDblClick(TvclObject*);
    void TreeViewDatosOldMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x, int y);
    void TreeViewDatosOldMouseMove(TvclObject*, TShiftState keys, int x, int y);
    void TreeViewDatosOldMouseUp(TvclObject*, TMouseButton, TShiftState, int, int);
    void TreeViewDatosOldStartDrag(TvclObject*, TDragObject*&) {}
    void TreeViewDatosDragOver2(TvclObject*, TvclObject* source, int x, int y, TDragState, bool& accepts);
    void TreeViewDatosOldDragDrop(TvclObject*, TvclObject* source, int x, int y);
    void TreeViewDatosOldEndDrag(TvclObject*, TvclObject*, int, int);
    void TreeViewDatosOldEditing(TvclObject*, TTreeNode* n, bool& allow);
    void TreeViewDatosOldEdited(TvclObject*, TTreeNode* n, DString& text);
    void TreeViewDatosOldKeyDown(TvclObject*, unsigned short& key, TShiftState keys);
    void TreeViewDatosOldKeyUp(TvclObject*, unsigned short& key, TShiftState keys);
    void FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& done);

    bool Accepts(int x, int y);  // whether what is dragged may be dropped there
    void ChoosePlace(TTreeNodeAdv& n, int y);
    void MarkInside(TTreeNodeAdv* n);  // a "+" behind the name of what it goes into
    void Reordena(TTreeNodeAdv& source, TTreeNodeAdv& place);
    void TellWhyNotMoved(TElementoGPS& moved, TElementoGPS& list);
    void DropSeveral(TElementoGPS& target, DString& error);
    bool Inserta(TElementoGPS& target, TElementoGPS& source, TElementoGPS*& done, DString& error);
    bool InsertCopy(TElementoGPS& target, TElementoGPS& source, TElementoGPS*& done, DString& error);

    TCFrame_Arbol_Datos& panel_;
    TTreeView* TreeViewDatosOld = nullptr;
    TPointIG pressedAt_;
    RefElemento marked_;
    int key_ = 0;         // that went down last: releases come with numbers of the system's own
    bool armed_ = false;  // the press may become a drag
    bool dropped_ = false;
    bool ready_ = false;
};
