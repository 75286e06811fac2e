#include "vcl/lists/ListView.h"

#include <ranges>
#include <vector>

#include "vcl/controls/Panels.h"
#include "vcl/forms/Forms.h"

// Items.

// The list may have been sorted since.
int TListItem::Row() const {
    const auto data = reinterpret_cast<wxUIntPtr>(this);
    if (row_ >= list_.GetItemCount() || list_.GetItemData(row_) != data) row_ = list_.FindItem(-1, data);
    return row_;
}

TListItem::TCaptionMng& TListItem::TCaptionMng::operator=(const DString& text) {
    item_.list_.SetItem(item_.Row(), 0, text);
    return *this;
}

TListItem::TCaptionMng::operator DString() const { return item_.list_.GetItemText(item_.Row()); }

TListItem::TImageIndexMng& TListItem::TImageIndexMng::operator=(int image) {
    item_.list_.SetItemImage(item_.Row(), image);
    return *this;
}

void TListItem::TSubItemsMng::Add(const DString& text) {
    texts_.Anyade(text);
    Write(texts_.Numero());
}

void TListItem::TSubItemsMng::Write(int column) const {
    TListView& list = item_.list_;
    if (list.InReportView() && column < list.GetColumnCount())
        list.SetItem(item_.Row(), column, texts_[column - 1]);
}

TListItem* TListView::TwxvclItemsList::Add() {
    const int row = list_.GetItemCount();
    auto* item = new TListItem(list_, row);
    items_.Anyade(item);
    list_.InsertItem(row, wxString());
    list_.SetItemPtrData(row, reinterpret_cast<wxUIntPtr>(item));
    return item;
}

void TListView::TwxvclItemsList::Clear() {
    list_.selected_ = nullptr;
    list_.DeleteAllItems();
    items_.Vacia();
}

// Columns.

TListColumn& TListView::TColumnsMng::operator[](int i) {
    list_.column_.written_ = i;
    return list_.column_;
}

TListColumn::TCaptionMng& TListColumn::TCaptionMng::operator=(const DString& text) {
    TListView& list = column_.list_;
    wxListItem head;
    head.SetMask(wxLIST_MASK_TEXT);
    if (column_.written_ < 0 || column_.written_ >= list.GetColumnCount()) return *this;
    head.SetText(text);
    list.SetColumn(column_.written_, head);
    return *this;
}

void TListView::CreateColumns() {
    if (GetColumnCount() || Parse_Columns_String(DfmData.Columns)) return;
    for (const int i : {0, 1})
        InsertColumn(i, wxString::Format("Columna %d", i + 1), wxLIST_FORMAT_LEFT, wxLIST_AUTOSIZE_USEHEADER);
}

// A column without a width takes that of the one before; the last one may lack its "end".
int TListView::Parse_Columns_String(const DString& columns) {
    DString caption;
    int width = 50, count = 0;
    const auto insert = [&] {
        if (caption.strlen()) InsertColumn(count++, caption, wxLIST_FORMAT_LEFT, width);
        caption = "";
    };
    for (const auto part : std::views::split(columns.View(), '\n')) {
        DString line(part.data(), static_cast<int>(part.size()), columns.OwnCodepage()), name, value;
        line.Elimina_Caracteres_Todos("\r");
        line.Saca_EspaciosTabs_AntesDespues();
        if (line == "end") insert();
        if (!line.Separa_Por_Asignacion(name, value)) continue;
        name.Saca_EspaciosTabs_AntesDespues();
        value.Saca_EspaciosTabs_AntesDespues();
        if (name == "Caption") caption = ReadDfmText(value);
        if (name == "Width") width = value.atoi();
    }
    insert();
    return count;
}

// The list.

TViewStyle TListView::Str_to_ViewStyle(const DString& name) {
    return name == "vsSmallIcon" ? vsSmallIcon
           : name == "vsList"    ? vsList
           : name == "vsReport"  ? vsReport
                                 : vsIcon;
}

long TListView::Style_vcl_to_wx(TViewStyle style) {
    return wxBORDER_THEME | (style == vsIcon        ? wxLC_ICON
                             : style == vsSmallIcon ? wxLC_SMALL_ICON
                             : style == vsList      ? wxLC_LIST
                                                    : wxLC_REPORT);
}

TvclObject* TListView::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    const TViewStyle style = Str_to_ViewStyle(DfmData.ViewStyle);
    wxListView::Create(parent->Window(), GetID(), r.Pos(), r.Size(), Style_vcl_to_wx(style));
    if (style == vsReport) CreateColumns();
    BindEvent(eOnChange, &TListView::OnSelected, wxEVT_LIST_ITEM_SELECTED);
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        const bool all = e.GetKeyCode() == 'A' && e.GetModifiers() == wxMOD_CONTROL;
        all ? SelectAll() : e.Skip();
    });
    return this;
}

bool TListView::CreaEvento_WX(eTipoEventos kind) {
    switch (kind) {
        case eOnChange:
        case eOnCompare:
            return true;
        case eOnDblClick:
            return BindEvent(kind, &TListView::OnActivated, wxEVT_LIST_ITEM_ACTIVATED);
        case eOnStartDrag:
        case eOnEndDrag:
            return BindEvent(eOnStartDrag, &TListView::OnBeginDrag, wxEVT_LIST_BEGIN_DRAG);
        case eOnColumnClick:
            return BindEvent(kind, &TListView::OnColumn, wxEVT_LIST_COL_CLICK);
        default:
            return TControl::CreaEvento_WX(kind);
    }
}

bool TListView::PassesToToolkit(eTipoEventos kind) const { return kind != eOnKeyUp; }

void TListView::OnSelected(wxListEvent& e) {
    selected_ = reinterpret_cast<TListItem*>(GetItemData(e.GetIndex()));
    TwxvclEventParams p;
    DoEvent(eOnChange, nullptr, &p);
}

// One change, however many rows there are.
void TListView::SelectAll() {
    if (!GetItemCount()) return;
    {
        const wxEventBlocker quiet(this, wxEVT_LIST_ITEM_SELECTED);
        for (int row = 0; row < GetItemCount(); row++) Select(row);
    }
    if (!selected_) selected_ = InRow(0);
    TwxvclEventParams p;
    DoEvent(eOnChange, nullptr, &p);
}

void TListView::OnBeginDrag(wxListEvent&) {
    const wxWeakRef<wxWindow> alive = this;
    TwxvclEventParams p;
    DoEvent(eOnStartDrag, nullptr, &p);
    if (alive && DfmData.DragMode == 1) BeginDrag(true);
}

void TListView::OnColumn(wxListEvent& e) {
    column_.Index = e.GetColumn();
    TwxvclEventParams p;
    p.Column = &column_;
    DoEvent(eOnColumnClick, nullptr, &p);
}

int wxCALLBACK TListView::fnSortCallBack(wxIntPtr item1, wxIntPtr item2, wxIntPtr list) {
    TwxvclEventParams p;
    p.Item1 = reinterpret_cast<TListItem*>(item1);
    p.Item2 = reinterpret_cast<TListItem*>(item2);
    reinterpret_cast<TListView*>(list)->DoEvent(eOnCompare, nullptr, &p);
    return p.Compare;
}

void TListView::AlphaSort() { SortItems(&TListView::fnSortCallBack, reinterpret_cast<wxIntPtr>(this)); }

bool TListView::SetColumnWidth(int column, int width) {
    const bool done = wxListView::SetColumnWidth(column, width);
    Refresh();  // the toolkit paints only the rows anew, and leaves the headings as they were
    return done;
}

TListView::TSelectedMng& TListView::TSelectedMng::operator=(TListItem* item) {
    for (long i = list_.GetFirstSelected(); i != -1; i = list_.GetNextSelected(i)) list_.Select(i, false);
    list_.selected_ = item;
    if (!item) return *this;
    list_.Select(item->Row());
    list_.Focus(item->Row());
    return *this;
}

// The toolkit's lines have cells for their columns only when they are added in report style.
TListView::TViewStyleMng& TListView::TViewStyleMng::operator=(TViewStyle style) {
    struct Line {
        TListItem* item;
        wxString text;
        int image;
    };
    std::vector<Line> lines;
    for (int i = 0; i < list_.GetItemCount(); i++) {
        wxListItem line;
        line.SetId(i);
        line.SetMask(wxLIST_MASK_TEXT | wxLIST_MASK_IMAGE | wxLIST_MASK_DATA);
        list_.GetItem(line);
        lines.push_back({reinterpret_cast<TListItem*>(line.GetData()), line.GetText(), line.GetImage()});
    }
    list_.DeleteAllItems();
    list_.SetWindowStyleFlag(Style_vcl_to_wx(style));
    if (style == vsReport) list_.CreateColumns();
    for (const Line& line : lines) {
        const long row = list_.InsertItem(list_.GetItemCount(), line.text, line.image);
        list_.SetItemPtrData(row, reinterpret_cast<wxUIntPtr>(line.item));
        for (int i = 1; i <= line.item->SubItems.Numero(); i++) line.item->SubItems.Write(i);
    }
    if (list_.selected_) list_.Select(list_.selected_->Row());
    return *this;
}

TListView::TImageListMng& TListView::TImageListMng::operator=(TImageList* images) {
    list_.SetImageList(images, kind_ == 0 ? wxIMAGE_LIST_SMALL : wxIMAGE_LIST_NORMAL);
    return *this;
}
