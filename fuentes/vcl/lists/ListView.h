#pragma once
#include <wx/listctrl.h>

#include "vcl/TControl.h"
#include "vcl/ValueMng.h"

class TImageList;
class TListView;

enum TViewStyle { vsIcon = 0, vsSmallIcon = 1, vsList = 2, vsReport = 3 };

// One line or picture of a list view. The list owns it; it keeps its place in the list through sorting.
class TListItem : public TvclObject {
public:
    class TCaptionMng {
    public:
        explicit TCaptionMng(TListItem& item) : item_(item) {}
        TCaptionMng& operator=(const DString& text);
        TCaptionMng& operator=(const TCaptionMng& o) { return *this = static_cast<DString>(o); }
        operator DString() const;

    private:
        TListItem& item_;
    };
    class TImageIndexMng {
    public:
        explicit TImageIndexMng(TListItem& item) : item_(item) {}
        TImageIndexMng& operator=(int image);
        TImageIndexMng& operator=(const TImageIndexMng&) = delete;

    private:
        TListItem& item_;
    };
    class TSubItemsMng {  // the texts of the further columns, in their order
    public:
        explicit TSubItemsMng(TListItem& item) : item_(item) {}
        void Add(const DString& text);
        int Numero() const { return texts_.Numero(); }
        void Write(int column) const;  // into the list, when it has the column

    private:
        TListItem& item_;
        VectorS<DString> texts_{5, 5};
    };

    TListItem(TListView& list, int row) : list_(list), row_(row) {}

    TCaptionMng Caption{*this};
    void* Data = nullptr;  // form code's own
    TImageIndexMng ImageIndex{*this};
    TSubItemsMng SubItems{*this};
    int Row() const;  // where it is now

private:
    TListView& list_;
    mutable int row_;  // where it was last
};

class TListColumn : public TvclObject {
public:
    class TCaptionMng {
    public:
        explicit TCaptionMng(TListColumn& column) : column_(column) {}
        TCaptionMng& operator=(const DString& text);
        TCaptionMng& operator=(const TCaptionMng&) = delete;

    private:
        TListColumn& column_;
    };

    explicit TListColumn(TListView& list) : list_(list) {}

    TCaptionMng Caption{*this};
    int Index = 0;  // of the column whose head was clicked

private:
    friend class TListView;
    TListView& list_;
    int written_ = 0;  // whose caption is assigned
};

// A list of pictures or of lines with columns:
//
//     TListItem* item = list->Items.Add();
//     item->Caption = "name";
//     item->SubItems.Add("12 km");
class TListView : public wxListView, public TControl {
public:
    class TwxvclItemsList {
    public:
        explicit TwxvclItemsList(TListView& list) : list_(list) {}
        TListItem* Add();
        void Clear();
        int Count() const { return items_.Numero(); }
        TListItem* operator[](int i) { return items_.Existe(i) ? &items_[i] : nullptr; }  // as added

    private:
        TListView& list_;
        VectorP<TListItem> items_{100, 100};
    };
    class TColumnsMng {
    public:
        explicit TColumnsMng(TListView& list) : list_(list) {}
        TListColumn& operator[](int i);

    private:
        TListView& list_;
    };
    class TSelectedMng {  // the item selected last; null: none
    public:
        explicit TSelectedMng(TListView& list) : list_(list) {}
        TSelectedMng& operator=(TListItem* item);
        TSelectedMng& operator=(const TSelectedMng&) = delete;
        operator TListItem*() const { return list_.selected_; }
        TListItem* operator->() const { return *this; }

    private:
        TListView& list_;
    };
    class TViewStyleMng {
    public:
        explicit TViewStyleMng(TListView& list) : list_(list) {}
        TViewStyleMng& operator=(TViewStyle style);
        TViewStyleMng& operator=(const TViewStyleMng&) = delete;

    private:
        TListView& list_;
    };
    class TImageListMng {  // the pictures stay their list's
    public:
        TImageListMng(TListView& list, int kind) : list_(list), kind_(kind) {}
        TImageListMng& operator=(TImageList* images);
        TImageListMng& operator=(const TImageListMng&) = delete;

    private:
        TListView& list_;
        int kind_;
    };

    explicit TListView(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos kind) const override;

    TColumnsMng Columns{*this};
    TwxvclItemsList Items{*this};
    TSelectedMng Selected{*this};
    TViewStyleMng ViewStyle{*this};
    TImageListMng SmallImages{*this, 0}, LargeImages{*this, 1};
    void AlphaSort();  // as the OnCompare handler says
    bool SetColumnWidth(int column, int width) override;
    TListItem* InRow(long row) const { return reinterpret_cast<TListItem*>(GetItemData(row)); }

    TOnEventMng OnChange{this, eOnChange}, OnDblClick{this, eOnDblClick}, OnStartDrag{this, eOnStartDrag},
        OnColumnClick{this, eOnColumnClick}, OnCompare{this, eOnCompare};

    static TViewStyle Str_to_ViewStyle(const DString& name);
    static long Style_vcl_to_wx(TViewStyle style);

private:
    void CreateColumns();
    int Parse_Columns_String(const DString& columns);
    static int wxCALLBACK fnSortCallBack(wxIntPtr item1, wxIntPtr item2, wxIntPtr list);
    void SelectAll();
    void OnSelected(wxListEvent& e);
    void OnActivated(wxListEvent&) { DoEvent(eOnDblClick); }
    void OnBeginDrag(wxListEvent&);
    void OnColumn(wxListEvent& e);

    TListItem* selected_ = nullptr;
    TListColumn column_{*this};
};
