/*
 * Shows sheets of controls behind tabs, on top of the toolkit's notebook. A sheet becomes a page
 * in two ways, from a form description through Creat or by code through Set_PageControl, and both
 * end in CreatePageWindow. Changing the page asks the OnChanging handler first, which can refuse,
 * and tells OnChange afterwards. A sheet lays out its controls only once it has had a size event
 * while belonging to a form, because their anchors are measured then.
 */
#include "vcl/tabs/PageControl.h"

#include "vcl/forms/Forms.h"

TPageControl::~TPageControl() {
    // The sheets go with the controls, before the toolkit would delete its pages.
    SetEvtHandlerEnabled(false);
    while (GetPageCount()) wxNotebook::RemovePage(GetPageCount() - 1);
}

TvclObject* TPageControl::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxNotebook::Create(parent->Window(), GetID(), r.Pos(), r.Size());
    return this;
}

bool TPageControl::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange) return BindEvent(kind, &TPageControl::OnChanged, wxEVT_NOTEBOOK_PAGE_CHANGED);
    if (kind == eOnChanging) return BindEvent(kind, &TPageControl::OnAsked, wxEVT_NOTEBOOK_PAGE_CHANGING);
    return TControl::CreaEvento_WX(kind);
}

// Both also come from page controls on the pages.

void TPageControl::OnChanged(wxBookCtrlEvent& e) {
    e.Skip();
    if (e.GetEventObject() == this) DoEvent(eOnChange);
}

void TPageControl::OnAsked(wxBookCtrlEvent& e) {
    e.Skip();
    if (e.GetEventObject() != this) return;
    TwxvclEventParams p;
    DoEvent(eOnChanging, nullptr, &p);
    if (p.Accept) return;
    e.Skip(false);  // a skipped event refuses nothing
    e.Veto();
}

TTabSheet* TPageControl::TPagesMng::operator[](int i) const {
    return dynamic_cast<TTabSheet*>(pages_.GetPage(static_cast<size_t>(i)));
}

TTabSheet* TPageControl::GetActivePage() const { return dynamic_cast<TTabSheet*>(GetCurrentPage()); }

void TPageControl::SetActivePageIndex(int i) {
    // The toolkit's SetSelection obeys a refusal only after the next click.
    if (i == GetSelection() || !SendPageChangingEvent(i)) return;
    // ChangeSelection sends no events by itself, so the two are sent here around it, in the order
    // that a click gives.
    const int before = ChangeSelection(static_cast<size_t>(i));
    SendPageChangedEvent(before, i);
}

int TPageControl::GetPageIndex(const TTabSheet* sheet) const { return FindPage(sheet); }

void TPageControl::RemovePage(TTabSheet* sheet) {
    const int i = GetPageIndex(sheet);
    if (i < 0) return;
    // Moves to the left neighbour while the page still exists, so that the handlers hear of it; if
    // they refuse, the sheet is removed all the same.
    if (i > 0 && i == GetSelection()) SetActivePageIndex(i - 1);
    wxNotebook::RemovePage(static_cast<size_t>(i));
}

TTabSheet::TTabSheet(TControl*) : TwxVCLsize(this) { Bind(wxEVT_SIZE, &TTabSheet::OnSize, this); }

TTabSheet::~TTabSheet() {
    // Without this the notebook would keep a pointer to a deleted page. A sheet without a parent,
    // or one taken out before, has nothing to undo.
    auto* pages = dynamic_cast<wxNotebook*>(GetParent());
    if (const int i = pages ? pages->FindPage(this) : wxNOT_FOUND; i != wxNOT_FOUND)
        pages->RemovePage(static_cast<size_t>(i));
}

void TTabSheet::CreatePageWindow(TPageControl& pages, const wxPoint& pos, const wxSize& size,
                                 const wxString& text) {
    wxPanel::Create(&pages, GetID(), pos, size);
    pages.AddPage(this, text);
}

TvclObject* TTabSheet::Creat(TControl* parent) {
    auto* pages = dynamic_cast<TPageControl*>(parent);
    if (!pages) {
        ErrorWXVCL("A tab sheet outside of a page control");
        return this;
    }
    const TRectwxDlg r(DfmData, *parent);
    CreatePageWindow(*pages, r.Pos(), r.Size(), DfmData.Name);
    if (DfmData.Layout != loPlaced && DfmData.Caption.strlen()) SetCaption(DfmData.Caption);
    return this;
}

void TTabSheet::Set_PageControl(TPageControl* pages) {
    CreatePageWindow(*pages, wxDefaultPosition, wxDefaultSize, "!!!!");
    // Without a form OnSize returns early, and the sheet's controls would not be laid out.
    FormVCL = pages->FormVCL;
    if (FormVCL) FormVCL->AddDynamicControl(pages, this);
}

TPageControl* TTabSheet::Get_PageControl() const { return dynamic_cast<TPageControl*>(GetParent()); }

void TTabSheet::SetCaption(const char* text) {
    TPageControl* pages = Get_PageControl();
    // Before the sheet is a page it has no tab, and the text is dropped.
    const int i = pages ? pages->GetPageIndex(this) : -1;
    DString caption = text;
    if (DfmData.Layout != loPlaced) caption.Elimina_Umpersand();
    if (i >= 0) pages->SetPageText(static_cast<size_t>(i), caption);
}

void TTabSheet::OnSize(wxSizeEvent& e) {
    e.Skip();
    if (!FormVCL) return;
    // Anchors are measured once, before the first layout can move anything.
    if (!std::exchange(sized_, true)) MeasureAnchors();
    RelayoutVCL();
}

// The controls were drawn for the size that the sheet has while the page control is as described.
void TTabSheet::MeasureAnchors() {
    const TPageControl* pages = Get_PageControl();
    const TControl* around = pages ? static_cast<TControl*>(pages->Parent) : nullptr;
    if (!around) return;
    // A page control described as 400 wide that is now 500, with 492 inside the sheet, gives 400 -
    // 500 + 492 = 392: the space around the sheet counts as unchanged.
    const wxRect drawn = TRectwxDlg(pages->DfmData, *around).Size() - pages->GetSize() + GetClientSize();
    for (TControl& c : ChildControls())
        if (c.DfmData.Anchors.right || c.DfmData.Anchors.bottom) c.DfmData.CalcAnchors(drawn, *this);
}

void TTabSheet::RelayoutVCL(const wxRect& area) {
    if (sized_) TwxVCLsize::RelayoutVCL(area);
}
