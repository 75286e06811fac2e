#pragma once
#include <wx/treectrl.h>

#include "geo/plane/TRectIG.h"
#include "vcl/TControl.h"

class TTreeView;
class wxImageList;

// A tree of texts with pictures. The root isn't shown: it only holds the others.
//
//     TTreeNode* root = tree->Items->AddChild(nullptr, "");
//     tree->Items->AddChild(root, "Waypoints")->Data = element;

// A node lives as long as its item in the tree: until the item, one above it or the tree is deleted.
class TTreeNode : public wxTreeItemData {
public:
    class TTextMng {
    public:
        explicit TTextMng(TTreeNode& node) : node_(node) {}
        TTextMng& operator=(const DString& text);
        TTextMng& operator=(const TTextMng& o) { return *this = static_cast<DString>(o); }
        operator DString() const;  // empty for the hidden root

    private:
        TTreeNode& node_;
    };
    class TImageIndexMng {
    public:
        explicit TImageIndexMng(TTreeNode& node) : node_(node) {}
        TImageIndexMng& operator=(int index);
        TImageIndexMng& operator=(const TImageIndexMng& o) { return *this = o.index_; }
        operator int() const { return index_; }

    private:
        TTreeNode& node_;
        int index_ = 0;
    };
    class TSelectedMng {
    public:
        explicit TSelectedMng(TTreeNode& node) : node_(node) {}
        TSelectedMng& operator=(bool selected);  // the others stay as they are
        TSelectedMng& operator=(const TSelectedMng& o) { return *this = static_cast<bool>(o); }
        operator bool() const;

    private:
        TTreeNode& node_;
    };
    class TExpandedMng {
    public:
        explicit TExpandedMng(TTreeNode& node) : node_(node) {}
        TExpandedMng& operator=(bool expanded);
        TExpandedMng& operator=(const TExpandedMng& o) { return *this = static_cast<bool>(o); }
        operator bool() const;

    private:
        TTreeNode& node_;
    };
    class TCountMng {  // all that lie below it, at any depth
    public:
        explicit TCountMng(const TTreeNode& node) : node_(node) {}
        TCountMng(const TCountMng&) = delete;
        operator int() const;

    private:
        const TTreeNode& node_;
    };

    TTreeNode(TTreeView& tree, TTreeNode* parent) : TreeView(tree), Parent(parent) {}

    void Expand(bool whole_subtree);
    void DeleteChildren();
    // The nodes above and below it as the tree is expanded, whether or not they are scrolled away; or null.
    TTreeNode* GetNextVisible() const;
    TTreeNode* GetPrevVisible() const;
    TRectIG DisplayRect(bool text_only) const;  // in the tree's window; all 0 when it isn't shown

    TTreeView& TreeView;
    TTreeNode* const Parent;  // null: the root
    void* Data = nullptr;     // for the owner's use
    TTextMng Text{*this};
    TImageIndexMng ImageIndex{*this};
    int StateIndex = 0;  // not shown
    TSelectedMng Selected{*this};
    TExpandedMng Expanded{*this};
    TCountMng Count{*this};
};

// Makes the nodes.
class TwxvclItemsTree {
public:
    explicit TwxvclItemsTree(TTreeView& tree) : tree_(tree) {}
    TTreeNode* AddChild(TTreeNode* parent, const DString& text);  // null: the root, or one below it
    void Clear();
    TTreeNode* GetFirstNode() const;  // the root, or null

private:
    TTreeView& tree_;
};

class TTreeView : public wxTreeCtrl, public TControl {
public:
    class TReadOnlyMng {
    public:
        explicit TReadOnlyMng(TTreeView& tree) : tree_(tree) {}
        TReadOnlyMng& operator=(bool on) {
            tree_.DfmData.ReadOnly = on;
            return *this;
        }
        TReadOnlyMng& operator=(const TReadOnlyMng& o) { return *this = static_cast<bool>(o); }
        operator bool() const { return tree_.DfmData.ReadOnly; }

    private:
        TTreeView& tree_;
    };
    class TMultiSelectMng {
    public:
        explicit TMultiSelectMng(TTreeView& tree) : tree_(tree) {}
        TMultiSelectMng& operator=(bool on);
        TMultiSelectMng& operator=(const TMultiSelectMng& o) { return *this = static_cast<bool>(o); }
        operator bool() const { return tree_.DfmData.MultiSelectStyle; }

    private:
        TTreeView& tree_;
    };
    class TImageListMng {  // the list stays its owner's
    public:
        TImageListMng(TTreeView& tree, bool state) : tree_(tree), state_(state) {}
        TImageListMng& operator=(wxImageList* list);
        TImageListMng& operator=(const TImageListMng&) = delete;

    private:
        TTreeView& tree_;
        bool state_;
    };
    class TwxvclTreeSelected {  // the one selected node; null when there are several or none
    public:
        explicit TwxvclTreeSelected(TTreeView& tree) : tree_(tree) {}
        TwxvclTreeSelected& operator=(TTreeNode* node);
        TwxvclTreeSelected& operator=(const TwxvclTreeSelected& o) { return *this = o.GetSelection(); }
        TTreeNode* GetSelection() const;
        operator TTreeNode*() const { return GetSelection(); }
        TTreeNode* operator->() const { return GetSelection(); }

    private:
        TTreeView& tree_;
    };
    class TSelectionCountMng {  // reading it also finds the nodes for Selections
    public:
        explicit TSelectionCountMng(TTreeView& tree) : tree_(tree) {}
        TSelectionCountMng(const TSelectionCountMng&) = delete;
        operator unsigned() const;

    private:
        TTreeView& tree_;
    };
    class TSelectionsMng {
    public:
        explicit TSelectionsMng(const TTreeView& tree) : tree_(tree) {}
        TSelectionsMng(const TSelectionsMng&) = delete;
        TTreeNode* operator[](int i) const;

    private:
        const TTreeView& tree_;
    };
    class TTopItemMng {  // the first node that isn't scrolled away
    public:
        explicit TTopItemMng(TTreeView& tree) : tree_(tree) {}
        TTopItemMng& operator=(TTreeNode* node);  // scrolls until it is in sight
        TTopItemMng& operator=(const TTopItemMng& o) { return *this = static_cast<TTreeNode*>(o); }
        operator TTreeNode*() const;

    private:
        TTreeView& tree_;
    };

    explicit TTreeView(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos) const override { return true; }
    void SetFocus() override { wxTreeCtrl::SetFocus(); }

    long CalcStyle() const;
    TTreeNode* GetNodeAt(int x, int y) const;
    TTreeNode* GetTreeNodeWX(const wxTreeItemId& item) const;

    const std::unique_ptr<TwxvclItemsTree> Items = std::make_unique<TwxvclItemsTree>(*this);
    TReadOnlyMng ReadOnly{*this};  // texts can't be edited
    TMultiSelectMng MultiSelect{*this};
    TImageListMng Images{*this, false}, StateImages{*this, true};
    TwxvclTreeSelected Selected{*this};
    TSelectionCountMng SelectionCount{*this};
    TSelectionsMng Selections{*this};
    TTopItemMng TopItem{*this};
    TOnEventMng OnMouseDown{this, eOnMouseDown}, OnMouseMove{this, eOnMouseMove}, OnMouseUp{this, eOnMouseUp},
        OnMouseLeave{this, eOnMouseLeave}, OnDblClick{this, eOnDblClick}, OnChange{this, eOnChange},
        OnExpanding{this, eOnExpanding}, OnExpanded{this, eOnExpanded}, OnCollapsed{this, eOnCollapsed},
        OnDragOver{this, eOnDragOver}, OnDragDrop{this, eOnDragDrop}, OnContextPopup{this, eOnContextPopup},
        OnEditing{this, eOnEditing}, OnEdited{this, eOnEdited};

private:
    bool TellAbout(eTipoEventos kind, const wxTreeEvent& e);  // whether the handler accepts
    void OnChangeW(wxTreeEvent& e);
    void OnExpandingW(wxTreeEvent& e);
    void OnExpandedW(wxTreeEvent& e);
    void OnCollapsedW(wxTreeEvent& e);
    void OnEditingW(wxTreeEvent& e);
    void OnEditedW(wxTreeEvent& e);
    void OnDblClickW(wxTreeEvent& e);
    void OnStartDrag(wxTreeEvent& e);
    void OnEndDragW(wxTreeEvent& e);

    wxArrayTreeItemIds selection_;
};
