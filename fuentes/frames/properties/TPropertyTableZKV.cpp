/*
 * Keeps the rows of a property table as a flat list linked into a tree, and turns mouse and keys
 * into selection, folding, scrolling and actions for the owner. A refill runs Clear, AddItem for
 * each row, then Done, which makes the links. Hit tests use the rectangles stored in the rows,
 * which belong to the last painting. MouseDown selects a row and notes the pressed zone, and
 * MouseUp reports an action only if the button is let go in that same place.
 */
#include "frames/properties/TPropertyTableZKV.h"

#include "files/translations/TIdiomaDef.h"
#include "vcl/toolkit/DesktopTheme.h"

// What the table knows about its rows, and what mouse and keys do. How it looks is in PropertyPainting.cpp.

namespace {

constexpr int kMaxHint = 300, kSplitterMargin = 20;

// All four edges count as inside, so a point on a border shared by two rectangles belongs to the
// one tested first.
bool Inside(const TRectIG& r, const TPointIG& p) {
    return p.x >= r.left && p.x <= r.right && p.y >= r.top && p.y <= r.bottom;
}

}  // namespace

// ---- A row

DString TPropertyItemZKV::GetValue() const {
    return hidden == 1          ? DString(PtrIdiomaDef->MovingMap[239])  // "Show"
           : shownText.strlen() ? shownText
                                : valor;
}

// The small parts are tested before the value and the name that may surround them; asked later,
// they would never be found.
EZonasPropertyItem TPropertyItemZKV::PuntoInterior(const TPointIG& p) const {
    const bool inValue = Inside(valueRect, p);
    if (!Inside(rowRect, p) && !inValue) return ZPI_Outside;
    if (Inside(arrowRect, p)) return ZPI_Arrow;
    if (Inside(r_check, p)) return ZPI_Check;
    if (Inside(editRect, p) && editable) return ZPI_Edit;
    if (inValue) return ZPI_Value;
    return deletable && Inside(deleteRect, p) ? ZPI_Delete : ZPI_Name;
}

// ---- The rows

TPropertyTableZKV::TPropertyTableZKV() {
    nameFont_ = valueFont_ = PanelFont();
    groupFont_ = PanelFont(true);
    linkFont_ = PanelFont(false, true);
}

TPropertyItemZKV& TPropertyTableZKV::AddItem(int level) {
    auto* item = new TPropertyItemZKV;
    item->nivel = level;
    maxLevel_ = std::max(maxLevel_, level);
    items_.Anyade(item);
    return *item;
}

void TPropertyTableZKV::Done() {
    // Each row is linked by its level to the one before it. With levels 0, 1, 1, 0 the second row
    // becomes child of the first, the third its sibling, and the fourth climbs from the third to
    // the first and becomes that one's sibling.
    for (int i = 1; i < items_.Numero(); i++) {
        TPropertyItemZKV *p = &items_[i - 1], &q = items_[i];
        if (q.nivel > p->nivel) {
            p->hijo = &q;
            q.padre = p;
            continue;
        }
        while (p->nivel > q.nivel && p->padre) p = p->padre;
        p->siguiente = &q;
        q.padre = p->padre;
    }
    // The mouse may come before the next painting.
    for (int i = 0; i < items_.Numero() && before_.Existe(i) && before_[i].campo == items_[i].campo; i++) {
        // Rows are matched from the top and only up to the first field that differs: old A, B, C
        // and new A, B, D carry over the places of A and B.
        const TPropertyItemZKV& old = before_[i];
        TPropertyItemZKV& f = items_[i];
        f.rowRect = old.rowRect;
        f.valueRect = old.valueRect;
        f.arrowRect = old.arrowRect;
        f.deleteRect = old.deleteRect;
        f.r_check = old.r_check;
        f.editRect = old.editRect;
    }
    before_.Vacia();
}

void TPropertyTableZKV::Clear() {
    // An empty list isn't moved, so a second Clear before Done doesn't lose the rows whose places
    // are still wanted.
    if (items_.Numero()) before_ = std::exchange(items_, VectorP<TPropertyItemZKV>(100, 100));
    // Both point into the rows that have just been put away.
    sel_ = above_ = nullptr;
    zoneAbove_ = pressed_ = ZPI_Outside;
    maxLevel_ = scroll = content = 0;
    frame_ = false;
}

void TPropertyTableZKV::Resize(const TRectIG& r) {
    divisor_ = r.Ancho() / 2;
    splitterChosen_ = false;
}

// Only the row's ancestors count; a folded heading is itself still visible.
bool TPropertyTableZKV::Item_Visible(const TPropertyItemZKV& item) const {
    for (const TPropertyItemZKV* p = item.padre; p; p = p->padre)
        if (!p->expandido) return false;
    return true;
}

// ---- The selected row

bool TPropertyTableZKV::SetSelected(TEnumCampo field) {
    for (TPropertyItemZKV& item : items_)
        if (item.campo == field) {
            sel_ = &item;
            for (TPropertyItemZKV* p = item.padre; p; p = p->padre) p->expandido = true;
            return true;
        }
    return false;
}

TEnumCampo TPropertyTableZKV::GetSelected() const { return sel_ ? sel_->campo : TEnumCampo(-1); }

// When nothing is selected the three results are left untouched.
bool TPropertyTableZKV::GetSelectedEx(TEnumCampo& field, TRectIG& value, RefElemento& e) const {
    if (!sel_) return false;
    field = sel_->campo;
    value = sel_->valueRect;
    e = sel_->elemento;
    return true;
}

DString TPropertyTableZKV::GetSelValue() const { return sel_ ? sel_->valor : DString(); }

bool TPropertyTableZKV::IsSelectEditable() const {
    return sel_ && sel_->editable && !sel_->check && !sel_->hijo;
}

// ---- Mouse and keys

TPropertyItemZKV* TPropertyTableZKV::FindXY(const TPointIG& p, EZonasPropertyItem& zone) {
    // Rows inside a folded heading are passed over, as they may still hold rectangles from when
    // they were shown.
    for (TPropertyItemZKV& item : items_)
        if (Item_Visible(item) && (zone = item.PuntoInterior(p)) != ZPI_Outside) return &item;
    zone = ZPI_Outside;
    return nullptr;
}

bool TPropertyTableZKV::MouseDown(const TPointIG& p, TEnumCampo& field, int& expand) {
    field = TEnumCampo(-1);
    expand = 0;
    pressed_ = ZPI_Outside;
    movingSplitter_ = IsOnSplitter(p);
    if (movingSplitter_) return false;
    EZonasPropertyItem zone;
    TPropertyItemZKV* item = FindXY(p, zone);
    if (!item) return false;
    // The selection changes before the zones are judged, because IsSelectEditable below asks about
    // sel_, which must already be this row.
    const bool other = std::exchange(sel_, item) != item;
    if (zone == ZPI_Arrow) {
        // The arrow acts on the press; pressed_ stays ZPI_Outside, so the release does nothing
        // more.
        item->expandido = !item->expandido;
        expand = item->expandido ? 1 : -1;
        field = item->campo;
    } else if (item->hijo && (zone == ZPI_Name || (zone == ZPI_Value && !item->enlace))) {
        pressed_ = ZPI_Name;  // the whole heading is the button
    } else if (zone == ZPI_Value ? item->enlace || IsSelectEditable() : zone != ZPI_Name) {
        pressed_ = zone;
    }
    return other || expand || pressed_;
}

bool TPropertyTableZKV::MouseMove(const TPointIG& p, bool buttonDown, int& cursor) {
    cursor = 0;
    if (movingSplitter_) {
        // Leaves each column at least 20 pixels: in a table 300 wide, a mouse at 310 puts the
        // divider at 280.
        divisor_ = std::max(kSplitterMargin, std::min(p.x, client_.Ancho() - kSplitterMargin));
        splitterChosen_ = true;
        cursor = 1;
        return true;
    }
    EZonasPropertyItem zone;
    TPropertyItemZKV* item = FindXY(p, zone);
    if (!buttonDown) cursor = IsOnSplitter(p) ? 1 : item && item->enlace && zone == ZPI_Value ? 2 : 0;
    // Both members must be updated on every move, so the row is exchanged ahead of the return,
    // where || could skip it.
    const bool other = std::exchange(above_, item) != item;
    return (std::exchange(zoneAbove_, zone) != zone) || other;
}

bool TPropertyTableZKV::MouseUp(const TPointIG& p, TEnumCampo& field, int& action) {
    field = TEnumCampo(-1);
    action = AP_None;
    if (std::exchange(movingSplitter_, false)) return true;
    const EZonasPropertyItem pressed = std::exchange(pressed_, ZPI_Outside);
    if (pressed == ZPI_Outside) return false;
    EZonasPropertyItem zone;
    // Letting go over another row cancels the click, but the answer is still true because the row
    // no longer counts as pressed.
    if (FindXY(p, zone) != sel_) return true;
    // MouseDown notes a press on a heading's value as ZPI_Name, so the release has to be
    // translated likewise.
    if (pressed == ZPI_Name && zone == ZPI_Value) zone = ZPI_Name;
    if (zone != pressed) return true;
    if (zone == ZPI_Name)
        action = AP_Fold;
    else if (zone == ZPI_Delete)
        action = AP_Delete;
    else if (zone == ZPI_Check && sel_->editable && sel_->check)
        action = AP_Check;
    else if (zone == ZPI_Edit)
        action = AP_Edit;
    else if (zone == ZPI_Value && sel_->hidden)
        sel_->hidden = 2;
    else if (zone == ZPI_Value)
        action = sel_->enlace ? AP_Link : AP_Choose;
    if (action) field = sel_->campo;
    return true;
}

bool TPropertyTableZKV::MouseLeave() {
    zoneAbove_ = ZPI_Outside;
    return std::exchange(above_, nullptr) != nullptr;
}

bool TPropertyTableZKV::MouseWheel(int turn) {
    constexpr int kPixelsOfStep = 60;
    const int step = (turn > 0) - (turn < 0);
    const int before = scroll;
    // Only the direction of the turn counts. With content of 500 in a view of 300, 180 goes to 200
    // and not 240; content that fits gives an upper limit of 0.
    scroll = std::clamp(scroll + step * kPixelsOfStep, 0, std::max(content - client_.Alto(), 0));
    return scroll != before;
}

bool TPropertyTableZKV::KeyArrow(int step) {
    // A step of 0 is refused, as the loop below could then stay on a folded row for ever.
    if (!sel_ || !step) return false;
    int i = items_.Busca_Numero(sel_) + step;
    while (items_.Existe(i) && !Item_Visible(items_[i])) i += step;
    if (!items_.Existe(i)) return false;
    sel_ = &items_[i];
    // The rectangles date from the painting at paintedScroll_, and dy shifts them to the present
    // scroll. Painted at 0 and now at 60, a row with top 50 lies at -10, so scroll becomes 50 and
    // the row touches the upper edge.
    const int dy = paintedScroll_ - scroll;  // keys may come faster than paintings
    if (sel_->rowRect.top + dy < 0)
        scroll += sel_->rowRect.top + dy;
    else if (sel_->rowRect.bottom + dy > client_.bottom)
        scroll += sel_->rowRect.bottom + dy - client_.bottom;
    return true;
}

// Takes the first visible row whose top isn't scrolled off, or the very first row if there is
// none; an existing selection is kept.
bool TPropertyTableZKV::SelectFirst() {
    if (sel_ || !items_.Numero()) return false;
    const int dy = paintedScroll_ - scroll;
    const auto inView = [&](const TPropertyItemZKV& f) { return Item_Visible(f) && f.rowRect.top + dy >= 0; };
    int i = 0;
    while (items_.Existe(i) && !inView(items_[i])) i++;
    sel_ = &items_[items_.Existe(i) ? i : 0];
    return true;
}

// A positive number opens, a negative one closes and 0 toggles; false if the row has no children
// or is already as asked.
bool TPropertyTableZKV::Fold(int expand) {
    if (!sel_ || !sel_->hijo || (expand && sel_->expandido == (expand > 0))) return false;
    sel_->expandido = !sel_->expandido;
    return true;
}

void TPropertyTableZKV::DoShowHint(DString& text) const {
    // the others are never cut
    if (above_ && zoneAbove_ == ZPI_Value)
        text = above_->fullText;
    else if (above_ && zoneAbove_ == ZPI_Name)
        text = !above_->name_cut       ? above_->hint
               : above_->hint.strlen() ? DString(above_->nombre) << "\n"
                                                                 << above_->hint
                                       : above_->nombre;
    // A hint that merely repeats a name shown in full is dropped.
    const bool shown = above_ && !above_->name_cut && text == above_->nombre;
    if (text.strlen() > kMaxHint || text == " " || shown) text = "";
}
