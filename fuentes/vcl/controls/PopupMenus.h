#pragma once
#include <wx/menu.h>

#include "vcl/TControl.h"

// Popup menus. The items are controls without windows, in a tree; the toolkit's menu is made from them
// whenever it is shown, so changes count from the next time on.

class TMenuItem : public TControl {
public:
    explicit TMenuItem(TControl* owner = nullptr, const char* caption = "");
    TvclObject* Creat(TControl* parent) override;
    void SetCaption(const char* text) override { Caption = text; }
    void Add(TMenuItem* item);  // takes it over
    TMenuItem* BuscaItem(int id);

    DString Caption;  // "-": a line between the others
    bool Checked = false;
    int Count = 0;  // sub-items
    TOnEventMng OnClick{this, eOnClick};

private:
    friend class TPopupMenu;
    int menu_id_ = 0;  // of the last showing; 0: not shown
};

class TPopupMenu : public wxMenu, public TControl {
public:
    explicit TPopupMenu(TControl* owner = nullptr);
    void Add(TMenuItem* item);  // takes it over
    TMenuItem* BuscaItem(int id);

    // Shows the menu and returns when it has closed; by then the chosen item's handler has run. At a point of
    // the screen, or of the window set before, which counts once.
    void Popup(int x, int y);
    void SetOverWindow(wxWindow* window) { over_ = window; }

private:
    static void ForgetIds(TControl& items);
    void CreaMenuWX(wxMenu& menu, TControl& items, int& id);
    void OnItemClick(wxCommandEvent& e) { chosen_ = e.GetId(); }

    wxWindow* over_ = nullptr;
    TControl* owner_;
    int chosen_ = 0;
};
