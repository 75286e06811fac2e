/*
 * Edits the command sets behind menus, toolbars and keys with two trees: the commands to choose
 * from, and the set being shown. `Activate` has to run before the user's actions, because it ends
 * in `ShowKind`, which points `set_` at the program's own set. Most edits turn a tree node into a
 * list and an index through `GetVecComandasPos`, alter that list and call `Changed`, which marks
 * the set and rebuilds its tree. The nodes of that tree point straight at the items, so a node is
 * useless after a rebuild. `Lee` writes a marked set, on a change of kind and at the end.
 */
#include "dialogs/commands/TFrame_Opciones_Teclas.h"

#include "base/TRegistroUsuario.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/commands/TForm_Seleccionar_Tecla.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/controls/TextControls.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/TreeView.h"

namespace {

// `kBlankIcon` is an index into `icons_`: it holds only as long as the constructor adds the
// transparent image first.
constexpr int kIconSide = 24, kBlankIcon = 0;
constexpr int kUsualKinds[] = {TC_Keys,      TC_Buttons,  TC_Buttons2D, TC_Buttons3D,
                               TC_MovingMap, TC_MainMenu, TC_LeftPanel};
constexpr int kPrototypeKinds[] = {TC_PopupMap, TC_PopupTrack, TC_PopupWpt, TC_EditPolylines};
constexpr int kRestoredKinds[] = {TC_Buttons,   TC_Buttons2D, TC_Buttons3D, TC_Keys,
                                  TC_MovingMap, TC_MainMenu,  TC_LeftPanel, TC_EditPolylines};
// `Selecciona_Item` lets these into a list that already has them; other commands are refused a
// second time, except in a TC_DruvelKeys set.
constexpr int kMayRepeat[] = {CMD_Separator,     CMD_QuickWaypointAtMyPosition, CMD_OpenFile, CMD_OpenWebPage,
                              CMD_ChangeSetting, CMD_OpenWebPageInBrowser};

// `Data` has two meanings. In TreeViewBotones it points to the item, read here; in
// TreeViewDisponibles it is the command number itself, read by `CommandOf`. Using the wrong one
// would treat a number as an address. The root nodes are given no `Data`, and count as no item and
// command 0.
TItemComanda* ItemOf(const TTreeNode* node) {
    return node ? static_cast<TItemComanda*>(node->Data) : nullptr;
}
int CommandOf(const TTreeNode* node) { return node ? int(reinterpret_cast<intptr_t>(node->Data)) : 0; }

// The name as the trees and questions show it. An item left without any text appears as its
// number, so id 57 gives "#57" rather than an empty row.
DString NameOf(const TItemComanda& item) {
    if (item.id == CMD_Separator) return DString("— ") << PtrIdiomaDef->Menu[21536] << " —";  // "Separator"
    DString name = item.Nombre();
    TIdiomaDef::Sustituye_Id_Idioma(name);
    if (item.id <= 0) name.Elimina_Umpersand();
    return name.strlen() ? name : DString("#") << item.id;
}

// `filter` must already be in upper case, since only the name is converted here. An all-digit
// filter works both ways: "57" finds names that contain 57 and also the command whose id is 57. An
// empty filter matches everything.
bool Matches(const TItemComanda& item, const wxString& filter) {
    long number = 0;
    return wxString(NameOf(item)).Upper().Contains(filter) || (filter.ToLong(&number) && number == item.id);
}

// Looks at this one list, not into submenus, and passes over items with a parameter, so a command
// with a parameter doesn't block the plain one.
bool Holds(const TVectorComandas& list, int command) {
    for (const TItemComanda& item : list)
        if (item.id == command && !item.param.strlen()) return true;
    return false;
}

// The waypoint that is made at once needs its symbol. False: cancelled.
bool Edit_Avanzado(TItemComanda& item) {
    if (item.id != CMD_QuickWaypointAtMyPosition) return true;
    TStringNomFitx file;
    if (!Get_Nombre_Archivo(TA_Fotos, file, GNA_Abrir, NameOf(item))) return false;
    item.param = file.nom_fitx_sinext();
    return true;
}

}  // namespace

bool TFrame_Opciones_Teclas::Ejecuta(int kind) {
    // Declared before `dialog` so that it outlives the editor, which keeps a reference to it and
    // ends with the dialog.
    bool changed = false;
    TForm_Show_Frame dialog;
    auto* editor = new TFrame_Opciones_Teclas(&dialog, kind, changed);  // ends with the dialog
    editor->Activate();
    DString title;
    editor->GetNom(title);
    dialog.Caption = title;
    dialog.ShowModalFrame(editor, false);
    // Saves the set that was shown last; earlier ones were saved when the user switched away from
    // them.
    editor->Lee();
    return changed;
}

// A kind without a set of its own, such as kAllKinds, turns on the chooser and starts with
// TC_Buttons. `kind_` is computed from `allKinds_`, so `allKinds_` must stay declared before it in
// the class.
TFrame_Opciones_Teclas::TFrame_Opciones_Teclas(TControl* parent, int kind, bool& changed)
    : TFrame(parent),
      changed_(changed),
      allKinds_(!GetVectorComandas_porTipo(kind)),
      kind_(allKinds_ ? TC_Buttons : kind),
      icons_(kIconSide, kIconSide) {
    // Has to come first: the tree and edit pointers used below are null until the controls have
    // been found.
    Create_wx(parent);
    wxImage blank(kIconSide, kIconSide);
    // A new wxImage has no alpha channel, and `GetAlpha` would return null without this call.
    blank.InitAlpha();
    std::fill_n(blank.GetAlpha(), kIconSide * kIconSide, wxALPHA_TRANSPARENT);
    icons_.Add(blank);
    for (TTreeView* tree : {TreeViewDisponibles, TreeViewBotones}) {
        tree->Images = &icons_;
        tree->SetWindowStyle(tree->GetWindowStyle() | wxTR_NO_LINES | wxTR_FULL_ROW_HIGHLIGHT);
        tree->Bind(wxEVT_TREE_BEGIN_DRAG, [this, tree](wxTreeEvent& e) {
            dragged_ = tree->GetTreeNodeWX(e.GetItem());
            // wxWidgets vetoes a tree drag unless the handler allows it. `dragged_` is kept for
            // the end-of-drag handlers, which aren't told the node.
            e.Allow();
        });
    }
    TreeViewBotones->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        // Other keys are skipped so that the tree still handles its own navigation.
        e.GetKeyCode() == WXK_DELETE ? BotDeseleccionarClick(this) : e.Skip();
    });
    GetVCL_control<TButton>("BotSeleccionar")->Bind(wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& e) {
        e.Enable(CommandOf(TreeViewDisponibles->Selected) > 0);
    });
    for (const char* button : {"BotDeseleccionar", "BotNombre", "BotTecla"})
        GetVCL_control<TButton>(button)->Bind(
            wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& e) { e.Enable(GetSelectedItem() != nullptr); });
    for (const auto& [button, step] : {std::pair{"BotSubir", -1}, {"BotBajar", 1}})
        GetVCL_control<TButton>(button)->Bind(wxEVT_UPDATE_UI, [this, step](wxUpdateUIEvent& e) {
            // Asked with `into` false, because this runs again and again while idle and must not
            // create submenus. On the root or with no selection the list is null and the button is
            // disabled; on the first item, step -1 asks for index -1, which doesn't exist.
            const auto [list, index] = GetVecComandasPos(TreeViewBotones->Selected, false);
            e.Enable(list && list->Existe(index + step));
        });
    DString search;
    NomComanda(CMD_Search, search);
    EditBuscar->SetHint(search);
}

TFrame_Opciones_Teclas::~TFrame_Opciones_Teclas() {
    // `icons_` is a member, so it is destroyed before the base class takes down the child
    // controls. The trees must let go of it first.
    for (TTreeView* tree : {TreeViewDisponibles, TreeViewBotones}) tree->Images = nullptr;
}

void TFrame_Opciones_Teclas::DeclareControls() {
    Find(TreeViewDisponibles, "TreeViewDisponibles");
    Find(TreeViewBotones, "TreeViewBotones");
    Find(EditBuscar, "EditBuscar");
    Find(ComboBoxBotones, "ComboBoxBotones");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotSeleccionarClick,
                    "TFrame_Opciones_Teclas::BotSeleccionarClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotDeseleccionarClick,
                    "TFrame_Opciones_Teclas::BotDeseleccionarClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotSubirClick, "TFrame_Opciones_Teclas::BotSubirClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotBajarClick, "TFrame_Opciones_Teclas::BotBajarClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotLoadDefaultClick,
                    "TFrame_Opciones_Teclas::BotLoadDefaultClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotProtoClick, "TFrame_Opciones_Teclas::BotProtoClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::ComboBoxBotonesChange,
                    "TFrame_Opciones_Teclas::ComboBoxBotonesChange");
    DeclareEventVCL(&TFrame_Opciones_Teclas::EditBuscarChange, "TFrame_Opciones_Teclas::EditBuscarChange");
    DeclareEventVCL(&TFrame_Opciones_Teclas::ListBoxBotonesDblClick,
                    "TFrame_Opciones_Teclas::ListBoxBotonesDblClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuCrearSubmenuClick,
                    "TFrame_Opciones_Teclas::MenuCrearSubmenuClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuCambiarNombreClick,
                    "TFrame_Opciones_Teclas::MenuCambiarNombreClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::ListBoxDisponiblesEndDrag,
                    "TFrame_Opciones_Teclas::ListBoxDisponiblesEndDrag");
    DeclareEventVCL(&TFrame_Opciones_Teclas::TreeViewBotonesEndDrag,
                    "TFrame_Opciones_Teclas::TreeViewBotonesEndDrag");
    DeclareEventVCL(&TFrame_Opciones_Teclas::ListBoxBotonesContextPopup,
                    "TFrame_Opciones_Teclas::ListBoxBotonesContextPopup");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuDefaultClick, "TFrame_Opciones_Teclas::MenuDefaultClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuSetNovedadVersionClick,
                    "TFrame_Opciones_Teclas::MenuSetNovedadVersionClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuParamsClick, "TFrame_Opciones_Teclas::MenuParamsClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuIconoClick, "TFrame_Opciones_Teclas::MenuIconoClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuCambiarIdClick,
                    "TFrame_Opciones_Teclas::MenuCambiarIdClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuCopiarClick, "TFrame_Opciones_Teclas::MenuCopiarClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuPegarClick, "TFrame_Opciones_Teclas::MenuPegarClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuExportXMLClick,
                    "TFrame_Opciones_Teclas::MenuExportXMLClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuImportXMLClick,
                    "TFrame_Opciones_Teclas::MenuImportXMLClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::BotSetThisAsDefaultClick,
                    "TFrame_Opciones_Teclas::BotSetThisAsDefaultClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuSetDefaultOnlyThisClick,
                    "TFrame_Opciones_Teclas::MenuSetDefaultOnlyThisClick");
    DeclareEventVCL(&TFrame_Opciones_Teclas::MenuConvert_vgd_xmlClick,
                    "TFrame_Opciones_Teclas::MenuConvert_vgd_xmlClick");
}

// ---- Showing

void TFrame_Opciones_Teclas::Activate() {
    ComboBoxBotones->Visible = allKinds_;
    kinds_.assign(std::begin(kUsualKinds), std::end(kUsualKinds));
    if (Registro.EsModoProto())
        kinds_.insert(kinds_.end(), std::begin(kPrototypeKinds), std::end(kPrototypeKinds));
    // Rows are appended in the order of `kinds_`, because `ComboBoxBotonesChange` uses the row
    // number as an index into it.
    for (const int kind : kinds_) {
        DString title;
        Nom_Tipo_Comanda(kind, title);
        const int row = ComboBoxBotones->Append(title);
        if (kind == kind_) ComboBoxBotones->ItemIndex = row;
    }
    ShowKind(kind_);
}

void TFrame_Opciones_Teclas::GetNom(DString& title) const {
    // "Menus, toolbars and keys"
    allKinds_ ? void(title = PtrIdiomaDef->Opciones[77]) : Nom_Tipo_Comanda(kind_, title);
}

bool TFrame_Opciones_Teclas::HoldsMenus() const {
    return kind_ == TC_MainMenu || kind_ == TC_PopupMap || kind_ == TC_PopupTrack || kind_ == TC_PopupWpt;
}

// `kind_` and `set_` are replaced before anything is redrawn, as all the steps below read them.
// The key check comes last, so the set is already on display when its message appears. Changes to
// the previous set must have been saved by then, since `Lee` only knows the current one.
void TFrame_Opciones_Teclas::ShowKind(int kind) {
    set_ = GetVectorComandas_porTipo(kind_ = kind);
    Actu_Disponibles();
    Actu_Lista_Botones(nullptr);
    Actu_PopupMenu();
    Verifica_Teclas_Ok();
}

void TFrame_Opciones_Teclas::ComboBoxBotonesChange(TvclObject*) {
    Lee();
    if (const int row = ComboBoxBotones->ItemIndex; row >= 0) ShowKind(kinds_[row]);
}

void TFrame_Opciones_Teclas::EditBuscarChange(TvclObject*) { Actu_Disponibles(); }

// Icons without a file are cached by the cell that `IDiconComanda` gives, so commands with the
// same cell share one image. A missing icon is cached too, as kBlankIcon, and isn't looked up
// again. Icons from a file bypass the cache.
int TFrame_Opciones_Teclas::IconOf(int command, const DString& file) {
    const auto add = [&] {
        const wxBitmapBundle icon = CommandIcon(command, file);
        return icon.IsOk() ? icons_.Add(icon.GetBitmap({kIconSide, kIconSide})) : kBlankIcon;
    };
    if (file.strlen()) return add();
    const auto [known, isNew] = iconOfCell_.try_emplace(IDiconComanda(command));
    return isNew ? known->second = add() : known->second;
}

void TFrame_Opciones_Teclas::Actu_Disponibles() {
    TListaTodasComandas commands;
    commands.Set_Comandas(kind_);
    commands.SortAlpha();
    const wxString filter = EditBuscar->GetValue().Upper();
    // Read before `Clear` destroys the nodes. The number is enough to find the command again in
    // the new tree, if it still passes the filter.
    const int selected = CommandOf(TreeViewDisponibles->Selected);
    TreeViewDisponibles->Items->Clear();
    // "All commands"
    TTreeNode* const root = TreeViewDisponibles->Items->AddChild(nullptr, PtrIdiomaDef->Menu[21512]);
    for (const int id : commands) {
        const TItemComanda item(id);
        // A separator has no use among keys, so it isn't offered there.
        if (!Matches(item, filter) || (id == CMD_Separator && HoldsKeys())) continue;
        TTreeNode* const node = TreeViewDisponibles->Items->AddChild(root, NameOf(item));
        node->Data = reinterpret_cast<void*>(intptr_t{id});
        node->ImageIndex = IconOf(id, "");
        if (id == selected) TreeViewDisponibles->Selected = node;
    }
    if (const TTreeNode* node = TreeViewDisponibles->Selected)
        TreeViewDisponibles->EnsureVisible(node->GetId());
}

// Rebuilds the whole tree. `selected` is compared by address, so it must point to an item that is
// in the set now; null selects none. The scroll position is read before clearing and restored
// before `EnsureVisible`, so the view moves no further than needed to show the selection.
void TFrame_Opciones_Teclas::Actu_Lista_Botones(const TItemComanda* selected) {
    DString title;
    GetNom(title);
    const int scrolled = TreeViewBotones->GetScrollPos(wxVERTICAL);
    TreeViewBotones->Items->Clear();
    Anyade_SubComandas(*set_, TreeViewBotones->Items->AddChild(nullptr, title), selected);
    if (const TTreeNode* node = TreeViewBotones->Selected) {
        TreeViewBotones->Scroll(0, scrolled);
        TreeViewBotones->EnsureVisible(node->GetId());
    }
}

// Calls itself for submenus, so the tree nests as deep as the set does. Each node keeps the
// address of its item, which is why a change to a list has to be followed by a rebuild.
void TFrame_Opciones_Teclas::Anyade_SubComandas(TVectorComandas& list, TTreeNode* parent,
                                                const TItemComanda* selected) {
    for (TItemComanda& item : list) {
        DString text;
        if (HoldsKeys()) text << ShortCutToText(item.key) << "     ";
        TTreeNode* const node = TreeViewBotones->Items->AddChild(parent, text << NameOf(item));
        node->Data = &item;
        node->ImageIndex = IconOf(item.id, item.icono);
        // Items with an id of 0 or less aren't commands; they are the ones `GetVecComandasPos` may
        // give a submenu.
        if (item.id <= 0) TreeViewBotones->SetItemBold(node->GetId());
        if (item.submenu) Anyade_SubComandas(*item.submenu, node, selected);
        if (&item == selected) TreeViewBotones->Selected = node;
    }
}

// Depends on `kind_` and on the prototype mode, so `ShowKind` calls it at each switch. Renaming is
// open to everyone in menus and TC_EditPolylines, but elsewhere only in prototype mode.
void TFrame_Opciones_Teclas::Actu_PopupMenu() {
    const bool prototype = Registro.EsModoProto();
    const auto show = [this](bool visible, std::initializer_list<const char*> names) {
        for (const char* name : names) GetVCL_control<TControl>(name)->Visible = visible;
    };
    show(HoldsMenus(), {"MenuCrearSubmenu", "BotSubmenu"});
    show(HoldsMenus() || kind_ == TC_EditPolylines || prototype, {"MenuCambiarNombre", "BotNombre"});
    show(HoldsMenus() && prototype, {"MenuDefault"});
    show(HoldsKeys(), {"BotTecla"});
    show(prototype, {"BotProto", "MenuSetNovedadVersion", "MenuParams", "MenuIcono", "MenuCambiarId",
                     "MenuCopiar", "MenuPegar"});
}

void TFrame_Opciones_Teclas::ListBoxBotonesContextPopup(TvclObject*, const TPointIG&, bool&) {
    // The tick belongs to the selected item, so it is set each time the menu is about to open.
    GetVCL_control<TMenuItem>("MenuDefault")->Checked = GetSelectedItem() && GetSelectedItem()->defecto;
}

void TFrame_Opciones_Teclas::Verifica_Teclas_Ok() {
    if (kind_ == TC_DruvelKeys || !Config->Windows.Verify_Keys_Config) return;
    if (DString clashes; !set_->Verifica_Teclas_Ok(clashes)) forms::ShowError(clashes);
}

// ---- Changing

void TFrame_Opciones_Teclas::Lee() {
    // Does nothing before a set is shown or while it has no changes, so callers needn't check
    // first.
    if (DString error; set_ && set_->modificado && !set_->Guarda(&error))
        forms::ShowError(forms::Filled(PtrIdiomaDef->Menu[21537], error));  // "The file can't be written: %s"
}

void TFrame_Opciones_Teclas::SetModificado() {
    set_->modificado = true;
    // Only sets whose `mark` is 0 make the caller rebuild the window. The flag is shared by all
    // the sets edited in one session, so it is only ever added to, not cleared.
    changed_ |= set_->mark == 0;
}

void TFrame_Opciones_Teclas::Changed(const TItemComanda* selected) {
    SetModificado();
    Actu_Lista_Botones(selected);
}

TItemComanda* TFrame_Opciones_Teclas::GetSelectedItem() const { return ItemOf(TreeViewBotones->Selected); }

// Without an item, meaning a null node or the root, the result is the end of the whole set for
// `into`, else a null list that callers must test. With `into`, an item of id 0 or less gets an
// empty submenu if it has none, so asking can alter the set. In other cases the result is the
// item's own place: the third command of a submenu gives that submenu and index 2.
TFrame_Opciones_Teclas::Position TFrame_Opciones_Teclas::GetVecComandasPos(TTreeNode* node, bool into) {
    TItemComanda* const item = ItemOf(node);
    if (!item) return {into ? set_ : nullptr};
    if (into && item->id <= 0 && !item->submenu) item->submenu = std::make_unique<TVectorComandas>();
    if (into && item->submenu) return {item->submenu.get(), 0};
    TVectorComandas* const list = ItemOf(node->Parent) ? ItemOf(node->Parent)->submenu.get() : set_;
    return {list, list->Busca_Numero(item)};
}

bool TFrame_Opciones_Teclas::AskKey(TItemComanda& item, const TVectorComandas& others) {
    std::map<int, DString> inUse;
    // The item itself is left out, by address, so that its present key can be confirmed again. If
    // several others share a key, the first one is named in the message.
    for (const TItemComanda& other : others)
        if (&other != &item) inUse.emplace(other.key, NameOf(other));
    return TForm_Seleccionar_Tecla().Ejecuta(NameOf(item), item.key, inUse, set_->mark != 0);
}

void TFrame_Opciones_Teclas::Selecciona_Item(TTreeNode* command, Position position) {
    const int id = CommandOf(command);
    if (id <= 0) return;
    // Only the target list is searched, so the same command may stand in two different submenus.
    if (!std::ranges::count(kMayRepeat, id) && kind_ != TC_DruvelKeys && Holds(*position.list, id))
        return forms::ShowError(PtrIdiomaDef->Menu[21513]);  // "This command was already selected."
    // The item stays owned here until all questions are answered, so cancelling either one
    // discards it and leaves the set as it was. `release` then hands it to the list.
    auto item = std::make_unique<TItemComanda>(id);
    if ((HoldsKeys() && !AskKey(*item, *position.list)) || !Edit_Avanzado(*item)) return;
    const TItemComanda* const added = item.get();
    position.list->Anyade(item.release(), position.index);
    Changed(added);
}

void TFrame_Opciones_Teclas::BotSeleccionarClick(TvclObject*) {
    Selecciona_Item(TreeViewDisponibles->Selected, GetVecComandasPos(TreeViewBotones->Selected, true));
}

void TFrame_Opciones_Teclas::BotDeseleccionarClick(TvclObject*) {
    const auto [list, index] = GetVecComandasPos(TreeViewBotones->Selected, false);
    if (!list) return;
    list->Elimina(index);
    // Selects whatever moved into the gap, or the new last item: after removing index 4 of five,
    // min(4, 3) gives 3. An emptied list selects nothing.
    Changed(list->Numero() ? &(*list)[std::min(index, list->Numero() - 1)] : nullptr);
}

// Moves the item within its own list only; at either end `Existe` fails and nothing happens, so it
// never crosses into or out of a submenu.
void TFrame_Opciones_Teclas::Shift(int step) {
    const auto [list, index] = GetVecComandasPos(TreeViewBotones->Selected, false);
    if (!list || !list->Existe(index + step)) return;
    list->Desplaza(index, index + step);
    Changed(&(*list)[index + step]);
}

void TFrame_Opciones_Teclas::BotSubirClick(TvclObject*) { Shift(-1); }
void TFrame_Opciones_Teclas::BotBajarClick(TvclObject*) { Shift(1); }

void TFrame_Opciones_Teclas::MenuCrearSubmenuClick(TvclObject*) {
    DString name;
    // "Name"
    if (!Execute_Dialog_Input(PtrIdiomaDef->Opciones[94], PtrIdiomaDef->ProgramName(), name)) return;
    // The new submenu goes to the end of the top level, whatever is selected, which is why the
    // last index finds it below.
    set_->Anyade_Popup(name, TVectorComandas());
    Changed(&(*set_)[set_->Numero() - 1]);
}

void TFrame_Opciones_Teclas::MenuCambiarNombreClick(TvclObject*) {
    TItemComanda* const item = GetSelectedItem();
    if (!item) return;
    // The stored name may hold language ids, and the user sees the translated text. Comparing the
    // answer with `shown`, not with the stored name, keeps those ids when OK is pressed without an
    // edit.
    DString shown = item->nombre;
    TIdiomaDef::Sustituye_Id_Idioma(shown);
    DString name = shown;
    // "Name"
    if (!Execute_Dialog_Input(PtrIdiomaDef->Opciones[94], PtrIdiomaDef->ProgramName(), name, nullptr, false,
                              false, false, item->id > 0) ||
        name == shown)
        return;
    item->nombre = name;
    Changed(item);
}

void TFrame_Opciones_Teclas::ListBoxBotonesDblClick(TvclObject*) {
    if (TItemComanda* item = GetSelectedItem(); item && HoldsKeys() && AskKey(*item, *set_)) {
        SetModificado();
        // Only this row changes, so the tree isn't rebuilt. The text must be put together as in
        // `Anyade_SubComandas`, or the row would look different after the next rebuild.
        TreeViewBotones->Selected->Text = ShortCutToText(item->key) << "     " << NameOf(*item);
    }
}

void TFrame_Opciones_Teclas::BotLoadDefaultClick(TvclObject*) {
    if (!forms::AskCarefully(PtrIdiomaDef->Opciones[80]))
        return;  // "Restore all menus, toolbars and keys to..."
    DString error;
    // Covers every kind in the table, not just the one shown. A set that loaded its defaults is
    // unmarked so that `Lee` won't write it; one that failed keeps its mark.
    for (const int kind : kRestoredKinds)
        if (TVectorComandas& set = *GetVectorComandas_porTipo(kind); set.LoadDefault(error))
            set.modificado = false;
    changed_ = true;
    // Selects nothing, as pointers to items from before the restore can't be relied on.
    Actu_Lista_Botones(nullptr);
    if (error.strlen()) forms::ShowError(error);
}

// ---- Dragging

void TFrame_Opciones_Teclas::ListBoxDisponiblesEndDrag(TvclObject*, TvclObject* target, int x, int y) {
    if (target == TreeViewBotones)
        Selecciona_Item(dragged_, GetVecComandasPos(TreeViewBotones->GetNodeAt(x, y), true));
}

void TFrame_Opciones_Teclas::TreeViewBotonesEndDrag(TvclObject*, TvclObject* target, int x, int y) {
    if (target == TreeViewBotones) {
        // Put off until the tree has finished its drag event, because the move rebuilds the tree
        // and destroys its nodes. The nodes are captured now, since `dragged_` may change before
        // the call runs.
        CallAfter(
            [this, dragged = dragged_, onto = TreeViewBotones->GetNodeAt(x, y)] { MoveItem(dragged, onto); });
    } else if (target == TreeViewDisponibles) {
        // Dropping on the list of commands means removal: `BotDeseleccionarClick` works on the
        // selection, so the dragged node is selected first.
        TreeViewBotones->Selected = dragged_;
        CallAfter([this] { BotDeseleccionarClick(this); });
    }
}

void TFrame_Opciones_Teclas::MoveItem(TTreeNode* dragged, TTreeNode* target) {
    // into itself
    for (const TTreeNode* node = target; node; node = node->Parent)
        if (node == dragged) return;
    // Both places are worked out before the item is taken out, so within one list the target index
    // isn't adjusted. In A B C D, A dropped on C goes from 0 to 2 and gives B C A D, while D
    // dropped on B gives A D B C.
    const Position from = GetVecComandasPos(dragged, false), to = GetVecComandasPos(target, true);
    if (!from.list) return;
    TItemComanda* const item = ItemOf(dragged);
    // The same pointer is added again below, so this step relies on the item being taken out
    // without being destroyed.
    from.list->Eliminado_Objeto(from.index);
    to.list->Anyade(item, to.index);
    Changed(item);
}
