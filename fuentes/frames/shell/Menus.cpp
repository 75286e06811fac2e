/*
 * Turns command sets into toolkit menus and leads a chosen item back to its command. FillMenu
 * gives each command entry a number from the creator's range and keeps its id and parameter in
 * entries_; Busca reverses that, and Actualiza uses it to ask Estado how an item should look.
 * ExecContextMenu goes the whole way at once: fill, update, pop up, look up, run. The other
 * functions prepare sets and icons, such as recent files, the submenus of buttons and pictures cut
 * from strips.
 */
#include "frames/shell/Menus.h"

#include <wx/app.h>
#include <wx/image.h>
#include <wx/weakref.h>

#include "commands/Keys.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "settings/TConfig.h"
#include "vcl/TControl.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "vcl/toolkit/MenuKeys.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr TComandasVarnoGPS kRecentFiles = CMD_RecentFiles, kRecent1 = CMD_RecentFile1,
                            kEditCommands = CMD_MenusToolbarsAndKeys;

DString TextOf(const TItemComanda& item) {
    DString t = item.Nombre();
    TIdiomaDef::Sustituye_Id_Idioma(t);
    return t;
}

// A text with mnemonics in menus that have them; a name of data shows its "&".
wxString Label(const TItemComanda& item, bool title) {
    wxString t = TextOf(item);
    if (!title) t.Replace("&", "&&");
    return t.empty() ? wxString("?") : t;
}

// Id and parameter must both agree, since one command may stand in a set several times with
// different parameters. Entries without a key are passed over, and the first match wins.
const TItemComanda* KeyOf(const TItemComanda& item, const TVectorComandas* keys) {
    if (keys)
        for (const TItemComanda& t : *keys)
            if (t.id == item.id && t.key && t.param == item.param) return &t;
    return nullptr;
}

// The view or a window has a handler for it. Entries that nobody answers are left out of the menus.
bool IsAnswered(const TItemComanda& item) {
    if (item.submenu) {
        for (const TItemComanda& entry : *item.submenu)
            if (IsAnswered(entry)) return true;
        return !item.submenu->Numero();  // it may be filled later
    }
    const auto& state = TMenuVarnoGPSCreator::Estado;
    // While no Estado is set, every command but a separator counts as answered. The list of recent
    // files and the view's own commands are accepted without asking it.
    return item.id == kRecentFiles || TVisor_VarnoGPS::HasCommand(item.id) ||
           (item.id != CMD_Separator && (!state || state(item.id, item.param) & CommandVisible));
}

// A file that isn't there gives an image whose IsOk is false, which callers have to test.
wxImage Strip(const char* name) {
    TStringNomFitx f(name);
    f.Set_Path_ExeD("symbols/skins");
    wxImage picture;
    if (!wxImage::FindHandler(wxBITMAP_TYPE_PNG)) wxImage::AddHandler(new wxPNGHandler);
    if (TFitxUtils::Verifica_Existencia_Archivo(f)) picture.LoadFile(wxString(f), wxBITMAP_TYPE_PNG);
    return picture;
}

wxImage ForTheme(wxImage icon) {
    constexpr int kPixelBytes = 3;
    if (!CurrentTheme.IsDark()) return icon;
    // The data are three bytes a pixel without gaps, so pixel i starts at byte 3 * i.
    for (int i = 0; i < icon.GetWidth() * icon.GetHeight(); i++) LightenInk(icon.GetData() + i * kPixelBytes);
    return icon;
}

}  // namespace

wxBitmapBundle CommandIcon(TComandasVarnoGPS id, const DString& icon) {
    // Loaded at the first call and kept unchanged. ForTheme works on a piece cut out later, so
    // icons made after a change of theme follow it.
    static const wxImage kStrips[] = {Strip("buttons24.png"), Strip("buttons48.png")};
    // A name that doesn't begin with a dot is tried as a picture of its own. If that can't be
    // loaded, the icon comes from the strips.
    if (icon.strlen() && icon[0] != '.')
        if (const wxImage strip = Strip(icon); strip.IsOk())
            return wxBitmapBundle::FromBitmap(wxBitmap(strip.Scale(24, 24, wxIMAGE_QUALITY_HIGH)));
    const int n = IDiconComanda(id);
    wxVector<wxBitmap> pictures;
    // Icons are squares as high as their strip. With a height of 24, icon 3 begins at x = 72 and
    // needs a strip at least 96 wide; a strip that is too short or missing adds no size to the
    // bundle.
    for (const wxImage& t : kStrips)
        if (const int side = t.IsOk() ? t.GetHeight() : 0; n >= 0 && side && (n + 1) * side <= t.GetWidth())
            pictures.push_back(wxBitmap(ForTheme(t.GetSubImage(wxRect(n * side, 0, side, side)))));
    return pictures.empty() ? wxBitmapBundle() : wxBitmapBundle::FromBitmaps(pictures);
}

int TMenuVarnoGPSCreator::New(const TItemComanda& item, bool tickable) {
    // The limit keeps ranges apart: numbers from 20000 on end at 24999, below the 26000 where
    // context menus begin.
    if (entries_.size() >= kMaxEntries) return wxID_NONE;
    entries_.push_back({item.id, item.param, tickable});
    return first_ + static_cast<int>(entries_.size()) - 1;
}

const TMenuVarnoGPSCreator::Entry* TMenuVarnoGPSCreator::Busca(int item) const {
    // The reverse of New: with first_ = 20000 the third entry has number 20002 and is found at
    // index 2. The pointer holds only until entries_ changes, as a growing vector may move its
    // contents.
    const int i = item - first_;
    return i >= 0 && i < static_cast<int>(entries_.size()) ? &entries_[i] : nullptr;
}

void TMenuVarnoGPSCreator::FillMenu(wxMenu& menu, const TVectorComandas& commands,
                                    const TVectorComandas* keys) {
    // True for an empty menu, too, so that no separator comes first or follows another, even when
    // the entries between them were left out.
    const auto endsWithLine = [&] {
        const size_t n = menu.GetMenuItemCount();
        return n == 0 || menu.FindItemByPosition(n - 1)->IsSeparator();
    };
    for (const TItemComanda& item : commands) {
        if (item.id == CMD_Separator) {
            if (!endsWithLine()) menu.AppendSeparator();
            continue;
        }
        if (!IsAnswered(item)) continue;
        // Stands outside the block that fills it because `submenu` may point to it until the
        // recursion below is over.
        TVectorComandas own;
        const TVectorComandas* submenu = item.submenu.get();
        // One level for the list of files, also when it stands alone below a title.
        const TItemComanda& list = submenu && submenu->Numero() == 1 ? (*submenu)[0] : item;
        if (!list.submenu && list.id == kRecentFiles) {
            ObtenSubMenu_Boton(list.id, list.param, own);
            submenu = &own;
        }
        if (submenu) {
            auto* child = new wxMenu;
            FillMenu(*child, *submenu, keys);
            const bool blank = child->GetMenuItemCount() == 0;
            // A submenu without entries stays in sight, greyed. Its title loses the mnemonic
            // marks, whereas entries of data show their "&".
            menu.AppendSubMenu(child, wxControl::RemoveMnemonics(Label(item, true)))->Enable(!blank);
        } else if (item.id > 0) {
            // A menu without keys is that of an element: it shows the properties, and never closes them.
            const bool tickable = IsTickableCommand(item.id) && (item.id != CMD_Properties || keys);
            wxString text = Label(item, false);
            const TItemComanda* t = KeyOf(item, keys);
            const std::string key = t ? keycode::MenuText(t->key) : "";
            // Text after a tab becomes an accelerator of the toolkit, which would take the key
            // from the control with the focus. Keys that belong to the focus are therefore only
            // shown.
            const bool onlyShows = t && keycode::BelongsToFocus(t->key);
            if (!key.empty() && !onlyShows) text << "\t" << key;
            wxMenuItem* entry =
                menu.Append(New(item, tickable), text, wxString(), tickable ? wxITEM_CHECK : wxITEM_NORMAL);
            if (!key.empty() && onlyShows) ShowKeyInMenu(*entry, key);
        }
    }
    // Takes away a separator left at the end, for instance when nothing after it was answered.
    if (const size_t n = menu.GetMenuItemCount(); n && endsWithLine())
        menu.Destroy(menu.FindItemByPosition(n - 1));
}

void TMenuVarnoGPSCreator::CreateMenuBar(wxMenuBar& bar, const TVectorComandas& commands,
                                         const TVectorComandas& keys) {
    while (bar.GetMenuCount()) delete bar.Remove(bar.GetMenuCount() - 1);
    TVectorComandas loose;  // which the user has put beside the menus
    for (const TItemComanda& item : commands)
        if (item.submenu) {
            auto* menu = new wxMenu;
            FillMenu(*menu, *item.submenu, &keys);
            bar.Append(menu, Label(item, true));
        } else if (item.id > 0) {
            loose.Anyade(new TItemComanda(item));
        }
    // The bar owns a menu only once it is appended; if nothing is loose, the pointer frees it.
    auto more = std::make_unique<wxMenu>();
    FillMenu(*more, loose, &keys);
    if (more->GetMenuItemCount()) bar.Append(more.release(), PtrIdiomaDef->Menu[21520]);  // "More"
}

// Touches an item only when its state differs. Separators have no entry and are skipped; without
// Estado the state is 0, so commands are greyed and lose their ticks.
void TMenuVarnoGPSCreator::Actualiza(wxMenu& menu) {
    for (wxMenuItem* item : menu.GetMenuItems()) {
        if (item->IsSubMenu()) {
            Actualiza(*item->GetSubMenu());
        } else if (const Entry* e = Busca(item->GetId())) {
            const int state = Estado ? Estado(e->id, e->param) : 0;
            if (const bool active = state & CommandActive; active != item->IsEnabled()) item->Enable(active);
            if (const bool mark = state & CommandTicked; e->tickable && mark != item->IsChecked())
                item->Check(mark);
        }
    }
}

void TMenuVarnoGPSCreator::Actualiza(wxMenuBar& bar) {
    for (size_t i = 0; i < bar.GetMenuCount(); i++) Actualiza(*bar.GetMenu(i));
}

void TMenuVarnoGPSCreator::Init_Menu_VColor(TVectorComandas& commands) {
    commands.Vacia();
    for (const int id : {CMD_ColourByValue, CMD_LimitsOfColourScale, CMD_Separator})
        commands.Anyade_Comanda(id);
    TCampos fields;
    fields.Set_Campos_Disponibles_Colorv();
    for (const TDatosCampo& field : fields) {
        DString name;
        Nombre_Campo(field.campo, name);
        // All fields share one command, and the parameter tells them apart by the number of the
        // field.
        commands.Anyade_Comanda(CMD_ColourByValue, false, name, DString() << int(field.campo));
    }
}

void ObtenSubMenu_Boton(TComandasVarnoGPS id, const char* param, TVectorComandas& commands) {
    commands.Vacia();
    if (id == kRecentFiles) {
        TConfigRecent& list = Config->GetConfigRecent(param);
        list.ReadRecents();
        // The command carries the index in the list, not the place in the menu: if name 1 is
        // empty, names 0 and 2 still become kRecent1 and kRecent1 + 2.
        for (int i = 0; i < list.Numero(); i++)
            if (const TStringNomFitx name = list[i]; name.strlen())
                commands.Anyade_Comanda(kRecent1 + i, false, name.nom_fitx_ext(), param);
        return;
    }
    // What stands as a submenu below this command in one of the sets.
    for (const TVectorComandas* v : {&CjtoComandas_Botones, &CjtoComandas_Botones2D, &CjtoComandas_Botones3D})
        for (const TItemComanda& item : *v)
            if (item.id == id && item.submenu && item.param == param)
                return commands.Anyade(*item.submenu, false);
}

void CreaMenuContextualToolBar(int type, TVectorComandas& commands, TComandasVarnoGPS, const char*) {
    commands.Vacia();
    commands.Anyade_Comanda(kEditCommands, false, nullptr, DString() << type);
}

void TellOfRestingMouse() {
    // Waits for the event loop, then sends a motion event to whatever window is under the mouse by
    // that time, with the place in its own client coordinates.
    wxTheApp->CallAfter([] {
        const wxPoint mouse = wxGetMousePosition();
        wxWindow* const below = wxFindWindowAtPoint(mouse);
        if (!below || wxGetTopLevelParent(below)->IsBeingDeleted()) return;
        wxMouseEvent move(wxEVT_MOTION);
        move.SetPosition(below->ScreenToClient(mouse));
        move.SetEventObject(below);
        below->HandleWindowEvent(move);
    });
}

void ExecContextMenu(wxWindow* window, wxWindow*, const TVectorComandas& commands, const TPointIG& point,
                     TVisor_VarnoGPS* view, bool) {
    TMenuVarnoGPSCreator creator(26000);
    wxMenu menu;
    creator.FillMenu(menu, commands);
    if (!window || !menu.GetMenuItemCount()) return;
    // Has to follow FillMenu, which sets neither ticks nor greying.
    creator.Actualiza(menu);
    const auto* control = dynamic_cast<TControl*>(window);
    // Weak, because the focused window may be destroyed while the menu is open.
    const wxWeakRef<wxWindow> focus = wxWindow::FindFocus();
    window->UnsetToolTip();  // it tells of the place that was clicked, and would come back beside another one
    // The point comes in pixels of the control and the toolkit wants its own units: at 2 pixels a
    // unit, (100, 60) becomes (50, 30). When the menu is dismissed the answer is no number of the
    // creator, and Busca returns null.
    const int item = window->GetPopupMenuSelectionFromUser(
        menu, wxPoint(point.x, point.y) / (control ? control->PointsPerUnit() : 1));
    const TMenuVarnoGPSCreator::Entry* e = creator.Busca(item);
    // It comes back later than the answer, and who has it takes the command first.
    if (e && focus && !wxWindow::FindFocus()) focus->SetFocus();
    if (e && e->id == CMD_Properties && view && view->DatosC)  // the window would close the panel
        view->Ejecuta_Comanda_ObjD(e->id);
    else if (e && TMenuVarnoGPSCreator::Ejecuta)
        TMenuVarnoGPSCreator::Ejecuta(e->id, e->param);
    TellOfRestingMouse();
}
