/*
 * Holds the editable menus, toolbars and key tables, stores them as XML, and keeps the program's
 * global sets. A set owns its entries and an entry can own a submenu, which is again a set, so
 * copying, reading and saving go down the tree by turns between TItemComanda and TVectorComandas.
 * A set finds its files through `file`: Lee prefers the user's copy to the program's, Guarda
 * writes the user's, and LoadDefault moves it aside. LoadCommands therefore has to set `file`
 * before it calls Lee.
 */
#include "commands/Commands.h"

#include "commands/Keys.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/PlatformFilter.h"

namespace {
constexpr int kMaxLevels = 20;  // of submenus in a file
}  // namespace

// Entries

TItemComanda::TItemComanda() = default;
TItemComanda::TItemComanda(TComandasVarnoGPS id) : id(id) {}
// Written out because the submenu must be copied in depth: two entries can't own the same one. A
// new field has to be added here too, or copies lose it.
TItemComanda::TItemComanda(const TItemComanda& o)
    : id(o.id),
      key(o.key),
      nombre(o.nombre),
      param(o.param),
      icono(o.icono),
      defecto(o.defecto),
      version(o.version),
      submenu(o.submenu ? std::make_unique<TVectorComandas>(*o.submenu) : nullptr) {}
// Stands here because TVectorComandas is still incomplete where the header declares the entry, and
// deleting the submenu needs the whole type.
TItemComanda::~TItemComanda() = default;

DString TItemComanda::Nombre() const {
    DString t = nombre;
    if (!t.strlen()) NomComanda(id, t, param);
    return t;
}

// What has its default value is mostly left out, and Lee_XML restores it: a missing id is read as
// -1, a missing key as 0.
void TItemComanda::Guarda_XML(TItemXML& item) const {
    if (id != -1) item.AddInt("id", id, true);
    if (key) {
        // Keys are stored by name where they have one, else by number; Lee_XML tries the two forms
        // in the same order.
        const std::string text = keycode::Texto(key);
        if (text.empty())
            item.AddInt("key", key, true);
        else
            item.AddStr("key", text.c_str(), true);
    }
    item.AddStr("name", nombre, true, -1, false);
    item.AddStr("param", param, true, -1, false);
    item.AddStr("icon", icono, true, -1, false);
    if (defecto) item.AddInt("default", 1, true);
    if (version) item.AddInt("version", version, true);
    if (submenu) submenu->SaveItems(*item.NewItem("Menu"));
}

bool TItemComanda::Lee_XML(const TItemXML& item, DString& error, bool, int level) {
    const DString number = item["id"], keyText = item["key"];
    id = number.strlen() ? number.atoi() : -1;
    key = keycode::Lee(keyText.View());
    if (!key) key = keyText.atoi();
    nombre = item["name"];
    param = item["param"];
    icono = item["icon"];
    defecto = DString(item["default"]).atoi() != 0;
    version = DString(item["version"]).atoi();
    submenu.reset();
    // The depth is bounded so that a deeply nested file can't exhaust the stack. Entries at levels
    // 0 to 19 get their submenus, those at level 20 lose theirs without a message. Of several
    // menus in one entry the last one stays.
    for (int i = 0; i < item.Numero(); i++)
        if (item[i].Nombre == "Menu" && !item[i].IsAttribute && level < kMaxLevels) {
            submenu = std::make_unique<TVectorComandas>();
            submenu->ReadItems(item[i], error, level + 1);
        }
    return true;
}

// Sets

TVectorComandas::TVectorComandas(const TVectorComandas& o) : nombre(o.nombre) { Anyade(o, false); }

void TVectorComandas::Anyade_Comanda(TComandasVarnoGPS id, bool isDefault, const char* name,
                                     const char* param, const char* icon, int pos, bool) {
    auto item = std::make_unique<TItemComanda>(id);
    item->nombre = name;
    item->param = param;
    item->icono = icon;
    // Clears the former default first, so that the new entry is the only one.
    if (isDefault) SetComandaDefault(-1);
    item->defecto = isDefault;
    // From here on the set owns the entry.
    Anyade(item.release(), pos);
}

void TVectorComandas::Anyade_Popup(const char* title, const TVectorComandas& submenu, TComandasVarnoGPS id) {
    auto item = std::make_unique<TItemComanda>(id);
    item->nombre = title;
    // A copy, so later changes to the caller's set don't reach the menu.
    item->submenu = std::make_unique<TVectorComandas>(submenu);
    Anyade(item.release());
}

void TVectorComandas::Anyade(const TVectorComandas& other, bool submenu) {
    if (submenu) return Anyade_Popup(other.nombre, other);
    // The count is taken before the loop, so that a set added to itself is doubled once and the
    // loop ends.
    for (int i = 0, n = other.Numero(); i < n; i++) Anyade(new TItemComanda(other[i]));
}

int TVectorComandas::Busca(TComandasVarnoGPS id) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].id == id) return i;
    return -1;
}

TComandasVarnoGPS TVectorComandas::GetComandaDefault() const {
    for (const TItemComanda& item : *this)
        if (item.defecto) return item.id;
    return -1;
}

// Marks the first entry with this number and clears the others. With -1 it only clears: the test
// is needed because titles of submenus have -1 as their number too.
void TVectorComandas::SetComandaDefault(TComandasVarnoGPS id) {
    bool placed = false;
    for (TItemComanda& item : *this) {
        item.defecto = !placed && id != -1 && item.id == id;
        placed |= item.defecto;
    }
}

void TVectorComandas::Elimina_Comanda_Propiedades() {
    // Backwards, because a removal moves the later entries down and a forward loop would skip the
    // next one. Submenus are not searched.
    for (int i = Numero() - 1; i >= 0; i--) switch ((*this)[i].id) {
            case CMD_Properties:  // all of them show the properties of an element
            case CMD_PropertiesOfMobile:
            case CMD_PropertiesOfWaypoint:
            case CMD_PropertiesOfElevationModel:
            case CMD_PropertiesOfTrack:
            case CMD_PropertiesOfRoute:
            case CMD_PropertiesOfFlight:
                Elimina(i);
        }
}

// Files

void TVectorComandas::ReadItems(const TItemXML& menu, DString& error, int level) {
    for (int i = 0; i < menu.Numero(); i++) {
        const TItemXML& item = menu[i];
        // Attributes, other elements and entries for another platform are passed over without an
        // error.
        if (item.IsAttribute || !(item.Nombre == "Item") || !VerificaPlataform(item)) continue;
        auto entry = std::make_unique<TItemComanda>();
        if (entry->Lee_XML(item, error, false, level)) Anyade(entry.release());
    }
}

void TVectorComandas::SaveItems(TItemXML& menu) const {
    for (const TItemComanda& item : *this) item.Guarda_XML(*menu.NewItem("Item"));
}

bool TVectorComandas::Lee_Vector_XML(TFicheroZKV& f, DString& error) {
    TItemXML root;
    if (!TGestorXML().LeeItem(f, root, error)) return false;
    // Read into a set of its own and swapped in at the end, so a file that can't be parsed leaves
    // the old entries. The swap covers the entries alone; title, `file` and `mark` stay.
    TVectorComandas fresh;
    fresh.ReadItems(root, error, 0);
    VectorP<TItemComanda>::Swap(fresh);
    return true;
}

bool TVectorComandas::Lee_Vector_XML(const TStringNomFitx& file, DString& error) {
    TFicheroZKV f;
    return f.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error) && Lee_Vector_XML(f, error);
}

bool TVectorComandas::Guarda_Vector_XML(TFicheroZKV& f, int level) const {
    TItemXML menu("Menu");
    SaveItems(menu);
    return TGestorXML().GuardaItem(f, menu, level);
}

namespace {

TStringNomFitx InAppData(const TStringNomFitx& file) {
    TStringNomFitx n = file;
    n.Set_Path_AppData();
    n.Cambia_Ext("vxml");
    return n;
}

TStringNomFitx InData(const TStringNomFitx& file) {
    TStringNomFitx n = file;
    n.Set_Path_Exe();
    return n;
}

bool SaveTo(const TVectorComandas& v, const TStringNomFitx& file, DString* error) {
    TFicheroZKV f;
    if (!f.Abre(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, error)) return false;
    return v.Guarda_Vector_XML(f) & f.CierraEx(true, error);
}

}  // namespace

// The user's own file, under another name from now on.
static bool PutAside(const TStringNomFitx& own, DString& error) {
    TStringNomFitx backup = own;
    backup.Texto() << ".BAK";
    if (TFitxUtils::Move_File(own, backup)) return true;
    error << own;
    return false;
}

// A damaged user's copy is moved away and the program's file read instead. The result can then be
// true although `error` has got a message, so callers who want to report damage must look at the
// text. Having neither file is no failure either.
bool TVectorComandas::Lee(DString* error) {
    modificado = false;
    DString bad;
    const TStringNomFitx own = InAppData(file), ours = InData(file);
    if (TFitxUtils::Verifica_Existencia_Archivo(own)) {
        if (Lee_Vector_XML(own, bad)) return true;
        PutAside(own, bad);
    }
    const bool ok = !TFitxUtils::Verifica_Existencia_Archivo(ours) || Lee_Vector_XML(ours, bad);
    if (error && bad.strlen()) *error << bad << "\n";
    return ok;
}

bool TVectorComandas::Guarda(DString* error) {
    // A set without a file name can't be saved. After a failure `modificado` keeps its value, so
    // the changes still count as unsaved.
    if (!file.strlen() || !SaveTo(*this, InAppData(file), error)) return false;
    modificado = false;
    return true;
}

bool TVectorComandas::LoadDefault(DString& error) {
    const TStringNomFitx own = InAppData(file);
    // Has to come first: a user's copy left in place would win again at the next Lee. If it can't
    // be moved, the set stays as it was.
    if (TFitxUtils::Verifica_Existencia_Archivo(own) && !PutAside(own, error)) return false;
    Vacia();
    return Lee_Vector_XML(InData(file), error);
}

bool TVectorComandas::SaveAsDefault(DString* error) { return SaveTo(*this, InData(file), error); }

void TVectorComandas::Set_EditPolilinea() {
    Vacia();
    for (const int id : {CMD_AppendPoints, CMD_RedrawPiece, CMD_InsertPoints, CMD_DeletePoints, CMD_Separator,
                         CMD_CutLineHere, CMD_JoinLineHere, CMD_ReverseLine, CMD_SnapToLines, CMD_FollowRoads,
                         CMD_CentreLine, CMD_Separator, CMD_Undo, CMD_Redo, CMD_PlaceWaypoints, CMD_Separator,
                         CMD_DeleteLine, CMD_EndEditing})
        Anyade_Comanda(id);
}

// Two commands on one key: only the first would ever run.
bool TVectorComandas::Verifica_Teclas_Ok(DString& notice) const {
    // Compares each pair once, so three entries on one key give three lines. Key 0 means no key
    // and never clashes. The answer is true even with clashes; they are told only in `notice`.
    for (int i = 0; i < Numero(); i++)
        for (int j = 0; j < i; j++)
            if ((*this)[i].key && (*this)[i].key == (*this)[j].key)
                notice << keycode::Texto((*this)[i].key).c_str() << ": " << (*this)[j].Nombre() << ", "
                       << (*this)[i].Nombre() << "\n";
    return true;
}

// The sets of the program

TVectorComandas CjtoComandas_Botones, CjtoComandas_Teclas, CjtoComandas_MovingMap, CjtoComandas_Botones3D,
    CjtoComandas_MenuPpal, CjtoComandas_PanelIzq, CjtoComandas_PopupMap, CjtoComandas_PopupTrack,
    CjtoComandas_PopupWpt, CjtoComandas_Botones2D, CjtoComandas_EditPolilineas, CjtoComandas_Menu_Druvel,
    CjtoComandas_Botones_Druvel, CjtoComandas_Teclas_Druvel;

namespace {

// Ties a kind of set to its global object, its file name and the reference of its translated
// title. The functions below find sets through this table, so a new set needs a row here.
struct Set {
    int type;
    TVectorComandas& commands;
    const char *file, *title;
};

const Set kSets[] = {
    {TC_Buttons, CjtoComandas_Botones, "buttons.vxml", "{G81}"},              // "Toolbar"
    {TC_Keys, CjtoComandas_Teclas, "keys.vxml", "{G82}"},                     // "Keys"
    {TC_MovingMap, CjtoComandas_MovingMap, "MovingMap.vxml", "{G83}"},        // "Navigation toolbar"
    {TC_Buttons3D, CjtoComandas_Botones3D, "buttons3D.vxml", "{G117}"},       // "3D view toolbar"
    {TC_MainMenu, CjtoComandas_MenuPpal, "main.vxml", "{G86}"},               // "Main menu"
    {TC_LeftPanel, CjtoComandas_PanelIzq, "left.vxml", "{G87}"},              // "Left panel"
    {TC_PopupMap, CjtoComandas_PopupMap, "PopupMap.vxml", "{H21538}"},        // "Menu of maps"
    {TC_PopupTrack, CjtoComandas_PopupTrack, "PopupTrack.vxml", "{H21539}"},  // "Menu of tracks"
    {TC_PopupWpt, CjtoComandas_PopupWpt, "PopupWpt.vxml", "{H21540}"},        // "Menu of waypoints"
    {TC_Buttons2D, CjtoComandas_Botones2D, "buttons2D.vxml", "{G118}"},       // "Map toolbar"
    // "Toolbar of the line editor"
    {TC_EditPolylines, CjtoComandas_EditPolilineas, "EditPol.vxml", "{H21541}"},
    {TC_DruvelMenu, CjtoComandas_Menu_Druvel, "DvMenu2.vxml", "{H21542}"},       // "Druvel menu"
    {TC_DruvelButtons, CjtoComandas_Botones_Druvel, "DvMenu.vxml", "{H21543}"},  // "Druvel buttons"
    {TC_DruvelKeys, CjtoComandas_Teclas_Druvel, "DvKeys.vxml", "{H21544}"},      // "Druvel keys"
};

}  // namespace

// The pointer leads to a global set, which the caller must not delete.
TVectorComandas* GetVectorComandas_porTipo(int type) {
    for (const Set& c : kSets)
        if (c.type == type) return &c.commands;
    return nullptr;
}

void Nom_Tipo_Comanda(int type, DString& title) {
    title = "";
    for (const Set& c : kSets)
        if (c.type == type) title = c.title;
    TIdiomaDef::Sustituye_Id_Idioma(title);
}

void LoadCommands(DString& error) {
    for (const Set& c : kSets) {
        // Lee builds both paths from this name, so it must be set before.
        c.commands.file = c.file;
        // Works because the three Druvel kinds have the highest numbers, 18 to 20. A new kind
        // above them would get the mark as well.
        c.commands.mark = c.type >= TC_DruvelMenu ? 2 : 0;
        // Messages of all sets gather in the one text, and a damaged set doesn't stop the others.
        c.commands.Lee(&error);
    }
    // The line editor has its buttons built in for the case that no file gave any. A stored set
    // without entries is refilled too.
    if (!CjtoComandas_EditPolilineas.Numero()) CjtoComandas_EditPolilineas.Set_EditPolilinea();
}

// Deletes the entries with their submenus; the set objects themselves remain, empty.
void DeleteCommandGlobals() {
    for (const Set& c : kSets) c.commands.Vacia();
}
