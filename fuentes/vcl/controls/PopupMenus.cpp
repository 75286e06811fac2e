/*
 * Shows a tree of TMenuItem objects as a toolkit menu and runs the handler of the one chosen.
 * Popup builds the entries anew and numbers them, OnItemClick notes the chosen number, and
 * BuscaItem leads from that number back to the item. The numbers hold only until the next showing,
 * and the entries are destroyed as soon as the menu has closed.
 */
#include "vcl/controls/PopupMenus.h"

#include <wx/app.h>

#include "vcl/forms/Forms.h"

namespace {

// Has to be above 0, since 0 in menu_id_ marks an item without an entry and 0 in chosen_ means no
// choice.
constexpr int kFirstId = 10001;

// Searches depth first: BuscaItem tests the item itself and then comes back here for its
// sub-items. An id of 0 would match the first item without an entry, so Popup tests for it
// beforehand.
TMenuItem* Find(TControl& parent, int id) {
    for (TControl& child : parent.ChildControls())
        if (auto* item = dynamic_cast<TMenuItem*>(&child))
            if (TMenuItem* found = item->BuscaItem(id)) return found;
    return nullptr;
}

}  // namespace

TMenuItem::TMenuItem(TControl* owner, const char* caption) : TControl(nullptr), Caption(caption) {
    if (owner) FormVCL = owner->FormVCL;
}

TvclObject* TMenuItem::Creat(TControl*) {
    Caption = DfmData.Caption;
    Visible = DfmData.Visible;
    Enabled = DfmData.Enabled;
    return this;
}

void TMenuItem::Add(TMenuItem* item) {
    Adopt(*item);
    // A copy taken after the adoption, so it includes the new item.
    Count = ChildControls().Numero();
}

TMenuItem* TMenuItem::BuscaItem(int id) { return menu_id_ == id ? this : Find(*this, id); }

TPopupMenu::TPopupMenu(TControl* owner) : TControl(nullptr), owner_(owner) {
    if (owner) FormVCL = owner->FormVCL;
    Bind(wxEVT_MENU, &TPopupMenu::OnItemClick, this);
}

void TPopupMenu::Add(TMenuItem* item) { Adopt(*item); }

TMenuItem* TPopupMenu::BuscaItem(int id) { return Find(*this, id); }

void TPopupMenu::Popup(int x, int y) {
    // Taken and cleared at once, so the window serves for this showing only. With it, x and y are
    // relative to that window; without it they are screen coordinates and are converted below.
    wxWindow* over = std::exchange(over_, nullptr);
    wxPoint at(x, y);
    if (!over) {
        over = FormVCL                      ? FormVCL->Window()
               : owner_ && owner_->Window() ? owner_->Window()
                                            : wxTheApp->GetTopWindow();
        if (!over) return;
        at = over->ScreenToClient(at);
    }
    // An item hidden since the last showing would otherwise keep its old number and could be found
    // instead of the one chosen.
    ForgetIds(*this);
    int id = kFirstId;
    CreaMenuWX(*this, *this, id);
    // If the menu closes without a choice, the previous one must not run again.
    chosen_ = 0;
    if (GetMenuItemCount()) over->PopupMenu(this, at);
    while (GetMenuItemCount()) Destroy(FindItemByPosition(0));
    // Only now: the handler may delete the menu, with its whole form.
    if (TMenuItem* item = chosen_ ? BuscaItem(chosen_) : nullptr) item->DoEvent(eOnClick);
}

void TPopupMenu::ForgetIds(TControl& items) {
    for (TControl& child : items.ChildControls()) {
        if (auto* item = dynamic_cast<TMenuItem*>(&child)) item->menu_id_ = 0;
        ForgetIds(child);
    }
}

// id is passed by reference, so the numbers run on through the submenus. For A, B with C and D
// inside, and E, the entries get A 10001, C 10002, D 10003, B 10004, E 10005. Hidden items and
// separators use up a number too.
void TPopupMenu::CreaMenuWX(wxMenu& menu, TControl& items, int& id) {
    for (TControl& child : items.ChildControls()) {
        auto* item = dynamic_cast<TMenuItem*>(&child);
        if (item && item->Visible) {
            const wxString caption = item->Caption.strlen() ? item->Caption : DString(" ");
            if (item->ChildControls().Numero()) {
                auto* submenu = new wxMenu;
                submenu->Bind(wxEVT_MENU, &TPopupMenu::OnItemClick, this);
                CreaMenuWX(*submenu, *item, id);
                // The menu takes over the submenu, which goes when Popup destroys the entry.
                menu.Append(id, caption, submenu)->Enable(item->Enabled);
            } else if (item->Caption == "-") {
                menu.AppendSeparator();
            } else {
                // Only entries that can be chosen get here; separators and items with sub-items
                // keep 0.
                item->menu_id_ = id;
                wxMenuItem* entry =
                    item->Checked ? menu.AppendCheckItem(id, caption) : menu.Append(id, caption);
                entry->Enable(item->Enabled);
                if (item->Checked) entry->Check();
            }
        }
        id++;
    }
}
