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
    enum { Row = 0, Texto = 2 };       // parts, for DisplayRect
    enum { NoCheck, Marcado, Empty };  // of the check box

    TTreeNodeAdv* iGetParent() const;  // null for those at the top
    TElementoGPS* iGetData() const { return element_; }
    const DString& iGetText() const { return text_; }
    void iSetText(const DString& text);
    const std::vector<std::unique_ptr<TTreeNodeAdv>>& ChildNodes() const { return children_; }
    int Indice() const;  // among its brothers

    // The rows above and below it, whether or not they are scrolled away; null at the ends.
    TTreeNodeAdv* GetPrevVisible() const;
    TTreeNodeAdv* GetNextVisible() const;
    TTreeNodeAdv* GetNextChild(const TTreeNodeAdv* child) const;  // of this one's children
    TRectIG DisplayRect(int part) const;  // in the paint box; all 0 when it isn't shown
    bool IsExpanded() const { return expanded_; }
    void Expand(bool open = true);  // asks and tells the plain tree's handlers

    void Set_Check(int state);
    int Check() const { return check_; }
    bool hasChildren = false;  // can be opened: its children are added then, or are there
    bool tool = false;         // has a tool button
    bool toDescribe = false;   // OnDescribe is asked for all this once the node is listed

private:
    friend class TTreeViewAdv;
    TTreeNodeAdv(TTreeViewAdv& tree, TTreeNodeAdv* parent) : tree_(tree), parent_(parent) {}
    TTreeNode& Plain();  // stands for it in the plain tree's events

    TTreeViewAdv& tree_;
    TTreeNodeAdv* parent_;
    RefElemento element_;
    DString text_;
    std::vector<std::unique_ptr<TTreeNodeAdv>> children_;
    std::unique_ptr<TTreeNode> plain_;
    int check_ = NoCheck;
    int shown_ = 0;  // children that are listed; more wait behind a line that says so
    bool expanded_ = false;
};

class TTreeViewAdv : public TvclObject {
public:
    TTreeViewAdv();
    ~TTreeViewAdv() override;
    void Init(TTreeView& plain);  // makes its paint box and scroll bar beside the plain tree
    void ActivaAdv(bool painted);

    // How rows look. `state`: 1 selected, 2 under the mouse. OnDrawItemAdv answers whether it has painted
    // the row; the brush is that of its background.
    std::function<bool(IDC& dc, TTreeNodeAdv& n, int state, const TRectIG& row, const TRectIG& text,
                       TColorIG& background)>
        OnDrawItemAdv;
    std::function<void(TTreeNodeAdv& n)> OnDescribe;
    std::function<DString(TTreeNodeAdv& n)> OnGetTip;                  // what its second line doesn't say
    std::function<int(TTreeNodeAdv& n)> OnGetItemHeight;               // -1: the usual one
    std::function<TDibIG*(TTreeNodeAdv& n, int& icon)> OnGetNodeIcon;  // a picture, or a number in the skin
    std::function<int(TTreeNodeAdv& n)> OnGetDrawItemMode;             // 1 icons, 2 check boxes
    std::function<bool()> IsChosen;  // the selected rows still are what commands act on: else a click tells
    std::function<void(TTreeNodeAdv& n, bool exclusive)> OnChecked;  // exclusivo: Ctrl was held
    std::function<void(TTreeNodeAdv& n, int button)> OnToolClick;
    std::function<void(IDC& dc, const TRectIG& area)> OnPostDraw;

    // Nodes. The top ones have no parent (null).
    TTreeNodeAdv* Anyade(TTreeNodeAdv* parent, const DString& text, TElementoGPS* e);
    void Vacia(TTreeNodeAdv* parent);  // deletes its children
    const std::vector<std::unique_ptr<TTreeNodeAdv>>& Roots() const { return root_->children_; }
    TTreeNodeAdv* GetNodeAt(int x, int y);
    TTreeNodeAdv* BuscaNodeVCL(const TTreeNode* plain) const;
    void Changed();  // heights, children or what is open: rows are placed anew

    // Selection
    int iGetSelectionCount() const { return int(selection_.size()); }
    const std::vector<TTreeNodeAdv*>& Selection() const { return selection_; }
    bool Selected(const TTreeNodeAdv* n) const;
    void iSetSelected(TTreeNodeAdv* n, bool tell, bool add = false);  // and shows it; null: none
    void SelectAll(std::vector<TTreeNodeAdv*> nodes);                 // these and no others; tells nobody
    TTreeNodeAdv* Focused() const { return focused_; }                // where keys go on from
    void Focus(TTreeNodeAdv& n);                                      // without selecting it
    void Reveal(TTreeNodeAdv* n);  // opens what is above it, and scrolls there

    TTreeNodeAdv* iGetTopItemA();  // the first row in sight
    void iSetTopItemA(TTreeNodeAdv* n);
    void EditInPlace(TTreeNodeAdv* n);  // its text, in place
    void BeginDrag(const DString& text);
    void Invalidate();
    void SetFocus();
    TControl* GetVControl() const;  // the one that shows the tree
    TPaintBox* Box() const { return box_; }
    bool OnTreeKey(int key, TShiftState keys);  // true: it was for the tree

    static constexpr int page = 500;  // so many children are listed at a time
    bool multipleSelection = true, solo_lectura = false, animations = true;
    bool openByDefault = false;   // new nodes are open
    int opacidad = 128;           // of the selection, up to 255
    DString moreText = "%d";      // of the line that stands for children not listed yet
    TFontIG titleFont, textFont;  // of high rows, and of all others

private:
    friend class TTreeNodeAdv;
    struct TreeRow {
        TTreeNodeAdv* node;  // of the line for more children: the one above them
        int y, alto, nivel;
        bool more;
    };
    struct RowPlaces {  // of the parts of a row
        TRectIG fila, arrow, check, icono, texto, button;
    };

    void PlaceParts();
    void ArrangeChildren(TTreeNodeAdv& n, int level, int& y);
    int FindRow(const TTreeNodeAdv* n);
    int RowAt(int y);
    RowPlaces PlacesOf(const TreeRow& f) const;
    bool Abierto(const TTreeNodeAdv& n) const { return n.expanded_ || (&n == animated_ && closing_); }
    void UpdateScroll();
    void Desplaza(int y);
    void KeepHeldRow();
    void Forget(const TTreeNodeAdv& n);

    void Pinta(TvclObject*);
    void PaintRow(IDC& dc, const TreeRow& f, int dy);
    void OnBar(TvclObject*);
    void OnMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x, int y);
    void OnMouseMove(TvclObject*, TShiftState keys, int x, int y);
    void OnMouseUp(TvclObject*, TMouseButton button, TShiftState keys, int x, int y);
    void OnMouseLeave(TvclObject*);
    void OnDblClick(TvclObject*);
    void OnContextPopup(TvclObject*, const TPointIG& p, bool& done);
    void OnDragOver(TvclObject*, TvclObject* source, int x, int y, TDragState state, bool& accepts);
    void OnDragDrop(TvclObject*, TvclObject* source, int x, int y);
    void OnEndDrag(TvclObject*, TvclObject* target, int x, int y);
    void OnEditExit(TvclObject*) { EndEdit(true); }
    void OnEditKey(TvclObject*, unsigned short& key, TShiftState);
    void EndEdit(bool keep);
    void RevealWhole(TTreeNodeAdv* n);
    void OnPlainMouse(eTipoEventos type, TShiftState keys, int x, int y);  // to the plain tree
    bool TellAbout(eTipoEventos type, TTreeNodeAdv* n, const DString& text = {});
    void Unselect(TTreeNodeAdv& n);
    void PressAt(TTreeNodeAdv& n, TShiftState keys);
    void StartAnimation(TTreeNodeAdv& n, bool close);
    double Progress() const;  // of the animation, from 0 to 1

    TTreeView* plain_ = nullptr;
    wxWeakRef<TPaintBox> box_;
    wxWeakRef<TScrollBar> bar_;
    wxWeakRef<TEdit> edit_;
    std::unique_ptr<TTreeNodeAdv> root_;
    std::vector<TreeRow> rows_;
    bool arranged_ = false;
    bool toPaint_ = false;  // the window knows it
    int scroll_ = 0, height_ = 0;
    // Whose box was ticked. Its row stays at that height, whatever comes or goes above it, until the mouse
    // has left: the next click shall not hit another one.
    RefElemento held_;
    int heldAt_ = 0;

    std::vector<TTreeNodeAdv*> selection_;
    TTreeNodeAdv *focused_ = nullptr, *anchor_ = nullptr, *above_ = nullptr;
    TTreeNodeAdv* onRelease_ =
        nullptr;  // becomes the only selected one, or with Ctrl none, unless it is dragged
    TTreeNodeAdv* clicked_ = nullptr;  // last, while the mouse and the focus stay in the tree
    TTreeNodeAdv* toEdit_ = nullptr;   // was clicked again
    TTreeNodeAdv *edited_ = nullptr, *pressedButton_ = nullptr;
    TPointIG mouse_;

    TTreeNodeAdv* animated_ = nullptr;  // whose children slide in or out
    bool closing_ = false;
    bool rightOnEmpty_ = false;  // pressed below the last node: the selected one's menu isn't meant
    double start_ = 0;
    wxTimer timer_, editTimer_;
};
