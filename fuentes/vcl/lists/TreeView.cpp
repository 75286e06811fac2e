/*
 * Wraps wxTreeCtrl so that callers deal in TTreeNode pointers and property-like members. A node is
 * the item data of its toolkit item, so GetTreeNodeWX gets from item to node and GetId from node
 * to item; the toolkit deletes the node with the item. A node without Parent is the hidden root,
 * which several accessors treat apart. Toolkit events reach the handlers through the methods that
 * CreaEvento_WX binds. SelectionCount has to be read before Selections, since it fills the shared
 * selection_.
 */
#include "vcl/lists/TreeView.h"

#include <wx/imaglist.h>

#include <memory>
#include <set>
#include <utility>

#include "vcl/forms/Forms.h"

// Nodes.

TTreeNode::TTextMng& TTreeNode::TTextMng::operator=(const DString& text) {
    node_.TreeView.SetItemText(node_.GetId(), text);
    return *this;
}

TTreeNode::TTextMng::operator DString() const {
    return node_.Parent ? DString(node_.TreeView.GetItemText(node_.GetId())) : DString();
}

TTreeNode::TImageIndexMng& TTreeNode::TImageIndexMng::operator=(int index) {
    index_ = index;
    for (const auto which : {wxTreeItemIcon_Normal, wxTreeItemIcon_Selected})
        node_.TreeView.SetItemImage(node_.GetId(), index, which);
    return *this;
}

TTreeNode::TSelectedMng& TTreeNode::TSelectedMng::operator=(bool selected) {
    if (selected != *this) node_.TreeView.SelectItem(node_.GetId(), selected);
    return *this;
}

TTreeNode::TSelectedMng::operator bool() const { return node_.TreeView.IsSelected(node_.GetId()); }

TTreeNode::TExpandedMng& TTreeNode::TExpandedMng::operator=(bool expanded) {
    if (!node_.Parent) return *this;  // the toolkit refuses to touch a hidden root
    if (expanded)
        node_.TreeView.Expand(node_.GetId());
    else
        node_.TreeView.Collapse(node_.GetId());
    return *this;
}

TTreeNode::TExpandedMng::operator bool() const {
    // The root counts as expanded: its children are the top rows, and GetNextVisible must go down
    // to them.
    return !node_.Parent || node_.TreeView.IsExpanded(node_.GetId());
}

TTreeNode::TCountMng::operator int() const {
    return static_cast<int>(node_.TreeView.GetChildrenCount(node_.GetId(), true));
}

void TTreeNode::Expand(bool whole_subtree) {
    if (!whole_subtree)
        Expanded = true;
    else
        TreeView.ExpandAllChildren(GetId());
}

void TTreeNode::DeleteChildren() { TreeView.DeleteChildren(GetId()); }

TTreeNode* TTreeNode::GetNextVisible() const {
    wxTreeItemIdValue cookie;
    // With A open over A1 and A2, and B after A: A leads to A1, A1 to A2. A2 has no next sibling,
    // so the loop climbs to A and finds B; from B it climbs past the root and gives null.
    if (Expanded)
        if (const wxTreeItemId child = TreeView.GetFirstChild(GetId(), cookie); child.IsOk())
            return TreeView.GetTreeNodeWX(child);
    for (const TTreeNode* node = this; node; node = node->Parent)
        if (const wxTreeItemId next = TreeView.GetNextSibling(node->GetId()); next.IsOk())
            return TreeView.GetTreeNodeWX(next);
    return nullptr;
}

TTreeNode* TTreeNode::GetPrevVisible() const {
    if (!Parent) return nullptr;
    TTreeNode* node = TreeView.GetTreeNodeWX(TreeView.GetPrevSibling(GetId()));
    // A first child comes right below its parent, unless that is the hidden root, which has no
    // row.
    if (!node) return Parent->Parent ? Parent : nullptr;
    // The row above is the deepest last one in the previous sibling: from B to A, then, A being
    // open, to A2. The break covers an open node without children.
    while (node->Expanded) {
        TTreeNode* last = TreeView.GetTreeNodeWX(TreeView.GetLastChild(node->GetId()));
        if (!last) break;
        node = last;
    }
    return node;
}

TRectIG TTreeNode::DisplayRect(bool text_only) const {
    wxRect box;
    TRectIG r;
    // GetBoundingRect fails for an item out of sight, and r then stays as constructed.
    if (Parent && TreeView.GetBoundingRect(GetId(), box, text_only)) r = box;
    return r;
}

TTreeNode* TwxvclItemsTree::AddChild(TTreeNode* parent, const DString& text) {
    // A null parent means the root. In an empty tree GetFirstNode is null too, so the new node
    // becomes the root; nodes made after it have a Parent, which is how the root is told apart.
    if (!parent) parent = GetFirstNode();
    auto* node = new TTreeNode(tree_, parent);
    if (parent)
        tree_.AppendItem(parent->GetId(), text, 0, 0, node);
    else
        tree_.AddRoot(text, 0, 0, node);
    return node;
}

void TwxvclItemsTree::Clear() { tree_.DeleteAllItems(); }

TTreeNode* TwxvclItemsTree::GetFirstNode() const { return tree_.GetTreeNodeWX(tree_.GetRootItem()); }

// The tree.

TvclObject* TTreeView::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxTreeCtrl::Create(parent->Window(), GetID(), r.Pos(), r.Size(), CalcStyle());
    SetMinSize({20, 20});
    CreaEvento_WX(eOnEditing);                // for ReadOnly, whoever handles it
    Bind(wxEVT_CHAR, [this](wxKeyEvent& e) {  // the focus of an empty tree is on the hidden root
        const std::set folding{int('*'), int('-'), int(WXK_MULTIPLY), int(WXK_SUBTRACT)};
        // Keys go on to the toolkit, except a folding one on the root. In a tree without a root
        // both items are invalid and equal, so folding keys stop there too.
        e.Skip(GetFocusedItem() != GetRootItem() || !folding.contains(e.GetKeyCode()));
    });
    // The toolkit's tree releases the mouse at the end of a drag, also when another window has taken it
    // since.
    const auto taken = std::make_shared<bool>(false);
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [taken](wxMouseCaptureLostEvent&) { *taken = true; });
    for (const auto& released : {wxEVT_LEFT_UP, wxEVT_RIGHT_UP})
        Bind(released, [this, taken](wxMouseEvent& e) {
            e.Skip();
            if (!std::exchange(*taken, false) || HasCapture()) return;
            // Taken back so that the toolkit, which gets the event next thanks to Skip, has
            // something to release; the deferred call lets go if it didn't.
            CaptureMouse();
            CallAfter([this] {
                if (HasCapture()) ReleaseMouse();
            });
        });
    return this;
}

long TTreeView::CalcStyle() const {
    return wxTR_HAS_BUTTONS | wxTR_LINES_AT_ROOT | wxTR_HIDE_ROOT | (ReadOnly ? 0 : wxTR_EDIT_LABELS) |
           (MultiSelect ? wxTR_MULTIPLE : 0);
}

TTreeNode* TTreeView::GetNodeAt(int x, int y) const {
    int flags = 0;
    return GetTreeNodeWX(HitTest(wxPoint(x, y), flags));
}

TTreeNode* TTreeView::GetTreeNodeWX(const wxTreeItemId& item) const {
    return item.IsOk() ? dynamic_cast<TTreeNode*>(GetItemData(item)) : nullptr;
}

TTreeView::TMultiSelectMng& TTreeView::TMultiSelectMng::operator=(bool on) {
    if (on == *this) return *this;
    tree_.DfmData.MultiSelectStyle = on;
    // Before Creat there is no window to restyle; Creat takes the flag from DfmData through
    // CalcStyle.
    if (tree_.GetHandle()) tree_.SetWindowStyleFlag(tree_.CalcStyle());
    return *this;
}

TTreeView::TImageListMng& TTreeView::TImageListMng::operator=(wxImageList* list) {
    if (state_)
        tree_.SetStateImageList(list);
    else
        tree_.SetImageList(list);
    return *this;
}

TTreeNode* TTreeView::TwxvclTreeSelected::GetSelection() const {
    wxArrayTreeItemIds items;
    return tree_.GetSelections(items) == 1 ? tree_.GetTreeNodeWX(items[0]) : nullptr;
}

TTreeView::TwxvclTreeSelected& TTreeView::TwxvclTreeSelected::operator=(TTreeNode* node) {
    // GetSelection is null for several nodes too, so a null node must not return here: it has to
    // unselect them all.
    if (node && node == GetSelection()) return *this;
    tree_.UnselectAll();
    if (node) tree_.SelectItem(node->GetId());
    return *this;
}

TTreeView::TSelectionCountMng::operator unsigned() const {
    return static_cast<unsigned>(tree_.GetSelections(tree_.selection_));
}

TTreeNode* TTreeView::TSelectionsMng::operator[](int i) const {
    return i >= 0 && i < static_cast<int>(tree_.selection_.size())
               ? tree_.GetTreeNodeWX(tree_.selection_[static_cast<size_t>(i)])
               : nullptr;
}

TTreeView::TTopItemMng::operator TTreeNode*() const {
    return tree_.GetTreeNodeWX(tree_.GetFirstVisibleItem());
}

TTreeView::TTopItemMng& TTreeView::TTopItemMng::operator=(TTreeNode* node) {
    if (node) tree_.EnsureVisible(node->GetId());
    return *this;
}

// Events.

bool TTreeView::CreaEvento_WX(eTipoEventos kind) {
    switch (kind) {
        case eOnClick:
            return true;
        case eOnDblClick:
            return BindEvent(kind, &TTreeView::OnDblClickW, wxEVT_TREE_ITEM_ACTIVATED);
        case eOnChange:
            return BindEvent(kind, &TTreeView::OnChangeW, wxEVT_TREE_SEL_CHANGED);
        case eOnStartDrag:
        case eOnEndDrag:
            // An end can't come without a start that OnStartDrag allows, so whoever wants
            // eOnEndDrag gets both bound; in DragMode 1 a start handler alone does as well.
            if (kind == eOnEndDrag || DfmData.DragMode == 1)
                BindEvent(eOnEndDrag, &TTreeView::OnEndDragW, wxEVT_TREE_END_DRAG);
            return BindEvent(eOnStartDrag, &TTreeView::OnStartDrag, wxEVT_TREE_BEGIN_DRAG);
        case eOnExpanding:
            return BindEvent(kind, &TTreeView::OnExpandingW, wxEVT_TREE_ITEM_EXPANDING);
        case eOnExpanded:
            return BindEvent(kind, &TTreeView::OnExpandedW, wxEVT_TREE_ITEM_EXPANDED);
        case eOnCollapsed:
            return BindEvent(kind, &TTreeView::OnCollapsedW, wxEVT_TREE_ITEM_COLLAPSED);
        case eOnEdited:
            return BindEvent(kind, &TTreeView::OnEditedW, wxEVT_TREE_END_LABEL_EDIT);
        case eOnEditing:
            return BindEvent(kind, &TTreeView::OnEditingW, wxEVT_TREE_BEGIN_LABEL_EDIT);
        default:
            return TControl::CreaEvento_WX(kind);
    }
}

bool TTreeView::TellAbout(eTipoEventos kind, const wxTreeEvent& e) {
    TwxvclEventParams p;
    p.Node = GetTreeNodeWX(e.GetItem());
    DoEvent(kind, nullptr, &p);
    return p.Accept;
}

void TTreeView::OnChangeW(wxTreeEvent& e) { TellAbout(eOnChange, e); }
void TTreeView::OnExpandedW(wxTreeEvent& e) { TellAbout(eOnExpanded, e); }
void TTreeView::OnCollapsedW(wxTreeEvent& e) { TellAbout(eOnCollapsed, e); }
void TTreeView::OnDblClickW(wxTreeEvent&) { DoEvent(eOnDblClick); }

void TTreeView::OnExpandingW(wxTreeEvent& e) {
    if (!TellAbout(eOnExpanding, e)) e.Veto();
}

void TTreeView::OnEditingW(wxTreeEvent& e) {
    // ReadOnly comes first, so the handler isn't asked about an edit that can't happen. It is read
    // at each try, as setting it later leaves the window style alone.
    if (ReadOnly || !TellAbout(eOnEditing, e)) e.Veto();
}

void TTreeView::OnEditedW(wxTreeEvent& e) {
    if (e.IsEditCancelled()) return;
    // Nobody hears of an empty text, so the item keeps its own.
    if (e.GetLabel().empty()) return e.Veto();
    TwxvclEventParams p;
    p.Node = GetTreeNodeWX(e.GetItem());
    p.Text = e.GetLabel();
    DoEvent(eOnEdited, nullptr, &p);
}

void TTreeView::OnStartDrag(wxTreeEvent& e) {
    TwxvclEventParams p;
    DoEvent(eOnStartDrag, nullptr, &p);
    // The toolkit drops a drag unless it is allowed here, and then OnEndDragW isn't called.
    if (DfmData.DragMode == 1) e.Allow();
}

void TTreeView::OnEndDragW(wxTreeEvent& e) {
    const wxPoint drop = e.GetPoint();
    TwxvclEventParams p;
    p.X = drop.x, p.Y = drop.y;
    // A drop on one of the tree's own items keeps the tree's coordinates; elsewhere the form is
    // asked what lies there. If neither applies, Source stays as constructed.
    if (e.GetItem().IsOk() && GetClientRect().Contains(drop)) {
        p.Source = this;
    } else if (TControl* under = FormVCL ? FormVCL->Busca_Control_xy(ClientToScreen(drop)) : nullptr) {
        // By way of the screen: with the tree's window at 100, 50 and the other at 400, 50, a drop
        // at 320, 30 is 420, 80 on the screen and 20, 30 there.
        const wxPoint there = under->Window()->ScreenToClient(ClientToScreen(drop));
        p.Source = under;
        p.X = there.x, p.Y = there.y;
    }
    DoEvent(eOnEndDrag, nullptr, &p);
}
