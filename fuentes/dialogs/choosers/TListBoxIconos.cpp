/*
 * Keeps items with an icon and a number in step with the lines of a list box, which itself
 * receives just the texts. Changes go to both at the same index, so a line of the box is also an
 * index into items_. Init has to come first, since box_ is used without a check. When the box is
 * to be painted, DrawItem takes the icon and text from items_.
 */
#include "dialogs/choosers/TListBoxIconos.h"

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "vcl/lists/Lists.h"
#include "vcl/painting/TCanvas.h"
#include "vcl/toolkit/DesktopTheme.h"

void TListBoxIconos::Init(TListBox* box, const TDibIG* strip) {
    box_ = box;
    strip_ = strip;
    box->MultiSelect = true;
    // Lines left from an earlier use would have no matching items.
    Vacia();
}

std::vector<int> TListBoxIconos::Selected() const {
    std::vector<int> lines;
    for (int i = 0; Exists(i); i++)
        if (box_->Selected[i]) lines.push_back(i);
    return lines;
}

int TListBoxIconos::GetSelIndex() const { return box_->ItemIndex; }

void TListBoxIconos::Vacia() {
    items_.clear();
    box_->Items->Clear();
}

void TListBoxIconos::Anyade_Imagen(int position, const DString& text, int image, int data) {
    items_.insert(Exists(position) ? items_.begin() + position : items_.end(), {text, image, data});
    // A position without an item means the end. This second test sees the grown vector: with three
    // items, position 3 is appended above and counts as existing here, which again inserts at the
    // end.
    box_->Items->InsertObject(Exists(position) ? position : -1, text);
}

void TListBoxIconos::Elimina(int index) {
    if (!Exists(index)) return;
    items_.erase(items_.begin() + index);
    box_->Items->Delete(index);
}

void TListBoxIconos::Intercambia(int a, int b) {
    // Unlike Elimina, which ignores a wrong index, at() throws for it, before anything is swapped.
    std::swap(items_.at(size_t(a)), items_.at(size_t(b)));
    // Only the texts are kept in the box; icon and data are read from items_.
    for (const int line : {a, b}) box_->SetString(unsigned(line), items_[size_t(line)].text);
}

void TListBoxIconos::DrawItem(int index, const TRectIG& r, TOwnerDrawState state) const {
    constexpr int kIconIndent = 8, kTextIndent = 35, kTransparentText = 4, kLiteralAmpersand = 0x800;
    const bool selected = state & 1;
    IDCdir dc;
    dc.SetCanvas(box_->Canvas);
    dc.SetPen(selected ? CurrentTheme.selection : CurrentTheme.window);
    dc.SetBrush(selected ? CurrentTheme.selection : CurrentTheme.window);
    dc.Rectangle(r);
    // The background is painted before this, so a line without an item is still cleared.
    if (!Exists(index)) return;

    const TItemListBoxIconos& item = items_[size_t(index)];
    if (strip_ && item.image > 0) {
        const TRectIG cell = TSkinVarnoGPS::Cell(*strip_, item.image);
        // Centred in height: in a line from 0 to 20, a cell 16 high starts at 10 - 8 = 2.
        const TPointIG corner(r.left + kIconIndent, r.Centro().y - cell.Alto() / 2);
        dc.StretchDIBits_Transparent({corner, TSizeIG{cell.Ancho(), cell.Alto()}}, cell, *strip_);
    }
    TRectIG room(r.left + kTextIndent, r.top, r.right, r.bottom);
    dc.SetFont(PanelFont());
    dc.SetBkMode(kTransparentText);
    dc.SetTextColor(selected ? CurrentTheme.selectedText : CurrentTheme.text);
    dc.DrawTextA(item.text, room, TextFormat::kMiddleVertical | kLiteralAmpersand);
}
